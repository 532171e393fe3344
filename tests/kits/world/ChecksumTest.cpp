#include <filesystem>
#include <fstream>
#include <sstream>

#include <gtest/gtest.h>

#include "TestMatch.h"
#include "kits/fault/TestLog.h"
#include "kits/world/CRCBlockManager.h"

using namespace TestMatch;

TEST(ChecksumBlocks, TellWhereTwoPeersDiffer)
{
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
        EXPECT_EQ(blocks.CreateCRCBlock(), match.GetChecksum());
        match.Run(1);
        blocks.CreateCRCBlock();
        blocks.ReleaseCRCBlock(4);
        blocks.ReleaseCRCBlock(uint32_t(-10));
        blocks.DumpCRCBlock(3, "SyncError_3");
        EXPECT_EQ(log.Lines().size(), 0u);
        blocks.DumpCRCBlock(4, "SyncError_4");
        EXPECT_EQ(log.Lines().size(), 1u) << "the released block is gone";
    }
    EXPECT_EQ(blocks.CreateCRCBlock(), 0u) << "there is no world";
    CRCBlockManager::Shutdown();

    std::stringstream text;
    text << std::ifstream(folder / "SyncError_3.txt").rdbuf();
    EXPECT_NE(text.str().find("entity 1 ebps\\tank owner 1000 at 0x1.9p+3"), std::string::npos) << text.str();
    FilePath::RemoveAlias("log", "test");
    std::filesystem::remove_all(folder);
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
    LoadPBGArray(in, keys);
    ASSERT_EQ(keys.size(), 2u);
    EXPECT_EQ(PropertyBagGroupManager::Instance()->GetGroup(keys[0]), Group("ebps\\tank"));
    EXPECT_FALSE(keys[1]);
    match.engine.entities.Destroy(squad->GetEntities()[1]);
    std::vector<Entity*> members;
    EntityGroupLoad(in, &match.engine.entities, members);
    EXPECT_EQ(members, squad->GetEntities());
    EXPECT_EQ(members.size(), 3u);
    EXPECT_EQ(SquadLoadID(in, &match.engine.squads), squad);
}
