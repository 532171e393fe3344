/*
 * Checks what lies on the ground: decals, the actions that place them, the overlay, shells, litter
 * and grass. Most tests build a fresh terrain, change one manager through its interface and read
 * the outcome back as counts, texels or positions. Where a test starts further systems, its
 * terrain sits in an inner block, so that it dies before they are shut down. The last tests save a
 * ground with such cover, then load it under poorer settings or with broken bytes.
 */
#include "CoverLand.h"
#include "dca/Action.h"
#include "dca/CommandGroup.h"
#include "fx/FXManager.h"
#include "fx/types/FXClasses.h"
#include "kits/calc/Vector.h"
#include "renderanim/startup/Init.h"
#include "terrain/TerrainActionManager.h"
#include "terrain/cover/DecalManager.h"
#include "terrain/cover/GrassRenderer.h"
#include "terrain/cover/ShellManager.h"
#include "terrain/cover/TerrainLitterManager.h"
#include "tests/support/Mutator.h"

using Cover = CoverLand;

namespace
{
// At angle 0 the decal reaches 2 along x and 1 along z from its centre. The name "mark" leads to
// the texture that the fixture wrote. SetFlags gets the complete flags, not additions to them.
DecalHandle AddDecal(Dirt::Terrain& terrain, float x, float z, int32_t order = 0, uint32_t flags = 0)
{
    TerrainDecalInterface& decals = *terrain.GetDecalManager();
    const DecalHandle decal = decals.CreateDecal("mark", {x, z}, {4, 2}, 0, false, true, 0x80FFFFFF);
    decals.SetDrawOrder(decal, order);
    decals.SetFlags(decal, flags);
    return decal;
}

// Entry i of the result belongs to handle i, so a test that expects a single decal may look at
// entry 0.
std::vector<Dirt::TT::SplatInfo> ListDecals(Dirt::Terrain& terrain)
{
    std::vector<DecalHandle> handles;
    terrain.GetDecalManager()->Enumerate(handles, {});
    std::vector<Dirt::TT::SplatInfo> infos(handles.size());
    for (size_t i = 0; i < handles.size(); ++i)
    {
        terrain.GetDecalManager()->GetInfo(handles[i], infos[i]);
    }
    return infos;
}

// Builds an action of one command, which the database has to know, as its blueprint is read
// unchecked. Values go in the order of the blueprint's parameters, not of the map. try_emplace
// keeps a value that was given and puts in the default otherwise, so leaving out "duration" yields
// the default duration. Names the blueprint lacks are passed over silently.
dca::Action MakeAction(const char* name, const char* command, std::map<std::string, std::string> values)
{
    dca::Command step;
    step.blueprint = dca::CommandBPDatabase::Instance()->FindCommandBP(command);
    for (const dca::CommandParameterBP& parameter : step.blueprint->parameters)
    {
        step.values.push_back(dca::Command::MakeValue(
            values.try_emplace(parameter.name, parameter.defaultValue).first->second));
    }
    return {dca::GetKey(name), {step}};
}

uint32_t ReadTexel(sp::Texture* texture, uint32_t x, uint32_t y)
{
    const auto image = TextureBuilder::ReadMipLevel(texture, 0);
    return image->data[y * image->width + x];
}

/// West of x = 0 the one, east of it the other.
void SetMaterials(Dirt::Terrain& terrain, const char* west, const char* east)
{
    Dirt::TerrainMaterial& materials = *terrain.GetParts().terrainMaterial;
    // The default ground runs from -64 with cells of 1, so column 64 is the first one east of x =
    // 0. The size of the grid has to be set before its cells are filled.
    materials.SetGridSize(128, 128);
    for (uint32_t i = 0; i < 128 * 128; ++i)
    {
        materials.SetMaterialAtCell(i % 128, i / 128, materials.AddMaterial(i % 128 < 64 ? west : east));
    }
}
}

