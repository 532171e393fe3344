// The game's own module file, read as the program reads it, with a library that only remembers its calls.
#include <gtest/gtest.h>

#include "kits/fault/Fault.h"
#include "kits/fault/TestLog.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/ModSetup.h"
#include "kits/vault/FilePath.h"
#include "tests/kits/vault/TempFolder.h"
#include "tests/support/Folders.h"
#include "tests/support/Mutator.h"

namespace
{
constexpr uint32_t Supplies = dbChannel("RSST");
constexpr uint32_t VictoryPoints = dbChannel("VPTK");

// The factory makes the library out of the tests' reach, so what it remembers is static. The
// set-up is a copy and stays readable after the match is destroyed.
struct Library : ModLibrary
{
    static inline std::unique_ptr<ModSetup> setup; // that the last match was made from
    static inline int games = 0;

    bool CreateGame(SimEngineInterface*, const ModSetup& given, const std::u16string&) override
    {
        setup = std::make_unique<ModSetup>(given);
        ++games;
        return true;
    }
    void DestroyGame() override { --games; }
    DLLSimInterface* Sim() override { return nullptr; }
    DLLAIInterface* AI() override { return nullptr; }
    DLLGuiInterface* Gui() override { return nullptr; }
    DLLSimVisInterface* SimVis() override { return nullptr; }
    DLLScoreInterface* Score() override { return nullptr; }
    DLLNISEngineInterface* NISEngine() override { return nullptr; }
    DLLSplineInterface* Spline() override { return nullptr; }
    DLLWaypointInterface* Waypoint() override { return nullptr; }
    DLLAtmosphereInterface* Atmosphere() override { return nullptr; }
    DLLWeatherInterface* Weather() override { return nullptr; }
    DLLTerrainInterface* Terrain() override { return nullptr; }
    DLLDCAInterface* DCA() override { return nullptr; }
};

class Mod : public testing::Test
{
protected:
    Mod()
    {
        FilePath::AddAlias("data", "repository", 1,
                           FilePathHD::Create(WrittenDataFolder().c_str(), StreamRead, false, false));
        RegisterModLibrary("OstraHvn",
                           []() -> std::unique_ptr<ModLibrary> { return std::make_unique<Library>(); });
        ModInterface::Create(u"english");
        mod = ModInterface::i();
    }
    ~Mod() override
    {
        // The interface goes first, while the data alias and the library's statics still exist.
        // The remembered set-up is static and would otherwise last into the next test.
        ModInterface::Release();
        Library::setup.reset();
        FilePath::RemoveAlias("data", "repository");
    }

    DLLSetupInterface& Open()
    {
        // SetupGet returns null after a failed Initialize, so this is only for a module that is
        // known to open.
        EXPECT_TRUE(mod->Initialize(u"OstraHvn", {}, false));
        return *mod->SetupGet();
    }

    /// What the front end does before a skirmish.
    static void FillSkirmish(DLLSetupInterface& setup)
    {
        // The mode has to come first: setting it clears the players and the win conditions of the
        // set-up before.
        setup.SetGameMode(DLLSetupInterface::Skirmish);
        // The 2 is the index of a choice, not an amount. The match sees the amount behind it, 1000
        // victory points.
        setup.SetOptionValue(VictoryPoints, 2);
        setup.SetRandomSeed(77);
        setup.SetNumPlayers(2);
        setup.SetPlayerHuman(0);
        setup.SetPlayerName(0, u"Anna");
        setup.SetPlayerRace(0, "axis");
        setup.SetPlayerTeam(0, 1);
        setup.SetPlayerComputer(1);
        setup.SetPlayerAIDifficulty(1, 3);
        setup.SetPlayerRace(1, "allies");
        setup.EnableWinCondition("annihilation");
    }

    ModInterface* mod = nullptr;
};
}

