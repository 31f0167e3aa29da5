/*
 * Builds small geometry files in memory and gives them to ReliefReader, either directly or as a
 * resource of a TinyVillage. The direct tests pin down the conversion of corners and the refusal
 * of damaged bytes. The last one follows a relief into the scene, where it takes the place of the
 * building's sprite and gets its drawing order from the view.
 */
using System.Text;
using Pelmora.Engine.Drawing;

namespace Pelmora.Village;

/// Solid houses of the plain view.
public class ReliefTests
{
    static byte[] Relief(int count, params (string Name, int Width, int Height, float[] Numbers)[] solids)
    {
        using var bytes = new MemoryStream();
        // The writer is closed before the bytes are taken, so that all it has buffered is in the
        // stream.
        using (var file = new BinaryWriter(bytes, Encoding.UTF8))
        {
            // A span is written bare, while the name below gets its length in front.
            file.Write("QRN1"u8);
            file.Write(count);
            foreach (var (name, width, height, numbers) in solids)
            {
                file.Write(name);
                file.Write((ushort)width);
                file.Write((ushort)height);
                // Six numbers make a corner, so the 18 of Triangle are three corners.
                file.Write(numbers.Length / 6);
                foreach (var number in numbers) file.Write(number);
            }
        }
        return bytes.ToArray();
    }

    static readonly float[] Triangle = [-16, -32, 0, 10, 5, 1, 16, 0, -64, -96, 48, 0.5f, 16, 0, 0, 20, 60, 0];

    [Fact]
    public void Corners_lie_in_the_picture_or_on_the_joinery_sheet()
    {
        var mesh = ReliefReader.Read(Relief(2, ("Well", 40, 60, Triangle), ("Пусто", 1, 1, [])), 32)["Well"];
        // Pixels are divided by 32 and y is turned over: -32 becomes 1 and -64 becomes -2.
        Assert.Equal([new(-0.5f, 1, 0), new(0.5f, 0, -2), new(0.5f, 0, 0)], mesh.Positions);
        // On the picture, x counts from the middle and y from the opposite edge: 10 - 40 / 2 = -10
        // and 60 - 5 = 55.
        Assert.Equal([new(-10, 55, 0, 0), new(-1025, 0.5f, 0, 0), new(0, 0, 0, 0)], mesh.Texture0!);
        Assert.Equal(new Vector3(6.25f), mesh.Bounds.Size);
        Assert.Equal((default, "Well relief"), (mesh.Bounds.Center, mesh.Name));
    }

    [Fact]
    public void A_damaged_file_stops_the_building()
    {
        Assert.Empty(ReliefReader.Read(Relief(0), 32));
        var whole = Relief(1, ("Well", 40, 60, Triangle));
        Assert.Equal("Quarn geometry format", Assert.Throws<InvalidOperationException>(() => ReliefReader.Read([.. "QRN2"u8, .. whole[4..]], 32)).Message);
        Assert.Throws<InvalidOperationException>(() => ReliefReader.Read(Relief(2, ("Well", 1, 1, []), ("Well", 1, 1, [])), 32));
        // Twelve numbers are two corners, which make no triangle.
        Assert.Throws<InvalidOperationException>(() => ReliefReader.Read(Relief(1, ("Well", 1, 1, Triangle[..12])), 32));
        // Every cut must fail, but where it falls decides the kind of exception, hence ThrowsAny.
        for (var length = 0; length < whole.Length; length++) Assert.ThrowsAny<Exception>(() => ReliefReader.Read(whole[..length], 32));
    }

    [Fact]
    public void A_house_with_a_relief_stands_as_a_solid_thing_and_is_sorted_anew_when_the_view_turns()
    {
        using var tiny = new TinyVillage(TinyVillage.Layout("""{"asset":"Bakehouse","x":100,"y":200,"flip":true},{"asset":"Granary","x":300,"y":200}"""), plain: true,
            resources: it => it.Register("QuarnFlat/Village/relief", () => Relief(1, ("Bakehouse", 40, 60, Triangle))));
        var drawings = tiny.Village.Figures.renderedVillage;
        Assert.False(drawings.Child("Bakehouse")!.Get<SpriteRenderer>()!.Enabled);
        Assert.True(drawings.Child("Granary")!.Get<SpriteRenderer>()!.Enabled);
        var solid = drawings.Child("Bakehouse relief")!.Get<MeshRenderer>()!;
        // The depth is taken one pixel below the y of the layout, 201 for 200.
        Assert.Equal(tiny.Village.View.ViewDepth(new(100, 201)), solid.Order);
        tiny.Press(Engine.Input.Key.Q);
        tiny.Tick(30);
        // Its middle lies 16 pixels to the left, since it is mirrored.
        Assert.Equal(tiny.Village.View.ViewDepth(new(84, 201)), solid.Order);
        // Turning the view changes the order of the solid thing but does not rotate it.
        Assert.Equal(System.Numerics.Quaternion.Identity, solid.SceneObject.Rotation);
        Assert.Equal("", tiny.Log);
    }
}
