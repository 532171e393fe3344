#pragma once

#include <array>

#include "fx/data/FXHandle.h"
#include "nis/playback/StreamKind.h"

namespace NIS
{
/// One type of effect, started at the stream's place by each of its triggers.
struct EffectStreamInfo final : InfoOf<EffectStreamInfo>
{
    static constexpr const char* KindName = "Effect";
    static constexpr bool IsPlaced = true;
    enum : uint32_t
    {
        Transform,
        Triggers,
        Visibility,
        ChannelCount
    };

    EffectStreamInfo();
    bool GetParameter(const char* name, std::string& value) const override;
    bool SetParameter(const char* name, const char* value) override;
    bool IsValid() const override;

    std::string fxName;
};

using EffectStream = StreamOf<EffectStreamInfo>;

class EffectInstance final : public InstanceOf<EffectStreamInfo>
{
public:
    struct Slot
    {
        FXHandle effect;
        bool follows = true;
    };

    using InstanceOf::InstanceOf;

    /// The effects end in their own time.
    void Reset() override;

    /// The one that had the slot is told to stop. Nothing for a slot that isn't there.
    void SetSlotEffect(size_t slot, const FXHandle& effect, bool follows);

    std::array<Slot, 8> slots;
};

class EffectStreamFactory final : public FactoryOf<EffectStreamInfo, EffectInstance>
{
public:
    std::unique_ptr<Stream> Load(Chunky& in) const override;

private:
    void Write(Chunky& out, const EffectStream& stream) const override;
};

class EffectExecutor final : public StreamExecutor
{
public:
    /// orphanAtEnd: effects die away after the end. A skip removes them at once in any case.
    explicit EffectExecutor(bool orphanAtEnd) : mOrphanAtEnd(orphanAtEnd) {}

    void UpdateTransform(float time, StreamInstance& instance, bool) override;
    void SetTime(float time, StreamInstance& instance) override { UpdateTransform(time, instance, false); }
    void Update(const Step& step, StreamInstance& instance) override;
    void SkipToEnd(float, float, StreamInstance& instance) override;
    void DoAtEnd(float, StreamInstance& instance) override;

private:
    const bool mOrphanAtEnd;
};
}
