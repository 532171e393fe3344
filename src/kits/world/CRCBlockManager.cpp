#include "kits/world/CRCBlockManager.h"

#include <algorithm>
#include <memory>

#include "kits/calc/Hash.h"
#include "kits/core/LogFile.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "kits/world/World.h"
#include "kits/world/vesk/Vesk.h"

namespace
{
constexpr size_t MaxBlocks = 64; // callers that release them hold 14

std::unique_ptr<CRCBlockManager> instance;

template<class Save> void AddState(ChecksumDetails& details, const char* kind, uint32_t id, const Save& save)
{
    RamStream stream;
    Chunky out(stream);
    save(out);
    ChecksumDetails::SavedState& state = details.states.emplace_back(kind, id);
    stream.SetPosition(0);
    Chunky in(stream);
    for (Chunky::ChunkHeader chunk; in.PeekNextChunk(chunk); chunk = {})
    {
        in.ReadDataChunk(chunk.GetID(), chunk.GetVersion());
        const std::vector<uint8_t> bytes = in.ReadRest();
        in.PopChunk();
        state.chunks.emplace_back(chunk.GetID(), Crc32Update(0, bytes.data(), bytes.size()));
    }
}

void AddStates(ChecksumDetails& details, World& world)
{
    AddState(details, "world", 0, [&](Chunky& out) { world.Save(out, true); });
    try
    {
        AddState(details, "scripts", 0,
                 [&](Chunky& out) { world.GetSimManager().GetVesk()->WriteComparedState(out); });
    }
    catch (const fs::StreamException& error)
    {
        details.lines.push_back(error.what());
    }
    for (Squad* squad : world.GetSquads())
    {
        if (!squad->Empty() && squad->GetController())
        {
            AddState(details, "squad", squad->GetID(),
                     [&](Chunky& out) { squad->GetController()->SaveState(out); });
        }
    }
    for (Entity* entity : world.GetEntities())
    {
        if (entity->GetController())
        {
            AddState(details, "entity", entity->GetID(),
                     [&](Chunky& out) { entity->GetController()->SaveState(out); });
        }
    }
}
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
    if (detailed)
    {
        AddStates(block.details, *world);
    }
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
    for (const ChecksumDetails::SavedState& state : block->details.states)
    {
        std::string line = Fault::Format("state of %s %u", state.kind, state.id);
        for (const auto& [chunk, checksum] : state.chunks)
        {
            line += Fault::Format(" %s %08x", dbDecode4Letters(chunk), checksum);
        }
        file.puts(line);
    }
}
