/*
 * Puts splats on a small painted terrain and checks what a change repaints, how splats are
 * ordered, batched and packed, how they are found, and how they stamp terrain materials. The
 * ground spans 256 units in 8 by 8 chunks of 32, so the origin lies where chunks 3 and 4 meet.
 * Paint takes the areas that Look chose and returns how much it repainted, so a first Paint clears
 * what is pending and later ones measure single changes. The command tests at the end reach the
 * same splats through actions run by an Object, whose clock moves with Update.
 */
#include "PaintedGround.h"
#include "dca/Action.h"
#include "dca/CommandDatabase.h"
#include "dca/Context.h"
#include "kits/vault/FilePath.h"

using SplatsTest = PaintedGround;

TEST_F(SplatsTest, AChangeRepaintsWhatLiesWithinHalfAChunk)
{
    RenderCompositeSplats& splats = ground->splats;
    const auto areas = ground->Look(4, 4, 2);
    ground->Paint(areas);
    // Half a chunk is 16 units, so a splat at 8 reaches from -8 to 24. That touches chunks 3 and 4
    // along both axes, 4 chunks in all.
    const SplatHandle splat = ground->AddSplat("mud/patch", 8, 8);
    EXPECT_EQ(ground->Paint(areas), 4u);
    EXPECT_EQ(ground->texture.GetCounts().splats.pieces[1], 4u);
    // Being persistent doesn't alter the picture, so it must not cost a repaint. MarkHidden
    // further down does alter it.
    splats.AddFlags(splat, MarkPersistent);
    EXPECT_EQ(ground->Paint(areas), 0u);
    // At x = 40 the reach is 24 to 56, which is chunks 4 and 5. With chunks 3 and 4 from the old
    // place this makes 3 columns by 2 rows, 6 chunks.
    splats.SetPosition(splat, 40, 8);
    EXPECT_EQ(ground->Paint(areas), 6u) << "where it was, too";
    splats.AddFlags(splat, MarkHidden);
    EXPECT_EQ(ground->Paint(areas), 4u);
    EXPECT_EQ(ground->texture.GetCounts().splats.calls, 0u);

    EXPECT_TRUE(splats.DestroySplat(splat));
    ground->AddSplat("wide", 0, 0); // takes its record
    // The record is in use again by now, so the old handle has to be told apart from the new
    // splat's and be refused by all three calls.
    EXPECT_FALSE(splats.DestroySplat(splat) || splats.SetAngle(splat, 1) || splats.GetTextureName(splat));
}

TEST_F(SplatsTest, FlagsAreInUseFromTheFirstSplatToTheLast)
{
    RenderCompositeSplats& splats = ground->splats;
    const SplatHandle first = ground->AddSplat("wide", 0, 0), second = ground->AddSplat("wide", 8, 8);
    splats.AddFlags(first, MarkPersistent);
    splats.AddFlags(second, MarkPendingVisible);
    EXPECT_TRUE(splats.HasAnyWith(MarkPersistent) && splats.HasAnyWith(MarkPendingVisible));

    splats.RemoveFlags(second, MarkPendingVisible);
    EXPECT_FALSE(splats.HasAnyWith(MarkPendingVisible));
    // The flag went away with the second splat and returns on the first: the answer has to follow
    // the splats that carry it now, not one remembered splat.
    splats.AddFlags(first, MarkPendingVisible);
    EXPECT_TRUE(splats.HasAnyWith(MarkPendingVisible));
    // Destroying a splat must give back its flags too. The second splat carries neither flag at
    // this point, so a leftover could only come from the first.
    splats.DestroySplat(first);
    EXPECT_FALSE(splats.HasAnyWith(MarkPendingVisible | MarkPersistent));
}

