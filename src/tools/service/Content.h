#pragma once

#include <filesystem>

#include "kits/online/OstraRecords.h"

namespace Ostra
{

/// What the service's owner writes: text files in its folder. A line is an entry, tabs
/// part its fields, "\n" is a line break, "#" begins a comment. Files that are missing are written with
/// examples.
struct Content
{
    /// Throws a std::runtime_error that names the file and the line.
    explicit Content(const std::filesystem::path& folder);

    /// Reads terms, questions, tips, news and maps again when one of their files has changed. Throws as
    /// above, and then keeps what it had.
    bool Refresh();

    Quazal::String terms;
    std::vector<Quazal::String> questions; // their ids count from 1
    std::vector<Quazal::String> channels, tips;
    std::vector<Quazal::OstraNewsItem> news;
    std::vector<Quazal::AutoMatchMap> maps;

    std::string guestPassword = OnlineKit::GuestPassword;
    uint32_t versionMajor = 600, versionMinor = 0;
    std::string patchName; // for programs of an older version
    std::string patchHost; // where they fetch it; empty: where they have reached the service
    uint32_t patchSize = 0, patchChecksum = 0;

private:
    using Stamps = std::vector<std::filesystem::file_time_type>;

    void ReadTexts();
    /// Empty while a file is missing: an editor may be about to replace it.
    Stamps GetStamps() const;

    std::filesystem::path mFolder;
    Stamps mStamps;
};

}
