#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <vector>

#include "kits/core/Dictionary.h"
#include "kits/core/Inv.h"
#include "kits/core/RunTimeStruct.h"
#include "renderanim/anim/AnimPools.h"

namespace ra
{
class ObjectBag;
class MemoryStats;

/// What an animation may ask of the object that plays it.
class AnimContext
{
public:
    virtual ~AnimContext() = default;

    /// 0 when the object has no such variable.
    virtual float GetVariable(dca::Key name) const = 0;
};

/// A bone relative to its parent. Poses are blended from thousands of them, so each half fills a register.
struct alignas(16) TransformSample
{
    Math::Quaternionf rotation = Math::IdentityQuaternion;
    Math::Vector3f translation{0, 0, 0};
    float unused = 0;
};

/// For each member of a pose layout the channel that drives it, or NoChannel.
using ChannelMap = std::span<const int16_t>;
inline constexpr int16_t NoChannel = -1;

/// Values over time, in channels named like the members of a pose: "bone:NAME",
/// "material:NAME:channel:PARAMETER", "camera:NAME:fov". Shared by all objects of a model and only read once
/// it is loaded, from any thread.
class Anim : public Inv::NamedResource, public PoolObject<GetAnimStaticPool>
{
public:
    /// What a channel map can number.
    static constexpr uint32_t MaxChannels = 32767;

    Anim() = default;
    Anim(const Anim&) = delete;
    Anim& operator=(const Anim&) = delete;

    /// The name as the model's table of events knows it; INVALID without one.
    dca::Key GetNameKey() const { return mNameKey; }
    void OnSetName(const char* name) override;

    virtual float GetDuration() const = 0; // seconds
    virtual uint32_t GetChannelCount() const = 0;

    // INVALID and null out of range. The types are Matrix43f, float and Vector4f.
    virtual Dictionary::Key GetChannelKey(uint32_t channel) const = 0;
    virtual const RunTimeStruct::TypeInfo* GetChannelType(uint32_t channel) const = 0;

    // The value arrives holding the base value and leaves with the sample. The answer is the channel's
    // weight: 0, and the value is untouched, for a channel of another type. The context may be null.

    /// The value is what the sampler for the channel's type takes.
    virtual float Sample(uint32_t channel, float time, const AnimContext* context, void* value) const;
    virtual float SampleTransform(uint32_t channel, float time, const AnimContext* context,
                                  TransformSample& value) const;
    virtual float SampleFloat(uint32_t channel, float time, const AnimContext* context, float& value) const;
    virtual float SampleVector4(uint32_t channel, float time, const AnimContext* context,
                                Math::Vector4f& value) const;
    virtual float SampleBool(uint32_t channel, float time, const AnimContext* context, bool& value) const;

    /// Whether its samples follow the context, and so may change while its time stands still.
    virtual bool UsesContext() const { return false; }

    virtual void GetMemoryStats(MemoryStats& stats) const;

    /// Built at the first call for a layout; valid as long as the animation.
    ChannelMap GetChannelRemap(const RunTimeStruct::Layout& layout) const;

    int fileKind = 0; // where it came from, a ModelFileKind

private:
    using RemapTable = std::vector<int16_t, PoolAllocator<int16_t, GetAnimStaticPool>>;

    dca::Key mNameKey;
    mutable std::map<uint32_t, RemapTable> mRemap; // by layout id
};

/// Stands for a motion that the program computes: a name, and nothing to sample.
class ProceduralAnimStub : public Anim
{
public:
    explicit ProceduralAnimStub(const char* name) { SetName(name); }

    float GetDuration() const override { return 0; }
    uint32_t GetChannelCount() const override { return 0; }
    Dictionary::Key GetChannelKey(uint32_t) const override { return {}; }
    const RunTimeStruct::TypeInfo* GetChannelType(uint32_t) const override { return nullptr; }
};

/// By its exact name. Failing that, underscores stand for folder separators, one more at a time from the
/// left: "rifle_fire" finds "rifle\fire". Null when there is none.
const Anim* FindAnim(const ObjectBag& bag, const char* name);
}
