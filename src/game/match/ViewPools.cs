using Simulation;

namespace Game;

/// <summary>The match's object pools that only its views use.</summary>
static class ViewPools
{
    extension(MatchObjectPools pools)
    {
        public PooledList<HeadBarTextItem> headBarTexts => pools.Of<HeadBarTextItem>();
        public PooledList<PlayerTagItem> playerTags => pools.Of<PlayerTagItem>();
    }
}
