/*
 * Checks the text helpers with fixed pairs of input and result: Base64 in both directions, the
 * decimal form of the password digest, and the rules for e-mail addresses and names.
 */
#include "net/core/Text.h"

#include <gtest/gtest.h>

using namespace Net;

static ByteVector Bytes(std::string_view text)
{
    return {text.begin(), text.end()};
}

TEST(Base64, CodesBothWays)
{
    // One, two and three bytes give two, one and no padding signs; the last pair brings out both
    // "/" and "+".
    const std::pair<const char*, const char*> cases[] = {
        {"", ""}, {"M", "TQ=="}, {"Ma", "TWE="}, {"Man", "TWFu"}, {"\xff\xfe\xfd?", "//79Pw=="}};
    for (const auto& [plain, coded] : cases)
    {
        // Starts with a byte in it to show that decoding replaces old content rather than adding
        // to it.
        ByteVector decoded{1};
        EXPECT_EQ(Base64Encode(Bytes(plain)), coded);
        EXPECT_TRUE(Base64Decode(coded, decoded, 4));
        EXPECT_EQ(decoded, Bytes(plain));
    }
    ByteVector decoded{1};
    // Blanks, line breaks and other foreign characters are skipped.
    EXPECT_TRUE(Base64Decode(" TW\r\nFu*", decoded, 3));
    EXPECT_EQ(decoded, Bytes("Man"));
    EXPECT_FALSE(Base64Decode("TWF", decoded, 3));
    // Four bytes would come out where three are allowed. A failure leaves the output as it was,
    // which the next line checks.
    EXPECT_FALSE(Base64Decode("TWFuTQ==", decoded, 3));
    EXPECT_EQ(decoded, Bytes("Man"));
}

// Each byte is written as a signed number without separator or padding: 0xd4 is 212, less 256
// gives -44, and 0x1d is 29, so the text begins "-4429".
TEST(Text, PasswordDigestIsSignedDecimals)
{
    // d4 1d 8c d9 8f 00 b2 04 e9 80 09 98 ec f8 42 7e
    EXPECT_EQ(HashPasswordMD5(u""), "-4429-116-39-1130-784-23-1289-104-20-866126");
}

TEST(Text, TellsAddressesAndNames)
{
    for (const char16_t* good : {u"a@b.c", u"  a.b@c.d ", u"a@b@c.d"})
    {
        EXPECT_TRUE(IsValidEmailAddress(good));
    }
    // There must be text before the "@" and a dot with text on both sides after it; a dot in
    // front, as in "a.b@c", does not count.
    for (const char16_t* bad : {u"", u"@b.c", u"a@bc", u"a.b@c", u"a@b.", u"a.b"})
    {
        EXPECT_FALSE(IsValidEmailAddress(bad));
    }
    // Only ASCII letters and digits remain, so the two accented letters go along with the signs.
    std::u16string name = u"[J\u00f6rg_7@]\u0141";
    EXPECT_TRUE(HasNonAlphanumeric(name));
    StripToAlphanumeric(name);
    EXPECT_EQ(name, u"Jrg7");
    EXPECT_FALSE(HasNonAlphanumeric(name));
}
