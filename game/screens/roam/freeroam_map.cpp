#include "game/screens/roam/freeroam_map.h"

#include <algorithm>
#include <cmath>

#include <fmt/format.h>

#include "engine/assets/assets.h"
#include "engine/input/input.h"
#include "engine/render/graphics.h"
#include "engine/render/light.h"
#include "engine/render/texture.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/painter.h"
#include "game/data/store/trucks.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"
#include "game/framework/scene/layers.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/drag_scroll_manipulator.h"
#include "game/framework/ui/focus.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/pad_hints.h"
#include "game/framework/ui/taken_screen.h"
#include "game/framework/util/words.h"
#include "game/screens/roam/event_boards.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static constexpr int kPicture = 768;        // pixels of the longer side
static constexpr float kHighest = 600;      // units, on the screen
static constexpr float kBetweenPoints = 6;  // metres between the points that the host draws

static std::string Say(const LanguageKey& key) { return Language::GetTranslation(key); }

bool FreeroamMap::WireUI(doc::Element& root) {
    const auto image = root.Find("map-image");
    if (!image || !root.Find("map-overlay")) return false;
    LocalizeTree(root);
    for (const auto& list : root.FindAll<doc::ScrollView>()) DragScrollManipulator().AddTo(*list);
    const auto wire = [&](const char* name, std::function<void()> call) {
        WireClick(root.Find<doc::Button>(name), [call] { SoundManager::Play("TAP"), call(); });
    };
    wire("map-close", [this] { GoBack(); });
    wire("leaderboard-btn", [this] {
        auto& boards = UXMLDialog::Spawn<FreeroamBoards>();
        for (const FreeroamMapView::Event& event : events) boards.titles[event.kind] = event.title;
    });
    wire("join-event-btn", [this] { Close(), onJoin(); });
    wire("drone-btn", [this] { Close(), onDrone(); });
    wire("leave-event-btn", [this] { Close(), onLeave(); });
    wire("start-event-btn", [this] { OpenSetup(); });
    const auto choice = root.Find<doc::Dropdown>("level-choice");
    choice->On<doc::Changed<std::string>>([this, choice = choice.get()](doc::Changed<std::string>&) {
        const int chosen = choice->Index();
        if (chosen == level) return;
        choice->SetQuietly(
            level < 0 ? ""
                      : levels[std::size_t(level)]);  // shows the present level until everybody has gone to the chosen one
        if (chosen == int(levels.size())) return onBrowse();
        DialogUtil::ShowConfirmationDialog(LanguageKey("menu_multiplayer_freeroam_change_level", "Take everybody to {0}?")
                                               .With(levels[std::size_t(chosen)]),
                                           [map = Ref(this), chosen] {
                                               if (map) map->Close(), map->onLevel(chosen);
                                           });
    });
    wire("event-auto-toggle", [this] { onSetting("auto"); });
    wire("setup-formation", [this] { onSetting("formation"); });
    wire("setup-duration", [this] { onSetting("duration"); });
    wire("setup-bots", [this] { onSetting("bots"); });
    wire("setup-start", [this] { BeginPlacing(); });
    wire("setup-start-here", [this] {
        const int chosen = event_;
        Close();
        onStart(chosen, {});
    });
    wire("setup-cancel", [this] { CloseSetup(); });
    WireCallback<doc::PointerDown>(image, [this](doc::PointerDown& e) { PointerIsDown(e); });
    WireCallback<doc::PointerMove>(image, [this](doc::PointerMove& e) { PointerMoves(e); });
    WireCallback<doc::PointerUp>(image, [this](doc::PointerUp& e) { PointerIsUp(e); });
    WireCallback<doc::GeometryChanged>(root.Find("map-frame"), [this](doc::GeometryChanged&) { FitPicture(); });
    const auto overlay = root.Find("map-overlay");
    WireCallback<doc::GeometryChanged>(
        overlay, [overlay = overlay.get()](doc::GeometryChanged& e) { overlay->Class("tall", e.now.height > e.now.width); });
    root.Find("map-route")->Paint([this](ui::Painter& painter) { PaintRoute(painter); });
    return true;
}

// ---- Open and closed

void FreeroamMap::Open(bool toSpawn) {
    wanted_ = true;
    toSpawn_ |= toSpawn;
    if (open_ || !IsWired() || !TakePicture()) return;
    open_ = opened = TakenScreen::byMap = true, wanted_ = false;
    FitPicture();
    ShowElement(*Root(), "map-overlay", true);
    Root()->Find("map-overlay")->Class("spawn-select", toSpawn_);
    CloseSetup();
    pointer_.emplace(Root()->Find("map-cursor"), Root()->Find("map-image"));
    onToggle(true);
}