TEST_F(Cover, DecalsAreFoundWhereTheyLie)
{
    const auto terrain = TestLand::Make();
    TerrainDecalInterface& decals = *terrain->GetDecalManager();
    // Counts entries rather than decals: one that lies across a border between cells is listed
    // once for each cell.
    const auto countAt = [&](float x, float z) {
        std::vector<DecalHandle> found;
        decals.FindAtPoint({x, z}, found);
        return found.size();
    };
    EXPECT_FALSE(decals.CreateDecal("missing", {0, 0}, {1, 1}, 0, false, false, 0));
    const DecalHandle decal = AddDecal(*terrain, 60, 60);
    // The point 1.9 away is inside along x, where the decal reaches 2, and outside along z, where
    // it reaches 1. The quarter turn below swaps the two.
    EXPECT_EQ(std::pair(countAt(61.9f, 60), countAt(60, 61.9f)), std::pair(1ul, 0ul));
    decals.SetAngle(decal, Math::HalfPi);
    EXPECT_EQ(std::pair(countAt(61.9f, 60), countAt(60, 61.9f)), std::pair(0ul, 1ul));
    // Still turned, the decal now covers x from 31 to 33, across the border at 32. The move also
    // has to take it out of its old cell, or it would still be found at 60.
    decals.SetPosition(decal, {32, 60});
    EXPECT_EQ(std::pair(countAt(60, 60), countAt(32, 60)), std::pair(0ul, 2ul)) << "in both cells";
    // A hidden decal that is pending appears once the callback says yes to its rectangle. Its xmin
    // is above 0, so the first callback leaves it hidden and the second one shows it.
    decals.AddFlags(decal, Dirt::TT::MarkHidden | Dirt::TT::MarkPendingVisible);
    terrain->UpdatePendingVisible([](const MathPrim::Rect2f& rect) { return rect.xmin < 0; });
    EXPECT_EQ(countAt(32, 60), 0u);
    terrain->UpdatePendingVisible([](const MathPrim::Rect2f& rect) { return rect.xmin > 0; });
    EXPECT_EQ(countAt(32, 60), 2u);

    // The clone has to outlive its source, whose handle is refused from then on.
    const DecalHandle clone = decals.CloneDecal(decal);
    EXPECT_TRUE(decals.DestroyDecal(decal));
    EXPECT_FALSE(decals.SetAngle(decal, 1));
    EXPECT_EQ(decals.FindById(3), clone);
    // The texture of 64 by 32 texels gives a size of 2 by 1, so 32 texels go to a unit.
    EXPECT_TRUE(decals.SizeToTexture(clone));
    EXPECT_EQ(ListDecals(*terrain).at(0).size, (Math::Vector2f{2, 1}));
}

TEST_F(Cover, DecalsGoToTheFrontOrBackOfThoseTheyOverlap)
{
    struct Case
    {
        // Draw orders of the neighbours, then the orders expected for the decal. Front is one
        // above the greatest and back one below the least, with 0 always counted in: for 3 and 5
        // that is 6 and -1, for -4 it is 1 and -5. Without neighbours both are 0.
        std::vector<int32_t> others;
        int32_t front, back;
    };
    for (const Case& c : {Case{{}, 0, 0}, Case{{3, 5}, 6, -1}, Case{{-4}, 1, -5}})
    {
        const auto terrain = TestLand::Make(65, 65, 2, 2);
        TerrainDecalInterface& decals = *terrain->GetDecalManager();
        // Its own order of 77 must not count, or the case without neighbours would not end at 0.
        const DecalHandle decal = AddDecal(*terrain, 0, 0, 77);
        // Too far away to count. The neighbours at x = 8 do count, although their rectangles start
        // at 6 and this decal ends at 2, so the search is coarser than the rectangles.
        AddDecal(*terrain, 20, 0, 99);
        for (const int32_t order : c.others)
        {
            AddDecal(*terrain, 8, 1, order);
        }
        int32_t front = 0, back = 0;
        decals.BringToFront(decal) && decals.GetDrawOrder(decal, front);
        decals.SendToBack(decal) && decals.GetDrawOrder(decal, back);
        EXPECT_EQ(std::pair(front, back), std::pair(c.front, c.back));
    }
}

