#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace Halvorn
{
/// Lines of text in the middle of the screen, the latest last.
class Banners
{
public:
    static constexpr float NoticeSeconds = 5;

    void Show(std::u16string_view text); // until it is hidden; equal texts count once
    void Hide(std::u16string_view text);
    void ShowNotice(std::u16string_view text); // goes by itself
    void Update(float seconds);
    void Clear() { mLines.clear(); }

    std::u16string GetText() const; // lines with line breaks between

private:
    struct Line
    {
        std::u16string text;
        float seconds; // until it goes; 0 = it stays
    };

    std::vector<Line> mLines;
};
}
