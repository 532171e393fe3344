#include "kits/core/StatGraph.h"

#include "kits/core/DebugRender.h"
#include "kits/core/LogFile.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Format.h"

#include <algorithm>
#include <mutex>
#include <optional>
#include <set>

namespace
{
constexpr size_t RingSize = 50;
constexpr uint32_t Colours[] = {0xFFFF4040, 0xFF40FF40, 0xFF6080FF, 0xFFFFFF40,
                                0xFFFF40FF, 0xFF40FFFF, 0xFFFF9020, 0xFFFFFFFF};

struct Source
{
    int id;
    int users;
    float submitted;
};

struct Graph
{
    std::mutex mutex;
    std::vector<Source> sources; // one for each channel, in the same order
    std::vector<StatGraph::Channel> channels;
    std::set<std::string, std::less<>> enabled;
    std::optional<bool> visible;
    std::vector<StatGraph::Sink*> sinks;
    std::vector<StatGraph::Channel> shown; // what the sinks get: they may submit and create channels
    int nextId = 0;

    size_t Find(int id) const { return std::ranges::find(sources, id, &Source::id) - sources.begin(); }
};

Graph& TheGraph()
{
    static Graph& graph = *new Graph;
    return graph;
}

void AddSample(StatGraph::Channel& channel, float value)
{
    if (channel.samples.size() < RingSize)
    {
        channel.samples.push_back(value);
    }
    else
    {
        channel.samples[channel.oldest] = value;
        channel.oldest = (channel.oldest + 1) % RingSize;
    }
    channel.value = value;
    channel.maximum = std::ranges::max(channel.samples);
}

class FileSink : public StatGraph::Sink
{
public:
    FileSink() { mFile.Create("statgraph", "csv"); }

    void Render(const StatGraph::Channel* first, const StatGraph::Channel* end, bool) override
    {
        std::string names;
        std::string values;
        for (const StatGraph::Channel* channel = first; channel != end; ++channel)
        {
            if (channel->enabled)
            {
                Fault::Append(names, "%s,", channel->name);
                Fault::Append(values, "%g,", channel->value);
            }
        }
        if (names.empty())
        {
            return;
        }
        if (names != mNames)
        {
            mFile.puts(names);
            mNames = names;
        }
        mFile.puts(values);
    }

private:
    LogFile mFile;
    std::string mNames; // the columns last named
};
}

StatGraph::Handle StatGraph::ChannelCreate(const char* name)
{
    Graph& graph = TheGraph();
    std::lock_guard lock(graph.mutex);
    for (size_t i = 0; i < graph.channels.size(); ++i)
    {
        if (graph.channels[i].name == name)
        {
            ++graph.sources[i].users;
            return {graph.sources[i].id};
        }
    }
    const int id = graph.nextId++;
    const uint32_t colour = Colours[size_t(id) % std::size(Colours)];
    graph.sources.push_back({id, 1, 0});
    graph.channels.push_back({name, graph.enabled.contains(name), colour, {}, 0, 0, 0});
    return {id};
}

void StatGraph::ChannelDestroy(Handle& handle)
{
    Graph& graph = TheGraph();
    std::lock_guard lock(graph.mutex);
    const size_t i = graph.Find(handle.id);
    if (i < graph.sources.size() && --graph.sources[i].users == 0)
    {
        graph.sources.erase(graph.sources.begin() + ptrdiff_t(i));
        graph.channels.erase(graph.channels.begin() + ptrdiff_t(i));
    }
    handle = {};
}

void StatGraph::ChannelSubmit(Handle handle, float value)
{
    Graph& graph = TheGraph();
    std::lock_guard lock(graph.mutex);
    const size_t i = graph.Find(handle.id);
    if (i < graph.sources.size())
    {
        graph.sources[i].submitted = value;
    }
}

bool StatGraph::ChannelEnabled(Handle handle)
{
    Graph& graph = TheGraph();
    std::lock_guard lock(graph.mutex);
    const size_t i = graph.Find(handle.id);
    return i < graph.channels.size() && graph.channels[i].enabled;
}

void StatGraph::SetEnabled(const char* name, bool enabled)
{
    Graph& graph = TheGraph();
    std::lock_guard lock(graph.mutex);
    if (enabled)
    {
        graph.enabled.insert(name);
    }
    else
    {
        graph.enabled.erase(name);
    }
    for (Channel& channel : graph.channels)
    {
        channel.enabled = graph.enabled.contains(channel.name);
    }
}

