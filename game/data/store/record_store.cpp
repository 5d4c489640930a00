#include "game/data/store/record_store.h"

#include <fmt/format.h>

#include "engine/core/log.h"

using namespace engine;

namespace game {

// One table for all types: a row tells by itself what it is, so that it can be understood when the rest of the file is lost.
// The write-ahead log keeps what a killed program had committed. Deleted data is overwritten, so that no salvage finds it.
static constexpr const char* kPrepare = R"(
    PRAGMA journal_mode = WAL;
    PRAGMA synchronous = NORMAL;
    PRAGMA secure_delete = ON;
    CREATE TABLE IF NOT EXISTS Records(type TEXT NOT NULL, OID INTEGER NOT NULL, key TEXT NOT NULL, data BLOB NOT NULL,
                                       PRIMARY KEY(type, OID));
)";

RecordStore::RecordStore(Path folder) : file_(std::move(folder) / kFile), db_(file_, Sqlite::Mode::Create) {
    db_.Run(kPrepare);
}

void RecordStore::Reopen() {
    Sqlite db(file_, Sqlite::Mode::Write);
    db.Run(kPrepare);
    db_ = std::move(db);
}

void RecordStore::Check() { db_.Run("SELECT count(*) FROM Records WHERE type = 'Profile'"); }

RecordStore::Stored RecordStore::Read(std::string_view type) {
    Stored found;
    Sqlite::Query row(db_, "SELECT OID, data FROM Records WHERE type = ? ORDER BY OID", type);
    while (row.Next()) found.emplace_back(int(row.Int(0)), row.Blob(1));
    return found;
}

RecordStore::Stored RecordStore::Read(std::string_view type, std::string_view key) {
    Stored found;
    Sqlite::Query row(db_, "SELECT OID, data FROM Records WHERE type = ? AND key = ? ORDER BY OID", type, key);
    while (row.Next())
        if (!waiting_.contains({type, int(row.Int(0))})) found.emplace_back(int(row.Int(0)), row.Blob(1));
    for (const auto& [id, change] : waiting_)
        if (id.first == type && change.key == key && !change.data.empty()) found.emplace_back(id.second, change.data);
    return found;
}

void RecordStore::NumberRecord(std::string_view type, int& oid) {
    auto last = lastOID_.find(type);
    if (last == lastOID_.end()) {
        Sqlite::Query row(db_, "SELECT max(OID) FROM Records WHERE type = ?", type);
        last = lastOID_.emplace(type, row.Next() ? int(row.Int(0)) : 0).first;
    }
    if (!oid) oid = last->second + 1;
    last->second = std::max(last->second, oid);
}

void RecordStore::Flush() {
    if (waiting_.empty()) return;
    db_.Run("BEGIN IMMEDIATE");
    try {
        Sqlite::Query put(db_, "INSERT OR REPLACE INTO Records(type, OID, key, data) VALUES(?, ?, ?, ?)");
        Sqlite::Query remove(db_, "DELETE FROM Records WHERE type = ? AND OID = ?");
        for (const auto& [id, change] : waiting_) {
            if (change.data.empty()) remove.Run(id.first, id.second);
            else put.Run(id.first, id.second, change.key, change.data);
        }
        db_.Run("COMMIT");
    } catch (...) {
        const std::exception_ptr failure = std::current_exception();
        try {
            db_.Run("ROLLBACK");
        } catch (const StoreError&) {  // the database has done so by itself
        }
        std::rethrow_exception(failure);
    }
    waiting_.clear();
}

void RecordStore::ReportUnreadable(std::string_view type, int oid) {
    Log::Warning(fmt::format("[Database] {} {} cannot be read, and is passed over", type, oid));
}

}  // namespace game
