/*
 * Checks how meshes with shaders and parameters reach the screen, chiefly that the device may
 * gather similar draws into one call without a visible difference. PosedQuad supplies a small mesh
 * with two bones; a test changes its parameters or the device's state, submits items and then
 * compares pixels and the number of calls. Reading a pixel or flushing brings out draws that are
 * still waiting, so the statistics are read after one of these. Further tests cover the choice of
 * programs, the parameter layouts, textures, shadows, reloading from files and light.
 */
#include "TestScreen.h"

#include <functional>
#include <optional>

#include "kits/script/LuaConfig.h"
#include "tests/kits/vault/TempFolder.h"

using ShaderTest = TestScreen;

namespace
{
/// Two bones: the first stays, the second moves 8 to the right.
struct PosedQuad
{
    // Builds an 8 by 8 quad whose four corners share the same weights, so it moves as one piece.
    // With a colour of 0 the vertices have no diffuse component at all, which is different from a
    // black one.
    PosedQuad(sp::Device& device, uint32_t weights, uint32_t colour = 0) // 0: none
        : vertices(device.CreateVertexSet()), indices(device.CreateIndexSet()), shader(device.CreateShader())
    {
        sp::VertexSet::ComponentList list;
        list.Add(sp::ComponentPosition, sp::TypeFloat3);
        list.Add(sp::ComponentBlendIndices, sp::TypeByte4);
        list.Add(sp::ComponentBlendWeights, sp::TypeByte4);
        if (colour)
        {
            list.Add(sp::ComponentDiffuse, sp::TypeByte4);
        }
        vertices->Create(list, sp::UsageStatic, 4);
        const uint32_t colours[4] = {colour, colour, colour, colour};
        vertices->WriteArray(sp::ComponentDiffuse, colours, 0, 4);
        const float positions[4][3] = {{0, 0, 0}, {8, 0, 0}, {0, 8, 0}, {8, 8, 0}};
        // Read from the lowest byte, this names bone 0 for influence 0 and bone 1 for influence 1.
        const uint32_t bones[4] = {0x00000100, 0x00000100, 0x00000100, 0x00000100}; // influences 0 and 1
        const uint32_t words[4] = {weights, weights, weights, weights};
        vertices->WriteArray(sp::ComponentPosition, positions, 0, 4);
        vertices->WriteArray(sp::ComponentBlendIndices, bones, 0, 4);
        vertices->WriteArray(sp::ComponentBlendWeights, words, 0, 4);
        indices->Create(sp::UsageStatic, 6);
        // Two triangles that share the edge from corner 1 to corner 2.
        const uint16_t corners[6] = {0, 1, 2, 2, 1, 3};
        indices->SetIndecies(0, 6, corners);

        shader->SetShaderName("test_posed");
        // Makes room for two bones. It has to come before the matrices are looked up, as the
        // shader's default layout doesn't contain them.
        shader->SetupBuffer(2, parameters);
        void* place = parameters.GetVoidPtr(
            {Dictionary::Instance().GetKey("blendMatrix"), 2, RunTimeStruct::GetTypeInfo_Math_Matrix43f()});
        Math::Matrix43f* matrices = static_cast<Math::Matrix43f*>(place);
        // Row 3 is the shift, so whatever follows the second bone fully moves 8 to the right.
        matrices[1].row[3] = {8, 0, 0};
    }

    // The item is given plain pointers to the members, which stay owned here. Call it once for
    // each draw; tests change the parameters in between.
    sp::DrawItem& MakeItem(sp::Device& device)
    {
        sp::DrawItem& item = device.AcquireDrawItem();
        item.Setup(vertices.get(), indices.get(), shader.get(), parameters, 2, 0, sp::DrawTriangles);
        return item;
    }

    std::unique_ptr<sp::VertexSet> vertices;
    std::unique_ptr<sp::IndexSet> indices;
    std::unique_ptr<sp::Shader> shader;
    RunTimeStruct::Buffer parameters;
};
}

