#include "kits/tone/Levels.h"

#include "kits/host/Crt.h"
#include "kits/script/LuaConfig.h"

namespace tonekit
{
float Glide::At(double now) const
{
    const double share = mTime > 0 ? std::clamp((now - mStart) / mTime, 0.0, 1.0) : 1;
    return mFrom + (mTo - mFrom) * float(share);
}

void Glide::GoTo(float value, double now, double seconds)
{
    mFrom = At(now);
    mTo = value;
    mStart = now;
    mTime = seconds;
}

Levels::Levels()
{
    for (const char* group : {"Music", "LoadScreen", "SFXMaster", "Speech", "UI", "NIS"})
    {
        Add(group, "");
    }
    Add("SinglePlayerSpeech", "Speech");
    Add("Ambient", "SFXMaster");
}

bool Levels::Load(const std::string& path)
{
    LuaConfig file(path);
    if (!LuaConfigSave::LoadLua(file, path) || !file.TableExists("groups"))
    {
        return false;
    }
    file.PushTable("groups");
    mGroups.clear();
    for (auto entry = file.IterateBegin(); entry != file.IterateEnd(); ++entry)
    {
        std::string parent;
        entry.GetString(parent);
        Add(entry.GetName(), parent);
    }
    return true;
}

void Levels::Add(std::string_view name, std::string_view parent)
{
    const int group = FindOrAdd(name);
    const int above = parent.empty() ? -1 : FindOrAdd(parent);
    if (above >= 0 && !IsWithin(above, group)) // a ring of groups has no top
    {
        mGroups[size_t(group)].parent = above;
    }
}

int Levels::Find(std::string_view name) const
{
    const auto found = std::find_if(mGroups.begin(), mGroups.end(),
                                    [&](const Group& group) { return Crt::StrICmp(group.name, name) == 0; });
    return found == mGroups.end() ? -1 : int(found - mGroups.begin());
}

int Levels::FindOrAdd(std::string_view name)
{
    if (const int known = Find(name); known >= 0)
    {
        return known;
    }
    mGroups.push_back({std::string(name), -1});
    for (auto& [key, source] : mSources)
    {
        source.levels.push_back(source.newcomers);
    }
    return GetCount() - 1;
}

bool Levels::IsWithin(int group, int ancestor) const
{
    while (group >= 0 && group != ancestor)
    {
        group = mGroups[size_t(group)].parent;
    }
    return group >= 0;
}

Levels::Source& Levels::GetSource(std::string_view name)
{
    const auto known = mSources.find(name);
    if (known != mSources.end())
    {
        return known->second;
    }
    return mSources.emplace(name, Source{std::vector<Glide>(mGroups.size()), {}}).first->second;
}

void Levels::Set(std::string_view sourceName, const std::vector<std::string>& groups, float level, double now,
                 float time, bool inverse)
{
    constexpr int mostGroups = 1000; // a script may name any
    std::vector<int> named;
    for (const std::string& group : groups)
    {
        named.push_back(GetCount() < mostGroups ? FindOrAdd(group) : Find(group));
    }

    Source& source = GetSource(sourceName);
    for (int group = 0; group < GetCount(); ++group)
    {
        const bool isNamed =
            std::any_of(named.begin(), named.end(), [&](int other) { return IsWithin(group, other); });
        if (isNamed != inverse)
        {
            source.levels[size_t(group)].GoTo(level, now, time);
        }
    }
    if (inverse)
    {
        source.newcomers.GoTo(level, now, time);
    }
}

void Levels::SetAll(std::string_view sourceName, float level, double now, float time)
{
    Source& source = GetSource(sourceName);
    for (Glide& glide : source.levels)
    {
        glide.GoTo(level, now, time);
    }
    source.newcomers.GoTo(level, now, time);
}

float Levels::GetEffective(int group, double now) const
{
    float level = mMaster;
    for (const auto& [name, source] : mSources)
    {
        level *= group < 0 ? 1 : source.levels[size_t(group)].At(now);
    }
    return level;
}
}
