// Whether a player ever reads a word that others have brought along, wherever it may turn up:
//     watch for "Callme"     from now on, this game looks for it on the screen and on all signs of the scene, ten times a second
//     expect unread          it was never there
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/core/wait.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "engine/ui/sprite/label.h"
#include "engine/ui/survey.h"
#include "game/framework/scene/hierarchy.h"

using namespace engine;

namespace game {
namespace {

std::string found;  // where and when the word was found

std::string PlaceOf(const std::string& word) {
    if (ui::IsShown(word)) return "on the screen";
    for (const ui::sprite::Label* label : Find::All<ui::sprite::Label>())
        if (label->Text().contains(word)) return "on " + GetHierarchyPath(label->GetTransform());
    return "";
}

Task<> Watch(std::string word) {
    for (; found.empty(); co_await RealSeconds(0.1))
        if (const std::string place = PlaceOf(word); !place.empty())
            found = fmt::format("\"{}\" was {} at {:.1f} s", word, place, Time::Now());
}

Task<> WatchFor(std::vector<std::string> words) {
    static Task<> watching;
    found.clear();
    watching = Watch(words.at(0));
    co_return;
}

Task<> ExpectUnread(std::vector<std::string>) {
    if (!found.empty()) throw Error(found);
    co_return;
}

const TourStep watch{"watch for", &WatchFor}, unread{"expect unread", &ExpectUnread};

}  // namespace
}  // namespace game
