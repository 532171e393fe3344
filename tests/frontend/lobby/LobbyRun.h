/*
 * Drives the menus as machine 0 of a simulated local network, while the test plays the other
 * machines by calling their objects directly. SetUp starts the menus, replaces the network and
 * opens the game list; from there HostHere, or HostThere and JoinThere, lead to the setup screen.
 * Time passes for both sides in Run, which steps the network and then runs a menu frame, so most
 * helpers end with it to let messages and screens catch up. The network has one current machine,
 * chosen with lan->At, and it must be 0 whenever the menus are used.
 */
#pragma once

#include "tests/frontend/core/MenusRun.h"
#include "tests/net/Lan.h"

#include "app/StatsReports.h"
#include "frontend/Menus.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/lobby/GameSetupForm.h"
#include "frontend/setup/Lobby.h"
#include "frontend/setup/MatchSetupHelpers.h"
#include "kits/panel/ScreenManager.h"
#include "net/features/MessageInterface.h"

/// The program in its browser, as machine 0 of a local network. The other machines have no menus: the test is
/// their player.
class LobbyRun : public testing::Test
{
protected:
    static constexpr const char *Browser = "OnlineSelectGame", *Setup = "OnlineGameSetup",
                                *Box = "MessageBoxPopup";
    static constexpr int Others = 2;

    void SetUp() override
    {
        ASSERT_TRUE(StartMenus(run));

        // Any network manager that came up with the menus has to go before StartNetwork builds the
        // simulated one.
        Net::NetworkManager::Destroy();
        StartNetwork();
        // Counts down so that machine 0 is the current one when the loop ends, as the menu calls
        // below act for the program's player.
        for (int i = Others; i >= 0; --i)
        {
            lan->At(i);
            StatsReports::ReportVersionInfo(*GameAppData::Get());
        }
        GetMenus().ResetForms();
        GetMenus().StartOstraOnlineTabs(UIFrontEnd::GameList);
        Run(0.1f);
    }

    /// With the program's player and the others signed in.
    virtual void StartNetwork()
    {
        // An override may sign in differently, but it must set lan, which SetUp uses right after
        // this call.
        lan = std::make_unique<Net::Lan>();
        lan->StartPlayers(1 + Others);
    }

    void TearDown() override
    {
        // A test may end with another machine current.
        lan->At(0);
        UI::ScreenManager::i()->DeactivateAllScreens();
    }

    static UIFrontEnd& GetMenus() { return *UIFrontEnd::Get(); }
    static const GameInfo& GetInfo() { return GameAppData::Get()->gameInfo; }
    static bool IsShown(const char* screen) { return UI::ScreenManager::i()->IsScreenActive(screen); }
    static std::u16string GetText(const char* screen, const char* label)
    {
        return UI::TextLabel(screen, label).GetText().str();
    }

    /// Ends early when a match is to start.
    void Run(float seconds)
    {
        // A start is looked for twice in a step: before it, and after the network has run, because
        // a message handled there can start the match, and then no further menu frame may follow.
        constexpr float step = 0.05f;
        for (float left = seconds; left > 0 && !IsStarting(); left -= step)
        {
            // Chosen anew in every step, since callers such as SendSetupMessage come here with
            // another machine current.
            lan->At(0);
            lan->Run(step);
            UI::ScreenManager::i()->DeactivateScreen("ScreenTipPopup");
            if (!IsStarting())
            {
                run.RunFrame(0);
            }
        }
        UI::ScreenManager::i()->DeactivateScreen("ScreenTipPopup");
    }

    // Read from the log, so it stays true while that line is kept there, and later calls of Run
    // pass no time.
    bool IsStarting() { return run.log.Contains("PopulateGameInfo - random seed"); }

    void Click(const UI::Rect2f& rect)
    {
        lan->At(0);
        lan->clock.Sleep(1000); // no double clicks
        run.Click((rect.xmin + rect.xmax) / 2, (rect.ymin + rect.ymax) / 2);
        run.RunFrame(0);
    }
    // A missing widget ends only this helper: the test is marked as failed, but its caller goes
    // on.
    void Click(const char* screen, const char* widget)
    {
        const UI::GenericWidget proxy(screen, widget);
        ASSERT_TRUE(proxy.IsBound()) << widget;
        Click(proxy.GetRect());
        Run(1);
    }

    /// A widget of a list's row.
    template<class Proxy> struct InRow : UI::CustomListBoxItem
    {
        InRow(const char* screen, const char* list, int row, const char* widget)
        {
            // The proxy must be registered before the item is bound to the row, as the binding
            // works on the registered proxies.
            RegisterProxy(proxy, widget);
            UI::CustomListBox(screen, list).BindCustomItem(row, *this);
        }
        // The proxy lives inside this object, so with a temporary InRow it may be used only within
        // the same expression.
        Proxy* operator->() { return &proxy; }

        Proxy proxy;
    };

