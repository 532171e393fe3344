#pragma once

#include <vector>

#include "dca/Context.h"
#include "dca/Data.h"
#include "terrain/TerrainActionInterface.h"

class SimTerrain;

namespace Dirt
{
class TerrainActionManager final : public TerrainActionInterface
{
public:
    /// The terrain must outlive it.
    explicit TerrainActionManager(const SimTerrain& terrain) : mContext(*this, terrain) {}

    void Save(Chunky& out) const;

    /// Adds the actions of a file under fresh names. Those with effects are left out while the density of
    /// effects is low, and only saved again. Throws Chunky::Exception.
    void Load(Chunky& in);

    bool AddAction(const dca::Action& action, const Math::Vector3f& position,
                   const Math::Matrix3f& rotation) override;
    bool RemoveAction(dca::Key name) override;
    bool ReplaceAction(const dca::Action& action) override;
    bool SetActionPosition(dca::Key name, const Math::Vector3f& position) override;
    bool SetActionRotation(dca::Key name, const Math::Matrix3f& rotation) override;
    bool StartAction(dca::Key name) override;
    bool StopAction(dca::Key name) override;
    void StartActions() override;
    void EndActions() override;
    void Update(float seconds, const ra::Atmosphere* atmosphere) override;
    void BroadcastToBindings(uint8_t value) override { mContext.BroadcastToBindings(value); }
    bool GetActionDefinition(dca::Key name, dca::Action& out) const override;
    bool GetAction(dca::Key name, dca::Action& action, Math::Vector3f& position,
                   Math::Matrix3f& rotation) const override;
    bool GetActionByIndex(size_t index, dca::Key& name, Math::Matrix3f& rotation,
                          Math::Vector3f& position) const override;
    uint32_t GetActionMask(dca::Key name) const override;
    bool SetActionMask(dca::Key name, uint32_t mask) override;
    void SetActiveMask(uint32_t mask) override;
    bool GetAutoMask() const override { return mAutoMask; }
    void SetAutoMask(bool isAutomatic) override { mAutoMask = isAutomatic; }
    std::string NextName() override { return std::to_string(mNameCounter++); }

private:
    struct TerrainActionEntry
    {
        dca::Action action;
        Math::Matrix43f placement = Math::Identity43;
        int runningId = 0; // 0: stopped
        uint32_t mask = Always;
    };

    /// Every marker is the place of the action that asks.
    class ActionContext final : public dca::Context
    {
    public:
        ActionContext(TerrainActionManager& manager, const SimTerrain& terrain)
            : mManager(manager), mTerrain(terrain)
        {}

        int TriggerEvent(dca::Key action, bool allowsLooping, float timeOffset,
                         const Math::Matrix43f* transform) override;
        void StopTrigger(int handle) override;
        int GetMarkerIndex(const char*) override { return -1; }
        bool GetMarkerTransform(int marker, Math::Matrix43f& out) override;
        bool IntersectRay(const MathPrim::Rayf& ray, Math::Vector3f& out) override;

    private:
        TerrainActionManager& mManager;
        const SimTerrain& mTerrain;
    };

    TerrainActionEntry* Find(dca::Key name);
    const TerrainActionEntry* Find(dca::Key name) const;
    int Start(dca::Key name, const Math::Matrix43f& placement, bool allowsLooping, float timeOffset);
    bool Move(TerrainActionEntry& entry, const Math::Matrix43f& placement);

    std::vector<TerrainActionEntry> mEntries; // in the order of adding
    std::vector<TerrainActionEntry> mLeftOut;
    dca::DataBP mDefinition; // empty
    dca::Data mData{mDefinition};
    ActionContext mContext;
    int mNameCounter = 1, mNextId = 1;
    bool mAutoMask = false;
    uint32_t mActiveMask = 0;
};
}
