#include "terrain/cover/TerrainLitterManager.h"

#include <algorithm>

#include "kits/calc/Vector.h"
#include "kits/core/DataFile.h"
#include "kits/draw/Device.h"
#include "kits/fault/Fault.h"
#include "kits/fault/Rand.h"
#include "kits/host/Options.h"
#include "kits/script/LuaConfig.h"
#include "kits/script/LuaRead.h"
#include "kits/vault/Path.h"
#include "renderanim/Material.h"
#include "renderanim/mesh/TriangleMesh.h"
#include "renderanim/model/ModelFiles.h"
#include "renderanim/model/RenderModel.h"
#include "renderanim/texture/TextureBuilder.h"
#include "terrain/cover/CoverSettings.h"
#include "terrain/cover/GroundParts.h"
#include "terrain/cover/LitShader.h"

namespace
{
constexpr const char* LitterFile = "data:art/scenarios/terrainlitter_materials.lua";
constexpr float FullModelDetail = 511, LitterAtFullDetail = 2000; // on a map of average size
constexpr float LitterBehindCamera = 2;                           // units

struct LitterVertex
{
    Math::Vector4f columns[3];
    Math::Vector4f textureTransform;
    int32_t page;
};

std::unique_ptr<sp::VertexSet> CreateLitterStream()
{
    sp::VertexSet::ComponentList list;
    for (const int component : {14, 15, 16, 20})
    {
        list.Add(sp::VertexComponent(component), sp::TypeFloat4);
    }
    list.Add(sp::VertexComponent(21), sp::TypeInt);
    std::unique_ptr<sp::VertexSet> stream(sp::Device::Instance()->CreateVertexSet());
    stream->SetName("Litter instances");
    stream->Create(list, sp::UsageDynamic, TerrainLitterManager::MaxDrawn);
    return stream;
}

std::unique_ptr<sp::Texture> CreatePlainTexture(const char* name, MathPrim::PackedColour colour)
{
    ColourImage image(2, 2);
    std::fill_n(image.data, image.count, colour);
    image.SetName(name);
    return std::unique_ptr<sp::Texture>(TextureBuilder::CreateFromImage(image));
}

/// 0 to 1, both reached.
float GetChance()
{
    return float(Crt::Rand()) / Crt::RandMax;
}

const ra::MeshGroup* GetLitterMeshes(const Inv::ResourceRef& resource)
{
    const auto* model = resource.Data<ra::RenderModel>();
    return model && !model->IsPlaceholder() ? model->GetRootMesh() : nullptr;
}

/// Null unless it is the only one.
ra::TriangleMesh* GetLitterMesh(const Inv::ResourceRef& resource)
{
    const ra::MeshGroup* meshes = GetLitterMeshes(resource);
    return meshes && meshes->GetSubMeshCount() == 1
               ? dynamic_cast<ra::TriangleMesh*>(meshes->GetSubMesh(0).mesh)
               : nullptr;
}

float GetDepth(const MathPrim::Camera& camera, const Math::Vector3f& point)
{
    const Math::Vector4f &eye = camera.transform.row[3], &forward = camera.transform.row[2];
    return Math::Dot(point - Math::Vector3f{eye.x, eye.y, eye.z}, {forward.x, forward.y, forward.z});
}

uint32_t LimitLitter(float count)
{
    return uint32_t(MathPrim::ClampMinMax(count, float(TerrainLitterManager::MaxObjects), 0));
}
}

struct TerrainLitterManager::Mapping
{
    std::string material;
    float percent = 0;
    std::vector<std::string> models;
};

TerrainLitterManager::TerrainLitterManager(const Dirt::GroundParts& parts)
    : mParts(parts), mDefaultSpecular(CreatePlainTexture("Default Litter Specular Texture", 0xFF808080)),
      mDefaultDiffuse(CreatePlainTexture("Default Litter Diffuse Texture", 0xFF000000)),
      mCallback(SystemConfig::RegisterCallback(this, {KeyOf("ModelDetail")}))
{
    ChooseDensity();
    LoadMaterials(false);
}

