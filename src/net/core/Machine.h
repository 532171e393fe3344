#pragma once

/// For tests that run several machines in one process. Each has a network manager and listeners of its own:
/// what is made, asked for or dispatched belongs to the machine that is selected then. The program knows only
/// machine 0.
namespace Net
{

inline constexpr int MaxMachines = 16;

void SelectMachine(int number);
int GetSelectedMachine();

}
