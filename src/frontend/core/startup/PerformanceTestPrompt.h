#pragma once

#include "kits/panel/Widgets.h"

class FrameRateMeter;

/// Shows what the performance test has measured, whenever its screen is activated.
class PerformanceTestPrompt
{
public:
    static constexpr const char* Name = "prompt_performance_test";

    /// The screen is loaded, and is unloaded before this goes.
    explicit PerformanceTestPrompt(const FrameRateMeter& meter);

    /// The id of the text that judges an average.
    static int GetRatingId(float framesPerSecond);

private:
    void ShowResults();

    const FrameRateMeter& mMeter;
    UI::Button mContinue{Name, "btn_continue"};
    UI::TextLabel mRating{Name, "rating"}, mAverage{Name, "averageResults"};
    UI::TextLabel mMaximum{Name, "maximumResults"}, mMinimum{Name, "minimumResults"};
};
