namespace Server;

/// <summary>Token-bucket rate limiter with one bucket per client network. A bucket holds `capacity` tokens, and an empty one is
/// full again after `minutes`.</summary>
sealed class RateLimiter(int capacity, double minutes)
{
    const int minCleanupSize = 10000;

    readonly Dictionary<ClientNetwork, (double Tokens, long Time)> buckets = [];
    /// <summary>Number of buckets at which full ones are removed.</summary>
    int cleanupSize = minCleanupSize;

    public bool Take(ClientNetwork network)
    {
        lock (buckets)
        {
            double tokens = GetTokens(network);
            if (tokens < 1) return false;
            buckets[network] = (tokens - 1, Environment.TickCount64);
            return true;
        }
    }

    /// <summary>Never refuses, but returns how long to wait, up to `maxWait`.</summary>
    public TimeSpan Reserve(ClientNetwork network, TimeSpan maxWait)
    {
        lock (buckets)
        {
            double tokens = Math.Max(GetTokens(network) - 1, -maxWait.TotalMinutes * capacity / minutes);
            buckets[network] = (tokens, Environment.TickCount64);
            return TimeSpan.FromMinutes(Math.Max(0, -tokens) * minutes / capacity);
        }
    }

    double GetTokens(ClientNetwork network)
    {
        if (buckets.Count > cleanupSize)
        {
            foreach (var (other, state) in buckets)
                if (GetCurrent(state) >= capacity) buckets.Remove(other);
            // Otherwise each new client would cause a search through all of them.
            cleanupSize = Math.Max(minCleanupSize, 2 * buckets.Count);
        }
        return buckets.TryGetValue(network, out var bucket) ? GetCurrent(bucket) : capacity;

        double GetCurrent((double Tokens, long Time) bucket) =>
            Math.Min(capacity, bucket.Tokens + (Environment.TickCount64 - bucket.Time) * capacity / (60000.0 * minutes));
    }
}
