#include "game/screens/scripts/arrange.h"

#include <cmath>

#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "game/editor/play_mode.h"
#include "game/framework/localization/document_texts.h"
#include "game/run/scripts/mod_system.h"
#include "game/scripting/host/ui/design/placement.h"
#include "game/shell/pause_menu.h"

using namespace engine;

namespace game {
namespace {

constexpr float kGrid = 10, kDrag = 4;  // units: the grid for pieces, and the movement that makes a tap a drag
constexpr float kLeast = 8;

}  // namespace

bool UiArrange::Begin() {
    if (FindOpen<UiArrange>()) return true;
    if (!RuntimeEditorPlayMode::IsPlayModeActive() || !ModSystem::InstanceOrNull()) return false;
    UiArrange& tool = Spawn<UiArrange>();
    tool.wasPaused_ = UIPause::IsPaused(), tool.menuWasShown_ = UIPause::Visible();
    if (tool.menuWasShown_) UIPause::SetPaused(false);
    UIPause::PauseWithoutMenu();
    ModSystem::arranging = true;
    activeChanged.Raise(true);
    return true;
}

void UiArrange::End() {
    UiArrange* const tool = FindOpen<UiArrange>();
    if (!tool) return;
    tool->menuWasShown_ = false;
    tool->Close();
}

// In the units of what scripts show, so that frames fit around the pieces.
doc::PanelSettings* UiArrange::CreatePanelSettings() { return &UIPanelSettingsFactory::CreateHud(PanelSortingOrder()); }

bool UiArrange::WireUI(doc::Element& root) {
    const auto stage = root.Find("dialog");
    if (!stage) return false;
    WireShape(stage);
    LocalizeTree(root);
    WireCallback<doc::PointerDown>(stage, [this](doc::PointerDown& event) { Press(event); });
    WireCallback<doc::PointerMove>(stage, [this](doc::PointerMove& event) { Move(event); });
    WireCallback<doc::PointerUp>(stage, [this](doc::PointerUp&) { Drop(); });
    WireCallback<doc::PointerCancel>(stage, [this](doc::PointerCancel&) { fingers_.clear(); });
    WireClick(root.Find<doc::Button>("arrange-undo"), [this] { Undo(); });
    WireClick(root.Find<doc::Button>("arrange-redo"), [this] { Redo(); });
    WireClick(root.Find<doc::Button>("arrange-snap"), [this] { snaps_ = !snaps_; });
    WireClick(root.Find<doc::Button>("arrange-reset"), [this] {
        while (done_) Undo();
    });
    WireClick(root.Find<doc::Button>("arrange-done"), [this] { Close(); });
    root.After(0, [this] {  // the bar moves to the upper edge if a piece lies under it
        const auto bar = Root()->Find("arrange-bar");
        const Rect place = bar->World();
        bool covers = false;
        for (float x = place.x; x <= place.x + place.width; x += place.width / 16)
            for (const float y : {place.y + 4, place.Centre().y, place.y + place.height - 4})
                covers |= !Under({x, y}).empty();
        bar->Class("is-above", covers);
    });
    testEnds_ = RuntimeEditorPlayMode::OnStateChanged.Add([this](bool) { Close(); });
    return true;
}

void UiArrange::OnUnwire() {
    UXMLDialog::OnUnwire();
    testEnds_ = {};
    if (!std::exchange(ModSystem::arranging, false)) return;
    if (menuWasShown_) UIPause::SetPaused(true);
    else if (!wasPaused_) UIPause::SetPaused(false);
    activeChanged.Raise(false);
}

// ---- Where the pieces are

doc::Ptr<doc::Element> UiArrange::ElementOf(const Piece& piece) const {
    if (!piece.view || piece.index >= std::ssize(piece.view->Content().bindings)) return nullptr;
    const doc::Ptr<doc::Element>& element = piece.view->Content().bindings[std::size_t(piece.index)].element;
    return element->OnPanel() ? element : nullptr;
}

// A piece's place on this panel. Both panels have the same units, in which a screen is 800 high.
Rect UiArrange::BoxOf(const Piece& piece) const {
    const auto element = ElementOf(piece);
    return element ? element->World() : Rect();
}

std::vector<UiArrange::Piece> UiArrange::Under(Vec2 point) const {
    std::vector<Piece> found;
    const ModSystem* const mods = ModSystem::InstanceOrNull();
    if (!mods) return found;
    for (const auto& layer : ModSystem::Instance().Ui().Layers())
        for (const auto& view : layer->views) {
            const auto& bindings = view->Content().bindings;
            for (int i = 0; view->Content().hasFile && i < std::ssize(bindings); i++)
                if (const Piece piece{layer->script, view, i}; BoxOf(piece).Contains(point)) found.push_back(piece);
        }
    return found;
}

// ---- Moving and resizing by hand

void UiArrange::Press(doc::PointerDown& event) {
    const auto stage = Root()->Find("dialog");
    stage->Capture(event.pointer);
    fingers_[event.pointer] = {event.at, event.at};
    if (fingers_.size() > 1) return;
    const Rect box = BoxOf(chosen_);
    const std::vector<Piece> under = Under(event.at);
    sizes_ = chosen_.view && Root()->Find("arrange-corner")->World().Contains(event.at);
    again_ = chosen_.view && (sizes_ || box.Contains(event.at));
    if (!again_) chosen_ = under.empty() ? Piece() : under.front();
    before_ = BoxOf(chosen_);
}

void UiArrange::Move(doc::PointerMove& event) {
    const auto finger = fingers_.find(event.pointer);
    if (finger == fingers_.end()) return;
    finger->second.second = event.at;
    const auto element = ElementOf(chosen_);
    if (!element || sizes_ || fingers_.size() > 1) return;
    const Rect now = Wanted();
    element->Inline().Translate(doc::Shift{now.x - before_.x, now.y - before_.y});
}

// Where the piece goes if all fingers leave now. Two fingers change its size.
Rect UiArrange::Wanted() const {
    if (fingers_.empty()) return BoxOf(chosen_);
    const auto snapped = [this](float value) { return snaps_ ? std::round(value / kGrid) * kGrid : value; };
    const auto& [from, to] = fingers_.begin()->second;
    if (fingers_.size() > 1) {
        const auto& [otherFrom, otherTo] = std::next(fingers_.begin())->second;
        const float factor = Distance(to, otherTo) / std::max(Distance(from, otherFrom), 1.f);
        const Vec2 size{std::max(before_.width * factor, kLeast), std::max(before_.height * factor, kLeast)};
        return {before_.Centre().x - size.x / 2, before_.Centre().y - size.y / 2, size.x, size.y};
    }
    const Vec2 by = to - from;
    if (Length(by) < kDrag) return before_;
    if (sizes_)
        return {before_.x, before_.y, std::max(snapped(before_.width + by.x), kLeast),
                std::max(snapped(before_.height + by.y), kLeast)};
    return {snapped(before_.x + by.x), snapped(before_.y + by.y), before_.width, before_.height};
}

void UiArrange::Drop() {
    if (fingers_.empty()) return;
    const Rect wanted = Wanted();
    const Vec2 point = fingers_.begin()->second.second;
    const bool wasTap = wanted == before_;
    fingers_.clear();
    if (!wasTap) return Put(wanted);
    if (!again_ || sizes_) return;
    const std::vector<Piece> under = Under(point);  // a second tap selects the next piece below
    const auto now = std::ranges::find_if(
        under, [this](const Piece& each) { return each.view == chosen_.view && each.index == chosen_.index; });
    if (now != under.end()) chosen_ = std::next(now) == under.end() ? under.front() : *std::next(now);
}

void UiArrange::Put(Rect box) {
    const auto element = ElementOf(chosen_);
    const auto text = element ? chosen_.script->files.find(chosen_.view->name) : TextMap::iterator();
    if (!element || text == chosen_.script->files.end()) return;
    const Rect now = element->Layout();
    const StyleChanges changes =
        PlacedAt(*element, {now.x + box.x - before_.x, now.y + box.y - before_.y, box.width, box.height});
    MarkupText document(text->second);
    document.SetStyle(chosen_.index, changes);
    steps_.resize(done_);
    steps_.push_back({chosen_.script->entryId, text->first, text->second, document.Text()});
    Redo();
}

void UiArrange::Undo() {
    if (!done_) return;
    const Step& step = steps_[--done_];
    if (save) save(step.entryId, step.file, step.before);
}

void UiArrange::Redo() {
    if (done_ == steps_.size()) return;
    const Step& step = steps_[done_++];
    if (save) save(step.entryId, step.file, step.after);
}

void UiArrange::OnUpdate() {
    UXMLDialog::OnUpdate();
    if (!IsWired() || IsClosing()) return;
    const auto frame = Root()->Find("arrange-frame");
    const Rect box = fingers_.empty() ? BoxOf(chosen_) : Wanted();
    frame->Class("hidden", box.width <= 0);
    frame->Inline().Left(box.x).Top(box.y).Width(box.width).Height(box.height);
    Root()->Find("arrange-undo")->Enable(done_ > 0);
    Root()->Find("arrange-redo")->Enable(done_ < steps_.size());
    Root()->Find("arrange-reset")->Enable(done_ > 0);
    Root()->Find("arrange-snap")->Class("chosen", snaps_);
}

void UiArrange::Describe(Type<UiArrange>& t) { t.Name("ScriptArrange").Base<UXMLDialog>(); }

}  // namespace game
