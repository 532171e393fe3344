#include "frontend/lobby/RaceSelectionPopup.h"

#include "frontend/setup/Lobby.h"
#include "kits/fault/Format.h"
#include "kits/pack/SetupInterface.h"
#include "kits/panel/ScreenManager.h"

void RaceSelectionPopup::BindWidgets()
{
    BindProxy(mGroup, "popup_grp");
    BindProxy(mList, "RaceList");
    BindProxy(mTitle, "Popup_Title");
    mList.BindListBoxSelChgdByUser([this](UI::ListBox*, int item) { OnRaceChosen(item); });
}

void RaceSelectionPopup::Show(const Net::SlotInfo& slot)
{
    if (IsActive())
    {
        return;
    }
    mSlot = slot;
    mIdleTimer.Reset();
    Fill();
    UI::ScreenManager::i()->ActivateScreen(Name, 1, false);
    if (mList.GetItemCount() > 0)
    {
        PlaceAtPointer();
    }
}

void RaceSelectionPopup::Close()
{
    UI::ScreenManager::i()->DeactivateScreen(Name);
}

void RaceSelectionPopup::Fill()
{
    mRows.clear();
    mList.DeleteAllItems();
    DLLSetupInterface* mod = Lobby::GetModSetup();
    for (uint32_t race = 0; mod && race < mod->GetRaceCount(); ++race)
    {
        if (mod->GetRaceSide(race) != mSlot.side)
        {
            continue;
        }
        Row& row = *mRows.emplace_back(std::make_unique<Row>());
        row.RegisterProxy(row.name, "RaceName");
        row.RegisterProxy(row.icon, "RaceIcon");
        const int item = mList.AddItem(Fault::Format("raceEntry_%d", race).c_str());
        mList.BindCustomItem(item, row);
        mList.SetItemData(item, mod->GetRaceId(race));
        row.name.SetText(mod->GetRaceText(race));
        row.icon.SetTexture(mod->GetRaceIconTexture(race));
    }
}

void RaceSelectionPopup::PlaceAtPointer()
{
    constexpr float margin = 0.01f; // screen units
    UI::Rect2f list = mList.GetRect(), group = mGroup.GetRect();
    const UI::Rect2f title = mTitle.GetRect();
    list.ymax = list.ymin + float(mList.GetItemCount()) * mList.GetItemHeight(0);
    group.ymax = group.ymin + (title.ymax - title.ymin) + (list.ymax - list.ymin) + margin;
    mList.SetRect(list);
    mGroup.SetRect(group);

    // A little to the left and above, so that the pointer begins inside.
    const UI::Point pointer = GetPointer();
    mGroup.SetPosition(pointer.x - margin, pointer.y - margin);
}

UI::Point RaceSelectionPopup::GetPointer() const
{
    float x = 0, y = 0;
    Plat::Input::GetCursorPos(x, y);
    return GetScreen()->WindowToScreen(x, y);
}

bool RaceSelectionPopup::OnInput(UI::Screen*, const Plat::InputEvent&)
{
    mIdleTimer.Reset();
    return false;
}

void RaceSelectionPopup::OnUpdate(UI::Screen*, float, bool, bool)
{
    constexpr float maxIdleSeconds = 0.3f;

    // A pointer that rests sends nothing, but its owner is still reading.
    const UI::Point pointer = GetPointer();
    const UI::Rect2f group = mGroup.GetRect();
    if (pointer.x >= group.xmin && pointer.x <= group.xmax && pointer.y >= group.ymin &&
        pointer.y <= group.ymax)
    {
        mIdleTimer.Reset();
    }
    if (mIdleTimer.PeekDeltaTime() > maxIdleSeconds)
    {
        Close();
    }
}

void RaceSelectionPopup::OnRaceChosen(int item)
{
    constexpr uint8_t randomArmy = 4, any = Net::SlotPreferences::Any;
    const auto army = uint8_t(mList.GetItemData(item));
    if (army == any || army == randomArmy)
    {
        return;
    }
    if (Lobby::GetMatch().IsHost() && mSlot.type == Net::SlotInfo::Type::Computer)
    {
        Lobby::GetMatch().SetSlot(mSlot.index, mSlot.type, mSlot.team, mSlot.side, army, mSlot.rankLevel);
    }
    else
    {
        Lobby::GetMatch().RequestSlot(mSlot.user, mSlot.index, {any, any, army, {}});
    }
    Close();
}
