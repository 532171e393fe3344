#pragma once

#include <span>

/// What the tool can do. A new command gets a file of its own and a line in the table of Commands.cpp, which
/// also fixes the order of "all".
///
/// All files are written below "Data:", and each is read back by the program's own reader before the command
/// succeeds. A command reports what went wrong by throwing std::runtime_error.
struct Command
{
    const char* name;
    const char* purpose;
    void (*run)();
};

std::span<const Command> GetCommands();

void MakePictures();
void MakeSounds();
void MakeMovies();
void MakeMaps();
void MakeActions();
void CheckData();
