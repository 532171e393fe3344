/*
 * Tests what the service offers besides accounts: news and tips on their tab, and a patch that is
 * downloaded, checked and handed to an installer. The tests write files below the service's folder
 * and then start service and program themselves, as SetUp does nothing here. OfferPatch leads up
 * to the question about the download, and from there the tests accept, cancel, decline or damage
 * it. They end at a message box, at a login that allows playing offline, or with the exit code for
 * the installer.
 */
#include "tests/frontend/online/ServedMenus.h"

#include "frontend/core/ProfileTable.h"
#include "frontend/online/DownloadProgress.h"
#include "kits/calc/Text.h"
#include "kits/host/Process.h"

namespace
{
constexpr const char *News = "OstraOnlineNewsScreen", *Progress = "DownloadProgress",
                     *Login = "OstraOnlineLogin";

class NewsAndPatch : public ServedMenusTest
{
protected:
    // The installer lies beside the executable and would outlast the test, and then the test for a
    // missing installer would find it. Removing a file that isn't there does no harm.
    ~NewsAndPatch() override { std::filesystem::remove(GetInstallerPath()); }

    static std::string GetInstallerPath() { return Plat::File::GetPathExe() + DownloadProgress::Installer; }

    /// Each test writes the service's files first.
    void SetUp() override {}
    void Start()
    {
        ServedMenusTest::SetUp();
        run.Settle();
    }

    void OfferPatch()
    {
        run.files.Write("service/patches/p.bin", patch);
        run.files.Write("service/settings.txt", "major\t601\npatch\tp.bin\n");
        Start();
        EXPECT_NE(run.GetMessage().find(u"(1.50 MB)"), std::u16string::npos);
    }

    // Returns at once if a box is already up, so an earlier one must be closed before. If none
    // comes, the comparison of the texts fails.
    void ExpectMessage(int textId)
    {
        RunUntil([] { return MenusRun::IsShown(Box); });
        run.Settle();
        EXPECT_EQ(ToUtf8(run.GetMessage()), ToUtf8(Localizer::GetString(textId).str()));
    }

    /// Without a question, and with the reason and the way on.
    static void ExpectToGoOnOffline()
    {
        EXPECT_TRUE(MenusRun::IsShown(Login) && !MenusRun::IsShown(Box));
        EXPECT_FALSE(FEOnline::IsConnected() || FEOnline::IsLoggedIn());
        EXPECT_EQ(ToUtf8(MenusRun::GetText(Login, "WhyOfflineText")),
                  ToUtf8(Localizer::GetString(6145).str()));
        EXPECT_TRUE(UI::GenericWidget(Login, "grpHelpOffline").IsVisible());
        EXPECT_TRUE(UI::Button(Login, "LoginButton").IsEnabled());
    }

    // 3 << 19 is 1572864 bytes, one and a half times 1048576, hence the 1.50 MB in the question.
    // The different end tells a whole copy from one that was cut short.
    const std::string patch = std::string(3 << 19, 'p') + "end";
};
}

TEST_F(NewsAndPatch, TheNewsTabShowsWhatTheServiceTells)
{
    // The first body starts with a link and goes on with other words; the second has four lines
    // and a title with percent signs, which must reach the label unformatted.
    run.files.Write(
        "service/news.txt",
        "Short\thttps://example.org/a;b or not\t1 May\n%s %1%\tOne\\nTwo\\nThree\\nFour\t2 May\n");
    run.files.Write("service/tips.txt", "The only tip\n");
    Start();
    SignIn(0);
    run.Click("FE_mm_01", "bttn_multiplayer");
    const UI::ListBox news(News, "NewsHistory");
    const UI::TextListBox tips(News, "Tips_List");
    const auto figure = [](int row) {
        return InListRow<UI::TextLabel>(News, "StatsList", row, "column2ValueLabel")->GetText().str();
    };
    // News, tips and figures are waited for together, so nothing below reads a list that is still
    // empty.
    ASSERT_TRUE(
        RunUntil([&] { return news.GetItemCount() == 2 && tips.GetItemCount() == 1 && figure(0) == u"1"; }));
    EXPECT_TRUE(run.GetMenus().IsNewsUnread());
    run.Click(Tabs, "NewsTab");
    EXPECT_FALSE(run.GetMenus().IsNewsUnread());

    EXPECT_EQ(InListRow<UI::TextLabel>(News, "NewsHistory", 1, "TitleLabel")->GetText().str(), u"%s %1%");
    EXPECT_GT(news.GetItemHeight(1), news.GetItemHeight(0) + 0.05f);
    EXPECT_EQ(tips.GetItemText(0).str(), u"The only tip");
    EXPECT_EQ(UI::ListBox(News, "StatsList").GetItemCount(), 14);
    EXPECT_EQ(figure(3), u"120") << "accounts";

    // A program that does nothing opens the link, so no browser starts.
    Plat::SetOpenerForTest("/bin/true");
    const UI::Rect2f body = InListRow<UI::TextLabel>(News, "NewsHistory", 0, "BodyLabel")->GetRect();
    // Just inside the left edge, where the link begins. The address logged must stop before the
    // space.
    run.Click(body.xmin + 0.03f, (body.ymin + body.ymax) / 2);
    EXPECT_EQ(std::ranges::count(run->log.Lines(), "OnBodyClicked - https://example.org/a;b"), 1);

    for (const char* key : {"GlobalEnable", "SomeScreen"})
    {
        ProfileTable("HelpText")->SetBoolean(key, false);
    }
    run.Click(News, "cmdResetHelpText");
    const ProfileTable help("HelpText");
    // The default is false, so a key that was merely deleted would fail here.
    EXPECT_TRUE(help->GetBoolean("GlobalEnable", false) && help->GetBoolean("SomeScreen", false));
}

