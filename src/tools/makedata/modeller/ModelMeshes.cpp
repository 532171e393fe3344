/*
 * Makes the textures, materials and meshes of a model, and the selectors that decide which meshes
 * show. MeshWriter's constructor reads the levels of detail and makes the shapes; Write then makes
 * the materials first, because meshes look them up by picture, and goes on to the meshes of every
 * part in the forms that the recipe asks for. The names of the parts are collected on the way for
 * the selectors of looks, wreck and distance. All hangs under one root group that is moved into
 * the model at the end, so a writer serves only once.
 */
#include "kits/calc/Text.h"
#include "renderanim/Material.h"
#include "renderanim/mesh/BuildTriangleMesh.h"
#include "renderanim/mesh/RawTriangleMesh.h"
#include "renderanim/mesh/TriangleMesh.h"
#include "renderanim/model/RenderModel.h"
#include "renderanim/structures/MergedMesh.h"
#include "renderanim/structures/MergedMeshBuilder.h"
#include "renderanim/texture/TextureBuilder.h"
#include "tools/makedata/modeller/Building.h"
#include "tools/makedata/modeller/Holes.h"
#include "tools/makedata/modeller/ModelFile.h"

namespace Modeller
{
namespace
{
constexpr uint32_t Opaque = 13, WithAlpha = 15; // texture formats

/// What a model can be as a whole: itself, its wreck, or one of several looks.
struct Form
{
    std::string suffix{}; // of its meshes
    std::string atlas{};  // as it has it, named like a picture
    bool isWreck = false;
    int look = 1;

    // The wreck leaves out what is lost, and the intact model what is rubble. A shape with look 0
    // belongs to every look, one with look 2 to the second alone.
    bool Has(const Shape& shape) const
    {
        return shape.fate != (isWreck ? Shape::Lost : Shape::Rubble) &&
               (shape.look == 0 || shape.look == look);
    }
};
const Form Wreck{"_wreck", "burnt", true, 1};

class MeshWriter
{
public:
    explicit MeshWriter(Draft& draft)
        : mDraft(draft), mRecipe(draft.recipe), mRoot(std::make_unique<ra::MeshGroup>())
    {
        // The recipe doesn't list the finest level, so it gets the first entry here: two entries
        // in `levels` make three modelled levels.
        std::vector<float> smallest{0};
        for (const Value& level : mRecipe["levels"].GetList())
        {
            smallest.push_back(level["smallest"].GetNumber(0));
        }
        // Either list gives the distances. With `decimate` only the finest level is modelled, and
        // the coarser ones are derived from it.
        const Value steps = mRecipe[mRecipe["decimate"] ? "decimate" : "levels"];
        for (const Value& level : steps.GetList())
        {
            mLod.distances.push_back(level["from"].GetNumber());
        }
        // Levels run from 0 to the number of distances, so more distances than CoarsestLevel would
        // need a level beyond the bits that AddLevels sets aside.
        if (mLod.distances.size() > ra::LODSelector::CoarsestLevel ||
            (mRecipe["decimate"] && mRecipe["levels"]))
        {
            steps.Refuse("may have four entries, and `levels` and `decimate` exclude each other");
        }
        mShapes = MakeShapes(mRecipe["shapes"], draft.rig, smallest);
        mLevelCount = smallest.size();
    }

    void Write()
    {
        AddMaterials();
        const std::vector<Value> looks = mRecipe["looks"].GetList();
        if (mRecipe["wreck"] && !looks.empty())
        {
            mRecipe["looks"].Refuse("and `wreck` exclude each other");
        }
        std::set<std::string> parts;
        for (const Shape& shape : mShapes)
        {
            parts.insert(shape.part);
        }
        std::vector<dca::Key> whole, wrecked;
        for (const std::string& part : parts)
        {
            AddLevels(part, {}, whole);
            if (mRecipe["wreck"])
            {
                AddLevels(part, Wreck, wrecked);
            }
        }
        for (size_t i = 0; i < looks.size(); ++i)
        {
            // The first look is the default form, whose meshes are already in the list; only the
            // later looks need meshes of their own.
            std::vector<dca::Key> names = i == 0 ? whole : std::vector<dca::Key>();
            for (const std::string& part : i == 0 ? std::set<std::string>() : parts)
            {
                AddLevels(part, GetLook(i), names);
            }
            mDraft.model.GetMeshSelectors().AddSelector(
                dca::GetKey(("look" + std::to_string(i + 1)).c_str()), names,
                ReadCondition(looks[i]["when"], mDraft.model.GetData()));
        }
        if (mRecipe["building"])
        {
            // Has to come before the selector of the whole model is made, since it adds its names
            // to that list.
            AddBuilding(whole);
        }
        if (mRecipe["merged"])
        {
            // Comes after the other meshes have been added, as it replaces the root with one that
            // holds just the merged mesh.
            MergeParts();
        }
        ra::RenderModel& model = mDraft.model;
        if (const Value wreck = mRecipe["wreck"])
        {
            model.GetMeshSelectors().AddSelector(dca::GetKey("whole"), whole,
                                                 ReadCondition(wreck["unless"], model.GetData()));
            model.GetMeshSelectors().AddSelector(dca::GetKey("wreck"), wrecked,
                                                 ReadCondition(wreck["when"], model.GetData()));
        }
        if (!mLod.distances.empty())
        {
            mLod.name = KeyOf(mDraft.recipeName);
            model.GetLODSelectors().AddLODSelector(mLod);
        }
        mRoot->SetName(mDraft.recipeName.c_str());
        model.SetRootMesh(std::move(mRoot));
    }

private:
    static Form GetLook(size_t index)
    {
        const std::string name = "look" + std::to_string(index + 1);
        return {"_" + name, name, false, int(index) + 1};
    }

