#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <tuple>
#include <unordered_map>
#include <vector>

struct sqlite3;
struct sqlite3_stmt;

namespace Ostra
{

struct DatabaseError : std::runtime_error
{
    using runtime_error::runtime_error;
};

/// The text of a statement. Only a literal is one, so nothing from outside can become part of it.
struct Sql
{
    consteval Sql(const char* literal) : text(literal) {}
    const char* text;
};

/// One SQLite file, which others may open at the same time. The first statement begins a transaction, which
/// `Commit` or `RollBack` ends. What was committed survives the death of the process. Everything but
/// `RollBack` may throw a DatabaseError.
class Database
{
public:
    Database(const std::filesystem::path& file, Sql schema);
    ~Database();

    /// The rows that a statement gives, as tuples of `Columns`: numbers, std::string, std::u16string.
    template<class... Columns> std::vector<std::tuple<Columns...>> Query(Sql sql, const auto&... values)
    {
        sqlite3_stmt* statement = Prepare(sql);
        int index = 0;
        (Bind(statement, ++index, values), ...);
        std::vector<std::tuple<Columns...>> rows;
        while (Step(statement))
        {
            index = 0;
            std::apply([&](auto&... cells) { (Fetch(statement, index++, cells), ...); }, rows.emplace_back());
        }
        return rows;
    }

    /// The first column of the first row.
    template<class T> std::optional<T> QueryOne(Sql sql, const auto&... values)
    {
        auto rows = Query<T>(sql, values...);
        return rows.empty() ? std::optional<T>() : std::get<0>(rows.front());
    }

    /// Answers how many rows it changed.
    int Execute(Sql sql, const auto&... values)
    {
        Query<>(sql, values...);
        return CountChanges();
    }

    /// Answers the id of the new row.
    uint32_t Insert(Sql sql, const auto&... values)
    {
        Query<>(sql, values...);
        return GetLastId();
    }

    void Commit();
    void RollBack();
    /// Writes a whole copy, also while others write. The file must not exist. Outside a transaction only.
    void CopyTo(const std::filesystem::path& file);

private:
    sqlite3_stmt* Prepare(Sql sql);
    sqlite3_stmt* FindStatement(Sql sql);
    bool Step(sqlite3_stmt* statement);
    int CountChanges() const;
    uint32_t GetLastId() const;
    [[noreturn]] void Fail() const;

    static void Bind(sqlite3_stmt* statement, int index, int64_t number);
    static void Bind(sqlite3_stmt* statement, int index, const std::string& text);
    static void Bind(sqlite3_stmt* statement, int index, const std::u16string& text);
    static int64_t FetchNumber(sqlite3_stmt* statement, int index);
    static void Fetch(sqlite3_stmt* statement, int index, std::string& text);
    static void Fetch(sqlite3_stmt* statement, int index, std::u16string& text);
    template<std::integral T> static void Fetch(sqlite3_stmt* statement, int index, T& number)
    {
        number = T(FetchNumber(statement, index));
    }

    std::unique_ptr<sqlite3, int (*)(sqlite3*)> mFile;
    std::unordered_map<const char*, sqlite3_stmt*> mStatements; // by the address of their literal
};

}
