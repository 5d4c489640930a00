#include "game/screens/customisation/paint.h"

#include "engine/render/material.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/doc/basics.h"
#include "game/data/records/truck_asset.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/parts/truck_body.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/editor/inspector/attributes.h"
#include "game/framework/localization/language.h"
#include "game/screens/customisation/flags.h"
#include "game/screens/customisation/styling.h"
#include "game/screens/designer/browsing/livery_select_truck_menu.h"

using namespace engine;

namespace game {

using namespace InspectorControlFactory;

// ---- Chassis

void Reward_Chassis::ApplyPropertyChanges() {
    PlaceBody();
    cageColor = LimitColor(cageColor);
    linkRodColor = LimitColor(linkRodColor);
    for (const Ref<Transform>& target : targets_)
        StyleAllBelow(target.Get(), {{"_CageColor", cageColor},
                                     {"_LinkRodColor", linkRodColor},
                                     {"_Glossiness", glossiness},
                                     {"_Specular", specular}});
}

void Reward_Chassis::PlaceBody() {
    const TruckRoot* const truck = Truck();
    if (!truck || !truck->truckBody || !truck->truckInfo) return;
    const TruckAsset& stock = *truck->truckInfo;
    Transform& body = truck->truckBody->GetTransform();
    if (!bodyBaseScale_) bodyBaseScale_ = body.LocalScale();
    // else their joints would hold them in the old place
    if (auto* flags = body.Get<Reward_Flag>(Where::Below)) flags->Reset();
    body.SetLocalPose(
        {stock.bodyPositionX, stock.bodyPositionY + bodyOffsetY, stock.bodyPositionZ + bodyOffsetZ},
        Quat::Euler({stock.bodyRotationX + bodyPitch, stock.bodyRotationY + (bodyFlipped ? 180 : 0), stock.bodyRotationZ}));
    body.SetLocalScale(*bodyBaseScale_ * Vec3{1 - bodyNarrow, 1, 1});
}

void Reward_Chassis::CreateRows(RowParent rows) {
    ColorProperty(*this, "Cage Color", "m_cageColor", rows);
    ColorProperty(*this, "Link Rod Color", "m_linkRodColor", rows);
    NumberRow("Glossiness", "m_glossiness", rows);
    NumberRow("Specular", "m_specular", rows);
    const auto moved = [] { onBodyMoved.Raise(); };
    MarkedRow("Body Height", "m_bodyOffsetY", rows, {.onValueChange = moved});
    MarkedRow("Body Position", "m_bodyOffsetZ", rows, {.onValueChange = moved});
    MarkedRow("Body Pitch", "m_bodyPitch", rows, {.onValueChange = moved});
    MarkedRow("Body Narrowing", "m_bodyNarrow", rows, {.onValueChange = moved});
    ToggleProperty(*this, "Flip Body", "m_bodyFlipped", rows, {.onValueChange = moved});
}

void Reward_Chassis::Describe(Type<Reward_Chassis>& t) {
    using T = Reward_Chassis;
    t.Name("Reward_Chassis").Base<CollectionTruckReward>().With(InspectableGroupingAttribute{"chassis_style"});
    t.Field("targets", &T::targets_);
    t.Field("m_cageColor", &T::cageColor).With(Saveable{"cageColor"});
    t.Field("m_linkRodColor", &T::linkRodColor).With(Saveable{"linkRodColor"});
    t.Field("m_glossiness", &T::glossiness).With(Saveable{"glossiness"}, SliderRange{0.01f, 1});
    t.Field("m_specular", &T::specular).With(Saveable{"metallic"}, SliderRange{0.01f, 1});
    t.Field("m_bodyOffsetY", &T::bodyOffsetY).With(Saveable{"bodyOffsetY"}, SliderRange{-0.3f, 0.3f});
    t.Field("m_bodyOffsetZ", &T::bodyOffsetZ).With(Saveable{"bodyOffsetZ"}, SliderRange{-0.3f, 0.3f});
    t.Field("m_bodyFlipped", &T::bodyFlipped).With(Saveable{"bodyFlip"});
    t.Field("m_bodyPitch", &T::bodyPitch).With(Saveable{"bodyPitch"}, SliderRange{-8, 8});
    t.Field("m_bodyNarrow", &T::bodyNarrow).With(Saveable{"bodyNarrow"}, SliderRange{0, 0.2f});
}

// ---- Body

void Reward_BodyPaint::ApplyPropertyChanges() {
    static const Property _Smoothness{"_Smoothness"}, _Specular{"_Specular"};
    const TruckRoot* const truck = Truck();
    if (!truck || !truck->truckBody) return;
    for (const DamageTarget* target : truck->truckBody->GetAll<DamageTarget>(Where::Below, Inactive::Include)) {
        MeshRenderer* const panel = target->Get<MeshRenderer>();
        // changes only paint, and not glass or trim
        const Material* const authored = panel && !target->brittle ? panel->SharedMaterial() : nullptr;
        if (!authored || !authored->Has(_Smoothness)) continue;
        Style(panel, {{"_Smoothness", gloss * authored->Get(_Smoothness, 1.f)},
                      {"_Specular", shine * authored->Get(_Specular, 1.f)}});
    }
}

void Reward_BodyPaint::CreateRows(RowParent rows) {
    MarkedRow("Gloss", "m_gloss", rows, {.defaultValue = 1});
    MarkedRow("Shine", "m_shine", rows, {.defaultValue = 1});
    if (!rows.element) return;
    const LanguageKey way =
        LiverySelectTruckMenu::CanPaint()
            ? LanguageKey("body_paint_colours", "For new colours and pictures, choose CREATE TRUCK in the main menu.")
            : LanguageKey("body_paint_needs_server",
                          "New colours and pictures are painted by a server, and the game is not connected to one.");
    rows.element->AddNew<doc::Label>(Language::GetTranslation(way))->Class("inspector-note");
}

void Reward_BodyPaint::Describe(Type<Reward_BodyPaint>& t) {
    using T = Reward_BodyPaint;
    t.Name("Reward_BodyPaint").Base<TruckReward>().With(InspectableGroupingAttribute{"body_paint"});
    t.Field("m_gloss", &T::gloss).With(Saveable{"gloss"}, SliderRange{0, 2});
    t.Field("m_shine", &T::shine).With(Saveable{"shine"}, SliderRange{0, 2});
}

}  // namespace game
