#include "match/GameVis.h"

namespace
{
GameVis::Factory registered = nullptr;
}

void GameVis::Register(Factory factory)
{
    registered = factory;
}

std::unique_ptr<GameVis> GameVis::Create(GameObj& match)
{
    return registered ? registered(match) : std::make_unique<GameVis>();
}
