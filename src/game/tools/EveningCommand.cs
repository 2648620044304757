using System.Diagnostics;
using System.Globalization;
using LuaFramework;

namespace Game;

/// `./play evening`: a programmed person plays an evening from the first start of the game on, only with keys or only with
/// the mouse, in matches of one minute. No window is needed; what does not come in time ends the run.
static partial class EveningCommand
{
    const string usage = "./play evening [--hands keys|mouse] [--meet FOLDER] [--return|--lessons] [--port N] [--pictures FOLDER]";

    public static int Run(string[] arguments)
    {
        string? Value(string name) => arguments.SkipWhile(word => word != name).ElementAtOrDefault(1);
        string hands = Value("--hands") ?? "keys";
        if (hands is not ("keys" or "mouse") || !int.TryParse(Value("--port") ?? "14000", CultureInfo.InvariantCulture, out int port))
        {
            Console.Error.WriteLine(usage);
            return 2;
        }
        string? pictures = Value("--pictures");
        Settings.File = GameSettings.File;
        AppConst.WebPort = port;
        GameSettings.OneMinute = true;
        Assets.AddFolder(GameManager.CopyIsCurrent() ? GameFolders.Data : GameFolders.Packaged);
        if (!App.Start(pictures != null)) return 1;
        GameSettings.Instance.Init();
        StartCommand.Begin();
        Guest guest = new(hands == "mouse", pictures);
        try
        {
            Evening evening = new(guest, Value("--meet"));
            if (arguments.Contains("--return")) evening.ComeBack();
            else if (arguments.Contains("--lessons")) evening.Learn();
            else evening.Play();
            Console.WriteLine("The evening went well.");
            return 0;
        }
        catch (TimeoutException lost)
        {
            Console.Error.WriteLine(lost.Message);
            return 1;
        }
        finally
        {
            App.Stop();
        }
    }

    /// Somebody who sees what is on the screen and has two hands.
    sealed partial class Guest(bool usesMouse, string? pictures)
    {
        double patience => pictures == null ? 150 : 900;
        static readonly string[] arrows = ["Left", "Right", "Up", "Down"];
        int taken;

        public bool UsesMouse => usesMouse;

        public void Say(string text) =>
            Console.WriteLine(string.Create(CultureInfo.InvariantCulture, $"{App.Now,7:0.0}  {text}"));

        public void Until(Func<bool> comes, string what, Action? meanwhile = null)
        {
            for (long start = Stopwatch.GetTimestamp(); !comes();)
            {
                if (Stopwatch.GetElapsedTime(start).TotalSeconds > patience)
                    throw new TimeoutException($"{what} did not come. On the screen: {Visible()}");
                meanwhile?.Invoke();
                App.Tick();
                // Server and disk take their own time, and two who play each other keep pace.
                if (Launch.Instance is not { IsPlaying: true }) Thread.Sleep(1);
                else if (Launch.Instance.Match?.IsOnline() == true) Thread.Sleep(TimeSpan.FromSeconds(App.Delta));
            }
            Picture(what);
        }

        void Picture(string what)
        {
            if (pictures == null) return;
            for (int i = 0; i < 40; i++) App.Tick();
            Quality.Level = 2;
            Quality.Best();
            App.Tick();
            App.SavePicture(System.IO.Path.Combine(pictures, $"{++taken:000}-{what.ToLowerInvariant().Replace(' ', '-')}.png"));
            App.Tick();
            // Nobody looks at what lies between two pictures.
            (Quality.Level, Quality.Scale, Quality.Smoothing, Quality.Shadows) = (0, 0.5f, 0, Shadows.None);
        }

        static string Visible() => string.Join(" | ", App.Root.All<Text>().Where(text => Shows(text) && text.Value != "")
            .Select(text => $"{Path(text.Node)}: {text.Value.Replace('\n', ' ')}").Take(60));

        static string Path(Node node) => node.Parent?.Parent == null ? node.Name : Path(node.Parent) + "/" + node.Name;

        static bool Shows(Widget widget)
        {
            if (!widget.Node.ActiveInTree || !widget.Enabled) return false;
            for (Node? at = widget.Node; at != null; at = at.Parent)
                if (at.Find<Widget>() is { } one && (!one.Visible || one.Alpha < 0.5f)) return false;
            return true;
        }

        /// What can be chosen on a panel, by its place in it; null while it does not show.
        public Widget? Find(string panel, string place) => App.Root.All<Node>()
            .Where(node => node.Name == panel + "Panel" && node.ActiveInTree)
            .Select(node => node.Find<Widget>(place)).FirstOrDefault(widget => widget != null && Shows(widget));

        public string Read(string panel, string place) => Find(panel, place) is Text text ? text.Value : "";

        /// Enter on it, or a click.
        public void Choose(string panel, string place, string what)
        {
            Until(() => Find(panel, place) != null, what);
            Choose(() => Find(panel, place), what);
        }

