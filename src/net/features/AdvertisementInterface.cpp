#include "net/features/AdvertisementInterface.h"

#include <iterator>

#include "net/features/Fields.h"

namespace Net
{

bool JoinPingResult::Write(ByteWriter& writer) const
{
    return WriteEnum(writer, user) && writer.WriteWideString(name) && writer.WriteU16(ping) &&
           writer.WriteBool(isBehindNat);
}

bool JoinPingResult::Read(ByteReader& reader)
{
    return ReadEnum(reader, user) && reader.ReadWideString(name) && reader.ReadU16(ping) &&
           reader.ReadBool(isBehindNat);
}

const char* JoinEvent::GetResultName(Result result)
{
    static constexpr const char* names[] = {"R_Success",
                                            "R_MatchExpired",
                                            "R_HostResponseTimeout",
                                            "R_ConnectFailed",
                                            "R_Disconnecting",
                                            "R_JoinInProgress",
                                            "R_NotLoggedIn",
                                            "R_Hosting",
                                            "R_InMatch",
                                            "R_NetworkNotReady",
                                            "R_ServerCallFailed",
                                            "R_NATFailure",
                                            "R_PasswordMismatch",
                                            "R_DevModeMismatch",
                                            "R_ModNameMismatch",
                                            "R_ModVersionMismatch",
                                            "R_AppCRCMismatch",
                                            "R_ModDLLNameMismatch",
                                            "R_ModDLLCRCMismatch",
                                            "R_DataCRCMismatch",
                                            "R_UnImplemented",
                                            "R_NoSlotAvailable",
                                            "R_PlayerNameInUse",
                                            "R_Ignored",
                                            "R_NotJoinable",
                                            "R_Invalid"};
    static_assert(std::size(names) == R_Invalid + 1);
    return result < std::size(names) ? names[result] : "unknown";
}

}
