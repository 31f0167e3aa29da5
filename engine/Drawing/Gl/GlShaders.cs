using Silk.NET.OpenGL;

namespace Pelmora.Engine.Drawing.Gl;

/// Makes programs from shaders when they are first drawn. One that the card refuses is reported once; the plain sprite shader stands in.
sealed class GlShaders(GlDevice device, Resources resources, Log log)
{
    readonly Dictionary<(Shader, int), GlProgram?> made = [];
    string? common;
    Material? plain;

    /// Draws a picture times a colour.
    public Material Plain => plain ??= new(resources.Need<Shader>("Engine/Sprite"));

    public bool Supports(Shader shader) => Variant(shader, 0) is not null;

    public GlProgram For(Shader shader, int switches) => Variant(shader, switches) ?? Variant(Plain.Shader, 0)!;

    GlProgram? Variant(Shader shader, int switches)
    {
        if (made.TryGetValue((shader, switches), out var program)) return program;
        try { program = Link(shader, switches); }
        catch (FormatException error) when (shader != Plain.Shader) { log.Error(error.Message); }
        return made[(shader, switches)] = program;
    }

    GlProgram Link(Shader shader, int switches)
    {
        var gl = device.Gl;
        var program = gl.CreateProgram();
        var vertex = Compile(shader, switches, ShaderType.VertexShader, "VERTEX");
        var fragment = Compile(shader, switches, ShaderType.FragmentShader, "FRAGMENT");
        gl.AttachShader(program, vertex);
        gl.AttachShader(program, fragment);
        gl.LinkProgram(program);
        gl.DeleteShader(vertex);
        gl.DeleteShader(fragment);
        gl.GetProgram(program, ProgramPropertyARB.LinkStatus, out var linked);
        if (linked == 0) throw new FormatException($"Shader {shader.Name}: {gl.GetProgramInfoLog(program)}");
        return new(device, program);
    }

    uint Compile(Shader shader, int switches, ShaderType type, string stage)
    {
        var gl = device.Gl;
        common ??= resources.Need<Shader>("Engine/Common").Source;
        var text = $"#version 330 core\n#define {stage}\n";
        for (var i = 0; i < shader.Keywords.Length; i++)
            if ((switches >> i & 1) != 0) text += $"#define {shader.Keywords[i].Name}\n";
        var compiled = gl.CreateShader(type);
        gl.ShaderSource(compiled, $"{text}{common}\n#line 1\n{shader.Source}");
        gl.CompileShader(compiled);
        gl.GetShader(compiled, ShaderParameterName.CompileStatus, out var good);
        if (good == 0) throw new FormatException($"Shader {shader.Name}: {gl.GetShaderInfoLog(compiled)}");
        return compiled;
    }
}
