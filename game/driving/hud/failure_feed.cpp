#include "game/driving/hud/failure_feed.h"

#include <fmt/format.h>
#include <algorithm>
#include <vector>

#include "engine/assets/assets.h"
#include "engine/ui/doc/basics.h"
#include "engine/ui/doc/markup.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"
#include "game/shell/pause_menu.h"

using namespace engine;
namespace doc = engine::ui::doc;

namespace game::TruckFailureFeed {
namespace {

constexpr const char *kFeedDocument = "UI/TruckFailureFeed", *kRowDocument = "UI/TruckFailureFeedRow";
constexpr std::size_t kMostRows = 2;
constexpr int kShownMs = 5500, kGraveShownMs = 8000;

enum class Place { None, Corner, Axle, Rod };  // what the number of a failure's point stands for
constexpr int kNeverGrave = 99;

struct Wording {
    const char* key;  // with "FAILURE_" before it and the stage behind it
    Place place;
    std::array<const char*, 4> stages;  // the last text also stands for all higher stages
    int graveFrom = kNeverGrave;        // from this stage on, it is shown for longer
};
constexpr Wording kWordings[kFailureKinds] = {
    {"WHEEL", Place::Corner, {"{0} wheel loose", "{0} wheel off"}, 1},
    {"SUSPENSION", Place::Corner, {"{0} susp hit", "{0} susp down", "{0} mount sheared"}},
    {"LINKROD", Place::Rod, {"{0} arm bent", "{0} arm broken", "{0} arm torn off", "{0} wheel ripped"}},
    {"LOCKEDWHEEL", Place::Corner, {"{0} steer hit", "{0} steer jammed", "{0} wheel locked"}},
    {"ENGINE", Place::None, {"Engine hot", "Engine blown", "Engine fire"}, 1},
    {"DRIVESHAFT", Place::Axle, {"{0} shaft hit", "{0} no power"}},
    {"TIREOFF", Place::Corner, {"{0} tyre tearing", "{0} tyre off", "{0} on rim"}, 1},
    {"TIREDEFLATE", Place::Corner, {"{0} tyre soft", "{0} blowout"}},
    {"AXLEOFF", Place::Axle, {"{0} axle off"}, 0},
    {"OILLEAK", Place::None, {"Oil leak", "Oil critical"}},
    {"AXLEBEND", Place::Corner, {"{0} axle bent"}},
    {"DIFFERENTIAL", Place::Corner, {"{0} diff blown"}},
    {"BRAKEFADE", Place::Corner, {"{0} brake hot", "{0} brake gone"}},
    {"STEERINGRACK", Place::None, {"Rack bent", "Rack damaged"}},
    {"CHASSISTWIST", Place::None, {"Chassis twist"}},
};

struct News {
    TruckFailureId id;
    int point, stage;
    bool operator==(const News&) const = default;
};

struct Feed {
    doc::Ptr<doc::Element> element;
    Subscription pause;
    std::vector<News> seen = {};
};
std::weak_ptr<Feed> _instance;  // weak, since the screen that it is mounted on holds it
std::vector<News> _unmounted;

std::string Loc(const std::string& key, std::string_view fallback) {
    const std::string text = Language::GetRawTranslation(key);
    return text.empty() || text == key ? std::string(fallback) : text;
}

std::string NameOf(Place place, int point) {
    if (place == Place::Axle) return point == 0 ? Loc("FAILURE_AXLE_FRONT", "Front") : Loc("FAILURE_AXLE_REAR", "Rear");
    if (place == Place::Rod && point >= 4) point = (point - 4) / 2;
    const std::string corner = std::array{"FL", "FR", "RL", "RR"}[std::size_t(std::clamp(point, 0, 3))];
    return Loc("FAILURE_CORNER_" + corner, corner);
}

void FadeOut(doc::Element& row) {
    row.On<doc::TransitionEnd>([&row](doc::TransitionEnd& end) {
        if (std::ranges::count(end.properties, doc::Word("opacity"))) row.Remove();
    });
    row.Class("fade-out");
}

void AddRow(doc::Element& feed, const News& news) {
    std::string text = Describe(news.id, news.point, news.stage);
    const auto* markup = Assets::Load<doc::Markup>(kRowDocument);
    if (text.empty() || !markup) return;
    for (char& letter : text)
        if (letter >= 'a' && letter <= 'z') letter = char(letter - 'a' + 'A');

    doc::Element& row = *markup->CloneInto(feed);
    row.Class(fmt::format("sev-{}", std::min(news.stage, 2)));
    if (const auto label = row.Find<doc::Label>("failure-text")) label->Set(text);
    while (feed.Children().size() > kMostRows) feed.Children().front()->Remove();
    row.After(1, [&row] { row.Class("enter", false); });
    row.After(news.stage >= kWordings[int(news.id)].graveFrom ? kGraveShownMs : kShownMs, [&row] { FadeOut(row); });
}

void Enqueue(const News& news) {
    const auto feed = _instance.lock();
    std::vector<News>& known = feed ? feed->seen : _unmounted;
    if (std::ranges::count(known, news)) return;
    known.push_back(news);
    if (feed) AddRow(*feed->element, news);
}

}  // namespace

std::string Describe(TruckFailureId id, int point, int stage) {
    if (int(id) >= kFailureKinds) return {};
    const Wording& wording = kWordings[int(id)];
    auto told = std::size_t(std::clamp(stage, 0, 3));
    while (!wording.stages[told]) told--;
    const std::string phrase = Loc(fmt::format("FAILURE_{}_{}", wording.key, told), wording.stages[told]);
    if (wording.place == Place::None) return phrase;
    return CompositeFormat(phrase, std::array{Value(NameOf(wording.place, point))});
}

void Report(TruckFailureId id, int point, int stage) { Enqueue({id, std::clamp(point, 0, 4095), std::clamp(stage, 0, 15)}); }

void NotifyRepaired() {
    _unmounted.clear();
    if (const auto feed = _instance.lock()) {
        feed->seen.clear();
        feed->element->Clear();
    }
}

void Prewarm() { Assets::Load<doc::Markup>(kRowDocument); }

std::function<void()> Mount(doc::Element& host) {
    const auto* markup = Assets::Load<doc::Markup>(kFeedDocument);
    const auto element = markup ? markup->CloneInto(host)->Find("failure-feed") : nullptr;
    if (!element) return [] {};

    element->Class("paused", UIPause::IsPaused());
    auto feed =
        std::make_shared<Feed>(element, UIPause::onPause.Add([element](bool paused) { element->Class("paused", paused); }));
    _instance = feed;
    for (const News& news : std::exchange(_unmounted, {})) Enqueue(news);
    return [feed] {
        if (_instance.lock() == feed) _instance.reset();
        feed->pause.End();
        feed->element->Remove();
    };
}

}  // namespace game::TruckFailureFeed
