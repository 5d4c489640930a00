#include "game/screens/roam/compass.h"

#include <algorithm>
#include <cmath>

#include "engine/assets/assets.h"
#include "engine/render/texture.h"

using namespace engine;

namespace game {

static constexpr float kHalfRange = 90;         // degrees to each side
static constexpr float kNear = 25, kFar = 300;  // metres: nearer markers are largest, and farther ones smallest
static constexpr float kSmallest = 0.65f, kLargest = 1.5f;
static constexpr float kNameRoom = 62, kSignRoom = 16, kGap = 8, kAtIt = 12, kMargin = 13;

static constexpr std::pair<const char*, Vec3> kCompassLetters[] = {{"compass-card-n", {0, 0, 1}},
                                                                   {"compass-card-e", {1, 0, 0}},
                                                                   {"compass-card-s", {0, 0, -1}},
                                                                   {"compass-card-w", {-1, 0, 0}}};

static Vec3 Flat(Vec3 v) { return {v.x, 0, v.z}; }
static float ScaleAt(float distance) { return Lerp(kSmallest, kLargest, (distance - kFar) / (kNear - kFar)); }

// Positive: to the right.
static float Bearing(Vec3 heading, Vec3 to) {
    const float angle = Angle(heading, to);
    return Cross(heading, to).y < 0 ? -angle : angle;
}

MultiplayerCompass::MultiplayerCompass(doc::Ptr<doc::Element> strip) : strip_(std::move(strip)) {
    caption_ = strip_->Parent()->Find("compass-objective-caption");
    beacon_ = strip_->AddNew();
    beacon_->SetClasses("compass-beacon hidden");
    chevron_ = strip_->AddNew<doc::Label>();
    chevron_->SetClasses("compass-objective hidden");
}

void MultiplayerCompass::Hide() {
    strip_->Class("hidden", true);
    caption_->Class("hidden", true);
}

float MultiplayerCompass::Along(Vec3 offset) const {
    return strip_->ContentRect().width / 2 * (1 + Bearing(heading_, offset) / kHalfRange);
}

void MultiplayerCompass::Place(doc::Element& mark, Vec3 offset, float scale) {
    const bool shown = std::abs(Bearing(heading_, offset)) <= kHalfRange && Length(offset) > 0.1f;
    mark.Class("hidden", !shown);
    if (shown) mark.Inline().Left(Along(offset)).Scale(Vec2{scale, scale});
}

void MultiplayerCompass::Show(const CompassView& view) {
    heading_ = Normalise(Flat(view.heading));
    strip_->Class("hidden", false);
    for (const auto& [name, way] : kCompassLetters) Place(*strip_->Find(name), way, 1);
    ShowEvent(view);
    ShowObjective(view);
    ShowDrivers(view);
}

void MultiplayerCompass::ShowEvent(const CompassView& view) {
    eventAt_.reset();
    beacon_->Class("hidden", !view.event);
    if (!view.event) return;
    if (std::exchange(kind_, view.eventKind) != view.eventKind)
        beacon_->Inline().BackgroundImage(doc::Picture(Assets::Load<Texture>("UI/Icons/Events/" + kind_)));
    const Vec3 offset = Flat(*view.event - view.origin);
    Place(*beacon_, offset, ScaleAt(Length(offset)));
    if (!beacon_->Has("hidden")) eventAt_ = Along(offset);
}

void MultiplayerCompass::ShowDrivers(const CompassView& view) {
    placed_.clear();
    for (const auto& driver : view.drivers) {
        Mark& mark = drivers_[driver.id];
        if (!mark.all) {
            mark.all = strip_->AddNew();
            mark.all->Class("compass-entry");
            mark.name = mark.all->AddNew<doc::Label>();
            mark.name->SetMarkup(false);
            mark.all->AddNew()->Class("compass-entry-dot");
        }
        if (mark.name->Get() != driver.name) mark.name->Set(driver.name);
        const Vec3 offset = Flat(driver.position - view.origin);
        const float distance = Length(offset);
        Place(*mark.all, offset, ScaleAt(distance));
        if (!mark.all->Has("hidden")) placed_.push_back({mark.name.get(), Along(offset), distance});
    }
    HideCoveredNames();
    HideCoveredLetters();
    std::erase_if(drivers_, [&](const auto& known) {
        const bool gone = std::ranges::count(view.drivers, known.first, &CompassView::Driver::id) == 0;
        if (gone) known.second.all->Remove();
        return gone;
    });
}

// Whether something as wide as twice `half` would lie on the sign of the event, or on the one that shows where to go.
bool MultiplayerCompass::CoversSign(float x, float half) const {
    const auto meets = [&](std::optional<float> sign) { return sign && std::abs(*sign - x) < half + kSignRoom; };
    return meets(eventAt_) || meets(objectiveAt_);
}

// Where names would overlap, only the nearest one shows, and none lies on a sign. At the ends of the strip,
// names move inwards from their dots.
void MultiplayerCompass::HideCoveredNames() {
    const float width = strip_->ContentRect().width;
    std::ranges::sort(placed_, {}, &Placed::distance);
    for (std::size_t i = 0; i < placed_.size(); i++) {
        Placed& own = placed_[i];
        const float scale = ScaleAt(own.distance), dot = own.x;
        own.half = own.name->Layout().width * scale / 2;
        own.x = std::clamp(dot, own.half, std::max(own.half, width - own.half));
        own.name->Inline().Left((own.x - dot) / scale);
        const bool covered = std::any_of(placed_.begin(), placed_.begin() + std::ptrdiff_t(i), [&](const Placed& nearer) {
            const float room = std::max(kNameRoom, own.half + nearer.half + kGap);
            return std::abs(nearer.x - own.x) < room && !nearer.name->Has("covered");
        });
        own.name->Class("covered", covered || CoversSign(own.x, own.half));
    }
}

void MultiplayerCompass::HideCoveredLetters() {
    constexpr float kLetter = 10;  // half the width of a letter, and a gap
    for (const auto& [card, way] : kCompassLetters) {
        const float x = Along(way);
        const bool covered = std::ranges::any_of(placed_, [&](const Placed& name) {
            return std::abs(name.x - x) < name.half + kLetter && !name.name->Has("covered");
        });
        if (covered || CoversSign(x, kLetter)) strip_->Find(card)->Class("hidden", true);
    }
}

void MultiplayerCompass::ShowObjective(const CompassView& view) {
    const Vec3 offset = view.objective ? Flat(*view.objective - view.origin) : Vec3();
    const float distance = Length(offset);
    caption_->Class("hidden", !view.objective || view.caption.empty());
    caption_->Class("compass-objective-caption--warn", view.warns);
    if (const auto text = std::dynamic_pointer_cast<doc::Text>(caption_); text && text->Get() != view.caption)
        text->Set(view.caption);
    chevron_->Class("hidden", !view.objective || distance < kAtIt);
    chevron_->Class("compass-objective--warn", view.warns);
    objectiveAt_.reset();
    if (!view.objective || distance < kAtIt) return;
    const float angle = Bearing(heading_, offset), width = strip_->ContentRect().width;
    const char* const sign = angle > kHalfRange ? "▶" : angle < -kHalfRange ? "◀" : "▲";
    auto& label = static_cast<doc::Label&>(*chevron_);
    if (label.Get() != sign) label.Set(sign);
    const float x = width / 2 + width / 2 * std::clamp(angle / kHalfRange, -1.f, 1.f);
    const float scale = 1.1f * ScaleAt(distance);
    objectiveAt_ = std::clamp(x, kMargin, std::max(kMargin, width - kMargin));
    label.Inline().Left(*objectiveAt_).Scale(Vec2{scale, scale});
}

}  // namespace game
