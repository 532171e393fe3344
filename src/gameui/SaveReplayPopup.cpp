#include "gameui/SaveReplayPopup.h"

#include "gameui/GameUI.h"
#include "match/setup/AppServices.h"

SaveReplayPopup::SaveReplayPopup(GameUI& ui) : NamePopup(ui, "SaveReplayPopup")
{
    SetTexts(Localizer::GetString(60853), Localizer::GetString(43307), Localizer::GetString(43301));
}

void SaveReplayPopup::OnAccepted(const std::u16string& name)
{
    constexpr int title = 6093, text = 6094;
    std::string path;
    if (AppServices::Get().SaveReplay(path, name))
    {
        Close();
    }
    else
    {
        mUI.Tell(Localizer::GetString(title), Localizer::GetString(text));
    }
}
