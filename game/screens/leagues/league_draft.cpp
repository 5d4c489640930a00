#include "game/screens/leagues/league_draft.h"

#include <span>

#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/net/parse/json.h"
#include "game/data/store/careers.h"
#include "game/data/store/unsaved_work.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/cache/file_cache.h"
#include "game/online/backend/ownership.h"

using namespace engine;

namespace game::LeagueDraft {
namespace {

// What of each record the editor shows, plays or saves.
constexpr const char* kLeagueFields[] = {"groupName", "displayName", "description", "published",
                                         "tags",      "collage",     "revisionIds", "logo"};
constexpr const char* kLevelFields[] = {"Name",      "GameModes",  "GameModeData",       "ScriptedModeNames",
                                        "Thumbnail", "Screenshot", "ThumbnailPublished", "ScreenshotPublished"};
constexpr const char* kRevisionFields[] = {"revisionNumber", "isPublished", "binaryExists", "binaryFile", "levelFile"};

CacheEntry FileOf(const std::string& leagueId, const std::string& maker = Ownership::Player()) {
    const std::string id = leagueId.empty() ? "new" : leagueId;
    return FileCache::Get(CacheTier::Persistent, CacheKeys::LeagueDraft(maker + "_" + id), 0);
}

// Whoever goes on with a copy of a career has its new league, too.
void CopyWithCareer(const std::string& from) try {
    const auto draft = FileOf("", from).ReadBytes();
    if (draft && !FileOf("").Exists()) FileOf("").WriteBytes(*draft);
} catch (const std::exception& error) {
    Log::Warning(std::string("[Leagues] The draft can't be copied: ") + error.what());
}
Subscription copied;
const StartupHook followCareers{Startup::AfterFirstScene, [] { copied = Careers::copied.Add(&CopyWithCareer); }};

Parse::Map Written(const Parse::Record& record, std::span<const char* const> fields) {
    Parse::Map map{{"id", record.Id()}};
    for (const char* field : fields)
        if (record[field]) map.Set(field, record[field]);
    return map;
}
template <class T> std::shared_ptr<T> Read(const Parse::Data& map, std::span<const char* const> fields) {
    const auto record = std::make_shared<T>();
    record->SetId(map["id"].Text());
    for (const char* field : fields)
        if (map[field]) record->SetAsServer(field, map[field]);
    return record;
}

Parse::Map Written(const LeagueRun::Event& event) {
    return {{"level", Written(*event.Level(), kLevelFields)},
            {"revision", Written(*event.revision, kRevisionFields)},
            {"mode", event.mode},
            {"place", event.place},
            {"isHeld", event.isHeld}};
}
LeagueRun::Event ReadEvent(const Parse::Data& map) {
    LeagueRun::Event event{Read<Revision>(map["revision"], kRevisionFields), map["mode"].Text(), map["place"].Int(),
                           map["isHeld"].Bool()};
    event.revision->SetAsServer(
        "level", Parse::Data(std::static_pointer_cast<Parse::Record>(Read<PublishedLevel>(map["level"], kLevelFields))));
    return event;
}

}  // namespace

void Keep(const LeagueRun& draft, const std::string& maker) {
    const LevelGroup& league = *draft.league;
    Parse::Map map = Written(league, kLeagueFields);
    std::vector<Parse::Data> events;
    for (const LeagueRun::Event& event : draft.events)
        if (event.Level()) events.emplace_back(Written(event));
    map.Set("events", std::move(events));
    map.Set("ownId", league.ownId);
    if (league.edition) map.Set("edition", *league.edition);
    map.Set("neverResets", league.neverResets);
    map.Set("seasonDays", league.rotationPeriodDays);
    map.Set("areSeasonsChanged", league.resetConfigChanged);
    map.Set("mechanicalFailures", league.mechanicalFailuresEnabled);
    if (league.newLogo) map.Set("newLogo", *league.newLogo);
    const CacheEntry file = FileOf(league.Id(), maker);
    const LanguageKey name = league.DisplayName().empty() ? LanguageKey("unsaved_new_league", "Your new league")
                                                          : UnsavedWork::Named(league.DisplayName());
    UnsavedWork::Write(file.key, name, [file, map = std::move(map)] {
        Bytes text;
        Parse::WriteJson(text, map);
        file.WriteBytes(text);
    });
}

std::shared_ptr<LeagueRun> Of(const std::string& leagueId) {
    try {
        const auto text = FileOf(leagueId).ReadBytes();
        if (!text) return nullptr;
        const Parse::Data map = Parse::ReadJson(AsText(*text)).value;
        const auto draft = std::make_shared<LeagueRun>();
        draft->league = Read<LevelGroup>(map, kLeagueFields);
        for (const Parse::Data& event : map["events"].List()) draft->events.push_back(ReadEvent(event));
        LevelGroup& kept = *draft->league;
        if (const std::string& own = map["ownId"].Text(); !own.empty()) kept.ownId = own;
        if (map["edition"]) kept.edition = map["edition"].Text();
        kept.neverResets = map["neverResets"].Bool();
        kept.rotationPeriodDays = map["seasonDays"].Int();
        kept.resetConfigChanged = map["areSeasonsChanged"].Bool();
        kept.mechanicalFailuresEnabled = map["mechanicalFailures"].Bool();
        kept.newLogo = map["newLogo"].To<Bytes>();
        return draft;
    } catch (const std::exception& error) {
        Log::Warning(std::string("[Leagues] The draft can't be read: ") + error.what());
        return nullptr;
    }
}

void TakeNewOneOfMachine() {
    if (!FileOf("", Ownership::kMachine).Exists() || FileOf("").Exists() || !Careers::IsMachinesTheirs()) return;
    CopyWithCareer(Ownership::kMachine);
    if (FileOf("").Exists()) Forget("", Ownership::kMachine);
}

void Forget(const std::string& leagueId, const std::string& maker) {
    const CacheEntry file = FileOf(leagueId, maker);
    file.Delete();
    UnsavedWork::Forget(file.key);
}

}  // namespace game::LeagueDraft
