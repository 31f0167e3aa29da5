/*
 * Turns an object and what it holds into JSON text and back, going by the public instance fields
 * that reflection finds. Each direction has a public entry that handles the text and a private
 * overload that calls itself for every field and list item, with the declared type at hand for
 * what the value alone does not tell. Both take their fields from one cache, the only shared
 * state, so names and order agree. Text that does not fit the type ends as a FormatException,
 * which `TryRead` turns into false.
 */
using System.Collections;
using System.Collections.Concurrent;
using System.Diagnostics.CodeAnalysis;
using System.Numerics;
using System.Reflection;
using System.Text;
using System.Text.Encodings.Web;
using System.Text.Json;

namespace Pelmora.Engine;

/// Plain records as JSON objects: public fields are the keys, in their exact case and in declared order, inherited ones first.
/// A text without a value is written as ""; unknown keys are ignored, and absent ones leave a field as the record's constructor made it.
public static class Json
{
    /// <summary>
    /// Filled at the first use of a type and kept from then on. The arrays are handed out as they
    /// are, so callers must not change them.
    /// </summary>
    static readonly ConcurrentDictionary<Type, FieldInfo[]> fields = new();

    public static string Write(object record, bool indented = false)
    {
        using var buffer = new MemoryStream();
        // The writer has to be disposed before the buffer is read, because only then does its last
        // part reach the stream.
        using (var writer = new Utf8JsonWriter(buffer, new() { Indented = indented, NewLine = "\n", Encoder = JavaScriptEncoder.UnsafeRelaxedJsonEscaping }))
            Write(writer, record, record.GetType());
        // The stream's array is usually longer than what was written, hence the cut at `Length`.
        return Encoding.UTF8.GetString(buffer.GetBuffer().AsSpan(0, (int)buffer.Length));
    }

    /// False for everything that is not an object with values of the record's types: lists, bare values and `null`, too.
    public static bool TryRead<T>(string? text, [MaybeNullWhen(false)] out T record)
    {
        try
        {
            record = Read<T>(text ?? "");
            return true;
        }
        catch (FormatException)
        {
            record = default;
            return false;
        }
    }

    public static T Read<T>(string text)
    {
        try
        {
            // The elements live only as long as the document, so the record must be complete
            // before this method returns.
            using var document = JsonDocument.Parse(text);
            if (document.RootElement.ValueKind != JsonValueKind.Object) throw new FormatException("The JSON text is not an object.");
            return (T)Read(document.RootElement, typeof(T), "the object")!;
        }
        // A text with half a surrogate pair is an invalid operation.
        catch (Exception error) when (error is JsonException or InvalidOperationException) { throw new FormatException("The text is not JSON.", error); }
    }

    /// <summary>
    /// `type` is the declared type: a null has no other, and the default case looks there for a
    /// primitive. Strings must come before `IEnumerable`, or they would be written as lists of
    /// characters.
    /// </summary>
    static void Write(Utf8JsonWriter writer, object? value, Type type)
    {
        switch (value)
        {
            case null when type == typeof(string): writer.WriteStringValue(""); break;
            case null when ElementOf(type) is not null: writer.WriteStartArray(); writer.WriteEndArray(); break;
            case null: writer.WriteNullValue(); break;
            case string text: writer.WriteStringValue(text); break;
            case bool flag: writer.WriteBooleanValue(flag); break;
            // Kept apart from double: widened, 0.1f would be written as 0.10000000149011612.
            case float number when float.IsFinite(number): writer.WriteNumberValue(number); break;
            case double number when double.IsFinite(number): writer.WriteNumberValue(number); break;
            // JSON has no word for these numbers.
            case float or double: writer.WriteNullValue(); break;
            // Above `long.MaxValue` the `Convert.ToInt64` used further down would throw.
            case ulong number: writer.WriteNumberValue(number); break;
            case Enum: writer.WriteNumberValue(Convert.ToInt64(value)); break;
            case Vector2 place: WritePlace(writer, place.X, place.Y); break;
            case Vector3 place: WritePlace(writer, place.X, place.Y, place.Z); break;
            case IEnumerable list:
                writer.WriteStartArray();
                foreach (var item in list) Write(writer, item, item?.GetType() ?? ElementOf(type) ?? typeof(object));
                writer.WriteEndArray();
                break;
            default:
                if (type.IsPrimitive) { writer.WriteNumberValue(Convert.ToInt64(value)); break; }
                writer.WriteStartObject();
                // The value's own type counts here, so a field declared as a base class also
                // writes what the derived class adds.
                foreach (var field in FieldsOf(value.GetType()))
                {
                    writer.WritePropertyName(field.Name);
                    Write(writer, field.GetValue(value), field.FieldType);
                }
                writer.WriteEndObject();
                break;
        }
    }

