#include "kits/draw/Object.h"

#include <atomic>
#include <mutex>

#include "kits/fault/Assert.h"

namespace sp
{
namespace
{
/// Handle: place in the table plus one below, how often the place was taken above. Each draw looks up its
/// textures, so that waits for nobody: places stay where they are.
class ObjectTable
{
public:
    static ObjectTable& Get()
    {
        static ObjectTable* table = new ObjectTable; // objects may die after all statics
        return *table;
    }

    uint64_t Add(Object* object)
    {
        const std::lock_guard lock(mMutex);
        uint32_t index = mCount;
        if (mFree.empty())
        {
            Assert(index / BlockSize < std::size(mBlocks));
            if (index % BlockSize == 0)
            {
                mBlocks[index / BlockSize] = new Place[BlockSize];
            }
            ++mCount;
        }
        else
        {
            index = mFree.back();
            mFree.pop_back();
        }
        Place& place = *FindPlace(index);
        const uint32_t generation = ++place.generation; // before the object: see Find
        place.object = object;
        return uint64_t(generation) << 32 | (index + 1);
    }

    void Remove(uint64_t handle)
    {
        const std::lock_guard lock(mMutex);
        const uint32_t index = uint32_t(handle) - 1;
        FindPlace(index)->object = nullptr;
        mFree.push_back(index);
    }

    Object* Find(uint64_t handle) const
    {
        const Place* place = FindPlace(uint32_t(handle) - 1); // handle 0 gives an index beyond every table
        Object* object = place ? place->object.load() : nullptr;
        return object && place->generation == uint32_t(handle >> 32) ? object : nullptr;
    }

    std::vector<Object*> List(int kinds)
    {
        std::vector<Object*> found;
        const std::lock_guard lock(mMutex);
        for (uint32_t i = 0; i < mCount; ++i)
        {
            Object* object = FindPlace(i)->object;
            if (object && (object->GetKind() & kinds))
            {
                found.push_back(object);
            }
        }
        return found;
    }

private:
    struct Place
    {
        std::atomic<Object*> object = nullptr;
        std::atomic<uint32_t> generation = 0;
    };
    static constexpr uint32_t BlockSize = 4096;

    Place* FindPlace(uint32_t index) const
    {
        Place* block = index / BlockSize < std::size(mBlocks) ? mBlocks[index / BlockSize].load() : nullptr;
        return block ? block + index % BlockSize : nullptr;
    }

    std::mutex mMutex;                         // of those who change the table
    std::atomic<Place*> mBlocks[1 << 14] = {}; // more than memory holds
    uint32_t mCount = 0;
    std::vector<uint32_t> mFree;
};
}

Object::Object(Kind kind) : mKind(kind), mHandle(ObjectTable::Get().Add(this)) {}

Object::~Object()
{
    ObjectTable::Get().Remove(mHandle);
}

void Object::SetName(const char* name)
{
    mName = name ? name : "";
}

Object* FindObject(uint64_t handle)
{
    return ObjectTable::Get().Find(handle);
}

std::vector<Object*> ListObjects(int kinds)
{
    return ObjectTable::Get().List(kinds);
}
}
