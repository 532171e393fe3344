#pragma once

#include <cstdint>

// The physics of the visuals: its world, its quality, which follows the setting "Physics", and its step,
// which is taken once a frame with the view manager's clock. Main thread.

/// With the view manager there, before it has objects.
void VisualPhysics_Start();

/// Before the view manager goes: the parts that have broken off, and the step.
void VisualPhysics_LeaveViews();

/// After it has gone. Both are harmless without a start.
void VisualPhysics_Stop();

inline constexpr uint32_t NoPhysicsSpecLevel = 4;

/// 0 to 3, or NoPhysicsSpecLevel while there is no physics.
uint32_t GetPhysicsSpecLevel();

/// The match began at level 0, and stays there: it has no ground, no contacts and no effects with bodies.
bool IsPhysicsOffBySpec();

/// Multiplies the steps a second that the level asks for; until the level changes. Harmless without physics.
void ScalePhysicsStepRate(float factor);

/// Lets things break off. Nothing does until the world of a match has been loaded.
void SyncOrphans();

/// A line in the log with the limits in force.
void TracePhysicsSpec();
