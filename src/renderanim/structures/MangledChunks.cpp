/*
 * Loads and saves meshes and animations that are borrowed from another model and used under other
 * bone names. Loading reads the names of the lender and of the object, looks the object up there
 * and wraps it together with a reference to the lender and the rule for the names. An animation
 * can instead bring its source along in its own folder, ahead of the data chunk that names it.
 * Saving writes the fields in the order in which loading reads them.
 */
#include "renderanim/mesh/MeshHelpers.h"
#include "renderanim/mesh/MeshLoadUtil.h"
#include "renderanim/model/ModelFiles.h"
#include "renderanim/model/RenderModel.h"
#include "renderanim/structures/ChunkLists.h"
#include "renderanim/structures/MangledAnim.h"
#include "renderanim/structures/MangledMesh.h"
#include "renderanim/structures/StructureLoaders.h"

namespace ra
{
namespace
{
constexpr uint32_t MangledDataId = dbChannel("MDTA");
// Animation data has the embedded flag from version 2 on. The stored rule comes with version 3 for
// both kinds; before that the rule is made from the mangle text alone.
constexpr uint32_t MangledVersion = 1, MangledDataVersion = 3;

/// Empty when it is missing, has no geometry, or is being loaded: a model can't borrow from itself.
Inv::ResourceRef FetchLender(const std::string& name)
{
    Inv::ResourceRef model;
    // The order matters: the model may only be looked into once the fetch has succeeded.
    const bool isUsable = FetchRenderModel(name.c_str(), model) && model.Data<RenderModel>()->GetRootMesh() &&
                          !model.Data<RenderModel>()->IsPlaceholder();
    return isUsable ? model : Inv::ResourceRef();
}

// Searches depth first. A nested group's content is tried before its own name, so a mesh inside
// wins over a group of the same name. The group passed in is not itself compared.
Mesh* FindMeshInGroup(const MeshGroup& group, std::string_view name)
{
    for (uint32_t i = 0; i < group.GetSubMeshCount(); ++i)
    {
        Mesh* mesh = group.GetSubMesh(i).mesh;
        const auto* inner = dynamic_cast<const MeshGroup*>(mesh);
        if (Mesh* found = inner ? FindMeshInGroup(*inner, name) : nullptr)
        {
            return found;
        }
        if (GetNameOrEmpty(mesh) == name)
        {
            return mesh;
        }
    }
    return nullptr;
}

MangledName ReadRule(Chunky& file, uint32_t version, const std::string& mangleText)
{
    MangledName rule(mangleText);
    if (version >= 3 && !rule.Load(file))
    {
        throw std::runtime_error("Unable to mangle name.");
    }
    return rule;
}

std::unique_ptr<Anim> ReadMangledAnim(Chunky& file, const ObjectBag& bag)
{
    const uint32_t version = file.ReadDataChunk(MangledDataId, MangledDataVersion).GetVersion();
    // The model name comes first here, whereas the data of a mesh starts with the mangle text.
    const std::string modelName = ReadMeshText(file), mangleText = ReadMeshText(file),
                      animName = ReadMeshText(file);
    // Data of version 1 has no flag, so the test must come before the read, which would otherwise
    // consume bytes of what follows.
    const bool isEmbedded = version >= 2 && file.ReadBool();
    const MangledName rule = ReadRule(file, version, mangleText);
    file.PopChunk();

    const Inv::ResourceRef model = isEmbedded ? Inv::ResourceRef() : FetchLender(modelName);
    if (!isEmbedded && !model)
    {
        throw std::runtime_error("Could not load original mesh for mangled anim.");
    }
    // An embedded source must already be in the bag, which holds because Save writes its chunk
    // before the data chunk.
    Anim* source = (isEmbedded ? bag : model.Data<RenderModel>()->GetBag()).anims.Find(animName);
    if (!source)
    {
        throw std::runtime_error(isEmbedded ? "Could not load animations." : "Could not find mangled anim.");
    }
    return std::make_unique<MangledAnim>(*source, model, mangleText, modelName, isEmbedded, rule);
}

/// Gives an animation another name for as long as it lives.
class AnimAlias
{
public:
    AnimAlias(Anim& anim, const std::string& alias) : mAnim(anim), mName(GetNameOrEmpty(&anim))
    {
        anim.SetName(alias.c_str());
    }
    // Being a destructor, this restores the name even when saving throws.
    ~AnimAlias() { mAnim.SetName(mName.c_str()); }

private:
    Anim& mAnim;
    const std::string mName;
};
}

std::unique_ptr<MangledMesh> MangledMeshLoad::Load(Chunky& file, ObjectBag&)
{
    const Chunky::ChunkHeader folder = file.ReadFolderChunk(ChunkId, MangledVersion);
    const uint32_t version = file.ReadDataChunk(MangledDataId, MangledDataVersion).GetVersion();
    const std::string mangleText = ReadMeshText(file), modelName = ReadMeshText(file),
                      meshName = ReadMeshText(file);

    // a text, a transform and pairs of texts that are not used
    ReadMeshText(file);
    float transform[12];
    file.ReadArray(transform, std::size(transform));
    // The count is of pairs, so a count of 3 means 6 texts. They have to be read through because
    // the rule lies behind them.
    for (uint32_t left = 2 * file.ReadCount(2 * ShortestText); left > 0; --left)
    {
        ReadMeshText(file);
    }
    const MangledName rule = ReadRule(file, version, mangleText);
    file.PopChunk();
    file.PopChunk();

    const Inv::ResourceRef model = FetchLender(modelName);
    Mesh* source = model ? FindMeshInGroup(*model.Data<RenderModel>()->GetRootMesh(), meshName) : nullptr;
    if (!model)
    {
        dbTracef("RENDER ANIM ZO2 -- Could not load [%s]", modelName);
    }
    else if (!source)
    {
        dbTracef("RENDER ANIM ZO2 -- Could not find [%s] in [%s] for MergeMesh [%s]", meshName, modelName,
                 folder.GetName());
    }
    if (!source)
    {
        throw std::runtime_error("Unable to load replacement mesh!");
    }
    auto mesh = std::make_unique<MangledMesh>(model, *source, mangleText, modelName, rule);
    mesh->SetName(folder.GetName());
    return mesh;
}

void MangledMeshLoad::Save(Chunky& file, const MangledMesh& mesh)
{
    file.WriteFolderChunkName(ChunkId, MangledVersion, GetNameOrEmpty(&mesh));
    file.WriteDataChunk(MangledDataId, MangledDataVersion);
    file.WriteString(mesh.GetMangleText());
    file.WriteString(mesh.GetModelName());
    file.WriteString(GetNameOrEmpty(&mesh.GetSource()));
    // This and the next two writes fill the places of the fields that Load reads past.
    file.WriteString("");
    MeshLoadUtil::WriteMatrix(file, Math::Identity43);
    file.WriteU32(0);
    mesh.GetRule().Save(file);
    file.PopChunk();
    file.PopChunk();
}

// Compares the exact type, so a derived class is not accepted. The cast in Save relies on this.
bool MangledAnimLoad::Handles(const Anim& anim) const
{
    return typeid(anim) == typeid(MangledAnim);
}

std::unique_ptr<Anim> MangledAnimLoad::Load(Chunky& file, ObjectBag& bag) const
{
    const Chunky::ChunkHeader folder = file.ReadFolderChunk(GetChunkId(), MangledVersion);
    std::unique_ptr<Anim> anim;
    // Any chunk other than the data is taken for an animation and put into the bag, where the data
    // chunk then finds its source. Without a data chunk the result is null.
    for (Chunky::ChunkHeader child; file.PeekNextChunk(child, true);)
    {
        if (child.GetID() == MangledDataId)
        {
            anim = ReadMangledAnim(file, bag);
            anim->SetName(folder.GetName());
        }
        else if (std::unique_ptr<Anim> source = AnimLoaders::Load(file, bag))
        {
            bag.anims.Add(std::move(source));
        }
    }
    file.PopChunk();
    return anim;
}

void MangledAnimLoad::Save(Chunky& file, const Anim& object) const
{
    const auto& anim = static_cast<const MangledAnim&>(object);
    file.WriteFolderChunkName(GetChunkId(), MangledVersion, GetNameOrEmpty(&anim));
    std::string sourceName = GetNameOrEmpty(&anim.GetSource());
    if (anim.IsEmbedded())
    {
        // under a name that no animation of this model has
        if (!MangledName::IsMangled(sourceName.c_str()))
        {
            // A name that is already mangled stays as it is, so that loading and saving again does
            // not mangle it twice.
            MangledName(anim.GetModelName()).ApplyToString(sourceName);
        }
        // The source carries the alias only until the end of this block. The same name is written
        // to the data below, as Load searches the bag for it.
        const AnimAlias alias(anim.GetSource(), sourceName);
        AnimLoaders::Save(anim.GetSource(), file);
    }
    file.WriteDataChunk(MangledDataId, MangledDataVersion);
    file.WriteString(anim.GetModelName());
    file.WriteString(anim.GetMangleText());
    file.WriteString(sourceName);
    file.WriteBool(anim.IsEmbedded());
    anim.GetRule().Save(file);
    file.PopChunk();
    file.PopChunk();
}
}
