#include "renderanim/model/ModelFiles.h"

#include "kits/fault/Fault.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"
#include "kits/vault/Services.h"
#include "renderanim/model/DeviceEvent.h"
#include "renderanim/model/ModelReader.h"
#include "renderanim/model/RenderModel.h"
#include "renderanim/model/XRefAnim.h"
#include "renderanim/texture/DataRoot.h"
#include "renderanim/texture/TextureConfig.h"

namespace ra
{
namespace
{
constexpr const char* ModelTypeName = "Render Model";
constexpr uint32_t LoadEventColour = 0xff808080;

/// The load of one model. Follows the warnings that it causes with the name of its files, also when it loads
/// other models in between.
class LoadRecord
{
public:
    explicit LoadRecord(const char* name) : mName(name), mOuter(current)
    {
        if (mOuter)
        {
            mOuter->NameFilesIfWarned();
        }
        else
        {
            dbWarningHandlerAdd(ArtChannel, OnModelLoadWarning);
        }
        current = this;
        TextureConfig::PushDirectory(TextureConfig::FindDirectory(name));
    }

    ~LoadRecord()
    {
        TextureConfig::PopDirectory();
        NameFilesIfWarned();
        current = mOuter;
        if (!mOuter)
        {
            dbWarningHandlerRmv(ArtChannel, OnModelLoadWarning);
        }
    }

    LoadRecord(const LoadRecord&) = delete;
    LoadRecord& operator=(const LoadRecord&) = delete;

private:
    static void OnModelLoadWarning(std::span<const std::string>, uint32_t, void*)
    {
        if (current)
        {
            current->mHasWarned = true;
        }
    }

    void NameFilesIfWarned()
    {
        dbFlushQueuedMessages();
        if (mHasWarned)
        {
            dbWarningfAux(ArtChannel, "=== File(s) [%s] generated the preceeding warnings.", mName);
            mHasWarned = false; // only now: this warning comes by too
        }
    }

    static inline LoadRecord* current = nullptr;

    const char* const mName;
    LoadRecord* const mOuter;
    bool mHasWarned = false;
};

/// False when there are no files.
bool ReadModelFiles(const char* name, RenderModel& model)
{
    bool hasRead = false;
    for (const ModelFileKind kind : {MainFile, AnimationFile, ObjectFile})
    {
        if (const std::unique_ptr<ByteStream> file = OpenModelFile(ModelFileExtensions[kind], name))
        {
            try
            {
                LoadModelFile(*file, model, kind);
            }
            catch (const std::exception& error)
            {
                throw std::runtime_error(
                    Fault::Format("%s (in the %s file)", error.what(), ModelFileExtensions[kind]));
            }
            hasRead = true;
        }
    }
    return hasRead;
}

class ModelTypeInfo : public Inv::ResourceTypeInfo
{
    const char* GetTypeName() const override { return ModelTypeName; }
    bool CanReload() const override { return true; }
    bool CanDeferLoading() const override { return true; }

    void PrepareToLoad(const char* name) override
    {
        for (const char* extension : ModelFileExtensions)
        {
            if (std::string path; MakeModelPath(name, path, extension))
            {
                LoadScheduler::AddFileToSharedBatch(path);
            }
        }
    }

    Inv::NamedResource* Load(const char* name) override { return LoadAs(name, name).release(); }

    Inv::NamedResource* LoadDefault(const char* name) override
    {
        dbWarningfAux(ArtChannel, "Using default RenderModel (mdq/obq) for %s", name);
        std::unique_ptr<RenderModel> model = LoadAs(PlaceholderModelName, name);
        if (model)
        {
            model->MarkAsPlaceholder();
        }
        return model.release();
    }

    Inv::NamedResource* Reload(Inv::NamedResource* resource) override
    {
        const std::string name = resource->GetName() ? resource->GetName() : "";
        std::unique_ptr<RenderModel> model = LoadAs(name.c_str(), name.c_str());
        if (!model)
        {
            return nullptr;
        }
        const Inv::ResourceRef replacement = Inv::Warehouse::AddResource(model.release(), *this);
        static_cast<RenderModel*>(resource)->NotifyReplaced(replacement);
        dbTimeStampedTracefAux("Model [%s] reloaded.", name);
        return replacement->GetData();
    }