TEST_F(Cover, ActionsKeepTheirDecalsAsLongAsTheyRun)
{
    const auto terrain = TestLand::Make();
    TerrainActionInterface& actions = *terrain->GetTerrainActionManager();
    const dca::Key ring = dca::GetKey("ring");
    actions.AddAction(MakeAction("ring", "decal_attach", {{"decal", "mark"}, {"size", "5"}, {"width", "2"}}),
                      {10, 0, 20}, Math::Identity3);
    actions.AddAction(MakeAction("brief", "decal_orphan", {{"decal", "mark"}, {"duration", "2"}}),
                      {50, 0, 50}, Math::Identity3);
    // Without a duration this action leaves no decal: the count of 2 below stands for "ring" and
    // "brief".
    actions.AddAction(MakeAction("endless", "decal_orphan", {{"decal", "mark"}}), {}, Math::Identity3);
    actions.StartActions();
    actions.Update(1.5f, nullptr);
    EXPECT_EQ(ListDecals(*terrain).size(), 2u);
    // Makes 2.5 in all, past the duration of 2, so "brief" loses its decal and "ring" keeps its
    // own.
    actions.Update(1, nullptr);
    actions.SetActionPosition(ring, {-30, 0, 4});
    ASSERT_EQ(ListDecals(*terrain).size(), 1u);
    // The decal takes x and z of the action's position and drops the height. Its width goes along
    // x and its size along z.
    EXPECT_EQ(ListDecals(*terrain)[0].position, (Math::Vector2f{-30, 4}));
    EXPECT_EQ(ListDecals(*terrain)[0].size, (Math::Vector2f{2, 5}));

    using Mask = TerrainActionInterface;
    // Matching Day and Wet is not enough: Rain is active and absent from this mask, so the decal
    // goes. With NoRain in its place each active bit is in the mask, and the decal returns.
    actions.SetActionMask(ring, Mask::Always & ~Mask::Rain);
    actions.SetActiveMask(Mask::Rain | Mask::Day | Mask::Wet);
    EXPECT_EQ(ListDecals(*terrain).size(), 0u);
    actions.SetActiveMask(Mask::NoRain | Mask::Day | Mask::Wet);
    EXPECT_EQ(ListDecals(*terrain).size(), 1u);
    EXPECT_TRUE(actions.RemoveAction(ring));
    EXPECT_FALSE(actions.StartAction(ring));
    EXPECT_EQ(ListDecals(*terrain).size(), 0u);
}

TEST_F(Cover, AnActionThatOutlivesItsDecalsLeavesTheNextOnesAlone)
{
    const auto terrain = TestLand::Make();
    TerrainActionInterface& actions = *terrain->GetTerrainActionManager();
    actions.AddAction(MakeAction("ring", "decal_attach", {{"decal", "mark"}, {"size", "5"}}), {10, 0, 20},
                      Math::Identity3);
    actions.StartActions();
    // The new manager is built at the address of the old one, so a pointer kept by the action
    // still leads to a live manager. The action must tell from its handle that its decal is gone,
    // even though the new manager has handed out one of its own. The unique_ptr goes on owning
    // whatever stands at that address.
    Dirt::DecalManager* const place = terrain->GetParts().decalManager.get();
    std::destroy_at(place);
    std::construct_at(place, terrain->GetParts());
    AddDecal(*terrain, -30, 4);
    actions.Update(1, nullptr);
    actions.StopAction(dca::GetKey("ring"));
    ASSERT_EQ(ListDecals(*terrain).size(), 1u);
    EXPECT_EQ(ListDecals(*terrain)[0].position, (Math::Vector2f{-30, 4}));
}

