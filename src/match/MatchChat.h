#pragma once

#include <functional>
#include <memory>
#include <string>

#include "kits/pack/HostInterfaces.h"

class GameObj;

/// The talk of the players during one match.
///
/// GameObjChat implements it. Without a registered factory a match has no chat.
class MatchChat : public AppChatInterface
{
public:
    /// A message from the game itself.
    virtual void AddSystemLine(const std::u16string& text) = 0;

    /// A private message that the local player has received or sent.
    virtual void AddWhisper(const std::u16string& name, const std::u16string& text, bool wasReceived) = 0;

    /// Shows a line of a replay unchanged.
    virtual void Publish(const ChatLine& line) = 0;

    using Factory =
        std::function<std::unique_ptr<MatchChat>(GameObj&, const std::u16string& name, uint32_t simPlayerId)>;

    static void Register(Factory factory);

    /// Null without a registered factory. Without a local player the name is empty and the id 0.
    static std::unique_ptr<MatchChat> Create(GameObj& match, const std::u16string& name,
                                             uint32_t simPlayerId);
};