void FreeroamMap::Close() {
    wanted_ = toSpawn_ = placing_ = drawing_ = false;
    drawn_.clear();
    if (!std::exchange(open_, false)) return;
    opened = TakenScreen::byMap = false;
    pointer_.reset();
    ShowElement(*Root(), "map-overlay", false);
    Root()->Find("map-image")->Inline().BackgroundImage(doc::Picture());
    DropPicture();
    onToggle(false);
}

void FreeroamMap::GoBack() { toSpawn_ ? onTurnBack() : Close(); }

void FreeroamMap::OnUpdate() {
    if (!IsWired()) return;
    if (wanted_ && !open_) Open(toSpawn_);
    static constexpr ButtonKey kKeys[] = {{"map-close", Key::N, Key::PadLeftShoulder}};
    if (!open_) return;
    MoveFocusByKeys(*Root());                     // in the list of levels; elsewhere these keys move the cursor
    if (toSpawn_) Input::Consume(Key::PadStart);  // else the same press would pause the game behind the map
    if (back_.Tapped({Key::Escape, Key::PadB, Key::PadStart}) && !CloseOpenList(*Root()) && !CloseSetup()) return GoBack();
    PressByKeys(*Root(), kKeys);
}

void FreeroamMap::OnDestroy() {
    if (open_) opened = TakenScreen::byMap = false;
    DropPicture();
    UXMLController::OnDestroy();
}

// ---- The picture

// The camera hangs so high that fog would hide the ground.
static void DrawFromAbove(Camera& camera) {
    const Fog fog = std::exchange(Lighting::Haze(), {});
    camera.Draw();
    Lighting::Haze() = fog;
}

bool FreeroamMap::TakePicture() {
    constexpr float kAbove = 90, kMargin = 1.06f;
    const Vec3 half = box.half * kMargin;
    const float aspect = half.x / half.z;
    picture_ = &RenderTexture::Create("FreeroamMap", {.width = aspect > 1 ? kPicture : int(kPicture * aspect),
                                                      .height = aspect > 1 ? int(kPicture / aspect) : kPicture,
                                                      .depthBits = 24});
    SceneObject& object = SceneObject::Create("FreeroamMapCamera");
    camera_ = &object.Add<Camera>();
    camera_->SetEnabled(false);
    const Layers& layers = Layers::Instance();  // trucks drive on, and have their markers
    camera_->SetMask(layers.gameCameras & ~(layers.truckBody | layers.wheels));
    camera_->SetHalfHeight(half.z);
    camera_->SetNear(1);
    camera_->SetFar(400);
    camera_->SetTarget(picture_.Get());
    object.GetTransform().SetPose(box.centre + Vec3::Up() * (half.y + kAbove), Quat::Look(-Vec3::Up(), Vec3::Forward()));
    DrawFromAbove(*camera_);
    renewed_ = Graphics::OnRenewed.Add([this] {
        if (camera_) DrawFromAbove(*camera_);
    });
    Root()->Find("map-image")->Inline().BackgroundImage(doc::Picture(static_cast<Texture*>(picture_.Get())));
    return true;
}

void FreeroamMap::DropPicture() {
    if (camera_) Destroy(&camera_->GetObject());
    camera_ = nullptr;
    Destroy(std::exchange(picture_, nullptr).Get());
}

void FreeroamMap::FitPicture() {
    if (!picture_) return;
    const float aspect = float(picture_->Look().width) / float(picture_->Look().height);
    const float width = std::min(Root()->Find("map-frame")->ContentRect().width, kHighest * aspect);
    Root()->Find("map-image")->Inline().Width(width).Height(width / aspect);
}

Vec2 FreeroamMap::OnMap(Vec3 place) const {
    const Rect box = Root()->Find("map-image")->ContentRect();
    const Vec3 seen = camera_->ToView(place);
    return {seen.x * box.width, (1 - seen.y) * box.height};
}

Vec3 FreeroamMap::InWorld(Vec2 local) const {
    const Rect box = Root()->Find("map-image")->ContentRect();
    const Vec2 share{Clamp01(local.x / box.width), Clamp01(1 - local.y / box.height)};
    return camera_->RayAt({share.x * float(picture_->Look().width), share.y * float(picture_->Look().height)}).origin;
}

