#include "engine/types/type.h"
#include "game/scripting/host/ui/controls.h"
#include "game/scripting/host/ui/script_ui.h"
#include "game/scripting/scene/api/api.h"

namespace game {

namespace doc = engine::ui::doc;

namespace {

using Name = const std::string&;

// An element as a script holds it: it leads down only, and does nothing once its document is gone.
struct ElementHandle : std::enable_shared_from_this<ElementHandle> {
    using Held = std::shared_ptr<ElementHandle>;

    ElementHandle(std::weak_ptr<ScriptUiView> owner, std::weak_ptr<doc::Element> held)
        : view(std::move(owner)), element(std::move(held)) {}

    std::weak_ptr<ScriptUiView> view;
    std::weak_ptr<doc::Element> element;

    static Held RootOf(const std::shared_ptr<ScriptUiView>& view) {
        return view ? std::make_shared<ElementHandle>(view, view->root) : nullptr;
    }

    template <class F> auto With(const F& use) const {
        using Result = std::invoke_result_t<F, ScriptUiView&, doc::Element&>;
        const auto owner = view.lock();
        const auto held = element.lock();
        return owner && held ? use(*owner, *held) : Result();
    }

    Held Query(Name name) const {
        const auto found = With([&](auto&, doc::Element& here) { return here.Find(name); });
        return found ? std::make_shared<ElementHandle>(view, found) : nullptr;
    }
    std::string Text() const {
        return With([](auto&, doc::Element& here) { return TextOf(here); });
    }
    void SetText(Name text) {
        With([&](auto& owner, doc::Element& here) { game::SetText(here, text, owner.limits.textLength); });
    }
    engine::Value Value() const {
        return With([](auto&, doc::Element& here) { return ValueOf(here); });
    }
    void SetValue(const engine::Value& value) {
        With([&](auto& owner, doc::Element& here) { game::SetValue(here, value, owner.limits.textLength); });
    }
    // The first that is new.
    Held Add(Name markup) {
        const auto added = With([&](ScriptUiView& owner, doc::Element& here) {
            ScriptUi* const shown = EngineScripting::Options().scriptUi;
            return shown ? shown->Add(CurrentScript(), owner, here, markup) : nullptr;
        });
        return added ? std::make_shared<ElementHandle>(view, added) : nullptr;
    }
    void Remove() {
        With([&](ScriptUiView& owner, doc::Element& here) { owner.Remove(here); });
    }
    bool Style(Name property, Name value) {
        return With([&](auto&, doc::Element& here) { return UiMarkup::SetStyle(here, property, value); });
    }
    bool On(Name event, Name method) {
        return With([&](ScriptUiView& owner, doc::Element& here) {
            ScriptUi* const shown = EngineScripting::Options().scriptUi;
            return shown && shown->On(CurrentScript(), owner, here, event, method);
        });
    }
    int Count() const {
        return With([](auto&, doc::Element& here) { return int(here.Children().size()); });
    }
    Held Child(int index) const {
        const auto found = With([&](auto&, doc::Element& here) {
            const auto& all = here.Children();
            return index >= 0 && std::size_t(index) < all.size() ? all[std::size_t(index)] : nullptr;
        });
        return found ? std::make_shared<ElementHandle>(view, found) : nullptr;
    }
    void SetClass(Name name, bool on) {
        With([&](auto& owner, doc::Element& here) { owner.SetClass(here, name, on); });
    }

    static void Describe(engine::Type<ElementHandle>& t) {
        t.Name("VYRGames.Scripting.Engine.ScriptApi.VisualElement");
        t.Method("Find", &ElementHandle::Query).Takes({"name"});
        t.Method("Add", &ElementHandle::Add).Takes({"markup"});
        t.Method("Remove", &ElementHandle::Remove);
        t.Property("text", &ElementHandle::Text, &ElementHandle::SetText);
        t.Property("value", &ElementHandle::Value, &ElementHandle::SetValue);
        t.Method("Style", &ElementHandle::Style).Takes({"property", "value"});
        t.Method("On", &ElementHandle::On).Takes({"happening", "method"});
        t.Property("count", &ElementHandle::Count);
        t.Method("Child", &ElementHandle::Child).Takes({"index"});
        t.Method("Class", &ElementHandle::SetClass).Takes({"name", {"on", true}});
    }
};

struct Screens {
    static ScriptUi* Shown() { return EngineScripting::Options().scriptUi; }

    static ElementHandle::Held Show(Name name) {
        return Shown() ? ElementHandle::RootOf(Shown()->Show(CurrentScript(), name)) : nullptr;
    }
    static ElementHandle::Held Create(Name name, Name sheet) {
        return Shown() ? ElementHandle::RootOf(Shown()->Create(CurrentScript(), name, sheet)) : nullptr;
    }
    static ElementHandle::Held Root(Name name) {
        return Shown() ? ElementHandle::RootOf(Shown()->Find(CurrentScript(), name)) : nullptr;
    }
    static void Hide(Name name) {
        if (Shown()) Shown()->Hide(CurrentScript(), name);
    }

    // The same, for the player of one truck.
    using Truck = engine::SceneObject*;
    static ElementHandle::Held ShowFor(Truck truck, Name name) {
        return Shown() && truck ? ElementHandle::RootOf(Shown()->Show(CurrentScript(), name, truck)) : nullptr;
    }
    static ElementHandle::Held CreateFor(Truck truck, Name name, Name sheet) {
        return Shown() && truck ? ElementHandle::RootOf(Shown()->Create(CurrentScript(), name, sheet, truck)) : nullptr;
    }
    static ElementHandle::Held RootFor(Truck truck, Name name) {
        return Shown() && truck ? ElementHandle::RootOf(Shown()->Find(CurrentScript(), name, truck)) : nullptr;
    }
    static void HideFor(Truck truck, Name name) {
        if (Shown() && truck) Shown()->Hide(CurrentScript(), name, truck);
    }

    // Whose truck it is that uses a control now. The world knows who sits at this screen.
    static engine::SceneObject* Player() {
        if (const auto& actor = ScriptUiView::actor) return actor.Get();
        return EngineScripting::Options().localPlayer ? EngineScripting::Options().localPlayer() : nullptr;
    }
};

}  // namespace

void UiApi::Describe(engine::Type<UiApi>& t) {
    t.Name("VYRGames.Scripting.Engine.ScriptApi.UI");
    t.Method("Show", &Screens::Show).Takes({"name"});
    t.Method("Create", &Screens::Create).Takes({"name", {"sheet", ""}});
    t.Method("Root", &Screens::Root).Takes({"name"});
    t.Method("Hide", &Screens::Hide).Takes({"name"});
    t.Method("ShowFor", &Screens::ShowFor).Takes({"truck", "name"});
    t.Method("CreateFor", &Screens::CreateFor).Takes({"truck", "name", {"sheet", ""}});
    t.Method("RootFor", &Screens::RootFor).Takes({"truck", "name"});
    t.Method("HideFor", &Screens::HideFor).Takes({"truck", "name"});
    t.Property("Player", &Screens::Player);
}

}  // namespace game
