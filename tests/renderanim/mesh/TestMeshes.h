/*
 * Builds small meshes in code and keeps them posed, so that tests can pick, measure and draw them
 * without art files. MeshTest starts a test device and owns a bag of materials and raw meshes made
 * from AddSheet. PosedMesh then wraps a mesh with a pose buffer, part flags and an instance.
 * Bones, morphs and sub-meshes must be in the mesh before that, because the wrapper's constructor
 * builds the pose layout. MeshFrameTest adds a light and a camera, and a frame runs from Begin
 * through Draw to Look.
 */
#pragma once

#include <cmath>

#include <gtest/gtest.h>

#include "kits/calc/BitArray.h"
#include "kits/calc/Camera.h"
#include "kits/calc/Vector.h"
#include "kits/fault/TestLog.h"
#include "renderanim/Material.h"
#include "renderanim/light/LightManager.h"
#include "renderanim/mesh/BuildTriangleMesh.h"
#include "renderanim/mesh/MeshGroup.h"
#include "renderanim/mesh/MeshLoaders.h"
#include "renderanim/mesh/RawTriangleMesh.h"
#include "renderanim/mesh/TriangleMesh.h"
#include "tests/kits/draw/TestDevice.h"

// Measures the length of the difference and not each component; a distance equal to the tolerance
// still passes. A failed check prints both vectors.
inline testing::AssertionResult IsClose(const Math::Vector3f& a, const Math::Vector3f& b,
                                        float tolerance = 0.001f)
{
    if (Math::Length(a - b) <= tolerance)
    {
        return testing::AssertionSuccess();
    }
    return testing::AssertionFailure()
           << a.x << " " << a.y << " " << a.z << " instead of " << b.x << " " << b.y << " " << b.z;
}

/// A sheet of columns x rows squares with the texture once over it. Its front is where `place` grows with v
/// crossed with where it grows with u.
template<class F> void AddSheet(ra::RawGeometry& raw, uint32_t columns, uint32_t rows, F place)
{
    const auto first = uint32_t(raw.positions.size());
    for (uint32_t i = 0; i < (columns + 1) * (rows + 1); ++i)
    {
        const Math::Vector2f uv{float(i % (columns + 1)) / float(columns),
                                float(i / (columns + 1)) / float(rows)};
        raw.positions.push_back(place(uv.x, uv.y));
        raw.texCoords[0].push_back(uv);
    }
    for (uint32_t i = 0; i < columns * rows; ++i)
    {
        // A row has one vertex more than it has squares. In a 2 x 2 sheet, square 3 gives 3 / 2 *
        // 3 + 3 % 2 = 4, the middle vertex, with 7 above it. Counting from `first` lets several
        // sheets share a mesh.
        const uint32_t corner = first + i / columns * (columns + 1) + i % columns,
                       above = corner + columns + 1;
        raw.AddTriangle(corner, above, corner + 1);
        raw.AddTriangle(corner + 1, above, above + 1);
    }
}

/// A mesh with the pose and the instance that a model would keep for it.
struct PosedMesh
{
    // The layout has to be complete over all parts before the buffer is set up from it, and only
    // then can the parts fill in their initial values. The instance must exist before SetBone,
    // which ends in Update.
    explicit PosedMesh(ra::Mesh& shown) : mesh(shown)
    {
        EXPECT_TRUE(mesh.Prepare());
        for (uint32_t part = 0; part < mesh.GetPartCount(); ++part)
        {
            EXPECT_TRUE(mesh.BuildPoseLayout(part, layout));
        }
        pose.Setup(layout);
        for (uint32_t part = 0; part < mesh.GetPartCount(); ++part)
        {
            EXPECT_TRUE(mesh.InitPoseBuffer(part, pose));
        }
        mesh.PrepareShaders();
        parts.Resize(mesh.GetPartCount(), true);
        instance = mesh.CreateInstance(0, nullptr);
        SetBone("base", Math::Identity43);
        SetBone("tip", Matrix43::FromTranslation({0, 2, 0}));
    }

