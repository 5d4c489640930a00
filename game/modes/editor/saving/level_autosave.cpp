#include "game/modes/editor/saving/level_autosave.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/assets/files.h"
#include "engine/assets/hash.h"
#include "engine/assets/preferences.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/types/codec.h"
#include "game/editor/saving/scene_edit_data.h"
#include "game/framework/cache/cache_keys.h"
#include "game/online/backend/ownership.h"

using namespace engine;

namespace game {
namespace {

constexpr const char* kNobody = "";  // the maker of drafts that older versions of the game left; they belong to everybody
constexpr const char* kOldIdentifier = "000000_local.bytes";

constexpr int kForever = 0;

CacheEntry FileUnder(std::string_view identifier) {
    return FileCache::Get(CacheTier::Persistent, CacheKeys::LevelDraft(identifier), kForever);
}

std::array<CacheEntry, 2> FilesUnder(const std::string& identifier, const std::string& maker) {
    const std::string name = maker == kNobody ? identifier : identifier + "_by_" + maker;
    return {FileUnder(name), FileUnder(name + "_2")};
}

// ---- What it was begun from

// The save from which a draft began. Dates are no help, since clocks are set, and those of servers differ.
CacheEntry BaseOf(const CacheEntry& draft) {
    return FileCache::Get(CacheTier::Persistent, CacheKeys::LevelDraftBase(draft.key), kForever);
}
std::string ReadBase(const CacheEntry& draft) { return std::string(AsText(BaseOf(draft).ReadBytes().value_or(Bytes()))); }
void WriteBase(const CacheEntry& draft, const std::string& base) {
    if (base.empty()) BaseOf(draft).Delete();
    else BaseOf(draft).WriteBytes(AsBytes(base));
}

// The last save of a local level; empty if there is none.
std::string LocalSave(const PublishedLevel& level) {
    const auto bytes = Files::Read(LocalLevels::Folder() / (LocalLevels::IdOf(level) + ".bytes"));
    return bytes ? Sha256(*bytes) : "";
}

// The last save of a level, even if it came from another machine; empty if that can't be found out now.
Task<std::string> LatestSave(LevelPtr level) {
    if (LocalLevels::IsLocal(*level)) co_return LocalSave(*level);
    const auto latest = (co_await level->GetLatestRevision()).Value();
    co_return latest ? latest->Id() : "";
}

// ---- What players have turned down

// Players may change their minds about a draft that they have turned down, so they are asked once more the next time. It is
// deleted after that, or when they have saved other drafts.
std::string TurnedDownPreference(const CacheEntry& draft) { return "LEVEL_DRAFT_TURNED_DOWN " + draft.key; }
std::string MarkOf(const CacheEntry& draft) { return std::to_string(draft.LastWriteTimeUtc().ticks); }
bool WasTurnedDown(const CacheEntry& draft) { return Preferences::Text(TurnedDownPreference(draft)) == MarkOf(draft); }

void LetGo(const CacheEntry& draft) {
    draft.Delete();
    BaseOf(draft).Delete();
    Preferences::Delete(TurnedDownPreference(draft));
}
void TurnDown(const CacheEntry& draft) {
    if (WasTurnedDown(draft)) LetGo(draft);
    else Preferences::Set(TurnedDownPreference(draft), std::string_view(MarkOf(draft)));
}

// A draft that was made without an account stays for whoever plays without one. A player who is signed in is asked about it
// once.
std::string AskedPreference(const CacheEntry& draft) { return TurnedDownPreference(draft) + " " + Ownership::Player(); }
bool WasAsked(const CacheEntry& draft) { return Preferences::Text(AskedPreference(draft)) == MarkOf(draft); }
void NoteAsked(const CacheEntry& draft) { Preferences::Set(AskedPreference(draft), std::string_view(MarkOf(draft))); }

// ---- Writing

void Warn(const CacheEntry& file, const std::exception& error) {
    Log::Warning(fmt::format("[LEVELEDITOR] Failed to write local autosave '{}': {}", file.key, error.what()));
}

Task<> WriteTo(CacheEntry file, std::optional<std::string> base, SceneEditData level) {
    try {
        if (base) WriteBase(file, *base);
        Bytes bytes = co_await Workers::Run([level = std::move(level)] { return level.ToBytes(); });
        co_await file.WriteBytesAsync(std::move(bytes));
    } catch (const std::exception& error) {
        Warn(file, error);
    }
}

}  // namespace

// ---- Where they lie

std::array<CacheEntry, 2> LevelAutosave::Files(const std::string& maker) const {
    if (const std::string id = LocalLevels::IdOf(*draft_); !id.empty()) return FilesUnder(id, maker);
    const auto base = (*draft_)["BaseLevel"].As<PublishedLevel>();
    return FilesUnder(base ? LocalLevels::IdOf(*base) + "_new_local.bytes" : "scene_editor_local.bytes", maker);
}

CacheEntry LevelAutosave::File() const { return Files(maker_)[slot_]; }

// The slot without a draft that must be kept, or else the older one.
std::size_t LevelAutosave::FreeSlot() const {
    const auto files = Files(maker_);
    return files[1].LastWriteTimeUtc() < files[0].LastWriteTimeUtc() ? 1 : 0;
}

void LevelAutosave::Discard(const PublishedLevel& level) {
    for (const std::string& maker : {Ownership::Player(), std::string(kNobody)})
        for (const CacheEntry& file : FilesUnder(LocalLevels::IdOf(level), maker)) LetGo(file);
}

// ---- When a level is opened

void LevelAutosave::Begin() {
    maker_ = Ownership::Player();
    isRecovered_ = false;
    recoveredFrom_.clear();
}

Task<std::vector<LevelAutosave::Offer>> LevelAutosave::FindOffers(LevelPtr level, bool canEdit) const {
    const bool isTemplate = level->useForTemplateOrPlay;
    const bool isOwn = isTemplate ? canEdit : LocalLevels::IsLocal(*level) || level->IsOwnedByUser();
    std::vector<Offer> offers;
    for (const std::string& maker : {maker_, std::string(kNobody), std::string(Ownership::kMachine)}) {
        const bool isMachines = maker == Ownership::kMachine && maker != maker_;
        if (!isOwn || !offers.empty()) break;
        for (const CacheEntry& file : Files(maker))
            if (file.Exists() && !(isMachines && WasAsked(file))) offers.push_back({file, isMachines});
    }
    std::ranges::sort(offers, std::greater(), [](const Offer& offer) { return offer.file.LastWriteTimeUtc(); });
    const CacheEntry old = FileUnder(kOldIdentifier);
    if (offers.empty() && isTemplate && canEdit && old.Exists()) offers.push_back({old});
    return Current(std::move(offers), std::move(level));
}

// The drafts that may be offered: not those that were turned down before and are outdated now.
Task<std::vector<LevelAutosave::Offer>> LevelAutosave::Current(std::vector<Offer> offers, LevelPtr level) {
    if (offers.empty() || level->useForTemplateOrPlay) co_return offers;
    const std::string latest = co_await LatestSave(level);
    for (Offer& offer : offers) {
        const std::string base = ReadBase(offer.file);
        offer.isOutdated = !base.empty() && !latest.empty() && base != latest;
    }
    std::erase_if(offers, [](const Offer& offer) {
        const bool isGivenUp = offer.isOutdated && !offer.isMachines && WasTurnedDown(offer.file);
        if (isGivenUp) LetGo(offer.file);
        return isGivenUp;
    });
    co_return offers;
}

void LevelAutosave::GoOnWith(const Offer& offer) {
    isRecovered_ = true;
    if (!draft_->Id().empty()) recoveredFrom_ = ReadBase(offer.file);
    const auto own = Files(maker_);
    const auto slot = std::ranges::find(own, offer.file.key, &CacheEntry::key);
    if (slot == own.end()) TakeOver(offer);
    else slot_ = std::size_t(slot - own.begin());
}

// Makes the recovered draft this player's own.
void LevelAutosave::TakeOver(const Offer& offer) {
    slot_ = FreeSlot();
    try {
        const CacheEntry own = File();
        WriteBase(own, ReadBase(offer.file));
        own.WriteBytes(offer.file.ReadBytes().value());
        if (offer.isMachines) NoteAsked(offer.file);
        else LetGo(offer.file);
    } catch (const std::exception& error) {  // not lost: the autosave will be offered again
        Log::Warning(std::string("[LEVELEDITOR] The autosave cannot be copied: ") + error.what());
    }
}

void LevelAutosave::GoOnWithout(const std::vector<Offer>& turnedDown) {
    for (const Offer& offer : turnedDown) offer.isMachines ? NoteAsked(offer.file) : TurnDown(offer.file);
    slot_ = FreeSlot();
}

// ---- While it is edited

void LevelAutosave::Write(SceneEditData level) { writing_ = WriteTo(File(), NewBase(), std::move(level)); }

void LevelAutosave::WriteAtOnce(const SceneEditData& level) const {
    const CacheEntry file = File();
    try {
        if (const auto base = NewBase()) WriteBase(file, *base);
        file.WriteBytes(level.ToBytes());
    } catch (const std::exception& error) {
        Warn(file, error);
    }
}

// Which save a new draft begins from. A recovered draft keeps its own until it is saved.
std::optional<std::string> LevelAutosave::NewBase() const {
    if (isRecovered_ && File().Exists()) return {};
    if (LocalLevels::IsLocal(*draft_)) return LocalSave(*draft_);
    return draft_->activeRevision ? draft_->activeRevision->Id() : "";
}

}  // namespace game
