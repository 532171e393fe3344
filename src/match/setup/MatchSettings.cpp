#include "match/setup/MatchSettings.h"

#include <algorithm>
#include <charconv>

namespace
{
/// The words of a settings text, one after the other. Behind the last one all reads leave their value alone.
class SettingsWords
{
public:
    explicit SettingsWords(std::string_view text)
    {
        constexpr std::string_view blanks = " \t\n\v\f\r";
        for (size_t at = text.find_first_not_of(blanks); at != text.npos;)
        {
            const size_t end = text.find_first_of(blanks, at);
            mWords.push_back(text.substr(at, end - at));
            at = text.find_first_not_of(blanks, end);
        }
    }

    bool IsDamaged() const { return mIsDamaged; }

    template<class Number> void Read(Number& value)
    {
        if (mNext < mWords.size())
        {
            const std::string_view word = mWords[mNext++];
            const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value);
            mIsDamaged = mIsDamaged || error != std::errc() || end != word.data() + word.size();
        }
    }
    void Read(std::string& word) { word = mWords[mNext++]; }
    void Read(MatchSettings::Option& option)
    {
        Read(option.key);
        Read(option.value);
    }

    template<class T> void ReadList(std::vector<T>& list, size_t wordsEach)
    {
        uint32_t count = 0;
        Read(count);
        mIsDamaged = mIsDamaged || count > (mWords.size() - mNext) / wordsEach;
        list.assign(mIsDamaged ? 0 : count, T());
        for (T& element : list)
        {
            Read(element);
        }
    }

private:
    std::vector<std::string_view> mWords;
    size_t mNext = 0;
    bool mIsDamaged = false;
};
}

std::string MatchSettings::ToString() const
{
    std::string text;
    const auto add = [&text](auto number) { text.append(std::to_string(number)).push_back(' '); };
    add(winCondition);
    add(atmosphere);
    add(options.size());
    for (const Option& option : options)
    {
        add(option.key);
        add(option.value);
    }
    add(mapSize);
    add(category);
    add(strings.size());
    for (const std::string& word : strings)
    {
        text.append(word).push_back(' ');
    }
    add(fixedSlots.size());
    std::for_each(fixedSlots.begin(), fixedSlots.end(), add);
    add(int(isDebug));
    return text;
}

bool MatchSettings::FromString(std::string_view text)
{
    MatchSettings read = *this;
    uint32_t flag = isDebug;
    SettingsWords words(text);
    words.Read(read.winCondition);
    words.Read(read.atmosphere);
    words.ReadList(read.options, 2);
    words.Read(read.mapSize);
    words.Read(read.category);
    words.ReadList(read.strings, 1);
    words.ReadList(read.fixedSlots, 1);
    words.Read(flag);
    if (words.IsDamaged() || flag > 1)
    {
        return false;
    }
    read.isDebug = flag == 1;
    *this = std::move(read);
    return true;
}

bool MatchSettings::SetOption(uint32_t key, int32_t value)
{
    const auto found = std::ranges::find(options, key, &Option::key);
    if (found == options.end())
    {
        return false;
    }
    found->value = value;
    return true;
}

int32_t MatchSettings::GetOption(uint32_t key) const
{
    const auto found = std::ranges::find(options, key, &Option::key);
    return found == options.end() ? 0 : found->value;
}
