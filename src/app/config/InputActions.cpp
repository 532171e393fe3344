#include "app/config/InputActions.h"

InputActionTable CreateInputActionTable()
{
    using namespace Plat;
    static constexpr InputKey keys[] = {
        Key_Escape,     Key_Pause,      Key_Backspace,  InputKey('\''), Key_Alt,         // 0
        Key_MouseLeft,  Key_MouseRight, Key_PageUp,     Key_PageDown,   Key_MouseMiddle, // 5
        Key_Left,       Key_Right,      Key_Up,         Key_Down,       Key_WheelUp,     // 10
        Key_WheelDown,  Key_WheelLeft,  Key_WheelRight, InputKey('W'),  InputKey('S'),   // 15
        InputKey('A'),  InputKey('D'),  Key_Shift,      Key_Control,    Key_MouseLeft,   // 20
        Key_MouseRight,                                                                  // 25
    };
    InputActionTable table;
    for (int action = 0; action < int(std::size(keys)); ++action)
    {
        table[action] = {{keys[action]}};
    }
    return table;
}
