#include "simvis/MaterialManager.h"

#include <algorithm>
#include <memory>

#include "kits/core/LogFile.h"
#include "kits/fault/Assert.h"
#include "kits/host/Crt.h"
#include "physics/game/GameWorld.h"
#include "simvis/VisualPhysics.h"
#include "terrain/ground/TerrainMaterial.h"

namespace
{
std::unique_ptr<MaterialManager> theMaterialManager;

dca::Key MakeContactKey(dca::Key kind, const char* first, const char* second)
{
    constexpr size_t longest = 255;
    return dca::GetKey(Fault::Format("%s_%s_%s", dca::GetString(kind), first, second).substr(0, longest));
}

bool ComesAfter(std::string a, std::string b)
{
    Crt::StrLower(a);
    Crt::StrLower(b);
    return a > b;
}
}

bool MaterialManager::Create()
{
    if (theMaterialManager)
    {
        return false;
    }
    theMaterialManager.reset(new MaterialManager);
    return true;
}

MaterialManager* MaterialManager::Get()
{
    return theMaterialManager.get();
}

void MaterialManager::Destroy()
{
    theMaterialManager.reset();
}

void MaterialManager::SetTerrain(const Dirt::TerrainMaterial* source, SimTerrain* terrain)
{
    mTerrainSource = source;
    mTerrain = terrain;
    mAreTablesStale = true;
    if (GamePhy::GetWorld())
    {
        GamePhy::SetTerrainMaterialSource(source);
    }
    if (!IsPhysicsOffBySpec())
    {
        GamePhy::InitTerrainPhysics(terrain);
    }
}

// Materials -------------------------------------------------------------------------------------------------

int MaterialManager::AddMaterial(dca::Key material)
{
    AssertMainThread();
    if (material != dca::Key::INVALID && FindMaterial(material) < 0)
    {
        mMaterials.push_back(material);
        mAreTablesStale = true;
    }
    return FindMaterial(material);
}

int MaterialManager::FindMaterial(dca::Key material)
{
    const auto found = std::ranges::find(mMaterials, material);
    return found == mMaterials.end() ? -1 : int(found - mMaterials.begin());
}

void MaterialManager::GetMaterialKey(dca::Key& out, int material)
{
    out = size_t(material) < mMaterials.size() ? mMaterials[size_t(material)] : dca::Key::INVALID;
}

const char* MaterialManager::GetMaterialName(int material)
{
    dca::Key key;
    GetMaterialKey(key, material);
    return dca::GetString(key);
}

void MaterialManager::GetTerrainMaterialAt(dca::Key& out, const Math::Vector3f& place)
{
    out = mTerrainSource ? mTerrainSource->GetMaterialKey(mTerrainSource->GetMaterialAt(place.x, place.z))
                         : dca::Key::INVALID;
}

void MaterialManager::UpdateWeatherEffects(TerrainAnimatorInterface& animator)
{
    AssertMainThread();
    if (!weather || !mTerrainSource || !mTerrain)
    {
        return;
    }
    FXWeatherEffects::Update(animator, mWeatherHits, weather->weather, *mTerrain, [this](float x, float z) {
        return mTerrainSource->GetMaterialKey(mTerrainSource->GetMaterialAt(x, z));
    });
}

int MaterialManager::GetTerrainMaterialCount() const
{
    return mTerrainSource ? int(mTerrainSource->GetMaterialCount()) : 0;
}

void MaterialManager::Dump() const
{
    LogFile file;
    file.Create("Materials", ".txt", true, false);
    file.Write("Number Materials : %d\n", int(mMaterials.size()));
    for (const dca::Key material : mMaterials)
    {
        file.Write("%s", dca::GetString(material));
    }
}

// Contacts --------------------------------------------------------------------------------------------------

int MaterialManager::AddContactKind(dca::Key kind)
{
    return AddKind(kind, false);
}

int MaterialManager::AddTerrainContactKind(dca::Key kind)
{
    return mTerrainSource ? AddKind(kind, true) : -1;
}

int MaterialManager::AddKind(dca::Key kind, bool isForTerrain)
{
    if (kind != dca::Key::INVALID && FindContactKind(kind) < 0)
    {
        mKinds.push_back({kind, isForTerrain, {}});
        mAreTablesStale = true;
    }
    return FindContactKind(kind);
}

int MaterialManager::FindContactKind(dca::Key kind)
{
    const auto found = std::ranges::find(mKinds, kind, &Kind::name);
    return found == mKinds.end() ? -1 : int(found - mKinds.begin());
}

/// With its table up to date; null when there is nothing to look up in it.
const MaterialManager::Kind* MaterialManager::GetUsableKind(int index)
{
    if (size_t(index) >= mKinds.size())
    {
        return nullptr;
    }
    const Kind& wanted = mKinds[size_t(index)];
    if (wanted.isForTerrain && GetTerrainMaterialCount() == 0)
    {
        return nullptr;
    }
    // The terrain gets new materials without telling anybody.
    if (mAreTablesStale || (wanted.isForTerrain && wanted.rows != GetTerrainMaterialCount()))
    {
        for (Kind& kind : mKinds)
        {
            BuildTable(kind);
        }
        mAreTablesStale = false;
    }
    return &wanted;
}

void MaterialManager::BuildTable(Kind& kind) const
{
    const int columns = int(mMaterials.size());
    kind.rows = kind.isForTerrain ? GetTerrainMaterialCount() : columns;
    kind.keys.clear();
    for (int column = 0; column < columns; ++column)
    {
        for (int row = 0; row < kind.rows; ++row)
        {
            if (kind.isForTerrain)
            {
                kind.keys.push_back(MakeContactKey(kind.name, dca::GetString(mMaterials[size_t(column)]),
                                                   mTerrainSource->GetMaterialName(uint8_t(row))));
                continue;
            }
            const char* later = dca::GetString(mMaterials[size_t(std::max(row, column))]);
            const char* earlier = dca::GetString(mMaterials[size_t(std::min(row, column))]);
            kind.keys.push_back(ComesAfter(later, earlier) ? MakeContactKey(kind.name, earlier, later)
                                                           : MakeContactKey(kind.name, later, earlier));
        }
    }
}

dca::Key MaterialManager::LookUp(const Kind& kind, int row, int column) const
{
    const bool isInside = row >= 0 && row < kind.rows && size_t(column) < mMaterials.size();
    return isInside ? kind.keys[size_t(row + column * kind.rows)] : dca::Key::INVALID;
}

void MaterialManager::GetContactKey(dca::Key& out, int kind, int a, int b)
{
    const Kind* table = GetUsableKind(kind);
    out = table && a < GetMaterialCount() ? LookUp(*table, a, b) : dca::Key::INVALID;
}

void MaterialManager::GetTerrainContactKey(dca::Key& out, int kind, int material, int terrainMaterial)
{
    const Kind* table = GetUsableKind(kind);
    out = table && table->isForTerrain ? LookUp(*table, terrainMaterial, material) : dca::Key::INVALID;
}
