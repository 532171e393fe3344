#include "renderanim/anim/Anim.h"

#include <algorithm>
#include <string>

#include "kits/task/RWLock.h"
#include "renderanim/MemoryStats.h"
#include "renderanim/ObjectBag.h"

namespace ra
{
namespace
{
constexpr size_t LongestAnimPath = 255;

/// Over the channel maps of all animations.
XThread::RWLock& GetRemapLock()
{
    static XThread::RWLock lock;
    return lock;
}
}

void Anim::OnSetName(const char* name)
{
    mNameKey = name ? dca::GetKey(name) : dca::Key::INVALID;
}

float Anim::Sample(uint32_t channel, float time, const AnimContext* context, void* value) const
{
    const RunTimeStruct::TypeInfo* type = GetChannelType(channel);
    if (type == RunTimeStruct::GetTypeInfo_Math_Matrix43f())
    {
        return SampleTransform(channel, time, context, *static_cast<TransformSample*>(value));
    }
    if (type == RunTimeStruct::GetTypeInfo_float())
    {
        return SampleFloat(channel, time, context, *static_cast<float*>(value));
    }
    if (type == RunTimeStruct::GetTypeInfo_Math_Vector4f())
    {
        return SampleVector4(channel, time, context, *static_cast<Math::Vector4f*>(value));
    }
    if (type == RunTimeStruct::GetTypeInfo_bool())
    {
        return SampleBool(channel, time, context, *static_cast<bool*>(value));
    }
    return 0;
}

float Anim::SampleTransform(uint32_t, float, const AnimContext*, TransformSample&) const
{
    return 0;
}

float Anim::SampleFloat(uint32_t, float, const AnimContext*, float&) const
{
    return 0;
}

float Anim::SampleVector4(uint32_t, float, const AnimContext*, Math::Vector4f&) const
{
    return 0;
}

float Anim::SampleBool(uint32_t, float, const AnimContext*, bool&) const
{
    return 0;
}

void Anim::GetMemoryStats(MemoryStats& stats) const
{
    stats.name = GetName() ? GetName() : "";
    stats.bytes = sizeof(Anim) + stats.name.size();
    const XThread::ReadScope lock(GetRemapLock());
    for (const auto& [layout, table] : mRemap)
    {
        stats.bytes += ChannelMap(table).size_bytes();
    }
}

ChannelMap Anim::GetChannelRemap(const RunTimeStruct::Layout& layout) const
{
    {
        const XThread::ReadScope lock(GetRemapLock());
        if (const auto found = mRemap.find(layout.GetLayoutID()); found != mRemap.end())
        {
            return found->second;
        }
    }
    const XThread::WriteScope lock(GetRemapLock());
    const auto [entry, isNew] = mRemap.try_emplace(layout.GetLayoutID());
    RemapTable& table = entry->second;
    if (isNew)
    {
        table.assign(size_t(layout.GetMemberCount()), NoChannel);
        // From the back, so that the first channel of a name stays.
        for (uint32_t channel = std::min(GetChannelCount(), MaxChannels); channel-- > 0;)
        {
            if (const int member = layout.GetMemberIndex(GetChannelKey(channel)); member >= 0)
            {
                table[size_t(member)] = int16_t(channel);
            }
        }
    }
    return table;
}

const Anim* FindAnim(const ObjectBag& bag, const char* name)
{
    if (!name || !*name)
    {
        return nullptr;
    }
    if (const Anim* anim = bag.anims.Find(name))
    {
        return anim;
    }
    std::string path(std::string_view(name).substr(0, LongestAnimPath));
    for (size_t at = path.find('_'); at != path.npos; at = path.find('_', at))
    {
        path[at] = '\\';
        if (const Anim* anim = bag.anims.Find(path))
        {
            return anim;
        }
    }
    return nullptr;
}
}