TerrainLitterManager::~TerrainLitterManager()
{
    SystemConfig::UnregisterCallback(mCallback);
}

void TerrainLitterManager::OnSettingChanged(Dictionary::Key, uint32_t, uint32_t)
{
    ChooseDensity();
    LoadMaterials(true);
}

void TerrainLitterManager::ChooseDensity()
{
    mIsEnabled = Dirt::CoverSettings::CanDrawInstances() && !Plat::Options::Exist("noLitter");
    const float detail = float(std::max(int(SystemConfig::GetSetting("ModelDetail")), 0)) / FullModelDetail;
    const bool hasAny = mIsEnabled && mAverageArea > 0;
    mDensity = hasAny ? LitterAtFullDetail * detail / mAverageArea : 0;
    mRequestedCount = hasAny ? LimitLitter(LitterAtFullDetail * detail) : 0;
}

void TerrainLitterManager::SetMaxObjects(uint32_t count)
{
    mRequestedCount = std::min(count, MaxObjects);
    if (LoadMaterials(false) && !mMaterials.empty())
    {
        // The count follows from the density whenever all is scattered, so that is what must change.
        mRequestedCount = std::min(count, MaxObjects);
        mDensity = (float(mRequestedCount) + 0.5f) / (mParts.mapSizeX * mParts.mapSizeZ);
        GenerateAll();
    }
}

// Models ----------------------------------------------------------------------------------------------------

std::vector<TerrainLitterManager::Mapping> TerrainLitterManager::ReadFile(LuaConfig& file)
{
    file.GetString("ObjectsPath", mObjectsPath);
    LCGetFloat(file, "ObjectHeightOffset", mHeightOffset);
    LCGetFloat(file, "MaximumDistanceToCamera", mMaxDistance);
    if (float size; LCGetFloat(file, "AverageTerrainSize", size) && size * size != mAverageArea)
    {
        mAverageArea = size * size;
        ChooseDensity();
    }
    std::vector<Mapping> mappings;
    AttributesLua tables(file);
    if (!tables.Enter("MaterialID_Mappings"))
    {
        return mappings;
    }
    for (int i = 0; tables.Enter(i); ++i)
    {
        Mapping mapping;
        const bool isWhole = file.GetString("1", mapping.material) &&
                             LCGetFloat(file, "2", mapping.percent) &&
                             LuaReadStringList(file, "3", mapping.models) > 0;
        tables.Leave();
        if (!isWhole)
        {
            break;
        }
        mappings.push_back(std::move(mapping));
    }
    tables.Leave();
    return mappings;
}

/// -1 for one that can't be used.
int TerrainLitterManager::FindOrLoadModel(const std::string& name, const std::string& material)
{
    auto found = std::ranges::find(mModels, name, &Model::name);
    if (found == mModels.end())
    {
        const std::string path = Fault::Format("%s/%s.%s", mObjectsPath, name, "mdq");
        Inv::ResourceRef resource;
        ra::FetchRenderModel((fs::HasAlias(path) ? path : "data:" + path).c_str(), resource);
        const ra::MeshGroup* meshes = GetLitterMeshes(resource);
        Model model{name};
        if (!meshes || meshes->GetSubMeshCount() == 0)
        {
            dbWarningfAux(ArtChannel, "ERROR: Material [%s] -- Object couldn't be loaded: %s", material,
                          path);
        }
        else if (meshes->GetSubMeshCount() > 1)
        {
            dbWarningfAux(ArtChannel, "ERROR: Material [%s] -- Object has too many meshes: %s", material,
                          path);
        }
        else if (!GetLitterMesh(resource))
        {
            dbWarningfAux(ArtChannel, "ERROR: Material [%s] -- Object has non-TriangleMesh: %s", material,
                          path);
        }
        else
        {
            model.resource = resource;
            model.instances = CreateLitterStream();
        }
        found = mModels.insert(mModels.end(), std::move(model));
    }
    return found->instances ? int(found - mModels.begin()) : -1;
}

