/*
 * Draws small meshes with the model shaders and reads single pixels back. A test sets textures,
 * constants or a pose, calls Begin, changes a transform if it needs to, draws, and then looks at
 * points whose colour follows from the geometry. A wall reaches from -2 to 2 both ways, so a look
 * tells where it went as well as how it is lit. Options and shader constants stay on the device
 * between draws, so tests that compare several draws set them back.
 */
#include "TestMeshes.h"

#include "kits/draw/Scopes.h"
#include "renderanim/texture/TextureSet.h"

namespace
{
class ModelShaderTest : public MeshFrameTest
{
protected:
    // This runs before the base class goes, so the textures in the warehouse are let go while the
    // device still exists.
    ~ModelShaderTest() override { Inv::Shutdown(); }

    /// Two by two texels, the left ones of one colour and the right ones of another.
    static void SetTexture(ra::Material& material, const char* name, uint32_t left, uint32_t right)
    {
        auto* texture = new sp::Texture;
        texture->Create({2, 2});
        const uint32_t texels[] = {left, right, left, right};
        // The 8 is the length of a row: two texels of four bytes.
        texture->Upload({}, texels, 8);
        uint32_t channel = 0;
        // A failed assertion leaves just this helper; the test itself goes on, without the
        // texture.
        ASSERT_TRUE(material.FindTextureChannel(KeyOf(name), channel));
        material.SetChannelTexture(channel, Inv::Warehouse::AddHiddenResource(ra::TextureSet::Create(texture),
                                                                              ra::TextureSetTypeInfo()));
    }

