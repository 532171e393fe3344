/*
 * Checks when a stack of display overrides applies and restores its entries, by letting each entry
 * write its letter into one shared text. Draw() clears that text, runs one cycle of applying,
 * filling and restoring, and returns the trace.
 */
#include "renderanim/model/OverrideStack.h"

namespace
{
class OverrideStackTest : public testing::Test
{
protected:
    struct Note : ra::DisplayOverride
    {
        Note(std::string& into, char letter, bool isForMeshes)
            : text(into), letter(letter), isForMeshes(isForMeshes)
        {}
        bool Apply() override
        {
            text += letter;
            return changesMaterials;
        }
        void Restore() override { text += char(std::toupper(letter)); }
        bool IsForMeshesAlone() const override { return isForMeshes; }

        std::string& text;
        const char letter;
        const bool isForMeshes;
        bool changesMaterials = false;
    };

    Note& Add(int32_t id, char letter, bool isForMeshes)
    {
        auto note = std::make_unique<Note>(text, letter, isForMeshes);
        Note& result = *note;
        stack.Add(id, std::move(note));
        return result;
    }

    /// What was applied and, in capitals, restored.
    std::string Draw()
    {
        text.clear();
        if (stack.Apply())
        {
            EXPECT_TRUE(stack.BeginFilling());
        }
        stack.Restore();
        return text;
    }

    // Declared before the stack, as the notes in the stack refer to it until they are destroyed.
    std::string text;
    ra::OverrideStack stack;
};

TEST_F(OverrideStackTest, OnesForMeshesAreAppliedWhenACopyIsDue)
{
    Note& option = Add(2, 'o', false);
    Add(1, 'm', true);
    // Both apply in the first cycle, m before o although it was added later, and they are restored
    // backwards.
    EXPECT_EQ(Draw(), "moOM");
    EXPECT_EQ(Draw(), "oO");

    stack.RequestCopy();
    EXPECT_TRUE(stack.BeginFilling()); // for a query: what it copies lacks the overrides
    EXPECT_EQ(Draw(), "moOM");
    EXPECT_EQ(Draw(), "oO");

    option.changesMaterials = true; // found out while it is applied, so all are applied once more
    // First o alone is applied and restored, then the second pass takes m and o.
    EXPECT_EQ(Draw(), "oOmoOM");
}
}
