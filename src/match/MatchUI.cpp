#include "match/MatchUI.h"

namespace
{
MatchUI::Factory uiFactory = nullptr;
}

void MatchUI::Register(Factory factory)
{
    uiFactory = factory;
}

std::unique_ptr<MatchUI> MatchUI::Create(GameObj& match)
{
    return uiFactory ? uiFactory(match) : std::make_unique<MatchUI>();
}
