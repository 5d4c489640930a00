#include "game/screens/customisation/part_colours.h"

#include <algorithm>
#include <utility>

#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/parts/truck_body.h"
#include "game/driving/upgrades/truck_upgrades.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/screens/customisation/styling.h"

using namespace engine;

namespace game {

using namespace InspectorControlFactory;

namespace {

using Part = Reward_PartUpgradeColors;
using enum UpgradeType;

struct Slot {
    UpgradeType type;
    std::string_view label, stem, property;
    Part::Levels Part::* levels;
};
constexpr Slot kSlots[] = {
    {Engine, "Engine Color 1", "engineColor1", "_Color1", &Part::engineColors1},
    {Engine, "Engine Color 2", "engineColor2", "_Color2", &Part::engineColors2},
    {Engine, "Engine Color 3", "engineColor3", "_Color3", &Part::engineColors3},
    {Engine, "Engine Color 4", "engineColor4", "_Color4", &Part::engineColors4},
    {Intake, "Intake Color 1", "intakeColor1", "_Color1", &Part::intakeColors1},
    {Intake, "Intake Color 2", "intakeColor2", "_Color2", &Part::intakeColors2},
    {Intake, "Intake Color 3", "intakeColor3", "_Color3", &Part::intakeColors3},
    {Intake, "Intake Color 4", "intakeColor4", "_Color4", &Part::intakeColors4},
    {Transmission, "Transmission Color 1", "transmissionColor1", "_Color1", &Part::transmissionColors1},
    {Transmission, "Transmission Color 2", "transmissionColor2", "_Color3", &Part::transmissionColors2},
    {Suspension, "Suspension Color 1", "suspensionColor1", "_Color1", &Part::suspensionColors1},
    {Suspension, "Suspension Color 2", "suspensionColor2", "_Color2", &Part::suspensionColors2},
    {Suspension, "Suspension Color 3", "suspensionColor3", "_Color3", &Part::suspensionColors3},
    {Suspension, "Suspension Color 4", "suspensionColor4", "_Color4", &Part::suspensionColors4},
    {Suspension, "Suspension Color 5", "suspensionColor5", "_LinkRodColor", &Part::suspensionColors5},
    {Exhaust, "Exhaust Color 1", "exhaustColor1", "_Color1", &Part::exhaustColors1},
    {Exhaust, "Exhaust Color 2", "exhaustColor2", "_Color4", &Part::exhaustColors2},
};

// The name of a slot's colour in files: "m_engineColor3_2" for the second tier. Without "m_", it is the key under which it
// is saved.
constexpr std::array<char, 32> MemberName(const Slot& slot, int level) {
    std::array<char, 32> name{'m', '_'};
    char* const end = std::ranges::copy(slot.stem, name.data() + 2).out;
    end[0] = '_';
    end[1] = char('1' + level);
    return name;
}

template <std::size_t number> void DescribeColour(Type<Part>& t) {
    static constexpr Slot kSlot = kSlots[number / Part::kLevels];
    static constexpr int kLevel = number % Part::kLevels;
    static constexpr auto kName = MemberName(kSlot, kLevel);
    t.Property(
         kName.data(), [](const Part& part) { return (part.*kSlot.levels).at(kLevel); },
         [](Part& part, Colour colour) { (part.*kSlot.levels).at(kLevel) = colour; })
        .With(Saveable{kName.data() + 2});
}

}  // namespace

void Part::OnAwake() {
    for (const Slot& slot : kSlots) {
        (this->*slot.levels).resize(kLevels, Colour::White());
        defaultColors_.push_back(this->*slot.levels);
    }
    for (const char* name : {"Engine", "Intake", "Transmission", "Exhaust"})
        if (Transform* mount = GetTransform().Find(name))
            engineMounts_.push_back({mount, mount->LocalPosition(), mount->LocalRotation()});
    TruckUpgrades::onUpgradeChanged.Add(this, &Part::UpdatePartUpgrade);
}

// ---- On the truck

void Part::UpdatePartUpgrade(int type, int index, SceneObject& upgradeObject) {
    if (type >= std::ssize(fitted_) || !upgradeObject.GetTransform().IsUnder(GetTransform())) return;
    const int level = UpgradeType(type) == Exhaust ? index % kLevels : std::min(index, kLevels - 1);
    fitted_[std::size_t(type)] = {&upgradeObject.GetTransform(), level};
    ApplyPropertyChanges();
}

void Part::ApplyPropertyChanges() {
    ApplyEnginePlacement();
    for (const Slot& slot : kSlots) {
        const Fitted& fitted = fitted_[std::size_t(slot.type)];
        if (!fitted.object) continue;
        const Colour colour = (this->*slot.levels)[std::size_t(fitted.level)].WithAlpha(1);
        if (slot.levels != &Part::suspensionColors5) StyleAllBelow(fitted.object.Get(), {{slot.property, colour}});
        else
            for (const Ref<Transform>& pins : suspensionPins_) StyleAllBelow(pins.Get(), {{slot.property, colour}});
    }
}

// The parts of the engine move as one, and turn around their common middle.
void Part::ApplyEnginePlacement() const {
    Vec3 pivot;
    for (const Mount& mount : engineMounts_) pivot += mount.position / float(engineMounts_.size());
    const Quat turn = Quat::Euler({0, engineFlipped ? 180.f : 0, 0});
    const Vec3 offset{0, engineOffsetY, engineOffsetZ};
    for (const Mount& mount : engineMounts_)
        if (mount.place) mount.place->SetLocalPose(pivot + turn * (mount.position - pivot) + offset, turn * mount.rotation);
}

// ---- In the garage

void Part::OnChangeCameraType(UpgradeType type, bool close) {
    // Views for each type. Engines are seen from above, since they sit in the middle of the truck, behind the front wheels.
    static constexpr View kViews[] = {
        {-25, 15, 2.75f, 0.1f}, {-25, 13, 2.5f, 0.1f}, {-25, 13, 2, 0.1f}, {-35, 13, 2, 0.1f}, {22, 20, 3, 0.1f}};
    View view = kViews[int(type)];
    Transform* target = fitted_[std::size_t(type)].object.Get();
    if (target && type == Suspension) target = target->Children().front();
    if (close && target) return ChangeCameraMode(*target, view);
    view.distance = 4.8f;
    ShowTruck(view);
}

void Part::OnCustomColorEnabled(bool mixing) {
    TruckBody* const body = Truck() ? Truck()->truckBody.Get() : nullptr;
    if (!body) return;
    if (mixing) bodyWasHidden_ = body->IsFadedOut();
    body->FadeBody(mixing || bodyWasHidden_);
}

void Part::CreateRows(RowParent rows) {
    CreateColorRows(Engine, rows);
    MarkedRow("Engine Position", "m_engineOffsetZ", rows);
    MarkedRow("Engine Height", "m_engineOffsetY", rows);
    ToggleProperty(*this, "Flip Engine", "m_engineFlipped", rows);
    for (const UpgradeType type : {Intake, Transmission, Suspension, Exhaust}) CreateColorRows(type, rows);
}

void Part::CreateColorRows(UpgradeType type, RowParent rows) {
    const int level = fitted_[std::size_t(type)].level;
    const auto watch = [this, type](bool shown) {
        OnChangeCameraType(type, shown);
        OnCustomColorEnabled(shown);
    };
    for (std::size_t i = 0; i < std::size(kSlots); i++)
        if (kSlots[i].type == type)
            ColorProperty(*this, kSlots[i].label, MemberName(kSlots[i], level).data(), rows,
                          {.defaultColor = defaultColors_[i][std::size_t(level)], .onShowHidePopup = watch});
}

void Reward_PartUpgradeColors::Describe(Type<Reward_PartUpgradeColors>& t) {
    using T = Reward_PartUpgradeColors;
    t.Name("Reward_PartUpgradeColors").Base<SocialTruckReward>();
    t.Field("suspensionPins", &T::suspensionPins_);
    t.Field("m_engineColors1", &T::engineColors1);
    t.Field("m_engineColors2", &T::engineColors2);
    t.Field("m_engineColors3", &T::engineColors3);
    t.Field("m_engineColors4", &T::engineColors4);
    t.Field("m_intakeColors1", &T::intakeColors1);
    t.Field("m_intakeColors2", &T::intakeColors2);
    t.Field("m_intakeColors3", &T::intakeColors3);
    t.Field("m_intakeColors4", &T::intakeColors4);
    t.Field("m_transmissionColors1", &T::transmissionColors1);
    t.Field("m_transmissionColors2", &T::transmissionColors2);
    t.Field("m_suspensionColors1", &T::suspensionColors1);
    t.Field("m_suspensionColors2", &T::suspensionColors2);
    t.Field("m_suspensionColors3", &T::suspensionColors3);
    t.Field("m_suspensionColors4", &T::suspensionColors4);
    t.Field("m_suspensionColors5", &T::suspensionColors5);
    t.Field("m_exhaustColors1", &T::exhaustColors1);
    t.Field("m_exhaustColors2", &T::exhaustColors2);
    t.Field("m_engineOffsetZ", &T::engineOffsetZ)
        .With(Saveable{"engineOffsetZ"}, SliderRange{-2, 1.2f});  // keeps the engine within the truck's frame
    t.Field("m_engineOffsetY", &T::engineOffsetY).With(Saveable{"engineOffsetY"}, SliderRange{-0.3f, 0.8f});
    t.Field("m_engineFlipped", &T::engineFlipped).With(Saveable{"engineFlip"});
    [&]<std::size_t... number>(std::index_sequence<number...>) {
        (DescribeColour<number>(t), ...);
    }(std::make_index_sequence<std::size(kSlots) * kLevels>());
}

}  // namespace game