        public void Choose(Func<Widget?> find, string what)
        {
            Say(what);
            if (usesMouse)
            {
                // What glides in is clicked where it comes to rest.
                Vector2 before = new(-1);
                Until(() => find() is { } widget && before == (before = Middle(widget)), what);
                Click(before);
                return;
            }
            for (int steps = 0; find() is { } widget && Focus.Now != widget; steps++)
            {
                if (steps > 80) throw new TimeoutException($"No arrow key leads to \"{what}\". On the screen: {Visible()}");
                Vector2 way = Focus.Now == null ? new(0, 1) : Middle(widget) - Middle(Focus.Now);
                bool aside = Math.Abs(way.X) > Math.Abs(way.Y) * (steps % 7 == 6 ? 0.2f : 1.5f);
                Press(aside ? way.X > 0 ? "Right" : "Left" : way.Y > 0 ? "Down" : "Up");
            }
            Press("Enter");
        }

        public void OpenTab(string name)
        {
            Say(name);
            if (usesMouse)
                Choose(() => (Find("Menu", "tabs") as ListView) is { } tabs
                    ? Enumerable.Range(0, tabs.Count).Select(tabs.RowAt).FirstOrDefault(row => row?.Node.Find<Text>("title")?.Value == name) : null, name);
            else
                for (int i = 0; i < 8 && Find(name, "") == null; i++)
                {
                    Press("E");
                    Wait(20);
                }
        }

        static Vector2 Middle(Widget widget) => widget.ToScreen(widget.Size / 2);

        public void Click(Vector2 at)
        {
            Input.Point(at, false);
            Wait(3);
            Input.Point(at, true);
            Input.Set("mouse:Left", 1);
            Wait(3);
            Input.Set("mouse:Left", 0);
            Input.Point(at, false);
            Wait(3);
        }

        public void Press(string key)
        {
            Input.Set("key:" + key, 1);
            Wait(3);
            Input.Set("key:" + key, 0);
            Wait(3);
        }

        public static void Wait(int ticks)
        {
            for (int i = 0; i < ticks; i++) App.Tick();
        }

        /// Moves the mouse until a sign shows, clicks it, and then on a row of what it opens. True: done.
        public bool Skips(string sign, string row)
        {
            if (Named(row) is { } last)
            {
                Wait(20);
                Click(Middle(last));
                return true;
            }
            if (Named(sign) is { } first) Click(Middle(first));
            else Input.Point(new(600 + App.Ticked % 100, 400), false);
            return false;
        }

        static Widget? Named(string name) => App.Root.All<Widget>().FirstOrDefault(widget => widget.Node.Name == name && Shows(widget));

        /// Enter, or a click: through all that is only shown.
        public void GoOn()
        {
            if (App.Ticked % 60 != 0) return;
            if (!usesMouse) Press("Enter");
            else if (Find("Evening", "talk/answers") is ListView { Count: > 0 } answers) Click(Middle(answers.RowAt(0)!));
            else if (Find("Evening", "Choice/choices/first") is { } first) Click(Middle(first));
            else Click(new(640, 400));
        }

        /// Runs about and kicks; with the mouse he watches, and now and then clicks through what covers the pitch.
        public void PlayOn()
        {
            if (usesMouse)
            {
                if (App.Ticked % 90 == 0) Click(new(640, 400));
                return;
            }
            foreach (string arrow in arrows) Input.Set("key:" + arrow, App.Ticked / 40 % 4 == Array.IndexOf(arrows, arrow) ? 1 : 0);
            Input.Set("key:D", App.Ticked % 50 < 8 ? 1 : 0);
            Input.Set("key:S", App.Ticked % 70 is > 30 and < 36 ? 1 : 0);
            Input.Set("key:Enter", App.Ticked % 200 < 4 ? 1 : 0);
        }

        public void LetGo()
        {
            foreach (string key in (string[])[.. arrows, "D", "S", "W", "A", "E", "Enter"]) Input.Set("key:" + key, 0);
            Wait(2);
        }
    }

    sealed partial class Evening(Guest guest, string? meet)
    {
        const int mostMatches = 21;

        public void Play()
        {
            SignIn();
            Found();
            int matches = 0;
            do PlayLeagueMatch(++matches);
            while (!TakeScoutsMan() && matches < mostMatches);
            ChangeLineUp();
            if (meet != null) PlayFriend(meet);
            guest.Say(Summary());
        }

        /// The second start: everything is as he left it.
        public void ComeBack()
        {
            SignIn();
            guest.Until(() => guest.Find("Home", "answer/play") != null, "Home");
            guest.Say(Summary());
        }

        void SignIn()
        {
            guest.Until(() => MainManager.Instance is { LoadEnd: true } && guest.Find("Login", "n12/n13") != null, "Login", () =>
            {
                // The first start opens with a film.
                if (App.Root.All<Node>().Any(node => node.Name == "film" && node.ActiveInTree)) guest.GoOn();
            });
            Guest.Wait(60);
            // At the first start the news open by themselves.
            if (guest.Find("Notice", "n1/n8") != null) guest.Choose("Notice", "n1/n8", "News");
            guest.Until(() => guest.Find("Notice", "n1/n8") == null, "Login");
            guest.Choose("Login", "n12/n13", "Play");
            Guest.Wait(30);
            if (guest.Find("Login", "n56/n59") == null) return;
            guest.Choose("Login", "n56/n59", "I agree");
            guest.Choose("Login", "n12/n13", "Play");
        }

