#include "frontend/panels/AutoMatchStatusPanel.h"

#include "kits/fault/Format.h"
#include "kits/host/Time.h"

namespace
{
LocString FormatMinutes(int seconds)
{
    LocString text;
    Localizer::FormatText(text, u"%1%:%2%", Localizer::Number(int64_t(seconds / 60)),
                          Fault::FormatW(u"%02d", seconds % 60));
    return text;
}
}

AutoMatchStatusPanel::AutoMatchStatusPanel(const std::string& suffix)
    : mSuffix(suffix), mStages{Stage("A" + suffix), Stage("B" + suffix), Stage("C" + suffix)}
{
    SetTeamMode(false);
}

void AutoMatchStatusPanel::BindWidgets()
{
    const auto bind = [this](UI::WidgetProxy& proxy, const std::string& name) {
        BindProxy(proxy, (name + mSuffix).c_str());
    };
    bind(mGroup, "grpAutoMatchStatus");
    bind(mEstimated, "Status_EstimatedTime_Num");
    bind(mElapsed, "Status_ElapsedTime_Num");
    bind(mStatus, "lbStatusText_2");
    const std::string pools[] = {"StatusAlliedPoolSize", "StatusAxisPoolSize", "StatusRandomPoolSize"};
    for (size_t i = 0; i < mStages.size(); ++i)
    {
        bind(mPoolSizes[i], pools[i] + "_Num");
        bind(mPoolNames[i], pools[i]);

        const std::string art = "art_" + std::to_string(i + 1);
        bind(mStages[i].on, art + "_on");
        bind(mStages[i].active, art + "_active");
        bind(mStages[i].off, art + "_off");
        mStages[i].bar.SetForm(GetForm());
        mStages[i].bar.BindWidgets();
    }
}

void AutoMatchStatusPanel::SetTeamMode(bool isTeamMode)
{
    constexpr int firstSoloText = 559216, firstTeamText = 559219;
    if (std::exchange(mIsTeamMode, isTeamMode) == isTeamMode)
    {
        return;
    }
    int text = isTeamMode ? firstTeamText : firstSoloText;
    for (UI::TextLabel& name : mPoolNames)
    {
        name.SetText(Localizer::GetString(text++));
    }
}

void AutoMatchStatusPanel::SetPoolSizes(int allied, int axis, int random)
{
    mPoolSizes[0].SetText(Localizer::Number(int64_t(allied)));
    mPoolSizes[1].SetText(Localizer::Number(int64_t(axis)));
    mPoolSizes[2].SetText(Localizer::Number(int64_t(random)));
}

void AutoMatchStatusPanel::SetElapsedTime(int seconds)
{
    mElapsed.SetText(FormatMinutes(seconds));
}

void AutoMatchStatusPanel::SetEstimatedTime(int seconds)
{
    mEstimated.SetText(seconds < 0 ? LocString(u"?") : FormatMinutes(seconds));
}

void AutoMatchStatusPanel::MarkPollStarted()
{
    mPollStart = Plat::Time::GetTimeMilliseconds();
}

LocString AutoMatchStatusPanel::FormatProgressTip(int textId, int count, int total)
{
    constexpr int countOfTotal = 563154;
    return Localizer::FormatText(textId,
                                 Localizer::FormatText(countOfTotal, Localizer::Number(int64_t(count)),
                                                       Localizer::Number(int64_t(total))));
}

void AutoMatchStatusPanel::SetProgress(int found, int joined, int ready, int total)
{
    constexpr uint32_t pulseMilliseconds = 700;
    constexpr int finding = 563150, connecting = 563151, gettingReady = 563152;
    constexpr int allFound = 563153, allConnected = 563155, allReady = 563156;

    const bool isPulsing = Plat::Time::GetTimeMilliseconds() - mPollStart < pulseMilliseconds;
    const Progress progress{found, joined, ready, total, isPulsing};
    if (std::exchange(mShown, progress) == progress)
    {
        return;
    }
    const int reached = ready >= 1 ? 3 : joined >= 1 ? 2 : found >= 1 ? 1 : 0;
    ShowStage(1, reached, found,
              reached > 1 ? Localizer::GetString(allFound) : FormatProgressTip(finding, found, total));
    ShowStage(2, reached, joined,
              reached > 2 ? Localizer::GetString(allConnected)
                          : FormatProgressTip(connecting, joined, total));
    ShowStage(3, reached, ready,
              ready == total ? Localizer::GetString(allReady)
                             : FormatProgressTip(gettingReady, ready, total));
}

void AutoMatchStatusPanel::ShowStage(int number, int reached, int count, const LocString& tip)
{
    Stage& stage = mStages[size_t(number - 1)];
    stage.on.SetVisible(reached == number && !mShown.isPulsing);
    stage.active.SetVisible(reached == number && mShown.isPulsing);
    stage.off.SetVisible(reached != number);
    for (UI::ArtLabel* art : {&stage.on, &stage.active, &stage.off})
    {
        art->SetTextProperty("TooltipLabel", tip);
    }
    stage.bar.SetFraction(mShown.total > 0 ? float(count) / float(mShown.total) : 0);
}

void AutoMatchStatusPanel::Reset()
{
    SetPoolSizes(0, 0, 0);
    SetProgress(0, 0, 0, 1);
    SetElapsedTime(0);
    SetEstimatedTime(-1);
}
