namespace Simulation;

// Players who are out of position take over each other's positions.
public sealed partial class TeamPositioning
{
    /// <summary>Cost of a run that is too long. Costs of other runs are their lengths in decimetres.</summary>
    const int kTooLongCost = 50000;

    [Scratch] readonly FixVector3[] slotTargets = new FixVector3[FormationZoneGrid.kMaxSize];
    [Scratch] readonly int[] slotDistances = new int[FormationZoneGrid.kMaxSize * FormationZoneGrid.kMaxSize];
    [Scratch] readonly int[] sortedDistances = new int[FormationZoneGrid.kMaxSize * FormationZoneGrid.kMaxSize];
    [Scratch] readonly int[] slotCosts = new int[FormationZoneGrid.kMaxSize * FormationZoneGrid.kMaxSize];

    /// <summary>Distributes the positions among the outfield players so that they have to run as little as possible in total.
    /// Long runs are only allowed when there is no solution without them.</summary>
    public void ReassignFormationSlots()
    {
        scratchPlayers.Clear();
        team.AddActivePlayers(scratchPlayers);
        if (team.FindGoalkeeper() is { } keeper) scratchPlayers.Remove(keeper);

        int count = scratchPlayers.Count, pairs = count * count;
        for (int i = 0; i < count; i++) slotTargets[i] = GetTargetPosition(scratchPlayers[i], false);
        for (int i = 0; i < count; i++)
        {
            var position = scratchPlayers[i].GetPosition() + scratchPlayers[i].GetVelocity() / 2;
            for (int target = 0; target < count; target++)
                slotDistances[target * count + i] = ((int)FixVector3.Distance(slotTargets[target], position) + 500) / 1000;
        }
        slotDistances.AsSpan(0, pairs).CopyTo(sortedDistances);
        sortedDistances.AsSpan(0, pairs).Sort();

        const int further = 5;
        int minLimit = GetMinLongestRun(count);
        var grid = match.Scratch.formationGrid;
        for (int rank = count; rank < pairs; rank += further)
        {
            int limit = sortedDistances[rank];
            bool isLast = rank >= pairs - further;
            if (limit <= minLimit && !isLast) continue;
            for (int i = 0; i < pairs; i++) slotCosts[i] = slotDistances[i] < limit ? slotDistances[i] : kTooLongCost;
            grid.LoadProblem(slotCosts, count, count);
            if (match.Scratch.formationSolver.Solve(grid) >= kTooLongCost && !isLast) continue;
            for (int target = 0; target < count; target++)
                for (int i = 0; i < count; i++)
                    if (grid.assignmentMatrix[target, i] == 1)
                        scratchPlayers[i].SetAssignedFormationEntry(scratchPlayers[target].GetFormationEntry());
            return;
        }
    }

    /// <summary>Returns a lower bound for the longest run in any complete assignment, in decimetres: the greatest distance from a
    /// position to its nearest player, or from a player to his nearest position.</summary>
    int GetMinLongestRun(int count)
    {
        int minLimit = 0;
        for (int a = 0; a < count; a++)
        {
            int positionMin = kTooLongCost, playerMin = kTooLongCost;
            for (int b = 0; b < count; b++)
            {
                positionMin = Math.Min(positionMin, slotDistances[a * count + b]);
                playerMin = Math.Min(playerMin, slotDistances[b * count + a]);
            }
            minLimit = Math.Max(minLimit, Math.Max(positionMin, playerMin));
        }
        return minLimit;
    }
}
