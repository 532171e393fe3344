/*
 * Checks how property files become groups that the simulation can ask for bags. The tests go from
 * loading through the shared PropertyBagGroupManager to a group and then to its typed bags, and
 * listen in with Fault::TestLog where the wording of a message counts. Tests that need odd files
 * write them to a temporary folder, which is joined to the file system under its own alias. The
 * manager is one object for the whole process, so groups loaded by one test can still be there for
 * the next.
 */
#include <filesystem>
#include <fstream>

#include <gtest/gtest.h>

#include "TestMatch.h"
#include "kits/fault/TestLog.h"

using namespace TestMatch;

TEST(PropertyBags, InheritFieldByField)
{
    LoadBlueprints();
    // Asked for with capitals, a forward slash and an extension, but the group's name is lower
    // case with a backslash and no ".lua". Lookups must bring both spellings together.
    const PropertyBagGroup* boat = Group("EBPS/Boat.lua");
    EXPECT_STREQ(boat->GetName(), "ebps\\boat");
    EXPECT_TRUE(boat->QueryBag<MoveBag>().canSwim);
    EXPECT_EQ(boat->QueryBag<MoveBag>().speed, 4);
    EXPECT_EQ(boat->QueryBag<HealthBag>().health, 80);
    // Another group of the same load says false, so the boat's true is its own and not what
    // everybody gets.
    EXPECT_FALSE(Group("ebps\\soldier")->QueryBag<MoveBag>().canSwim);
    // FindBag is the question that may be answered with null. QueryBag treats the same case as
    // fatal, as the next test shows.
    EXPECT_EQ(boat->FindBag<ProducerBag>(), nullptr);
    EXPECT_EQ(PropertyBagGroupManager::Instance()->GetGroup(boat->GetKey()), boat);
}

TEST(PropertyBags, WrongQuestionsAreFatal)
{
    LoadBlueprints();
    // Made before the calls that fail, because it is asked afterwards for the text of the first
    // failure.
    Fault::TestLog log;
    EXPECT_THROW(Group("ebps\\rock")->QueryBag<HealthBag>(), std::exception);
    EXPECT_TRUE(log.Contains("SIM -- Required PropertyBag is missing from group: 'ebps\\rock'"));
    EXPECT_THROW(Group("ebps\\rock")->QueryBag<WeaponBag>(), std::exception);
}

namespace
{
/// A folder of property files under the alias "bags".
struct BagFolder
{
    // The process id keeps test programs that run side by side out of each other's files. Within
    // one process the path is the same each time, so two of these folders must not exist at once.
    std::filesystem::path path = std::filesystem::temp_directory_path() / ("bags" + std::to_string(getpid()));

    BagFolder()
    {
        // An ofstream does not create folders, so Write depends on "ebps" being there.
        std::filesystem::create_directories(path / "ebps");
        FilePath::AddAlias("bags", "test", 1, FilePathHD::Create(path.string(), 1, false, false));
    }
    ~BagFolder()
    {
        // The alias goes before the files do, so that it does not lead to a deleted folder in
        // between.
        FilePath::RemoveAlias("bags", "test");
        std::filesystem::remove_all(path);
    }
    void Write(const char* name, const std::string& text)
    {
        // Binary mode keeps "\r\n" and "\n" as they are given, which the checksum test relies on.
        // An existing file is replaced, and the temporary stream closes it before Write returns.
        std::ofstream(path / "ebps" / name, std::ios::binary) << text;
    }
};
}

