#include <map>

#include "kits/fault/Fault.h"
#include "kits/fault/Format.h"
#include "net/online/session/RendezvousManager.h"

namespace Net
{

namespace
{

struct Facility
{
    using Names = std::map<uint32_t, const char*>;

    const char *shortName, *errorClass, *successClass;
    Names errors, successes;
};

const std::map<uint32_t, Facility>& GetFacilities()
{
    // clang-format off
    static const std::map<uint32_t, Facility> facilities = {
        {1, {"Core", "CoreErrorCode", "CoreSuccessCode",
             {{1, "Unknown"}, {2, "NotImplemented"}, {3, "InvalidPointer"}, {4, "OperationAborted"},
              {5, "Exception"}, {6, "AccessDenied"}, {7, "InvalidHandle"}, {8, "InvalidIndex"},
              {9, "OutOfMemory"}, {10, "InvalidArgument"}, {11, "Timeout"}, {12, "InitializationFailure"},
              {13, "CallInitiationFailure"}, {14, "RegistrationError"}, {15, "BufferOverflow"}},
             {{1, "Success"}, {2, "SuccessPending"}}}},
        {2, {"DDL", "DDLErrorCode", "DDLSuccessCode", {{1, "InvalidSignature"}, {2, "IncorrectVersion"}}, {}}},
        {3, {"RendezVous", "RendezVousErrorCode", "RendezVousSuccessCode",
             {{1, "ConnectionFailure"}, {2, "NotAuthenticated"}, {100, "InvalidUsername"},
              {101, "InvalidPassword"}, {102, "UsernameAlreadyExists"}, {103, "AccountDisabled"},
              {104, "AccountExpired"}, {105, "ConcurrentLoginDenied"}, {106, "EncryptionFailure"},
              {107, "InvalidPID"}, {108, "MaxConnectionsReached"}, {109, "InvalidGID"}}, {}}},
        {4, {"PythonCore", "PythonCoreErrorCode", "PythonCoreSuccessCode",
             {{1, "Exception"}, {2, "TypeError"}, {3, "IndexError"}, {4, "InvalidReference"},
              {5, "CallFailure"}, {6, "MemoryError"}, {7, "KeyError"}, {8, "OperationError"},
              {9, "ConversionError"}, {10, "ValidationError"}}, {}}},
        {5, {"Transport", "TransportErrorCode", "TransportSuccessCode",
             {{1, "Unknown"}, {2, "ConnectionFailure"}, {3, "InvalidUrl"}, {4, "InvalidKey"},
              {5, "InvalidURLType"}, {6, "DuplicateEndpoint"}, {7, "IOError"}, {8, "Timeout"},
              {9, "ConnectionReset"}, {10, "IncorrectRemoteAuthentication"}, {11, "ServerRequestError"}}, {}}},
        {6, {"DOCore", "DOCoreErrorCode", "DOCoreSuccessCode",
             {{1, "StationNotReached"}, {2, "TargetStationDisconnect"}, {3, "LocalStationLeaving"},
              {4, "ObjectNotFound"}, {5, "InvalidRole"}, {6, "CallTimeout"}, {7, "RMCDispatchFailed"},
              {8, "MigrationInProgress"}, {9, "NoAuthority"}},
             {{1, "Success"}, {2, "CallPostponed"}}}},
        {100, {"FirstUserFacility", "FirstUserFacility", "FirstUserFacility", {}, {}}}};
    // clang-format on
    return facilities;
}

}

std::string RendezvousManager::GetResultName(OnlineKit::ResultCode result)
{
    const bool isError = OnlineKit::Result::IsError(result);
    const uint32_t number = result >> 16 & 0xFF, code = result & 0xFFFF;
    const auto found = GetFacilities().find(number);
    if (found == GetFacilities().end())
    {
        return Fault::Format(isError ? "%d:%d (unknown)::(unknown) - an unknown error was returned"
                                     : "%d:%d (unknown)::(unknown) - an unknown success was returned",
                             number, code);
    }
    const Facility& facility = found->second;
    const Facility::Names& names = isError ? facility.errors : facility.successes;
    const auto name = names.find(code);
    const bool isKnown = name != names.end();
    const char* codeClass = !isError  ? facility.successClass
                            : isKnown ? facility.errorClass
                                      : facility.shortName;
    return Fault::Format("(%d:%d) %s::%s", number, code, codeClass, isKnown ? name->second : "(unknown)");
}

bool RendezvousManager::CheckCallResult(std::string_view label, Quazal::ProtocolCallContext* context)
{
    const OnlineKit::ResultCode code = context ? context->GetResultCode() : OnlineKit::Result::Aborted;
    if (OnlineKit::Result::IsError(code))
    {
        dbTimeStampedTracefAux("%s: call returned with %s.", label, GetResultName(code));
    }
    return !OnlineKit::Result::IsError(code);
}

}