    static void WritePlace(Utf8JsonWriter writer, params ReadOnlySpan<float> numbers)
    {
        writer.WriteStartObject();
        for (var i = 0; i < numbers.Length; i++)
        {
            // Cuts one letter out of "xyz": i = 1 gives "y". `ReadRecord` looks for these small
            // letters.
            writer.WritePropertyName("xyz".AsSpan(i, 1));
            Write(writer, numbers[i], typeof(float));
        }
        writer.WriteEndObject();
    }

    /// <summary>
    /// `name` serves only the error message. An enum has the type code of its underlying number and
    /// so goes to `ReadNumber`.
    /// </summary>
    static object? Read(JsonElement value, Type type, string name)
    {
        object? read = Type.GetTypeCode(type) switch
        {
            TypeCode.String when value.ValueKind == JsonValueKind.String => value.GetString(),
            TypeCode.Boolean when value.ValueKind is JsonValueKind.True or JsonValueKind.False => value.GetBoolean(),
            TypeCode.Object when value.ValueKind == JsonValueKind.Array && ElementOf(type) is { } element => ReadList(value, type, element, name),
            TypeCode.Object when value.ValueKind == JsonValueKind.Object => ReadRecord(value, type),
            >= TypeCode.SByte and <= TypeCode.Double when value.ValueKind == JsonValueKind.Number => ReadNumber(value, type),
            _ => null,
        };
        return read ?? throw new FormatException($"{name} is no {type.Name}.");
    }

    /// <summary>
    /// Null when the number does not fit, such as 300 or 1.5 for a byte; `Read` then throws. The
    /// last case can only be SByte, as the caller lets no other code through.
    /// </summary>
    static object? ReadNumber(JsonElement value, Type type)
    {
        object? number = Type.GetTypeCode(type) switch
        {
            TypeCode.Double => value.TryGetDouble(out var read) && double.IsFinite(read) ? (object)read : null,
            TypeCode.Single => value.TryGetSingle(out var read) && float.IsFinite(read) ? read : null,
            TypeCode.UInt64 => value.TryGetUInt64(out var read) ? read : null,
            TypeCode.Int64 => value.TryGetInt64(out var read) ? read : null,
            TypeCode.UInt32 => value.TryGetUInt32(out var read) ? read : null,
            TypeCode.Int32 => value.TryGetInt32(out var read) ? read : null,
            TypeCode.UInt16 => value.TryGetUInt16(out var read) ? read : null,
            TypeCode.Int16 => value.TryGetInt16(out var read) ? read : null,
            TypeCode.Byte => value.TryGetByte(out var read) ? read : null,
            _ => value.TryGetSByte(out var read) ? read : null,
        };
        // `ToObject` also accepts numbers that the enum does not define.
        return number is not null && type.IsEnum ? Enum.ToObject(type, number) : number;
    }

    static object ReadRecord(JsonElement value, Type type)
    {
        // Needs a constructor without parameters, private or not; a class without one fails with
        // an exception that `TryRead` does not catch. A struct stays boxed until the end, so that
        // `SetValue` changes this one and not a copy.
        var record = Activator.CreateInstance(type, nonPublic: true)!;
        var places = type == typeof(Vector2) || type == typeof(Vector3);
        foreach (var field in FieldsOf(type))
            if (value.TryGetProperty(places ? field.Name.ToLowerInvariant() : field.Name, out var part) && part.ValueKind != JsonValueKind.Null)
                field.SetValue(record, Read(part, field.FieldType, field.Name));
        return record;
    }

    static object ReadList(JsonElement value, Type type, Type element, string name)
    {
        var items = Array.CreateInstance(element, value.GetArrayLength());
        var at = 0;
        // Arguments are evaluated from left to right, so name and place share an index: the third
        // item is called "[2]" and stored at 2.
        foreach (var item in value.EnumerateArray()) items.SetValue(Read(item, element, $"{name}[{at}]"), at++);
        // `items` is typed as Array and thus passed as one argument; an object[] would be spread
        // over several.
        return type.IsArray ? items : Activator.CreateInstance(type, items)!;
    }

    /// <summary>
    /// Only arrays and `List&lt;&gt;` itself count. Other collections are written as lists, but not
    /// read from them.
    /// </summary>
    static Type? ElementOf(Type type) =>
        type.IsArray ? type.GetElementType()
        : type.IsGenericType && type.GetGenericTypeDefinition() == typeof(List<>) ? type.GetGenericArguments()[0]
        : null;

    static FieldInfo[] FieldsOf(Type type) => fields.GetOrAdd(type, static type =>
    {
        var found = new List<FieldInfo>();
        // Climbs from the type to its bases and puts each one's fields in front: for C : B : A the
        // order is A, B, C. `DeclaredOnly` keeps inherited fields from appearing twice.
        for (var at = type; at is not null && at != typeof(object); at = at.BaseType)
            found.InsertRange(0, at.GetFields(BindingFlags.Instance | BindingFlags.Public | BindingFlags.DeclaredOnly));
        return [.. found];
    });
}
