#pragma once

#include <filesystem>
#include <string>

/// What the operator does to a service's folder, whether the service runs or not. Everything throws a
/// std::runtime_error that says why it can't be done.
namespace Ostra::Upkeep
{

/// A whole copy of the database under a new name.
void BackUp(const std::filesystem::path& folder, const std::filesystem::path& copy);

/// With its profiles, friends and ratings. Whoever plays under it loses the line.
void RemoveAccount(const std::filesystem::path& folder, const std::string& name);

/// Ends the pauses after wrong passwords and secret answers.
void Unlock(const std::filesystem::path& folder, const std::string& name);

}
