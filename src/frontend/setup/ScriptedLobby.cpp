#include "frontend/setup/ScriptedLobby.h"

#include "frontend/setup/Lobby.h"
#include "frontend/setup/MatchSetupHelpers.h"
#include "kits/host/Time.h"
#include "kits/pack/SetupInterface.h"
#include "match/setup/MatchSettings.h"

void ScriptedLobby::Host(std::u16string name, std::u16string scenario)
{
    mName = std::move(name);
    mScenario = std::move(scenario);
}

void ScriptedLobby::JoinByName(std::u16string name, int seconds)
{
    mName = std::move(name);
    mDeadline = Plat::Time::GetSeconds() + seconds;
}

void ScriptedLobby::JoinByAddress(const std::string& address)
{
    constexpr int patience = 30; // seconds: the host may have been started a moment later
    const bool hasPort = address.find(':') != std::string::npos;
    mAddress = "WINaddr:" + address + (hasPort ? ";" : ":6112;");
    mDeadline = Plat::Time::GetSeconds() + patience;
}

void ScriptedLobby::Update()
{
    Net::MatchInterface& match = Lobby::GetMatch();
    if (mState == State::SigningIn && SignIn())
    {
        mState = State::Searching;
    }
    if (mState == State::Searching)
    {
        if (Plat::Time::GetSeconds() > mDeadline)
        {
            Fail("there is no such game");
        }
        else if (match.IsConnected()) // still in an earlier one
        {
            match.Disconnect();
        }
        else if (match.IsIdle())
        {
            Connect();
        }
    }
    else if (mState == State::InLobby && !match.IsConnected())
    {
        Fail("the connection to the game is lost");
    }
}

/// True when it is done.
bool ScriptedLobby::SignIn()
{
    constexpr int controller = Net::LocalController;
    Net::AccountInterface& accounts = Lobby::GetAccount();
    if (accounts.HasSelectedProfile(controller))
    {
        return true;
    }
    if (accounts.IsLoggingIn() || accounts.IsSelectingProfile(controller))
    {
        return false;
    }
    std::vector<Net::AccountUsers> stored;
    accounts.GetStoredAccounts(stored);
    const auto own = std::ranges::find_if(stored, &Net::AccountUsers::isOffline);
    if (own == stored.end() || own->profiles.empty() || ++mSignInRequests > 2) // a login and a selection
    {
        Fail("this machine has no account to play on");
    }
    else if (accounts.IsLoggedIn(controller))
    {
        accounts.SelectProfile(controller, own->profiles.front().name);
    }
    else
    {
        accounts.Login(controller, own->name, {});
    }
    return false;
}

void ScriptedLobby::Connect()
{
    constexpr auto network = Net::AdvertisementInfo::Service::LocalNetwork;
    Net::AdvertisementInterface& advertisements = Lobby::GetAdvertisements();
    if (IsHost())
    {
        mState = State::Connecting;
        advertisements.Host(network, mName, MatchType::Basic, mScenario, Lobby::SeatCount, {});
        return;
    }
    std::vector<Net::AdvertisementInfo> games;
    if (mAddress.empty())
    {
        advertisements.GetAdvertisements(Net::AdvertisementInterface::Source::LocalNetwork, games);
        std::erase_if(games, [this](const Net::AdvertisementInfo& game) { return game.name != mName; });
    }
    else
    {
        games.emplace_back().url = mAddress;
        games.back().service = network;
    }
    if (!games.empty())
    {
        mState = State::Connecting;
        advertisements.Join(games.front());
    }
}

void ScriptedLobby::OnAdvertisementEvent(const Net::AdvertisementEvent& event)
{
    const auto* joined = event.As<Net::JoinEvent>();
    if (mState != State::Connecting || (!joined && !event.As<Net::HostEvent>()))
    {
        return;
    }
    if (joined && joined->result == Net::JoinEvent::R_ConnectFailed)
    {
        mState = State::Searching; // no answer yet
        return;
    }
    if (!event.success)
    {
        Fail(joined ? Net::JoinEvent::GetResultName(joined->result) : "the game could not be hosted");
        return;
    }
    mState = State::InLobby;
    mArbitrator = std::make_unique<MatchSetupHelpers::SetupArbitrator>(
        [this](const MatchStartRecord& record) {
            mState = State::Started;
            if (!MatchSetupHelpers::PopulateGameInfo(record))
            {
                Fail("the match can't be played");
            }
        },
        [](int32_t seconds) { dbTimeStampedTracefAux("SFE -- countdown %d", seconds); });
    if (IsHost())
    {
        SetUpSeatsAndRules();
    }
}

