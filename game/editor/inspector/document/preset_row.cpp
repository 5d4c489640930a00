#include <list>

#include "game/editor/inspector/control_factory.h"
#include "game/editor/inspector/document/frame.h"
#include "game/editor/inspector/document/rows.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/said.h"
#include "game/framework/ui/drag_scroll_manipulator.h"

using namespace engine;

namespace game::DocumentRows {
namespace {

// The preview in the row: the picture and the name of what is chosen. The row's listeners keep it.
struct Preview {
    Preview(const Wanted& wanted, doc::Element& host, PresetTabs tabs, const PopupOptions& options)
        : bound(wanted.bound),
          title(wanted.label),
          tabs(std::move(tabs)),
          onShowHidePopup(options.onShowHidePopup),
          button(AddPiece<doc::Button>(host, "inspector-preview")),
          picture("[InspectorControlFactory] preview sprite",
                  [&thumb = AddPiece(button, "inspector-preview__thumb")](Sprite* sprite) {
                      thumb.Inline().BackgroundImage(sprite);
                  }),
          name(AddPiece<doc::Label>(button, "inspector-preview__name")) {}

    PresetSelection Selection() const { return ResolveSelectionTab(tabs, bound.Get().Text()); }

    void Refresh() {
        const PresetSelection selection = Selection();
        const IPresetOption* const option = selection.tab->TryFind(selection.key);
        name.Set(option ? Translated(option->displayName) : "");
        if (button.OnPanel()) picture.ShowSelection(selection, option);
    }

    BoundMember bound;
    std::string title;
    PresetTabs tabs;
    std::function<void(bool)> onShowHidePopup;
    doc::Button& button;
    PresetPicture picture;
    doc::Label& name;
    std::vector<Subscription> following;
};

template <class F> std::vector<Subscription> FollowTabs(const PresetTabs& tabs, F changed) {
    std::vector<Subscription> following;
    for (const auto& tab : tabs) following.push_back(tab->onDataChanged.Add(changed));
    return following;
}

// It stays open after a pick, so that one can try several.
class PresetPicker final : public Popup {
public:
    explicit PresetPicker(Preview& preview) : preview_(preview) {}

    void Show(doc::Element& host) {
        const auto overlay = std::make_shared<doc::Element>();
        overlay->Class("inspector-popup");
        auto& panel = AddPiece(*overlay, "inspector-popup__panel");
        AddHeader(panel);
        AddTabs(panel);
        auto& scroll = AddPiece<doc::ScrollView>(panel, "inspector-popup__scroll");
        DragScrollManipulator{.threshold = 6}.AddTo(scroll);
        page_ = &AddPiece(scroll, "inspector-tabpage");

        following_ = FollowTabs(preview_.tabs, [this] { ShowTab(activeTab_); });
        ShowTab(preview_.Selection().index);
        Open(host, preview_.button, overlay, preview_.onShowHidePopup);
        for (const auto& cell : grid_->Children())
            if (cell->Has("is-selected")) cell->Focus();  // focuses the cell itself, not its tab
    }

private:
    void OnClosing() override {
        following_.clear();
        pictures_.clear();
    }

    void AddHeader(doc::Element& panel) {
        auto& header = AddPiece(panel, "inspector-popup__header");
        AddPiece<doc::Label>(header, "inspector-popup__title", Translated(preview_.title));
        auto& close = AddPiece<doc::Button>(header, "close-btn");
        close.SetName("inspector-popup-close");
        AddPiece(close, "close-x-icon").picks = false;
        close.clicked.Add([this] { Close(true); }).Forget();
    }

    void AddTabs(doc::Element& panel) {
        if (preview_.tabs.size() < 2) return;
        strip_ = &AddPiece(panel, "inspector-tabstrip");
        for (int i = 0; i < std::ssize(preview_.tabs); i++)
            AddPiece<doc::Button>(*strip_, "inspector-tab", Said(preview_.tabs[i]->Label()))
                .clicked.Add([this, i] { ShowTab(i); })
                .Forget();
    }

    void ShowTab(int index) {
        activeTab_ = index;
        if (strip_)
            for (const auto& tab : strip_->Children()) tab->Class("is-selected", tab->Index() == index);
        pictures_.clear();
        page_->Clear();
        grid_ = &AddPiece(*page_, "inspector-preset-grid");

        const PresetPropertyOptions& options = *preview_.tabs[index];
        for (int i = 0; i < options.Count(); i++)
            if (!options.At(i).hidden) AddCell(options, options.At(i));
        if (grid_->Children().empty() && !options.whenEmpty.empty())
            AddPiece<doc::Label>(*page_, "inspector-note", Translated(options.whenEmpty));
        const std::string own = options.currentSelectionKey ? options.currentSelectionKey() : "";
        Mark(own.empty() ? preview_.bound.Get().Text() : own);
    }

    void AddCell(const PresetPropertyOptions& options, const IPresetOption& option) {
        auto& cell = AddPiece<doc::Button>(*grid_, "inspector-preset", Translated(option.displayName));
        cell.SetName(option.key);
        cell.tooltip = option.displayName;
        cell.clicked.Add([this, key = option.key] { Pick(key); }).Forget();
        const auto show = [&cell](Sprite* sprite) {
            if (sprite) cell.Inline().BackgroundImage(sprite), cell.Set("");
        };
        pictures_.emplace_back("[InspectorControlFactory] preset thumbnail", show).ShowOption(options, option);
    }

    void Pick(std::string key) {
        const auto self = shared_from_this();  // keeps the row alive, since a listener may close the inspector
        if (const auto taken = preview_.tabs[activeTab_]->onItemSelected) taken(key);
        else preview_.bound.Commit(key);
        if (following_.empty()) return;
        Mark(key);
        preview_.Refresh();
    }

    void Mark(const std::string& key) {
        for (const auto& cell : grid_->Children()) cell->Class("is-selected", cell->Name() == key);
    }

    Preview& preview_;
    doc::Element *strip_ = nullptr, *page_ = nullptr, *grid_ = nullptr;
    int activeTab_ = 0;
    std::list<PresetPicture> pictures_;
    std::vector<Subscription> following_;  // empty: it is closed
};

}  // namespace

void AddPreset(const Wanted& wanted, PresetTabs tabs, const PopupOptions& options) {
    const Row row(wanted.parent, wanted.bound, wanted.label);
    const auto kept = std::make_shared<Preview>(wanted, row.widgetHost, std::move(tabs), options);
    Preview& preview = *kept;
    preview.following = FollowTabs(preview.tabs, [&preview] { preview.Refresh(); });
    row.Follow([&preview](const Value&) { preview.Refresh(); });

    Popup::CloseWith(preview.button);
    preview.button.On<doc::Attached>([&preview](doc::Attached&) { preview.Refresh(); });
    preview.button.On<doc::Detached>([kept](doc::Detached&) {
        kept->following.clear();
        kept->picture.Clear();
    });
    row.ActivateFromRow([&preview] {
        InspectorControlFactory::CloseOpenPopup();
        if (doc::Element* host = Popup::FindPopupHost(preview.button)) std::make_shared<PresetPicker>(preview)->Show(*host);
    });
}

}  // namespace game::DocumentRows
