/*
 * Checks what gives a soldier its look: team colours, texture commands and display overrides. The
 * first tests tint textures directly and read back their texels or blocks. The ModelLooks tests
 * spawn two instances of one saved model, draw them side by side with Draw and sample the picture
 * with Look, so a change to one instance can be told from a change to the shared model. Draw must
 * come before Look, which reads the pixels stored by the last Draw.
 */
#include <functional>

#include "ModelTest.h"
#include "renderanim/PlayerColours.h"
#include "renderanim/model/PlayerColourOverride.h"
#include "renderanim/texture/TextureBuilder.h"
#include "renderanim/texture/TextureSet.h"

namespace
{
using namespace ra;

constexpr MathPrim::PackedColour Black = 0xFF000000, Red = 0xFFFF0000, Green = 0xFF00FF00, Blue = 0xFF0000FF,
                                 White = 0xFFFFFFFF;

Inv::ResourceRef AddTexture(const char* name, MathPrim::PackedColour colour, uint32_t side = 128,
                            uint32_t format = sp::Texture::FormatDxt5)
{
    ColourImage image(side, side);
    std::fill_n(image.data, image.count, colour);
    TextureSet* set = TextureSet::Create(TextureBuilder::CreateFromImage(image, format));
    set->SetName(name);
    return Inv::Warehouse::AddResource(set, TextureSetTypeInfo());
}

using TeamTexture = ModelTest;

TEST_F(TeamTexture, IsTintedOnceForEachColourAndOpaqueInItsLowerLeft)
{
    // Two players share one colour, so both must get the same tinted texture; its name ends in the
    // channels of 0xFFFF8000, which are 255,128,0,255.
    RegisterPlayerColour(0, 1000, 0xFFFF8000, 0);
    RegisterPlayerColour(1, 1001, 0xFFFF8000, 0);
    for (const uint32_t format : {sp::Texture::FormatDxt5, sp::Texture::FormatColour})
    {
        const Inv::ResourceRef source =
            AddTexture(format == sp::Texture::FormatDxt5 ? "packed" : "plain", 0x00FFFFFF, 128, format);
        const Inv::ResourceRef tinted = MakeTeamTexture(1000, source);
        EXPECT_EQ(log.Count(ArtChannel), format == sp::Texture::FormatDxt5 ? 0 : 1);
        EXPECT_EQ(MakeTeamTexture(1001, source), tinted);
        EXPECT_EQ(MakeTeamTexture(1000, tinted), tinted);
        EXPECT_TRUE(std::string_view(tinted->GetData()->GetName()).ends_with("-playerID[255,128,0,255]"));

        // Level 2 of a side of 128 is 32 wide, so index 31 * 32 is the first texel of the last
        // row. The source has alpha 0 throughout, so the 255 found there comes from the tinting.
        // Green gets a margin because block compression rounds it.
        const auto image = TextureBuilder::ReadMipLevel(tinted.Data<TextureSet>()->GetTexture(), 2);
        ASSERT_EQ(image->width, 32u);
        EXPECT_EQ(image->data[0] & 0xFFFF00FF, 0x00FF0000u);
        EXPECT_NEAR(image->data[0] >> 8 & 255, 128, 4);
        EXPECT_EQ(image->data[31 * 32] >> 24, 255u);
        EXPECT_EQ(image->data[31 * 32 + 31] >> 24, 0u);
    }
    const Inv::ResourceRef source = AddTexture("other", White);
    EXPECT_EQ(MakeTeamTexture(5, source), source);
    EXPECT_TRUE(log.Contains("TEAMCOLOUR -- Could not find player 5 (there are 2 known players)."));
}

TEST_F(TeamTexture, BlocksKeepTheirNumberOfColours)
{
    const Inv::ResourceRef source = AddTexture("dots", White, 8, sp::Texture::FormatDxt1);
    // A DXT1 block whose first colour is the greater has four colours, otherwise three and a
    // transparent one. Blue over these two reds gives 0 at both ends, which would turn the first
    // block into the second kind. One end is therefore expected at 0x0821, one step in each
    // channel, on the side that keeps the order.
    const uint16_t blocks[2][4] = {{0xF800, 0x8000}, {0x8000, 0xF800}};
    ASSERT_TRUE(
        source.Data<TextureSet>()->GetTexture()->Upload({.width = 8, .height = 4}, blocks, sizeof blocks));
    RegisterPlayerColour(0, 1, Blue, 0);
    sp::Texture::Locked locked;
    sp::Texture& tinted = *MakeTeamTexture(1, source).Data<TextureSet>()->GetTexture();
    ASSERT_TRUE(tinted.LockRegion({}, 2, locked));
    const uint16_t wanted[2][4] = {{0x0821, 0}, {0, 0x0821}};
    EXPECT_EQ(std::memcmp(locked.data, wanted, sizeof wanted), 0);
    tinted.Unlock();
    EXPECT_TRUE(log.Contains("Texture [dots] is DXT1 instead of DXT5"));
}

/// Soldiers whose cloth is all team mask, under a sun behind the eye. The eye stands at z -4 and looks along
/// z.
class ModelLooks : public ModelTest
{
protected:
    ModelLooks() : ModelTest(true)
    {
        AddTexture("data:mask", 0x000000FF); // dull, and all dye
        AddTexture("data:green", Green);
        extras.materials = {{"cloth", "model", {{"glossTex", "data:mask"}}, {}}};
        LightManager::Instance()->AddLight({});
        LightManager::Instance()->ProcessPendingLights();
        RegisterPlayerColour(0, 1000, Red, 0);
        RegisterPlayerColour(1, 1001, Blue, 0);
    }

