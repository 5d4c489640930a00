#include "game/modes/match/scripted/world_mirror.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/physics.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/editor/entities/dynamic_prop_resetter.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/run/scripts/level_references.h"
#include "game/run/scripts/trucks.h"
#include "game/scripting/scene/engine_scripting.h"
#include "game/scripting/scene/mod_runtime.h"

using namespace engine;

namespace game {
namespace {

using World = ScriptWorldMirror;
using State = ScriptPropState;

constexpr double kBetweenSends = 1 / 15.0;
constexpr float kMoved = 0.01f, kTurned = 0.5f, kGrown = 0.005f;  // metres, degrees
constexpr float kJump = 5, kSnap = 10, kFollowRate = 15;
constexpr std::size_t kRenderers = 32;
const Property kColour{"_Color"};

void ReportLimit(const char* kind, const char* phrase, ScriptArguments arguments = {}) {
    if (const auto session = ModSession::Active()) session->ReportLimit(kind, phrase, std::move(arguments));
}

uint32_t Packed(Colour colour) {
    const auto part = [](float share) { return uint32_t(std::lround(Clamp01(share) * 255)); };
    return part(colour.r) | part(colour.g) << 8 | part(colour.b) << 16 | part(colour.a) << 24;
}
Colour Unpacked(uint32_t packed) {
    const auto part = [&](int shift) { return float(packed >> shift & 255) / 255; };
    return {part(0), part(8), part(16), part(24)};
}

bool Close(const auto& a, const auto& b) {
    return Distance(a.position, b.position) <= kMoved && Distance(a.scale, b.scale) <= kGrown &&
           Angle(a.rotation, b.rotation) <= kTurned;
}

// The host may be a stranger's changed game, which sends any numbers.
bool IsSane(Vec3 position, Vec3 scale) {
    constexpr float kFarthest = 20'000, kLargest = 1000;
    return Length(position) < kFarthest && Length(scale) < kLargest;
}

Quat Sane(Quat rotation) {
    const float length = Dot(rotation, rotation);
    return length > 0.01f && length < 100 ? Normalise(rotation) : Quat();
}

std::vector<Ref<Renderer>> RenderersOf(const SceneObject& object) {
    std::vector<Ref<Renderer>> all;
    for (Renderer* renderer : object.GetAll<Renderer>(Where::Below, Inactive::Include))
        if (all.size() < kRenderers) all.emplace_back(renderer);
    return all;
}

}  // namespace

// ---- For the length of a match

void World::Begin() {
    level_.emplace();
    local_.emplace([](const SceneObject& object) { return Trucks::Car(&object) != nullptr; });
    gravityBefore_ = Physics::Gravity();
}

void World::HostBegin() {
    for (auto& bound : bound_) bound.reset();
    for (Copy& copy : copies_) Destroy(std::exchange(copy, {}).object.Get());
    changed_.clear();
    for (int i = 0; i < PropCap; i++)
        if (!netProps_[i].IsEmpty()) netProps_.Set(i, {});
    for (int i = 0; i < SpawnCap; i++)
        if (netSpawned_[i].seq) netSpawned_.Set(i, {});
    if (netGravitySet_) SetGravity(-gravityBefore_.y);
    touched_ = EngineScripting::Sandbox().touched.Add([this](SceneObject& object) { Watch(object); });
}

void World::Update() {
    if (netGravitySet_ && std::abs(Physics::Gravity().y + netGravity_) > 0.001f) Physics::SetGravity({0, -netGravity_, 0});
    if (runner_.IsMine()) return SendChanges();
    touched_.End();
    FollowSpawns();
    FollowProps();
}

void World::End() {
    touched_.End();
    for (auto& bound : bound_) bound.reset();
    for (Copy& copy : copies_) Destroy(std::exchange(copy, {}).object.Get());
    changed_.clear();
    local_.reset();
    if (level_) Physics::SetGravity(gravityBefore_);
    level_.reset();
}

void World::SetGravity(float metresPerSecond2) {
    if (!std::isfinite(metresPerSecond2)) return;
    netGravity_ = std::clamp(metresPerSecond2, -1000.f, 1000.f);
    netGravitySet_ = true;
    Physics::SetGravity({0, -netGravity_, 0});
}

// ---- The host watches what scripts touch

World::Look World::LookOf(const SceneObject& object, const std::vector<Ref<Renderer>>& renderers) {
    const Transform& place = object.GetTransform();
    Look look{place.Position(), place.LocalScale(), place.Rotation(), object.ActiveSelf()};
    for (std::size_t i = 0; i < renderers.size(); i++) {
        const Renderer* const renderer = renderers[i].Get();
        const Material* const material = renderer ? renderer->SharedMaterial() : nullptr;
        if (renderer && renderer->Enabled()) look.renderers |= 1u << i;
        look.colours.push_back(material ? material->Get(kColour, Colour::White()) : Colour::White());
    }
    return look;
}

void World::Watch(SceneObject& object) {
    const auto [entry, isNew] = changed_.try_emplace(&object);
    if (!isNew || !runner_.IsMine()) return;
    entry->second.renderers = RenderersOf(object);
    entry->second.before = LookOf(object, entry->second.renderers);
}

State World::StateOf(const Look& now, const Look& before) {
    State state{.flags = uint8_t(now.active ? State::Active : 0),
                .renderers = now.renderers,
                .position = now.position,
                .scale = now.scale,
                .rotation = now.rotation};
    for (std::size_t i = 0; i < std::min(now.colours.size(), before.colours.size()); i++)
        if (now.colours[i] != before.colours[i]) {
            state.flags |= State::Coloured;
            state.colouredRenderer = uint8_t(i);
            state.colour = Packed(now.colours[i]);
            break;
        }
    return state;
}

State World::IdentityOf(const SceneObject& object) const {
    for (const Copy& copy : copies_)
        if (copy.object.Get() == &object) return {.spawnSeq = copy.seq};
    return {.key = level_->KeyOf(object)};
}

void World::SendChanges() {
    if (Time::Unscaled() < nextSend_ || changed_.empty()) return;
    nextSend_ = Time::Unscaled() + kBetweenSends;
    for (auto each = changed_.begin(); each != changed_.end();) {
        if (each->first) {
            Send(*each->first, each->second);
            ++each;
            continue;
        }
        if (each->second.entry >= 0) netProps_.Set(each->second.entry, {});
        each = changed_.erase(each);
    }
}

void World::Send(SceneObject& object, Changed& change) {
    const Look now = LookOf(object, change.renderers);
    State state = StateOf(now, change.before);
    const auto isAs = [&](const State& other) {
        return Close(state, other) && state.flags == other.flags && state.renderers == other.renderers &&
               state.colour == other.colour && state.colouredRenderer == other.colouredRenderer;
    };
    if (change.entry < 0) {
        if (isAs(StateOf(change.before, change.before))) return;
        const State identity = IdentityOf(object);
        if (identity.IsEmpty()) return;
        state.key = identity.key, state.spawnSeq = identity.spawnSeq;
        int free = 0;
        while (free < PropCap && !netProps_[free].IsEmpty()) free++;
        if (free == PropCap)
            return ReportLimit("prop-sync-count",
                               "Multiplayer: at most {0} changed props are shown to other players at once", {PropCap});
        change.entry = free;
        return netProps_.Set(free, state);
    }
    const State sent = netProps_[change.entry];
    if (isAs(sent)) return;
    state.key = sent.key, state.spawnSeq = sent.spawnSeq;
    state.jumps = uint8_t(sent.jumps + (Distance(state.position, sent.position) > kJump));
    netProps_.Set(change.entry, state);
}

// ---- Copies

SceneObject* World::Spawn(SceneObject* original, Vec3 position, Quat rotation) {
    if (!runner_.IsMine() || !original || original->IsDestroyed()) return nullptr;
    ScriptSpawnedProp spawned{level_->KeyOf(*original), true, 0, position, rotation};
    if (!spawned.original.hash) {
        const std::string* const key = EngineScripting::runtime ? EngineScripting::runtime->PrefabKey(original) : nullptr;
        if (!key)
            return ReportLimit("spawn-prop",
                               "World.Spawn in multiplayer needs a catalog prop: a ...Prefab property or a placed prop"),
                   nullptr;
        spawned.original = {StableHash(*key)};
        spawned.isFromLevel = false;
    }
    // `local_` limits the number of things as the host does
    SceneObject* const copy = local_->Spawn(original, position, rotation);
    const auto free = std::ranges::find_if(copies_, [](const Copy& one) { return !one.object; });
    if (!copy || free == copies_.end()) return copy;
    spawned.seq = netSpawnSeq_ = netSpawnSeq_ + 1;
    *free = {spawned.seq, copy};
    netSpawned_.Set(int(free - copies_.begin()), spawned);
    return copy;
}

void World::Despawn(SceneObject* object) {
    const auto found = std::ranges::find(copies_, object, [](const Copy& copy) { return copy.object.Get(); });
    if (!object || found == copies_.end()) return;
    local_->Despawn(object);
    *found = {};
    netSpawned_.Set(int(found - copies_.begin()), {});
}

// Makes copies that the host asks for. Some take long to make, so they get a tenth of the time at most, however many the
// host wants.
void World::FollowSpawns() {
    constexpr double kRestForWork = 9;
    for (int i = 0; i < SpawnCap; i++) {
        const ScriptSpawnedProp wanted = netSpawned_[i];
        Copy& copy = copies_[std::size_t(i)];
        if (wanted.seq == copy.seq) continue;
        Destroy(std::exchange(copy, {}).object.Get());
        const double begin = Time::Real();
        if (!wanted.seq || begin < nextCopy_) continue;
        copy.seq = wanted.seq;
        if (IsSane(wanted.position, {})) MakeCopy(i, wanted);
        nextCopy_ = Time::Real() + kRestForWork * (Time::Real() - begin);
    }
}

void World::MakeCopy(int entry, const ScriptSpawnedProp& wanted) {
    SceneObject* copy = nullptr;
    if (SceneObject* original = wanted.isFromLevel ? level_->Find(wanted.original) : nullptr) {
        LocalScriptWorldHost::Copies others;
        for (const Copy& each : copies_) others.push_back(each.object);
        if (!LocalScriptWorldHost::HasRoomFor(*original, others)) return;
        copy = &Instantiate(*original, wanted.position, Sane(wanted.rotation));
    } else if (!wanted.isFromLevel) {
        for (const std::string& key : PropKeys::All())
            if (StableHash(key) == wanted.original.hash) {
                copy = &SceneObjectUtils::InstantiateProp(*PropKeys::ProxyOf(key), nullptr, "Copy");
                copy->GetTransform().SetPose(wanted.position, Sane(wanted.rotation));
                break;
            }
    }
    if (copy) copy->SetActive(true);
    copies_[std::size_t(entry)].object = copy;
}

// ---- Elsewhere things follow the host's

// Remembers how an object was, and restores that in the end.
struct World::Bound {
    explicit Bound(SceneObject& object, const State& identity)
        : object(&object),
          identity(identity),
          jumps(identity.jumps),
          position(object.GetTransform().LocalPosition()),
          scale(object.GetTransform().LocalScale()),
          rotation(object.GetTransform().LocalRotation()),
          active(object.ActiveSelf()),
          renderers(RenderersOf(object)) {
        for (const auto& renderer : renderers) shown.push_back(renderer->Enabled());
        for (Body* body : object.GetAll<Body>(Where::Below, Inactive::Include)) {
            if (&body->GetObject() == &object && !body->Kinematic()) loose = body;
            else bodies.emplace_back(body, body->Kinematic()), body->SetKinematic(true);
        }
        for (auto* resetter : object.GetAll<DynamicPropResetter>(Where::Below, Inactive::Include))
            resetters.emplace_back(resetter, std::exchange(resetter->networkControlled, true));
    }
    Bound(const Bound&) = delete;