TEST_F(SplatsTest, AreasHoldEachSplatOnceFromTheLowestUp)
{
    RenderCompositeSplats& splats = ground->splats;
    const Dirt::ChunkQuadtreeNode& leaf = *ground->chunks.quadtree.FindLeaf(1, 1);
    const auto getIds = [&] {
        std::string ids;
        // Two steps above a leaf is an area of 4 by 4 chunks. The splats at -70 reach from chunk 1
        // into chunk 2 and so lie in several of its leaves, but the area must list them once.
        for (const Dirt::SplatRenderRecord& record : leaf.parent->parent->splatRecords)
        {
            ids += std::to_string(record.splat->id);
        }
        return ids;
    };
    // A last argument of false puts a splat below the ones already there: 2 goes under 1, and 3,
    // added with the default, lands on top, which gives "213".
    const SplatHandle first = ground->AddSplat("wide", -70, -70, 2, false);
    ground->AddSplat("wide", -70, -70, 2, false);
    const SplatHandle third = ground->AddSplat("wide", -70, -70);
    EXPECT_EQ(getIds(), "213");
    splats.RenumberDrawOrder();
    splats.ReloadTextures();
    EXPECT_EQ(getIds(), "213");
    // From 2, 1, 3 the first goes to the top (2, 3, 1), then the third to the bottom (3, 2, 1).
    splats.BringToFront(first);
    splats.SendToBack(third);
    EXPECT_EQ(getIds(), "321");
    // The clone gets id 4 and lies directly below its original, so 3, 2, 4, 1 becomes 2, 4, 1 once
    // the third is gone.
    splats.CloneSplat(first);
    splats.DestroySplat(third);
    EXPECT_EQ(getIds(), "241");
    EXPECT_TRUE(ground->chunks.quadtree.GetRoot().splatRecords.empty());
}

TEST_F(SplatsTest, OneDrawTakes3333)
{
    for (const uint32_t batches : {1, 2})
    {
        // The first round fills one draw to its limit; the second adds a single splat to those
        // 3333, and that one needs a second draw.
        for (int i = 0; i < (batches == 1 ? 3333 : 1); ++i)
        {
            // The two textures alternate, so a draw that broke at a change of texture would give
            // thousands of batches instead of one.
            ground->AddSplat(i % 2 ? "wide" : "mud/patch", -127, -127, 1);
        }
        ground->Paint(ground->Look(0, 0, 0));
        EXPECT_EQ(ground->texture.GetCounts().splats.batches[0], batches);
    }
}

TEST_F(SplatsTest, FullPagesMoveTheOlderSplatsAlong)
{
    PackSizes sizes;
    // The pages are so small that the two textures don't fit side by side at full size.
    sizes.fill({{96, 64}});
    ground->layers.SetPackSizes(sizes);
    ground->layers.ApplyPackSizes();
    ground->AddSplat("mud/patch", -127, -127);
    // Looks the record up again on each call, because its vertices are written anew when the pages
    // are repacked. The difference in u between the first two vertices, times the page width of
    // 96, is the width in texels.
    const auto getWidthOnPage = [&] {
        const Dirt::SplatRenderRecord& record = ground->chunks.quadtree.FindLeaf(0, 0)->splatRecords.at(0);
        Math::Vector2f uv[2];
        record.vertices->ReadArray(sp::ComponentTexCoord0, record.firstVertex, 2, uv);
        return (uv[1].x - uv[0].x) * 96;
    };
    EXPECT_NEAR(getWidthOnPage(), 16, 0.01f);
    // The new splat is far away from the old one, but its texture forces both to half their size,
    // 16 texels to 8. The older splat's coordinates have to follow, or it would show the wrong
    // part of the page.
    ground->AddSplat("wide", 100, 100);
    EXPECT_NEAR(getWidthOnPage(), 8, 0.01f);
}

TEST_F(SplatsTest, AreFoundInTheShapeThatIsDrawn)
{
    RenderCompositeSplats& splats = ground->splats;
    const SplatHandle splat = ground->AddSplat("wide", 8, 8, 8); // 8 by 4
    // A quarter turn makes the splat 4 wide along x and 8 long along z, so it covers x from 6 to
    // 10 and z from 4 to 12. The point at z = 11.5 is inside, the one at x = 11.5 is not.
    splats.SetAngle(splat, 1.5707964f);
    std::vector<SplatHandle> found;
    splats.FindAtPoint({8, 11.5f}, found);
    EXPECT_EQ(found, std::vector(4, splat)) << "once for each chunk";
    splats.FindAtPoint({11.5f, 8}, found);
    EXPECT_TRUE(found.empty());

    const SplatHandle note = ground->AddSplat("UI\\note", 8, 8);
    ground->AddSplat("wide", 8, -60); // behind the camera
    const auto level = [](float, float) { return 0.0f; };
    // Unlike the search at a point, the one in a volume gives a splat once, however many chunks
    // hold it.
    splats.FindInVolume(Ground::GetViewFrom(8, -20), level, found);
    EXPECT_EQ(found, (std::vector{splat, note}));
    // The splat in the UI folder counts as a designer's splat. Both splats lie in 4 chunks, so a
    // point finds 4 entries without it and 8 with it.
    splats.ShowDesignerSplats(false);
    splats.FindAtPoint({8, 8}, found);
    EXPECT_EQ(found, std::vector(4, splat));
    splats.ShowDesignerSplats(true);
    splats.FindAtPoint({8, 8}, found);
    EXPECT_EQ(found.size(), 8u);
    EXPECT_FALSE(splats.PrecacheTexture("missing"));
}