bool TerrainLitterManager::LoadMaterials(bool generate)
{
    ClearInstances();
    mMaterials.clear();
    mModels.clear();
    if (!mIsEnabled || mRequestedCount == 0)
    {
        return false;
    }
    DataFile file(LitterFile);
    if (!file.IsLoaded())
    {
        dbTimeStampedTracefAux("TerrainLitterManager -- Could not load '%s'.", LitterFile);
        return false;
    }
    const std::vector<Mapping> mappings = ReadFile(file);
    file.TellUnread();
    mMaterials.resize(mParts.terrainMaterial->GetMaterialCount());
    for (size_t i = 0; i < mMaterials.size(); ++i)
    {
        const dca::Key key = mParts.terrainMaterial->GetMaterialKey(uint8_t(i));
        if (key == dca::Key::INVALID)
        {
            dbTimeStampedTracefAux("TerrainLitterManager -- '%d' is not a valid terrain material!", int(i));
        }
        const auto mapping = std::ranges::find_if(
            mappings, [&](const Mapping& one) { return dca::GetKey(one.material) == key; });
        if (mapping == mappings.end())
        {
            continue;
        }
        mMaterials[i].chance = MathPrim::ClampMinMax(mapping->percent, 100, 0) / 100;
        for (const std::string& name : mapping->models)
        {
            if (const int model = FindOrLoadModel(name, mapping->material); model >= 0)
            {
                mMaterials[i].models.push_back(model);
            }
        }
        if (mMaterials[i].models.empty())
        {
            dbTimeStampedTracefAux(
                "TerrainLitterManager -- Material [%s] don't have litter objects defined, no "
                "objects will be created for it",
                mapping->material);
        }
    }
    if (generate && !mMaterials.empty())
    {
        GenerateAll();
    }
    return true;
}

// Scattering ------------------------------------------------------------------------------------------------

void TerrainLitterManager::ClearInstances()
{
    mInstances.clear();
    mVisible.clear();
    mRows.assign(mParts.layout.vertsY, {});
}

void TerrainLitterManager::GenerateAll()
{
    const float width = mParts.mapSizeX, depth = mParts.mapSizeZ;
    mRequestedCount = LimitLitter(width * depth * mDensity);
    if (mRequestedCount > mInstances.size())
    {
        GenerateObjects({-width / 2, width / 2, -depth / 2, depth / 2},
                        mRequestedCount - uint32_t(mInstances.size()));
    }
}

void TerrainLitterManager::GenerateObjects(const MathPrim::Rect2f& rect, uint32_t count)
{
    for (uint32_t placed = 0, attempts = 0; placed < count && attempts < count; ++attempts)
    {
        const float x = MathPrim::Lerpf(rect.xmin, rect.xmax, GetChance());
        if (TryPlace(x, MathPrim::Lerpf(rect.ymin, rect.ymax, GetChance())))
        {
            ++placed;
            attempts = 0;
        }
    }
    if (count == mRequestedCount && mInstances.size() < count)
    {
        mRequestedCount = uint32_t(mInstances.size());
        if (std::exchange(mTracedLimit, mRequestedCount) != mRequestedCount)
        {
            dbTimeStampedTracefAux(
                "Couldn't generate the requested amount of litter objects[%d], limiting it to [%d]", count,
                mRequestedCount);
        }
    }
}

bool TerrainLitterManager::TryPlace(float x, float z)
{
    int column, row;
    const uint8_t material = mParts.terrainMaterial->GetMaterialAt(x, z);
    if (!mParts.layout.PointToCell(x, z, column, row) || material >= mMaterials.size() ||
        mMaterials[material].models.empty() || mMaterials[material].chance < GetChance())
    {
        return false;
    }
    LitterInstance instance{.model = ChooseModel(material),
                            .material = material,
                            .yaw = GetChance() * Math::TwoPi,
                            .transform = Matrix43::FromTranslation({x, 0, z})};
    Seat(instance);
    mRows[size_t(row)].emplace_back(column, uint32_t(mInstances.size()));
    mInstances.push_back(instance);
    return true;
}