    std::string WriteTexture(const std::string& suffix, const Baked::Pixels& pixels, uint32_t format) const
    {
        // The pixels must form a square, since only their number is known here: 16 make an image
        // of 4 by 4.
        const uint32_t side = uint32_t(std::lround(std::sqrt(pixels.size())));
        ColourImage image(side, side);
        const uint32_t alpha = format == Opaque ? 0xFF000000 : 0; // or the pixel would become a hole
        std::ranges::transform(pixels, image.data, [&](uint32_t pixel) { return pixel | alpha; });
        // with its alias: by that name the running game looks for a texture whose file has changed
        const std::string name = "data:" + mDraft.modelName + "_" + suffix;
        const std::unique_ptr<sp::Texture> texture(TextureBuilder::CreateFromImage(image, format));
        if (!texture)
        {
            throw std::runtime_error("can't make the texture " + name);
        }
        ra::SaveTextureToFile(texture.get(), (name + ".txq").c_str());
        return name;
    }

    // The material in the model's bag gets just a name and a shader here; textures and values
    // travel in the description, which goes to the extras. The description is a copy, so callers
    // can use theirs again. MakeMesh finds the material in mMaterials by its picture.
    void AddMaterial(const std::string& picture, ra::MaterialDescription description, const Value& values)
    {
        description.name = mDraft.GetMaterialName(picture);
        for (const auto& [name, value] : values.GetFields())
        {
            description.values.push_back({name, {value.GetNumber()}});
        }
        auto material = std::make_unique<ra::Material>();
        material->SetName(description.name.c_str());
        if (!material->SetShader(description.shader.c_str()))
        {
            throw std::runtime_error("there is no shader " + description.shader);
        }
        mMaterials[picture] = mDraft.model.GetBag().materials.Add(std::move(material));
        mDraft.extras.materials.push_back(std::move(description));
    }

    ra::MaterialDescription DescribeSolid(const std::string& prefix, const Baked& baked, bool glows) const
    {
        // The colour texture is the first in both lists, and has to stay so: AddMaterials replaces
        // entry 0 for a look, and AddSubstance reads it as the colour of the core.
        if (const Value shader = mRecipe["shader"]) // another one gets only the colours
        {
            return {"",
                    shader.GetText(),
                    {{"diffuseTex", WriteTexture(prefix + "colour", baked.colour, Opaque)}},
                    {}};
        }
        return {"",
                "model",
                {{"diffuseTex", WriteTexture(prefix + "colour", baked.colour, Opaque)},
                 {"normalMap", WriteTexture(prefix + "normals", baked.normals, Opaque)},
                 {"glossTex", WriteTexture(prefix + "gloss", baked.gloss, glows ? WithAlpha : Opaque)}},
                {}};
    }

    /// A badge is dyed for each player, and is then all the colour there is.
    ra::MaterialDescription DescribePicture(const std::string& name, const Value& picture) const
    {
        Baked baked = BakePicture(picture);
        if (picture["cutout"])
        {
            return {"", "model_alpha", {{"diffuseTex", WriteTexture(name, baked.colour, WithAlpha)}}, {}};
        }
        if (!picture["badge"])
        {
            return DescribeSolid(name + "_", baked, false);
        }
        // The painted colours have to be written before they are overwritten below with a uniform
        // grey. Sixteen pixels are enough for that, as WriteTexture makes them a texture of 4 by
        // 4. The normals stay as they were baked.
        const std::string badge = WriteTexture(name + "_team", baked.colour, WithAlpha);
        baked.colour.assign(16, 0xFF909090);
        baked.gloss.assign(16, 0x000000FF);
        ra::MaterialDescription description = DescribeSolid(name + "_", baked, false);
        description.textures.push_back({"teamTex", badge});
        return description;
    }

