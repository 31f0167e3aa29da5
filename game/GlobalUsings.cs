global using Pelmora.Match;
