#pragma once

#include <span>

#include "engine/core/task.h"
#include "engine/render/texture.h"
#include "game/framework/core/response.h"
#include "game/replay/viewer/desk.h"

namespace game::ReplayEditing {

// The panel that shows one page at a time: things to add, the item that is selected, or settings of the whole edit.
// Pages only say what their controls are tied to. The sheet shows the values, and makes one undo step of each gesture.
class Sheet {
public:
    using Action = std::function<void()>;
    template <class T> using Place = std::function<T*()>;  // finds a value in the edit; nullptr: there is none just now

    explicit Sheet(Desk&);
    Sheet(const Sheet&) = delete;

    // ---- Pages
    void OpenSheet(std::string_view page, const std::string& title);
    void CloseSheet();
    bool IsOpen() const { return !openPage_.empty(); }
    bool IsOpen(std::string_view page) const { return openPage_ == page; }
    bool IsInspector() const;
    void Inspect();           // opens the page of the selected item; if there is none, an inspector page closes
    void OpenCut(float cut);  // opens the page of the cut's transition, or the page to choose one
    bool replacing = false;   // what is picked next changes the selected item, and adds none

    // ---- Changes
    void BeginSheetEdit();
    void CommitSheetEdit() { desk_.CommitUndo(sheetBefore_); }
    void Change(const Action&);  // applies the change at once, as one undo step
    template <class T> void EditSelected(const std::function<void(T&)>& apply) {
        if (T* item = desk_.Selected<T>()) Change([&] { apply(*item); });
    }
    void AddItem(const std::function<EditItem(ReplayEdit&)>& add);  // selects the new item and opens its settings
    void RefreshSheet() const;

    // ---- Controls
    template <class T, class V> Place<V> OfSelected(V T::* field) const {
        return [this, field] { return desk_.Selected<T>() ? &(desk_.Selected<T>()->*field) : nullptr; };
    }
    template <class V> static Place<V> OfEdit(V ReplayEdit::* field) {
        return [field] { return &(Desk::Edit().*field); };
    }
    template <class T, class V> static Place<V> OfEdit(T ReplayEdit::* part, V T::* field) {
        return [part, field] { return &(Desk::Edit().*part.*field); };
    }

    enum class Format { Percent, SignedPercent, Seconds, Signed };
    static std::string Formatted(float, Format);
    doc::Slider& WireSlider(const std::string& name, Format, Place<float>);
    // `changed` is called within the same undo step
    void WireToggle(std::string_view name, Place<bool>, Action changed = {});
    doc::TextField& WireText(std::string_view name, Place<std::string>);
    void OnRefresh(Action refresh) { refreshers_.push_back(std::move(refresh)); }

    // Buttons in rows. The one with the index `active` is marked.
    struct Choices {
        int count, columns;
        std::function<std::string(int)> label;
        std::function<void(int)> pick;
        std::function<int()> active = {};
    };
    using Buttons = std::vector<doc::Button*>;
    Buttons BuildGrid(doc::Element& container, std::string_view modifier, Choices);
    Buttons BuildChips(doc::Element& container, Choices);
    static void Activate(const Buttons&, int index);

    // Chips for a text of the edit that is one of some ids. Empty means to inherit, or else the first of them.
    using Ids = std::span<const std::string_view>;
    Buttons BuildChoiceChips(std::string_view container, Ids, bool inherit, int columns, std::string key,
                             Place<std::string>);
    void BuildThemeChips(std::string_view container, bool inherit, Place<std::string>);
    void BuildStyleChips(std::string_view container, bool inherit, Place<std::string>);

    // ---- What takes a while. The sheet shows that it is busy; what comes after the viewer's end is dropped
    template <class T> void Await(engine::Task<Response<T>> task, std::function<void(const Response<T>&)> then) {
        [](engine::Task<Response<T>> task, std::function<void(const Response<T>&)> then, Sheet* self,
           engine::Cancel life) static -> engine::Task<> {
            const Response<T> response = co_await std::move(task);
            if (life.Requested()) co_return;
            self->SetBusy(-1);
            then(response);
        }(std::move(task), std::move(then), (SetBusy(1), this), desk_.life)
                                              .Forget();
    }
    void SetBusy(int change);

    // Pictures are loaded once for each key, and kept as long as the viewer.
    using PictureTask = engine::Task<Response<engine::Ref<engine::Texture>>>;
    void ShowArt(doc::Element& art, const std::string& key, const std::function<PictureTask()>& load);

private:
    Buttons BuildRows(doc::Element& container, const std::string& kind, Choices,
                      const std::function<doc::Button&(doc::Element& row)>& add);

    Desk& desk_;
    doc::Element& sheet_;
    std::string openPage_;
    std::optional<ReplayEdit> sheetBefore_;
    std::vector<Action> refreshers_;
    int busy_ = 0;
    struct Art;
    std::shared_ptr<Art> art_;  // loads may come after the sheet's end
};

// Where a value stands in a list; -1: nowhere.
template <class List, class V> int IndexIn(const List& list, const V& value) {
    const auto found = std::ranges::find(list, value);
    return found == std::ranges::end(list) ? -1 : int(found - std::ranges::begin(list));
}

// These connect the pages with the tools that open them.
void WireOverlayPages(Desk&, Sheet&);
void WirePicturePages(Desk&, Sheet&);  // effects, transitions
void WireLookPage(Desk&, Sheet&);
void WireAudioPages(Desk&, Sheet&);  // music, mix, sounds
void WireRepeatPage(Desk&, Sheet&);
void WireStickerPage(Desk&, Sheet&);

// Adds the overlay at the playhead, or puts it in place of what is selected.
void AddOverlay(Desk&, Sheet&, ReplayOverlay);
void PickSound(Desk&, Sheet&, const std::string& id);

void ShowLogo(Sheet&, doc::Element& art, const std::string& id);  // shows nothing if `id` is empty

// Connects a row that shows a logo, and opens the page for choosing it.
void WireLogoPick(Desk&, Sheet&, std::string_view button, bool inherits, Sheet::Place<std::string>);

// Lets the player choose a file of their own. The callback gets the id under which it was stored.
using Imported = std::function<void(const std::string& media)>;
void ImportPicture(Sheet&, Imported);
void ImportMusic(Desk&, Sheet&, Imported);

}  // namespace game::ReplayEditing
