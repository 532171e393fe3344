#pragma once

#include <cstdint>
#include <string>

#include "match/setup/MatchEnd.h"

class CampaignInterface;
struct ScenarioDesc;

/// What a match asks of the campaign that it belongs to.
///
/// CampaignState implements it and is registered while a player profile is selected. Without it no campaign
/// is open.
class CampaignServices
{
public:
    virtual ~CampaignServices() = default;

    /// A campaign is open.
    virtual bool HasCampaign() const = 0;

    // Which one. The player may open another one during a match, for its saved games.

    virtual int GetCurrentIndex() const = 0; // -1: none
    virtual void OpenState(int index) = 0;   // nothing happens for -1 and for the one that is open

    /// The mission that is to be played. False when there is none.
    virtual bool GetCurrentScenario(ScenarioDesc&) const = 0;

    /// By which the scenario of a mission is found; empty for an unknown one.
    virtual std::string GetScenarioName(int mission) const = 0;

    /// The match plays this mission of the open campaign, whichever came next.
    virtual void MoveToScenario(const ScenarioDesc&) = 0;

    /// Called when a match starts, with false, and when it is decided: from then on a victory counts,
    /// whatever follows. Fills in how the campaign goes on.
    virtual void SetGameOutcome(bool won, MatchEnd& end) = 0;

    /// The match is over: a won mission makes way for the next one. Reads the end of the match.
    virtual void CompleteMission(const MatchEnd&) = 0;

    /// Saves the running match into the open campaign's folder and remembers it as the newest. False: nothing
    /// was written.
    virtual bool SaveMatch(const std::u16string&, uint32_t /*ScenarioDesc::SaveType*/) = 0;

    /// For the HUD, while a match runs; null without campaigns.
    virtual CampaignInterface* GetInterface() = 0;

    /// Not owned. Null: there is no campaign again.
    static void Register(CampaignServices* services);
    static CampaignServices& Get();
};
