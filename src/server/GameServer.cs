using System.IO.Pipelines;
using System.Net;
using System.Net.Security;
using System.Net.Sockets;
using System.Security.Cryptography.X509Certificates;
using Microsoft.AspNetCore.Builder;
using Microsoft.AspNetCore.Connections;
using Microsoft.AspNetCore.Hosting;
using Microsoft.AspNetCore.Server.Kestrel.Core;
using Microsoft.AspNetCore.Server.Kestrel.Https;
using Microsoft.Extensions.DependencyInjection;
using Microsoft.Extensions.Hosting;

namespace Server;

/// <summary>The game server: accounts, clubs, downloads and the connection between two players, all on one port. It knows nothing
/// about football.</summary>
public sealed class GameServer : IAsyncDisposable
{
    readonly ServerOptions options;
    readonly Store store;
    readonly MatchLink link;
    readonly Lobby lobby;
    readonly WebApplication web;
    readonly Allowance requests;
    readonly Journal journal;
    /// <summary>Created on first use, as that takes a moment.</summary>
    readonly Lazy<X509Certificate2> certificate;
    /// <summary>Shared by all connections, as creating it searches the disk for the certificate's chain.</summary>
    readonly Lazy<SslServerAuthenticationOptions> hiding;

    /// <summary>Returns `null` if the port is taken, most likely by a server in another copy of the game.</summary>
    public static async Task<GameServer?> Start(ServerOptions options)
    {
        int port = options.Port;
        for (int attempt = 0; ; attempt++)
        {
            // A free port must be free for both TCP and UDP.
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

    /// <summary>Whether another program already uses the port, for UDP or for TCP.</summary>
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
        requests = new(options.RequestsAtOnce, (double)options.RequestsAtOnce / options.RequestsAMinute);
        journal = new(options);
        Port = port;
        // The port comes first: the process that owns it also owns the database.
        link = new MatchLink(options, port) { Journal = journal };
        try { store = Store.Open(options.DataFile, options.Log, options.BeginsAnew); }
        catch
        {
            link.Dispose();
            throw;
        }
        link.Store = store;
        certificate = new(() => ServerCertificate.Load(store));
        hiding = new(() => new()
        {
            ServerCertificateContext = SslStreamCertificateContext.Create(certificate.Value, null, true),
        });
        lobby = new Lobby(options, store, link, journal);
        link.Ended = lobby.Over;
        foreach (OpenMatch match in store.TakeOpen()) link.Reopen(match);
        web = Web(port);
    }

    public int Port { get; }
    public int Matches => link.Count;

    /// <summary>For benchmarks.</summary>
    internal long PiecesMade => link.PiecesMade;
    internal long PiecesLate => link.PiecesLate;

    // For the server's operator

    /// <summary>Short form of the server's key, which users type when they connect for the first time.</summary>
    public string KeyLetters => ServerKey.LettersOf(ServerKey.Of(certificate.Value));

    /// <summary>The players who are connected now.</summary>
    public IReadOnlyList<Visitor> Present => lobby.Present();

    /// <summary>Disconnects a player, by code or name, and bans the account until `LetIn`. Returns `null` if no connected player
    /// has this name, or if several do.</summary>
    public Visitor? ThrowOut(string who) => lobby.ThrowOut(who);

    /// <summary>Returns false if no player with this code is banned.</summary>
    public bool LetIn(string code) => store.LetIn(code);

    /// <summary>Refuses new matches, and waits until the running ones are over. Disputed matches get some time for the judge;
    /// after that they do not count.</summary>
    public async Task Finish()
    {
        lobby.TakesNoMatches = true;
        while (link.Played > 0) await Task.Delay(200);
        await Judged(120000);
        await Task.Run(link.Quarrels.Close);
        // For those that are being judged right now.
        await Judged(10000);

        async Task Judged(int most)
        {
            for (long end = Environment.TickCount64 + most; link.Count > 0 && Environment.TickCount64 < end;) await Task.Delay(200);
        }
    }

    public async ValueTask DisposeAsync()
    {
        using CancellationTokenSource atOnce = new(500);
        try { await web.StopAsync(atOnce.Token); }
        catch (OperationCanceledException) { }
        await web.DisposeAsync();
        link.Quarrels.Forget();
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
            kestrel.Limits.MaxRequestHeadersTotalSize = kestrel.Limits.MaxRequestLineSize = 4096;
            kestrel.Limits.RequestHeadersTimeout = kestrel.Limits.KeepAliveTimeout = TimeSpan.FromSeconds(5);
            kestrel.Limits.MaxRequestBodySize = 0;
            kestrel.Listen(options.Address, port, Listen);
        });
        builder.Services.AddSingleton<IHostLifetime, Lifetime>();
        builder.Services.AddSingleton<IConnectionListenerFactory>(new Door(options, journal));
        WebApplication app = builder.Build();
        app.Run(new WebFiles(options).Answer);
        return app;
    }

    /// <summary>Replaces the default, which handles all signals to end the program itself, so that the program would
    /// continue.</summary>
    sealed class Lifetime : IHostLifetime
    {
        public Task WaitForStartAsync(CancellationToken cancellationToken) => Task.CompletedTask;
        public Task StopAsync(CancellationToken cancellationToken) => Task.CompletedTask;
    }

    // The first byte identifies the protocol: 22 is TLS, G an HTTP request, everything else a game. Inside TLS the next byte
    // distinguishes the latter two.
    void Listen(ListenOptions listen)
    {
        const int tls = 22;
        ConnectionDelegate? inside = null;
        listen.Protocols = HttpProtocols.Http1;
        listen.Use(next => async context =>
        {
            try
            {
                int first = await FirstByte(context);
                if (first == tls) await next(context);
                else if (first == 'G') await inside!(context);
                // Unencrypted connections from games are only accepted from this computer.
                else if (first >= 0 && House.Of(context).IsHere) await inside!(context);
            }
            finally { context.Features.Get<Door.Line>()?.Leave(); }
        });
        listen.UseHttps(new TlsHandshakeCallbackOptions
        {
            OnConnection = _ => new(hiding.Value), HandshakeTimeout = TimeSpan.FromSeconds(options.FirstMessageWithin),
        });
        listen.Use(next => inside = async context =>
        {
            int first = await FirstByte(context);
            if (first == 'G')
            {
                if (context.Features.Get<Door.Line>() is { } line) line.Fetches = true;
                await next(context);
            }
            else if (first >= 0) await Serve(context);
        });
    }

    async Task Serve(ConnectionContext context)
    {
        Connection connection = new(context, options, journal, requests);
        try { await connection.Run(lobby.Receive); }
        finally { lobby.Leave(connection); }
    }

    /// <summary>Returns -1 if nothing arrived.</summary>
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
}
