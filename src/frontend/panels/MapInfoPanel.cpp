#include "frontend/panels/MapInfoPanel.h"

#include "frontend/core/FEHelpers.h"
#include "kits/vault/FilePath.h"
#include "world/ScenarioDesc.h"

namespace
{
/// Small, medium, large or huge, by the areas at which the last three begin.
int GetSizeTextId(uint64_t area, uint64_t medium, uint64_t large, uint64_t huge)
{
    constexpr int smallText = 61100;
    return smallText + int(area >= medium) + int(area >= large) + int(area >= huge);
}
}

int MapSizeTextId(uint32_t width, uint32_t height)
{
    return GetSizeTextId(uint64_t(width) * height, 320 * 320, 384 * 384, 416 * 416);
}

std::string GetScenarioPicture(const ScenarioDesc& scenario)
{
    const std::string screenshot = scenario.GetScreenshotPath();
    return FilePath::GetFileType(screenshot) == FilePlain
               ? screenshot
               : "DATA:Art/UI/textures/textures_fe/default_skirmish_screenshot.txq";
}

void MapInfoPanel::BindWidgets()
{
    BindProxy(mName, "txtMapName");
    BindProxy(mGameType, "txtGameTypeName");
    BindProxy(mPlayers, "txtMapMaxPlayers");
    BindProxy(mSize, "txtMapSize");
    BindProxy(mInfo, "txtGameInfo");
    BindProxy(mInfoTitle, "txtLblGameInfo");
    BindProxy(mImage, "artMapImage");
}

void MapInfoPanel::SetScenario(const ScenarioDesc& scenario, bool withSlots)
{
    constexpr int noMapText = 555300;
    constexpr uint64_t block = 128 * 128;
    mInfoTitle.Hide();
    mInfo.Hide();
    if (scenario.IsNull())
    {
        mName.SetText(Localizer::GetString(noMapText));
        mGameType.SetText({});
        mPlayers.SetText({});
        mSize.SetText({});
        mImage.SetTexture("");
        mImage.Hide();
        mShownPath.clear();
        return;
    }
    const int categoryText =
        FEHelpers::GetGameModeNameId(FEHelpers::LookupRaceValue(scenario.operationMapType));
    const uint64_t area = uint64_t(scenario.mapSize[0]) * scenario.mapSize[1];
    mName.SetText(scenario.name.text);
    mGameType.SetText(categoryText == -1 ? LocString() : Localizer::GetString(categoryText));
    mPlayers.SetText(Localizer::Number(int64_t(scenario.GetPlayableSlotCount())));
    mSize.SetText(Localizer::GetString(GetSizeTextId(area, 6 * block, 9 * block, 12 * block)));
    mImage.Show();

    // The browser calls this in every frame, and looking for files is slow.
    if (scenario.path != mShownPath || withSlots != mAreSlotsShown)
    {
        const std::string map = scenario.GetMapSlotsPath(withSlots);
        mImage.SetTexture(
            (FilePath::GetFileType(map) == FilePlain ? map : GetScenarioPicture(scenario)).c_str());
        mShownPath = scenario.path;
        mAreSlotsShown = withSlots;
    }
}

void MapInfoPanel::SetGameInfo(const LocString& text)
{
    mInfoTitle.Show();
    mInfo.Show();
    mInfo.SetText(text);
}
