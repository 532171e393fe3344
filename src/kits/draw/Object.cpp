#include "kits/draw/Object.h"

namespace sp
{
namespace
{
/// Handle: place in the table plus one below, how often the place was taken above.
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
        uint32_t index;
        if (mFree.empty())
        {
            index = uint32_t(mPlaces.size());
            mPlaces.emplace_back();
        }
        else
        {
            index = mFree.back();
            mFree.pop_back();
        }
        Place& place = mPlaces[index];
        place.object = object;
        ++place.generation;
        return uint64_t(place.generation) << 32 | (index + 1);
    }

    void Remove(uint64_t handle)
    {
        const std::lock_guard lock(mMutex);
        const uint32_t index = uint32_t(handle) - 1;
        mPlaces[index].object = nullptr;
        mFree.push_back(index);
    }

    Object* Find(uint64_t handle)
    {
        const uint32_t index = uint32_t(handle) - 1; // handle 0 gives an index beyond every table
        const std::lock_guard lock(mMutex);
        if (index >= mPlaces.size() || mPlaces[index].generation != uint32_t(handle >> 32))
        {
            return nullptr;
        }
        return mPlaces[index].object;
    }

    std::vector<Object*> List(int kinds)
    {
        std::vector<Object*> found;
        const std::lock_guard lock(mMutex);
        for (const Place& place : mPlaces)
        {
            if (place.object && (place.object->GetKind() & kinds))
            {
                found.push_back(place.object);
            }
        }
        return found;
    }

private:
    struct Place
    {
        Object* object = nullptr;
        uint32_t generation = 0;
    };

    std::mutex mMutex;
    std::vector<Place> mPlaces;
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
