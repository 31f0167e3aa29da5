using Pelmora;
using Pelmora.Engine;

// Opens a window with every screen of the interface and every drawing; the arrow keys turn the pages.
// With a folder it saves a picture of each page there instead, and needs no display.
var folder = args is [var named] ? Directory.CreateDirectory(named).FullName : null;
using var app = new App(new() { Arguments = folder is null ? args : ["--batch"] });
app.Scenes.Register("Gallery", scene => scene.Create("Pages").Add<PageTurner>(turner => turner.Folder = folder));
app.Start("Gallery");
return app.Run();
