#pragma once

#include <memory>

#include "kits/pack/ModInterface.h"

/// The code of the game Halvorn, for RegisterModLibrary("OstraHvn", &CreateHalvornLibrary).
std::unique_ptr<ModLibrary> CreateHalvornLibrary();
