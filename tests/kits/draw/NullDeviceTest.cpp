/*
 * Runs the same short program on the drawing device and then on the one started with Start(true),
 * and compares what both recorded, so that code can rely on the second where nothing is drawn.
 * RunProgram collects the draw records, the vertex bytes and a target's width in an Outcome, and
 * the test compares the two. The VertexSet tests after it need no device fixture: they fix the
 * byte layout of vertices and of packed values, which other code and stored data have to match.
 */
#include "TestScreen.h"

/// One small program for both devices.
class NullDeviceTest : public TestScreen
{
protected:
    struct Outcome
    {
        std::vector<sp::Device::DrawRecord> draws;
        std::vector<uint8_t> vertices;
        int targetWidth = 0;
    };

    // Uses EXPECT instead of ASSERT because it returns a value, so it runs to the end after a
    // failure. The result of BeginFrame is ignored on purpose: the second device answers false,
    // and the program must work there too.
    Outcome RunProgram()
    {
        Outcome outcome;
        device->SetRecorder(&outcome.draws);
        device->BeginFrame();
        device->Clear(sp::ClearAll, 0, 1, 0);
        SetFlatView();

        sp::Texture texture, drawn;
        EXPECT_TRUE(texture.Create({.width = 4, .height = 4, .levels = 0}));
        sp::Texture::Locked locked;
        EXPECT_TRUE(texture.LockRegion({}, 1, locked));
        // The pitch comes from the lock, as a row may take more bytes than its texels need. Four
        // rows are filled.
        std::memset(locked.data, 0x80, size_t(locked.pitch) * 4);
        texture.Unlock();
        EXPECT_TRUE(texture.GenerateMips());
        EXPECT_TRUE(drawn.Create(sp::Texture::MakeFormat("target", 32, 16)));

        const sp::Device::TargetState screen = device->SaveTargets();
        sp::RenderTarget target;
        target.AddTarget(&drawn);
        EXPECT_TRUE(device->BeginTarget(target));
        int height = 0;
        device->GetTargetSize(outcome.targetWidth, height);
        device->PushTechnique(Key("additive"));
        DrawQuad(0, 0, 8, 8, 0xFFFFFFFF, &texture);
        device->PopTechnique();
        device->RestoreTargets(screen);

        sp::VertexSet set;
        sp::VertexSet::ComponentList list;
        list.Add(sp::ComponentPosition, sp::TypeFloat3);
        list.Add(sp::ComponentDiffuse, sp::TypeByte4);
        EXPECT_TRUE(set.Create(list, sp::UsageDynamic, 3));
        int stride = 0;
        auto* colour = static_cast<uint8_t*>(set.LockArray(sp::ComponentDiffuse, 2, stride));
        for (int i = 0; i < 3; ++i)
        {
            // Steps by the stride of the whole vertex, since colours lie between positions. The
            // three vertices get the bytes 1, 2 and 3, so a mix-up would show in the comparison.
            std::memset(colour + i * stride, i + 1, 4);
        }
        set.UnlockArray(sp::ComponentDiffuse);
        sp::Shader shader;
        EXPECT_TRUE(shader.SetShaderName("rendersimple_notex"));
        RunTimeStruct::Buffer parameters;
        sp::DrawItem& item = device->AcquireDrawItem();
        item.Setup(&set, nullptr, &shader, parameters, 0, 0, sp::DrawTriangles);
        device->SubmitDrawItem(item);
        device->EndFrame();
        // The recorder points into a local object, so it is taken away before that object is
        // handed back.
        device->SetRecorder(nullptr);

        const uint8_t* bytes = static_cast<const uint8_t*>(set.Lock(sp::LockRead));
        // Copied because the set is destroyed when the method returns.
        outcome.vertices.assign(bytes, bytes + set.GetByteStride() * 3);
        return outcome;
    }
};

