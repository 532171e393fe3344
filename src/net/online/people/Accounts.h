#pragma once

#include <string>

/// What the jobs of this folder ask about the local player.
namespace Net
{

/// As the service is told it.
const std::u16string& GetLocale();

}
