#include "frontend/menus/OptionsMenu.h"

#include "app/GameApp.h"
#include "app/SoundStart.h"
#include "frontend/core/ProfileTable.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/core/dialogs/GenericPromptDialog.h"
#include "kits/draw/Device.h"
#include "kits/host/System.h"
#include "kits/pack/ModInterface.h"

namespace
{
struct SoundPreset
{
    uint32_t quality, frequency, voices;
};
constexpr SoundPreset soundPresets[] = {{4, 44100, 128}, {3, 44100, 64}, {2, 22050, 64}, {1, 22050, 32}};
constexpr uint32_t customSound = 0;

constexpr int useThem = 61151, changeThem = 61152;

std::u16string GetProfileName()
{
    const PlayerProfileMan::Profile* profile = PlayerProfileMan::Get()->GetCurrent();
    return profile ? profile->name : u"";
}

/// In megabytes, rounded up to 16, since the system reports slightly less than is installed.
struct MachineMemory
{
    MachineMemory()
    {
        Plat::System::GetPhysicalMemoryTotal(physical);
        video = sp::Device::Instance() ? uint32_t(sp::Device::Instance()->GetInfo().videoMemoryMB) : 0;
        physical = (physical + 15) / 16 * 16;
        video = (video + 15) / 16 * 16;
    }

    uint32_t physical = 0, video = 0;
};
}

void OptionsMenu::BindWidgets()
{
    constexpr int maxProfileName = 19;
    BindPages();
    BindLists();
    BindSliders();
    BindProxy(mBack, "bttn_back");
    BindProxy(mAccept, "bttn_accept");
    BindProxy(mPerformanceTest, "bttn_performance_test");
    BindProxy(mProfileName, "edit_profile_entry");
    BindProxy(mRename, "bttn_rename_profile_settings");
    BindProxy(mReverbLabel, "lbl_options_audio_environment");
    BindProxy(mAutomatic, "rdo_graphics_auto");
    BindProxy(mCustom, "rdo_graphics_custom");
    BindProxy(mMemory, "progress_memory_used");

    mBack.BindButtonClicked([this](UI::Button*) { OnBackClicked(); });
    mAccept.BindButtonClicked([this](UI::Button*) { OnAcceptClicked(); });
    mPerformanceTest.BindButtonClicked([this](UI::Button*) { OnPerformanceTestClicked(); });
    mRename.BindButtonClicked([this](UI::Button*) { OnRenameClicked(); });
    mAutomatic.BindRadioButtonClickedByUser([this](UI::RadioButton*, bool) { OnGraphicsAutoClicked(); });
    mProfileName.SetMaxCharacters(maxProfileName);
    mProfileName.BindEditTextChanged(
        [this](UI::EditText*, const std::u16string& name, bool) { mRename.SetEnabled(!name.empty()); });
}

void OptionsMenu::BindPages()
{
    static constexpr const char* buttons[] = {"bttn_controls", "bttn_audio", "bttn_video"};
    static constexpr const char* groups[] = {"Controls", "Audio", "Video"};
    for (const Page page : {Controls, Audio, Video})
    {
        BindProxy(mPageButtons[page], buttons[page]);
        BindProxy(mPages[page], groups[page]);
        mPageButtons[page].BindRadioButtonClickedByUser(
            [this, page](UI::RadioButton*, bool) { ShowPage(page); });
    }
}

void OptionsMenu::BindLists()
{
    const auto onChosen = [this](size_t list, void (OptionsMenu::*handler)()) {
        mLists[list]->BindListBoxSelChgdByUser([this, handler](UI::ListBox*, int) { (this->*handler)(); });
    };
    for (size_t list = 0; list < Options::ListCount; ++list)
    {
        const Options::ListInfo& info = GetInfo(Options::List(list));
        BindProxy(mLists[list], info.widget);
        if (info.isOnVideoPage)
        {
            onChosen(list, &OptionsMenu::RefreshGraphicsMode);
        }
    }
    onChosen(Options::SoundQuality, &OptionsMenu::OnSoundQualityChanged);
    onChosen(Options::SoundFrequency, &OptionsMenu::DeriveSoundQuality);
    onChosen(Options::SoundVoices, &OptionsMenu::DeriveSoundQuality);
    onChosen(Options::ShaderQuality, &OptionsMenu::OnShaderQualityChanged);
    onChosen(Options::ModelQuality, &OptionsMenu::OnModelQualityChanged);
}

