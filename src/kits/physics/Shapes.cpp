#include "kits/physics/Shapes.h"

#include <algorithm>

#include "kits/calc/Vector.h"
#include "kits/physics/Internal.h"

namespace PhysKit
{
namespace
{
/// Stands for a height field in Bullet, which never gets to see a triangle of it.
class GroundShape final : public btConcaveShape
{
public:
    explicit GroundShape(const HeightFieldSize& grid)
        : mMin(0, grid.minHeight, 0), mMax(float(grid.xSamples - 1) * grid.scale.x, grid.maxHeight,
                                           float(grid.zSamples - 1) * grid.scale.z)
    {
        m_shapeType = CUSTOM_CONCAVE_SHAPE_TYPE;
    }

    void getAabb(const btTransform& place, btVector3& min, btVector3& max) const override
    {
        btTransformAabb(mMin, mMax, 0, place, min, max);
    }
    void processAllTriangles(btTriangleCallback*, const btVector3&, const btVector3&) const override {}
    void setLocalScaling(const btVector3&) override {}
    const btVector3& getLocalScaling() const override { return mScaling; }
    void calculateLocalInertia(btScalar, btVector3& inertia) const override { inertia.setZero(); }
    const char* getName() const override { return "Ground"; }

private:
    btVector3 mMin, mMax, mScaling{1, 1, 1};
};

void SetConvex(ShapeData& data, ShapeData::Kind kind, btConvexShape* shape,
               const btTransform& place = btTransform::getIdentity())
{
    data.kind = kind;
    data.convex.shape.reset(shape);
    shape->setUserPointer(&data.convex);
    data.pieces = {{shape, place}};
}

/// Lays the y axis from one end to the other.
btTransform PlaceBetween(const Math::Vector3f& end0, const Math::Vector3f& end1)
{
    const btVector3 axis = ToBullet(end1 - end0);
    const btQuaternion turn =
        axis.length2() > 1e-12f ? shortestArcQuat({0, 1, 0}, axis.normalized()) : btQuaternion::getIdentity();
    return btTransform(turn, ToBullet((end0 + end1) * 0.5f));
}
}

Shape::Shape() : mData(std::make_unique<ShapeData>())
{
    RouteBulletMemory();
}

Shape::~Shape() = default;

MathPrim::BoundingBox Shape::GetBox(const Pose& pose) const
{
    MathPrim::BoundingBox box = MathPrim::BoundingBox::Empty();
    for (const ShapeData::Piece& piece : mData->pieces)
    {
        btVector3 min, max;
        piece.shape->getAabb(ToBullet(pose) * piece.place, min, max);
        box.Merge({FromBullet(min), FromBullet(max)});
    }
    return box;
}

CapsuleShape::CapsuleShape(const Math::Vector3f& end0, const Math::Vector3f& end1, float radius)
{
    ShapeData& data = GetData();
    const float length = Math::Length(end1 - end0);
    data.points = {end0, end1};
    data.radius = radius;
    data.convex.feet = {{{0, -length / 2, 0}, radius}, {{0, length / 2, 0}, radius}};
    SetConvex(data, ShapeData::Capsule, new btCapsuleShape(radius, length), PlaceBetween(end0, end1));
}

CylinderShape::CylinderShape(const Math::Vector3f& end0, const Math::Vector3f& end1, float radius)
{
    constexpr int feetOnRim = 8;
    ShapeData& data = GetData();
    const float half = Math::Length(end1 - end0) / 2;
    data.points = {end0, end1};
    data.radius = radius;
    for (int i = 0; i < feetOnRim; ++i)
    {
        const float angle = Math::TwoPi * float(i) / feetOnRim;
        for (const float y : {-half, half})
        {
            data.convex.feet.push_back({{radius * std::cos(angle), y, radius * std::sin(angle)}, 0});
        }
    }
    SetConvex(data, ShapeData::Cylinder, new btCylinderShape({radius, half, radius}),
              PlaceBetween(end0, end1));
}

HullShape::HullShape(const Math::Vector3f* points, int count)
{
    constexpr float margin = 0.01f; // lies outside the points
    ShapeData& data = GetData();
    data.points.assign(points, points + count);
    for (const Math::Vector3f& point : data.points)
    {
        data.convex.feet.push_back({point, 0});
    }
    auto* hull = new btConvexHullShape(&points->x, count, sizeof *points);
    hull->setMargin(margin);
    hull->recalcLocalAabb();
    SetConvex(data, ShapeData::Hull, hull);
}

CompoundShape::CompoundShape()
{
    GetData().kind = ShapeData::Compound;
}

void CompoundShape::AddChild(Shape* child, const Pose& pose, uint32_t collisionFilterInfo)
{
    GetData().children.push_back({child, pose, collisionFilterInfo});
    for (const ShapeData::Piece& piece : child->GetData().pieces)
    {
        GetData().pieces.push_back({piece.shape, ToBullet(pose) * piece.place});
    }
}

uint32_t CompoundShape::GetFilterInfo(int child) const
{
    const std::vector<ShapeData::Child>& children = GetData().children;
    return size_t(child) < children.size() ? children[size_t(child)].filterInfo : 0;
}

Solid::Solid(const BodySetup& setup) : source(setup.shape)
{
    constexpr Math::Vector3f unset{0, 0, 0};
    constexpr size_t piecesWorthATree = 8;
    if (!source || source->GetData().pieces.empty())
    {
        own = std::make_unique<btEmptyShape>();
        shape = own.get();
        return;
    }
    const ShapeData& data = source->GetData();
    if (data.ground)
    {
        shape = data.ground.get();
        return;
    }
    const MathPrim::BoundingBox box = source->GetBox({});
    centre = ToBullet(setup.centreOfMass == unset ? (box.min + box.max) * 0.5f : setup.centreOfMass);

    const ShapeData::Piece& first = data.pieces.front();
    if (data.pieces.size() == 1 && first.place.getBasis() == btMatrix3x3::getIdentity() &&
        first.place.getOrigin().distance2(centre) < 1e-10f)
    {
        shape = first.shape;
    }
    else
    {
        auto compound = std::make_unique<btCompoundShape>(data.pieces.size() >= piecesWorthATree,
                                                          int(data.pieces.size()));
        for (const ShapeData::Piece& piece : data.pieces)
        {
            compound->addChildShape(btTransform(piece.place.getBasis(), piece.place.getOrigin() - centre),
                                    piece.shape);
        }
        own = std::move(compound);
        shape = own.get();
    }
    inertia = ToBullet(setup.inertia);
    if (setup.inertia == unset)
    {
        shape->calculateLocalInertia(setup.mass, inertia);
    }
}
}

