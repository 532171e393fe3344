#include "frontend/lobby/GameRulesAndOptionsPanel.h"

#include "frontend/setup/Lobby.h"
#include "kits/pack/SetupInterface.h"
#include "match/setup/MatchSettings.h"
#include "world/ScenarioDesc.h"

void GameRulesAndOptionsPanel::BindContent()
{
    const std::pair<std::string, uint32_t> rules[RuleCount] = {
        {"GameTypeLabel", 0},
        {"WinConditionLabel", 0},
        {"VictoryPointTickerLabel", MatchSettings::VictoryPointTicker},
        {"StartingLocationLabel", MatchSettings::StartingLocations},
        {"ResourcesLabel", MatchSettings::Resources},
        {"AllowObserversLabel", 0},
        {"WeatherLabel", 0}};
    for (size_t i = 0; i < RuleCount; ++i)
    {
        BindProxy(mRows[i].caption, rules[i].first.c_str());
        BindProxy(mRows[i].value, (rules[i].first + "_Value").c_str());
        mRows[i].value.SetCustomData(rules[i].second);
    }
}

void GameRulesAndOptionsPanel::ShowGame(const Net::AdvertisementInfo& game)
{
    DLLSetupInterface* mod = Lobby::GetModSetup();
    if (!mod)
    {
        return;
    }
    const MatchSettings settings(game.settings);
    mRows[WinCondition].value.SetText(mod->GetWinConditionText(settings.winCondition));
    for (Row& row : mRows)
    {
        if (const uint32_t option = row.value.GetCustomData())
        {
            row.value.SetText(mod->GetOptionChoiceName(option, settings.GetOption(option)));
        }
    }
    const ScenarioDesc scenario = Lobby::FindScenario(game.mapName);
    const bool hasWeather = size_t(settings.atmosphere) < scenario.atmospheres.size();
    if (hasWeather)
    {
        mRows[Weather].value.SetText(
            Localizer::GetString(scenario.atmospheres[size_t(settings.atmosphere)].id));
    }

    const bool isKnown = MatchCategory::IsKnown(settings.category);
    if (!isKnown && std::exchange(mReportedGame, game.matchId) != game.matchId)
    {
        dbTimeStampedTracefAux("GameRulesAndOptionsPanel - Received unexpected match category");
    }
    const bool showsAll = !isKnown || MatchCategory::IsBasic(settings.category);
    const bool isZezerereduv = settings.category == MatchCategory::Zezerereduv;
    std::array<bool, RuleCount> isShown{};
    isShown[WinCondition] = showsAll || isZezerereduv;
    isShown[Ticker] = (showsAll && settings.winCondition == MatchSettings::VictoryPoints) || isZezerereduv;
    isShown[StartingLocation] = isShown[Resources] = showsAll;
    isShown[Weather] = showsAll && hasWeather;
    for (size_t i = 0; i < RuleCount; ++i)
    {
        mRows[i].caption.SetVisible(isShown[i]);
        mRows[i].value.SetVisible(isShown[i]);
    }
}

void GameRulesAndOptionsPanel::MoveBottom(float direction)
{
    const UI::Rect2f body = mBody.GetRect();
    UI::Rect2f group = mGroup.GetRect();
    group.ymax += direction * (body.ymax - body.ymin);
    mGroup.SetRect(group);
}
