namespace LuaFramework;

/// <summary>Actions of a story actor by name, each with an animation for the body and one for the head.</summary>
public sealed class ActorAnimatorController : Component
{
    sealed record ActorAnimator(AnimatorController? Body, AnimatorController? Head);

    /// <summary>The animated parts of an actor.</summary>
    internal const string Body = "Body", Head = "Head";

    readonly Dictionary<string, ActorAnimator> actionList = [];

    public void Init(string folderName, string[] actionName)
    {
        actionList.Clear();
        foreach (string action in actionName) actionList[action] = new(Load("body", action), Load("head", action));

        AnimatorController? Load(string part, string action)
        {
            string address = $"UIAnimation/DialogAni/{folderName}/controller/{folderName}_{part}_{action}";
            Log.Info(address);
            return Assets.Has<string>(address) ? AnimatorController.Parse(address, Assets.Load<string>(address)!) : null;
        }
    }

    public void Play(string name)
    {
        if (!actionList.TryGetValue(name, out ActorAnimator? action))
        {
            Log.Error("动作不存在 " + name); // there is no such action
            return;
        }
        Give(Body, action.Body);
        Give(Head, action.Head);

        void Give(string part, AnimatorController? controller)
        {
            if (Node.Find<Animator>(part) is not { } animator) return;
            animator.Controller = controller;
            animator.SetTrigger(name);
        }
    }
}
