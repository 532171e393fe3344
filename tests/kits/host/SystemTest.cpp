/*
 * Compares the host layer's small services with fixed answers or with bounds the results must
 * keep: digests, GUID text, the instance lock, machine queries, and number and character
 * functions. The cases share no objects. The lock test reaches outside the process: it sets an
 * environment variable, takes a lock file and has shell commands look at it.
 */
#include "kits/host/System.h"
#include "kits/fault/Utf.h"
#include "kits/host/Crt.h"
#include "kits/host/File.h"
#include "kits/host/TestHost.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <cstring>

using namespace Plat;

// The high half of a byte goes first, so 0xd4 becomes "d4" and a digest gives 32 characters.
static std::string Hex(const std::array<uint8_t, 16>& digest)
{
    std::string text;
    for (const uint8_t byte : digest)
    {
        text += "0123456789abcdef"[byte >> 4];
        text += "0123456789abcdef"[byte & 15];
    }
    return text;
}

TEST(Md5, GivesTheKnownDigests)
{
    EXPECT_EQ(Hex(Md5("", 0)), "d41d8cd98f00b204e9800998ecf8427e");
    EXPECT_EQ(Hex(Md5("message digest", 14)), "f96b697d7cb7938d525a2f31aaf161d0");

    Md5Stream stream;
    stream.Add("mess", 4);
    stream.Add("age digest", 10);
    EXPECT_EQ(Hex(stream.Finish()), "f96b697d7cb7938d525a2f31aaf161d0");
    // Finish starts the stream over, so a second call gives the digest of no input, the same as
    // Md5("", 0).
    EXPECT_EQ(Hex(stream.Finish()), "d41d8cd98f00b204e9800998ecf8427e");
}

TEST(Guid, KeepsItsBytesThroughText)
{
    const char* text = "{00112233-4455-6677-8899-AABBCCDDEEFF}";
    GUID guid;
    ASSERT_TRUE(GUIDFromString("00112233-4455-6677-8899-aabbccddeeff", guid));
    // The first three fields lie in memory with the low byte first, so 00112233 becomes 33 22 11
    // 00. The last eight bytes keep the order of the text.
    const uint8_t bytes[16] = {0x33, 0x22, 0x11, 0x00, 0x55, 0x44, 0x77, 0x66,
                               0x88, 0x99, 0xAA, 0xBB, 0xCC, 0xDD, 0xEE, 0xFF};
    EXPECT_EQ(std::memcmp(&guid, bytes, 16), 0);

    // With braces the text has 38 characters and a terminator, without them 36 and a terminator.
    // That is why 37 is enough below and 38 is one too few for the braced form.
    char out[39];
    ASSERT_TRUE(GUIDToString(out, sizeof out, guid, true));
    EXPECT_STREQ(out, text);
    ASSERT_TRUE(GUIDToString(out, 37, text, false));
    EXPECT_EQ(std::string(out), std::string(text).substr(1, 36));
    EXPECT_FALSE(GUIDToString(out, 38, guid, true));

    // Each is wrong in one way: empty, an unclosed brace, a digit that is not hexadecimal, hyphens
    // in the wrong places.
    for (const char* wrong :
         {"", "{00112233-4455-6677-8899-AABBCCDDEEFF", "00112233-4455-6677-8899-AABBCCDDEEFG",
          "001122334455-6677-8899-AABBCCDDEEFF---"})
    {
        EXPECT_FALSE(GUIDFromString(wrong, guid)) << wrong;
    }

    const GUID first = GUIDGenerate(), second = GUIDGenerate();
    EXPECT_NE(std::memcmp(&first, &second, sizeof first), 0);
}

