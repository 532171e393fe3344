#include "match/GameObj.h"

#include "match/AppServices.h"
#include "match/GameInfo.h"
#include "match/MatchEnd.h"

namespace
{
GameObj* current = nullptr;
}

struct GameObj::Data
{
    GameInfo& info;
    MatchEnd& end;
    GameRecorder* recorder;
    Status status = Playing;
};

GameObj::GameObj(GameInfo& info, MatchEnd& end, GameRecorder* recorder) : mData(new Data{info, end, recorder})
{
    current = this;
}

GameObj::~GameObj()
{
    current = nullptr;
}

GameObj* GameObj::Get()
{
    return current;
}

GameObj::Status GameObj::GetStatus() const
{
    return mData->status;
}

int GameObj::Update(bool, float)
{
    return 0;
}

void GameObj::ShutdownGameObj(bool) {}

void GameObj::LeaveGame(LeaveKind kind)
{
    if (kind == QuitProgram)
    {
        AppServices::Get().Quit(0);
    }
}

std::uint32_t GameObj::GetLocalPlayerId() const
{
    return 0;
}

void GameObj::ReplayRecordedCommand(const RecordedGameObjCommand&) {}
void GameObj::SchedulePeerForDestruction(StationId, std::uint32_t) {}
void GameObj::OnPlaybackOver() {}
void GameObj::OnSyncError(std::uint32_t, StationId) {}
