#include "gameui/OptionsPopup.h"

#include "gameui/GameUI.h"
#include "kits/core/DataFile.h"
#include "kits/core/SystemConfig.h"
#include "kits/fault/Fault.h"
#include "kits/script/LuaConfig.h"
#include "match/setup/AppServices.h"

namespace
{
struct OptionChoice
{
    const char* name;
    int text;
    uint32_t value;
};

constexpr OptionChoice OnOff[] = {{"ON", 2900, 1}, {"OFF", 2901, 0}};
constexpr OptionChoice Densities[] = {
    {"ULTRA", 2902, 3}, {"HIGH", 2903, 2}, {"MED", 2904, 1}, {"LOW", 2905, 0}};
}

struct OptionsPopup::OptionList
{
    const char* setting;
    const char* list;
    const char* prefix; // of the names of its items
    std::span<const OptionChoice> items = OnOff;
};

struct OptionsPopup::OptionSlider
{
    const char* setting;
    const char* bar;
    const char* thumb;
    float scale = 255; // the setting's value at the right end
};

constexpr std::array<OptionsPopup::OptionList, OptionsPopup::ListCount> OptionsPopup::Lists = {{
    {"SquadControl", "drop_squad_control", "SQUAD_CONTROL_"},
    {"StickySelection", "drop_sticky_selection", "STICKY_SELECTION_"},
    {"SquadEventCues", "drop_event_cues", "SQUAD_EVENT_CUES_"},
    {"ShowPaths", "drop_show_paths", "SHOW_PATHS_"},
    {"ShowSubtitles", "drop_show_subtitles", "SHOW_SUBTITLES_"},
    {"PlayerColour", "drop_show_player_colour", "SHOW_PLAYERCOLOUR_"},
    {"EffectsDensity", "drop_effects_density", "EFFECTS_DENSITY_", Densities},
}};

constexpr std::array<OptionsPopup::OptionSlider, OptionsPopup::SliderCount> OptionsPopup::Sliders = {{
    {"MasterVolume", "slider_bar_master_volume", "slider_bttn_master_volume"},
    {"MusicVolume", "slider_bar_music_volume", "slider_bttn_music_volume"},
    {"SpeechVolume", "slider_bar_speech_volume", "slider_bttn_speech_volume"},
    {"SfxVolume", "slider_bar_sfx_volume", "slider_bttn_sfx_volume"},
    {"ScreenGamma", "slider_bar_video_brightness", "slider_bttn_video_brightness", 13},
    {"MouseScroll", "slider_bar_mouse", "slider_bttn_mouse"},
    {"ModelDetail", "slider_bar_model_detail", "slider_bttn_model_detail", 511},
}};

OptionsPopup::OptionsPopup(GameUI& ui)
    : MatchDialog(ui, "pause_options"), mSave(mScreen, "bttn_pause_options_save"),
      mCancel(mScreen, "bttn_pause_options_cancel"), mDefault(mScreen, "bttn_pause_options_default")
{
    FEHelpers::BindEditionLogos(mLogos, mScreen);
    mSave.BindButtonClicked([this](UI::Button*) { Confirm(); });
    mCancel.BindButtonClicked([this](UI::Button*) { Dismiss(); });
    mDefault.BindButtonClicked([this](UI::Button*) { ShowDefaults(); });
    for (size_t i = 0; i < ListCount; ++i)
    {
        mLists[i].Bind(mScreen, Lists[i].list);
    }
    for (size_t i = 0; i < SliderCount; ++i)
    {
        mSliders[i].Bind(mScreen, Sliders[i].bar, Sliders[i].thumb);
    }
    for (size_t i = 0; i < LiveCount; ++i)
    {
        mSliders[i].SetValueHandler([i](const SliderWidget*, float position) {
            SystemConfig::SetSetting(KeyOf(Sliders[i].setting), uint32_t(position * Sliders[i].scale));
        });
    }
}

void OptionsPopup::OnOpened()
{
    for (size_t i = 0; i < LiveCount; ++i)
    {
        mSavedSliders[i] = SystemConfig::GetSetting(Sliders[i].setting);
    }
    FillLists();
    ShowValues([](const char* setting) { return SystemConfig::GetSetting(setting); });
    FEHelpers::ShowEditionBackground(mLogos);
}

void OptionsPopup::FillLists()
{
    for (size_t i = 0; i < ListCount; ++i)
    {
        mLists[i].SetEnabled(true);
        mLists[i]->DeleteAllItems();
        for (const OptionChoice& item : Lists[i].items)
        {
            const std::string name = std::string(Lists[i].prefix) + item.name;
            mLists[i]->AddItem(name.c_str(), Localizer::GetString(item.text), item.value);
        }
    }
}

/// A setting without a value leaves its widget unchanged.
void OptionsPopup::ShowValues(const std::function<uint32_t(const char* setting)>& getValue)
{
    for (size_t i = 0; i < ListCount; ++i)
    {
        const int item = mLists[i]->FindItemData(getValue(Lists[i].setting));
        if (item != UI::TextListBox::LBI_Null)
        {
            mLists[i]->SelectItem(item);
        }
    }
    for (size_t i = 0; i < SliderCount; ++i)
    {
        const uint32_t value = getValue(Sliders[i].setting);
        if (value != SystemConfig::NoValue)
        {
            mSliders[i].SetValue(float(value) / Sliders[i].scale);
        }
    }
}

bool OptionsPopup::Confirm()
{
    AppServices::Get().SaveProfile();
    std::vector<std::pair<Dictionary::Key, uint32_t>> values;
    for (size_t i = 0; i < ListCount; ++i)
    {
        const uint64_t value = mLists[i]->GetItemData(mLists[i]->GetSelectedIndex());
        if (value != UI::TextListBox::NULLITEMDATA)
        {
            values.emplace_back(KeyOf(Lists[i].setting), uint32_t(value));
        }
    }
    for (size_t i = 0; i < SliderCount; ++i)
    {
        // in single precision: otherwise some values become one less each time
        const float value = mSliders[i].GetValue() * Sliders[i].scale;
        values.emplace_back(KeyOf(Sliders[i].setting), uint32_t(value));
    }
    SystemConfig::SetSetting(values);
    mUI.ApplyTeamColours();
    Close();
    if (constexpr int notSaved = 6190, isDiskFull = 6191; !AppServices::Get().SaveSettings())
    {
        mUI.Tell(Localizer::GetString(notSaved), Localizer::GetString(isDiskFull));
    }
    return true;
}

void OptionsPopup::Dismiss()
{
    for (size_t i = 0; i < LiveCount; ++i)
    {
        SystemConfig::SetSetting(KeyOf(Sliders[i].setting), mSavedSliders[i]);
    }
    Close();
}

/// Like the player's own choices, they are stored when he saves.
void OptionsPopup::ShowDefaults()
{
    constexpr const char* file = "DATA:sysconfig.lua";
    DataFile defaults(file);
    if (!defaults.IsLoaded())
    {
        dbTracef("SystemConfig -- Could not load default configuration settings from '%s'.", file);
        return;
    }
    ShowValues([&](const char* setting) {
        uint32_t value = SystemConfig::NoValue;
        LCGetULong(defaults, setting, value);
        return value;
    });
    defaults.TellUnread();
}
