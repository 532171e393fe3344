/*
 * Evaluates conditions over an object's events, states and variables, and watches which of them
 * change. The first test checks single conditions against live data, against the definition's
 * initial values and after saving and loading. The others bind a collection to a Data object,
 * whose setters then call back into Flips, and compare the text it gathers. Dependencies have to
 * be built after the conditions are added and before anything is bound.
 */
#include "dca/ConditionCollection.h"

#include "kits/vault/Chunky.h"

#include <gtest/gtest.h>

namespace
{
using namespace dca;

const Key hit = GetKey("hit"), health = GetKey("health"), speed = GetKey("speed"), mode = GetKey("mode"),
          calm = GetKey("calm"), alarmed = GetKey("alarmed");

// The first state added is the initial one, so a soldier begins calm, with health 50 and speed 5.
DataBP MakeSoldier()
{
    DataBP soldier;
    soldier.AddEvent(hit);
    soldier.AddState(mode, calm);
    soldier.AddState(mode, alarmed);
    soldier.AddVariable({health, 50});
    soldier.AddVariable({speed, 5});
    return soldier;
}

// Terms in group 0 must all hold. Of those in group 1 a single true one is enough, but it can not
// make up for a false term in group 0.
SubCondition Or(SubCondition term)
{
    term.group = 1;
    return term;
}

SubCondition Not(SubCondition term)
{
    term.negate = true;
    return term;
}

TEST(DcaCondition, JoinsItsTerms)
{
    // Speed is exactly 5, so these two differ just in whether the bound counts.
    const SubCondition yes = SubCondition::Compares(speed, SubCondition::GreaterEqual, 5);
    const SubCondition no = SubCondition::Compares(speed, SubCondition::Greater, 5);
    // Two cases are easily confused: a condition without terms holds, while one with a default
    // term does not. An unknown variable reads as 0.
    const struct
    {
        const char* what;
        std::vector<SubCondition> terms;
        bool holds;
    } cases[] = {
        {"nothing asked", {}, true},
        {"all true", {yes, SubCondition::InState(mode, calm), SubCondition::InRange(health, 50, 60)}, true},
        {"at most, on the bound", {SubCondition::Compares(speed, SubCondition::LessEqual, 5)}, true},
        {"at most, beyond it", {SubCondition::Compares(speed, SubCondition::LessEqual, 4.9f)}, false},
        {"less, on the bound", {SubCondition::Compares(speed, SubCondition::Less, 5)}, false},
        {"not equal", {SubCondition::Compares(speed, SubCondition::NotEqual, 5)}, false},
        {"one false", {yes, no}, false},
        {"no choice true", {yes, Or(no), Or(Not(yes))}, false},
        {"one choice true", {yes, Or(no), Or(yes)}, true},
        {"a choice does not help", {no, Or(yes)}, false},
        {"an event that is not fired", {SubCondition::OnEvent(hit)}, false},
        {"its opposite", {Not(SubCondition::OnEvent(hit))}, true},
        {"empty range", {SubCondition::InRange(health, 60, 50)}, false},
        {"unknown names", {SubCondition::Compares(GetKey("?"), SubCondition::Equal, 0)}, true},
        {"no term at all", {SubCondition()}, false},
    };
    const DataBP soldier = MakeSoldier();
    const Data data(soldier);
    for (const auto& test : cases)
    {
        ConditionBP condition;
        condition.terms = test.terms;
        EXPECT_EQ(condition.Evaluate(data), test.holds) << test.what;
        // A new Data object has the definition's initial values, so both ways must agree.
        EXPECT_EQ(condition.EvaluateInitial(soldier), test.holds) << test.what;

        std::vector<uint8_t> bytes;
        RamStream stream(bytes);
        Chunky out(stream);
        condition.Save(out);
        stream.SetPosition(0);
        Chunky in(stream);
        ConditionBP loaded;
        loaded.Load(in);
        EXPECT_TRUE(loaded.IsSameAs(condition)) << test.what;
        EXPECT_EQ(loaded.Evaluate(data), test.holds) << test.what;
    }
}

// Notes each report as owner and sign, and a dot when a round of reports is finished: "7+." means
// that condition 7 began to hold.
struct Flips : ConditionCollection
{
    using ConditionCollection::ConditionCollection;
    std::string seen;
    // Optional reaction to a report; an empty function would throw if called, hence the check.
    std::function<void(Data&, int, bool)> then;

    void OnConditionChanged(Context*, Data& data, int owner, bool holds) override
    {
        seen += std::to_string(owner) + (holds ? "+" : "-");
        if (then)
        {
            then(data, owner, holds);
        }
    }
    void OnConditionsUpdated(Context*, Data&) override { seen += "."; }
};

TEST(DcaConditionCollection, ReportsFlipsAndEveryEvent)
{
    const DataBP soldier = MakeSoldier();
    ConditionCollectionBP conditions(soldier);
    // The number at the end is handed back in the reports as the owner.
    conditions.AddCondition({{SubCondition::Compares(health, SubCondition::Less, 20)}}, 7);
    conditions.AddCondition({{SubCondition::OnEvent(hit)}}, 8);
    conditions.BuildDependencies();
    Data data(soldier);
    {
        Flips flips(conditions);
        flips.Bind(data);
        // 30 changes nothing, 19 gives "7+.", 5 keeps it true, and 20 gives "7-." because the
        // bound is excluded.
        for (const float value : {30.f, 19.f, 5.f, 20.f})
        {
            data.SetVariable(health, value);
        }
        data.SetEvent(hit);
        // Events are reported each time and have no "8-". Speed occurs in no condition, so its
        // change leaves no trace, not even a dot.
        data.SetEvent(hit);
        data.SetVariable(speed, 1);
        EXPECT_EQ(flips.seen, "7+.7-.8+.8+.");
    }
    // The collection must have detached itself in its destructor, or this would call an object
    // that no longer exists.
    data.SetVariable(health, 1); // the watcher is gone
}

TEST(DcaConditionCollection, SeesTheChangeThatItsReportMakes)
{
    const DataBP soldier = MakeSoldier();
    ConditionCollectionBP conditions(soldier);
    conditions.AddCondition({{SubCondition::Compares(health, SubCondition::Less, 20)}}, 0);
    conditions.BuildDependencies();
    Data data(soldier);
    Flips flips(conditions);
    flips.then = [](Data& changed, int, bool holds) {
        if (holds)
        {
            // Changes the data from within the report, so a second round runs inside the first.
            changed.SetVariable(health, 90); // healed at once
        }
    };
    flips.Bind(data);

    data.SetVariable(health, 10);
    data.SetVariable(health, 10);

    // At 10 comes "0+", the healing to 90 gives "0-", then the inner and the outer round each add
    // a dot. Health is 90 afterwards, so the second call flips it again.
    EXPECT_EQ(flips.seen, "0+0-..0+0-..");
}
}
