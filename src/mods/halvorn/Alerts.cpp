#include "mods/halvorn/Alerts.h"

#include <algorithm>

#include "kits/core/SystemConfig.h"
#include "kits/phrase/Localizer.h"
#include "kits/tone/Tone.h"
#include "kits/world/Extensions.h"
#include "mods/halvorn/Banners.h"

namespace Halvorn
{
enum Alerts::Kind : int
{
    Attacked,
    PointTaken,
    PointLost,
    SquadArrived
};

namespace
{
constexpr float PeaceSeconds = 10; // the same fight is reported once

constexpr struct
{
    int text;
    const char* sound;
    MathPrim::PackedColour colour;
} Reports[] = {{5310, "signals/alarm", 0xFFFF4030},
               {5311, "signals/taken", 0xFF70E060},
               {5312, "signals/alarm", 0xFFFFB030},
               {5313, "signals/ready", 0xFFFFFFFF}};
}

void Alerts::LoadSounds()
{
    for (const auto& report : Reports)
    {
        tonekit::precache(report.sound);
    }
}

void Alerts::Clear()
{
    *this = {};
    HearFight(0); // nor does the next match begin with this one's
}

void Alerts::Update(World& world, const Player& player, Banners& banners, float seconds)
{
    for (Mark& mark : mMarks)
    {
        mark.age += seconds;
    }
    std::erase_if(mMarks, [](const Mark& mark) { return mark.age >= MarkSeconds; });
    mSecondsOfPeace += seconds;
    HearFight(seconds);
    if (mHasLooked && world.GetCurrentFrame() == mFrame)
    {
        return;
    }
    mFrame = world.GetCurrentFrame();
    WatchForces(player, banners);
    WatchPoints(world, player, banners);
    WatchSquads(player, banners);
    mHasLooked = true;
}

/// Sounds can go by the value "Combat": the music of a match does.
void Alerts::HearFight(float seconds)
{
    constexpr float secondsToRise = 4, secondsToFall = 12, secondsBetweenHits = 4;
    const bool isHot = mSecondsOfPeace < secondsBetweenHits;
    const float change = isHot ? seconds / secondsToRise : -seconds / secondsToFall;
    mHeat = std::clamp(mHeat + change, 0.0f, 1.0f);
    tonekit::ControlSource::setGlobal("Combat", mHeat);
}

void Alerts::WatchForces(const Player& player, Banners& banners)
{
    mOldHealths.swap(mHealths);
    mHealths.clear();
    for (const Entity* entity : player.GetEntities())
    {
        mHealths.emplace_back(entity->GetID(), entity->GetHealth());
    }
    std::sort(mHealths.begin(), mHealths.end());

    auto old = mOldHealths.begin();
    for (const auto& [id, health] : mHealths)
    {
        while (old != mOldHealths.end() && old->first < id)
        {
            ++old;
        }
        const bool isHit = old != mOldHealths.end() && old->first == id && health < old->second;
        if (!isHit)
        {
            continue;
        }
        if (mSecondsOfPeace > PeaceSeconds)
        {
            Report(Attacked, World::Current()->FindEntity(id)->GetPosition(), banners);
        }
        mSecondsOfPeace = 0;
    }
}

void Alerts::WatchPoints(World& world, const Player& player, Banners& banners)
{
    size_t count = 0;
    for (const Entity* entity : world.GetEntities())
    {
        if (!CaptureExt::Find(*entity))
        {
            continue;
        }
        const std::pair now(entity->GetID(), entity->GetOwner() ? entity->GetOwner()->GetID() : 0);
        if (count == mOwners.size())
        {
            mOwners.push_back(now);
        }
        const std::pair before = std::exchange(mOwners[count++], now);
        if (!mHasLooked || before.first != now.first || before.second == now.second)
        {
            continue;
        }
        if (now.second == player.GetID())
        {
            Report(PointTaken, entity->GetPosition(), banners);
        }
        else if (before.second == player.GetID() &&
                 (!entity->GetOwner() || world.AreEnemies(&player, entity->GetOwner())))
        {
            Report(PointLost, entity->GetPosition(), banners);
        }
    }
}

void Alerts::WatchSquads(const Player& player, Banners& banners)
{
    for (const Squad* squad : player.GetSquads())
    {
        if (squad->GetID() <= mNewestSquad || squad->Empty())
        {
            continue;
        }
        mNewestSquad = squad->GetID();
        if (mHasLooked)
        {
            Report(SquadArrived, squad->GetEntities().front()->GetPosition(), banners);
        }
    }
}

void Alerts::Report(Kind kind, const Math::Vector3f& place, Banners& banners)
{
    if (SystemConfig::GetSetting("SquadEventCues") == 0)
    {
        return;
    }
    const auto& report = Reports[kind];
    mMarks.push_back({place, report.colour, 0});
    mLatest = place;
    banners.ShowNotice(Localizer::GetString(report.text));
    tonekit::play(report.sound);
}
}
