#pragma once
#include "kits/panel/Screen.h"

namespace UI
{
/// Reads "Data:UI/<name>.lua". Null with one warning when it is missing or broken.
std::unique_ptr<Screen> ReadScreenFile(const char* name);
}