    /// Side by side, at x -2 and 2.
    void Draw(Instance& left, Instance& right)
    {
        // With a right angle of view and the eye 4 away, the plane z = 0 is seen from -4 to 4 both
        // ways. Look's 16 pixels to a unit depend on this.
        MathPrim::Camera camera;
        camera.SetFov(Math::HalfPi);
        camera.SetAspect(1);
        camera.SetClipPlanes(1, 50);
        camera.SetWorldTransform(Matrix4::FromTranslation({0, 0, -4}));
        sp::Device& device = *services.device;
        ASSERT_TRUE(device.BeginFrame());
        device.Clear(sp::ClearAll, Black, 1, 0);
        device.SetTransform(sp::ProjectionTransform, camera.projection);
        device.SetTransform(sp::ViewTransform, camera.view);
        LightManager::Instance()->NextFrame();
        for (const auto& [instance, x] : {std::pair(&left, -2.f), {&right, 2.f}})
        {
            device.SetTransform(sp::WorldTransform, Matrix4::FromTranslation({x, 0, 0}));
            instance->UpdateLitObject(Matrix43::FromTranslation({x, 0, 0}), false);
            instance->Render();
        }
        int width = 0, height = 0;
        ASSERT_TRUE(device.ReadBackBuffer(mPixels, width, height));
        device.EndFrame();
    }

    /// What is seen of the place (x, y, 0), with each channel either full or empty.
    MathPrim::PackedColour Look(float x, float y) const
    {
        // Rows grow downwards from the middle at (64, 64), so the place (-1, 1) is column 48 and
        // row 48. An index past the stored pixels makes at() throw.
        const uint32_t pixel =
            mPixels.at(size_t(int(64 - 16 * y) * ModelServices::ScreenSide + int(64 + 16 * x)));
        // The shift brings the top bit of each channel to its lowest place, so 128 and above
        // become 255 and the rest 0: 0xFFC81E05 is read as Red, whatever the exact shading.
        return Black | (pixel >> 7 & 0x010101) * 255;
    }

