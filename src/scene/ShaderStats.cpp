#include "scene/ShaderStats.h"

#include <algorithm>
#include <map>

#include "kits/core/DebugRender.h"
#include "kits/core/LogFile.h"

namespace
{
constexpr const char* Display = "ShaderStats";
}

ShaderStats& ShaderStats::Instance()
{
    static ShaderStats instance;
    return instance;
}

void ShaderStats::Clear()
{
    entries.clear();
    DebugRender::Clear(Display);
}

void ShaderStats::StopRecording()
{
    if (mRecords && sp::Device::Instance())
    {
        sp::Device::Instance()->SetRecorder(nullptr);
    }
    mRecords.reset();
}

void ShaderStats::Update(float seconds)
{
    sp::Device* device = sp::Device::Instance();
    if (!device)
    {
        return;
    }
    if (mRecords && enabled)
    {
        Collect();
        Show();
    }
    StopRecording();
    if (std::exchange(dumpRequest, false))
    {
        WriteCsv();
    }
    timeLeft -= seconds;
    if (enabled && timeLeft <= 0)
    {
        timeLeft = interval;
        mRecords = std::make_unique<std::vector<sp::Device::DrawRecord>>();
        device->SetRecorder(mRecords.get());
    }
}

void ShaderStats::Collect()
{
    std::map<std::string, Entry> byName;
    for (const sp::Device::DrawRecord& draw : *mRecords)
    {
        Entry& entry = byName[draw.shader];
        entry.shader = draw.shader;
        ++entry.draws;
        entry.vertices += std::max(draw.vertices, draw.indices) * std::max(draw.instances, 1);
    }
    entries.clear();
    for (auto& [name, entry] : byName)
    {
        entries.push_back(std::move(entry));
    }
    if (sortMode == 1)
    {
        std::stable_sort(entries.begin(), entries.end(),
                         [](const Entry& a, const Entry& b) { return a.vertices > b.vertices; });
    }
}

void ShaderStats::Show() const
{
    constexpr float left = 0.02f, top = 0.1f, lineHeight = 0.02f;
    DebugRender::SetAutoClear(Display, false);
    DebugRender::Clear(Display);
    DebugRender::SetDisplay(Display, true);
    float y = top;
    for (const Entry& entry : entries)
    {
        const std::string line =
            Fault::Format("%-24s %5d draws %8d vertices", entry.shader, entry.draws, entry.vertices);
        DebugRender::Draw(DebugRender::Text2D{left, y, line.c_str(), 0xFFFFFFFF}, Display);
        y += lineHeight;
    }
}

void ShaderStats::WriteCsv()
{
    LogFile file;
    if (!file.Create("shaderstats", "csv"))
    {
        return;
    }
    file.puts("shader,draws,vertices");
    for (const Entry& entry : entries)
    {
        file.Write("%s,%d,%d", entry.shader, entry.draws, entry.vertices);
    }
}
