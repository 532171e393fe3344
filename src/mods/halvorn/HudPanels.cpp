#include "mods/halvorn/HudPanels.h"

#include <algorithm>
#include <cmath>

#include "kits/fault/Format.h"
#include "kits/fault/Utf.h"
#include "kits/panel/ScreenManager.h"
#include "mods/halvorn/Hud.h"
#include "mods/halvorn/MatchPlayer.h"
#include "mods/halvorn/VictoryRules.h"

namespace Halvorn
{
namespace
{
enum Text : int
{
    TimeText = 1272,
    LeaveText = 5318,
    SuppliesText = 5320,
    PointsText = 5321,
    HealthText = 5322,
    SeveralText = 5323,
    MixedText = 5324,
    QueuedText = 5325,
    LeavingText = 5326,
    BuildTooltip = 5327,
    ContinueText = 5340,
    ContinuingText = 5341,
    RetryText = 5342,
    RetryingText = 5343,
    FactsText = 5345,
    FactsWithPointsText = 5346
};

constexpr MathPrim::PackedColour Plain = 0xFFE9E3D2, TooDear = 0xFFE06048;

/// Takes the new value over. False when nothing changed.
template<class T> bool Renew(T& shown, T now)
{
    if (shown == now)
    {
        return false;
    }
    shown = std::move(now);
    return true;
}

void KeepSquare(UI::WidgetProxy& icon, float windowAspect)
{
    MathPrim::Rect2f rect = icon.GetRect();
    rect.xmax = rect.xmin + (rect.ymax - rect.ymin) / windowAspect;
    icon.SetRect(rect);
}

LocString FormatTime(int seconds)
{
    return Localizer::FormatText(TimeText, Localizer::Number(seconds / 60),
                                 Fault::ToWide(Fault::Format("%02d", seconds % 60)));
}

/// Of a squad without losses, whose members are all alike.
float GetFullHealth(const Squad& squad)
{
    int count = 0;
    if (const auto* info = squad.GetBlueprint() ? squad.GetBlueprint()->FindBag<SquadBag>() : nullptr)
    {
        for (const auto& member : info->members)
        {
            count += member.second;
        }
    }
    return squad.GetEntities().front()->GetMaxHealth() *
           float(std::max(count, int(squad.GetEntities().size())));
}

float GetIncome(const Player& player)
{
    float income = GetBaseIncome(player);
    for (const Entity* entity : player.GetEntities())
    {
        if (const auto* capture = entity->GetBlueprint()->FindBag<CaptureBag>())
        {
            income += capture->income;
        }
    }
    return income;
}
}

// Build buttons ---------------------------------------------------------------------------------------------

void HudPanels::BuildButton::Bind(Hud& hud, int number)
{
    const auto bind = [number](UI::WidgetProxy& widget, const char* pattern) {
        widget.Bind(Hud::ScreenName, Fault::Format(pattern, number).c_str());
    };
    index = uint8_t(number - 1);
    shown = nullptr;
    queued = isPayable = -1;
    bind(button, "btnBuild%d");
    bind(name, "lblBuildName%d");
    bind(price, "lblBuildPrice%d");
    bind(queue, "lblBuildQueue%d");
    bind(progress, "barBuild%d");
    bind(icon, "artBuild%d");
    button.BindButtonClicked([&hud, this](UI::Button*) { hud.Produce(index); });
    button.BindButtonAlternateClicked([&hud, this](UI::Button*) { hud.CancelProduction(index); });
}

void HudPanels::BuildButton::Show(const ProducerExt* producer, float supplies)
{
    const PropertyBagGroup* group = producer ? producer->GetSquadGroup(index) : nullptr;
    const auto* squad = group ? group->FindBag<SquadBag>() : nullptr;
    if (Renew(shown, squad) && squad)
    {
        const std::u16string cost = Localizer::Number(squad->cost);
        name.SetText(squad->screenName);
        price.SetText(LocString(cost));
        icon.SetTexture(squad->icon.c_str());
        const std::u16string key(1, Hud::BuildKeys[index]);
        button.SetTextProperty("TooltipLabel",
                               Localizer::FormatText(BuildTooltip, squad->screenName, cost,
                                                     Localizer::Number(squad->buildSeconds, 0), key));
    }
    button.SetVisible(squad);
    if (!squad)
    {
        return;
    }
    if (Renew(isPayable, int(supplies >= float(squad->cost))))
    {
        price.SetTextColour(isPayable ? Plain : TooDear);
    }
    const std::vector<uint8_t>& line = producer->GetQueue();
    if (Renew(queued, int(std::count(line.begin(), line.end(), index))))
    {
        queue.SetText(queued ? Localizer::FormatText(QueuedText, Localizer::Number(queued)) : LocString());
    }
    const bool isNext = !line.empty() && line.front() == index;
    progress.SetVisible(isNext);
    if (isNext)
    {
        progress.SetProgress(producer->GetProgress() * 100);
    }
}

// All of them -----------------------------------------------------------------------------------------------

HudPanels::HudPanels(Hud& hud) : mHud(hud) {}

auto HudPanels::GetWidgets() -> std::array<std::pair<UI::WidgetProxy*, const char*>, 26>
{
    return {{
        {&mAll, "grpHud"},
        {&mSupplies, "grpSupplies"},
        {&mPoints, "grpPoints"},
        {&mSelection, "grpSelection"},
        {&mBuild, "grpBuild"},
        {&mGameOver, "grpGameOver"},
        {&mSuppliesIcon, "artSupplies"},
        {&mPointsIcon, "artPoints"},
        {&mSelectionIcon, "artSelection"},
        {&mSuppliesText, "lblSupplies"},
        {&mPointsText, "lblPoints"},
        {&mBanner, "lblBanner"},
        {&mSelectionName, "lblSelectionName"},
        {&mSelectionHealth, "lblSelectionHealth"},
        {&mHealthBar, "barSelectionHealth"},
        {&mResult, "lblResult"},
        {&mReason, "lblReason"},
        {&mMatchFacts, "lblMatchFacts"},
        {&mTimeToLeave, "lblTimeToLeave"},
        {&mSaveReplay, "btnSaveReplay"},
        {&mLeave, "btnLeave"},
        {&mGoal, "grpGoal"},
        {&mGoalText, "lblGoal"},
        {&mMenu, "btnMenu"},
        {&mMap, "btnMap"},
        {&mCinematicHint, "lblCinematicHint"},
    }};
}

void HudPanels::Open()
{
    for (const auto& [widget, name] : GetWidgets())
    {
        widget->Bind(Hud::ScreenName, name);
    }
    for (int i = 0; i < int(mBuildButtons.size()); ++i)
    {
        mBuildButtons[size_t(i)].Bind(mHud, i + 1);
    }
    mLeave.BindButtonClicked([this](UI::Button*) { mHud.Leave(); });
    mSaveReplay.BindButtonClicked([this](UI::Button*) { mHud.SaveReplay(); });
    if (mHud.IsMission()) // which is not recorded
    {
        MathPrim::Rect2f both = mLeave.GetRect();
        both.xmin = mSaveReplay.GetRect().xmin;
        mLeave.SetRect(both);
        mSaveReplay.SetVisible(false);
    }
    mMenu.BindButtonClicked([this](UI::Button*) { mHud.ShowMenu(); });
    mMap.BindButtonClicked([this](UI::Button*) { mHud.ToggleLargeMap(); });
}

void HudPanels::Close()
{
    for (const auto& [widget, name] : GetWidgets())
    {
        widget->Unbind();
    }
    for (BuildButton& button : mBuildButtons)
    {
        button = {};
    }
    mShown = {};
}

void HudPanels::Show(bool isShown)
{
    mAll.SetVisible(isShown);
}

void HudPanels::Place(float windowAspect, const MathPrim::Rect2f& map)
{
    constexpr float gap = 0.01f;
    for (UI::WidgetProxy* icon :
         std::initializer_list<UI::WidgetProxy*>{&mSuppliesIcon, &mPointsIcon, &mSelectionIcon})
    {
        KeepSquare(*icon, windowAspect);
    }
    for (BuildButton& button : mBuildButtons)
    {
        KeepSquare(button.icon, windowAspect);
    }
    if (map.xmax > 0)
    {
        mSelection.SetPosition(map.xmax + gap, mSelection.GetPosition().y);
    }
}

void HudPanels::Update(const Player* player)
{
    if (!mAll.IsBound())
    {
        return;
    }
    if (Renew(mShown.cinematicHint, mHud.GetCinematicHint()))
    {
        mCinematicHint.SetText(LocString(mShown.cinematicHint));
        mCinematicHint.SetVisible(!mShown.cinematicHint.empty());
    }
    if (Renew(mShown.banner, mHud.GetBannerText()))
    {
        mBanner.SetText(LocString(mShown.banner));
    }
    ShowSelection();
    ShowGoal();
    const Entity* producer = mHud.GetProducer();
    mSupplies.SetVisible(mHud.HasSupplies());
    mBuild.SetVisible(producer && mHud.HasSupplies() && mHud.CanCommand() && mHud.GetSecondsToLeave() <= 0);
    const float supplies = player ? player->GetResource(Supplies) : 0;
    for (BuildButton& button : mBuildButtons)
    {
        button.Show(producer ? producer->GetController()->Get<ProducerExt>() : nullptr, supplies);
    }
    if (player)
    {
        ShowSupplies(*player);
        ShowPoints(*player);
    }
    ShowResult(); // with the last points
}

void HudPanels::ShowSupplies(const Player& player)
{
    if (Renew(mShown.supplies, std::pair(int(player.GetResource(Supplies)), int(GetIncome(player)))))
    {
        mSuppliesText.SetText(Localizer::FormatText(SuppliesText, Localizer::Number(mShown.supplies.first),
                                                    Localizer::Number(mShown.supplies.second)));
    }
}

/// Shows the victory points of the player's side and of the strongest other side.
void HudPanels::ShowPoints(const Player& player)
{
    int most = 0;
    PlayerManager& players = World::Current()->GetPlayerManager();
    for (uint32_t i = 0; i < players.GetPlayerCount(); ++i)
    {
        const Player& other = *players.GetPlayerAt(i);
        if (other.GetTeam() != player.GetTeam())
        {
            most = std::max(most, int(other.GetResource(VictoryPoints)));
        }
    }
    mPoints.SetVisible(mHud.HasVictoryPoints());
    if (Renew(mShown.points, std::pair(int(player.GetResource(VictoryPoints)), most)))
    {
        mPointsText.SetText(Localizer::FormatText(PointsText, Localizer::Number(mShown.points.first),
                                                  Localizer::Number(mShown.points.second)));
    }
}

HudPanels::Summary HudPanels::Summarise(const std::vector<Entity*>& selected) const
{
    Summary summary;
    const Squad* squad = nullptr;
    bool isMixed = false;
    float health = 0, maxHealth = 0;
    for (const Entity* entity : selected)
    {
        health += entity->GetHealth();
        if (!entity->GetSquad())
        {
            maxHealth += entity->GetMaxHealth();
        }
        else if (entity->GetSquad() != squad)
        {
            isMixed |= squad && squad->GetBlueprint() != entity->GetSquad()->GetBlueprint();
            squad = entity->GetSquad();
            maxHealth += GetFullHealth(*squad);
            ++summary.count;
        }
    }
    summary.health = int(std::ceil(health));
    summary.maxHealth = int(maxHealth);
    if (const auto* info = squad ? squad->GetBlueprint()->FindBag<SquadBag>() : nullptr)
    {
        summary.name = isMixed ? Localizer::GetString(MixedText) : info->screenName;
        summary.icon = info->icon.c_str();
    }
    else if (!selected.empty() && !squad)
    {
        const auto& building = selected.front()->GetBlueprint()->QueryBag<EntityExtInfo>();
        summary.name = building.screenName;
        summary.icon = building.icon.c_str();
    }
    return summary;
}

void HudPanels::ShowSelection()
{
    const bool isOver = mHud.GetSecondsToLeave() > 0; // the result stands there
    if (!Renew(mShown.selection, Summarise(isOver ? std::vector<Entity*>() : mHud.GetSelectedEntities())))
    {
        return;
    }
    const Summary& now = mShown.selection;
    mSelection.SetVisible(now.maxHealth > 0);
    mSelectionName.SetText(now.count > 1
                               ? Localizer::FormatText(SeveralText, Localizer::Number(now.count), now.name)
                               : now.name);
    mSelectionHealth.SetText(
        Localizer::FormatText(HealthText, Localizer::Number(now.health), Localizer::Number(now.maxHealth)));
    mSelectionIcon.SetTexture(now.icon);
    mHealthBar.SetProgress(now.maxHealth > 0 ? 100 * float(now.health) / float(now.maxHealth) : 0);
}

void HudPanels::ShowGoal()
{
    if (!Renew(mShown.goal, mHud.GetGoal()))
    {
        return;
    }
    const auto& [text, number, count, place] = mShown.goal;
    mGoal.SetVisible(text != 0);
    mGoalText.SetText(text ? Localizer::FormatText(text, Localizer::Number(number), FormatTime(number),
                                                   Localizer::Number(count))
                           : LocString());
}

void HudPanels::ShowResult()
{
    const int seconds = int(std::ceil(mHud.GetSecondsToLeave()));
    const bool isCovered = UI::ScreenManager::i()->IsCovered(Hud::ScreenName); // by a smaller dialog
    mGameOver.SetVisible(seconds > 0 && !isCovered);
    if (!Renew(mShown.timeToLeave, seconds))
    {
        return;
    }
    mResult.SetText(LocString(mHud.GetResultText()));
    mReason.SetText(LocString(mHud.GetReasonText()));
    mMatchFacts.SetText(DescribeMatch());
    const auto [answer, countdown] = !mHud.IsCampaignOpen() ? std::pair(LeaveText, LeavingText)
                                     : mHud.HasWon()        ? std::pair(ContinueText, ContinuingText)
                                                            : std::pair(RetryText, RetryingText);
    mLeave.SetText(Localizer::GetString(answer));
    mTimeToLeave.SetText(Localizer::FormatText(countdown, Localizer::Number(seconds)));
}

/// How long it took, what it cost, and the points that decided it.
LocString HudPanels::DescribeMatch() const
{
    const World* world = World::Current();
    const LocString time = FormatTime(world ? mHud.GetLosses().GetSeconds(*world) : 0);
    const LocString ours = Localizer::Number(mHud.GetLosses().GetOurs()),
                    theirs = Localizer::Number(mHud.GetLosses().GetTheirs());
    if (!mHud.HasVictoryPoints())
    {
        return Localizer::FormatText(FactsText, time, ours, theirs);
    }
    return Localizer::FormatText(FactsWithPointsText, time, ours, theirs,
                                 Localizer::Number(mShown.points.first),
                                 Localizer::Number(mShown.points.second));
}
}
