/*
 * Checks in which order a form and its panels hear of activation and input, by letting them all
 * write into one string. Behind them stands a screen manager with a null renderer and one empty
 * screen, "Noted"; ActivateScreen and an injected key press set the calls off. The second test
 * drives a folding panel by hand and compares its notes in the same way.
 */
#include "frontend/core/FrontEndForm.h"
#include "frontend/core/FrontEndPanel.h"
#include "kits/panel/NullRenderProxy.h"
#include "kits/panel/ScreenManager.h"

#include <gtest/gtest.h>

namespace
{
struct NotedPanel final : FrontEndPanel
{
    NotedPanel(std::string name, std::string& notes) : name(std::move(name)), notes(notes) {}

    void BindWidgets() override {}
    void OnActivate(bool isActive) override { notes += name + (isActive ? "+ " : "- "); }
    bool OnInput(const Plat::InputEvent&) override
    {
        notes += name + "! ";
        return takesInput;
    }

    std::string name;
    std::string& notes;
    bool takesInput = false;
};

struct NotedForm final : FrontEndForm
{
    NotedForm() : FrontEndForm("Noted") {}

    void BindWidgets() override
    {
        AddPanel(first);
        AddPanel(second);
    }
    void OnActivate(UI::Screen*, bool isActive) override
    {
        // Writes "late" if the form's own state doesn't agree with the call yet, so the expected
        // "form+" also proves that IsActive is already up to date here.
        notes += IsActive() == isActive ? "form" : "late";
        notes += isActive ? "+ " : "- ";
    }
    bool OnInput(UI::Screen* screen, const Plat::InputEvent&) override
    {
        notes += "form! ";
        if (closesItself)
        {
            // The form goes while its key press is still being handled. The panels must then hear
            // of the closing but not of the key, which the returned true keeps from them.
            UI::ScreenManager::i()->DeactivateScreen(screen);
        }
        return closesItself;
    }

    // Empties the string too, so that each check sees just what came since the last one.
    std::string TakeNotes() { return std::exchange(notes, {}); }

    std::string notes;
    NotedPanel first{"a", notes}, second{"b", notes};
    bool closesItself = false;
};

class FormTest : public testing::Test
{
protected:
    FormTest()
    {
        UI::ScreenManager::ResetForTest();
        UI::ScreenManager::i()->Initialize(&mProxy, "DATA:Art\\UI\\", false);
        UI::ScreenManager::i()->LoadNewScreen()->SetName("Noted");
    }
    ~FormTest() override
    {
        // The manager was given the address of mProxy, which is still alive here because members
        // go after the destructor's body.
        UI::ScreenManager::i()->Shutdown();
        UI::ScreenManager::ResetForTest();
    }

    static void PressKey()
    {
        Plat::InputEvent event;
        event.type = Plat::InputEvent::Press;
        event.device = 1;
        event.key = Plat::Key_Enter;
        UI::ScreenManager::i()->InjectInput(event);
    }

    NullRenderProxy mProxy;
};

struct FoldingPanel final : CollapsibleFrontEndPanel
{
    FoldingPanel() : CollapsibleFrontEndPanel("group", "bar", "body", "button") {}
    void BindContent() override { notes += "bound "; }
    void OnCollapse() override { notes += "collapse "; }
    void OnExpand() override { notes += "expand "; }
    std::string notes;
};
}

TEST_F(FormTest, TellsItsPanelsInOrderUntilOneTakesTheInput)
{
    auto form = std::make_unique<NotedForm>();
    form->AttachScreen();
    UI::ScreenManager& screens = *UI::ScreenManager::i();
    screens.ActivateScreen("Noted");
    EXPECT_EQ(form->TakeNotes(), "form+ a+ b+ ");
    PressKey();
    EXPECT_EQ(form->TakeNotes(), "form! a! b! ");
    form->first.takesInput = true;
    PressKey();
    EXPECT_EQ(form->TakeNotes(), "form! a! ");
    form->closesItself = true;
    PressKey();
    EXPECT_EQ(form->TakeNotes(), "form! form- a- b- ");
    EXPECT_FALSE(form->IsActive());

    form.reset(); // the screen outlives it and tells nobody any more
    screens.ActivateScreen("Noted");
    PressKey();
}

TEST_F(FormTest, APanelFoldsOnlyWhenItIsOpen)
{
    FoldingPanel panel;
    NotedForm form;
    form.AttachScreen();
    panel.SetForm(&form);
    panel.BindWidgets();
    // Comes after OnCollapse or OnExpand, when IsCollapsed already gives the new state. Calls that
    // ask for the present state add no notes.
    panel.SetChangedHandler([&] { panel.notes += panel.IsCollapsed() ? "closed " : "open "; });
    panel.SetCollapsed(true);
    panel.SetCollapsed(true);
    panel.Expand();
    panel.Expand();
    EXPECT_EQ(panel.notes, "bound collapse closed expand open ");
}
