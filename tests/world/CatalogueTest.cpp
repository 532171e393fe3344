/*
 * Checks how the world manager finds, reads, stores and loads scenarios. Tests write maps with
 * their .info, .options and .scenref files into a temporary data folder, and the manager turns
 * them into descriptions. When files change after the list was built, the manager is destroyed
 * first, so that GetManager builds the list anew. The last tests feed in mutated files: these may
 * be refused, but they must neither crash the game nor hide other scenarios.
 */
#include "TestGame.h"
#include "tests/kits/vault/Zip.h"
#include "tests/support/Mutator.h"

namespace
{
class Catalogue : public Game
{
protected:
    /// The catalogue reads no scenario file, only what lies beside it.
    void AddMap(const std::string& path, const std::string& header)
    {
        files.Write("Scenarios/" + path + ".sgb", "a map");
        files.Write("Scenarios/" + path + ".info", "HeaderInfo = { " + header + " }");
    }

    // Puts a space behind every name, also the last, and keeps the order of the list, so that one
    // comparison covers both names and order.
    static std::string NamesOf(const WorldManager::DescList& list)
    {
        std::string names;
        for (const ScenarioDesc& scenario : list)
        {
            names += scenario.baseName + " ";
        }
        return names;
    }

    // Starts a header with two players. The comma at the end lets further fields follow, and Lua
    // accepts it before the closing brace too.
    const std::string two = "maxplayers = 2, ";
};
}

// Three of the scenarios written here are listed, the missions first and all names in small
// letters. Left out are a map of version 1999, one for a single player, one of another mod, one in
// MP/test, one without .info, and three faulty references.
TEST_F(Catalogue, ListsWhatCanBePlayed)
{
    AddMap("MP/2p_Ford", two + "scenariotype = 2, modname = 'Halvorn', scenarioname = '$5201'");
    AddMap("MP/old", two + "version = 1999");
    AddMap("MP/alone", "maxplayers = 1");
    AddMap("MP/foreign", two + "modname = 'Another'");
    AddMap("MP/test/trial", two);
    AddMap("SP/m1", "scenarioname = 'One'");
    files.Write("Scenarios/MP/broken.sgb", "a map without description");
    files.Write(
        "Scenarios/SP/Tutorial.scenref",
        "scenario = 'M1' scenarioname = 'Learn' scenarioabbrname = 'L' scenariodescription = 'How to'");
    // The map exists, but under MP. A reference under SP finds only missions, so this one counts
    // as lost.
    files.Write("Scenarios/SP/m2.scenref",
                "scenario = '2p_ford' scenarioname = 'Two' scenarioabbrname = '2' scenariodescription = ''");
    files.Write("Scenarios/SP/lost.scenref", "scenario = 'nowhere'");
    files.Write("Scenarios/SP/nameless.scenref", "scenario = 'm1' scenarioname = 'x'");

    // Has to exist before GetManager, so that it hears the warnings that come up while the list is
    // built.
    const Fault::TestLog log;
    const WorldManager& manager = GetManager();
    EXPECT_EQ(NamesOf(manager.GetAllScenarios()), "m1 tutorial 2p_ford ");
    EXPECT_TRUE(log.Contains("Cannot find original scenario \"nowhere\""));
    EXPECT_TRUE(log.Contains("Cannot find original scenario \"2p_ford\"")) << "missions use missions' maps";
    EXPECT_TRUE(
        log.Contains("Error reading 'scenarioabbrname' field in data:scenarios\\sp\\nameless.scenref"));

    // A reference keeps its own name but takes its data from the map it refers to, so the path
    // ends in m1 and not in tutorial. The -1 stands for no pack, and the spelling of the name does
    // not matter.
    const ScenarioDesc reference = manager.FindScenarioDesc(-1, "TUTORIAL");
    EXPECT_EQ(reference.name.text, u"Learn");
    EXPECT_EQ(reference.GetDataPath(), "data:scenarios\\sp\\m1");
    EXPECT_EQ(WorldManager::GetScenarioFilePath(reference), "data:scenarios\\sp\\m1.sgb");

    // The second argument chooses between multiplayer maps and missions, so the same name is found
    // with true only.
    EXPECT_FALSE(manager.GetScenarioDesc("2p_ford", true, -1).IsNull());
    EXPECT_TRUE(manager.GetScenarioDesc("2p_ford", false, -1).IsNull());
    EXPECT_TRUE(manager.FindScenarioDesc(0, "2p_ford").IsNull()) << "it lies in no pack";
}

