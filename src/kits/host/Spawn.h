#pragma once

#include <string>
#include <vector>

namespace Plat
{

/// Where a program lies: beside the executable when its name has no slash.
std::string FindProgram(const std::string& name);

/// Starts a program, without a shell, in a folder (empty: ours). A detached child needs no waiting for, and
/// its number is already out of use. 0 when it can't be started.
int Spawn(const std::string& program, const std::vector<std::string>& arguments, const std::string& folder,
          bool detached);

}
