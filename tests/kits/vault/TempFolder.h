/*
 * Gives tests real files and an alias through which FilePath finds them. TempFolder owns a
 * directory on disk, TempAlias mounts one for as long as it lives, and ReadAll reads a file back
 * through the alias.
 */
#pragma once

#include "kits/vault/FilePath.h"

#include <filesystem>
#include <fstream>
#include <iterator>

#include <stdlib.h>

/// An empty folder for one test.
class TempFolder
{
public:
    TempFolder()
    {
        // mkdtemp writes the final name over the X's, so it needs a buffer of its own that may be
        // changed.
        std::string pattern = std::filesystem::temp_directory_path() / "vault-XXXXXX";
        path = mkdtemp(pattern.data());
    }
    ~TempFolder() { std::filesystem::remove_all(path); }

    /// With all folders above it.
    void Write(const std::string& name, std::string_view text) const
    {
        std::filesystem::create_directories(std::filesystem::path(path + "/" + name).parent_path());
        std::ofstream(path + "/" + name, std::ios::binary) << text;
    }

    std::string Read(const std::string& name) const
    {
        std::ifstream file(path + "/" + name, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    std::string path;
};

/// A folder below an alias for one test.
class TempAlias
{
public:
    TempAlias(const char* alias, const char* source, const std::string& folder, int priority = 100,
              int mode = 3)
        : mAlias(alias), mSource(source)
    {
        FilePath::AddAlias(alias, source, priority, FilePathHD::Create(folder, mode, false, false));
    }
    ~TempAlias() { FilePath::RemoveAlias(mAlias, mSource); }

private:
    // Kept as bare pointers for the destructor, so the strings must outlive the object; literals
    // do.
    const char *mAlias, *mSource;
};

inline std::string ReadAll(std::string_view path)
{
    auto stream = FilePath::OpenStream(path, StreamRead);
    if (!stream)
    {
        return "(none)";
    }
    std::string text(stream->GetLength(), 0);
    // Cut to what was really read, so that a short read shows as a shorter text and not as
    // trailing zeros.
    text.resize(stream->Read(text.data(), text.size()));
    return text;
}
