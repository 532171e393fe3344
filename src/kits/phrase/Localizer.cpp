#include "kits/phrase/Localizer.h"

#include <algorithm>
#include <atomic>
#include <charconv>
#include <memory>
#include <mutex>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/host/Time.h"
#include "kits/phrase/LateText.h"
#include "kits/phrase/LetterCase.h"
#include "kits/phrase/TextFile.h"

namespace
{

constexpr uint32_t Channel = dbChannel("LOC");
constexpr std::string_view English = "english";

bool IsFolderName(std::string_view name)
{
    return !name.empty() && name.find_first_of("/\\:*?") == name.npos && name != "." && name != "..";
}

/// Copies as many whole characters as fit.
bool CopyTo(char16_t* buffer, size_t capacity, std::u16string_view text)
{
    if (capacity == 0)
    {
        return false;
    }
    const bool fits = text.size() < capacity;
    if (!fits)
    {
        text = Fault::WholeChars(text.substr(0, capacity - 1));
    }
    *std::copy(text.begin(), text.end(), buffer) = 0;
    return fits;
}

/// The digit of a placeholder that begins at `begin`, and where it ends. 0: there is none.
int ReadPlaceholder(std::u16string_view text, size_t begin, size_t& end)
{
    size_t at = begin + 1;
    if (at >= text.size() || text[at] < u'1' || text[at] > u'9')
    {
        return 0;
    }
    const int digit = text[at++] - u'0';
    while (at < text.size() &&
           ((text[at] >= u'A' && text[at] <= u'Z') || (text[at] >= u'a' && text[at] <= u'z')))
    {
        ++at;
    }
    end = at + 1;
    return at < text.size() && text[at] == u'%' ? digit : 0;
}

/// The letters of strftime that text files may use.
std::u16string FormatTime(std::u16string_view pattern, const Plat::LocalTime& time)
{
    std::u16string out;
    for (size_t i = 0; i < pattern.size(); ++i)
    {
        if (pattern[i] != u'%' || i + 1 == pattern.size())
        {
            out += pattern[i];
            continue;
        }
        const int hour = time.hour % 12 == 0 ? 12 : time.hour % 12;
        switch (pattern[++i])
        {
        case u'd':
            out += Fault::FormatW(u"%02d", time.day);
            break;
        case u'm':
            out += Fault::FormatW(u"%02d", time.month);
            break;
        case u'y':
            out += Fault::FormatW(u"%02d", time.year % 100);
            break;
        case u'Y':
            out += Fault::FormatW(u"%04d", time.year);
            break;
        case u'H':
            out += Fault::FormatW(u"%02d", time.hour);
            break;
        case u'M':
            out += Fault::FormatW(u"%02d", time.minute);
            break;
        case u'S':
            out += Fault::FormatW(u"%02d", time.second);
            break;
        case u'I':
            out += Fault::FormatW(u"%02d", hour);
            break;
        case u'p':
            out += time.hour < 12 ? u"AM" : u"PM";
            break;
        default:
            out += pattern[i];
        }
    }
    return out;
}

}

struct Localizer::Texts
{
    /// What was read from the files; never changes, so that readers need no lock.
    struct Table
    {
        std::unordered_map<int, LocString> texts;
        std::u16string date = u"%d.%m.%Y";
        std::u16string time = u"%H:%M";
        std::u16string decimal = u".";
    };

    std::mutex mutex; // held for a moment only, never while files are read or anything is reported
    std::string language{English};
    std::vector<std::string> folders;   // beside "Data:Text"
    std::shared_ptr<const Table> table; // null: not read yet, or nothing was there
    std::unordered_set<int> missing;    // ids that have been warned of
    std::atomic<bool> isDebug = false;

    std::shared_ptr<const Table> Get()
    {
        {
            const std::lock_guard lock(mutex);
            if (table)
            {
                return table;
            }
        }
        return Load();
    }

