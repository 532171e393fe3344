#pragma once

#include <optional>
#include <string>

/// What a match asks of the application around it.
///
/// The application derives from this and registers itself. As long as nobody has, everything gives the
/// neutral answers below.
class AppServices
{
public:
    virtual ~AppServices() = default;

    /// The name of the current player profile.
    virtual std::u16string GetPlayerName() const { return {}; }

    /// As it stands in replays and reports: version, build and the time of the build.
    virtual std::string GetBuildVersion() const { return {}; }

    /// Whether this machine hosts the networked match; empty without a network.
    virtual std::optional<bool> IsMatchHost() const { return {}; }

    /// Never null for the reader. Null brings the neutral answers back. Not owned.
    static void Register(const AppServices* services);
    static const AppServices& Get();
};
