global using System.Collections.Frozen;
global using System.Numerics;
global using Hobrin.Presentation;
global using static Pelmora.Village.NetCommand;
global using static Pelmora.Village.VillageTables;
global using Pelmora.Engine;
global using Pelmora.Engine.Audio;
global using Pelmora.Engine.Drawing;