hkSphereShape::hkSphereShape(float radius)
{
    PhysKit::ShapeData& data = GetData();
    data.radius = radius;
    data.convex.feet = {{{0, 0, 0}, radius}};
    PhysKit::SetConvex(data, PhysKit::ShapeData::Sphere, new btSphereShape(radius));
}

hkBoxShape::hkBoxShape(const Math::Vector3f& half)
{
    PhysKit::ShapeData& data = GetData();
    data.points = {half};
    for (int i = 0; i < 8; ++i)
    {
        data.convex.feet.push_back(
            {{i & 1 ? half.x : -half.x, i & 2 ? half.y : -half.y, i & 4 ? half.z : -half.z}, 0});
    }
    PhysKit::SetConvex(data, PhysKit::ShapeData::Box, new btBoxShape(PhysKit::ToBullet(half)));
}

hkSampledHeightFieldShape::hkSampledHeightFieldShape(const PhysKit::HeightFieldSize& grid)
    : grid(grid), floatToIntScale{1 / grid.scale.x, 1 / grid.scale.y, 1 / grid.scale.z},
      floatToIntOffsetFloorCorrected{-grid.scale.x / 128, 0, -grid.scale.z / 128}
{
    PhysKit::ShapeData& data = GetData();
    data.ground = std::make_unique<PhysKit::GroundShape>(grid);
    data.ground->setUserPointer(this);
    data.pieces = {{data.ground.get(), btTransform::getIdentity()}};
}

void hkSampledHeightFieldShape::TouchSpheres(const MathPrim::Spheref* spheres, int count,
                                             PhysKit::SphereContact* out) const
{
    for (int i = 0; i < count; ++i)
    {
        const Math::Vector3f& centre = spheres[i].centre;
        const float sampleX = centre.x * floatToIntScale.x, sampleZ = centre.z * floatToIntScale.z;
        const int x = int(std::min(sampleX, float(grid.xSamples - 2))),
                  z = int(std::min(sampleZ, float(grid.zSamples - 2)));
        const float fx = sampleX - float(x), fz = sampleZ - float(z);

        // The corner of the cell at which the triangle has its right angle.
        const bool isFlipped = IsTriangleFlipped();
        const int cornerX = isFlipped ? fz < fx : fx + fz > 1, cornerZ = isFlipped ? 1 - cornerX : cornerX;
        const float riseX = GetHeight(x + 1, z + cornerZ) - GetHeight(x, z + cornerZ);
        const float riseZ = GetHeight(x + cornerX, z + 1) - GetHeight(x + cornerX, z);
        const float height = GetHeight(x + cornerX, z + cornerZ) + (fx - float(cornerX)) * riseX +
                             (fz - float(cornerZ)) * riseZ;

        out[i].normal = Math::Normalize(
            Math::Vector3f{-riseX * floatToIntScale.x, floatToIntScale.y, -riseZ * floatToIntScale.z});
        out[i].distance = (centre.y - height * grid.scale.y) * out[i].normal.y - spheres[i].radius;
    }
}
