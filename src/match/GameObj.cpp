#include "match/GameObj.h"

#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"

static constexpr std::uint32_t computerPlayers = dbChannel("GAIL"), computerPlayersVersion = 2;

int GameObj::Update(bool, float)
{
    return 0;
}

void GameObj::LeaveGame(LeaveKind) {}

void GameObj::ShutdownGameObj(bool) {}

void GameObj::WriteAIChunks(Chunky& out) const
{
    out.WriteFolderChunk(computerPlayers, computerPlayersVersion);
    out.PopChunk();
}

void GameObj::ReadAIChunks(Chunky& in)
{
    in.ReadFolderChunk(computerPlayers, computerPlayersVersion);
    in.PopChunk();
}
