#include "script/ScriptLibrary.h"

#include "app/GameAppData.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/script/LuaSandbox.h"
#include "kits/world/World.h"
#include "kits/world/vesk/Vesk.h"
#include "match/GameObj.h"
#include "match/setup/GameInfo.h"

bool ScriptLibrary::IsDeveloperMode()
{
    return GameAppData::Get() && GameAppData::Get()->devMode;
}

void ScriptLibrary::Say(const char* function, const char* text)
{
    luax_print(LuaBinding::GetContext(), "%s: %s", function, text);
}

GameObj* ScriptLibrary::FindMatch(const char* function)
{
    GameObj* match = GameObj::Get();
    if (match && match->IsRunning())
    {
        return match;
    }
    Say(function, "there is no match");
    return nullptr;
}

World* ScriptLibrary::FindWorld(const char* function)
{
    World* world = GameObj::Get()->GetWorld();
    if (!world)
    {
        Say(function, "the match has no world yet");
    }
    return world;
}

namespace
{
bool IsMission(const LuaConfig* state)
{
    World* world = GameObj::Get() ? GameObj::Get()->GetWorld() : nullptr;
    return world && state == world->GetSimManager().GetVesk()->GetState();
}

/// Of the function that asks: it was called by a script.
const LuaConfig* GetCaller()
{
    Assert(LuaBinding::GetContext());
    return LuaConfig::FromState(LuaBinding::GetContext());
}
}

bool ScriptLibrary::IsShared(const LuaConfig& state)
{
    return IsMission(&state) && !GameObj::Get()->IsCampaign();
}

bool ScriptLibrary::IsCallerShared()
{
    return IsMission(GetCaller()) && !GameObj::Get()->IsCampaign();
}

void ScriptLibrary::FailHere(const std::string& text)
{
    if (!IsCallerShared())
    {
        LuaBinding::RaiseError("%s", text);
    }
    dbWarningfAux(dbChannel("VESK"), "%s", text);
}

bool ScriptLibrary::MayUseTool(const char* function)
{
    if (!IsMission(GetCaller()) || IsDeveloperMode())
    {
        return true;
    }
    dbWarningfAux(dbChannel("VESK"), "%s: missions can call this in developer mode only", function);
    return false;
}

void ScriptLibrary::RequireOwnSimulation(const char* function)
{
    const GameObj* match = GameObj::Get();
    if (!match || !match->IsRunning())
    {
        return;
    }
    if (match->IsMultiplayer() || match->IsPlayback() ||
        (match->GetInfo().IsRecording() && !IsDeveloperMode()))
    {
        LuaBinding::RaiseError("%s: this match is played by others, too, or recorded", function);
    }
    if (match->GetInfo().IsRecording())
    {
        dbTimeStampedTracefAux("REC -- %s changes the match, which its recording won't show", function);
    }
}

bool ScriptLibrary::MayKnow(const char* function)
{
    if (!IsCallerShared())
    {
        return true;
    }
    luax_spend(StepsForFile); // for the log
    dbWarningfAux(dbChannel("VESK"), "%s: only the scripts of a campaign can ask for this", function);
    return false;
}