TEST_F(ShaderTest, CardAndProcessorPoseAlike)
{
    const struct
    {
        // The last two rows have equal weights but differ in singleBone. With it on, the first
        // influence alone counts, so the quad stays although its weight belongs to the second.
        uint32_t weights; // influence 0 is byte 2, influence 1 is byte 1
        uint32_t singleBone;
        float moved;
    } cases[] = {{0x00FF0000, 0, 0}, {0x0000FF00, 0, 8}, {0x00808000, 0, 4}, {0x0000FF00, 1, 0}};
    for (const auto& item : cases)
    {
        PosedQuad quad(*device, item.weights);
        device->SetRenderState(sp::SingleBone, item.singleBone);
        Math::Vector3f positions[4];
        ASSERT_TRUE(device->SubmitDrawItemRanges(quad.MakeItem(*device), positions, 4));
        // Corner 3 starts at x 8. Half weights move it by 128 / 255 * 8, about 4.02, hence the
        // tolerance.
        EXPECT_NEAR(positions[3].x, 8 + item.moved, 0.1f);

        Begin();
        device->SubmitDrawItem(quad.MakeItem(*device));
        // The processor's result says where to look in the card's picture: the quad must start at
        // this column and end 7 further on. For the half weights these are 4 and 11, with black at
        // 12.
        const int left = int(std::lround(positions[0].x));
        EXPECT_EQ(GetPixel(left, 4), 0xFFFFFFFF);
        EXPECT_EQ(GetPixel(left + 7, 4), 0xFFFFFFFF);
        EXPECT_EQ(GetPixel(left + 8, 4), 0xFF000000);
    }
    // The state belongs to the device and would otherwise freeze the second bone in later draws.
    device->SetRenderState(sp::SingleBone, 0);
}

TEST_F(ShaderTest, InstancesAreDrawnFromTheirStream)
{
    PosedQuad quad(*device, 0x00FF0000);
    sp::VertexSet places;
    sp::VertexSet::ComponentList list;
    list.Add(sp::VertexComponent(14), sp::TypeFloat2);
    ASSERT_TRUE(places.Create(list, sp::UsageDynamic, 8));
    const float offsets[3][2] = {{0, 0}, {20, 0}, {40, 20}};
    ASSERT_TRUE(places.WriteArray(sp::VertexComponent(14), offsets, 0, 3));
    // Three offsets are written but two are in use, so the item is drawn twice and the place at
    // (40, 20) stays empty.
    places.SetVertexCount(2);

    Begin();
    sp::DrawItem& item = quad.MakeItem(*device);
    // Set after MakeItem, which fills in the rest of the item.
    item.SetStream(&places);
    device->SubmitDrawItem(item);
    EXPECT_EQ(GetPixel(4, 4), 0xFFFFFFFF);
    EXPECT_EQ(GetPixel(24, 4), 0xFFFFFFFF);
    EXPECT_EQ(GetPixel(44, 24), 0xFF000000) << "beyond the used ones";

    places.SetVertexCount(3); // written before, not drawn until now
    sp::DrawItem& again = quad.MakeItem(*device);
    again.SetStream(&places);
    device->SubmitDrawItem(again);
    EXPECT_EQ(GetPixel(44, 24), 0xFFFFFFFF);
}

TEST_F(ShaderTest, CopiesOfAMeshShareACallAndDifferInTheirMatrices)
{
    PosedQuad quad(*device, 0x0000FF00); // follows the second bone
    const RunTimeStruct::Ref tint(Key("tint"), 1, RunTimeStruct::GetTypeInfo_Math_Vector4f());
    const RunTimeStruct::Ref bones(Key("blendMatrix"), 2, RunTimeStruct::GetTypeInfo_Math_Matrix43f());
    Begin();
    device->ResetFrameStats();
    // The left edge ends up at x + boneX, so the four draws start at 0, 10, 20 and 30, whether the
    // world or the bone moved them. They share one parameter buffer that is overwritten each time,
    // so the values of a submitted draw must be kept apart from it.
    const auto draw = [&](float x, float boneX, const Math::Vector4f& colour) {
        Math::Matrix4f world = Math::Identity4;
        world.row[3].x = x;
        device->SetTransform(sp::WorldTransform, world);
        static_cast<Math::Matrix43f*>(quad.parameters.GetVoidPtr(bones))[1].row[3].x = boneX;
        RunTimeStruct::Write(tint, quad.parameters, colour);
        device->SubmitDrawItem(quad.MakeItem(*device));
    };
    constexpr Math::Vector4f white{1, 1, 1, 1}, red{1, 0, 0, 1};
    draw(0, 0, white);
    draw(10, 0, white);
    draw(10, 10, red);
    draw(10, 20, white);
    EXPECT_EQ(GetPixel(4, 4), 0xFFFFFFFF);
    EXPECT_EQ(GetPixel(14, 4), 0xFFFFFFFF);
    EXPECT_EQ(GetPixel(24, 4), 0xFFFF0000);
    EXPECT_EQ(GetPixel(34, 4), 0xFFFFFFFF);
    // The gap between the second quad, which ends at 18, and the third, which starts at 20.
    EXPECT_EQ(GetPixel(19, 4), 0xFF000000);
    sp::FrameStats stats{};
    device->GetFrameStats(stats);
    // The last white draw joins the first two although a red one came between them. The different
    // bone positions don't split a call; the tint does.
    EXPECT_EQ(stats.calls, 2u) << "one for each colour";
}

