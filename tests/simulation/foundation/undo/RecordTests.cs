using System.Collections;
using System.Globalization;
using System.Reflection;

namespace Simulation.Tests;

/// <summary>Records are copied into snapshots and back, and return to their pools through `Reset`. If one of these misses a
/// field, the effect shows much later: after a rollback, the match takes a different course.</summary>
public class RecordTests
{
    [Theory]
    [InlineData(typeof(PlayerDataSnapshot), "isFree")]
    [InlineData(typeof(TeamDataSnapshot))]
    [InlineData(typeof(TechniqueActivationRecord), "isFree")]
    [InlineData(typeof(PlayerSituationFactors))]
    [InlineData(typeof(TimedRecord), "isFree")]
    [InlineData(typeof(BuffRecord), "isFree")]
    [InlineData(typeof(PitchArea), "id")]
    public void CopiesAreCompleteAndIndependent(Type type, params string[] notCopied)
    {
        object source = CreateFilled(type, 1), target = CreateFilled(type, 2);
        StateImage before = StateImage.Of(source);
        type.GetMethod("CopyFrom", [type])!.Invoke(target, [source]);
        Assert.Equal(notCopied, Differences(before, target));
        Fill(target, 3);
        Assert.Empty(before.DifferencesTo(StateImage.Of(source), "record"));
    }

    [Theory]
    [InlineData(typeof(TechniqueActivationRecord), "actionKind")]
    [InlineData(typeof(PlayerSituationFactors))]
    [InlineData(typeof(TimedRecord))]
    [InlineData(typeof(BuffRecord))]
    [InlineData(typeof(PitchArea))]
    [InlineData(typeof(StrategyEventMessage), "barFrom", "barTo", "skillName", "stateIndex")]
    public void ResetRecordsAreLikeNewOnes(Type type, params string[] kept)
    {
        object used = CreateFilled(type, 1);
        type.GetMethod("Reset")!.Invoke(used, []);
        Assert.Equal(kept, Differences(StateImage.Of(Activator.CreateInstance(type)!), used));
    }

    static string[] Differences(StateImage expected, object actual) =>
        [.. expected.DifferencesTo(StateImage.Of(actual), "record")
            .Select(difference => difference.ToString()!.Split('.', ':', '[')[1]).Distinct().Order(StringComparer.Ordinal)];

    static object CreateFilled(Type type, int round)
    {
        object record = Activator.CreateInstance(type)!;
        Fill(record, round);
        return record;
    }

    /// <summary>Sets every field to a value that is neither the default nor that of another round.</summary>
    static void Fill(object record, int round)
    {
        const BindingFlags own = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;
        for (Type? type = record.GetType(); type != null; type = type.BaseType)
            foreach (FieldInfo field in type.GetFields(own))
            {
                object? old = field.GetValue(record);
                if (old is Array array)
                    for (int i = 0; i < array.Length; i++) array.SetValue(NewValue(field.FieldType.GetElementType()!, round), i);
                else if (old is IList list)
                {
                    list.Clear();
                    for (int i = 0; i < 4 - round; i++) list.Add(NewValue(field.FieldType.GenericTypeArguments[0], round));
                }
                else if (old is FormationEntry entry) Fill(entry, round);
                else if (NewValue(field.FieldType, round) is { } value) field.SetValue(record, value);
            }
    }

    static object? NewValue(Type type, int round) =>
        type == typeof(bool) ? round == 1
        : type == typeof(string) ? $"round {round}"
        : type == typeof(SFix) ? SFix.FromInt(round + 1)
        : type == typeof(FixVector3) ? new FixVector3(round, 2, 3)
        : type == typeof(SVector3) ? new SVector3(round, 2, 3)
        : type == typeof(long[]) ? new long[] { round, 2, 3, 4 }
        : type.IsEnum ? Enum.ToObject(type, round)
        : type.IsPrimitive ? Convert.ChangeType(round + 1, type, CultureInfo.InvariantCulture)
        : null;
}