/// -1 for a material without litter.
int TerrainLitterManager::ChooseModel(uint8_t material)
{
    if (material >= mMaterials.size() || mMaterials[material].models.empty())
    {
        return -1;
    }
    const std::vector<int>& models = mMaterials[material].models;
    return models[size_t(Crt::Rand()) % models.size()];
}

void TerrainLitterManager::Seat(LitterInstance& instance) const
{
    Math::Vector3f place = instance.transform.row[3], up;
    instance.isValid = mParts.layout.IsInside(place.x, place.z);
    place.y = mParts.heightManager->GetHeightNormal(place.x, place.z, up) + mHeightOffset;
    const Math::Vector3f right =
        Math::Normalize(Math::Cross(up, {std::sin(instance.yaw), 0, std::cos(instance.yaw)}));
    instance.transform = {{right, up, Math::Cross(right, up), place}};
}

template<class Work>
void TerrainLitterManager::ForEachInstanceIn(const MathPrim::Rect2i& cells, const Work& work)
{
    for (int row = std::max(cells.ymin, 0); row < std::min(cells.ymax, int(mRows.size())); ++row)
    {
        for (const auto& [column, index] : mRows[size_t(row)])
        {
            if (column >= cells.xmin && column < cells.xmax && mInstances[index].isValid)
            {
                work(mInstances[index], index);
            }
        }
    }
}

void TerrainLitterManager::OnMaterialsChanged(const MathPrim::Rect2i& cells)
{
    if (mInstances.empty() && !mMaterials.empty())
    {
        return GenerateAll();
    }
    Regenerate(cells);
}

void TerrainLitterManager::Regenerate(const MathPrim::Rect2i& cells)
{
    const MathPrim::Rect2i map = mParts.GetPlayableCells();
    if (mMaterials.empty() || std::max(cells.xmin, map.xmin) >= std::min(cells.xmax, map.xmax) ||
        std::max(cells.ymin, map.ymin) >= std::min(cells.ymax, map.ymax))
    {
        return;
    }
    if (mInstances.size() != mRequestedCount)
    {
        ClearInstances();
        GenerateAll();
        return;
    }
    ForEachInstanceIn(cells, [&](LitterInstance& instance, uint32_t) {
        Seat(instance);
        const Math::Vector3f& place = instance.transform.row[3];
        const uint8_t material = mParts.terrainMaterial->GetMaterialAt(place.x, place.z);
        if (material != instance.material && material != Dirt::TerrainMaterial::None)
        {
            instance.material = material;
            instance.model = ChooseModel(material);
        }
    });
}

// Drawing ---------------------------------------------------------------------------------------------------

/// -1 when the shader has no room for it.
int TerrainLitterManager::FindPage(const Area& area)
{
    const auto index = std::ranges::find(mPages, area.diffuse, &Area::diffuse) - mPages.begin();
    if (size_t(index) == mPages.size() && index < PageCount)
    {
        mPages.push_back(area);
    }
    return index < PageCount ? int(index) : -1;
}

void TerrainLitterManager::UpdateVisibleCells(const Area& area, const MathPrim::Camera& camera)
{
    const MathPrim::BoundingBox& box = area.box;
    const int page =
        !mInstances.empty() && GetDepth(camera, (box.min + box.max) / 2) < mMaxDistance ? FindPage(area) : -1;
    if (page < 0)
    {
        return;
    }
    const float scaleU = area.offsetScale.z / (box.max.x - box.min.x);
    const float scaleV = area.offsetScale.w / (box.max.z - box.min.z);
    const Math::Vector4f transform{area.offsetScale.x - box.min.x * scaleU,
                                   area.offsetScale.y - box.min.z * scaleV, scaleU, scaleV};
    const float half = mParts.layout.spacing / 2; // away from the borders of cells, where rounding decides
    MathPrim::Rect2i cells;
    mParts.layout.PointToCell(box.min.x + half, box.min.z + half, cells.xmin, cells.ymin);
    mParts.layout.PointToCell(box.max.x + half, box.max.z + half, cells.xmax, cells.ymax);
    ForEachInstanceIn(cells, [&](const LitterInstance& instance, uint32_t index) {
        const Math::Vector3f& place = instance.transform.row[3];
        const float depth = GetDepth(camera, {place.x, camera.transform.row[3].y, place.z});
        // Looking straight down, what lies behind on the map is still ahead of the eye.
        if ((depth >= -LitterBehindCamera || camera.frustum.ContainsPoint(place)) && depth <= mMaxDistance)
        {
            mVisible.push_back({index, transform, page});
        }
    });
}

