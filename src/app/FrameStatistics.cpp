#include "app/FrameStatistics.h"

#include <algorithm>

#include "kits/draw/Device.h"
#include "kits/pool/MemStats.h"
#include "kits/tone/Tone.h"

namespace
{
enum Channel : size_t
{
    FrameRate,
    Triangles,
    TextureChanges,
    TexturesInUse,
    TextureMemory,
    TextureLimit,
    Vertices,
    DynamicVertices,
    SkinnedVertices,
    GameTime,
    VisualsTime,
    ScreensTime,
    RenderingTime,
    MemorySize,
    MemorySizeMax,
    MemoryBlocks,
    MemoryBlocksMax,
    SoundKitLoad,
    SoundDriverLoad,
    SoundLoad,
    SoundVoices,
    FrameTime,
    GameDelta,
    SimulationTicks
};

constexpr const char* names[] = {"fps",
                                 "tris",
                                 "texture_change",
                                 "texture_used",
                                 "texture_memory",
                                 "texture_limit",
                                 "nVertex",
                                 "nDynamicVertex",
                                 "nSkinnedVertex",
                                 "gameobj",
                                 "gamevis",
                                 "screenupdate",
                                 "looprender",
                                 "mem_size_cur",
                                 "mem_size_max",
                                 "mem_allocN_cur",
                                 "mem_allocN_max",
                                 "snd_tonekit_cpu",
                                 "snd_miles_cpu",
                                 "snd_total_cpu",
                                 "snd_used_voices",
                                 "frame_time",
                                 "game_delta_time",
                                 "sim_ticks"};

constexpr double maxFrameRate = 5000;
constexpr double microseconds = 1e6;
}

FrameStatistics::FrameStatistics()
{
    static_assert(std::size(names) == ChannelCount);
    std::transform(std::begin(names), std::end(names), mChannels.begin(), StatGraph::ChannelCreate);
}

FrameStatistics::~FrameStatistics()
{
    for (StatGraph::Handle& channel : mChannels)
    {
        StatGraph::ChannelDestroy(channel);
    }
}

void FrameStatistics::Submit(size_t channel, double value)
{
    StatGraph::ChannelSubmit(mChannels[channel], float(value));
}

void FrameStatistics::BeginFrame()
{
    mFrame.Start();
}

void FrameStatistics::SubmitRendering(const Sections& sections)
{
    if (sp::Device* device = sp::Device::Instance())
    {
        sp::FrameStats frame{};
        device->GetFrameStats(frame);
        device->ResetFrameStats();
        Submit(Triangles, frame.triangles);
        Submit(TextureChanges, frame.textureChanges);
        Submit(Vertices, frame.vertices);
        Submit(DynamicVertices, frame.dynamicVertices);
        Submit(SkinnedVertices, frame.skinnedVertices);

        const auto ask = [&](size_t channel, int query) { // queries are slow: only for shown channels
            const bool isSeen = StatGraph::ChannelEnabled(mChannels[channel]);
            Submit(channel, isSeen ? double(device->Query(query)) : 0);
        };
        ask(TexturesInUse, sp::QueryTexturesInUse);
        ask(TextureMemory, sp::QueryTextureMemory);
        ask(TextureLimit, sp::QueryTextureLimit);
    }
    Submit(GameTime, sections.game * microseconds);
    Submit(VisualsTime, sections.visuals * microseconds);
    Submit(ScreensTime, sections.screens * microseconds);
    Submit(RenderingTime, sections.rendering * microseconds);

    MemStatsSummary memory;
    MemStatsRetrieveSummary(memory);
    Submit(MemorySize, memory.sizeCurrent);
    Submit(MemorySizeMax, memory.sizeMax);
    Submit(MemoryBlocks, memory.countCurrent);
    Submit(MemoryBlocksMax, memory.countMax);
}

void FrameStatistics::SubmitSound()
{
    const tonekit::Info& info = tonekit::info();
    Submit(SoundKitLoad, info.cpuKit);
    Submit(SoundDriverLoad, info.cpuDriver);
    Submit(SoundLoad, info.cpuTotal);
    if (const tonekit::ChannelManager* channels = tonekit::ChannelManager::m_instance)
    {
        Submit(SoundVoices, channels->voices());
    }
}

void FrameStatistics::SubmitSimulation(unsigned ticks)
{
    Submit(SimulationTicks, ticks);
}

void FrameStatistics::EndFrame(float gameDelta)
{
    mFrame.Stop();
    const double time = mFrame.GetLastTime();
    if (time > 0)
    {
        Submit(FrameRate, std::min(1 / time, maxFrameRate));
    }
    Submit(FrameTime, time);
    Submit(GameDelta, gameDelta);
}
