#include "match/GameObj.h"

int GameObj::Update(bool, float)
{
    return 0;
}

void GameObj::LeaveGame(LeaveKind) {}

void GameObj::ShutdownGameObj(bool) {}