TEST_F(ShaderTest, CopiesOfAMeshShareACallInDifferentLight)
{
    PosedQuad quad(*device, 0x00FF0000);
    const RunTimeStruct::Ref glow(Key("glow"), 1, RunTimeStruct::GetTypeInfo_Math_Vector4f());
    const RunTimeStruct::Ref tint(Key("tint"), 1, RunTimeStruct::GetTypeInfo_Math_Vector4f());
    // A black tint leaves the glow as the source of colour, so the pixels tell which light a copy
    // received.
    RunTimeStruct::Write(tint, quad.parameters, Math::Vector4f{0, 0, 0, 1});
    sp::DrawMemory memory;
    const auto draw = [&](float x, sp::DrawMemory* kept) {
        Math::Matrix4f world = Math::Identity4;
        world.row[3].x = x;
        device->SetTransform(sp::WorldTransform, world);
        sp::DrawItem& item = quad.MakeItem(*device);
        if (kept)
        {
            // Fills the same item again, this time with memory that lasts from draw to draw.
            item.SetupInPlace(quad.vertices.get(), quad.indices.get(), quad.shader.get(), quad.parameters,
                              *kept, sp::DrawTriangles);
        }
        device->SubmitDrawItem(item);
    };
    Begin();
    device->ResetFrameStats();
    RunTimeStruct::Write(glow, quad.parameters, Math::Vector4f{1, 0, 0, 0});
    draw(0, nullptr);
    memory.SetLights(1);
    draw(8, &memory);
    RunTimeStruct::Write(glow, quad.parameters, Math::Vector4f{0, 1, 0, 0});
    draw(16, nullptr);
    // The number changes together with the glow. If the memory held on to the lights of the draw
    // at 8, the one at 24 would be red instead of green; the one at 32 then repeats it with
    // nothing changed.
    memory.SetLights(2);
    draw(24, &memory);
    draw(32, &memory);
    EXPECT_EQ(GetPixel(4, 4), 0xFFFF0000);
    EXPECT_EQ(GetPixel(12, 4), 0xFFFF0000);
    EXPECT_EQ(GetPixel(20, 4), 0xFF00FF00);
    EXPECT_EQ(GetPixel(28, 4), 0xFF00FF00);
    EXPECT_EQ(GetPixel(36, 4), 0xFF00FF00);
    sp::FrameStats stats{};
    device->GetFrameStats(stats);
    // Five draws with two kinds of light and two ways of setup, and still one call.
    EXPECT_EQ(stats.calls, 1u);
}

/// More than the memory for it holds at once, several times.
TEST_F(ShaderTest, CopiesKeepTheirPosesAndLightsWhenTheCardsMemoryIsUsedAgain)
{
    PosedQuad quad(*device, 0x0000FF00); // follows the second bone
    PosedQuad kept(*device, 0x0000FF00);
    const RunTimeStruct::Ref glow(Key("glow"), 1, RunTimeStruct::GetTypeInfo_Math_Vector4f());
    const RunTimeStruct::Ref tint(Key("tint"), 1, RunTimeStruct::GetTypeInfo_Math_Vector4f());
    const RunTimeStruct::Ref bones(Key("blendMatrix"), 2, RunTimeStruct::GetTypeInfo_Math_Matrix43f());
    // Refers straight into the parameter buffer, so the buffer must not be laid out anew while
    // this is in use.
    float& boneX = static_cast<Math::Matrix43f*>(quad.parameters.GetVoidPtr(bones))[1].row[3].x;
    RunTimeStruct::Write(tint, quad.parameters, Math::Vector4f{0, 0, 0, 1});
    RunTimeStruct::Write(tint, kept.parameters, Math::Vector4f{0, 0, 0, 1});
    RunTimeStruct::Write(glow, kept.parameters, Math::Vector4f{0, 0, 1, 0});
    sp::DrawMemory memory;
    memory.SetLights(1);
    const auto drawKept = [&](float y) {
        Math::Matrix4f world = Math::Identity4;
        world.row[3].y = y;
        device->SetTransform(sp::WorldTransform, world);
        sp::DrawItem& item = kept.MakeItem(*device);
        item.SetupInPlace(kept.vertices.get(), kept.indices.get(), kept.shader.get(), kept.parameters, memory,
                          sp::DrawTriangles);
        device->SubmitDrawItem(item);
        // The many copies below set no world transform of their own and rely on this one.
        device->SetTransform(sp::WorldTransform, Math::Identity4);
    };
    constexpr int copies = 40000, inSight = 8;
    for (int frame = 0; frame < 3; ++frame)
    {
        Begin();
        // Drawn with the same memory before and after the 40000 copies. Its lights are unchanged,
        // but the card's memory has been used again in between, so the second draw shows whether
        // they were put back.
        drawKept(16);
        for (int i = 0; i < copies; ++i)
        {
            // There are 5000 copies to a place. The first of them is visible and the others are
            // moved out of sight: i = 10000 gives place 2 at x 16, and i = 10001 goes to -100.
            const int place = i / (copies / inSight);
            boneX = i % (copies / inSight) == 0 ? float(8 * place) : -100.0f;
            // The colours alternate by place and swap in the next frame, so data left over from a
            // neighbour or from the frame before has the wrong colour.
            RunTimeStruct::Write(glow, quad.parameters,
                                 (place + frame) % 2 ? Math::Vector4f{1, 0, 0, 0}
                                                     : Math::Vector4f{0, 1, 0, 0});
            device->SubmitDrawItem(quad.MakeItem(*device));
        }
        drawKept(32);
        for (int place = 0; place < inSight; ++place)
        {
            EXPECT_EQ(GetPixel(8 * place + 4, 4), (place + frame) % 2 ? 0xFFFF0000 : 0xFF00FF00) << place;
        }
        // The kept mesh follows its second bone to x 8 to 16, and the world moves it to y 16 and
        // then 32. These points are the middles of both squares.
        EXPECT_EQ(GetPixel(12, 20), 0xFF0000FF);
        EXPECT_EQ(GetPixel(12, 36), 0xFF0000FF);
        EXPECT_EQ(GetPixel(20, 20), 0xFF000000);
        device->EndFrame();
    }
}

