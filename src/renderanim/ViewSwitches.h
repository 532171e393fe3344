#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>

/// What cinematics and developers change about the shadows.
struct ShadowSettings
{
    struct Range
    {
        bool override = false;
        float start = 0, end = 0; // distance from the eye
    };

    static ShadowSettings& Get(); // those of the ViewSwitches

    Range nearMap, farMap; // the near one, sharp for close-ups, exists only while it is overridden
    float cubeDepthBias = -1, cubeNormalBias = -1; // of shadows around point lights; -1: as usual

    // For developers.
    bool isOff = false;
    uint32_t resolution = 0; // side of the shadow map; 0: as the player's choice has it
};

/// What scripts and developers change in how a match is drawn. The match's end makes all of it anew. Written
/// by the main thread between frames.
struct ViewSwitches
{
    /// A texture that developers want to see on the screen. Places and sizes are shares of the screen.
    struct Overlay
    {
        float x, y = 0.03f, size = 0.3f;
        bool isShown = false;
    };

    static ViewSwitches& Get()
    {
        static ViewSwitches switches;
        return switches;
    }

    template<bool ViewSwitches::*Switch> static void Flip() { Get().*Switch = !(Get().*Switch); }

    ShadowSettings shadowMaps;

    // RenderConfig tells the device of them.
    uint32_t shrubsDetail = 1;    // 0: models without relief, 1: with it
    uint32_t shadowFiltering = 1; // of their edges. 0: one sample, 1: four
    uint32_t reflectionLevel = 1; // on water. 1: in half the fineness of the screen, 2: as fine as that

    // What effects and ground ask before they draw such things.
    bool ambientEffects = true, designerSplats = false;

    // For developers. The first of a pair is for objects, the second for the ground.
    bool wireframe[2] = {}, overdraw[2] = {};
    bool occluderBoxes = false;
    std::set<std::string> sceneTimes; // the scenes whose times are shown as graphs
    bool teamColours = true;          // off, models keep the colours of their files
    bool bigHeads = false;
    bool mergedMeshesMaySplit = false,
         mergedMeshesSplit = false; // drawn part by part where that may pay, or always
    Overlay shadows{.x = 0.03f}, reflections{.x = 0.36f};
    bool scars = true; // the marks of hits
    bool scarCollection = true, scarCollectionReports = false;

    bool parallelUpdate = false; // of what is drawn
    bool objectLod = true;       // what is far away looks simpler
    bool cullSpheres = false;    // around animators, unless the next one is off
    bool animatorSpheres = true;
    bool effectBounds = false;
    bool vehicleSprings = false;      // and hulls
    bool tightWaterBounds = true;     // off: only the water's height is found, wherever one looks
    bool wantsGroundTextures = false; // as files, once
    std::map<std::string, bool, std::less<>> ground; // by the names that Dirt::DebugSwitches knows

    // Of the world, by themselves.
    uint32_t screenshotInterval = 0;   // milliseconds; 0: none are taken
    bool savesEachScreenshot = false;  // otherwise each takes the place of the one before
    uint32_t superScreenshotTiles = 4; // along each side
};

inline ShadowSettings& ShadowSettings::Get()
{
    return ViewSwitches::Get().shadowMaps;
}
