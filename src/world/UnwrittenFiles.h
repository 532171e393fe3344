#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

class ByteStream;

/// Files for which the disk had no room. They wait here, whole, while the player makes some.
///
/// For what he can't save again by himself: the progress of his campaigns, and the beginning of a mission
/// that goes on in the world of the one before. Main thread only.
class UnwrittenFiles
{
public:
    static UnwrittenFiles& Get();

    /// False: the old file stands, and the new one waits. The player knows it by the name.
    bool Write(const std::string& path, const std::vector<uint8_t>& content, const std::u16string& name);

    /// False when some still wait.
    bool WriteAgain();
    bool IsEmpty() const { return mFiles.empty(); }

    /// Of all that wait, for the player.
    std::u16string GetNames() const;

    /// True once whenever a file had to wait: the player wants to know.
    bool TakeNews() { return std::exchange(mHasNews, false); }

    bool Holds(const std::string& path) const;

    /// The file as it is, or will be. Null when there is none.
    std::unique_ptr<ByteStream> Open(const std::string& path) const;

    /// Those inside a folder that are there, or will be. The folder's path ends with a separator.
    std::vector<std::string> FindFolders(const std::string& folder) const;

private:
    struct File
    {
        std::vector<uint8_t> content;
        std::u16string name;
    };

    std::map<std::string, File> mFiles; // by their places on the disk: aliases change
    bool mHasNews = false;
};
