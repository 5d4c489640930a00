// A match of each event, always played in the same way by six trucks that go where bots would. `matches/` tells who won, and what a
// player read and saw meanwhile, for how many seconds: whatever a slip in an event spoils, some line there is different.
#include <fmt/format.h>

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/core/random.h"
#include "engine/physics/collider.h"
#include "engine/render/lines.h"
#include "engine/scene/find.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/markup.h"
#include "engine/ui/sprite/label.h"
#include "game/framework/localization/document_texts.h"
#include "game/modes/roam/event_visuals.h"
#include "tests/game/roam/event_table.h"
#include "tests/game/roam/on_record.h"

using namespace engine;

namespace game {
namespace {

using Flag = FreeroamParticipantFlags;

// Seconds for which each thing was there, in the order in which they came.
class Seen {
public:
    void Add(std::string_view what, double seconds) {
        std::string plain;  // "IT 12ft" and "IT 9ft" are the same text, but "x2" and "x3" aren't
        for (const char letter : what)
            if (!std::isdigit(static_cast<unsigned char>(letter)) || plain.ends_with('x') || plain.ends_with('+'))
                plain += letter;
            else if (!plain.ends_with('#')) plain += '#';
        std::ranges::replace(plain, '\n', ' ');
        const auto known = std::ranges::find(all_, plain, &std::pair<std::string, double>::first);
        if (known == all_.end()) all_.emplace_back(plain, seconds);
        else known->second += seconds;
    }
    std::string Text(std::string_view title) const {
        std::string text = fmt::format("\n{}\n", title);
        for (const auto& [what, seconds] : all_)
            if (seconds > 0) text += fmt::format("{:7.1f}  {}\n", seconds, what);
        return text;
    }

private:
    std::vector<std::pair<std::string, double>> all_;
};

std::string ColourName(Colour colour) {
    for (const auto& [name, one] : {std::pair{"yellow", EventPalette::kHazardYellow},
                                    {"red", EventPalette::kKrbRed},
                                    {"orange", EventPalette::kBurntOrange},
                                    {"grey", EventPalette::kSteelGrey},
                                    {"green", EventPalette::kOlive},
                                    {"blue", EventPalette::kNavy}})
        if (Near(colour.r, one.r) && Near(colour.g, one.g)) return name;
    return "coloured";
}

class MatchTest : public EventTable, public testing::WithParamInterface<FreeroamEventType> {
protected:
    static constexpr int kPlayers = 6, kHumans = 3, kSample = 8;  // kSample: ticks
    static constexpr const char* kNames[] = {"Ann", "Ben", "Cat", "Dan", "Eve", "Fox"};

    std::string Play() {
        mode_ = FreeroamEventCatalog::Create(GetParam());
        auto& ground = SceneObject::Create("Ground").Add<BoxCollider>();
        ground.SetCentre({0, -1, 0}), ground.SetSize({1000, 2, 1000});
        Frame();
        for (int slot = 0; slot < kPlayers; slot++) Join({}, slot >= kHumans);
        local = 0;
        Random::Shared().Seed(7);
        mode_->Setup(*this);
        Frame();
        std::string report = LineUp();
        OpenPanel();
        visuals_ = mode_->MakeVisuals();
        if (visuals_) visuals_->Begin(*this, "Match");

        Enter(FreeroamEventPhase::Countdown, 3);
        while (tick < phaseEnd) Step(false);
        Enter(FreeroamEventPhase::Active, mode_->ActiveSeconds());
        mode_->OnActiveStart(*this);
        bool over = false;
        while (!over) Step(true), over = tick > phaseEnd || mode_->IsComplete(*this);
        report += fmt::format("over after {:.1f} s\n\n", PhaseElapsedSeconds());
        Enter(FreeroamEventPhase::Results, 5);
        report += Results();
        const Seen atWork = std::exchange(world_, {});
        while (tick < phaseEnd) Step(false);
        mode_->Cleanup(*this);
        EXPECT_EQ(ObjectiveCount(), 0);
        for (int slot = 0; slot < kPlayers; slot++)
            report += fmt::format("{} ends {:.0f} m high\n", kNames[slot], trucks[slot].position.y);
        return report + read_.Text("Players read") + panel_.Text("Ann's panel") + atWork.Text("In the world") +
               world_.Text("After the end") + happened_.Text("Told to all, so many times");
    }

