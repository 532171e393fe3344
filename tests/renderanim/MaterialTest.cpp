/*
 * Checks how a material takes its channels from a shader, keeps values and textures for them, and
 * hands both to a draw. The fixture writes a small shader file and sets up a device that reads it,
 * after which SetShader can find shaders by name. Values that may differ between objects travel
 * through a pose buffer, the others straight from the material into the draw buffer. Further tests
 * compare materials and send them through a chunk in memory.
 */
#include "renderanim/Material.h"

#include <gtest/gtest.h>

#include "kits/draw/Device.h"
#include "kits/vault/Chunky.h"
#include "renderanim/MaterialChunk.h"
#include "renderanim/ObjectBag.h"
#include "renderanim/texture/TextureSet.h"
#include "tests/kits/core/TempFolder.h"

namespace
{
Dictionary::Key Key(const char* text)
{
    return Dictionary::Instance().GetKey(text);
}

/// Materials with a shader of each kind of parameter.
class MaterialTest : public testing::Test
{
protected:
    // The files must be written before Setup, which reads the shaders from this folder.
    MaterialTest()
    {
        shaders.Write("common.glsl", "// nothing is shared");
        // In "paint" the engine's own "light" is no channel of the material. The other four are,
        // in this order: skin 0, tint 1, heat 2 and wobble 3. Several tests rely on these numbers.
        shaders.Write("paint.glsl",
                      "//@vertex 0\n"
                      "//@shader paint\n"
                      "//@param engine vec4 light\n"
                      "//@param texture skin\n"
                      "//@param vec4 tint = 1 2 3 4\n"
                      "//@param instance float heat = 0.5\n"
                      "//@param instance vec3 wobble = 1 1 1\n"
                      "//@shader engine_only\n"
                      "//@param engine vec4 light\n"
                      "//@shader paint_Billboard\n"
                      "//@shader rendersimple\n//@shader ui\n//@shader font\n"); // the device needs these
        sp::Device::InspectDevices({});
        EXPECT_TRUE(sp::Device::Setup(sp::Device::GetDeviceList().back(), "materials:", {}));
    }
    // The resources are released while the device that made their textures still exists.
    ~MaterialTest() override
    {
        Inv::Shutdown();
        sp::Device::Shutdown();
    }

    // The channels hold the defaults of the shader afterwards, so two materials made here differ
    // in nothing but their name.
    static std::unique_ptr<ra::Material> Make(const char* name)
    {
        auto material = std::make_unique<ra::Material>();
        material->SetName(name);
        EXPECT_TRUE(material->SetShader("paint"));
        return material;
    }

