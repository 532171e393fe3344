#include "gamevis/GameSimVis.h"

#include <algorithm>

#include "gamevis/MatchCamera.h"
#include "kits/draw/Device.h"
#include "kits/fault/Fault.h"
#include "kits/script/LuaBinding.h"
#include "kits/vault/FilePath.h"
#include "renderanim/light/LightManager.h"
#include "renderanim/texture/Screenshot.h"
#include "scene/SceneList.h"
#include "scene/ScreenQuad.h"
#include "scene/SuperScreenshot.h"
#include "viz/Manager.h"

namespace
{
bool IsProper(const MathPrim::Rect2f& rect)
{
    return rect.xmax > rect.xmin && rect.ymax > rect.ymin;
}

MathPrim::Rect2f MakeRect(float x0, float x1, float y0, float y1)
{
    return x1 > x0 && y1 > y0 ? MathPrim::Rect2f(x0, x1, y0, y1) : MathPrim::Rect2f::Empty();
}

std::string GetFrameName(int movie, unsigned frame)
{
    return Fault::Format("Screen:moviecap_%02d_%05d.tga", movie, frame);
}
}

struct GameSimVis::Functions
{
    explicit Functions(GameSimVis& owner)
        : start(LuaBinding::MakeObj(*GlobalLua::GetState(), "capturemoviestart",
                                    [&owner](int flag) { owner.CaptureMovieStart(flag != 0); })),
          stop(LuaBinding::MakeObj(*GlobalLua::GetState(), "capturemoviestop",
                                   [&owner] { owner.CaptureMovieStop(); }))
    {}

    LuaBinding::Obj start, stop;
};

GameSimVis::GameSimVis(const SimTerrain& terrain) : mGroundMarks(terrain)
{
    if (GlobalLua::GetState())
    {
        mFunctions = std::make_unique<Functions>(*this);
    }
}

GameSimVis::~GameSimVis() = default;

void GameSimVis::SetViewRect(float x0, float x1, float y0, float y1)
{
    const MathPrim::Rect2f rect = MakeRect(x0, x1, y0, y1);
    if (MatchCamera* camera = MatchCamera::Get(); camera && IsProper(rect))
    {
        camera->man.SetAuxiliaryRect(rect);
    }
}

void GameSimVis::SetViewAspect(float widthByHeight)
{
    if (MatchCamera* camera = MatchCamera::Get())
    {
        camera->AdaptToWindow(widthByHeight);
    }
}

void GameSimVis::RequestOverlayRect(float x0, float x1, float y0, float y1, MathPrim::PackedColour colour)
{
    mOverlay = MakeRect(x0, x1, y0, y1);
    mOverlayColour = colour;
}

void GameSimVis::RequestGroundMark(const Math::Vector2f (&corners)[4], MathPrim::PackedColour colour)
{
    mGroundMarks.Add(corners, colour);
}

void GameSimVis::Update()
{
    if (LightManager* lights = LightManager::Instance())
    {
        lights->ProcessPendingLights();
    }
    if (SceneList* scenes = SceneList::Get())
    {
        scenes->RenderScenes();
        SuperScreenshot::CaptureWhenDue();
    }
    mGroundMarks.Clear();
    if (mIsCapturing)
    {
        ra::GrabScreenshot(GetFrameName(mMovie, mFrame).c_str(), 0, mCaptureFlag);
        ++mFrame;
    }
    if (sp::Device* device = sp::Device::Instance(); device && IsProper(mOverlay))
    {
        const FlatView flat(*device);
        DrawScreenQuad(*device, nullptr, mOverlay, mOverlayColour);
    }
    mOverlay = MathPrim::Rect2f::Empty();
}

void GameSimVis::AddAnimatorVisuals(CameraMan* camera)
{
    const Viz::Manager* manager = Viz::Manager::Get();
    if (!camera || !manager)
    {
        return;
    }
    std::vector<Viz::Object*>& watched = camera->watchedObjects;
    while (!watched.empty())
    {
        Viz::Object* object = watched.back();
        watched.pop_back();
        camera->watched.Notify(&VisualListObserver::OnVisualRemoved, *object);
    }
    for (Viz::Object* object : manager->GetObjects())
    {
        if (object->GetAnimator())
        {
            watched.push_back(object);
            camera->watched.Notify(&VisualListObserver::OnVisualAdded, *object);
        }
    }
}

void GameSimVis::CaptureMovieStart(bool flag)
{
    if (mIsCapturing)
    {
        dbTracef("CaptureMovieStart FAILED.  Already capturing a movie.");
        return;
    }
    mFrame = 0;
    mCaptureFlag = flag;
    mMovie = 0;
    while (FilePath::GetFileType(GetFrameName(mMovie, 0).c_str()) != FileNone)
    {
        ++mMovie;
    }
    mIsCapturing = true;
}
