#include <filesystem>
#include <fstream>

#include "kits/calc/Hash.h"
#include "kits/fault/Utf.h"
#include "kits/vault/Archive.h"
#include "tools/makedata/Commands.h"

namespace
{
/// A ZIP file whose entries are stored as they are and bear no date: every build makes the same bytes, which
/// peers compare.
class PackWriter
{
public:
    void Add(const std::string& name, const std::string& content)
    {
        const auto size = uint32_t(content.size()), place = uint32_t(mFiles.size());
        const auto describe = [&](std::string& out) {
            Put(out, {{Version, 2}, {0, 2}, {0, 2}, {0, 4}}); // flags, method, time
            Put(out, {{Crc32Update(0, content.data(), size), 4},
                      {size, 4},
                      {size, 4},
                      {uint32_t(name.size()), 2},
                      {0, 2}});
        };
        Put(mFiles, {{FileMark, 4}});
        describe(mFiles);
        mFiles += name + content;
        Put(mDirectory, {{EntryMark, 4}, {Version, 2}});
        describe(mDirectory);
        Put(mDirectory, {{0, 2}, {0, 2}, {0, 2}, {0, 4}, {place, 4}}); // comment, disk, attributes
        mDirectory += name;
        ++mCount;
    }

    std::string Finish(const std::string& title) const
    {
        std::string all = mFiles + mDirectory;
        Put(all, {{EndMark, 4}, {0, 4}, {mCount, 2}, {mCount, 2}});
        Put(all,
            {{uint32_t(mDirectory.size()), 4}, {uint32_t(mFiles.size()), 4}, {uint32_t(title.size()), 2}});
        return all + title;
    }

private:
    static constexpr uint32_t FileMark = 0x04034B50, EntryMark = 0x02014B50, EndMark = 0x06054B50,
                              Version = 20;

    /// Values with their sizes in bytes.
    static void Put(std::string& out, std::initializer_list<std::pair<uint32_t, int>> values)
    {
        for (const auto& [value, size] : values)
        {
            for (int i = 0; i < size; ++i)
            {
                out += char(value >> 8 * i);
            }
        }
    }

    std::string mFiles, mDirectory;
    uint32_t mCount = 0;
};
}

void MakePack(Arguments arguments)
{
    if (arguments.size() != 2)
    {
        throw std::runtime_error("pack needs a name and a title");
    }
    std::string folder = "Data:Packs\\" + arguments[0];
    const std::string path = folder + ".zip";
    if (!FilePath::ConvertFromAlias(folder, StreamWrite) || !std::filesystem::is_directory(folder))
    {
        throw std::runtime_error("there is no folder " + folder);
    }
    std::set<std::filesystem::path> files;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
    {
        if (entry.is_regular_file())
        {
            files.insert(entry.path());
        }
    }
    PackWriter pack;
    for (const std::filesystem::path& file : files)
    {
        std::ifstream in(file, std::ios::binary);
        pack.Add(file.lexically_relative(folder), {std::istreambuf_iterator<char>(in), {}});
    }
    const std::string bytes = pack.Finish(arguments[1]);
    const std::unique_ptr<ByteStream> out = FilePath::OpenStream(path, StreamWrite);
    const bool isWritten = out && out->Write(bytes.data(), bytes.size()) == bytes.size() && out->Close();
    if (!isWritten ||
        ArchiveManager::LoadArchive(Fault::ToWide(path), arguments[0]) == ArchiveManager::InvalidArchiveID)
    {
        throw std::runtime_error(path + " can't be written and read back");
    }
    ArchiveManager::Shutdown();
}
