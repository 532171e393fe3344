#include "mods/halvorn/Banners.h"

#include <algorithm>

namespace Halvorn
{
namespace
{
// What scripts show is laid out anew for each picture.
constexpr size_t MostLines = 20, LongestLine = 500;
}

void Banners::Show(std::u16string_view text)
{
    text = text.substr(0, LongestLine);
    std::erase_if(mLines, [&](const Line& line) { return line.text == text && line.seconds > 0; });
    const bool isShown = std::any_of(mLines.begin(), mLines.end(), [&](const Line& line) {
        return line.text == text && line.seconds <= 0;
    });
    if (!isShown && !text.empty() && mLines.size() < MostLines)
    {
        mLines.push_back({std::u16string(text), 0});
    }
}

void Banners::Hide(std::u16string_view text)
{
    text = text.substr(0, LongestLine);
    std::erase_if(mLines, [&](const Line& line) { return line.text == text && line.seconds <= 0; });
}

void Banners::ShowNotice(std::u16string_view text)
{
    std::erase_if(mLines, [&](const Line& line) { return line.text == text && line.seconds > 0; });
    if (!text.empty())
    {
        mLines.push_back({std::u16string(text), NoticeSeconds});
    }
}

void Banners::Update(float seconds)
{
    std::erase_if(mLines, [=](const Line& line) { return line.seconds > 0 && line.seconds <= seconds; });
    for (Line& line : mLines)
    {
        line.seconds = std::max(0.0f, line.seconds - seconds);
    }
}

std::u16string Banners::GetText() const
{
    std::u16string text;
    for (const Line& line : mLines)
    {
        text += (text.empty() ? u"" : u"\n") + line.text;
    }
    return text;
}
}