TEST_F(SplatsTest, MasksStampTheMaterialOfTheirFolder)
{
    MathAlgo::BitGrid mask; // the left half
    mask.Resize(33, 2);
    // A row of 33 columns takes two words. The low 16 bits of the first are the left half, and the
    // second word, needed for column 33 alone, stays empty.
    mask.GetWords() = {0xFFFF, 0, 0xFFFF, 0};
    for (const char* name : {"mud/patch", "NM_patch", "torn/patch"})
    {
        const auto stream = FilePath::OpenStream(MakeSplatPath(name, "tmm"), StreamWrite);
        Chunky out(*stream);
        // The torn splat has a mask file with an empty grid in it, which must stamp nothing.
        SplatStamper::SaveMask(out, *name == 't' ? MathAlgo::BitGrid() : mask);
    }
    const struct
    {
        const char* name;
        float x, angle;
        uint32_t alpha;
        bool flipX;
        std::string stamped; // 3 units to the left, to the right, and towards +z
        int told;
    } cases[] = {{"Mud/patch", -100, 0, 128, false, "m..", 1},   {"mud/patch", -80, 0, 255, true, ".mm", 1},
                 {"mud/patch", -60, 1.5f, 255, false, "m.m", 1}, {"mud/patch", -40, 0, 127, false, "...", 0},
                 {"NM_patch", -20, 0, 255, false, "...", 0},     {"torn/patch", 0, 0, 255, false, "...", 0},
                 {"torn/patch", 20, 0, 255, false, "...", 0},    {"mud/patch", 124, 0, 255, false, "m..", 0}};
    // The cases share one ground, so the places are at least 20 apart: a splat of 10 by 10 can't
    // touch the points sampled for another one.
    for (const auto& test : cases)
    {
        int told = 0;
        // Cells are one unit wide and start at -128, so x = -100 is cell 28 and z = 0 is cell 128.
        const int listener = ground->splats.AddListener(
            [&](const MathPrim::Rect2i& cells) { told += cells.Contains(int(test.x) + 128, 128); });
        // The mask counts from an alpha of 128: 127 stamps nothing. With flipX the right half is
        // stamped, and an angle of 1.5 turns the left half towards +z. At x = 124 the splat passes
        // the edge at 128; its left side is still stamped, but the listener isn't told of the cell
        // at its middle.
        ground->splats.CreateSplatAt(test.name, {test.x, 0}, {10, 10}, test.angle, test.alpha << 24,
                                     test.flipX, false, true, true);
        ground->splats.RemoveListener(listener);
        const auto at = [&](float x, float z) {
            const Dirt::TerrainMaterial& map = *ground->materials;
            return std::string_view(map.GetMaterialName(map.GetMaterialAt(test.x + x, z))) == "mud" ? 'm'
                                                                                                    : '.';
        };
        EXPECT_EQ((std::string{at(-3.5f, 1.5f), at(3.5f, -1.5f), at(1.5f, 3.5f)}), test.stamped) << test.x;
        EXPECT_EQ(told, test.told) << test.x;
    }
}

class SplatCommandsTest : public PaintedGround
{
protected:
    struct Object : dca::Context
    {
        int GetMarkerIndex(const char*) override { return 0; }
        bool GetMarkerTransform(int, Math::Matrix43f& out) override
        {
            out = place;
            return true;
        }
        bool IntersectRay(const MathPrim::Rayf&, Math::Vector3f&) override { return false; }
        float GetRadius() const override { return 3; }

        Math::Matrix43f place{{{0, 0, -1}, {0, 1, 0}, {1, 0, 0}, {5, 0, 7}}}; // looks along +x
    };

