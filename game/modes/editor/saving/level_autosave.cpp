#include "game/modes/editor/saving/level_autosave.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/assets/files.h"
#include "engine/assets/hash.h"
#include "engine/assets/preferences.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/types/codec.h"
#include "engine/types/type.h"
#include "game/data/store/unsaved_work.h"
#include "game/editor/saving/scene_edit_data.h"
#include "game/framework/cache/cache_keys.h"
#include "game/online/backend/ownership.h"

using namespace engine;

namespace game {
namespace {

constexpr const char* kNobody = "";  // the maker of drafts that older versions of the game left; they belong to everybody
constexpr const char* kOldIdentifier = "000000_local.bytes";

constexpr const char* kNewLevel = "_new_local.bytes";           // follows the id of its template
constexpr const char* kBareLevel = "scene_editor_local.bytes";  // a new level without a template
constexpr std::string_view kDraft = "levelDraft_", kBy = "_by_";

constexpr int kForever = 0;
constexpr int kSlots = 2, kSlotsOfNew = 100;  // for a level, and for new levels from one template

CacheEntry FileUnder(std::string_view identifier) {
    return FileCache::Get(CacheTier::Persistent, CacheKeys::LevelDraft(identifier), kForever);
}

std::vector<CacheEntry> FilesUnder(const std::string& identifier, const std::string& maker, int slots = kSlots) {
    const std::string name = maker == kNobody ? identifier : identifier + std::string(kBy) + maker;
    std::vector<CacheEntry> files{FileUnder(name)};
    for (int slot = 2; slot <= slots; slot++) files.push_back(FileUnder(fmt::format("{}_{}", name, slot)));
    return files;
}

}  // namespace

// ---- What it was begun from

// Stored beside each draft.
struct LevelAutosave::Origin {
    std::string save;  // the save from which it began. Dates are no help, since clocks are set, and those of servers differ
    std::string templateName = {};  // of a new level
    std::string ownId = {};         // see PublishedLevel

    static void Describe(Type<Origin>& t) {
        t.Name("KRB.RuntimeEditor.LevelAutosave+Origin").Storable();
        t.Field("save", &Origin::save);
        t.Field("templateName", &Origin::templateName);
        t.Field("ownId", &Origin::ownId);
    }

