#include "fx/FXVizObject.h"

#include "fx/FXDefaultObjectManager.h"
#include "fx/FXLog.h"
#include "fx/FXManager.h"
#include "fx/FXVizObjectManager.h"
#include "fx/render/FXRender.h"
#include "kits/calc/Geometry.h"
#include "kits/calc/Vector.h"
#include "kits/core/DebugRender.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "renderanim/ViewSwitches.h"
#include "viz/Manager.h"
#include "viz/View.h"

namespace
{
struct VizObjectBlocks
{
    struct Block
    {
        alignas(FXVizObject) unsigned char bytes[sizeof(FXVizObject)];
    };

    std::vector<std::unique_ptr<Block[]>> chunks;
    std::vector<void*> free;
    int taken = 0;
};

VizObjectBlocks& GetVizObjectBlocks()
{
    static VizObjectBlocks* blocks = new VizObjectBlocks; // objects may go at the very end
    return *blocks;
}

FXLog* FindEffectLog()
{
    return FXManager::Instance() ? FXManager::Instance()->GetLog() : nullptr;
}

/// Numbers from a file can drive an effect anywhere; the views can't take a box that is none.
bool IsSensible(const MathPrim::BoundingBox& box)
{
    constexpr float limit = 1e6f;
    return Math::LengthSquared(box.min) < limit * limit && Math::LengthSquared(box.max) < limit * limit;
}
}

void* FXVizObject::operator new(size_t bytes)
{
    constexpr size_t chunkSize = 100;
    Assert(bytes == sizeof(FXVizObject));
    VizObjectBlocks& blocks = GetVizObjectBlocks();
    if (blocks.free.empty())
    {
        blocks.chunks.push_back(std::make_unique<VizObjectBlocks::Block[]>(chunkSize));
        for (size_t i = 0; i < chunkSize; ++i)
        {
            blocks.free.push_back(&blocks.chunks.back()[i]);
        }
    }
    ++blocks.taken;
    void* block = blocks.free.back();
    blocks.free.pop_back();
    return block;
}

void FXVizObject::operator delete(void* block)
{
    --GetVizObjectBlocks().taken;
    GetVizObjectBlocks().free.push_back(block);
}

int FXVizObject::GetLiveCount()
{
    return GetVizObjectBlocks().taken;
}

FXVizObject::FXVizObject(FXVizObjectManager& manager, FXObject& effect, FXEnvironment* environment,
                         bool isAmbient)
    : Object(-1), mManager(manager), mEnvironment(environment), mEffect(&effect), mIsAmbient(isAmbient)
{
    saved = false;
    if (environment)
    {
        environment->AttachState(effect);
    }
}

FXVizObject::~FXVizObject()
{
    mManager.NotifyObjectShown(*mEffect);
    if (FXLog* log = FindEffectLog())
    {
        log->CountEnd(*mEffect);
    }
}

void FXVizObject::Init()
{
    Viz::Record& record = Viz::Manager::Get()->GetRecord(index);
    record.depth = Viz::Record::Effects;
    record.renderMask = mEffect->GetType().GetRenderPassMask();
    record.latent = true; // seen or unseen, it must come to its end, or grow
    record.notify = true;
    UpdateRecord();
}

void FXVizObject::Start()
{
    FXStepEnvironment(mEnvironment, *mEffect, 0);
    mEffect->Start();
    if (mEffect->IsFinished())
    {
        mManager.WarnOfStillbirth(mEffect->GetType());
    }
    if (mEffect->IsOver())
    {
        Viz::Manager::Get()->DestroyObject(this);
    }
    else
    {
        UpdateRecord();
    }
}

bool FXVizObject::Step(float seconds, bool isCatchUp)
{
    if (!(seconds >= 0))
    {
        return true;
    }
    FXStepEnvironment(mEnvironment, *mEffect, seconds);
    mEffect->Update(seconds, isCatchUp);
    if (FXLog* log = FindEffectLog())
    {
        log->CountUpdate(*mEffect, mIsInView);
    }
    if (mEffect->IsOver())
    {
        Viz::Manager::Get()->DestroyObject(this);
    }
    return !mEffect->IsOver();
}