TEST_F(Catalogue, ReadsInfoAndOptions)
{
    AddMap("MP/x",
           "maxplayers = 4, mapsize = { 128 }, modname = 'a name that is much longer than 31 letters', "
           "music = 'march', date = '2026', scenarioname = '$1', scenariotype = 1");
    files.Write(
        "Scenarios/MP/x.options",
        "player_slots = { ALLIES = { human, open }, axis = { ai, hidden, human }, third = { ai } }\n"
        "atmospheres = { { 0, 'day' }, { building_lost, 'night' } }\n"
        "operation_map_type = 7 fixed_starting_locations = true can_switch_players_during_playback = false\n"
        "hidden_score_tabs = { vehicle } player_drop_behavior = aitakeover");
    ScenarioDesc scenario;
    scenario.SetPath("data:scenarios\\mp\\x.sgb");
    // Set beforehand, because the options file gives 7, which is not accepted: the old value 2
    // must survive the reading.
    scenario.operationMapType = 2;
    // A header without a version counts as version 2000. The result 0 is kept for a file that
    // cannot be read, as at the end of this test.
    EXPECT_EQ(GetManager().ReadScenarioInfo(scenario), 2000u);
    // Only one size is given, so the second becomes 0.
    EXPECT_EQ(scenario.mapSize, (std::array<uint32_t, 2>{128, 0}));
    // Cut to 31 characters, which is where "than" ends.
    EXPECT_EQ(scenario.modName, "a name that is much longer than");
    EXPECT_EQ(scenario.scenarioType, 1);
    // The options use bare words that stand for numbers: human is 2 and open is 0 here, and
    // further down building_lost is 24, vehicle is 2 and aitakeover is 3. Sides are found in any
    // spelling, but a third side is dropped.
    EXPECT_EQ(*scenario.GetTeamSlots("Allies"), (ScenarioDesc::SlotList{2, 0}));
    EXPECT_EQ(scenario.GetTeamSlots("third"), nullptr);
    EXPECT_EQ(scenario.atmospheres[1], (ScenarioDesc::AtmosphereChoice{24, "night"}));
    EXPECT_EQ(scenario.operationMapType, 2u) << "there is no seventh";
    EXPECT_EQ(scenario.GetPlayableSlotCount(), 3u);
    EXPECT_TRUE(scenario.hasFixedStartingLocations);
    EXPECT_FALSE(scenario.canSwitchPlayersDuringPlayback);
    EXPECT_EQ(scenario.hiddenScoreTabs, std::vector<int32_t>{2});
    EXPECT_EQ(scenario.playerDropBehavior, 3);

    const Fault::TestLog log;
    files.Write("Scenarios/MP/x.info", "HeaderInfo = {");
    EXPECT_EQ(GetManager().ReadScenarioInfo(scenario), 0u);
}

TEST_F(Catalogue, NamesMistakesInInfoAndOptions)
{
    const struct
    {
        const char *info, *options, *warning;
    } mistakes[] = {
        {"HeaderInfo = { mapsiz = { 128, 128 } }", "",
         "x.info: HeaderInfo.mapsiz is unknown, is it 'mapsize'?"},
        {"HeaderInof = {}", "", "x.info: HeaderInof is unknown, is it 'HeaderInfo'?"},
        {"HeaderInfo = { maxplayers = '2' }", "", "x.info: HeaderInfo.maxplayers must be a number"},
        {"HeaderInfo = {", "", "GAME -- data:scenarios\\mp\\x.info:1: "},
        {"HeaderInfo = {}", "player_slots = { axis = { opne } }",
         "x.options: line 1: opne means nothing, is it 'open'?"},
        {"HeaderInfo = {}", "player_slts = {}", "x.options: player_slts is unknown, is it 'player_slots'?"},
        {"HeaderInfo = {}", "player_slots = { axis = { 'ai' } }",
         "x.options: player_slots.axis.1 must be a number"},
        {"HeaderInfo = {}", "player_slots = { axsi = { ai } }",
         "x.options: player_slots has another side than allies and axis"},
    };
    // One log gathers the warnings of all rounds. That works because each row expects a text of
    // its own, which no other row brings about.
    const Fault::TestLog log;
    ScenarioDesc scenario;
    scenario.SetPath("data:scenarios\\mp\\x.sgb");
    for (const auto& mistake : mistakes)
    {
        // Both files are written anew in each round, so that no mistake of the round before is
        // left over.
        files.Write("Scenarios/MP/x.info", mistake.info);
        files.Write("Scenarios/MP/x.options", mistake.options);
        GetManager().ReadScenarioInfo(scenario);
        EXPECT_TRUE(log.Contains(mistake.warning)) << mistake.warning;
    }
}

