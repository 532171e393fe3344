#include <algorithm>
#include <array>
#include <stdexcept>

#include "tools/makedata/Commands.h"
#include "tools/makedata/Synth.h"

namespace
{
using namespace Synth;

/// "A4:2 F4:1": notes and their lengths in beats.
template<class F> void ReadMelody(std::string_view text, F&& play)
{
    float beat = 0;
    while (!text.empty())
    {
        const std::string_view word = text.substr(0, text.find(' '));
        const size_t colon = word.find(':');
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

/// The main menu: a slow farewell in D minor, strings, harp and a single horn. 32 bars at 64 beats a minute:
/// the tune, a flute's answer in F major, low strings almost alone, and the tune again with strings above it.
void MakeMenuMusic(const std::string& file)
{
    constexpr float Beat = 60.0f / 64;
    const Chord chords[] = {
        {4, "D2", {"A3", "D4", "F4"}},   {4, "Bb1", {"Bb3", "D4", "F4"}},  {4, "F2", {"A3", "C4", "F4"}},
        {4, "C2", {"G3", "C4", "E4"}},   {4, "G2", {"G3", "Bb3", "D4"}},   {4, "F2", {"A3", "D4", "F4"}},
        {4, "Bb1", {"Bb3", "D4", "F4"}}, {2, "A1", {"A3", "D4", "E4"}},    {2, "A1", {"A3", "C#4", "E4"}},

        {4, "F2", {"A3", "C4", "F4"}},   {4, "E2", {"G3", "C4", "E4"}},    {4, "D2", {"A3", "D4", "F4"}},
        {4, "Bb1", {"Bb3", "D4", "F4"}}, {4, "F2", {"A3", "C4", "F4"}},    {4, "G2", {"G3", "Bb3", "D4"}},
        {4, "C2", {"G3", "C4", "F4"}},   {4, "C2", {"G3", "Bb3", "E4"}},

        {4, "Bb1", {"Bb3", "D4", "F4"}}, {4, "A1", {"A3", "C4", "F4"}},    {4, "G2", {"G3", "Bb3", "D4"}},
        {4, "D2", {"A3", "D4", "F4"}},   {4, "Eb2", {"G3", "Bb3", "Eb4"}}, {4, "Bb1", {"F3", "Bb3", "D4"}},
        {4, "G2", {"G3", "Bb3", "E4"}},  {4, "A1", {"A3", "C#4", "E4"}},

        {4, "D2", {"A3", "D4", "F4"}},   {4, "Bb1", {"Bb3", "D4", "F4"}},  {4, "F2", {"A3", "C4", "F4"}},
        {4, "C2", {"G3", "C4", "E4"}},   {4, "G2", {"G3", "Bb3", "D4"}},   {4, "F2", {"A3", "D4", "F4"}},
        {4, "Bb1", {"Bb3", "D4", "F4"}}, {2, "A1", {"A3", "D4", "E4"}},    {2, "A1", {"A3", "C#4", "E4"}},
    };
    constexpr struct
    {
        float strings, harp, drums;
    } parts[] = {{1, 1, 1}, {0.8f, 0.8f, 0}, {0.9f, 0.4f, 0.5f}, {1, 1, 1}};
    constexpr float partBeats = 32;
    Tape music(partBeats * std::size(parts) * Beat, true);
    uint32_t seed = 100;
    float beat = 0;
    for (const Chord& chord : chords)
    {
        const auto& part = parts[size_t(beat / partBeats)];
        const float at = beat * Beat, length = chord.beats * Beat;
        music.Add(PlayStrings(GetPitch(chord.bass) * 2, length, 0.5f, ++seed), at, 0.45f * part.strings,
                  0.35f);
        music.Add(PlayBass(GetPitch(chord.bass), length), at, 0.4f * part.strings, 0.2f);
        for (size_t i = 0; i < 3; ++i)
        {
            const float pan = -0.6f + 0.5f * float(i);
            music.Add(PlayStrings(GetPitch(chord.notes[i]), length, 0.8f * part.strings, ++seed), at,
                      0.34f * part.strings, pan);
        }
        for (int i = 0; i < int(chord.beats * 2); ++i)
        {
            constexpr size_t figure[] = {0, 1, 2, 1};
            const float octave = i % 8 >= 4 ? 2 : 1;
            music.Add(PlayHarp(GetPitch(chord.notes[figure[i % 4]]) * octave, ++seed),
                      at + float(i) * Beat / 2, (i % 4 ? 0.35f : 0.5f) * part.harp,
                      0.5f - 0.12f * float(i % 8));
        }
        beat += chord.beats;
    }
    for (const char* melody : {"A4:2 F4:1 G4:1 F4:3 D4:1 C4:1 F4:1 A4:2 G4:3 E4:1 "
                               "Bb4:2 A4:1 G4:1 A4:2.5 F4:0.5 D4:1 F4:1 G4:1 F4:1 D4:1 E4:3.5 -:0.5",
                               "-:96 A4:2 F4:1 G4:1 F4:3 D4:1 C4:1 F4:1 A4:2 G4:3 E4:1 "
                               "Bb4:2 A4:1 G4:1 A4:2.5 F4:0.5 D4:1 F4:1 G4:1 F4:1 D4:1 E4:3.5 -:0.5"})
    {
        ReadMelody(melody, [&](std::string_view note, float start, float length) {
            music.Add(PlayHorn(GetPitch(note), length * Beat * 0.97f, 0.45f, ++seed), start * Beat, 0.42f,
                      -0.15f);
        });
    }
    ReadMelody("-:32 C5:3 A4:1 G4:2 C5:2 F5:2 E5:1 D5:1 D5:3 -:1 "
               "C5:1.5 D5:0.5 C5:1 A4:1 Bb4:2 D5:1 Bb4:1 G4:2 F4:1 G4:1 E4:3 -:1",
               [&](std::string_view note, float start, float length) {
                   music.Add(PlayFlute(GetPitch(note), length * Beat * 0.96f, ++seed), start * Beat, 0.26f,
                             0.2f);
               });
    ReadMelody("-:64 D4:3 C4:1 A3:4 Bb3:2 D4:1 G4:1 F4:4 G4:2 Bb4:1 G4:1 F4:4 E4:2 G4:1 Bb4:1 A4:3 -:1 "
               "D5:4 D5:4 C5:4 C5:3 Bb4:1 D5:4 D5:3 E5:1 F5:2 D5:2 D5:2 C#5:2",
               [&](std::string_view note, float start, float length) {
                   music.Add(PlayStrings(GetPitch(note), length * Beat * 0.97f, 0.6f, ++seed), start * Beat,
                             0.4f, -0.4f);
               });
    for (size_t bar = 0; bar < std::size(parts) * 8; ++bar)
    {
        const float at = float(bar) * 4 * Beat, strength = parts[bar / 8].drums;
        if (strength == 0)
        {
            continue;
        }
        music.Add(BeatKettledrum(GetPitch(bar % 8 == 7 ? "A2" : "D2"), ++seed), at, 0.32f * strength, 0.3f);
        for (int i = 0; bar % 4 == 3 && i < 16; ++i) // a roll leads on
        {
            music.Add(BeatKettledrum(GetPitch("A2"), ++seed), at + (2 + float(i) / 8) * Beat,
                      (0.015f + 0.008f * float(i)) * strength, 0.3f);
        }
    }
    music.AddHall(2.8f, 0.42f);
    music.Finish(0.8f, 0.3f);
    music.Save(file, 2);
}

/// While a match loads: a march in A minor that never arrives. 12 bars at 96 beats a minute.
void MakeLoadingMusic(const std::string& file)
{
    constexpr float Beat = 60.0f / 96;
    const Chord am{4, "A1", {"A3", "C4", "E4"}}, c{4, "C2", {"G3", "C4", "E4"}},
        dm{4, "D2", {"A3", "D4", "F4"}}, e{4, "E2", {"G#3", "B3", "E4"}}, f{4, "F1", {"A3", "C4", "F4"}},
        g{4, "G1", {"G3", "B3", "D4"}};
    const Chord* chords[] = {&am, &am, &f, &g, &am, &c, &f, &e, &dm, &am, &f, &e};
    Tape music(48 * Beat, true);
    uint32_t seed = 500;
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
        for (size_t i = 0; i < 3; ++i)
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
    music.Save(file, 2);
}

/// Under the title at the start: a roll, and the horns' first call.
void MakeFanfare(const std::string& file)
{
    Tape music(4, false);
    uint32_t seed = 700;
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
    music.Save(file, 2);
}

/// To the first mission's cinematic, and changing with its cuts: morning, the shelling, a march, the horns.
void MakeIntroMusic(const std::string& file)
{
    Tape music(26, false);
    uint32_t seed = 800;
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
    music.Save(file, 2);
}

/// The two pieces of a match are one: the same 24 chords of 4 seconds each, E minor, so that one can give way
/// to the other anywhere. Three parts of eight chords: a lonely beginning, a tune, its answer.
struct MatchChord
{
    const char* bass;
    std::array<const char*, 3> notes;
};
constexpr float ChordSeconds = 4;
constexpr MatchChord MatchChords[] = {
    {"E2", {"G3", "B3", "E4"}},  {"C2", {"G3", "C4", "E4"}},   {"G2", {"G3", "B3", "D4"}},
    {"D2", {"F#3", "A3", "D4"}}, {"A2", {"A3", "C4", "E4"}},   {"E2", {"G3", "B3", "E4"}},
    {"B1", {"F#3", "B3", "E4"}}, {"B1", {"F#3", "B3", "D#4"}},

    {"C2", {"G3", "C4", "E4"}},  {"D2", {"F#3", "A3", "D4"}},  {"E2", {"G3", "B3", "E4"}},
    {"G2", {"G3", "B3", "D4"}},  {"A2", {"A3", "C4", "E4"}},   {"C2", {"G3", "C4", "E4"}},
    {"F#2", {"A3", "C4", "E4"}}, {"B1", {"F#3", "B3", "D#4"}},

    {"E2", {"G3", "B3", "E4"}},  {"B1", {"F#3", "B3", "D4"}},  {"C2", {"G3", "C4", "E4"}},
    {"G2", {"G3", "B3", "D4"}},  {"A2", {"A3", "C4", "E4"}},   {"F2", {"A3", "C4", "F4"}},
    {"B1", {"F#3", "B3", "E4"}}, {"B1", {"A3", "B3", "D#4"}},
};
constexpr float MatchSeconds = ChordSeconds * float(std::size(MatchChords));

/// While nobody shoots: strings, a harp that leaves notes out, a flute, a horn, drums far away.
void MakePatrolMusic(const std::string& file)
{
    Tape music(MatchSeconds, true);
    Noise chance(900);
    uint32_t seed = 1000;
    float at = 0;
    for (size_t i = 0; i < std::size(MatchChords); ++i, at += ChordSeconds)
    {
        const MatchChord& chord = MatchChords[i];
        const size_t part = i / 8;
        constexpr float loudness[] = {0.55f, 0.8f};
        const float swell = i % 8 < 6 ? 1 : 0.75f;
        const float strength = (part < std::size(loudness) ? loudness[part] : 1) * swell;
        music.Add(PlayBass(GetPitch(chord.bass), ChordSeconds - 0.4f), at, 0.3f * strength, 0.2f);
        for (size_t k = part == 0 ? 1 : 0; k < 3; ++k)
        {
            const float entry = 0.15f * chance.Next(0, 1); // nobody counts aloud
            music.Add(
                PlayStrings(GetPitch(chord.notes[k]), ChordSeconds - 0.2f, 0.25f + 0.2f * strength, ++seed),
                at + entry, 0.3f * strength, -0.6f + 0.5f * float(k));
        }
        for (int k = 0; k < 8; ++k)
        {
            constexpr size_t figure[] = {0, 1, 2, 1, 2, 0, 1, 2};
            if (chance.Next(0, 1) < (part == 0 ? 0.55f : 0.25f) && k != 0)
            {
                continue;
            }
            music.Add(PlayHarp(GetPitch(chord.notes[figure[k]]) * (k > 3 ? 2 : 1), ++seed),
                      at + 0.5f * float(k) + chance.Next(0, 0.03f), chance.Next(0.16f, 0.3f), 0.45f);
        }
        if (part > 0)
        {
            music.Add(BeatKettledrum(GetPitch("E2"), ++seed), at, 0.12f * strength, 0.3f);
            constexpr std::pair<float, float> taps[] = {{2, 0.5f}, {2.5f, 0.3f}, {2.75f, 0.35f}, {3, 0.6f}};
            for (const auto& [beat, tap] : taps)
            {
                music.Add(BeatSnare(tap, ++seed), at + beat, 0.07f * strength, -0.5f);
            }
        }
    }
    ReadMelody("-:4 -:2 E5:1 D5:1 B4:3 -:1 -:1 A4:1 B4:1 D5:1 C5:2.5 -:1.5 -:2 G4:1 A4:1 B4:3 -:1 -:4",
               [&](std::string_view note, float start, float length) {
                   music.Add(PlayFlute(GetPitch(note), length * 0.96f, ++seed), start, 0.16f, 0.25f);
               });
    ReadMelody(
        "-:32 G4:2 E4:1 G4:1 A4:3 F#4:1 B4:2 G4:2 D5:3 B4:1 C5:2 B4:1 A4:1 G4:2 E4:2 A4:2 F#4:1 E4:1 D#4:3.5 "
        "-:0.5 B3:3 E4:1 D4:4 E4:2 G4:2 D4:4 C4:2 E4:2 F4:3 E4:1 E4:4 D#4:3 -:1",
        [&](std::string_view note, float start, float length) {
            music.Add(PlayHorn(GetPitch(note), length * 0.96f, 0.35f, ++seed), start, 0.3f, -0.2f);
        });
    ReadMelody("-:64 E5:3 F#5:1 D5:2 B4:2 C5:1 E5:2 G5:1 D5:4 E5:2 C5:1 A4:1 C5:2 A4:2 B4:2 E5:2 D#5:3 -:1",
               [&](std::string_view note, float start, float length) {
                   music.Add(PlayStrings(GetPitch(note), length * 0.95f, 0.5f, ++seed), start, 0.34f, -0.5f);
               });
    music.AddHall(3, 0.45f);
    music.Finish(0.8f, 0.2f);
    music.Save(file, 2);
}

/// While they do: low strings that drive on, a march, horns. Two of its beats are one of the patrol's.
void MakeBattleMusic(const std::string& file)
{
    constexpr float Beat = 0.5f;
    Tape music(MatchSeconds, true);
    uint32_t seed = 3000;
    float at = 0;
    for (size_t i = 0; i < std::size(MatchChords); ++i, at += ChordSeconds)
    {
        const MatchChord& chord = MatchChords[i];
        const size_t part = i / 8;
        const bool isBreak = i % 8 == 7; // a held breath before the next part
        const float root = GetPitch(chord.bass) * 2, strength = part == 0 ? 0.8f : 1;
        for (int k = 0; k < (isBreak ? 8 : 16); ++k)
        {
            constexpr float figure[] = {1, 1, 1.5f, 1, 2, 1, 1.5f, 1, 1, 1, 1.5f, 2, 2, 1.5f, 1, 1};
            const float gain = (k % 4 == 0 ? 0.6f : 0.4f) * strength, beat = at + float(k) * Beat / 2;
            music.Add(PlayStaccato(root * figure[k], ++seed), beat, gain, 0.3f);
            music.Add(PlayStaccato(root * figure[k] / 2, ++seed), beat, gain * 0.6f, 0.45f);
        }
        music.Add(PlayBass(GetPitch(chord.bass), ChordSeconds / 2), at, 0.35f, 0.2f);
        for (size_t k = 0; k < 3; ++k)
        {
            music.Add(PlayStrings(GetPitch(chord.notes[k]), ChordSeconds - 0.2f, 0.6f, ++seed), at,
                      (part == 0 ? 0.12f : 0.22f), -0.6f + 0.5f * float(k));
        }
        // the chord's answer, off the beat
        for (const float beat : {1.5f, 3.0f, 5.5f})
        {
            for (size_t k = 0; part != 1 && !isBreak && i % 2 && k < 3; ++k)
            {
                music.Add(PlayHorn(GetPitch(chord.notes[k]), 0.16f, 0.9f, ++seed), at + beat * Beat, 0.2f,
                          -0.3f);
            }
        }
        constexpr std::pair<float, float> march[] = {{0, 0.8f},  {1, 0.45f},   {1.5f, 0.35f}, {2, 0.7f},
                                                     {3, 0.45f}, {4, 0.8f},    {5, 0.45f},    {5.5f, 0.3f},
                                                     {6, 0.7f},  {6.5f, 0.4f}, {7, 0.5f},     {7.5f, 0.55f}};
        for (const auto& [beat, tap] : march)
        {
            music.Add(BeatSnare(tap, ++seed), at + beat * Beat, 0.3f * strength, -0.3f);
        }
        for (int k = 0; isBreak && k < 24; ++k) // a roll leads on
        {
            music.Add(BeatSnare(0.15f + 0.03f * float(k), ++seed), at + 2 + float(k) / 12, 0.3f, -0.3f);
        }
        for (const float beat : {0.0f, 3.0f, 4.0f})
        {
            music.Add(BeatKettledrum(GetPitch(beat > 3 ? "B2" : "E2"), ++seed), at + beat * Beat,
                      (beat > 0 ? 0.28f : 0.45f) * strength, 0.3f);
        }
        if (i % 8 == 0)
        {
            music.Add(ClashCymbal(++seed), at, 0.5f, 0.1f);
        }
    }
    // low horns, the theme, and its answer an octave higher
    ReadMelody(
        "-:16 B3:3 G3:1 D4:4 A3:3 F#3:1 D4:4 E4:3 C4:1 A3:4 G3:4 B3:4 B3:4 E4:4 D#4:8 "
        "E4:3 G4:1 C5:4 D5:3 A4:1 F#4:4 G4:3 A4:1 B4:4 D5:2 B4:2 G4:4 C5:3 B4:1 A4:2 E4:2 G4:3 E4:1 C5:4 "
        "A4:2 C5:2 E5:4 D#5:6 B4:2 "
        "E5:3 B4:1 G4:2 B4:2 D5:3 B4:1 F#4:4 E5:2 D5:1 C5:1 G4:4 B4:3 D5:1 G4:4 A4:2 C5:2 E5:4 F5:3 E5:1 "
        "C5:4 "
        "E5:4 B4:4 D#5:4 -:4",
        [&](std::string_view note, float start, float length) {
            for (const float octave : {1.0f, 0.5f})
            {
                music.Add(PlayHorn(GetPitch(note) * octave, length * Beat * 0.94f, 0.8f, ++seed),
                          start * Beat, 0.34f, octave < 1 ? -0.4f : -0.1f);
            }
        });
    music.AddHall(1.9f, 0.3f);
    music.Finish(0.8f, 0.5f);
    music.Save(file, 2);
}

/// The last word of a match that was won: a roll, then the horns come home; strings look back, and the horns
/// close. 13 bars at 100 beats a minute, as long as the result is shown.
void MakeVictoryMusic(const std::string& file)
{
    constexpr float Beat = 60.0f / 100, start = 0.8f;
    const Chord chords[] = {
        {4, "D2", {"F#3", "A3", "D4"}}, {4, "G2", {"G3", "B3", "D4"}},    {4, "B1", {"F#3", "B3", "D4"}},
        {4, "G2", {"G3", "B3", "E4"}},  {4, "A1", {"E3", "A3", "C#4"}},   {4, "D2", {"F#3", "A3", "D4"}},
        {4, "B1", {"F#3", "B3", "D4"}}, {4, "F#1", {"F#3", "A3", "C#4"}}, {4, "G1", {"G3", "B3", "D4"}},
        {4, "D2", {"F#3", "A3", "D4"}}, {4, "E2", {"G3", "B3", "E4"}},    {4, "A1", {"E3", "A3", "C#4"}},
        {5, "D2", {"F#3", "A3", "D4"}}};
    Tape music(start + 55 * Beat, false);
    uint32_t seed = 5000;
    for (int i = 0; i < 12; ++i)
    {
        music.Add(BeatSnare(0.2f + 0.06f * float(i), ++seed), start * float(i) / 12, 0.3f, -0.3f);
    }
    float at = start;
    for (size_t bar = 0; bar < std::size(chords); ++bar)
    {
        const Chord& chord = chords[bar];
        const bool looksBack = bar >= 6 && bar < 10;
        const float length = chord.beats * Beat;
        music.Add(PlayBass(GetPitch(chord.bass), length), at, looksBack ? 0.3f : 0.45f, 0.2f);
        for (size_t i = 0; i < 3; ++i)
        {
            const float pan = -0.6f + 0.5f * float(i);
            music.Add(PlayStrings(GetPitch(chord.notes[i]), length, looksBack ? 0.4f : 0.8f, ++seed), at,
                      0.3f, pan);
            music.Add(PlayStrings(GetPitch(chord.notes[i]) * 2, length, looksBack ? 0.3f : 0.6f, ++seed), at,
                      looksBack ? 0.08f : 0.14f, -pan);
        }
        for (const float beat : {0.0f, 3.0f, 3.5f})
        {
            if (looksBack)
            {
                break;
            }
            music.Add(BeatKettledrum(GetPitch(beat > 0 ? "A2" : "D2"), ++seed), at + beat * Beat,
                      beat > 0 ? 0.25f : 0.5f, 0.3f);
            music.Add(BeatSnare(beat > 0 ? 0.5f : 0.8f, ++seed), at + beat * Beat, 0.25f, -0.3f);
        }
        at += length;
    }
    for (const float bar : {0.0f, 5.0f, 12.0f})
    {
        music.Add(ClashCymbal(++seed), start + 4 * bar * Beat, 0.5f, 0.1f);
    }
    ReadMelody(
        "A4:1.5 A4:0.5 D5:2 B4:1 D5:1 G5:2 F#5:1.5 E5:0.5 D5:2 B4:1 D5:1 E5:1 G5:1 F#5:1.5 E5:0.5 E5:1 C#5:1 "
        "D5:4 -:16 E4:1 G4:1 B4:1 E5:1 E5:1.5 D5:0.5 C#5:1 E5:1 D5:5",
        [&](std::string_view note, float beat, float length) {
            for (const float octave : {1.0f, 0.5f})
            {
                music.Add(PlayHorn(GetPitch(note) * octave, length * Beat * 0.94f, 0.8f, ++seed),
                          start + beat * Beat, 0.36f, octave < 1 ? -0.4f : -0.1f);
            }
        });
    ReadMelody("-:24 F#5:1.5 G5:0.5 F#5:1 D5:1 C#5:1.5 B4:0.5 A4:2 B4:1.5 C#5:0.5 D5:1 B4:1 A4:4",
               [&](std::string_view note, float beat, float length) {
                   music.Add(PlayStrings(GetPitch(note), length * Beat * 0.97f, 0.6f, ++seed),
                             start + beat * Beat, 0.5f, -0.3f);
               });
    music.AddHall(2.2f, 0.35f);
    music.Finish(0.8f, 0.4f);
    music.Save(file, 2);
}

/// The same for one that was lost: strings that sink, a horn alone, a drum far away; a flute remembers,
/// and they sink again. 9 bars at 66 beats a minute.
void MakeDefeatMusic(const std::string& file)
{
    constexpr float Beat = 60.0f / 66;
    const Chord chords[] = {{4, "D2", {"F3", "A3", "D4"}},   {4, "G1", {"G3", "Bb3", "D4"}},
                            {2, "Bb1", {"F3", "Bb3", "D4"}}, {2, "A1", {"E3", "A3", "C#4"}},
                            {4, "D2", {"F3", "A3", "D4"}},   {4, "F2", {"F3", "A3", "C4"}},
                            {4, "C2", {"E3", "G3", "C4"}},   {4, "Bb1", {"F3", "Bb3", "D4"}},
                            {4, "A1", {"E3", "A3", "C#4"}},  {5, "D2", {"F3", "A3", "D4"}}};
    Tape music(39 * Beat, false);
    uint32_t seed = 6000;
    float at = 0;
    for (const Chord& chord : chords)
    {
        const float length = chord.beats * Beat;
        music.Add(PlayBass(GetPitch(chord.bass), length), at, 0.35f, 0.2f);
        for (size_t i = 0; i < 3; ++i)
        {
            music.Add(PlayStrings(GetPitch(chord.notes[i]), length, 0.35f, ++seed), at, 0.3f,
                      -0.6f + 0.5f * float(i));
        }
        music.Add(BeatKettledrum(GetPitch("D2"), ++seed), at, 0.25f, 0.3f);
        at += length;
    }
    ReadMelody(
        "F4:1.5 E4:0.5 D4:2 Bb4:1.5 A4:0.5 G4:2 F4:2 E4:1 C#4:1 D4:4 -:8 F4:1 G4:1 F4:1 D4:1 E4:3 C#4:1 "
        "D4:5",
        [&](std::string_view note, float beat, float length) {
            music.Add(PlayHorn(GetPitch(note), length * Beat * 0.97f, 0.4f, ++seed), beat * Beat, 0.4f,
                      -0.15f);
        });
    ReadMelody("-:16 A4:1.5 G4:0.5 F4:1 A4:1 G4:1.5 F4:0.5 E4:2", [&](std::string_view note, float beat,
                                                                      float length) {
        music.Add(PlayFlute(GetPitch(note), length * Beat * 0.96f, ++seed), beat * Beat, 0.3f, 0.2f);
    });
    music.AddHall(3, 0.45f);
    music.Finish(0.7f, 0.2f);
    music.Save(file, 2);
}

constexpr std::pair<std::string_view, void (*)(const std::string& file)> Pieces[] = {
    {"frontend", MakeMenuMusic},   {"loading", MakeLoadingMusic}, {"fanfare", MakeFanfare},
    {"intro", MakeIntroMusic},     {"patrol", MakePatrolMusic},   {"battle", MakeBattleMusic},
    {"victory", MakeVictoryMusic}, {"defeat", MakeDefeatMusic},
};
}

void MakeMusic(Arguments names)
{
    for (const std::string& name : names)
    {
        const auto* piece = std::ranges::find(Pieces, name, [](const auto& entry) { return entry.first; });
        if (piece == std::end(Pieces))
        {
            throw std::runtime_error("there is no piece \"" + name + "\"");
        }
        piece->second("Data:Sound/wav/" + name + ".ogg");
    }
}
