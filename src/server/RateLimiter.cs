namespace Server;

/// <summary>Token bucket: allows `capacity` actions at once, and `perSecond` in the long run.</summary>
sealed class TokenBucket(double capacity, double perSecond)
{
    double taken;
    long refilledAt;

    /// <summary>Takes a token. Returns false if none is left. `now`: time in ms.</summary>
    public bool TryTake(long now)
    {
        Refill(now);
        if (taken + 1 > capacity) return false;
        taken++;
        return true;
    }

    /// <summary>Takes a token, in advance if none is left. Returns the time until that token is available, at most
    /// `maxWait`.</summary>
    public TimeSpan Reserve(long now, TimeSpan maxWait)
    {
        Refill(now);
        taken = Math.Min(taken + 1, capacity + maxWait.TotalSeconds * perSecond);
        return TimeSpan.FromSeconds(Math.Max(0, taken - capacity) / perSecond);
    }

    public bool IsFull(long now)
    {
        Refill(now);
        return taken == 0;
    }

    void Refill(long now)
    {
        taken = Math.Max(0, taken - (now - refilledAt) * perSecond / 1000);
        refilledAt = now;
    }
}

/// <summary>Rate limiter with one token bucket per client network, which holds `capacity` tokens. An empty one is full again
/// after `minutes`.</summary>
sealed class RateLimiter(int capacity, double minutes)
{
    const int minCleanupSize = 10000;

    readonly Dictionary<ClientNetwork, TokenBucket> buckets = [];
    /// <summary>If there are more buckets than this, those of inactive clients are removed.</summary>
    int cleanupSize = minCleanupSize;

    public bool TryTake(ClientNetwork network)
    {
        lock (buckets) return GetBucket(network).TryTake(Environment.TickCount64);
    }

    /// <summary>Takes a token, in advance if none is left. Returns the time until that token is available, at most
    /// `maxWait`.</summary>
    public TimeSpan Reserve(ClientNetwork network, TimeSpan maxWait)
    {
        lock (buckets) return GetBucket(network).Reserve(Environment.TickCount64, maxWait);
    }

    TokenBucket GetBucket(ClientNetwork network)
    {
        if (buckets.TryGetValue(network, out TokenBucket? bucket)) return bucket;
        if (buckets.Count > cleanupSize)
        {
            foreach (var (other, state) in buckets)
                if (state.IsFull(Environment.TickCount64)) buckets.Remove(other);
            // Without doubling, each new client could cause another search through all buckets.
            cleanupSize = Math.Max(minCleanupSize, 2 * buckets.Count);
        }
        return buckets[network] = new(capacity, capacity / (60 * minutes));
    }
}
