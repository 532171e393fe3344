#include "app/console/LuaMemoryLib.h"

#include <algorithm>
#include <span>

#include "kits/core/LogFile.h"
#include "kits/pool/MemStats.h"

namespace
{
void DumpMap(std::string path)
{
    if (FilePath::ConvertFromAlias(path, StreamWrite))
    {
        MemVMMap(path);
    }
}

template<class Function> void ForEachPool(Function function)
{
    constexpr int maxPools = 127;
    MemPoolHandle pools[maxPools];
    const int count = MemPoolList(pools, maxPools);
    std::for_each(pools, pools + count, function);
}

void WritePoolSizes()
{
    LogFile log;
    if (!log.Create("pooldump", ".txt"))
    {
        return;
    }
    log.puts("address,poolname,inuse,max");
    ForEachPool([&](MemPoolHandle pool) {
        uint32_t inUse = 0, max = 0;
        MemPoolSize(pool, inUse, max);
        log.Write("%8x,%s,%d,%d", static_cast<const void*>(pool), MemPoolName(pool), inUse, max);
    });
}

void DumpPool(const char* poolName)
{
    std::string path = LogFile::MakeFilename(Fault::Format("memtofile_%s", poolName), "csv");
    if (FilePath::ConvertFromAlias(path, StreamWrite))
    {
        MemVMDumpPool(path, poolName);
    }
}
}

bool LuaMemoryLib::RegisterFunctions(LuaConfig& state)
{
    const auto bind = [&](const char* name, auto function) {
        StoreLuaBindingObj(state, LuaBinding::MakeObj(state, name, function));
    };
    bind("memdump", [] { DumpMap("log:"); });
    bind("memdumpf", [](const char* name) { DumpMap(std::string("log:") + name); });
    bind("mempoolsizes", WritePoolSizes);
    bind("memtofile", DumpPool);
    bind("memvalidate", [] { ForEachPool(MemPoolValidate); });
    return true;
}
