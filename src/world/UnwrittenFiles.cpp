#include "world/UnwrittenFiles.h"

#include <algorithm>

#include "kits/fault/Fault.h"
#include "kits/vault/FilePath.h"

namespace
{
bool WriteFile(const std::string& path, const std::vector<uint8_t>& content)
{
    const std::unique_ptr<ByteStream> file = FilePath::OpenStream(path, StreamWrite);
    return file && file->Write(content.data(), content.size()) == content.size() && file->Close();
}

std::string FindPlace(std::string path)
{
    FilePath::ConvertFromAlias(path, StreamWrite);
    return path;
}
}

UnwrittenFiles& UnwrittenFiles::Get()
{
    static UnwrittenFiles files;
    return files;
}

bool UnwrittenFiles::Write(const std::string& path, const std::vector<uint8_t>& content,
                           const std::u16string& name)
{
    const std::string place = FindPlace(path);
    if (WriteFile(path, content))
    {
        mFiles.erase(place);
        return true;
    }
    dbTimeStampedTracefAux("GAME -- '%s' can't be written and waits", place);
    mFiles[place] = {content, name};
    mHasNews = true;
    return false;
}

bool UnwrittenFiles::WriteAgain()
{
    std::erase_if(mFiles, [](const auto& file) { return WriteFile(file.first, file.second.content); });
    mHasNews = !mFiles.empty();
    return mFiles.empty();
}

std::u16string UnwrittenFiles::GetNames() const
{
    std::u16string names;
    for (const auto& [path, file] : mFiles)
    {
        names += (names.empty() ? u"" : u", ") + file.name;
    }
    return names;
}

bool UnwrittenFiles::Holds(const std::string& path) const
{
    return !mFiles.empty() && mFiles.contains(FindPlace(path));
}

std::unique_ptr<ByteStream> UnwrittenFiles::Open(const std::string& path) const
{
    if (!Holds(path))
    {
        return FilePath::OpenStream(path, StreamRead);
    }
    const std::vector<uint8_t>& waiting = mFiles.at(FindPlace(path)).content;
    auto content = std::make_unique<RamStream>();
    content->Write(waiting.data(), waiting.size());
    content->SetPosition(0);
    return content;
}

std::vector<std::string> UnwrittenFiles::FindFolders(const std::string& folder) const
{
    const FileSet written = FilePath::FindFiles(folder + "*", false, 1);
    std::vector<std::string> folders(written.begin(), written.end());
    const std::string place = FindPlace(folder) + '/';
    for (const auto& [path, file] : mFiles)
    {
        const size_t end = path.starts_with(place) ? path.find('/', place.size()) : path.npos;
        const std::string found =
            end == path.npos ? "" : folder + path.substr(place.size(), end - place.size());
        if (!found.empty() && std::ranges::count(folders, found) == 0)
        {
            folders.push_back(found);
        }
    }
    return folders;
}
