#pragma once

#include <optional>

#include "nis/clips/CommandContext.h"
#include "nis/playback/PlayerParts.h"
#include "nis/streams/ActorStream.h"

class CollisionSystem;

namespace NIS
{
/// Gives each actor a visual, moves and directs it, and hands over those that remain.
class ActorExecutor final : public StreamExecutor, public RemainHandler
{
public:
    /// Without `ground` actors keep the height of their paths; without `remain` none stays in the world.
    ActorExecutor(const CollisionSystem* ground, AnimatorDispatch& dispatch, Player& player,
                  std::unique_ptr<RemainInterface> remain);

    void Stop() override;
    void Start(StreamInstance& instance) override;
    void UpdateTransform(float time, StreamInstance& instance, bool isAtOnce) override;
    void SetTime(float time, StreamInstance& instance) override;
    void Update(const Step& step, StreamInstance& instance) override;
    void SkipToEnd(float from, float to, StreamInstance& instance) override;
    void StartAtEndProcess() override { mRemaining.clear(); }
    void DoAtEnd(float time, StreamInstance& instance) override;

    void ProcessRemain(std::span<const SquadRecord> squads) override;

private:
    std::optional<Math::Matrix43f> EvaluateTransform(const ActorInstance& actor, float time) const;
    bool Place(ActorInstance& actor, float time, bool interpolate);
    void Jump(ActorInstance& actor, float time, float physicsBlend);
    void RunEvents(ActorInstance& actor, float to);
    void RunSwitches(ActorInstance& actor, float to, float physicsBlend);
    void PlayCustomAnimation(ActorInstance& actor, AnimatorVisual& visual, const EventAnimation& event) const;
    VisualId FindActorVisual(uint32_t streamId) const;

    const CollisionSystem* const mGround;
    Player& mPlayer;
    CommandContext mCommands;
    const std::unique_ptr<RemainInterface> mRemain;
    std::vector<RemainInterface::EntityData> mRemaining; // from DoAtEnd to ProcessRemain
};
}