void OptionsMenu::BindSliders()
{
    for (size_t i = 0; i < Options::SliderCount; ++i)
    {
        const Options::SliderInfo& info = GetInfo(Options::Slider(i));
        mSliders[i].Bind(GetScreenName().c_str(), Fault::Format("slider_bar_%s", info.name).c_str(),
                         Fault::Format("slider_bttn_%s", info.name).c_str());
        if (i < Options::VolumeCount)
        {
            mSliders[i].SetValueHandler([&info](const SliderWidget*, float position) {
                SystemConfig::SetSetting(KeyOf(info.setting), uint32_t(position * info.scale));
            });
        }
    }
    // A slider tells of a position before it has taken it.
    mSliders[Options::ModelDetail].SetValueHandler(
        [this](const SliderWidget*, float) { mHasDetailMoved = true; });
}

void OptionsMenu::OnActivate(UI::Screen*, bool isActive)
{
    if (!isActive)
    {
        mRestart.Unregister();
        return;
    }
    for (size_t i = 0; i < mSavedVolumes.size(); ++i)
    {
        mSavedVolumes[i] = SystemConfig::GetSetting(GetInfo(Options::Slider(i)).setting);
    }
    EnableVideoPage();
    FillLists();
    LoadSettings();
    mRestart.Register();
    ShowProfileName();
    ShowPage(Controls);
}

void OptionsMenu::OnUpdate(UI::Screen*, float, bool, bool)
{
    if (mHasDetailMoved)
    {
        RefreshGraphicsMode();
    }
}

void OptionsMenu::ShowPage(Page page)
{
    for (size_t i = 0; i < PageCount; ++i)
    {
        mPages[i].SetVisible(i == page);
    }
    mPageButtons[page].SetChecked(true);
    if (page == Controls)
    {
        mProfileName.StartCapturing();
    }
}

void OptionsMenu::ShowProfileName()
{
    mProfileName.SetText(GetProfileName());
    mShownProfileName = mProfileName.GetText();
    mProfileName.MoveCaretToEnd();
    mRename.SetEnabled(PlayerProfileMan::Get()->GetCurrent());
}

// Between the widgets and the settings ----------------------------------------------------------------------

std::optional<uint32_t> OptionsMenu::GetValue(Options::List list)
{
    const uint64_t data = mLists[list]->GetItemData(mLists[list]->GetSelectedIndex());
    return data == UI::ListBox::NULLITEMDATA ? std::nullopt : std::optional(uint32_t(data));
}

void OptionsMenu::SetValue(Options::List list, uint32_t value)
{
    const int item = mLists[list]->FindItemData(
        list == Options::AntiAliasing ? ConfigCallback::GetAntiAliasingId(value) : value);
    if (item != UI::ListBox::LBI_Null)
    {
        mLists[list]->SelectItem(item);
    }
}

uint32_t OptionsMenu::GetValue(Options::Slider slider) const
{
    const float value = mSliders[slider].GetValue() * GetInfo(slider).scale; // in doubles, some would lose 1
    return uint32_t(value);
}

void OptionsMenu::SetValue(Options::Slider slider, uint32_t value)
{
    if (value != SystemConfig::NoValue)
    {
        mSliders[slider].SetValue(float(value) / GetInfo(slider).scale);
    }
}

std::optional<DisplayModeChoice> OptionsMenu::GetSelectedDisplayMode()
{
    const std::optional<uint32_t> index = GetValue(Options::Resolution);
    return index ? std::optional(mDisplayModes[*index]) : std::nullopt;
}

void OptionsMenu::FillLists()
{
    const sp::Device* device = sp::Device::Instance();
    for (size_t i = 0; i < Options::ListCount; ++i)
    {
        const Options::ListInfo& info = GetInfo(Options::List(i));
        mLists[i]->DeleteAllItems();
        for (const Options::Item& item : info.items)
        {
            mLists[i]->AddItem((std::string(info.prefix) + item.name).c_str(),
                               Localizer::GetString(item.textId), item.value);
        }
        if (info.isOnVideoPage)
        {
            GateItems(info.list, device ? device->GetInfo().featureLevel : 0);
        }
    }
    FillDisplayModes();
    BuildAntialiasingList();
}

