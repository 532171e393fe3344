#include "scene/SceneList.h"

#include <algorithm>
#include <chrono>

#include "kits/fault/Format.h"
#include "renderanim/ViewSwitches.h"

namespace
{
std::unique_ptr<SceneList> currentList;

std::string GetChannelName(const Scene& scene)
{
    return Fault::Format("Scene_%s", scene.GetName());
}
}

bool SceneList::Create()
{
    if (currentList)
    {
        return false;
    }
    currentList = std::make_unique<SceneList>();
    return true;
}

void SceneList::Destroy()
{
    currentList.reset();
}

SceneList* SceneList::Get()
{
    return currentList.get();
}

SceneList::~SceneList()
{
    Clear();
}

void SceneList::Add(std::unique_ptr<Scene> scene)
{
    const std::string name = GetChannelName(*scene);
    const StatGraph::Handle channel = StatGraph::ChannelCreate(name.c_str());
    if (ViewSwitches::Get().sceneTimes.contains(name)) // a new setting makes the scenes anew
    {
        StatGraph::SetEnabled(name.c_str(), true);
    }
    mEntries.push_back({std::move(scene), channel});
}

Scene* SceneList::FindScene(const char* name)
{
    for (const Entry& entry : mEntries)
    {
        if (entry.scene->GetName() == std::string_view(name))
        {
            return entry.scene.get();
        }
    }
    return nullptr;
}

void SceneList::Remove(Scene* scene)
{
    const auto place = std::find_if(mEntries.begin(), mEntries.end(),
                                    [scene](const Entry& entry) { return entry.scene.get() == scene; });
    if (place != mEntries.end())
    {
        const std::string name = GetChannelName(*scene);
        if (ViewSwitches::Get().sceneTimes.contains(name))
        {
            StatGraph::SetEnabled(name.c_str(), false);
        }
        StatGraph::ChannelDestroy(place->channel);
        mEntries.erase(place);
    }
    if (mEntries.empty())
    {
        mPostRender.clear();
    }
}

void SceneList::Clear()
{
    while (!mEntries.empty())
    {
        Remove(mEntries.back().scene.get());
    }
}

void SceneList::RenderScenes()
{
    using Clock = std::chrono::steady_clock;
    for (const Entry& entry : mEntries)
    {
        if (!entry.scene->active)
        {
            continue;
        }
        const Clock::time_point begin = Clock::now();
        entry.scene->Render();
        StatGraph::ChannelSubmit(entry.channel,
                                 std::chrono::duration<float, std::milli>(Clock::now() - begin).count());
    }
    for (size_t i = 0; i < mPostRender.size(); ++i) // may grow
    {
        mPostRender[i]();
    }
}

void SceneList::AddPostRender(std::function<void()> callback)
{
    mPostRender.push_back(std::move(callback));
}

void SceneList::ToggleStatGraph()
{
    std::set<std::string>& shown = ViewSwitches::Get().sceneTimes;
    for (const Entry& entry : mEntries)
    {
        const std::string name = GetChannelName(*entry.scene);
        const bool isShown = !StatGraph::IsEnabled(name.c_str());
        StatGraph::SetEnabled(name.c_str(), isShown);
        if (isShown)
        {
            shown.insert(name);
        }
        else
        {
            shown.erase(name);
        }
    }
}
