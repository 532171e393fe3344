#include "frontend/core/FEHelpers.h"

#include "app/GameApp.h"
#include "frontend/core/UIFrontEnd.h"
#include "kits/fault/Fault.h"

void SetupProductLoadingArt(BackgroundArt& art)
{
    static constexpr std::size_t pictureOfEdition[GameAppData::NoEdition] = {0, 1, 2, 4, 4, 4};
    int edition = GameAppData::Get()->feBackgroundEdition;
    if (edition < 0 || edition >= GameAppData::NoEdition)
    {
        edition = GameApp::Get()->ChooseFEBackground();
    }
    for (std::size_t i = 0; i < art.size(); ++i)
    {
        art[i].SetVisible(i == pictureOfEdition[edition]);
    }
}

void FEHelpers::BindBackgrounds(const FrontEndForm& form, BackgroundArt& art)
{
    static constexpr const char* names[] = {"bkg_HVN", "bkg_KYV1", "bkg_KYV2", "bkg_HVNKYV1", "bkg_Qen"};
    for (std::size_t i = 0; i < art.size(); ++i)
    {
        art[i].Bind(form.GetScreenName().c_str(), names[i]);
        art[i].Hide();
    }
}

bool FEHelpers::CheckMatchSetup(UIFrontEnd& frontEnd)
{
    const GameInfo& info = GameAppData::Get()->gameInfo;
    std::int32_t reason = 0;
    if (info.Validate(true, reason, false) && info.ValidateWithMod(reason))
    {
        return true;
    }
    frontEnd.ShowStartFailure(reason);
    return false;
}

LocString FEHelpers::GetSetupErrorText(int reason)
{
    constexpr int sentence = 1401, firstReason = 1410, reasonCount = 22, otherReason = 1450;
    const bool isKnown = reason >= 0 && reason < reasonCount;
    return Localizer::FormatText(sentence,
                                 Localizer::GetString(isKnown ? firstReason + reason : otherReason));
}

bool FEHelpers::LoadSavedGame(const ScenarioDesc* save)
{
    if (save && GameApp::Get()->StartSavedGame(*save))
    {
        return true;
    }
    dbTimeStampedTracefAux("FE -- failed to load savegame");
    return false;
}
