#include "kits/core/LogFile.h"

#include "kits/fault/Fault.h"
#include "kits/host/Crt.h"
#include "kits/vault/Path.h"

#include <mutex>
#include <set>
#include <vector>

LogFile::LogFile() = default;
LogFile::~LogFile() = default;

bool LogFile::Create(std::string_view name, std::string_view ext, bool, bool)
{
    return CreateWithName(MakeFilename(name, ext));
}

bool LogFile::CreateWithName(std::string_view name, bool, bool)
{
    Close();
    const std::string path = fs::HasAlias(name) ? std::string(name) : "log:" + std::string(name);
    FilePath::RemoveFile(path);
    mFile = FilePath::OpenStream(path, StreamReadWrite); // StreamWrite would show nothing until it is closed
    return IsOpen();
}

std::string LogFile::MakeFilename(std::string_view base, std::string_view ext)
{
    const bool dot = !ext.empty() && ext.front() != '.';
    return Fault::Format(dot ? "log:%s.%s" : "log:%s%s", base, ext);
}

void LogFile::puts(std::string_view line)
{
    if (!mFile)
    {
        return;
    }
    std::string text(line);
    if (!text.ends_with('\n'))
    {
        text += '\n';
    }
    mFile->Write(text.data(), text.size());
    mFile->Flush();
}

void LogFile::Close()
{
    mFile.reset();
}

bool LogFile::IsOpen() const
{
    return mFile != nullptr;
}

struct FilePathLogger::Data
{
    struct List
    {
        std::string alias; // "" = any
        std::string source;
        bool everyOpening;
        LogFile file;
        std::set<std::string, std::less<>> seen;
    };

    std::mutex mutex;
    std::vector<std::unique_ptr<List>> lists;
};

FilePathLogger::FilePathLogger() : mData(std::make_unique<Data>()) {}

FilePathLogger::~FilePathLogger() = default;

void FilePathLogger::LogFiles(const char* alias, const char* sourceName, const char* fileName,
                              bool everyOpening)
{
    auto list = std::make_unique<Data::List>();
    list->alias = alias ? alias : "";
    list->source = sourceName ? sourceName : "";
    list->everyOpening = everyOpening;
    list->file.CreateWithName(fileName); // opens a file, which may come back here as a listener
    std::lock_guard lock(mData->mutex);
    mData->lists.push_back(std::move(list));
}

void FilePathLogger::AddComment(std::string_view comment)
{
    std::lock_guard lock(mData->mutex);
    for (const auto& list : mData->lists)
    {
        if (list->everyOpening)
        {
            list->file.puts(comment);
        }
    }
}

void FilePathLogger::OnFileOpened(std::string_view path, std::string_view sourceName, bool found)
{
    if (!found)
    {
        return;
    }
    const std::string_view alias = fs::HasAlias(path) ? path.substr(0, path.find(':')) : std::string_view();
    std::lock_guard lock(mData->mutex);
    for (const auto& list : mData->lists)
    {
        const bool wanted = (list->alias.empty() || Crt::StrICmp(list->alias, alias) == 0) &&
                            (list->source.empty() || Crt::StrICmp(list->source, sourceName) == 0);
        if (wanted && (list->everyOpening || list->seen.emplace(path).second))
        {
            list->file.puts(path);
        }
    }
}

void CRCBlock::Add(const void* data, size_t size)
{
    mState.Add(data, size);
}

void CRCBlock::Add(std::string_view text)
{
    mState.Add(text.data(), text.size());
}

uint32_t CRCBlock::GetCRC() const
{
    return mState.crc;
}

void CRCBlock::Print(const char* name) const
{
    dbTimeStampedTracefAux("%s: %08x", name, mState.crc);
}
