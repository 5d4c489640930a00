#include "game/modes/roam/event_overhead.h"

#include "engine/assets/assets.h"
#include "engine/physics/collider.h"
#include "engine/render/camera.h"
#include "engine/render/renderer.h"
#include "engine/render/texture.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/freeroam_events.h"

using namespace engine;

namespace game {

using Phase = FreeroamEventPhase;

static constexpr float kOverTruck = 4.5f, kMarker = 2.4f;              // metres
static constexpr float kBadge = 9, kOverMarker = 0.08f, kNearest = 4;  // kBadge: times the distance
static constexpr float kBeam = 24, kIconAt = 11, kIcon = 6, kJoin = 14;

EventOverheadIndicators::EventOverheadIndicators(FreeroamEvents& events)
    : events_(events), kit_(events, "FreeroamEventOverhead") {
    beam_ = &kit_.Beam({}, EventRole::Objective, kBeam);
    ring_ = &kit_.Ring({}, kJoin, EventRole::Objective);
    ring_->SetPulsing(true);
    iconPaint_ = &Material::Create(*Assets::Load<Shader>("Sprites/Default"));
    icon_ = &Assets::Instantiate("Primitives/Quad", &kit_.Root());
    if (Collider* const collider = icon_->Get<Collider>()) Destroy(collider);
    icon_->GetTransform().SetLocalScale(Vec3::One() * kIcon);
    icon_->Get<Renderer>()->SetSharedMaterial(iconPaint_.Get());
    icon_->Get<Renderer>()->SetCastShadows(Shadows::Off);
}

EventOverheadIndicators::~EventOverheadIndicators() { Destroy(iconPaint_.Get()); }

void EventOverheadIndicators::Frame(float seconds) {
    constexpr float kTextsEvery = 0.25f;
    untilTexts_ -= seconds;
    ShowMarkers();
    if (untilTexts_ <= 0) untilTexts_ = kTextsEvery;
    ShowBeacon();
    kit_.Update(seconds);
}

void EventOverheadIndicators::ShowMarkers() {
    const Phase phase = events_.Phase();
    const EventModeBase* const mode = events_.CurrentMode();
    for (auto& [who, marked] : markers_) marked.isWanted = false;
    const auto winner = phase == Phase::Results ? events_.TryGetEventWinner() : std::nullopt;
    if (mode && phase >= Phase::Countdown && phase <= Phase::Results)
        for (const int slot : events_.JoinedSlots(true)) {
            const EventParticipant one = *events_.TryGetParticipant(slot);
            // In the results, nobody is to be followed or caught any more.
            const bool hasWon = winner && winner->SameAs(one);
            const EventRole role = phase != Phase::Results ? mode->RoleOf(events_, one)
                                   : hasWon                ? EventRole::Leader
                                                           : EventRole::Neutral;
            const Transform* const truck = kit_.TruckOf(one);
            const auto word = [&] { return hasWon ? EventText("badge_first", "1ST") : mode->BadgeOf(events_, one); };
            if (role == EventRole::Neutral || role == EventRole::You || events_.IsLocal(one) || !truck) continue;
            auto& [marker, badge, isWanted] = markers_[{one.player, one.entity}];
            if (!marker) {
                marker = &kit_.Marker(truck->Position(), role, kMarker);
                badge = &kit_.Label(truck->Position(), "", role, kBadge);
                badge->StaySteady();
                badge->SetText(word());
            }
            marker->Follow(truck, Vec3::Up() * kOverTruck);
            marker->SetRole(role);
            const Camera* const camera = Camera::Main();
            const float away = camera ? Distance(camera->GetTransform().Position(), truck->Position()) : 0;
            badge->Follow(truck, Vec3::Up() * (kOverTruck + kOverMarker * std::max(away, kNearest)));
            if (untilTexts_ <= 0) badge->SetText(word());
            badge->SetRole(role);
            badge->SetVisible(!marker->IsCovered());
            isWanted = true;
        }
    std::erase_if(markers_, [&](const auto& known) {
        if (known.second.isWanted) return false;
        return known.second.marker->Destroy(), known.second.badge->Destroy(), true;
    });
}

// The beacon is only shown until the event begins. From then on its own visuals say where to go.
void EventOverheadIndicators::ShowBeacon() {
    static const Property _MainTex{"_MainTex"};
    const bool shown = events_.Phase() == Phase::Announce || events_.Phase() == Phase::Joining;
    beam_->SetVisible(shown);
    ring_->SetVisible(shown);
    icon_->SetActive(shown);
    if (!shown) return;
    const Vec3 place = events_.EventCenter();
    beam_->SetPosition(place);
    ring_->Set(place, kJoin);
    if (const int type = int(events_.EventType()); std::exchange(iconType_, type) != type) {
        const std::string name(FreeroamEventCatalog::MemberName(events_.EventType()));
        const Texture* const picture = Assets::Load<Texture>("UI/Icons/Events/" + name);
        iconPaint_->Set(_MainTex, picture);
    }
    const Camera* const camera = Camera::Main();
    icon_->GetTransform().SetPose(place + Vec3::Up() * kIconAt, camera ? camera->GetTransform().Rotation() : Quat());
}

}  // namespace game
