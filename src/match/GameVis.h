#pragma once

#include <memory>

class Chunky;
class GameObj;
class GameView;
class GEWorld;
class ScreenFade;

/// The visual side of a match, from its start to its end. It turns the 8 frames a second of the simulation
/// into a smooth clock, by which everything visible moves.
///
/// GameVisImp implements it. Without a registered factory a match runs unseen.
class GameVis
{
public:
    virtual ~GameVis() = default;

    /// Makes the views of the world; again when graphics settings have changed.
    virtual void Setup(GEWorld&) = 0;

    /// Once per frame of the application, before anything moves.
    virtual void PreUpdate() = 0;

    /// Once per frame of the application. isDrawn: false while the world isn't shown.
    virtual void Update(bool isDrawn, float seconds) = 0;

    /// After frames were simulated: those who listen to the animators learn how much time that was.
    virtual void UpdateAnimators(float simSeconds) = 0;

    /// Once per frame of the application while the match is played, whether a frame was simulated or not. The
    /// visuals of things take over where these stand now.
    virtual void OnSimulated() = 0;

    /// The camera no longer follows or turns around what a script has tied it to.
    virtual void ReleaseCamera() = 0;

    // Cinematics of the match.

    enum class CinematicStart
    {
        NoVisuals,
        NotLoaded,
        Playing
    };

    /// `next` follows when this one ends; "" for none. Nothing is left of it when the first one isn't loaded.
    /// The HUD may ask for the flag.
    virtual CinematicStart PlayCinematic(const char* name, const char* next, bool flag) = 0;

    /// From the call of PlayCinematic until it and what follows it have ended.
    virtual bool IsCinematicPlaying() const = 0;

    /// False when there was none to skip.
    virtual bool SkipCinematic() = 0;

    // For saved games, each inside its own folder. The cinematics' state waits in the match's data until
    // their load step wants it.

    virtual void SaveCinematics(Chunky&) = 0;
    virtual void SaveFades(Chunky&) = 0;
    virtual void LoadFades(Chunky&) = 0;

    virtual void EnableNightFlares(float unused, float minInterval, float maxInterval) = 0;
    virtual void DisableNightFlares() = 0;

    /// Null until the mission begins, and where nothing is drawn. Changes of settings replace it.
    virtual GameView* GetView() = 0;

    /// Fades and cards. What is set during the load runs from the beginning of the mission on. Null where
    /// nothing is drawn; changes of settings move it.
    virtual ScreenFade* GetScreenFade() = 0;

    using Factory = std::unique_ptr<GameVis> (*)(GameObj&);

    /// Null: matches are unseen.
    static void Register(Factory factory);
    static std::unique_ptr<GameVis> Create(GameObj& match); // never null
};
