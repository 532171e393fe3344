/*
 * Runs timed actions against the game's command list and checks what they do through one text log.
 * Actions are written as files or built in place, started through the ActionDatabase, a behaviour
 * or a Context directly, and moved on by Context::Update(). A Recorder takes the place of the
 * sound command and notes each call with its lateness, while a Loop notes when it begins, is
 * stopped and is destroyed. The tests compare that log piece by piece, since Take() empties it.
 * The command list has to be set up before commands are made, and the folder aliases before
 * either.
 */
#include "dca/ActionDatabase.h"
#include "dca/Behaviour.h"
#include "dca/Context.h"

#include "kits/fault/TestLog.h"
#include "kits/vault/Chunky.h"
#include "kits/vault/FilePath.h"
#include "tests/support/Folders.h"
#include "tests/support/Mutator.h"

#include <atomic>
#include <filesystem>
#include <thread>

#include <gtest/gtest.h>

namespace
{
using namespace dca;

constexpr const char* folder = "data:art\\actions\\";
constexpr uint32_t art = dbChannel("ART");

const Key health = GetKey("health"), engine = GetKey("engine"), off = GetKey("off"),
          running = GetKey("running"), hit = GetKey("hit");

// Answers that there are no markers and nothing to hit, so actions run without a model or a world.
struct TestContext : Context
{
    int GetMarkerIndex(const char*) override { return -1; }
    bool GetMarkerTransform(int, Math::Matrix43f&) override { return false; }
    bool IntersectRay(const MathPrim::Rayf&, Math::Vector3f&) override { return false; }
};

/// Goes on until it is stopped.
struct Loop : Context::UpdateBinding
{
    // Refers to the log of the fixture, which therefore has to outlive the binding: the destructor
    // still writes to it.
    std::string& log;
    bool isOver = false;

    explicit Loop(std::string& l) : log(l) { log += "loop "; }
    // Stopping and destroying leave separate words in the log, so a test can tell a binding that
    // was stopped from one that was just removed.
    ~Loop() override { log += "gone "; }
    // False tells the context to drop the binding. Stop() merely sets the flag, so "gone" can
    // follow one update after "stop".
    bool Update(Context&, float) override { return !isOver; }
    void Notify(uint8_t value) override { log += "notified" + std::to_string(value) + " "; }
    void Stop() override
    {
        log += "stop ";
        isOver = true;
    }
};

/// Stands for sound_attach: notes patch and lateness. The patch "loop" leaves a binding.
struct Recorder : CommandFunction
{
    std::string& log;

    explicit Recorder(std::string& l) : log(l) {}
    // Count and names settle the order in which Execute() gets its values: index 0 is the patch
    // and index 1 the marker, whatever order the command list has.
    unsigned GetParameterCount() const override { return 2; }
    const char* GetParameterName(unsigned i) const override { return i == 0 ? "patch" : "marker"; }
    void Execute(const CommandParameters& parameters, float lateness, Context* context, Data*) override
    {
        const std::string patch = GetString(parameters.GetKey(0));
        // Lateness is noted in hundredths of a second. Rounding is needed because 0.8 - 0.5 may
        // come out just below 0.3, and cutting it off would then log 29 instead of 30.
        log += patch + "@" + std::to_string(int(std::lround(lateness * 100))) + " ";
        if (patch == "loop")
        {
            // The context takes ownership. The constructor of Loop writes to the log as well, so a
            // started loop reads "loop@30 loop ".
            context->AddUpdateBinding(std::make_unique<Loop>(log), true);
        }
        if (patch == "end")
        {
            // Here the marker value carries the number of the trigger to stop, so an action can
            // end itself while one of its commands is being executed.
            context->StopAction(int(parameters.GetNumber(1)));
        }
    }
};

/// The game's own command list, a folder for action files, and an object with behaviours.
class DcaAction : public testing::Test
{
protected:
    DcaAction()
    {
        // A run that was broken off may have left files behind, and these would be loaded as
        // actions.
        std::filesystem::remove_all(mFolder);
        std::filesystem::create_directories(mFolder + "/art/actions");
        // One alias gets two folders: the game's data, which holds the command list, and the
        // test's own. A file in the own folder hides one of the same name in the game's, which
        // RefusesABrokenCommandList relies on.
        FilePath::AddAlias("data", "game", 1,
                           FilePathHD::Create(WrittenDataFolder().c_str(), 1, false, false));
        FilePath::AddAlias("data", "own", 2, FilePathHD::Create(mFolder, 2, false, false));
        EXPECT_TRUE(CommandBPDatabase::Setup("data:"));
        // Needs the command list from the line before, since a function can be registered just for
        // a command that the list knows.
        CommandBPDatabase::Instance()->RegisterFunction("sound_attach", std::make_unique<Recorder>(log));
    }
    ~DcaAction() override
    {
        // Goes in reverse order of the setup: the actions hold pointers to command blueprints, so
        // they are destroyed before the command database.
        ActionDatabase::Destroy();
        CommandBPDatabase::Shutdown();
        FilePath::RemoveAlias("data", "own");
        FilePath::RemoveAlias("data", "game");
        std::filesystem::remove_all(mFolder);
    }