    /// An item of the popup menu that a click on the seat opens.
    void ChooseForSeat(int seat, int textId)
    {
        // Eight seats are spread over two lists of four: seat 5 is row 5 % 4 = 1 of the second
        // list.
        Click(UI::CustomListBox(Setup, seat < 4 ? "PlayersList" : "PlayersList_2").GetItemRect(seat % 4));
        const UI::TextListBox menu("DynamicPopupMenu", "PopupListBox");
        for (int i = 0; IsShown("DynamicPopupMenu") && i < menu.GetItemCount(); ++i)
        {
            if (menu.GetItemText(i) == Localizer::GetString(textId))
            {
                const UI::Rect2f item = menu.GetItemRect(i);
                Click(item);
                Run(1);
                return;
            }
        }
        ADD_FAILURE() << "seat " << seat << " has no item " << textId;
    }

    void ChooseMap(const char* baseName)
    {
        UI::CustomComboBox maps(Setup, "MapList");
        for (int i = 0; i < maps->GetItemCount(); ++i)
        {
            // Compares only the beginning of the name and goes on after a hit, so the last of
            // several matches stays selected; without a match the selection is left alone.
            if (std::string_view(maps->GetItemName(i)).starts_with(baseName))
            {
                maps->SelectItem(i);
            }
        }
        Run(1);
    }

    /// Through the dialog.
    void HostHere(int32_t category, const char* network = "LAN_RadioButton")
    {
        constexpr const char* dialog = "OnlineGameCreate";
        Click(Browser, "HostButton");
        UI::EditText(dialog, "NameField").SetText(u"Ours");
        UI::CustomComboBox types(dialog, "GameTypeList");
        types->SelectItem(types->FindItemData(uint32_t(category)));
        Click(dialog, network);
        Click(dialog, "CreateButton");
        ASSERT_TRUE(IsShown(Setup));
    }

    /// The settings of a classic game on the map for four.
    static MatchSettings GetGoodSettings()
    {
        MatchSettings settings(MatchSetupHelpers::BuildDefaultSettings());
        settings.category = MatchCategory::Classic;
        // Taken from the installed map, so the number stays right when the map's file changes.
        settings.mapSize = MatchSetupHelpers::GetScenarioFileSize(Lobby::FindScenario(u"4p_demo"));
        return settings;
    }

    /// Machine 1 hosts such a game, and its row is selected in the browser if that lists it.
    void HostThere(const std::u16string& password = {})
    {
        constexpr auto service = Net::AdvertisementInfo::Service::LocalNetwork;
        const std::string settings = GetGoodSettings().ToString();
        password.empty()
            ? lan->Games(1).Host(service, u"Theirs", 0, u"4p_demo", 8, settings)
            : lan->Games(1).HostWithPassword(service, u"Theirs", 0, u"4p_demo", 8, settings, password);
        Run(1);
        // Seats 0, 1, 4 and 5 become Human and the rest Closed, which makes two teams of two. Seat
        // 5, for example, has team 5 / 4 = 1 and 5 % 4 = 1, which is below 2.
        for (uint8_t seat = 0; seat < 8; ++seat)
        {
            using Type = Net::SlotInfo::Type;
            const uint8_t team = seat / 4;
            lan->Lobby(1).SetSlot(seat, seat % 4 < 2 ? Type::Human : Type::Closed, team, team, team, 0);
        }
        // The changed game has to be advertised and reach the browser's list before a row can be
        // selected.
        Run(7);
        UI::CustomListBox(Browser, "LANGameList").SelectItem(0);
        Run(0.1f);
    }

    void JoinThere()
    {
        HostThere();
        Click(Browser, "JoinButton");
        Run(3);
        ASSERT_TRUE(IsShown(Setup));
    }

    /// Another machine joins the first game that it lists, and listens to the protocol of the start.
    void LetJoin(int machine)
    {
        // Waits for at most 20 rounds of one second, so a game that is never advertised cannot
        // hang the test.
        for (int i = 0; i < 20 && lan->Listed(machine).empty(); ++i)
        {
            Run(1);
        }
        const Net::AdvertisementInfo game = lan->Listed(machine).at(0);
        lan->Games(machine).Join(game);
        Run(4);
        ASSERT_TRUE(lan->Lobby(machine).IsConnected());
        lan->At(0);
    }

    void SendSetupMessage(int machine, const ByteVector& payload)
    {
        Net::MessageInterface& messages = *lan->At(machine).GetMessageInterface();
        // The sender needs the channel too, and this machine has no menus that would have created
        // it.
        messages.CreateChannel(SetupMessage::Channel, true, true);
        messages.SendToAll(SetupMessage::Channel, payload);
        Run(1);
    }

    /// The newest line of the lobby's chat.
    static std::u16string GetLastLine()
    {
        // Needs at least one line in the history; with none, the row asked for would be -1.
        const int count = UI::CustomListBox(Setup, "clbChatHistory").GetItemCount();
        return InRow<UI::TextLabel>(Setup, "clbChatHistory", count - 1, "txtMessage")->GetText().str();
    }

    void Say(const std::u16string& line)
    {
        UI::EditText(Setup, "txtChatEntry").SetText(line);
        run.Press(Plat::Key_Enter);
        Run(0.3f);
    }

    static std::u16string Text(int id) { return Localizer::GetString(id).str(); }

    RunningApp run{"nomovies"};
    // Declared after run and therefore destroyed before it.
    std::unique_ptr<Net::Lan> lan;
};