// The list of maps is laid out with all of them at every start.
TEST_F(Catalogue, TakesNoMoreThanAScreenOfTextFromAFile)
{
    // Doubling one letter 20 times gives 2^20 = 1048576 characters, of which the description keeps
    // 2000. The number of players is the largest of 32 bits and is limited to 127.
    files.Write("Scenarios/MP/x.info", "local t = 'x' for i = 1, 20 do t = t .. t end "
                                       "HeaderInfo = { maxplayers = 4294967295, scenariodescription = t }");
    ScenarioDesc scenario;
    scenario.SetPath("data:scenarios\\mp\\x.sgb");
    // This is the version of a header that names none. That the length of the text below is also
    // 2000 is chance.
    EXPECT_EQ(GetManager().ReadScenarioInfo(scenario), 2000u);
    EXPECT_EQ(scenario.description.text.size(), 2000u);
    EXPECT_EQ(scenario.maxPlayers, 127u);
}

// Moves a scenario from the folder into a zip file, names that file in the module and starts the
// mod again. The pack is then the only place where the map can come from.
TEST_F(Catalogue, PlaysScenariosOfPacks)
{
    const ScenarioDesc loose = WriteScenario("packed");
    const std::string map = files.Read("Scenarios/MP/packed.sgb"),
                      info = files.Read("Scenarios/MP/packed.info");
    std::filesystem::remove(files.path + "/Scenarios/MP/packed.sgb");
    files.Write(
        "more.zip",
        Zip({{"data/Scenarios/MP/packed.sgb", map}, {"data/Scenarios/MP/packed.info", info}}, "More maps"));
    std::string module = ReadAll("data:Mods\\OstraHvn.module");
    files.Write("Mods/OstraHvn.module", module + "\nScenarioPacks = { '" + files.path + "/more.zip' }");
    // The module has changed, so the old list must go before the mod is initialised and the packs
    // are looked up again.
    WorldManager::Destroy();
    ASSERT_TRUE(ModInterface::i()->Initialize(u"OstraHvn", {}, false));

    WorldManager& manager = GetManager();
    ScenarioDesc scenario = manager.FindScenarioDesc(0, "packed");
    ASSERT_TRUE(scenario.isInScenarioPack);
    EXPECT_EQ(scenario.packName, u"More maps");
    manager.ComputeScenarioChecksum(scenario);
    // For a scenario in a pack the checksum is that of the whole archive, not of the single map.
    EXPECT_EQ(scenario.checksum, ArchiveManager::GetArchive(manager.GetScenarioPackList()[0])->GetMD5Hash());

    std::unique_ptr<Match> match = Load(scenario);
    ASSERT_TRUE(match);
    // Loading the match opened the pack, and only as long as the match lives can the files be
    // reached under their usual paths. For the same time a second InitScenarioPack is refused.
    EXPECT_EQ(FilePath::GetFileType("data:scenarios\\mp\\packed.sgb"), FilePlain)
        << "the match may open its files";
    EXPECT_FALSE(manager.InitScenarioPack(scenario)) << "one at a time";
    match.reset();
    EXPECT_EQ(FilePath::GetFileType("data:scenarios\\mp\\packed.sgb"), FileNone);

    scenario.kind = ScenarioDesc::SavedGame;
    // A saved game brings neither the flag nor the index of the pack. The description still holds
    // the pack's name and checksum, and the pack must be found all the same.
    scenario.isInScenarioPack = false;
    scenario.packIndex = -1;
    EXPECT_TRUE(manager.InitScenarioPack(scenario)) << "it is played on the same map";
    manager.ShutdownScenarioPack();
}

