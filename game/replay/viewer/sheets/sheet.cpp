#include "game/replay/viewer/sheets/sheet.h"

#include "game/replay/viewer/labels.h"

using namespace engine;

namespace game::ReplayEditing {

Sheet::Sheet(Desk& desk) : _desk(desk), _sheet(desk.Get("sheet")) {
    desk.OnClick("sheet-done-btn", [this] { CloseSheet(); });
    desk.On<doc::PointerUp>(_sheet, [this](doc::PointerUp&) { CommitSheetEdit(); }, doc::Phase::Down);
    desk.On<doc::FocusOut>(_sheet, [this](doc::FocusOut&) { CommitSheetEdit(); }, doc::Phase::Down);
    for (auto wire : {WireOverlayPages, WirePicturePages, WireLookPage, WireAudioPages, WireRepeatPage}) wire(desk, *this);
}

// ---- Pages

void Sheet::OpenSheet(std::string_view page, const std::string& title) {
    CommitSheetEdit();
    if (std::exchange(_openPage, page) != page) _desk.Get<doc::ScrollView>("sheet-scroll").ScrollTo({});
    for (const auto& element : _sheet.FindAll({}, "replay-page"))
        element->Class("is-open", element->Name() == "page-" + _openPage);
    _desk.Get<doc::Label>("sheet-title").Set(title);
    _sheet.Class("is-open");
    _sheet.Class("is-swapping", replacing);
    _desk.Get("cam-menu").Class("hidden");
    RefreshSheet();
}

void Sheet::CloseSheet() {
    if (!IsOpen()) return;
    CommitSheetEdit();
    _openPage.clear();
    replacing = false;
    _desk.cutTime.reset();
    _desk.lanesDirty = true;
    _sheet.Class("is-open", false);
}

bool Sheet::IsInspector() const {
    return IndexIn(std::array{"transition", "effect", "overlay", "audio", "repeat"}, _openPage) >= 0 || replacing;
}

void Sheet::Inspect() {
    if (!_desk.selected.Is<ReplayOverlay, ReplayEffectRegion, ReplayTransition, ReplayAudio, ReplaySound, ReplayRepeat>()) {
        if (IsInspector()) CloseSheet();
        return;
    }
    replacing = _desk.selected.Is<ReplaySound>();
    if (const auto* overlay = _desk.Selected<ReplayOverlay>()) OpenSheet("overlay", NameOf("replay_add_", overlay->Kind));
    if (_desk.Selected<ReplayEffectRegion>()) OpenSheet("effect", Loc("replay_add_effect"));
    if (const auto* transition = _desk.Selected<ReplayTransition>()) OpenCut(transition->Time);
    if (const auto* clip = _desk.Selected<ReplayAudio>()) OpenSheet("audio", AudioName(*clip));
    if (const auto* sound = _desk.Selected<ReplaySound>()) OpenSheet("sounds", SoundName(sound->Sound));
    if (_desk.Selected<ReplayRepeat>()) OpenSheet("repeat", Loc("replay_action_replay"));
}

void Sheet::OpenCut(float cut) {
    replacing = false;
    _desk.cutTime = cut;
    _desk.Select(EditItem::Of(Desk::Edit(), TransitionNear(Desk::Edit(), cut)));
    OpenSheet("transition", Loc("replay_add_transition"));
}

// ---- Changes

void Sheet::BeginSheetEdit() {
    if (!_sheetBefore) _sheetBefore = Desk::Edit();
    _desk.lanesDirty = true;
}

void Sheet::Change(const Action& apply) {
    BeginSheetEdit();
    apply();
    CommitSheetEdit();
    RefreshSheet();
}

void Sheet::AddItem(const std::function<EditItem(ReplayEdit&)>& add) {
    CommitSheetEdit();
    _desk.Change([&](ReplayEdit& edit) { _desk.Select(add(edit)); });
    Inspect();
}

void Sheet::RefreshSheet() const {
    if (!IsOpen() || !Desk::Watching()) return;
    for (const Action& refresh : _refreshers) refresh();
}

}  // namespace game::ReplayEditing