    Vec3 PickRandomGroundPoint(float radius) const override {
        const Vec2 by = Random::Shared().InCircle() * radius;
        return anchor + Vec3{by.x, 0, by.y};
    }
    std::string GetParticipantName(const EventParticipant& one) const override {
        return kNames[EventModeBase::SlotOf(*this, one)];
    }
    // Trucks in disguise need more than a stand-in has.
    NetworkTruck* TryGetParticipantTruck(const EventParticipant& one) const override {
        const int slot = EventModeBase::SlotOf(*this, one);
        return slot < 0 || GetParam() == FreeroamEventType::PropHunt ? nullptr : drivers_[std::size_t(slot)].truck.Get();
    }
    void SendModeAction(uint8_t action, int argument) override {
        mode_->OnParticipantAction(*this, local, action, argument);
    }
    void BroadcastModeFx(uint8_t code, Vec3 at, int a, int b) override {
        happened_.Add(std::string(1, char('A' + code)), 1);
        if (visuals_) visuals_->OnModeFx(code, at, a, b);
    }

private:
    struct Driver {
        Ref<NetworkTruck> truck;
        float rises = 0;                        // m/s
        int jumps = 0, landed = 0, before = 0;  // a tick; the points before the combo
    };

    void Enter(FreeroamEventPhase next, double seconds) { phase = next, phaseStart = tick, phaseEnd = In(seconds); }

    std::string LineUp() {
        std::string text;
        for (int slot = 0; slot < kPlayers; slot++) {
            const Vec3 place = mode_->GetStartPosition(*this, slot, kPlayers);
            const Quat heading = mode_->GetStartRotation(*this, slot, kPlayers);
            trucks[slot].position = place, trucks[slot].rotation = heading;
            drivers_[std::size_t(slot)].before = trucks[slot].tricks.total =
                500 * slot;  // from driving about before the event
            drivers_[std::size_t(slot)].truck = &SceneObject::Create("Truck").Add<NetworkTruck>();
            const Vec3 to = EventModeBase::Flat(anchor - place);
            text += fmt::format("{} starts {:.0f} m from the middle, {:.0f} degrees off\n", kNames[slot], Length(to),
                                Length(to) > 0.1f ? Angle(heading * Vec3::Forward(), to) : 0);
        }
        return text;
    }

    void OpenPanel() {
        const std::string name(FreeroamEventCatalog::MemberName(GetParam()));
        const auto root = Assets::Load<doc::Markup>("UI/FreeroamEvents/" + name + "Widget")->Clone();
        LocalizeTree(*root);
        widget_ = std::make_unique<EventWidget>(root);
        mode_->BindWidget(*widget_, *this);
    }

    void Step(bool plays) {
        constexpr int kActs = 48;     // ticks
        Random::Shared().Seed(tick);  // so that a change there doesn't change all that comes
        if (plays) {
            for (int slot = 0; slot < kPlayers; slot++) Drive(slot);
            Collide();
            mode_->Tick(*this);
            if (tick % kActs == 0) Act();
        }
        for (auto& [slot, truck] : trucks)
            drivers_[std::size_t(slot)].truck->GetTransform().SetPose(truck.position, truck.rotation);
        if (visuals_) visuals_->Frame(float(TickSeconds()));
        Frame();
        if (tick % kSample == 0) Look();
        tick++;
    }

