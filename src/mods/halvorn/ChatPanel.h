#pragma once

#include <deque>
#include <string>

#include "kits/pack/HostInterfaces.h"
#include "kits/panel/Widgets.h"

namespace Halvorn
{
/// What the players write to each other, and the line to write in. Lines go after a while; while the player
/// writes they all stay.
class ChatPanel : private AppChatInterface::Observer
{
public:
    static constexpr size_t MostLines = 8;
    static constexpr float LineSeconds = 12;

    ~ChatPanel() override { Close(); }

    /// The screen is loaded. chat may be null.
    void Open(AppChatInterface* chat);
    void Close();
    void Update(float seconds);

    /// team: only allies read it.
    void StartWriting(bool team);

private:
    struct Line
    {
        std::u16string text;
        float age;
    };

    void OnChatMessage(const ChatLine& line, bool isVisible) override;
    void StopWriting(bool isCancelled, const std::u16string& text);
    void ShowLines();

    AppChatInterface* mChat = nullptr;
    UI::TextLabel mBox;
    UI::EditText mEntry;
    std::deque<Line> mLines; // the latest last
    bool mIsForTeam = false;
};
}