TEST_F(NullDeviceTest, KeepsTheSameBooks)
{
    const Outcome drawn = RunProgram();
    // The first device is shut down before the other takes its place; what was drawn is already
    // held by value.
    sp::Device::Shutdown();
    Start(true);
    EXPECT_TRUE(device->IsReady());
    EXPECT_FALSE(device->BeginFrame());
    EXPECT_FALSE(device->IsLost());
    EXPECT_EQ(device->CreateOcclusionQuery(), nullptr);
    const Outcome booked = RunProgram();

    EXPECT_EQ(booked.vertices, drawn.vertices);
    EXPECT_EQ(booked.targetWidth, drawn.targetWidth);
    // One draw is the quad in the target, the other the submitted item. The sizes are asserted so
    // that the loop can't run past the end.
    ASSERT_EQ(booked.draws.size(), 2u);
    ASSERT_EQ(drawn.draws.size(), 2u);
    for (size_t i = 0; i < 2; ++i)
    {
        EXPECT_EQ(booked.draws[i].shader, drawn.draws[i].shader);
        EXPECT_EQ(booked.draws[i].vertices, drawn.draws[i].vertices);
        EXPECT_EQ(booked.draws[i].techniques, drawn.draws[i].techniques);
    }
}

TEST(VertexSetTest, LayoutIsTheOneOfTheFiles)
{
    sp::VertexSet::ComponentList list;
    list.Add(sp::ComponentTexCoord0, sp::TypeFloat2); // order of adding does not matter
    list.Add(sp::ComponentPosition, sp::TypeFloat3);
    list.Add(sp::ComponentNormal, sp::TypeDec3N);
    sp::VertexSet set;
    ASSERT_TRUE(set.Create(list, sp::UsageStatic, 2));
    // Position takes 12 bytes, the packed normal 4 and the texture coordinates 8, which gives the
    // offsets 0, 12 and 16 and a stride of 24.
    EXPECT_EQ(set.GetOffset(sp::ComponentNormal), 12);
    EXPECT_EQ(set.GetOffset(sp::ComponentTexCoord0), 16);
    EXPECT_EQ(set.GetByteStride(), 24);
    // A refused size leaves the set as it was: the writes below still work on it.
    EXPECT_FALSE(set.Create(list, sp::UsageStatic, -1));
    EXPECT_FALSE(set.Create(list, sp::UsageStatic, sp::VertexSet::MaxCount + 1));

    const float values[4] = {1, 2, 3, 4};
    float back[4] = {};
    ASSERT_TRUE(set.WriteArray(sp::ComponentTexCoord0, values, 0, 2));
    // Growing from 2 to 3 vertices keeps what was written. Reading 2 from index 2 would end at 4,
    // so that is refused.
    ASSERT_TRUE(set.SetSizeNonDestructive(3));
    ASSERT_TRUE(set.ReadArray(sp::ComponentTexCoord0, 0, 2, back));
    EXPECT_EQ(back[3], 4);
    EXPECT_FALSE(set.ReadArray(sp::ComponentTexCoord0, 2, 2, back)) << "outside";
    int stride = 0;
    EXPECT_EQ(set.LockArray(sp::ComponentTangent, 1, stride), nullptr);
}

TEST(VertexSetTest, PackedValuesComeBack)
{
    const float direction[3] = {-1, 0.5f, 0.25f};
    float back[3];
    sp::UnpackDec3N(sp::PackDec3N(direction), back);
    for (int i = 0; i < 3; ++i)
    {
        EXPECT_NEAR(back[i], direction[i], 0.001f);
    }
    // A byte covers -1 to 1, with x in the lowest: 1 becomes 0xFF, -1 becomes 0x00 and 0 becomes
    // 0x80.
    EXPECT_EQ(sp::Util_CompressVertexDir({1, -1, 0}), 0x008000FFu);
    EXPECT_EQ(sp::Util_CompressVertexTexcoord2D(1, 0), 0x0000FFFFu);
    // Weights aren't stored in counting order: influence 0 is in byte 2 and influence 3 in byte 3.
    // Indices are, so index 1 is byte 1.
    EXPECT_EQ(sp::BlendWeight(0x44332211, 0), 0x33);
    EXPECT_EQ(sp::BlendWeight(0x44332211, 3), 0x44);
    EXPECT_EQ(sp::BlendIndex(0x44332211, 1), 0x22);
}
