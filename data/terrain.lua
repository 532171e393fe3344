-- Sizes of the textures that the ground is painted into, for each value of the setting "textureDetail". The four
-- pieces of ground that matter most share the primary one, the others the secondary one.
Compositor = {
    { primary = { 2048, 2048 }, secondary = { 2048, 2048 } },
    { primary = { 2048, 2048 }, secondary = { 2048, 1024 } },
    { primary = { 1024, 1024 }, secondary = { 1024, 1024 } },
    { primary = { 512, 512 }, secondary = { 512, 512 } },
    { primary = { 128, 128 }, secondary = { 128, 128 } },
}
