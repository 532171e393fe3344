#include "scene/UnitBoxes.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "kits/calc/Geometry.h"
#include "kits/calc/Vector.h"
#include "kits/draw/Device.h"
#include "kits/world/World.h"
#include "renderanim/PlayerColours.h"
#include "scene/GameView.h"
#include "scene/LitSurface.h"
#include "viz/Manager.h"
#include "viz/View.h"

namespace
{
constexpr MathPrim::PackedColour NeutralColour = 0xFF9A958A;

class BoxAnimator;

class UnitBox : public Viz::Object
{
public:
    UnitBox(const char* name, int index, const Math::Matrix43f& transform)
        : Object(index), mName(name), mShown(transform), mFrom(transform), mTo(transform)
    {}

    ~UnitBox() override;

    void Init() override
    {
        Viz::Record& record = Viz::Manager::Get()->GetRecord(index);
        record.renderMask = Viz::Record::InWorld | Viz::Record::InShadows | Viz::Record::InReflections;
        record.latent = true; // it walks on where nobody looks
        record.occludes = true;
        record.depth = 0;
        UpdateBounds();
    }

    void Update(float seconds) override
    {
        if (mLeft > 0)
        {
            mLeft = std::max(mLeft - seconds, 0.0f);
            const float done = 1 - mLeft / mDuration;
            for (int i = 0; i < 4; ++i)
            {
                mShown.row[i] = mFrom.row[i] + (mTo.row[i] - mFrom.row[i]) * done;
            }
            Matrix43::Orthonormalize(mShown);
        }
        const float height = mIsDead ? 0.15f : 1.0f;
        mHeight += std::clamp(height - mHeight, -2 * seconds, 2 * seconds);
        UpdateBounds();
    }

    void Render(const Viz::View& view) override;
    const char* GetName() const override { return mName.c_str(); }
    const Math::Matrix43f& GetTransform() const override { return mShown; }
    void SetTransform(const Math::Matrix43f& transform) override { MoveTo(transform, 0); }
    EntityAnimator* GetAnimator() override;

    bool IntersectRayDistance(const MathPrim::Segmentf& segment, float& distance, bool precise) const override
    {
        if (!precise)
        {
            return Object::IntersectRayDistance(segment, distance, false);
        }
        Math::Vector3f hit;
        if (!MathPrim::IntersectRayBox(GetShape(), {segment.origin, segment.direction}, hit))
        {
            return false;
        }
        distance = Math::Length(hit - segment.origin);
        return distance <= Math::Length(segment.direction);
    }

    void MoveTo(const Math::Matrix43f& transform, float seconds)
    {
        mFrom = seconds > 0 ? mShown : transform;
        mTo = transform;
        mDuration = mLeft = seconds;
        if (seconds <= 0)
        {
            mShown = transform;
            UpdateBounds();
        }
    }

    /// Stands on its place.
    MathPrim::OBBf GetShape() const override
    {
        const Math::Vector3f half{size.x / 2, size.y / 2 * mHeight, size.z / 2};
        return {mShown.row[3] + mShown.row[1] * half.y, half, Matrix3::FromMatrix43(mShown)};
    }

    void Die() { mIsDead = true; }
    bool IsDead() const { return mIsDead; }

    Math::Vector3f size{1, 1.8f, 1};
    MathPrim::PackedColour colour = NeutralColour;
    BoxAnimator* animator = nullptr;

private:
    void UpdateBounds()
    {
        const MathPrim::OBBf shape = GetShape();
        const auto reach = [&shape](float Math::Vector3f::*axis) {
            return std::fabs(shape.axes.row[0].*axis) * shape.half.x +
                   std::fabs(shape.axes.row[1].*axis) * shape.half.y +
                   std::fabs(shape.axes.row[2].*axis) * shape.half.z;
        };
        const Math::Vector3f half{reach(&Math::Vector3f::x), reach(&Math::Vector3f::y),
                                  reach(&Math::Vector3f::z)};
        box = {shape.centre - half, shape.centre + half};
        Viz::Manager::Get()->SetObjectBounds(this, box);
    }

