// OstraDownloader: fetches large patches beside the game, which starts it. It has neither a window nor texts,
// so the game's arguments about those change nothing.

#include <fcntl.h>
#include <unistd.h>

#include <csignal>

#include "kits/host/Time.h"
#include "tools/downloader/Downloader.h"

namespace
{
volatile std::sig_atomic_t isAskedToEnd = 0;

/// It outlives the game, and must keep neither the game's terminal nor its pipes and sockets open.
void LeaveTheGame()
{
    setsid();
    closefrom(STDERR_FILENO + 1);
    const int nothing = open("/dev/null", O_RDWR);
    for (const int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO})
    {
        dup2(nothing, stream);
    }
}
}

int main()
{
    LeaveTheGame();
    std::signal(SIGTERM, [](int) { isAskedToEnd = 1; });
    Ostra::Downloader downloader;
    if (!downloader.Listen())
    {
        return 0; // another one serves this user's games
    }
    while (!isAskedToEnd && downloader.Update())
    {
        Plat::Time::GetClock().Sleep(downloader.IsBusy() ? 10 : 100);
    }
    downloader.SayGoodbye();
}
