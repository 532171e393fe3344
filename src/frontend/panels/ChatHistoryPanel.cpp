#include "frontend/panels/ChatHistoryPanel.h"

#include "frontend/core/UIFrontEnd.h"
#include "frontend/core/dialogs/PlayerMenus.h"

void ChatHistoryPanel::BindWidgets()
{
    BindProxy(mList, "clbChatHistory");
}

void ChatHistoryPanel::OnActivate(bool)
{
    mList.ScrollToEnd();
}

void ChatHistoryPanel::AddMessage(const LocString& text)
{
    AddLine("System Message", text, u"System", Notice);
}

void ChatHistoryPanel::AddChatEntry(const LocString& message, const std::u16string& playerName, LineType type)
{
    AddLine("Chat Entry", message, playerName, type);
}

void ChatHistoryPanel::Clear()
{
    mRows.clear();
    mList.DeleteAllItems();
}

void ChatHistoryPanel::AddLine(const char* templateName, const LocString& message,
                               const std::u16string& playerName, LineType type)
{
    constexpr float near = 0.01f; // screen units
    const bool followsEnd = mList.GetScrollPos() > mList.GetScrollRange().y - near;

    ChatHistoryPanelItem& row = *mRows.emplace_back(std::make_unique<ChatHistoryPanelItem>());
    row.RegisterProxy(row.name, "btnPlayerName");
    row.RegisterProxy(row.message, "txtMessage");
    row.name.BindButtonClicked([this, playerName](UI::Button*) {
        FEHelpers::ShowPlayerPopupMenu(playerName, GetForm()->GetFrontEnd()->GetPlayerActionContext(),
                                       FEHelpers::AllPlayerItems);
    });
    const int item = mList.AddItem(templateName);
    mList.BindCustomItem(item, row);
    mList.SetItemHeight(item, LayoutChatEntry(row, message, playerName, type));
    if (followsEnd)
    {
        mList.ScrollToEnd();
    }
}

float ChatHistoryPanel::LayoutChatEntry(ChatHistoryPanelItem& row, const LocString& message,
                                        const std::u16string& playerName, LineType type)
{
    constexpr float gap = 0.003f; // screen units
    constexpr int noticeText = 556002;
    struct Look
    {
        int nameText;
        UI::PackedColour colour;
    };
    constexpr Look looks[] = {{556000, 0xFFB8D4FF},
                              {556001, 0xFF23A80D},
                              {556006, 0xFFFFCB88},
                              {6136, 0xFFA6E0A6},
                              {0, 0xFFFFFFFF}};
    const Look& look = looks[type];
    row.message.SetTextColour(look.colour);

    UI::Rect2f name = row.name.GetRect();
    name.xmax = name.xmin;
    row.name.SetRect(name);
    row.name.SetAutoSize(true);
    row.message.SetAutoSize(true);
    row.name.SetText(type == Notice ? LocString() : Localizer::FormatText(look.nameText, playerName));
    name = row.name.GetRect();

    UI::Rect2f text = row.message.GetRect();
    text.xmin = name.xmax + gap;
    row.message.SetRect(text);
    row.message.SetText(type == Notice ? Localizer::FormatText(noticeText, message) : message);
    text = row.message.GetRect();
    return std::max(name.ymax - name.ymin, text.ymax - text.ymin);
}
