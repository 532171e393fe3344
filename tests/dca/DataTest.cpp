/*
 * Checks how a Data object, built from a DataBP, limits its values and tells its callbacks of
 * changes, and how a DataBP repairs or refuses what it loads. Callbacks get a number that runs on
 * through events, states and variables, so in MakeTank's tank hit is 0, engine 1, health 2 and
 * speed 3. The last two tests write a DTBP chunk into memory by hand, rewind the stream and load
 * from it.
 */
#include "dca/Data.h"

#include <functional>

#include "kits/fault/TestLog.h"
#include "kits/vault/Chunky.h"

#include <gtest/gtest.h>

namespace
{
using namespace dca;

const Key hit = GetKey("hit"), engine = GetKey("engine"), off = GetKey("off"), running = GetKey("running"),
          health = GetKey("health"), speed = GetKey("speed");

DataBP MakeTank()
{
    DataBP tank;
    tank.AddEvent(hit);
    // The state added first is the one that a new Data starts in and that Reset goes back to.
    tank.AddState(engine, off);
    tank.AddState(engine, running);
    tank.AddVariable({health, 80});
    tank.AddVariable({speed, 0, -5, 15});
    return tank;
}

struct Watcher : DataBP::Callback
{
    std::function<void(Data&, uint32_t)> onChanged = [](Data&, uint32_t) {};
    std::vector<uint32_t> ids;

    void OnChanged(Context*, Data& data, uint32_t id) override
    {
        // Noted before the handler runs, so that a change made inside the handler is listed after
        // its cause.
        ids.push_back(id);
        onChanged(data, id);
    }
};

TEST(DcaData, TellsOfRealChangesOnly)
{
    const DataBP tank = MakeTank();
    Data data(tank);
    Watcher watcher;
    bool wasFired = false;
    watcher.onChanged = [&](Data& changed, uint32_t id) { wasFired |= id == 0 && changed.IsEventFired(hit); };
    data.AddCallback(&watcher);

    // From 80 the value goes to its upper limit, 100, and tells of 2. The 101 below is cut to 100
    // as well, which changes nothing, so nobody is told.
    data.SetVariable(health, 150);
    EXPECT_EQ(data.GetVariable(health), 100);
    data.SetVariable(health, 101);
    data.SetVariable(GetKey("unknown"), 1);
    data.SetVariable(speed, -9);
    EXPECT_EQ(data.GetVariable(speed), -5);
    data.SetState(engine, off);
    data.SetState(engine, GetKey("flying"));
    data.SetState(engine, running);
    data.SetEvent(GetKey("unknown"));
    // The event counts as fired while the callbacks run and no longer after SetEvent returns, so
    // the handler has to look for it.
    data.SetEvent(hit);

    EXPECT_EQ(watcher.ids, (std::vector<uint32_t>{2, 3, 1, 0}));
    EXPECT_TRUE(wasFired);
    EXPECT_FALSE(data.IsEventFired(hit));

    data.Reset();
    EXPECT_EQ(data.GetVariable(health), 80);
    EXPECT_EQ(data.GetState(engine), off);
    EXPECT_EQ(watcher.ids.size(), 4u);
}

TEST(DcaData, DoesNotCallWhatWasRemovedMeanwhile)
{
    const DataBP tank = MakeTank();
    Data data(tank);
    Watcher first, second;
    // The health change reaches first, whose handler changes speed; that inner change reaches
    // first again and removes second. Neither the inner nor the outer round may call second after
    // that.
    first.onChanged = [&](Data& changed, uint32_t id) {
        if (id == 2)
        {
            changed.SetVariable(speed, 3); // a change within the change
        }
        else
        {
            changed.RemoveCallback(&second);
        }
    };
    data.AddCallback(&first);
    data.AddCallback(&second);

    data.SetVariable(health, 10);

    EXPECT_EQ(first.ids.size(), 2u);
    EXPECT_TRUE(second.ids.empty());
}

TEST(DcaData, EndsAChangeThatCausesItself)
{
    Fault::TestLog log;
    const DataBP tank = MakeTank();
    Data data(tank);
    Watcher watcher;
    // Setting the event from its own callback would go on without end, so it has to be cut off,
    // with a single report.
    watcher.onChanged = [&](Data& changed, uint32_t) { changed.SetEvent(hit); };
    data.AddCallback(&watcher);

    data.SetEvent(hit);

    EXPECT_EQ(log.Count(dbChannel("ART")), 1);
    EXPECT_FALSE(data.IsEventFired(hit));
}

TEST(DcaData, RepairsStoredVariables)
{
    Fault::TestLog log;
    std::vector<uint8_t> bytes;
    RamStream stream(bytes);
    Chunky out(stream);
    out.WriteDataChunk(dbChannel("DTBP"), 3);
    out.WriteU32(0);
    out.WriteU32(0);
    out.WriteU32(4);
    const auto write = [&](const char* name, float initial, float minimum, float maximum) {
        out.WriteString(std::string_view(name));
        out.WriteF32(initial);
        out.WriteF32(minimum);
        out.WriteF32(maximum);
    };
    write("health", 150, 0, 100);
    write("angle", 0, NAN, INFINITY);
    write("health", 7, 0, 9); // the first one counts
    write("speed", 1, 0, 2);
    // One flag for each stored record, the dropped duplicate included: speed takes the fourth
    // flag, 0, although it ends up as the third variable.
    const uint8_t wraps[] = {0, 1, 1, 0};
    out.WriteArray(wraps, 4);
    out.PopChunk();

    stream.SetPosition(0);
    Chunky in(stream);
    DataBP loaded;
    loaded.Load(in);

    ASSERT_EQ(loaded.GetVariables().size(), 3u);
    EXPECT_EQ(loaded.GetVariableDefault(health), 100);
    EXPECT_EQ(loaded.GetVariables()[1].minimum, 0);
    EXPECT_EQ(loaded.GetVariables()[1].maximum, 100);
    EXPECT_TRUE(loaded.GetVariables()[1].wraps);
    EXPECT_FALSE(loaded.GetVariables()[2].wraps);
    EXPECT_EQ(log.Count(dbChannel("ART")), 3);
}

TEST(DcaData, RefusesCountsThatCannotBe)
{
    std::vector<uint8_t> bytes;
    RamStream stream(bytes);
    Chunky out(stream);
    out.WriteDataChunk(dbChannel("DTBP"), 3);
    out.WriteU32(0);
    out.WriteU32(0);
    // Promises 1,073,741,824 variables, of which no byte follows. Loading has to throw and leave
    // the two variables of the tank in place.
    out.WriteU32(0x40000000);
    out.PopChunk();
    stream.SetPosition(0);
    Chunky in(stream);
    DataBP loaded = MakeTank();
    EXPECT_THROW(loaded.Load(in), std::exception);
    EXPECT_EQ(loaded.GetVariables().size(), 2u); // as it was
}
}