TEST_F(Cover, EffectsKnowWhenTheGroundStartsThem)
{
    struct Probe : dca::CommandFunction
    {
        explicit Probe(std::string& heard) : heard(heard) {}
        unsigned GetParameterCount() const override { return 0; }
        const char* GetParameterName(unsigned) const override { return ""; }
        void Execute(const dca::CommandParameters&, float, dca::Context*, dca::Data*) override
        {
            // Writes one word for each run, so the string shows both how often the command ran and
            // who started it.
            heard += FXManager::Instance()->AreTerrainActionsRunning() ? "ambient " : "plain ";
        }
        std::string& heard;
    };
    const TempAlias demo{"data", "demo", DemoDataFolder(), -1, StreamRead};
    RegisterEffectClasses();
    ASSERT_TRUE(FXManager::Initialize());
    std::string heard;
    dca::CommandGroup commands;
    commands.Add("restore_team_colour", std::make_unique<Probe>(heard));
    {
        const auto terrain = TestLand::Make();
        TerrainActionInterface& actions = *terrain->GetTerrainActionManager();
        const dca::Key name = dca::GetKey("probe");
        actions.AddAction(MakeAction("probe", "restore_team_colour", {}), {}, Math::Identity3);
        // Three calls start the action: StartActions and the change of mask do so on behalf of the
        // ground, StartAction by name does not. The stop in between leaves the change of mask
        // something to start.
        actions.StartActions();
        actions.StopAction(name);
        actions.SetActiveMask(TerrainActionInterface::Day);
        actions.StartAction(name);
    }
    EXPECT_EQ(heard, "ambient ambient plain ");
    // The terrain and its action are gone by now, so nothing can call the probe any more.
    commands.Unregister();
    FXManager::ShutDown();
}

TEST_F(Cover, TheOverlayShowsItsBytesOnThePlayablePart)
{
    Dirt::OverlayTexture overlay;
    const uint32_t palette[] = {0, 0x80FF0000};
    // The bytes cover just the visible part, 32 by 32 cells from cell 16 on, while the overlay is
    // built for 64 by 64 in tiles of 16.
    std::vector<uint8_t> bytes(32 * 32);
    bytes[1 * 32 + 31] = 1;
    bytes[0] = 2;
    EXPECT_FALSE(overlay.Update(bytes, 32, 32, palette));
    overlay.Build(64, 64, 1, 1, 4, 4);
    EXPECT_EQ(ReadTexel(overlay.GetTile(3, 3), 1, 1), 0x80808080);
    overlay.SetVisibleRect({16, 47, 16, 47});
    EXPECT_TRUE(overlay.Update(bytes, 32, 32, palette));
    // Byte 31 of row 1 belongs to cell (16 + 31, 16 + 1) = (47, 17), which is texel (15, 1) of
    // tile (2, 1). The next cell, 48, is beyond the visible part and gets the colour used outside.
    EXPECT_EQ(ReadTexel(overlay.GetTile(2, 1), 15, 1), palette[1]);
    EXPECT_EQ(ReadTexel(overlay.GetTile(3, 1), 0, 1), 0x10000000u);
    EXPECT_EQ(ReadTexel(overlay.GetTile(1, 1), 0, 0), 0x10000000u) << "beyond the palette";
    // Bytes 16 to 31 in both directions fall into this tile, and they are zero, so it has nothing
    // to show.
    EXPECT_FALSE(overlay.IsTileSeen(2, 2));
}

