#include "game/framework/cache/needed_files.h"

#include <fmt/format.h>

#include <nlohmann/json.hpp>
#include <utility>
#include <vector>

#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "engine/core/wait.h"
#include "game/framework/cache/cache_state.h"

using namespace engine;
using Json = nlohmann::ordered_json;

namespace game::NeededFiles {
namespace {

Things things;
std::map<std::string, int, std::less<>> uses;  // how many things need each file
bool isChanged = false;                        // since it was saved

Path File() { return FileCache::RootOf(CacheTier::Persistent) / "needed.json"; }

// Several things change at a time, and each save waits for the disk. If the program is killed before, the next start finds out again
// what they need.
Task<> SaveSoon() {
    constexpr double kPause = 1;  // seconds
    if (std::exchange(isChanged, true)) co_return;
    co_await RealSeconds(kPause);
    Save();
}

void Begin(const std::string& key) {
    if (uses[key]++) return;
    const CacheEntry file = FileCache::Get(CacheTier::Persistent, key);
    if (!file.Exists()) return;
    FileCache::Promote(key);
    FileCache::RecordAccess(file);  // from now on, it has no last day
}
void End(const std::string& key) {
    if (--uses[key]) return;
    uses.erase(key);
    const CacheEntry file = FileCache::Get(CacheTier::Persistent, key);
    if (file.Exists()) FileCache::RecordAccess(file);  // the days until it expires begin now
}

}  // namespace

void Load() {
    things.clear(), uses.clear(), isChanged = false;
    try {
        const std::optional<Bytes> text = Files::Read(File());
        if (!text) return;
        for (const Json& one : Json::parse(AsText(*text)).at("things"))
            things[one.at("thing")] = {one.at("owner"), one.at("state"), one.at("keys")};
    } catch (const std::exception& failure) {
        Log::Warning(fmt::format("[Cache] What is needed can't be read: {}", failure.what()));
    }
    for (const auto& [thing, needs] : things)
        for (const std::string& key : needs.keys) uses[key]++;
}

void Save() {
    if (!isChanged) return;
    Json all = Json::array();
    for (const auto& [thing, needs] : things)
        all.push_back({{"thing", thing}, {"owner", needs.owner}, {"state", needs.state}, {"keys", needs.keys}});
    const std::string text = Json{{"things", all}}.dump(-1, ' ', false, Json::error_handler_t::replace);
    try {
        Files::Replace(File(), AsBytes(text));
        isChanged = false;
    } catch (const std::exception& failure) {
        Log::Warning(fmt::format("[Cache] What is needed isn't saved: {}", failure.what()));
    }
}

void Note(const std::string& thing, Needs needs) {
    // Names come from servers and other players. What is no name of a file can't be kept either.
    std::erase_if(needs.keys, [](const std::string& key) { return !Files::IsPlainName(key); });
    if (const auto known = things.find(thing); known != things.end() && known->second == needs) return;
    const Needs before = std::exchange(things[thing], needs);
    for (const std::string& key : needs.keys) Begin(key);
    for (const std::string& key : before.keys) End(key);
    SaveSoon().Forget();
}

void Forget(const std::string& thing) {
    const auto known = things.extract(thing);
    if (!known) return;
    for (const std::string& key : known.mapped().keys) End(key);
    SaveSoon().Forget();
}

void ForgetOthers(std::string_view prefix, const std::set<std::string>& there) {
    std::vector<std::string> gone;
    for (const auto& [thing, needs] : things)
        if (thing.starts_with(prefix) && !there.contains(thing)) gone.push_back(thing);
    for (const std::string& thing : gone) Forget(thing);
}

const Things& All() { return things; }
bool Has(std::string_view key) { return uses.contains(key); }

std::set<std::string> OwnersOf(std::string_view key) {
    std::set<std::string> owners;
    for (const auto& [thing, needs] : things)
        if (needs.keys.contains(std::string(key))) owners.insert(needs.owner);
    return owners;
}

}  // namespace game::NeededFiles
