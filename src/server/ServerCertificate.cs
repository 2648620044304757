using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;

namespace Server;

/// <summary>A server proves with it that it is the one from last time. It makes itself at the first start and stays with the
/// data.</summary>
static class ServerCertificate
{
    public static X509Certificate2 Load(Store store) =>
        X509CertificateLoader.LoadPkcs12(store.Own("certificate", Make), null, X509KeyStorageFlags.DefaultKeySet);

    static byte[] Make()
    {
        using ECDsa key = ECDsa.Create(ECCurve.NamedCurves.nistP256);
        CertificateRequest request = new("CN=server", key, HashAlgorithmName.SHA256);
        using X509Certificate2 certificate = request.CreateSelfSigned(DateTimeOffset.UtcNow.AddDays(-1),
            DateTimeOffset.UtcNow.AddYears(50));
        return certificate.Export(X509ContentType.Pkcs12);
    }
}
