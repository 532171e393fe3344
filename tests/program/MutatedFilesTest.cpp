// The whole program on damaged copies of the demo's files and of the user's. This reaches the many small
// readers of Lua files, and what becomes of their numbers in a match.

#include "tests/support/ProgramRun.h"

#include <gtest/gtest.h>

#include <map>
#include <set>

#include "tests/support/Folders.h"
#include "tests/support/Mutator.h"

namespace
{
namespace disk = std::filesystem;

class MutatedFiles : public testing::Test
{
protected:
    /// A program whose data can be replaced file by file.
    void Prepare()
    {
        program.emplace();
        disk::remove_all(program->GetPath("Data"));
        for (const disk::path& file : ListFiles(DemoDataFolder()))
        {
            const disk::path link = program->GetPath("Data") / file.lexically_relative(DemoDataFolder());
            disk::create_directories(link.parent_path());
            disk::create_symlink(file, link);
        }
        Replace(program->GetPath("short.lua"),
                "app_fixedframerate(2) Misc_AIControlLocalPlayer() frame = 0\n"
                "timer_addframe('frame = frame + 1 if frame == 40 then quit() end')");
    }

    static void Replace(const disk::path& path, const std::string& content)
    {
        disk::remove(path);
        std::ofstream(path, std::ios::binary) << content;
    }

    void Mutate(const disk::path& path)
    {
        const std::string good = ReadSample(path);
        const bool isText = good.find('\0') == good.npos;
        Replace(path, isText ? mutator.MutateText(good)
                             : mutator.Mutate(good, 0, mutator.Pick(2) ? 400 : Mutator::End));
    }

    /// In the order of their names, so that a seed means the same on every disk.
    static std::set<disk::path> ListFiles(const std::string& folder)
    {
        std::set<disk::path> files;
        for (const auto& entry : disk::recursive_directory_iterator(folder))
        {
            if (entry.is_regular_file() && entry.file_size() > 0)
            {
                files.insert(entry.path());
            }
        }
        return files;
    }

    /// The program may refuse to start or to load, but must end in good order. True when the match has begun.
    bool Play(const std::string& what, bool isDrawn = false)
    {
        std::vector<std::string> options = {
            "nosound",           "forceactive", "dev",       "pressanykey",  "multiple_instances", "-Init",
            "demo_skirmish.lua", "-exec",       "short.lua", "-gameendexec", "demo_end.lua"};
        if (isDrawn)
        {
            options.insert(options.end(), {"window", "nomovies"});
        }
        else
        {
            options.insert(options.end(), {"noappwindow", "nulldevice"});
        }
        program->Start(options);
        const int code = program->End(WaitForEnd() ? 0 : SIGKILL);
        std::string output = program->GetOutput();
        // A download program that is slow to answer is no harm, whatever its line says.
        constexpr std::string_view slowDownloader = "RemoteDLManager - FATAL: Time is up";
        for (size_t at; (at = output.find(slowDownloader)) != output.npos;)
        {
            output.erase(at, slowDownloader.size());
        }
        size_t harm = output.npos;
        for (const char* sign : {"FATAL", "CRASH", "Sanitizer", "runtime error:"})
        {
            harm = std::min(harm, output.find(sign));
        }
        const size_t shown = std::max<size_t>(std::min(harm, output.size()), 2000) - 2000;
        EXPECT_TRUE(code >= 0 && harm == output.npos) << what << ", exit code " << code << ":\n"
                                                      << output.substr(shown, 6000);
        return output.find("Starting mission...") != output.npos;
    }

    Mutator mutator;
    std::optional<ProgramRun> program;

private:
    static bool WaitForEnd()
    {
        constexpr auto patience = std::chrono::minutes(4); // enough for the sanitizers on a busy machine
        const auto start = std::chrono::steady_clock::now();
        siginfo_t child = {};
        while (waitid(P_ALL, 0, &child, WEXITED | WNOHANG | WNOWAIT) == 0 && child.si_pid == 0 &&
               std::chrono::steady_clock::now() - start < patience)
        {
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
        }
        return child.si_pid != 0;
    }
};

/// Without these there is no match, so damage to one would hide that to all others.
const std::string Vital[] = {"Data/Mods/OstraHvn.module",
                             "Data/CommandBPDatabase.lua",
                             "Data/Scenarios/MP/2p_demo.info",
                             "Data/Scenarios/MP/2p_demo.options",
                             "OstraHVN.ini",
                             "Locale.ini"};
}

TEST_F(MutatedFiles, OfArtTextsAndSettingsLeaveTheMatchPlayable)
{
    const std::set<disk::path> kinds = {".lua",  ".fnt",  ".txt",     ".abp",  ".action", ".bsc", ".bfx",
                                        ".phq",  ".mdq",  ".txq",     ".tmm",  ".gdf",    ".bdf", ".scenref",
                                        ".CAMP", ".info", ".options", ".glsl", ".tga",    ".dds"};
    int played = 0;
    // a third of the rounds damages nothing that a match can't do without
    for (int round = 0; round < Mutator::Rounds(played > 0 ? 6 : 30); ++round)
    {
        Prepare();
        for (const disk::path& file : ListFiles(program->GetPath("Data")))
        {
            const std::string name = file.lexically_relative(program->GetPath(""));
            const bool isLeftAlone = std::ranges::count(Vital, name) || name.starts_with("Data/Attrib") ||
                                     name.starts_with("Data/UI");
            if (!isLeftAlone && kinds.contains(file.extension()) && mutator.Pick(2))
            {
                Mutate(file);
            }
        }
        played += Play("round " + std::to_string(round), round % 3 == 0);
    }
    EXPECT_GT(played, 0);
}

TEST_F(MutatedFiles, ThatAMatchNeedsAreRefusedOrUsed)
{
    for (int round = 0; round < Mutator::Rounds(1); ++round)
    {
        for (const std::string& file : Vital)
        {
            Prepare();
            Mutate(program->GetPath(file));
            Play(file + " in round " + std::to_string(round));
        }
    }
}

TEST_F(MutatedFiles, OfTheUserNeverKeepHimOut)
{
    Prepare();
    ASSERT_TRUE(Play("the first start"));
    std::map<disk::path, std::string> good;
    for (const disk::path& file : ListFiles(program->GetUserPath("")))
    {
        good[file] = ReadSample(file);
    }
    for (int round = 0; round < Mutator::Rounds(4); ++round)
    {
        for (const auto& [file, content] : good)
        {
            Replace(file, content);
            Mutate(file);
        }
        EXPECT_TRUE(Play("round " + std::to_string(round))) << round;
    }
}

TEST_F(MutatedFiles, OfAScenarioAreRefusedOrPlayed)
{
    // This one has houses and walls.
    const std::string good = ReadSample(DemoDataFolder() + "/Packs/Uplands/data/scenarios/mp/2p_hamlet.sgb");
    Prepare();
    int played = 0;
    for (int round = 0; round < Mutator::Rounds(8); ++round)
    {
        Replace(program->GetPath("Data/Scenarios/MP/2p_demo.sgb"), mutator.OverwriteChunk(good));
        played += Play("round " + std::to_string(round));
    }
    EXPECT_GT(played, 0);
}
