#include "app/config/PlayerProfileMan.h"

#include <algorithm>

#include "app/config/UserFolders.h"
#include "kits/calc/ByteBuffer.h"
#include "kits/calc/Text.h"
#include "kits/core/ConfigFile.h"
#include "kits/fault/Crash.h"
#include "kits/fault/Fault.h"
#include "kits/host/File.h"
#include "kits/pack/ModInterface.h"
#include "kits/phrase/Localizer.h"
#include "kits/script/LuaRead.h"
#include "kits/vault/FilePath.h"
#include "net/core/NetworkManager.h"
#include "net/features/AccountInterface.h"
#include "net/features/Seating.h"

namespace
{
constexpr const char* profileKey = "PlayerProfile";

std::unique_ptr<PlayerProfileMan>& TheManager()
{
    static std::unique_ptr<PlayerProfileMan> manager;
    return manager;
}

std::u16string GetPath(std::u16string_view file)
{
    return Plat::File::GetPathUserStorage().append(file);
}

/// Never ends inside a character.
std::u16string CutName(std::u16string_view name)
{
    name.remove_prefix(std::min(name.find_first_not_of(u' '), name.size()));
    name = name.substr(0, name.find_last_not_of(u' ') + 1);
    name = name.substr(0, PlayerProfileMan::MaxName);
    if (!name.empty() && name.back() >= 0xD800 && name.back() < 0xDC00)
    {
        name.remove_suffix(1);
    }
    return std::u16string(name);
}
}

void PlayerProfileMan::Create()
{
    TheManager() = std::make_unique<PlayerProfileMan>();
}

void PlayerProfileMan::Destroy()
{
    TheManager().reset();
}

PlayerProfileMan* PlayerProfileMan::Get()
{
    return TheManager().get();
}

PlayerProfileMan::PlayerProfileMan()
{
    if (const std::u16string name = ReadNameFile(); !name.empty())
    {
        mNames.push_back(name);
    }
}

PlayerProfileMan::~PlayerProfileMan()
{
    ReleaseProfile();
}

int PlayerProfileMan::FindName(std::u16string_view name) const
{
    const auto known = std::find_if(mNames.begin(), mNames.end(), [&](const std::u16string& candidate) {
        return Localizer::CompareEqual(candidate, name);
    });
    return known == mNames.end() ? -1 : int(known - mNames.begin());
}

bool PlayerProfileMan::CreateProfile(std::u16string_view name)
{
    const std::u16string shortName = CutName(name);
    if (shortName.empty() || IsKnown(shortName) || !WriteNameFile(shortName))
    {
        return false;
    }
    mNames.push_back(shortName);
    return true;
}

bool PlayerProfileMan::SelectProfile(std::u16string_view name, std::string_view saveFolder)
{
    if (mCurrent)
    {
        mObservers.Notify(&Observer::OnProfileSaving);
        SaveProfile();
        ReleaseProfile();
    }
    if (name.empty())
    {
        return true;
    }
    const int index = FindName(name);
    return index >= 0 && ActivateProfile(std::u16string(mNames[size_t(index)]), saveFolder);
}

bool PlayerProfileMan::ActivateProfile(const std::u16string& name, std::string_view saveFolder)
{
    std::u16string saves;
    Utf8ToWide(saveFolder, saves);
    const bool isPlainName = saves.find_first_of(u"/\\:") == saves.npos && saves != u"..";
    saves = GetPath(u"Savegames/") + saves + u'/';
    if (!isPlainName || !FilePathHDRaw::UnaliasedDirCreate(saves))
    {
        return false;
    }
    FilePath::AddAlias("Save", "Save", 100, FilePathHD::Create(saves, StreamReadWrite, false, false));

    mCurrent = std::make_unique<Profile>();
    mCurrent->name = name;
    mCurrent->path = GetPath(u"playercfg.lua");
    mCurrent->crashFile = dbCrashAddCrashFile(ToUtf8(mCurrent->path));
    if (FilePathHDRaw::UnaliasedFileType(mCurrent->path) == FilePlain)
    {
        const auto file = FilePathHDRaw::UnaliasedFileOpen(mCurrent->path, StreamRead);
        if (!file || !LuaConfigSave::LoadLua(mCurrent->config, *file))
        {
            mCurrent->config.Clear();
            mCurrent->maySave = UserFolders::SetAside(mCurrent->path);
        }
    }
    mObservers.Notify(&Observer::OnProfileActivated);
    dbTimeStampedTracefAux("GAME -- Using player profile %S", name);
    return true;
}

