#include "kits/phrase/LateText.h"

#include <array>
#include <charconv>

#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"

namespace
{
// Around a late text and before each of its arguments. No key types them.
constexpr char16_t TextBegin = 2, TextEnd = 3, ArgumentBegin = 31;

/// Texts may hold others that hold others, and the string may come from anybody's map.
class LateTextReader
{
public:
    explicit LateTextReader(std::u16string_view text) : mText(text) {}

    std::u16string ReadWords(bool isArgument)
    {
        std::u16string words;
        while (mAt < mText.size() && !(isArgument && (IsAt(TextEnd) || IsAt(ArgumentBegin))))
        {
            const char16_t letter = mText[mAt++];
            words += letter == TextBegin ? ReadText() : std::u16string(1, letter);
        }
        return words;
    }

    bool IsWhole() const { return mIsWhole; }

private:
    static constexpr size_t MaxArguments = 4,
                            MaxLetters = 10'000; // of one text with its arguments

    std::u16string ReadText()
    {
        if (mTextsLeft-- <= 0)
        {
            mIsWhole = false;
            mAt = mText.size();
            return {};
        }
        const int id = ReadId();
        std::array<std::u16string, MaxArguments> arguments;
        size_t count = 0;
        for (; IsAt(ArgumentBegin) && count < MaxArguments; ++count)
        {
            ++mAt;
            arguments[count] = ReadWords(true);
        }
        mAt += IsAt(TextEnd);
        if (count == 0)
        {
            return Localizer::GetString(id);
        }
        std::u16string out;
        const auto& [a, b, c, d] = arguments;
        mIsWhole &= count == 1   ? Localizer::VFormatText(out, id, {a})
                    : count == 2 ? Localizer::VFormatText(out, id, {a, b})
                    : count == 3 ? Localizer::VFormatText(out, id, {a, b, c})
                                 : Localizer::VFormatText(out, id, {a, b, c, d});
        if (out.size() > MaxLetters)
        {
            mIsWhole = false;
            out = Fault::WholeChars(std::u16string_view(out).substr(0, MaxLetters));
        }
        return out;
    }

    int ReadId()
    {
        std::string digits;
        for (; mAt < mText.size() && (mText[mAt] == u'-' || (mText[mAt] >= u'0' && mText[mAt] <= u'9'));
             ++mAt)
        {
            digits += char(mText[mAt]);
        }
        int id = 0;
        std::from_chars(digits.data(), digits.data() + digits.size(), id);
        return id;
    }

    bool IsAt(char16_t letter) const { return mAt < mText.size() && mText[mAt] == letter; }

    std::u16string_view mText;
    size_t mAt = 0;
    int mTextsLeft = 100;
    bool mIsWhole = true;
};
}

LocString LateText::Make(int id, Localizer::Args arguments)
{
    std::u16string text = TextBegin + Fault::FormatW(u"%d", id);
    for (const Localizer::Arg& argument : arguments)
    {
        text += ArgumentBegin;
        text += argument.text;
    }
    return text + TextEnd;
}

LocString LateText::Make(const LocString& text)
{
    const int id = text.GetKey() > 0 ? text.GetKey() : FindId(text);
    return id >= 0 && !text.empty() ? Make(id) : text;
}

int LateText::FindId(std::u16string_view keyOrText)
{
    const std::string digits = keyOrText.starts_with(u'$') ? Fault::ToNarrow(keyOrText.substr(1)) : "";
    int id = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), id);
    return error == std::errc() && end == digits.data() + digits.size() && id >= 0 ? id : -1;
}

bool LateText::Read(std::u16string_view text, LocString& out)
{
    if (text.find(TextBegin) == text.npos)
    {
        out = Localizer::ConvertLocIDToString(text);
        return true;
    }
    LateTextReader reader(text);
    out = reader.ReadWords(false);
    return reader.IsWhole();
}
