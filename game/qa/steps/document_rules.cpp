// What holds on each screen that is a document, whatever it is about.
#include <algorithm>
#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/tour.h"
#include "engine/net/session/session.h"
#include "engine/net/traffic.h"
#include "engine/scene/find.h"
#include "engine/ui/doc/basics.h"
#include "engine/ui/doc/scroll_view.h"
#include "engine/ui/doc/shown.h"
#include "game/framework/localization/language.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/qa/steps/lasting_rule.h"
#include "game/screens/levels/store_dialog.h"

using namespace engine;

namespace game {
namespace {

template <class Has> bool AnyOpenDialog(Has has) {
    return std::ranges::any_of(Find::All<UXMLDialog>(), [&](const UXMLDialog* dialog) {
        const auto root = dialog->Root();
        return root && dialog->IsWired() && !dialog->IsClosing() && dialog->State() == UXMLDialog::VisualState::Shown &&
               has(*root);
    });
}

// ---- For a moment only

bool WaitsForNothing() {
    const NetworkSession* const session = FusionUtility::Runner();
    const bool isJoining = session && !session->Connected();  // which can take as long as the host stays silent
    if (Traffic::IsUnderWay() || !ModeNow() || isJoining) return false;
    const std::array waiting{Language::GetTranslation({"LOADING..."}), Language::GetTranslation({"PLEASE WAIT..."})};
    return AnyOpenDialog([&](doc::Element& root) {
        bool found = false;
        doc::EachShown(root, [&](const doc::Element& element) {
            const auto* const label = dynamic_cast<const doc::Label*>(&element);
            found |= label && std::ranges::count(waiting, label->Get()) > 0 && doc::VisiblePart(*label).height > 0;
        });
        return found;
    });
}

// Stylesheets keep elements with these classes out of sight: until they slide in, until a star's turn comes, and while a photo is
// taken.
bool EntranceNeverBegins() {
    return AnyOpenDialog([](doc::Element& root) { return root.Find({}, "is-preparing") != nullptr; });
}
bool StaysHidden() {
    return AnyOpenDialog([](doc::Element& root) { return root.Find({}, "is-coming") || root.Find({}, "posing"); });
}

const LastingRule rules[] = {{&EntranceNeverBegins, "Something should have slid in, but can't be seen", 5},
                             {&StaysHidden, "A star or buttons should be there again, but can't be seen"},
                             {&WaitsForNothing, "The player is asked to wait, but nothing is on its way", 50}};

// ---- Never

std::string TextOf(const doc::Ptr<doc::Element>& row) {
    std::string all;
    for (const auto& text : row->FindAll<doc::Text>()) all += text->Get() + '\n';
    return all;
}

// Whoever fills a list again must clear it first. Otherwise, all of its rows stand there twice. A list of two may have equal ones:
// a player can keep both versions of something.
bool IsDoubled(doc::ScrollView& list) {
    const auto rows = list.Children();
    const std::size_t half = rows.size() / 2;
    if (half < 2 || rows.size() % 2) return false;
    std::vector<std::string> texts;
    std::ranges::transform(rows, std::back_inserter(texts), &TextOf);
    return !texts[0].empty() &&
           std::equal(texts.begin(), texts.begin() + std::ptrdiff_t(half), texts.begin() + std::ptrdiff_t(half));
}

// Whether more than one of its children has both classes
bool HasTwo(const doc::Element& parent, doc::Word kind, doc::Word marked) {
    return std::ranges::count_if(parent.Children(), [&](const auto& one) { return one->Has(kind) && one->Has(marked); }) > 1;
}

std::string ListsAreInOrder(std::string_view) {
    for (StoreDialog* const screen : Find::All<StoreDialog>()) {
        const auto root = screen->Root();
        if (!root || !screen->IsWired() || screen->IsClosing()) continue;
        for (const auto& list : root->FindAll<doc::ScrollView>())
            if (IsDoubled(*list)) return "All rows of the list \"" + list->Name() + "\" stand there twice";
        for (const auto& parent : root->FindAll()) {
            if (HasTwo(*parent, "tab", "chosen")) return "Two tabs of \"" + parent->Name() + "\" are chosen at once";
            if (HasTwo(*parent, "league-row", "chosen") || HasTwo(*parent, "is-user", "is-user"))
                return "The player stands in \"" + parent->Name() + "\" twice";
        }
    }
    return "";
}

const TourRule lists{&ListsAreInOrder};

}  // namespace
}  // namespace game
