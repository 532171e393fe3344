#pragma once

class VisualDamageInterface;
class VisualPhysicsInterface;

/// Makes all that shows the simulation: the material manager, the view manager with its factories, the
/// physics, the animator factory, the dispatch with its listener, and the commands of the visuals. False, and
/// nothing is made, when any of it is there already. precache: the scars are loaded now rather than at the
/// first hit. Main thread.
bool SimVis_Setup(bool precache);

/// Takes all visuals along. The simulation must have let go of its animators. Harmless without a set-up.
void SimVis_Shutdown();

// For the mod. They live as long as the program, and act while there is a set-up.
VisualPhysicsInterface& GetVisualPhysicsInterface();
VisualDamageInterface& GetVisualDamageInterface();
