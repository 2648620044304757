using Simulation;

namespace Game;

/// <summary>What the picture of a match borrows from it.</summary>
static class ViewPools
{
    extension(MatchObjectPools pools)
    {
        public PooledList<HeadBarTextItem> headBarTexts => pools.Of<HeadBarTextItem>();
        public PooledList<PlayerTagItem> playerTags => pools.Of<PlayerTagItem>();
    }
}
