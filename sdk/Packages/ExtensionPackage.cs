/*
 * Checks a stored descriptor set against its hash and answers whether a generated message class
 * still matches it. The constructor parses the set once into two indexes, files by name and full
 * message names. ContainsMessage looks up the name first, then compares the class's whole schema
 * file with the stored one after bringing both to the same form. ToManifest announces the package
 * by its hash, without the set itself.
 */
using System.Collections.Concurrent;
using System.Security.Cryptography;
using Google.Protobuf;
using Google.Protobuf.Reflection;
using Hobrin.Protocol.Core.V1;

namespace Hobrin;

/// A named, versioned set of schema files whose messages a game uses as payloads.
/// The set is stored, never derived from the generated classes: so a class that drifted away from what is announced is found out.
public sealed class ExtensionPackage
{
    readonly Dictionary<string, FileDescriptorProto> descriptorFiles = new(StringComparer.Ordinal);
    readonly HashSet<string> messageTypes = new(StringComparer.Ordinal);
    /// <summary>
    /// Remembers the answer for each schema file, so messages of one file cost a single full
    /// comparison.
    /// </summary>
    readonly ConcurrentDictionary<FileDescriptor, bool> comparedFiles = new();

    public ExtensionPackage(string id, string version, string schemaHash, byte[] descriptorSet, uint supportedProtocolMajor, bool required)
    {
        Id = Require.Text(id, nameof(id));
        Version = Require.Text(version, nameof(version));
        // Upper-case digits are refused because the computed digest is lowercase and the
        // comparison below is case-sensitive.
        if (schemaHash is not { Length: 64 } || schemaHash.Any(digit => !char.IsAsciiHexDigitLower(digit)))
            throw new ArgumentException("Schema hash must be a lowercase SHA-256 hex digest.", nameof(schemaHash));
        SchemaHash = schemaHash;
        SupportedProtocolMajor = supportedProtocolMajor;
        Required = required;
        if (descriptorSet is not { Length: > 0 })
            throw new ArgumentException("Extension descriptor set is required.", nameof(descriptorSet));
        // A copy, so that later changes to the caller's array do not reach the package.
        DescriptorSet = ByteString.CopyFrom(descriptorSet);
        if (Convert.ToHexStringLower(SHA256.HashData(descriptorSet)) != schemaHash)
            throw new ArgumentException("Descriptor schema hash mismatch.", nameof(descriptorSet));

        foreach (var file in FileDescriptorSet.Parser.ParseFrom(DescriptorSet).File)
        {
            if (!descriptorFiles.TryAdd(file.Name, file))
                throw new ArgumentException("Duplicate descriptor filename.", nameof(descriptorSet));
            // Without a schema package the prefix is empty, and names must not begin with a full
            // stop.
            Index(file.MessageType, file.Package.Length == 0 ? "" : file.Package + ".");
        }
        // Bytes that are not empty can still parse to a set without files, for instance when they
        // hold only unknown fields.
        if (descriptorFiles.Count == 0)
            throw new ArgumentException("Descriptor set contains no files.", nameof(descriptorSet));
    }

    public string Id { get; }
    public string Version { get; }

    /// Lowercase SHA-256 of the descriptor set.
    public string SchemaHash { get; }
    public uint SupportedProtocolMajor { get; }
    public bool Required { get; }
    public ByteString DescriptorSet { get; }

    /// Whether the message belongs to the package and its whole schema file is the package's.
    public bool ContainsMessage<T>() where T : IMessage, new()
    {
        var descriptor = new T().Descriptor;
        return messageTypes.Contains(descriptor.FullName) && comparedFiles.GetOrAdd(descriptor.File, IsUnchanged);
    }

    public ExtensionManifest ToManifest() => new()
    {
        ExtensionId = Id,
        ExtensionVersion = Version,
        SchemaHash = SchemaHash,
        SupportedProtocolMajor = SupportedProtocolMajor,
        Required = Required,
    };

    /// <summary>
    /// Walks nested messages too, under the name of their parent: package "a.b" with message M and
    /// nested N gives "a.b.M" and "a.b.M.N".
    /// </summary>
    void Index(IEnumerable<DescriptorProto> messages, string prefix)
    {
        foreach (var message in messages)
        {
            var name = prefix + message.Name;
            if (!messageTypes.Add(name)) throw new ArgumentException($"Duplicate descriptor message: {name}");
            Index(message.NestedType, name + ".");
        }
    }

    /// <summary>
    /// Normalized changes its argument, hence the clone of the stored file. A file name that the
    /// package lacks counts as changed.
    /// </summary>
    bool IsUnchanged(FileDescriptor generated) =>
        descriptorFiles.TryGetValue(generated.Name, out var stored) && Normalized(generated.ToProto()).Equals(Normalized(stored.Clone()));

    /// Generated code leaves out the JSON names that a descriptor set spells out, and a set may carry source positions.
    static FileDescriptorProto Normalized(FileDescriptorProto file)
    {
        // Positions and comments of the source say nothing about the format, yet would make equal
        // schemas differ.
        file.SourceCodeInfo = null;
        NameFields(file.Extension);
        NameFields(file.MessageType);
        return file;
    }

    /// <summary>
    /// Goes through fields, extensions and nested messages at every depth; a name left out anywhere
    /// would make the files unequal.
    /// </summary>
    static void NameFields(IEnumerable<DescriptorProto> messages)
    {
        foreach (var message in messages)
        {
            NameFields(message.Field);
            NameFields(message.Extension);
            NameFields(message.NestedType);
        }
    }

    static void NameFields(IEnumerable<FieldDescriptorProto> fields)
    {
        // A JSON name that is already there stays, so one set by hand in the schema still takes
        // part in the comparison.
        foreach (var field in fields)
            if (!field.HasJsonName) field.JsonName = JsonName(field.Name);
    }

    /// <summary>
    /// Drops each underscore and raises the letter after it: "entity_id" becomes "entityId", and
    /// "a__b" becomes "aB".
    /// </summary>
    static string JsonName(string field)
    {
        var name = new System.Text.StringBuilder(field.Length);
        var upper = false;
        foreach (var letter in field)
        {
            if (letter != '_') name.Append(upper ? char.ToUpperInvariant(letter) : letter);
            upper = letter == '_';
        }
        return name.ToString();
    }
}