    std::string mName;
    Math::Matrix43f mShown, mFrom, mTo;
    float mDuration = 0, mLeft = 0; // of the way
    float mHeight = 1;              // share: the dead lie low
    bool mIsDead = false;
};

/// Draws all boxes of a view in one go.
class BoxBatch
{
public:
    BoxBatch() : mSurface("unit_box", {{0, 0, 0}, 1000})
    {
        sp::Device& device = *sp::Device::Instance();
        sp::VertexSet::ComponentList corner;
        corner.Add(sp::ComponentPosition, sp::TypeFloat3);
        corner.Add(sp::ComponentNormal, sp::TypeFloat3);
        mCube.reset(device.CreateVertexSet());
        mCube->Create(corner, sp::UsageStatic, 24);
        mIndices.reset(device.CreateIndexSet());
        mIndices->Create(sp::UsageStatic, 36);
        FillCube();

        sp::VertexSet::ComponentList instance;
        for (int i = 14; i <= 18; ++i)
        {
            instance.Add(sp::VertexComponent(i), sp::TypeFloat4);
        }
        mInstances.reset(device.CreateVertexSet());
        mInstances->Create(instance, sp::UsageDynamic, 256);
    }

    void Draw(const Viz::View& view)
    {
        mBoxes.clear();
        for (Viz::Object* object : view.GetVisibleObjects())
        {
            if (const auto* box = dynamic_cast<const UnitBox*>(object))
            {
                mBoxes.push_back(box);
            }
        }
        const int count = int(mBoxes.size());
        if (count > mInstances->GetCapacity())
        {
            mInstances->SetSizeNonDestructive(count * 2);
        }
        mInstances->SetVertexCount(count);
        auto* row = static_cast<Math::Vector4f*>(mInstances->Lock(sp::LockWrite));
        const auto write = [&row](const Math::Vector3f& v) { *row++ = {v.x, v.y, v.z, 0}; };
        for (const UnitBox* box : mBoxes)
        {
            const MathPrim::OBBf shape = box->GetShape();
            write(shape.axes.row[0] * shape.half.x);
            write(shape.axes.row[1] * shape.half.y);
            write(shape.axes.row[2] * shape.half.z);
            write(shape.centre);
            const MathPrim::Colour colour = MathPrim::Colour::FromPackedARGB(box->colour);
            const float life = box->IsDead() ? 0.4f : 1.0f;
            *row++ = {colour.r * life, colour.g * life, colour.b * life, 1};
        }
        mInstances->Unlock();
        mSurface.Draw(*mCube, *mIndices, mInstances.get());
    }

private:
    void FillCube()
    {
        auto* vertex = static_cast<Math::Vector3f*>(mCube->Lock(sp::LockWrite));
        uint16_t* index = mIndices->Lock(sp::LockWrite);
        for (int face = 0; face < 6; ++face)
        {
            const int axis = face / 2;
            const float side = face % 2 ? 1.0f : -1.0f;
            for (int corner = 0; corner < 4; ++corner)
            {
                float place[3], normal[3] = {};
                place[axis] = normal[axis] = side;
                place[(axis + 1) % 3] = corner & 1 ? 1.0f : -1.0f;
                place[(axis + 2) % 3] = corner & 2 ? 1.0f : -1.0f;
                *vertex++ = {place[0], place[1], place[2]};
                *vertex++ = {normal[0], normal[1], normal[2]};
            }
            for (const int corner : {0, 1, 2, 2, 1, 3})
            {
                *index++ = uint16_t(face * 4 + corner);
            }
        }
        mIndices->Unlock();
        mCube->Unlock();
    }

    LitSurface mSurface;
    std::unique_ptr<sp::VertexSet> mCube, mInstances;
    std::unique_ptr<sp::IndexSet> mIndices;
    std::vector<const UnitBox*> mBoxes;
};

class UnitBoxFactory : public Viz::Factory
{
public:
    Viz::Object* CreateObject(const char* name, int index, int, const Math::Matrix43f& transform) override
    {
        return new UnitBox(name, index, transform);
    }
    Viz::Object* CloneObject(Viz::Object& source, int index) override
    {
        const auto& original = static_cast<const UnitBox&>(source);
        auto* copy = new UnitBox(original.GetName(), index, original.GetTransform());
        copy->size = original.size;
        copy->colour = original.colour;
        return copy;
    }
    void DestroyObject(Viz::Object* object) override { delete object; }

    /// The first box that a view draws draws them all.
    void Draw(const UnitBox& box, const Viz::View& view)
    {
        const std::vector<Viz::Object*>& objects = view.GetVisibleObjects();
        const auto isBox = [](const Viz::Object* object) {
            return dynamic_cast<const UnitBox*>(object) != nullptr;
        };
        if (*std::find_if(objects.begin(), objects.end(), isBox) != &box)
        {
            return;
        }
        if (!mBatch)
        {
            mBatch = std::make_unique<BoxBatch>();
        }
        mBatch->Draw(view);
    }

private:
    std::unique_ptr<BoxBatch> mBatch;
};

void UnitBox::Render(const Viz::View& view)
{
    if (sp::Device::Instance())
    {
        static_cast<UnitBoxFactory*>(Viz::Manager::Get()->GetRecord(index).factory)->Draw(*this, view);
    }
}

/// The simulation's hold on a box. The box may go first, when the view manager is shut down.
class BoxAnimator : public EntityAnimator
{
public:
    explicit BoxAnimator(UnitBox& shown) : box(&shown), mName(shown.GetName()) { shown.animator = this; }
    ~BoxAnimator() override
    {
        if (box)
        {
            box->animator = nullptr;
            Viz::Manager::Get()->DestroyObject(box);
        }
    }

