#include "game/scripting/host/ui/view.h"

#include "engine/types/convert.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/fields.h"
#include "game/scripting/host/ui/controls.h"

namespace game {
namespace {

constexpr std::size_t kMostClassNames = 256, kLongestClassName = 64;  // the engine keeps each name for good

}  // namespace

ScriptUiView::ScriptUiView(std::string name, const UiLimits& limits, std::shared_ptr<ViewContent> content,
                           engine::SceneObject* owner)
    : name(std::move(name)), owner(owner), isForOne(owner), limits(limits) {
    Replace(std::move(content));
}

void ScriptUiView::Replace(std::shared_ptr<ViewContent> content) {
    clicks_.clear();
    root->Clear();
    content_ = std::move(content);
    inputs_ = std::make_shared<std::vector<Input>>();
    for (const UiBinding& binding : content_->bindings) Listen(binding);
    root->Add(content_->root);
    IgnorePointer(*root);
}

std::expected<doc::Ptr<doc::Element>, UiDiagnostic> ScriptUiView::Add(const ModScript& script, doc::Element& parent,
                                                                      std::string_view markup, UiUsage others) {
    const std::size_t before = content_->bindings.size();
    doc::Element& into = &parent == root.get() ? *content_->root : parent;
    auto added = content_->Add(script, into, markup, limits, others);
    for (std::size_t i = before; i < content_->bindings.size(); i++) Listen(content_->bindings[i]);
    IgnorePointer(*root);
    return added;
}

void ScriptUiView::Remove(doc::Element& element) {
    if (&element != root.get() && &element != content_->root.get()) content_->Remove(element);
}

void ScriptUiView::Listen(const UiBinding& binding) {
    doc::Element& element = *binding.element;
    if (!binding.onClick.empty()) {
        const auto click = [inputs = inputs_, method = binding.onClick] { inputs->push_back({"", {method}, {}}); };
        if (auto* button = dynamic_cast<doc::Button*>(&element)) clicks_.push_back(button->clicked.Add(click));
        else element.On<doc::Click>([click](doc::Click&) { click(); });
    }
    if (binding.field.empty() && binding.onChange.empty()) return;
    const auto change = [inputs = inputs_, field = binding.field, method = binding.onChange](auto& event) {
        if (event.target.get() == event.current) inputs->push_back({field, {method}, event.now});
    };
    element.On<doc::Changed<bool>>(change), element.On<doc::Changed<int>>(change);
    element.On<doc::Changed<float>>(change), element.On<doc::Changed<std::string>>(change);
}

// A view for a player at another screen is moved out of sight to the side: its look is worked out here all the same.
bool ScriptUiView::Guard(const IScriptUiArea* area, bool inputAllowed, bool isShownHere) {
    IgnorePointer(*root);
    root->Inline().Translate(doc::Shift{doc::Percent(isShownHere ? 0 : -300), 0});
    if (!inputAllowed) inputs_->clear();
    if (!inputAllowed || !isShownHere) root->Blur();
    bool allFit = true;
    for (const doc::Ptr<doc::Element>& control : content_->controls) {
        if (auto* dropdown = inputAllowed ? nullptr : dynamic_cast<doc::Dropdown*>(control.get())) dropdown->CloseList();
        allFit &= GuardControl(*control, {area, limits.maxInputScreenShare, true, inputAllowed});
    }
    return allFit;
}

void ScriptUiView::Deliver(ModSession& session, const ModScriptPtr& script) {
    const ScriptInstance& instance = script->behaviour.instance;
    for (const Input& input : std::exchange(*inputs_, {})) {
        actor = input.actor;
        if (!input.field.empty())
            session.Run(script, [&] {
                const engine::TypeRecord* type = instance.Get(input.field).Type();
                if (const auto value = type ? engine::Convert(input.value, *type) : std::optional(input.value))
                    instance.Set(input.field, *value);
            });
        if (!input.handler.method.empty()) session.CallOn(script, input.handler.method);
        if (input.handler.call) session.Run(script, input.handler.call);
    }
    actor = nullptr;
}

void ScriptUiView::Refresh(ModSession& session, const ModScriptPtr& script) {
    const std::shared_ptr<ViewContent> content = content_;
    content->StyleFigures();
    const ScriptInstance& instance = script->behaviour.instance;
    session.Run(script, [&] {
        for (std::size_t i = 0; i < content->bindings.size(); i++) {  // by index, since the script may change the list
            const UiBinding binding = content->bindings[i];
            doc::Element& element = *binding.element;
            if (!binding.text.empty()) SetText(element, BindingPath::Format(instance, binding.text), limits.textLength);
            if (!binding.field.empty()) SetValue(element, instance.Get(binding.field), limits.textLength);
        }
    });
}

bool ScriptUiView::On(doc::Element& element, std::string_view event, const Handler& handler, UiUsage others) {
    if (handler.method.empty() && !handler.call) return false;
    if (others.bindings + content_->usage.bindings >= limits.maxBindings) return false;
    const auto heard = [inputs = inputs_, handler] { inputs->push_back({"", handler, {}}); };
    const auto listen = [&]<class E> { element.On<E>([heard](E& e) { e.target.get() == e.current ? heard() : void(); }); };
    if (event == "click") {
        if (auto* button = dynamic_cast<doc::Button*>(&element)) clicks_.push_back(button->clicked.Add(heard));
        else element.On<doc::Click>([heard](doc::Click&) { heard(); });
    } else if (event == "change") {
        listen.operator()<doc::Changed<bool>>(), listen.operator()<doc::Changed<int>>();
        listen.operator()<doc::Changed<float>>(), listen.operator()<doc::Changed<std::string>>();
    } else if (event == "press") element.On<doc::PointerDown>([heard](doc::PointerDown&) { heard(); });
    else if (event == "release") element.On<doc::PointerUp>([heard](doc::PointerUp&) { heard(); });
    else if (event == "move") element.On<doc::PointerMove>([heard](doc::PointerMove&) { heard(); });
    else if (event == "enter") listen.operator()<doc::PointerEnter>();
    else if (event == "leave") listen.operator()<doc::PointerLeave>();
    else if (event == "layout") listen.operator()<doc::GeometryChanged>();
    else return false;

    const doc::Ptr<doc::Element> held = element.shared_from_this();
    const bool takesPointer = event != "change" && event != "layout";
    if (takesPointer && !std::ranges::count(content_->controls, held)) content_->controls.push_back(held);
    content_->usage.bindings++;
    content_->bindings.push_back({.element = held, .isHandler = true});
    return true;
}

void ScriptUiView::SetClass(doc::Element& element, const std::string& name, bool on) {
    if (name.empty() || name.size() > kLongestClassName) return;
    if (classNames_.size() < kMostClassNames) classNames_.insert(name);
    if (classNames_.contains(name)) element.Class(name, on);
}

}  // namespace game