    // Everybody presses what there is to press.
    void Act() {
        for (const auto& button : widget_->Root().FindAll<doc::Button>())
            if (IsShown(*button) && !button->Has("dimmed")) button->clicked.Raise();
        for (int slot = 1; slot < kHumans; slot++)
            if (!At(slot).Has(Flag::Eliminated)) mode_->OnParticipantAction(*this, slot, uint8_t(1 + tick / 48 % 2), 0);
    }

    void Drive(int slot) {
        constexpr float kGains = 9, kGravity = 20, kStands = 1;  // m/s2; metres above the ground
        const float seconds = float(TickSeconds());
        Driver& driver = drivers_[std::size_t(slot)];
        EventTruck& truck = trucks[slot];
        const BotTarget target = mode_->GetBotTarget(*this, At(slot));
        const Vec3 way = EventModeBase::Flat(target.point - truck.position);
        const bool isThere = Length(way) < (target.stops ? target.within : 0.5f);
        const float fastest = std::min(target.fastest, target.speed * (15 + float(slot)));
        Vec3 moves = EventModeBase::Flat(truck.velocity);
        const Vec3 change = (isThere ? Vec3() : Normalise(way) * fastest) - moves;
        moves += Length(change) > kGains * seconds ? Normalise(change) * kGains * seconds : change;

        const auto ground = Ground::Below(truck.position, 2, 200);
        const float floor = ground ? ground->point.y + kStands : kStands;
        const bool stands = truck.position.y <= floor && driver.rises <= 0;
        if (stands) truck.position.y = floor, driver.rises = 0;
        else driver.rises -= kGravity * seconds;
        Trick(slot, stands);
        truck.velocity = moves + Vec3::Up() * driver.rises;
        truck.position += truck.velocity * seconds;
        if (Length(moves) > 1) truck.rotation = Quat::Look(moves);
    }

    // Jumps now and then, with a combo in the air, and loses every fourth.
    void Trick(int slot, bool stands) {
        constexpr int kFourth = 4;
        Driver& driver = drivers_[std::size_t(slot)];
        auto& tricks = trucks[slot].tricks;
        if (!stands) {
            driver.landed = tick;
            tricks.currentMultiplier = uint8_t(1 + driver.jumps % 3);
            tricks.total += 12 + slot;
        } else if (tricks.currentMultiplier && Since(driver.landed) > 0.5f) {
            if (driver.jumps % kFourth == 0) tricks.total = driver.before;
            tricks.bestComboScore = std::max(tricks.bestComboScore, tricks.total - driver.before);
            tricks.currentMultiplier = 0;
        } else if (!tricks.currentMultiplier && Since(driver.landed) > 4 + float(slot)) {
            driver.before = tricks.total;
            driver.rises = 9 + 1.5f * float((slot + driver.jumps++) % kPlayers);
        }
    }

    void Collide() {
        constexpr float kTouch = 3.5f;
        for (int a = 0; a < kPlayers; a++)
            for (int b = 0; b < a; b++) {
                const Vec3 way = trucks[a].position - trucks[b].position;
                if (Length(way) >= kTouch || Length(EventModeBase::Flat(way)) < 0.01f) continue;
                const Vec3 apart = Normalise(EventModeBase::Flat(way)) * ((kTouch - Length(way)) / 2);
                trucks[a].position += apart, trucks[b].position -= apart;
                std::swap(trucks[a].velocity, trucks[b].velocity);
            }
    }

    std::string Results() {
        std::array places{0, 1, 2, 3, 4, 5};
        std::ranges::sort(places, std::greater(), [&](int slot) { return std::pair(At(slot).standing, -slot); });
        std::string text;
        for (const int slot : places)
            text += fmt::format("{}: {} ({}), {}\n", kNames[slot], mode_->FormatRowValue(At(slot)), At(slot).standing,
                                mode_->ResultText(At(slot)));
        return text;
    }

    // ---- What a player sees now

