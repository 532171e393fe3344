#pragma once

/// What the application itself does while a match loads: sounds, and the developers' view into its scripts.
namespace MatchSteps
{
void Register();
}