void OptionsMenu::LoadSettings()
{
    for (size_t i = 0; i < Options::ListCount; ++i)
    {
        if (const char* setting = GetInfo(Options::List(i)).setting)
        {
            SetValue(Options::List(i), SystemConfig::GetSetting(setting));
        }
    }
    for (size_t i = 0; i < Options::SliderCount; ++i)
    {
        SetValue(Options::Slider(i), SystemConfig::GetSetting(GetInfo(Options::Slider(i)).setting));
    }
    SetValue(Options::SoundVoices, uint32_t(SoundSettings::GetVoiceCount()));
    const auto current = std::ranges::find_if(mDisplayModes, [](const DisplayModeChoice& mode) {
        return mode.width == SystemConfig::GetSetting("width") &&
               mode.height == SystemConfig::GetSetting("height");
    });
    SetValue(Options::Resolution, uint32_t(current - mDisplayModes.begin()));
    GateReverb();
    OnModelQualityChanged();
    DeriveSoundQuality();
}

/// As one change, so that a restart sees all of it. A list without a selection leaves its setting alone.
void OptionsMenu::ApplySettings()
{
    SaveCurrentProfile();
    std::vector<std::pair<Dictionary::Key, uint32_t>> values;
    for (size_t i = 0; i < Options::SliderCount; ++i)
    {
        values.emplace_back(KeyOf(GetInfo(Options::Slider(i)).setting), GetValue(Options::Slider(i)));
    }
    for (size_t i = 0; i < Options::ListCount; ++i)
    {
        const char* setting = GetInfo(Options::List(i)).setting;
        if (const std::optional<uint32_t> value = GetValue(Options::List(i)); setting && value)
        {
            values.emplace_back(KeyOf(setting), *value);
        }
    }
    if (const std::optional<DisplayModeChoice> mode = GetSelectedDisplayMode())
    {
        values.emplace_back(KeyOf("width"), mode->width);
        values.emplace_back(KeyOf("height"), mode->height);
    }
    mRestart.BeginChange();
    SystemConfig::SetSetting(values);
}

// Sound -----------------------------------------------------------------------------------------------------

/// Reverberation wants a processor of its own.
void OptionsMenu::GateReverb()
{
    constexpr UI::PackedColour grey = 0xFF808080;
    if (Plat::GetPhysicalProcessorCount() <= 1)
    {
        SystemConfig::SetSetting(KeyOf(GetInfo(Options::Reverb).setting), 0);
        mLists[Options::Reverb]->SelectItem(0);
        mReverbLabel.SetTextColour(grey);
        mLists[Options::Reverb].Disable();
    }
}

void OptionsMenu::OnSoundQualityChanged()
{
    for (const SoundPreset& preset : soundPresets)
    {
        if (preset.quality == GetValue(Options::SoundQuality))
        {
            SetValue(Options::SoundFrequency, preset.frequency);
            SetValue(Options::SoundVoices, preset.voices);
        }
    }
}

void OptionsMenu::DeriveSoundQuality()
{
    const SoundPreset* found = std::ranges::find_if(soundPresets, [this](const SoundPreset& preset) {
        return preset.frequency == GetValue(Options::SoundFrequency) &&
               preset.voices == GetValue(Options::SoundVoices);
    });
    SetValue(Options::SoundQuality, found == std::end(soundPresets) ? customSound : found->quality);
}

// Buttons ---------------------------------------------------------------------------------------------------

/// The field shows the name that the profile has then, also when it kept the old one.
void OptionsMenu::OnRenameClicked()
{
    PlayerProfileMan::Get()->RenameProfile(mProfileName.GetText(), ModInterface::i()->ActiveMod()->name);
    ShowProfileName();
}

