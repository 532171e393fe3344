#include "tools/service/Upkeep.h"

#include "tools/service/Ratings.h"

namespace Ostra::Upkeep
{

static Database OpenDatabase(const std::filesystem::path& folder)
{
    const std::filesystem::path file = folder / "service.db";
    if (!exists(file))
    {
        throw std::runtime_error(file.string() + " doesn't exist");
    }
    return Database(file, "");
}

static Id FindAccount(Database& database, const std::string& name)
{
    const auto account = database.QueryOne<Id>("SELECT id FROM accounts WHERE name = ?", name);
    if (!account)
    {
        throw std::runtime_error("there is no account '" + name + "'");
    }
    return *account;
}

void BackUp(const std::filesystem::path& folder, const std::filesystem::path& copy)
{
    OpenDatabase(folder).CopyTo(copy);
}

void RemoveAccount(const std::filesystem::path& folder, const std::string& name)
{
    Database database = OpenDatabase(folder);
    const Id account = FindAccount(database, name);
    for (const auto& [profile] : database.Query<Id>("SELECT id FROM profiles WHERE account = ?", account))
    {
        Ratings::Forget(database, profile);
    }
    database.Execute("DELETE FROM accounts WHERE id = ?", account);
    database.Commit();
}

void Unlock(const std::filesystem::path& folder, const std::string& name)
{
    Database database = OpenDatabase(folder);
    database.Execute("DELETE FROM guesses WHERE account = ?", FindAccount(database, name));
    database.Commit();
}

}
