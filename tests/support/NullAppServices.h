#pragma once

#include "kits/host/App.h"
#include "match/setup/AppServices.h"

/// No application: nothing happens, and nothing is known. One lives in every test program that could ask; a
/// test that wants more derives its own, which answers while it lives.
class NullAppServices : public AppServices
{
public:
    std::u16string GetPlayerName() const override { return {}; }
    const char* GetBuildNumber() const override { return ""; }
    uint32_t GetSimulationChecksum() const override { return simulationChecksum; }
    std::optional<bool> IsMatchHost() const override { return {}; }
    State GetState() const override { return InNeither; }
    int GetCurrentTransition() const override { return NoTransition; }
    void RequestTransition(int) override {}
    void CheckCounterAttack() override {}
    void Quit(int) override {}
    void ShowRestartingForm() override {}
    void ReportStats() override {}
    void AddLogComment(const char*) override {}
    void OnMatchLoaded() override {}
    void SetFrameTimeSource(std::unique_ptr<AppTimer> timer) override { frameTimeSource = std::move(timer); }
    bool IsUiShown() const override { return true; }
    bool IsPerformanceTest() const override { return false; }
    bool IsUnattended(float) const override { return false; }
    LuaConfig* GetProfileConfig() override { return nullptr; }
    const KeyCombinations* FindKeyBindings(int) const override { return nullptr; }
    void SetStatGraphFileOutput(bool) override {}
    bool SaveGame(const std::u16string&, uint32_t, ScenarioDesc&) override { return false; }
    void SetScenarioRecord(const ScenarioDesc&) override {}
    bool SaveReplay(std::string&, const std::u16string&) override { return false; }
    void SaveProfile() override {}
    bool SaveSettings() override { return true; }

    std::unique_ptr<AppTimer> frameTimeSource;
    uint32_t simulationChecksum = 1;
};
