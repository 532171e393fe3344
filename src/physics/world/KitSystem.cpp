#include "physics/world/KitSystem.h"

#include <cstring>
#include <memory>

#include "kits/physics/Error.h"
#include "kits/pool/MemPool.h"
#include "physics/blueprints/BluePrint.h"
#include "physics/blueprints/BluePrintResource.h"

namespace HavokPhy
{
namespace
{
constexpr int StackMemoryClass = 1;

PhysKit::MemoryManager kitMemory;
StackArea* mainStackArea = nullptr; // of the main thread; it stays when the program ends in a match

/// The distance to the start of the pool's block stands in front of the result.
void* AllocateAligned(size_t bytes, size_t alignment)
{
    static const MemPoolHandle pool = MemPoolShared("HavokMemPool");
    auto* block = static_cast<char*>(MemPoolAlloc(pool, bytes + alignment));
    if (!block)
    {
        return nullptr;
    }
    const auto distance = uint32_t(alignment - reinterpret_cast<uintptr_t>(block) % alignment);
    std::memcpy(block + distance - sizeof distance, &distance, sizeof distance);
    return block + distance;
}

void FreeAligned(void* memory)
{
    uint32_t distance;
    std::memcpy(&distance, static_cast<char*>(memory) - sizeof distance, sizeof distance);
    MemPoolFree(static_cast<char*>(memory) - distance);
}

class OstraHkCustomErrorHandler final : public hkDefaultError
{
public:
    using hkDefaultError::hkDefaultError;

    int message(int kind, int id, const char* text, const char*, int) override
    {
        using Phy::WarningChannel;
        text = text ? text : "<unknown>";
        switch (kind)
        {
        case PhysKit::ReportMessage:
            if (id != -1 && IsEnabled(id))
            {
                dbWarningfAux(WarningChannel, "*** HAVOK REPORT (%d): %s ***", id, text);
            }
            break;
        case PhysKit::WarningMessage:
            if (IsEnabled(id))
            {
                dbWarningfAux(WarningChannel, "*** HAVOK WARNING (%d): %s ***", id, text);
            }
            break;
        case PhysKit::AssertMessage:
        case PhysKit::ErrorMessage:
            dbWarningfAux(WarningChannel,
                          IsEnabled(id) ? "*** HAVOK ERROR / ASSERT (%d): %s ***"
                                        : "Hitting a disabled Havok Error / Assert (%d) \n |%s|",
                          id, text);
            break;
        default:
            dbWarningfAux(WarningChannel, "*** UNKNOWN HAVOK ERROR OCCURED: %s ***", text);
        }
        return 0;
    }
};
}

StackArea::StackArea(int bytes) : mArea(kitMemory.Allocate(bytes, StackMemoryClass)), mBytes(bytes)
{
    PhysKit::SetScratchArea(mArea, bytes);
}

StackArea::~StackArea()
{
    PhysKit::SetScratchArea(nullptr, 0);
    kitMemory.Free(mArea, mBytes, StackMemoryClass);
}

void ReportHavokError(const char* text, void*)
{
    if (text && *text)
    {
        dbWarningfAux(Phy::WarningChannel, "*** HAVOK ERROR: %s ***", text);
    }
    else
    {
        dbWarningfAux(Phy::WarningChannel, "*** UNKNOWN HAVOK ERROR OCCURED ***");
    }
}

void InitHavokSystem()
{
    if (IsHavokSystemInitialized())
    {
        return;
    }
    PhysKit::SetSystemMemory(&AllocateAligned, &FreeAligned);
    PhysKit::Initialize(&kitMemory, &ReportHavokError);
    mainStackArea = new StackArea(StackAreaBytes);
    hkError::SetInstance(new OstraHkCustomErrorHandler(&ReportHavokError));
    for (const uint32_t id : {0x2A9ED18Au, 0x68C4E1DCu, 0x34DF5494u, 0xF03243DFu, 0x11A9AD41u, 0x7708EDC8u,
                              0x1FF66A9Du, 0x51FF9422u})
    {
        hkError::Instance().SetEnabled(int(id), false);
    }
    Phy::WatchBluePrintFiles(true);
}

void QuitHavokSystem()
{
    Phy::WatchBluePrintFiles(false);
    delete std::exchange(mainStackArea, nullptr);
    PhysKit::Shutdown();
}

bool IsHavokSystemInitialized()
{
    return PhysKit::IsInitialized();
}
}