    void SetVisible(bool isVisible) override
    {
        mIsVisible = isVisible;
        if (box)
        {
            Viz::Manager::Get()->SetObjectVisible(box, isVisible);
        }
    }
    bool IsVisible() const override { return mIsVisible; }
    void SetVisualSaved(bool) override {}
    const char* GetVisualName() const override { return mName.c_str(); }
    void SetMotionScale(float) override {}
    void Reserved() override {}
    void SetTransform(const Math::Matrix43f* transform, bool interpolate, float duration) override
    {
        if (box)
        {
            box->MoveTo(*transform, interpolate ? duration * World::FrameSeconds : 0);
        }
    }
    bool GetTransform(Math::Matrix43f& out) const override
    {
        out = box ? box->GetTransform() : Math::Identity43;
        return box != nullptr;
    }
    void SetEvent(dca::Key event) override
    {
        static const dca::Key death = dca::GetKey("Death");
        if (box && event == death)
        {
            box->Die();
        }
    }
    void SetState(dca::Key, dca::Key, float) override {}
    void SetVariable(dca::Key, float, bool) override {}
    void SetUpdatesEnabled(bool) override {}
    int StartAction(dca::Key, uint8_t, float, const Math::Matrix43f*, bool) override { return 0; }
    void StopAction(int) override {}
    void SetActionParameter(dca::Key, dca::Key) override {}
    void SetTargetVisual(dca::Key, EntityAnimator*) override {}
    void SetTargetTransform(dca::Key, const Math::Matrix43f*) override {}
    void SetMaterial(int) override {}

    UnitBox* box;

private:
    std::string mName;
    bool mIsVisible = true;
};

UnitBox::~UnitBox()
{
    if (animator)
    {
        animator->box = nullptr;
    }
}

EntityAnimator* UnitBox::GetAnimator()
{
    return animator;
}
}

UnitBoxes::UnitBoxes()
{
    if (Viz::Manager* manager = Viz::Manager::Get())
    {
        manager->RegisterFactory(new UnitBoxFactory, "art\\models");
        manager->AddObserver(this);
    }
}

EntityAnimator* UnitBoxes::CreateAnimator(const char* name, const Math::Matrix43f& transform, int flag)
{
    Viz::Manager* manager = Viz::Manager::Get();
    auto* box = manager ? dynamic_cast<UnitBox*>(manager->CreateObject(name, transform, flag)) : nullptr;
    return box ? new BoxAnimator(*box) : nullptr;
}

EntityAnimator* UnitBoxes::CloneAnimator(EntityAnimator* animator)
{
    Math::Matrix43f transform;
    return animator && animator->GetTransform(transform)
               ? CreateAnimator(animator->GetVisualName(), transform, 0)
               : nullptr;
}

EntityAnimator* UnitBoxes::LoadAnimator(Chunky&, const char* name, const Math::Matrix43f* transform)
{
    return CreateAnimator(name, transform ? *transform : Math::Identity43, 0);
}

void UnitBoxes::DestroyAnimator(EntityAnimator* animator)
{
    if (animator)
    {
        animator->Notify(&IEntityAnimatorObserver::OnAnimatorGone, animator);
        delete animator;
    }
}

void UnitBoxes::Update(float)
{
    World* world = World::Current();
    if (!world)
    {
        return;
    }
    for (const Entity* entity : world->GetEntities())
    {
        const auto* animator = dynamic_cast<const BoxAnimator*>(entity->GetAnimator());
        if (!animator || !animator->box)
        {
            continue;
        }
        UnitBox& box = *animator->box;
        const float width = std::max(entity->GetRadius() * 1.6f, 0.5f);
        box.size = {width, std::max(width * 0.7f, 1.8f), width};
        const Player* owner = entity->GetOwner();
        const auto colour = owner ? ra::FindPlayerColour(owner->GetID()) : std::nullopt;
        box.colour = colour && GameView::teamColour ? colour->colour : NeutralColour;
    }
}