        void Found()
        {
            foreach (string step in (string[])["Town", "Name", "Shirts", "Captain"])
            {
                if (step == "Name") guest.Choose("Found", "go", step);
                else
                {
                    guest.Until(() => guest.Find("Found", "list") is ListView { Count: > 2 }, step);
                    guest.Choose(() => (guest.Find("Found", "list") as ListView)?.RowAt(1), step);
                }
                Guest.Wait(30);
            }
            // An evening at the ground, then a match that is led.
            guest.Until(() => Launch.Instance is { IsPlaying: true }, "First match", guest.GoOn);
            // A lesson waits for keys. Who has none leaves it out.
            if (guest.UsesMouse) guest.Until(() => guest.Skips("BtnPause", "SkipLesson"), "The end of the lesson");
            guest.Until(() => guest.Find("Result", "go") != null || guest.Find("Home", "answer/play") != null, "Result", guest.Obey);
            guest.LetGo();
            if (guest.Find("Result", "go") != null) guest.Choose("Result", "go", "On");
            guest.Until(() => guest.Find("Home", "answer/play") != null, "Home");
        }

        void PlayLeagueMatch(int number)
        {
            if (number % 8 == 0)
            {
                // After seven matches the white plate brings the next season.
                guest.Choose("Home", "answer/play", "Next season");
                return;
            }
            guest.Choose("Home", "answer/play", $"Match {number}");
            guest.Until(() => Launch.Instance is { IsPlaying: true }, "Kick-off", guest.GoOn);
            guest.Until(() => guest.Find("Result", "go") != null, "Result", guest.PlayOn);
            guest.LetGo();
            Guest.Wait(60);
            guest.Say($"{guest.Read("Result", "score/score1")}:{guest.Read("Result", "score/score2")}");
            guest.Choose("Result", "go", "On");
            guest.Until(() => guest.Find("Home", "answer/play") != null || guest.Find("Card", "take") != null || IsEvening, "Menus");
        }

        bool TakeScoutsMan()
        {
            if (guest.Find("Card", "take") == null) return false;
            guest.Choose("Card", "take", "The scout's man");
            guest.Until(() => guest.Find("Home", "answer/play") != null, "Home");
            return true;
        }

        void ChangeLineUp()
        {
            guest.Choose("Home", "answer/lineup", "Line-up");
            guest.Until(() => Shirt(12) != null, "Shirts");
            Guest.Wait(30);
            // The first man of the bench comes in for the centre forward.
            guest.Choose(() => Shirt(10), "Out");
            guest.Choose(() => Shirt(12), "In");
            guest.Choose(() => (guest.Find("Squad", "lineup/forms") as ListView)?.RowAt(1), "Another shape");
            Guest.Wait(30);
        }

        Widget? Shirt(int place) => guest.Find("Squad", "lineup/shirts") is { } shirts && shirts.Node.Children.Count > place
            ? shirts.Node.Children[place].Find<Widget>() : null;

        /// Two guests on one computer: one invites, the other says yes.
        void PlayFriend(string folder)
        {
            guest.OpenTab("Online");
            guest.Until(() => guest.Read("Online", "answer/code") is { Length: 6 }, "Own code");
            string own = Path.Combine(folder, guest.UsesMouse ? "mouse" : "keys"), other = Path.Combine(folder, guest.UsesMouse ? "keys" : "mouse");
            File.WriteAllText(own + ".part", guest.Read("Online", "answer/code"));
            File.Move(own + ".part", own, true);
            guest.Until(() => File.Exists(other), "The friend");
            if (!guest.UsesMouse)
            {
                guest.Press("N");
                guest.Until(() => guest.Find("Online", "add/code") != null, "Code");
                Input.Type(File.ReadAllText(other));
                Guest.Wait(3);
                guest.Press("Enter");
                guest.Until(() => guest.Find("Online", "list") is ListView { Count: > 0 }, "A friend in the list");
                guest.Choose(() => (guest.Find("Online", "list") as ListView)?.RowAt(0), "Invitation");
            }
            else guest.Choose("CmWait", "n7/btn_2", "Yes");
            guest.Until(() => Launch.Instance is { IsPlaying: true }, "Kick-off", guest.GoOn);
            guest.Until(() => guest.Find("Result", "go") != null, "Result", guest.PlayOn);
            guest.LetGo();
            guest.Say($"Against the friend {guest.Read("Result", "score/score1")}:{guest.Read("Result", "score/score2")}");
            guest.Choose("Result", "go", "On");
            guest.Until(() => guest.Find("Home", "answer/play") != null, "Home");
        }

        /// The club as it stands on this computer.
        static string Summary() => "Club " + Convert.ToHexStringLower(System.Security.Cryptography.MD5.HashData(
            File.ReadAllBytes(Path.Combine(Path.GetDirectoryName(GameSettings.File)!, "teamdata", "club.txt"))));
    }
}
