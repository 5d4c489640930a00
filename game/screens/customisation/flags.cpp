#include "game/screens/customisation/flags.h"

#include "engine/physics/cloth.h"
#include "engine/render/skinned.h"
#include "engine/render/texture.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/data/records/truck_asset.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/editor/inspector/attributes.h"
#include "game/editor/inspector/presets/asset_options.h"
#include "game/screens/customisation/styling.h"

using namespace engine;

namespace game {

using namespace InspectorControlFactory;

static constexpr FlagPosition kPositions[] = {FlagPosition::Center, FlagPosition::Right, FlagPosition::Left};

const Texture* RewardFlagPresetData::LoadFlagTexture(ResourceOwner& owner, std::string_view handleKey) const {
    return LoadOptionAsset<Texture>(textureReference, owner, handleKey);
}

bool Reward_Flag::IsUnlocked() const {
    const TruckRoot* const truck = Truck();
    return (truck && truck->truckInfo && truck->truckInfo->isLivery) || CollectionTruckReward::IsUnlocked();
}

// ---- On the truck

Reward_Flag::Slot Reward_Flag::SlotAt(FlagPosition position) const {
    if (position == FlagPosition::Right)
        return {
            "Right",   flagRight_.Get(), flagEnabledRight, flagTextureKeyRight, maskTextureKeyRight, backgroundColorRight,
            colorRight};
    if (position == FlagPosition::Left)
        return {"Left",   flagLeft_.Get(), flagEnabledLeft, flagTextureKeyLeft, maskTextureKeyLeft, backgroundColorLeft,
                colorLeft};
    return {
        "Center",   flagCenter_.Get(), flagEnabledCenter, flagTextureKeyCenter, maskTextureKeyCenter, backgroundColorCenter,
        colorCenter};
}

void Reward_Flag::ApplyPropertyChanges() {
    isBuiltinFlagCenter_.SetValue(aiFlagEventIdCenter.empty());
    isBuiltinFlagRight_.SetValue(aiFlagEventIdRight.empty());
    isBuiltinFlagLeft_.SetValue(aiFlagEventIdLeft.empty());
    if (!flagTextures_ || !flagMasks_) return;
    for (const FlagPosition position : kPositions) {
        LoadGenerated(position);
        const Slot slot = SlotAt(position);
        if (!slot.pole || !slot.enabled || !ShowGenerated(*slot.pole, position)) Show(slot);
    }
}

void Reward_Flag::Show(const Slot& slot) {
    if (!slot.pole) return;
    const auto* const picture = flagTextures_->TryFind(slot.textureKey);
    slot.pole->GetObject().SetActive(slot.enabled && picture);
    if (!slot.enabled || !picture) return;
    const float height = picture->data.yRatio;
    Style(slot.pole->cloth.Get(),
          {{"_MainTex", picture->data.LoadFlagTexture(*this, "main_" + slot.name)},
           {"_MaskTex", (*flagMasks_)[slot.maskKey].data.LoadFlagTexture(*this, "mask_" + slot.name)},
           {"_Flip", float(picture->data.flip)},
           {"_MainTex_ST", Vec4{1, height, 0, (1 - height) / 2}},
           {"_BackgroundColor", slot.background},
           {"_Color", slot.colour},
           {"_FrontUVRect", Vec4{0, 0, 1, 1}},
           {"_BackUVRect", Vec4{0, 0, 1, 1}},
           {"_AIFlagMode", 0.f}});
}

void Reward_Flag::SetTemporaryFlag(FlagPosition position, const Texture& texture) {
    const FlagPole* const pole = SlotObject(position);
    if (!pole) return;
    pole->GetObject().SetActive(true);
    Style(pole->cloth.Get(), {{"_MainTex", &texture},
                              {"_MaskTex", static_cast<const Texture*>(&Texture::White())},
                              {"_Flip", 0.f},
                              {"_MainTex_ST", Vec4{1, 1, 0, 0}},
                              {"_BackgroundColor", Colour::White()},
                              {"_Color", Colour::White()}});
}

void Reward_Flag::HideTemporaryFlag(FlagPosition position) {
    if (const FlagPole* pole = SlotObject(position)) pole->GetObject().SetActive(false);
}

List<Transform*> Reward_Flag::LooseObjects() {
    List<Transform*> objects{&GetTransform()};
    for (const Ref<FlagPole>& pole : {flagCenter_, flagRight_, flagLeft_})
        if (pole) objects.push_back(&pole->GetTransform());
    return objects;
}

void Reward_Flag::Reset() {
    for (const FlagPosition position : kPositions)
        if (FlagPole* pole = SlotObject(position)) pole->Reset();
}

// ---- In the garage

void Reward_Flag::LookAtFlag(FlagPosition position) {
    const FlagPole* const pole = SlotObject(position);
    if (!pole || !pole->cloth) return;
    const float side = position == FlagPosition::Right ? -140 : -40;
    ChangeCameraMode(pole->GetTransform(), {side, 5, 3.2f, 0.1f, false, Vec3::Up() * 0.6f});
    pole->cloth->Get<Cloth>()->SetEnabled(false);
}

void Reward_Flag::LookAtTruck() {
    ShowTruck({0, 10, 5.5f, 0.1f});
    LetFlutter();
}

void Reward_Flag::OnDefaultCameraMode() {
    TruckReward::OnDefaultCameraMode();
    LetFlutter();
}

void Reward_Flag::LetFlutter() const {
    for (const FlagPosition position : kPositions)
        if (const FlagPole* pole = SlotObject(position); pole && pole->cloth) pole->cloth->Get<Cloth>()->SetEnabled(true);
}

void Reward_Flag::CreateRows(RowParent rows) {
    if (flagTextures_) flagTextures_->SetLabel("Built-in");
    for (const FlagPosition position : kPositions) {
        const std::string name = SlotAt(position).name;
        const auto watch = [this, position](bool shown) { shown ? LookAtFlag(position) : LookAtTruck(); };
        ToggleProperty(*this, name + " Flag", "m_flagEnabled" + name, rows,
                       {.onValueChange = [this, position] { LookAtFlag(position); }});
        const auto choose = [this, position, watch](bool shown) {
            if (shown) GetOrCreateAIOptions(position).LoadAsync(Life()).Forget();
            watch(shown);
        };
        TabbedPresetProperty(*this, "Texture", "m_flagTextureKey" + name,
                             {flagTextures_.Get(), &GetOrCreateAIOptions(position)}, rows,
                             {.onValueChange = [this, position] { ClearAIOverride(position); }, .onShowHidePopup = choose});
        PresetProperty(*this, "Mask", "m_maskTextureKey" + name, flagMasks_.Get(), rows, {.onShowHidePopup = watch});
        ColorProperty(*this, "Background Color", "m_backgroundColor" + name, rows, {.onShowHidePopup = watch});
        ColorProperty(*this, "Color", "m_color" + name, rows, {.onShowHidePopup = watch});
    }
}

void Reward_Flag::Describe(Type<Reward_Flag>& t) {
    using T = Reward_Flag;
    t.Name("Reward_Flag").Base<CollectionTruckReward>().With(InspectableGroupingAttribute{"flags"});
    t.Field("m_flagCenter", &T::flagCenter_);
    t.Field("m_flagRight", &T::flagRight_);
    t.Field("m_flagLeft", &T::flagLeft_);
    t.Field("m_flagTextures", &T::flagTextures_);
    t.Field("m_flagMasks", &T::flagMasks_);
    t.Field("m_aiFlagEventIdCenter", &T::aiFlagEventIdCenter).With(Saveable{"aiFlagEventIdCenter"});
    t.Field("m_aiFlagEventIdRight", &T::aiFlagEventIdRight).With(Saveable{"aiFlagEventIdRight"});
    t.Field("m_aiFlagEventIdLeft", &T::aiFlagEventIdLeft).With(Saveable{"aiFlagEventIdLeft"});
    t.Field("m_aiFlagUrlCenter", &T::aiFlagUrlCenter).With(Saveable{"aiFlagUrlCenter"});
    t.Field("m_aiFlagUrlRight", &T::aiFlagUrlRight).With(Saveable{"aiFlagUrlRight"});
    t.Field("m_aiFlagUrlLeft", &T::aiFlagUrlLeft).With(Saveable{"aiFlagUrlLeft"});
    // Each flag has these, under names that end in its own.
#define FLAG(Flag)                                                                                         \
    t.Field("m_flagEnabled" #Flag, &T::flagEnabled##Flag).With(Saveable{"flagEnabled" #Flag});             \
    t.Field("m_flagTextureKey" #Flag, &T::flagTextureKey##Flag).With(Saveable{"mainTextureKey" #Flag});    \
    t.Field("m_maskTextureKey" #Flag, &T::maskTextureKey##Flag)                                            \
        .With(Saveable{"maskTextureKey" #Flag}, InspectableConditionalAttribute{"m_isBuiltinFlag" #Flag}); \
    t.Field("m_backgroundColor" #Flag, &T::backgroundColor##Flag).With(Saveable{"backgroundColor" #Flag}); \
    t.Field("m_color" #Flag, &T::color##Flag).With(Saveable{"color" #Flag})
    FLAG(Center);
    FLAG(Right);
    FLAG(Left);
#undef FLAG
    // These hide the rows of the masks: a designed flag has its own outline, and needs none.
    t.Field("m_isBuiltinFlagCenter", &T::isBuiltinFlagCenter_).Passing();
    t.Field("m_isBuiltinFlagRight", &T::isBuiltinFlagRight_).Passing();
    t.Field("m_isBuiltinFlagLeft", &T::isBuiltinFlagLeft_).Passing();
}

void RewardFlagPresetData::Describe(Type<RewardFlagPresetData>& t) {
    t.Name("RewardFlagPresetData");
    t.Field("flip", &RewardFlagPresetData::flip);
    t.Field("yRatio", &RewardFlagPresetData::yRatio);
    t.Field("m_textureReference", &RewardFlagPresetData::textureReference);
}

void RewardFlagPresetOption::Describe(Type<RewardFlagPresetOption>& t) { DescribeOptions(t.Name("RewardFlagPresetOption")); }

}  // namespace game
