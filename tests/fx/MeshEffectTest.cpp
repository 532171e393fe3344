/*
 * Saves a small model to a file, spawns mesh effects that use it and checks where they are, how
 * they are drawn and what they log. SavePiece has to come before SpawnPiece, which refers to the
 * model by name. What is visible is judged by Look, which renders one frame and returns the colour
 * of its middle pixel, so the pieces for it are moved and enlarged to cover that spot.
 */
#include "fx/types/FXMeshType.h"
#include "renderanim/light/LightManager.h"
#include "tests/fx/EffectFixture.h"
#include "tests/renderanim/model/TestModels.h"

namespace
{
class MeshEffect : public EffectTest
{
protected:
    MeshEffect() : EffectTest(true)
    {
        // The command database must lie in the test's folder before its setup reads it, and the
        // setup of the models comes after that.
        std::filesystem::copy(WrittenDataFolder() + "/CommandBPDatabase.lua", folder.Path(""));
        dca::CommandBPDatabase::Setup("Data:");
        EXPECT_TRUE(ra::Init::Setup("Data:"));
    }
    ~MeshEffect() override
    {
        // The effect types hold references to models, so the effects go first, then the resources,
        // and the rest in the reverse order of the setup.
        FXManager::ShutDown();
        Inv::Shutdown();
        ra::Init::Shutdown();
        dca::CommandBPDatabase::Shutdown();
    }

    /// A square of side 0.5 that faces the camera, one unit up.
    static void SavePiece(const char* shader, const char* material = "cloth", bool acts = false)
    {
        ra::RenderModel model;
        model.SetName("piece");
        auto skeleton = std::make_unique<ra::Skeleton>();
        // The bone alone lifts the square, so a mesh effect that ignored the skeleton would show
        // it at the wrong height.
        skeleton->AddBone("only", -1, Matrix43::FromTranslation({0, 1, 0}));
        skeleton->FinishSkeleton();
        model.SetSkeleton(std::move(skeleton));
        AddSquares(model, "square", {0});
        model.GetBag().materials.Get(0)->SetName(material);
        model.GetBag().materials.Get(0)->SetShader(shader);
        // Gives the model an action that calls "smoke", which a mesh effect must report and not
        // carry out.
        if (acts)
        {
            model.GetActions().AddAction({dca::GetKey("burn"), {MakeCommand("action_call", {"smoke"})}});
            model.GetStrings().push_back(dca::GetKey("burn"));
        }
        ra::SaveModel("art\\fx\\piece", model, {});
    }

    FXHandle SpawnPiece(const std::string& members, const Math::Matrix43f& transform = Math::Identity43)
    {
        return Spawn("class = 'FXMeshType', Mesh = 'piece', " + members, transform);
    }

    /// The middle of the frame, over black.
    uint32_t Look()
    {
        EXPECT_TRUE(device->BeginFrame());
        device->Clear(sp::ClearAll, 0xFF000000, 1, 0);
        // The effects are drawn with the matrices the device has at that time, so these are set
        // before the rendering.
        device->SetTransform(sp::ProjectionTransform, camera.projection);
        device->SetTransform(sp::ViewTransform, camera.view);
        Objects().Render(camera.frustum, camera);
        device->EndFrame();
        std::vector<uint32_t> pixels;
        int width = 0, height = 0;
        device->ReadBackBuffer(pixels, width, height);
        // Drops the alpha, which leaves red, green and blue.
        return pixels.at(size_t(height / 2 * width + width / 2)) & 0xFFFFFF;
    }

    // The offset takes back the unit that the bone adds. As it comes before the scale, the square
    // then grows around the origin, to a side of 0.5 * 4 = 2.
    static constexpr const char* InTheMiddle = "Scale = 4, Offset = {0, -1, 0}, ";
};
}