// ---- What is on it

// What a press on the map does now. Nobody travels in the middle of an event.
std::string FreeroamMap::Hint(bool inEvent) const {
    if (placing_)
        return events[std::size_t(event_)].followsRoute
                   ? Say({"menu_multiplayer_freeroam_hud_draw_race_line", "Draw the race line on the map"})
                   : Say({"menu_multiplayer_freeroam_hud_draw_event_area", "Draw the event area on the map"});
    if (inEvent) return "";
    const LanguageKey byPad[] = {{"roam_map_go_by_pad", "Aim with the stick, A takes you there"},
                                 {"roam_map_start_by_pad", "Aim with the stick, A starts there"}},
                      byHand[] = {{"menu_multiplayer_freeroam_hud_tap_to_go", "Choose a place on the map to go there"},
                                  {"menu_multiplayer_freeroam_hud_choose_start", "Choose where you want to start"}};
    return Say((UsesPad() ? byPad : byHand)[toSpawn_]);
}

void FreeroamMap::Show(const FreeroamMapView& view) {
    if (!open_ || !IsWired()) return;
    doc::Element& root = *Root();
    ShowTrucks(view);
    ShowDots(view);
    ShowHost(view);
    WriteText(root, "map-hint", Hint(view.inEvent));
    ShowElement(root, "map-join-code", !view.joinCode.empty());
    WriteText(root, "map-join-code",
              Language::Joined({Say({"menu_multiplayer_join_code", "Join Code"}), ": ", view.joinCode}));
    WriteText(root, "map-player-count",
              Say(LanguageKey("menu_multiplayer_freeroam_hud_players", "PLAYERS: {0}").With(view.players)));
    ShowElement(root, "map-ping", view.ping >= 0);
    WriteText(root, "map-ping", fmt::format("{} ms", view.ping));
    constexpr int kGood = 100, kPassable = 250;  // milliseconds
    root.Find("map-ping")->Class("passable", view.ping > kGood && view.ping <= kPassable);
    root.Find("map-ping")->Class("bad", view.ping > kPassable);
    if (route_ != view.route) route_ = view.route, root.Find("map-route")->Repaint();
}

void FreeroamMap::ShowTrucks(const FreeroamMapView& view) {
    // In units. Where names would overlap, only the first is shown, and none that meets another truck's picture.
    constexpr Vec2 kPicture{60, 39};
    constexpr float kNameHeight = 24, kLetter = 9;
    doc::Element& image = *Root()->Find("map-image");
    std::string roster = "roster";
    struct Name {
        float from, to, y;  // with the truck's picture
    };
    std::vector<Name> named;
    for (const auto& truck : view.trucks) {
        doc::Ptr<doc::Element>& marker = markers_[truck.id];
        if (!marker) {
            marker = image.AddNew<doc::Button>();
            marker->SetClasses(truck.isSelf ? "map-marker map-marker--self" : "map-marker");
            const auto name = marker->AddNew<doc::Label>(truck.driver);
            name->SetMarkup(false);
            name->picks = false;
            StartRoutine(ShowPicture(marker, pictureOf(truck.id)));
            if (!truck.isSelf)
                std::static_pointer_cast<doc::Button>(marker)->clicked.Add([this, id = truck.id] { onTruck(id); }).Forget();
        }
        const Vec2 at = OnMap(truck.position);
        marker->Inline().Left(at.x).Top(at.y);
        const float length = kPicture.x / 2 + kLetter * float(CountLetters(truck.driver));  // from the middle of its picture
        const float width = image.ContentRect().width;
        const bool isNameLeft = at.x > width / 2 && at.x + length > width;
        marker->Class("map-marker--names-left", isNameLeft);
        const auto meetsName = [&](const FreeroamMapView::Truck& other) {
            const Vec2 away = OnMap(other.position) - at;
            const float along = isNameLeft ? -away.x : away.x;
            return along > 0 && along < length + kPicture.x / 2 && std::abs(away.y) < (kNameHeight + kPicture.y) / 2;
        };
        const float before = isNameLeft ? length : kPicture.x / 2, after = isNameLeft ? kPicture.x / 2 : length;
        const Name name{at.x - before, at.x + after, at.y};
        const auto meets = [&](const Name& other) {
            return other.from < name.to && name.from < other.to && std::abs(other.y - name.y) < kNameHeight;
        };
        const bool isCrowded = std::ranges::any_of(named, meets) || std::ranges::any_of(view.trucks, meetsName);
        marker->Children()[0]->Class("hidden", isCrowded);
        if (!isCrowded) named.push_back(name);
        roster += fmt::format("|{}|{}|{}", truck.driver, truck.truck, truck.isSelf);
    }
    std::erase_if(markers_, [&](const auto& known) {
        const bool gone = std::ranges::count(view.trucks, known.first, &FreeroamMapView::Truck::id) == 0;
        if (gone) known.second->Remove();
        return gone;
    });
    if (roster == std::exchange(roster_, roster)) return;
    Root()->Find("map-drivers")->Class("hidden", view.trucks.empty());
    doc::Element& list = *Root()->Find("map-roster");
    list.Clear();
    for (const auto& truck : view.trucks) {
        const auto row = list.AddNew();
        row->SetClasses(truck.isSelf ? "map-roster-row map-roster-row--self" : "map-roster-row");
        for (const std::string* text : {&truck.driver, &truck.truck}) {
            const auto label = row->AddNew<doc::Label>(*text);
            label->SetMarkup(false);
            label->Class("muted", text == &truck.truck);
        }
    }
}

