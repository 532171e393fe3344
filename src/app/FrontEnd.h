#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "match/campaign/CampaignDesc.h"

struct ScenarioDesc;

/// What the menus are told when they begin with a saved game or a mission.
struct FrontEndStartData
{
    const ScenarioDesc* savedGame = nullptr;
    const CampaignDesc::Mission* mission = nullptr;
};

/// The menus as a whole. The application begins and ends them between matches and gives them every frame.
class FrontEnd
{
public:
    enum StartType : int
    {
        ProgramStart = 1,
        AfterMatch = 2,
        LoadSavedGame = 3,
        BackFromMatch = 4,   // the match could not go on, or a script asked for it
        DeviceChanged = 6,   // the player confirms the new resolution
        SettingsChanged = 7, // settings that need a restart
        ModChanged = 8,
        NextMission = 9
    };

    virtual ~FrontEnd() = default;

    /// False: the application ends.
    virtual bool Begin(int startType, const FrontEndStartData& data = {}) = 0;
    virtual void End(bool forMatch) = 0;
    virtual void Update(bool isActive, float seconds) = 0;

    /// The player wants to end the program.
    virtual void Quit() = 0;

    /// Called after Begin when a match could not be started: tells the player why, by a GameInfo::Reason.
    virtual void ShowStartFailure(int32_t /*reason*/) {}

    /// The same for a match that could not go on.
    virtual void ShowMatchFailure(const std::u16string& /*text*/) {}

    /// The player has won a campaign: the next Begin shows its end. False: these menus can't, and the program
    /// ends.
    virtual bool ShowCampaignEnd() { return false; }

    /// Shows the loaded screen "AppRestartingForm" while a match is torn down.
    virtual void ShowRestartingForm() = 0;

    /// The running match was started only to measure the machine.
    virtual bool IsPerformanceTest() const { return false; }
};

class FrontEndFactory
{
public:
    virtual ~FrontEndFactory() = default;
    virtual std::unique_ptr<FrontEnd> Create() = 0;
};
