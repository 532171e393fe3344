#include "match/GameVis.h"

namespace
{
GameVis::Factory registered = nullptr;

/// For a program that draws no matches.
class NoGameVis final : public GameVis
{
public:
    void Setup(GEWorld&) override {}
    void PreUpdate() override {}
    void Update(bool, float) override {}
    void UpdateAnimators(float) override {}
    void OnSimulated() override {}
    void ReleaseCamera() override {}
    CinematicStart PlayCinematic(const char*, const char*, bool) override
    {
        return CinematicStart::NoVisuals;
    }
    bool IsCinematicPlaying() const override { return false; }
    bool SkipCinematic() override { return false; }
    void SaveCinematics(Chunky&) override {}
    void SaveFades(Chunky&) override {}
    void LoadFades(Chunky&) override {}
    void EnableNightFlares(float, float, float) override {}
    void DisableNightFlares() override {}
    GameView* GetView() override { return nullptr; }
    ScreenFade* GetScreenFade() override { return nullptr; }
};
}

void GameVis::Register(Factory factory)
{
    registered = factory;
}

std::unique_ptr<GameVis> GameVis::Create(GameObj& match)
{
    return registered ? registered(match) : std::make_unique<NoGameVis>();
}
