#pragma once

#include <array>
#include <functional>

#include "frontend/core/FrontEndPanel.h"
#include "match/setup/MatchSettings.h"

class DLLSetupInterface;
class GameSetupForm;
struct ScenarioDesc;

namespace Net
{
struct MatchInfo;
}

/// The rules of the lobby's match: the host chooses them from lists, the others read them.
class OnlineOptionsPanel final : public FrontEndPanel
{
public:
    explicit OnlineOptionsPanel(const GameSetupForm& lobby) : mLobby(lobby) {}

    void BindWidgets() override;
    void OnActivate(bool isActive) override;

    void Refresh(const Net::MatchInfo& match);

    /// In every frame: what the host may change.
    void SetLocked(bool isLocked, const ScenarioDesc& scenario);

private:
    struct Row
    {
        void Show(bool isShown, bool isHost);

        UI::TextLabel caption, value; // the value is for those who can't choose
        UI::TextComboBox choices;
    };

    void ShowOptions(const MatchSettings& settings, DLLSetupInterface& mod, bool isHost);
    void ShowWeather(const MatchSettings& settings, const ScenarioDesc& scenario, bool isHost);

    void OnOptionChanged(uint32_t key, int item) const;
    void OnWinConditionChanged(int item) const;
    void OnWeatherChanged(int item);
    void ChangeSettings(int item, const std::function<void(MatchSettings&)>& change) const;

    const GameSetupForm& mLobby;
    UI::TextLabel mTitle;
    UI::Button mDefaults;
    Row mWinCondition, mWeather;
    std::array<Row, std::size(MatchSettings::OptionKeys)> mOptions;
};
