#include "frontend/core/startup/PerformanceTestPrompt.h"

#include "frontend/core/startup/FrameRateMeter.h"
#include "kits/fault/Fault.h"
#include "kits/panel/ScreenManager.h"

PerformanceTestPrompt::PerformanceTestPrompt(const FrameRateMeter& meter) : mMeter(meter)
{
    UI::ScreenManager::i()->FindScreen(Name)->BindActivate([this](UI::Screen*, bool isActive) {
        if (isActive)
        {
            ShowResults();
        }
    });
    mContinue.BindButtonClicked([](UI::Button*) { UI::ScreenManager::i()->DeactivateScreen(Name); });
}

int PerformanceTestPrompt::GetRatingId(float framesPerSecond)
{
    constexpr int poor = 2978, fair = 2977, good = 2976, excellent = 2975;
    if (framesPerSecond < 15)
    {
        return poor;
    }
    if (framesPerSecond < 30)
    {
        return fair;
    }
    if (framesPerSecond < 45)
    {
        return good;
    }
    return excellent;
}

void PerformanceTestPrompt::ShowResults()
{
    dbTimeStampedTracefAux("PerfTest : average fps = %f", mMeter.GetAverage());
    dbTimeStampedTracefAux("PerfTest : minumum fps = %f", mMeter.GetMinimum());
    dbTimeStampedTracefAux("PerfTest : maximum fps = %f", mMeter.GetMaximum());
    const auto rate = [](float framesPerSecond) {
        constexpr int framesPerSecondText = 2979;
        return Localizer::FormatText(framesPerSecondText, Localizer::Number(framesPerSecond, 1));
    };
    mAverage.SetText(rate(mMeter.GetAverage()));
    mMinimum.SetText(rate(mMeter.GetMinimum()));
    mMaximum.SetText(rate(mMeter.GetMaximum()));
    mRating.SetText(Localizer::GetString(GetRatingId(mMeter.GetAverage())));
}
