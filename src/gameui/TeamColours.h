#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "kits/calc/Types.h"

class GameObj;
class LuaConfig;
class Player;

/// Which colour each player has for the local one: it tells friend from foe, or, with the setting
/// "PlayerColour", one player from the other.
///
/// "DATA:teamColours.lua", with one entry for the local player, his allies, his enemies and all others:
///
///   team_colours = { { badge = "", colour = { 58, 98, 200 }, tint = 0 }, ... }
///   player_colours = { ... }      -- one for each player
class TeamColours
{
public:
    struct TeamColour
    {
        MathPrim::PackedColour colour = 0xFFFF00FF;
        int32_t tint = 0;
        std::string badge; // picture
    };

    /// Missing entries get the default colour, so there is one for each player.
    void Load(size_t playerCount);

    /// Gives all things of the match their colours. Nothing happens without a local player.
    void Apply(const GameObj& match, const Player* local);

    /// Empty while colours tell friend from foe.
    std::optional<MathPrim::PackedColour> FindPlayerColour(uint32_t simPlayer) const;

private:
    enum Relation : size_t
    {
        Own = 0,
        Ally = 1,
        Enemy = 2,
        Other = 3
    };

    static std::vector<TeamColour> LoadColourTable(LuaConfig& file, const char* name);
    static Relation GetRelation(const Player& player, const Player& local);

    std::vector<TeamColour> mPlayers, mTeams;
    bool mIsByPlayer = false;
};
