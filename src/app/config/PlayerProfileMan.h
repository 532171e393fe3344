#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "kits/calc/Observable.h"
#include "kits/script/LuaConfig.h"

class ConfigFile;

/// The player's profile: his name, his settings and progress, and his saved games, which are known as "Save:"
/// while the profile is the current one.
///
/// In the user's folder:
///   playername-UTF16.txt   0xFF 0xFE, then the name in UTF-16
///   playercfg.lua          the settings
///   Savegames/<folder>/    saved games; each mod has a folder
///
/// Files are replaced as a whole, so none is ever half written.
class PlayerProfileMan
{
public:
    static constexpr size_t MaxName = 20; // UTF-16 units

    class Observer : public ast::Observer<Observer>
    {
    public:
        virtual ~Observer() = default;

        /// A profile became the current one.
        virtual bool OnProfileActivated() = 0;
        virtual void OnProfileSaving() = 0;
        virtual void OnProfileReleased() = 0;
    };

    struct Profile
    {
        std::u16string name;
        std::u16string path; // of the settings on the disk
        LuaConfig config;
        int crashFile = 0;   // the settings join crash reports
        bool maySave = true; // not over a file that could neither be read nor set aside
    };

    /// Reads the name that the user's folder holds.
    static void Create();

    /// Releases the current profile without saving it.
    static void Destroy();
    static PlayerProfileMan* Get(); // null outside

    PlayerProfileMan();
    ~PlayerProfileMan();

    void AddObserver(Observer* observer) { mObservers.Attach(observer); }
    void RemoveObserver(Observer* observer) { mObservers.Detach(observer); }

    int GetProfileCount() const { return int(mNames.size()); }
    const std::u16string& GetProfileName(int index) const { return mNames[size_t(index)]; }

    /// Letter case does not count.
    bool IsKnown(std::u16string_view name) const { return FindName(name) >= 0; }

    /// Null when none is.
    Profile* GetCurrent() const { return mCurrent.get(); }

    /// Makes the profile the player's, without selecting it. False for a name that exists, or when it can't
    /// be stored.
    bool CreateProfile(std::u16string_view name);

    /// Saves and leaves the current profile, then enters the named one; an empty name enters none. False for
    /// an unknown name or when the folder for saved games can't be made.
    bool SelectProfile(std::u16string_view name, std::string_view saveFolder);

    /// Gives the current profile another name. False: it keeps the old one.
    bool RenameProfile(std::u16string_view name, std::string_view saveFolder);

    /// Leaves the current profile without saving it.
    void ReleaseProfile();

    /// False, with a trace, when the settings could not be written; the old ones stand.
    bool SaveProfile();

    /// Enters the profile that the configuration remembers.
    void LoadCurrentName(const ConfigFile& file, std::string_view saveFolder);
    void StoreProfileName(ConfigFile& file) const;

    /// What other players see of the rewards that the account's user has earned, as it travels to them. Empty
    /// without a current profile, or while nobody is signed in.
    std::vector<uint8_t> GetRewards();

private:
    int FindName(std::u16string_view name) const;
    bool ActivateProfile(const std::u16string& name, std::string_view saveFolder);
    static std::u16string ReadNameFile();
    static bool WriteNameFile(std::u16string_view name);

    std::vector<std::u16string> mNames;
    std::unique_ptr<Profile> mCurrent;
    ast::Observable<Observer> mObservers;
};