    // Values are given in the order in which the command list declares the parameters. A text such
    // as "%surface" becomes a reference that is looked up when the command runs; other texts
    // become literals.
    static Command Make(float time, const char* name, std::vector<const char*> values)
    {
        Command command;
        command.blueprint = CommandBPDatabase::Instance()->FindCommandBP(name);
        command.time = time;
        for (const char* value : values)
        {
            command.values.push_back(Command::MakeValue(value));
        }
        return command;
    }
    static Command Sound(float time, const char* patch, const char* marker = "")
    {
        return Make(time, "sound_attach", {patch, marker});
    }

    static void Write(const std::string& name, std::vector<Command> commands)
    {
        const auto stream = FilePath::OpenStream(folder + name + ".action", StreamWrite);
        Chunky chunky(*stream);
        // The name inside the file is deliberately a different one: an action is found by the name
        // of its file.
        Action(GetKey("stored under any name"), std::move(commands)).Save(chunky);
        // The file has to be completely written before the database reads it. A failed ASSERT
        // leaves this helper, not the test that called it.
        ASSERT_TRUE(stream->Close());
    }
    static void WriteText(const std::string& name, std::string_view text)
    {
        const auto stream = FilePath::OpenStream(folder + name + ".action", StreamWrite);
        stream->Write(text.data(), text.size());
        ASSERT_TRUE(stream->Close());
    }

    std::string Take() { return std::exchange(log, {}); }

