#include "physics/world/TerrainInit.h"

#include <bit>

#include "kits/calc/Vector.h"
#include "kits/world/SimTerrain.h"
#include "physics/world/KitEntity.h"
#include "physics/world/WorldImp.h"
#include "terrain/ground/HeightGrid.h"
#include "terrain/ground/TerrainMaterial.h"

namespace HavokPhy
{
namespace
{
using PhysKit::SphereContact;

class GroundShapeBase : public hkSampledHeightFieldShape
{
public:
    GroundShapeBase(float spacing, int xSamples, int zSamples)
        : hkSampledHeightFieldShape({{spacing, 1, spacing}, xSamples, zSamples})
    {}

    bool IsTriangleFlipped() const final { return true; }

protected:
    struct Cell
    {
        int x, z;
    };

    Cell FindCell(const Math::Vector3f& centre) const
    {
        // The sum has its last bit at 1/64, so the cell stands in the sixteen bits above the lowest six.
        const auto toCell = [](float sample) {
            return int(std::bit_cast<uint32_t>(sample + 196608.0f) >> 6 & 0xFFFF);
        };
        return {toCell((centre.x + floatToIntOffsetFloorCorrected.x) * floatToIntScale.x),
                toCell((centre.z + floatToIntOffsetFloorCorrected.z) * floatToIntScale.z)};
    }
};

class SimTerrainHeightFieldShape final : public GroundShapeBase
{
public:
    SimTerrainHeightFieldShape(const SimTerrain& terrain, float samplesPerUnit)
        : GroundShapeBase(1 / samplesPerUnit, int(terrain.GetWorldSizeX() * samplesPerUnit) + 1,
                          int(terrain.GetWorldSizeZ() * samplesPerUnit) + 1),
          mTerrain(terrain), mHalfX(float(grid.xSamples - 1) * grid.scale.x / 2),
          mHalfZ(float(grid.zSamples - 1) * grid.scale.z / 2)
    {}

    float GetHeight(int x, int z) const override
    {
        Math::Vector3f normal;
        return Sample({x, z}, normal);
    }

    void TouchSpheres(const MathPrim::Spheref* spheres, int count, SphereContact* out) const override
    {
        for (int i = 0; i < count; ++i)
        {
            out[i].distance =
                spheres[i].centre.y - Sample(FindCell(spheres[i].centre), out[i].normal) - spheres[i].radius;
        }
    }

private:
    float Sample(Cell cell, Math::Vector3f& normal) const
    {
        return mTerrain.GetHeightNormal(float(cell.x) * grid.scale.x - mHalfX,
                                        float(cell.z) * grid.scale.z - mHalfZ, normal);
    }

    const SimTerrain& mTerrain;
    float mHalfX, mHalfZ;
};

/// Remembers no heights: craters change them.
class SimpleHeightFieldShape final : public GroundShapeBase
{
public:
    explicit SimpleHeightFieldShape(const Dirt::HeightGrid& heights)
        : GroundShapeBase(heights.GetSpacing(), int(heights.GetWidth()), int(heights.GetHeight())),
          mHeights(heights)
    {}

    float GetHeight(int x, int z) const override { return mHeights.GetHeightAt(x, z); }

    void TouchSpheres(const MathPrim::Spheref* spheres, int count, SphereContact* out) const override
    {
        for (int i = 0; i < count; ++i)
        {
            const Math::Vector3f& centre = spheres[i].centre;
            const Cell cell = FindCell(centre);
            const int x = std::min(cell.x, grid.xSamples - 2), z = std::min(cell.z, grid.zSamples - 2);
            const float fx = centre.x * floatToIntScale.x - float(x),
                        fz = centre.z * floatToIntScale.z - float(z);

            const bool isUpper = fz < fx;
            const float low = GetHeight(x, z), high = GetHeight(x + 1, z + 1),
                        side = isUpper ? GetHeight(x + 1, z) : GetHeight(x, z + 1);
            const float riseX = isUpper ? side - low : high - side,
                        riseZ = isUpper ? high - side : side - low;
            out[i].normal =
                Math::Normalize(Math::Vector3f{-riseX * floatToIntScale.x, 1, -riseZ * floatToIntScale.z});
            out[i].distance = centre.y - (low + fx * riseX + fz * riseZ) - spheres[i].radius;
        }
    }

private:
    const Dirt::HeightGrid& mHeights;
};

class FloorHeightFieldShape final : public GroundShapeBase
{
public:
    explicit FloorHeightFieldShape(float height) : GroundShapeBase(1, Cells + 1, Cells + 1), mHeight(height)
    {}