TEST_F(NewsAndPatch, APatchIsCancelledResumedAndHandedToTheInstaller)
{
    // Writes its first argument to told.tmp, copies the second and only then renames told.tmp to
    // told. Once told exists, the copy is therefore complete.
    std::ofstream(GetInstallerPath())
        << "#!/bin/sh\necho \"$1\" >told.tmp && cp \"$2\" copy && mv told.tmp told\n";
    std::filesystem::permissions(GetInstallerPath(), std::filesystem::perms::owner_all);
    OfferPatch();
    run.Click(Box, "btnAccept");
    // Part of the file must have arrived before the cancel, so that the second attempt has
    // something to continue.
    ASSERT_TRUE(RunUntil(
        [] { return MenusRun::GetText(Progress, "DownloadProgressLabel").starts_with(u"Downloaded: 0.5"); }));
    run.Click(Progress, "CancelBtn");
    run.Click(Box, "btnAccept");
    ASSERT_TRUE(RunUntil([] { return !MenusRun::IsShown(Progress); }));
    Run(1);
    ExpectToGoOnOffline();

    run.Click("OnlineWidget", "btnSignIn");
    run.Click(Box, "btnYes");
    ASSERT_TRUE(RunUntil([] { return MenusRun::IsShown(Box); }));
    run.Click(Box, "btnAccept");
    ExpectMessage(550038);
    // HTTP's status for partial content: the download went on from where it stopped.
    EXPECT_TRUE(run->log.Contains("status= [206]"));

    run.Click(Box, "btnAccept");
    EXPECT_EQ(GameAppData::Get()->exitCode, DownloadProgress::PatchExitCode);
    // The installer is a process of its own, so this waits in real time, 1000 times 10 ms or ten
    // seconds at most.
    for (int waited = 0; waited < 1000 && FilePath::GetFileType("patch:told") == FileNone; ++waited)
    {
        usleep(10'000);
    }
    EXPECT_EQ(ReadAll("patch:told"), std::to_string(Plat::GetCurrentProcessId()) + "\n");
    EXPECT_TRUE(ReadAll("patch:copy") == patch);
}

TEST_F(NewsAndPatch, WhoDeclinesAPatchStaysAtTheLoginAndMayGoOnOffline)
{
    OfferPatch();
    run.Click(Box, "btnCancel");
    Run(5);
    ExpectToGoOnOffline();
    run.Click(Login, "LoginButton"); // he has no account, so there is nothing to type
    Run(1);
    EXPECT_FALSE(run.IsShown(Box) || run.IsShown(Login));
    EXPECT_TRUE(FEOnline::HasSelectedProfile());
}

TEST_F(NewsAndPatch, WhereThereIsNoPatchThePlayerGoesOnOfflineOnceHeHasReadWhy)
{
    run.files.Write("service/settings.txt", "major\t601\n");
    // Started step by step, because Start would insist on a login with a connection, and here a
    // message is awaited.
    StartService();
    ASSERT_TRUE(run->Start());
    ExpectMessage(561782);
    Run(5);
    EXPECT_TRUE(run.IsShown(Login) && !FEOnline::IsLoggedIn());
    run.Click(Box, "btnAccept");
    Run(1);
    EXPECT_TRUE(FEOnline::HasSelectedProfile());
}

TEST_F(NewsAndPatch, ADamagedPatchIsNotInstalledAndAMissingInstallerIsTold)
{
    OfferPatch();
    // Damaged after the offer and without changing the length: an X replaces the first letter, so
    // the size can't give it away.
    run.files.Write("service/patches/p.bin", "X" + patch.substr(1));
    run.Click(Box, "btnAccept");
    ExpectMessage(562133);
    run.Click(Box, "btnAccept");
    EXPECT_TRUE(run.IsShown(Login));
    EXPECT_FALSE(run->log.Contains("apply patch"));

    run.files.Write("service/patches/p.bin", patch);
    run.Click(Box, "btnAccept"); // it is offered again
    // The download is good this time, but this test has put no installer in place. The next
    // message must end with the file's name, and the exit code must stay 0.
    ExpectMessage(550038);
    run.Click(Box, "btnAccept");
    EXPECT_TRUE(run.GetMessage().ends_with(u"/p.bin"));
    EXPECT_EQ(GameAppData::Get()->exitCode, 0);
    run.Click(Box, "btnAccept");
    Run(5);
    ExpectToGoOnOffline();
}
