/*
 * Writes short map recipes in Lua to a temporary file, reads them back as a MapRecipe and checks
 * what comes out. Broken texts must fail with a message that names the file and line. Sound ones
 * are asked for heights, starts and things, which must agree under the map's symmetry. MapWays is
 * then built on a finished recipe to tell which places can be reached and which faults the map
 * has.
 */
#include "tools/makedata/land/MapRecipe.h"

#include "kits/calc/Vector.h"
#include "tests/kits/vault/TempFolder.h"
#include "tools/makedata/land/MapWays.h"

using Math::Vector2f;

namespace
{
class MapTexts : public testing::Test
{
protected:
    // The fixed file name is what the expected messages begin with, as in "mill.lua:2:". Lines are
    // counted from 1 in the text as given.
    std::unique_ptr<MapRecipe> Read(const std::string& text)
    {
        mFolder.Write("mill.lua", text);
        return std::make_unique<MapRecipe>(mFolder.path + "/mill.lua");
    }

    // Returns an empty text when the recipe is read without complaint. No expected message is
    // found in that, so a mistake that slips through fails the test.
    std::string GetError(const std::string& text)
    {
        try
        {
            Read(text);
        }
        catch (const std::exception& error)
        {
            return error.what();
        }
        return "";
    }

private:
    const TempFolder mFolder;
};
}

TEST_F(MapTexts, MistakesAreNamedWithFileAndLine)
{
    // Where the wording comes from Lua itself, as for the unfinished "map {", only the file and
    // line are expected. The endless loop must be broken off by the reader, or the test would not
    // end. The plateau of height 6 counts as a cliff of 2, so its height is not measured from
    // zero.
    const std::pair<const char*, const char*> cases[] = {
        {"map {}\n\nhil { at = { 1, 2 } }", "mill.lua:3: there is no word \"hil\""},
        {"map {}\nhill { at = { 1, 2 }, hieght = 3 }", "mill.lua:2: hill has no field \"hieght\""},
        {"map {}\nhill { at = { 1, 2 }, height = 'tall' }", "mill.lua:2: hill.height must be a number"},
        {"map {}\nhill { at = { 1, 'b' } }", "mill.lua:2: hill.at must be a place"},
        {"map {}\nriver { along = { { 1, 2 } } }", "mill.lua:2: river.along must have at least two places"},
        {"map {}\nhill { radius = 3 }", "mill.lua:2: hill has a radius, but no place"},
        {"map {}\nhill { at = { 1, 2 }, size = 5 }", "mill.lua:2: hill.size must be { width, depth }"},
        {"map { size = 300 }", "mill.lua:1: map.size must be a multiple of 32"},
        {"map { symmetry = 'odd' }", "mill.lua:1: map.symmetry must be"},
        {"map {}\npaint { ground = 'lava' }", "mill.lua:2: paint.ground is none of"},
        {"map {}\nplateau { at = { 0, 0 }, height = 6, cliff = true }",
         "mill.lua:2: plateau is a cliff of 2"},
        {"map {}\nhouse { at = { 1, 2 }, kind = 'curch' }", "mill.lua:2: house.kind is no blueprint: curch"},
        {"map {}\nwhile true do end", "mill.lua:2: "},
        {"hill {}", "must begin with the word \"map\""},
        {"map {}", "has 0 starts"},
        {"map {", "mill.lua:1: "},
    };
    for (const auto& [text, error] : cases)
    {
        // Looks for a part of the message, so the texts may go on after what is listed, for
        // instance with the permitted values.
        EXPECT_NE(GetError(text).find(error), std::string::npos) << text << "\ngives " << GetError(text);
    }
}

TEST_F(MapTexts, AllSidesAreAlike)
{
    // The recipe describes one side only, and the symmetry multiplies it: one written start
    // becomes 1, 2, 2 or 4.
    for (const auto& [symmetry, players] :
         {std::pair("none", 1u), {"half turn", 2u}, {"mirror", 2u}, {"quarter turns", 4u}})
    {
        const auto map = Read("map { size = 192, seed = 3, symmetry = '" + std::string(symmetry) + R"(' }
            noise { height = 3 }
            hill { at = { 20, 30 }, radius = { 20, 10 }, turn = 30 }
            cliff { along = { { -50, 20 }, { -20, 40 }, { -10, 60 } } }
            river { along = { { -96, 0 }, { -30, -10 }, { 0, 0 } } }
            start { at = { -70, -70 } }
            wood { at = { 20, 45 }, radius = 15 })");
        EXPECT_EQ(map->GetStarts().size(), players) << symmetry;
        // The single wood must be copied as well; with quarter turns there have to be more than 16
        // things.
        EXPECT_GT(map->GetThings().size(), 4 * players) << symmetry;
        for (size_t way = 0; way < map->GetSymmetry().GetCount(); ++way)
        {
            // Several of the places lie close to something that shapes the ground: {21, 33} is
            // near the middle of the hill, {-28, -8} near a bend of the river. On flat ground the
            // comparison would prove little.
            for (const Vector2f& place : {Vector2f{21, 33}, {-30, 41}, {-28, -8}, {5, 50}, {-44, 13}})
            {
                const Vector2f image = map->GetSymmetry().Apply(way, place);
                // The noise is part of both heights, so it has to follow the symmetry too.
                EXPECT_NEAR(map->GetHeight(place.x, place.y), map->GetHeight(image.x, image.y), 0.01f)
                    << symmetry << " " << place.x << " " << place.y;
            }
        }
    }
}

