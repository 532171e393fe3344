#include "renderanim/mesh/BuildTriangleMesh.h"

#include "kits/calc/Vector.h"
#include "kits/draw/IndexSet.h"
#include "kits/draw/ShaderDatabase.h"
#include "kits/fault/Fault.h"
#include "renderanim/Material.h"
#include "renderanim/mesh/RawTriangleMesh.h"
#include "renderanim/mesh/RawTriangleMeshUtil.h"
#include "renderanim/mesh/TriangleMesh.h"
#include "renderanim/mesh/VertexCache.h"

namespace ra
{
namespace
{
const char* GetMeshName(const Mesh& mesh)
{
    return mesh.GetName() ? mesh.GetName() : "";
}

const char* GetMeshShaderName(const Mesh& mesh)
{
    return mesh.GetMaterial(0) ? mesh.GetMaterial(0)->GetShader().GetName() : "";
}

const sp::VertexSet::ComponentList* GetNeededComponents(const Mesh& mesh)
{
    return sp::ShaderDatabase::Instance().GetScriptComponentList(GetMeshShaderName(mesh));
}

void AddTangentFrames(RawTriangleMesh& mesh, bool honourBillboards)
{
    // the tool that read the artist's file has said all this already
    Dictionary::Key file;
    const bool warns = !FindNameAttribute(mesh.GetCustomAttributes(), KeyOf("filename"), file);

    int32_t channel = 1; // artists count from 1
    mesh.GetCustomAttributes().GetInteger(KeyOf("tangentbasischannel"), channel);
    if (channel < 1 || channel > 4)
    {
        channel = 2;
        if (warns)
        {
            dbWarningfAux(ArtChannel,
                          "\"tangentBasisChannel\" custom attribute on [%s] must be between 1 and 4.  Normal "
                          "Mapping will be incorrect.",
                          GetMeshName(mesh));
        }
    }
    std::string error;
    if (!RawTriangleMeshUtil::ComputeTangentFrames(error, mesh, channel - 1, honourBillboards) && warns)
    {
        dbWarningfAux(ArtChannel, "Tangent space error [%s] with [%s].", error, GetMeshName(mesh));
    }
}

void ProcessRawMesh(RawTriangleMesh& mesh, bool honourBillboards)
{
    const sp::VertexSet::ComponentList* needed = GetNeededComponents(mesh);
    if (needed && needed->IsUsed(sp::ComponentNormal))
    {
        RawTriangleMeshUtil::ComputeNormals(mesh);
    }
    if (needed && needed->IsUsed(sp::ComponentTangent))
    {
        AddTangentFrames(mesh, honourBillboards);
    }
    RawTriangleMeshUtil::WeldAttributes(mesh);
    RawTriangleMeshUtil::RemoveCollapsedTriangles(mesh);
    RawTriangleMeshUtil::CompactBones(mesh);
    RawTriangleMeshUtil::CompactMorphTargets(mesh);
}

std::vector<TriangleMesh::Bone> BuildBones(const RawTriangleMesh& raw)
{
    std::vector<TriangleMesh::Bone> bones(raw.bones.size());
    for (uint32_t i = 0; i < bones.size(); ++i)
    {
        bones[i].keys = raw.bones[i].keys;
        bones[i].bind = raw.bones[i].bind;
        bones[i].offset = Matrix43::InvertAffine(raw.bones[i].bind);
        RawTriangleMeshUtil::BuildBoneBounds(raw, i, bones[i].bounds);
    }
    return bones;
}

std::nullptr_t RefuseRawMesh(const Mesh& mesh, const char* reason)
{
    dbWarningfAux(ArtChannel, "Mesh [%s] can't be built: %s.", GetMeshName(mesh), reason);
    return nullptr;
}
}

std::unique_ptr<TriangleMesh> BuildTriangleMesh(const RawTriangleMesh* raw, bool honourBillboards,
                                                float splashDensity)
{
    if (!raw || raw->positions.empty())
    {
        return nullptr;
    }
    if (!raw->IsValid())
    {
        return RefuseRawMesh(*raw, "an index lies outside its array, or a value is no number");
    }
    RawTriangleMesh work(*raw);
    ProcessRawMesh(work, honourBillboards);
    if (work.bones.size() > TriangleMesh::MaxBones)
    {
        return RefuseRawMesh(work, "it has too many bones");
    }
    std::unique_ptr<sp::VertexSet> vertices = RawTriangleMeshUtil::BuildVertexSet(work);
    if (!vertices)
    {
        return RefuseRawMesh(work, "it has too many vertices");
    }

    auto mesh = std::make_unique<TriangleMesh>();
    mesh->SetName(GetMeshName(work));
    mesh->SetGeometry(std::move(vertices), RawTriangleMeshUtil::BuildIndexSet(work));
    mesh->SetMaterial(0, work.material);
    mesh->SetBones(BuildBones(work));
    mesh->BuildBoneTriangleLists();
    mesh->SetMorphFrames(RawTriangleMeshUtil::BuildMorphFrames(work));
    work.bounds.Build(work.positions.data(), work.positions.size());
    mesh->SetBounds(work.bounds);
    CustomAttributes::Merge(mesh->GetCustomAttributes(), work.GetCustomAttributes());

    if (std::string error; !CheckVertexComponents(mesh.get(), error))
    {
        dbWarningfAux(ArtChannel, "%s", error);
    }
    if (splashDensity > 0)
    {
        mesh->BuildSplashSeeds(splashDensity);
    }
    return mesh;
}

bool CheckVertexComponents(const TriangleMesh* mesh, std::string& error)
{
    if (!mesh || !mesh->GetVertexSet())
    {
        error = "Invalid TriangleMesh pointer.";
        return false;
    }
    const sp::VertexSet::ComponentList* needed = GetNeededComponents(*mesh);
    if (!needed)
    {
        error = Fault::Format("Unable to get component list for script [%s].", GetMeshShaderName(*mesh));
        return false;
    }
    bool isComplete = true;
    for (int i = 0; i < sp::ComponentCount; ++i)
    {
        const auto component = sp::VertexComponent(i);
        if (needed->IsUsed(component) && !mesh->GetVertexSet()->GetComponentList().IsUsed(component))
        {
            Fault::Append(error, "Error: Mesh is missing vertex component [%s].\n",
                          sp::GetVertexComponentName(i));
            isComplete = false;
        }
    }
    return isComplete;
}
}