TEST_F(ShaderTest, NoLightShinesOnACopyWhoseParametersHaveNone)
{
    PosedQuad lit(*device, 0x00FF0000);
    PosedQuad bare(*device, 0x00FF0000);
    const RunTimeStruct::Ref glow(Key("glow"), 1, RunTimeStruct::GetTypeInfo_Math_Vector4f());
    const RunTimeStruct::Ref tint(Key("tint"), 1, RunTimeStruct::GetTypeInfo_Math_Vector4f());
    RunTimeStruct::Layout layout;
    layout.AddMember(tint.key, tint.type, 1);
    // Lays the buffer out again with the tint alone, so it has neither glow nor matrices.
    bare.parameters.Reset();
    ASSERT_TRUE(bare.parameters.Setup(layout));
    for (PosedQuad* quad : {&lit, &bare})
    {
        RunTimeStruct::Write(tint, quad->parameters, Math::Vector4f{0, 0, 0, 1});
    }
    RunTimeStruct::Write(glow, lit.parameters, Math::Vector4f{1, 1, 1, 0});
    // A green background tells a black quad from one that is missing.
    Begin(0xFF00FF00);
    device->SubmitDrawItem(lit.MakeItem(*device));
    EXPECT_EQ(GetPixel(4, 4), 0xFFFFFFFF);
    device->SubmitDrawItem(bare.MakeItem(*device));
    // Both meshes cover the same pixels. White here would mean that the second took over the glow
    // of the first.
    EXPECT_EQ(GetPixel(4, 4), 0xFF000000);
}

TEST_F(ShaderTest, MeshesTakeNothingFromThoseDeletedBefore)
{
    // The mesh in the middle has red vertices. The last one has none, so it must be white again
    // and not pick up the red. Each is destroyed at the end of its round, before the next is
    // built.
    for (const uint32_t colour : {0u, 0xFFFF0000u, 0u})
    {
        // the context gives it the names of the last one's buffers
        PosedQuad quad(*device, 0x00FF0000, colour);
        Begin();
        device->SubmitDrawItem(quad.MakeItem(*device));
        EXPECT_EQ(GetPixel(4, 4), colour ? colour : 0xFFFFFFFF);
        EXPECT_EQ(GetPixel(12, 4), 0xFF000000);
        device->EndFrame();
    }
}

TEST_F(ShaderTest, WhereOrderShowsOnlyCopiesThatFollowEachOtherShareACall)
{
    PosedQuad quad(*device, 0x00FF0000); // follows the first bone
    const RunTimeStruct::Ref tint(Key("tint"), 1, RunTimeStruct::GetTypeInfo_Math_Vector4f());
    const auto countCalls = [&] {
        device->ResetFrameStats();
        // The quads are 8 wide and 4 apart, so neighbours overlap. In colour the order counts: the
        // whites at 0 and 4 share a call, red needs one, and the white at 12 can't go back before
        // it, which makes 3. Without colours that white joins the others, which makes 2.
        for (const auto& [x, isRed] : {std::pair(0, false), {4, false}, {8, true}, {12, false}})
        {
            Math::Matrix4f world = Math::Identity4;
            world.row[3].x = float(x);
            device->SetTransform(sp::WorldTransform, world);
            RunTimeStruct::Write(tint, quad.parameters,
                                 isRed ? Math::Vector4f{1, 0, 0, 1} : Math::Vector4f{1, 1, 1, 1});
            device->SubmitDrawItem(quad.MakeItem(*device));
        }
        // No pixel is read here, so waiting draws have to be pushed out before they can be
        // counted.
        device->FlushQueuedDraws();
        sp::FrameStats stats{};
        device->GetFrameStats(stats);
        return stats.calls;
    };
    Begin();
    device->PushTechnique(Key("premultiplied"));
    EXPECT_EQ(countCalls(), 3u);
    EXPECT_EQ(GetPixel(6, 4), 0xFFFFFFFF);
    // Red covers 8 to 16 and lies over the white quad that ends at 12; column 14 belongs to the
    // last white one, from 12 to 20.
    EXPECT_EQ(GetPixel(10, 4), 0xFFFF0000) << "over the white ones before";
    EXPECT_EQ(GetPixel(14, 4), 0xFFFFFFFF) << "over the red one";

    sp::Texture depth;
    ASSERT_TRUE(
        depth.Create({.width = 16, .height = 16, .format = sp::Texture::FormatDepth, .renderTarget = true}));
    sp::RenderTarget target;
    // The target has depth and no colour texture.
    target.depth = &depth;
    ASSERT_TRUE(device->BeginTarget(target));
    EXPECT_EQ(countCalls(), 2u) << "no colours, so nothing shows the order";
    device->PopTechnique();
}

