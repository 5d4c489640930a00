#include "game/data/store/record_store.h"

#include <fmt/format.h>

#include <filesystem>

#include "engine/core/log.h"

using namespace engine;

namespace game {

// One table for all types: a row tells by itself what it is, so that it can be understood when the rest of the file is lost.
// The write-ahead log keeps what a killed program had committed. Deleted data is overwritten, so that no salvage finds it.
static constexpr const char* kPrepare = R"(
    PRAGMA page_size = 4096;
    PRAGMA journal_mode = WAL;
    PRAGMA synchronous = NORMAL;
    PRAGMA secure_delete = ON;
)";
static constexpr const char* kTable =
    "CREATE TABLE Records(type TEXT NOT NULL, OID INTEGER NOT NULL, key TEXT NOT NULL, data BLOB NOT NULL, "
    "PRIMARY KEY(type, OID))";

static constexpr const char* kPut = "INSERT OR REPLACE INTO Records(type, OID, key, data) VALUES(?, ?, ?, ?)";

// Whatever else a file holds, such as triggers or views, was put in by somebody else, and would run whenever we read or write.
// Older versions of the game took over the files of saved games as they came.
static bool HoldsOnlyRecords(Sqlite& db) {
    const auto packed = [](std::string sql) {
        std::erase_if(sql, [](char sign) { return sign == ' ' || sign == '\n'; });
        return sql;
    };
    int tables = 0;
    for (Sqlite::Query row(db, "SELECT sql FROM sqlite_master WHERE sql IS NOT NULL"); row.Next(); tables++)
        if (packed(std::string(row.Text(0))) != packed(kTable)) return false;
    return tables == 1;
}

// A new store appears as a whole, also when the program is killed meanwhile. So a file that is empty has been damaged, though
// the database would take it for a new one.
static Path MakeIfMissing(Path file) {
    std::error_code missing;
    const auto size = std::filesystem::file_size(file, missing);
    if (missing && std::filesystem::exists(file.string() + "-wal")) throw DamagedStore("Only the file's log is left");
    if (missing) {
        const Path fresh = file.parent_path() / "new";
        std::filesystem::remove_all(fresh);
        std::filesystem::create_directories(fresh);
        RecordStore::Create(fresh, {});
        std::filesystem::rename(fresh / RecordStore::kFile, file);
        std::filesystem::remove_all(fresh);
    } else if (size == 0) {
        throw DamagedStore("The file is empty");
    }
    return file;
}

RecordStore::RecordStore(Path folder) : file_(MakeIfMissing(std::move(folder) / kFile)) {
    Sqlite::Query row(Db(), "SELECT type, max(OID) FROM Records GROUP BY type");
    while (row.Next()) lastOID_.emplace(row.Text(0), int(row.Int(1)));
}

Sqlite& RecordStore::Db() {
    if (!db_) {
        Sqlite db(file_, Sqlite::Mode::Write);
        if (!HoldsOnlyRecords(db)) throw DamagedStore("It holds more than records");
        db.Run(kPrepare);
        db_ = std::move(db);
    }
    return *db_;
}

void RecordStore::Create(const Path& folder, std::span<const StoredRecord> records) {
    Sqlite db(folder / kFile, Sqlite::Mode::Create);
    db.Run(kPrepare);
    db.Run(kTable);
    db.Run("BEGIN");
    {
        Sqlite::Query put(db, kPut);
        for (const StoredRecord& record : records) put.Run(record.type, record.oid, record.key, record.data);
    }
    db.Run("COMMIT");
}

std::vector<StoredRecord> RecordStore::Export(const Path& folder, std::string_view withoutType) {
    std::vector<StoredRecord> records;
    Sqlite db(folder / kFile, Sqlite::Mode::Read);
    if (!HoldsOnlyRecords(db)) {  // a store from elsewhere, never the open one
        records = Salvage(folder / kFile);
        std::erase_if(records, [&](const StoredRecord& record) { return record.type == withoutType; });
        return records;
    }
    Sqlite::Query row(db, "SELECT type, OID, key, data FROM Records WHERE type <> ?", withoutType);
    while (row.Next()) records.push_back({std::string(row.Text(0)), int(row.Int(1)), std::string(row.Text(2)), row.Blob(3)});
    return records;
}

void RecordStore::Reopen() {
    db_.reset();
    Db();
}

void RecordStore::Check() {
    Sqlite::Query check(Db(), "PRAGMA quick_check(1)");
    if (check.Next() && check.Text(0) != "ok") throw DamagedStore(std::string(check.Text(0)));
}

RecordStore::Stored RecordStore::Read(std::string_view type) {
    Stored found;
    Sqlite::Query row(Db(), "SELECT OID, data FROM Records WHERE type = ? ORDER BY OID", type);
    while (row.Next()) found.emplace_back(int(row.Int(0)), row.Blob(1));
    return found;
}

RecordStore::Stored RecordStore::Read(std::string_view type, std::string_view key) {
    Stored found;
    Sqlite::Query row(Db(), "SELECT OID, data FROM Records WHERE type = ? AND key = ? ORDER BY OID", type, key);
    while (row.Next())
        if (!waiting_.contains({type, int(row.Int(0))})) found.emplace_back(int(row.Int(0)), row.Blob(1));
    for (const auto& [id, change] : waiting_)
        if (id.first == type && change.key == key && !change.data.empty()) found.emplace_back(id.second, change.data);
    return found;
}

void RecordStore::NumberRecord(std::string_view type, int& oid) {
    const auto found = lastOID_.find(type);
    int& last = found != lastOID_.end() ? found->second : lastOID_[std::string(type)];
    if (!oid) oid = last + 1;
    last = std::max(last, oid);
}

void RecordStore::Flush() {
    if (waiting_.empty()) return;
    Db().Run("BEGIN IMMEDIATE");
    try {
        Sqlite::Query put(Db(), kPut);
        Sqlite::Query remove(Db(), "DELETE FROM Records WHERE type = ? AND OID = ?");
        for (const auto& [id, change] : waiting_) {
            if (change.data.empty()) remove.Run(id.first, id.second);
            else put.Run(id.first, id.second, change.key, change.data);
        }
        Db().Run("COMMIT");
    } catch (...) {
        const std::exception_ptr failure = std::current_exception();
        try {
            Db().Run("ROLLBACK");
        } catch (const StoreError&) {  // the database has already rolled back by itself
        }
        std::rethrow_exception(failure);
    }
    waiting_.clear();
}

void RecordStore::ReportUnreadable(std::string_view type, int oid) {
    Log::Warning(fmt::format("[Database] {} {} cannot be read, and is passed over", type, oid));
}

}  // namespace game
