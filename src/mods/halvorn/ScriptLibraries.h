#pragma once

#include <memory>
#include <vector>

#include "kits/script/LuaBinding.h"

namespace Halvorn
{
class ComputerPlayer;
class Hud;

/// What scripts can ask about the rules of the game:
///
///   Player_GetSupplies(p)            Player_GetVictoryPoints(p)
///   Player_CountSupplyPoints(p)      of his side
///   Entity_GetOwner(e)
///
/// In the console also World_GetPlayerAt(i), which missions have anyway.
class MissionLibrary final : public LuaLibrary
{
public:
    bool RegisterFunctions(LuaConfig&) override;
};

/// AI_SetEnabled(p, on): a computer player that is off does nothing.
class AILibrary final : public LuaLibrary
{
public:
    explicit AILibrary(std::shared_ptr<std::vector<ComputerPlayer*>> all) : mAll(std::move(all)) {}
    bool RegisterFunctions(LuaConfig&) override;

private:
    std::shared_ptr<std::vector<ComputerPlayer*>> mAll;
};

/// Hud_SetVisible(on)
class HudLibrary final : public LuaLibrary
{
public:
    explicit HudLibrary(Hud& hud) : mHud(hud) {}
    bool RegisterFunctions(LuaConfig&) override;

private:
    Hud& mHud;
};
}
