#include "kits/script/LuaSandbox.h"

#include <gtest/gtest.h>

TEST(LuaSandbox, CallsTheHostsFunctionsButReachesNeitherFilesNorPrograms)
{
    LuaConfig host;
    std::string output;
    host.SetOnPrint([&](const char* text) { output += text; });
    host.RegisterLibrary(LuaConfig::STDLIB_OS);
    host.RegisterLibrary(LuaConfig::STDLIB_IO);
    host.RunString("function add(word, n) return word .. n end function run(code) loadstring(code)() end "
                   "function system() return os end",
                   false);

    EXPECT_TRUE(LuaRunSandboxed(host, "add('rate ', 8)"));
    EXPECT_EQ(output, "rate 8");
    for (const char* attack :
         {"os.execute('true')", "io.open('x')", "getfenv(add).os.exit()", "system().exit()",
          "loadstring('os.exit()')()", "run('os.exit()')", "while true do end"})
    {
        EXPECT_FALSE(LuaRunSandboxed(host, attack)) << attack;
    }
}
