#include "game/screens/customisation/truck_reward.h"

#include <fmt/format.h>
#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/core/wait.h"
#include "engine/render/camera.h"
#include "engine/types/type.h"
#include "engine/ui/doc/basics.h"
#include "game/data/store/database.h"
#include "game/data/store/trucks.h"
#include "game/driving/cameras/camera_rotate.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/editor/inspector/inspector_helper.h"
#include "game/framework/localization/language.h"
#include "game/framework/util/words.h"
#include "game/online/backend/account.h"
#include "game/screens/customisation/locked_panel.h"
#include "game/screens/garage/garage_view.h"
#include "game/screens/garage/tier_stats.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {

TruckRoot* TruckReward::Truck() const { return Get<TruckRoot>(Where::Above, Inactive::Include); }

// ---- Values

Colour TruckReward::LimitColor(Colour colour) {
    const auto limit = [](float channel) { return std::clamp(channel, 10 / 255.f, 1.f); };
    return {limit(colour.r), limit(colour.g), limit(colour.b), 1};
}

static float Within(float value, SliderRange limits) { return std::clamp(value, limits.least, limits.most); }

static Value Sound(const Value& value, const SliderRange* limits) {
    constexpr SliderRange kShare{0, 1};
    if (const auto* c = value.As<Colour>())
        return Colour{Within(c->r, kShare), Within(c->g, kShare), Within(c->b, kShare), Within(c->a, kShare)};
    if (!limits) return value;
    if (const auto* step = value.As<int>()) return std::clamp(*step, int(limits->least), int(limits->most));
    if (const auto* number = value.As<float>()) return Within(*number, *limits);
    if (const auto* pair = value.As<Vec2>()) return Vec2{Within(pair->x, *limits), Within(pair->y, *limits)};
    return value;
}

// They may come from a damaged file or from another player, and some of them go into joints and wheels.
void TruckReward::OnDataLoaded() {
    for (const Member* member : InspectorHelper::SavedMembers(RecordOf(*this)))
        member->Set(*this, Sound(member->Get(*this), member->Mark<SliderRange>()));
    BaseInspectableData::OnDataLoaded();
}

// ---- Rows

void TruckReward::CreateControlsUI(doc::Element& parent) {
    if (IsUnlocked()) CreateRows(parent);
    else {
        parent.AddNew<doc::Label>(LockedMessage())->Class("inspector-locked");
        parent.AddNew<doc::Label>(WayToUnlock())->Class("inspector-way");
    }
}

void TruckReward::CreateControlsUI(SceneObject& parent) {
    if (IsUnlocked()) CreateRows(parent);
    else
        Assets::Instantiate<Reward_LockedUI>("UI/Reward_LockedUI", &parent.GetTransform())
            .InitializeLockedUI(LockedMessage());
}

void TruckReward::NumberRow(Name label, Name member, RowParent parent, RangeOptions options) {
    const SliderRange& limits = *InspectorHelper::GetMember(RecordOf(*this), member)->Mark<SliderRange>();
    InspectorControlFactory::RangeProperty(*this, label, member, limits.least, limits.most, parent, options);
}

void TruckReward::MarkedRow(Name label, Name member, RowParent parent, RangeOptions options) {
    options.showValue = false;
    options.changeKnobColorOnDefaultValue = true;
    NumberRow(label, member, parent, std::move(options));
}

// ---- The camera

void TruckReward::ChangeCameraMode(Transform& target, const View& view) {
    updateCameraMode_.Stop();
    auto* const orbit = dynamic_cast<CameraRotate*>(Generator::Cameras::CurrentCamera());
    if (!orbit) return;
    // a whole truck's origin lies between the axles, so the camera must look higher
    const TruckRoot* const whole = target.Get<TruckRoot>();
    orbit->lookAtHeight = whole ? TruckViewLookAtHeight(*whole) : 0;
    orbit->lookAtOffset = view.lookAtOffset;
    orbit->ChangeTargetMode(true, target, view.x, view.y, view.distance, view.blockRotation);
    orbit->selectedCamera->SetNear(view.clipPlane);
}

// Distances are meant for a usual truck on a screen without panels. Those on wide axles or with flags need more.
void TruckReward::ShowTruck(View view) {
    constexpr float kUsualReach = 3.2f;  // metres, from its middle to a corner
    const TruckRoot* const truck = Generator::Trucks::playerTruck.Get();
    if (!truck) return;
    if (const auto bounds = SolidBounds(truck->GetObject()))
        view.distance *= std::max(Length(bounds->half) / kUsualReach, 1.f);
    ChangeCameraMode(truck->GetTransform(), view);
}

void TruckReward::OnDefaultCameraMode() { ShowTruck({0, 4, 5.1f}); }

void TruckReward::ChangeCamera(Transform& target, View view, int restoreCameraDelay) {
    view.blockRotation = true;
    ChangeCameraMode(target, view);
    if (restoreCameraDelay > 0 && ActiveAndEnabled()) updateCameraMode_ = StartRoutine(UpdateCameraMode(restoreCameraDelay));
}

Task<> TruckReward::UpdateCameraMode(int restoreCameraDelay) {
    co_await GameSeconds(restoreCameraDelay);
    updateCameraMode_ = {};  // forgotten first: ShowTruck stops this routine if it still finds it there
    ShowTruck({0, 10, 5.1f});
}

// ---- Locks

static std::string Upper(std::string_view key) { return InCapitals(GarageText(key)); }

bool CollectionTruckReward::IsUnlocked() const {
    return !Database::ObjectDb() || std::ssize(Database::UnlockedTrucks()) >= TrucksToUnlock();
}

std::string CollectionTruckReward::LockedMessage() const {
    const std::string toUnlock = InCapitals(Language::GetTranslation({"to_unlock", "to unlock"}));
    return Language::GetTranslation(LanguageKey(LanguageKey::kRawFormat)
                                        .With("<color=white>{0} </color> {1} <color=white> {2}<br> {3} </color> {4}",
                                              Upper("BUY"), TrucksToUnlock(), Upper("trucks"), toUnlock,
                                              Upper(FeatureKey())));
}

std::string CollectionTruckReward::WayToUnlock() const {
    return Language::GetTranslation(
        LanguageKey("reward_way_trucks", "You own {0}. The truck collection in the main menu sells more.")
            .With(int(Database::UnlockedTrucks().size())));
}

bool HasClaimedSocialPoints(int least) {
    const auto user = ParseAccountAPI::User();
    return user && user->claimedSocialPoints() >= least;
}

bool SocialTruckReward::IsUnlocked() const {
    return !Database::ObjectDb() || HasClaimedSocialPoints(SocialPointsToUnlock());
}

std::string SocialTruckReward::LockedMessage() const {
    return Language::GetTranslation(
        LanguageKey("claim_social_points",
                    "<color=white>CLAIM </color> {0} <color=white> SOCIAL POINTS TO<br> UNLOCK </color> {1}")
            .With(SocialPointsToUnlock(), Upper(FeatureKey())));
}

std::string SocialTruckReward::WayToUnlock() const {
    return Language::GetTranslation(
        {"reward_way_points", "Your profile in the main menu says how to earn them, under SOCIAL POINTS."});
}

void TruckReward::Describe(Type<TruckReward>& t) { t.Name("TruckReward").Base<BaseInspectableData>(); }
void CollectionTruckReward::Describe(Type<CollectionTruckReward>& t) { t.Name("CollectionTruckReward").Base<TruckReward>(); }
void SocialTruckReward::Describe(Type<SocialTruckReward>& t) { t.Name("SocialTruckReward").Base<TruckReward>(); }

}  // namespace game