    std::string log;
    TestContext context;

private:
    // The process number keeps test processes that run at the same time out of each other's
    // folder.
    const std::string mFolder = testing::TempDir() + "/dca_" + std::to_string(getpid());
};

TEST_F(DcaAction, DataStartsWhatItsObjectDoes)
{
    Write("burn", {Sound(0, "crackle"), Sound(0.5f, "loop"), Make(1, "setstate", {"engine", "off"})});
    Write("burned", {Sound(0, "hiss")});
    Write("ring", {Sound(0, "loop"), Sound(0.25f, "%surface")});
    // Loads the files that exist at this moment, so they are written first.
    ActionDatabase::Setup(folder);

    // The definition and the behaviours as a model file has them.
    std::vector<uint8_t> bytes;
    RamStream stream(bytes);
    {
        // This definition serves the writing alone. The object below is built from what is read
        // back, so the test covers the stored form too.
        DataBP tank;
        tank.AddEvent(hit);
        tank.AddState(engine, running);
        tank.AddState(engine, off);
        tank.AddVariable({health, 100});
        BehaviourBPContainer behaviours(tank);
        // "burn" starts when health falls below 20 and "burned" when that no longer holds.
        behaviours.AddBehaviour({"burns",
                                 {{SubCondition::Compares(health, SubCondition::Less, 20)}},
                                 GetKey("burn"),
                                 GetKey("burned")});
        // An event has no lasting state to leave, so there is no action for the end.
        behaviours.AddBehaviour({"rings", {{SubCondition::OnEvent(hit)}}, GetKey("ring"), Key::INVALID});
        Chunky out(stream);
        tank.Save(out);
        behaviours.Save(out);
    }
    stream.SetPosition(0);
    Chunky in(stream);
    DataBP tank;
    tank.Load(in);
    BehaviourBPContainer behaviours(tank);
    behaviours.Load(in);
    // Follows the loading, because it works out from the conditions which changes concern which
    // behaviour.
    behaviours.BuildDependencies();

    // The object brings no actions of its own, so the names are looked up in the ActionDatabase.
    const ActionContainer none;
    Data data(tank);
    BehaviourContainer object(data, behaviours, none);
    object.Rebind();
    context.SetAlias(GetKey("surface"), GetKey("steel"));

    data.SetVariable(health, 50, &context);
    EXPECT_EQ(Take(), "");
    data.SetVariable(health, 10, &context);
    // The condition already holds at 10, so 5 changes nothing and "crackle" is heard once.
    data.SetVariable(health, 5, &context);
    EXPECT_EQ(Take(), "crackle@0 ");
    context.Update(0.4f);
    EXPECT_EQ(Take(), "");
    // The clock goes from 0.4 to 0.8 and passes the loop at 0.5, which is therefore 0.3 late. The
    // next update reaches 1.2 and passes the change of state at 1.
    context.Update(0.4f);
    EXPECT_EQ(Take(), "loop@30 loop ");
    context.Update(0.4f);
    EXPECT_EQ(data.GetState(engine), off);

    data.SetVariable(health, 60, &context);
    // The end of the condition stops the loop before "burned" starts; the binding itself is
    // destroyed in the following update.
    EXPECT_EQ(Take(), "stop hiss@0 ");
    context.Update(0.1f);
    EXPECT_EQ(Take(), "gone ");
    EXPECT_FALSE(context.HasRunningActions());

    // What an event starts may not loop.
    data.SetEvent(hit, &context);
    EXPECT_EQ(Take(), "loop@0 loop stop gone ");
    context.Update(0.3f);
    // Stopping the loop did not end the action: its second command is due at 0.25 and runs at 0.3,
    // 0.05 late. The alias turns %surface into steel.
    EXPECT_EQ(Take(), "steel@5 ");
}

TEST_F(DcaAction, LoadsEditedFilesAgain)
{
    Fault::TestLog messages;
    Write("shot", {Sound(0, "old"), Sound(1, "old")});
    ActionDatabase::Setup(folder);
    ActionDatabase& actions = *ActionDatabase::Instance();
    const Key shot = GetKey("shot");
    ASSERT_TRUE(actions.StartAction(shot, context, nullptr));

    Write("shot", {Sound(0, "new")});
    // Delivers the pending file changes now, which makes the database load the file again before
    // the next start.
    FilePath::FlushNotifications();
    EXPECT_TRUE(messages.Contains("Automatically Reloaded"));
    EXPECT_TRUE(actions.StartAction(shot, context, nullptr));
    context.Update(1); // what runs goes on as it began
    // The first start gives "old@0" and the one after the reload "new@0". The last entry is the
    // second command of the first run, so a running action must not depend on the commands that
    // were replaced.
    EXPECT_EQ(Take(), "old@0 new@0 old@0 ");

    WriteText("shot", "half a file");
    FilePath::FlushNotifications();
    EXPECT_TRUE(messages.Contains("Failed to  Automatically Reload"));
    EXPECT_TRUE(actions.StartAction(shot, context, nullptr));
    // A file that can not be read leaves the last good version in use.
    EXPECT_EQ(Take(), "new@0 ");
}

TEST_F(DcaAction, LoadsMissingFilesOnceAndLate)
{
    Fault::TestLog messages;
    WriteText("broken", "DATAACTN");
    ActionDatabase::Setup(folder);
    ActionDatabase& actions = *ActionDatabase::Instance();
    EXPECT_TRUE(messages.Contains("unable to load action"));
    // Written after Setup(), so it is loaded at the first request.
    Write("units/horn", {Sound(0, "horn")});

    EXPECT_TRUE(actions.StartAction(GetKey("units\\horn"), context, nullptr));
    // Slashes and letter case do not matter in names: both spellings lead to the same entry, and
    // one action is stored.
    EXPECT_TRUE(actions.StartAction(GetKey("Units/Horn"), context, nullptr));
    EXPECT_EQ(actions.GetActions().GetActions().size(), 1u);
    EXPECT_EQ(Take(), "horn@0 horn@0 ");
    EXPECT_FALSE(actions.StartAction(GetKey("broken"), context, nullptr));
    EXPECT_FALSE(actions.StartAction(GetKey("broken"), context, nullptr));
    // Setup() already reported the broken file. The two requests fail without another message, or
    // an object asking in each frame would flood the log.
    EXPECT_EQ(messages.Count(art), 1);
}

TEST_F(DcaAction, KeepsToTheCommandList)
{
    Fault::TestLog messages;
    std::vector<uint8_t> bytes;
    RamStream stream(bytes);
    Chunky out(stream);
    // Writes a chunk of version 2 by hand: the number of commands, then for each its name, its
    // number of parameters and pairs of name and value. It contains no times, and the sound below
    // runs at 0.
    out.WriteDataChunkName(dbChannel("ACTN"), 2, "old");
    out.WriteU32(2);
    const auto text = [&](const char* t) { out.WriteString(std::string_view(t)); };
    text("sound_attach");
    out.WriteU32(3);
    // The pairs are in another order than in the command list, and "volume" is not declared there.
    // Loading has to sort them by name.
    for (const char* t : {"marker", "muzzle", "volume", "1", "patch", "%patch"})
    {
        text(t);
    }
    text("explode");
    out.WriteU32(1);
    text("Parameter 0");
    text("much");
    // The chunk has to be closed before the stream is rewound for reading.
    out.PopChunk();
    stream.SetPosition(0);
    Chunky in(stream);
    Action action;
    ASSERT_TRUE(action.Load(in));

    const Command& sound = action.GetCommands()[0];
    // Patch comes first although it was stored last, and its percent sign made it a reference. The
    // unknown command keeps its value as well.
    EXPECT_EQ(sound.values[0].reference, GetKey("patch"));
    EXPECT_EQ(sound.values[1].literal, GetKey("muzzle"));
    EXPECT_EQ(action.GetCommands()[1].values[0].literal, GetKey("much"));
    EXPECT_EQ(messages.Count(art), 2); // the parameter "volume" and the command "explode"
    context.StartAction(action, nullptr);
    EXPECT_EQ(Take(), "@0 "); // nobody said what %patch is
}

TEST_F(DcaAction, SavesTheParametersThatACommandDeclares)
{
    const Fault::TestLog messages;
    std::vector<uint8_t> bytes;
    RamStream stream(bytes);
    Chunky out(stream);
    std::vector<const char*> tooMany(20, "more");
    // One command has fewer values than sound_attach declares and the other far more. Loading them
    // again must produce no message in either case.
    Action(hit, {Make(0, "sound_attach", {"few"}), Make(1, "sound_attach", tooMany)}).Save(out);
    stream.SetPosition(0);
    Chunky in(stream);
    Action action;
    ASSERT_TRUE(action.Load(in));
    EXPECT_EQ(action.GetCommand(0).values.at(0).literal, GetKey("few"));
    EXPECT_EQ(action.GetCommand(1).values.at(1).literal, GetKey("more"));
    EXPECT_EQ(action.GetCommand(1).time, 1);
    EXPECT_EQ(messages.Count(art), 0);
}

TEST_F(DcaAction, MutatedChunksAreReadOrRefused)
{
    Fault::TestLog messages;
    std::vector<uint8_t> whole;
    RamStream stream(whole);
    Chunky out(stream);
    DataBP tank;
    tank.AddEvent(hit);
    tank.AddState(engine, off);
    tank.AddVariable({health, 100});
    tank.Save(out);
    BehaviourBPContainer behaviours(tank);
    behaviours.AddBehaviour({"b", {{SubCondition::InRange(health, 1, 2)}}, GetKey("x"), Key::INVALID});
    behaviours.Save(out);
    ActionContainer actions;
    actions.AddAction(Action(GetKey("x"), {Sound(1, "a", "%b")}));
    actions.Save(out);

    // Takes a copy, since the stream works on the vector it is given and the original is needed
    // for the next round. The parts are loaded in the order in which they were saved.
    const auto load = [](std::vector<uint8_t> bytes) {
        RamStream damaged(bytes);
        Chunky in(damaged);
        DataBP definition;
        definition.Load(in);
        BehaviourBPContainer loaded(definition);
        loaded.Load(in);
        loaded.BuildDependencies();
        ActionContainer own;
        own.Load(in);
    };
    EXPECT_NO_THROW(load(whole));
    // Cuts the data at each length from 0 to one byte short of the whole; a truncated file has to
    // throw, not load in part.
    for (size_t i = 0; i < whole.size(); ++i)
    {
        EXPECT_THROW(load({whole.begin(), whole.begin() + ptrdiff_t(i)}), std::exception) << i;
    }
    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(2000); ++round)
    {
        // A mutated chunk may still be readable, so both outcomes are accepted. An exception that
        // is not a std::exception would fail the test.
        try
        {
            load(mutator.Mutate(whole));
        }
        catch (const std::exception&)
        {}
    }
}