    static CacheEntry FileOf(const CacheEntry& draft) {
        return FileCache::Get(CacheTier::Persistent, CacheKeys::LevelDraftBase(draft.key), kForever);
    }
    static Origin Of(const CacheEntry& draft) {
        const std::string text(AsText(FileOf(draft).ReadBytes().value_or(Bytes())));
        if (!text.starts_with('{')) return {text};  // older versions of the game noted only the save
        try {
            return FromJson<Origin>(text);
        } catch (const FormatError&) {
            return {};
        }
    }
    void NoteFor(const CacheEntry& draft) const { FileOf(draft).WriteBytes(AsBytes(ToJson(*this))); }
};

namespace {

// The last save of a local level; empty if there is none.
std::string LocalSave(const PublishedLevel& level) {
    const auto bytes = Files::Read(Files::In(LocalLevels::Folder(), LocalLevels::IdOf(level) + ".bytes"));
    return bytes ? Sha256(*bytes) : "";
}

// The last save of a level, even if it came from another machine; empty if that can't be found out now.
Task<std::string> LatestSave(LevelPtr level) {
    if (LocalLevels::IsLocal(*level)) co_return LocalSave(*level);
    const auto latest = (co_await level->GetLatestRevision()).Value();
    co_return latest ? latest->Id() : "";
}

// ---- What players have turned down

// Players may change their minds about a draft that they have turned down, so they are asked once more the next time. After
// that, changes to a level are deleted. A new level stays: it is only listed from then on.
std::string TurnedDownPreference(const CacheEntry& draft) { return "LEVEL_DRAFT_TURNED_DOWN " + draft.key; }
std::string MarkOf(const CacheEntry& draft) { return std::to_string(draft.LastWriteTimeUtc().ticks); }
std::string MarkTwice(const CacheEntry& draft) { return MarkOf(draft) + " twice"; }
bool WasTurnedDown(const CacheEntry& draft) { return Preferences::Text(TurnedDownPreference(draft)) == MarkOf(draft); }
bool WasTurnedDownTwice(const CacheEntry& draft) {
    return Preferences::Text(TurnedDownPreference(draft)) == MarkTwice(draft);
}
// The id of the template if this is the draft of a new level; empty if it was begun without one. A draft's name is
// levelDraft_TEMPLATE_new_local.bytes_by_MAKER_2_local.bytes.
std::optional<std::string> TemplateOf(const std::string& draft) {
    if (draft.starts_with(std::string(kDraft) + kBareLevel)) return "";
    const auto end = draft.find(kNewLevel);
    return end == draft.npos ? std::nullopt : std::optional(draft.substr(kDraft.size(), end - kDraft.size()));
}
bool IsBy(const std::string& maker, const std::string& key) { return key.contains(std::string(kBy) + maker + "_"); }

void LetGo(const CacheEntry& draft) {
    LevelAutosave::Delete(draft);
    FileCache::Release(CacheKeys::LevelDraftBase(draft.key));
    Preferences::Delete(TurnedDownPreference(draft));
}
void TurnDown(const CacheEntry& draft) {
    const bool isSecond = WasTurnedDown(draft);
    if (isSecond && !TemplateOf(draft.key)) return LetGo(draft);
    Preferences::Set(TurnedDownPreference(draft), std::string_view(isSecond ? MarkTwice(draft) : MarkOf(draft)));
}

// A draft that was made without an account stays for whoever plays without one. A player who is signed in is asked about it
// once.
std::string AskedPreference(const CacheEntry& draft) { return TurnedDownPreference(draft) + " " + Ownership::Player(); }
bool WasAsked(const CacheEntry& draft) { return Preferences::Text(AskedPreference(draft)) == MarkOf(draft); }
void NoteAsked(const CacheEntry& draft) { Preferences::Set(AskedPreference(draft), std::string_view(MarkOf(draft))); }

// The player has chosen this draft in a list. A field that only this machine knows.
constexpr const char* kChosenDraft = "ChosenDraft";

}  // namespace

// ---- Where they lie

std::vector<CacheEntry> LevelAutosave::Files(const std::string& maker) const {
    if (const std::string id = LocalLevels::IdOf(*draft_); !id.empty()) return FilesUnder(id, maker);
    const auto base = (*draft_)["BaseLevel"].As<PublishedLevel>();
    return FilesUnder(base ? LocalLevels::IdOf(*base) + kNewLevel : kBareLevel, maker, kSlotsOfNew);
}

// A new level gets an id when it is saved, and with that only the slots of a level.
CacheEntry LevelAutosave::File() const {
    const auto files = Files(maker_);
    return files[slot_ % files.size()];
}

// The first slot without a draft, or else the oldest one.
std::size_t LevelAutosave::FreeSlot() const {
    const auto files = Files(maker_);
    return std::size_t(std::ranges::min_element(files, {}, &CacheEntry::LastWriteTimeUtc) - files.begin());
}

void LevelAutosave::Discard(const PublishedLevel& level) {
    for (const std::string& maker : {Ownership::Player(), std::string(kNobody)})
        for (const CacheEntry& file : FilesUnder(LocalLevels::IdOf(level), maker)) LetGo(file);
}

// ---- New levels that were never saved

std::vector<LevelAutosave::Unsaved> LevelAutosave::AllUnsaved() {
    std::vector<Unsaved> all;
    for (const std::string& key : FileCache::KeysFrom(kDraft)) {
        const CacheEntry file = FileCache::Get(CacheTier::Persistent, key, kForever);
        const auto from = TemplateOf(key);
        const bool isTheirs = IsBy(Ownership::Player(), key) || !key.contains(kBy);
        if (!from || (!isTheirs && (!IsBy(Ownership::kMachine, key) || WasAsked(file)))) continue;
        const LevelPtr level = LocalLevels::TemplateOf(*from, Origin::Of(file).templateName);
        level->SetAsServer(kChosenDraft, key);
        all.push_back({file, level});
    }
    std::ranges::sort(all, std::greater(), [](const Unsaved& one) { return one.file.LastWriteTimeUtc(); });
    return all;
}

void LevelAutosave::Delete(const Unsaved& unsaved) { LetGo(unsaved.file); }

// ---- When a level is opened

void LevelAutosave::Begin() {
    maker_ = Ownership::Player();
    isRecovered_ = false;
}

Task<std::vector<LevelAutosave::Offer>> LevelAutosave::FindOffers(LevelPtr level, bool canEdit) const {
    const bool isTemplate = level->useForTemplateOrPlay;
    const bool isOwn = isTemplate ? canEdit : LocalLevels::IsLocal(*level) || level->IsOwnedByUser();
    if (const std::string& chosen = (*level)[kChosenDraft].Text(); !chosen.empty()) {
        const bool isMachines = maker_ != Ownership::kMachine && IsBy(Ownership::kMachine, chosen);
        return Current({{FileCache::Get(CacheTier::Persistent, chosen, kForever), isMachines, false, true}}, level);
    }
    std::vector<Offer> offers;
    for (const std::string& maker : {maker_, std::string(kNobody), std::string(Ownership::kMachine)}) {
        const bool isMachines = maker == Ownership::kMachine && maker != maker_;
        if (!isOwn || !offers.empty()) break;
        auto files = Files(maker);
        // Older versions of the game named the drafts of a level that was opened online after its record.
        if (const std::string record = LocalLevels::StoreIdOf(*draft_); !record.empty())
            std::ranges::move(FilesUnder(record, maker), std::back_inserter(files));
        for (const CacheEntry& file : files)
            if (file.Exists() && !(isMachines && WasAsked(file)) && !WasTurnedDownTwice(file))
                offers.push_back({file, isMachines});
    }
    // Whoever registers gets a copy of a level that they made before. Its unsaved changes lie with the first one.
    if (const LocalLevels::Original first = LocalLevels::OriginalOf(*draft_); isOwn && offers.empty() && !first.id.empty())
        for (const CacheEntry& file : FilesUnder(first.id, first.maker))
            if (file.Exists() && !WasAsked(file) && Origin::Of(file).save == LocalSave(*draft_))
                offers.push_back({file, true});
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
        const std::string base = Origin::Of(offer.file).save;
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
    const Origin origin = Origin::Of(offer.file);
    if (draft_->ownId.empty()) draft_->ownId = origin.ownId;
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
        Origin::Of(offer.file).NoteFor(own);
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

void LevelAutosave::NoteSaved() { maker_ = Ownership::Player(); }

// Somebody has signed in or out while the level was open. Both find it as it is now, and whoever plays goes on with their own.
void LevelAutosave::FollowPlayer(const SceneEditData& level) {
    if (maker_ == Ownership::Player()) return;
    const CacheEntry left = File();
    WriteTo(left, NewOrigin(), level.ToBytes(), Name());
    if (left.Exists()) NoteAsked(left);  // whoever goes on has it already
    maker_ = Ownership::Player();
    slot_ = FreeSlot();
}

void LevelAutosave::Write(SceneEditData level) {
    FollowPlayer(level);
    writing_ = WriteSoon(File(), NewOrigin(), std::move(level), Name());
}

Task<> LevelAutosave::WriteSoon(CacheEntry file, Origin origin, SceneEditData level, LanguageKey name) {
    const Bytes bytes = co_await Workers::Run([level = std::move(level)] { return level.ToBytes(); });
    try {
        origin.NoteFor(file);
        co_await file.WriteBytesAsync(bytes);
        UnsavedWork::Forget(file.key);
    } catch (const std::exception&) {
        WriteTo(file, origin, bytes, name);
    }
}

void LevelAutosave::WriteAtOnce(const SceneEditData& level) {
    FollowPlayer(level);
    WriteTo(File(), NewOrigin(), level.ToBytes(), Name());
}
void LevelAutosave::WriteTo(const CacheEntry& file, const Origin& origin, Bytes level, const LanguageKey& name) {
    UnsavedWork::Write(file.key, name, [file, origin, level = std::move(level)] {
        origin.NoteFor(file);
        file.WriteBytes(level);
    });
}

void LevelAutosave::Delete(const CacheEntry& draft) {
    draft.Delete();
    UnsavedWork::Forget(draft.key);
}

LanguageKey LevelAutosave::Name() const {
    return draft_->Name().empty() ? LanguageKey("unsaved_new_level", "Your new level") : UnsavedWork::Named(draft_->Name());
}

// A recovered draft keeps the save that was noted for it until it is saved.
LevelAutosave::Origin LevelAutosave::NewOrigin() const {
    Origin origin{.save = {}, .ownId = draft_->ownId};
    if (const auto base = (*draft_)["BaseLevel"].As<PublishedLevel>()) origin.templateName = base->Name();
    if (isRecovered_ && File().Exists()) origin.save = Origin::Of(File()).save;
    else if (LocalLevels::IsLocal(*draft_)) origin.save = LocalSave(*draft_);
    else if (draft_->activeRevision) origin.save = draft_->activeRevision->Id();
    return origin;
}

}  // namespace game
