#include "kits/host/TestHost.h"

#include "kits/fault/Utf.h"
#include "kits/host/File.h"
#include "kits/host/Options.h"
#include "kits/host/WindowEvents.h"

#include <cstdlib>
#include <filesystem>
#include <string>

#include <unistd.h>

namespace Plat
{

namespace
{

class TemporaryFolder
{
public:
    TemporaryFolder() { mkdtemp(mPath.data()); }
    ~TemporaryFolder()
    {
        std::error_code ignored;
        if (getpid() == mOwner) // a forked child leaves it alone
        {
            std::filesystem::remove_all(mPath, ignored);
        }
    }

    const std::string& GetPath() const { return mPath; }

private:
    std::string mPath = (std::filesystem::temp_directory_path() / "halvorn-test-XXXXXX").string();
    pid_t mOwner = getpid();
};

}

void ResetForTest()
{
    static std::unique_ptr<TemporaryFolder> folder;
    Options::Shutdown();
    Window::ResetState();
    Input::ResetState();
    Ime::ResetState();
    Time::SetClock(nullptr);
    folder = std::make_unique<TemporaryFolder>();
    File::SetPathUserStorage(Fault::ToWide(folder->GetPath()));
}

}