TEST_F(DcaAction, RunsCommandsAtTheirMoments)
{
    // The offset delays the start when positive and skips into the action when negative. With
    // -0.5, "a" still runs at once and on time, while "b" is due at 0.1 and is 0.9 late after one
    // second. With 0.5, "a" is due at 0.5 and "b" at 1.1, which the update does not reach.
    const struct
    {
        const char* what;
        float offset;
        std::string atOnce, later;
    } cases[] = {
        {"as written", 0, "a@0 ", "b@40 "},
        {"skipping ahead", -0.5f, "a@0 ", "b@90 "},
        {"delayed", 0.5f, "", "a@50 "},
    };
    const Action action(GetKey("x"), {Sound(0, "a"), Sound(0.6f, "b")});
    for (const auto& test : cases)
    {
        // A fresh context for each case, so that a command still waiting in one does not show up
        // in the next.
        TestContext own;
        own.StartAction(action, nullptr, test.offset);
        EXPECT_EQ(Take(), test.atOnce) << test.what;
        own.Update(1);
        EXPECT_EQ(Take(), test.later) << test.what;
    }
}

TEST_F(DcaAction, WaitsWhileItsContextDefers)
{
    DataBP definition;
    definition.AddVariable({health, 100});
    Data data(definition);
    const Action action(GetKey("x"), {Sound(0, "loop"), Make(0, "setvariable", {"health", "3"})});
    // What starts while this scope lives belongs to trigger 9, which StopAction(9) uses below to
    // find it.
    const Context::TriggerScope trigger(context, 9, true, nullptr);

    context.SetDeferring(true);
    context.StartAction(action, &data);
    // The change of a variable does not wait, although the sound before it in the same action
    // does.
    EXPECT_EQ(data.GetVariable(health), 3);
    EXPECT_EQ(Take(), "");
    context.SetDeferring(false);
    context.Update(0.1f);
    // The deferred sound counts as on time.
    EXPECT_EQ(Take(), "loop@0 loop ");

    context.SetDeferring(true);
    context.BroadcastToBindings(1);
    context.BroadcastToBindings(2);
    context.StopAction(9);
    EXPECT_EQ(Take(), "");
    context.SetDeferring(false);
    context.Update(0.1f);
    // Of two deferred messages the last one arrives, and the stop comes before it. The loop is
    // then over and goes in the same update.
    EXPECT_EQ(Take(), "stop notified2 gone ");
}

