#include "tools/service/Upkeep.h"

#include <sys/stat.h>
#include <unistd.h>

#include "tools/service/Ratings.h"

namespace Ostra::Upkeep
{

namespace
{
Database OpenDatabase(const std::filesystem::path& folder)
{
    const std::filesystem::path file = folder / "service.db";
    if (!exists(file))
    {
        throw std::runtime_error(file.string() + " doesn't exist");
    }
    return Database(file, "");
}

Id FindAccount(Database& database, const std::string& name)
{
    const auto account = database.QueryOne<Id>("SELECT id FROM accounts WHERE name = ?", name);
    if (!account)
    {
        throw std::runtime_error("there is no account '" + name + "'");
    }
    return *account;
}
}

void BackUp(const std::filesystem::path& folder, const std::filesystem::path& copy)
{
    OpenDatabase(folder).CopyTo(copy);

    // The service runs as a user of its own, and this for root: it has to be able to open what is put back.
    struct stat original
    {};
    if (stat((folder / "service.db").c_str(), &original) != 0 ||
        (original.st_uid != geteuid() && chown(copy.c_str(), original.st_uid, original.st_gid) != 0))
    {
        throw std::runtime_error(copy.string() + " was written, but can't be given to the service's user");
    }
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
