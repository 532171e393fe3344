#pragma once

#include "kits/script/LuaBinding.h"

/// Memory pools for developers. All files lie in the log folder.
///
///   memdump(), memdumpf(file)   a line for each pool
///   mempoolsizes()              pooldump.txt: what each pool uses now and used at most
///   memtofile(pool)             every block of a pool
///   memvalidate()               looks for damage; warns about it
class LuaMemoryLib final : public LuaLibrary
{
public:
    static constexpr const char* Name = "memory";
    bool RegisterFunctions(LuaConfig& state) override;
};
