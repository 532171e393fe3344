#pragma once

/// What the ground of the maps is made of: textures with gloss and bumps, named as GroundKinds.h has them.
void MakeGrounds();
