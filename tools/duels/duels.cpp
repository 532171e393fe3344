// Lets armies fight on different grounds, many times over, and tells who wins. See docs/balance.md.
// usage: duels [fights of each pair [open|woods|village|ford]]

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <random>
#include <string>

#include "tests/kits/world/TestGround.h"
#include "tests/kits/world/TestMatch.h"

using namespace TestMatch;

namespace
{
constexpr float StartDistance = 55; // of each army from the middle: they don't see each other yet
constexpr int MaxSeconds = 240;     // then the army with more left has won

struct Army
{
    int rifles, tanks;

    int GetCost() const;
    std::string GetName() const
    {
        std::string name;
        if (rifles)
        {
            name += Fault::Format("%u rifles", uint32_t(rifles));
        }
        if (tanks)
        {
            // Without rifles the first %s stays empty: {4, 2} gives "4 rifles, 2 tanks", {0, 1}
            // gives "1 tank".
            name += Fault::Format("%s%u tank%s", rifles ? ", " : "", uint32_t(tanks), tanks > 1 ? "s" : "");
        }
        return name;
    }
};

enum class Place
{
    Open,
    Woods,
    Village,
    Ford
};
// In the order of Place, whose values index it. main also compares its second argument with these
// names.
constexpr const char* PlaceNames[] = {"open", "woods", "village", "ford"};

enum class Tactics
{
    Attack,  // attack-move to where the enemy has set out
    Hold,    // waits for him
    DrawBack // keeps as far from him as its weapons reach
};
// Indexed by Tactics, so both must keep the same order.
constexpr const char* TacticsNames[] = {"attacks", "holds", "draws back"};

int CostOf(const char* squad)
{
    return Group(squad)->QueryBag<SquadBag>().cost;
}

int Army::GetCost() const
{
    return rifles * CostOf("sbps\\halvorn\\rifles") + tanks * CostOf("sbps\\halvorn\\tank");
}

/// A river from west to east with one ford in the middle, 24 wide.
float RiverBed(float x, float z)
{
    // The bed lies at -0.5 in the ford and at -2 elsewhere, 16 across from bank to bank. The banks
    // lie at 1.
    const float depth = std::fabs(x) < 12 ? 0.5f : 2.0f;
    return std::fabs(z) < 8 ? -depth : 1.0f;
}

// One fight: the constructor lays out the ground and both armies, then Fight plays it to its end.
// The armies are used up by it, so Compare makes a new Duel for each seed.
struct Duel
{
    // The things and the lean are drawn before the armies. With the same seed, armies of different
    // sizes therefore meet on the same ground; another order of draws would change that.
    Duel(Place place, Army first, Army second, uint32_t seed)
        : random(seed), river(512, RiverBed, 0), match(place == Place::Ford ? &river : nullptr, seed)
    {
        AddThings(place);
        // In radians, up to about 34 degrees either way: turns the line between the armies, so
        // that they cross the woods or the village at different angles. At the ford it stays 0,
        // and they face each other straight across the river.
        const float lean = place == Place::Ford ? 0 : Number(-0.6f, 0.6f);
        for (int side = 0; side < 2; ++side)
        {
            // The fronts are opposite, and each home lies behind the middle. Without lean, side 0
            // starts at (0, -55) and looks along (0, 1), side 1 starts at (0, 55) and looks back.
            const Flat::Vec front = side ? Flat::Vec{-std::sin(lean), -std::cos(lean)}
                                         : Flat::Vec{std::sin(lean), std::cos(lean)};
            home[side] = Flat::Scale(front, -StartDistance);
            AddArmy(side, side ? second : first, front);
        }
        match.Run(1);
    }

    float Number(float from, float to) { return std::uniform_real_distribution<float>(from, to)(random); }

    void AddThings(Place place)
    {
        if (place == Place::Woods)
        {
            // 20 by 12 oaks. The shift of at most 3 is less than half the spacing of 7, so
            // neighbours can't change places.
            for (float x = -70; x < 70; x += 7)
            {
                for (float z = -42; z < 42; z += 7)
                {
                    match.AddEntity("ebps\\halvorn\\oak", -1, x + Number(-3, 3), z + Number(-3, 3));
                }
            }
        }
        if (place == Place::Village)
        {
            for (float x = -60; x < 60; x += 18)
            {
                for (float z = -36; z <= 36; z += 18)
                {
                    // Leaves out about one house in five of 35 plots, so the gaps differ with the
                    // seed.
                    if (Number(0, 1) < 0.8f)
                    {
                        match.AddEntity("ebps\\halvorn\\house", -1, x + Number(-3, 3), z + Number(-3, 3));
                    }
                }
            }
        }
    }

