#include <algorithm>
#include <array>
#include <cmath>
#include <stdexcept>

#include "tools/makedata/Commands.h"
#include "tools/makedata/Synth.h"

/// What is heard of a place when nothing happens there. Each layer is a loop of another length, none a
/// multiple of another, so that together they don't repeat within a match.
namespace
{
using namespace Synth;

constexpr float Overlap = 2; // seconds in which a loop's end fades into its beginning

/// Noise whose colour changes, but too slowly for a filter to be set for each sample.
template<class F> Mono Blow(float length, uint32_t seed, F&& hearAt)
{
    Noise noise(seed);
    std::array<Filter, 3> filters;
    int untilChange = 0;
    float gains[3] = {};
    Mono sound = Make(length + Overlap, [&](float t) {
        if (untilChange-- == 0)
        {
            untilChange = 31;
            hearAt(std::fmod(t, length), filters, gains);
        }
        const float white = noise.Next();
        float sum = 0;
        for (size_t i = 0; i < 3; ++i)
        {
            filters[i].Next(white);
            sum += gains[i] * (i == 0 ? filters[i].low : filters[i].band);
        }
        return sum;
    });
    FadeSeam(sound, Overlap);
    return sound;
}

/// Gusts that cross the listener from left to right: the air itself, what it does to grass, and to leaves.
Tape MakeWind()
{
    constexpr float Length = 53;
    Tape tape(Length, true);
    const Drift gusts(Length, 5.5f, 31), flurries(Length, 1.1f, 32), calm(Length, 13, 33),
        trees(Length, 0.35f, 34);
    for (const float side : {-1.0f, 1.0f})
    {
        const auto blow = [&](float t, std::array<Filter, 3>& filters, float* gains) {
            const float then = std::fmod(t + Length - 0.35f * (side + 1), Length);
            const float force =
                0.08f + (0.25f + 0.75f * calm.At(then)) *
                            (0.65f * gusts.At(then) * gusts.At(then) + 0.35f * flurries.At(then));
            filters[0].Set(160 + 420 * force);
            filters[1].Set(700 + 900 * force);
            filters[2].Set(3600 + 1800 * trees.At(then));
            gains[0] = 1.5f * force;
            gains[1] = 0.6f * force * force;
            gains[2] = 0.6f * force * force * (0.4f + 0.6f * trees.At(then));
        };
        tape.Add(Blow(Length, side > 0 ? 35 : 36, blow), 0, 1, side * 0.8f);
    }
    tape.Finish(0.7f);
    return tape;
}

/// A note of a bird: from one pitch to another, with as much roughness as its throat has.
struct Note
{
    float at, length, from, to, gain, rough;
};

Mono Whistle(const Note& note, uint32_t seed)
{
    Noise noise(seed);
    Filter breath;
    breath.Set((note.from + note.to) / 2, 0.5f);
    float phase = 0, jitter = 0;
    return Make(note.length, [&](float t) {
        const float share = t / note.length;
        jitter += 0.02f * (noise.Next() - jitter);
        phase += (std::lerp(note.from, note.to, share) * (1 + note.rough * jitter)) / Rate;
        breath.Next(noise.Next());
        const float loud = note.gain * std::sin(Turn / 2 * std::pow(share, 0.7f));
        return loud * (std::sin(Turn * phase) + 0.25f * std::sin(Turn * 2 * phase) +
                       0.5f * note.rough * breath.band);
    });
}

using Song = std::vector<Note>;

/// Faster and faster down, and a flourish.
Song SingFinch(Noise& chance)
{
    Song song;
    float at = 0, pitch = chance.Next(4700, 5300);
    const int count = 9 + int(chance.Next(0, 5));
    for (int i = 0; i < count; ++i)
    {
        const float length = 0.1f - 0.004f * float(i);
        song.push_back({at, length * 0.75f, pitch, pitch * 0.72f, 0.5f + 0.04f * float(i), 0.3f});
        at += length;
        pitch *= i == count / 2 ? 0.85f : 0.98f;
    }
    song.push_back({at + 0.02f, 0.12f, 3000, 4600, 0.9f, 0.4f});
    song.push_back({at + 0.15f, 0.16f, 4800, 2700, 0.8f, 0.5f});
    return song;
}

/// Two notes in turn, like a small saw.
Song SingTit(Noise& chance)
{
    Song song;
    const float pitch = chance.Next(3700, 4300), pace = chance.Next(0.15f, 0.19f);
    const int count = 3 + int(chance.Next(0, 4));
    for (int i = 0; i < count; ++i)
    {
        const float at = float(i) * 2 * pace;
        song.push_back({at, pace * 0.6f, pitch * 1.32f, pitch * 1.25f, 0.7f, 0.25f});
        song.push_back({at + pace, pace * 0.8f, pitch, pitch * 0.96f, 1, 0.3f});
    }
    return song;
}

/// Slow fluting, never twice the same, that ends in a twitter.
Song SingThrush(Noise& chance)
{
    Song song;
    float at = 0, pitch = chance.Next(1700, 2400);
    const int count = 3 + int(chance.Next(0, 4));
    for (int i = 0; i < count; ++i)
    {
        const float length = chance.Next(0.12f, 0.34f), next = chance.Next(1600, 2900);
        song.push_back({at, length, pitch, std::lerp(pitch, next, 0.4f), 1, 0.15f});
        at += length + chance.Next(0.01f, 0.09f);
        pitch = next;
    }
    for (int i = 0; i < 5; ++i, at += chance.Next(0.05f, 0.08f))
    {
        song.push_back({at, 0.045f, chance.Next(4000, 7000), chance.Next(3500, 6000), 0.3f, 0.8f});
    }
    return song;
}

Song SingSparrow(Noise& chance)
{
    Song song;
    float at = 0;
    for (int i = int(chance.Next(2, 7)); i > 0; --i, at += chance.Next(0.18f, 0.5f))
    {
        song.push_back({at, 0.07f, chance.Next(3200, 3900), chance.Next(2500, 3000), 0.6f, 1.6f});
    }
    return song;
}

/// Each has its tree, and answers the others more often than not.
Tape MakeBirds()
{
    constexpr float Length = 67;
    constexpr struct
    {
        Song (*sing)(Noise&);
        float pan, gain, pause; // seconds between two songs, more or less
    } birds[] = {{SingFinch, -0.7f, 0.35f, 11}, {SingTit, 0.5f, 0.3f, 13},     {SingThrush, 0.15f, 0.45f, 7},
                 {SingFinch, 0.9f, 0.12f, 9},   {SingSparrow, -0.3f, 0.2f, 8}, {SingThrush, -0.9f, 0.14f, 10},
                 {SingTit, -0.1f, 0.1f, 17}};
    Tape tape(Length, true);
    Noise chance(41);
    uint32_t seed = 4100;
    for (const auto& bird : birds)
    {
        for (float at = chance.Next(0, bird.pause); at < Length - 2;
             at += bird.pause * chance.Next(0.3f, 1.8f))
        {
            const float gain = bird.gain * chance.Next(0.6f, 1);
            for (const Note& note : bird.sing(chance))
            {
                tape.Add(Whistle(note, ++seed), at + note.at, gain, bird.pan);
            }
        }
    }
    tape.AddHall(1.3f, 0.5f);
    tape.Finish(0.6f);
    return tape;
}

/// Pulses of a rasp in threes and fours. Some stop for a while.
Tape MakeCrickets()
{
    constexpr float Length = 43;
    Tape tape(Length, true);
    Noise chance(51);
    for (int cricket = 0; cricket < 11; ++cricket)
    {
        const float pitch = chance.Next(3900, 5200), pan = chance.Next(-1, 1),
                    pace = chance.Next(0.34f, 0.62f), near = chance.Next(0.25f, 0.8f);
        const Drift mood(Length, 6, uint32_t(520 + cricket));
        for (float at = chance.Next(0, 1); at < Length; at += pace * chance.Next(0.93f, 1.08f))
        {
            if (mood.At(at) < 0.55f)
            {
                continue;
            }
            Noise noise(uint32_t(at * 1000) + 1);
            Filter wing;
            wing.Set(pitch * chance.Next(0.99f, 1.01f), 0.965f);
            const int pulses = 3 + int(chance.Next(0, 2));
            tape.Add(Make(0.033f * float(pulses) + 0.03f,
                          [&](float t) {
                              const float beat = std::fmod(t, 0.033f);
                              const bool isOn = t < 0.033f * float(pulses);
                              wing.Next(isOn ? noise.Next() * Rise(beat, 0.006f) * Fall(beat - 0.012f, 0.004f)
                                             : 0);
                              return wing.band;
                          }),
                     at, near * chance.Next(0.7f, 1), pan);
        }
    }
    tape.AddHall(0.7f, 0.3f);
    tape.Finish(0.5f);
    return tape;
}

/// Far drops are a hiss, near ones are single ticks on leaves, stones and puddles.
Tape MakeRain()
{
    constexpr float Length = 37;
    Tape tape(Length, true);
    const Drift showers(Length, 4, 61);
    for (const float side : {-1.0f, 1.0f})
    {
        tape.Add(Blow(Length, side > 0 ? 62 : 63,
                      [&](float t, std::array<Filter, 3>& filters, float* gains) {
                          const float force = 0.7f + 0.3f * showers.At(t);
                          filters[0].Set(320);
                          filters[1].Set(1900);
                          filters[2].Set(6200);
                          gains[0] = 0.1f;
                          gains[1] = 0.1f * force;
                          gains[2] = 0.16f * force * force;
                      }),
                 0, 1, side * 0.85f);
    }
    Noise chance(64);
    for (int i = 0; i < int(Length * 160); ++i)
    {
        const float half = chance.Next(0.0006f, 0.003f), size = chance.Next(0, 1);
        Filter drop;
        drop.Set(chance.Next(900, 6500), 0.75f);
        tape.Add(Make(half * 9,
                      [&](float t) {
                          drop.Next(chance.Next() * Fall(t, half));
                          return drop.band;
                      }),
                 chance.Next(0, Length - 0.1f), 0.06f + 0.8f * size * size * size * size, chance.Next(-1, 1));
    }
    tape.Finish(0.7f, 0.2f);
    return tape;
}

/// One of many guns behind the horizon: what is left of its shot is a soft push of air that rolls away.
Mono Rumble(Noise& chance, float length, float pitch)
{
    Noise noise(uint32_t(chance.Next(1, 1e6f)));
    Filter near, far;
    near.Set(pitch * 1.8f, 0.1f);
    const float rise = chance.Next(0.03f, 0.12f), half = length * chance.Next(0.1f, 0.17f);
    const Drift roll(length, 0.4f, uint32_t(chance.Next(1, 1e6f)));
    far.Set(pitch);
    return Make(length, [&](float t) {
        near.Next(noise.Next());
        far.Next(near.low);
        return far.low * Rise(t, rise) * Fall(t, half) * (0.3f + 0.7f * roll.At(t)) *
               (1 - Rise(t - length + 0.5f, 0.5f));
    });
}

/// A front that isn't ours. Long silences, then a battery.
Tape MakeGuns()
{
    constexpr float Length = 113;
    Tape tape(Length, true);
    Noise chance(71);
    for (float at = 5; at < Length - 8; at += chance.Next(6, 21))
    {
        const float pan = chance.Next(-0.9f, 0.9f), gain = chance.Next(0.3f, 1),
                    pitch = chance.Next(120, 260);
        float shot = at;
        for (int i = int(chance.Next(1, 7)); i > 0; --i, shot += chance.Next(0.25f, 1.3f))
        {
            tape.Add(Rumble(chance, 4, pitch * chance.Next(0.9f, 1.1f)), shot, gain * chance.Next(0.5f, 1),
                     pan);
        }
    }
    tape.AddHall(3.5f, 0.3f);
    tape.Finish(0.7f);
    return tape;
}

/// Thunder too far away for its lightning to be seen.
Tape MakeStorm()
{
    constexpr float Length = 97;
    Tape tape(Length, true);
    Noise chance(81);
    for (float at = 7; at < Length - 14; at += chance.Next(13, 27))
    {
        const float pan = chance.Next(-0.8f, 0.8f), gain = chance.Next(0.35f, 1);
        float roll = at, loud = chance.Next(0.4f, 1);
        for (int i = 0; i < 11; ++i, roll += chance.Next(0.15f, 1.1f))
        {
            tape.Add(Rumble(chance, 6, chance.Next(120, 340)), roll, gain * loud,
                     pan + chance.Next(-0.2f, 0.2f));
            loud = i < 3 ? chance.Next(0.6f, 1) : loud * chance.Next(0.6f, 1.1f);
        }
    }
    tape.AddHall(4, 0.4f);
    tape.Finish(0.8f, 0.2f);
    return tape;
}

/// Bubbles: each rings higher while it rises.
Tape MakeWater()
{
    constexpr float Length = 9.3f;
    Tape tape(Length, true);
    const Drift flow(Length, 0.7f, 91);
    tape.Add(Blow(Length, 92,
                  [&](float t, std::array<Filter, 3>& filters, float* gains) {
                      const float force = 0.5f + 0.5f * flow.At(t);
                      filters[0].Set(420);
                      filters[1].Set(900 + 500 * force, 0.2f);
                      filters[2].Set(2900);
                      gains[0] = 0.12f;
                      gains[1] = 0.16f * force;
                      gains[2] = 0.07f * force * force;
                  }),
             0);
    Noise chance(93);
    for (int i = 0; i < int(Length * 55); ++i)
    {
        const float pitch = 350 * std::exp2(chance.Next(0, 2.6f)), half = 9 / pitch,
                    rise = chance.Next(0.1f, 1.2f);
        float phase = 0;
        tape.Add(Make(half * 7,
                      [&](float t) {
                          phase += pitch * (1 + rise * t / (half * 7)) / Rate;
                          return std::sin(Turn * phase) * Fall(t, half) * Rise(t, 0.002f);
                      }),
                 chance.Next(0, Length), 0.3f * std::pow(chance.Next(0, 1), 3.0f));
    }
    tape.Finish(0.6f);
    return tape;
}

constexpr struct
{
    std::string_view name;
    Tape (*make)();
    const char* extension;
    int channels;
} Layers[] = {{"wind", MakeWind, ".ogg", 2},         {"birds", MakeBirds, ".ogg", 2},
              {"crickets", MakeCrickets, ".ogg", 2}, {"rain", MakeRain, ".ogg", 2},
              {"guns", MakeGuns, ".ogg", 2},         {"storm", MakeStorm, ".ogg", 2},
              {"water", MakeWater, ".wav", 1}};
}

void MakeAmbience(Arguments names)
{
    for (const std::string& name : names)
    {
        const auto* layer = std::ranges::find(Layers, name, [](const auto& entry) { return entry.name; });
        if (layer == std::end(Layers))
        {
            throw std::runtime_error("there is no layer \"" + name + "\"");
        }
        layer->make().Save("Data:Sound/wav/" + name + layer->extension, layer->channels);
    }
}
