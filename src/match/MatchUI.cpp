#include "match/MatchUI.h"

namespace
{
MatchUI::Factory registered = nullptr;
}

void MatchUI::Register(Factory factory)
{
    registered = factory;
}

std::unique_ptr<MatchUI> MatchUI::Create(GameObj& match)
{
    return registered ? registered(match) : std::make_unique<MatchUI>();
}
