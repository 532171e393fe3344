#pragma once

#include <map>
#include <vector>

#include "kits/host/Input.h"

/// Which keys mean what in a match, by the number of the command that the HUD asks for.
using KeyCombination = std::vector<Plat::InputKey>;                  // held together
using InputActionTable = std::map<int, std::vector<KeyCombination>>; // any of them will do

InputActionTable CreateInputActionTable();
