#pragma once

/// Joins the effects to every match: their textures, their place among the objects of the views, the ground
/// that they bounce on, the wind and the sun.
namespace MatchEffects
{
/// Adds to the load steps, after the views have added theirs.
void Register();
}
