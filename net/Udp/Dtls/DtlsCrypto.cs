using System.Security.Cryptography;
using Org.BouncyCastle.Security;
using Org.BouncyCastle.Tls;
using Org.BouncyCastle.Tls.Crypto;
using Org.BouncyCastle.Tls.Crypto.Impl;
using Org.BouncyCastle.Tls.Crypto.Impl.BC;

namespace Pelmora.Net.Dtls;

/// The library's cryptography, but records are encrypted by the system, which has the processor's help and needs no memory.
sealed class DtlsCrypto() : BcTlsCrypto(new SecureRandom())
{
    protected override TlsAeadCipher CreateCipher_Aes_Gcm(TlsCryptoParameters parameters, int keySize, int tagSize) =>
        new(parameters, new Gcm(encrypts: true, tagSize), new Gcm(encrypts: false, tagSize), keySize, tagSize, TlsAeadCipher.AEAD_GCM);

    sealed class Gcm(bool encrypts, int tagSize) : TlsAeadCipherImpl
    {
        AesGcm? cipher;
        byte[] nonce = [];
        byte[]? header;

        public void SetKey(byte[] key, int offset, int length) => SetKey(key.AsSpan(offset, length));
        public void SetKey(ReadOnlySpan<byte> key) => cipher = new(key, tagSize);
        public void Init(byte[] nonce, int macSize, byte[]? additionalData) => (this.nonce, header) = (nonce, additionalData);
        public void Reset() { }

        public int GetOutputSize(int inputLength) => encrypts ? inputLength + tagSize : Math.Max(0, inputLength - tagSize);

        public int DoFinal(byte[] input, int inputOffset, int inputLength, byte[] output, int outputOffset) =>
            DoFinal(header, input, inputOffset, inputLength, output, outputOffset);

        public int DoFinal(byte[]? additionalData, byte[] input, int inputOffset, int inputLength, byte[] output, int outputOffset)
        {
            var length = GetOutputSize(inputLength);
            try
            {
                if (encrypts) cipher!.Encrypt(nonce, input.AsSpan(inputOffset, inputLength), output.AsSpan(outputOffset, inputLength),
                    output.AsSpan(outputOffset + inputLength, tagSize), additionalData);
                else cipher!.Decrypt(nonce, input.AsSpan(inputOffset, length), input.AsSpan(inputOffset + length, tagSize), output.AsSpan(outputOffset, length), additionalData);
            }
            catch (CryptographicException) { throw new TlsFatalAlert(AlertDescription.bad_record_mac); }
            return length;
        }
    }
}
