// What a player chooses under CUSTOMIZE is seen on the truck, each value in a place of its own, and also in the next event.
#include <fmt/format.h>
#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <set>

#include "engine/assets/assets.h"
#include "engine/physics/body.h"
#include "engine/physics/joint.h"
#include "engine/render/light.h"
#include "engine/render/particles.h"
#include "engine/render/renderer.h"
#include "engine/render/texture.h"
#include "engine/scene/transform.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/document.h"
#include "game/driving/audio/truck_engine.h"
#include "game/driving/cameras/camera_rotate.h"
#include "game/driving/effects/exhaust.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/parts/truck_body.h"
#include "game/driving/wheels/wheel.h"
#include "game/editor/inspector/condition.h"
#include "game/editor/inspector/control_factory.h"
#include "game/editor/inspector/inspector_helper.h"
#include "game/editor/inspector/presets/preset_options.h"
#include "game/modes/career/game_mode_practice.h"
#include "game/modes/menus/game_mode_garage.h"
#include "game/modes/menus/game_mode_main_menu.h"
#include "game/screens/customisation/exhaust_effects.h"
#include "game/screens/customisation/flags.h"
#include "game/screens/customisation/paint.h"
#include "game/screens/customisation/suspension.h"
#include "game/screens/customisation/window.h"
#include "tests/game/levels/career_fixture.h"
#include "tests/game/online/cloud_stand_in.h"

using namespace engine;

namespace game {
namespace {

using Looks = std::map<std::string, std::string>;  // by place. Of those that begin with "drawn", a player sees the surface
using Places = std::set<std::string>;

std::string TextOf(const Values& values, const Values::Entry& entry) {
    if (entry.kind == ShaderKind::Texture) {
        const auto* const texture = values.Get<const Texture*>(entry.property);
        return texture ? texture->Name() : "none";
    }
    const Vec4 v = values.Get<Vec4>(entry.property, Vec4{values.Get<float>(entry.property), 0, 0, 0});
    return fmt::format("{:.4f} {:.4f} {:.4f} {:.4f}", v.x, v.y, v.z, v.w);
}

// Rounded, since turning a rod there and back leaves a rest.
std::string TextOf(Vec3 v, float steps = 1000) {
    const auto rounded = [steps](float number) { return std::round(number * steps) / steps + 0.f; };
    return fmt::format("{} {} {}", rounded(v.x), rounded(v.y), rounded(v.z));
}
std::string TextOf(const JointAxis& axis) {
    return fmt::format("{:.4f} {:.2f} {:.2f} {:.2f}", axis.target, axis.drive.spring, axis.drive.damper,
                       axis.drive.maxForce);
}

Looks LooksOf(const Component& truck) {
    Looks looks;
    std::map<std::string, int> known;
    for (const Transform* part : truck.GetAll<Transform>(Where::Below, Inactive::Include)) {
        std::string name = part->GetObject().Name();
        if (const int number = known[name]++) name += fmt::format(" {}", number);
        const auto note = [&](std::string_view what, std::string text) {
            looks[fmt::format("{} of {}", what, name)] = std::move(text);
        };
        const auto* const renderer = part->Get<Renderer>();
        note("drawn", part->GetObject().ActiveSelf() && (!renderer || renderer->Enabled()) ? "yes" : "no");
        note("place", TextOf(part->LocalPosition()) + " | " + TextOf(part->Forward(), 100));
        note("size", TextOf(part->LocalScale()));
        if (renderer)
            for (int slot = Renderer::kAll; slot < std::ssize(renderer->SharedMaterials()); slot++)
                for (const Values::Entry& entry : renderer->Overrides(slot).Entries())
                    note(fmt::format("drawn {}.{}", entry.property.Name(), slot), TextOf(renderer->Overrides(slot), entry));
        if (const auto* const light = part->Get<Light>())
            note("light", fmt::format("{} {} {} {}", light->tint.r, light->tint.g, light->tint.b, light->intensity));
        if (auto* const particles = part->Get<ParticleSystem>()) {
            const Colour colour = particles->Settings().colour.high;
            note("drawn particles", fmt::format("{} {} {}", colour.r, colour.g, colour.b));
        }
        if (const auto* const wheel = part->Get<Wheel>()) note("radius", std::to_string(wheel->radius));
        if (const auto* const body = part->Get<Body>()) note("balance", TextOf(body->CentreOfMass()));
        for (const Joint* joint : part->GetAll<Joint>())
            note("joint", TextOf(joint->Along(Joint::Y)) + " | " + TextOf(joint->About(Joint::X)) + " | " +
                              TextOf(joint->ConnectedAnchor()));
    }
    return looks;
}

Places Differing(const Looks& one, const Looks& other) {
    Places places;
    for (const auto& [place, look] : one)
        if (const auto found = other.find(place); found == other.end() || found->second != look) places.insert(place);
    for (const auto& [place, look] : other)
        if (!one.contains(place)) places.insert(place);
    return places;
}

// Other values that the member can have. For the name of an option it is each that the part knows.
std::vector<Value> Others(TruckReward& part, const Member& member) {
    const Value now = member.Get(part);
    const auto* const limits = member.Mark<SliderRange>();
    if (const auto* on = now.As<bool>()) return {!*on};
    if (now.As<Colour>()) return {Colour{0.2f, 0.8f, 0.4f, 1}};
    if (now.As<Vec2>()) return {Vec2{0.3f, 0.4f}};
    if (const auto* step = now.As<int>()) return {*step == int(limits->most) ? int(limits->least) : int(limits->most)};
    if (const auto* number = now.As<float>()) return {*number == limits->most ? limits->least : limits->most};
    std::vector<Value> keys{now == Value("Text") ? "Logo" : "Text", now == Value("") ? "RAD" : ""};
    for (const Member* field : RecordOf(part).Stored())
        if (auto* const options = field->Get(part).To<PresetPropertyOptions>())
            for (std::string& key : options->Keys()) keys.emplace_back(std::move(key));
    return keys;
}

}  // namespace

class LooksTest : public CareerModeTest {
protected:
    LooksTest() {
        Database::SetUnlockedTruck(Database::profile->truck = 2);  // a pickup, with glass and a bed
        Enter<GameModeGarage>();
        Run(2);
    }

