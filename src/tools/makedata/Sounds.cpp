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

Mono Explode(const Explosion& e, uint32_t seed)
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

/// From afar: what is left of a shot behind some hundred metres of air, and what woods and slopes send back.
Mono HearFromAfar(const Mono& shot, float length, float brightest, uint32_t seed)
{
    Noise chance(seed);
    Mono sound(size_t(length * Rate));
    float delay = 0, loud = 1;
    for (int echo = 0; echo < 7; ++echo)
    {
        Filter air, more;
        air.Set(brightest * (0.45f + 0.55f * loud));
        more.Set(brightest * 1.6f);
        const auto start = size_t(delay * Rate);
        for (size_t i = 0; i < shot.size() && start + i < sound.size(); ++i)
        {
            air.Next(shot[i]);
            more.Next(air.low);
            sound[start + i] += loud * more.low;
        }
        delay += chance.Next(0.06f, 0.3f) * length / 2;
        loud = 0.55f * chance.Next(0.5f, 1) * std::exp2(-delay / length * 3.5f);
    }
    for (size_t i = 0; i < sound.size(); ++i)
    {
        sound[i] *= 1 - Rise(float(i) / Rate - length + 0.4f, 0.4f);
    }
    return sound;
}

/// Earth and splinters come down.
void AddDebris(Mono& blast, Noise& noise)
{
    for (int i = 0; i < 90; ++i)
    {
        const float at = 0.15f + 2.2f * std::pow(noise.Next(0, 1), 1.6f), half = noise.Next(0.002f, 0.012f);
        const float gain = 0.5f * Fall(at, 0.6f) * noise.Next(0.3f, 1);
        Filter grain;
        grain.Set(noise.Next(700, 4500), 0.5f);
        const auto start = size_t(at * Rate);
        for (size_t k = 0; k < size_t(half * 8 * Rate) && start + k < blast.size(); ++k)
        {
            grain.Next(noise.Next());
            blast[start + k] += gain * grain.band * Fall(float(k) / Rate, half);
        }
    }
}

/// No two shots are alike: each weapon has several near forms, and a far one of each.
void MakeWeapons()
{
    constexpr struct
    {
        const char* name;
        Explosion shot;
        float hall;                // seconds
        float farLength, farPitch; // seconds, Hz
        int takes;
    } weapons[] = {
        {"rifle", {0.9f, 1.8f, 7000, 420, 0.022f, 0.03f, 0.13f, 210, 60, 0.35f}, 0.7f, 1.7f, 1700, 6},
        {"cannon", {2.4f, 1.4f, 4200, 160, 0.08f, 0.15f, 0.42f, 150, 34, 1.2f}, 1.4f, 3.4f, 420, 4},
        {"blast", {3.4f, 0.8f, 5200, 110, 0.18f, 0.22f, 0.6f, 95, 27, 1.7f}, 1.6f, 4.2f, 320, 4},
    };
    Noise chance(11);
    uint32_t seed = 110;
    for (const auto& weapon : weapons)
    {
        for (int take = 1; take <= weapon.takes; ++take)
        {
            Explosion shot = weapon.shot;
            for (float* value : {&shot.crack, &shot.brightest, &shot.dull, &shot.gas, &shot.push, &shot.echo,
                                 &shot.pushFrom, &shot.echoGain})
            {
                *value *= chance.Next(0.8f, 1.25f);
            }
            Mono sound = Explode(shot, ++seed);
            if (weapon.name == std::string_view("blast"))
            {
                AddDebris(sound, chance);
            }
            const std::string number = std::to_string(take);
            Save((weapon.name + number).c_str(), sound, 0.9f, 1.5f, weapon.hall);
            const Mono afar = HearFromAfar(sound, weapon.farLength, weapon.farPitch, ++seed);
            Save((std::string(weapon.name) + "_far" + number).c_str(), afar, 0.8f, 0.3f, weapon.hall * 2);
        }
    }
}