void TerrainLitterManager::BuildVisibleList()
{
    if (!mMaterials.empty() && mMaterials.size() != mParts.terrainMaterial->GetMaterialCount())
    {
        LoadMaterials(true); // a splat has brought a new material along
    }
}

void TerrainLitterManager::ResetVisibility()
{
    mVisible.clear();
    mPages.clear();
}

int TerrainLitterManager::FillStream(int model)
{
    sp::VertexSet& stream = *mModels[size_t(model)].instances;
    const auto first = sp::VertexComponent(14);
    int stride = 0, count = 0;
    auto* vertices = static_cast<LitterVertex*>(stream.LockArray(first, sp::LockWrite, stride, 0, MaxDrawn));
    for (const VisibleInstance& visible : mVisible)
    {
        const LitterInstance& instance = mInstances[visible.index];
        if (instance.model == model && count < int(MaxDrawn))
        {
            const auto& [x, y, z, at] = instance.transform.row;
            vertices[count++] = {{{x.x, y.x, z.x, at.x}, {x.y, y.y, z.y, at.y}, {x.z, y.z, z.z, at.z}},
                                 visible.textureTransform,
                                 visible.page};
        }
    }
    stream.UnlockArray(first);
    stream.SetVertexCount(count);
    return count;
}

void TerrainLitterManager::Draw(ra::TriangleMesh& mesh, sp::VertexSet& instances,
                                const MathPrim::Camera& camera, LightManager::RequirementsHandle lights) const
{
    int column, row;
    const Math::Vector4f& eye = camera.transform.row[3];
    Dirt::ChunkRenderRecord* ground = mParts.layout.WorldToChunk(eye.x, eye.z, column, row)
                                          ? mParts.chunkManager->Find(column, row)
                                          : nullptr;
    ra::Material* material = mesh.GetMaterial(0);
    if (!ground || !ground->mesh || !material)
    {
        return;
    }
    RunTimeStruct::Buffer values;
    material->PrepareShaderBuffer(0, values);
    material->FillConstantParameters(values);
    constexpr const char* diffuse[PageCount] = {"terrainDiffuseTexture0", "terrainDiffuseTexture1"};
    constexpr const char* specular[PageCount] = {"terrainSpecularTexture0", "terrainSpecularTexture1"};
    for (size_t i = 0; i < PageCount; ++i)
    {
        const Area* page = i < mPages.size() ? &mPages[i] : nullptr;
        Dirt::WriteTexture(values, diffuse[i], page ? page->diffuse : mDefaultDiffuse.get());
        Dirt::WriteTexture(values, specular[i],
                           page && page->specular ? page->specular : mDefaultSpecular.get());
    }
    sp::DrawItem& item = sp::Device::Instance()->AcquireDrawItem();
    item.Setup(mesh.GetVertexSet(), mesh.GetIndexSet(), &material->GetShader(), values, 0, 0,
               sp::DrawTriangles);
    item.SetInstanceStream(&instances);
    Dirt::SubmitLit(item, ground->lightContext, *ground->mesh, lights);
}

void TerrainLitterManager::Render(const MathPrim::Camera& camera, LightManager::RequirementsHandle lights)
{
    for (size_t i = 0; i < mModels.size() && !mVisible.empty(); ++i)
    {
        ra::TriangleMesh* mesh = GetLitterMesh(mModels[i].resource);
        if (mesh && FillStream(int(i)) > 0)
        {
            Draw(*mesh, *mModels[i].instances, camera, lights);
        }
    }
}