// Shows a truck's picture. Until it is loaded, and for a truck that this game lacks, the marker is a dot.
Task<> FreeroamMap::ShowPicture(doc::Ptr<doc::Element> marker, FreeroamMapView::Picture what) {
    const auto show = [&marker](const std::shared_ptr<TruckIcon>& icon) {
        if (!icon || !icon->texture || !marker->OnPanel()) return;
        marker->data = icon;
        marker->Class("map-marker--icon");
        marker->Inline().BackgroundImage(doc::Picture(icon->texture.Get()));
    };
    if (const TruckAsset* const truck = Database::Truck(what.oid))
        show(co_await TruckIcons::AcquireIconAsync(*truck, Life()));
    if (!what.paint.empty()) show(co_await TruckIcons::AcquireIconByPaintAsync(what.paint));
}

void FreeroamMap::ShowDots(const FreeroamMapView& view) {
    doc::Element& layer = *Root()->Find("map-blips");
    while (layer.Children().size() < view.dots.size() + 1) layer.AddNew()->Class("event-map-blip");
    for (std::size_t i = 0; i < layer.Children().size(); i++) {
        doc::Element& dot = *layer.Children()[i];
        const bool isEvent = i == 0, shown = isEvent ? view.event.has_value() : i <= view.dots.size();
        dot.Class("hidden", !shown);
        if (!shown) continue;
        const Vec2 at = OnMap(isEvent ? *view.event : view.dots[i - 1].position);
        dot.Inline().Left(at.x).Top(at.y);
        dot.Class("event-map-beacon", isEvent);
        if (isEvent) dot.Inline().BackgroundImage(doc::Picture(Assets::Load<Texture>("UI/Icons/Events/" + view.kind)));
        else dot.Inline().BackgroundColour(view.dots[i - 1].colour);
    }
}

void FreeroamMap::PaintRoute(ui::Painter& painter) const {
    const auto& points = drawn_.empty() ? route_ : drawn_;
    if (!camera_ || points.size() < 2) return;
    painter.Begin();
    for (std::size_t i = 0; i < points.size(); i++) i ? painter.Line(OnMap(points[i])) : painter.Move(OnMap(points[i]));
    painter.width = 4, painter.cap = ui::Cap::Round, painter.join = ui::Join::Round;
    painter.colour = {1, 0.82f, 0.2f, 0.9f};
    painter.Stroke();
}

// ---- The host begins an event

