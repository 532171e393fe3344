#pragma once

#include <functional>
#include <memory>
#include <string>

#include "kits/pack/HostInterfaces.h"

class GameObj;

/// The talk of the players during one match.
///
/// Whoever carries chat lines between machines derives from this. Without anybody a match has no chat.
class MatchChat : public AppChatInterface
{
public:
    /// A line that nobody wrote.
    virtual void AddSystemLine(const std::u16string& text) = 0;

    /// What somebody whispered to the local player, or he to somebody.
    virtual void AddWhisper(const std::u16string& name, const std::u16string& text, bool wasReceived) = 0;

    /// Shows a line as it is, one from a replay.
    virtual void Publish(const ChatLine& line) = 0;

    using Factory = std::function<std::unique_ptr<MatchChat>(GameObj&, const std::u16string& name,
                                                             std::uint32_t simPlayerId)>;

    static void Register(Factory factory);

    /// Null as long as nobody is registered. Without a local player the name is empty and the id 0.
    static std::unique_ptr<MatchChat> Create(GameObj& match, const std::u16string& name,
                                             std::uint32_t simPlayerId);
};
