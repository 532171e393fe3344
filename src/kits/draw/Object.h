#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace sp
{
/// Base of everything that the device makes. Deleted by its owner at any time, in any order, on any thread,
/// also after the device is gone.
class Object
{
public:
    /// Also the bits of a search mask.
    enum Kind : int
    {
        KindTexture = 1,
        KindShader = 2,
        KindVertexSet = 4,
        KindIndexSet = 8,
        KindOcclusionQuery = 16
    };

    virtual ~Object();
    Object(const Object&) = delete;
    Object& operator=(const Object&) = delete;

    void SetName(const char*);
    const char* GetName() const { return mName.c_str(); }
    int GetKind() const { return mKind; }

    /// Never 0 and never used again: parameter buffers hold it instead of a pointer.
    uint64_t GetHandle() const { return mHandle; }

protected:
    explicit Object(Kind);

private:
    std::string mName;
    Kind mKind;
    uint64_t mHandle;
};

/// Null once the object is deleted. Any thread.
Object* FindObject(uint64_t handle);

/// All that live now, oldest place first.
std::vector<Object*> ListObjects(int kinds);
}