TEST(InstanceLock, BelongsToOneProcess)
{
    ResetForTest();
    // The path must end with a separator, because the commands below append "*.lock" to it
    // directly.
    const std::string folder = Fault::ToNarrow(File::GetPathUserStorage());
    setenv("XDG_RUNTIME_DIR", folder.c_str(), 1);
    EXPECT_TRUE(System::AcquireInstanceLock("Halvorn test"));
    EXPECT_TRUE(System::AcquireInstanceLock("Halvorn test")) << "a restart inside the process passes";
    unsetenv("XDG_RUNTIME_DIR");

    // A forked child would know the lock as its own, so another program asks for it.
    EXPECT_EQ(std::system(("ls " + folder + "*.lock > /dev/null").c_str()), 0);
    // With -n flock doesn't wait but fails at once when another process holds the lock. The ls
    // before it shows that the pattern matches a file.
    EXPECT_NE(std::system(("flock -n " + folder + "*.lock true").c_str()), 0);
}

TEST(Machine, KnowsItself)
{
    // The version must come out as 10.0, which gives 1000. A minor number left untouched at 9
    // would give 1009.
    uint32_t total = 0, available = 0, major = 0, minor = 9;
    EXPECT_TRUE(System::GetPhysicalMemoryTotal(total));
    EXPECT_TRUE(System::GetPhysicalMemoryAvailable(available));
    EXPECT_GT(available, 0u);
    EXPECT_GE(total, available);
    EXPECT_TRUE(System::GetOSVersion(major, minor));
    EXPECT_EQ(major * 100 + minor, 1000u);
    EXPECT_GE(GetLogicalProcessorCount(), GetPhysicalProcessorCount());
    EXPECT_GE(GetPhysicalProcessorCount(), 1u);
    EXPECT_FALSE(System::GetComputerName().empty());
    EXPECT_LE(System::GetComputerName().size(), 15u);
    EXPECT_FALSE(System::GetLoginName().empty());
    EXPECT_LE(System::GetLoginName().size(), 15u);
}

TEST(CRuntime, ReadsNumbersWithoutALocale)
{
    // Reading stops at the first character that doesn't fit, so a comma ends the number whatever
    // the locale. Words such as "nan" and doubled signs give 0, and too large a number gives
    // HUGE_VAL.
    const std::pair<const char*, double> cases[] = {
        {" \t-1.5e2x", -150}, {"+.5", 0.5},        {"1,5", 1}, {"nan", 0}, {"inf", 0}, {"-", 0}, {"", 0},
        {"1e-999", 0.0},      {"1e999", HUGE_VAL}, {"-+5", 0}};
    for (const auto& [text, value] : cases)
    {
        EXPECT_EQ(Crt::Atof(text), value) << text;
    }

    // Values beyond the range stop at its end. The lowest int is written as a difference because
    // 2147483648 doesn't fit into an int.
    const std::pair<const char*, int> whole[] = {{" -12.9", -12},
                                                 {"0x10", 0},
                                                 {"word", 0},
                                                 {"99999999999999999999", 2147483647},
                                                 {"-2147483648", -2147483647 - 1}};
    for (const auto& [text, value] : whole)
    {
        EXPECT_EQ(Crt::Atoi(text), value) << text;
    }
}

TEST(CRuntime, ComparesAndSortsCharacters)
{
    EXPECT_EQ(Crt::StrICmp("HaLvorn", "hALVORN"), 0);
    // '_' (0x5F) lies between 'B' (0x42) and 'b' (0x62), so folding to capitals would turn this
    // order round.
    EXPECT_LT(Crt::StrICmp("a_", "aB"), 0) << "letters count as small ones";
    EXPECT_LT(Crt::StrICmp("ab", "abc"), 0);
    // Bytes must compare as unsigned: 0xC3 is above 'z', but negative as a signed char.
    EXPECT_GT(Crt::StrICmp("\xC3\xA9", "z"), 0);
    EXPECT_NE(Crt::WcsICmp(u"\u00C9", u"\u00E9"), 0);

    // The loop also visits the literal's terminating zero, which must not count as a letter.
    for (const char16_t letter : u"aZ9\u00E9\u0416\u6F22")
    {
        EXPECT_EQ(Crt::IsWAlnum(letter), letter != 0);
    }
    for (const char16_t other : u" _-\u00D7\u2013\u3000\uFF01")
    {
        EXPECT_FALSE(Crt::IsWAlnum(other)) << int(other);
    }
    EXPECT_TRUE(Crt::IsWSpace(0xA0));
    EXPECT_FALSE(Crt::IsWSpace('x'));
}
