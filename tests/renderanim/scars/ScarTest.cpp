/*
 * Fires scars at small meshes and checks the pixels, the texture coordinates and the counts that
 * result. A Victim plays the part of a scarred object: it owns the mesh instance and the record
 * that the manager made for it. Hit() passes a shot to the manager, which adds to the record, and
 * Show() draws the mesh and then the scars of the record over it. Hits are kept apart from the
 * scars made of them, so several tests ask for a rebuild and expect the same picture again.
 */
#include "renderanim/scars/ScarManager.h"

#include <thread>

#include "kits/core/Attributes.h"
#include "kits/draw/Scopes.h"
#include "renderanim/ViewSwitches.h"
#include "renderanim/texture/DataRoot.h"
#include "renderanim/texture/TextureBuilder.h"
#include "tests/kits/core/TempFolder.h"
#include "tests/renderanim/mesh/TestMeshes.h"

namespace
{
using namespace ra::ObjectScar;
using Math::Vector3f;

// Packed as alpha, red, green and blue from the highest byte down.
constexpr MathPrim::PackedColour ScarRed = 0xFFFF0000, ScarGreen = 0xFF00FF00;

/// A mesh that is seen and takes scars.
struct Victim final : PosedMesh, Owner
{
    explicit Victim(ra::Mesh& shown, LightManager::LitObjectHandle lit = {},
                    const KeyValueContainer* attributes = nullptr)
        : PosedMesh(shown), litObject(lit), record(Manager::Instance()->CreateRecord(*this, attributes))
    {
        // A record that is not active takes no hits, as HasItsLimits shows.
        record->MarkActive();
    }

    void UpdateForScars() override { Update(); }
    ra::MeshPoseContext GetPoseContext() const override { return context; }
    ra::Mesh& GetScarredMesh() const override { return mesh; }
    ra::MeshInstance* GetMeshInstance() const override { return instance.get(); }
    LightManager::LitObjectHandle GetLitObject() const override { return litObject; }

    /// Gives how many scars it has afterwards.
    size_t Hit(const Vector3f& place, float scale, const char* type = "red",
               const Projection& projection = {}, const Vector3f& direction = {0, 0, 1})
    {
        // Collected anew for each hit, so that a shot meets the mesh as it is posed and shown at
        // that moment.
        std::vector<ra::ScarTarget> targets;
        Manager::CollectTargets(targets, *this);
        Manager::Instance()->AddScar(
            targets, *record,
            {type,
             {.marker = Matrix43::FromTranslation(place), .direction = direction, .scale = scale},
             projection});
        return record->GetScarCount();
    }

    /// Of the first layer of a mesh that is no group.
    std::vector<Math::Vector4f> GetCoordinates()
    {
        // The mesh data is used without a check, so a test has to hit the mesh before it asks for
        // coordinates.
        sp::VertexSet& stream = *record->FindMeshData(instance.get())->GetStream();
        std::vector<Math::Vector4f> all(size_t(stream.GetVertexCount()));
        stream.ReadArray(sp::VertexComponent(12), 0, stream.GetVertexCount(), all.data());
        return all;
    }

    LightManager::LitObjectHandle litObject;
    // Declared last, so that it is destroyed before the instance and the mesh that the owner hands
    // out.
    std::unique_ptr<Record> record;
};

/// The types "red" and "default_scar", which is green; both fill their squares.
class ScarTest : public MeshFrameTest
{
protected:
    ScarTest()
    {
        ra::SetDataRoot("scars:");
        std::filesystem::create_directories(folder.Path("Art/ObjectScars"));
        // The list has holes: BP01 is empty and BP02 is missing, though the count is 4. The tests
        // ask for "red" and find "Red", so case does not matter. default_scar names no slice and
        // gets slice 0, the green one.
        folder.Write("Art/ObjectScars/ObjectScars.lua",
                     "scars = {count = 4, BP00 = {name = 'default_scar'}, BP01 = {}, BP03 = {name = 'Red', "
                     "sliceIndices = {2}}}");
        sp::Texture volume;
        volume.Create({.width = 2, .height = 2, .levels = 0, .depth = 3});
        // The slice between green and red is transparent, so a sample that mixed neighbouring
        // slices would be neither pure colour.
        for (const auto& [slice, colour] : {std::pair(0, ScarGreen), std::pair(1, 0u), std::pair(2, ScarRed)})
        {
            const uint32_t texels[] = {colour, colour, colour, colour};
            volume.Upload({.slice = slice}, texels, 8);
        }
        volume.GenerateMips();
        ra::SaveTextureToFile(&volume, "scars:Art/ObjectScars/ObjectScars.txq");
        SystemConfig::Initialize();
        Manager::Create();
    }
    // Victims are locals of the test bodies, so their records are gone before this takes the
    // services down.
    ~ScarTest() override
    {
        Manager::Destroy();
        SystemConfig::Shutdown();
        Inv::Shutdown();
    }