    static bool IsShown(const doc::Element& element) {
        static const doc::Word kHidden = "hidden";
        return !element.Has(kHidden) && (!element.Parent() || IsShown(*element.Parent()));
    }
    static std::string RoleOf(const doc::Element& element) {
        std::string role;
        for (const doc::Word cls : element.Classes())
            if (cls.Text().starts_with("role--")) role += " [" + cls.Text().substr(6) + "]";
        return role.empty() && element.Parent() ? RoleOf(*element.Parent()) : role;
    }

    void Look() {
        const double seconds = kSample * TickSeconds();
        for (int slot = 0; slot < kHumans; slot++) {
            read_.Add(mode_->StatusText(*this, At(slot)), seconds);
            if (mode_->HasNavObjective() && mode_->NavPoint(*this, At(slot)))
                read_.Add("Compass: " + mode_->NavLabel(*this, At(slot)), seconds);
        }
        for (int slot = 0; slot < kPlayers; slot++)
            if (const EventRole role = mode_->RoleOf(*this, At(slot)); role != EventRole::Neutral)
                read_.Add(fmt::format("Over {}: {} [{}]", kNames[slot], mode_->BadgeOf(*this, At(slot)),
                                      EventPalette::UssClass(role).substr(6)),
                          seconds);
        mode_->UpdateWidget(*widget_, *this, &At(local));
        for (const auto& element : widget_->Root().FindAll()) {
            if (!IsShown(*element)) continue;
            if (const auto text = std::dynamic_pointer_cast<doc::Text>(element); text && !text->Get().empty())
                panel_.Add(text->Get() + RoleOf(*text), seconds);
            for (const doc::Word cls : element->Classes())
                if (cls.Text().contains("--") && !cls.Text().starts_with("role--") && !element->Name().empty())
                    panel_.Add(element->Name() + ": " + cls.Text(), seconds);
            if (const auto width = element->Inline().Width(); width.keyword == doc::Keyword::Value && width.value.percent)
                panel_.Add(element->Name() + " filled", seconds * width.value.value / 100);
        }
        const SceneObject* const root = Find::ByName("Match");
        for (const Transform* const part : root ? root->GetTransform().Children() : std::span<Transform* const>())
            if (part->GetObject().ActiveInHierarchy()) world_.Add(Describe(part->GetObject()), seconds);
        for (int i = 0; i < ObjectiveCount(); i++)
            for (const Transform* const part : TryGetObjective(i)->GetTransform().Children())
                if (part->GetObject().ActiveInHierarchy()) world_.Add(part->GetObject().Name(), seconds);
    }

    static std::string Describe(const SceneObject& part) {
        if (const auto* const label = part.Get<ui::sprite::Label>(Where::Below))
            return label->Text() + " " + ColourName(label->Style().colour);
        const auto* const line = part.Get<LineRenderer>(Where::Below);
        if (!line || line->look.colours.colours.empty() || line->Points().empty()) return part.Name();
        const std::string name = part.Name() + " " + ColourName(line->look.colours.colours[0].colour);
        if (part.Name() != "EventRing") return name;
        constexpr float kStep = 5;  // metres: each makes the sign for a ring longer
        const float radius = EventModeBase::DistXZ(line->Points()[0], part.GetTransform().Position());
        return name + " (" + std::string(std::size_t(radius / kStep), '-') + ")";
    }

    std::unique_ptr<EventModeBase> mode_;
    std::unique_ptr<EventModeVisuals> visuals_;
    std::unique_ptr<EventWidget> widget_;
    std::array<Driver, kParticipants> drivers_;
    Seen read_, panel_, world_, happened_;
};

TEST_P(MatchTest, GoesAsItDid) { ExpectAsOnRecord(FreeroamEventCatalog::MemberName(GetParam()), Play()); }

INSTANTIATE_TEST_SUITE_P(Events, MatchTest, testing::ValuesIn(FreeroamEventCatalog::Implemented()),
                         [](const auto& info) { return std::string(FreeroamEventCatalog::MemberName(info.param)); });

}  // namespace
}  // namespace game
