#include "game/replay/library/copies.h"

#include <algorithm>

#include "engine/assets/hash.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "game/data/store/careers.h"
#include "game/data/store/media.h"
#include "game/framework/util/lineage.h"
#include "game/online/backend/account.h"
#include "game/online/backend/ownership.h"
#include "game/replay/library/sync.h"

using namespace engine;

// Players of one machine may have copies of the same replay. Each can name and cut their own.
namespace game::ReplayLibrary {

// Both names share one file until one copy is changed, since that writes a new file.
static void Link(const Path& from, const Path& to) {
    if (!std::filesystem::exists(from)) return;
    std::filesystem::remove(to);
    std::error_code failure;
    std::filesystem::create_hard_link(from, to, failure);
    if (failure) std::filesystem::copy_file(from, to);
}

static std::string NameAndCut(const StoredReplay& row) {
    return Sha256(AsBytes(row.name.value_or("") + "\n" + row.editHash));
}
// Notes both, if they have changed since the last comparison. A state also depends on the one before: whoever goes back to an
// earlier name has gone on from the later one.
static void NoteState(StoredReplay& row) {
    const std::string now = NameAndCut(row);
    if (std::exchange(row.compared, now) == now) return;
    const std::string before = row.states.empty() ? row.replayId : row.states.back();
    Lineage::Note(row.states, Sha256(AsBytes(before + now)).substr(0, 16));
}

static StoredReplay Copy(StoredReplay row, const std::string& player) {
    NoteState(row);
    Database::StoreStoredReplay(row);
    StoredReplay own = row;
    own.oid = 0, own.userId = player;
    own.file = FreeFile(row.replayId, player);
    own.shared = own.cloudPinned = false;
    own.cloudId = own.code = own.url = own.cloudEditHash = own.cloudName = own.cloudLevel = own.cloudFile = "";
    Link(PathOf(row), PathOf(own)), Link(ThumbnailOf(row), ThumbnailOf(own));
    Database::StoreStoredReplay(own);
    return own;
}

Response<StoredReplay> MakeOwn(StoredReplay row) try {
    if (row.replayId.empty() || Ownership::IsTheirs(row.userId)) return row;
    StoredReplay own = Copy(row, Ownership::Player());
    own.by = PlayerOf(row);
    Database::StoreStoredReplay(own);
    return own;
} catch (const std::exception&) {
    return std::current_exception();
}

// ---- What the player has done elsewhere on this machine

static void TakeNameAndCut(StoredReplay& own, const StoredReplay& other) {
    if (other.editHash != own.editHash) {
        const auto film = Load(other);
        const auto written = film.Success() ? WriteLocal(*film.Value()) : Response<StoredReplay>(film.Typeless());
        if (!written.Success()) std::rethrow_exception(written.Exception());
        own = written.Value();
    }
    own.name = other.name;
    own.cut |= other.cut, own.saved |= other.saved;
}

// The player's copy follows the other one, unless it has been named or cut by itself. Of two cuts, both stay.
static void Follow(StoredReplay own, StoredReplay other) {
    const bool wereCompared = !own.states.empty() && !other.states.empty();
    NoteState(own), NoteState(other);
    const auto hasGoneOn = [](const StoredReplay& later, const StoredReplay& earlier) {
        return std::ranges::count(later.states, earlier.states.back()) > 0;
    };
    std::vector<std::string> first = other.states, last = own.states;
    if (!hasGoneOn(own, other)) {
        const bool isUntouched = !own.name && !own.cut;
        if (hasGoneOn(other, own) || isUntouched) {
            TakeNameAndCut(own, other);
            own.compared = NameAndCut(own);  // a film that was read and written again may have another hash
            std::swap(first, last);
        } else if (wereCompared && other.cut && other.editHash != own.editHash) {
            if (const auto second = Duplicate(other); !second.Success()) std::rethrow_exception(second.Exception());
        }
    }
    for (const std::string& state : last) Lineage::Note(first, state);
    own.states = std::move(first);
    Database::StoreStoredReplay(own);
    Database::StoreStoredReplay(other);
}

static void TakeReplaysOf(const std::string& from, bool takesAll) {
    const std::string player = Ownership::Player();
    if (from == player) return;
    for (const StoredReplay& row : Database::LoadStoredReplays(from)) try {
            const auto own = Find(row.replayId);
            if (own && own->userId == player) Follow(*own, row);
            else if (takesAll) Copy(row, player);
        } catch (const std::exception& e) {
            Log::Warning("[Replay] " + row.replayId + " could not be copied: " + e.what());
        }
}

// When an account takes over the career, it also gets the replays that could be seen with it.
static void TakeReplaysWithCareer(const std::string& owner) {
    TakeReplaysOf(owner, true);
    TakeReplaysOf(Ownership::kMachine, true);
    SyncInBackground();
}

// Whoever signs in again finds what they have named and cut meanwhile. The machine's other replays they see anyway.
static void TakeWhatWasDoneSignedOut() {
    if (!Careers::IsMachinesTheirs()) return;
    TakeReplaysOf(Ownership::kMachine, false);
    SyncInBackground();
}

static Subscription copied, login;
static const StartupHook follow{Startup::AfterFirstScene, [] {
                                    copied = Careers::copied.Add(&TakeReplaysWithCareer);
                                    login = ParseAccountAPI::OnLogin.Add(&TakeWhatWasDoneSignedOut);
                                }};

}  // namespace game::ReplayLibrary
