using Simulation;

namespace Game;

/// <summary>Object pools for the HUD, which belong to the match and are emptied with it.</summary>
static class ViewPools
{
    extension(MatchObjectPools pools)
    {
        public PooledList<HeadBarTextItem> headBarTexts => pools.Of<HeadBarTextItem>();
        public PooledList<PlayerTagItem> playerTags => pools.Of<PlayerTagItem>();
    }
}
