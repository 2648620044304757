using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;

namespace Server;

/// <summary>The server's self-signed TLS certificate, by which clients recognise it. Created at the first start, and stored in
/// the database.</summary>
static class ServerCertificate
{
    public static X509Certificate2 Load(Store store) =>
        X509CertificateLoader.LoadPkcs12(store.GetOrCreate("certificate", Make), null, X509KeyStorageFlags.DefaultKeySet);

    static byte[] Make()
    {
        using ECDsa key = ECDsa.Create(ECCurve.NamedCurves.nistP256);
        CertificateRequest request = new("CN=server", key, HashAlgorithmName.SHA256);
        using X509Certificate2 certificate = request.CreateSelfSigned(DateTimeOffset.UtcNow.AddDays(-1),
            DateTimeOffset.UtcNow.AddYears(50));
        return certificate.Export(X509ContentType.Pkcs12);
    }
}
