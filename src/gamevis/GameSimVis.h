#pragma once

#include <memory>

#include "kits/pack/HostInterfaces.h"
#include "scene/GroundMarks.h"

/// The view of the world for the HUD, which decides where it stands and draws it with Update. Also films
/// it: "capturemoviestart(flag)" writes every drawn frame to a file until "capturemoviestop()".
class GameSimVis final : public SimVisInterface
{
public:
    explicit GameSimVis(const SimTerrain& terrain);
    ~GameSimVis() override;

    void SetViewRect(float x0, float x1, float y0, float y1) override;
    void SetViewAspect(float widthByHeight) override;

    /// Over the next frame only.
    void RequestOverlayRect(float x0, float x1, float y0, float y1, MathPrim::PackedColour colour) override;
    void RequestGroundMark(const Math::Vector2f (&corners)[4], MathPrim::PackedColour colour) override;
    void Update() override;

    /// Watches all units that are seen, for the HUD.
    void AddAnimatorVisuals(CameraMan* camera) override;

    // Film.
    void CaptureMovieStart(bool flag);
    void CaptureMovieStop() { mIsCapturing = false; }

private:
    struct Functions; // of the global Lua state

    std::unique_ptr<Functions> mFunctions;
    GroundMarks mGroundMarks;
    MathPrim::Rect2f mOverlay = MathPrim::Rect2f::Empty();
    MathPrim::PackedColour mOverlayColour = 0xFFFFFFFF;
    bool mIsCapturing = false, mCaptureFlag = false;
    int mMovie = 0;
    unsigned mFrame = 0;
};
