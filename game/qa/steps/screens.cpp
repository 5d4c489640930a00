// For tours that try a whole screen:
//     press each                      each button that can be seen, once, with a picture; Escape leads back
//     press each but exit "BUY NOW"   leaves out these buttons, which the tour presses by itself
//     press each in inspector         only what lies under that element. A "but" may follow
//     reach "NEW LEAGUE"              by the cross of a controller alone, the button of this name or text, also in capitals
//     choose "NEW LEAGUE"             presses it with what the tour is played with: "// devices mouse keys pad"
//     list pressables                 into the log, with the texts that have no room, or lie on others
//     expect texts apart but compass  no text of a document covers another one, except in the element "compass"
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <map>
#include <set>

#include "engine/core/log.h"
#include "engine/core/tour.h"
#include "engine/scene/find.h"
#include "engine/ui/doc/basics.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/event_system.h"
#include "engine/ui/survey.h"
#include "engine/ui/wordings.h"
#include "game/framework/util/words.h"

using namespace engine;

namespace game {
namespace doc = engine::ui::doc;
namespace {

using Words = std::vector<std::string>;

Task<> Step(const char* name, std::string word) { return TourStep::Find(name)->run({std::move(word)}); }

using Buttons = std::vector<ui::Pressable>;

bool Has(const Buttons& all, const std::string& name) {
    return std::ranges::find(all, name, &ui::Pressable::name) != all.end();
}

// The file's name. Of names in other scripts, only the number is left.
std::string FileFor(int number, const std::string& name) {
    std::string file = std::to_string(number) + "_";
    for (const unsigned char c : name.substr(0, 30))
        if (c < 128) file += std::isalnum(c) || c == '-' ? char(c) : '_';
    return file + ".jpg";  // JPEG takes a quarter of the time that PNG does
}

void LogCutTexts(std::set<std::string>& known) {
    for (std::string& text : ui::FindCutTexts())
        if (known.insert(text).second) Log::Info("[screen] no room for: " + text);
}

// Goes back from what a button has opened, until its screen is there again. Nothing if only this button has gone.
Task<std::optional<ui::Pressable>> ComeBack(std::string name, Buttons begin) {
    for (int tries = 0; tries < 8; tries++) {
        const Buttons now = ui::FindPressables();
        if (const auto found = std::ranges::find(now, name, &ui::Pressable::name); found != now.end()) co_return *found;
        if (2 * std::ranges::count_if(begin, [&](const auto& one) { return Has(now, one.name); }) > std::ssize(begin))
            co_return std::nullopt;
        co_await Step("keys", "Escape");
        co_await RealSeconds(0.5);
    }
    throw Error("No way leads back to " + name);
}

Task<> PressEach(Words words) {
    const std::string above = words.size() > 1 && words[0] == "in" ? "/" + words[1] + "/" : "/";
    if (above != "/") words.erase(words.begin(), words.begin() + 2);
    if (!words.empty() && words[0] != "but") throw ArgumentError("Say nothing, or: in NAME, but NAMES");
    Buttons begin = ui::FindPressables();
    std::erase_if(begin, [&](const ui::Pressable& button) { return !button.path.contains(above); });
    if (begin.empty()) throw Error("There is nothing to press");
    std::set<std::string> pressed(words.begin(), words.end()), cut;
    LogCutTexts(cut);
    for (const ui::Pressable& button : begin) {
        if (!pressed.insert(button.name).second) continue;
        const std::optional<ui::Pressable> found = co_await ComeBack(button.name, begin);
        if (!found) continue;
        const Vec2 place = found->place;
        const std::string before = ui::DescribeScreen();
        Log::Info("[screen] " + button.name);
        co_await TourStep::Find("click")->run({std::to_string(place.x), std::to_string(place.y)});
        co_await RealSeconds(0.7);
        LogCutTexts(cut);
        static int pictures = 0;
        if (ui::DescribeScreen() != before) co_await Step("picture", FileFor(++pictures, button.name));
        else Log::Info("[screen] nothing changed after " + button.name);
    }
    co_await ComeBack(begin[0].name, begin);
}

// Whether the element has this name, is a field of this name, or has this text on it.
bool IsCalled(const doc::Ptr<doc::Element>& element, const std::string& name) {
    const doc::Element* const field = element->Parent();
    if (element->Name() == name || (field && field->Name() == name)) return true;
    auto wordings = ui::wordings ? ui::wordings(name, true) : std::vector<std::string>();
    wordings.push_back(name);
    return std::ranges::any_of(element->FindAll<doc::Text>(), [&](const auto& text) {
        return std::ranges::any_of(wordings, [&](const auto& one) { return InCapitals(one) == InCapitals(text->Get()); });
    });
}

doc::Element* Focused() {
    const doc::Document* top = nullptr;
    doc::Element* found = nullptr;
    for (doc::Document* document : Find::All<doc::Document>()) {
        const auto root = document->Root();
        doc::Element* const focused = root && root->OnPanel() ? root->OnPanel()->Focused() : nullptr;
        if (!focused || !focused->IsUnder(*root) || (top && top->settings->order > document->settings->order)) continue;
        top = document, found = focused;
    }
    return found;
}

// How a device moves the focus, and presses a button.
struct Device {
    std::string_view name;
    const char* step;
    std::array<const char*, 4> ways;  // the keys for down, right, up and left
    const char *press, *next;         // `next` is the key for the next control; nullptr if it has none
};
constexpr Device kDevices[] = {
    {"pad", "pad", {"PadDown", "PadRight", "PadUp", "PadLeft"}, "PadA", nullptr},
    {"keys", "keys", {"DownArrow", "RightArrow", "UpArrow", "LeftArrow"}, "Return", "Tab"},
};

// Steps towards the button. The more often a way was tried from the same place, the less it counts. Where arrows move a
// caret, Tab leads on.
Task<> ReachWith(const Device* device, std::string name) {
    constexpr Vec2 kTowards[] = {{0, 1}, {1, 0}, {0, -1}, {-1, 0}};
    constexpr int kMostSteps = 100, kTriedCounts = 200;  // panel units
    std::map<std::pair<const doc::Element*, std::size_t>, int> tried;
    const doc::Element* before = nullptr;
    for (int steps = 0; steps < kMostSteps; steps++) {
        doc::Element* const now = Focused();
        if (now && IsCalled(now->shared_from_this(), name)) co_return;
        std::size_t best = 0;
        float nearest = kInfinity;
        if (now) {
            doc::Element* root = now;
            while (root->Parent()) root = root->Parent();
            Vec2 goal = now->World().Centre();
            for (const auto& element : root->FindAll())
                if (element->focusable && IsCalled(element, name)) goal = element->World().Centre();
            for (std::size_t way = 0; way < std::size(kTowards); way++) {
                const Vec2 left = goal - now->World().Centre() - kTowards[way] * 50;
                const float length = std::hypot(left.x, left.y) + float(kTriedCounts * tried[{now, way}]);
                if (length < nearest) nearest = length, best = way;
            }
            tried[{now, best}]++;
        }
        const bool isStuck = now && std::exchange(before, now) == now && device->next;
        co_await Step(device->step, isStuck ? device->next : device->ways[best]);
        co_await RealSeconds(0.05);
    }
    throw Error("No way leads to " + name);
}

Task<> Reach(Words words) { co_await ReachWith(&kDevices[0], words.at(0)); }

Task<> Choose(Words words) {
    const char* const wanted = std::getenv("GRAVELMAW_TOUR_DEVICE");
    const auto device = std::ranges::find(kDevices, std::string_view(wanted ? wanted : "mouse"), &Device::name);
    if (device == std::end(kDevices)) co_return co_await Step("click", words.at(0));
    co_await ReachWith(&*device, words.at(0));
    if (!ui::EventSystem::IsEditingText()) co_await Step(device->step, device->press);
}

Task<> ListPressables(Words) {
    for (const ui::Pressable& button : ui::FindPressables())
        Log::Info("[screen] " + button.name + " at " + std::to_string(int(button.place.x)) + " " +
                  std::to_string(int(button.place.y)));
    std::set<std::string> cut;
    LogCutTexts(cut);
    for (const std::string& one : ui::FindCoveredTexts()) Log::Info("[screen] covered: \"" + one + "\"");
    co_return;
}

Task<> ExpectNoneCovered(Words words) {
    const std::vector<std::string> covered = ui::FindCoveredTexts(words.size() == 2 && words[0] == "but" ? words[1] : "");
    if (!covered.empty()) throw Error("There is \"" + covered[0] + "\"");
    co_return;
}

const TourStep pressEach{"press each", &PressEach}, reach{"reach", &Reach}, choose{"choose", &Choose},
    list{"list pressables", &ListPressables}, covered{"expect texts apart", &ExpectNoneCovered};

}  // namespace
}  // namespace game
