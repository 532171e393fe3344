#include "TestGame.h"

#include "kits/calc/Hash.h"
#include "kits/fault/Utf.h"
#include "kits/image/Jpeg.h"
#include "tests/support/Mutator.h"

namespace
{
constexpr const char* Folder = "save:Skirmish\\";

class SavedGames : public Game
{
protected:
    bool Save(Match& match, const char16_t* title = u"Evening",
              ScenarioDesc::SaveType type = ScenarioDesc::PlayerSave)
    {
        return GetManager().SaveGame(
            title, scenario, type, Folder, *match.scene, {},
            [&](Chunky& out, GEWorld&) { match.SaveState(out); }, saved);
    }

    std::string SavePath() const { return "saves/Skirmish/field - save0.hvnsav"; }

    /// A match in which something has happened, and its saved game.
    std::unique_ptr<Match> PlayAndSave(int frames)
    {
        scenario = WriteScenario();
        std::unique_ptr<Match> match = Load(scenario);
        match->Play(frames);
        EXPECT_TRUE(Save(*match));
        return match;
    }

    /// Anything but a crash is fine; what loads is also played.
    int CountLoadable(const std::vector<std::string>& contents)
    {
        int count = 0;
        for (const std::string& content : contents)
        {
            files.Write(SavePath(), content);
            if (const std::unique_ptr<Match> match = Load(saved))
            {
                ++count;
                match->Play(3);
            }
        }
        return count;
    }

    ScenarioDesc scenario, saved;
};
}

TEST_F(SavedGames, ALoadedMatchGoesOnAsTheSavedOneWouldHave)
{
    std::unique_ptr<Match> match = PlayAndSave(700);
    ASSERT_GE(match->GetWorld().GetSquads().size(), 3u);
    std::vector<uint32_t> expected;
    while (expected.size() < 3000 && !match->GetWorld().IsHalted())
    {
        expected.push_back(match->Play(1).front());
    }
    ASSERT_GT(expected.size(), 500u) << "the fight is over too soon to show anything";
    match.reset();

    match = Load(saved);
    ASSERT_TRUE(match);
    EXPECT_EQ(match->GetWorld().GetCurrentFrame(), 700u);
    EXPECT_EQ(match->GetWorld().GetPlayerManager().GetPlayerAt(1)->GetName(), u"Berta");
    const std::vector<uint32_t> played = match->Play(int(expected.size()));
    const auto difference = std::mismatch(expected.begin(), expected.end(), played.begin());
    EXPECT_EQ(difference.first - expected.begin(), std::ssize(expected)) << "first frame that differs";
}

TEST_F(SavedGames, DamagedFilesAreRefused)
{
    PlayAndSave(300).reset();
    const std::string whole = files.Read(SavePath());
    ASSERT_EQ(CountLoadable({whole}), 1);

    Fault::TestLog log;
    std::vector<std::string> damaged;
    for (size_t i = 0; i < 24; ++i)
    {
        damaged.push_back(whole.substr(0, whole.size() * i / 24));
        damaged.push_back(whole);
        damaged.back()[(whole.size() - 1) * i / 23] ^= char(1 << i % 8);
    }
    EXPECT_EQ(CountLoadable(damaged), 0);
    EXPECT_TRUE(log.Contains("Unable to load scenario"));
    EXPECT_FALSE(GetManager().LoadPrecacheData(saved));
}

TEST_F(SavedGames, AFileWithoutASealLoadsButOneOfAnUnknownKindDoesNot)
{
    PlayAndSave(10).reset();
    std::string file = files.Read(SavePath());
    file.erase(file.rfind("DATASEAL"));
    EXPECT_EQ(CountLoadable({file}), 1);

    const Fault::TestLog log;
    constexpr size_t chunkHead = 20;
    file[file.find("DATASDSC") + chunkHead] = 7;
    files.Write(SavePath(), file);
    ScenarioDesc listed;
    EXPECT_FALSE(GetManager().LoadSaveGameDesc(Fault::ToNarrow(saved.filePath), listed));
    EXPECT_TRUE(log.Contains("Neither a saved game nor a scenario"));
}

TEST_F(SavedGames, MutatedFilesWithAFittingSealDoNoHarm)
{
    PlayAndSave(300).reset();
    const std::string whole = files.Read(SavePath());
    const size_t sealAt = whole.size() - 4, contentAt = 8232;
    const Fault::TestLog log;
    Mutator mutator;
    std::vector<std::string> forged;
    for (int i = 0; i < Mutator::Rounds(400); ++i)
    {
        std::string file = mutator.Overwrite(whole, contentAt, sealAt - 20);
        const uint32_t crc = Crc32Update(0, file.data(), sealAt - 20);
        std::memcpy(file.data() + sealAt, &crc, sizeof crc);
        forged.push_back(std::move(file));
    }
    EXPECT_GT(CountLoadable(forged), 0);
}

