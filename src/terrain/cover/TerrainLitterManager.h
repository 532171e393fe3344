#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kits/calc/Camera.h"
#include "kits/core/Inv.h"
#include "kits/core/SystemConfig.h"
#include "renderanim/light/LightManager.h"

class LuaConfig;

namespace sp
{
class Texture;
class VertexSet;
}

namespace ra
{
class TriangleMesh;
}

namespace Dirt
{
struct GroundParts;
}

/// Stones, twigs and the like, strewn over the playable map by its materials and tinted with the ground that
/// they lie on. They are scattered anew at each load. Rectangles of cells don't include their ends.
class TerrainLitterManager final : private SystemConfig::Callback
{
public:
    static constexpr uint32_t MaxObjects = 25000, MaxDrawn = 5000; // in all; of one model in one frame

    struct LitterInstance
    {
        bool isValid = true;
        int model = -1;
        uint8_t material = 0;
        float yaw = 0;
        Math::Matrix43f transform = Math::Identity43;
    };

    /// A piece of ground in sight, and where it lies in the paint of the ground.
    struct Area
    {
        MathPrim::BoundingBox box;
        Math::Vector4f offsetScale;
        sp::Texture *diffuse, *specular; // specular may be null
    };

    /// The parts must outlive it. Loads the models; OnMaterialsChanged scatters them.
    explicit TerrainLitterManager(const Dirt::GroundParts& parts);
    ~TerrainLitterManager() override;

    /// Drops everything and reads the file again. False when there can be no litter.
    bool LoadMaterials(bool generate);
    void SetMaxObjects(uint32_t count);

    /// Strews it, if none lies anywhere yet: these may be the first materials that have any.
    void OnMaterialsChanged(const MathPrim::Rect2i& cells);

    /// After the ground has changed there: what lies on it follows.
    void Regenerate(const MathPrim::Rect2i& cells);

    // Each frame: UpdateVisibleCells for each area, then the other three in this order.
    void UpdateVisibleCells(const Area& area, const MathPrim::Camera& camera);
    void BuildVisibleList();
    void Render(const MathPrim::Camera& camera, LightManager::RequirementsHandle lights);
    void ResetVisibility();

    const std::vector<LitterInstance>& GetInstances() const { return mInstances; }

private:
    static constexpr int PageCount = 2; // that the ground is painted into

    struct Mapping;
    struct MaterialLitter
    {
        float chance = 0;
        std::vector<int> models;
    };
    struct Model
    {
        std::string name;
        Inv::ResourceRef resource{};                // empty for one that can't be used
        std::unique_ptr<sp::VertexSet> instances{}; // null then, too
    };
    struct VisibleInstance
    {
        uint32_t index;
        Math::Vector4f textureTransform; // from x and z in the world: offset, then scale
        int32_t page;
    };

    void OnSettingChanged(Dictionary::Key key, uint32_t oldValue, uint32_t newValue) override;
    void ChooseDensity();
    std::vector<Mapping> ReadFile(LuaConfig& file);
    int FindOrLoadModel(const std::string& name, const std::string& material);
    void ClearInstances();
    void GenerateAll();
    void GenerateObjects(const MathPrim::Rect2f& rect, uint32_t count);
    bool TryPlace(float x, float z);
    void Seat(LitterInstance& instance) const;
    int ChooseModel(uint8_t material);
    template<class Work> void ForEachInstanceIn(const MathPrim::Rect2i& cells, const Work& work);
    int FindPage(const Area& area);
    int FillStream(int model);
    void Draw(ra::TriangleMesh& mesh, sp::VertexSet& instances, const MathPrim::Camera& camera,
              LightManager::RequirementsHandle lights) const;

    const Dirt::GroundParts& mParts;
    bool mIsEnabled = false;
    std::string mObjectsPath = "art/models/Environment/Art_Ambient/Dx10";
    float mHeightOffset = 0.02f;
    uint32_t mRequestedCount = 0;
    uint32_t mTracedLimit = UINT32_MAX; // how many there was room for at last
    float mDensity = 0;                 // objects for each square unit
    float mAverageArea = 196 * 196;
    float mMaxDistance = 96;
    std::vector<MaterialLitter> mMaterials;
    std::vector<Model> mModels;
    std::vector<LitterInstance> mInstances;

    /// Most cells are empty, so they are not kept: for each row of them, column and index of its instances.
    std::vector<std::vector<std::pair<int, uint32_t>>> mRows;

    std::vector<VisibleInstance> mVisible;
    std::vector<Area> mPages; // of this frame; only their textures count
    std::unique_ptr<sp::Texture> mDefaultSpecular, mDefaultDiffuse;
    int mCallback;
};
