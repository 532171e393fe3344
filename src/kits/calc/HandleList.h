#pragma once

#include "kits/calc/Prefetch.h"
#include "kits/fault/Fault.h"
#include "kits/pool/MemPool.h"

#include <cstddef>
#include <cstdint>
#include <new>
#include <utility>

/// Records handed out as handles, which stay safe to test after their record was released and even reused.
/// Memory of records is kept for reuse as long as the list lives. Main thread.
template<class T> class HandleList
{
    struct Record;

public:
    /// A default one is null: valid nowhere.
    class Handle
    {
    public:
        explicit operator bool() const { return mRecord || mTag || mSerial; }
        bool operator==(const Handle&) const = default;

    private:
        friend class HandleList;

        Record* mRecord = nullptr;
        uint16_t mTag = 0;
        uint16_t mSerial = 0; // comes round after 65,536 lives of the same record
    };

    HandleList() = default;
    HandleList(const HandleList&) = delete;
    HandleList& operator=(const HandleList&) = delete;

    /// No handle may be tested any more.
    ~HandleList();

    template<class... A> Handle Allocate(A&&... arguments);

    /// Fatal for a handle that never came from a list.
    bool IsValidHandle(const Handle& handle) const;

    /// Null for an invalid handle.
    T* Get(const Handle& handle) const { return IsValidHandle(handle) ? handle.mRecord->Payload() : nullptr; }

    /// Get will be called for it soon.
    void Fetch(const Handle& handle) const { Prefetch(handle.mRecord, sizeof(Record)); }

    /// False for an invalid handle.
    bool Release(const Handle& handle);

    /// Releases every record.
    void Clear();

    size_t GetLiveCount() const { return mLiveCount; }

    /// Live records and those kept for reuse.
    size_t GetCreatedCount() const { return mCreatedCount; }

    /// Calls visit(T&) for every live record, the newest first. It may release the one it is given.
    template<class F> void ForEach(F&& visit);

private:
    static constexpr uint16_t Live = 222, Released = 220;

    struct Record
    {
        uint16_t tag = Released;
        uint16_t serial = 0;
        Record* next = nullptr;
        Record* previous = nullptr;
        alignas(T) std::byte storage[sizeof(T)];

        T* Payload() { return std::launder(reinterpret_cast<T*>(storage)); }
    };
    static_assert(alignof(Record) <= 16, "the pool aligns to 16 bytes");

    Record* TakeRecord();
    static void Push(Record*& list, Record* record);
    static void Unlink(Record*& list, Record* record);
    void ReleaseRecord(Record* record);

    Record* mFree = nullptr;
    Record* mLive = nullptr;
    size_t mCreatedCount = 0;
    size_t mLiveCount = 0;
};

template<class T> HandleList<T>::~HandleList()
{
    Clear();
    while (Record* record = mFree)
    {
        mFree = record->next;
        MemPoolFree(MemPoolDefault(), record);
    }
}

template<class T> typename HandleList<T>::Record* HandleList<T>::TakeRecord()
{
    if (Record* record = mFree)
    {
        Unlink(mFree, record);
        return record;
    }
    void* memory = MemPoolAlloc(MemPoolDefault(), sizeof(Record));
    if (!memory)
    {
        throw std::bad_alloc();
    }
    ++mCreatedCount;
    return new (memory) Record;
}

template<class T> void HandleList<T>::Push(Record*& list, Record* record)
{
    record->next = list;
    record->previous = nullptr;
    if (list)
    {
        list->previous = record;
    }
    list = record;
}

template<class T> void HandleList<T>::Unlink(Record*& list, Record* record)
{
    (record->previous ? record->previous->next : list) = record->next;
    if (record->next)
    {
        record->next->previous = record->previous;
    }
}

template<class T>
template<class... A>
typename HandleList<T>::Handle HandleList<T>::Allocate(A&&... arguments)
{
    Record* record = TakeRecord();
    try
    {
        new (record->storage) T(std::forward<A>(arguments)...);
    }
    catch (...)
    {
        Push(mFree, record);
        throw;
    }
    Push(mLive, record);
    ++mLiveCount;
    record->tag = Live;
    ++record->serial;

    Handle handle;
    handle.mRecord = record;
    handle.mTag = Live;
    handle.mSerial = record->serial;
    return handle;
}

template<class T> bool HandleList<T>::IsValidHandle(const Handle& handle) const
{
    if (!handle)
    {
        return false;
    }
    if (handle.mTag != Live)
    {
        dbFatal(__FILE__, __LINE__, "HandleList -- Memory corruption in handle");
    }
    return handle.mRecord && handle.mRecord->tag == Live && handle.mRecord->serial == handle.mSerial;
}

template<class T> void HandleList<T>::ReleaseRecord(Record* record)
{
    // out of the list first: the payload's destructor may use the list
    record->tag = Released;
    Unlink(mLive, record);
    --mLiveCount;
    record->Payload()->~T();
    Push(mFree, record);
}

template<class T> bool HandleList<T>::Release(const Handle& handle)
{
    if (!IsValidHandle(handle))
    {
        return false;
    }
    ReleaseRecord(handle.mRecord);
    return true;
}

template<class T> void HandleList<T>::Clear()
{
    while (mLive)
    {
        ReleaseRecord(mLive);
    }
}

template<class T> template<class F> void HandleList<T>::ForEach(F&& visit)
{
    for (Record* record = mLive; record;)
    {
        Record* const next = record->next;
        visit(*record->Payload());
        record = next;
    }
}
