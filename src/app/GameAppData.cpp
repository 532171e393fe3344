#include "app/GameAppData.h"

#include "kits/core/LogFile.h"
#include "kits/panel/RenderProxy.h"
#include "kits/vault/Chunky.h"

namespace
{
GameAppData* living = nullptr;
}

GameAppData::GameAppData()
{
    living = this;
}

GameAppData::~GameAppData()
{
    living = nullptr;
}

GameAppData* GameAppData::Get()
{
    return living;
}
