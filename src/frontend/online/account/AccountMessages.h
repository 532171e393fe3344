#pragma once

/// The ids of a message box's title and text.
struct AccountMessage
{
    int title, text;
};

/// Those that several forms show.
namespace AccountMessages
{
constexpr AccountMessage NoConnection{555402, 555403};
constexpr AccountMessage NoSecretAnswer{555412, 555413};
constexpr AccountMessage NoSecretQuestion{555414, 555415};
constexpr AccountMessage BadEmailAddress{555416, 555417};
constexpr AccountMessage NameTooShort{555418, 555419};
constexpr AccountMessage PasswordTooShort{555420, 555421};
constexpr AccountMessage PasswordsDiffer{555422, 555423};
constexpr AccountMessage ResetRefused{559036, 559037};
}
