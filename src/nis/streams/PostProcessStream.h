#pragma once

#include "nis/playback/StreamKind.h"

namespace NIS
{
/// How brown the frame is, from 0 to 1.
struct PostProcessStreamInfo final : InfoOf<PostProcessStreamInfo>
{
    static constexpr const char* KindName = "PostProcess";
    static constexpr bool IsPlaced = false;
    static constexpr uint32_t Sepia = 0;

    PostProcessStreamInfo();
    const char* GetName() const override { return "Post Process"; }
};

using PostProcessStream = StreamOf<PostProcessStreamInfo>;

class PostProcessInstance final : public InstanceOf<PostProcessStreamInfo>
{
public:
    using InstanceOf::InstanceOf;

    /// The frame has its own colours again.
    void Reset() override;
};

class PostProcessStreamFactory final : public FactoryOf<PostProcessStreamInfo, PostProcessInstance>
{
public:
    std::unique_ptr<Stream> Load(Chunky& in) const override;

private:
    void Write(Chunky& out, const PostProcessStream& stream) const override;
};

class PostProcessExecutor final : public StreamExecutor
{
public:
    void SetTime(float time, StreamInstance& instance) override;
    void Update(const Step& step, StreamInstance& instance) override { SetTime(step.toTime, instance); }
};
}
