#pragma once

#include <atomic>
#include <cstdint>
#include <utility>

/// Lives until the last link to it goes. Links may be made and dropped on any thread.
class FXRefCounted
{
public:
    FXRefCounted() = default;
    FXRefCounted(const FXRefCounted&) = delete;
    FXRefCounted& operator=(const FXRefCounted&) = delete;
    virtual ~FXRefCounted() = default;

    void AddRef() const { mReferences.fetch_add(1, std::memory_order_relaxed); }
    void Release() const
    {
        if (mReferences.fetch_sub(1, std::memory_order_acq_rel) == 1)
        {
            delete this;
        }
    }
    int GetRefCount() const { return mReferences; }

private:
    mutable std::atomic<int32_t> mReferences = 0;
};

/// A counted link.
template<class T> class FXPtr
{
public:
    FXPtr() = default;
    FXPtr(T* target) : mTarget(target)
    {
        if (mTarget)
        {
            mTarget->AddRef();
        }
    }
    FXPtr(const FXPtr& other) : FXPtr(other.mTarget) {}
    template<class U> FXPtr(const FXPtr<U>& other) : FXPtr(other.Get()) {}
    FXPtr(FXPtr&& other) noexcept : mTarget(std::exchange(other.mTarget, nullptr)) {}
    ~FXPtr() { Reset(); }

    /// The old target goes first: never assign what only the old target keeps alive.
    FXPtr& operator=(T* target)
    {
        if (target != mTarget)
        {
            Reset();
            mTarget = target;
            if (mTarget)
            {
                mTarget->AddRef();
            }
        }
        return *this;
    }
    FXPtr& operator=(const FXPtr& other) { return *this = other.mTarget; }

    void Reset()
    {
        if (T* old = std::exchange(mTarget, nullptr))
        {
            old->Release();
        }
    }

    T* Get() const { return mTarget; }
    T* operator->() const { return mTarget; }
    T& operator*() const { return *mTarget; }
    explicit operator bool() const { return mTarget != nullptr; }

private:
    T* mTarget = nullptr;
};