    template<class T> void Set(Dictionary::Key member, const T& value)
    {
        RunTimeStruct::Write({member, 1, RunTimeStruct::TypeOf<T>()}, pose, value);
        Update();
    }
    void SetBone(const char* name, const Math::Matrix43f& matrix)
    {
        Set(ra::BoneKeys::FromName(name).channel, matrix);
    }

    /// The upper half of the arm points along -x.
    void BendArm() { SetBone("tip", Matrix43::Make(Matrix3::RotationZ(Math::HalfPi), {0, 2, 0})); }

    bool Update()
    {
        bool visible = false;
        mesh.UpdateVisibility(context, *instance, visible);
        mesh.UpdateInstance(context, *instance);
        return visible;
    }

    // The mesh stands at the identity, so the ray is given in mesh space. With perTriangle false a
    // hit on the box is enough. Read hit and bone only after a success.
    bool Pick(const MathPrim::Rayf& ray, bool perTriangle = true)
    {
        return mesh.IntersectRay(context, Math::Identity43, *instance, ray, hit, &bone, perTriangle);
    }

    ra::Mesh& mesh;
    RunTimeStruct::Layout layout;
    RunTimeStruct::Buffer pose;
    BitArray parts;
    // Declared after the three members it is built from, since members are initialised in order.
    // The constructor fills those later, and the context has to see the changes.
    ra::MeshPoseContext context{layout, pose, parts};
    std::unique_ptr<ra::MeshInstance> instance;
    Math::Vector3f hit{};
    Dictionary::Key bone;
};

/// The game's shaders on the null device, a bag with the material "paint", and some shapes to put into it.
class MeshTest : public testing::Test
{
protected:
    static constexpr int ScreenSide = 128;

    explicit MeshTest(bool draws = false) : device(StartTestDevice(draws, ScreenSide, ScreenSide))
    {
        ra::RegisterMeshLoaders();
        paint = AddMaterial("paint", "model");
    }
    // The bag is a member and goes after this body, so its meshes and materials are released once
    // the device has been shut down.
    ~MeshTest() override
    {
        ra::MeshLoaders::ClearLoaders();
        sp::Device::Shutdown();
    }

    ra::Material* AddMaterial(const char* name, const char* shader)
    {
        ra::Material* material = bag.materials.Add(std::make_unique<ra::Material>());
        material->SetName(name);
        EXPECT_TRUE(material->SetShader(shader));
        return material;
    }

    ra::RawTriangleMesh& AddRaw(const char* name)
    {
        auto& raw =
            static_cast<ra::RawTriangleMesh&>(*bag.meshes.Add(std::make_unique<ra::RawTriangleMesh>()));
        raw.SetName(name);
        raw.material = paint;
        return raw;
    }

    /// From -2 to 2 in x and y, facing -z.
    ra::RawTriangleMesh& AddWall(const char* name, uint32_t squares = 1, float z = 0)
    {
        ra::RawTriangleMesh& raw = AddRaw(name);
        AddSheet(raw, squares, squares, [&](float u, float v) {
            return Math::Vector3f{4 * u - 2, 4 * v - 2, z};
        });
        return raw;
    }

    /// A tube of radius 0.5 from y 0 to 4. The bone "tip" begins at 2; the morph "swell" doubles the top
    /// ring.
    ra::RawTriangleMesh& AddArm(const char* name)
    {
        ra::RawTriangleMesh& raw = AddRaw(name);
        AddSheet(raw, 16, 16, [](float u, float v) {
            // The last column takes angle 0 instead of 2 pi, so the seam closes without a rounding
            // gap.
            const float angle = u < 1 ? u * Math::TwoPi : 0;
            return Math::Vector3f{0.5f * std::cos(angle), 4 * v, 0.5f * std::sin(angle)};
        });
        raw.bones = {{Math::Identity43, ra::BoneKeys::FromName("base")},
                     {Math::Identity43, ra::BoneKeys::FromName("idle")},
                     {Matrix43::FromTranslation({0, 2, 0}), ra::BoneKeys::FromName("tip")}};
        raw.morphTargets = {{"unused"}, {"swell"}};
        for (const Math::Vector3f& p : raw.positions)
        {
            ra::Influence influence;
            // Rows lie 0.25 apart, which a float holds exactly, so comparing with 2 and 4 is
            // reliable. Below 2 a vertex follows the base, above 2 the tip, and the ring at 2
            // follows both equally.
            influence.bone[0] = p.y > 2 ? 2 : 0;
            influence.bone[1] = p.y == 2 ? 2 : ra::Influence::Unused;
            influence.weight[0] = influence.weight[1] = 1;
            raw.influences.push_back(influence);
            // The first argument is a count: one delta on the top ring and an empty list
            // elsewhere, which keeps the lists parallel to the positions. The delta equals the
            // offset from the axis, so full weight takes the radius from 0.5 to 1.
            raw.morphDeltas.emplace_back(p.y == 4, ra::RawGeometry::MorphDelta{1, {p.x, 0, p.z}});
        }
        return raw;
    }

