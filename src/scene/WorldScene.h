#pragma once

#include <memory>
#include <span>

#include "kits/calc/Camera.h"
#include "scene/Scene.h"
#include "viz/View.h"

class GameView;
class RainRenderer;
class SkyRenderer;

/// The world as the player sees it: sky, objects, their shades on the ground, effects, rain.
class WorldScene : public Scene
{
public:
    /// What effects add to the frame as a whole, in this order, after all objects.
    enum Pass
    {
        DisplacementPass, // hot air
        LensFlarePass,
        PassCount
    };
    using PassFunction = void (*)(const Viz::View& view);

    /// Null takes it out. Holds for all matches.
    static void SetPass(Pass pass, PassFunction function);

    explicit WorldScene(GameView& owner);
    ~WorldScene() override;

    void Prepare(float seconds) override;
    void Render() override;

    /// The same objects from another camera, which looks at a part of what they were found for.
    void Render(const MathPrim::Camera& camera);

    /// What was drawn through DebugRender, as the camera of the last frame sees it. Flat things keep the
    /// whole screen.
    void DisplayDebugDrawing() const;

    const Viz::View& GetView() const { return mView; }

    /// The one that the next Prepare will look through.
    const MathPrim::Camera& ChooseCamera() const;

    /// A camera that a cinematic has lent.
    struct ViewPart
    {
        MathPrim::Camera camera;
        bool useOwn = false;
    } view;

    /// The game's own camera, unless it is to stand still.
    struct GamePart
    {
        void SetViewState(const MathPrim::Camera& camera) { state = camera; }

        MathPrim::Camera state;
        bool followGameCamera = true;
    } game;

private:
    void DrawObjects(std::span<Viz::Object* const> objects);
    void DrawScars(std::span<Viz::Object* const> objects);
    void DrawRain();

    GameView& mOwner;
    Viz::View mView;
    std::unique_ptr<SkyRenderer> mSky;
    std::unique_ptr<RainRenderer> mRain;
};
