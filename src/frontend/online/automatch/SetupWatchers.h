#pragma once

#include <vector>

#include "frontend/core/dialogs/MessageBoxManager.h"
#include "kits/host/Time.h"
#include "net/core/UserId.h"

// They keep a message box open while a team is made or joined, and then ask for the automatch form.

/// Makes a team. Then it invites those players or, without any, starts the search.
class NormalSetupWatcher final : public MessageBoxStateWatch
{
public:
    explicit NormalSetupWatcher(std::vector<UserId> invitees) : mInvitees(std::move(invitees)) {}

    /// Leaves the team when it has not come to its end.
    ~NormalSetupWatcher() override;

    bool Poll() override;

private:
    enum class State
    {
        Beginning,
        CreatingTeam,
        Ready,
        Inviting,
        StartingSearch,
        Done
    };

    void InviteAll() const;
    void Finish();

    State mState = State::Beginning;
    Plat::Timer mTimer;
    std::vector<UserId> mInvitees;
};

/// Waits until the service has put the local player into the team whose invitation he has accepted.
class TeamAutomatchSetupWatcher final : public MessageBoxStateWatch
{
public:
    bool Poll() override;

private:
    Plat::Timer mTimer;
};