TEST_F(DcaAction, MayStopAndKillItself)
{
    const Context::TriggerScope trigger(context, 5, true, nullptr);
    // The first command ends trigger 5, to which its own action belongs; the second is due at the
    // same time and must not run any more.
    context.StartAction(Action(GetKey("x"), {Sound(0, "end", "5"), Sound(0, "never")}), nullptr);
    EXPECT_EQ(Take(), "end@0 ");
    EXPECT_FALSE(context.HasRunningActions());

    struct Killer : CommandFunction
    {
        unsigned GetParameterCount() const override { return 0; }
        const char* GetParameterName(unsigned) const override { return nullptr; }
        void Execute(const CommandParameters&, float, Context* context, Data*) override
        {
            context->KillAll();
        }
    };
    // Borrows a command from the list that takes no parameters, and gives it a function that
    // removes everything.
    CommandBPDatabase::Instance()->RegisterFunction("OS_ClearScars", std::make_unique<Killer>());
    const Action other(GetKey("z"), {Sound(0, "loop")});
    context.StartAction(Action(GetKey("y"), {Make(0.1f, "OS_ClearScars", {}), Sound(0.1f, "never")}),
                        nullptr);
    context.StartAction(other, nullptr);
    context.Update(1);
    // KillAll() destroys the loop without stopping it first, so "stop" is missing. The command
    // after the kill does not run.
    EXPECT_EQ(Take(), "loop@0 loop gone ");
    EXPECT_FALSE(context.HasRunningActions());
}

