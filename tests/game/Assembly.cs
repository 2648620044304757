// There is one scene and one clock.
[assembly: CollectionBehavior(DisableTestParallelization = true)]
