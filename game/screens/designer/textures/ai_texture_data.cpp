#include "game/screens/designer/textures/ai_texture_data.h"

#include "engine/core/log.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "game/editor/entity_data/look_data.h"
#include "game/editor/inspector/member_util.h"
#include "game/editor/scopes/plot_data.h"
#include "game/levels/objects/data_component.h"
#include "game/online/backend/failures.h"
#include "game/online/generation/texture_client.h"
#include "game/screens/designer/textures/texture_generator.h"

namespace game {

Renderer* AITextureData::TargetRenderer() const { return targetRenderer_.Get(); }

// A prop with a list of textures keeps their layout when a generated one is shown instead.
void AITextureData::Show(Texture* texture) {
    if (auto* const chosen = Get<TextureData>()) return chosen->ShowInstead(texture);
    if (!targetRenderer_ || (!texture && !original_)) return;
    const Property property(texturePropertyName_);
    Material& own = targetRenderer_->OwnMaterial();
    if (!original_) original_ = own.Get<Texture*>(property);
    own.Set(property, static_cast<const Texture*>(texture ? texture : original_->Get()));
}

void AITextureData::SetTexture(Shared texture, std::string id) {
    textureRevision_++;
    eventObjectId = shownId_ = std::move(id);
    isPainted_.SetValue(!eventObjectId.empty());
    Show(texture.Resource());
    texture_ = std::move(texture);
}

void AITextureData::ClearTexture() { SetTexture({}, {}); }

// ---- Loading the saved picture

void AITextureData::ApplyPropertyChanges() {
    if (eventObjectId == shownId_) return;
    if (eventObjectId.empty()) return ClearTexture();
    shownId_ = eventObjectId;
    LoadSaved().Forget();
}

Task<> AITextureData::LoadSaved() {
    const Ref self = this;
    const int revision = ++textureRevision_;
    const auto loaded = co_await AITextureClient::LoadTexture(eventObjectId, PlotData::Around(*this));
    if (!self || revision != textureRevision_) co_return;
    if (loaded.Success()) SetTexture(loaded.Value(), eventObjectId);
    else Log::Error("[AITextureData] Failed to load texture: " + ParseUtil::WhyFailed(loaded), this);
}

void AITextureData::OnDestroy() {
    textureRevision_++;
    texture_.Dispose();
    BaseInspectableData::OnDestroy();
}

// ---- In the editor

void AITextureData::OpenGenerator() { Order().Forget(); }

Task<> AITextureData::Order() {
    const Ref self = this;
    const AITextureResult made = co_await AITextureGeneratorUI::CreateTexture(
        {.tag = tag, .maskId = maskId, .plot = PlotData::Around(*this), .preview = [self](Texture* texture) {
             if (self) self->Show(texture ? texture : self->CachedTexture());
         }});
    if (!self || !made.accepted) co_return;
    {
        const Ref<IInspectable> targets[] = {self};
        const InspectorMemberUtil::MonitorChangesBlock edit(targets);
        SetTexture(made.texture, made.event->Id());
    }
    co_await NextFrame();  // changes of objects that are selected together become one undo step
    InspectorMemberUtil::CommitActiveModifications();
}

void AITextureData::CreateControlsUI(SceneObject& parent) {
    Button(*this, "OpenGenerator", LanguageKey("texture_in_words", "Paint it in words"), parent);
    Button(*this, "RemoveTexture", LanguageKey("texture_as_before", "As it was"), parent);
}

void AITextureData::RemoveTexture() {
    {
        const Ref<IInspectable> targets[] = {Ref<IInspectable>(this)};
        const InspectorMemberUtil::MonitorChangesBlock edit(targets);
        ClearTexture();
    }
    InspectorMemberUtil::CommitActiveModifications();
}

void AITextureData::Describe(Type<AITextureData>& t) {
    using T = AITextureData;
    t.Name("AITextureData").Base<BaseInspectableData>().With(InspectableGroupingAttribute{"Texture in Words"});
    t.Field("targetRenderer", &T::targetRenderer_);
    t.Field("texturePropertyName", &T::texturePropertyName_);
    t.Field("tag", &T::tag);
    t.Field("maskId", &T::maskId);
    t.Field("eventObjectId", &T::eventObjectId).With(Saveable{"eventObjectId"});
    t.Method("OpenGenerator", &T::OpenGenerator);
    t.Field("isPainted", &T::isPainted_).Passing();
    t.Method("RemoveTexture", &T::RemoveTexture).With(InspectableConditionalAttribute{"isPainted"});
}

}  // namespace game