    ra::MeshGroup& AddGroup(const char* name, bool isRoot, std::initializer_list<ra::Mesh*> meshes)
    {
        auto& group = static_cast<ra::MeshGroup&>(*bag.meshes.Add(std::make_unique<ra::MeshGroup>()));
        group.SetName(name);
        group.SetRoot(isRoot);
        for (ra::Mesh* mesh : meshes)
        {
            EXPECT_TRUE(group.AddSubMesh({mesh->GetName(), mesh}));
        }
        return group;
    }

    Fault::TestLog log;
    sp::Device* device;
    ra::ObjectBag bag;
    ra::Material* paint = nullptr;
};

/// The same on a device that draws. The eye stands at z -8 and looks along z, as the sun shines.
class MeshFrameTest : public MeshTest
{
protected:
    static constexpr MathPrim::PackedColour Background = 0xFF0000FF;

    MeshFrameTest() : MeshTest(true)
    {
        LightManager::Create();
        LightManager& lights = *LightManager::Instance();
        lights.AddLight({});
        lights.ProcessPendingLights();
        const LightManager::RequirementsHandle requirements = lights.AllocateLightRequirements();
        // The shader's needs are gathered between the Begin and End calls; the lit object is then
        // registered with the same handle.
        lights.BeginLightRequirements(requirements);
        lights.PrepareShaderLights(paint->GetShader());
        lights.EndLightRequirements();
        litObject = lights.AddLitObject(requirements, {{0, 0, 0}, 5});
        lights.UpdateLitObject(Math::Identity43, false, litObject);

        camera.SetFov(Math::HalfPi);
        camera.SetAspect(1);
        camera.SetClipPlanes(1, 50);
        camera.SetWorldTransform(Matrix4::FromTranslation({0, 0, -8}));
    }
    // Runs before the base destructor, so the lights go while the device is still up.
    ~MeshFrameTest() override { LightManager::Destroy(); }

    // Leaves the frame open. ASSERT_TRUE returns from this function alone, so the calling test
    // goes on even if no frame has begun.
    void Begin()
    {
        ASSERT_TRUE(device->BeginFrame());
        device->Clear(sp::ClearAll, Background, 1, 0);
        device->SetTransform(sp::ProjectionTransform, camera.projection);
        device->SetTransform(sp::ViewTransform, camera.view);
        device->SetTransform(sp::WorldTransform, Math::Identity4);
    }

    // The lit object is state of the light manager and not an argument of Render, so it has to be
    // chosen first.
    void Draw(PosedMesh& posed)
    {
        posed.Update();
        LightManager::Instance()->SetCurrentLitObject(litObject);
        posed.mesh.Render(*posed.instance);
    }

    /// What is seen of the place (x, y, 0).
    MathPrim::PackedColour Look(float x, float y)
    {
        // A field of view of 90 degrees shows 8 units to each side at distance 8, so 64 pixels
        // cover 8 units. The place (1, 2) is read at row 64 - 16 = 48 and column 64 + 8 = 72. Both
        // numbers depend on ScreenSide, the field of view and the eye's distance.
        std::vector<uint32_t> pixels;
        int width = 0, height = 0;
        EXPECT_TRUE(device->ReadBackBuffer(pixels, width, height));
        return pixels.at(size_t(int(64 - 8 * y) * width + int(64 + 8 * x)));
    }

    static int Red(MathPrim::PackedColour colour) { return int(colour >> 16 & 255); }

    MathPrim::Camera camera;
    LightManager::LitObjectHandle litObject;
};
