#include "kits/fault/Fault.h"
#include "kits/tone/Patch.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"
#include "tools/makedata/Commands.h"
#include "tools/makedata/Synth.h"

namespace
{
using namespace Synth;

constexpr const char* WaveFolder = "Data:Sound/wav/";

void Save(const char* name, const Mono& sound, float peak, float warmth = 0, float hall = 0)
{
    Tape tape(float(sound.size()) / Rate, false);
    tape.Add(sound, 0);
    if (hall > 0)
    {
        tape.AddHall(hall, 0.5f);
    }
    tape.Finish(peak, warmth);
    tape.Save(WaveFolder + std::string(name) + ".wav", 1);
}

/// Powder: a crack, a breath of hot gas that grows duller, a push of air, and what the landscape answers.
struct Explosion
{
    float length;
    float crack;            // loudness
    float brightest, dull;  // Hz, of the gas at first and at last
    float gas, push, echo;  // seconds in which they fall to half
    float pushFrom, pushTo; // Hz
    float echoGain;
};

Mono Explode(const Explosion& e, std::uint32_t seed)
{
    Noise noise(seed);
    Filter crack, gas, echo;
    crack.Set(2800, 0.1f);
    echo.Set(e.dull * 1.5f, 0.2f);
    const float flutter = noise.Next(7, 11);
    float phase = 0;
    return Make(e.length, [&](float t) {
        const float white = noise.Next();
        crack.Next(white);
        gas.Set(e.dull + (e.brightest - e.dull) * Fall(t, e.gas * 0.6f), 0.15f);
        gas.Next(white);
        echo.Next(noise.Next());
        phase += (e.pushTo + (e.pushFrom - e.pushTo) * Fall(t, e.push * 0.25f)) / Rate;
        const float answer =
            Rise(t - 0.05f, 0.12f) * Fall(t - 0.05f, e.echo) * (0.75f + 0.25f * std::sin(Turn * flutter * t));
        return e.crack * crack.high * Fall(t, 0.006f) + 1.6f * gas.low * Fall(t, e.gas) +
               1.3f * std::sin(Turn * phase) * Fall(t, e.push) + e.echoGain * echo.low * answer;
    });
}

void MakeWeapons()
{
    const Explosion rifle{0.9f, 1.6f, 7000, 450, 0.028f, 0.035f, 0.12f, 210, 60, 0.5f};
    Explosion other = rifle;
    other.brightest = 6000;
    other.echo = 0.15f;
    Save("shot1", Explode(rifle, 11), 0.8f, 1.5f);
    Save("shot2", Explode(other, 12), 0.8f, 1.5f);
    Save("cannon", Explode({2.4f, 1.2f, 4200, 160, 0.09f, 0.16f, 0.42f, 150, 34, 1.4f}, 13), 0.95f, 2);

    Mono blast = Explode({3.4f, 0.7f, 5200, 110, 0.2f, 0.24f, 0.6f, 95, 27, 2}, 14);
    Noise noise(15);
    for (int i = 0; i < 90; ++i) // earth and splinters come down
    {
        const float at = 0.15f + 2.2f * std::pow(noise.Next(0, 1), 1.6f), half = noise.Next(0.002f, 0.012f);
        const float gain = 0.5f * Fall(at, 0.6f) * noise.Next(0.3f, 1);
        Filter grain;
        grain.Set(noise.Next(700, 4500), 0.5f);
        const auto start = std::size_t(at * Rate);
        for (std::size_t k = 0; k < std::size_t(half * 8 * Rate) && start + k < blast.size(); ++k)
        {
            grain.Next(noise.Next());
            blast[start + k] += gain * grain.band * Fall(float(k) / Rate, half);
        }
    }
    Save("blast", blast, 0.95f, 1.8f);
}

/// One flash is heard several times: from its near end, from its far one, and from the clouds.
void MakeThunder()
{
    Tape thunder(7, false);
    const std::pair<float, float> claps[] = {
        {0, 1}, {0.35f, 0.55f}, {0.9f, 0.8f}, {1.9f, 0.45f}, {2.8f, 0.3f}};
    std::uint32_t seed = 60;
    for (const auto& [at, gain] : claps)
    {
        const float brightest = 300 + 2200 * gain * gain;
        thunder.Add(Explode({4, 0.1f, brightest, 260, 0.5f, 0.2f, 0.9f, 95, 40, 4}, ++seed), at, gain);
    }
    thunder.AddHall(3, 0.5f);
    thunder.Finish(0.9f, 1.5f);
    thunder.Save(WaveFolder + std::string("thunder.wav"), 1);
}

/// A thing that is struck: a few tones that die away, the higher ones sooner, and a burst of noise.
struct Knock
{
    const char* name;
    float pitch, ring;             // Hz of the lowest tone; seconds in which it falls to half
    float overtones;               // how loud each is against the one below
    float noise, noisePitch, fade; // loudness, Hz, seconds
};

void MakeImpacts()
{
    constexpr Knock knocks[] = {{"metal", 190, 0.085f, 0.85f, 0.8f, 3200, 0.008f},
                                {"wood", 150, 0.022f, 0.7f, 1.4f, 1300, 0.012f},
                                {"stone", 420, 0.007f, 0.8f, 2.4f, 2600, 0.02f},
                                {"flesh", 75, 0.03f, 0.25f, 1.5f, 500, 0.025f},
                                {"earth", 52, 0.045f, 0.2f, 1.8f, 260, 0.05f}};
    constexpr float steps[] = {1, 1.59f, 2.3f, 3.41f, 5.4f, 7.3f}; // no harmony: plates and boxes have none
    std::uint32_t seed = 50;
    for (const Knock& knock : knocks)
    {
        for (const char* take : {"1", "2"})
        {
            Noise noise(++seed);
            Filter burst;
            burst.Set(knock.noisePitch, 0.25f);
            const float pitch = knock.pitch * noise.Next(0.88f, 1.12f);
            const Mono sound = Make(0.55f, [&](float t) {
                burst.Next(noise.Next());
                float value = knock.noise * burst.band * Fall(t, knock.fade), loudness = 1;
                for (const float step : steps)
                {
                    value +=
                        loudness * std::sin(Turn * pitch * step * t) * Fall(t, knock.ring / std::sqrt(step));
                    loudness *= knock.overtones;
                }
                return value;
            });
            Save((std::string(knock.name) + take).c_str(), sound, 0.85f, 0.8f);
        }
    }
}

/// Heel, then sole on gravel.
Mono Step(std::uint32_t seed)
{
    Noise noise(seed);
    Filter earth, gravel;
    earth.Set(noise.Next(320, 420), 0.2f);
    const float sole = noise.Next(0.055f, 0.08f), weight = noise.Next(70, 85);
    float grain = 0;
    return Make(0.3f, [&](float t) {
        if (noise.Next() > 0.985f)
        {
            grain = noise.Next(0.3f, 1);
            gravel.Set(noise.Next(1500, 4200), 0.45f);
        }
        grain *= 0.992f;
        const float white = noise.Next();
        earth.Next(white);
        gravel.Next(white * grain);
        return std::sin(Turn * weight * t) * Fall(t, 0.014f) + 1.5f * earth.low * Fall(t, 0.016f) +
               gravel.band * (0.5f * Fall(t, 0.02f) + 0.9f * Rise(t - sole, 0.012f) * Fall(t - sole, 0.03f));
    });
}

/// Twelve cylinders, a gearbox and the tracks. 2 seconds hold whole turns of everything.
void MakeEngine()
{
    Tape tape(2, true);
    Noise noise(21);
    std::array<float, 12> cylinders;
    for (float& strength : cylinders)
    {
        strength = noise.Next(0.75f, 1.1f);
    }
    constexpr int Firings = 72;
    for (int i = 0; i < Firings; ++i)
    {
        Filter exhaust;
        exhaust.Set(650, 0.2f);
        const Mono firing = Make(0.12f, [&](float t) {
            exhaust.Next(noise.Next());
            return std::sin(Turn * 54 * t) * Fall(t, 0.02f) +
                   0.5f * std::sin(Turn * 131 * t) * Fall(t, 0.011f) + 0.9f * exhaust.low * Fall(t, 0.008f);
        });
        tape.Add(firing, float(i) * 2 / Firings, cylinders[std::size_t(i % 12)]);
    }
    tape.Add(Make(2,
                  [](float t) {
                      const float load = 1 + 0.3f * std::sin(Turn * t * 3);
                      return load * (std::sin(Turn * 288 * t) + 0.5f * std::sin(Turn * 432 * t) +
                                     0.25f * std::sin(Turn * 1152 * t));
                  }),
             0, 0.06f);
    constexpr int Links = 22;
    for (int i = 0; i < Links; ++i)
    {
        const float ring = noise.Next(1700, 2600);
        const Mono link = Make(0.08f, [&](float t) {
            return (std::sin(Turn * ring * t) + 0.6f * std::sin(Turn * ring * 1.47f * t) + noise.Next()) *
                   Fall(t, 0.006f);
        });
        tape.Add(link, float(i) * 2 / Links, noise.Next(0.04f, 0.1f));
    }
    tape.Finish(0.7f, 0.8f);
    tape.Save(WaveFolder + std::string("engine.wav"), 1);
}

void MakeWind()
{
    constexpr float Length = 8;
    Tape tape(Length, true);
    for (const float side : {-1.0f, 1.0f})
    {
        Noise noise(side > 0 ? 31 : 32);
        const Mono air = Make(Length, [&](float) { return noise.Next(); });
        Filter gust, whistle;
        const auto blow = [&](float t) {
            const float slow = std::sin(Turn * t / Length + side * 0.4f),
                        quick = std::sin(Turn * 3 * t / Length);
            gust.Set(420 + 190 * slow + 90 * quick, 0.35f);
            whistle.Set(930 + 160 * slow - 70 * quick, 0.93f);
            const float white = air[std::min(std::size_t(t * Rate), air.size() - 1)];
            gust.Next(white);
            whistle.Next(white);
            return gust.low * (0.6f + 0.25f * slow + 0.15f * quick) + 0.035f * whistle.band * (1 + slow);
        };
        Make(Length, blow); // once for nothing: then the filters stand at the end as at the beginning
        tape.Add(Make(Length, blow), 0, 1, side);
    }
    tape.Finish(0.6f);
    tape.Save(WaveFolder + std::string("wind.wav"), 2);
}

void MakeSignals()
{
    Noise noise(41);
    Save("click",
         Make(0.06f,
              [&](float t) {
                  return std::sin(Turn * (1500 * t + 6 * (1 - Fall(t, 0.002f)))) * Fall(t, 0.005f) +
                         0.4f * noise.Next() * Fall(t, 0.0012f);
              }),
         0.5f);
    Save("tick",
         Make(0.2f,
              [](float t) {
                  return (std::sin(Turn * 1180 * t) + 0.5f * std::sin(Turn * 2870 * t)) * Fall(t, 0.014f) *
                         Rise(t, 0.0008f);
              }),
         0.6f, 0, 0.3f);

    Tape chime(1.8f, false), horn(2.6f, false), tone(1, true);
    chime.Add(RingBell(GetPitch("D5"), 0.16f), 0, 0.8f);
    chime.Add(RingBell(GetPitch("A5"), 0.2f), 0.13f);
    chime.AddHall(0.9f, 0.4f);
    chime.Finish(0.6f);
    chime.Save(WaveFolder + std::string("chime.wav"), 1);

    const std::pair<float, const char*> call[] = {{0, "G3"}, {0.3f, "G3"}, {0.45f, "C4"}};
    for (const auto& [at, note] : call)
    {
        const float length = at > 0.4f ? 1.3f : at > 0 ? 0.12f : 0.26f;
        for (const float octave : {1.0f, 0.5f})
        {
            horn.Add(PlayHorn(GetPitch(note) * octave, length, 1, 42), at);
        }
        horn.Add(PlayHorn(GetPitch(note) * 1.5f, length, 0.8f, 43), at, 0.5f);
    }
    horn.AddHall(1.6f, 0.5f);
    horn.Finish(0.8f, 0.5f);
    horn.Save(WaveFolder + std::string("horn.wav"), 1);

    tone.Add(Make(1, [](float t) { return std::sin(Turn * 440 * t); }), 0);
    tone.Finish(0.5f);
    tone.Save(WaveFolder + std::string("440hz.wav"), 1);
}

/// "A4:2 F4:1": notes and their lengths in beats.
template<class F> void ReadMelody(std::string_view text, F&& play)
{
    float beat = 0;
    while (!text.empty())
    {
        const std::string_view word = text.substr(0, text.find(' '));
        const std::size_t colon = word.find(':');
        const float length = std::strtof(std::string(word.substr(colon + 1)).c_str(), nullptr);
        if (word[0] != '-')
        {
            play(word.substr(0, colon), beat, length);
        }
        beat += length;
        text.remove_prefix(std::min(text.size(), word.size() + 1));
    }
}

struct Chord
{
    float beats;
    const char* bass;
    std::array<const char*, 3> notes;
};

/// The main menu: a slow farewell in D minor, strings, harp and a single horn. 8 bars at 64 beats a minute.
void MakeMenuMusic()
{
    constexpr float Beat = 60.0f / 64;
    const Chord chords[] = {
        {4, "D2", {"A3", "D4", "F4"}},   {4, "Bb1", {"Bb3", "D4", "F4"}}, {4, "F2", {"A3", "C4", "F4"}},
        {4, "C2", {"G3", "C4", "E4"}},   {4, "G2", {"G3", "Bb3", "D4"}},  {4, "F2", {"A3", "D4", "F4"}},
        {4, "Bb1", {"Bb3", "D4", "F4"}}, {2, "A1", {"A3", "D4", "E4"}},   {2, "A1", {"A3", "C#4", "E4"}},
    };
    Tape music(32 * Beat, true);
    std::uint32_t seed = 100;
    float beat = 0;
    for (const Chord& chord : chords)
    {
        const float at = beat * Beat, length = chord.beats * Beat;
        music.Add(PlayStrings(GetPitch(chord.bass) * 2, length, 0.5f, ++seed), at, 0.45f, 0.35f);
        music.Add(PlayBass(GetPitch(chord.bass), length), at, 0.4f, 0.2f);
        for (std::size_t i = 0; i < 3; ++i)
        {
            const float pan = -0.6f + 0.5f * float(i);
            music.Add(PlayStrings(GetPitch(chord.notes[i]), length, 0.8f, ++seed), at, 0.34f, pan);
        }
        for (int i = 0; i < int(chord.beats * 2); ++i)
        {
            constexpr std::size_t figure[] = {0, 1, 2, 1};
            const float octave = i % 8 >= 4 ? 2 : 1;
            music.Add(PlayHarp(GetPitch(chord.notes[figure[i % 4]]) * octave, ++seed),
                      at + float(i) * Beat / 2, i % 4 ? 0.35f : 0.5f, 0.5f - 0.12f * float(i % 8));
        }
        beat += chord.beats;
    }
    ReadMelody("A4:2 F4:1 G4:1 F4:3 D4:1 C4:1 F4:1 A4:2 G4:3 E4:1 "
               "Bb4:2 A4:1 G4:1 A4:2.5 F4:0.5 D4:1 F4:1 G4:1 F4:1 D4:1 E4:3.5 -:0.5",
               [&](std::string_view note, float start, float length) {
                   music.Add(PlayHorn(GetPitch(note), length * Beat * 0.97f, 0.45f, ++seed), start * Beat,
                             0.42f, -0.15f);
               });
    for (int bar = 0; bar < 8; ++bar)
    {
        const float at = float(bar) * 4 * Beat;
        music.Add(BeatKettledrum(GetPitch(bar == 7 ? "A2" : "D2"), ++seed), at, 0.32f, 0.3f);
        for (int i = 0; bar % 4 == 3 && i < 16; ++i) // a roll leads on
        {
            music.Add(BeatKettledrum(GetPitch("A2"), ++seed), at + (2 + float(i) / 8) * Beat,
                      0.015f + 0.008f * float(i), 0.3f);
        }
    }
    music.AddHall(2.8f, 0.42f);
    music.Finish(0.8f, 0.3f);
    music.Save("Data:Sound/wav/frontend.ogg", 2);
}

/// While a match loads: a march in A minor that never arrives. 12 bars at 96 beats a minute.
void MakeLoadingMusic()
{
    constexpr float Beat = 60.0f / 96;
    const Chord am{4, "A1", {"A3", "C4", "E4"}}, c{4, "C2", {"G3", "C4", "E4"}},
        dm{4, "D2", {"A3", "D4", "F4"}}, e{4, "E2", {"G#3", "B3", "E4"}}, f{4, "F1", {"A3", "C4", "F4"}},
        g{4, "G1", {"G3", "B3", "D4"}};
    const Chord* chords[] = {&am, &am, &f, &g, &am, &c, &f, &e, &dm, &am, &f, &e};
    Tape music(48 * Beat, true);
    std::uint32_t seed = 500;
    for (int bar = 0; bar < 12; ++bar)
    {
        const Chord& chord = *chords[bar];
        const float at = float(bar) * 4 * Beat;
        const float root = GetPitch(chord.bass) * 2;
        for (int i = 0; i < 8; ++i) // low strings drive on in quavers
        {
            constexpr float figure[] = {1, 1, 1.5f, 1, 2, 1, 1.5f, 1};
            const float gain = i % 4 == 0 ? 0.6f : 0.42f;
            music.Add(PlayStaccato(root * figure[i], ++seed), at + float(i) * Beat / 2, gain, 0.25f);
            music.Add(PlayStaccato(root * figure[i] / 2, ++seed), at + float(i) * Beat / 2, gain * 0.6f,
                      0.4f);
        }
        for (std::size_t i = 0; i < 3; ++i)
        {
            music.Add(PlayStrings(GetPitch(chord.notes[i]), 4 * Beat, 0.5f + 0.03f * float(bar), ++seed), at,
                      0.16f + 0.008f * float(bar), -0.5f + 0.4f * float(i));
        }
        music.Add(BeatKettledrum(root, ++seed), at, 0.4f, 0.3f);
        music.Add(BeatKettledrum(root, ++seed), at + 2.5f * Beat, 0.22f, 0.3f);

        const std::pair<float, float> march[] = {{0, 0.7f},      {1, 0.5f},    {1.5f, 0.3f},
                                                 {1.75f, 0.35f}, {2, 0.7f},    {3, 0.45f},
                                                 {3.25f, 0.3f},  {3.5f, 0.4f}, {3.75f, 0.35f}};
        for (const auto& [beat, strength] : march)
        {
            music.Add(BeatSnare(strength, ++seed), at + beat * Beat, 0.34f, -0.3f);
        }
        for (int i = 0; bar % 4 == 3 && i < 12; ++i)
        {
            music.Add(BeatSnare(0.15f + 0.05f * float(i), ++seed), at + (2 + float(i) / 6) * Beat, 0.3f,
                      -0.3f);
        }
    }
    ReadMelody("-:16 E4:3 D4:1 C4:4 A3:2 C4:2 B3:4 D4:2 F4:2 E4:3 C4:1 A3:2 C4:2 B3:2 G#3:2",
               [&](std::string_view note, float start, float length) {
                   for (const float octave : {1.0f, 0.5f})
                   {
                       music.Add(PlayHorn(GetPitch(note) * octave, length * Beat * 0.95f, 0.7f, ++seed),
                                 start * Beat, 0.36f, octave < 1 ? -0.35f : -0.1f);
                   }
               });
    music.AddHall(1.8f, 0.32f);
    music.Finish(0.8f, 0.5f);
    music.Save("Data:Sound/wav/loading.ogg", 2);
}

/// Under the title at the start: a roll, and the horns' first call.
void MakeFanfare()
{
    Tape music(4, false);
    std::uint32_t seed = 700;
    for (int i = 0; i < 10; ++i)
    {
        music.Add(BeatKettledrum(GetPitch("A2"), ++seed), float(i) * 0.08f, 0.03f + 0.02f * float(i), 0.2f);
    }
    music.Add(BeatKettledrum(GetPitch("D2"), ++seed), 0.85f, 0.8f, 0.2f);
    music.Add(PlayBass(GetPitch("D2"), 1.7f), 0.85f, 0.5f);
    for (const char* note : {"D3", "A3", "D4", "F4"})
    {
        ++seed;
        music.Add(PlayStrings(GetPitch(note), 1.6f, 0.7f, seed), 0.8f, 0.3f, seed % 2 ? 0.4f : -0.4f);
    }
    ReadMelody("D4:0.4 A4:1.3", [&](std::string_view note, float start, float length) {
        music.Add(PlayHorn(GetPitch(note), length, 0.7f, ++seed), 0.85f + start, 0.5f, -0.15f);
    });
    music.AddHall(1.4f, 0.4f);
    music.Finish(0.8f, 0.3f);
    music.Save("Data:Sound/wav/fanfare.ogg", 2);
}

/// To the first mission's cinematic, and changing with its cuts: morning, the shelling, a march, the horns.
void MakeIntroMusic()
{
    Tape music(26, false);
    std::uint32_t seed = 800;
    const auto chord = [&](float at, float seconds, float brightness,
                           std::initializer_list<const char*> notes) {
        music.Add(PlayBass(GetPitch(*notes.begin()) / 2, seconds), at, 0.3f + 0.3f * brightness);
        for (const char* note : notes)
        {
            ++seed;
            music.Add(PlayStrings(GetPitch(note), seconds, brightness, seed), at, 0.14f + 0.16f * brightness,
                      seed % 2 ? 0.4f : -0.4f);
        }
    };
    chord(0.2f, 3.6f, 0.2f, {"D3", "A3", "F4"});
    chord(3.7f, 3.4f, 0.3f, {"Bb2", "F3", "D4"});
    chord(7, 3.3f, 0.6f, {"G2", "D3", "Bb3"});
    chord(10.2f, 3.4f, 0.7f, {"A2", "E3", "Bb3", "C#4"});
    chord(19, 2, 0.8f, {"Bb2", "F3", "D4", "F4"});
    chord(21, 3, 0.8f, {"D3", "A3", "D4", "F#4"});
    ReadMelody("D4:0.7 F4:0.7 A4:0.7 E5:1.4 D5:0.7 Bb4:0.7 F4:1",
               [&](std::string_view note, float start, float) {
                   music.Add(PlayHarp(GetPitch(note), ++seed), 0.9f + start, 0.3f, 0.3f);
               });
    constexpr float marchStart = 13.5f, step = 5.5f / 16;
    for (int i = 0; i < 16; ++i)
    {
        const float at = marchStart + float(i) * step, strength = 0.4f + 0.03f * float(i);
        music.Add(PlayStaccato(GetPitch(i % 4 == 3 ? "A2" : "D3"), ++seed), at, strength, -0.3f);
        music.Add(BeatSnare(i % 2 ? 0.5f : 1, ++seed), at, 0.4f * strength, 0.2f);
    }
    for (const float at : {7.0f, marchStart, 19.0f, 21.0f})
    {
        music.Add(BeatKettledrum(GetPitch("D2"), ++seed), at, 0.7f, 0.2f);
    }
    ReadMelody("D4:1.4 A4:1.35 G4:0.7 A4:0.7 C5:1.35 Bb4:1.3 C5:0.7 D5:2.8", [&](std::string_view note,
                                                                                 float start, float length) {
        music.Add(PlayHorn(GetPitch(note), length * 0.95f, 0.7f, ++seed), marchStart + start, 0.45f, -0.15f);
    });
    music.AddHall(1.8f, 0.45f);
    music.Finish(0.8f, 0.3f);
    music.Save("Data:Sound/wav/intro.ogg", 2);
}

/// Each description must find its files and be understood.
void ReadBack()
{
    tonekit::Setup setup;
    tonekit::PatchReader reader(setup, [](const auto&, tonekit::Samples&&) {});
    for (const std::string& path : FilePath::FindFiles("Data:Sound/*.bsc", true, 2))
    {
        reader.Read(reader.GetPath(path.c_str()));
    }
}
}

void MakeSounds(Arguments)
{
    MakeWeapons();
    MakeThunder();
    MakeImpacts();
    Save("step1", Step(1), 0.5f);
    Save("step2", Step(2), 0.5f);
    MakeEngine();
    MakeWind();
    MakeSignals();
    MakeMenuMusic();
    MakeLoadingMusic();
    MakeFanfare();
    MakeIntroMusic();
    ReadBack();
}
