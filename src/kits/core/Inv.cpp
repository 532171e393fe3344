#include "kits/core/Inv.h"

#include "kits/core/LogFile.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Path.h"

#include <algorithm>
#include <deque>
#include <memory>
#include <mutex>
#include <unordered_map>
#include <unordered_set>
#include <utility>

namespace Inv
{
// The warehouse's inside. Callers of its members hold the lock.
struct Warehouse::Store
{
    struct Type
    {
        ResourceTypeInfo* info;
        std::vector<Resource*> resources;
        std::unordered_map<std::string, Resource*> names;
    };

    struct Wanted
    {
        std::string name;
        ResourceTypeInfo* info;

        bool operator==(const Wanted&) const = default;
    };

    std::recursive_mutex mutex;
    std::vector<std::unique_ptr<Type>> types;  // in order of first use
    std::unordered_set<const Resource*> known; // every resource of every type
    std::vector<Wanted> loading;               // loads in progress, the innermost last
    std::deque<Wanted> queue;

    static Store& Instance()
    {
        static Store& instance = *new Store;
        return instance;
    }

    Type& TypeOf(ResourceTypeInfo& info)
    {
        for (const std::unique_ptr<Type>& type : types)
        {
            if (type->info == &info)
            {
                return *type;
            }
        }
        types.push_back(std::make_unique<Type>(Type{&info, {}, {}}));
        return *types.back();
    }

    Type* FindType(const char* name)
    {
        for (const std::unique_ptr<Type>& type : types)
        {
            if (std::string_view(type->info->GetTypeName()) == name)
            {
                return type.get();
            }
        }
        return nullptr;
    }

    /// The name to load by and the key to find it by again. False: not loadable.
    static bool Translate(const ResourceTypeInfo& info, const char* name, std::string& translated,
                          std::string& key)
    {
        const bool loadable = info.TranslateName(translated, name);
        key = loadable ? translated : name;
        fs::Canonicalize(key);
        return loadable;
    }

    static Resource* Find(const Type& type, const std::string& key)
    {
        const auto found = type.names.find(key);
        return found == type.names.end() ? nullptr : found->second;
    }

    Resource* Enter(Type& type, NamedResource* object, uint8_t flags)
    {
        if (object->mOwner)
        {
            return object->mOwner;
        }
        auto* resource = new Resource;
        resource->mData = object;
        resource->mType = type.info;
        resource->mFlags = flags;
        resource->mIndex = type.resources.size();
        object->mOwner = resource;
        type.resources.push_back(resource);
        known.insert(resource);
        return resource;
    }

    /// Makes the resource answer to the name, and to every other name of the resource that had it.
    void TakeName(Type& type, const std::string& key, Resource* resource)
    {
        Resource* old = Find(type, key);
        if (old == resource)
        {
            return;
        }
        if (!old)
        {
            type.names[key] = resource;
            resource->mNames.push_back(key);
            return;
        }
        for (std::string& name : old->mNames)
        {
            type.names[name] = resource;
            resource->mNames.push_back(std::move(name));
        }
        old->mNames.clear();
        old->mFlags |= Resource::Replaced;
        if (old->mReferences == 0)
        {
            Destroy(old);
        }
    }

    void Destroy(Resource* resource)
    {
        resource->mFlags |= Resource::Flushing;
        Type& type = TypeOf(*resource->mType);
        for (const std::string& name : resource->mNames)
        {
            type.names.erase(name);
        }
        type.resources.back()->mIndex = resource->mIndex;
        std::swap(type.resources[resource->mIndex], type.resources.back());
        type.resources.pop_back();
        known.erase(resource);

        resource->Retain(); // the object may hold the last reference to its own entry
        NamedResource* object = std::exchange(resource->mData, nullptr);
        object->mOwner = nullptr;
        resource->mFlags |= Resource::Destroyed;
        type.info->Destroy(object);
        resource->Release();
    }

    /// True when something fell.
    bool DestroyUnreferenced()
    {
        bool fell = false;
        for (size_t t = 0; t < types.size(); ++t)
        {
            Type& type = *types[t];
            for (size_t i = type.resources.size(); i-- > 0;)
            {
                // A destroyed object may have taken others of its type with it.
                if (i < type.resources.size() && type.resources[i]->mReferences == 0)
                {
                    Destroy(type.resources[i]);
                    fell = true;
                }
            }
        }
        return fell;
    }

