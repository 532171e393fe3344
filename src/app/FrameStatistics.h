#pragma once

#include <array>

#include "kits/core/StatGraph.h"

/// Measures every frame and gives the numbers to the statistics graph.
class FrameStatistics
{
public:
    /// Seconds that the parts of a frame took; 0 for one that did not run.
    struct Sections
    {
        double game = 0, visuals = 0, screens = 0, rendering = 0;

        /// What the player sees, without the simulation.
        double GetDisplayTime() const { return visuals + screens + rendering; }
    };

    FrameStatistics();
    ~FrameStatistics();
    FrameStatistics(const FrameStatistics&) = delete;
    FrameStatistics& operator=(const FrameStatistics&) = delete;

    void BeginFrame();

    /// Runs the function and gives the seconds that it took.
    template<class Function> double Time(Function function)
    {
        mSection.Start();
        function();
        mSection.Stop();
        return mSection.GetLastTime();
    }

    /// What the device has drawn, and what the memory holds.
    void SubmitRendering(const Sections& sections);
    void SubmitSound();
    void SubmitSimulation(unsigned ticks);

    /// gameDelta: by how many seconds the frame moved the game.
    void EndFrame(float gameDelta);

private:
    static constexpr size_t ChannelCount = 24;

    void Submit(size_t channel, double value);

    PerfBlock mFrame{"frameTotal"};
    PerfBlock mSection;
    std::array<StatGraph::Handle, ChannelCount> mChannels;
};
