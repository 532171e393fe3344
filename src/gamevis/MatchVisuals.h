#pragma once

/// Gives matches their visuals: what they load for them, the camera, and the view that the HUD draws. Called
/// once at the start of the program; without it matches run unseen.
namespace MatchVisuals
{
void Register();
}