    void AddMaterials()
    {
        const Baked atlas = BakeAtlas(mRecipe, mShapes);
        // Kept without the recipe's values, which AddMaterial adds to its own copy. The looks
        // start from this one, and so get the values once and not twice.
        mAtlas = DescribeSolid("", atlas, bool(mRecipe["material"]["emission"]));
        AddMaterial("", mAtlas, mRecipe["material"]);
        if (mRecipe["wreck"])
        {
            const std::string colour = WriteTexture(Wreck.atlas, atlas.repainted[0], Opaque);
            AddMaterial(Wreck.atlas, {"", "model", {{"diffuseTex", colour}, mAtlas.textures[1]}, {}},
                        Value());
        }
        for (size_t i = 1; i < mRecipe["looks"].GetList().size(); ++i)
        {
            const std::string name = GetLook(i).atlas;
            ra::MaterialDescription description = mAtlas;
            // The first look uses the atlas itself, so the repainted ones begin with the second: i
            // = 1 takes repainted[0]. Only the colours differ; the other textures are shared.
            description.textures[0].textureSet = WriteTexture(name, atlas.repainted[i - 1], Opaque);
            AddMaterial(name, description, mRecipe["material"]);
        }
        std::map<const void*, ra::MaterialDescription> described; // one picture may serve under two names
        for (const auto& [name, picture] : mRecipe["pictures"].GetFields())
        {
            if (!described.contains(picture.GetIdentity()))
            {
                // The textures are named after the first name that uses the picture. A second name
                // gets its own material and values, but the same textures.
                described[picture.GetIdentity()] = DescribePicture(name, picture);
            }
            AddMaterial(name, described[picture.GetIdentity()], picture["material"]);
        }
    }

    static uint32_t FindMorphTarget(ra::RawTriangleMesh& mesh, const std::string& name)
    {
        const auto found = std::ranges::find(mesh.morphTargets, name, &ra::RawGeometry::MorphTarget::name);
        // Taken before the push_back, which invalidates the iterator. For a new name the distance
        // is the old size, and that is the index it is about to get.
        const uint32_t index = uint32_t(found - mesh.morphTargets.begin());
        if (found == mesh.morphTargets.end())
        {
            mesh.morphTargets.push_back({name});
        }
        return index;
    }

    // Points are shared between triangles, while normals and texture coordinates are stored for
    // each corner, so that faces can meet in hard edges and seams. Positions, influences and morph
    // deltas grow together by one entry a point, which is why one index serves for all three.
    void AddShape(ra::RawTriangleMesh& mesh, const Shape& shape, const Solid& solid) const
    {
        // Several shapes go into one mesh, so their point numbers are shifted: with 8 positions
        // present, point 3 becomes 11.
        const uint32_t first = uint32_t(mesh.positions.size());
        for (size_t i = 0; i < solid.points.size(); ++i)
        {
            mesh.positions.push_back(solid.points[i] * mDraft.scale);
            // Weighed before scaling, because the rig is in the recipe's units.
            const Weights weights = mDraft.rig.Weigh(solid.points[i], shape.bones);
            ra::Influence& influence = mesh.influences.emplace_back();
            std::ranges::copy(weights.bones, influence.bone); // -1 is what it calls unused
            std::ranges::copy(weights.shares, influence.weight);
            mesh.morphDeltas.emplace_back();
            for (const auto& [name, moves] : solid.frames)
            {
                mesh.morphDeltas.back().push_back({FindMorphTarget(mesh, name), moves[i] * mDraft.scale});
            }
        }
        for (const Solid::Triangle& triangle : solid.triangles)
        {
            ra::RawGeometry::Triangle& raw = mesh.triangles.emplace_back();
            raw.smoothingGroups = 1;
            for (size_t i = 0; i < 3; ++i)
            {
                raw.position[i] = raw.influence[i] = raw.morphDeltas[i] = first + triangle.corners[i].point;
                raw.normal[i] = raw.texCoord[0][i] = uint32_t(mesh.normals.size());
                mesh.normals.push_back(triangle.corners[i].normal);
                mesh.texCoords[0].push_back(triangle.corners[i].uv);
            }
        }
    }

