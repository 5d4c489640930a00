#include "game/replay/viewer/sheets/sheet.h"

#include <map>

#include "game/replay/viewer/labels.h"

using namespace engine;

namespace game::ReplayEditing {

struct Sheet::Art {
    std::map<std::string, Ref<Texture>> pictures;  // null: still loading, or not available

    ~Art() {
        for (const auto& [key, picture] : pictures) Destroy(picture.Get());
    }
};

Sheet::Sheet(Desk& desk) : desk_(desk), sheet_(desk.Get("sheet")), art_(std::make_shared<Art>()) {
    desk.OnClick("sheet-done-btn", [this] { CloseSheet(); });
    desk.On<doc::PointerUp>(sheet_, [this](doc::PointerUp&) { CommitSheetEdit(); }, doc::Phase::Down);
    desk.On<doc::FocusOut>(sheet_, [this](doc::FocusOut&) { CommitSheetEdit(); }, doc::Phase::Down);
    for (auto wire : {WireOverlayPages, WirePicturePages, WireLookPage, WireAudioPages, WireRepeatPage, WireStickerPage})
        wire(desk, *this);
}

// ---- Pages

void Sheet::OpenSheet(std::string_view page, const std::string& title) {
    CommitSheetEdit();
    if (std::exchange(openPage_, page) != page) desk_.Get<doc::ScrollView>("sheet-scroll").ScrollTo({});
    for (const auto& element : sheet_.FindAll({}, "replay-page"))
        element->Class("is-open", element->Name() == "page-" + openPage_);
    desk_.Get<doc::Label>("sheet-title").Set(title);
    sheet_.Class("is-open");
    sheet_.Class("is-swapping", replacing);
    desk_.Get("cam-menu").Class("hidden");
    RefreshSheet();
}

void Sheet::CloseSheet() {
    if (!IsOpen()) return;
    CommitSheetEdit();
    openPage_.clear();
    replacing = false;
    desk_.cutTime.reset();
    desk_.lanesDirty = true;
    sheet_.Class("is-open", false);
}

bool Sheet::IsInspector() const {
    return IndexIn(std::array{"transition", "effect", "overlay", "audio", "repeat"}, openPage_) >= 0 || replacing;
}

void Sheet::Inspect() {
    if (!desk_.selected.Is<ReplayOverlay, ReplayEffectRegion, ReplayTransition, ReplayAudio, ReplaySound, ReplayRepeat>()) {
        if (IsInspector()) CloseSheet();
        return;
    }
    replacing = desk_.selected.Is<ReplaySound>();
    if (const auto* overlay = desk_.Selected<ReplayOverlay>()) OpenSheet("overlay", KindName(*overlay));
    if (desk_.Selected<ReplayEffectRegion>()) OpenSheet("effect", Loc("replay_add_effect"));
    if (const auto* transition = desk_.Selected<ReplayTransition>()) OpenCut(transition->time);
    if (const auto* clip = desk_.Selected<ReplayAudio>()) OpenSheet("audio", AudioName(*clip));
    if (const auto* sound = desk_.Selected<ReplaySound>()) OpenSheet("sounds", SoundName(sound->sound));
    if (desk_.Selected<ReplayRepeat>()) OpenSheet("repeat", Loc("replay_action_replay"));
}

void Sheet::OpenCut(float cut) {
    replacing = false;
    desk_.cutTime = cut;
    desk_.Select(EditItem::Of(Desk::Edit(), TransitionNear(Desk::Edit(), cut)));
    OpenSheet("transition", Loc("replay_add_transition"));
}

// ---- Changes

void Sheet::BeginSheetEdit() {
    if (!sheetBefore_) sheetBefore_ = Desk::Edit();
    desk_.lanesDirty = true;
}

void Sheet::Change(const Action& apply) {
    BeginSheetEdit();
    apply();
    CommitSheetEdit();
    RefreshSheet();
}

void Sheet::AddItem(const std::function<EditItem(ReplayEdit&)>& add) {
    CommitSheetEdit();
    desk_.Change([&](ReplayEdit& edit) { desk_.Select(add(edit)); });
    Inspect();
}

void Sheet::RefreshSheet() const {
    if (!IsOpen() || !Desk::Watching()) return;
    for (const Action& refresh : refreshers_) refresh();
}

// ---- What takes a while

void Sheet::SetBusy(int change) { sheet_.Class("is-busy", (busy_ += change) > 0); }

void Sheet::ShowArt(doc::Element& art, const std::string& key, const std::function<PictureTask()>& load) {
    const auto [known, fresh] = art_->pictures.try_emplace(key);
    art.Inline().BackgroundImage(doc::Picture(known->second.Get()));
    if (!fresh) return;
    [](doc::Ptr<doc::Element> art, std::string key, std::shared_ptr<Art> all, PictureTask load) static -> Task<> {
        const auto picture = co_await std::move(load);
        all->pictures[key] = picture.Value();
        if (picture.Success()) art->Inline().BackgroundImage(doc::Picture(picture.Value().Get()));
    }(art.shared_from_this(), key, art_, load())
                                                                                                              .Forget();
}

}  // namespace game::ReplayEditing