    void Show(Victim& victim)
    {
        Begin();
        Draw(victim);
        Manager::Instance()->DrawScars(*victim.record);
    }

    TempFolder folder{"scars"};
};

TEST_F(ScarTest, ShowsTheSliceOfItsTypeWhereItFell)
{
    Victim wall(AddWall("wall", 8), litObject);
    wall.Hit({-1, 1, 0}, 0.6f);
    wall.Hit({1, -1, 0}, 0.6f, "dent");
    EXPECT_TRUE(log.Contains("OBJECTSCAR -- Scar 'dent' not found."));
    // A scar reaches as far as its scale to either side. The red one covers x from -1.6 to -0.4
    // and this one from -0.9 to -0.1, so at -0.6 they overlap and the later one shows.
    wall.Hit({-0.5f, 1, 0}, 0.4f, "dent"); // over the first
    Show(wall);
    EXPECT_EQ(Look(-1.3f, 1), ScarRed);
    EXPECT_EQ(Look(-0.6f, 1), ScarGreen);
    EXPECT_EQ(Look(1, -1), ScarGreen);
    for (const Math::Vector2f clean : {Math::Vector2f{1, 1}, {-1, 0.2f}, {-1.8f, 1}, {0.2f, -0.2f}})
    {
        EXPECT_EQ(Look(clean.x, clean.y), 0xFFFFFFFF) << clean.x << " " << clean.y;
    }

    Manager::Instance()->ClearRecord(*wall.record);
    wall.Hit({1, 1, 0}, 0.6f);
    Show(wall);
    EXPECT_EQ(Look(-1.3f, 1), 0xFFFFFFFF);
    EXPECT_EQ(Look(1, 1), ScarRed);
}

TEST_F(ScarTest, IsAsHardToSeeAsACamouflagedOwner)
{
    Victim wall(AddWall("wall", 8), litObject);
    wall.Hit({1, 1, 0}, 0.6f);
    const sp::TechniqueScope camouflage(*device, KeyOf("camouflage"));
    Show(wall);
    constexpr float pixel = 1.0f / 8;
    // Compares whether each of two neighbouring pixels is background, so it holds whichever of the
    // two is left out.
    EXPECT_NE(Look(1, 1) == Background, Look(1 + pixel, 1) == Background) << "every other one shows";
}

TEST_F(ScarTest, GoesWithBonesAndAttachedMeshes)
{
    ra::MeshGroup& root = AddGroup("root", true, {&AddArm("arm")});
    ra::Mesh* shield = &AddWall("shield", 4);
    // Both sides share one mesh and differ only in their bone, so a scar must belong to the place
    // in the group and not to the mesh.
    root.AddSubMesh({"left", shield, Math::Identity43, ra::BoneKeys::FromName("left")});
    root.AddSubMesh({"right", shield, Math::Identity43, ra::BoneKeys::FromName("right")});
    Victim victim(root, litObject);
    victim.SetBone("left", Matrix43::FromTranslation({-5, -4, 0}));
    victim.SetBone("right", Matrix43::FromTranslation({5, -4, 0}));
    victim.Hit({0, 3.4f, -0.5f}, 0.5f);
    victim.Hit({5, -4, 0}, 0.5f);

    victim.BendArm();
    victim.SetBone("right", Matrix43::FromTranslation({5, 4, 0}));
    // The request at the end of a round makes the next one draw scars that were built again from
    // the hits, now with the bones moved.
    for (const char* when : {"as they fell", "made anew", "and once more"})
    {
        SCOPED_TRACE(when);
        Show(victim);
        EXPECT_EQ(Look(-1.5f, 2.1f) & 0xFFFF, 0u);
        EXPECT_GT(Red(Look(-1.5f, 2.1f)), 200);
        EXPECT_EQ(Look(5, 4), ScarRed);
        EXPECT_EQ(Look(-5, -4), 0xFFFFFFFF);
        victim.record->RequestRebuild();
    }
}

TEST_F(ScarTest, IsProjectedAlongTheSurfaceNotAlongTheShot)
{
    ra::RawTriangleMesh& floor = AddRaw("floor");
    AddSheet(floor, 1, 1, [](float u, float v) { return Vector3f{2 * u - 1, 0, 2 * v - 1}; });
    Victim victim(floor);
    EXPECT_EQ(victim.Hit({0, 0, 0}, 1, "red", {}, {0, 1, 0}), 0u); // from below
    EXPECT_TRUE(victim.record->GetHits().empty());
    // A flat shot, mostly along x. Projected along it, the square would be badly stretched on the
    // floor.
    ASSERT_EQ(victim.Hit({0, 0, 0}, 1, "red", {}, {0.95f, -0.31f, 0}), 1u);
    for (const Math::Vector4f& corner : victim.GetCoordinates())
    {
        // Each coordinate must be 0 or 1: with scale 1 the scar reaches from -1 to 1, exactly the
        // edges of the sheet.
        EXPECT_NEAR(std::abs(corner.x - 0.5f), 0.5f, 0.001f);
        EXPECT_NEAR(std::abs(corner.y - 0.5f), 0.5f, 0.001f);
    }
}

TEST_F(ScarTest, HasItsLimits)
{
    Victim wall(AddWall("wall", 40));
    EXPECT_EQ(wall.Hit({0, 0, 0}, 0.1f), 1u);
    EXPECT_EQ(wall.Hit({0, 0, 0}, 0.1f), 2u);
    // The third hit on the same spot is dropped, from the scars and from the list of hits.
    EXPECT_EQ(wall.Hit({0, 0, 0}, 0.1f), 2u);
    EXPECT_EQ(wall.record->GetHits().size(), 2u);

    wall.record->ClearActive();
    EXPECT_EQ(wall.Hit({1, 0, 0}, 0.1f), 2u);
    wall.record->MarkActive();
    SystemConfig::SetSetting(KeyOf("ObjectScarring"), 0);
    EXPECT_EQ(wall.Hit({1, 0, 0}, 0.1f), 2u);
    SystemConfig::SetSetting(KeyOf("ObjectScarring"), 1);
    // A grid of 5 by 4 places, 0.7 and 0.9 apart, which scars of scale 0.05 cannot overlap. With
    // the 2 from before that would make 22, so what stops it at 16 is the limit of the whole mesh.
    for (int i = 0; i < 20; ++i)
    {
        wall.Hit({float(i % 5) * 0.7f - 1.4f, float(i / 5) * 0.9f - 1.35f, 0}, 0.05f);
    }
    EXPECT_EQ(wall.record->GetScarCount(), 16u);

    ra::RawTriangleMesh& glass = AddWall("glass");
    glass.GetCustomAttributes().SetBool("noscarring", true);
    EXPECT_EQ(Victim(glass).Hit({0, 0, 0}, 1), 0u);
}

TEST_F(ScarTest, ComesBackTurnedAndFlippedAsItWas)
{
    Victim wall(AddWall("wall", 8));
    for (const float x : {-1.4f, 0.0f, 1.4f})
    {
        wall.Hit({x, x, 0}, 0.3f, "red", {.randomRotation = true, .randomUFlip = true, .randomVFlip = true});
    }
    // Each hit draws its own random turn and keeps it in its placement.
    EXPECT_NE(wall.record->GetHits()[0]->placement.rotation, wall.record->GetHits()[1]->placement.rotation);
    const std::vector<Math::Vector4f> before = wall.GetCoordinates();
    wall.record->ClearActive();
    wall.record->RequestRebuild();
    Show(wall);
    EXPECT_EQ(wall.record->GetScarCount(), 3u);
    // Equal to the last bit, since the rebuild takes the stored placements and does not draw
    // random values again.
    EXPECT_TRUE(wall.GetCoordinates() == before);
}

TEST_F(ScarTest, FindsTheNextLevelOfDetail)
{
    Victim victim(AddGroup("root", true, {&AddWall("near", 8), &AddWall("far", 1), &AddWall("gone", 1, 20)}),
                  litObject);
    const auto showOnly = [&](uint32_t part) {
        victim.parts = BitArray(3);
        victim.parts.Set(part, true);
        victim.record->RequestRebuild();
        Show(victim);
    };
    showOnly(0);
    victim.Hit({1, 1, 0}, 0.5f);
    // "gone" offers no surface at the hit, so no scar is left, but the hit itself stays in the
    // record and finds "far" in the next step.
    showOnly(2);
    EXPECT_EQ(victim.record->GetScarCount(), 0u);
    showOnly(1);
    EXPECT_EQ(Look(1, 1), ScarRed);
    EXPECT_EQ(Look(0, 1), 0xFFFFFFFF);
}

TEST_F(ScarTest, MemoryIsTakenFromWhatHasBeenUnseenLongest)
{
    ra::RawTriangleMesh& large = AddRaw("large"); // some 2 MB of scars
    large.material = AddMaterial("flat", "rendersimple");
    AddSheet(large, 250, 250, [](float u, float v) { return Vector3f{100 * u, 100 * v, 0}; });
    KeyValueContainer important;
    important.Set("OS_Priority", 1000.0f);
    std::vector<std::unique_ptr<Victim>> victims;
    for (int i = 0; i < 7; ++i)
    {
        victims.push_back(
            std::make_unique<Victim>(large, LightManager::LitObjectHandle(), i == 1 ? &important : nullptr));
        ASSERT_EQ(victims.back()->Hit({5, 5, 0}, 1), 1u);
        // Sets the victims apart in time, so that it is settled which of them has been unseen the
        // longest.
        std::this_thread::sleep_for(std::chrono::milliseconds(3));
    }
    for (size_t i = 1; i < victims.size(); ++i)
    {
        victims[i]->record->ClearActive();
    }
    ViewSwitches::Get().scarCollectionReports = true;
    // Nothing is collected after 9, but the 1 that follows completes the interval of 10.
    Manager::Instance()->Update(9);
    EXPECT_FALSE(log.Contains("GC"));
    Manager::Instance()->Update(1);
    // The switches are global and would otherwise stay set for later tests.
    ViewSwitches::Get() = {};

    std::string kept;
    for (const std::unique_ptr<Victim>& victim : victims)
    {
        kept += victim->record->GetMemory() > 0 ? 'x' : '-';
    }
    // The first is still active and the second has a high priority, so the third and fourth go.
    // The report counts the six inactive ones, 11.5 mb. With one gone 9.6 mb would be left, and
    // collecting ends only at 7.7.
    EXPECT_EQ(kept, "xx--xxx");
    EXPECT_TRUE(victims[2]->record->GetHits().empty());
    EXPECT_TRUE(log.Contains("OBJECTSCAR -- GC: 11.536mb->7.691mb -- 3.845mb recovered from 2 objects."));
}

TEST_F(ScarTest, DoesWithoutItsFilesAndItsManager)
{
    std::filesystem::remove_all(folder.Path("Art/ObjectScars/ObjectScars.txq"));
    // The list is now a number instead of a table. That the manager notices shows that it reads
    // the file at the first hit and not in Create().
    folder.Write("Art/ObjectScars/ObjectScars.lua", "scars = 3");
    Victim wall(AddWall("wall"), litObject);
    EXPECT_EQ(wall.Hit({0, 0, 0}, 1), 0u);
    EXPECT_TRUE(log.Contains("could not load scar type BP list."));

    folder.Write("Art/ObjectScars/ObjectScars.lua",
                 "scars = {count = 1, BP00 = {name = 'red', sliceIndices = {7}}}");
    // A failed load is not final: the next hit reads the mended list.
    EXPECT_EQ(wall.Hit({0, 0, 0}, 1), 1u);
    Show(wall);
    // Without the texture file the scar still shows, in yellow.
    EXPECT_EQ(Look(0, 0), 0xFFFFFF00);

    Manager::Destroy();
    Manager::Create();
    // The record was made by the manager that is gone, and the new one adds nothing to it.
    EXPECT_EQ(wall.Hit({0, 0, 0}, 1), 0u);
}
}