    ModelFileExtras extras;

private:
    std::vector<uint32_t> mPixels;
};

TEST_F(ModelLooks, TwoOfOneModelShowTheirOwnPoseAndColour)
{
    soldier->GetActions().AddAction({dca::GetKey("paint"), {MakeCommand("set_team_colour", {"1000"})}});
    soldier->GetActions().AddAction({dca::GetKey("wash"), {MakeCommand("restore_team_colour", {})}});
    const Inv::ResourceRef model = SaveAndFetch("soldier", *soldier, extras);
    const auto left = Spawn(model), right = Spawn(model);
    left->TriggerEvent(nullptr, dca::GetKey("paint"), false, 0);
    AddPlayerColourOverride(right.get(), 1001, White);
    SetPosture(*right, "aim");
    Play(*right, 1);
    Draw(*left, *right);
    // The soldiers stand at x -2 and 2, so (-1, 1) and (3, 1) are the same place of the model, as
    // are (-1, 3) and (3, 3). Aiming moves the body from the lower to the upper one.
    EXPECT_EQ(Look(-1, 1), Red);
    EXPECT_EQ(Look(-1, 3), Black);
    EXPECT_EQ(Look(3, 1), Black);
    EXPECT_EQ(Look(3, 3), Blue);

    // The reload replaces the model under both instances. The right one must keep its pose and its
    // override, and show the new colour of its player.
    RegisterPlayerColour(1, 1001, Green, 0);
    Inv::Warehouse::Reload(model, RenderModelTypeInfo());
    left->TriggerEvent(nullptr, dca::GetKey("wash"), false, 0);
    // The soldiers change places here, so the right one is now seen at x -2.
    Draw(*right, *left);
    EXPECT_EQ(Look(-1, 3), Green);
    EXPECT_EQ(Look(3, 1), White);
    // There is no reload this time: a newly registered colour must show at the next draw.
    RegisterPlayerColour(1, 1001, Red, 0);
    Draw(*right, *left);
    EXPECT_EQ(Look(-1, 3), Red);
}

TEST_F(ModelLooks, KeepsItsColourWhenItIsPicked)
{
    const Inv::ResourceRef model = SaveAndFetch("soldier", *soldier, extras);
    const auto left = Spawn(model), right = Spawn(model);
    AddPlayerColourOverride(left.get(), 1000, White);
    // Each query runs between two draws of the same instance, to show that it leaves the override
    // working. Its place (1, 1) is in the model's own space, which Draw shows at (-1, 1).
    const std::pair<const char*, std::function<bool(Math::Vector3f&)>> queries[] = {
        {"triangles",
         [&](Math::Vector3f& hit) {
             return left->IntersectRay({{1, 1, -5}, {0, 0, 1}}, hit);
         }},
        {"boxes",
         [&](Math::Vector3f& hit) {
             return left->IntersectRay({{1, 1, -5}, {0, 0, 1}}, hit, nullptr, false);
         }},
        {"sphere", [&](Math::Vector3f& hit) {
             return left->IntersectSphere({{1, 1, 0}, 1}, hit);
         }}};
    for (const auto& [name, isHit] : queries)
    {
        Draw(*left, *right);
        Math::Vector3f hit;
        EXPECT_TRUE(isHit(hit)) << name;
        Draw(*left, *right);
        EXPECT_EQ(Look(-1, 1), Red) << name;
    }
}

TEST_F(ModelLooks, CommandsChangeTheTexturesOfOneInstance)
{
    dca::ActionContainer& actions = soldier->GetActions();
    actions.AddAction({dca::GetKey("dye"), {MakeCommand("texture_selector", {"green"})}});
    actions.AddAction(
        {dca::GetKey("gloss"), {MakeCommand("texture_selector", {"", "", "", "", "green", "lost"})}});
    actions.AddAction(
        {dca::GetKey("one"), {MakeCommand("restore_specific_texture_selector", {"diffuseTex"})}});
    actions.AddAction({dca::GetKey("all"), {MakeCommand("restore_texture_selector", {})}});
    const Inv::ResourceRef model = SaveAndFetch("soldier", *soldier, extras);
    const auto left = Spawn(model), right = Spawn(model);
    // The steps build on one another: dye makes the diffuse texture green, gloss leaves it so, one
    // puts back that channel, and the second dye gives all something to undo. The right soldier
    // must stay white throughout.
    for (const auto& [action, colour] :
         {std::pair("dye", Green), {"gloss", Green}, {"one", White}, {"dye", Green}, {"all", White}})
    {
        left->TriggerEvent(nullptr, dca::GetKey(action), false, 0);
        Draw(*left, *right);
        EXPECT_EQ(Look(-1, 1), colour) << action;
        EXPECT_EQ(Look(3, 1), White) << action;
    }
    EXPECT_TRUE(log.Contains("texture_selector -- Unable to load texture [lost]."));

    // A context that is no model instance: the action must still start, without a line about the
    // texture that could not be loaded before.
    struct Foreign : dca::Context
    {
        int GetMarkerIndex(const char*) override { return -1; }
        bool GetMarkerTransform(int, Math::Matrix43f&) override { return false; }
        bool IntersectRay(const MathPrim::Rayf&, Math::Vector3f&) override { return false; }
    } foreign;
    log.Clear();
    EXPECT_TRUE(actions.StartAction(dca::GetKey("gloss"), foreign, nullptr));
    EXPECT_EQ(log.Count(ArtChannel), 0);
}

using DisplayOverrides = ModelTest;

TEST_F(DisplayOverrides, AreAppliedByIdAndRestoredBackwards)
{
    struct Note : Instance::DisplayOverride
    {
        Note(std::string& into, char own) : text(into), letter(own) {}
        bool Apply() override { return (text += letter).empty(); }
        void Restore() override { text += char(std::toupper(letter)); }
        std::string& text;
        char letter;
    };
    // Declared before the instance so that it outlives the notes, which hold a reference to it.
    std::string order;
    const auto man = Spawn();
    // Overrides are applied by ascending id: a at -3, then b at 5, where it has replaced x. The
    // null for 5 is ignored and y is removed, so Render writes a, b and then, going backwards, B,
    // A.
    for (const auto& [id, letter] : {std::pair(5, 'x'), {-3, 'a'}, {5, 'b'}, {9, 'y'}})
    {
        man->AddDisplayOverride(id, std::make_unique<Note>(order, letter));
    }
    man->AddDisplayOverride(5, nullptr);
    man->RemoveDisplayOverride(9);
    man->Render();
    EXPECT_EQ(order, "abBA");
}
}
