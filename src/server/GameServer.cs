using System.Collections.Concurrent;
using System.IO.Pipelines;
using System.Net;
using System.Net.Sockets;
using System.Security.Cryptography.X509Certificates;
using Microsoft.AspNetCore.Builder;
using Microsoft.AspNetCore.Connections;
using Microsoft.AspNetCore.Hosting;
using Microsoft.AspNetCore.Server.Kestrel.Core;
using Microsoft.Extensions.DependencyInjection;
using Microsoft.Extensions.Hosting;

namespace Server;

/// <summary>Accounts, clubs, files and the wire between two players, behind one port. It knows nothing of football.</summary>
public sealed class GameServer : IAsyncDisposable
{
    readonly ServerOptions options;
    readonly Store store;
    readonly MatchLink link;
    readonly Lobby lobby;
    readonly WebApplication web;
    readonly ConcurrentDictionary<House, int> lines = new();
    readonly Allowance newcomers, requests;
    readonly Journal journal;
    /// <summary>Made when the first one needs it: it takes a moment.</summary>
    readonly Lazy<X509Certificate2> certificate;
    int connections;

    /// <summary>Null: the port is taken, most likely by another copy of the game that serves already.</summary>
    public static async Task<GameServer?> Start(ServerOptions options)
    {
        int port = options.Port;
        for (int attempt = 0; ; attempt++)
        {
            // A free port must be free for both.
            if (options.Port == 0) port = FreePort(options.Address);
            GameServer? server = null;
            try
            {
                server = new GameServer(options, port);
                await server.web.StartAsync();
                return server;
            }
            catch (Exception fault)
            {
                if (server != null) await server.DisposeAsync();
                if (!IsPortTaken(fault)) throw;
                if (options.Port != 0 || attempt == 10) return null;
            }
        }
    }

    /// <summary>By another UDP socket, or by another listener.</summary>
    static bool IsPortTaken(Exception fault) => fault is SocketException { SocketErrorCode: SocketError.AddressAlreadyInUse }
        or IOException { InnerException: AddressInUseException };

    static int FreePort(IPAddress address)
    {
        using Socket socket = new(address.AddressFamily, SocketType.Stream, ProtocolType.Tcp);
        socket.Bind(new IPEndPoint(address, 0));
        return ((IPEndPoint)socket.LocalEndPoint!).Port;
    }

    GameServer(ServerOptions options, int port)
    {
        this.options = options;
        newcomers = new(options.NewLinesAMinute, 1);
        // So many at once as in eight seconds.
        requests = new(8 * options.RequestsASecond, 8 / 60.0);
        journal = new(options);
        Port = port;
        // The port first: whoever has it has the file, too.
        link = new MatchLink(options, port) { Journal = journal };
        try { store = Store.Open(options.DataFile, options.Log, options.BeginsAnew); }
        catch
        {
            link.Dispose();
            throw;
        }
        link.Store = store;
        certificate = new(() => ServerCertificate.Load(store));
        lobby = new Lobby(options, store, link, journal);
        link.Ended = lobby.Over;
        web = Web(port);
    }

    public int Port { get; }
    public int Matches => link.Count;

    /// <summary>For whoever measures it.</summary>
    internal long PiecesMade => link.PiecesMade;
    internal long PiecesLate => link.PiecesLate;

    // For whoever runs it

    /// <summary>What friends type at the first contact.</summary>
    public string KeyLetters => ServerKey.LettersOf(ServerKey.Of(certificate.Value));

    /// <summary>Who is here now.</summary>
    public IReadOnlyList<Visitor> Present => lobby.Present();

    /// <summary>By his code or his name. He does not get in again until `LetIn`. Null: nobody here is called so, or several
    /// are.</summary>
    public Visitor? ThrowOut(string who) => lobby.ThrowOut(who);

    /// <summary>False: he has not been thrown out.</summary>
    public bool LetIn(string code) => store.LetIn(code);

    /// <summary>No new matches; those that run are played to their end.</summary>
    public async Task Finish()
    {
        lobby.TakesNoMatches = true;
        while (link.Count > 0) await Task.Delay(200);
    }

