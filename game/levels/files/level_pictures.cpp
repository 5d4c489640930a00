#include "game/levels/files/level_pictures.h"

#include <optional>
#include <vector>

#include "engine/assets/files.h"
#include "engine/core/threads.h"
#include "engine/core/wait.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/cache/file_cache.h"
#include "game/framework/cache/needed_files.h"
#include "game/levels/files/level_info.h"
#include "game/levels/files/local_levels.h"
#include "game/online/backend/ownership.h"

using namespace engine;

namespace game::LevelPictures {

static constexpr const char *kLevel = "level ", *kDraft = "draft ";

std::set<std::string> In(const SavedEntityCollection& objects) {
    std::set<std::string> ids;
    for (const SavedEntity& entity : objects.entities)
        for (const auto& [part, values] : entity.propertyMaps)
            if (const auto id = values.find("eventObjectId"); id != values.end() && !id->second.Text().empty())
                ids.insert(id->second.Text());
    return ids;
}

static std::set<std::string> FilesIn(Span level) try {
    std::set<std::string> files;
    for (const std::string& id : In(SceneEditData::FromBytes(level).sceneEntityData)) files.insert(CacheKeys::AiTex(id));
    return files;
} catch (const FormatError&) {  // whoever opens it reads that it is damaged
    return {};
}

// A thing on this disk, with the file that holds the level
struct Stored {
    std::string thing, owner;
    Path file;
};

static Task<> Note(Stored one) {
    const std::string state = std::to_string(Files::WrittenAt(one.file).ticks);
    std::optional<std::set<std::string>> files;
    if (const auto known = NeededFiles::All().find(one.thing); known != NeededFiles::All().end())
        if (known->second.state == state) files = known->second.keys;
    if (!files) files = co_await Workers::Run([file = one.file] { return FilesIn(Files::Read(file).value_or(Bytes())); });
    NeededFiles::Note(one.thing, {.owner = one.owner, .state = state, .keys = *std::move(files)});
}

static std::vector<Stored> AllStored() {
    std::vector<Stored> all;
    for (const LevelPtr& level : LocalLevels::All()) {
        const std::string id = LocalLevels::IdOf(*level);
        const auto makers = LevelInfos::TextsOf(*level, LevelInfos::kMakersField);
        all.push_back({kLevel + id, LocalLevels::IsTheirs(*level) ? Ownership::Player() : makers.front(),
                       LevelInfos::FileOf(id, ".bytes")});
    }
    for (const std::string& key : FileCache::KeysFrom("levelDraft_")) {
        const auto by = key.find("_by_");  // followed by whose it is: see LevelAutosave
        const std::string maker = by == key.npos ? "" : key.substr(by + 4, key.find('_', by + 4) - by - 4);
        if (const auto file = FileCache::Get(CacheTier::Persistent, key, 0).ExistingPath())
            all.push_back({kDraft + key, maker.empty() ? Ownership::kMachine : maker, *file});
    }
    return all;
}

Task<> NoteNeeds() {
    static Gate oneAtATime(1);
    const Gate::Place turn = co_await oneAtATime.Enter();
    std::set<std::string> there;
    for (const Stored& one : AllStored()) {
        there.insert(one.thing);
        co_await Note(one);
    }
    NeededFiles::ForgetOthers(kLevel, there);
    NeededFiles::ForgetOthers(kDraft, there);
}

}  // namespace game::LevelPictures