    ~Bound() {
        if (!object) return;
        Uncolour();
        object->GetTransform().SetLocalPose(position, rotation);
        object->GetTransform().SetLocalScale(scale);
        object->SetActive(active);
        for (std::size_t i = 0; i < renderers.size(); i++)
            if (renderers[i]) renderers[i]->SetEnabled(shown[i]);
        for (const auto& [body, wasKinematic] : bodies)
            if (body) body->SetKinematic(wasKinematic);
        if (loose && !loose->Kinematic()) loose->SetVelocity({}), loose->SetSpin({});
        for (const auto& [resetter, was] : resetters)
            if (resetter) resetter->networkControlled = was;
    }

    void Uncolour() {
        if (Renderer* const before = std::exchange(coloured, nullptr).Get()) before->SetOverrides(overrides);
    }

    void Colour(const State& state) {
        Renderer* const wanted = (state.flags & State::Coloured) && state.colouredRenderer < renderers.size()
                                     ? renderers[state.colouredRenderer].Get()
                                     : nullptr;
        if (coloured.Get() != wanted) {
            Uncolour();
            if (wanted) coloured = wanted, overrides = wanted->Overrides();
        }
        if (!wanted) return;
        Values values = overrides;
        values.Set(kColour, Unpacked(state.colour));
        wanted->SetOverrides(values);
    }