TEST_F(MeshEffect, IsOffsetThenScaledThenPlaced)
{
    SavePiece("fxmesh");
    const FXHandle piece = SpawnPiece("Duration = 2, Scale = {{0, 0}, {1, 4}}, Offset = {1, 0, 0}",
                                      Matrix43::FromTranslation({0, 0, 5}));
    // The scale starts at 0, so there is nothing yet to have bounds.
    EXPECT_FALSE(piece.GetObject()->ComputeBounds());
    Run(1);
    ASSERT_TRUE(piece.GetObject()->ComputeBounds());
    const MathPrim::BoundingBox bounds = piece.GetObject()->GetBounds();
    // Halfway through its two seconds the scale is 2. The middle goes from (0, 1, 0) by the offset
    // to (1, 1, 0), by the scale to (2, 2, 0) and by the transform to (2, 2, 5). The side is 0.5 *
    // 2 = 1.
    EXPECT_NEAR3((bounds.min + bounds.max) / 2, 2, 2, 5);
    EXPECT_NEAR(bounds.max.x - bounds.min.x, 1, 0.01f);

    piece.Kill(Objects()); // what doesn't loop plays on
    // Killed at one second, it is still there at 1.9 and gone at 2.1.
    Run(0.9f);
    EXPECT_FALSE(piece.IsNull());
    Run(0.2f);
    EXPECT_TRUE(piece.IsNull());

    // A loop without a duration has no cycle to finish, so it ends soon after it is killed.
    const FXHandle endless = SpawnPiece("Duration = 0, Loop = true");
    Run(0.1f);
    endless.Kill(Objects());
    Run(0.1f);
    EXPECT_TRUE(endless.IsNull());
}

TEST_F(MeshEffect, TakesItsColourAndLightOnlyWhenAskedTo)
{
    SavePiece("fxmesh");
    const FXHandle plain = SpawnPiece(InTheMiddle + std::string("Colour = 0xFFFF0080"));
    EXPECT_EQ(Look(), 0xFF0080u);
    EXPECT_EQ(plain.GetObject()->GetType().GetRenderPassMask(), FXPassWorld | FXPassWater);

    const FXHandle lit = SpawnPiece(InTheMiddle + std::string("EnableLighting = true"));
    EXPECT_TRUE(lit.GetObject()->GetType().GetRenderPassMask() & FXPassShadow);
    // Both pieces lie in the same place, and the plain one would hide that the lit one is black.
    Objects().Destroy(*plain.GetObject());
    EXPECT_EQ(Look(), 0u); // there is no light
    Spawn("class = 'FXLightType', Radius = 1000, Offset = {0, 0, -50}, Colour = 0xFF00FF00");
    // The new light takes part from the next frame of the light manager on.
    LightManager::Instance()->NextFrame();
    EXPECT_GT(Look(), 0x00E000u);
    EXPECT_EQ(Look() & 0xFF00FF, 0u);
}

TEST_F(MeshEffect, FollowsItsModelWhenThatIsLoadedAnew)
{
    SavePiece("fxmesh");
    const FXHandle piece = SpawnPiece(InTheMiddle + std::string("Colour = 0xFF00FF00"));
    auto& type = static_cast<FXMeshType&>(piece.GetObject()->GetType());
    const Inv::ResourceRef before = type.GetModel();
    SavePiece("fxmesh", "tin");
    // The type has to take the new model by itself, while its effect goes on and still finds
    // something to draw.
    Inv::Warehouse::Reload(before, ra::RenderModelTypeInfo());
    EXPECT_NE(type.GetModel(), before);
    EXPECT_EQ(Look(), 0x00FF00u);
    type.OnLoaded(&Objects()); // as a part of an effect that is loaded now
    EXPECT_EQ(Look(), 0x00FF00u);

    // Does nothing as long as an effect of this type lives, since that still draws the model.
    // After DestroyAll the same call lets it go.
    type.Unprepare();
    EXPECT_TRUE(type.GetModel());
    Objects().DestroyAll();
    type.Unprepare();
    EXPECT_FALSE(type.GetModel());
    type.PrepareIfNeeded();
    EXPECT_EQ(type.GetColourChannels().size(), 1u);
}

TEST_F(MeshEffect, SaysWhatIsWrongWithItsModel)
{
    // A missing model is no reason to refuse the effect: the handle is valid, but nothing is
    // drawn.
    EXPECT_FALSE(Spawn("class = 'FXMeshType', Mesh = 'nowhere', Scale = 9").IsNull());
    EXPECT_EQ(Look(), 0u);
    EXPECT_TRUE(log.Contains("nowhere' is Invalid!"));

    SavePiece("model", "cloth", true);
    SpawnPiece("");
    EXPECT_TRUE(log.Contains("FXMesh: Model [piece] has a non-'fxmesh' shader [model] on a mesh."));
    EXPECT_TRUE(log.Contains("is triggering actions.  That is not supported."));
    EXPECT_FALSE(log.Contains("smoke"));
    // Emptied so that a second warning from the frames that follow would be noticed.
    log.Clear();
    Run(0.5f);
    EXPECT_FALSE(log.Contains("is triggering actions")) << "it was once";
}
