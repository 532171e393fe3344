#pragma once

#include <span>
#include <stdexcept>
#include <string>

/// The words behind the command's name.
using Arguments = std::span<const std::string>;

/// What the tool can do. A new command gets a file of its own, a line in the table of Commands.cpp and a
/// step in CMakeLists.txt.
///
/// All files are written below "Data:", and each is read back by the program's own reader before the command
/// succeeds. A command reports what went wrong by throwing std::runtime_error.
struct Command
{
    const char* name;
    const char* purpose;
    void (*run)(Arguments);
    /// of the build, for its texts; with '_' at the end there is one for each argument
    const char* step = nullptr;
};

/// The command did its work and found faults in the files: the log has nothing to add.
struct FaultyData : std::runtime_error
{
    using std::runtime_error::runtime_error;
};

std::span<const Command> GetCommands();

void MakePictures(Arguments);
void MakeGrounds(Arguments);
void MakeSplats(Arguments);
void MakeCoverPictures(Arguments);
void MakeScars(Arguments);
void MakeSounds(Arguments);
void MakeAmbience(Arguments names);
void MakeMusic(Arguments names);
void MakeMovies(Arguments);
void MakeEffectPictures(Arguments);
void MakeEffects(Arguments);
void MakeMaps(Arguments names);
void DrawMap(Arguments name);
void MakeActions(Arguments);
void MakeCinematics(Arguments names);
void MakeModels(Arguments names);
void MakePhysics(Arguments names);
void DrawSheet(Arguments names);
void MakePack(Arguments);
void TidyData(Arguments);
void CheckData(Arguments);