TEST_F(Cover, ShellsTakeTheirSharesFromTheMaterials)
{
    WriteFile("shell_materials.lua", "MaterialID_Mappings = { { 'moss', 2 }, { 'heath', 7 } }");
    const auto terrain = TestLand::Make();
    SetMaterials(*terrain, "moss", "heath");
    Dirt::ShellManager& shells = *terrain->GetParts().shellManager;
    ASSERT_TRUE(shells.Init(true));
    EXPECT_TRUE(WasTraced("MaterialID mapping 1 out of range (7). Remapping to 0."));
    // Four texels of margin come before the first cell, so this is cell 20, deep in the moss, with
    // the full share in the channel of mapping 2.
    EXPECT_EQ(ReadTexel(shells.GetMaterialIDTexture(), 4 + 20, 30), 0x000000FFu);
    // The first cell of heath, mapped to 0, still feels the moss beside it. The shares are 0xCC =
    // 204 and 0x33 = 51, which add up to 255.
    EXPECT_EQ(ReadTexel(shells.GetMaterialIDTexture(), 4 + 64, 30), 0x00CC0033u);
    EXPECT_EQ(ReadTexel(shells.GetMaterialIDTexture(), 3, 30), 0u);
    EXPECT_EQ(shells.GetLayers(0)->GetVertexCount(), 5);
    EXPECT_EQ(shells.GetLayers(79.9f)->GetVertexCount(), 1);
    EXPECT_FALSE(shells.GetLayers(80));

    // Init reads the file again, and a number instead of a table makes it fail.
    WriteFile("shell_materials.lua", "MaterialID_Mappings = 3");
    EXPECT_FALSE(shells.Init(true));
}

TEST_F(Cover, LitterLiesOnItsMaterialsAndFollowsCraters)
{
    const TempAlias models{"data", "demo", DemoDataFolder(), 10, StreamRead};
    ASSERT_TRUE(ra::Init::Setup("Data:"));
    // Sand has one model that exists and one that doesn't, so it still gets litter. Moss has just
    // the missing one and gets none.
    WriteFile(
        "terrainlitter_materials.lua",
        "ObjectsPath = 'art/models/litter' ObjectHeightOffset = 0.25 AverageTerrainSize = 128\n"
        "MaterialID_Mappings = { { 'sand', 100, { 'stones', 'missing' } }, { 'moss', 100, { 'missing' } } }");
    {
        const auto terrain = TestLand::Make();
        SetMaterials(*terrain, "moss", "sand");
        TerrainLitterManager& litter = *terrain->GetParts().litterManager;
        SetMaterials(*terrain, "moss", "moss");
        SystemConfig::SetSetting(KeyOf("ModelDetail"), 511);
        EXPECT_TRUE(litter.GetInstances().empty());
        SetMaterials(*terrain, "moss", "sand");
        // SetMaterials changes the cells without a word to the litter manager, which has to be
        // told.
        litter.OnMaterialsChanged({64, 65, 64, 65});
        EXPECT_EQ(litter.GetInstances().size(), 2000u);
        EXPECT_TRUE(WasTraced("Material [moss] don't have litter objects defined"));

        // More than 25000 are not granted.
        litter.SetMaxObjects(30000);
        EXPECT_EQ(litter.GetInstances().size(), 25000u);
        // Each piece has to lie on sand, so not west of 0, and exactly 0.25 above the ground as it
        // is after the dig. Row 3 of the transform holds the position.
        Dig(*terrain, 32.3f, 0.4f, 1, 9);
        EXPECT_EQ(std::ranges::count_if(litter.GetInstances(),
                                        [&](const auto& instance) {
                                            const auto [x, y, z] = instance.transform.row[3];
                                            return x < 0 || y != terrain->GetHeight(x, z) + 0.25f;
                                        }),
                  0);
    }
    Inv::Shutdown();
    ra::Init::Shutdown();
}

namespace
{
class CoverFiles : public CoverLand
{
protected:
    // Puts something into each part that the tests below reload or break: burnt grass, decals, an
    // action with its own mask, an unlocked spot and a crater. Two decals are persistent, and
    // these are the ones that come back.
    static std::vector<uint8_t> MakeFile()
    {
        const auto terrain = TestLand::Make(17, 17, 2, 2);
        Sow(*terrain).DamageGrass({3, 3}, 2, TerrainGrassInterface::Burnt);
        AddDecal(*terrain, 3, 4, 0, Dirt::TT::MarkPersistent);
        AddDecal(*terrain, 4, 4, 0, Dirt::TT::MarkPersistent);
        AddDecal(*terrain, 5, 4); // of a command
        TerrainActionInterface& actions = *terrain->GetTerrainActionManager();
        actions.AddAction(MakeAction("1", "fx_attach", {{"fx", "smoke"}}), {1, 2, 3}, Math::Identity3);
        actions.SetActionMask(dca::GetKey("1"), 77);
        terrain->GetParts().deformationMask->Unlock(15, 15);
        Dig(*terrain, 7, 7);
        return SaveLand(*terrain);
    }
};
}