void FXVizObject::Update(float seconds)
{
    if (seconds == 0)
    {
        return UpdateRecord();
    }
    constexpr float growing = 10; // until views know how far a column of smoke reaches
    mAge += seconds;
    if (mAge > growing && mEffect->GetType().IsLooping() && !mEffect->IsStopRequested())
    {
        Viz::Manager::Get()->GetRecord(index).latent = false;
    }
    const bool isMovedLater = std::exchange(mIsMovedLater, false);
    if (seconds > 0 && Step(seconds, false) && !isMovedLater)
    {
        UpdateRecord();
    }
}

void FXVizObject::UpdateRecord()
{
    constexpr Math::Vector3f half{0.5f, 0.5f, 0.5f};
    const bool hasBounds = mEffect->ComputeBounds() && IsSensible(mEffect->GetBounds());
    const Math::Vector3f& position = mEffect->GetPosition();
    const MathPrim::BoundingBox bounds =
        hasBounds ? mEffect->GetBounds() : MathPrim::BoundingBox{position - half, position + half};
    Viz::Manager& views = *Viz::Manager::Get();
    if (IsSensible(bounds))
    {
        box = bounds;
        views.SetObjectBounds(this, box);
    }
    Viz::Record& record = views.GetRecord(index);
    if (mEffect->IsVisible() && !record.visible)
    {
        record.latent = true;
        mAge = 0;
    }
    views.SetObjectVisible(this, mEffect->IsVisible());
}

void FXVizObject::Render(const Viz::View& view)
{
    const int viewClass = view.GetViewClassification();
    if (viewClass < Viz::View::World || viewClass > Viz::View::Water)
    {
        dbTimeStampedTracefAux("FXVizObject::Render: Unknown viz view classification.");
        return;
    }
    FXRender* renderer = FXRender::Instance();
    if (!renderer || (mIsAmbient && !ViewSwitches::Get().ambientEffects))
    {
        return;
    }
    mEffect->Render({view.GetCamera(), view.GetFrustum(), 1u << viewClass});
    renderer->EndBatch();
    if (viewClass != Viz::View::World)
    {
        return;
    }
    DebugPrint(box, viewDistance, mEffect->GetScale());
    if (FXLog* log = FindEffectLog())
    {
        log->CountDisplay(*mEffect);
    }
}

void FXVizObject::SetInView(bool isInView)
{
    mIsInView = isInView;
    if (const FXEnvironmentState* state = mEffect->environmentState; state && state->environment)
    {
        state->environment->SetInView(*mEffect, isInView);
    }
}

void FXVizObject::OnEnterView()
{
    SetInView(true);
    mManager.NotifyObjectShown(*mEffect);
}

void FXVizObject::OnLeaveView()
{
    SetInView(false);
    mManager.NotifyObjectHidden(*mEffect);
}

const char* FXVizObject::GetName() const
{
    return mEffect->GetType().GetRootName();
}

void FXVizObject::SetTransform(const Math::Matrix43f& transform)
{
    mEffect->SetTransform(transform);
    UpdateRecord();
}

void FXVizObject::DebugPrint(const MathPrim::BoundingBox& bounds, float a, float b)
{
    constexpr DebugRender::Colour faintBlue = 0x100000FF, white = 0xFFFFFFFF;
    if (!ViewSwitches::Get().effectBounds)
    {
        return;
    }
    const MathPrim::OBBf shape = OBB::FromMinMax(bounds.min, bounds.max);
    const std::string text = Fault::Format("%s : %f, %f", GetName(), a, b);
    DebugRender::Draw(DebugRender::MakeCube(shape, Math::Identity43, faintBlue), DebugRender::GlobalFrame);
    DebugRender::Draw(DebugRender::Text3D{shape.centre, text.c_str(), white}, DebugRender::GlobalFrame);
}

void FXVizObject::SetIndex(int newIndex)
{
    index = mEffect->index = newIndex;
}

/// By its position, which unlike the middle of its box doesn't wander: the order of drawing stays.
void FXVizObject::UpdateViewDistance(const Math::Vector3f& eye, const Math::Vector3f& direction)
{
    constexpr float limit = 20000;
    const float depth = Math::Dot(mEffect->GetPosition() - eye, direction);
    viewDistance = std::abs(depth) < limit ? depth : 1;
}
