#pragma once

#include <vector>

#include "fx/FXWeatherEffects.h"
#include "kits/pack/HostInterfaces.h"

class SimTerrain;

namespace Dirt
{
class TerrainMaterial;
}

namespace ra
{
class Atmosphere;
}

/// Knows what things and the ground are made of, and names what happens when two materials meet: the key
/// "<kind>_<material>_<material>". Materials and kinds keep their numbers. What is out of range gives -1,
/// null or the invalid key. Main thread.
class MaterialManager final : public MaterialInterface
{
public:
    /// False when there is one already.
    static bool Create();
    static MaterialManager* Get(); // null before Create and after Destroy
    static void Destroy();

    int AddMaterial(dca::Key material) override;
    int FindMaterial(dca::Key material) override;
    void GetTerrainMaterialAt(dca::Key& out, const Math::Vector3f& place) override;
    const char* GetMaterialName(int material) override;
    void GetMaterialKey(dca::Key& out, int material) override;
    int GetMaterialCount() override { return int(mMaterials.size()); }

    /// For two things; the names of their materials stand in the order of the alphabet.
    int AddContactKind(dca::Key kind) override;

    /// For a thing and the ground; -1 before there is a terrain.
    int AddTerrainContactKind(dca::Key kind) override;
    int FindContactKind(dca::Key kind) override;
    void GetContactKey(dca::Key& out, int kind, int a, int b) override;
    void GetTerrainContactKey(dca::Key& out, int kind, int material, int terrainMaterial) override;

    /// Neither is owned. Null, before they go.
    void SetTerrain(const Dirt::TerrainMaterial* source, SimTerrain* terrain);
    const Dirt::TerrainMaterial* GetTerrainSource() const { return mTerrainSource; }
    SimTerrain* GetTerrain() const { return mTerrain; }

    /// Starts the ground's actions for raindrops and lightning. Once a frame.
    void UpdateWeatherEffects(TerrainAnimatorInterface& animator);

    /// Writes the materials into the log folder.
    void Dump() const;

    ra::Atmosphere* weather = nullptr; // of the present world, for the actions of the terrain

private:
    struct Kind
    {
        dca::Key name;
        bool isForTerrain;
        std::vector<dca::Key> keys; // row + column * rows; a column for each material
        int rows = 0;
    };

    MaterialManager() = default;
    int AddKind(dca::Key kind, bool isForTerrain);
    int GetTerrainMaterialCount() const;
    const Kind* GetUsableKind(int kind);
    void BuildTable(Kind& kind) const;
    dca::Key LookUp(const Kind& kind, int row, int column) const;

    std::vector<dca::Key> mMaterials;
    std::vector<Kind> mKinds;
    bool mAreTablesStale = false;
    const Dirt::TerrainMaterial* mTerrainSource = nullptr;
    SimTerrain* mTerrain = nullptr;
    FXHitEffectList mWeatherHits;
};
