#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

#include "engine/core/path.h"

namespace game {

enum class CacheTier;

struct CacheRecord {
    int64_t lastAccessTicks = 0;  // utc, see DateTime
    CacheTier tier{};
    int expireGameDay = 0;  // the last day on which it is kept; 0: it never expires
    std::string from;       // see FileCache::place
};

// When each key was used, when it expires, and where its content came from. Written after every 25 changes and when somebody asks for it; what is lost
// in a crash costs no content, since files are found by their keys.
class CacheManifest {
public:
    using Records = std::map<std::string, CacheRecord, std::less<>>;

    void Load(engine::Path file);  // replaces the present records
    void Save();
    void Flush();  // saves if anything has changed

    const Records& All() const { return records_; }
    CacheRecord Find(std::string_view key) const;  // an empty one if there is none
    void Set(std::string_view key, const CacheRecord&);
    void Remove(std::string_view key);

private:
    void Changed();

    engine::Path file_;
    Records records_;
    int changes_ = 0;  // number of changes that haven't been saved
};

}  // namespace game