TEST_F(ShaderTest, ASetThatIsFilledAnewForEachDrawSharesACall)
{
    sp::VertexSet vertices;
    sp::IndexSet indices;
    sp::VertexSet::ComponentList list;
    list.Add(sp::ComponentPosition, sp::TypeFloat3);
    list.Add(sp::ComponentDiffuse, sp::TypeByte4);
    ASSERT_TRUE(vertices.Create(list, sp::UsageDynamic, 8));
    ASSERT_TRUE(indices.Create(sp::UsageDynamic, 6));
    const uint16_t corners[6] = {0, 1, 2, 2, 1, 3};
    indices.SetIndecies(0, 6, corners);
    sp::SimpleShader shader("rendersimple");
    const auto draw = [&](float x, uint32_t colour) {
        const float positions[4][3] = {{x, 0, 0}, {x + 8, 0, 0}, {x, 8, 0}, {x + 8, 8, 0}};
        const uint32_t colours[4] = {colour, colour, colour, colour};
        // The set has room for 8 vertices and 4 are used. It is refilled while earlier draws from
        // it may still wait, so those must keep the contents they were submitted with.
        vertices.SetVertexCount(4);
        vertices.WriteArray(sp::ComponentPosition, positions, 0, 4);
        vertices.WriteArray(sp::ComponentDiffuse, colours, 0, 4);
        sp::DrawItem& item = device->AcquireDrawItem();
        item.Setup(&vertices, &indices, &shader.GetShader(), shader.GetDataBuffer(), 0, 0, sp::DrawTriangles);
        device->SubmitDrawItem(item);
    };
    Begin();
    device->ResetFrameStats();
    draw(0, 0xFFFF0000);
    draw(20, 0xFF00FF00);
    draw(4, 0xFF0000FF);
    EXPECT_EQ(GetPixel(2, 4), 0xFFFF0000);
    EXPECT_EQ(GetPixel(24, 4), 0xFF00FF00);
    // Blue covers 4 to 12 and red 0 to 8. Sharing a call must not change the order of the
    // overlapping part.
    EXPECT_EQ(GetPixel(6, 4), 0xFF0000FF) << "the last one lies on top";
    sp::FrameStats stats{};
    device->GetFrameStats(stats);
    EXPECT_EQ(stats.calls, 1u);

    // unchanged, it is still drawn
    Begin();
    // The set isn't filled again in this frame. It still holds the blue quad, whose last columns
    // include 10.
    sp::DrawItem& again = device->AcquireDrawItem();
    again.Setup(&vertices, &indices, &shader.GetShader(), shader.GetDataBuffer(), 0, 0, sp::DrawTriangles);
    device->SubmitDrawItem(again);
    EXPECT_EQ(GetPixel(10, 4), 0xFF0000FF);
}

