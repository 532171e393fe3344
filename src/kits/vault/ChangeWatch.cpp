#include "kits/vault/DiskStream.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Mounts.h"

#include <sys/inotify.h>
#include <unistd.h>

namespace
{
/// One folder text that somebody watches, with one inotify watch for each disk folder below it. The kernel
/// keeps the events until they are asked for.
class Watch
{
public:
    Watch(std::string_view folder, FilePath::IFileChangeNotify* notify)
        : mFolder(folder), mNotify(notify), mQueue(inotify_init1(IN_NONBLOCK | IN_CLOEXEC))
    {
        if (mQueue < 0)
        {
            return;
        }
        bool separated =
            mFolder.empty() || std::string_view(":\\/").find(mFolder.back()) != std::string::npos;
        std::string prefix = separated ? mFolder : mFolder + "\\";

        std::string_view alias, rest;
        std::string real;
        if (!Mounts::Split(mFolder, alias, rest))
        {
            if (FilePathHDRaw().GetRealPath(mFolder, real))
            {
                AddFolder(real, prefix, nullptr);
            }
            return;
        }
        for (const Mount& mount : Mounts::Find(alias))
        {
            if (mount.source->GetRealPath(rest, real))
            {
                AddFolder(real, prefix, nullptr);
            }
        }
    }

    ~Watch()
    {
        if (mQueue >= 0)
        {
            close(mQueue);
        }
    }

    FilePath::IFileChangeNotify* GetNotify() const { return mNotify; }

    /// The files that changed since the last call.
    std::set<std::string> TakeChanges()
    {
        std::set<std::string> changed;
        alignas(inotify_event) char buffer[16 * 1024];
        for (ssize_t size; mQueue >= 0 && (size = read(mQueue, buffer, sizeof buffer)) > 0;)
        {
            for (ssize_t at = 0; at < size;)
            {
                auto* event = reinterpret_cast<const inotify_event*>(buffer + at);
                at += ssize_t(sizeof(inotify_event)) + event->len;
                if (event->len > 0)
                {
                    Take(*event, changed);
                }
            }
        }
        return changed;
    }

private:
    struct Folder
    {
        std::string disk, prefix;
    };

    void AddFolder(const std::string& disk, const std::string& prefix, std::set<std::string>* files)
    {
        int id =
            inotify_add_watch(mQueue, disk.c_str(), IN_CLOSE_WRITE | IN_MOVED_TO | IN_CREATE | IN_ONLYDIR);
        if (id < 0)
        {
            return;
        }
        mFolders[id] = {disk, prefix};
        FilePathHDRaw().List(disk, false, [&](std::string_view name, FileType type) {
            std::string below(name);
            if (type == FileFolder)
            {
                AddFolder(disk + "/" + below, prefix + below + "\\", files);
            }
            else if (files)
            {
                files->insert(prefix + below);
            }
        });
    }

    void Take(const inotify_event& event, std::set<std::string>& changed)
    {
        auto folder = mFolders.find(event.wd);
        std::string name = event.name;
        if (folder == mFolders.end() || name.ends_with(DiskStream::UnfinishedMark))
        {
            return;
        }
        Folder in = folder->second;
        if (event.mask & IN_ISDIR)
        {
            AddFolder(in.disk + "/" + name, in.prefix + name + "\\", &changed); // files may be in it already
        }
        else if (event.mask & (IN_CLOSE_WRITE | IN_MOVED_TO))
        {
            changed.insert(in.prefix + name);
        }
    }

    std::string mFolder;
    FilePath::IFileChangeNotify* mNotify;
    int mQueue;
    std::map<int, Folder> mFolders;
};

struct Watches
{
    std::mutex mutex;
    std::vector<std::shared_ptr<Watch>> list;

    bool Holds(const std::shared_ptr<Watch>& watch)
    {
        std::lock_guard lock(mutex);
        return std::find(list.begin(), list.end(), watch) != list.end();
    }
};

Watches& Get()
{
    static Watches& watches = *new Watches;
    return watches;
}
}

void FilePath::AttachFileChangeNotification(std::string_view folder, IFileChangeNotify* notify)
{
    if (!notify)
    {
        return;
    }
    auto watch = std::make_shared<Watch>(folder, notify);
    std::lock_guard lock(Get().mutex);
    Get().list.push_back(std::move(watch));
}

void FilePath::DetachFileChangeNotification(IFileChangeNotify* notify)
{
    std::lock_guard lock(Get().mutex);
    std::erase_if(Get().list, [&](const auto& watch) { return watch->GetNotify() == notify; });
}

void FilePath::FlushNotifications()
{
    std::vector<std::shared_ptr<Watch>> watches;
    {
        std::lock_guard lock(Get().mutex);
        watches = Get().list;
    }
    for (const auto& watch : watches)
    {
        for (const std::string& path : watch->TakeChanges())
        {
            if (Get().Holds(watch)) // an earlier call may have detached it
            {
                watch->GetNotify()->OnFileChanged(path.c_str());
            }
        }
    }
}