TEST(PropertyBags, ABadFileGivesAGroupThatIsNotUsable)
{
    LoadBlueprints();
    BagFolder folder;
    // One fault per file, in this order: broken syntax, no EntityExtInfo, a base that does not
    // exist, a base that is the file itself, 0/0, which is not a number, and a health of zero.
    const struct
    {
        const char *name, *text;
    } files[] = {
        {"bad_syntax.lua", "Bags = {"},
        {"bad_bag.lua", "Bags = { HealthBag = { health = 5 } }"},
        {"bad_base.lua", "base = 'ebps\\\\nothing' Bags = { EntityExtInfo = {} }"},
        {"bad_circle.lua", "base = 'ebps\\\\bad_circle' Bags = { EntityExtInfo = {} }"},
        {"bad_number.lua", "Bags = { EntityExtInfo = {}, MoveBag = { speed = 0/0 } }"},
        {"bad_health.lua", "Bags = { EntityExtInfo = {}, HealthBag = { health = 0 } }"},
    };
    for (const auto& file : files)
    {
        folder.Write(file.name, file.text);
    }
    // Loaded in the same pass as the bad ones, to show that they do not keep a good file from
    // loading.
    folder.Write("fine.lua", "Bags = { EntityExtInfo = { scale = { 2, 3, 4 } } }\r\n");
    Fault::TestLog log;
    PropertyBagGroupManager& manager = *PropertyBagGroupManager::Instance();
    ASSERT_TRUE(manager.LoadAll("bags:"));
    for (const auto& file : files)
    {
        // Group is fatal when there is no group at all, so this also checks that a bad file still
        // leaves one behind, marked as not usable.
        EXPECT_FALSE(Group((std::string("ebps\\") + file.name).c_str())->IsUsable()) << file.name;
    }
    PropertyBagGroup* fine = Group("ebps\\fine");
    EXPECT_EQ(fine->QueryBag<EntityExtInfo>().scale.z, 4);

    // The same text with other line ends is the same data; another text is not.
    const auto sum = [&] {
        CRCBlock block;
        manager.AddToCRC(block);
        return block.GetCRC();
    };
    const uint32_t before = sum();
    folder.Write("fine.lua", "Bags = { EntityExtInfo = { scale = { 2, 3, 4 } } }\n");
    ASSERT_TRUE(manager.ReloadGroup("ebps\\fine"));
    EXPECT_EQ(sum(), before);
    // The reference is taken before the second reload and read after it. A reload must therefore
    // neither write into the old bag nor free it.
    const EntityExtInfo& old = fine->QueryBag<EntityExtInfo>();
    folder.Write("fine.lua", "Bags = { EntityExtInfo = { scale = { 2, 3, 5 } } }\n");
    ASSERT_TRUE(manager.ReloadGroup("ebps\\fine"));
    EXPECT_NE(sum(), before);
    EXPECT_EQ(fine->QueryBag<EntityExtInfo>().scale.z, 5);
    EXPECT_EQ(old.scale.z, 4) << "who still looks at the old numbers keeps them";
}

TEST(PropertyBags, MistakesAreNamedWithFileAndField)
{
    LoadBlueprints();
    // The second text is just a part of the warning; the first part, with the group's name, is the
    // same for all and is checked in the loop.
    const struct
    {
        const char *text, *warning;
    } mistakes[] = {
        {"Bags = { EntityExtInfo = {}, HelthBag = { health = 5 } }",
         "Bags.HelthBag is unknown, is it 'HealthBag'?"},
        {"Bags = { EntityExtInfo = {}, HealthBag = { armuor = 4 } }",
         "Bags.HealthBag.armuor is unknown, is it 'armour'?"},
        {"Bags = { EntityExtInfo = {}, HealthBag = { health = '200 points' } }",
         "Bags.HealthBag.health must be a number"},
        {"Bags = { EntityExtInfo = {}, MoveBag = { canSwim = 1 } }",
         "Bags.MoveBag.canSwim must be true or false"},
        {"Bags = { EntityExtInfo = { modelName = tank } }", "line 1: tank means nothing; texts need quotes"},
        {"bsae = 'ebps\\\\soldier' Bags = { EntityExtInfo = {} }", "bsae is unknown, is it 'base'?"},
        {"Bags = { EntityExtInfo = {}, CombatBag = { weapon = 'rifel' } }", "weapon names 'rifel'"},
        {"Bags = { EntityExtInfo = {}, CombatBag = { weapon = 'weapon\\\\rifel' } }",
         "is it 'weapon\\rifle'?"},
        {"Bags = { EntityExtInfo = {}, ProducerBag = { squads = { 'ebps\\\\soldier' } } }",
         "squads names 'ebps\\soldier', which is not in Attrib\\sbps"},
    };
    for (const auto& mistake : mistakes)
    {
        // The folder and the log are new in each round while the file name stays, so LoadAll has
        // to read 'ebps\odd' again and an earlier warning cannot satisfy a later check.
        BagFolder folder;
        folder.Write("odd.lua", mistake.text);
        Fault::TestLog log;
        ASSERT_TRUE(PropertyBagGroupManager::Instance()->LoadAll("bags:"));
        EXPECT_TRUE(log.Contains("Property group 'ebps\\odd': ")) << mistake.text;
        EXPECT_TRUE(log.Contains(mistake.warning)) << mistake.text;
        // These mistakes warn but leave the group usable. A health of '200 points' passes here
        // although a health of 0 makes a group unusable above, so the wrong text does not count as
        // zero.
        EXPECT_TRUE(Group("ebps\\odd")->IsUsable()) << mistake.text;
    }
}
