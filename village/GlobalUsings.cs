global using System.Collections.Frozen;
global using System.Numerics;
global using static Pelmora.Village.VillageTables;
global using Colour = System.Numerics.Vector4;
