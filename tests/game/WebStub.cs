/*
 * A small HTTP server for tests. The constructor finds a port and starts Serve in the background,
 * which takes one request at a time, records it in Requests, asks Answer and replies. Tests set
 * Answer and read Requests from their own thread, hence the concurrent queue. Closing the listener
 * ends the loop.
 */
using System.Collections.Concurrent;
using System.Net;
using System.Net.Sockets;
using System.Text;

namespace Pelmora.Game;

/// Stands for a service beside the game: answers on loopback as the test says, and remembers what it was asked.
sealed class WebStub : IDisposable
{
    readonly HttpListener listener;

    public sealed record Request(string Method, string Path, string Body, string? Secret, string? ContentType, string? Authorization);

    public WebStub()
    {
        listener = Listen();
        _ = Task.Run(Serve);
    }

    public string Url { get; private set; } = "";
    public ConcurrentQueue<Request> Requests { get; } = [];

    /// Status and body for each request.
    public Func<Request, (int Status, string Body)> Answer { get; set; } = _ => (200, "");

    /// <summary>
    /// Path is the raw URL, so a query string counts as part of the ending.
    /// </summary>
    public IEnumerable<Request> To(string ending) => Requests.Where(request => request.Path.EndsWith(ending, StringComparison.Ordinal));

    /// <summary>
    /// Makes the waiting GetContextAsync throw, by which Serve returns.
    /// </summary>
    public void Dispose() => listener.Close();

    /// Between finding a free port and taking it another test may have taken it.
    HttpListener Listen()
    {
        while (true)
        {
            // Port 0 lets the system choose. The probe must be released before HttpListener can
            // take the number, and Url is set anew in each round, so it matches the listener
            // returned.
            using (var free = new TcpListener(IPAddress.Loopback, 0))
            {
                free.Start();
                Url = $"http://127.0.0.1:{((IPEndPoint)free.LocalEndpoint).Port}";
            }
            var made = new HttpListener();
            made.Prefixes.Add(Url + "/");
            try
            {
                made.Start();
                return made;
            }
            catch (HttpListenerException) { made.Close(); }
        }
    }

    async Task Serve()
    {
        while (true)
        {
            HttpListenerContext call;
            try { call = await listener.GetContextAsync(); }
            catch (Exception closed) when (closed is HttpListenerException or ObjectDisposedException) { return; }
            using var reader = new StreamReader(call.Request.InputStream);
            var request = new Request(call.Request.HttpMethod, call.Request.RawUrl!, await reader.ReadToEndAsync(),
                call.Request.Headers["X-Hobrin-Match-Secret"], call.Request.ContentType, call.Request.Headers["Authorization"]);
            // Recorded before Answer runs, so an answer can already count the present request.
            Requests.Enqueue(request);
            var (status, body) = Answer(request);
            try
            {
                call.Response.StatusCode = status;
                // A redirect leads back to this stub, so a client that follows it shows up in
                // Requests with /elsewhere.
                if (status is >= 300 and < 400) call.Response.RedirectLocation = Url + "/elsewhere";
                call.Response.Close(Encoding.UTF8.GetBytes(body), willBlock: false);
            }
            catch (Exception gone) when (gone is HttpListenerException or ObjectDisposedException) { }
        }
    }
}
