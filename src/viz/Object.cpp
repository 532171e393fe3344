#include "viz/Object.h"

#include "kits/calc/Camera.h"
#include "kits/calc/Geometry.h"
#include "kits/calc/Vector.h"

namespace Viz
{
Object::Object(int index) : index(index), box{{0, 0, 0}, {0, 0, 0}} {}
Object::~Object() = default;

void Object::Init() {}
void Object::Refresh() {}
void Object::Update(float) {}
void Object::UpdatePose() {}
void Object::UpdatePhysics(float) {}
void Object::UpdateTransform() {}
void Object::UpdateMarkers() {}
void Object::Render(const View&) {}
void Object::OnEnterView() {}
void Object::OnLeaveView() {}
void Object::NotifyDeletion() {}
void Object::SetTransform(const Math::Matrix43f&) {}
void Object::DebugPrint(const MathPrim::BoundingBox&, float, float) {}
void Object::SetRainSplashes(ra::RainSplashesIntersectionInterface*) {}

MathPrim::OBBf Object::GetShape() const
{
    return {(box.min + box.max) * 0.5f, (box.max - box.min) * 0.5f, Math::Identity3};
}

void Object::FetchForDraw(int) const {}
void Object::FetchForUpdate(uint8_t, int) const {}

void Object::RenderCaster(const View& view)
{
    Render(view);
}

bool Object::IsInFrustum(const MathPrim::Frustum& frustum) const
{
    return frustum.IntersectsBox5(box);
}

bool Object::TestPoint(const MathPrim::Spheref& place) const
{
    return MathPrim::IntersectSphereBox(place, box);
}

bool Object::IntersectRayDistance(const MathPrim::Segmentf& segment, float& distance, bool) const
{
    float share = 0;
    if (!MathPrim::IntersectSegmentBox(box, segment, share))
    {
        return false;
    }
    distance = share * Math::Length(segment.direction);
    return true;
}

const char* Object::GetName() const
{
    return nullptr;
}

int Object::GetLayer(int) const
{
    return 0;
}

const Math::Matrix43f& Object::GetTransform() const
{
    return Math::Identity43;
}

void Object::SetIndex(int newIndex)
{
    index = newIndex;
}

void Object::UpdateViewDistance(const Math::Vector3f& eye, const Math::Vector3f& direction)
{
    constexpr float limit = 20000;
    const float depth = Math::Dot((box.min + box.max) * 0.5f - eye, direction);
    viewDistance = depth > -limit && depth < limit ? depth : 1;
}

void Object::UpdateLod(float distance)
{
    lodDistance = distance;
}
}
