#pragma once

#include "nis/clips/CommandContext.h"
#include "nis/playback/PlayerParts.h"
#include "nis/playback/StreamKind.h"

namespace NIS
{
/// A model that belongs to the cinematic alone. It is animated seen or unseen, since it may hold a camera.
struct AnimationStreamInfo final : InfoOf<AnimationStreamInfo>
{
    static constexpr const char* KindName = "Animation";
    static constexpr bool IsPlaced = true;
    enum : uint32_t
    {
        Transform,
        Commands,
        ChannelCount
    };

    AnimationStreamInfo();
    bool GetParameter(const char* name, std::string& text) const override;
    bool SetParameter(const char* name, const char* text) override;

    uint32_t value = 0; // kept for tools
    std::string blueprint;
};

using AnimationStream = StreamOf<AnimationStreamInfo>;

class AnimationInstance final : public InstanceOf<AnimationStreamInfo>
{
public:
    using InstanceOf::InstanceOf;

    /// The visual goes.
    void Reset() override;

    VisualId visual = 0;
    float playedUntil = -1; // the next commands lie after this time
};

class AnimationStreamFactory final : public FactoryOf<AnimationStreamInfo, AnimationInstance>
{
public:
    std::unique_ptr<Stream> Load(Chunky& in) const override;

private:
    void Write(Chunky& out, const AnimationStream& stream) const override;
};

class AnimationExecutor final : public StreamExecutor, public ModelCameraSource
{
public:
    AnimationExecutor(AnimatorDispatch& dispatch, Player& player) : mCommands(dispatch), mPlayer(player) {}

    void Stop() override { mCommands.ForgetActions(); }
    void UpdateTransform(float time, StreamInstance& instance, bool isAtOnce) override;
    void SetTime(float time, StreamInstance& instance) override;
    void Update(const Step& step, StreamInstance& instance) override;
    void SkipToEnd(float, float to, StreamInstance& instance) override { DoAtEnd(to, instance); }
    void DoAtEnd(float, StreamInstance& instance) override;

    bool FindModelCamera(float time, const std::string& name, MathPrim::Camera& camera) override;

private:
    void CreateVisual(AnimationInstance& instance, const Math::Matrix43f& transform);
    void PlayStep(AnimationInstance& instance, float to);
    void ForceUpdate(const AnimationInstance& instance) const;

    CommandContext mCommands;
    Player& mPlayer;
};
}
