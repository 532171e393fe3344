#include "gameui/TeamColours.h"

#include "kits/core/DataFile.h"
#include "kits/core/SystemConfig.h"
#include "kits/fault/Fault.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SimInterface.h"
#include "kits/script/LuaConfig.h"
#include "kits/world/Player.h"
#include "kits/world/World.h"
#include "match/GameObj.h"
#include "match/setup/GameInfo.h"
#include "renderanim/PlayerColours.h"

void TeamColours::Load(size_t playerCount)
{
    mTeams.clear();
    mPlayers.clear();
    if (DataFile file("DATA:teamColours.lua"); file.IsLoaded())
    {
        mTeams = LoadColourTable(file, "team_colours");
        mPlayers = LoadColourTable(file, "player_colours");
        file.TellUnread();
    }
    else
    {
        dbTracef("TEAM COLOUR --- Error loading [data:teamColours.lua]");
    }
    while (mPlayers.size() < playerCount)
    {
        dbTracef("TEAM COLOUR --- Using default team colour scheme for [%i].", mPlayers.size());
        mPlayers.emplace_back();
    }
}

std::vector<TeamColours::TeamColour> TeamColours::LoadColourTable(LuaConfig& file, const char* name)
{
    std::vector<TeamColour> colours;
    if (!file.TableExists(name) || !file.PushTable(name))
    {
        return colours;
    }
    for (auto entry = file.IterateBegin(); entry != file.IterateEnd(); ++entry)
    {
        if (entry.GetType() != LuaConfig::Table || !file.PushTable(entry.GetName()))
        {
            break;
        }
        TeamColour colour;
        LCGetString(file, "badge", colour.badge);
        LCGetInt(file, "tint", colour.tint);
        if (file.TableExists("colour") && file.PushTable("colour"))
        {
            int32_t parts[3] = {};
            LCGetInt(file, "1", parts[0]);
            LCGetInt(file, "2", parts[1]);
            LCGetInt(file, "3", parts[2]);
            colour.colour = 0xFF;
            for (const int32_t part : parts)
            {
                colour.colour = colour.colour << 8 | (uint32_t(part) & 255);
            }
            file.PopTable();
        }
        file.PopTable();
        colours.push_back(std::move(colour));
    }
    file.PopTable();
    return colours;
}

TeamColours::Relation TeamColours::GetRelation(const Player& player, const Player& local)
{
    DLLSimInterface& simulation = *ModInterface::i()->SimInterface();
    if (player.GetID() == local.GetID())
    {
        return Own;
    }
    if (simulation.ArePlayersAllied(player.GetID(), local.GetID()))
    {
        return Ally;
    }
    if (simulation.ArePlayersEnemies(player.GetID(), local.GetID()))
    {
        return Enemy;
    }
    return Other;
}

void TeamColours::Apply(const GameObj& match, const Player* local)
{
    const std::vector<GameInfo::PlayerSlot>& slots = match.GetInfo().players;
    mIsByPlayer = SystemConfig::GetSetting("PlayerColour") == 1;
    for (uint32_t i = 0; local && i < slots.size(); ++i)
    {
        const Player* player = slots[i].IsEmpty() ? nullptr : match.GetSimPlayer(i);
        if (!player)
        {
            continue;
        }
        const std::vector<TeamColour>& colours = mIsByPlayer ? mPlayers : mTeams;
        const size_t entry = mIsByPlayer ? i : size_t(GetRelation(*player, *local));
        const TeamColour colour = entry < colours.size() ? colours[entry] : TeamColour();
        ra::RegisterPlayerColour(i, player->GetID(), colour.colour, uint32_t(colour.tint));
    }
}

std::optional<MathPrim::PackedColour> TeamColours::FindPlayerColour(uint32_t simPlayer) const
{
    const std::optional<ra::PlayerColour> player = ra::FindPlayerColour(simPlayer);
    return mIsByPlayer && player ? std::optional(player->colour) : std::nullopt;
}
