#pragma once

#include <functional>
#include <vector>

#include "engine/scene/behaviour.h"
#include "engine/ui/doc/basics.h"

namespace engine::ui::doc {
class Document;
class PanelSettings;
}  // namespace engine::ui::doc

namespace game {

namespace doc = engine::ui::doc;

// Copies of "UI/RuntimePanelSettings". The caller destroys them.
namespace UIPanelSettingsFactory {

inline constexpr engine::Size HudReferenceResolution{1422, 800};

doc::PanelSettings& Create(int sortingOrder);
doc::PanelSettings& CreateHud(int sortingOrder);  // always 800 units high
// At least 1100 units wide and 800 high, for what lies on menus, which are smaller in a narrow window, and on displays of a
// run, which aren't: this is between the two.
doc::PanelSettings& CreateDialog(int sortingOrder);
// At least 1200 units wide and 800 high, for screens with much beside each other: all on them is smaller in a window that
// isn't wide.
doc::PanelSettings& CreateWorkbench(int sortingOrder);

}  // namespace UIPanelSettingsFactory

// The base of screens that are documents. It shows the document, waits until its elements are there, lets the screen hook
// itself to them, and takes every hook away again when the screen is switched off.
class UXMLController : public engine::Behaviour {
public:
    doc::Document* Doc() const;
    doc::Ptr<doc::Element> Root() const;
    bool IsWired() const { return wired_; }

    void OnStart() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnDestroy() override;
    static void Describe(engine::Type<UXMLController>&);

protected:
    virtual doc::Document* ResolveDocument();                              // the document on this component's object
    virtual doc::PanelSettings* CreatePanelSettings() { return nullptr; }  // nullptr: the document has some
    virtual void ConfigureDocument(doc::Document&) {}

    // False: something is missing yet, ask again in the next frame. Look for everything first, then hook.
    virtual bool WireUI(doc::Element& root) = 0;
    virtual void OnWired() {}
    virtual void OnUnwire() {}  // called once, when this component is destroyed

    // Hooks that end by themselves. Missing elements are ignored.
    void WireClick(const doc::Ptr<doc::Button>&, std::function<void()>);
    void WireClickable(const doc::Ptr<doc::Element>&, std::function<void()>);
    template <class E> void WireCallback(const doc::Ptr<doc::Element>& element, std::function<void(E&)> call) {
        if (element) TrackUnwire([element, listener = element->On<E>(std::move(call))] { element->Off(listener); });
    }
    template <class T>
    void WireValueChanged(const doc::Ptr<doc::Element>& field, std::function<void(doc::Changed<T>&)> call) {
        WireCallback<doc::Changed<T>>(field, std::move(call));
    }
    // Gives it this class while it is narrower, so that its style sheet can do with less: by itself, as in half of a desktop.
    void WireShape(const doc::Ptr<doc::Element>&, doc::Word cls = "upright", float width = 900);
    void TrackUnwire(std::function<void()>);
    void TrackDispose(engine::Object&);  // destroys the object together with this

    static void AddStyleSheet(doc::Element* target, std::string_view resourcePath);  // does nothing if either is missing
    doc::Ptr<doc::Element> FindElement(std::string_view name) const;                 // null: none, or not wired

    void WarnNullTarget(std::string_view operation) const;
    void Trace(std::string_view what) const;

private:
    using Actions = std::vector<std::function<void()>>;

    engine::Task<void> WireRoutine();
    bool TryWire(doc::Element& root);
    void GiveUp(std::string_view why);
    void RunAll(Actions&, std::string_view what);

    engine::Ref<doc::Document> doc_;
    engine::Ref<doc::PanelSettings> ownedPanelSettings_;
    bool wired_ = false;
    Actions unwireActions_, disposeActions_;
};

}  // namespace game