TEST_F(Catalogue, DescriptionsAreStoredWhole)
{
    // The dot in the name checks that ".v2" is not taken for an extension and cut off.
    WriteScenario("stored.v2");
    ScenarioDesc scenario = GetManager().FindScenarioDesc(-1, "stored.v2");
    ASSERT_FALSE(scenario.IsNull());
    // The fields get values that stand out, so that one lost in writing or reading shows up in the
    // comparisons below.
    scenario.SetReferencedPath("data:scenarios\\sp\\m1.sgb");
    scenario.SetChecksum({1, 2, 3});
    scenario.SetName(u"$5201");
    scenario.music = "march";
    scenario.atmospheres = {{3, "day"}};
    scenario.alliesSlots = {2, 0};
    scenario.axisSlots = {1};
    scenario.operationMapType = 3;
    scenario.areAIChangesDisallowed = true;
    scenario.hiddenScoreColumns = {28};
    scenario.playerDropBehavior = 2;
    scenario.canSwitchPlayersDuringPlayback = false;
    auto write = [](const ScenarioDesc& desc) {
        std::vector<uint8_t> bytes;
        RamStream stream(bytes);
        Chunky out(stream);
        GetManager().WriteScenarioDesc(desc, out);
        return bytes;
    };
    auto read = [](std::vector<uint8_t> bytes) {
        RamStream stream(bytes);
        Chunky in(stream);
        ScenarioDesc desc;
        GetManager().ReadScenarioDesc(in, desc);
        return desc;
    };
    std::vector<uint8_t> bytes = write(scenario);
    ScenarioDesc stored = read(bytes);
    EXPECT_EQ(stored.baseName, "stored.v2");
    EXPECT_EQ(stored.referencedPath, scenario.referencedPath);
    EXPECT_EQ(stored.name, scenario.name);
    EXPECT_EQ(stored.atmospheres, scenario.atmospheres);
    EXPECT_EQ(stored.axisSlots, scenario.axisSlots);
    EXPECT_EQ(stored.hiddenScoreColumns, scenario.hiddenScoreColumns);
    // Writing the result again and comparing the bytes also covers the stored fields that are not
    // compared one by one.
    EXPECT_EQ(write(stored), bytes) << "every stored field came back";

    // Older forms end earlier: the version stands behind the kind of the chunk and its id.
    bytes[8] = 2003 & 255;
    stored = read(bytes);
    EXPECT_EQ(stored.atmospheres, scenario.atmospheres);
    // Version 2003 already has atmospheres but no slots yet, so the slots stay empty although
    // their bytes are still there.
    EXPECT_TRUE(stored.alliesSlots.empty());
    bytes[8] = 2000 & 255;
    // Version 2000 knows no referenced path, so the data path falls back to the scenario's own.
    EXPECT_EQ(read(bytes).GetDataPath(), scenario.path);

    // Whoever sends a replay or a saved game must not choose which scripts run.
    for (const char* path : {"/home/somebody/map.sgb", "patch:map.sgb", "data:..\\..\\map.sgb"})
    {
        ScenarioDesc outside = scenario;
        outside.SetPath(path);
        EXPECT_THROW(read(write(outside)), Chunky::Exception) << path;
    }
}