bool StatGraph::IsEnabled(const char* name)
{
    Graph& graph = TheGraph();
    std::lock_guard lock(graph.mutex);
    return graph.enabled.contains(name);
}

std::vector<std::string> StatGraph::GetChannelNames()
{
    Graph& graph = TheGraph();
    std::lock_guard lock(graph.mutex);
    std::vector<std::string> names;
    for (const Channel& channel : graph.channels)
    {
        names.push_back(channel.name);
    }
    return names;
}

void StatGraph::SetVisible(bool visible)
{
    Graph& graph = TheGraph();
    std::lock_guard lock(graph.mutex);
    graph.visible = visible;
}

bool StatGraph::IsVisible()
{
    Graph& graph = TheGraph();
    std::lock_guard lock(graph.mutex);
    return graph.visible.value_or(std::ranges::any_of(graph.channels, &Channel::enabled));
}

void StatGraph::Register(Sink* sink)
{
    AssertMainThread();
    Unregister(sink);
    TheGraph().sinks.push_back(sink);
}

void StatGraph::Unregister(Sink* sink)
{
    std::erase(TheGraph().sinks, sink);
}

void StatGraph::Update()
{
    AssertMainThread();
    Graph& graph = TheGraph();
    {
        std::lock_guard lock(graph.mutex);
        for (size_t i = 0; i < graph.channels.size(); ++i)
        {
            AddSample(graph.channels[i], graph.sources[i].submitted);
        }
        graph.shown = graph.channels;
    }
    const bool visible = IsVisible();
    for (Sink* sink : std::vector<Sink*>(graph.sinks))
    {
        if (std::ranges::count(graph.sinks, sink) > 0) // an earlier one may have removed it
        {
            sink->Render(graph.shown.data(), graph.shown.data() + graph.shown.size(), visible);
        }
    }
}

void StatGraph::ResetForTest()
{
    Graph& graph = TheGraph();
    std::lock_guard lock(graph.mutex);
    graph.sources.clear();
    graph.channels.clear();
    graph.enabled.clear();
    graph.visible.reset();
    graph.sinks.clear();
}

StatGraph::Sink* StatgraphFile::Create()
{
    return new FileSink;
}

PerfBlock::PerfBlock(const char* name)
{
    if (name)
    {
        mChannel = StatGraph::ChannelCreate(name);
    }
}

PerfBlock::~PerfBlock()
{
    StatGraph::ChannelDestroy(mChannel);
}

void PerfBlock::Start()
{
    mBegin = std::chrono::steady_clock::now();
}

void PerfBlock::Stop()
{
    mLast = std::chrono::duration<double>(std::chrono::steady_clock::now() - mBegin).count();
    StatGraph::ChannelSubmit(mChannel, float(mLast * 1000));
}

void PerfBlock::Restart()
{
    Stop();
    Start();
}

double PerfBlock::GetLastTime() const
{
    return mLast;
}

RenderStats* RenderStats::Instance()
{
    static RenderStats instance;
    return &instance;
}

void RenderStats::UpdateAndDraw(float seconds)
{
    constexpr float Interval = 0.5f; // seconds: a rate that changes every frame can't be read
    constexpr const char* Display = "RenderStats";
    constexpr MathPrim::PackedColour White = 0xFFFFFFFF;

    mTime += seconds;
    ++mFrames;
    if (mTime >= Interval)
    {
        mRate = float(mFrames) / mTime;
        mTime = 0;
        mFrames = 0;
    }
    DebugRender::Clear(Display);
    if (!mVisible)
    {
        return;
    }
    std::string text = Fault::Format("%.1f frames per second", mRate);
    {
        Graph& graph = TheGraph();
        std::lock_guard lock(graph.mutex);
        for (const StatGraph::Channel& channel : graph.channels)
        {
            if (channel.enabled)
            {
                Fault::Append(text, "\n%s %g", channel.name, channel.value);
            }
        }
    }
    DebugRender::SetAutoClear(Display, false); // drawn in the next frame, also without a world
    DebugRender::Draw(DebugRender::Text2D{0.01f, 0.05f, text.c_str(), White}, Display);
}

void RenderStats::SetVisible(bool visible)
{
    mVisible = visible;
}
