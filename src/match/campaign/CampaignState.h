#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "kits/script/LuaConfig.h"
#include "match/campaign/CampaignDesc.h"
#include "match/campaign/CampaignInterfaceImp.h"
#include "match/campaign/CampaignServices.h"

class PropertyBagGroup;
struct GameInfo;

/// How far the player of the current profile has come in each campaign that he has started.
///
/// Each one has a folder "Save:Campaigns\<campaign>\" with its saved games and "campaignstate.lua":
///
///   statename, campaignid    what it is called, and the campaign's key
///   scenario, maxmission     indices of the current mission and of the furthest one
///   mostrecentsave           file of the newest saved game without folder and extension; "" = none
///   medals_awarded           { { mission = 0, medal = "medalbps\\village" }, ... }
///
/// One campaign at a time is open; its folder is known as "Campaign:" then. A won last mission leaves
/// "scenario" at 0 and "maxmission" at the number of missions. Main thread only.
class CampaignState final : public CampaignServices
{
public:
    // Missions of medals.
    static constexpr int WholeCampaign = 10000;
    static constexpr int AnyMission = -1;

    struct Entry
    {
        std::u16string stateName;
        std::string campaignId; // key of the campaign
        std::string folder;     // ends with a separator
    };

    enum class Award
    {
        Awarded = 0,
        HadAlready = 1,
        NotOfThisMission = 2,
        NoMedal = 3
    };

    /// For the profile whose saved games "Save:" names. The setup of the current match outlives it.
    static void Create(const GameInfo& info);
    static void Destroy();       // closes what is open
    static CampaignState* Get(); // null outside

    explicit CampaignState(const GameInfo& info);
    ~CampaignState() override;

    // Started campaigns -------------------------------------------------------------------------------------

    /// Looks for them anew. Closes the open one.
    void LoadStates();
    int GetStateCount() const { return int(mStates.size()); }
    const Entry* GetState(int index) const;           // null when out of range
    int FindCampaign(std::u16string_view name) const; // index; -1 when there is none

    /// Starts a campaign. Answers its index; -1 when there is one of that name, or its key names no folder.
    int CreateCampaignSave(std::string_view campaignKey, std::u16string_view name);

    /// Closes the open one. Nothing happens for -1 and for the one that is open.
    void OpenState(int index) override;
    void CloseState();

    /// Opens the player's state of the campaign and starts it when he has none; null closes. Answers the
    /// index, 0 for null and -1 when it can't be started.
    int SetCampaign(const CampaignDesc* campaign);

    /// Opens the first campaign that has the mission, at that mission.
    bool SetCampaignForScenario(const ScenarioDesc& scenario);

    int GetCurrentIndex() const override { return mCurrent; } // -1: none is open
    const Entry* GetCurrentEntry() const { return GetState(mCurrent); }
    const CampaignDesc* GetCurrentCampaign() const; // null when none is open

    // Progress of the open campaign -------------------------------------------------------------------------

    int GetScenarioIndex() const;
    int GetMaxMission() const;

    /// False when the mission can't be played, or the state has to wait until there is room for it.
    bool SetScenario(int index);

    /// What to play for a mission: its scenario, or the saved game of the counterattack that a won mission
    /// left for it, unless the scenario is newer.
    bool GetScenarioDesc(int index, ScenarioDesc& out) const;
    bool GetCurrentScenarioDesc(ScenarioDesc& out) const { return GetScenarioDesc(GetScenarioIndex(), out); }
    const CampaignDesc::Mission* GetCurrentMission() const; // null when there is none

    bool HasMostRecentSave() const; // or anything else to go on with

    /// The newest saved game, else the current mission.
    bool GetMostRecentSave(ScenarioDesc& out) const;

    /// Saves the running match and remembers it as the newest saved game. `type` is a ScenarioDesc::SaveType.
    bool SetMostRecentSave(const std::u16string& title, uint32_t type, ScenarioDesc& out);

    // Medals of the open campaign. They are numbered: those of each mission, then those of the whole campaign

    int CountMedals() const;
    const PropertyBagGroup* FindMedalGroup(int number, int& mission) const; // null past the last
    bool IsMedalAwarded(const PropertyBagGroup* medal, int mission) const;
    bool IsMedalIndexAwarded(int number) const;

    /// forMission: one of the current mission, else one of the whole campaign. Stored with the next progress.
    Award AwardMedal(const PropertyBagGroup* medal, bool forMission);

    // What a match asks for ---------------------------------------------------------------------------------

    bool HasCampaign() const override { return GetCurrentEntry() != nullptr; }
    bool GetCurrentScenario(ScenarioDesc& out) const override { return GetCurrentScenarioDesc(out); }
    std::string GetScenarioName(int mission) const override;
    void MoveToScenario(const ScenarioDesc& scenario) override;
    void SetGameOutcome(bool won, MatchEnd& end) override;
    void CompleteMission(const MatchEnd& end) override;
    bool SaveMatch(const std::u16string& title, uint32_t type) override;
    CampaignInterface* GetInterface() override { return &mInterface; }

private:
    struct Medal
    {
        const PropertyBagGroup* group = nullptr;
        int mission = AnyMission;

        bool Matches(const Medal& other) const
        {
            return group == other.group &&
                   (mission == other.mission || mission == AnyMission || other.mission == AnyMission);
        }
    };

    std::string MakeFolder(std::string_view campaignKey) const;
    bool FindMostRecentSave(ScenarioDesc& out) const;
    bool WriteState();
    std::vector<Medal> ListMedals() const;
    std::vector<Medal> ReadAwardedMedals() const;
    void AddAwardedMedal(const Medal& medal, size_t number);
    void RenumberAwardedMedals();
    void AwardCompletionMedals();

    const GameInfo& mInfo;
    std::vector<Entry> mStates;
    int mCurrent = -1;
    mutable LuaConfig mConfig;     // the open state's file; reading enters its tables
    std::vector<uint8_t> mWritten; // the file as it is on the disk, or waits for it
    CampaignInterfaceImp mInterface;
};