TEST_F(DcaAction, BindingsMayKillWhatIsBeingNotified)
{
    // Clears the whole context from inside a call that the context makes to its bindings.
    struct Last : Context::UpdateBinding
    {
        Context& context;

        explicit Last(Context& c) : context(c) {}
        bool Update(Context&, float) override { return true; }
        void Notify(uint8_t) override { context.KillAll(); }
        void Stop() override { context.KillAll(); }
    };
    struct Bind : CommandFunction
    {
        unsigned GetParameterCount() const override { return 0; }
        const char* GetParameterName(unsigned) const override { return nullptr; }
        void Execute(const CommandParameters&, float, Context* context, Data*) override
        {
            context->AddUpdateBinding(std::make_unique<Last>(*context), false);
        }
    };
    CommandBPDatabase::Instance()->RegisterFunction("OS_ClearScars", std::make_unique<Bind>());
    // Two bindings for each action and two actions make four, so others are still in line when the
    // first one clears them all.
    const Action action(GetKey("x"), {Make(0, "OS_ClearScars", {}), Make(0, "OS_ClearScars", {})});
    for (int round = 0; round < 2; ++round)
    {
        context.StartAction(action, nullptr);
        context.StartAction(action, nullptr);
        // The first round takes the way through Notify(), the second the one through Stop().
        // Actions started outside a TriggerScope are reached with 0.
        round == 0 ? context.BroadcastToBindings(1) : context.StopAction(0);
        context.Update(0);
        EXPECT_FALSE(context.HasRunningActions());
    }
}

TEST_F(DcaAction, EndsAnActionThatStartsItself)
{
    struct Again : CommandFunction
    {
        unsigned GetParameterCount() const override { return 1; }
        const char* GetParameterName(unsigned) const override { return "ActionName"; }
        void Execute(const CommandParameters& parameters, float, Context* context, Data* data) override
        {
            // Starts the action that is just being executed, which would go on without end unless
            // the nesting is cut off.
            ActionDatabase::Instance()->StartAction(parameters.GetKey(0), *context, data);
        }
    };
    CommandBPDatabase::Instance()->RegisterFunction("action_call", std::make_unique<Again>());
    Write("again", {Make(0, "action_call", {"again"})});
    ActionDatabase::Setup(folder);
    // Created after Setup(), so that just the messages of the start are counted.
    Fault::TestLog messages;
    ActionDatabase::Instance()->StartAction(GetKey("again"), context, nullptr);
    EXPECT_EQ(messages.Count(art), 1);
}

TEST_F(DcaAction, ObjectsOnSeveralThreadsLoadAnActionOnce)
{
    // The inner call runs first: it replaces the fixture's Recorder and returns the number with
    // which the outer call removes the new one. The sound is left without a function, because
    // several threads would otherwise append to the same log.
    CommandBPDatabase::Instance()->UnregisterFunction(
        "sound_attach",
        CommandBPDatabase::Instance()->RegisterFunction("sound_attach", std::make_unique<Recorder>(log)));
    ActionDatabase::Setup(folder);
    // These files appear after Setup(), so the first request for each has to load it while other
    // threads ask for the same one.
    for (int i = 0; i < 20; ++i)
    {
        Write("late" + std::to_string(i), {Sound(0, "x"), Make(0, "setvariable", {"health", "3"})});
    }
    DataBP definition;
    definition.AddVariable({health, 100});
    std::atomic<int> started = 0;
    {
        // The threads are joined when the vector goes out of scope, so the counts below are final.
        std::vector<std::jthread> threads;
        for (int t = 0; t < 4; ++t)
        {
            threads.emplace_back([&] {
                // Context and data belong to one thread each; the database is what they share.
                TestContext own;
                Data data(definition);
                for (int i = 0; i < 20; ++i)
                {
                    const Key name = GetKey("late" + std::to_string(i));
                    started += ActionDatabase::Instance()->StartAction(name, own, &data);
                }
            });
        }
    }
    // Four threads start twenty actions each, but the container holds one entry for each file.
    EXPECT_EQ(started, 80);
    EXPECT_EQ(ActionDatabase::Instance()->GetActions().GetActions().size(), 20u);
}

