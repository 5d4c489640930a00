#pragma once

#include <array>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/net/session/ids.h"
#include "game/framework/ui/uxml_controller.h"
#include "game/screens/roam/compass.h"
#include "game/screens/roam/event_widget.h"
#include "game/screens/roam/trick_panel.h"

namespace game {

// What free roam tells its player now. The texts are in the player's language.
struct FreeroamHudView {
    enum class Stage { None, Announce, Joining, Countdown, Active, Results };
    struct Row {
        int rank = 0;
        std::string name = {}, value = {};
        EventRole role = EventRole::Neutral;
        bool isSelf = false, isAway = false;
        engine::PlayerRef toModerate = {};  // the player who can be voted out or banned; else nobody

        bool operator==(const Row&) const = default;
    };

    Stage stage = Stage::None;
    std::string kind = {};                             // kind of the event, like "Tag", by which its icon is found
    std::string title = {}, objective = {}, win = {};  // texts about the event
    std::string status = {};                           // the most important news for the player
    float secondsLeft = 0;                             // until the present stage ends
    bool takesPart = false;
    int joined = 0, round = 0, rounds = 0;
    std::vector<Row> standings = {};  // the best first; at the end the winner
    std::string result = {};          // the player's own result, at the end
    // winsCount: somebody has won; showsWinner: cameras look at them
    bool winsCount = false, hasWon = false, showsWinner = false;
};

// The interface of free roam: cards for events from their announcement to their results, and the widget of the present
// event. It gets all data ten times a second, and remembers only what it shows.
class FreeroamHudController final : public UXMLController {
public:
    std::function<void()> onJoin, onFireworks, onMap, onTruck;
    std::function<void(engine::PlayerRef)> onModerate;

    void Show(const FreeroamHudView&);
    MultiplayerCompass& Compass() { return *compass_; }  // call it only once the HUD is ready
    // Replaces the last widget. nullptr: there is no such document, or no place for it yet
    EventWidget* OpenWidget(std::string_view document);
    void CloseWidget() { widget_.reset(); }
    // Call it only once the HUD is ready. nullptr: shows no tricks
    void ShowTricks(TruckRoot* truck) { tricks_->Show(truck); }
    bool IsReady() const { return IsWired(); }
    std::vector<engine::Rect> Covers() const;  // what it covers of the picture: shares of it, from its upper left corner

    void OnUpdate() override;
    static void Describe(engine::Type<FreeroamHudController>&);

private:
    static constexpr int kRows = 5;

    doc::PanelSettings* CreatePanelSettings() override;
    bool WireUI(doc::Element& root) override;
    void OnUnwire() override { widget_.reset(), tricks_.reset(); }

    void ShowCards(const FreeroamHudView&);
    void ShowCountdown(const FreeroamHudView&);
    void ShowStandings(const FreeroamHudView&);
    void ShowResults(const FreeroamHudView&);
    void AddRow(doc::Element& list);
    void BindRow(doc::Element& row, const FreeroamHudView::Row&) const;

    std::optional<MultiplayerCompass> compass_;
    std::optional<FreeroamTrickPanel> tricks_;
    std::unique_ptr<EventWidget> page_, widget_;  // all of the document; the event's own part
    FreeroamHudView::Stage lastStage_ = FreeroamHudView::Stage::None;
    float span_ = 1;      // how long this stage lasts, seconds
    double goUntil_ = 0;  // until when the start is announced, in real time
    bool dismissed_ = false;
    std::string icon_, counted_;
    std::vector<FreeroamHudView::Row> shownRows_;
};

}  // namespace game
