#pragma once

#include <map>
#include <vector>

#include "kits/host/Input.h"

/// Which keys the game's own code is told of in a match, by numbers that it knows. What they and all others
/// do there stands in its HUD: Hud::PressKey in mods/halvorn.
using KeyCombination = std::vector<Plat::InputKey>;                  // held together
using InputActionTable = std::map<int, std::vector<KeyCombination>>; // any of them will do

InputActionTable CreateInputActionTable();
