#include "frontend/lobby/OnlineOptionsPanel.h"

#include "frontend/core/FEHelpers.h"
#include "frontend/lobby/GameSetupForm.h"
#include "frontend/setup/Lobby.h"
#include "kits/calc/Text.h"
#include "kits/pack/SetupInterface.h"

void OnlineOptionsPanel::Row::Show(bool isShown, bool isHost)
{
    caption.SetVisible(isShown);
    choices.SetVisible(isShown && isHost);
    value.SetVisible(isShown && !isHost);
}

void OnlineOptionsPanel::BindWidgets()
{
    const auto bind = [this](Row& row, const std::string& name) {
        BindProxy(row.caption, ("txt" + name).c_str());
        BindProxy(row.choices, ("cbo" + name).c_str());
        BindProxy(row.value, ("lbl" + name).c_str());
    };
    BindProxy(mTitle, "GameRulesTitle");
    BindProxy(mDefaults, "btnDefaultOptions");
    bind(mWinCondition, "WinCondition");
    bind(mWeather, "OptionWeather");
    for (size_t i = 0; i < mOptions.size(); ++i)
    {
        bind(mOptions[i], "Option" + std::to_string(i));
        mOptions[i].choices->BindListBoxSelChanged(
            [this, i](UI::ListBox*, int item) { OnOptionChanged(MatchSettings::OptionKeys[i], item); });
    }
    mWinCondition.choices->BindListBoxSelChanged(
        [this](UI::ListBox*, int item) { OnWinConditionChanged(item); });
    mWeather.choices->BindListBoxSelChgdByUser([this](UI::ListBox*, int item) { OnWeatherChanged(item); });
}

void OnlineOptionsPanel::OnActivate(bool isActive)
{
    DLLSetupInterface* mod = Lobby::GetModSetup();
    if (!isActive || !mod)
    {
        return;
    }
    const bool isHost = Lobby::GetMatch().IsHost();
    for (size_t i = 0; i < mOptions.size(); ++i)
    {
        const uint32_t key = MatchSettings::OptionKeys[i];
        mOptions[i].caption.SetText(mod->GetOptionName(key));
        mOptions[i].choices->DeleteAllItems();
        for (uint32_t choice = 0; choice < mod->GetOptionChoiceCount(key); ++choice)
        {
            mOptions[i].choices->AddItem("choiceName", mod->GetOptionChoiceName(key, int32_t(choice)), key);
        }
        mOptions[i].choices.SetEnabled(isHost);
    }
    mWinCondition.choices->DeleteAllItems();
    for (uint32_t i = 0; i < mod->GetWinConditionCount(); ++i)
    {
        mWinCondition.choices->AddItem("Win Condition Item", mod->GetWinConditionText(int32_t(i)), i);
    }
    mDefaults.SetVisible(isHost);
    Refresh(Lobby::GetMatchInfo());
}

void OnlineOptionsPanel::Refresh(const Net::MatchInfo& match)
{
    const int32_t category = mLobby.GetMatchCategory();
    const bool isHost = Lobby::GetMatch().IsHost();
    if (!MatchCategory::IsKnown(category))
    {
        dbTimeStampedTracefAux("OnlineOptionsPanel - Received unexpected match category from map: %s. Check "
                               ".options file for map",
                               ToUtf8(match.mapName));
    }
    const bool isZezerereduv = category == MatchCategory::Zezerereduv;
    const bool showsAll = MatchCategory::IsBasic(category) || !MatchCategory::IsKnown(category);
    const bool showsAny = showsAll || isZezerereduv;

    MatchSettings settings(match.settings);
    if (isZezerereduv && isHost)
    {
        settings.winCondition = MatchSettings::VictoryPoints; // its selection publishes that
    }
    mTitle.SetVisible(showsAny);
    mWinCondition.Show(showsAny, isHost);
    for (size_t i = 0; i < mOptions.size(); ++i)
    {
        const bool isTicker = MatchSettings::OptionKeys[i] == MatchSettings::VictoryPointTicker;
        mOptions[i].Show(
            isTicker ? showsAny && settings.winCondition == MatchSettings::VictoryPoints : showsAll, isHost);
    }
    DLLSetupInterface* mod = Lobby::GetModSetup();
    if (!showsAny || !mod)
    {
        mWeather.Show(false, isHost);
        return;
    }
    ShowOptions(settings, *mod, isHost);
    if (const ScenarioDesc scenario = Lobby::FindScenario(match.mapName); !scenario.IsNull())
    {
        ShowWeather(settings, scenario, isHost);
    }
}