    /// In a row, in any order.
    void AddArmy(int side, Army army, Flat::Vec front)
    {
        std::vector<const char*> kinds(size_t(army.rifles), "sbps\\halvorn\\rifles");
        kinds.insert(kinds.end(), size_t(army.tanks), "sbps\\halvorn\\tank");
        std::shuffle(kinds.begin(), kinds.end(), random);
        // The front turned by a quarter: (0, 1) gives (1, 0). The y of a Flat::Vec is the z of the
        // world.
        const Flat::Vec right{front.y, -front.x};
        for (size_t i = 0; i < kinds.size(); ++i)
        {
            // Six to a row, 9 apart, with the first row centred on home: two squads stand at -4.5
            // and 4.5, six or more from -22.5 to 22.5. Later rows stand 9 further back each and
            // fill from the same end, so a short one isn't centred.
            const float across = (float(i % 6) - float(std::min<size_t>(kinds.size(), 6) - 1) / 2) * 9;
            const Flat::Vec at =
                Flat::Add(home[side], Flat::Add(Flat::Scale(right, across + Number(-1, 1)),
                                                Flat::Scale(front, Number(-4, 4) - float(i / 6) * 9)));
            match.AddSquad(kinds[i], side, at.x, at.y, front);
        }
    }

    // To the one squad, or to all of the side's if squad is null. A squad of the other side isn't
    // found here and gets no order.
    void Order(StandardCommand kind, int side, Squad* squad, Flat::Vec place)
    {
        std::vector<WorldCommandReceiver*> receivers;
        for (Squad* own : match.GetPlayer(side)->GetSquads())
        {
            if (!squad || own == squad)
            {
                receivers.push_back(own);
            }
        }
        match.Command(kind, match.GetPlayer(side), receivers, Bytes(place.x, place.y));
    }

    /// Every second: away from enemies who come near, else forward.
    void DrawBack(int side)
    {
        const std::vector<Squad*> squads = match.GetPlayer(side)->GetSquads();
        for (Squad* squad : squads)
        {
            // A squad without members has no front() to measure from.
            if (squad->Empty())
            {
                continue;
            }
            const Flat::Vec place = Flat::Of(squad->GetEntities().front()->GetPosition());
            const Entity* nearest = nullptr;
            for (const Entity* enemy : match.GetPlayer(1 - side)->GetEntities())
            {
                if (enemy->IsAlive() &&
                    (!nearest || Flat::Distance(place, Flat::Of(enemy->GetPosition())) <
                                     Flat::Distance(place, Flat::Of(nearest->GetPosition()))))
                {
                    nearest = enemy;
                }
            }
            if (!nearest)
            {
                continue;
            }
            const Flat::Vec away = Flat::Sub(place, Flat::Of(nearest->GetPosition()));
            const Entity& leader = *squad->GetEntities().front();
            // Four fifths of the leader's range, so that a squad which has drawn back still has
            // its enemy within reach: a range of 40 gives 32.
            const float reach = leader.GetController()->Get<CombatExt>()->GetRange() * 0.8f;
            // The :: is needed, because the method Order hides the type of that name here.
            const ::Order* now = squad->GetController()->GetOrders().GetCurrent();
            if (Flat::Length(away) < reach)
            {
                // Only 8 further at a time, as the direction is worked out anew in the next
                // second.
                Order(StandardCommand::Move, side, squad,
                      Flat::Add(place, Flat::Scale(Flat::Normalised(away, {0, 1}), 8)));
            }
            else if (!now || now->kind == ::Order::Move)
            {
                // Only for a squad that is idle or still on its way back. One that is already
                // attack-moving keeps its order instead of starting it again every second.
                Order(StandardCommand::AttackMove, side, squad, home[1 - side]);
            }
        }
    }

    // What the side's living members are worth, in the unit of squad costs. Each counts for its
    // part of the squad's cost, times the health it has left: with a cost of 300 for 6 members,
    // one at half health is worth 25. The division takes a squad to be made of its first kind of
    // member alone.
    float GetValue(int side)
    {
        float value = 0;
        for (const Entity* entity : match.GetPlayer(side)->GetEntities())
        {
            if (!entity->IsAlive() || !entity->GetSquad())
            {
                continue;
            }
            const SquadBag& bag = entity->GetSquad()->GetBlueprint()->QueryBag<SquadBag>();
            value +=
                float(bag.cost) / float(bag.members[0].second) * entity->GetHealth() / entity->GetMaxHealth();
        }
        return value;
    }