    void DestroyAll(Type& type)
    {
        while (!type.resources.empty())
        {
            Destroy(type.resources.back());
        }
    }
};

NamedResource::~NamedResource() = default;

void NamedResource::OnSetName(const char*) {}

void NamedResource::SetName(const char* name)
{
    mName = name ? name : "";
    mNamed = name != nullptr;
    OnSetName(GetName());
}

const char* NamedResource::GetName() const
{
    return mNamed ? mName.c_str() : nullptr;
}

Resource* NamedResource::GetResource() const
{
    return mOwner;
}

void Resource::Retain()
{
    mReferences.fetch_add(1, std::memory_order_relaxed);
}

void Resource::Release()
{
    int references = mReferences.load(std::memory_order_relaxed);
    while (references > 1)
    {
        if (mReferences.compare_exchange_weak(references, references - 1, std::memory_order_acq_rel))
        {
            return;
        }
    }
    // The last reference goes under the lock, so that the entry isn't destroyed meanwhile.
    Warehouse::Store& store = Warehouse::Store::Instance();
    std::lock_guard lock(store.mutex);
    if (mReferences.fetch_sub(1, std::memory_order_acq_rel) != 1)
    {
        return;
    }
    if (mFlags & Destroyed)
    {
        delete this;
    }
    else if (mFlags & Replaced)
    {
        store.Destroy(this);
    }
}

NamedResource* Resource::GetData() const
{
    return mData;
}

uint8_t Resource::GetFlags() const
{
    return mFlags;
}

ResourceTypeInfo* Resource::GetType() const
{
    return mType;
}

int Resource::GetRefCount() const
{
    return mReferences;
}

ResourceRef::ResourceRef(Resource* resource) : mResource(resource)
{
    if (mResource)
    {
        mResource->Retain();
    }
}

ResourceRef::ResourceRef(const ResourceRef& other) : ResourceRef(other.mResource) {}

ResourceRef::ResourceRef(ResourceRef&& other) noexcept : mResource(std::exchange(other.mResource, nullptr)) {}

ResourceRef& ResourceRef::operator=(ResourceRef other) noexcept
{
    std::swap(mResource, other.mResource);
    return *this;
}

ResourceRef::~ResourceRef()
{
    Reset();
}

void ResourceRef::Reset()
{
    Resource* resource = std::exchange(mResource, nullptr);
    if (!resource)
    {
        return;
    }
    const bool hidden = (resource->GetFlags() & (Resource::Hidden | Resource::Destroyed)) == Resource::Hidden;
    ResourceTypeInfo* type = resource->GetType();
    resource->Release();
    if (hidden)
    {
        Warehouse::Flush(resource, *type);
    }
}

bool ResourceRef::Load(const char* name, ResourceRef& out, ResourceTypeInfo& type)
{
    return Warehouse::GetResource(out, name, type);
}

void ResourceRef::Clear(ResourceRef& reference)
{
    reference.Reset();
}

bool ResourceTypeInfo::TranslateName(std::string& out, const char* name) const
{
    InvUtil::TranslateResourceName(out, name);
    return !out.empty();
}

Warehouse* Warehouse::Instance()
{
    static Warehouse instance;
    return &instance;
}

bool Warehouse::GetResource(ResourceRef& out, const char* name, ResourceTypeInfo& info, bool)
{
    const std::string asked = name ? name : ""; // the name may belong to what is replaced below
    Store& store = Store::Instance();
    std::lock_guard lock(store.mutex);
    Store::Type& type = store.TypeOf(info);

    std::string translated;
    std::string key;
    const bool loadable = Store::Translate(info, asked.c_str(), translated, key);
    if (Resource* found = Store::Find(type, key))
    {
        out = found;
        return true;
    }

    const Store::Wanted wanted{key, &info};
    if (std::ranges::count(store.loading, wanted) > 0)
    {
        dbWarningfAux(dbChannel("INV"), "The %s '%s' needs itself.", info.GetTypeName(), asked);
        out.Reset();
        return false;
    }
    struct LoadMark
    {
        Store& store;
        LoadMark(Store& store, const Store::Wanted& wanted) : store(store)
        {
            store.loading.push_back(wanted);
        }
        ~LoadMark() { store.loading.pop_back(); }
    } mark(store, wanted);

    NamedResource* object = nullptr;
    if (loadable)
    {
        info.PrepareToLoad(translated.c_str());
        object = info.Load(translated.c_str());
    }
    if (!object)
    {
        object = info.LoadDefault(asked.c_str());
    }
    if (!object)
    {
        out.Reset();
        return false;
    }

    ResourceRef resource(store.Enter(type, object, 0));
    store.TakeName(type, key, resource.Get());
    if (const char* ownName = object->GetName())
    {
        Store::Translate(info, ownName, translated, key);
        if (!key.empty() && !Store::Find(type, key))
        {
            store.TakeName(type, key, resource.Get());
        }
    }
    info.PostLoad(object);
    out = std::move(resource);
    return true;
}

ResourceRef Warehouse::GetResource(const char* name, ResourceTypeInfo& type, bool)
{
    ResourceRef resource;
    GetResource(resource, name, type);
    return resource;
}

ResourceRef Warehouse::FindNamedResource(const char* name, ResourceTypeInfo& type)
{
    Store& store = Store::Instance();
    std::lock_guard lock(store.mutex);
    std::string translated;
    std::string key;
    Store::Translate(type, name ? name : "", translated, key);
    return Store::Find(store.TypeOf(type), key);
}

ResourceRef Warehouse::AddResource(NamedResource* owned, ResourceTypeInfo& info)
{
    if (!owned)
    {
        return {};
    }
    Store& store = Store::Instance();
    std::lock_guard lock(store.mutex);
    Store::Type& type = store.TypeOf(info);
    ResourceRef resource(store.Enter(type, owned, 0));
    if (const char* name = owned->GetName())
    {
        std::string translated;
        std::string key;
        Store::Translate(info, name, translated, key);
        store.TakeName(type, key, resource.Get());
    }
    return resource;
}

ResourceRef Warehouse::AddHiddenResource(NamedResource* owned, ResourceTypeInfo& type)
{
    if (!owned)
    {
        return {};
    }
    Store& store = Store::Instance();
    std::lock_guard lock(store.mutex);
    return store.Enter(store.TypeOf(type), owned, Resource::Hidden);
}

void Warehouse::Flush()
{
    Store& store = Store::Instance();
    std::lock_guard lock(store.mutex);
    for (size_t i = 0; i < store.types.size(); ++i)
    {
        store.types[i]->info->OnFlush();
    }
    while (store.DestroyUnreferenced())
    {
    }
}

void Warehouse::Flush(ResourceTypeInfo& type)
{
    Store& store = Store::Instance();
    std::lock_guard lock(store.mutex);
    type.OnFlush();
    store.DestroyAll(store.TypeOf(type));
}

void Warehouse::Flush(Resource* resource, ResourceTypeInfo&)
{
    Store& store = Store::Instance();
    std::lock_guard lock(store.mutex);
    if (store.known.contains(resource) && resource->mReferences == 0)
    {
        store.Destroy(resource);
    }
}

void Warehouse::Reload(const ResourceRef& resource, ResourceTypeInfo& type)
{
    const ResourceRef held = resource; // the old object must last until its users know the new one
    if (held && held->GetData() && type.CanReload())
    {
        type.Reload(held->GetData());
    }
}

void Warehouse::QueueResource(const char* name, ResourceTypeInfo& type)
{
    std::string translated;
    if (!name || !type.TranslateName(translated, name))
    {
        return;
    }
    type.PrepareToLoad(translated.c_str());
    Store& store = Store::Instance();
    std::lock_guard lock(store.mutex);
    store.queue.push_back({name, &type});
}

unsigned Warehouse::LoadResources(unsigned maxLoads, bool abort)
{
    Store& store = Store::Instance();
    std::lock_guard lock(store.mutex);
    if (abort)
    {
        store.queue.clear();
    }
    for (unsigned loads = 0; !store.queue.empty() && (maxLoads == 0 || loads < maxLoads); ++loads)
    {
        const Store::Wanted next = std::move(store.queue.front());
        store.queue.pop_front();
        GetResource(next.name.c_str(), *next.info);
    }
    return unsigned(store.queue.size());
}

unsigned Warehouse::GetResourcesCount(const char* typeName)
{
    Store& store = Store::Instance();
    std::lock_guard lock(store.mutex);
    const Store::Type* type = store.FindType(typeName);
    return type ? unsigned(type->resources.size()) : 0;
}

ResourceRef Warehouse::GetResource(const char* typeName, unsigned index)
{
    Store& store = Store::Instance();
    std::lock_guard lock(store.mutex);
    const Store::Type* type = store.FindType(typeName);
    return type && index < type->resources.size() ? ResourceRef(type->resources[index]) : ResourceRef();
}

void Warehouse::DumpToLogfile(const char* name)
{
    Store& store = Store::Instance();
    std::lock_guard lock(store.mutex);
    LogFile file;
    if (!file.Create(name, "txt"))
    {
        return;
    }
    for (const std::unique_ptr<Store::Type>& type : store.types)
    {
        for (const Resource* resource : type->resources)
        {
            const char* ownName = resource->mData->GetName();
            file.Write("%s\t%s\t%d", type->info->GetTypeName(), ownName ? ownName : "",
                       resource->GetRefCount());
        }
    }
}

void Setup(bool) {}

void Shutdown()
{
    Warehouse::Flush(); // in the order of use first: unreferenced objects let go of what they need
    Warehouse::Store& store = Warehouse::Store::Instance();
    std::lock_guard lock(store.mutex);
    store.queue.clear();
    for (size_t i = 0; i < store.types.size(); ++i)
    {
        store.DestroyAll(*store.types[i]);
    }
    store.types.clear();
}
}

namespace InvUtil
{
void TranslateResourceName(std::string& out, const char* name, bool)
{
    std::string text = name ? name : "";
    fs::Canonicalize(text);
    fs::BracketConvert(text);
    out = std::move(text);
}
}