void OptionsMenu::OnBackClicked()
{
    for (size_t i = 0; i < mSavedVolumes.size(); ++i)
    {
        SystemConfig::SetSetting(KeyOf(GetInfo(Options::Slider(i)).setting), mSavedVolumes[i]);
    }
    GetFrontEnd()->ShowForm("FE_mm_01");
}

void OptionsMenu::Ask(int questionId, int acceptId, int cancelId, void (OptionsMenu::*next)())
{
    GenericPromptDialog& prompt = GetFrontEnd()->GetPromptDialog();
    prompt.ShowWithTexts(Localizer::GetString(questionId), Localizer::GetString(acceptId),
                         Localizer::GetString(cancelId), [this, next, &prompt](bool isAccepted) {
                             prompt.Close();
                             if (isAccepted)
                             {
                                 (this->*next)();
                             }
                         });
}

void OptionsMenu::OnAcceptClicked()
{
    constexpr int notEnoughMemory = 2971, lowerQuality = 2972, mayBeTooMuch = 61150, almostAllMemory = 61155;
    const MachineMemory memory;
    const int textures = ReadGraphicsSelection()[GraphicsSettings::TextureDetail]; // 0 is the richest
    static constexpr uint32_t videoMemoryForTextures[] = {512, 256, 128, 0};
    const bool areTexturesTooRich =
        (textures <= 1 && memory.physical < 768) || memory.video < videoMemoryForTextures[textures];

    const MemoryClass memoryClass = ClassifyMemory();
    if (memoryClass == TooMuch)
    {
        FEHelpers::ShowMessage(notEnoughMemory, lowerQuality);
    }
    else if (memoryClass == Tight || areTexturesTooRich)
    {
        Ask(memoryClass == Tight ? almostAllMemory : mayBeTooMuch, useThem, changeThem,
            &OptionsMenu::OnAcceptConfirmed);
    }
    else
    {
        OnAcceptConfirmed();
    }
}

void OptionsMenu::OnAcceptConfirmed()
{
    constexpr int modelsNeedMore = 61153;
    const MachineMemory memory;
    if (GetValue(Options::ModelQuality) == 1u && (memory.video <= 64 || memory.physical <= 512))
    {
        Ask(modelsNeedMore, useThem, changeThem, &OptionsMenu::OnAcceptReconfirmed);
    }
    else
    {
        OnAcceptReconfirmed();
    }
}

void OptionsMenu::OnAcceptReconfirmed()
{
    constexpr int notSaved = 6190, isDiskFull = 6191;
    if (const std::u16string name = mProfileName.GetText(); !name.empty() && name != mShownProfileName)
    {
        OnRenameClicked();
    }
    GraphicsSettings settings = ReadGraphicsSelection();
    settings.ApplyDefaults(GetHighestLevel());
    SelectGraphicsSettings(settings);
    GraphicsSetup::SetHasSavedSettings(true); // or the restart would choose for the player again
    ApplySettings();
    if (!mRestart.IsDisplayOnTrial() && // with one that shows nothing, the next start would fail as well
        !GameApp::Get()->SaveSettings())
    {
        FEHelpers::ShowMessage(notSaved, isDiskFull);
    }
    if (!mRestart.IsRestartPending())
    {
        GetFrontEnd()->ShowForm("FE_mm_01");
    }
}

/// It measures the settings that are in use, so others are to be accepted first.
void OptionsMenu::OnPerformanceTestClicked()
{
    constexpr int applyFirst = 1704, apply = 701034, notNow = 701037;
    GraphicsSettings stored = GraphicsSettings::ReadCurrent(sp::Device::Instance()->GetInfo());
    int32_t& antiAliasing = stored[GraphicsSettings::AntiAliasing];
    antiAliasing = int32_t(ConfigCallback::GetAntiAliasingId(uint32_t(antiAliasing)));
    const std::optional<DisplayModeChoice> mode = GetSelectedDisplayMode();
    const bool isOtherMode = mode && (mode->width != SystemConfig::GetSetting("width") ||
                                      mode->height != SystemConfig::GetSetting("height"));
    if (isOtherMode || !stored.Equal(ReadGraphicsSelection()))
    {
        Ask(applyFirst, apply, notNow, &OptionsMenu::OnAcceptClicked);
        return;
    }
    GetFrontEnd()->StartPerformanceTest();
}