    TempFolder shaders{"materials"};
};

TEST_F(MaterialTest, FillsADrawWithItsValuesAndThoseOfTheObject)
{
    const std::unique_ptr<ra::Material> material = Make("cloth");
    // A refused shader changes nothing: the four channels of "paint" are still there.
    EXPECT_FALSE(material->SetShader("nothing"));
    ASSERT_EQ(material->GetChannelCount(), 4);
    uint32_t channel = 99;
    ASSERT_TRUE(material->FindTextureChannel(Key("tint"), channel));
    EXPECT_EQ(material->GetChannelSize(channel), 16u);
    // Writes into the material itself. Only x changes, from 1 to 9; y keeps its default of 2, as
    // the draw shows below.
    static_cast<Math::Vector4f*>(material->GetChannelValue(channel))->x = 9;

    RunTimeStruct::Layout layout;
    material->AddChannelMembers(layout);
    ASSERT_EQ(layout.GetMemberCount(), 1) << "vectors of three can't differ from object to object";
    RunTimeStruct::Buffer pose, draw;
    pose.Setup(layout);
    // Gives the pose the 0.5 of the shader, which an object can then overwrite with its own value.
    material->WriteChannelDefaults(pose);
    // In a pose the member carries the name of its material, so that two materials with a "heat"
    // of their own don't share one value. In the draw buffer it is plain "heat".
    const RunTimeStruct::Ref heat(Key("material:cloth:channel:heat"), 1, RunTimeStruct::GetTypeInfo_float());
    ASSERT_NE(pose.GetVoidPtr(heat), nullptr);
    EXPECT_EQ(*static_cast<float*>(pose.GetVoidPtr(heat)), 0.5f);
    *static_cast<float*>(pose.GetVoidPtr(heat)) = 0.8f;

    // Has to come before the values are filled in, because the buffer gets its layout here.
    material->PrepareShaderBuffer(0, draw);
    // Brings both sources together: tint comes from the material, heat from the pose, where it is
    // 0.8 by now.
    material->FillParameterBuffer(pose, draw);
    const auto* tint = static_cast<const Math::Vector4f*>(
        draw.GetVoidPtr({Key("tint"), 1, RunTimeStruct::GetTypeInfo_Math_Vector4f()}));
    ASSERT_NE(tint, nullptr);
    EXPECT_EQ(tint->x, 9);
    EXPECT_EQ(tint->y, 2);
    EXPECT_EQ(*static_cast<float*>(draw.GetVoidPtr({Key("heat"), 1, RunTimeStruct::GetTypeInfo_float()})),
              0.8f);
}

TEST_F(MaterialTest, TexturesBelongToTheirChannel)
{
    const std::unique_ptr<ra::Material> a = Make("a"), b = Make("b");
    auto* set = ra::TextureSet::Create(sp::Device::Instance()->CreateTexture());
    set->SetName("skin of a");
    const Inv::ResourceRef texture = Inv::Warehouse::AddResource(set, ra::TextureSetTypeInfo());
    uint32_t skin = 0, tint = 0;
    // Both materials use one shader, so the numbers found in one hold for the other too.
    ASSERT_TRUE(a->FindTextureChannel(Key("skin"), skin) && a->FindTextureChannel(Key("tint"), tint));
    // "tint" is a vector and can't take a texture. The refusal is a return value, not an
    // exception.
    EXPECT_FALSE(a->SetChannelTexture(tint, texture));
    EXPECT_FALSE(ra::Material::IsSame(a.get(), b.get())) << "without a texture nothing is alike";
    EXPECT_TRUE(a->SetChannelTexture(skin, texture));
    EXPECT_TRUE(b->SetChannelTexture(skin, texture));
    EXPECT_TRUE(ra::Material::IsSame(a.get(), b.get()));
    // One differing number is enough to make them unlike, even with the same texture.
    static_cast<float*>(b->GetChannelValue(tint))[0] = 7;
    EXPECT_FALSE(ra::Material::IsSame(a.get(), b.get()));

    RunTimeStruct::Buffer draw;
    a->PrepareShaderBuffer(0, draw);
    // Needs no pose: for a texture the shader gets its 64-bit handle, which comes from the
    // material alone.
    a->FillConstantParameters(draw);
    const RunTimeStruct::Ref place(Key("skin"), 1, RunTimeStruct::GetTypeInfo_sp_Texture());
    EXPECT_EQ(*static_cast<uint64_t*>(draw.GetVoidPtr(place)), set->GetTexture()->GetHandle());

    // The texture came in by AddResource and therefore counts as shared. One added by
    // AddHiddenResource, as in the next test, is of the other kind.
    std::set<Inv::Resource*> shared, hidden;
    a->CollectTextures(shared, hidden);
    EXPECT_EQ(shared.size(), 1u);
    EXPECT_TRUE(hidden.empty());
}

TEST_F(MaterialTest, ComesBackFromItsChunk)
{
    ra::TextureSet* set = ra::TextureSet::Create(new sp::Texture);
    set->SetName("art/wool");
    ra::ObjectBag bag;
    bag.AddTextureSet(Inv::Warehouse::AddHiddenResource(set, ra::TextureSetTypeInfo()));
    // Takes a description as well as a finished material, since both can be written. Textures are
    // stored by name and looked up in the bag on reading.
    const auto passThroughFile = [&](const auto& material) {
        RamStream stream;
        Chunky file(stream);
        ra::WriteMaterial(file, material);
        stream.SetPosition(0);
        return ra::ReadMaterial(file, bag);
    };

    // "Art\Wool" has to find "art/wool", so neither case nor the kind of slash matters. A value
    // for a channel the shader lacks is passed over without an error.
    ra::MaterialDescription cloth{
        "cloth", "paint", {{"skin", "Art\\Wool"}}, {{"unknown", {1}}, {"tint", {5, 6, 7, 8}}}};
    const std::unique_ptr<ra::Material> read = passThroughFile(cloth);
    Inv::ResourceRef skin;
    // The very texture set of the bag, not a copy of it.
    EXPECT_TRUE(read->GetChannelTexture(0, skin) && skin.Data<ra::TextureSet>() == set);
    EXPECT_EQ(*static_cast<Math::Vector4f*>(read->GetChannelValue(1)), (Math::Vector4f{5, 6, 7, 8}));
    EXPECT_TRUE(ra::Material::IsSame(passThroughFile(*read).get(), read.get()));

    // "heat" is a single float, so two numbers for it are an error, unlike a name that is unknown.
    cloth.values.push_back({"heat", {1, 2}});
    EXPECT_THROW(passThroughFile(cloth), std::runtime_error);
    cloth.values.clear();
    // The values are cleared first, so that only the overlong name can be the cause.
    cloth.textures = {{"skin", std::string(1024, 'x')}};
    EXPECT_THROW(passThroughFile(cloth), std::runtime_error);
}

TEST_F(MaterialTest, AShaderMayLeaveNothingToTheMaterial)
{
    // Having no channels is no failure: SetShader still succeeds.
    ra::Material material;
    EXPECT_TRUE(material.SetShader("engine_only"));
    EXPECT_EQ(material.GetChannelCount(), 0);
    EXPECT_FALSE(material.IsBillboard());
    ra::Material flat;
    // The shader declares nothing, so it is its name alone that makes the material a billboard.
    EXPECT_TRUE(flat.SetShader("paint_Billboard"));
    EXPECT_TRUE(flat.IsBillboard());
}
}
