#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>

#include "fx/data/FXBase.h"

class FXObject;

/// Classes of detail, as bits. An effect is spawned in one of them, by its distance and the load.
enum FXLod : uint8_t
{
    FXLodLow = 1,
    FXLodMedium = 2,
    FXLodHigh = 4,
    FXLodAll = 7
};

/// The views that effects are drawn in, as bits.
enum FXPass : uint32_t
{
    FXPassWorld = 1,
    FXPassShadow = 2,
    FXPassWater = 4
};

/// The definition of an effect that can be spawned.
class FXType : public FXBase
{
public:
    static constexpr Category ClassCategory = TypeCategory;

    explicit FXType(Dictionary::Key name = {}, FXBase* parent = nullptr);
    ~FXType() override;

    // From FXAllocator, which gets nothing back.
    static void* operator new(size_t bytes) noexcept;
    static void operator delete(void*) {}

    /// Seconds that one of its effects lasts at most; of one cycle when it loops.
    virtual float GetLifetime() const { return 0; }
    virtual bool IsLooping() const { return false; }
    virtual uint32_t GetRenderPassMask() const; // here: what its children need
    virtual bool UsesLighting() const { return true; }

    /// A live effect as the parent's last child; without a parent it is the caller's. Null when the pool is
    /// full.
    virtual FXObject* CreateObject(FXObject* /*parent*/, uint8_t /*lod*/) { return nullptr; }

    /// The types of the effects that its own make. A place may be empty.
    virtual int GetChildCount() const { return 0; }
    virtual FXType* GetChild(int) const { return nullptr; }

    // Each goes on to the children.
    void OnLoaded(FXObjectManagerInterface* manager) override;
    void Prepare() override;
    void Unprepare() override;
    void GetMemoryStats(FXMemoryStats& stats) const override;

    bool NeedsPrepare() const override { return mNeedsPrepare; }
    void Write(fs::ByteStreamAdapterExt& stream, bool withClassKey) const override;
    void Read(fs::ByteStreamAdapterExt& stream, uint32_t version) override;

    int GetLiveObjectCount() const { return mLiveObjects; }
    static int GetLiveTypeCount();

    uint8_t lodMask = FXLodAll; // the classes that it appears in

protected:
    void MapLod();

    bool mNeedsPrepare = true;

private:
    friend class FXObject;

    template<class Visit> void VisitChildren(const Visit& visit) const;

    std::atomic<int> mLiveObjects = 0;
};
