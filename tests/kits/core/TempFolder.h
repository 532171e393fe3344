/*
 * Gives a test its own directory, which code under test reaches through an alias and the test
 * through plain file streams.
 */
#pragma once

#include "kits/vault/FilePath.h"

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include <stdlib.h>

/// An empty folder of the disk that is known under an alias as long as this lives.
class TempFolder
{
public:
    explicit TempFolder(const char* alias) : mAlias(alias)
    {
        mPath = std::filesystem::temp_directory_path() / "halvornXXXXXX";
        // Replaces the six X in mPath with a unique ending, so the alias can be added only
        // afterwards.
        mkdtemp(mPath.data());
        FilePath::AddAlias(alias, "test", 100, FilePathHD::Create(mPath, StreamReadWrite, true, false));
    }
    ~TempFolder()
    {
        FilePath::RemoveAlias(mAlias, "test");
        std::filesystem::remove_all(mPath);
    }
    // A copy would delete the folder when it is destroyed, while the other still uses it.
    TempFolder(const TempFolder&) = delete;
    TempFolder& operator=(const TempFolder&) = delete;

    std::string Path(const char* name) const { return mPath + "/" + name; }
    void Write(const char* name, const std::string& text) const { std::ofstream(Path(name)) << text; }

    std::string Read(const char* name) const
    {
        std::ifstream file(Path(name));
        return {std::istreambuf_iterator<char>(file), {}};
    }

private:
    std::string mAlias;
    std::string mPath;
};
