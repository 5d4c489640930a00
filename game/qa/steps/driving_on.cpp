// A driver's keys press menus, too: a finger that is put back on the throttle steps through them, and Enter chooses.
//     drive on menu        opens the pause menu by keys and by controller, steps once each way, and chooses. It fails if the
//                          run or its points are gone and nobody was asked, or if the game stands still while others play on
//     drive on results     steps and chooses on whatever lies on the screen. It fails if that leads out of the session
#include <fmt/format.h>

#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/net/session/session.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/ui/dialogs/popup_dialog.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/qa/driving/player_truck.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/pause_menu.h"

using namespace engine;

namespace game {
namespace {

Task<> Step(const char* name, std::vector<std::string> words) { return TourStep::Find(name)->run(std::move(words)); }

bool IsOnline() {
    const NetworkSession* const session = FusionUtility::Runner();
    return session && session->Connected();
}

struct Hand {
    const char *device, *opens, *chooses;
    std::vector<const char*> ways;
};
const Hand kHands[] = {
    {"keys", "Escape", "Return", {"W", "S", "UpArrow", "DownArrow"}},
    {"pad", "PadStart", "PadA", {"PadUp", "PadDown", "PadLeft", "PadRight"}},
};

// What a careless key must not take away.
struct Run {
    const GameModeBase* mode = GameModeMachine::Instance()->mode.get();
    Ref<TruckRoot> truck = &PlayerTruck();
    int points = truck->trickController->total;

    void ExpectStill(const std::string& after) const {
        if (GameModeMachine::Instance()->mode.get() != mode || !truck) throw Error(after + " has ended the run");
        if (truck->trickController->total != points)
            throw Error(fmt::format("{} has taken {} points", after, points - truck->trickController->total));
    }
};

// Steps, chooses, and gives the answer that has the focus, if there is a question.
Task<> Press(Hand hand, const char* way) {
    co_await Step(hand.device, {way});
    co_await Step("wait", {"0.1"});
    co_await Step(hand.device, {hand.chooses});
    co_await Step("wait", {"0.4"});
    if (!dynamic_cast<PopupDialog*>(UXMLDialog::TopModal())) co_return;  // the options, perhaps
    co_await Step(hand.device, {hand.chooses});
    co_await Step("wait", {"0.4"});
}

Task<> InMenu() {
    const Run run;
    for (const Hand& hand : kHands)
        for (const char* way : hand.ways) {
            co_await Step(hand.device, {hand.opens});
            co_await Step("wait", {"0.2"});
            if (!UIPause::IsPaused()) throw Error(std::string(hand.opens) + " opens no menu");
            if (IsOnline() && Time::Scale() == 0) throw Error("The menu stops the game, but the others play on");
            co_await Press(hand, way);
            run.ExpectStill(std::string(way) + " and " + hand.chooses);
            // a step may have led to the options, which lie over the menu
            for (int i = 0; UIPause::IsPaused() && i < 3; i++) {
                co_await Step("keys", {"Escape"});
                co_await Step("wait", {"0.4"});
            }
        }
    // the brake is held as the menu opens, and the throttle pressed meanwhile
    co_await Step("press", {"S"});
    co_await Step("keys", {"Escape"});
    co_await Step("wait", {"0.2"});
    co_await Step("keys", {"W", "Return"});
    co_await Step("release", {"S"});
    co_await Step("wait", {"0.4"});
    if (UXMLDialog::TopModal() || UIPause::IsPaused())
        throw Error("A brake that was never let go has chosen another button");
    run.ExpectStill("A brake that was never let go");
    // a stick that steers as the menu opens, and rolls to the brake without being let go
    co_await Step("lean", {"LeftX", "1"});
    co_await Step("lean", {"LeftX", "1", "PadStart"});
    co_await Step("wait", {"0.2"});
    for (const char* way : {"0.7", "1"})
        co_await Step("lean", {"LeftX", way[0] == '1' ? "0" : "0.7", "LeftY", "-" + std::string(way)});
    co_await Step("lean", {"LeftY", "-1", "PadA"});
    co_await Step("wait", {"0.2"});
    co_await Step("lean", {"LeftY", "0"});
    co_await Step("wait", {"0.4"});
    if (UXMLDialog::TopModal() || UIPause::IsPaused())
        throw Error("A stick that was never let go has chosen another button");
    run.ExpectStill("A stick that was never let go");
}

Task<> OverResults() {
    for (const Hand& hand : kHands)
        for (const char* way : hand.ways) {
            co_await Press(hand, way);
            if (!IsOnline()) throw Error(fmt::format("{} and {} lead out", way, hand.chooses));
        }
}

Task<> DriveOn(std::vector<std::string> words) {
    if (words == std::vector<std::string>{"menu"}) return InMenu();
    if (words == std::vector<std::string>{"results"}) return OverResults();
    throw ArgumentError("Say menu or results");
}

const TourStep driveOn{"drive on", &DriveOn};

}  // namespace
}  // namespace game