/// Draws may wait for others like them, but nobody can tell.
TEST_F(ShaderTest, AMeshIsDrawnAsEverythingWasWhenItWasSubmitted)
{
    // Optional, so that a change can destroy the mesh while its draw is still waiting.
    std::optional<PosedQuad> quad;
    const float elsewhere[4][3] = {{40, 40, 0}, {48, 40, 0}, {40, 48, 0}, {48, 48, 0}};
    // Each entry changes one thing after the submission. The pixel at (4, 4) must stay white, as
    // it would be if the mesh had been drawn at once.
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"view", [&] { device->SetTransform(sp::ViewTransform, Math::Identity4); }},
        {"scissor",
         [&] {
             // Leaves a tenth of the width and height at the lower right, far away from the quad.
             device->SetScissor({0.9f, 1, 0.9f, 1});
         }},
        {"option", [&] { device->SetOption(Key("camouflage"), Key("on")); }},
        {"vertices",
         [&] {
             // Moves the mesh and draws it again at (40, 40). The first draw must not follow it
             // there.
             quad->vertices->WriteArray(sp::ComponentPosition, elsewhere, 0, 4);
             device->SubmitDrawItem(quad->MakeItem(*device));
         }},
        {"end of the mesh", [&] { quad.reset(); }},
    };
    for (const auto& [name, change] : changes)
    {
        quad.emplace(*device, 0x00FF0000);
        Begin();
        device->SubmitDrawItem(quad->MakeItem(*device));
        change();
        EXPECT_EQ(GetPixel(4, 4), 0xFFFFFFFF) << name;
        // These two would carry over into the next round. Clearing the option is harmless where it
        // wasn't set.
        device->ClearOption(Key("camouflage"));
        device->SetScissor({0, 1, 0, 1});
    }

    quad.emplace(*device, 0x00FF0000);
    Begin();
    device->SubmitDrawItem(quad->MakeItem(*device));
    // With depth ignored, the order decides: a waiting mesh that came out after this quad would
    // cover the blue. The quad is 4 wide, so column 6 still shows the mesh.
    device->PushTechnique(Key("nodepth"));
    DrawQuad(0, 0, 4, 8, 0xFF0000FF);
    device->PopTechnique();
    EXPECT_EQ(GetPixel(2, 4), 0xFF0000FF) << "drawn later";
    EXPECT_EQ(GetPixel(6, 4), 0xFFFFFFFF);
}

TEST_F(ShaderTest, OptionsAndTechniquesChooseThePrograms)
{
    PosedQuad quad(*device, 0x00FF0000);
    // Each draw lands on the same pixels, so the value returned is that of the latest program.
    const auto draw = [&] {
        device->SubmitDrawItem(quad.MakeItem(*device));
        return GetPixel(1, 1);
    };
    Begin();
    EXPECT_EQ(draw(), 0xFFFFFFFF);
    device->PushTechnique(Key("default_lit_high"));
    EXPECT_EQ(draw(), 0xFFFFFF00);
    // The option is set while the technique is still pushed, so the blue comes from both together.
    // Taking both away leads back to the first program.
    device->SetOption(Key("camouflage"), Key("on"));
    EXPECT_EQ(draw(), 0xFF0000FF);
    device->ClearOption(Key("camouflage"));
    device->PopTechnique();
    EXPECT_EQ(draw(), 0xFFFFFFFF);
}

TEST_F(ShaderTest, ParametersAreAsTheFilesSay)
{
    sp::Shader shader;
    // Refused names come first, and the same object must still accept a good one after them.
    EXPECT_FALSE(shader.SetShaderName("no such shader"));
    EXPECT_FALSE(shader.SetShaderName("test_bad")) << "has a bad line";
    ASSERT_TRUE(shader.SetShaderName("test_posed"));
    ASSERT_EQ(shader.GetParameterCount(), 3);
    EXPECT_EQ(shader.GetParameter(0).scope, sp::ScopeEngine);
    EXPECT_EQ(shader.GetParameter(1).scope, sp::ScopeInstance);
    // The matrices are the third parameter. Their number depends on the mesh, so they join a
    // buffer once the bones are known.
    EXPECT_EQ(shader.GetDefaultLayout().GetMemberCount(), 2) << "without the matrices";

    RunTimeStruct::Buffer buffer;
    shader.PrepareForBones(5);
    ASSERT_TRUE(shader.PrepareBuffer(buffer));
    EXPECT_EQ(buffer.GetLayout()->FindMember(Key("blendMatrix"))->count, 5);
    const RunTimeStruct::Ref tint(Key("tint"), 1, RunTimeStruct::GetTypeInfo_Math_Vector4f());
    // The fourth component of the tint is 1 before anything is written, which is its default.
    EXPECT_EQ(static_cast<const float*>(buffer.GetVoidPtr(tint))[3], 1);
    ASSERT_TRUE(RunTimeStruct::Write(tint, buffer, Math::Vector4f{1, 2, 3, 4}));
    // Preparing a buffer that already has the layout must keep its values, or parameters set
    // earlier would be lost: 4 stays and doesn't fall back to 1.
    ASSERT_TRUE(shader.PrepareBuffer(buffer));
    EXPECT_EQ(static_cast<const float*>(buffer.GetVoidPtr(tint))[3], 4) << "has the layout already";

    const sp::VertexSet::ComponentList* components =
        sp::ShaderDatabase::Instance().GetScriptComponentList("test_posed");
    ASSERT_TRUE(components);
    EXPECT_TRUE(components->IsUsed(sp::ComponentBlendWeights));
    EXPECT_FALSE(components->IsUsed(sp::ComponentNormal));
}

