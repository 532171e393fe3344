#include "gameui/OptionsPopup.h"

#include "gameui/GameUI.h"
#include "kits/core/DataFile.h"
#include "kits/core/SystemConfig.h"
#include "kits/fault/Fault.h"
#include "kits/script/LuaConfig.h"
#include "match/setup/AppServices.h"
#include "ui/OptionTables.h"

namespace
{
struct ListRow
{
    Options::List list;
    const char* widget;
};

struct SliderRow
{
    Options::Slider slider;
    const char* bar;
    const char* thumb;

    bool IsLive() const { return slider < Options::VolumeCount; }
};

constexpr ListRow Lists[] = {
    {Options::SquadControl, "drop_squad_control"},     {Options::StickySelection, "drop_sticky_selection"},
    {Options::SquadEventCues, "drop_event_cues"},      {Options::ShowPaths, "drop_show_paths"},
    {Options::ShowSubtitles, "drop_show_subtitles"},   {Options::PlayerColour, "drop_show_player_colour"},
    {Options::EffectsDensity, "drop_effects_density"},
};

constexpr SliderRow Sliders[] = {
    {Options::MasterVolume, "slider_bar_master_volume", "slider_bttn_master_volume"},
    {Options::MusicVolume, "slider_bar_music_volume", "slider_bttn_music_volume"},
    {Options::SpeechVolume, "slider_bar_speech_volume", "slider_bttn_speech_volume"},
    {Options::SfxVolume, "slider_bar_sfx_volume", "slider_bttn_sfx_volume"},
    {Options::Brightness, "slider_bar_video_brightness", "slider_bttn_video_brightness"},
    {Options::MouseScroll, "slider_bar_mouse", "slider_bttn_mouse"},
    {Options::ModelDetail, "slider_bar_model_detail", "slider_bttn_model_detail"},
};
}

OptionsPopup::OptionsPopup(GameUI& ui)
    : MatchDialog(ui, "pause_options"), mSave(mScreen, "bttn_pause_options_save"),
      mCancel(mScreen, "bttn_pause_options_cancel"), mDefault(mScreen, "bttn_pause_options_default")
{
    static_assert(std::size(Lists) == ListCount && std::size(Sliders) == SliderCount);
    FEHelpers::BindEditionLogos(mLogos, mScreen);
    mSave.BindButtonClicked([this](UI::Button*) { Confirm(); });
    mCancel.BindButtonClicked([this](UI::Button*) { Dismiss(); });
    mDefault.BindButtonClicked([this](UI::Button*) { ShowDefaults(); });
    for (size_t i = 0; i < ListCount; ++i)
    {
        mLists[i].Bind(mScreen, Lists[i].widget);
    }
    for (size_t i = 0; i < SliderCount; ++i)
    {
        mSliders[i].Bind(mScreen, Sliders[i].bar, Sliders[i].thumb);
        if (Sliders[i].IsLive())
        {
            mSliders[i].SetValueHandler(
                [&info = GetInfo(Sliders[i].slider)](const SliderWidget*, float position) {
                    SystemConfig::SetSetting(KeyOf(info.setting), uint32_t(position * info.scale));
                });
        }
    }
}

void OptionsPopup::OnOpened()
{
    for (size_t i = 0; i < SliderCount; ++i)
    {
        mSavedSliders[i] = SystemConfig::GetSetting(GetInfo(Sliders[i].slider).setting);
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
        const Options::ListInfo& info = GetInfo(Lists[i].list);
        for (const Options::Item& item : info.items)
        {
            const std::string name = std::string(info.prefix) + item.name;
            mLists[i]->AddItem(name.c_str(), Localizer::GetString(item.textId), item.value);
        }
    }
}

/// A setting without a value leaves its widget unchanged.
void OptionsPopup::ShowValues(const std::function<uint32_t(const char* setting)>& getValue)
{
    for (size_t i = 0; i < ListCount; ++i)
    {
        const int item = mLists[i]->FindItemData(getValue(GetInfo(Lists[i].list).setting));
        if (item != UI::TextListBox::LBI_Null)
        {
            mLists[i]->SelectItem(item);
        }
    }
    for (size_t i = 0; i < SliderCount; ++i)
    {
        const Options::SliderInfo& info = GetInfo(Sliders[i].slider);
        const uint32_t value = getValue(info.setting);
        if (value != SystemConfig::NoValue)
        {
            mSliders[i].SetValue(float(value) / info.scale);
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
            values.emplace_back(KeyOf(GetInfo(Lists[i].list).setting), uint32_t(value));
        }
    }
    for (size_t i = 0; i < SliderCount; ++i)
    {
        const Options::SliderInfo& info = GetInfo(Sliders[i].slider);
        // in single precision: otherwise some values become one less each time
        const float value = mSliders[i].GetValue() * info.scale;
        values.emplace_back(KeyOf(info.setting), uint32_t(value));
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
    for (size_t i = 0; i < SliderCount; ++i)
    {
        if (Sliders[i].IsLive())
        {
            SystemConfig::SetSetting(KeyOf(GetInfo(Sliders[i].slider).setting), mSavedSliders[i]);
        }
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
