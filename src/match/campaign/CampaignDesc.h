#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "kits/core/Dictionary.h"
#include "kits/phrase/LocString.h"
#include "match/setup/MatchEnd.h"

struct ScenarioDesc;

/// A campaign: missions that are played one after the other. A counterattack answers an earlier mission.
///
/// "DATA:Scenarios\SP\<key>.CAMP", a Lua file; texts are given by id:
///
///   Name = "$5001"  ModName = "OstraHvn"  Group = "hvn"
///   UI = { EnabledImage = "", HoverImage = "", CampaignNameKey = "$5001", MainTooltipKey = "$5002",
///          ContinueTooltipKey = "$5003", DisabledTooltipKey = "$5004" }
///   Missions = { { mission = "m1", medals = { "medalbps\\village" }, sandmap = "", SubtitleFile = "" },
///                { mission = "m2", counterattack = "m1" } }
///   CompletionMedals = {}  CreditsMovie = ""                -- optional, like all but "mission" in a mission
struct CampaignDesc
{
    struct Mission
    {
        std::string mission;             // name of the scenario
        int counterattack = -1;          // index of the mission that it answers
        std::string sandmap;             // movie of the way there
        std::string subtitleFile;        // of that movie
        std::vector<std::string> medals; // property groups
    };

    struct UI
    {
        std::string enabledImage, hoverImage;
        LocString campaignName, mainTooltip, continueTooltip, disabledTooltip;
    };

    /// The mission that answers another one.
    struct Successor
    {
        MatchEnd::FollowUp kind = MatchEnd::NoFollowUp;
        int mission = -1; // index
    };

    static constexpr size_t MaxKey = 63; // bytes

    /// Names are compared without regard to letter case; -1 when there is none.
    int FindMissionByName(std::string_view name) const;
    int FindMission(const ScenarioDesc& scenario) const;

    const Mission* GetMission(int index) const; // null when out of range
    int GetMissionCount() const { return int(missions.size()); }

    /// A mission that directly follows goes on in the same world.
    Successor GetNextMission(std::string_view name) const;

    uint32_t GetKeyHash() const;

    std::vector<Mission> missions;
    LocString name;
    std::string key; // identity: the name of the file in lower case, behind that of its scenario pack
    std::string modName, group;
    int packIndex = -1; // in the world manager's list of scenario packs
    std::vector<std::string> completionMedals;
    Dictionary::Key creditsMovie = Dictionary::Key::INVALID;
    UI ui;
};

/// False, with the reason in the log, when the file lacks something that it needs. `out` is fresh.
bool LoadCampaignDescription(CampaignDesc& out, const std::string& path, int packIndex);
