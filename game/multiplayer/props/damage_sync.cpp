#include "game/multiplayer/props/damage_sync.h"

#include <algorithm>
#include <chrono>
#include <cstring>

#include "engine/core/time.h"
#include "engine/net/session/session.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/soft_bodies/soft_crush_body.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/multiplayer/props/pushed_props.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/fusion_utility.h"

using namespace engine;

namespace game {
namespace {

constexpr float kSamePlace = 0.03f;       // metres
constexpr std::size_t kMostTold = 2'000;  // blows by other players that may wait to be shown

// The header of the messages that the host sends to a latecomer. After it come the blows that a mesh has got, or the shape
// of a thing that folds.
struct Chapter {
    enum Kind : int32_t { Mesh, Folded, TheEnd };

    Kind kind = TheEnd;
    int32_t childId = 0;
    Vec3 start;
};

// Whether another player is responsible for a blow. Debris is nobody's: it lies elsewhere on each screen, and leaves no
// dents.
bool IsNotOurs(const Collision& blow) {
    const Body* const own = blow.own.AttachedBody();
    PlayerRef whose = blow.otherBody ? PushedProps::MovedBy(*blow.otherBody) : PlayerRef();
    if (!whose && own) whose = PushedProps::MovedBy(*own);
    const NetworkSession* const session = FusionUtility::Runner();
    return !session || whose != session->Local();
}

}  // namespace

// Sits on a thing that folds, and notices when a truck of this peer rams it.
class FoldWatch final : public Behaviour {
public:
    Ref<SoftCrushBody> body;
    Vec3 start;
    int tick = 0;  // when the shape that all players have now was sent, and by whom
    PlayerRef by;
    bool isUntold = false;
    double told = 0;

    void OnCollisionEnter(const Collision& contact) override { isUntold |= !IsNotOurs(contact); }
    void OnCollisionStay(const Collision& contact) override { isUntold |= !IsNotOurs(contact); }

    // Others see the thing fold in steps of this length.
    bool IsDue() {
        constexpr double kEvery = 0.2;  // seconds
        if (!isUntold || !body || Time::Now() - told < kEvery) return false;
        told = Time::Now();
        isUntold = body->Folding();
        return true;
    }