    float GetHeight(int, int) const override { return mHeight; }

    void TouchSpheres(const MathPrim::Spheref* spheres, int count, SphereContact* out) const override
    {
        for (int i = 0; i < count; ++i)
        {
            const Cell cell = FindCell(spheres[i].centre);
            out[i] = {{0, 1, 0},
                      cell.x < Cells && cell.z < Cells ? spheres[i].centre.y - mHeight - spheres[i].radius
                                                       : SphereContact::None};
        }
    }

private:
    static constexpr int Cells = 128;

    float mHeight;
};

/// Gives each contact with the ground the material that lies there. It goes with the ground's body.
class TerrainColListener final : public hkCollisionListener, public hkEntityListener
{
public:
    TerrainColListener(const hkRigidBody& ground, const Dirt::TerrainMaterial* materials,
                       const Phy::GlobalDataStore& globals)
        : mGround(ground), mMaterials(materials), mGlobals(globals)
    {}

    void contactPointAddedCallback(PhysKit::NewContact& contact) override
    {
        Phy::PhysicsMaterial material = mGlobals.FindMaterialByKey(mGlobals.defaultMaterial);
        if (mMaterials && mMaterials->GetGridWidth() > 0)
        {
            const hkRigidBody& other = &contact.bodyA == &mGround ? contact.bodyB : contact.bodyA;
            material = mGlobals.FindMaterial(mMaterials->GetMaterialName(
                mMaterials->GetMaterialAt(contact.position.x, contact.position.z)));
            material.restitution = std::sqrt(material.restitution * other.restitution);
            material.friction = std::sqrt(material.friction * other.friction);
        }
        contact.restitution =
            uint8_t(std::min(std::lround(material.restitution * contact.RestitutionScale), 0xFFl));
        contact.friction =
            uint16_t(std::min(std::lround(material.friction * contact.FrictionScale), 0xFFFFl));
    }

    void OnBodyDeleted(hkRigidBody& body) override
    {
        body.RemoveCollisionListener(this);
        body.RemoveEntityListener(this);
        delete this;
    }

private:
    const hkRigidBody& mGround;
    const Dirt::TerrainMaterial* mMaterials;
    const Phy::GlobalDataStore& mGlobals;
};

using GroundShapeRef = PhysKit::Ref<PhysKit::Shape>;
}

std::unique_ptr<Phy::Entity> TerrainInit::CreateBody(WorldImp& world) const
{
    const GroundShapeRef shape = CreateShape();
    const MathPrim::BoundingBox box = shape->GetBox({});
    PhysKit::BodySetup setup;
    setup.shape = shape.Get();
    setup.pose.position = {-(box.min.x + box.max.x) / 2, 0, -(box.min.z + box.max.z) / 2};
    setup.collisionFilterInfo = Phy::GroundGroup;
    setup.motionType = PhysKit::MOTION_FIXED;
    setup.objectQualityType = 1;

    const auto body = PhysKit::Make<hkRigidBody>(setup);
    world.GetKitWorld().AddBody(body.Get());
    FinishBody(world.GetGlobals(), *body);
    auto entity = std::make_unique<Entity>(*body, nullptr, Dictionary::Key::INVALID);
    entity->SetMotionType(Phy::MotionType::Fixed);
    return entity;
}

GroundShapeRef TerrainInitImp::CreateShape() const
{
    return GroundShapeRef::Adopt(
        new SimTerrainHeightFieldShape(mTerrain, std::ceil(1 / mTerrain.GetCellSize())));
}

void TerrainInitImp::FinishBody(const Phy::GlobalDataStore& globals, hkRigidBody& body) const
{
    auto* listener = new TerrainColListener(body, mMaterials, globals);
    body.AddCollisionListener(listener);
    body.AddEntityListener(listener);
}

GroundShapeRef SimpleHeightFieldInitImp::CreateShape() const
{
    return GroundShapeRef::Adopt(
        new SimpleHeightFieldShape(*static_cast<const Dirt::HeightGrid*>(mTerrain.GetHeightField())));
}

GroundShapeRef FloorTerrainInitImp::CreateShape() const
{
    return GroundShapeRef::Adopt(new FloorHeightFieldShape(mHeight));
}
}