void FreeroamMap::ShowHost(const FreeroamMapView& view) {
    doc::Element& root = *Root();
    ShowElement(root, "map-host", view.isHost && !toSpawn_);
    ShowElement(root, "join-event-btn", !toSpawn_ && view.canJoin);
    ShowElement(root, "drone-btn", !toSpawn_ && !view.inEvent);
    ShowElement(root, "leave-event-btn", view.inEvent);
    if (!view.isHost) return;
    root.Find("start-event-btn")->Enable(view.canStart);
    WriteText(root, "start-event-wait", view.wait ? std::to_string(view.wait) : "");
    ShowElement(root, "level-choice", !view.isWorld);
    const auto choice = root.Find<doc::Dropdown>("level-choice");
    choice->Enable(view.canStart);
    if (choice->Choices().empty()) {
        std::vector<std::string> choices = levels;
        choices.push_back(Language::Joined({Say({"lvl_community", "Community Levels"}), "..."}));
        choice->SetChoices(std::move(choices)), choice->SetQuietly(level < 0 ? "" : levels[std::size_t(level)]);
    }
    WriteText(root, "event-auto-toggle",
              view.autoRotation ? Say({"menu_multiplayer_freeroam_hud_auto_on", "Auto: ON"})
                                : Say({"menu_multiplayer_freeroam_hud_auto_off", "Auto: OFF"}));
    root.Find("event-auto-toggle")->Class("on", view.autoRotation);
    if (std::exchange(hasRivals_, view.hasRivals) != view.hasRivals) ShowLonely();
    WriteText(root, "setup-formation", view.formation);
    WriteText(root, "setup-duration", view.duration);
    WriteText(root, "setup-bots",
              view.bots ? Say(LanguageKey("menu_multiplayer_freeroam_hud_bots", "{0} BOTS").With(view.bots))
                        : Say({"menu_multiplayer_freeroam_hud_no_bots", "NO BOTS"}));
}

void FreeroamMap::OpenSetup() {
    doc::Element& grid = *Root()->Find("setup-mode-grid");
    if (grid.Children().empty())
        for (int index = 0; const FreeroamMapView::Event& event : events) {
            const auto tile = grid.AddNew<doc::Button>();
            tile->Class("setup-tile");
            tile->clicked.Add([this, index] { SoundManager::Play("TAP"), ChooseEvent(index); }).Forget();
            const auto icon = tile->AddNew();
            icon->Class("setup-tile__icon");
            icon->picks = false;
            icon->Inline().BackgroundImage(doc::Picture(Assets::Load<Texture>("UI/Icons/Events/" + event.kind)));
            const auto label = tile->AddNew<doc::Label>(event.title);
            label->Class("setup-tile__label");
            label->picks = false;
            index++;
        }
    choosing_ = true;
    ShowElement(*Root(), "event-setup-overlay", true);
    ShowElement(*Root(), "map-side", false);
    ChooseEvent(std::min(event_, int(events.size()) - 1));
}

bool FreeroamMap::CloseSetup() {
    ShowElement(*Root(), "event-setup-overlay", false);
    ShowElement(*Root(), "map-side", true);
    return std::exchange(choosing_, false);
}

void FreeroamMap::ChooseEvent(int index) {
    if (index < 0) return;
    event_ = index;
    const auto tiles = Root()->Find("setup-mode-grid")->Children();
    for (const auto& tile : tiles) tile->Class("setup-tile--selected", tile->Index() == index);
    const FreeroamMapView::Event& event = events[std::size_t(index)];
    WriteText(*Root(), "setup-mode-title", event.title);
    WriteText(*Root(), "setup-mode-objective", event.objective);
    WriteText(*Root(), "setup-mode-win", event.win);
    ShowLonely();
}

// Without other players, events that need rivals can't be started.
void FreeroamMap::ShowLonely() {
    const bool lonely = event_ < int(events.size()) && events[std::size_t(event_)].needsRival && !hasRivals_;
    ShowElement(*Root(), "setup-lonely", lonely);
    for (const char* name : {"setup-start", "setup-start-here"}) Root()->Find(name)->Enable(!lonely);
}

void FreeroamMap::BeginPlacing() {
    placing_ = true;
    CloseSetup();
}

// ---- Fingers

void FreeroamMap::PointerIsDown(doc::PointerDown& e) {
    if (!open_) return;
    const Vec3 place = InWorld(e.local);
    if (!placing_) return onPlace(place);
    drawn_ = {place};
    drawing_ = true;
    e.current->Capture(e.pointer);
}

void FreeroamMap::PointerMoves(doc::PointerMove& e) {
    if (!drawing_) return;
    const Vec3 place = InWorld(e.local);
    if (std::hypot(place.x - drawn_.back().x, place.z - drawn_.back().z) < kBetweenPoints) return;
    drawn_.push_back(place);
    Root()->Find("map-route")->Repaint();
}

void FreeroamMap::PointerIsUp(doc::PointerUp& e) {
    if (!std::exchange(drawing_, false)) return;
    e.current->Release(e.pointer);
    const std::vector<Vec3> points = std::exchange(drawn_, {});
    const int chosen = event_;
    Close();
    onStart(chosen, points);
}

void FreeroamMap::Describe(Type<FreeroamMap>& t) { t.Name("FreeroamMap").Base<UXMLController>(); }

}  // namespace game