    /// The name in the file need not lead to the file, and a reload has only the model's name to go by.
    static std::unique_ptr<RenderModel> LoadAs(const char* files, const char* name)
    {
        std::unique_ptr<RenderModel> model = RMLoad(files);
        if (model)
        {
            model->SetName(name);
        }
        return model;
    }
};

class ModelWatcher : public FilePath::IFileChangeNotify
{
public:
    void OnFileChanged(const char* path) override
    {
        const auto isExtension = [=](const char* extension) { return fs::HasExtension(path, extension); };
        if (std::ranges::none_of(ModelFileExtensions, isExtension))
        {
            return;
        }
        const std::string changed = GetMainFile(path);
        ReloadModels([&](const RenderModel& model) { return GetMainFile(model.GetName()) == changed; });
        ReloadModels([&](const RenderModel& model) {
            return GetMainFile(model.GetName()) != changed && BorrowsFromReplacedModel(model);
        });
    }

private:
    /// The same for all ways to name a model.
    static std::string GetMainFile(const char* name)
    {
        std::string path;
        MakeModelPath(name, path, ModelFileExtensions[MainFile]);
        fs::Canonicalize(path);
        return path;
    }

    static bool BorrowsFromReplacedModel(const RenderModel& model)
    {
        for (uint32_t i = 0; i < model.GetBag().anims.GetCount(); ++i)
        {
            const auto* anim = dynamic_cast<const XRefAnim*>(model.GetBag().anims.Get(i));
            if (anim && anim->GetModel() && (anim->GetModel()->GetFlags() & Inv::Resource::Replaced))
            {
                return true;
            }
        }
        return false;
    }

    /// Merged models are hidden; their makers listen to the parts.
    template<class Test> static void ReloadModels(const Test& isAffected)
    {
        std::vector<Inv::ResourceRef> affected;
        for (unsigned i = 0; i < Inv::Warehouse::GetResourcesCount(ModelTypeName); ++i)
        {
            const Inv::ResourceRef model = Inv::Warehouse::GetResource(ModelTypeName, i);
            if (!(model->GetFlags() & (Inv::Resource::Hidden | Inv::Resource::Replaced)) &&
                isAffected(*model.Data<RenderModel>()))
            {
                affected.push_back(model);
            }
        }
        for (const Inv::ResourceRef& model : affected)
        {
            Inv::Warehouse::Reload(model, RenderModelTypeInfo());
        }
    }
};
}

bool MakeModelPath(const char* name, std::string& out, const char* extension)
{
    out = name && *name ? AddDataRoot(name) : "";
    return !out.empty() && fs::SetExtension(out, extension);
}

std::unique_ptr<ByteStream> OpenModelFile(const char* extension, const char* name)
{
    std::string path;
    return MakeModelPath(name, path, extension) ? FilePath::OpenStream(path, StreamRead) : nullptr;
}

std::unique_ptr<RenderModel> RMLoad(const char* name)
{
    const DeviceEvent event("RMLoad(%s)", name, LoadEventColour);
    const LoadRecord record(name);
    try
    {
        auto model = std::make_unique<RenderModel>();
        if (!ReadModelFiles(name, *model))
        {
            return nullptr;
        }
        model->FinishLoad();
        model->GetMotionTree().Validate();
        return model;
    }
    catch (const std::exception& error)
    {
        dbTimeStampedTracefAux("RENDER ANIM -- %s: %s", name, error.what());
        return nullptr;
    }
}

Inv::ResourceTypeInfo& RenderModelTypeInfo()
{
    // resources may be released at the very end of the program
    static ModelTypeInfo* info = new ModelTypeInfo;
    return *info;
}

bool FetchRenderModel(const char* name, Inv::ResourceRef& out)
{
    return Inv::Warehouse::GetResource(out, name, RenderModelTypeInfo());
}

void WatchModelFiles(bool on)
{
    static ModelWatcher watcher;
    FilePath::DetachFileChangeNotification(&watcher);
    if (on)
    {
        FilePath::AttachFileChangeNotification(GetDataRoot(), &watcher);
    }
}
}