    std::shared_ptr<const Table> Load()
    {
        std::unique_lock lock(mutex);
        const std::string name = language;
        std::vector<std::string> places = folders;
        lock.unlock();

        places.insert(places.begin(), "Data:Text");
        const bool isEnglish = CompareEqual(Fault::ToWide(name), English);
        bool hasOwn = isEnglish;
        TextFile english, own;
        for (const std::string& place : places)
        {
            english.ReadFolder(Fault::Format("%s\\%s", place, English));
            if (!isEnglish && IsFolderName(name))
            {
                hasOwn |= own.ReadFolder(Fault::Format("%s\\%s", place, name));
            }
        }
        const auto loaded = std::make_shared<Table>();
        for (TextFile* file : {&english, &own})
        {
            for (auto& [id, text] : file->texts)
            {
                loaded->texts.insert_or_assign(id, LocString(id, std::move(text)));
            }
            for (const auto& [from, to] :
                 {std::pair(&file->date, &loaded->date), std::pair(&file->time, &loaded->time),
                  std::pair(&file->decimal, &loaded->decimal)})
            {
                if (!from->empty())
                {
                    *to = *from;
                }
            }
        }
        const bool isEmpty = loaded->texts.empty();
        lock.lock();
        table = isEmpty ? nullptr : loaded;
        missing.clear();
        lock.unlock();
        if (!hasOwn && !isEmpty)
        {
            dbWarningfAux(Channel, "No texts in the language '%s', using English", name);
        }
        return loaded;
    }

    LocString Find(int id)
    {
        const std::shared_ptr<const Table> current = Get();
        const auto found = current->texts.find(id);
        if (found == current->texts.end())
        {
            return {};
        }
        return isDebug ? LocString(id, Fault::FormatW(u"[%d] %s", id, found->second)) : found->second;
    }

    /// Once for each id, and not before there are any texts.
    void WarnOfMissing(int id)
    {
        {
            const std::lock_guard lock(mutex);
            if (!table || !missing.insert(id).second)
            {
                return;
            }
        }
        dbWarningfAux(Channel, "Text %d is missing", id);
    }
};

/// Never destroyed: static objects may hold and ask for texts until the end.
Localizer::Texts& Localizer::TheTexts()
{
    static Texts& texts = *new Texts;
    return texts;
}

bool Localizer::Setup(std::string_view language)
{
    AssertMainThread();
    Texts& texts = TheTexts();
    const std::lock_guard lock(texts.mutex);
    texts.language = language;
    texts.table.reset();
    return true;
}

void Localizer::Shutdown()
{
    Texts& texts = TheTexts();
    const std::lock_guard lock(texts.mutex);
    texts.language = English;
    texts.folders.clear();
    texts.table.reset();
    texts.missing.clear();
    texts.isDebug = false;
}

const std::string& Localizer::GetLanguage()
{
    return TheTexts().language;
}

void Localizer::AddFolder(std::string_view folder)
{
    AssertMainThread();
    Texts& texts = TheTexts();
    const std::lock_guard lock(texts.mutex);
    std::erase(texts.folders, folder);
    texts.folders.emplace_back(folder);
    texts.table.reset();
}

void Localizer::RemoveFolder(std::string_view folder)
{
    AssertMainThread();
    Texts& texts = TheTexts();
    const std::lock_guard lock(texts.mutex);
    std::erase(texts.folders, folder);
    texts.table.reset();
}

void Localizer::ResReload()
{
    AssertMainThread();
    TheTexts().Load();
}

void Localizer::SetDebugMode(bool on)
{
    TheTexts().isDebug = on;
}

bool Localizer::GetDebugMode()
{
    return TheTexts().isDebug;
}

LocString Localizer::GetString(int id)
{
    const LocString found = TheTexts().Find(id);
    if (found.mRep)
    {
        return found;
    }
    TheTexts().WarnOfMissing(id);
    return Fault::FormatW(u"$%d", id);
}

LocString Localizer::GetString(int id, const char16_t* fallback)
{
    const LocString found = TheTexts().Find(id);
    return found.mRep ? found : LocString(fallback);
}

bool Localizer::HasString(int id)
{
    return TheTexts().Find(id).mRep != nullptr;
}

