#include "dca/ActionDatabase.h"

#include "dca/Context.h"
#include "dca/KeyText.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/host/Options.h"
#include "kits/vault/Path.h"

namespace dca
{
namespace
{
constexpr const char* extension = ".action";

std::unique_ptr<ActionDatabase> theDatabase;
}

class ActionDatabase::ChangeNotify : public FilePath::IFileChangeNotify
{
public:
    explicit ChangeNotify(ActionDatabase& database) : mDatabase(database)
    {
        FilePath::AttachFileChangeNotification(database.mFolder, this);
    }
    ~ChangeNotify() override { FilePath::DetachFileChangeNotification(this); }

    void OnFileChanged(const char* path) override
    {
        if (fs::HasExtension(path, extension) && !mDatabase.OnFileChanged(path))
        {
            dbTracef("dca::ActionDatabase -- Failed to  Automatically Reload Action '%s'.", path);
        }
    }

private:
    ActionDatabase& mDatabase;
};

ActionDatabase::ActionDatabase(std::string_view folder)
    : mFolder(folder), mChangeNotify(std::make_unique<ChangeNotify>(*this))
{}

ActionDatabase::~ActionDatabase() = default;

bool ActionDatabase::Setup(std::string_view folder)
{
    theDatabase.reset(new ActionDatabase(folder));
    theDatabase->LoadFolder();
    return true;
}

void ActionDatabase::Destroy()
{
    if (theDatabase)
    {
        dbTracef("ActionDatabase : [%d] global actions, [%d] dummy actions.",
                 int(theDatabase->mActions.GetActions().size()), int(theDatabase->mMissing.size()));
        theDatabase.reset();
    }
}

ActionDatabase* ActionDatabase::Instance()
{
    return theDatabase.get();
}

void ActionDatabase::LoadFolder()
{
    AssertMainThread();
    ActionContainer loaded;
    for (const std::string& path : FilePath::FindFiles(mFolder + "*" + extension, true, 2))
    {
        Action action;
        if (LoadActionFile(path, action))
        {
            loaded.AddAction(std::move(action));
        }
        else
        {
            dbTracef("dca::ActionDatabase -- unable to load action [%s].", path);
        }
    }
    const std::lock_guard lock(mLock);
    mActions = std::move(loaded);
}

void ActionDatabase::Reload()
{
    AssertMainThread();
    LoadFolder();
}

void ActionDatabase::PrecacheAll() const
{
    mActions.PrecacheAll("ActionDatase::Instance()");
}

Key ActionDatabase::GetActionName(std::string_view path) const
{
    std::string name(path.substr(std::min(path.size(), mFolder.size())));
    fs::SetExtension(name, "");
    fs::Canonicalize(name);
    fs::BracketConvert(name);
    return GetKey(name);
}

bool ActionDatabase::LoadActionFile(const std::string& path, Action& action) const
{
    std::unique_ptr<ByteStream> stream = FilePath::OpenStream(path, StreamRead);
    if (!stream)
    {
        return false;
    }
    try
    {
        Chunky chunky(std::move(stream));
        Action loaded;
        if (!loaded.Load(chunky))
        {
            return false;
        }
        loaded.SetName(GetActionName(path));
        if (Plat::Options::Exist("dev"))
        {
            dbWarningfAux(dbChannel("PWDB"), "Action [%s] has %u commands", GetText(loaded.GetName()),
                          uint32_t(loaded.GetCommandCount()));
        }
        action = std::move(loaded);
        return true;
    }
    catch (const std::exception& error)
    {
        dbTracef("dca::ActionDatabase -- [%s] is broken: %s", path, error.what());
        return false;
    }
}

std::optional<Action> ActionDatabase::FindAction(Key name)
{
    const std::lock_guard lock(mLock);
    if (const Action* known = mActions.FindAction(name))
    {
        return *known;
    }
    if (mMissing.contains(name))
    {
        return std::nullopt;
    }

    // Names are asked for in any spelling, files are known by one.
    const std::string path = mFolder + std::string(GetText(name)) + extension;
    const Key fileName = GetActionName(path);
    if (const Action* known = mActions.FindAction(fileName))
    {
        return *known;
    }
    if (Action loaded; LoadActionFile(path, loaded))
    {
        mActions.AddAction(loaded);
        return loaded;
    }
    dbWarningfAux(dbChannel("ART"), "dca::ActionDatabase : unable to load action [%s].", GetText(name));
    mMissing.insert(name);
    return std::nullopt;
}

bool ActionDatabase::StartAction(Key name, Context& context, Data* data, float timeOffset)
{
    const std::optional<Action> action = GetText(name).empty() ? std::nullopt : FindAction(name);
    if (!action)
    {
        return false;
    }
    // Outside the lock: the commands may start further actions.
    context.StartAction(*action, data, timeOffset);
    return true;
}

bool ActionDatabase::OnFileChanged(std::string_view path)
{
    const Key name = GetActionName(path);
    Action loaded;
    {
        const std::lock_guard lock(mLock);
        Action* known = mActions.FindAction(name);
        if (!known || !LoadActionFile(std::string(path), loaded))
        {
            return false;
        }
        *known = loaded;
    }
    loaded.Precache(std::string(path).c_str());
    dbTracef("dca::ActionDatabase -- Action '%s' Automatically Reloaded.", path);
    return true;
}
}
