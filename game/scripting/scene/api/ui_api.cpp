#include "engine/types/callback.h"
#include "engine/types/type.h"
#include "game/scripting/host/ui/controls.h"
#include "game/scripting/host/ui/script_ui.h"
#include "game/scripting/scene/api/api.h"

namespace game {

namespace doc = engine::ui::doc;

namespace {

using Name = const std::string&;

// An element as a script holds it. It leads to no element outside its document, and does nothing once that is gone.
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
    // Returns the first element that was added.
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
        return With([&](auto&, doc::Element& here) {
            auto* const figure = dynamic_cast<ModElement*>(&here);
            return figure && property.starts_with("--") ? figure->Set(property.substr(2), value)
                                                        : UiMarkup::SetStyle(here, property, value);
        });
    }
    bool Listen(Name event, const ScriptUiView::Handler& handler) {
        return With([&](ScriptUiView& owner, doc::Element& here) {
            ScriptUi* const shown = EngineScripting::Options().scriptUi;
            return shown && shown->On(CurrentScript(), owner, here, event, handler);
        });
    }
    bool On(Name event, Name method) { return Listen(event, {.method = method}); }
    bool Do(Name event, std::function<void()> call) { return Listen(event, {.call = std::move(call)}); }

    std::string GetName() const {
        return With([](auto&, doc::Element& here) { return here.Name(); });
    }
    Held Parent() const {
        const auto above = With([](ScriptUiView& owner, doc::Element& here) {
            if (&here == owner.root.get()) return doc::Ptr<doc::Element>();
            return here.Parent() == owner.Content().root.get() ? owner.root : here.Parent()->shared_from_this();
        });
        return above ? std::make_shared<ElementHandle>(view, above) : nullptr;
    }
    std::vector<Held> FindAll(Name name, Name cls) const {
        std::vector<Held> all;
        With([&](auto&, doc::Element& here) {
            for (const auto& found : here.FindAll(name))
                if (cls.empty() || Has(*found, cls)) all.push_back(std::make_shared<ElementHandle>(view, found));
        });
        return all;
    }
    // Compares texts, since the engine would keep a Word made of `cls` for good.
    static bool Has(const doc::Element& element, Name cls) {
        return std::ranges::any_of(element.Classes(), [&](doc::Word each) { return each.Text() == cls; });
    }
    bool HasClass(Name cls) const {
        return With([&](auto&, doc::Element& here) { return Has(here, cls); });
    }

    // The element's box in units of the screen, which is 800 high. Empty until it was first shown.
    engine::Rect Box() const {
        return With([](auto&, doc::Element& here) {
            const engine::Rect box = here.World();
            return std::isnan(box.width) ? engine::Rect() : box;
        });
    }
    bool Visible() const {
        return With([](auto&, doc::Element& here) { return here.Resolved().Display() != doc::Display::None; });
    }
    void SetVisible(bool on) {
        With([&](auto&, doc::Element& here) { here.Inline().Display(on ? doc::Display::Flex : doc::Display::None); });
    }
    // The document's own root lies within the one that the script holds, and is another one after a change of its file.
    static std::span<const doc::Ptr<doc::Element>> ChildrenOf(const ScriptUiView& owner, const doc::Element& here) {
        return &here == owner.root.get() ? owner.Content().root->Children() : here.Children();
    }
    int Count() const {
        return With([](auto& owner, doc::Element& here) { return int(ChildrenOf(owner, here).size()); });
    }
    Held Child(int index) const {
        const auto found = With([&](auto& owner, doc::Element& here) {
            const auto all = ChildrenOf(owner, here);
            return index >= 0 && std::size_t(index) < all.size() ? all[std::size_t(index)] : nullptr;
        });
        return found ? std::make_shared<ElementHandle>(view, found) : nullptr;
    }
    std::vector<Held> Children() const {
        return With([&](auto& owner, doc::Element& here) {
            std::vector<Held> all;
            for (const auto& child : ChildrenOf(owner, here)) all.push_back(std::make_shared<ElementHandle>(view, child));
            return all;
        });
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
        t.Method("On", &ElementHandle::Do).Takes({"happening", "call"});
        t.Property("name", &ElementHandle::GetName);
        t.Property("parent", &ElementHandle::Parent);
        t.Method("FindAll", &ElementHandle::FindAll).Takes({{"name", ""}, {"ofClass", ""}});
        t.Method("HasClass", &ElementHandle::HasClass).Takes({"name"});
        t.Property("visible", &ElementHandle::Visible, &ElementHandle::SetVisible);
        t.Property("x", [](const ElementHandle& e) { return e.Box().x; });
        t.Property("y", [](const ElementHandle& e) { return e.Box().y; });
        t.Property("width", [](const ElementHandle& e) { return e.Box().width; });
        t.Property("height", [](const ElementHandle& e) { return e.Box().height; });
        t.Property("count", &ElementHandle::Count);
        t.Method("Child", &ElementHandle::Child).Takes({"index"});
        t.Method("Children", &ElementHandle::Children);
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

    // The same calls, for the screen of a single player, who has this truck.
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

    // The truck of whoever uses a control now. The world knows who sits at this screen.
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
    t.Property("Sender", &Screens::Player);
}

}  // namespace game
