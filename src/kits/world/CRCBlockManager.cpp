#include "kits/world/CRCBlockManager.h"

#include <algorithm>
#include <memory>

#include "kits/core/LogFile.h"
#include "kits/fault/Fault.h"
#include "kits/world/World.h"

namespace
{
constexpr size_t MaxBlocks = 64; // callers that release them hold 14

std::unique_ptr<CRCBlockManager> instance;
}

void CRCBlockManager::Initialize()
{
    instance = std::make_unique<CRCBlockManager>();
}

void CRCBlockManager::Shutdown()
{
    instance.reset();
}

CRCBlockManager* CRCBlockManager::Instance()
{
    return instance.get();
}

uint32_t CRCBlockManager::CreateCRCBlock(bool hasPeers)
{
    World* world = World::Current();
    if (!world)
    {
        return 0;
    }
    ReleaseCRCBlock(world->GetCurrentFrame());
    if (mBlocks.size() >= MaxBlocks)
    {
        mBlocks.pop_front();
    }
    Block& block = mBlocks.emplace_back();
    block.frame = world->GetCurrentFrame();
    const bool detailed = hasPeers && world->GetSimManager().GetSyncCheckingLevel() > 0;
    block.checksum = world->ComputeChecksum(detailed ? &block.details : nullptr);
    return block.checksum;
}

void CRCBlockManager::ReleaseCRCBlock(uint32_t frame)
{
    std::erase_if(mBlocks, [frame](const Block& block) { return block.frame == frame; });
}

void CRCBlockManager::DumpCRCBlock(uint32_t frame, const char* name)
{
    const auto block =
        std::find_if(mBlocks.begin(), mBlocks.end(), [frame](const Block& b) { return b.frame == frame; });
    LogFile file;
    if (block == mBlocks.end())
    {
        dbTimeStampedTracefAux("SIM -- No checksum of frame %u to write as '%s'", frame, name);
        return;
    }
    if (!file.Create(name, "txt"))
    {
        dbTimeStampedTracefAux("SIM -- '%s' can't be written", name);
        return;
    }
    file.Write("frame %u checksum %08x", block->frame, block->checksum);
    for (const std::string& line : block->details.lines)
    {
        file.puts(line);
    }
    for (const auto& [blueprint, state] : block->details.entities)
    {
        file.Write("entity %u %s owner %u at %a %a %a looks %a %a health %a", state.id, blueprint,
                   state.owner, state.x, state.y, state.z, state.directionX, state.directionZ, state.health);
    }
}
