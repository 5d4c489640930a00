#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>

#include "engine/core/bytes.h"
#include "engine/core/error.h"
#include "engine/core/path.h"

struct sqlite3;
struct sqlite3_stmt;

namespace game {

// What the database refused to do. What was to be written is not there, not even in part.
struct StoreError : engine::Error {
    using Error::Error;
};
struct DamagedStore : StoreError {  // the file is damaged
    using StoreError::StoreError;
};
struct DiskFull : StoreError {
    using StoreError::StoreError;
};

// One connection to a database file. Only one thread may use it at a time.
class Sqlite {
public:
    enum class Mode { Create, Write, Read };  // Create: makes the file if there is none

    Sqlite(const engine::Path&, Mode);
    Sqlite(Sqlite&& other) noexcept : db_(std::exchange(other.db_, nullptr)) {}
    Sqlite& operator=(Sqlite&& other) noexcept { return std::swap(db_, other.db_), *this; }
    ~Sqlite();

    void Run(const char* sql);  // runs one or more statements that give no results

    // A statement with values in place of its question marks. Walk over the rows:
    //     for (Sqlite::Query row(db, "SELECT OID FROM Records WHERE type = ?", type); row.Next();) Use(row.Int(0));
    class Query {
    public:
        template <class... V> Query(Sqlite& db, const char* sql, const V&... values) : Query(db, sql, nullptr) {
            (Bind(values), ...);
        }
        Query(const Query&) = delete;
        ~Query();

        bool Next();  // false: there are no more rows
        // Runs the prepared statement with these values. For statements that give no rows
        template <class... V> void Run(const V&... values) {
            Reset();
            (Bind(values), ...);
            Next();
        }
        int64_t Int(int column) const;
        std::string_view Text(int column) const;  // valid until the next row is read
        engine::Bytes Blob(int column) const;

    private:
        Query(Sqlite&, const char* sql, std::nullptr_t);
        void Reset();
        void Bind(int64_t);
        void Bind(std::string_view);
        void Bind(engine::Span);

        sqlite3* db_;
        sqlite3_stmt* statement_ = nullptr;
        int bound_ = 0;
    };

private:
    sqlite3* db_ = nullptr;
};

}  // namespace game
