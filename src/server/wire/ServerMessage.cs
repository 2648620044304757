using System.Buffers.Binary;
using System.Text;
using System.Text.Encodings.Web;
using System.Text.Json;
using System.Text.Json.Nodes;

namespace Server;

/// <summary>Creates and reads messages. A message consists of its ID and its content: usually the length of a JSON text, then the
/// text.</summary>
public static class ServerMessage
{
    static readonly JsonDocumentOptions limits = new() { MaxDepth = 16 };
    /// <summary>Names in any language are sent unescaped: escapes would take twice the space, and messages are small.</summary>
    static readonly JavaScriptEncoder encoder = JavaScriptEncoder.UnsafeRelaxedJsonEscaping;
    static readonly JsonSerializerOptions serializerOptions = new() { Encoder = encoder };

    public static byte[] Of(int id, ReadOnlySpan<byte> content = default)
    {
        byte[] message = new byte[2 + content.Length];
        BinaryPrimitives.WriteUInt16LittleEndian(message, (ushort)id);
        content.CopyTo(message.AsSpan(2));
        return message;
    }

    public static byte[] Of(int id, JsonObject content) => Of(id, content.ToJsonString(serializerOptions));

    /// <summary>Returns a message with JSON that is already serialised.</summary>
    public static byte[] Of(int id, string json)
    {
        byte[] text = Encoding.UTF8.GetBytes(json);
        byte[] message = new byte[4 + text.Length];
        BinaryPrimitives.WriteUInt16LittleEndian(message, (ushort)id);
        BinaryPrimitives.WriteUInt16LittleEndian(message.AsSpan(2), checked((ushort)text.Length));
        text.CopyTo(message, 4);
        return message;
    }

    /// <summary>Returns the number of bytes that a text takes in a message.</summary>
    public static int SizeOf(string text) => JsonEncodedText.Encode(text, encoder).EncodedUtf8Bytes.Length;

    public static int IdOf(ReadOnlySpan<byte> message) =>
        message.Length < 2 ? -1 : BinaryPrimitives.ReadUInt16LittleEndian(message);

    /// <summary>Returns the JSON content. Throws if it is not an object, or nested too deeply.</summary>
    public static JsonElement ParseJson(ReadOnlySpan<byte> message)
    {
        if (message.Length < 4 || BinaryPrimitives.ReadUInt16LittleEndian(message[2..]) is var length
            && length > message.Length - 4)
            throw new InvalidDataException("A text is shorter than its stated length.");
        byte[] text = message.Slice(4, length).ToArray();
        using JsonDocument document = JsonDocument.Parse(text, limits);
        if (!HasValidCharacters(text)) throw new InvalidDataException("A text contains invalid characters.");
        JsonElement json = document.RootElement.Clone();
        return json.ValueKind == JsonValueKind.Object ? json : throw new InvalidDataException("The content is no JSON object.");
    }

    /// <summary>Returns false if a text contains half of a surrogate pair. Reading it would cause an exception, as if the server
    /// was at fault.</summary>
    static bool HasValidCharacters(ReadOnlySpan<byte> json)
    {
        if (!System.Text.Unicode.Utf8.IsValid(json)) return false;
        Utf8JsonReader reader = new(json);
        try
        {
            while (reader.Read())
                if (reader.ValueIsEscaped) reader.GetString();
            return true;
        }
        catch (InvalidOperationException) { return false; }
    }

    // Fields of messages. A missing field, or one of another type, means that the message is damaged.

    public static int Int(this JsonElement json, string name, int min, int max)
    {
        if (json.TryGetProperty(name, out JsonElement value) && value.ValueKind == JsonValueKind.Number
            && value.TryGetInt32(out int number) && number >= min && number <= max) return number;
        throw new InvalidDataException($"\"{name}\" is not a number from {min} to {max}.");
    }

    public static string Text(this JsonElement json, string name, int maxLength)
    {
        if (json.TryGetProperty(name, out JsonElement value) && value.ValueKind == JsonValueKind.String
            && value.GetString() is { } text && text.Length <= maxLength) return text;
        throw new InvalidDataException($"\"{name}\" is not a text of up to {maxLength} characters.");
    }

    public static bool Bool(this JsonElement json, string name) =>
        json.TryGetProperty(name, out JsonElement value) && value.ValueKind == JsonValueKind.True;
}
