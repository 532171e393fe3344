#include "physics/blueprints/BluePrintResource.h"

#include "kits/physics/Kit.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"
#include "kits/vault/Services.h"
#include "physics/blueprints/BluePrint.h"
#include "physics/blueprints/BluePrintIO.h"
#include "physics/blueprints/KitNodes.h"

namespace Phy
{
namespace
{
class BluePrintType final : public Inv::ResourceTypeInfo
{
public:
    const char* GetTypeName() const override { return "PhyBluePrint"; }
    bool CanReload() const override { return true; }
    bool CanDeferLoading() const override { return true; }
    Inv::NamedResource* LoadDefault(const char*) override { return new BluePrint; }
    void PrepareToLoad(const char* name) override { LoadScheduler::AddFileToSharedBatch(name); }

    bool TranslateName(std::string& out, const char* name) const override
    {
        out = name ? name : "";
        fs_BracketConvert(out);
        return true;
    }

    Inv::NamedResource* Load(const char* name) override
    {
        auto blueprint = std::make_unique<BluePrint>();
        blueprint->SetName(name);
        HavokPhy::BluePrintIO::NodeSerializer& serializer = HavokPhy::BluePrintIO::NodeSerializer::Get();
        HavokPhy::BluePrintIO::DummySerializer::Get(); // both are there from the first load on
        const bool isLoaded = PhysKit::IsInitialized() && BluePrintIO::LoadFile(*blueprint, name, serializer);
        return isLoaded ? blueprint.release() : nullptr;
    }

    Inv::NamedResource* Reload(Inv::NamedResource* old) override
    {
        if (Inv::NamedResource* fresh = old && old->GetName() ? Load(old->GetName()) : nullptr)
        {
            const Inv::ResourceRef kept(old->GetResource()); // its listeners let go of it one by one
            const Inv::ResourceRef replacement = Inv::Warehouse::AddResource(fresh, *this);
            static_cast<BluePrint*>(old)->NotifyReload(replacement);
            dbTimeStampedTracefAux("Physics BluePrint [%s] reloaded.", fresh->GetName());
        }
        return old;
    }
};

class BluePrintWatcher final : public FilePath::IFileChangeNotify
{
public:
    /// Merged blueprints are hidden; their makers listen to the parts.
    void OnFileChanged(const char* path) override
    {
        if (!fs::HasExtension(path, BluePrintIO::Extension))
        {
            return;
        }
        std::string changed = path;
        fs::Canonicalize(changed);
        Inv::ResourceTypeInfo& type = BluePrintTypeInfo();
        for (unsigned i = 0; i < Inv::Warehouse::GetResourcesCount(type.GetTypeName()); ++i)
        {
            const Inv::ResourceRef blueprint = Inv::Warehouse::GetResource(type.GetTypeName(), i);
            const char* text = blueprint->GetData()->GetName();
            std::string name = text ? text : "";
            fs::Canonicalize(name);
            if (name == changed &&
                !(blueprint->GetFlags() & (Inv::Resource::Hidden | Inv::Resource::Replaced)))
            {
                Inv::Warehouse::Reload(blueprint, type);
                return;
            }
        }
    }
};
}

Inv::ResourceTypeInfo& BluePrintTypeInfo()
{
    static auto* const type = new BluePrintType; // outlives the warehouse's last flush
    return *type;
}

void WatchBluePrintFiles(bool on)
{
    static BluePrintWatcher watcher;
    FilePath::DetachFileChangeNotification(&watcher);
    if (on)
    {
        FilePath::AttachFileChangeNotification("Data:", &watcher);
    }
}
}