LocString Localizer::ConvertLocIDToString(std::u16string_view keyOrText)
{
    const int id = LateText::FindId(keyOrText);
    return id >= 0 ? GetString(id) : LocString(keyOrText);
}

bool Localizer::VFormatText(std::u16string& out, std::u16string_view pattern, Args args)
{
    std::u16string text;
    bool isWhole = true;
    for (size_t at = 0; at < pattern.size();)
    {
        size_t end = at + 1;
        const int digit = pattern[at] == u'%' ? ReadPlaceholder(pattern, at, end) : 0;
        if (digit == 0)
        {
            text += pattern[at++];
            continue;
        }
        const Arg* const arg = args.begin() + digit - 1;
        if (digit <= int(args.size()) && arg->isPresent)
        {
            text += arg->text;
        }
        else
        {
            isWhole = false;
        }
        at = end;
    }
    out = std::move(text);
    return isWhole;
}

bool Localizer::VFormatText(std::u16string& out, int id, Args args)
{
    const LocString pattern = TheTexts().Find(id);
    if (pattern.mRep)
    {
        return VFormatText(out, pattern.str(), args);
    }
    std::u16string text = GetString(id);
    for (const Arg& arg : args)
    {
        text += u' ';
        text += arg.text;
    }
    out = std::move(text);
    return false;
}

bool Localizer::Format(LocString& out, int id, Args args)
{
    std::u16string text;
    const bool isWhole = VFormatText(text, id, args);
    out = LocString(text);
    return isWhole;
}

bool Localizer::Format(LocString& out, std::u16string_view pattern, Args args)
{
    std::u16string text;
    const bool isWhole = VFormatText(text, pattern, args);
    out = LocString(text);
    return isWhole;
}

bool Localizer::Format(char16_t* buffer, size_t capacity, int id, Args args)
{
    std::u16string text;
    const bool isWhole = VFormatText(text, id, args);
    return CopyTo(buffer, capacity, text) && isWhole;
}

bool Localizer::Format(char16_t* buffer, size_t capacity, std::u16string_view pattern, Args args)
{
    std::u16string text;
    const bool isWhole = VFormatText(text, pattern, args);
    return CopyTo(buffer, capacity, text) && isWhole;
}

bool Localizer::ConvertNumber2Localized(char16_t* buffer, size_t capacity, int64_t value, const char* pattern)
{
    return CopyTo(buffer, capacity, Fault::ToWide(Fault::Format(pattern, value)));
}

bool Localizer::ConvertNumber2Localized(char16_t* buffer, size_t capacity, double value, int decimals)
{
    return CopyTo(buffer, capacity, Number(value, decimals));
}

std::u16string Localizer::Number(int64_t value)
{
    return Fault::FormatW(u"%d", value);
}

std::u16string Localizer::Number(double value, int decimals)
{
    std::u16string text = Fault::FormatW(u"%.*f", std::max(decimals, 0), value);
    if (const size_t point = text.find(u'.'); point != text.npos)
    {
        text.replace(point, 1, TheTexts().Get()->decimal);
    }
    return text;
}

bool Localizer::GetLocalizedDate(char16_t* buffer, size_t capacity)
{
    const std::u16string pattern = TheTexts().Get()->date;
    return CopyTo(buffer, capacity, FormatTime(pattern, Plat::Time::TimeNow()));
}

bool Localizer::GetLocalizedTime(char16_t* buffer, size_t capacity)
{
    const std::u16string pattern = TheTexts().Get()->time;
    return CopyTo(buffer, capacity, FormatTime(pattern, Plat::Time::TimeNow()));
}

std::u16string Localizer::String2LocString(std::string_view utf8)
{
    return Fault::ToWide(utf8);
}

std::string Localizer::LocString2String(std::u16string_view text)
{
    return Fault::ToNarrow(text);
}

bool Localizer::CompareEqual(std::u16string_view a, std::u16string_view b)
{
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](char16_t one, char16_t other) {
        return ToSmallLetter(one) == ToSmallLetter(other);
    });
}

bool Localizer::CompareEqual(std::u16string_view a, std::string_view utf8)
{
    return CompareEqual(a, Fault::ToWide(utf8));
}
