#pragma once

#include "fx/data/FXEnvironment.h"
#include "fx/data/FXSampling.h"
#include "fx/data/FXType.h"
#include "fx/data/Reflection.h"

/// Emits effects of another type as particles, which an environment then moves. It draws nothing of its own
/// and lives on while any particle does. Curves run over one cycle of emitting.
class FXSprayType : public FXClass<FXSprayType, FXType>
{
public:
    static constexpr const char* ClassName = "FXSprayType";
    static void Describe(Members& members);

    enum class Direction : int8_t
    {
        Normal, // its y axis
        WorldUp,
        WorldDown,
        PositiveX,
        NegativeX,
        PositiveY,
        NegativeY,
        PositiveZ,
        NegativeZ
    };

    using FXClass::FXClass;

    float GetLifetime() const override { return duration; }
    bool IsLooping() const override { return loops; }
    bool UsesLighting() const override { return false; }
    FXObject* CreateObject(FXObject* parent, uint8_t lod) override;
    int GetChildCount() const override { return 1; }
    FXType* GetChild(int) const override { return particle.Get(); }
    void ApplyDefaults() override;
    void GetMemoryStats(FXMemoryStats& stats) const override;

    FXPtr<FXType> particle;
    FXPtr<FXEnvironment> environment;

    float duration = 5; // seconds
    bool loops = false;
    bool hasRandomStart = false;                // of a loop
    TimeVaryingFloat rate;                      // particles a second
    TimeVaryingFloat rateLod;                   // only stored
    Direction direction = Direction::Normal;    // of the cone
    TimeVaryingFloat deviation, innerDeviation; // its whole opening, in degrees
    FXEmitterShape shape = FXEmitterShape::Box;
    TimeVaryingVector volume;    // half the shape's size; times its scale
    bool emitsFromPoint = true;  // a particle starts on the side to which it flies
    TimeVaryingVector offset;    // in its own frame; times the sum of its scale and length
    TimeVaryingVector rotation;  // radians
    TimeVaryingFloat speed;      // of new particles
    bool scalesSpeed = false;    // by its scale
    float inheritedVelocity = 0; // share of its own that they get besides
    TimeVaryingFloat particleScale, particleLength;
    bool invertsDrawOrder = false; // the oldest is drawn last

protected:
    void ListProperties() override;

private:
    class FXSprayObj;

    // Never read from a file; see FXSimpleEnvironment::ApplyPreset.
    float mEmitterDrag = 1;
    uint8_t mParticleDynamics = 0;

    mutable bool mHasWarned = false;
};