    static void Describe(Type<FoldWatch>& t) { t.Name("FoldWatch").Base<Behaviour>(); }
};

void NetworkDamageSync::Begin() {
    End();
    hasBegun_ = true;
    for (DamageTarget* mesh : Find::All<DamageTarget>())
        if (!mesh->Get<TruckRoot>(Where::Above) && !mesh->Get<NetworkObject>(Where::Above)) Watch(*mesh);
    for (SoftCrushBody* body : Find::All<SoftCrushBody>()) {
        FoldWatch& watch = body->GetObject().Add<FoldWatch>();
        watch.body = body;
        body->spares = &IsNotOurs;
        watch.start = PushedProps::StartOf(body->GetTransform());
        folds_.emplace_back(&watch);
    }
    earlier_ = FusionLauncher::onDataSetReceivedAction.Add([this](const ReliableDataSet& set) { Receive(set); });
    isUntold_ = !IsMine();
    nextQuestion_ = 0;
}

void NetworkDamageSync::End() {
    earlier_.End();
    told_.clear();
    hasBegun_ = isUntold_ = false;
    for (const Dented& one : std::exchange(meshes_, {}))
        if (one.mesh) one.mesh->spares = nullptr;
    for (const auto& watch : std::exchange(folds_, {})) {
        if (watch && watch->body) watch->body->spares = nullptr;
        Destroy(watch.Get());
    }
}

void NetworkDamageSync::Restore(int tick) {
    told_.clear();
    for (const Dented& one : meshes_)
        if (one.mesh && !one.mesh->hits.empty()) one.mesh->RestoreTarget();
    for (const auto& watch : folds_) {
        if (!watch || !watch->body) continue;
        if (watch->body->Folded()) watch->body->ResetCrush();
        watch->tick = tick, watch->by = {}, watch->isUntold = false;
    }
}

void NetworkDamageSync::Watch(DamageTarget& mesh) {
    // repaired first: the player is back, and the host will send all blows
    if (!IsMine() && !mesh.hits.empty()) mesh.RestoreTarget();
    const Vec3 start = PushedProps::StartOf(mesh.GetTransform());
    mesh.spares = &IsNotOurs;
    meshes_.push_back({&mesh, start, mesh.onHitRecorded.Add([this, start](const GameEntities::Hit& hit) {
                           if (Network() && !repeating_) rpcDent_(start, TruckHit::From(hit));
                       })});
}

DamageTarget* NetworkDamageSync::MeshAt(Vec3 start, int childId) const {
    const auto found = std::ranges::find_if(meshes_, [&](const Dented& one) {
        return one.mesh && one.mesh->InstanceID() == childId && Distance(one.start, start) < kSamePlace;
    });
    return found == meshes_.end() ? nullptr : found->mesh.Get();
}

FoldWatch* NetworkDamageSync::FoldAt(Vec3 start) const {
    const auto found = std::ranges::find_if(
        folds_, [&](const auto& watch) { return watch && watch->body && Distance(watch->start, start) < kSamePlace; });
    return found == folds_.end() ? nullptr : found->Get();
}

// ---- Damage during play

// Some blows take 10 ms to show, and a changed game may report any number of them.
void NetworkDamageSync::Dent(Sender by, Vec3 start, TruckHit hit) {
    constexpr int kMostOfPlayer = 200;
    if (std::ranges::count(told_, by.player, &Told::by) >= kMostOfPlayer) return;
    if (DamageTarget* const mesh = MeshAt(start, hit.childId)) told_.push_back({mesh, hit, by.player});
}

void NetworkDamageSync::DentNext() {
    constexpr std::chrono::milliseconds kMostEffort{4};  // for each frame, except that the last blow may take longer
    const auto latest = std::chrono::steady_clock::now() + kMostEffort;
    while (!told_.empty() && std::chrono::steady_clock::now() < latest) {
        const Told next = told_.front();
        told_.pop_front();
        if (next.mesh && next.isFirst) next.mesh->RestoreTarget();
        if (!next.mesh || next.mesh->hits.size() > kMostTold) continue;
        repeating_ = true;
        next.mesh->DeformMesh(next.hit.ToHit(), {.bypassAnimation = !next.by});
        repeating_ = false;
    }
}

void NetworkDamageSync::OnUpdate() {
    constexpr double kAskAgain = 5;  // seconds after which the host is asked again, since the last one may just have left
    if (!Network()) return;
    DentNext();
    const NetworkSession& session = Network()->Session();
    for (const auto& watch : folds_) {
        if (!watch || !watch->IsDue()) continue;
        watch->tick = session.Tick(), watch->by = session.Local();
        rpcFold_(watch->start, watch->tick, watch->body->Shape());
    }
    if (!isUntold_ || IsMine() || Time::Unscaled() < nextQuestion_) return;
    nextQuestion_ = Time::Unscaled() + kAskAgain;
    rpcAskForAll_();
}

// When two players ram it at the same time, both send its shape, and all peers keep the later one. Each sends one at most in
// a tick.
void NetworkDamageSync::Fold(Sender from, Vec3 start, int tick, Bytes shape) {
    FoldWatch* const watch = FoldAt(start);
    if (!watch || std::pair(tick, from.player) <= std::pair(watch->tick, watch->by) ||
        tick > Network()->Session().Tick() + Network()->Session().Ticks(1) || !watch->body->TakeShape(shape))
        return;
    watch->tick = tick, watch->by = from.player;
}

// ---- Earlier damage, for players who join later

void NetworkDamageSync::TellAll(Sender newcomer) {
    if (!hasBegun_ || !answers_.Allows(newcomer.player)) return;
    const auto tell = [&](const Chapter& chapter, Span content) {
        Bytes message(sizeof chapter);
        std::memcpy(message.data(), &chapter, sizeof chapter);
        message.insert(message.end(), content.begin(), content.end());
        FusionUtility::SendReliablePayloadTo(*this, newcomer.player, 0, message, ReliableDataType::LevelDamage);
    };
    for (const Dented& one : meshes_) {
        if (!one.mesh || one.mesh->hits.empty()) continue;
        const std::vector<TruckHit> hits = BuildDamageHits(one.mesh->hits, MaxHits);
        tell({Chapter::Mesh, one.mesh->InstanceID(), one.start}, std::as_bytes(std::span(hits)));
    }
    for (const auto& watch : folds_)
        if (watch && watch->body && watch->body->Folded())
            tell({Chapter::Folded, watch->tick, watch->start}, watch->body->Shape());
    tell({}, {});
}

void NetworkDamageSync::Receive(const ReliableDataSet& set) {
    if (set.dataType != ReliableDataType::LevelDamage || !isUntold_ || !Network() ||
        set.source != Network()->StateAuthority())
        return;
    const auto payload = TryUnwrapReliablePayload(set.GetAllContentBytes());
    Chapter chapter;
    if (!payload || payload->sender != Network()->Id() || payload->bytes.size() < sizeof chapter) return;
    std::memcpy(&chapter, payload->bytes.data(), sizeof chapter);
    const Span content = Span(payload->bytes).subspan(sizeof chapter);
    if (chapter.kind == Chapter::TheEnd) isUntold_ = false;
    if (chapter.kind == Chapter::Folded)
        Fold({set.source}, chapter.start, chapter.childId, {content.begin(), content.end()});
    DamageTarget* const mesh = chapter.kind == Chapter::Mesh ? MeshAt(chapter.start, chapter.childId) : nullptr;
    if (!mesh) return;
    std::vector<TruckHit> hits(std::min(content.size() / sizeof(TruckHit), MaxHits));
    std::memcpy(hits.data(), content.data(), hits.size() * sizeof(TruckHit));
    std::erase_if(told_, [mesh](const Told& one) { return one.mesh == mesh; });  // the host's list has these as well
    for (const TruckHit& hit : hits) told_.push_back({mesh, hit, {}, &hit == hits.data()});
}

void NetworkDamageSync::Describe(Type<NetworkDamageSync>& t) {
    t.Name("MultiplayerFusion.NetworkDamageSync").Base<NetworkBehaviour>();
}

}  // namespace game