    // Things that trucks can push stay loose, and are pulled to where they should be. Otherwise a truck would hit them like
    // a wall.
    void Follow(const State& state, float share) {
        Transform& place = object->GetTransform();
        const Vec3 way = state.position - place.Position();
        const Quat rotation = Sane(state.rotation);
        if (Length(way) > kSnap) share = 1;
        if (loose && share < 1) {
            constexpr float kPull = 6, kFirmness = 0.3f, kRest = 0.05f;
            if (Length(way) < kRest && Angle(place.Rotation(), rotation) < 2) return;
            loose->SetVelocity(Lerp(loose->Velocity(), way * kPull, kFirmness));
            return place.SetRotation(Slerp(place.Rotation(), rotation, share * kFirmness));
        }
        place.SetPose(Lerp(place.Position(), state.position, share), Slerp(place.Rotation(), rotation, share));
        if (loose && !loose->Kinematic()) loose->SetVelocity({}), loose->SetSpin({});
    }

    void Apply(const State& state, float share) {
        const bool shows = state.flags & State::Active;
        if (object->ActiveSelf() != shows) object->SetActive(shows);
        if (std::exchange(jumps, state.jumps) != state.jumps) share = 1;
        Follow(state, share);
        Transform& place = object->GetTransform();
        if (Distance(place.LocalScale(), state.scale) > 0.0001f)
            place.SetLocalScale(Lerp(place.LocalScale(), state.scale, share));
        for (std::size_t i = 0; i < renderers.size(); i++)
            if (const bool on = state.renderers >> i & 1; renderers[i] && renderers[i]->Enabled() != on)
                renderers[i]->SetEnabled(on);
        Colour(state);
    }

