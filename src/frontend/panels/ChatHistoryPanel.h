#pragma once

#include <memory>
#include <string>
#include <vector>

#include "frontend/core/FrontEndPanel.h"

/// What has been said, in the list "clbChatHistory". It follows its end unless the player has scrolled away.
class ChatHistoryPanel final : public FrontEndPanel
{
public:
    enum LineType : int
    {
        ToEveryone = 0,
        WhisperReceived = 1,
        WhisperSent = 2,
        ToTeam = 3,
        Notice = 4 // shows no name
    };

    void BindWidgets() override;
    void OnActivate(bool isActive) override;

    /// A line of the program itself.
    void AddMessage(const LocString& text);
    void AddChatEntry(const LocString& message, const std::u16string& playerName, LineType type);
    void Clear();

private:
    struct ChatHistoryPanelItem : UI::CustomListBoxItem
    {
        UI::Button name;
        UI::TextLabel message;
    };

    void AddLine(const char* templateName, const LocString& message, const std::u16string& playerName,
                 LineType type);

    /// Gives the height of the row.
    static float LayoutChatEntry(ChatHistoryPanelItem& row, const LocString& message,
                                 const std::u16string& playerName, LineType type);

    UI::CustomListBox mList;
    std::vector<std::unique_ptr<ChatHistoryPanelItem>> mRows;
};
