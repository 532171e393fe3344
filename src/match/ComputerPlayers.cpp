#include "match/ComputerPlayers.h"

#include "kits/fault/Fault.h"
#include "kits/pack/ModInterface.h"
#include "kits/vault/Chunky.h"
#include "match/GameObj.h"
#include "match/setup/GameInfo.h"

namespace
{
constexpr uint8_t DefaultAIParameter = 1; // what a new computer player starts with

constexpr uint32_t AIList = dbChannel("GAIL"), AIEntry = dbChannel("GOAI");
constexpr uint32_t AIOrdinal = dbChannel("GAII"), AIState = dbChannel("GAIF");
constexpr uint32_t AIVersion = 2;
}

GameAI* ComputerPlayers::Find(uint32_t simPlayerId) const
{
    const auto found = std::find_if(mPlayers.begin(), mPlayers.end(),
                                    [&](const auto& player) { return player->GetPlayerId() == simPlayerId; });
    return found == mPlayers.end() ? nullptr : found->get();
}

GameAI& ComputerPlayers::Append()
{
    std::unique_ptr<GameAI> player(ModInterface::i()->AIInterface()->CreateAI(mMatch.GetController()));
    if (!player)
    {
        dbFatalfAux("GAME -- Failed to create AI player");
    }
    player->SetFatalErrorHandler([this] { mMatch.OnFatalAIError(); });
    mPlayers.push_back(std::move(player));
    return *mPlayers.back();
}

void ComputerPlayers::Create()
{
    for (const GameInfo::PlayerSlot& slot : mMatch.GetInfo().players)
    {
        if (slot.type == GameInfo::LocalComputer)
        {
            Append();
        }
    }
}

void ComputerPlayers::Start()
{
    size_t next = 0;
    for (const GameInfo::PlayerSlot& slot : mMatch.GetInfo().players)
    {
        if (slot.type == GameInfo::LocalComputer && next < mPlayers.size())
        {
            mPlayers[next++]->Start(mMatch.GetController(), slot.simPlayerId, GameAI::SetupAI,
                                    DefaultAIParameter);
        }
    }
}

void ComputerPlayers::Stop()
{
    for (const std::unique_ptr<GameAI>& player : mPlayers)
    {
        player->Stop();
    }
}

void ComputerPlayers::Destroy()
{
    mPlayers.clear();
}

void ComputerPlayers::Add(uint32_t simPlayerId, GameAI::StartMode mode)
{
    Append().Start(mMatch.GetController(), simPlayerId, mode, DefaultAIParameter);
}

void ComputerPlayers::Remove(uint32_t simPlayerId)
{
    std::erase_if(mPlayers, [&](const auto& player) { return player->GetPlayerId() == simPlayerId; });
}

void ComputerPlayers::TakeOver(uint32_t simPlayerId, GameAI::StartMode mode)
{
    GameAI* earlier = Find(simPlayerId);
    const uint8_t parameter = earlier ? earlier->GetStartParameter() : DefaultAIParameter;
    GameAI& player = Append();
    player.SetFatalErrorHandler({}); // an AI error must not end the match for all
    player.Start(mMatch.GetController(), simPlayerId, mode, parameter);
}

void ComputerPlayers::Update(float simSeconds)
{
    for (size_t i = 0; i < mPlayers.size(); ++i)
    {
        mPlayers[i]->Update(simSeconds);
    }
}

void ComputerPlayers::Save(Chunky& out) const
{
    out.WriteFolderChunk(AIList, AIVersion);
    uint32_t ordinal = 0;
    for (const GameInfo::PlayerSlot& slot : mMatch.GetInfo().players)
    {
        GameAI* player = slot.type == GameInfo::LocalComputer ? Find(slot.simPlayerId) : nullptr;
        if (!player)
        {
            continue;
        }
        out.WriteFolderChunk(AIEntry, AIVersion);
        out.WriteDataChunk(AIOrdinal, AIVersion);
        out.WriteU32(ordinal++);
        out.PopChunk();
        out.WriteFolderChunk(AIState, AIVersion);
        player->Save(out);
        out.PopChunk();
        out.PopChunk();
    }
    out.PopChunk();
}

void ComputerPlayers::Load(Chunky& in)
{
    in.ReadFolderChunk(AIList, AIVersion);
    while (in.ScanNextChunk(Chunky::FolderChunk, AIEntry))
    {
        in.ReadFolderChunk(AIEntry, AIVersion);
        in.ReadDataChunk(AIOrdinal, AIVersion);
        const uint32_t ordinal = in.ReadU32();
        in.PopChunk();
        if (ordinal < mPlayers.size())
        {
            in.ReadFolderChunk(AIState, AIVersion);
            mPlayers[ordinal]->Load(in);
            in.PopChunk();
        }
        in.PopChunk();
    }
    in.PopChunk();
}
