#pragma once

#include "fx/data/FXCollisionSurface.h"
#include "fx/data/FXEnvironment.h"
#include "fx/data/Reflection.h"

/// Moves particles by gravity, wind and drag, and lets them hit the ground. It keeps nothing of any one of
/// them.
class FXSimpleEnvironment : public FXClass<FXSimpleEnvironment, FXEnvironment>
{
public:
    static constexpr const char* ClassName = "FXSimpleEnvironment";
    static void Describe(Members& members);

    /// Only free particles collide.
    enum class Position : int8_t
    {
        Free,
        RelativeToEmitter,  // moves and turns with it
        RelativePosition,   // its place does, not its axes
        RelativeWorldSpace, // moves with it, never turns
        Surface,            // on ground or water
        Terrain             // on the ground
    };

    enum class Orientation : int8_t
    {
        Directed, // its y axis along its way
        Fixed,
        EmitterSpawn, // as the emitter was
        Aligned,
        Interpolated, // turns towards its way, the faster it is
        Surface,
        Terrain
    };

    /// "Conform": it lies flat on what it hit.
    enum class Response : int8_t
    {
        Ignore,
        Bounce,
        Stick,
        StickConform,
        Slide,
        SlideConform,
        Die
    };

    explicit FXSimpleEnvironment(Dictionary::Key name = {}, FXBase* parent = nullptr);

    /// For sprays from before there were environments. 0 flies straight, the others fall and bounce.
    void ApplyPreset(int dynamics, float dragFactor);

    void AttachState(FXObject& object) override;
    void DetachState(FXObject& object) override;
    void PlaceObject(FXObject& object, const Math::Matrix43f& emitter, const Math::Matrix43f& spawn,
                     const Math::Vector3f& velocity) override;
    bool Step(FXObject& object, float seconds, const Math::Matrix43f& parent) override;
    void GetMemoryStats(FXMemoryStats& stats) const override;

    // Shares, at most 1.
    float gravity = 1; // of six times the earth's
    float wind = 0;
    float attraction = 0; // towards the emitter
    float drag = 0.2f;    // of the speed, lost in a tenth of a second
    float bounce = 1;     // of the speed, kept in a bounce

    bool collidesWithWater = false;
    Position position = Position::Free;
    Orientation orientation = Orientation::Directed;
    Response response = Response::Bounce;

protected:
    void ListProperties() override;

private:
    /// A particle during its step, in the frame that `position` names.
    struct Motion
    {
        FXObject& object;
        Math::Matrix43f frame;
        Math::Vector3f velocity;
    };

    void Accelerate(Motion& motion, float seconds, const Math::Matrix43f& parent) const;
    bool Move(Motion& motion, float seconds) const;
    bool Collide(Motion& motion, float seconds) const;
    bool Respond(Motion& motion, const FXCollisionSurface::Hit& hit, float secondsLeft) const;
    void Glue(Motion& motion) const;
    void Orient(Motion& motion, const Math::Vector3f& way, const Math::Matrix43f& parent) const;
    Math::Matrix43f ToWorld(const Math::Matrix43f& frame, const Math::Matrix43f& parent) const;

    bool IsSliding(const FXObject& object) const;
    bool IsStuck(const FXObject& object) const;
    FXCollisionSurface::Kind GetCollisionFlags() const;

    FXEnvironmentState mState;
};