/// All places of the map are for humans, and the rules are the mod's own.
void ScriptedLobby::SetUpSeatsAndRules() const
{
    using Type = Net::SlotInfo::Type;
    const ScenarioDesc scenario = Lobby::FindScenario(mScenario);
    MatchSettings settings(MatchSetupHelpers::BuildDefaultSettings());
    settings.category = MatchCategory::Classic;
    settings.mapSize = MatchSetupHelpers::GetScenarioFileSize(scenario);
    for (uint32_t slot = 0; slot < Lobby::SeatCount; ++slot)
    {
        const auto team = uint8_t(slot / Lobby::TeamSize);
        const bool isOnMap = slot % Lobby::TeamSize < scenario.maxPlayers / 2;
        Lobby::GetMatch().SetSlot(slot, isOnMap ? Type::Human : Type::Closed, team, team, team, 0);
        if (!isOnMap)
        {
            settings.fixedSlots.push_back(int32_t(slot));
        }
    }
    Lobby::PublishSettings(settings);
}

void ScriptedLobby::ChooseSeat(const std::string& race, uint8_t team)
{
    if (mState != State::InLobby)
    {
        return;
    }
    mWish = {team, uint8_t(Lobby::GetModSetup()->GetRaceIndex(race.c_str()))};
    const Net::PlayerInfo player = Lobby::GetLocalPlayer();
    if (HasWantedSeat())
    {
        if (!player.slot.isReady)
        {
            Lobby::GetMatch().SetReady(player.user, true);
        }
        return;
    }

    // The player's own seat, else an open one, else one whose player wants to move as well.
    const auto getRank = [&](const Net::SlotInfo& slot) {
        const bool isToBeHad = slot.team == team && slot.type == Net::SlotInfo::Type::Human;
        if (!isToBeHad)
        {
            return 0;
        }
        if (slot.user == player.user)
        {
            return 3;
        }
        if (Lobby::IsOpen(slot))
        {
            return 2;
        }
        if (slot.isReady)
        {
            return 0;
        }
        return 1;
    };
    const Net::MatchInfo match = Lobby::GetMatchInfo();
    const auto best = std::ranges::max_element(match.slots, {}, getRank);
    if (best != match.slots.end() && getRank(*best) > 0)
    {
        Lobby::GetMatch().RequestSlot(player.user, best->index, {.army = mWish->army, .customData = {}});
    }
}

bool ScriptedLobby::HasWantedSeat() const
{
    const Net::SlotInfo slot = Lobby::GetLocalPlayer().slot;
    return mWish && slot.team == mWish->team && slot.army == mWish->army;
}

void ScriptedLobby::OnMatchEvent(const Net::MatchEvent& event)
{
    if (mState != State::InLobby)
    {
        return;
    }
    if (const auto* swap = event.As<Net::SwapSlotRequestEvent>())
    {
        const bool isContent = mWish && Lobby::GetLocalPlayer().slot.team == mWish->team;
        Lobby::GetMatch().ReplyToSwap(swap->request.id,
                                      isContent ? Net::SwapReply::Decline : Net::SwapReply::Accept);
    }
    else if (event.As<Net::HostMigrationEvent>())
    {
        Fail("the host has gone");
    }
}

int ScriptedLobby::GetClientCount() const
{
    return mState == State::InLobby ? std::max(int(Lobby::GetPlayers().size()) - 1, 0) : 0;
}

bool ScriptedLobby::AreAllReady() const
{
    return mState == State::InLobby && HasWantedSeat() && MatchSetupHelpers::AllPlayersReady();
}

void ScriptedLobby::Start()
{
    if (mState != State::InLobby)
    {
        return;
    }
    if (!MatchSetupHelpers::ApplyMatchToGameInfo(false))
    {
        Fail("the match can't be played");
        return;
    }
    Lobby::GetMatch().SetJoinable(false);
    mArbitrator->StartNow();
}

void ScriptedLobby::Fail(const char* reason)
{
    dbTimeStampedTracefAux("SFE -- networked match failed: %s", reason);
    mState = State::Failed;
    if (Lobby::GetMatch().IsConnected())
    {
        Lobby::GetMatch().Disconnect();
    }
}