// Follows one scenario from unchanged through changed to missing. With true the contents are
// compared with the stored checksum, so one more byte is noticed; with false the same change is
// let through.
TEST_F(Catalogue, NoticesThatAScenarioChanged)
{
    ScenarioDesc scenario = WriteScenario();
    WorldManager& manager = GetManager();
    manager.ComputeScenarioChecksum(scenario);
    EXPECT_EQ(manager.CheckScenarioVersion(scenario, true), WorldManager::Check::Usable);
    files.Write("Scenarios/MP/field.sgb", files.Read("Scenarios/MP/field.sgb") + "x");
    const Fault::TestLog log;
    EXPECT_EQ(manager.CheckScenarioVersion(scenario, true), WorldManager::Check::Changed);
    EXPECT_EQ(manager.CheckScenarioVersion(scenario, false), WorldManager::Check::Usable);
    std::filesystem::remove(files.path + "/Scenarios/MP/field.sgb");
    EXPECT_EQ(manager.CheckScenarioVersion(scenario, true), WorldManager::Check::Missing);
    scenario.exists = false;
    EXPECT_EQ(manager.CheckScenarioVersion(scenario, false), WorldManager::Check::Missing);
    // Set back so that the description claims a file that has been removed. Load then has to
    // notice this itself and return nothing.
    scenario.exists = true;
    EXPECT_FALSE(Load(scenario));
    EXPECT_TRUE(log.Contains("Unable to load scenario"));
}

TEST_F(Catalogue, MutatedDescriptionsHideNoOtherScenario)
{
    AddMap("MP/sound", two + "scenarioname = 'sound'");
    AddMap("MP/2p_demo", two);
    const Fault::TestLog log;
    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(300); ++round)
    {
        for (const std::string name : {"2p_demo.info", "2p_demo.options", "4p_SmokeTest.scenref"})
        {
            const std::string path = "Scenarios/MP/" + name;
            // Each round starts from the original sample and not from the last mutation, so the
            // damage does not pile up.
            files.Write(path, mutator.MutateText(ReadSample(WrittenDataFolder() + "/" + path)));
        }
        // Makes GetManager read the folder again. Without it the list from before the mutation
        // would be asked.
        WorldManager::Destroy();
        EXPECT_FALSE(GetManager().FindScenarioDesc(-1, "sound").IsNull());
    }
}

TEST_F(Catalogue, AMutatedScenarioIsRefusedOrPlayed)
{
    const ScenarioDesc scenario = WriteScenario();
    const std::string good = files.Read("Scenarios/MP/field.sgb");
    const Fault::TestLog log;
    Mutator mutator;
    int played = 0;
    for (int round = 0; round < Mutator::Rounds(400); ++round)
    {
        files.Write("Scenarios/MP/field.sgb",
                    round % 4 ? mutator.OverwriteChunk(good) : mutator.Mutate(good));
        if (const std::unique_ptr<Match> match = Load(scenario))
        {
            match->Play(10);
            ++played;
        }
    }
    // Both outcomes must occur. If no round were played or none refused, the mutations would be
    // too strong or too weak to test anything.
    EXPECT_TRUE(played > 0 && played < Mutator::Rounds(400));
}

TEST_F(Catalogue, AMutatedBlueprintIsRefusedOrPlayedWith)
{
    WriteScenario();
    std::vector<std::string> blueprints;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(files.path + "/Attrib"))
    {
        if (entry.is_regular_file())
        {
            blueprints.push_back(entry.path().lexically_relative(files.path));
        }
    }
    // The order in which a directory is walked is not specified. Sorting makes the same pick lead
    // to the same file on every run.
    std::ranges::sort(blueprints);
    const Fault::TestLog log;
    Mutator mutator;
    int played = 0;
    for (int round = 0; round < Mutator::Rounds(100); ++round)
    {
        const std::string& name = blueprints[mutator.Pick(blueprints.size())];
        const std::string good = files.Read(name);
        files.Write(name, mutator.MutateText(good));
        // Shows the name and the mutated text with any failure in this round, since the good text
        // is put back at its end.
        SCOPED_TRACE(name + ":\n" + files.Read(name));
        // The blueprints have to be read again, so the world manager and then the mod interface
        // are taken down and the mod is started anew. It may refuse the file, and then no match is
        // tried.
        WorldManager::Destroy();
        ModInterface::Release();
        ModInterface::Create(u"english");
        if (ModInterface::i()->Initialize(u"OstraHvn", {}, false))
        {
            if (const std::unique_ptr<Match> match = Load(GetManager().FindScenarioDesc(-1, "field")))
            {
                // Counts a round only if Play returned something.
                played += !match->Play(200).empty();
            }
        }
        // Puts the good text back, so that only one blueprint is damaged at a time.
        files.Write(name, good);
    }
    EXPECT_GT(played, 0);
}
