#pragma once

/// Gives matches their picture: what they load for it, the camera, and the view that the HUD draws. Called
/// once at the start of the program; without it matches run unseen.
namespace MatchPicture
{
void Register();
}
