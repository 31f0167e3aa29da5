using System.Text.Encodings.Web;
using System.Text.Json;
using System.Text.Json.Serialization;
using System.Text.Json.Serialization.Metadata;
using System.Text.Unicode;

namespace Hobrin;

/// Claim records as the JSON payload of a token and back.
public static class TicketClaims
{
    // Letters stay letters: escaped, a long Cyrillic name would take a fifth of a ticket's room.
    static readonly TicketClaimsJson Json = new(new JsonSerializerOptions
    {
        IncludeFields = true,
        Encoder = JavaScriptEncoder.Create(UnicodeRanges.All),
        Converters = { new TextOrEmpty() },
    });

    public static string Write<T>(T claims) where T : class => JsonSerializer.Serialize(claims, Type<T>());

    /// The claims, or null when the payload isn't a JSON record of this kind. Missing and null texts are empty.
    public static T? Read<T>(string? payload) where T : class
    {
        if (payload is null) return null;
        try { return JsonSerializer.Deserialize(payload, Type<T>()); }
        catch (JsonException) { return null; }
    }

    static JsonTypeInfo<T> Type<T>() => (JsonTypeInfo<T>)(Json.GetTypeInfo(typeof(T))
        ?? throw new ArgumentException($"{typeof(T).Name} is no claims record."));

    sealed class TextOrEmpty : JsonConverter<string>
    {
        public override bool HandleNull => true;
        public override string Read(ref Utf8JsonReader reader, Type type, JsonSerializerOptions options) => reader.TokenType switch
        {
            JsonTokenType.String => reader.GetString()!,
            JsonTokenType.Null => "",
            _ => throw new JsonException("A text was expected."),
        };
        public override void Write(Utf8JsonWriter writer, string value, JsonSerializerOptions options) => writer.WriteStringValue(value ?? "");
    }
}

[JsonSerializable(typeof(JoinTicketClaims))]
[JsonSerializable(typeof(ObserverTicketClaims))]
[JsonSerializable(typeof(ResumeCredentialClaims))]
sealed partial class TicketClaimsJson : JsonSerializerContext;