    Ref<SceneObject> object;
    State identity;
    uint8_t jumps;
    Vec3 position, scale;
    Quat rotation;
    bool active;
    std::vector<Ref<Renderer>> renderers;
    std::vector<bool> shown;
    Ref<Body> loose;
    std::vector<std::pair<Ref<Body>, bool>> bodies;
    std::vector<std::pair<Ref<DynamicPropResetter>, bool>> resetters;
    Ref<Renderer> coloured;
    Values overrides;
};

void World::FollowProps() {
    const float share = 1 - std::exp(-kFollowRate * Time::Delta());
    for (int i = 0; i < PropCap; i++) {
        const State state = netProps_[i];
        std::shared_ptr<Bound>& bound = bound_[std::size_t(i)];
        if (bound && (!bound->object || !bound->identity.SameProp(state))) bound.reset();
        if (state.IsEmpty() || !IsSane(state.position, state.scale)) continue;
        const bool isNew = !bound;
        if (isNew) {
            SceneObject* object = state.spawnSeq ? nullptr : level_->Find(state.key);
            for (const Copy& copy : copies_)
                if (state.spawnSeq && copy.seq == state.spawnSeq) object = copy.object.Get();
            const auto follows = [&](const auto& other) { return other && other->object.Get() == object; };
            if (!object || std::ranges::any_of(bound_, follows)) continue;
            bound = std::make_shared<Bound>(*object, state);
        }
        bound->Apply(state, isNew ? 1 : share);
    }
}

}  // namespace game