void OnlineOptionsPanel::ShowOptions(const MatchSettings& settings, DLLSetupInterface& mod, bool isHost)
{
    for (size_t i = 0; i < mOptions.size(); ++i)
    {
        const uint32_t key = MatchSettings::OptionKeys[i];
        if (isHost)
        {
            mOptions[i].choices->SelectItem(settings.GetOption(key));
        }
        mOptions[i].value.SetText(mod.GetOptionChoiceName(key, settings.GetOption(key)));
    }
    if (isHost && uint32_t(settings.winCondition) < mod.GetWinConditionCount())
    {
        mWinCondition.choices->SelectItem(settings.winCondition);
    }
    mWinCondition.value.SetText(mod.GetWinConditionText(settings.winCondition));
}

void OnlineOptionsPanel::ShowWeather(const MatchSettings& settings, const ScenarioDesc& scenario, bool isHost)
{
    UI::TextListBox& list = *mWeather.choices.GetTextListBox();
    list.DeleteAllItems();
    for (size_t i = 0; i < scenario.atmospheres.size(); ++i)
    {
        list.AddItem(scenario.atmospheres[i].name.c_str(), Localizer::GetString(scenario.atmospheres[i].id),
                     i);
    }
    const int item = list.FindItemData(uint32_t(settings.atmosphere));
    list.SelectItem(item);
    mWeather.value.SetText(list.GetItemText(item));
    mWeather.Show(!scenario.atmospheres.empty(), isHost);
}

void OnlineOptionsPanel::SetLocked(bool isLocked, const ScenarioDesc& scenario)
{
    if (!Lobby::GetMatch().IsHost())
    {
        return;
    }
    for (size_t i = 0; i < mOptions.size(); ++i)
    {
        const bool isFixed = MatchSettings::OptionKeys[i] == MatchSettings::StartingLocations &&
                             scenario.hasFixedStartingLocations;
        mOptions[i].choices.SetEnabled(!isLocked && !isFixed);
    }
    mWeather.choices.SetEnabled(!isLocked);
    mWinCondition.choices.SetEnabled(!isLocked && FEHelpers::LookupRaceValue(scenario.operationMapType) !=
                                                      MatchCategory::Zezerereduv);
}

void OnlineOptionsPanel::OnOptionChanged(uint32_t key, int item) const
{
    ChangeSettings(item, [=](MatchSettings& settings) { settings.SetOption(key, item); });
}

void OnlineOptionsPanel::OnWinConditionChanged(int item) const
{
    ChangeSettings(item, [=](MatchSettings& settings) { settings.winCondition = item; });
}

void OnlineOptionsPanel::OnWeatherChanged(int item)
{
    const auto atmosphere = int32_t(mWeather.choices->GetItemData(item));
    ChangeSettings(item, [=](MatchSettings& settings) { settings.atmosphere = atmosphere; });
}

void OnlineOptionsPanel::ChangeSettings(int item, const std::function<void(MatchSettings&)>& change) const
{
    if (item != UI::ListBox::LBI_Null)
    {
        MatchSettings settings(Lobby::GetMatchInfo().settings);
        change(settings);
        Lobby::PublishSettings(settings);
    }
}
