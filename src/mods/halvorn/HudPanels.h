#pragma once

#include <array>
#include <utility>

#include "kits/panel/Widgets.h"
#include "kits/world/Extensions.h"
#include "mods/halvorn/ScriptLibraries.h"

class Entity;
class Player;

namespace Halvorn
{
class Hud;

/// What stands around the view of the battle: supplies, points, the selection, what can be made, messages,
/// and the question at the end. Texts change only when what they tell does.
class HudPanels
{
public:
    explicit HudPanels(Hud& hud);

    /// The screen is loaded.
    void Open();
    void Close();

    /// player: null when there is none to play for.
    void Update(const Player* player);

    /// Icons keep their shape, and what stands beside the map moves with it.
    void Place(float windowAspect, const MathPrim::Rect2f& map);

    /// All but the world itself.
    void Show(bool isShown);

private:
    /// With their names on the screen; the build buttons bind their own.
    std::array<std::pair<UI::WidgetProxy*, const char*>, 26> GetWidgets();

    /// A squad that the headquarters can make.
    struct BuildButton
    {
        void Bind(Hud& hud, int number);
        void Show(const ProducerExt* producer, float supplies);

        uint8_t index = 0;
        UI::Button button;
        UI::TextLabel name, price, queue;
        UI::ProgressBar progress;
        UI::ArtLabel icon;
        const SquadBag* shown = nullptr;
        int queued = -1;
        int isPayable = -1;
    };

    /// What is selected, as the panel tells it.
    struct Summary
    {
        LocString name;
        const char* icon = ""; // lives as long as the program
        int count = 0;         // of squads
        int health = 0, maxHealth = 0;

        bool operator==(const Summary&) const = default;
    };

    void ShowSupplies(const Player& player);
    void ShowPoints(const Player& player);
    void ShowSelection();
    void ShowGoal();
    void ShowResult();
    LocString DescribeMatch() const;
    Summary Summarise(const std::vector<Entity*>& selected) const;

    Hud& mHud;
    UI::GenericWidget mAll, mSupplies, mPoints, mSelection, mBuild, mGameOver, mGoal;
    UI::ArtLabel mSuppliesIcon, mPointsIcon, mSelectionIcon;
    UI::TextLabel mSuppliesText, mPointsText, mBanner, mSelectionName, mSelectionHealth, mResult, mReason,
        mMatchFacts, mTimeToLeave, mGoalText, mCinematicHint;
    UI::ProgressBar mHealthBar;
    UI::Button mSaveReplay, mLeave, mMenu, mMap;
    std::array<BuildButton, 2> mBuildButtons;

    /// What the widgets say, so that they are told only what has changed.
    struct Shown
    {
        std::pair<int, int> supplies{-1, -1}, points{-1, -1};
        std::u16string banner, cinematicHint;
        Summary selection;
        Direction::Goal goal;
        int timeToLeave = -1;
    };
    Shown mShown;
};
}
