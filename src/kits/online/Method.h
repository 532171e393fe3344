#pragma once

#include "kits/online/Values.h"

namespace OnlineKit
{

template<class... T> using In = std::tuple<T...>;
template<class... T> using Out = std::tuple<T...>;

/// What a call to the service looks like on the wire. The program's stubs and the service's handlers are both
/// made from it.
template<uint8_t ProtocolNumber, uint32_t Number, class ParameterList, class ResultList = Out<>> struct Method
{
    static constexpr uint8_t ProtocolId = ProtocolNumber;
    static constexpr uint32_t Id = Number;
    using Parameters = ParameterList;
    using Results = ResultList;
};

/// The calls of this layer itself. Those of the game are in OstraMethods.h.
namespace Methods
{
using Quazal::GatheringHolder, Quazal::StationURL, Quazal::String;
using Id = uint32_t;
using Ids = std::vector<uint32_t>;
using Strings = std::vector<String>;

// clang-format off
/// Access key, name, password, wire version -> principal id, message
using SessionLogin        = Method<1, 1, In<String, String, String, uint32_t>, Out<Id, String>>;
using SessionLogout       = Method<1, 2, In<>>;

using RegisterLocalURLs   = Method<2, 1, In<Id, std::vector<StationURL>>>;
using LaunchSession       = Method<2, 2, In<Id, StationURL>>;
using UpdateSessionURL    = Method<2, 3, In<Id>>;
using SetGatheringState   = Method<2, 4, In<Id, uint32_t>>;
using UpdateGathering     = Method<2, 5, In<GatheringHolder>>;
using Participate         = Method<2, 6, In<Id, String>>;
using CancelParticipation = Method<2, 7, In<Id, String>>;

/// Kind and id of the recipient, class name, subject, body
using DeliverMessage      = Method<3, 1, In<uint32_t, Id, String, String, String>>;

using RequestFriendship   = Method<4, 1, In<String>>;
using AcceptFriendship    = Method<4, 2, In<Id>>;
using DeclineFriendship   = Method<4, 3, In<Id>>;
using Ignore              = Method<4, 4, In<String>>;
using ClearRelationship   = Method<4, 5, In<Id>>;
using ListRelationships   = Method<4, 6, In<uint8_t>, Out<Ids, Strings>>;

using SetStatusText       = Method<5, 1, In<String>>;
using GetStatusText       = Method<5, 2, In<Id>, Out<String>>;

/// Those that are about to be probed: each is pushed the caller's public URL, and probes back.
using RequestProbes       = Method<6, 1, In<Ids>>;
// clang-format on
}

}
