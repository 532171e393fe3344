/*
 * Checks how brushes lower the ground: how deep, where not, and how it is undone. Expected heights
 * are worked out from the height before the dig. The tests at the end demand equal bits, not near
 * values, after a reload, at other details and without a device. They rest on a series of craters
 * that depends on nothing but its index, so any two grounds can be given the same ones.
 */
#include "CoverLand.h"

namespace
{
using Undo = std::unique_ptr<SimTerrainDeformationInterface::UndoDesc>;

// Refers to the live grid, which changes with each crater, so copy it to remember a state.
const std::vector<float>& GetHeights(const Dirt::Terrain& terrain)
{
    return terrain.GetParts().heightManager->grid.GetHeights();
}

// Crater i follows from i alone, so 0 to 19 and then 20 to 59 equal one run of 60. For i = 3, x is
// 28 + 21 % 11 = 38, z is 15 % 9 - 4 = 2 and the angle is 2.1.
void Shell(Dirt::Terrain& terrain, int first, int count)
{
    for (int i = first; i < first + count; ++i)
    {
        terrain.GetDeformationInterface()->Deform({28 + float(i * 7 % 11), float(i * 5 % 9) - 4}, {6, 4},
                                                  float(i) * 0.7f, FlatBrush(0.37f), false);
    }
}
}

TEST(Deformation, AClampedBrushStopsAtTheGreatestOffset)
{
    const auto terrain = TestLand::Make();
    const float before = terrain->GetHeight(40, 10);
    Dig(*terrain, 40, 10);
    EXPECT_FLOAT_EQ(terrain->GetHeight(40, 10), before - 0.7f);
    // Eleven digs of 0.7 would make 7.7, but the offset ends at 2 below the original height.
    for (int i = 0; i < 10; ++i)
    {
        Dig(*terrain, 40, 10);
    }
    EXPECT_NEAR(terrain->GetHeight(40, 10), before - 2, 0.04f);
    EXPECT_NEAR(terrain->TraceRayResult({40, 50, 10}, {0.001f, -1, 0}, false, 0).hit.y, before - 2, 0.1f);
}

TEST(Deformation, LeavesShoresAlone)
{
    const auto terrain = TestLand::Make();
    // Walks east from water at x = 0 to the first dry step.
    float shore = 0;
    while (terrain->GetSurfaceType(shore, 0) == Dirt::HeightManager::Water)
    {
        ++shore;
    }
    const float wet = terrain->GetHeight(shore - 1, 0), near = terrain->GetHeight(shore + 2, 0),
                far = terrain->GetHeight(shore + 7, 0);
    // Reaches 10 to each side, so the three points are all under the brush. Water and the ground 2
    // from the shore stay, and the ground 7 away sinks in full.
    Dig(*terrain, shore, 0, 1, 20);
    EXPECT_EQ(terrain->GetHeight(shore - 1, 0), wet);
    EXPECT_EQ(terrain->GetHeight(shore + 2, 0), near);
    EXPECT_FLOAT_EQ(terrain->GetHeight(shore + 7, 0), far - 1);
}

TEST(Deformation, ATurnedBrushReachesIntoItsCorners)
{
    const auto terrain = Dirt::Terrain::Create(65, 65, 1, 2, 2);
    // After the quarter turn the long side lies along z: 11 is within its half of 12, while x = 3
    // is beyond the half of 1.5.
    terrain->GetDeformationInterface()->Deform({0, 0}, {24, 3}, 1.5707963f, FlatBrush(1), false);
    EXPECT_EQ(terrain->GetHeight(0, 11), -1);
    EXPECT_EQ(terrain->GetHeight(3, 0), 0);
}

TEST(Deformation, UndoGivesBackHeightsLocksAndOffsets)
{
    const auto terrain = TestLand::Make();
    auto& ground = *terrain->GetDeformationInterface();
    const std::vector<float> before = GetHeights(*terrain);
    const float height = terrain->GetHeight(40, 10);
    // The caller owns the record. Three passes would go down to the clamp at 2, but the marks of
    // the first pass lock the ground at 1.5.
    const Undo undo(ground.Deform({40, 10}, {5, 5}, 0, FlatBrush(1.5f, true, true, 3), true));
    Dig(*terrain, 40, 10, 0.3f, 2);
    EXPECT_FLOAT_EQ(terrain->GetHeight(40, 10), height - 1.5f) << "locked by the first pass";

    EXPECT_TRUE(ground.Undo(undo.get()));
    EXPECT_TRUE(ground.Undo(undo.get()));
    EXPECT_FALSE(ground.Undo(nullptr));
    EXPECT_EQ(GetHeights(*terrain), before);
    // Sinking by the full 2 shows that lock and offset are both gone: with 1.5 still counted, just
    // 0.5 would be left.
    Dig(*terrain, 40, 10, 5);
    EXPECT_FLOAT_EQ(terrain->GetHeight(40, 10), height - 2);
}

TEST(Deformation, ObserversHearOfWhatTouchesTheGround)
{
    struct Observer : SimTerrainDeformationInterface::DeformationObserver
    {
        void OnDeform(const Math::Vector2f&, const Math::Vector2f&, float, const float bounds[4]) override
        {
            heard.insert(heard.end(), bounds, bounds + 4);
        }
        void OnUndo(const float[4]) override {}
        std::vector<float> heard;
    } observer, stranger;
    const auto terrain = TestLand::Make();
    // The observer is declared before the terrain and so outlives it.
    terrain->GetDeformationInterface()->AddObserver(&observer);
    terrain->GetDeformationInterface()->RemoveObserver(&stranger);
    const float corner = GetHeights(*terrain).front();
    // The centre is off the ground, but the square from -67 to -63 still takes in the corner at
    // -64. The digs after it touch nothing and must not be reported.
    Dig(*terrain, -65, -65, 1, 4);
    for (const float beside : {-80.0f, 1e30f, NAN})
    {
        Dig(*terrain, beside, 0);
    }
    Dig(*terrain, 30, 0, 1, 0);
    EXPECT_EQ(observer.heard, (std::vector<float>{-67, -63, -67, -63}));
    EXPECT_FLOAT_EQ(GetHeights(*terrain).front(), corner - 1);
}

TEST(Deformation, ASavedGameDigsOnLikeTheMatch)
{
    const auto terrain = TestLand::Make();
    Shell(*terrain, 0, 20);
    // Heights alone would not do: the clamp needs the offsets dug so far, or the loaded ground
    // would sink deeper.
    const auto loaded = LoadLand(SaveLand(*terrain));
    Shell(*terrain, 20, 40);
    Shell(*loaded, 20, 40);
    EXPECT_EQ(GetHeights(*loaded), GetHeights(*terrain));
    EXPECT_EQ(SaveLand(*loaded), SaveLand(*terrain));
}

TEST_F(CoverLand, CratersAreTheSameBitsAtEveryDetailAndWithoutADevice)
{
    const auto sown = TestLand::Make();
    Sow(*sown);
    // Saved before the first crater, so each detail starts from the same ground.
    const std::vector<uint8_t> file = SaveLand(*sown);
    Shell(*sown, 0, 30);
    for (uint32_t detail = 1; detail <= 4; ++detail)
    {
        SetDetail(detail);
        if (detail == 4)
        {
            sp::Device::Shutdown();
        }
        const auto terrain = LoadLand(file);
        Shell(*terrain, 0, 30);
        EXPECT_EQ(GetHeights(*terrain), GetHeights(*sown)) << detail;
    }
}
