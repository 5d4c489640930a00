#pragma once

#include <string>
#include <vector>

#include "engine/core/bytes.h"
#include "engine/core/path.h"

namespace game {

// A record as it lies in the file.
struct StoredRecord {
    std::string type;
    int oid;
    std::string key;
    engine::Bytes data;
};

// Reads a store's file page by page, without the database: all records that lie on sound pages are found, whatever else is
// broken. So a file from elsewhere is read like this, too: nothing else that its maker put in, such as triggers, is even looked
// at. Any thread. The store must be closed.
std::vector<StoredRecord> Salvage(const engine::Path& file);
// Something in the middle of the store's write-ahead log is broken: the database would open the store as it was before that, and drop
// all that was written later, without a word.
bool IsLogDamaged(const engine::Path& file);
std::vector<StoredRecord> Salvage(engine::Bytes file, engine::Bytes log = {});

}  // namespace game
