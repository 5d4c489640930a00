// What ZOZizizaData shows on the body's materials: the paint that it came with, the primer, or generated paint.
#include <fmt/format.h>

#include <algorithm>
#include <array>

#include "content/make/features.h"
#include "content/make/panels.h"
#include "content/make/recipe.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/livery/truck_dress.h"
#include "game/driving/livery/zo_ziziza_data.h"
#include "game/framework/localization/language.h"

using namespace engine;

namespace game {
namespace {

const Property kPaint{"_MainTex"}, kSmoothness{"_Smoothness"}, kSpecular{"_Specular"}, kToggleCount{"_ToggleCount"};

struct ToggleSlot {
    Property overlay, rectangle, on;
};
const std::array<ToggleSlot, ZOZizizaData::MaxToggleSlots> kSlots{{
    {Property{"_ToggleTex0"}, Property{"_ToggleRect0"}, Property{"_ToggleOn0"}},
    {Property{"_ToggleTex1"}, Property{"_ToggleRect1"}, Property{"_ToggleOn1"}},
    {Property{"_ToggleTex2"}, Property{"_ToggleRect2"}, Property{"_ToggleOn2"}},
    {Property{"_ToggleTex3"}, Property{"_ToggleRect3"}, Property{"_ToggleOn3"}},
}};
constexpr const char* kToggles = "_TOGGLES";  // bodies without overlays need not look for them

}  // namespace

void ZOZizizaData::FitTo(SceneObject& body, const std::string& modelName) {
    if (!modelName.starts_with("livery_") || body.Get<ZOZizizaData>(Where::Below, Inactive::Include)) return;
    auto& livery = body.Add<ZOZizizaData>();
    livery.truckModelName = livery.zoZizizaId = livery.maskId = livery.fbxHash = modelName;
    for (MeshRenderer* renderer : body.GetAll<MeshRenderer>(Where::Below, Inactive::Include))
        if (renderer->GetObject().Name() == "Shell") livery.targetRenderer = renderer;
    livery.RememberPaint();
}

// Labels the body's panels for those who paint on it. This takes a worker a tenth of a second.
Task<> ZOZizizaData::LabelPanels() {
    const auto* const filter = targetRenderer ? targetRenderer->Get<MeshFilter>() : nullptr;
    if (panelLabels || !filter || !filter->SharedMesh()) co_return;
    const Image labels =
        co_await Workers::Run([shell = filter->SharedMesh()->Data()] { return make::PanelLabels(shell, 1024); });
    if (IsDestroyed()) co_return;
    Texture& texture = Texture::Create(truckModelName + "_panels", labels.width, labels.height, Format::Data);
    texture.Edit() = labels;
    texture.SetSmoothing(Smooth::None);
    texture.Upload();
    panelLabels = &texture;
    for (const auto& [id, name] : make::kPanels) panelKeys.push_back({id, name, truckModelName + "/" + name});
}

Task<> ZOZizizaData::FindToggleGroups() {
    if (primerTexture || !targetRenderer) co_return;
    const make::FeaturePaints paints = co_await Workers::Run(
        [body = truckModelName] { return make::PaintFeatures(make::ReadRecipe("Body/" + body + ".truck"), 1024); });
    if (IsDestroyed() || primerTexture) co_return;
    const auto textureOf = [this](std::string_view name, const Image& image) {
        Texture& texture =
            Texture::Create(fmt::format("{}_{}", truckModelName, name), image.width, image.height, Format::Colour, true);
        texture.Edit() = image;
        texture.Upload();
        return Ref(&texture);
    };
    primerTexture = textureOf("plain", paints.plain);
    for (const auto& [feature, image] : paints.overlays)
        toggleGroups.push_back({.key = feature->key,
                                .displayName = Language::GetTranslation(LanguageKey::FromData(feature->label)),
                                .order = int(toggleGroups.size()),
                                .overlay = textureOf(feature->key, image),
                                .width = image.width,
                                .height = image.height,
                                .uvRect = {0, 0, 1, 1}});
}

void ZOZizizaData::RememberPaint() {
    if (const Material* const body = targetRenderer ? targetRenderer->SharedMaterial() : nullptr) {
        originalTexture_ = body->Get<Texture*>(kPaint);
        originalSmoothness_ = body->Get(kSmoothness, 1.f);
        originalSpecular_ = body->Get(kSpecular, 1.f);
    }
    std::ranges::sort(toggleGroups, {}, &ToggleGroupInfo::order);
    if (!OriginalTexture()) Log::Warning("[ZOZizizaData] " + GetObject().Name() + ": primer texture missing", this);
}

Material& ZOZizizaData::InstancedMaterial(Renderer& renderer) {
    Material& own = renderer.OwnMaterial();
    if (std::ranges::find(instancedMaterials_, &own, &Ref<Material>::Get) == instancedMaterials_.end())
        instancedMaterials_.push_back(&own);
    return own;
}

template <class F> void ZOZizizaData::ForRenderers(F&& function) {
    if (targetRenderer) function(*targetRenderer);
    for (const Ref<Renderer>& renderer : additionalRenderers)
        if (renderer) function(*renderer);
}

void ZOZizizaData::SetRenderersVisible(bool visible) {
    ForRenderers([=](Renderer& renderer) { renderer.SetEnabled(visible); });
}

Texture* ZOZizizaData::OriginalTexture() const { return primerTexture ? primerTexture.Get() : originalTexture_.Get(); }

Texture* ZOZizizaData::BodyMainTexture() {
    return targetRenderer ? InstancedMaterial(*targetRenderer).Get<Texture*>(kPaint) : nullptr;
}

void ZOZizizaData::SetBodyMainTexture(Texture* texture) {
    ForRenderers([&](Renderer& renderer) { InstancedMaterial(renderer).Set(kPaint, static_cast<const Texture*>(texture)); });
}

// The opacity of paint is its gloss, in generated pictures too. So the finish stays that of the body.
void ZOZizizaData::ShowOnBody(Texture* texture) {
    ForRenderers([&](Renderer& renderer) {
        Material& material = InstancedMaterial(renderer);
        material.Set(kPaint, static_cast<const Texture*>(texture));
        material.Set(kSmoothness, originalSmoothness_);
        material.Set(kSpecular, originalSpecular_);
    });
}

void ZOZizizaData::ShowCachedLivery() {
    if (!cachedTexture_) return Log::Warning("[AI Livery] Cannot apply to renderers - livery not loaded", this);
    ShowOnBody(cachedTexture_.Get());
    primerShown_ = false;
    ClearToggleUniforms();
    SetRenderersVisible(true);
    for (DamageTarget* panel : GetTransform().Root().GetAll<DamageTarget>(Where::Below)) panel->RefreshPieceMaterials();
    RefreshPaintFinish();
}

void ZOZizizaData::RestoreLivery() {
    if (cachedTexture_ && primerShown_) ShowCachedLivery();
}

void ZOZizizaData::RestoreOriginalTexture() {
    if (!targetRenderer || !originalTexture_) return;
    ShowOnBody(originalTexture_.Get());
    RefreshPaintFinish();
}

void ZOZizizaData::SetPrimerStageTexture(Texture& texture) {
    primerShown_ = true;
    ShowOnBody(&texture);
    RefreshPaintFinish();
}

void ZOZizizaData::ResetToPrimer() {
    Texture* const texture = OriginalTexture();
    if (!targetRenderer || !texture) return;
    if (HasToggleOverlays()) ApplyTogglePreview();
    else SetPrimerStageTexture(*texture);
}

void ZOZizizaData::RefreshPaintFinish() {
    for (ITruckDress* part : GetTransform().Root().GetAll<ITruckDress>(Where::Below, Inactive::Include))
        part->OnBodyRepainted();
}

// ---- What can be switched off

bool ZOZizizaData::HasToggleOverlays() const {
    return std::ranges::any_of(toggleGroups, [](const ToggleGroupInfo& group) { return bool(group.overlay); });
}

void ZOZizizaData::ShowPrimerTogglePreview() {
    if (eventObjectId.empty() && !cachedTexture_ && HasToggleOverlays()) ApplyTogglePreview();
}

void ZOZizizaData::ApplyTogglePreview(const Keys& disabledKeys) {
    Texture* const texture = OriginalTexture();
    if (!targetRenderer || !texture) return;
    SetPrimerStageTexture(*texture);
    ForRenderers([&](Renderer& renderer) { ApplyToggleUniforms(InstancedMaterial(renderer), disabledKeys); });
}

void ZOZizizaData::RefreshGeneratedToggleOverlays(const Keys& disabledKeys) {
    if (!HasToggleOverlays()) return;
    ForRenderers([&](Renderer& renderer) { ApplyToggleUniforms(InstancedMaterial(renderer), disabledKeys); });
}

void ZOZizizaData::ApplyToggleUniforms(Material& material, const Keys& disabledKeys) {
    std::size_t filled = 0;
    for (const ToggleGroupInfo& group : toggleGroups) {
        if (!group.overlay || filled == kSlots.size()) continue;
        if (Dot(group.uvRect, group.uvRect) < 1e-10f) {
            Log::Warning(fmt::format("[ZOZiziza] {}: toggle group '{}' has no baked uvRect. Skipping.", GetObject().Name(),
                                     group.key));
            continue;
        }
        const ToggleSlot& slot = kSlots[filled++];
        material.Set(slot.overlay, static_cast<const Texture*>(group.overlay.Get()));
        material.Set(slot.rectangle, group.uvRect);
        material.Set(slot.on, std::ranges::count(disabledKeys, group.key) ? 0.f : 1.f);
    }
    material.Set(kToggleCount, float(filled));
    material.SetKeyword(kToggles, filled > 0);
}

void ZOZizizaData::ClearToggleUniforms() {
    ForRenderers([&](Renderer& renderer) {
        if (!renderer.SharedMaterial()) return;
        InstancedMaterial(renderer).Set(kToggleCount, 0.f);
        InstancedMaterial(renderer).SetKeyword(kToggles, false);
    });
}

}  // namespace game