TEST_F(DcaAction, GivesFunctionsTheirParametersByName)
{
    struct Turned : Recorder
    {
        using Recorder::Recorder;
        unsigned GetParameterCount() const override { return 3; }
        const char* GetParameterName(unsigned i) const override
        {
            // Marker and patch are swapped compared with the command list, and "volume" is not in
            // it.
            static constexpr const char* names[] = {"marker", "patch", "volume"};
            return names[i];
        }
        void Execute(const CommandParameters& parameters, float, Context*, Data*) override
        {
            log += GetString(parameters.GetKey(0));
            log += GetString(parameters.GetKey(1));
            log += parameters.GetKey(2) == Key::INVALID ? "-" : "?";
        }
    };
    Fault::TestLog messages;
    CommandBPDatabase& commands = *CommandBPDatabase::Instance();
    const int first = commands.RegisterFunction("sound_attach", std::make_unique<Turned>(log));
    context.StartAction(Action(GetKey("x"), {Sound(0, "patch", "marker")}), nullptr);
    // Each value is the name of its own parameter, so the log shows directly that they were
    // matched by name. The undeclared one arrives as Key::INVALID, logged as "-".
    EXPECT_EQ(Take(), "markerpatch-");
    EXPECT_EQ(messages.Count(art), 1);

    const int second = commands.RegisterFunction("sound_attach", std::make_unique<Recorder>(log));
    // The first number is out of date because a later function took its place, so this must not
    // remove the current one.
    commands.UnregisterFunction("sound_attach", first);
    EXPECT_TRUE(commands.FindFunction("sound_attach"));
    commands.UnregisterFunction("sound_attach", second);
    EXPECT_FALSE(commands.FindFunction("sound_attach"));
    // Zero is the answer for a command that the list does not contain.
    EXPECT_EQ(commands.RegisterFunction("no such command", std::make_unique<Recorder>(log)), 0);
}

TEST_F(DcaAction, RefusesABrokenCommandList)
{
    // The fixture has already loaded the proper list, which has to go before another Setup() can
    // be tried.
    CommandBPDatabase::Shutdown();
    const auto stream = FilePath::OpenStream("data:CommandBPDatabase.lua", StreamWrite);
    // A table that is opened but not closed, 21 characters long.
    stream->Write("CommandBPDatabase = {", 21);
    stream->Close();
    Fault::TestLog messages;
    EXPECT_FALSE(CommandBPDatabase::Setup("data:"));
    EXPECT_TRUE(messages.Contains("is not a proper .lua file"));
    EXPECT_EQ(CommandBPDatabase::Instance(), nullptr);

    // With the broken file gone, the game's list is visible again under the same name.
    FilePath::RemoveFile("data:CommandBPDatabase.lua");
    EXPECT_TRUE(CommandBPDatabase::Setup("data:"));
}
}

TEST_F(DcaAction, AFileThatComesLateIsFoundAfterAReload)
{
    ActionDatabase::Setup(folder);
    ActionDatabase& actions = *ActionDatabase::Instance();
    EXPECT_FALSE(actions.StartAction(GetKey("late"), context, nullptr));
    Write("late", {Sound(0, "bell")});
    // The earlier request failed; reloading makes the database find the file that has been written
    // since.
    actions.Reload();
    EXPECT_TRUE(actions.StartAction(GetKey("late"), context, nullptr));
}
