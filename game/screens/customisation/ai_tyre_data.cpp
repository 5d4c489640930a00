#include "game/screens/customisation/ai_tyre_data.h"

#include <algorithm>
#include <cmath>

#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/online/generation/generic_images.h"
#include "game/screens/customisation/tyres.h"

using namespace engine;

namespace game {

static const Property kAiTex{"_AiTex"}, kAiParams{"_AiParams"};
static constexpr const char* kAiKeyword = "_AITYRE";

// ---- On the tyres

Vec2 AITyreData::PlaceOnPicture(Vec3 point, float radius) {
    const float out = Length(Vec2{point.x, point.z});
    const float out01 = std::min(out / radius, 1.f), tread = Clamp01(1 - std::fabs(point.y) / (0.62f * radius));
    const float far = 0.84f * out01 + (out01 > 0.8f ? 0.16f * tread : 0), side = point.y < 0 ? -1.f : 1.f;
    const Vec2 way = Vec2{point.x, point.z} / std::max(out, 1e-5f);
    return {0.5f + 0.25f * side - side * way.y * far * 0.25f, 0.5f + way.x * far * 0.5f};
}

// Gives the tyre's mesh texture coordinates, so that it can be painted. Trucks with equal tyres share the mesh.
static void LayOut(const MeshRenderer& tyre) {
    Mesh* const mesh = tyre.Get<MeshFilter>() ? tyre.Get<MeshFilter>()->SharedMesh() : nullptr;
    if (!mesh || !mesh->Data().uv.empty()) return;
    const float radius = mesh->Data().box.half.x;
    std::vector<Vec2>& places = mesh->Edit(Channels::Uv).uv;
    for (const Vec3 point : mesh->Data().points) places.push_back(AITyreData::PlaceOnPicture(point, radius));
}

template <class F> void AITyreData::ForTyres(F&& function) const {
    const auto* const tyres = GetTransform().Root().Get<Reward_Tyres>(Where::Below, Inactive::Include);
    if (!tyres) return;
    for (const Ref<MeshRenderer>& tyre : tyres->Targets())
        if (tyre && tyre->SharedMaterial(kTyreSlot)) function(*tyre);
}

void AITyreData::LayOutTyres() const { ForTyres(&LayOut); }

void AITyreData::ApplyTextureToTargets(Texture* texture) {
    if (!texture) return;
    ForTyres([&](MeshRenderer& tyre) {
        Material& material = tyre.OwnMaterial(kTyreSlot);
        material.SetKeyword(kAiKeyword, true);
        material.Set(kAiTex, static_cast<const Texture*>(texture));
        material.Set(kAiParams, Vec4{float(innerGraphics), float(outerGraphics), 0, 0});
    });
}

void AITyreData::SetRegionGraphics(bool inner, bool outer) {
    if (std::pair(inner, outer) == std::pair(innerGraphics, outerGraphics)) return;
    innerGraphics = inner, outerGraphics = outer;
    ForTyres([&](MeshRenderer& tyre) {
        if (tyre.SharedMaterial(kTyreSlot)->Keyword(kAiKeyword))
            tyre.OwnMaterial(kTyreSlot).Set(kAiParams, Vec4{float(inner), float(outer), 0, 0});
    });
}

void AITyreData::ShowAiBasePreview() { ApplyTextureToTargets(aiBaseTread.Get()); }

void AITyreData::ClearTyre() {
    CancelTextureLoad();
    eventObjectId.clear(), resultFileUrl.clear();
    ForTyres([](MeshRenderer& tyre) {
        if (!tyre.SharedMaterial(kTyreSlot)->Keyword(kAiKeyword)) return;
        tyre.OwnMaterial(kTyreSlot).SetKeyword(kAiKeyword, false);
        tyre.OwnMaterial(kTyreSlot).Set(kAiTex, static_cast<const Texture*>(nullptr));
    });
    DropTexture();
}

// ---- Loading

Task<> AITyreData::ApplyEvent(std::shared_ptr<AIGenericEvent> event, Cancel cancel) {
    if (!event) throw NullArgument("tyreEvent");
    co_await ApplyEvent(event->Id(), event->resultImageKtx2().url, std::move(cancel));
}

// The tyres keep their picture until the new one is there.
Task<> AITyreData::ApplyEvent(std::string id, std::string url, Cancel cancel) {
    if (id.empty()) throw ArgumentError("Event objectId is required", "eventObjectId");
    CancelTextureLoad();
    const std::pair former(eventObjectId, resultFileUrl);
    eventObjectId = id, resultFileUrl = url;
    try {
        co_await LoadAndApplyAsync(std::move(cancel), true);
    } catch (...) {
        if (!IsDestroyed() && eventObjectId == id && !load_) std::tie(eventObjectId, resultFileUrl) = former;
        throw;
    }
}

Task<> AITyreData::LoadAndApplyAsync(Cancel cancel, bool throwOnFailure) {
    if (load_) co_return;
    const int number = ++loads_;
    const Cancel token = load_.emplace(std::initializer_list<Cancel>{cancel, Life()}).Token();
    const auto loaded = co_await AIGenericClient::LoadKtx2(eventObjectId, token, 0, resultFileUrl);
    const bool isWanted = !IsDestroyed() && !token.Requested() && load_ && number == loads_;
    if (!IsDestroyed() && number == loads_) load_.reset();
    if (!isWanted) {
        Destroy(loaded.Value().Get());
        co_return;
    }
    if (loaded.Success()) {
        const Ref<Texture> old = std::exchange(cachedTexture_, loaded.Value());
        ApplyTextureToTargets(cachedTexture_.Get());
        Destroy(old.Get());
    } else if (throwOnFailure) {
        loaded.Throw();
    }
}

void AITyreData::LoadIfNeeded() {
    if (!eventObjectId.empty() && !cachedTexture_) LoadAndApplyAsync().Forget();
}
void AITyreData::OnStart() { LoadIfNeeded(); }
void AITyreData::OnDataLoadCompleted(bool) { LoadIfNeeded(); }

void AITyreData::CancelTextureLoad() {
    if (load_) load_->Request();
    load_.reset();
}
void AITyreData::DropTexture() { Destroy(std::exchange(cachedTexture_, {}).Get()); }

void AITyreData::OnDestroy() {
    CancelTextureLoad();
    DropTexture();
}

void AITyreData::Describe(Type<AITyreData>& t) {
    using T = AITyreData;
    t.Name("AITyreData").Base<Behaviour>();
    t.Field("eventObjectId", &T::eventObjectId).With(Saveable{"eventObjectId"});
    t.Field("resultFileUrl", &T::resultFileUrl).With(Saveable{"resultFileUrl"});
    t.Field("innerGraphics", &T::innerGraphics).With(Saveable{"innerGraphics"});
    t.Field("outerGraphics", &T::outerGraphics).With(Saveable{"outerGraphics"});
    t.Field("baseTextureId", &T::baseTextureId);
    t.Field("aiBaseTread", &T::aiBaseTread);
}

}  // namespace game
