#include "tools/service/base/Database.h"

#include <sqlite3.h>

#include "kits/fault/Utf.h"

namespace Ostra
{

Database::Database(const std::filesystem::path& file, Sql schema) : mFile(nullptr, sqlite3_close_v2)
{
    // No wait for the disk at each commit: the death of the process loses nothing, a power cut the last
    // moments, and neither damages the file.
    constexpr const char* settings = "PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL;"
                                     "PRAGMA foreign_keys = ON;";
    constexpr int patienceMs = 2000; // with another program that writes
    sqlite3* opened = nullptr;
    const int result = sqlite3_open(file.c_str(), &opened);
    mFile.reset(opened);
    sqlite3_busy_timeout(opened, patienceMs);
    if (result != SQLITE_OK || sqlite3_exec(opened, settings, nullptr, nullptr, nullptr) != SQLITE_OK ||
        sqlite3_exec(opened, schema.text, nullptr, nullptr, nullptr) != SQLITE_OK)
    {
        throw DatabaseError(file.string() + ": " + sqlite3_errmsg(opened));
    }
}

Database::~Database()
{
    for (const auto& [text, statement] : mStatements)
    {
        sqlite3_finalize(statement);
    }
}

void Database::Fail() const
{
    throw DatabaseError(sqlite3_errmsg(mFile.get()));
}

sqlite3_stmt* Database::FindStatement(Sql sql)
{
    sqlite3_stmt*& statement = mStatements[sql.text];
    if (!statement && sqlite3_prepare_v2(mFile.get(), sql.text, -1, &statement, nullptr) != SQLITE_OK)
    {
        Fail();
    }
    return statement;
}

sqlite3_stmt* Database::Prepare(Sql sql)
{
    if (sqlite3_get_autocommit(mFile.get()))
    {
        Step(FindStatement("BEGIN"));
    }
    return FindStatement(sql);
}

bool Database::Step(sqlite3_stmt* statement)
{
    if (sqlite3_step(statement) == SQLITE_ROW)
    {
        return true;
    }
    if (sqlite3_reset(statement) != SQLITE_OK)
    {
        Fail();
    }
    return false;
}

void Database::Commit()
{
    if (!sqlite3_get_autocommit(mFile.get()))
    {
        Step(FindStatement("COMMIT"));
    }
}

void Database::RollBack()
{
    if (!sqlite3_get_autocommit(mFile.get()))
    {
        sqlite3_exec(mFile.get(), "ROLLBACK", nullptr, nullptr, nullptr);
    }
}

void Database::CopyTo(const std::filesystem::path& file)
{
    sqlite3_stmt* statement = FindStatement("VACUUM INTO ?");
    Bind(statement, 1, file.string());
    Step(statement);
}

int Database::CountChanges() const
{
    return sqlite3_changes(mFile.get());
}

uint32_t Database::GetLastId() const
{
    return uint32_t(sqlite3_last_insert_rowid(mFile.get()));
}

void Database::Bind(sqlite3_stmt* statement, int index, int64_t number)
{
    sqlite3_bind_int64(statement, index, number);
}

void Database::Bind(sqlite3_stmt* statement, int index, const std::string& text)
{
    sqlite3_bind_text(statement, index, text.data(), int(text.size()), SQLITE_TRANSIENT);
}

void Database::Bind(sqlite3_stmt* statement, int index, const std::u16string& text)
{
    Bind(statement, index, Fault::ToNarrow(text));
}

int64_t Database::FetchNumber(sqlite3_stmt* statement, int index)
{
    return sqlite3_column_int64(statement, index);
}

void Database::Fetch(sqlite3_stmt* statement, int index, std::string& text)
{
    const unsigned char* cell = sqlite3_column_text(statement, index);
    text = cell ? reinterpret_cast<const char*>(cell) : "";
}

void Database::Fetch(sqlite3_stmt* statement, int index, std::u16string& text)
{
    std::string narrow;
    Fetch(statement, index, narrow);
    text = Fault::ToWide(narrow);
}

}