TEST_F(Mod, TheMatchGetsTheSetUpAlthoughItWasClosedAndOpenedAgain)
{
    DLLSetupInterface& setup = Open();
    ASSERT_TRUE(mod->SetupBegin(true));
    FillSkirmish(setup);
    mod->SetupEnd();
    // With false the former set-up is taken up again, with true it starts anew. The last lines of
    // this test show the latter: the chosen value is back at 0.
    mod->SetupBegin(false);
    mod->SetupEnd();

    ASSERT_TRUE(mod->CreateGame(nullptr, u"data:scenarios\\mp\\x"));
    // Refers to the set-up of the first match only. The next CreateGame replaces that object, so
    // this name must not be used after it.
    const ModSetup& given = *Library::setup;
    ASSERT_EQ(given.GetPlayers().size(), 2u);
    EXPECT_EQ(given.GetPlayers()[0].race, "axis");
    EXPECT_EQ(given.GetPlayers()[0].team, 1u);
    EXPECT_EQ(given.GetPlayers()[1].aiDifficulty, 3u);
    EXPECT_EQ(given.GetOptionAmount(VictoryPoints), 1000);
    // Nothing above sets the supplies, so 400 is the module's own default.
    EXPECT_EQ(given.GetOptionAmount(Supplies), 400);
    EXPECT_TRUE(given.IsWinConditionEnabled("annihilation"));
    EXPECT_FALSE(given.IsWinConditionEnabled("victory_points"));

    // A second match: nothing of the first one's players is left.
    setup.SetGameMode(DLLSetupInterface::Skirmish);
    setup.SetPlayerHuman(0);
    ASSERT_TRUE(mod->CreateGame(nullptr, u""));
    // CreateGame ran twice, but the second one destroyed the first match before, so one is left.
    EXPECT_EQ(Library::games, 1);
    ASSERT_EQ(Library::setup->GetPlayers().size(), 1u);
    EXPECT_TRUE(Library::setup->GetPlayers()[0].race.empty());
    EXPECT_FALSE(Library::setup->IsWinConditionEnabled("annihilation"));
    mod->DestroyGame();
    EXPECT_EQ(Library::games, 0);

    mod->SetupBegin(true);
    EXPECT_EQ(setup.GetOptionValue(VictoryPoints), 0);
}

TEST_F(Mod, OffersWhatItsModuleFileSays)
{
    DLLSetupInterface& setup = Open();
    EXPECT_EQ(mod->ActiveMod()->uiName.str(), u"Halvorn");
    EXPECT_TRUE(mod->IsScenarioCompatible("halvorn"));
    EXPECT_TRUE(mod->IsScenarioCompatible("OSTRAHVN"));
    EXPECT_TRUE(mod->IsScenarioCompatible(""));
    EXPECT_FALSE(mod->IsScenarioCompatible("Another"));

    ASSERT_EQ(setup.GetRaceCount(), 4u);
    // A race is found by its name or by its blueprint path. An unknown one gives the count, 4,
    // which is one past the last index, and not -1.
    EXPECT_EQ(setup.GetRaceIndex("axis"), 1u);
    EXPECT_EQ(setup.GetRaceIndex("racebps\\Allied_Dominion.lua"), 2u);
    EXPECT_EQ(setup.GetRaceIndex("pirates"), 4u);
    EXPECT_TRUE(setup.AreRacesAllied(1, 3));
    EXPECT_FALSE(setup.AreRacesAllied(1, 2));
    EXPECT_EQ(setup.GetRaceText(3).str(), u"Axis Vanguard");

    EXPECT_EQ(setup.GetWinConditionIndex(2), 1u);
    EXPECT_STREQ(setup.GetWinConditionName(0), "victory_points");
    // Case and the direction of the slashes do not matter in a scenario path.
    EXPECT_TRUE(setup.ScenarioSupportsWinConditions("DATA:Scenarios/MP/2p_demo"));
    EXPECT_FALSE(setup.ScenarioSupportsWinConditions("data:scenarios\\SP\\m1"));
    EXPECT_NE(setup.GetChecksum(), 0u);
}

TEST_F(Mod, AnswersNonsenseWithNothing)
{
    DLLSetupInterface& setup = Open();
    // With four races, 4 is the first index past the end. The largest value turns into -1 where it
    // is cast to a signed number, so both signs are tried.
    for (const uint32_t index : {255u, uint32_t(-1), 4u, 200u})
    {
        EXPECT_STREQ(setup.GetRaceName(index), "");
        EXPECT_STREQ(setup.GetRaceBlueprint(index), "");
        EXPECT_STREQ(setup.GetRaceFlagTexture(index), "");
        EXPECT_STREQ(setup.GetRaceIconTexture(index), "");
        EXPECT_EQ(setup.GetRaceSide(index), -1);
        EXPECT_EQ(setup.GetArmyIndex(index), -1);
        EXPECT_TRUE(setup.GetRaceText(index).empty());
        EXPECT_FALSE(setup.AreRacesAllied(index, index));
        // Null here, where the race getters return an empty string; a caller has to check before
        // using it.
        EXPECT_EQ(setup.GetWinConditionName(index), nullptr);
        EXPECT_TRUE(setup.GetWinConditionText(int32_t(index)).empty());
        EXPECT_EQ(setup.GetWinConditionId(index), 0u);
        EXPECT_EQ(setup.GetWinConditionIndex(index), 2u);
        EXPECT_EQ(setup.GetOptionId(index), 0u);
        EXPECT_FALSE(setup.IsOptionValueValid(index, 0));
        EXPECT_FALSE(setup.IsOptionValueValid(Supplies, int32_t(index)));
        EXPECT_TRUE(setup.GetOptionChoiceName(Supplies, int32_t(index)).empty());
    }
    // These setters return nothing that could be compared. They pass by getting through numbers
    // far outside the range.
    setup.SetPlayerTeam(126, 1);
    setup.SetPlayerTeam(127, 1);
    setup.SetNumPlayers(uint32_t(-1));

    const auto key = [](const char* text) { return Dictionary::Instance().GetKey(text); };
    EXPECT_TRUE(setup.ValidateArmy(1, key(""), {}, {}, {key("item\\halvorn\\allied_escort")}, {}));
    EXPECT_FALSE(setup.ValidateArmy(1, key(""), {key("weapon\\rifle")}, {}, {}, {}));
}