    /// What the game decimates stays raw; all else is stored ready to draw.
    ra::Mesh* MakeMesh(const std::string& name, const std::string& picture,
                       std::span<const Shape* const> shapes, size_t level)
    {
        if (!mMaterials.contains(picture))
        {
            mRecipe["pictures"][picture].Refuse("is missing");
        }
        auto raw = std::make_unique<ra::RawTriangleMesh>();
        raw->SetName(name.c_str());
        raw->material = mMaterials[picture];
        for (const Bone& bone : mRecipe["rigid"] ? std::vector<Bone>() : mDraft.rig.GetBones())
        {
            raw->bones.push_back(
                {Matrix43::FromTranslation(bone.at * mDraft.scale), ra::BoneKeys::FromName(bone.name)});
        }
        for (const Shape* shape : shapes)
        {
            AddShape(*raw, *shape, shape->levels[level]);
        }
        raw->influences.resize(raw->bones.empty() ? 0 : raw->influences.size());
        raw->morphDeltas.resize(raw->morphTargets.empty() ? 0 : raw->morphDeltas.size());
        raw->bounds.Build(raw->positions.data(), raw->positions.size());

        // Built even when the raw mesh is the one that is kept, so that a mesh that can't be built
        // stops the run here.
        std::unique_ptr<ra::Mesh> mesh = ra::BuildTriangleMesh(raw.get());
        if (!mesh)
        {
            throw std::runtime_error("the mesh " + name + " has too many corners or bones");
        }
        return mDraft.model.GetBag().meshes.Add(mRecipe["decimate"] ? std::move(raw) : std::move(mesh));
    }

    /// False when nothing of the part is left at that level.
    bool AddPart(const std::string& name, const std::string& part, const Form& form, size_t level)
    {
        std::map<std::string, std::vector<const Shape*>> byPicture;
        for (const Shape& shape : mShapes)
        {
            // Shapes that are panels are not for this function. The test of the level also keeps
            // MakeMesh from reading past the end of a shape's levels.
            if (shape.part == part && shape.side == Shape::NoPanel && level < shape.levels.size() &&
                form.Has(shape))
            {
                // Shapes painted from the atlas take the form's own version of it, so the same
                // shape is burnt in the wreck; a shape with a picture keeps it in every form.
                byPicture[shape.picture.empty() ? form.atlas : shape.picture].push_back(&shape);
            }
        }
        if (byPicture.empty())
        {
            return false;
        }
        // The map is sorted by picture, so this is the first shape of the alphabetically first
        // picture and not of the recipe. A rigid part takes its bone from it.
        const auto& [firstPicture, firstShapes] = *byPicture.begin();
        if (byPicture.size() == 1)
        {
            return AddSubMesh(name, MakeMesh(name, firstPicture, firstShapes, level), *firstShapes[0]);
        }
        // A mesh has one material, so several pictures need a group. In a recipe called tank, hull
        // then holds hull_tank for the atlas and hull_tank_glass for the picture glass, and
        // selectors go by the group's name.
        auto group = std::make_unique<ra::MeshGroup>();
        group->SetName(name.c_str());
        for (const auto& [picture, shapes] : byPicture)
        {
            const std::string meshName = name + "_" + mDraft.GetMaterialName(picture);
            group->AddSubMesh({meshName, MakeMesh(meshName, picture, shapes, level)});
        }
        return AddSubMesh(name, mDraft.model.GetBag().meshes.Add(std::move(group)), *firstShapes[0]);
    }

    /// A rigid part hangs on the bone of its first shape.
    bool AddSubMesh(const std::string& name, ra::Mesh* mesh, const Shape& first)
    {
        if (!mRecipe["rigid"] || first.bones.empty())
        {
            return mRoot->AddSubMesh({name, mesh});
        }
        const Bone& bone = mDraft.rig.GetBones()[size_t(first.bones[0])];
        return mRoot->AddSubMesh({name, mesh, Matrix43::FromTranslation(bone.at * mDraft.scale),
                                  ra::BoneKeys::FromName(bone.name)});
    }

    /// They keep their names, by which selectors and levels find them.
    void MergeParts()
    {
        std::vector<const ra::TriangleMesh*> parts;
        for (uint32_t i = 0; i < mRoot->GetSubMeshCount(); ++i)
        {
            // A part with several pictures is a group and gives null here, which makes the merge
            // refuse.
            parts.push_back(dynamic_cast<const ra::TriangleMesh*>(mRoot->GetSubMesh(i).mesh));
        }
        auto merged = std::ranges::count(parts, nullptr) == 0 ? ra::MergedMeshBuilder::Merge(parts) : nullptr;
        if (!merged)
        {
            mRecipe["merged"].Refuse("needs painted parts without bones, and at most 65536 vertices");
        }
        merged->SetName("merged");
        mRoot = std::make_unique<ra::MeshGroup>();
        mRoot->AddSubMesh({"merged", mDraft.model.GetBag().meshes.Add(std::move(merged))});
    }

