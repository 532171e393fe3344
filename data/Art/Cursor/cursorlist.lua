-- The pointers: pictures of 32 x 32 pixels beside this file, and the pixel that points.
cursorlist = {
    { TGAName = "default", XHotspot = 1, YHotspot = 1 },
    { TGAName = "loading", XHotspot = 16, YHotspot = 16 },
    { TGAName = "attack", XHotspot = 16, YHotspot = 16 },
}