void PlayerProfileMan::ReleaseProfile()
{
    if (!mCurrent)
    {
        return;
    }
    mObservers.Notify(&Observer::OnProfileReleased);
    FilePath::RemoveAlias("Save", "Save");
    dbCrashRemoveCrashFile(mCurrent->crashFile);
    mCurrent.reset();
}

bool PlayerProfileMan::SaveProfile()
{
    if (!mCurrent)
    {
        return false;
    }
    const auto file =
        mCurrent->maySave ? FilePathHDRaw::UnaliasedFileOpen(mCurrent->path, StreamWrite) : nullptr;
    if (file && LuaConfigSave::SaveLua(*file, mCurrent->config) && file->Close())
    {
        return true;
    }
    dbTimeStampedTracefAux("GAME -- Failed to save player profile %S", mCurrent->name);
    return false;
}

bool PlayerProfileMan::RenameProfile(std::u16string_view name, std::string_view saveFolder)
{
    const int index = mCurrent ? FindName(mCurrent->name) : -1;
    const std::u16string newName = CutName(name);
    if (index < 0 || newName.empty() || !WriteNameFile(newName))
    {
        return false;
    }
    SaveProfile();
    ReleaseProfile();
    mNames[size_t(index)] = newName;
    return ActivateProfile(newName, saveFolder);
}

void PlayerProfileMan::LoadCurrentName(const ConfigFile& file, std::string_view saveFolder)
{
    ReleaseProfile();
    std::string text;
    std::u16string name;
    if (file.GetString(profileKey, text) && Utf8ToWide(text, name) && !name.empty() && IsKnown(name))
    {
        SelectProfile(name, saveFolder);
    }
}

void PlayerProfileMan::StoreProfileName(ConfigFile& file) const
{
    file.SetString(profileKey, mCurrent ? ToUtf8(mCurrent->name) : std::string());
}

std::vector<uint8_t> PlayerProfileMan::GetRewards()
{
    const Net::NetworkManager* network = Net::NetworkManager::Get();
    Net::UserInfo user;
    if (!mCurrent || !network || !network->GetAccountInterface()->GetLocalUser(Net::LocalController, user))
    {
        return {};
    }
    std::vector<std::string> rewards, packs;
    if (mCurrent->config.TableExists("Rewards") && mCurrent->config.PushTable("Rewards"))
    {
        LuaReadStringList(mCurrent->config, std::to_string(uint64_t(user.id)), rewards);
        mCurrent->config.PopTable();
    }
    if (const ModInterface* mod = ModInterface::i())
    {
        for (const ScenarioPackEntry& pack : mod->GetScenarioPackList())
        {
            const size_t slash = pack.path.find_last_of(u"/\\");
            packs.push_back(ToUtf8(std::u16string_view(pack.path).substr(slash + 1)));
        }
    }
    for (;; packs.pop_back())
    {
        ByteBuffer payload;
        payload.WriteStringList(rewards) && payload.WriteStringList(packs);
        // A host refuses more, and the packs are only for information.
        if (packs.empty() || payload.GetBytes().size() <= Net::MaxSeatData)
        {
            return payload.GetBytes();
        }
    }
}

std::u16string PlayerProfileMan::ReadNameFile()
{
    uint8_t bytes[2 + 2 * (MaxName + 1)] = {};
    const auto file = FilePathHDRaw::UnaliasedFileOpen(GetPath(u"playername-UTF16.txt"), StreamRead);
    const size_t size = file ? file->Read(bytes, sizeof(bytes)) : 0;
    if (size < 2 || bytes[0] != 0xFF || bytes[1] != 0xFE)
    {
        return {};
    }
    std::u16string name;
    for (size_t at = 2; at + 1 < size && (bytes[at] || bytes[at + 1]); at += 2)
    {
        name += char16_t(bytes[at] | bytes[at + 1] << 8);
    }
    return CutName(name);
}

bool PlayerProfileMan::WriteNameFile(std::u16string_view name)
{
    std::string bytes = "\xFF\xFE";
    for (const char16_t unit : name)
    {
        bytes += char(unit & 0xFF);
        bytes += char(unit >> 8);
    }
    const auto file = FilePathHDRaw::UnaliasedFileOpen(GetPath(u"playername-UTF16.txt"), StreamWrite);
    return file && file->Write(bytes.data(), bytes.size()) == bytes.size() && file->Close();
}