/// One flash is heard many times: it tears the air from its near end on, and then comes from all its branches
/// and from the clouds.
void MakeThunder()
{
    Noise chance(60);
    uint32_t seed = 600;
    for (const char* take : {"1", "2", "3"})
    {
        constexpr float Length = 9.5f;
        Tape thunder(Length, false);
        for (float at = 0; at < 0.5f; at += chance.Next(0.02f, 0.09f))
        {
            const float gain = chance.Next(0.15f, 0.45f);
            thunder.Add(Explode({0.5f, 0.9f, 5200, 300, 0.03f, 0.03f, 0.1f, 160, 60, 0.3f}, ++seed), at,
                        gain);
        }
        float loud = 1;
        for (float at = chance.Next(0.35f, 0.6f); at < Length - 3; at += chance.Next(0.2f, 0.9f))
        {
            const float brightest = 260 + 1900 * loud * loud * Fall(at, 1.2f);
            Mono clap = Explode({3.5f, 0, brightest, 170, 0.35f, 0.2f, 0.7f, 80, 34, 2.6f}, ++seed);
            const float rise = 0.02f + 0.08f * (1 - loud);
            for (size_t i = 0; i < size_t(rise * Rate); ++i)
            {
                clap[i] *= Rise(float(i) / Rate, rise);
            }
            thunder.Add(clap, at, loud);
            loud = chance.Next(0.35f, 1) * Fall(at, 2.6f);
        }
        thunder.AddHall(3.5f, 0.45f);
        const Mono fade = Make(Length, [](float t) { return 1 - Rise(t - Length + 1.5f, 1.5f); });
        for (Mono* side : {&thunder.left, &thunder.right})
        {
            std::transform(side->begin(), side->end(), fade.begin(), side->begin(), std::multiplies<float>());
        }
        thunder.Finish(0.9f, 0.6f);
        thunder.Save(WaveFolder + std::string("thunder") + take + ".wav", 1);
    }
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
    uint32_t seed = 50;
    for (const Knock& knock : knocks)
    {
        for (const char* take : {"1", "2", "3", "4"})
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
Mono Step(uint32_t seed)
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

/// Twelve cylinders, none like the other, that labour a little more here and there.
void MakeEngine()
{
    constexpr float Length = 5.7f;
    constexpr int Firings = 12 * 17;
    Tape tape(Length, true);
    Noise noise(21);
    std::array<float, 12> cylinders;
    for (float& strength : cylinders)
    {
        strength = noise.Next(0.6f, 1.15f);
    }
    const Drift load(Length, 0.8f, 22);
    for (int i = 0; i < Firings; ++i)
    {
        const float at = (float(i) + noise.Next(0, 0.22f)) * Length / Firings,
                    labour = 0.7f + 0.3f * load.At(at);
        const float push = noise.Next(46, 62), pipe = noise.Next(105, 150);
        Filter exhaust;
        exhaust.Set(500 + 500 * labour, 0.2f);
        const Mono firing = Make(0.14f, [&](float t) {
            exhaust.Next(noise.Next());
            return std::sin(Turn * push * t) * Fall(t, 0.02f) +
                   0.4f * std::sin(Turn * pipe * t) * Fall(t, 0.011f) +
                   1.3f * exhaust.low * Rise(t, 0.003f) * Fall(t, 0.012f);
        });
        tape.Add(firing, at, cylinders[size_t(i % 12)] * labour * noise.Next(0.85f, 1.1f));
    }
    tape.Finish(0.7f, 0.5f);
    tape.Save(WaveFolder + std::string("engine.wav"), 1);
}

/// Links that fall onto wheels, pins that want oil, and the ground below.
void MakeTracks()
{
    constexpr float Length = 4.9f;
    Tape tape(Length, true);
    Noise noise(25);
    for (int i = 0; i < 58; ++i)
    {
        const float ring = noise.Next(900, 2700), half = noise.Next(0.004f, 0.011f);
        Filter steel, plate;
        steel.Set(ring, 0.88f);
        plate.Set(ring * 0.37f, 0.8f);
        tape.Add(Make(0.11f,
                      [&](float t) {
                          const float strike = noise.Next() * Fall(t, half);
                          steel.Next(strike);
                          plate.Next(strike);
                          return steel.band + 1.3f * plate.band;
                      }),
                 (float(i) + noise.Next(0, 0.5f)) * Length / 58, noise.Next(0.25f, 0.8f));
    }
    for (int i = 0; i < 7; ++i)
    {
        const float from = noise.Next(900, 1900), bend = noise.Next(0.85f, 1.2f),
                    length = noise.Next(0.12f, 0.4f);
        Filter pin;
        tape.Add(Make(length,
                      [&](float t) {
                          pin.Set(std::lerp(from, from * bend, t / length), 0.985f);
                          pin.Next(noise.Next());
                          return pin.band * std::sin(Turn / 2 * t / length);
                      }),
                 noise.Next(0, Length), noise.Next(0.05f, 0.13f));
    }
    const Drift ground(Length, 0.16f, 26);
    Filter earth;
    earth.Set(520, 0.1f);
    Mono crunch = Make(Length + 0.3f, [&](float t) {
        earth.Next(noise.Next());
        return earth.low * (0.35f + 0.65f * ground.At(std::fmod(t, Length)));
    });
    FadeSeam(crunch, 0.3f);
    tape.Add(crunch, 0, 0.8f);
    tape.Finish(0.7f, 0.5f);
    tape.Save(WaveFolder + std::string("tracks.wav"), 1);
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

}

void MakeSounds(Arguments)
{
    MakeWeapons();
    MakeThunder();
    MakeImpacts();
    for (uint32_t take = 1; take <= 5; ++take)
    {
        Save(("step" + std::to_string(take)).c_str(), Step(take), 0.5f);
    }
    MakeEngine();
    MakeTracks();
    MakeSignals();
}
