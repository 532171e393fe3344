#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <vector>

#include "kits/panel/Widgets.h"
#include "net/core/UserId.h"
#include "ui/Editions.h"
#include "ui/players/PlayerWidgets.h"

class FrontEndForm;
class UIFrontEnd;
struct ScenarioDesc;

namespace Net
{
class Event;
struct AdvertisementInfo;
struct NamedUserID;
struct SlotInfo;
struct StationInfo;
}

/// The background images of loading screens and menus. One of them is visible.
using BackgroundArt = std::array<UI::ArtLabel, 5>;

/// Shows the background of this run's edition. The first call chooses the edition.
void SetupProductLoadingArt(BackgroundArt& art, bool allowAmberArt);

/// What several forms of the menus share. What needs the menus does nothing while they aren't loaded.
namespace FEHelpers
{
using Members = std::vector<Net::NamedUserID>; // of a team

// Screens ---------------------------------------------------------------------------------------------------

/// Binds the background images of the form's screen and hides them.
void BindBackgrounds(const FrontEndForm& form, BackgroundArt& art);

/// Sees every event of the network; true: that is what was waited for.
using Waiter = std::function<bool(const Net::Event&)>;

/// The popup stays until all its waiters are content.
void ShowWaitForm(int titleId, int bodyId, Waiter waiter);
bool IsWaitFormShowing();
void HideWaitForm(); // its waiters are dropped
void KeepWaitFormOnTop();

/// Unless the player has turned this tip off.
void ShowScreenTip(const std::string& tipName, const LocString& title, const LocString& text);

/// A box with the one button that closes it. The result is its id.
int ShowMessage(int titleId, int textId);
int ShowMessage(int titleId, const LocString& text);

void SetWidgetsVisible(const char* screen, std::span<const std::string> widgets, bool isVisible);

/// Puts the arrow of a sorted list at the head of a column.
void ShowDropArrow(UI::WidgetProxy& arrow, const UI::WidgetProxy& column, bool isUp);

/// 0 also when neither is.
int FirstVisibleOfTwo(const UI::WidgetProxy& first, const UI::WidgetProxy& second);

void HideRaceSelectionPopup();

/// Switches on the rewards that have been earned, while the medals are among the tabs.
void RefreshAchievementsIfShown();

// Edit fields and lists -------------------------------------------------------------------------------------

/// The field has the keyboard exactly while its tab is shown and no box asks for attention. For every frame.
void UpdateEditCapture(int tab, UI::EditText& field);

void ValidateEditText(UI::EditText& field); // keeps ASCII letters and digits
void KeepHexDigits(UI::EditText& field);

/// Adds a row of the template with "itemText" and "itemIcon"; the result is its index.
int AddIconComboItem(UI::CustomComboBox& combo, const char* itemName, const LocString& text, uint64_t data,
                     bool isIconVisible = false);

/// Adds a row of the template with "raceName" and "raceFlag"; the result is its index.
int AddRaceItem(UI::CustomListBox& list, const LocString& text, const std::string& flagTexture,
                uint64_t data);

// Game modes: the numbers of MatchCategory ------------------------------------------------------------------

struct GameMode
{
    const char* name; // in profiles
    int id;
    uint32_t operation; // ScenarioDesc::operationMapType
    int nameId;
    int tipTitleId, tipTextId; // -1: there are none
};

const GameMode* FindGameMode(int mode); // null when unknown
int GetGameModeNameId(int mode);        // -1 when unknown
void GetGameModeTextIds(int mode, int& titleId, int& textId);
const char* GetGameModeName(int mode);   // "" when unknown
uint32_t GetGameModeOperation(int mode); // 0 when unknown

/// The first mode that is played on maps of this operation.
int LookupRaceValue(uint32_t operation);

/// The item's data is the mode.
void AddGameModeItem(int mode, UI::CustomComboBox& combo, const char* itemName);

/// Replaces the items by the modes that can be hosted.
void PopulateGameModes(UI::CustomComboBox& combo);

// Types of matches: the numbers of MatchType ----------------------------------------------------------------

LocString GetMatchTypeName(int matchType);
LocString GetAutomatchTypeName(int matchType); // empty for hosted matches
int MatchTypeToCategory(int matchType);        // none for hosted skirmishes and operations

/// The automatch has a map of this type that is installed here.
bool IsMatchTypeAvailable(int matchType);

/// Appends the available types; an item's data is the type.
void PopulateMatchTypes(UI::CustomComboBox& combo);

// Armies, by their index in the mod's setup: even ones are allied, odd ones of the axis ---------------------

constexpr int NoRace = 255, NoSide = 255;

/// Whether the mode allows the army.
bool IsRaceNameForKey(int mode, std::string_view raceName);

/// The first army of that side that the mode allows; -1 when there is none.
int FindRaceForModeAndSide(int mode, int side);

int RaceToSide(int race);
std::string GetRaceName(int race); // as scripts and replays know it
LocString GetStatText(int side);
LocString GetRaceOrSideText(int race, bool isSideOnly);

// Scenarios -------------------------------------------------------------------------------------------------

/// The scenario that the player last hosted in this mode; the null description when there is none.
ScenarioDesc DoScenarioSelection(int mode);

/// Of the multiplayer scenarios; the null description when it isn't installed.
ScenarioDesc GetScenarioDescByName(std::u16string_view name);
bool ScenarioExists(std::u16string_view name);

void GetScenarioTipTexts(const ScenarioDesc& scenario, LocString& title, LocString& text);

// Texts -----------------------------------------------------------------------------------------------------

/// "%N%" becomes a line break.
void ExpandNewlines(std::u16string& text);

/// Cuts a longer text and appends the mark for cut texts.
void TruncateText(size_t maxLength, std::u16string& text);
std::u16string JoinNames(const Members& members, size_t maxLength);

/// Says whether the player of the seat has changed his army.
LocString GetPlayerTooltipText(bool isLocalUser, const Net::SlotInfo& player, bool isCustomised);

/// How fast a machine runs a match of that many players: by the last matches of this one, or by the time of
/// a frame that another one has told.
LocString FormatPerformanceTooltip(int players, bool useHistory, float frameMilliseconds);
void SetPerformanceMeterTooltip(UI::WidgetProxy& meter, const Net::SlotInfo& slot,
                                const Net::StationInfo& station, const Net::AdvertisementInfo& match);

// Players ---------------------------------------------------------------------------------------------------

/// The relationship icon of the member who is closest to the local user.
void SetTeamRelationshipIcon(const Members& members, UI::WidgetProxy& icon);

bool IsLocalUserInTeam(const Members& members);
std::u16string GetLocalUserName(); // empty when nobody is signed in

// Starting a match ------------------------------------------------------------------------------------------

/// Whether the application's match can start. Otherwise a message box says why not.
bool CheckMatchSetup();
LocString GetSetupErrorText(int reason); // GameInfo::Reason

/// Asks for the start of the application's match. False: the open campaign stood at another mission, and
/// has been moved to this one.
bool LaunchMatch();

/// Makes the saved game the next match and asks for its start. False, and nothing has changed, when it can't
/// be read.
bool LoadSavedGame(const ScenarioDesc* save);
}