    Substance AddSubstance(const Value& given, const std::string& damageTexture)
    {
        const std::string name = given["name"].GetText();
        const ra::MaterialDescription core = DescribeSolid(name + "_", BakePicture(given["picture"]), false);
        // Takes the description by value, so mAtlas and core stay unchanged for their next use.
        // Panels are painted from the atlas and ribbons from the core, and both get the same
        // damage and core textures.
        const auto add = [&](const std::string& use, ra::MaterialDescription description) {
            description.shader = "model_building";
            description.textures.push_back({"damageTex", damageTexture});
            description.textures.push_back({"coreTex", core.textures[0].textureSet});
            AddMaterial(name + use, description, Value());
            return mMaterials[name + use];
        };
        return {given, add("_panels", mAtlas), add("_ribbons", core), core};
    }

    /// Its panels have one level of detail; its fittings are left out at the last.
    void AddBuilding(std::vector<dca::Key>& names)
    {
        const Value wallText = mRecipe["building"]["wall"], roofText = mRecipe["building"]["roof"];
        // Case is ignored because the names become parts of file names, where "Brick" and "brick"
        // can mean the same file.
        if (StrEqualNoCase(wallText["name"].GetText(), roofText["name"].GetText()))
        {
            roofText["name"].Refuse("is that of the wall too; their files would replace each other");
        }
        const std::string damageTexture = WriteTexture("damage", PaintDamageAtlas(), WithAlpha);
        const Substance wall = AddSubstance(wallText, damageTexture);
        const Substance roof = AddSubstance(roofText, damageTexture);
        ra::DestructibleBuildingMesh& building = MakeBuilding(mDraft, mShapes, wall, roof);
        mRoot->AddSubMesh({building.GetName(), &building});
        names.push_back(dca::GetKey(building.GetName()));
        for (const std::string& name : AddFittings(mDraft, building, *mRoot))
        {
            names.push_back(dca::GetKey(name));
            mLod.parts.push_back({KeyOf(name), BitArray(ra::LODSelector::CoarsestLevel + 1)});
            // With two distances the fittings show at levels 0 and 1, but not at 2. The maximum
            // keeps level 0 when there are no distances.
            for (uint32_t level = 0; level < std::max(mLod.distances.size(), size_t(1)); ++level)
            {
                mLod.parts.back().levels.Set(level, true);
            }
        }
    }

    /// "hull", "hull_lod1", "hull_wreck", "hull_wreck_lod1".
    void AddLevels(const std::string& part, const Form& form, std::vector<dca::Key>& names)
    {
        const std::string finest = part + form.suffix;
        for (size_t level = 0; level <= mLod.distances.size(); ++level)
        {
            const std::string name = level == 0 ? finest : finest + "_lod" + std::to_string(level);
            // Happens only with `decimate`: no mesh is made, but the level is listed with its
            // share of the finest one, level 1 taking the first entry. Its name still goes to the
            // selectors below.
            if (level >= mLevelCount)
            {
                mDraft.extras.autoLodLevels.push_back(
                    {name, finest, mRecipe["decimate"].At(level - 1)["share"].GetNumber()});
            }
            else if (!AddPart(name, part, form, level))
            {
                // Nothing is noted for this level or the coarser ones. At level 0 this also keeps
                // decimation from referring to a finest mesh that doesn't exist.
                return;
            }
            names.push_back(dca::GetKey(name.c_str()));
            mLod.parts.push_back({KeyOf(name), BitArray(ra::LODSelector::CoarsestLevel + 1)});
            // Each mesh gets the bit of its own level alone, so the levels of a part don't show
            // together.
            mLod.parts.back().levels.Set(uint32_t(level), true);
        }
    }

    Draft& mDraft;
    const Value& mRecipe;
    std::unique_ptr<ra::MeshGroup> mRoot;
    std::vector<Shape> mShapes;
    size_t mLevelCount;                              // of those that are modelled
    std::map<std::string, ra::Material*> mMaterials; // by picture
    ra::MaterialDescription mAtlas;
    ra::LODSelector mLod;
};
}

void AddMeshes(Draft& draft)
{
    MeshWriter(draft).Write();
}
}