    SplatCommandsTest()
    {
        EXPECT_TRUE(dca::CommandBPDatabase::Setup("game:"));
        ground = std::make_unique<Ground>();
    }
    ~SplatCommandsTest() override { dca::CommandBPDatabase::Shutdown(); }

    void Start(const char* name, const char* duration, bool mayLoop)
    {
        dca::Command command;
        command.blueprint = dca::CommandBPDatabase::Instance()->FindCommandBP(name);
        for (const char* value : {"wide", duration, "object", "0", "", "", "90", "0", "no", "no"})
        {
            command.values.push_back(dca::Command::MakeValue(value));
        }
        // Gives the action the id 1, by which StopAction ends it later, and says whether it may
        // loop. The scope has to enclose StartAction.
        const dca::Context::TriggerScope trigger(object, 1, mayLoop, nullptr);
        object.StartAction(actions.emplace_back(dca::GetKey(name), std::vector{command}), nullptr);
    }

    std::vector<SplatInfo> GetSplats() const
    {
        std::vector<SplatHandle> handles;
        ground->splats.Enumerate(handles);
        std::vector<SplatInfo> all(handles.size());
        for (size_t i = 0; i < all.size(); ++i)
        {
            ground->splats.GetInfo(handles[i], all[i]);
        }
        return all;
    }

    // A list leaves earlier actions at their addresses while more are added. The object is
    // declared after it and therefore destroyed before the actions.
    std::list<dca::Action> actions;
    Object object;
};

TEST_F(SplatCommandsTest, SplatsLastByTheirDurationAndTheirAction)
{
    // With a duration of 0 a splat of a looping action lasts until the action stops. Without a
    // loop the orphan stays for good and the attached one never appears. A duration of 5 outlives
    // the 3 seconds but not the stop. The case that leaves a splat behind has to come last, or it
    // would be counted in the others.
    const struct
    {
        const char *name, *duration;
        bool mayLoop;
        const char* counts; // at once, after 3 seconds, after the action was stopped
    } cases[] = {{"splat_orphan", "0", true, "110"},  {"splat_orphan", "2", false, "100"},
                 {"splat_attach", "0", false, "000"}, {"splat_attach", "0", true, "110"},
                 {"splat_attach", "5", true, "110"},  {"splat_orphan", "0", false, "111"}};
    for (const auto& test : cases)
    {
        Start(test.name, test.duration, test.mayLoop);
        std::string counts = std::to_string(GetSplats().size());
        object.Update(3);
        counts += std::to_string(GetSplats().size());
        object.StopAction(1);
        // No time passes here, so a change in the third digit comes from the stop and not from the
        // duration.
        object.Update(0);
        EXPECT_EQ(counts + std::to_string(GetSplats().size()), test.counts) << &test - cases;
    }
    EXPECT_EQ(GetSplats().at(0).flags, 0u) << "saved games keep what belongs to the map";
}

TEST_F(SplatCommandsTest, AnAttachedSplatFollowsHidesAndSurvivesItsGround)
{
    Start("splat_attach", "0", true);
    // The size is twice the radius of 3 that the object reports. The angle adds the command's 90
    // degrees to the quarter turn of an object looking along +x, which makes pi.
    EXPECT_EQ(GetSplats().at(0).size.x, 6);
    EXPECT_NEAR(GetSplats().at(0).angle, 3.14159f, 1e-3f);
    ground->Paint(ground->Look(4, 4));
    object.Update(1);
    EXPECT_EQ(ground->Paint(ground->Look(4, 4)), 0u) << "it has not moved";

    object.BroadcastToBindings(0);
    // The object moves while its splat is hidden; the new place must show once the splat is
    // visible again, with the row's x and z as position.
    object.place.row[3] = {20, 0, 30};
    object.Update(1);
    EXPECT_EQ(GetSplats().at(0).flags, MarkHidden);
    object.BroadcastToBindings(1);
    object.Update(1);
    EXPECT_EQ(GetSplats().at(0).flags, 0u);
    EXPECT_EQ(GetSplats().at(0).position, (Math::Vector2f{20, 30}));

    // The splat goes away with its ground while the action still holds on to it. The next update
    // has to end the action instead of using the old handle.
    ground = std::make_unique<Ground>();
    object.Update(1);
    EXPECT_FALSE(object.HasRunningActions());
    Start("splat_orphan", "0", false);
    EXPECT_EQ(GetSplats().size(), 1u) << "on the new ground";
}
