#pragma once

#include <deque>
#include <mutex>
#include <string_view>

#include "kits/core/Inv.h"
#include "kits/core/Random.h"
#include "kits/core/SystemConfig.h"
#include "renderanim/scars/ScarRecord.h"

/// Marks of damage, projected onto model instances where they were hit and shown by drawing those a second
/// time. "Art/ObjectScars/ObjectScars.lua" names the types; their images are slices of "ObjectScars.txq"
/// beside it.
namespace ra::ObjectScar
{
// The displays of DebugRender that show where scars fell, with the option "ObjectScarDebug".
inline constexpr const char* DebugSpheres = "ObjectScarSpheres";
inline constexpr const char* DebugLines = "ObjectScarLines";

/// Records may come and go on any thread; all else belongs to the main thread.
class Manager
{
public:
    static constexpr size_t MaxScars = 16;             // of a record, after which it takes no more
    static constexpr uint64_t MemoryBudget = 0x800000; // bytes, for the scars of what is not shown
    static constexpr float CollectionInterval = 10;    // seconds

    /// False when there is one already.
    static bool Create();

    /// Records that are left lose their scars and take no more.
    static void Destroy();
    static Manager* Instance(); // null before Create and after Destroy
    ~Manager();

    /// With room for scars on the meshes that the owner's mesh instance shows. The attributes may be null;
    /// the owner keeps them.
    std::unique_ptr<Record> CreateRecord(Owner& owner, const KeyValueContainer* attributes);

    /// Replaces the list by the triangles that the owner shows, in its present pose.
    static void CollectTargets(std::vector<ScarTarget>& targets, Owner& owner);

    /// Nothing happens when scars are switched off, the record is full or not active, or no triangle has a
    /// free layer there. The targets may be collected anew.
    void AddScar(std::vector<ScarTarget>& targets, Record& record, const Request& request,
                 bool isReapplying = false);

    /// Loads the types and their texture now rather than at the first scar, unless scars are switched off.
    void Precache();

    void ClearRecord(Record& record);

    /// Right after the owner was drawn, with the same matrices.
    void DrawScars(Record& record);

    /// Counts the time, and calls Collect when it is due.
    void Update(float seconds);

    /// Empties the records that have been unseen for longest, until the unseen ones fit into the budget.
    void Collect();

    /// In any letter case. Null, with a trace, when there is none.
    const Type* FindScarType(std::string_view name) const;

    /// By the setting "objectScarring".
    bool IsEnabled() const { return mIsEnabled; }
    bool IsDebugging() const { return mIsDebugging; }
    Random& GetRandom() { return mRandom; }

private:
    friend class Record;

    struct SysConfigCB : SystemConfig::Callback
    {
        explicit SysConfigCB(Manager& owner) : manager(owner) {}
        void OnSettingChanged(Dictionary::Key, uint32_t, uint32_t) override { manager.ReadSetting(); }
        Manager& manager;
    };

    Manager();
    void ReadSetting();
    void RemoveRecord(Record& record);

    bool LoadTypes();
    void LoadTexture();
    const Kind& InternKind(const Kind& kind);

    /// Decides the hit's rotation and flips.
    void Project(const std::vector<ScarTarget>& targets, Record& record, ScarHit& hit);
    void Rebuild(Record& record, std::vector<ScarTarget>& targets);
    void DrawDebugShapes(const Placement& placement, const Math::Matrix43f& projector);

    std::mutex mRecordMutex;
    std::vector<Record*> mRecords; // the oldest first
    std::vector<Type> mTypes;
    std::deque<Kind> mKinds; // hits point at them

    Inv::ResourceRef mTexture;
    RunTimeStruct::Buffer mParameters; // "os_diffuse"
    RunTimeStruct::Copier mCopier;

    Random mRandom{4};
    SysConfigCB mCallback{*this};
    int mCallbackId = -1;
    float mCollectionTimer = 0; // seconds
    uint32_t mDebugShapeCount = 0;
    bool mIsEnabled = false, mIsDebugging = false;
    bool mIsReady = false; // types and texture are loaded
};
}