TEST_F(Mod, ASavedGameBringsItsSetUpBack)
{
    DLLSetupInterface& setup = Open();
    FillSkirmish(setup);
    // The library receives its copy only when a match is created, and that copy is what gets
    // saved.
    mod->CreateGame(nullptr, u"");
    std::vector<uint8_t> bytes;
    RamStream out(bytes);
    Chunky writer(out);
    Library::setup->Save(writer);

    // Starts with the module alone, so the players, options and seed found below can only come
    // from the bytes.
    ModSetup loaded(std::make_shared<ModuleFile>(Library::setup->GetModule()));
    {
        RamStream in(bytes);
        Chunky reader(in);
        loaded.Load(reader);
    }
    ASSERT_EQ(loaded.GetPlayers().size(), 2u);
    EXPECT_EQ(loaded.GetPlayers()[0].name, u"Anna");
    EXPECT_EQ(loaded.GetOptionAmount(VictoryPoints), 1000);
    EXPECT_EQ(loaded.GetRandomSeed(), 77);
    EXPECT_TRUE(loaded.IsWinConditionEnabled("annihilation"));

    // Every cut from empty to one byte short of the whole must throw. The full length is left out,
    // because it was just loaded above.
    for (size_t length = 0; length < bytes.size(); ++length)
    {
        std::vector<uint8_t> part(bytes.begin(), bytes.begin() + long(length));
        RamStream in(part);
        Chunky reader(in);
        EXPECT_THROW(loaded.Load(reader), Chunky::Exception);
    }
    // A load that throws does not take away the players loaded before.
    EXPECT_EQ(loaded.GetPlayers().size(), 2u);
}

TEST_F(Mod, AModThatCantBeUsedLeavesNothingBehind)
{
    Fault::TestLog log;
    // An unknown name, one that leads out of the folder, and an empty one. After each of them
    // there is no set-up, no active mod and no match to be had.
    for (const char16_t* name : {u"Missing", u"..\\OstraHvn", u""})
    {
        EXPECT_FALSE(mod->Initialize(name, {}, false));
        EXPECT_EQ(mod->SetupGet(), nullptr);
        EXPECT_EQ(mod->ActiveMod(), nullptr);
        EXPECT_FALSE(mod->CreateGame(nullptr, u""));
        EXPECT_FALSE(mod->SetupBegin(true));
    }
    // The same interface must still open a good module after three failures.
    Open();
}

TEST_F(Mod, AMutatedModuleFileIsRefusedOrSetsUpAMatch)
{
    const std::string good = ReadSample(WrittenDataFolder() + "/Mods/OstraHvn.module");
    const TempFolder folder;
    // Laid over the data alias, so that the mutated file is found in place of the good one. It is
    // declared after the folder and so is removed before it.
    const TempAlias overlay("data", "test", folder.path);
    const Fault::TestLog log;
    Mutator mutator;
    int opened = 0;
    for (int round = 0; round < Mutator::Rounds(200); ++round)
    {
        folder.Write("Mods/OstraHvn.module", mutator.MutateText(good));
        // Each round begins with a fresh interface, so nothing of a former module can help or
        // hurt. The old pointer is dead after Release and has to be fetched again.
        ModInterface::Release();
        ModInterface::Create(u"english");
        mod = ModInterface::i();
        if (mod->Initialize(u"OstraHvn", {}, false))
        {
            ++opened;
            mod->SetupBegin(true);
            // The changed module may have lost its races or options, so the same calls may now
            // carry unknown names and values.
            FillSkirmish(*mod->SetupGet());
            mod->SetupEnd();
        }
    }
    // Some rounds must open and some must be refused; otherwise only one of the two paths would
    // have been tried.
    EXPECT_TRUE(opened > 0 && opened < Mutator::Rounds(200));
}