TEST_F(CoverFiles, LoseNothingWhateverTheSettings)
{
    const std::vector<uint8_t> file = MakeFile();
    const auto terrain = LoadLand(file);
    EXPECT_EQ(SaveLand(*terrain), file);
    EXPECT_EQ(ListDecals(*terrain).size(), 2u);
    EXPECT_EQ(terrain->GetTerrainActionManager()->GetActionMask(dca::GetKey("1")), 77u);

    // At this detail no grass manager is made, yet the grass has to be in the file again when it
    // is saved. The same holds for actions without the commands and for the rest without a device.
    SetDetail(3);
    EXPECT_FALSE(LoadLand(file)->GetGrassManager());
    EXPECT_EQ(SaveLand(*LoadLand(file)), file);
    dca::CommandBPDatabase::Shutdown();
    sp::Device::Shutdown();
    EXPECT_EQ(SaveLand(*LoadLand(file)), file);
    // `terrain` is still alive and is destroyed after this line, followed by the fixture, which
    // shuts the commands down once more.
    dca::CommandBPDatabase::Setup("data:");
}

TEST_F(CoverFiles, MutatedOnesAreRefusedWithAReasonOrDoNoHarm)
{
    const std::vector<uint8_t> file = MakeFile();
    const auto camera = [] {
        MathPrim::Camera made;
        made.SetWorldTransform(Matrix4::FromMatrix43(Matrix43::LookAt({0, 30, -9}, {0, 0, 0}, {0, 1, 0})));
        return made;
    }();
    std::set<std::string> reasons;
    SetDetail(2); // the smallest page of blades
    const std::string_view text(reinterpret_cast<const char*>(file.data()), file.size());
    Mutator mutator;
    for (const char* id : {"SEED", "GMGR", "DECM", "TACT", "DMSK", "OFFS"})
    {
        ASSERT_NE(text.find(id), text.npos) << id;
        const size_t first = text.find(id), count = std::min<size_t>(200, file.size() - first);
        for (size_t round = 0; round < count + size_t(Mutator::Rounds(100)); ++round)
        {
            // The first `count` rounds break one byte each, in order. Later rounds leave the
            // choice to the mutator, within 400 bytes from the id.
            std::vector<uint8_t> broken = round < count ? file : mutator.Overwrite(file, first, first + 400);
            if (const size_t at = first + round; round < count) // each byte once, to meet every reason
            {
                // Two positions in three become 0xFF, the third has one of its low seven bits
                // flipped: at 300, 300 % 7 = 6 flips bit 6, while 301 becomes 0xFF.
                broken[at] = at % 3 ? 0xFF : uint8_t(broken[at] ^ 1 << at % 7);
            }
            try
            {
                const auto terrain = LoadLand(broken);
                Dig(*terrain, 7, 7);
                Dirt::ChunkRenderRecord* chunk = terrain->GetParts().chunkManager->Find(0, 0);
                // Damage may leave the ground without a manager or the chunk without grass, so
                // both are tested before drawing.
                if (Dirt::GrassManager* grass = terrain->GetParts().grassManager.get(); grass && chunk->grass)
                {
                    Dirt::GrassRenderer().Draw(terrain->GetParts(), *grass, camera, {&chunk, 1});
                }
                SaveLand(*terrain);
            }
            catch (const fs::StreamException& error)
            {
                // Exceptions of other kinds are not caught here and fail the test.
                reasons.insert(error.what());
            }
        }
    }
    // These reasons must have come up, which proves that the damage gets as far as the checks
    // behind them.
    for (const char* reason : {"more cells of grass than their chunk holds", "impossible place of a splat",
                               "deformation mask of another ground", "a crater beyond the ground"})
    {
        EXPECT_TRUE(reasons.contains(reason)) << reason;
    }
}
