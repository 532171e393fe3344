#pragma once

#include "tools/service/Shared.h"

namespace Ostra
{

/// Wrong passwords and secret answers. They are counted for each account and address, so that nobody can lock
/// an owner out from somewhere else.
class Guesses
{
public:
    enum Kind
    {
        Password, // ten are free; then comes a pause that doubles each time, up to five minutes
        Answer    // a quarter of an hour after every fifth
    };

    explicit Guesses(Shared& shared) : mShared(shared), mDatabase(shared.database) {}

    /// Seconds until the next try from there is looked at; 0: now.
    int64_t GetPause(const Session& session, Id account, Kind kind);
    /// It stays counted when the call is refused afterwards.
    void CountWrong(const Session& session, Id account, Kind kind);
    void Forget(const Session& session, Id account, Kind kind);

private:
    Shared& mShared;
    Database& mDatabase;
};

}
