/*
 * Plays random scripts in a match, saves it, loads it into a second match with the same script and
 * compares what both hold after the same number of frames. ScriptWriter makes the script text,
 * ScriptRun is a match that has run it, and the script's own Look function turns the reachable
 * state into text that can be compared. The second test changes the script between saving and
 * loading. It accepts that a function is lost, but not that it turns into another one.
 */
#include <algorithm>
#include <sstream>

#include <gtest/gtest.h>

#include "TestMatch.h"
#include "tests/support/Mutator.h"

using namespace TestMatch;

// Scripts that nobody would think of: what they hold after a saved game is what they would have held without
// it.

namespace
{
/// Writes random scripts. Their variables lead to tables and functions, which share others and change them.
class ScriptWriter
{
public:
    // Keeps a reference, so the Mutator must outlive the writer. The test draws its frame counts
    // from the same one.
    explicit ScriptWriter(Mutator& chance) : mChance(chance) {}

    std::string Write()
    {
        // Helpers that let random lines run without stopping at the first nonsense. Set and Get
        // ignore what is no table and a nil key, and go past metatables. Ask does follow __index,
        // under pcall, because Join can close a circle of metatables, which Lua reports as an
        // error. Call stops after 40 calls, since functions that call each other at random might
        // not end; Begin, added as a rule, sets the count back. The local `calls` is shared by
        // Call, Begin and Look, and a loaded game must keep it shared.
        std::string script = R"(
local calls = 0
local function Set(t, k, v) if type(t) == "table" and k ~= nil then rawset(t, k, v) end end
local function Get(t, k) if type(t) == "table" and k ~= nil then return rawget(t, k) end end
local function Call(f, x)
    if type(f) == "function" and calls < 40 then calls = calls + 1 return f(x) end
end
local function Join(t, m) if type(t) == "table" and type(m) == "table" then setmetatable(t, { __index = m }) end end
local function Ask(t, k) if type(t) == "table" then local good, v = pcall(function() return t[k] end) return good and v end end
function Begin() calls = 0 end
Rule_Add(Begin)
)";
        if (Chance(2))
        {
            // Puts a script function in the place of the program's, which lives on as the local
            // `send`. The last three arguments stay in `sent`, in turn: the first call has n = 1
            // and fills slot 2, the second fills slot 3, the third slot 1. Asked with "sent" it
            // hands out the table, which is how Look gets at it.
            script += R"(
local send, sent = World_GetGameTime, { n = 0 }
function World_GetGameTime(x)
    if x == "sent" then return sent end
    sent.n = sent.n + 1
    sent[sent.n % 3 + 1] = x or function() return sent end
    return send()
end
)";
        }
        mIsInFunction = false;
        // File locals, which the functions below close over and so share. Inside these three
        // values the names u, v and w still mean globals, because a Lua local begins after its own
        // statement.
        script += "local u, v, w = " + Value(2) + ", " + Value(2) + ", " + Value(2) + "\n";
        mIsInFunction = true;
        for (const char* name : {"F", "G", "H"})
        {
            // A local function is seen just by the text after it. If G is local, then a G in the
            // body of F means the global G, another variable.
            script += Chance(2) ? "function " : "local function ";
            script += name + std::string("(x)\n") + Lines(3) + "return " + Value(1) + "\nend\n";
        }
        mIsInFunction = false;
        // Functions as keys: the loaded match has made its own F and G, and the saved entries must
        // end up under those.
        script += "c = { [F or 0] = " + Value(2) + ", [G or 1] = " + Value(2) + ", x = " + Value(2) + " }\n";
        // These lines run whenever the script is loaded, so also in the second match before Load
        // puts the saved state over their results. The test starts OnInit's side, with
        // StartScript, just in the match that is saved.
        script += Lines(6);
        mIsInFunction = true;
        script += "function OnInit()\n" + Lines(8) + "end\n";
        // Look comes last so that it sees the file's locals. It first calls what the variables
        // hold, to bring hidden upvalues to light, with "or 0" because ipairs would stop at a nil.
        // Then it numbers tables and functions. If a and b are one empty table and c and d are
        // nil, the first list reads "table1 {2: 1 = table2 {0: nil } , 2 = <2> , nil }"; with two
        // separate tables the "<2>" would be "table3 {0: nil }".
        return script + Look;
    }

private:
    /// Numbers tables and functions as it meets them, so that who shares what shows.
    static constexpr const char* Look = R"(