    /// What is left of the first army, less what is left of the second one.
    float Fight(Tactics first, Tactics second)
    {
        // Taken before the loop, whose counter hides the parameter second.
        const Tactics tactics[2] = {first, second};
        for (int side = 0; side < 2; ++side)
        {
            if (tactics[side] == Tactics::Attack)
            {
                // The others get no order at the start: those who hold never get one, and those
                // who draw back get theirs from DrawBack.
                Order(StandardCommand::AttackMove, side, nullptr, home[1 - side]);
            }
        }
        for (int second = 0; second < MaxSeconds; ++second)
        {
            if (GetValue(0) <= 0 || GetValue(1) <= 0)
            {
                break;
            }
            for (int side = 0; side < 2; ++side)
            {
                if (tactics[side] == Tactics::DrawBack)
                {
                    DrawBack(side);
                }
                else if (tactics[side] == Tactics::Attack && second % 30 == 29)
                {
                    // Again after 29 seconds, 59 and so on, so that squads which have come to rest
                    // on the way go on.
                    Order(StandardCommand::AttackMove, side, nullptr, home[1 - side]);
                }
            }
            match.RunSeconds(1);
        }
        return GetValue(0) - GetValue(1);
    }

    std::mt19937 random;
    // Must stand before match, which is given its address: members are made in this order and
    // destroyed in the reverse one.
    Ground river;
    Match match;
    Flat::Vec home[2];
};

// Needs a count of at least 1, since it divides by it. Seeds run from 1 to count for every row, so
// a row can be repeated and compared with the others.
void Compare(Place place, Army first, Tactics firstTactics, Army second, Tactics secondTactics, int count)
{
    int won = 0;
    float left = 0;
    for (int i = 0; i < count; ++i)
    {
        Duel duel(place, first, second, uint32_t(i) + 1);
        const float result = duel.Fight(firstTactics, secondTactics);
        won += result > 0;
        // As a share of the winner's own cost, negative when the second army wins. 400 left of
        // 1000 adds 0.4, and a loss to an army of 800 that keeps 200 takes off 0.25: over these
        // two fights, +8 % is printed. A draw adds 0 and isn't counted as won.
        left += result > 0 ? result / float(first.GetCost()) : result / float(second.GetCost());
    }
    // Adding half of count rounds to the nearest: 2 of 3 won is 201 / 3, or 67 %.
    std::printf("| %s | %s (%d) %s | %s (%d) %s | %d %% | %+.0f %% |\n", PlaceNames[int(place)],
                first.GetName().c_str(), first.GetCost(), TacticsNames[int(firstTactics)],
                second.GetName().c_str(), second.GetCost(), TacticsNames[int(secondTactics)],
                (won * 100 + count / 2) / count, double(left * 100 / float(count)));
    std::fflush(stdout);
}
}

int main(int argc, char** argv)
{
    // Comes first, because the costs and squads are looked up in the blueprints.
    LoadBlueprints(WrittenDataFolder());
    // Text that isn't a number gives 0 from atoi, and so one fight.
    const int count = argc > 1 ? std::max(1, std::atoi(argv[1])) : 100;
    std::printf("| ground | first army | second army | first wins | left over |\n|---|---|---|---|---|\n");
    // Rifles, then tanks. The same match-ups come back at twice the size, which shows whether
    // numbers alone shift the result.
    const Army pairs[][2] = {{{2, 0}, {0, 1}}, {{4, 0}, {0, 2}},  {{8, 0}, {0, 4}}, {{4, 2}, {0, 4}},
                             {{8, 0}, {4, 2}}, {{16, 0}, {0, 8}}, {{8, 4}, {0, 8}}, {{16, 0}, {8, 4}}};
    for (const Place place : {Place::Open, Place::Woods, Place::Village, Place::Ford})
    {
        // The std::string makes this compare the text, not the pointers. A name that isn't in the
        // list leaves only the head of the table.
        if (argc > 2 && PlaceNames[int(place)] != std::string(argv[2]))
        {
            continue;
        }
        for (const auto& [first, second] : pairs)
        {
            Compare(place, first, Tactics::Attack, second, Tactics::Attack, count);
        }
        // To be read against the third of the pairs, where the same armies both attack.
        Compare(place, {8, 0}, Tactics::Hold, {0, 4}, Tactics::Attack, count);
        Compare(place, {8, 0}, Tactics::Attack, {0, 4}, Tactics::Hold, count);
        Compare(place, {8, 0}, Tactics::Attack, {0, 4}, Tactics::DrawBack, count);
        Compare(place, {8, 0}, Tactics::DrawBack, {0, 4}, Tactics::Attack, count);
    }
}
