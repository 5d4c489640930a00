#include "game/scripting/host/ui/mirror/client.h"

#include <time.h>

#include "engine/core/time.h"
#include "engine/types/codec.h"
#include "engine/ui/doc/controls.h"
#include "game/scripting/host/ui/controls.h"
#include "game/scripting/host/ui/surface.h"

namespace game {
namespace {

using namespace doc;

// A host would otherwise get round maxElements with ever new layers.
constexpr std::size_t kMostLayers = 32, kMostDocuments = 256, kMostElements = 2000;
constexpr std::size_t kMostWords = 4096, kLongestWord = 128, kMostClasses = 64;  // the engine keeps each name for good
// How much of this game's time a host may use: seconds at once, and a share in the long run
constexpr double kMostEffort = 0.5, kShareOfTime = 0.1;
constexpr int kSpareDepth = 8;  // extra depth for the inner parts of controls, and for a tree that is half rearranged

int HeightOf(const Element& element) {
    int below = 0;
    for (const Ptr<Element>& part : element.Parts()) below = std::max(below, HeightOf(*part));
    return below + 1;
}

// Processor time of this thread alone, so that a busy machine makes no difference.
double Worked() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

struct Applying {
    bool& flag;
    explicit Applying(bool& applying) : flag(applying) { flag = true; }
    ~Applying() { flag = false; }
};

}  // namespace

void ScriptUiMirrorClient::AttachClient(Ptr<Element> root, const IScriptUiArea* area, Send send, MirrorSvgLoader svg) {
    root_ = std::move(root), area_ = area, send_ = std::move(send), svg_ = std::move(svg);
}

// ---- From the host

void ScriptUiMirrorClient::Apply(engine::Span block) {
    if (!root_) return;
    const Applying applying(applying_);
    const double begun = Worked(), now = engine::Time::Unscaled();
    effort_ = std::max(effort_ - kShareOfTime * (now - std::exchange(lastApplied_, now)), 0.);
    const auto end = [&] { Settle(), effort_ += Worked() - begun; };
    try {
        for (MirrorReader from{block}; !from.rest.empty(); ApplyOp(from))
            if (effort_ + Worked() - begun > kMostEffort) throw engine::FormatError("it takes too long");
    } catch (const engine::FormatError&) {
        end();
        throw;
    }
    end();
}

void ScriptUiMirrorClient::ApplyOp(MirrorReader& from) {
    const auto op = from.Get<Op>();
    if (op < Op::DocOpen || op > Op::Extra) throw engine::FormatError("unknown mirror op " + std::to_string(int(op)));
    const auto id = from.Get<int32_t>();
    const auto known = elements_.find(id);
    if (op == Op::DocOpen) {
        const std::string_view layer = from.String();
        OpenDoc(id, layer, from.Bool());
    } else if (op == Op::DocClose) {
        CloseDoc(id);
    } else if (op == Op::Add || op == Op::Move) {
        const auto parent = from.Get<int32_t>();
        const auto index = from.Get<int16_t>();
        if (op == Op::Add) Add(id, parent, index, from.Get<uint8_t>());
        else if (known != elements_.end()) Insert(known->second, parent, index);
    } else if (known == elements_.end()) {
        // Settings of an unknown element are read all the same, so that the rest of the block stays readable
        ClientElem discard{std::make_shared<Element>(), 0};
        ApplySetting(op, discard, from);
    } else if (op == Op::Remove) {
        RemoveTree(known->second.element);
    } else {
        ApplySetting(op, known->second, from);
    }
}

void ScriptUiMirrorClient::ApplySetting(Op op, ClientElem& target, MirrorReader& from) {
    Element& element = *target.element;
    if (op == Op::Name) {
        const std::string_view name = from.String();
        element.SetName(MayKeep(name) ? name : "");
    } else if (op == Op::Classes) {
        element.SetClasses("");
        for (std::string_view rest = from.String(); !rest.empty() && element.Classes().size() < kMostClasses;) {
            const std::string_view name = rest.substr(0, rest.find(' '));
            if (MayKeep(name)) element.Class(name);
            rest.remove_prefix(std::min(name.size() + 1, rest.size()));
        }
    } else if (op == Op::Text) {
        SetText(element, from.String(), limits_.textLength);
    } else if (op == Op::Flags) {
        const auto flags = from.Get<uint8_t>();
        element.Enable(target.hostEnabled = flags & FlagEnabled);
        target.clickable = flags & FlagClickable;
    } else if (op == Op::Style) {
        for (int count = from.Get<uint8_t>(); count > 0; count--) {
            const int property = from.Get<uint8_t>();
            from.Bool() ? StyleProps::Read(property, element.Inline(), from, fonts_)
                        : StyleProps::Clear(property, element.Inline());
        }
    } else if (op == Op::Value || op == Op::Extra) {
        const engine::Span bytes = from.Take(from.Get<uint16_t>());
        if (bytes.empty()) return;
        if (op == Op::Extra) return ReadExtra(element, {bytes}, svg_, limits_.textLength);
        if (isTypingForbidden && IsTypedInto(element)) return;  // the text in the field may be another player's
        target.held.clear();
        if (engine::Time::Unscaled() < target.echoUntil) target.held.assign(bytes.begin(), bytes.end());
        else ReadValue(element, {bytes}, limits_.textLength);
    }
}

bool ScriptUiMirrorClient::MayKeep(std::string_view word) {
    if (!word.empty() && word.size() <= kLongestWord && words_.size() < kMostWords) words_.emplace(word);
    return words_.contains(word);
}

void ScriptUiMirrorClient::OpenDoc(int32_t id, std::string_view layerName, bool personal) {
    CloseDoc(id);
    auto layer = layers_.find(layerName);
    if (id <= 0 || docs_.size() >= kMostDocuments) return;
    if (layer == layers_.end()) {
        if (layers_.size() >= kMostLayers || layerName.size() > kLongestWord) return;
        layer = layers_.emplace(layerName, MakeOverlay("script-ui-mirror-" + std::string(layerName))).first;
        root_->Add(layer->second);
    }
    docs_[id] = {MakeOverlay(""), std::string(layerName) + (personal ? "/own" : "")};
    layer->second->Add(docs_[id].container);
}

void ScriptUiMirrorClient::CloseDoc(int32_t id) {
    if (const auto document = docs_.extract(id)) RemoveTree(document.mapped().container);
}

void ScriptUiMirrorClient::RemoveTree(Ptr<Element> top) {
    top->Remove();
    std::erase_if(elements_, [&](const auto& known) { return known.second.element->IsUnder(*top); });
    std::erase_if(pending_, [&](const auto& change) { return !elements_.contains(change.first); });
}

int32_t ScriptUiMirrorClient::DocumentOf(int32_t parent) const {  // 0: there is no such parent
    if (parent > 0) return elements_.contains(parent) ? elements_.at(parent).document : 0;
    return parent != INT32_MIN && docs_.contains(-parent) ? -parent : 0;
}

void ScriptUiMirrorClient::Add(int32_t id, int32_t parent, int index, uint8_t kind) {
    const int32_t document = DocumentOf(parent);
    if (!document || elements_.contains(id) || elements_.size() >= kMostElements) return;
    const std::string& capKey = docs_.at(document).capKey;
    const auto sharesCap = [&](const auto& known) { return docs_.at(known.second.document).capKey == capKey; };
    if (std::ranges::count_if(elements_, sharesCap) >= limits_.maxElements) return;

    ClientElem made{MakeKind(kind), document};
    made.element->focusable = false;
    Insert(made, parent, index);
    if (made.element->Parent()) Listen(id, elements_.emplace(id, std::move(made)).first->second);
}

// Moves an element, but not into another document, a control or itself, and not too deep.
void ScriptUiMirrorClient::Insert(const ClientElem& moved, int32_t parent, int index) {
    if (DocumentOf(parent) != moved.document) return;
    Element &top = *docs_.at(moved.document).container, &into = parent > 0 ? *elements_.at(parent).element : top;
    Element& element = *moved.element;
    if (!HostsChildren(into) || into.IsUnder(element)) return;
    int depth = HeightOf(element);
    for (const Element* above = &into; above != &top; above = above->Parent()) depth++;
    if (depth > limits_.maxDepth + kSpareDepth || (element.Parent() == &into.Content() && element.Index() == index)) return;
    element.Remove();
    into.Insert(std::clamp(index, 0, int(into.Children().size())), moved.element);
}

void ScriptUiMirrorClient::Settle() {
    std::vector<VectorElement*> drawings;
    for (const auto& [id, known] : elements_)
        if (auto* drawing = dynamic_cast<VectorElement*>(known.element.get())) drawings.push_back(drawing);
    budget_.ShareAmong(drawings);
    GuardControls();
}

void ScriptUiMirrorClient::GuardControls() {
    for (const auto& [name, layer] : layers_) IgnorePointer(*layer);
    for (const auto& [id, known] : elements_)
        if (known.clickable) GuardControl(*known.element, {area_, limits_.maxInputScreenShare, known.hostEnabled});
}

void ScriptUiMirrorClient::ClearClient() {
    for (const auto& [name, layer] : std::exchange(layers_, {})) layer->Remove();
    docs_.clear(), elements_.clear(), pending_.clear();
}

void ScriptUiMirrorClient::TickClient() {
    const double now = engine::Time::Unscaled();
    budget_.Refill();
    GuardControls();
    if (!pending_.empty() && now >= nextSend_) nextSend_ = now + ChangeSendSeconds, FlushChanges();

    const Applying applying(applying_);
    for (auto& [id, known] : elements_) {
        if (known.held.empty() || now < known.echoUntil) continue;
        try {
            ReadValue(*known.element, {std::exchange(known.held, {})}, limits_.textLength);
        } catch (const engine::FormatError&) {  // the value came with an earlier block, and must not make this frame fail
        }
    }
}

// ---- To the host

void ScriptUiMirrorClient::Listen(int32_t id, ClientElem& known) {
    using enum InputKind;
    Element* const element = known.element.get();
    const auto onChange = [&]<class T>(T, auto input) {
        element->On<doc::Changed<T>>([this, input](doc::Changed<T>& event) {
            if (event.target.get() == event.current) Changed(input(event.now));
        });
    };
    if (auto* button = dynamic_cast<Button*>(element)) {
        known.click = button->clicked.Add([this, id] { SendClick(id); });
    } else if (auto* dropdown = dynamic_cast<Dropdown*>(element)) {
        onChange(std::string(), [id, dropdown](auto&) { return MirrorInput{id, ChangeInt, dropdown->Index()}; });
    } else if (dynamic_cast<AnyField*>(element) && !dynamic_cast<ProgressBar*>(element)) {
        onChange(bool(), [id](bool now) { return MirrorInput{id, ChangeBool, now}; });
        onChange(int(), [id](int now) { return MirrorInput{id, ChangeInt, now}; });
        onChange(float(), [id](float now) { return MirrorInput{id, ChangeFloat, 0, now}; });
        onChange(std::string(), [id](const std::string& now) { return MirrorInput{id, ChangeText, 0, 0, now}; });
    } else {
        element->On<doc::Click>([this, id](doc::Click& event) {
            // Only for the element that was clicked: on the host, the click goes on to those above by itself
            if (event.target.get() == event.current) SendClick(id);
        });
    }
}

void ScriptUiMirrorClient::Changed(MirrorInput input) {
    const auto known = elements_.find(input.id);
    if (applying_ || known == elements_.end()) return;
    if (isTypingForbidden && IsTypedInto(*known->second.element)) return;
    known->second.echoUntil = engine::Time::Unscaled() + LocalEchoSeconds;
    pending_[known->first] = std::move(input);
}

void ScriptUiMirrorClient::SendClick(int32_t id) {
    if (applying_) return;
    FlushChanges();  // the script must see the values that the player saw when they clicked
    if (send_) send_({id});
}

void ScriptUiMirrorClient::FlushChanges() {
    for (const auto& [id, input] : std::exchange(pending_, {}))
        if (send_) send_(input);
}

}  // namespace game