function Look()
    calls = 0
    for _, f in ipairs { a or 0, b or 0, c or 0, d or 0, u or 0, v or 0, w or 0, F or 0, G or 0 } do pcall(Call, f, f) end
    local text, seen, count = {}, {}, 0
    local function Tell(value, depth)
        local kind = type(value)
        if kind ~= "table" and kind ~= "function" then
            text[#text + 1] = kind == "userdata" and "thing" or tostring(value)
        elseif seen[value] then
            text[#text + 1] = "<" .. seen[value] .. ">"
        else
            count = count + 1
            seen[value] = count
            text[#text + 1] = kind .. count
            if kind == "table" then
                text[#text + 1] = "{" .. #value .. ":"
                local keys = { pcall(pairs, value) }
                if keys[1] then
                    for k, v in keys[2], keys[3] do Tell(k) text[#text + 1] = "=" Tell(v) text[#text + 1] = "," end
                end
                for i = 1, 13 do -- keys that pairs refuses
                    local key = ({ a, b, c, d, F, G, H, K, u, v, w, _G["wave.1"], math.abs })[i]
                    if (type(key) == "table" or type(key) == "function") and rawget(value, key) ~= nil then
                        text[#text + 1] = "[" .. i .. "]="
                        Tell(rawget(value, key))
                    end
                end
                Tell(getmetatable(value))
                text[#text + 1] = "}"
            end
        end
    end
    for _, value in ipairs { { a, b, c, d }, { F, G, H }, { u, v, w } } do Tell(value) end
    for _, name in ipairs { "a", "b", "c", "d", "wave.1", 7, "World_GetPlayerCount", "K", "L" } do Tell(_G[name]) end
    Tell(math.kept) Tell(math.abs) Tell(World_GetGameTime("sent")) Tell(u) Tell(v) Tell(w)
    return table.concat(text, " ")
end)";

    // True one time in n: Pick(n) gives a number below n, which is also why Any can use it as an
    // index.
    bool Chance(size_t n) { return mChance.Pick(n) == 0; }

    template<size_t N> std::string Any(const char* const (&texts)[N]) { return texts[mChance.Pick(N)]; }

    /// Also what stands among the program's own, or in its place.
    std::string Variable()
    {
        // Whatever is listed here must be able to stand left of "=", because Line assigns to it as
        // well as reading it.
        return Chance(5)
                   ? Any({"math.kept", "math.abs", "_G['wave.1']", "_G[7]", "World_GetPlayerCount", "K", "L"})
                   : Any({"a", "b", "c", "d", "u", "v", "w"});
    }
    std::string Key()
    {
        // The texts go into the script as Lua source, so a string key brings its own quotes. A
        // variable may turn out to be nil, which Set and Get check for.
        return Chance(3) ? (Chance(2) ? Any({"F", "G", "H", "K"}) : Variable())
                         : Any({"1", "2", "3", "'x'", "'y'", "2.5", "true", "World_GetPlayerAt(1)", "'a.b'"});
    }

    std::string Value(int depth)
    {
        // At depth 0 just the first seven cases are open, and none of them calls Value again. The
        // nested ones pass depth - 1, so the text comes to an end.
        switch (mChance.Pick(depth > 0 ? 14 : 7))
        {
        case 0:
            return std::to_string(mChance.Pick(100));
        case 1:
            return "nil";
        case 2:
            // With an argument, the replaced World_GetGameTime, where the script has one, stores
            // the variable's value in `sent`.
            return Chance(4)
                       ? "World_GetGameTime(" + Variable() + ")"
                       : Any({"'text'", "true", "false", "World_GetPlayerAt(2)", "World_GetGameTime()"});
        case 3:
            // The parentheses around ipairs {} keep the first of its three results, the iterator
            // function, which has no name of its own in the script.
            return Any({"F", "G", "H", "math.floor", "World_GetGameTime", "table.insert", "(ipairs {})"});
        case 4:
        case 5:
            return Variable();
        case 6:
            return "Get(" + Variable() + ", " + Key() + ")";
        case 7:
        case 8:
            return "{ " + Value(depth - 1) + ", " + Value(depth - 1) + ", x = " + Value(depth - 1) + " }";
        case 9:
            return "{ y = " + Value(depth - 1) + " }";
        case 10:
        case 11:
            return "function(x)\n" + Lines(2, depth - 1) + "return " + Value(depth - 1) + " end";
        case 12:
            return "Call(" + Variable() + ", " + Value(depth - 1) + ")";
        default:
            return "Ask(" + Variable() + ", " + Key() + ")";
        }
    }

    std::string Lines(int most, int depth = 2)
    {
        std::string lines;
        // Between none and `most` lines. Each ends with a line break, so that the "return" or
        // "end" that callers append stands on its own.
        for (size_t i = mChance.Pick(size_t(most) + 1); i > 0; --i)
        {
            lines += Line(depth) + "\n";
        }
        return lines;
    }

    std::string Line(int depth)
    {
        // As in Value, depth 0 leaves just the cases that nest no further blocks.
        switch (mChance.Pick(depth > 0 ? 14 : 6))
        {
        case 0:
        case 1:
            return Variable() + " = " + Value(depth);
        case 2:
        case 3:
            return "Set(" + Variable() + ", " + Key() + ", " + Value(depth) + ")";
        case 4:
            // Takes out one of the function keys that c was made with.
            return Chance(2) ? "Set(c, " + std::string(Any({"F", "G"})) + ", nil)"
                             : "Call(" + Any({"a", "b", "u", "v", "F", "G"}) + ", " + Variable() + ")";
        case 5:
            return "Rule_Remove(" + Any({"F", "G", "H"}) + ")";
        case 6:
            return "Join(" + Variable() + ", " + Variable() + ")";
        case 7:
            // Two functions around one local n. With n = 5 the first returns {5} and then {{5}}; a
            // call of the second without an argument makes n 1 for both. If loading gave each its
            // own n, the two would drift apart.
            return "do local n = " + Value(depth - 1) + " " + Variable() +
                   " = function() n = { n } return n end " + Variable() + " = function(x) n = x or 1 end end";
        case 8:
            // Lua gives each round its own i, so these are three separate counters: the first
            // function returns 2, then 3, while the third begins with 4.
            return "for i = 1, 3 do Set(" + Variable() + ", i, function() i = i + 1 return i end) end";
        case 9:
            return "Rule_AddInterval(" + Any({"F", "G", "H"}) + ", " + Any({"0.2", "0.5", "1"}) + ")";
        case 10:
            // Nothing but the rule leads to this function until it runs. A game saved before then
            // has to carry the function along with the rule.
            return "Rule_AddOneShot(function()\n" + Lines(3, depth - 1) + "end, " + Any({"0.2", "1", "2"}) +
                   ")";
        case 11:
            return "if type(" + Variable() + ") == 'table' then\n" + Lines(2, depth - 1) + "end";
        case 12:
            // Outside of functions two imports in three are left out and leave an empty line. The
            // reason is given at mIsInFunction.
            return mIsInFunction || Chance(3) ? "import('" + Any({"more.vesk", "most.vesk"}) + "')" : "";
        default:
            // Raises an error on purpose. What the fatal handler hears is part of the compared
            // text, so both matches must fail alike.
            return "if not pcall(F) then error('F') end";
        }
    }

    Mutator& mChance;
    bool mIsInFunction = true; // a file's own functions have no name that a table as key would be part of
};

// A match with the script already run in it, but not started. The fatal handler holds `this`, so
// an object must stay where it was made.
struct ScriptRun : Match
{
    explicit ScriptRun(const std::string& script)
    {
        vesk = world->GetSimManager().GetVesk();
        // Set before the script runs, so that mistakes in its outermost lines are heard too.
        vesk->SetOnFatal([this](const char* text) { errors += text + std::string("\n"); });
        vesk->SetScriptDirectory("DATA:Scripts", "");
        // False for a random script that does not run through; the first test leaves such scripts
        // out.
        isGood = vesk->GetState()->RunString(script, false);
    }

    /// What it holds, and what went wrong since the last call.
    std::string Look()
    {
        // Two matches are alive at a time, so the right world has to be made current before script
        // code runs. The text comes out through a global, which is set to nil again because the
        // first test saves the loaded match after looking at it, and the text would otherwise go
        // into that saved game.
        World::SetCurrent(world);
        vesk->GetState()->RunString("__look = Look()", false);
        std::string text;
        vesk->GetState()->GetString("__look", text);
        vesk->GetState()->RunString("__look = nil", false);
        return text + "\n" + std::exchange(errors, {});
    }

    Vesk* vesk;
    std::string errors;
    bool isGood;
};
}

TEST(SavedScripts, GoOnAsTheyWouldHave)
{
    Mutator chance;
    ScriptWriter writer(chance);
    int played = 0, failed = 0;
    // Three differences are enough to look into. Since one script can add two, the count may end
    // at 4.
    for (int i = Mutator::Rounds(200); i > 0 && failed < 3; --i)
    {
        const std::string script = writer.Write();
        ScriptRun whole(script);
        // Uses up a round without being played; the last check makes sure that enough scripts
        // remain.
        if (!whole.isGood)
        {
            continue;
        }
        ++played;
        whole.vesk->StartScript();
        whole.Run(int(chance.Pick(12)));
        std::vector<uint8_t> saved = Save(whole);
        whole.errors.clear();
        // `whole` plays through without a load while the others take turns. If the frame counts
        // are 5, 3 and 7, the first loaded match starts from frame 5 and plays 3, then the second
        // starts from what the first saved and plays 7. An error that needs two loads to show is
        // found this way.
        for (int part = 0; part < 2; ++part)
        {
            ScriptRun loaded(script);
            // Forgets what running the script has reported, as was done for `whole`. Errors from
            // Load itself still count.
            loaded.errors.clear();
            Load(loaded, saved);
            const int frames = int(chance.Pick(12));
            whole.Run(frames);
            loaded.Run(frames);
            // Looking calls functions and changes variables, so both matches must be looked at
            // equally often to stay comparable.
            const std::string expected = whole.Look(), found = loaded.Look();
            EXPECT_EQ(found, expected) << "part " << part << " of\n" << script;
            failed += found != expected;
            saved = Save(loaded);
        }
    }
    EXPECT_GT(played, 50);
}

// Functions that were made in the match are looked for where they stood. Others stand there when somebody has
// mended the file.
TEST(SavedScripts, AFunctionOfAMendedFileIsTheSameOrLost)
{
    Mutator chance;
    // Called with 31 and 32, and with n = 2, these answer 2, text2, 22, 12, 2, 32 and nil. No
    // answer has a space in it, because they are read back word by word.
    const auto writeFunction = [&chance] {
        const std::string n = std::to_string(chance.Pick(3) + 1);
        const std::string functions[] = {
            "function() return " + n + " end",
            "function() return 'text" + n + "' end",
            "function() return Global" + n + " end",
            "function() return local" + n + " end",
            "function() return (function() return " + n + " end)() end",
            "function(x, y) return y end",
            "function(x) local y return y end",
        };
        return functions[chance.Pick(std::size(functions))];
    };
    const auto writeScript = [](const std::vector<std::string>& functions) {
        // The locals and globals have different numbers, so an answer shows which variable a
        // function is bound to. An entry that is nil after loading reads "lost".
        std::string script = R"(
            local local1, local2, local3 = 11, 12, 13
            Global1, Global2, Global3 = 21, 22, 23
            function Look()
                local answers = ""
                for i = 1, 4 do answers = answers .. (made[i] and tostring(made[i](31, 32)) or "lost") .. " " end
                return answers
            end
            function OnInit()
                made = {})";
        for (const std::string& function : functions)
        {
            script += "\nmade[#made + 1] = " + function;
        }
        // The first function also hangs on a rule, which does not come due because this test runs
        // no frames.
        return script + "\nRule_AddOneShot(made[1], 100)\nend";
    };
    int lost = 0, found = 0;
    for (int i = Mutator::Rounds(200); i > 0; --i)
    {
        std::vector<std::string> functions(4);
        std::ranges::generate(functions, writeFunction);
        ScriptRun whole(writeScript(functions));
        whole.vesk->StartScript();
        const std::vector<uint8_t> saved = Save(whole);

        // One function gets a new text, which may by chance be the old one. Then up to two copies
        // of another go in anywhere, so those behind move down: with two put in at the front, the
        // first function stands third.
        functions[chance.Pick(4)] = writeFunction();
        functions.insert(functions.begin() + ptrdiff_t(chance.Pick(5)), chance.Pick(3), writeFunction());
        const std::string mended = writeScript(functions);
        ScriptRun loaded(mended);
        std::string warnings;
        loaded.vesk->SetOnWarning([&warnings](const char* text) { warnings += text; });
        // StartScript is not called for the mended script, so `made` comes from the saved game and
        // not from OnInit.
        Load(loaded, saved);
        std::istringstream before(whole.Look()), after(loaded.Look());
        for (int place = 0; place < 4; ++place)
        {
            std::string expected, answer;
            before >> expected;
            after >> answer;
            const bool isLost = answer == "lost";
            (isLost ? lost : found) += 1;
            EXPECT_TRUE(isLost || answer == expected) << expected << " became " << answer << " in" << mended;
            // For the first function, the one on the rule, a warning must come exactly when it is
            // lost. The other three places are not tied to warnings.
            EXPECT_TRUE(place > 0 || isLost != warnings.empty()) << warnings;
        }
    }
    // Either count alone could pass with a loader that loses everything or one that is never put
    // to the test, so both outcomes have to be frequent.
    EXPECT_GT(lost, 50);
    EXPECT_GT(found, 50);
}
