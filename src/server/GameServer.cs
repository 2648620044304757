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

/// <summary>The game server: stores accounts and clubs, offers downloads, and connects the two players of a match, all on one
/// port. It knows nothing about football.</summary>
public sealed class GameServer : IAsyncDisposable
{
    readonly ServerOptions options;
    readonly Store store;
    readonly MatchRelay relay;
    readonly Lobby lobby;
    readonly WebApplication web;
    readonly RateLimiter requests;
    readonly OperatorLog log;
    /// <summary>The server's TLS certificate. Created on first use, as that takes a moment.</summary>
    readonly Lazy<X509Certificate2> certificate;
    /// <summary>TLS settings for all connections. They are shared, as creating them searches the disk for the certificate's
    /// chain.</summary>
    readonly Lazy<SslServerAuthenticationOptions> tlsOptions;

    /// <summary>Starts a server. Returns `null` if the port is taken, most likely by another copy of the game.</summary>
    public static async Task<GameServer?> Start(ServerOptions options)
    {
        int port = options.Port;
        for (int attempt = 0; ; attempt++)
        {
            // Port 0 stands for any free port. `FindFreePort` only checks TCP: if the port is taken for UDP, try another one.
            if (options.Port == 0) port = FindFreePort(options.Address);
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

    /// <summary>Whether an error means that another program uses the port, for UDP or for TCP.</summary>
    static bool IsPortTaken(Exception fault) => fault is SocketException { SocketErrorCode: SocketError.AddressAlreadyInUse }
        or IOException { InnerException: AddressInUseException };

    static int FindFreePort(IPAddress address)
    {
        using Socket socket = new(address.AddressFamily, SocketType.Stream, ProtocolType.Tcp);
        socket.Bind(new IPEndPoint(address, 0));
        return ((IPEndPoint)socket.LocalEndPoint!).Port;
    }

    GameServer(ServerOptions options, int port)
    {
        this.options = options;
        requests = new(options.RequestBurst, (double)options.RequestBurst / options.RequestsPerMinute);
        log = new(options);
        Port = port;
        // Open the port first: only the process that owns it may use the database.
        relay = new MatchRelay(options, port) { Log = log };
        try { store = Store.Open(options.DataFile, options.Log, options.OnDatabaseReset); }
        catch
        {
            relay.Dispose();
            throw;
        }
        relay.Store = store;
        certificate = new(() => ServerCertificate.Load(store));
        tlsOptions = new(() => new()
        {
            ServerCertificateContext = SslStreamCertificateContext.Create(certificate.Value, null, true),
        });
        lobby = new Lobby(options, store, relay, log);
        relay.MatchEnded = lobby.OnMatchOver;
        foreach (DisputedMatch match in store.TakeDisputed()) relay.Restore(match);
        web = CreateWebServer(port);
    }

    public int Port { get; }
    public int MatchCount => relay.MatchCount;

    /// <summary>Number of match input batches sent, and how many of them were more than 20 ms late. For benchmarks.</summary>
    internal long BatchesSent => relay.BatchesSent;
    internal long LateBatches => relay.LateBatches;

    // For the server's operator

    /// <summary>Short form of the server's key, which users type when they connect for the first time.</summary>
    public string KeyCode => ServerFingerprint.GetCode(ServerFingerprint.Of(certificate.Value));

    /// <summary>The players who are connected now.</summary>
    public IReadOnlyList<ConnectedPlayer> ConnectedPlayers => lobby.GetConnectedPlayers();

    /// <summary>Disconnects a player, by code or name, and bans the account until `Unban`. Returns `null` if no connected player
    /// has this name, or if several do.</summary>
    public ConnectedPlayer? Ban(string codeOrName) => lobby.Ban(codeOrName);

    /// <summary>Lifts a ban. Returns false if no player with this code is banned.</summary>
    public bool Unban(string code) => store.Unban(code);

    /// <summary>Refuses new matches, and waits until the running ones are over. The judge then has two minutes to replay disputed
    /// matches; those still waiting after that do not count.</summary>
    public async Task FinishMatches()
    {
        relay.RefusesMatches = true;
        while (relay.PlayingCount > 0) await Task.Delay(200);
        await WaitForJudge(120000);
        await Task.Run(relay.Disputes.Close);
        // Give the judge another 10 s for the matches that it is already replaying.
        await WaitForJudge(10000);

        async Task WaitForJudge(int timeout)
        {
            for (long end = Environment.TickCount64 + timeout; relay.MatchCount > 0 && Environment.TickCount64 < end;)
                await Task.Delay(200);
        }
    }

    public async ValueTask DisposeAsync()
    {
        using CancellationTokenSource timeout = new(500);
        try { await web.StopAsync(timeout.Token); }
        catch (OperationCanceledException) { }
        await web.DisposeAsync();
        relay.Disputes.DropAll();
        relay.Dispose();
        store.Dispose();
        if (certificate.IsValueCreated) certificate.Value.Dispose();
    }

    WebApplication CreateWebServer(int port)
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
        builder.Services.AddSingleton<IConnectionListenerFactory>(new ConnectionLimiter(options, log));
        WebApplication app = builder.Build();
        app.Run(new WebFiles(options).Respond);
        return app;
    }

    /// <summary>Replaces ASP.NET's default lifetime, which would intercept SIGINT and SIGTERM and only stop the web server: the
    /// program would go on running.</summary>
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
        ConnectionDelegate? handleDecrypted = null;
        listen.Protocols = HttpProtocols.Http1;
        listen.Use(next => async context =>
        {
            try
            {
                int first = await PeekFirstByte(context);
                if (first == tls) await next(context);
                else if (first == 'G') await handleDecrypted!(context);
                // Unencrypted connections from games are only accepted from this computer.
                else if (first >= 0 && ClientNetwork.Of(context).IsLocal) await handleDecrypted!(context);
            }
            finally { context.Features.Get<ConnectionLimiter.Slot>()?.OnDisconnected(); }
        });
        listen.UseHttps(new TlsHandshakeCallbackOptions
        {
            OnConnection = _ => new(tlsOptions.Value), HandshakeTimeout = TimeSpan.FromSeconds(options.FirstMessageTimeout),
        });
        listen.Use(next => handleDecrypted = async context =>
        {
            int first = await PeekFirstByte(context);
            if (first == 'G')
            {
                if (context.Features.Get<ConnectionLimiter.Slot>() is { } slot) slot.IsDownload = true;
                await next(context);
            }
            else if (first >= 0) await Serve(context);
        });
    }

    async Task Serve(ConnectionContext context)
    {
        Connection connection = new(context, options, log, requests);
        try { await connection.Run(lobby.Receive); }
        finally { lobby.OnDisconnected(connection); }
    }

    /// <summary>Returns the first byte without removing it from the stream, or -1 if nothing arrives in time.</summary>
    async Task<int> PeekFirstByte(ConnectionContext context)
    {
        using CancellationTokenSource timeout = new(TimeSpan.FromSeconds(options.FirstMessageTimeout));
        try
        {
            ReadResult read = await context.Transport.Input.ReadAsync(timeout.Token);
            int first = read.Buffer.IsEmpty ? -1 : read.Buffer.FirstSpan[0];
            context.Transport.Input.AdvanceTo(read.Buffer.Start);
            return first;
        }
        catch (Exception fault) when (fault is OperationCanceledException or IOException) { return -1; }
    }
}