TEST_F(MapTexts, CliffsAndWaterStopEverybodyUntilThereIsAWay)
{
    // Each barrier parts {-40, -40} from {20, 20}, and its partner leads across. The river runs
    // from edge to edge of the 128 wide map, so there is no way round it. The first ramp ends at x
    // = -10, beyond the plateau's edge at x = 0.
    const std::pair<const char*, const char*> cases[] = {
        {"plateau { at = { 20, 20 }, radius = 20, height = 9, cliff = true }",
         "ramp { along = { { 20, 20 }, { -10, 20 } }, width = 10 }"},
        {"plateau { within = { { 0, 0 }, { 50, 5 }, { 30, 50 } }, height = 13, cliff = true, rough = 0 }",
         "ramp { along = { { 28, 20 }, { -12, 20 } }, width = 8 }"},
        {"river { along = { { -64, 30 }, { 0, 0 }, { 64, -30 } } }", "ford { at = { 0, 0 }, radius = 20 }"},
        {"lake { at = { 20, 20 }, radius = 24 } island { at = { 20, 20 }, radius = 5 }",
         "ford { along = { { 20, 20 }, { -10, 20 } }, width = 8 }"},
    };
    for (const auto& [barrier, way] : cases)
    {
        for (const bool isOpen : {false, true})
        {
            const auto map =
                Read(std::string("map { size = 128, height = 4, symmetry = 'none' } ") + barrier + " " +
                     (isOpen ? way : "") + " start { at = { -40, -40 }, level = 5 }");
            MapWays ways(*map);
            // The goal must be a place to stand on in both rounds. Otherwise "not reached" could
            // be due to the goal itself and not to the barrier.
            EXPECT_TRUE(ways.IsOpen({20, 20})) << barrier;
            EXPECT_EQ(ways.IsReached({-40, -40}, {20, 20}), isOpen) << barrier;
        }
    }
}

TEST_F(MapTexts, UselessPlacesAreReported)
{
    // An empty second text means that no fault at all may be found. The last pair differs from the
    // earlier wall across a road by closed = true, and is accepted.
    const std::pair<const char*, const char*> cases[] = {
        {"point { at = { 20, 20 } }", ""},
        {"point { at = { 20, 20 } } lake { at = { 20, 20 } }", "nobody can stand on point_1"},
        {"plateau { at = { 20, 20 }, height = 12, cliff = true } point { at = { 20, 20 } }",
         "start_1 has no way to any supply point"},
        {"plateau { at = { 20, 20 }, height = 12, cliff = true } marker { name = 'hut', at = { 20, 20 } }",
         "there is no way from start_1 to the marker hut"},
        {"road { along = { { 0, 0 }, { 40, 0 } } }\nwall { along = { { 20, -20 }, { 20, 20 } } }",
         "mill.lua:2: wall runs across a road"},
        {"house { at = { { 20, 20 }, { 21, 20 } } }", "two houses stand in one place, at { 21, 20 }"},
        {"house { at = { 20, 20 } } lake { at = { 20, 20 } }",
         "the house at { 20, 20 } stands in deep water"},
        {"road { along = { { 0, 0 }, { 40, 0 } } } wall { along = { { 20, -20 }, { 20, 20 } }, closed = true "
         "}",
         ""},
    };
    for (const auto& [text, expected] : cases)
    {
        const auto map =
            Read(std::string("map { size = 128, symmetry = 'none' } start { at = { -40, -40 } } ") + text);
        std::string all;
        for (const std::string& fault : MapWays(*map).FindFaults())
        {
            all += fault + "\n";
        }
        // Other faults may appear beside the expected one; only the cases without an expected text
        // demand a clean list.
        EXPECT_TRUE(*expected ? all.find(expected) != std::string::npos : all.empty()) << text << "\n" << all;
    }
}
