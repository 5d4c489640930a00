#include "game/screens/podium/entry_showcase.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"

using namespace engine;

namespace game {

using Showcase = FreestyleEntryShowcase;

static constexpr float FrontDistance = 6.5f, SideDistance = 4.5f, CameraHeight = 1.6f, LookUpHeight = 1.1f;

// ---- The name

bool FreestyleEntryNameplate::WireUI(doc::Element& root) {
    if (!root.Find("nameplate")) return false;
    for (const char* name : {"truck-name", "driver-name"}) root.Find<doc::Label>(name)->SetMarkup(false);
    Show();
    return true;
}

void FreestyleEntryNameplate::SetTruck(std::string truckName, std::string driverName) {
    truckName_ = std::move(truckName);
    driverName_ = std::move(driverName);
    if (IsWired()) Show();
}

void FreestyleEntryNameplate::Show() {
    const auto plate = Root()->Find("nameplate");
    Root()->Find<doc::Label>("truck-name")->Set(truckName_);
    Root()->Find<doc::Label>("driver-name")->Set(driverName_);
    plate->Class("is-instant", true);
    plate->Class("is-shown", false);
    plate->After(30, [plate = plate.get()] {
        plate->Class("is-instant", false);
        plate->Class("is-shown", true);
    });
}

void FreestyleEntryNameplate::Describe(Type<FreestyleEntryNameplate>& t) {
    t.Name("FreestyleEntryNameplate").Base<UXMLController>();
}

// ---- The trucks

Showcase& Showcase::Play(std::vector<Entry> entries, float secondsPerTruck) {
    auto& showcase = SceneObject::Create("FreestyleEntryShowcase").Add<Showcase>();
    std::ranges::reverse(entries);
    showcase.entries_ = std::move(entries);
    showcase.seconds_ = secondsPerTruck;
    showcase.nameplate_ = &Assets::Instantiate<FreestyleEntryNameplate>("UI/FreestyleEntryNameplate");
    showcase.camera_.emplace("FreestyleShowcaseCamera", showcase.GetObject());
    if (!showcase.Next()) Destroy(&showcase.GetObject());
    return showcase;
}

bool Showcase::Next() {
    while (!entries_.empty()) {
        Entry entry = std::move(entries_.back());
        entries_.pop_back();
        if (!entry.target) continue;
        shown_ = entry.target;
        until_ = Time::Now() + seconds_;
        nameplate_->SetTruck(std::move(entry.truckName), std::move(entry.driverName));
        return true;
    }
    return false;
}

void Showcase::OnUpdate() {
    if ((!shown_ || Time::Now() >= until_) && !Next()) return Destroy(&GetObject());
    const auto level = [](Vec3 way, Vec3 otherwise) {
        way.y = 0;
        return Length(way) > 0.01f ? Normalise(way) : otherwise;
    };
    const Vec3 truck = shown_->Position();
    camera_->Look(truck + level(shown_->Forward(), Vec3::Forward()) * FrontDistance +
                      level(shown_->Right(), Vec3::Right()) * SideDistance + Vec3::Up() * CameraHeight,
                  truck + Vec3::Up() * LookUpHeight, 1, 1);
}

void Showcase::OnDestroy() {
    camera_.reset();
    if (nameplate_) Destroy(&nameplate_->GetObject());
}

void Showcase::Describe(Type<Showcase>& t) { t.Name("FreestyleEntryShowcase").Base<Behaviour>(); }

}  // namespace game
