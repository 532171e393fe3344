#include "tests/support/Folders.h"

std::string TestDataFolder()
{
    return HVN_SOURCE "/tests/data";
}

std::string DemoDataFolder()
{
    return HVN_BUILD "/Data";
}

std::string WrittenDataFolder()
{
    return HVN_SOURCE "/data";
}
