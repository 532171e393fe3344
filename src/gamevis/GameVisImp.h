#pragma once

#include <cstdint>
#include <memory>

#include "kits/core/SystemConfig.h"
#include "match/GameVis.h"
#include "scene/ScreenFade.h"

class GameView;
class NightFlares;

/// The visuals of a match: camera, scenes, and a visual clock that runs between the newest two frames of the
/// simulation, never ahead of them. After the match, still frames take their place.
class GameVisImp final : public GameVis, private SystemConfig::Callback
{
public:
    explicit GameVisImp(GameObj& match);
    ~GameVisImp() override;

    void Setup(GEWorld& world) override;
    void PreUpdate() override;
    void Update(bool isDrawn, float seconds) override;
    void UpdateAnimators(float simSeconds) override;
    void OnSimulated() override;
    void ReleaseCamera() override;
    CinematicStart PlayCinematic(const char* name, const char* next, bool flag) override;
    bool IsCinematicPlaying() const override;
    bool SkipCinematic() override;
    void SaveCinematics(Chunky& out) override;
    void SaveFades(Chunky& out) override;
    void LoadFades(Chunky& in) override;
    void EnableNightFlares(float unused, float minInterval, float maxInterval) override;
    void DisableNightFlares() override;
    GameView* GetView() override { return mView.get(); }
    ScreenFade* GetScreenFade() override;

private:
    void OnSettingChanged(Dictionary::Key key, uint32_t oldValue, uint32_t newValue) override;
    void MakeView();
    float AdvanceClock(float seconds);
    void SpreadUnseenWork(float seconds);
    float GetNewestTime() const;
    void AddStillFrame();
    void UpdateCamera(float seconds);
    void FollowCurrentCamera();

    GameObj& mMatch;
    GEWorld* mWorld = nullptr;
    std::unique_ptr<GameView> mView;
    ScreenFade mEarlyFade; // saved games are read, and scripts start, before there is a view
    std::unique_ptr<NightFlares> mFlares;
    int mSettings = -1;
    int64_t mCommittedFrame = -1; // of the simulation: the newest that the visuals have taken over
    bool mHasSimulated = false;   // since the last update
    uint32_t mStillFrames = 0;    // that were shown after the match's last one
    float mVisualTime = 0;        // seconds of simulated time, as far as they are shown
};
