#pragma once

#include <deque>
#include <functional>
#include <memory>

#include "kits/panel/Widgets.h"

class MessageBoxScreen;
class UIFrontEnd;

/// The buttons of a message box, as MessageBoxScreen has them; they can be combined.
enum MessageBoxControls : int
{
    MessageBoxNone = 0, // closed only by its watcher or by its id
    MessageBoxYes = 1,
    MessageBoxNo = 2,
    MessageBoxAccept = 4,
    MessageBoxCancel = 8,
    MessageBoxCustom1 = 16,
    MessageBoxCustom2 = 32
};

/// Closes its box when something has happened.
class MessageBoxStateWatch
{
public:
    virtual ~MessageBoxStateWatch() = default;

    /// Asked in every frame. True: the box closes, without an answer.
    virtual bool Poll() = 0;
};

/// The menus' message boxes. The newest is shown; when it closes, the one before comes back.
class MessageBoxManager
{
public:
    static constexpr int NoBox = -1;

    using Callback = std::function<void(int id, MessageBoxControls button)>;

    struct Box
    {
        LocString title, text;
        int buttons = MessageBoxAccept; // MessageBoxControls
        Callback onAnswer = {};         // called after the box has closed
        std::unique_ptr<MessageBoxStateWatch> watcher = {};
        LocString customText1 = {}, customText2 = {}; // of the custom buttons
    };

    explicit MessageBoxManager(UIFrontEnd& frontEnd);
    ~MessageBoxManager();

    /// The result is the id of the box.
    int AddMessageBox(Box box);
    int ShowMessageBox(const LocString& title, const LocString& text, int buttons,
                       std::unique_ptr<MessageBoxStateWatch> watcher, Callback onAnswer);
    int ShowSimpleMessageBox(const LocString& title, const LocString& text, int buttons);

    /// Without an answer. False when there is no such box.
    bool CloseMessageBox(int id);
    void CloseAll();
    bool IsEmpty() const { return mBoxes.empty(); }

    void PollWatchers();

    // The screen comes and goes with the menus; boxes wait for it.
    void CreateForm();
    void DestroyForm();

private:
    struct Entry
    {
        int id;
        Box box;
    };

    void ShowNewest();
    void OnAnswer(MessageBoxControls button);

    UIFrontEnd& mFrontEnd;
    std::unique_ptr<MessageBoxScreen> mForm;
    std::deque<Entry> mBoxes;
    int mNextId = 0;
};
