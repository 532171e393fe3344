#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "dca/Action.h"
#include "kits/vault/FilePath.h"

namespace dca
{
/// The actions that belong to no model: one file each, named by its path below the folder, in lower case and
/// without extension. A file that changes on the disk is loaded again.
///
/// StartAction may be called from any thread, the rest on the main thread.
class ActionDatabase
{
public:
    /// Loads all files below the folder, which ends with a separator. The commands must be known already.
    static bool Setup(std::string_view folder);
    static void Destroy();

    /// Null before Setup and after Destroy.
    static ActionDatabase* Instance();

    /// Loads all files anew. What runs goes on as it was.
    void Reload();

    /// Loads ahead of time what the actions will need.
    void PrecacheAll() const;

    /// Loads the file of an action that is not known yet. One that can't be loaded is warned about once.
    bool StartAction(Key name, Context& context, Data* data, float timeOffset = 0);

    /// Loads the file again, into the action that has it. False: no action has it, or the file is broken; the
    /// action then stays as it was.
    bool OnFileChanged(std::string_view path);

    const ActionContainer& GetActions() const { return mActions; }

    ActionDatabase(const ActionDatabase&) = delete;
    ActionDatabase& operator=(const ActionDatabase&) = delete;
    ~ActionDatabase();

private:
    class ChangeNotify;

    explicit ActionDatabase(std::string_view folder);
    void LoadFolder();
    Key GetActionName(std::string_view path) const;
    bool LoadActionFile(const std::string& path, Action& action) const;
    std::optional<Action> FindAction(Key name);

    const std::string mFolder;
    std::mutex mLock; // over both lists
    ActionContainer mActions;
    std::set<Key> mMissing; // not tried again
    std::unique_ptr<ChangeNotify> mChangeNotify;
};
}
