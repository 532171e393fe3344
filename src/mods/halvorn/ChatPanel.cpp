#include "mods/halvorn/ChatPanel.h"

#include <algorithm>

#include "mods/halvorn/Hud.h"

namespace Halvorn
{
namespace
{
enum Text : int
{
    PlayerLineText = 559111,
    TeamLineText = 5330,
    WhisperReceivedText = 5332,
    WhisperSentText = 5333
};
constexpr int LongestLine = 95; // characters

Text GetLinePattern(const ChatLine& line)
{
    constexpr int playerKind = 0, whisperKind = 3;
    constexpr int teamSubkind = 1, sentSubkind = 3;
    if (line.kind == whisperKind)
    {
        return line.subkind == sentSubkind ? WhisperSentText : WhisperReceivedText;
    }
    return line.kind == playerKind && line.subkind == teamSubkind ? TeamLineText : PlayerLineText;
}
}

void ChatPanel::Open(AppChatInterface* chat)
{
    mBox.Bind(Hud::ScreenName, "chat_box");
    mEntry.Bind(Hud::ScreenName, "chat_entry");
    mEntry.SetMaxCharacters(LongestLine);
    mEntry.BindEditTextComplete([this](UI::EditText*, bool isCancelled, const std::u16string& text) {
        StopWriting(isCancelled, text);
    });
    mChat = chat;
    if (mChat)
    {
        mChat->Attach(this);
    }
}

void ChatPanel::Close()
{
    if (mChat)
    {
        mChat->Detach(this);
    }
    mChat = nullptr;
    mBox.Unbind();
    mEntry.Unbind();
    mLines.clear();
}

void ChatPanel::Update(float seconds)
{
    const size_t before = mLines.size();
    for (Line& line : mLines)
    {
        line.age += seconds;
    }
    if (!mEntry.IsVisible())
    {
        std::erase_if(mLines, [](const Line& line) { return line.age > LineSeconds; });
    }
    if (mLines.size() != before)
    {
        ShowLines();
    }
}

void ChatPanel::StartWriting(bool team)
{
    if (!mChat || !mEntry.IsBound())
    {
        return;
    }
    mIsForTeam = team;
    mEntry.SetText({});
    mEntry.Show();
    mEntry.StartCapturing();
}

void ChatPanel::StopWriting(bool isCancelled, const std::u16string& text)
{
    mEntry.Hide();
    if (!isCancelled && mChat)
    {
        mChat->SendLine(mIsForTeam, text.c_str());
    }
}

void ChatPanel::OnChatMessage(const ChatLine& line, bool isVisible)
{
    if (!isVisible)
    {
        return;
    }
    const int pattern = GetLinePattern(line);
    const LocString text =
        line.name.empty() ? LocString(line.text) : Localizer::FormatText(pattern, line.name, line.text);
    mLines.push_back({text.str(), 0});
    if (mLines.size() > MostLines)
    {
        mLines.pop_front();
    }
    ShowLines();
}

void ChatPanel::ShowLines()
{
    std::u16string all;
    for (const Line& line : mLines)
    {
        all += (all.empty() ? u"" : u"\n") + line.text;
    }
    mBox.SetText(LocString(all));
}
}