    public async ValueTask DisposeAsync()
    {
        using CancellationTokenSource atOnce = new(500);
        try { await web.StopAsync(atOnce.Token); }
        catch (OperationCanceledException) { }
        await web.DisposeAsync();
        link.Dispose();
        store.Dispose();
        if (certificate.IsValueCreated) certificate.Value.Dispose();
    }

    WebApplication Web(int port)
    {
        WebApplicationBuilder builder = WebApplication.CreateEmptyBuilder(new());
        builder.WebHost.UseKestrelCore().UseKestrelHttpsConfiguration().ConfigureKestrel(kestrel =>
        {
            kestrel.AddServerHeader = false;
            kestrel.Limits.MaxConcurrentConnections = options.Connections;
            kestrel.Limits.MaxRequestHeadersTotalSize = kestrel.Limits.MaxRequestLineSize = 4096;
            kestrel.Limits.RequestHeadersTimeout = kestrel.Limits.KeepAliveTimeout = TimeSpan.FromSeconds(5);
            kestrel.Limits.MaxRequestBodySize = 0;
            kestrel.Listen(options.Address, port, Listen);
        });
        builder.Services.AddSingleton<IHostLifetime, Lifetime>();
        WebApplication app = builder.Build();
        app.Run(new WebFiles(options).Answer);
        return app;
    }

    /// <summary>Without it the web server takes every signal that ends a program for itself, and the program goes on.</summary>
    sealed class Lifetime : IHostLifetime
    {
        public Task WaitForStartAsync(CancellationToken cancellationToken) => Task.CompletedTask;
        public Task StopAsync(CancellationToken cancellationToken) => Task.CompletedTask;
    }

    // The first byte tells who calls: 22 is TLS, G a file, everything else a game. Inside TLS the second byte tells it again.
    void Listen(ListenOptions listen)
    {
        const int tls = 22;
        ConnectionDelegate? inside = null;
        listen.Protocols = HttpProtocols.Http1;
        listen.Use(next => async context =>
        {
            if (!Enter(context)) return;
            try
            {
                int first = await FirstByte(context);
                if (first == tls) await next(context);
                else if (first == 'G') await inside!(context);
                // What strangers on the way could read stays inside this computer.
                else if (first >= 0 && House.Of(context).IsHere) await inside!(context);
            }
            finally { Leave(context); }
        });
        listen.UseHttps(https =>
        {
            https.ServerCertificateSelector = (_, _) => certificate.Value;
            https.HandshakeTimeout = TimeSpan.FromSeconds(options.FirstMessageWithin);
        });
        listen.Use(next => inside = async context =>
        {
            int first = await FirstByte(context);
            if (first == 'G') await next(context);
            else if (first >= 0) await Serve(context);
        });
    }

    async Task Serve(ConnectionContext context)
    {
        Connection connection = new(context, options, journal, requests);
        try { await connection.Run(lobby.Receive); }
        finally { lobby.Leave(connection); }
    }

    /// <summary>-1: nothing came.</summary>
    async Task<int> FirstByte(ConnectionContext context)
    {
        using CancellationTokenSource patience = new(TimeSpan.FromSeconds(options.FirstMessageWithin));
        try
        {
            ReadResult read = await context.Transport.Input.ReadAsync(patience.Token);
            int first = read.Buffer.IsEmpty ? -1 : read.Buffer.FirstSpan[0];
            context.Transport.Input.AdvanceTo(read.Buffer.Start);
            return first;
        }
        catch (Exception fault) when (fault is OperationCanceledException or IOException) { return -1; }
    }

    bool Enter(ConnectionContext context)
    {
        House house = House.Of(context);
        if (!newcomers.Take(house))
        {
            journal.Refuse(house, "who comes too often.");
            return false;
        }
        int all = Interlocked.Increment(ref connections), here = lines.AddOrUpdate(house, 1, (_, count) => count + 1);
        if (all <= options.Connections && here <= options.ConnectionsAnAddress) return true;
        Leave(context);
        journal.Refuse(house, all > options.Connections ? "as all lines are taken." : $"who has {here - 1} lines already.");
        return false;
    }

    void Leave(ConnectionContext context)
    {
        House house = House.Of(context);
        Interlocked.Decrement(ref connections);
        if (lines.AddOrUpdate(house, 0, (_, count) => count - 1) <= 0) lines.TryRemove(KeyValuePair.Create(house, 0));
    }
}
