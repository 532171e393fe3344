#include "match/MatchUI.h"
#include "kits/fault/Assert.h"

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
    Assert(uiFactory);
    return uiFactory(match);
}
