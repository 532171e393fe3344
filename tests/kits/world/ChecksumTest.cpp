/*
 * Runs small matches and checks what can be read back from them: the text dumps of checksum
 * blocks, and saved keys and ids. The block tests map the "log" alias to a temporary folder, start
 * the block manager, let a match run and create blocks from it, then read the dumped files. The
 * manager is a singleton that outlives a match, so Initialize and Shutdown have to enclose the
 * matches, and the alias and folder go last.
 */
#include <filesystem>
#include <fstream>
#include <sstream>

#include <gtest/gtest.h>

#include "TestMatch.h"
#include "kits/fault/TestLog.h"
#include "kits/world/CRCBlockManager.h"
#include "kits/world/vesk/Vesk.h"

using namespace TestMatch;

TEST(ChecksumBlocks, TellWhereTwoPeersDiffer)
{
    // The process id keeps test programs that run at the same time out of each other's folder.
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("checksums" + std::to_string(getpid()));
    FilePath::AddAlias("log", "test", 1, FilePathHD::Create(folder.string(), 3, true, false));
    Fault::TestLog log;
    CRCBlockManager::Initialize();
    CRCBlockManager& blocks = *CRCBlockManager::Instance();
    {
        Match match;
        match.AddSquad("sbps\\tank", 0, 12.5f, 0);
        match.world->GetSimManager().SetSyncCheckingLevel(1);
        match.Run(3);
        // After three frames the block belongs to frame 3, the number under which it is dumped
        // below.
        EXPECT_EQ(blocks.CreateCRCBlock(), match.GetChecksum());
        match.Run(1);
        blocks.CreateCRCBlock();
        blocks.ReleaseCRCBlock(4);
        // Wraps to 4294967286, a frame that never had a block. Releasing it must leave block 3
        // intact.
        blocks.ReleaseCRCBlock(uint32_t(-10));
        blocks.DumpCRCBlock(3, "SyncError_3");
        EXPECT_EQ(log.Lines().size(), 0u);
        blocks.DumpCRCBlock(4, "SyncError_4");
        EXPECT_EQ(log.Lines().size(), 1u) << "the released block is gone";
    }
    // The match ended with its scope, so there is nothing left to sum up.
    EXPECT_EQ(blocks.CreateCRCBlock(), 0u) << "there is no world";
    CRCBlockManager::Shutdown();

    std::stringstream text;
    text << std::ifstream(folder / "SyncError_3.txt").rdbuf();
    // 0x1.9p+3 is 1.5625 * 8 = 12.5, the x given above. Hexadecimal floats are exact, so a
    // difference in the last bit shows in the text.
    EXPECT_NE(text.str().find("entity 1 ebps\\tank owner 1000 at 0x1.9p+3"), std::string::npos) << text.str();
    FilePath::RemoveAlias("log", "test");
    std::filesystem::remove_all(folder);
}

// A gun that is reloading, a way that was found, a script's number: nobody stands elsewhere yet.
TEST(ChecksumBlocks, HoldTheCauseBeforeItShows)
{
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("causes" + std::to_string(getpid()));
    FilePath::AddAlias("log", "test", 1, FilePathHD::Create(folder.string(), 3, true, false));
    CRCBlockManager::Initialize();
    std::string states[2];
    uint32_t checksums[2];
    for (int i = 0; i < 2; ++i)
    {
        Match match;
        match.AddSquad("sbps\\tank", 0, 0, 0);
        match.world->GetSimManager().SetSyncCheckingLevel(1);
        // The only difference between the two runs: 0 in the first, 1 in the second.
        match.world->GetSimManager().GetVesk()->GetState()->SetNumber("waves", i);
        match.Run(3);
        checksums[i] = CRCBlockManager::Instance()->CreateCRCBlock();
        CRCBlockManager::Instance()->DumpCRCBlock(3, "cause");
        std::stringstream text;
        // Has to be read within the loop, as both runs dump to the same name.
        text << std::ifstream(folder / "cause.txt").rdbuf();
        states[i] = text.str();
    }
    CRCBlockManager::Shutdown();
    FilePath::RemoveAlias("log", "test");
    std::filesystem::remove_all(folder);

    // Cuts out the rest of the line from the label on, or gives the whole dump if the label is
    // missing.
    const auto find = [&](int i, const char* what) {
        const size_t at = states[i].find(what);
        return at == std::string::npos ? states[i] : states[i].substr(at, states[i].find('\n', at) - at);
    };
    // The checksum doesn't notice the script's number; only the dump tells the runs apart.
    EXPECT_EQ(checksums[0], checksums[1]);
    EXPECT_NE(find(0, "state of scripts"), find(1, "state of scripts"));
    EXPECT_EQ(find(0, "state of entity 1"), find(1, "state of entity 1"));
    EXPECT_NE(find(0, "state of entity 1").find("ORDR"), std::string::npos) << states[0];
}

TEST(SaveHelpers, KeysAreSavedByNameAndForeignIdsReadAsNothing)
{
    Match match;
    Squad* squad = match.AddSquad("sbps\\rifles", 0, 0, 0);
    std::vector<uint8_t> bytes;
    {
        RamStream stream(bytes);
        Chunky out(stream);
        SavePBGArray(out, {Group("ebps\\tank")->GetKey(), Dictionary::Key::INVALID});
        EntityGroupSave(out, squad->GetEntities());
        SquadSaveID(out, squad);
    }
    RamStream stream(bytes);
    Chunky in(stream);
    std::vector<Dictionary::Key> keys;
    // Loads have to follow the order of the saves: keys, entities, squad.
    LoadPBGArray(in, keys);
    ASSERT_EQ(keys.size(), 2u);
    EXPECT_EQ(PropertyBagGroupManager::Instance()->GetGroup(keys[0]), Group("ebps\\tank"));
    // The invalid key keeps its slot, so the count stays 2.
    EXPECT_FALSE(keys[1]);
    // Its id is already in the bytes. Loading must skip it instead of returning a null member.
    match.engine.entities.Destroy(squad->GetEntities()[1]);
    std::vector<Entity*> members;
    EntityGroupLoad(in, &match.engine.entities, members);
    EXPECT_EQ(members, squad->GetEntities());
    EXPECT_EQ(members.size(), 3u);
    EXPECT_EQ(SquadLoadID(in, &match.engine.squads), squad);
}
