global using System.Numerics;
global using static Pelmora.Village.VillageTables;