TEST_F(ShaderTest, EveryShaderCompilesWithEachOption)
{
    Begin();
    const sp::ShaderDatabase& shaders = sp::ShaderDatabase::Instance();
    for (const std::string& name : shaders.GetShaderNames())
    {
        // Starts with an empty key, which stands for no option. Options are then turned on one at
        // a time, so a shader with three is tried four times; combinations are not tried.
        std::vector<Dictionary::Key> options = {{}};
        for (const sp::ShaderSource::Option& option : shaders.Find(name)->options)
        {
            options.push_back(option.name);
        }
        for (const Dictionary::Key option : options)
        {
            device->PushOption(option, Key("on"));
            EXPECT_TRUE(device->IsShaderUsable(name.c_str()))
                << name << " " << Dictionary::Instance().GetString(option);
            device->PopOption(option);
        }
    }
}

TEST_F(ShaderTest, EachTextureOfAShaderIsItsOwn)
{
    sp::Texture red, blue;
    for (const auto& [texture, colour] : {std::pair{&red, 0xFFFF0000u}, {&blue, 0xFF0000FFu}})
    {
        ASSERT_TRUE(texture->Create({1, 1}));
        ASSERT_TRUE(texture->Upload({}, &colour, 4));
    }
    sp::SimpleShader shader("simple_blend_tex");
    SetTexture(shader, "tex0", red);
    SetTexture(shader, "tex1", blue);
    // At 1 the second texture is all that shows. If tex1 were read from the place of tex0, the
    // pixel would be red.
    ASSERT_TRUE(RunTimeStruct::Write({Key("blendAmount"), 1, RunTimeStruct::GetTypeInfo_float()},
                                     shader.GetDataBuffer(), 1.0f));
    Begin();
    DrawQuad(0, 0, Width, Height, 0xFFFFFFFF, shader);
    EXPECT_EQ(GetPixel(8, 8), 0xFF0000FF);
}

TEST_F(ShaderTest, ADepthTargetShadowsWhatLiesBehind)
{
    sp::Texture depth;
    ASSERT_TRUE(
        depth.Create({.width = 16, .height = 16, .format = sp::Texture::FormatDepth, .renderTarget = true}));
    Begin();
    const sp::Device::TargetState screen = device->SaveTargets();
    sp::RenderTarget target;
    target.depth = &depth;
    target.clearFlags = sp::ClearDepth;
    ASSERT_TRUE(device->BeginTarget(target));
    // Writes 0.4 into the left half; the right half keeps the cleared depth.
    DrawQuad(0, 0, Width / 2, Height, 0xFFFFFFFF, nullptr, 0.4f);
    device->RestoreTargets(screen);

    // the test shader compares with depth 0.5
    sp::SimpleShader shader("test_shadow");
    DrawQuad(0, 0, Width, Height, 0xFFFFFFFF, shader);
    EXPECT_EQ(GetPixel(8, 8), 0xFFFFFFFF) << "without a map everything is lit";
    // Now 0.5 lies behind the 0.4 on the left, which is in shadow, and in front of the cleared
    // depth on the right, which stays lit.
    device->SetGlobalTexture(Key("testShadowMap"), &depth);
    DrawQuad(0, 0, Width, Height, 0xFFFFFFFF, shader);
    EXPECT_EQ(GetPixel(8, 8), 0xFF000000);
    EXPECT_EQ(GetPixel(Width - 8, 8), 0xFFFFFFFF);
    // The depth texture is local, so the device must let go of it before the test ends.
    device->SetGlobalTexture(Key("testShadowMap"), nullptr);
}

TEST_F(ShaderTest, ReloadingTakesOverChangedFiles)
{
    const TempFolder folder;
    // Makes the files written to the temporary folder visible as data for as long as the test
    // runs.
    const TempAlias alias("data", "changing", folder.path, 2, StreamRead);
    // Writes the whole file again with another expression for the colour. Both stages live in one
    // file, and VERTEX chooses between them.
    const auto write = [&](const std::string& colour) {
        folder.Write("Shaders/changing.glsl", "//@shader test_changing\n//@vertex 0\n"
                                              "#ifdef VERTEX\nvec4 vertex() { return project(position); }\n"
                                              "#else\nvec4 fragment() { return " +
                                                  colour + "; }\n#endif\n");
    };
    LuaConfig lua;
    LuaDrawKit::Initialize(lua);
    write("vec4(1.0, 0.0, 0.0, 1.0)");
    ASSERT_TRUE(lua.RunString("shaderreload()", false));
    // Made once and kept across the next reload, so the green pixel shows that existing shaders
    // follow the new file.
    sp::SimpleShader shader("test_changing");
    Begin();
    DrawQuad(0, 0, Width, Height, 0xFFFFFFFF, shader);
    EXPECT_EQ(GetPixel(1, 1), 0xFFFF0000);

    write("vec4(0.0, 1.0, 0.0, 1.0)");
    ASSERT_TRUE(lua.RunString("shaderreload() devicestats()", false));
    DrawQuad(0, 0, Width, Height, 0xFFFFFFFF, shader);
    EXPECT_EQ(GetPixel(1, 1), 0xFF00FF00);

    // A file that doesn't compile is no error for the script; it makes the shader unusable. The
    // next good file must bring it back.
    write("nonsense");
    ASSERT_TRUE(lua.RunString("shaderreload()", false));
    EXPECT_FALSE(device->IsShaderUsable("test_changing"));
    write("vec4(0.0)");
    ASSERT_TRUE(lua.RunString("shaderreload()", false));
    EXPECT_TRUE(device->IsShaderUsable("test_changing"));

    LuaDrawKit::Shutdown();
    // The function leaves the script together with the kit, so the same line now fails.
    EXPECT_FALSE(lua.RunString("shaderreload()", false));
}

