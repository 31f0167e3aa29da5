namespace Pelmora.Engine.Drawing;

/// A shader with values of its own. Renderers that share a material and have no own values are drawn in one go.
public sealed class Material(Shader shader)
{
    const string MainTexture = "_MainTex";

    public string Name { get; set; } = shader.Name;
    public Shader Shader { get; set; } = shader;
    public bool Supported => Shader.Supported;
    public ShaderValues Values { get; } = new();

    /// What a sprite replaces by its own texture.
    public Texture? Texture { get => Values.GetTexture(MainTexture); set => Values.Set(MainTexture, value); }

    internal KeywordSet Keywords { get; } = new();

    public void SetKeyword(string name, bool on) => Keywords.Set(name, on);

    public Material Copy()
    {
        var copy = new Material(Shader) { Name = Name };
        copy.Values.CopyFrom(Values);
        copy.Keywords.CopyFrom(Keywords);
        return copy;
    }
}
