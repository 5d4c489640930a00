#include "game/data/store/sqlite.h"

#include <sqlite3.h>

#include <cerrno>

namespace game {

// Throws the error that a result code stands for.
static void Check(sqlite3* db, int result) {
    const int code = result & 0xff;
    if (code == SQLITE_OK || code == SQLITE_ROW || code == SQLITE_DONE) return;

    const std::string message = db ? sqlite3_errmsg(db) : sqlite3_errstr(result);
    if (code == SQLITE_CORRUPT || code == SQLITE_NOTADB) throw DamagedStore(message);
    const int system = db && code == SQLITE_IOERR ? sqlite3_system_errno(db) : 0;
    if (code == SQLITE_FULL || system == ENOSPC || system == EDQUOT) throw DiskFull(message);
    throw StoreError(message);
}

Sqlite::Sqlite(const engine::Path& file, Mode mode) {
    constexpr int kFlags[] = {SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE, SQLITE_OPEN_READWRITE, SQLITE_OPEN_READONLY};
    const int result = sqlite3_open_v2(file.c_str(), &db_, kFlags[int(mode)], nullptr);
    try {
        Check(db_, result);
        sqlite3_busy_timeout(db_, 2000);
    } catch (...) {
        sqlite3_close(db_);
        throw;
    }
}

Sqlite::~Sqlite() { sqlite3_close(db_); }

void Sqlite::Run(const char* sql) { Check(db_, sqlite3_exec(db_, sql, nullptr, nullptr, nullptr)); }

Sqlite::Query::Query(Sqlite& db, const char* sql, std::nullptr_t) : db_(db.db_) {
    Check(db_, sqlite3_prepare_v2(db_, sql, -1, &statement_, nullptr));
}
Sqlite::Query::~Query() { sqlite3_finalize(statement_); }

void Sqlite::Query::Reset() {
    sqlite3_reset(statement_);
    bound_ = 0;
}
void Sqlite::Query::Bind(int64_t value) { Check(db_, sqlite3_bind_int64(statement_, ++bound_, value)); }
void Sqlite::Query::Bind(std::string_view value) {
    Check(db_, sqlite3_bind_text64(statement_, ++bound_, value.data(), value.size(), SQLITE_TRANSIENT, SQLITE_UTF8));
}
void Sqlite::Query::Bind(engine::Span value) {
    Check(db_, sqlite3_bind_blob64(statement_, ++bound_, value.data(), value.size(), SQLITE_TRANSIENT));
}

bool Sqlite::Query::Next() {
    const int result = sqlite3_step(statement_);
    Check(db_, result);
    return result == SQLITE_ROW;
}

int64_t Sqlite::Query::Int(int column) const { return sqlite3_column_int64(statement_, column); }
std::string_view Sqlite::Query::Text(int column) const {
    const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(statement_, column));
    return {text, std::size_t(sqlite3_column_bytes(statement_, column))};
}
engine::Bytes Sqlite::Query::Blob(int column) const {
    const auto* bytes = static_cast<const std::byte*>(sqlite3_column_blob(statement_, column));
    return {bytes, bytes + sqlite3_column_bytes(statement_, column)};
}

}  // namespace game
