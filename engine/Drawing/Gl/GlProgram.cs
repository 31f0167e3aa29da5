using System.Numerics;
using Silk.NET.OpenGL;

namespace Pelmora.Engine.Drawing.Gl;

/// A shader with a set of keywords as the graphics card runs it. It sends only inputs that changed since the last piece.
sealed unsafe class GlProgram
{
    const string MainTexture = "_MainTex", Object = "_Object", Receives = "_ReceivesShadow";

    enum Kind { Number, Whole, Texture, Object }

    struct Input
    {
        public string Name;
        public int Place, Parts, Length, Unit;
        public Kind Kind;
        public bool Own;
        public Texture? Texture;
    }

    readonly GlDevice device;
    readonly uint program;
    readonly Input[] inputs;
    readonly List<int> textures = [];
    readonly int mainTexture = -1, objectPlace = -1, receivesPlace = -1;
    Material? material;
    int materialVersion, globalsVersion;
    bool someOwn;
    bool? receivesNow;
    Matrix4x4 objectNow;

    public GlProgram(GlDevice device, uint program)
    {
        (this.device, this.program) = (device, program);
        var gl = device.Gl;
        gl.UseProgram(program);
        var block = gl.GetUniformBlockIndex(program, "CameraBlock");
        if (block != uint.MaxValue) gl.UniformBlockBinding(program, block, 0);
        gl.GetProgram(program, ProgramPropertyARB.ActiveUniforms, out var count);
        var found = new List<Input>();
        for (uint i = 0; i < count; i++)
        {
            var name = gl.GetActiveUniform(program, i, out var length, out var type);
            if (name.EndsWith("[0]", StringComparison.Ordinal)) name = name[..^3];
            var place = gl.GetUniformLocation(program, name);
            if (place < 0) continue;
            var input = new Input { Name = string.Intern(name), Place = place, Length = length, Parts = 1 };
            switch (type)
            {
                case UniformType.Bool when name == Receives:
                    receivesPlace = place;
                    continue;
                case UniformType.Float: break;
                case UniformType.FloatVec2: input.Parts = 2; break;
                case UniformType.FloatVec3: input.Parts = 3; break;
                case UniformType.FloatVec4: input.Parts = 4; break;
                case UniformType.Int or UniformType.Bool: input.Kind = Kind.Whole; break;
                case UniformType.Sampler2D:
                    input.Kind = Kind.Texture;
                    input.Unit = textures.Count;
                    gl.Uniform1(place, input.Unit);
                    textures.Add(found.Count);
                    if (name == MainTexture) mainTexture = found.Count;
                    break;
                case UniformType.FloatMat4 when name == Object:
                    input.Kind = Kind.Object;
                    objectPlace = place;
                    break;
                default: throw new FormatException($"Inputs of type {type} are not supported: {name}.");
            }
            found.Add(input);
        }
        inputs = [.. found];
        device.Used(program);
    }

    /// Makes everything ready for the next piece. Own values stand above the material's, these above everybody's.
    public void Use(Material wanted, ShaderValues? own, Texture? main, in Matrix4x4 place, bool receivesShadow)
    {
        device.Use(program);
        var globals = device.Globals;
        if (material != wanted || materialVersion != wanted.Values.Version || globalsVersion != globals.Version)
        {
            (material, materialVersion, globalsVersion) = (wanted, wanted.Values.Version, globals.Version);
            for (var i = 0; i < inputs.Length; i++) SendShared(i);
            someOwn = false;
        }
        else if (someOwn)
        {
            for (var i = 0; i < inputs.Length; i++)
                if (inputs[i].Own && (own is null || !own.Has(inputs[i].Name))) SendShared(i);
            someOwn = false;
        }
        if (own is not null)
            foreach (ref readonly var entry in own.Entries)
                if (IndexOf(entry.Name) is >= 0 and var at)
                {
                    Send(ref inputs[at], entry);
                    inputs[at].Own = someOwn = true;
                }
        foreach (var at in textures) device.Bind(inputs[at].Unit, at == mainTexture && main is not null ? main : inputs[at].Texture, at == mainTexture);
        if (receivesPlace >= 0 && receivesNow != receivesShadow)
        {
            receivesNow = receivesShadow;
            device.Gl.Uniform1(receivesPlace, receivesShadow ? 1 : 0);
        }
        if (objectPlace >= 0 && objectNow != place)
        {
            objectNow = place;
            fixed (Matrix4x4* first = &objectNow) device.Gl.UniformMatrix4(objectPlace, 1, false, (float*)first);
        }
    }

    int IndexOf(string name)
    {
        for (var i = 0; i < inputs.Length; i++)
            if (ReferenceEquals(inputs[i].Name, name)) return i;
        for (var i = 0; i < inputs.Length; i++)
            if (inputs[i].Name == name) return i;
        return -1;
    }

    void SendShared(int at)
    {
        ref var input = ref inputs[at];
        input.Own = false;
        if (input.Kind is Kind.Object) return;
        if (material!.Values.Find(input.Name, out var entry) || device.Globals.Find(input.Name, out entry)) Send(ref input, entry);
        else Send(ref input, default);
    }

    void Send(ref Input input, in ShaderValues.Entry entry)
    {
        var gl = device.Gl;
        var value = entry.Value;
        switch (input.Kind)
        {
            case Kind.Texture: input.Texture = entry.Texture; break;
            case Kind.Whole: gl.Uniform1(input.Place, (int)value.X); break;
            case Kind.Number when input.Length > 1 && input.Parts == 4:
                var list = entry.List is null ? [] : entry.List.AsSpan(0, Math.Min(entry.Length, input.Length));
                fixed (Vector4* first = list)
                    if (list.Length > 0) gl.Uniform4(input.Place, (uint)list.Length, (float*)first);
                break;
            case Kind.Number when input.Parts == 1: gl.Uniform1(input.Place, value.X); break;
            case Kind.Number when input.Parts == 2: gl.Uniform2(input.Place, value.X, value.Y); break;
            case Kind.Number when input.Parts == 3: gl.Uniform3(input.Place, value.X, value.Y, value.Z); break;
            case Kind.Number: gl.Uniform4(input.Place, value.X, value.Y, value.Z, value.W); break;
        }
    }
}
