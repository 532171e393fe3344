#pragma once

#include <map>
#include <string>
#include <vector>

class LuaConfig;

namespace tonekit
{
/// A value on its way from one to another.
class Glide
{
public:
    Glide(float value = 1) : mFrom(value), mTo(value) {}
    float At(double now) const;
    void GoTo(float value, double now, double seconds);

private:
    float mFrom, mTo;
    double mStart = 0, mTime = 0;
};

/// The volume groups: a tree of groups, and for each of them one level for each source that has a say. What a
/// source says of a group counts for the groups below it, too, until it says something else of them.
class Levels
{
public:
    Levels();

    /// Reads the groups of a file. Missing or broken: false, and the groups are the usual ones.
    bool Load(const std::string& path);

    /// -1: unknown. Letter case is ignored.
    int Find(std::string_view group) const;
    int FindOrAdd(std::string_view group);
    int GetCount() const { return int(mGroups.size()); }

    void SetMaster(float level) { mMaster = level; }
    void Set(std::string_view source, const std::vector<std::string>& groups, float level, double now,
             float time, bool inverse);
    void SetAll(std::string_view source, float level, double now, float time);

    float GetEffective(int group, double now) const;

private:
    struct Group
    {
        std::string name;
        int parent = -1;
    };

    struct Source
    {
        std::vector<Glide> levels; // by group
        Glide newcomers;           // what a group starts with that comes to be later
    };

    void Add(std::string_view name, std::string_view parent);
    bool IsWithin(int group, int ancestor) const;
    Source& GetSource(std::string_view name);

    std::vector<Group> mGroups;
    std::map<std::string, Source, std::less<>> mSources;
    float mMaster = 1;
};
}
