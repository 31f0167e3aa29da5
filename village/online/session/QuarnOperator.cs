namespace Pelmora.Village;

/// What belongs to whoever runs the village for everybody. Nobody does yet: these are placeholders, and their private
/// keys no longer exist.
public static class QuarnOperator
{
    /// The room service's address, for players who name no other.
    public const string ProductionUrl = "https://192.0.2.1/quarn-api";

    /// What that address's room servers call themselves.
    public const string RoomServerName = "rooms.quarn.example";

    /// Where releases lie.
    public const string Origin = "https://quarn.example/downloads/quarn/";

    /// The modulus of the key that signs releases: RSA with 3072 bits and the exponent 65537.
    public const string PublicModulus =
        "1nlJNh1XZE38A/4XqtMgTGP6Y+jySiAkkHAKvAvvUK/px3ulfZwjQv4F5wapp+Rtss5OMmk3gQ+DmEHFM+UWPJEqTJ9PFVvpFfXq1dEb5ygkNyQUAQSVXp1zgNPiM6ee"
        + "C3y/rOHGuDG5/p0W97uC8aRHODollH8krDCRv9npT4u7KtArj3MKMIvGHLkSVGR8OEPHYOAerUNIXZQC1K6OW6JLb6aB/jterf4uX8Lsf1gnbJKQZtKlEWruoFZ5DVDs"
        + "m0/wPuKQYOi6qO+3+YFQE0gFKlKTXb/0SxO+Fzpd0fW6xHDlt1QobWscloVr8jeY1peRoKspU/MxZSoVjbajcX42R3CjHG5w3QYGaEzkmXhfmRTnrp3zugTnEnlMianc"
        + "6iwefdlkfFc7i1zupbwcmKK5dQEYehp5JE/q7RD57sIH5IYVVjSLWbpObstnRsm569ee9lbg8AT7jV7M1pclEJXyELfhojy/mLAOoxZNa03EVSUJGHfOAGeSNjKylXSd";
}

/// How a player's village knows the official room service and its room servers.
public static class QuarnProductionCertificate
{
    /// SHA-256 over the room service's certificate.
    public const string Sha256 = "059346BFA1C87A993ECADF7476123B8357D2FC184BB3C68E6CD17E47E6C0B81E";

    /// The root that signs the certificates of room servers.
    public const string CaPem = """
        -----BEGIN CERTIFICATE-----
        MIIEOzCCAqOgAwIBAgIUAOnA33Yh3L/1zdAZzxYniZ7c5swwDQYJKoZIhvcNAQEL
        BQAwLTEOMAwGA1UECgwFUXVhcm4xGzAZBgNVBAMMElF1YXJuIHZpbGxhZ2Ugcm9v
        dDAeFw0yNjEyMjMxMjE0NTlaFw00NjEyMTgxMjE0NTlaMC0xDjAMBgNVBAoMBVF1
        YXJuMRswGQYDVQQDDBJRdWFybiB2aWxsYWdlIHJvb3QwggGiMA0GCSqGSIb3DQEB
        AQUAA4IBjwAwggGKAoIBgQCdo6tCmWS4vv86A9V2l38zB/qKda4Q7tOLO0t6RTD8
        jjMpnxqtsl54aIlF6f8Y/vpG9/R040FFViToE0Y2CAumweGKjUfi/Sgyq0XBtah9
        kARSo4YQl3n3KhpPMcQwVgRgjNCM8SpBr69FnSaufErNaR4aKX0cvHv6MVPIEjuo
        VSdlB5WJMMrNs884ou3PIdGUZxNlb0WH6E3o9igVseg+rQRBzDX5+DpS2AmXhlYj
        y7fzA/bWZPqYDNsitjZNpE8I3fyNP222aYd9WKArhboPmXoGmPbF3q22d+ZWMX1C
        8oCz/1Kd3sgLdUEYnZNJmWH7hOLO3w7gIYC1aKBC559W2GlT5quY4vRtTNMy2OXy
        ym6N7e0t1qnHfSFa7jEqQ6Ibm27NLjdecKPhWpCf6IJWDUXctP7R/6V0RcicK3db
        OidWm1/Uf0A3Jc6nuxPzhvXhmjK9NMzAVmJzC/LIqWwyv+z0jUZav+jG8UJ91N9S
        kSCSZAAh3uvadqvp+6sdb6UCAwEAAaNTMFEwHQYDVR0OBBYEFBOztdUZYB5Scw/M
        fFf8ET/2GNjtMB8GA1UdIwQYMBaAFBOztdUZYB5Scw/MfFf8ET/2GNjtMA8GA1Ud
        EwEB/wQFMAMBAf8wDQYJKoZIhvcNAQELBQADggGBAGY2ze/9pLQ7Z9ShA6hMMPho
        C8SHI+XuXJUfDfeTu6w8/hW6n7/LM2uh4qcW53W1eOUAp/rT1nzmbxnM93u19UEM
        kzmNERtGXhJ8Ht9N9bakiUZ6SDok7tpaJCHQN04hCb3F62wVicVqmlodoEWw463k
        eQXEAIkcZZ+emg+XeQrfFtlyLJCOoyKVYUyqtWcWch7rWpYSx8monnCFb8sgAY3l
        qGM1zODgvrw6EU485bSd2esJftqSWKcvinjDOqo2AGjxAX34/wqmf4NFeqDtyn3Q
        5UNqscCbOnTntsje2LSijoSYnv8MA9aTAJ9bUMEqhNHcAMIwR8zKzga5DTP0ao4e
        d2BiWQufTikGhlKnFHHk09dMUwHPycFOhBNzC/p61bvRwaPQVKeqOIpGJcU1UGpo
        c83/3136xfNa0B6DwZmWnm+XLSEUQj598rbIQVImjl+7KJnsjWWiQ2D/hguITY3j
        aFufcIHixOuztAX/QjJ1Z+wFvPbe23eKk38CK/QEmQ==
        -----END CERTIFICATE-----
        """;
}