    static std::vector<TruckReward*> Parts() {
        const auto parts = Truck().GetAll<TruckReward>(Where::Below, Inactive::Include);
        return {parts.begin(), parts.end()};
    }
    static void Set(const Member& member, TruckReward& part, const Value& value) {
        member.Set(part, value);
        part.ApplyPropertyChanges();
    }
    // What the player can choose, and see: each tier of a part has its colours, and the first one is fitted
    static std::vector<const Member*> Chosen(const TruckReward& part) {
        static const std::set<std::string_view> kUnseen{
            "m_hasTransformSaved",     "m_chassisXRotation",      "m_frontTransformPosition", "m_frontTransformRotation",
            "m_backTransformPosition", "m_backTransformRotation", "m_zonedColorsInitialized",
            "m_tyreTextScale",     // in the picture of the text: see SmallThingsTest
            "m_wheelCapsEnabled",  // few trucks have any
        };
        std::vector<const Member*> chosen;
        for (const Member* member : InspectorHelper::SavedMembers(RecordOf(part))) {
            const std::string_view name = member->Name();
            const bool isOtherTier = name.size() > 2 && name[name.size() - 2] == '_' && name.back() > '1';
            if (!kUnseen.contains(name) && !name.contains("aiFlag") && !isOtherTier) chosen.push_back(member);
        }
        return chosen;
    }
    // Switches everything on, so that what is on it can be seen.
    static void Fit(std::string_view decoration) {
        for (TruckReward* part : Parts()) {
            for (const Member* member : Chosen(*part)) {
                const std::string_view name = member->Name();
                if (name.contains("Enabled")) member->Set(*part, true);
                if (name.starts_with("m_flagTexture")) member->Set(*part, "Skull");
                if (name.ends_with("Type")) member->Set(*part, decoration);
                if (name == "m_tyreText" || name == "m_tarpText") member->Set(*part, "RAD");
            }
            part->ApplyPropertyChanges();
        }
        for (TruckReward* part : Parts()) part->ApplyPropertyChanges();
    }
};

TEST_F(LooksTest, EachValueIsSeenInItsOwnPlaceAndCanBeTakenBack) {
    std::set<std::string> all, seen;
    for (const char* decoration : {"Text", "Logo"}) {
        Fit(decoration);
        std::map<Places, std::string> coloured;
        for (TruckReward* part : Parts())
            for (const Member* member : Chosen(*part)) {
                const std::string name = fmt::format("{}.{}", RecordOf(*part).ShortName(), member->Name());
                const Value before = member->Get(*part);
                const Looks was = LooksOf(Truck());
                Places places;
                for (const Value& value : Others(*part, *member)) {
                    if (!places.empty()) break;
                    Set(*member, *part, value);
                    places = Differing(was, LooksOf(Truck()));
                }
                Set(*member, *part, before);
                const Places left = Differing(was, LooksOf(Truck()));
                EXPECT_TRUE(left.empty()) << name << " was taken back, but is still seen: " << *left.begin();
                if (before.As<Colour>()) {
                    std::erase_if(places, [](const std::string& place) { return !place.starts_with("drawn"); });
                    const auto [same, isNew] = coloured.emplace(places, name);
                    EXPECT_TRUE(isNew || places.empty()) << name << " colours the same as " << same->second;
                }
                if (Condition(*member).Holds(*part)) all.insert(name);
                else EXPECT_TRUE(places.empty()) << name << " is seen though its row is hidden";
                if (!places.empty()) seen.insert(name);
            }
    }
    for (const std::string& name : all) EXPECT_TRUE(seen.contains(name)) << name << " can't be seen";
}

// A row that is bound to another's value by mistake leaves its own without one. And what a row says of front and rear is true.
TEST_F(LooksTest, EachValueHasARowOfItsOwn) {
    for (const TruckAsset* truck : Database::Trucks()) Database::SetUnlockedTruck(truck->oid);
    CloudStandIn::Install([](std::string, Parse::Map) static -> Task<Response<Parse::Map>> { co_return Parse::Map(); });
    CloudStandIn::SignIn("Ann");
    ASSERT_TRUE(Soon([] { return ParseAccountAPI::User() != nullptr; }));
    ParseAccountAPI::User()->SetClaimedSocialPoints(100);

    const auto changes = [](const Component& side, TruckReward& part, const Member& member) {
        const Value before = member.Get(part);
        const Looks was = LooksOf(side);
        Set(member, part, Others(part, member).front());
        const bool isSeen = !Differing(was, LooksOf(side)).empty();
        Set(member, part, before);
        return isSeen;
    };
    for (TruckReward* part : Parts()) {
        doc::Element panel;
        part->CreateControlsUI(panel);
        std::map<std::string, const Member*> rows;  // by label
        std::set<std::string_view> bound;
        for (const auto& row : panel.FindAll({}, "inspector-row")) {
            const Member* const member = InspectorHelper::GetMember(RecordOf(*part), row->Name());
            const std::string label = row->Find<doc::Label>({}, "inspector-row__label")->Get();
            EXPECT_TRUE(bound.insert(member->Name()).second)
                << part->DisplayName() << ": " << label << " changes what another row does";
            rows[label] = member;
        }
        bound.insert("m_treadTextureKey");  // only testers have this row
        for (const Member* member : Chosen(*part))
            EXPECT_TRUE(bound.contains(member->Name())) << part->DisplayName() << ": nothing changes " << member->Name();
        for (const auto& [label, front] : rows) {
            if (!label.starts_with("Front ")) continue;
            const Member* const rear = rows.at("Rear " + label.substr(6));
            EXPECT_TRUE(changes(*Truck().front, *part, *front) && !changes(*Truck().back, *part, *front)) << label;
            EXPECT_TRUE(changes(*Truck().back, *part, *rear) && !changes(*Truck().front, *part, *rear))
                << label << " and Rear";
        }
    }
}

TEST_F(LooksTest, TheNextEventHasAllOfThem) {
    Fit("Text");
    const Looks stock = LooksOf(Truck());
    for (TruckReward* part : Parts()) {
        for (const Member* member : Chosen(*part))
            if (member->Get(*part).As<Colour>()) member->Set(*part, Others(*part, *member).front());
        part->ApplyPropertyChanges();
    }
    const Looks chosen = LooksOf(Truck());
    const auto expectChosen = [&](const char* where) {
        const Looks now = LooksOf(Truck());
        for (const std::string& place : Differing(stock, chosen))
            if (place.starts_with("drawn"))
                EXPECT_EQ(now.contains(place) ? now.at(place) : "", chosen.at(place)) << where << place;
    };
    Enter<GameModeMainMenu>();
    Enter<GameModePractice>(1, true, false);
    expectChosen("In an event: ");
    Enter<GameModeGarage>();
    expectChosen("In the garage: ");
}

TEST_F(LooksTest, ResettingTheSuspensionTakesAllOfItBack) {
    auto& suspension = *Truck().Get<Reward_CustomSuspension>(Where::Below, Inactive::Include);
    suspension.ApplyPropertyChanges();
    const Looks stock = LooksOf(Truck());
    for (const Member* member : Chosen(suspension)) Set(*member, suspension, Others(suspension, *member).front());
    EXPECT_FALSE(Differing(stock, LooksOf(Truck())).empty());
    suspension.ResetSuspensionSettings();
    for (const std::string& place : Differing(stock, LooksOf(Truck()))) ADD_FAILURE() << place << " is still another";
}

TEST_F(LooksTest, WhatTheDriverSwitchesOnGoesOffAgain) {
    Fit("Text");
    TruckBody& body = *Truck().truckBody;
    for (const auto action : {&TruckBody::FireAction, &TruckBody::ExhaustAction, &TruckBody::PatrolLightAction}) {
        (body.*action)(false);
        const Looks off = LooksOf(Truck());
        (body.*action)(true);
        if (action == &TruckBody::PatrolLightAction) EXPECT_FALSE(Differing(off, LooksOf(Truck())).empty());
        (body.*action)(false);
        for (const std::string& place : Differing(off, LooksOf(Truck()))) ADD_FAILURE() << place << " is still another";
    }
}

TEST_F(LooksTest, FlamesShootWhenTheEngineRevs) {
    const auto* const flame = Truck().Get<ExhaustFlame>(Where::Below);
    ASSERT_TRUE(flame && !flame->baseFlame->Playing());
    Truck().Get<TruckEngine>(Where::Below)->onEngineRev.Raise();
    EXPECT_TRUE(flame->baseFlame->Playing());
}

TEST_F(LooksTest, EachAreaIsShownAndThenTheWholeTruck) {
    const auto& camera = dynamic_cast<const CameraRotate&>(*Generator::Cameras::CurrentCamera());
    const auto look = [&](TruckReward& part, void (TruckReward::*show)()) {
        (part.*show)();
        Run(1);
        return fmt::format("{:.1f} m away, at {:.0f} degrees", camera.distance, camera.x);
    };
    const std::string whole = look(*Parts().front(), &TruckReward::OnDefaultCameraMode);
    for (TruckReward* part : Parts()) {
        EXPECT_NE(look(*part, &TruckReward::FocusCamera), whole) << part->DisplayName();
        EXPECT_EQ(look(*part, &TruckReward::OnDefaultCameraMode), whole) << part->DisplayName();
        EXPECT_EQ(camera.target.Get(), &Truck().GetTransform()) << part->DisplayName();
    }
}

TEST_F(LooksTest, AfterAPreviewTheWholeTruckIsShownAgain) {
    const auto& camera = dynamic_cast<const CameraRotate&>(*Generator::Cameras::CurrentCamera());
    auto& flames = *Truck().Get<Reward_ExhaustFlames>(Where::Below, Inactive::Include);
    auto& smoke = *Truck().Get<Reward_ExhaustSmoke>(Where::Below, Inactive::Include);
    for (const auto& preview : {std::function([&] { flames.PreviewFlames(); }), {[&] { smoke.PreviewSmoke(); }}}) {
        preview();
        Run(1);
        EXPECT_NE(camera.target.Get(), &Truck().GetTransform());
        Run(8);
        EXPECT_EQ(camera.target.Get(), &Truck().GetTransform());
    }
}

TEST_F(LooksTest, OnceAWindowsLogoIsChosenTheWholeTruckIsShownAgain) {
    const auto& document =
        *Assets::Instantiate("RuntimeEditor/Lanes/recorder").Get<doc::Document>(Where::Below, Inactive::Include);
    document.GetObject().SetActive(true);
    Frame();
    const auto rows = document.Root()->AddNew();
    rows->Class("inspector-host");
    Truck().Get<Reward_Window>(Where::Below, Inactive::Include)->CreateControlsUI(*rows);
    const auto& camera = dynamic_cast<const CameraRotate&>(*Generator::Cameras::CurrentCamera());
    rows->Find("m_textureKey")->Send(doc::Submit());
    Run(1);
    EXPECT_NE(camera.target.Get(), &Truck().GetTransform());
    EXPECT_TRUE(InspectorControlFactory::CloseOpenPopup());
    Run(1);
    EXPECT_EQ(camera.target.Get(), &Truck().GetTransform());
}

TEST_F(LooksTest, FlagsMoveWithTheBody) {
    Fit("Text");
    Run(2);
    const Transform &pole = Truck().Get<Reward_Flag>(Where::Below)->SlotObject(FlagPosition::Center)->GetTransform(),
                    &body = Truck().truckBody->GetTransform();
    const auto place = [&] { return body.PointToLocal(pole.Position()); };
    const Vec3 before = place();
    auto& chassis = *Truck().Get<Reward_Chassis>(Where::Below, Inactive::Include);
    chassis.bodyOffsetZ = 0.3f;
    chassis.ApplyPropertyChanges();
    Run(3);
    EXPECT_LT(Distance(place(), before), 0.05f);
}

}  // namespace game