TEST_F(SavedGames, AFailedSaveLeavesTheOldFile)
{
    std::unique_ptr<Match> match = PlayAndSave(10);
    const Fault::TestLog log;
    ASSERT_TRUE(Save(*match, u"Auto", ScenarioDesc::AutomaticSave));
    const std::string path = "saves/Skirmish/field - autosave0.hvnsav";
    const std::string old = files.Read(path);
    ASSERT_FALSE(old.empty());

    auto fail = [](Chunky&, GEWorld&) { throw std::runtime_error("disk full"); };
    EXPECT_FALSE(GetManager().SaveGame(u"Auto", scenario, ScenarioDesc::AutomaticSave, Folder, *match->scene,
                                       {}, fail, saved));
    EXPECT_EQ(files.Read(path), old);
    EXPECT_FALSE(Save(*match, u"x", ScenarioDesc::SaveType(4)));

    std::filesystem::remove(files.path + "/Scenarios/MP/field.sgb");
    EXPECT_FALSE(Save(*match, u"Auto", ScenarioDesc::AutomaticSave)) << "nobody could check it later";
    EXPECT_EQ(files.Read(path), old);
}

TEST_F(SavedGames, AreNumberedListedAndFound)
{
    std::unique_ptr<Match> match = PlayAndSave(1);
    files.Write("saves/Skirmish/field - save7.hvnsav", "no saved game");
    ASSERT_TRUE(Save(*match, u"Second"));
    EXPECT_EQ(saved.filePath, u"save:Skirmish\\field - save8.hvnsav");
    ASSERT_TRUE(Save(*match, u"Wave 1", ScenarioDesc::AutomaticSave));
    ASSERT_TRUE(Save(*match, u"Wave 2", ScenarioDesc::AutomaticSave));
    ASSERT_TRUE(Save(*match, u"Wave 1", ScenarioDesc::AutomaticSave)) << "replaces the first";
    EXPECT_EQ(saved.filePath, u"save:Skirmish\\field - autosave0.hvnsav");
    ASSERT_TRUE(Save(*match, u"Again", ScenarioDesc::CounterattackSave));

    WorldManager& manager = GetManager();
    const Fault::TestLog log;
    WorldManager::DescList list;
    manager.ListSaveGames(Folder, list, false);
    EXPECT_EQ(list.size(), 4u);
    manager.ListSaveGames(Folder, list, true);
    EXPECT_EQ(list.size(), 5u);
    WorldManager::SortByFileTime(list);
    EXPECT_EQ(list.front().saveTitle, u"Again");

    EXPECT_EQ(manager.FindCounterattackSave(Folder, scenario).saveTitle, u"Again");
    ScenarioDesc found = manager.FindSaveGame(Folder, "field - save8");
    EXPECT_EQ(found.saveTitle, u"Second");
    EXPECT_EQ(found.name.text, u"field");
    EXPECT_TRUE(manager.FindSaveGame("save:Other\\", "..\\Skirmish\\field - save8").IsNull());
    EXPECT_TRUE(manager.DeleteSaveGame(found));
    EXPECT_TRUE(manager.FindSaveGame(Folder, "field - save8").IsNull());

    found = manager.FindSaveGame(Folder, "field - save0");
    found.saveFormatVersion = 2047;
    EXPECT_EQ(manager.CheckScenarioVersion(found, false), WorldManager::Check::Changed);
}

TEST_F(SavedGames, CarryAPictureForTheFileManager)
{
    scenario = WriteScenario();
    std::unique_ptr<Match> match = Load(scenario);
    const struct
    {
        int width, height, shownWidth, shownHeight;
    } cases[] = {{1024, 768, 256, 256}, {200, 100, 200, 100}};
    for (const auto& c : cases)
    {
        std::string picture("\0\0\2\0\0\0\0\0\0\0\0\0", 12);
        for (const int number : {c.width, c.height})
        {
            picture += {char(number & 255), char(number >> 8)};
        }
        picture += std::string("\x18\x20", 2) + std::string(size_t(c.width * c.height * 3), '\x7F');
        files.Write("Scenarios/MP/field_mm_screenshot.tga", picture);
        ASSERT_TRUE(Save(*match));

        const std::string file = ReadAll(WorldManager::GetScenarioFilePath(saved));
        EXPECT_EQ(file.substr(0, 4), "RGMH");
        uint32_t size = 0;
        std::memcpy(&size, file.data() + 20, sizeof size);
        int width = 0, height = 0, channels = 0;
        ASSERT_TRUE(jpeg::ReadHeader(file.data() + 8232, size, width, height, channels));
        EXPECT_EQ(width, c.shownWidth);
        EXPECT_EQ(height, c.shownHeight);
        match.reset();
        match = Load(saved);
        ASSERT_TRUE(match);
    }
    jpeg::SetAvailable(false);
    EXPECT_TRUE(Save(*match));
    jpeg::SetAvailable(true);
}
