/*
 * Counts wrong tries in a table and works out from the count and the time of the last one how long
 * the next must wait. CountWrong adds a try, GetPause tells what is left of the pause, and Forget
 * clears the row; refusing a call is left to whoever asks GetPause.
 */
#include "tools/service/Guesses.h"

#include <algorithm>

#include "kits/host/Time.h"

namespace Ostra
{

namespace
{
constexpr int64_t DaySeconds = 24 * 3600;

int64_t GetPauseAfter(Guesses::Kind kind, int count)
{
    constexpr int freeAnswers = 5, lockSeconds = 15 * 60, freePasswords = 10, longestPause = 300;
    if (kind == Guesses::Answer)
    {
        // The fifth and the tenth wrong answer lock for 900 s; the sixth costs nothing.
        return count % freeAnswers == 0 ? lockSeconds : 0;
    }
    // The 10th costs 1 s, the 11th 2 s, the 18th 256 s, and from the 19th on it is 300 s. The
    // inner limit keeps the shift from overflowing.
    return count < freePasswords ? 0 : std::min(1 << std::min(count - freePasswords, 16), longestPause);
}
}

int64_t Guesses::GetPause(const Session& session, Id account, Kind kind)
{
    const auto rows = mDatabase.Query<int, int64_t>(
        "SELECT count, last FROM guesses WHERE account = ? AND address = ? AND kind = ?", account, session.ip,
        kind);
    if (rows.empty())
    {
        return 0;
    }
    const auto& [count, last] = rows.front();
    const int64_t pause = GetPauseAfter(kind, count);
    // A clock that was set back must not make it longer.
    return std::clamp<int64_t>(last + pause - Plat::Time::GetSeconds(), 0, pause);
}

void Guesses::CountWrong(const Session& session, Id account, Kind kind)
{
    const int64_t now = Plat::Time::GetSeconds();
    // A day without another wrong try wipes the count.
    mDatabase.Execute("DELETE FROM guesses WHERE last < ?", now - DaySeconds);
    mDatabase.Execute("INSERT INTO guesses VALUES (?, ?, ?, 1, ?)"
                      " ON CONFLICT DO UPDATE SET count = count + 1, last = excluded.last",
                      account, session.ip, kind, now);
    mDatabase.Commit();
    const int count =
        *mDatabase.QueryOne<int>("SELECT count FROM guesses WHERE account = ? AND address = ? AND kind = ?",
                                 account, session.ip, kind);
    const int64_t pause = GetPauseAfter(kind, count);
    mShared.log.Write(session.ip, "%s for %S, number %d%s",
                      kind == Password ? "wrong password" : "wrong secret answer",
                      mShared.GetAccountName(account), count,
                      pause > 0 ? Fault::Format("; the next is looked at in %lld s", pause) : "");
}

void Guesses::Forget(const Session& session, Id account, Kind kind)
{
    mDatabase.Execute("DELETE FROM guesses WHERE account = ? AND address = ? AND kind = ?", account,
                      session.ip, kind);
}

}
