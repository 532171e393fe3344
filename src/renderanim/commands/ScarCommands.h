#pragma once

#include "renderanim/scars/ScarRecord.h"

namespace dca
{
class CommandParameters;
}

namespace ra
{
class RenderModelInstance;

/// OS_CreateLocalScar and OS_ClearScars. False without a database of commands.
bool ObjectScarCommands_Register();
void ObjectScarCommands_Unregister();

/// The type and the projection, which all commands that make scars have as their parameters 2 to 7 and one
/// further.
ObjectScar::Request ReadScarParameters(const dca::CommandParameters& parameters, unsigned projBackfaceIndex);

/// A scar of that radius around the marker, pushed in towards the model's origin. The marker is in the
/// model's space; `world` is where the instance stands. Nothing happens to an instance that takes no scars.
void AddScarAtMarker(RenderModelInstance& instance, ObjectScar::Request request,
                     const Math::Matrix43f& marker, const Math::Matrix43f& world, float radius);

namespace ObjectScar
{
/// The manager and the two commands.
bool Setup();
void Shutdown();
}
}
