// What the game asks the backend for, in tours where the answer alone wouldn't show a mistake:
//     hear orders                              from here on
//     expect order "userPrompt:a gold lion"    the last order for a picture holds this: it is JSON without quotation marks
//     expect no order referenceImage           it doesn't hold this
#include <algorithm>

#include "engine/core/tour.h"
#include "engine/net/web.h"

using namespace engine;

namespace game {
namespace {

using Words = std::vector<std::string>;

constexpr const char* kOrders[] = {"/AI_CreateLivery", "/AI_EditLivery", "/AI_Generate", "/AI_CreateTexture"};
std::string last;  // without quotation marks

Task<> HearOrders(Words) {
    static Subscription hearing;
    hearing = Web::Answer([](const WebRequest& request) {
        const auto isAsked = [&](const char* function) { return request.url.ends_with(function); };
        if (std::ranges::any_of(kOrders, isAsked)) last = AsText(request.body), std::erase(last, '"');
        return std::optional<WebReply>();
    });
    co_return;
}

std::string Shortened(const std::string& text) { return text.size() > 1500 ? text.substr(0, 1500) + "..." : text; }

Task<> ExpectOrder(Words words) {
    if (!last.contains(words.at(0))) throw Error("It was " + Shortened(last));
    co_return;
}
Task<> ExpectNoOrder(Words words) {
    if (last.contains(words.at(0))) throw Error("It was " + Shortened(last));
    co_return;
}

const TourStep hear{"hear orders", &HearOrders}, order{"expect order", &ExpectOrder},
    noOrder{"expect no order", &ExpectNoOrder};

}  // namespace
}  // namespace game
