/*
 * Collects, message by message, the types and fields seen by Note, so that Empty can list by full
 * name the fields that never held a value.
 */
using System.Collections;
using Google.Protobuf;
using Google.Protobuf.Reflection;

namespace Pelmora.Rules.Social;

/// Which fields of what was sent have ever held something.
sealed class FilledFields
{
    readonly HashSet<MessageDescriptor> sent = [];
    readonly HashSet<FieldDescriptor> filled = [];

    public IEnumerable<string> Empty => sent.SelectMany(message => message.Fields.InDeclarationOrder()).Except(filled).Select(each => each.FullName).Order();

    public void Note(IMessage message)
    {
        sent.Add(message.Descriptor);
        foreach (var field in message.Descriptor.Fields.InDeclarationOrder())
        {
            // Message fields are visited again even when filled, as another nested message may
            // fill other fields.
            if (field.FieldType != FieldType.Message && filled.Contains(field)) continue;
            var value = field.Accessor.GetValue(message);
            // Zero counts as empty, for numbers and enums alike, while a nested message counts as
            // filled even if its own fields are empty.
            if (value is null or "" or false or IList { Count: 0 } || value is not (IMessage or IList) && Convert.ToDouble(value is string or ByteString or true ? 1 : value) == 0) continue;
            filled.Add(field);
            if (value is IMessage one) Note(one);
            else if (value is IList many)
                foreach (var each in many.OfType<IMessage>()) Note(each);
        }
    }
}
