/*
 * Writes a chat line and a player kill as recorded commands and reads both back, then cuts the
 * last byte off each and expects no result.
 */
#include "match/replay/RecordedCommands.h"

#include <gtest/gtest.h>

TEST(RecordedCommands, ComeBackAndDamagedOnesDont)
{
    const ChatLine line{u"Änne", 1000, 0, 1, u"To the ford!"};
    RecordedGameObjCommand chat = RecordedCommands::WriteChatLine(line);
    const std::optional<ChatLine> read = RecordedCommands::ReadChatLine(chat);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->name, line.name);
    EXPECT_EQ(read->senderId, line.senderId);
    EXPECT_EQ(read->subkind, line.subkind);
    EXPECT_EQ(read->text, line.text);

    RecordedGameObjCommand kill = RecordedCommands::WritePlayerKill({1001, 2});
    // 1001 is 0x3E9, so the id is stored low byte first, followed by the second number as another
    // 4 bytes.
    EXPECT_EQ(kill.data, (std::vector<uint8_t>{0xE9, 3, 0, 0, 2, 0, 0, 0}));
    EXPECT_EQ(RecordedCommands::ReadPlayerKill(kill)->simPlayerId, 1001u);

    for (RecordedGameObjCommand* command : {&chat, &kill})
    {
        command->data.pop_back();
    }
    EXPECT_FALSE(RecordedCommands::ReadChatLine(chat));
    EXPECT_FALSE(RecordedCommands::ReadPlayerKill(kill));
}