    /// At the middles of the left and the right texels of a wall.
    std::pair<uint32_t, uint32_t> Show(PosedMesh& wall)
    {
        Begin();
        Draw(wall);
        // x = -1 is u = (-1 + 2) / 4 = 0.25, the middle of the left texel, and x = 1 is 0.75.
        return {Look(-1, 0), Look(1, 0)};
    }
};

TEST_F(ModelShaderTest, EveryVariantCompiles)
{
    const std::pair<const char*, const char*> options[] = {
        {"shadow", "single"},     {"scarring", "on"},    {"highlight", "on"},    {"camouflage", "on"},
        {"FOW", "off"},           {"nonormalmap", "on"}, {"shadowcaster", "on"}, {"treedetail", "low"},
        {"treedetail", "medium"}, {"pcf", "point"}};
    for (const auto& [option, value] : options)
    {
        device->SetOption(KeyOf(option), KeyOf(value));
        for (const char* shader : {"model", "model_detailed", "model_alpha", "model_billboard"})
        {
            EXPECT_TRUE(device->IsShaderUsable(shader)) << shader << " " << option << log.Lines().back();
        }
        // Without this, the next option would be tried on top of this one, and a failure couldn't
        // be pinned to one name.
        device->ClearOption(KeyOf(option));
    }
}

TEST_F(ModelShaderTest, DrawsAnArmWhereItsBonesAndMorphsPutIt)
{
    PosedMesh arm(AddArm("arm"));
    Begin();
    Draw(arm);
    EXPECT_GT(Red(Look(0, 3.5f)), 200);
    EXPECT_EQ(Look(-1.5f, 2), Background);

    arm.BendArm();
    Begin();
    Draw(arm);
    EXPECT_EQ(Look(0, 3.5f), Background);
    EXPECT_GT(Red(Look(-1.5f, 2)), 200);
    EXPECT_EQ(Look(-1.95f, 2.85f), Background);

    // The bend stays in the pose, so this point, empty a moment ago, is reached by the thicker arm
    // and not by a moved one.
    arm.Set(KeyOf("swell"), 1.0f);
    Begin();
    Draw(arm);
    EXPECT_NE(Look(-1.95f, 2.85f), Background);
    EXPECT_EQ(log.Count(ArtChannel), 0);
}

TEST_F(ModelShaderTest, ShowsOnlyTheFrontOfSolidThingsAlsoInAMirror)
{
    PosedMesh wall(AddWall("wall"));
    // Half a turn shows the back, which must be culled. A mirror also reverses the winding on
    // screen, but the front still faces the eye, so culling has to turn round with it.
    const std::pair<Math::Matrix4f, bool> cases[] = {{Math::Identity4, true},
                                                     {Matrix4::RotationY(Math::Pi), false},
                                                     {Matrix4::FromScale({1, -1, 1}), true}};
    for (const auto& [matrix, isSeen] : cases)
    {
        Begin();
        device->SetTransform(sp::ViewTransform, matrix * camera.view);
        Draw(wall);
        EXPECT_EQ(Look(0, 0) != Background, isSeen);
    }
}

TEST_F(ModelShaderTest, AnAttachedMeshFollowsItsBoneAndTheObject)
{
    ra::MeshGroup& group = AddGroup("root", true, {});
    group.AddSubMesh({"wall", &AddWall("wall"), Math::Identity43, ra::BoneKeys::FromName("turret")});
    PosedMesh posed(group);
    posed.SetBone("turret", Matrix43::FromTranslation({4, 0, 0}));
    Begin();
    device->SetTransform(sp::WorldTransform, Matrix4::FromTranslation({0, 4, 0}));
    Draw(posed);
    // The bone moves the wall by 4 in x and the world by 4 in y. At (4, 0) it would have missed
    // the object's move, at (0, 4) the bone's.
    EXPECT_NE(Look(4, 4), Background);
    EXPECT_EQ(Look(4, 0), Background);
    EXPECT_EQ(Look(0, 4), Background);
}

TEST_F(ModelShaderTest, DyesWhatTheMaskNamesAndScrollsWithItsChannel)
{
    SetTexture(*paint, "diffuseTex", 0xFF808080, 0xFF808080);
    SetTexture(*paint, "glossTex", 0x000000FF, 0x00000000);
    SetTexture(*paint, "teamTex", 0xFF008000, 0xFF008000);
    PosedMesh wall(AddWall("wall"));
    auto [left, right] = Show(wall);
    EXPECT_LT(Red(left), 10);
    EXPECT_NEAR(int(left >> 8 & 255), 128, 4);
    EXPECT_NEAR(Red(right), 128, 10);

    // Half the texture's width is one texel of two. The diffuse and team textures have one colour
    // each, so the swap comes from the mask alone.
    wall.Set(KeyOf("material:paint:channel:uvOffset"), Math::Vector4f{0.5f, 0, 0, 0});
    EXPECT_EQ(Show(wall), std::pair(right, left));
}

TEST_F(ModelShaderTest, BumpsLeanAlongTheTexture)
{
    SetTexture(*paint, "normalMap", 0xFFDA80DA, 0xFF2580DA); // the left half leans to +u, the right to -u
    PosedMesh wall(AddWall("wall"));
    Begin();
    device->SetTransform(sp::WorldTransform, Matrix4::RotationY(0.6f)); // the sun comes from one side now
    Draw(wall);
    // Worked out from the matrix, so that the test doesn't depend on which way a positive angle
    // turns. The looks are at 0.8 because the turn brings the middle of each half from 1 to cos
    // 0.6 = 0.83.
    const bool isSunAtRight = (Math::Vector3f{1, 0, 0} * Matrix3::RotationY(0.6f)).z < 0;
    EXPECT_GT(Red(Look(isSunAtRight ? -0.8f : 0.8f, 0)), Red(Look(isSunAtRight ? 0.8f : -0.8f, 0)) + 100);
}

TEST_F(ModelShaderTest, LeavesAreCutOutAndSeenFromBehind)
{
    ra::RawTriangleMesh& raw = AddWall("leaves");
    raw.material = AddMaterial("leaf", "model_alpha");
    SetTexture(*raw.material, "diffuseTex", 0x00FFFFFF, 0xFFFFFFFF);
    PosedMesh leaves(raw);
    EXPECT_EQ(Show(leaves).first, Background);
    EXPECT_GT(Red(Show(leaves).second), 200);

    Begin();
    device->SetTransform(sp::WorldTransform, Matrix4::RotationY(Math::Pi));
    Draw(leaves);
    // From behind, the opaque right half is on the left. The plain model shader would have culled
    // it.
    EXPECT_NE(Look(-1, 0), Background);
}

TEST_F(ModelShaderTest, RainHighlightAndFogOfWarChangeTheColour)
{
    SetTexture(*paint, "diffuseTex", 0xFF808080, 0xFF808080);
    PosedMesh wall(AddWall("wall"));
    const auto shade = [&] {
        Begin();
        device->SetTransform(sp::WorldTransform, Matrix4::RotationY(0.6f)); // out of the sun's highlight
        Draw(wall);
        return Red(Look(0, 0));
    };
    const int plain = shade();

    device->SetShaderConstant(KeyOf("terrainWetness"), {1, 1, 1, 1});
    EXPECT_LT(shade(), plain - 8);
    device->SetShaderConstant(KeyOf("terrainWetness"), {0, 0, 0, 0});

    device->SetShaderConstant(KeyOf("HighlightColour_Diffuse"), {0.5f, 0, 0, 1});
    // The highlight's colour is set but must do nothing until its technique is chosen, which the
    // scope below does for one block.
    EXPECT_EQ(shade(), plain);
    {
        const sp::TechniqueScope highlight(*device, KeyOf("highlight"));
        EXPECT_GT(shade(), plain + 40);
    }

    sp::Texture unseen;
    unseen.Create({1, 1});
    const uint32_t white = ~0u;
    unseen.Upload({}, &white, 4);
    device->SetGlobalTexture(KeyOf("FOWTexture"), &unseen);
    EXPECT_EQ(shade(), 0);
    device->SetOption(KeyOf("FOW"), KeyOf("off"));
    // The texture is still bound, so the option alone has to bring the colour back.
    EXPECT_EQ(shade(), plain);
}
}
