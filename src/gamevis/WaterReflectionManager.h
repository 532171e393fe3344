#pragma once

class GEWorld;

/// From now on the water of a world moves with its wind, frame by frame, and knows where on the screen its
/// reflections are. Always true: a world may have no water, and a machine nothing to draw it on.
bool WaterReflectionManagerSetup(GEWorld& world);
void WaterReflectionManagerDestroy();