/// A surface that looks up, lit in three ways by light of one colour from above.
TEST_F(ShaderTest, LightFromAboveFallsOnWhatLooksUp)
{
    sp::SimpleShader shader("test_lit");
    RunTimeStruct::Buffer& buffer = shader.GetDataBuffer();
    // Gives the address of the floats in the shader's own buffer, so a value written through it is
    // used by the next draw.
    const auto find = [&](const char* name, const RunTimeStruct::TypeInfo* type, int length = 1) {
        return static_cast<float*>(buffer.GetVoidPtr({Key(name), length, type}));
    };
    const RunTimeStruct::TypeInfo* vector4 = RunTimeStruct::GetTypeInfo_Math_Vector4f();
    Begin();
    const auto draw = [&] {
        DrawQuad(0, 0, Width, Height, 0xFFFFFFFF, shader);
        return GetPixel(8, 8);
    };
    EXPECT_EQ(draw(), 0xFF000000);

    float* sun = find("DirLight0_Diffuse", vector4);
    ASSERT_TRUE(sun);
    sun[0] = 0.5f;
    EXPECT_TRUE(IsNear(draw(), 0xFF800000));
    // Turned off again, so that the next part measures the other light alone.
    sun[0] = 0;

    // the seven constants of the nine coefficients c of a light
    for (const float travel : {-1.0f, 1.0f})
    {
        Math::Vector3f c[9];
        device->LightToSH({0, travel, 0}, {0, 0.5f, 0}, c);
        // Seven vectors of four floats. Green uses the second (from 4), the fifth (from 16) and
        // the y of the last (6 * 4 + 1 = 25).
        float* constants = find("SHLight", vector4, 7);
        ASSERT_TRUE(constants);
        const float green[2][4] = {
            {-0.325735f * c[3].y, -0.325735f * c[1].y, 0.325735f * c[2].y,
             0.282095f * c[0].y - 0.078848f * c[6].y},
            {0.273137f * c[4].y, -0.273137f * c[5].y, 0.236544f * c[6].y, -0.273137f * c[7].y}};
        std::copy_n(green[0], 4, constants + 4);
        std::copy_n(green[1], 4, constants + 16);
        constants[25] = 0.136569f * c[8].y;
        // Takes the green byte. Light of 0.5 from above should give 128 and light from below
        // nothing; nine coefficients only approximate this, hence the tolerance of 10.
        const uint32_t lit = draw() >> 8 & 255;
        EXPECT_NEAR(int(lit), travel < 0 ? 128 : 0, 10)
            << "light that travels " << (travel < 0 ? "down" : "up");
    }

    // half of the map is hidden
    sp::Texture fog;
    ASSERT_TRUE(fog.Create({.width = 2, .height = 1, .format = sp::Texture::FormatRed}));
    // 0 means visible and 255 hidden. The scale of 1 / Width maps the screen to 0 to 1, so x 2
    // falls into the first cell and Width - 2 into the second.
    const uint8_t cells[2] = {0, 255};
    ASSERT_TRUE(fog.Upload({}, cells, 2));
    sun[0] = sun[1] = sun[2] = 1;
    device->SetGlobalTexture(Key("FOWTexture"), &fog);
    device->SetShaderConstant(Key("FOWTextureWorldScaleOffset"), {1.0f / Width, 1, 0, 0});
    draw();
    EXPECT_EQ(GetPixel(2, 2), 0xFFFFFFFF);
    EXPECT_EQ(GetPixel(Width - 2, 2), 0xFF000000);
    // With the option off the map is ignored, although it is still set, and the hidden half is lit
    // again.
    device->PushOption(Key("FOW"), Key("off"));
    draw();
    EXPECT_EQ(GetPixel(Width - 2, 2), 0xFFFFFFFF);
    device->PopOption(Key("FOW"));
    device->SetGlobalTexture(Key("FOWTexture"), nullptr);
}
