/*
 * Gives damaged versions of four small Lua files to the code that reads them in the game. Each
 * file is written to its usual place in the data folder and read by its own function, first as it
 * is and then with random changes. The results aren't compared with anything: the test passes when
 * each reader comes to its end.
 */
#include "UIFixture.h"

#include <functional>

#include "renderanim/image/Image.h"
#include "tests/support/Folders.h"
#include "tests/support/Mutator.h"
#include "ui/CursorManager.h"
#include "ui/PrecacheFile.h"
#include "ui/Ranks.h"
#include "ui/SubtitleTrack.h"

/// The small files of menus and films.
TEST_F(UITest, MutatedFilesAreReadAsFarAsTheyGo)
{
    const Fault::TestLog log;
    const struct
    {
        std::string path; // below the data folder
        std::function<void()> read;
    } readers[] = {
        {"OnlineConfig/Ranks.lua",
         [] {
             Ranks::LoadRankTable();
             // Starts one below the first race, so that an index out of range is asked for as
             // well.
             for (int race = -1; race < Ranks::GetRaceCount(); ++race)
             {
                 Ranks::GetRankInfo(race, 1);
             }
             Ranks::UnloadRankTable();
         }},
        {"Movies/m1_subtitles.lua",
         [] {
             SubtitleTrack track;
             track.Load("m1_subtitles.lua");
             track.GetText(1);
         }},
        {"Game/precache.lua",
         [] {
             std::vector<PrecacheEntry> entries;
             LoadPrecacheFile("data:Game/precache.lua", entries);
         }},
        {"Art/Cursor/cursorlist.lua",
         [] {
             std::vector<CursorListEntry> entries;
             CursorManager::Load(entries);
             // Names and hotspots come from the damaged list, so LoadCursor gets odd values too.
             for (const CursorListEntry& entry : entries)
             {
                 CursorManager().LoadCursor(entry.name.c_str(), entry.hotspotX, entry.hotspotY);
             }
         }},
    };
    FilePath::AddAlias("movies", "test", 100,
                       FilePathHD::Create(data.Path("Movies"), StreamRead, false, false));
    Mutator mutator;
    for (const auto& [path, read] : readers)
    {
        std::filesystem::create_directories(std::filesystem::path(data.Path(path.c_str())).parent_path());
        const std::string good = ReadSample(WrittenDataFolder() + "/" + path);
        for (int round = 0; round < Mutator::Rounds(50); ++round)
        {
            // Round 0 reads the good file. The later rounds change the good text each time, so
            // damage doesn't add up from round to round.
            data.Write(path.c_str(), round == 0 ? good : mutator.MutateText(good));
            read();
        }
    }
    // The alias would otherwise stay for the tests that follow.
    FilePath::RemoveAlias("movies", "test");
}
