#include "kits/core/Dictionary.h"

#include "kits/calc/Hash.h"
#include "kits/fault/Fault.h"

#include <atomic>
#include <mutex>
#include <string>

namespace
{
constexpr uint32_t BucketCount = 1 << 16;

// The text lies right behind it, ended by a zero.
struct Name
{
    Name* next;
    uint32_t value;
    uint32_t length;

    const char* Text() const { return reinterpret_cast<const char*>(this + 1); }
    std::string_view View() const { return {Text(), length}; }
};

Name* MakeName(uint32_t value, std::string_view text, Name* next)
{
    void* memory = ::operator new(sizeof(Name) + text.size() + 1);
    char* characters = static_cast<char*>(memory) + sizeof(Name);
    text.copy(characters, text.size());
    characters[text.size()] = 0;
    return new (memory) Name{next, value, uint32_t(text.size())};
}

uint32_t NextValue(uint32_t value)
{
    return value + 1 != 0 ? value + 1 : 1; // 0 means "no name"
}
}

// Names are only ever added, so a reader needs no lock: it walks a list whose head was published complete. A
// text whose value is taken by another text gets the next free one, and is looked for the same way.
struct Dictionary::Data
{
    std::atomic<Name*> buckets[BucketCount] = {};
    std::mutex adding;

    ~Data()
    {
        for (std::atomic<Name*>& bucket : buckets)
        {
            for (Name* name = bucket.load(std::memory_order_relaxed); name;)
            {
                Name* next = name->next;
                ::operator delete(name);
                name = next;
            }
        }
    }

    const Name* Find(uint32_t value) const
    {
        const Name* name = buckets[value % BucketCount].load(std::memory_order_acquire);
        while (name && name->value != value)
        {
            name = name->next;
        }
        return name;
    }

    /// The text's entry, or null and the value that it would get.
    const Name* Find(std::string_view text, uint32_t& value) const
    {
        value = HashLookup2String(text);
        if (value == 0)
        {
            value = 1;
        }
        const Name* name = Find(value);
        while (name && name->View() != text)
        {
            value = NextValue(value);
            name = Find(value);
        }
        return name;
    }
};

Dictionary& Dictionary::Instance()
{
    static Dictionary& instance = *new Dictionary;
    return instance;
}

Dictionary::Dictionary(bool) : mData(std::make_unique<Data>()) {}

Dictionary::~Dictionary() = default;

Dictionary::Key Dictionary::GetKey(std::string_view text)
{
    uint32_t value;
    if (mData->Find(text, value))
    {
        return {value};
    }
    {
        std::lock_guard lock(mData->adding);
        if (mData->Find(text, value)) // another thread was faster
        {
            return {value};
        }
        std::atomic<Name*>& bucket = mData->buckets[value % BucketCount];
        bucket.store(MakeName(value, text, bucket.load(std::memory_order_relaxed)),
                     std::memory_order_release);
    }
    const uint32_t home = HashLookup2String(text);
    if (value != home && home != 0)
    {
        dbWarningfAux(dbChannel("INV"), "The names '%s' and '%s' share a key; the later one was moved.",
                      GetString({home}), text);
    }
    return {value};
}

bool Dictionary::FindKey(std::string_view text, Key& out) const
{
    uint32_t value;
    if (!mData->Find(text, value))
    {
        return false;
    }
    out = {value};
    return true;
}

bool Dictionary::FindKey(uint32_t value, Key& out) const
{
    if (!mData->Find(value))
    {
        return false;
    }
    out = {value};
    return true;
}

const char* Dictionary::GetString(Key key) const
{
    const Name* name = mData->Find(key.value);
    return name ? name->Text() : "";
}

void Dictionary::EditLock() {}

void Dictionary::EditUnlock() {}

namespace dca
{
Key GetKey(std::string_view text)
{
    return {Dictionary::Instance().GetKey(text).value};
}

const char* GetString(Key key)
{
    Dictionary::Key known;
    const Dictionary& names = Dictionary::Instance();
    return names.FindKey(key.value, known) ? names.GetString(known) : nullptr;
}
}
