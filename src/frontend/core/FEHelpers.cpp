#include "frontend/core/FEHelpers.h"

#include "app/GameAppData.h"
#include "frontend/core/FrontEndForm.h"

void SetupProductLoadingArt(BackgroundArt& art)
{
    static constexpr std::size_t pictureOfEdition[GameAppData::NoEdition] = {0, 1, 2, 4, 4, 4};
    int& edition = GameAppData::Get()->feBackgroundEdition;
    if (edition < 0 || edition >= GameAppData::NoEdition)
    {
        edition = GameAppData::Get()->random.GetMax(GameAppData::NoEdition);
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
