#include "game/scripting/host/ui/mirror/host.h"

#include "engine/core/log.h"
#include "engine/ui/doc/cascade.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/units.h"
#include "game/scripting/host/ui/controls.h"

namespace game {
namespace {

using namespace doc;

bool Sees(int8_t audience, int8_t slot) { return audience == Everyone || audience == slot; }

// Clients have none of a mod's style sheets, so the styles from these are sent as if they were inline. The strongest comes
// last.
std::vector<const StyleSet*> StylesOf(Element& element, const Element& root) {
    std::vector<Element*> above{&element};
    while (above.back() != &root) above.push_back(above.back()->Parent());
    std::vector<Cascade::Match> matches;
    int number = 0;
    for (auto holder = above.rbegin(); holder != above.rend(); ++holder)
        for (const engine::Ref<StyleSheet>& sheet : (*holder)->Sheets())
            if (sheet) Cascade::Collect(*sheet, number++, element, matches);
    std::ranges::sort(matches, {}, &Cascade::Match::Order);
    std::vector<const StyleSet*> styles;
    for (const Cascade::Match& match : matches) styles.push_back(match.set);
    styles.push_back(&SetOf(element.Inline()));
    return styles;
}

template <class T> bool Change(Element& element, T value) {
    auto* const field = dynamic_cast<ProgressBar*>(&element) ? nullptr : dynamic_cast<Field<T>*>(&element);
    if (field) field->Set(std::move(value));
    return field != nullptr;
}

bool ApplyInput(Element& element, const MirrorInput& input) {
    switch (input.kind) {
        case InputKind::Click:
            if (dynamic_cast<Button*>(&element)) return element.Send(Submit()), true;
            return element.picks && (element.Send(Click()), true);
        case InputKind::ChangeBool: return Change(element, input.number != 0);
        case InputKind::ChangeInt:
            if (auto* dropdown = dynamic_cast<Dropdown*>(&element)) return dropdown->Choose(input.number), true;
            return Change<int>(element, input.number);
        case InputKind::ChangeFloat: return std::isfinite(input.real) && Change(element, input.real);
        case InputKind::ChangeText:
            const auto* field = dynamic_cast<TextField*>(&element);
            if (!field || field->edit.readOnly) return false;
            return Change(element,
                          input.text.substr(0, field->edit.limit > 0 ? engine::ui::ByteAt(input.text, field->edit.limit)
                                                                     : input.text.npos));
    }
    return false;
}

}  // namespace

// ---- Watching

void ScriptUiMirrorHost::Capture(const void* key, const Ptr<Element>& root, std::string_view layer, int8_t audience,
                                 MirrorFiles files) {
    Close([&](const HostDoc& known) { return known.key == key && (known.root != root || known.audience != audience); });
    auto document = std::ranges::find(docs_, key, &HostDoc::key);
    if (document == docs_.end()) {
        document = docs_.insert(docs_.end(), {++lastId_, key, root, audience, std::string(layer), std::move(files)});
        WriteOpening({document->ops}, *document);
    }
    document->seen = cycle_;
    WalkBelow(*document, *root, -document->id);
    std::erase_if(document->elements, [&](const auto& known) {
        if (known.second.seen != cycle_) MirrorWriter{document->ops}.Put(Op::Remove, known.second.id);
        return known.second.seen != cycle_;
    });
}

void ScriptUiMirrorHost::WalkBelow(HostDoc& document, Element& parent, int32_t parentId) {
    const MirrorWriter ops{document.ops};
    int16_t index = 0;
    for (const Ptr<Element>& element : parent.Children()) {
        auto known = document.elements.find(element);
        if (known == document.elements.end()) {
            known = document.elements.emplace(element, HostElem{++lastId_, parentId, index, cycle_}).first;
            ops.Put(Op::Add, lastId_, parentId, index, KindOf(*element));
        }
        HostElem& stored = known->second;
        if (stored.parent != parentId || stored.index != index) ops.Put(Op::Move, stored.id, parentId, index);
        stored.parent = parentId, stored.index = index++, stored.seen = cycle_;
        Encode(document, *element, scratch_);
        WriteChanges(ops, stored.id, stored.state, scratch_);
        std::swap(stored.state, scratch_);
        if (HostsChildren(*element)) WalkBelow(document, *element, stored.id);
    }
}

void ScriptUiMirrorHost::Encode(const HostDoc& document, Element& element, State& state) const {
    const auto anew = [](engine::Bytes& bytes) { return bytes.clear(), MirrorWriter{bytes}; };
    anew(state.name).Append(engine::AsBytes(element.Name()));
    anew(state.classes);
    for (const Word cls : element.Classes())
        MirrorWriter{state.classes}.Append(engine::AsBytes((state.classes.empty() ? "" : " ") + cls.Text()));
    anew(state.text).Append(engine::AsBytes(TextOf(element)));
    anew(state.flags).Put(uint8_t((element.EnabledSelf() ? FlagEnabled : 0) | (element.picks ? FlagClickable : 0)));
    WriteValue(element, anew(state.value));
    WriteExtra(element, anew(state.extra), document.files);

    for (engine::Bytes& property : state.style) property.clear();
    for (const StyleSet* style : StylesOf(element, *document.root))
        style->given.Each([&](StyleProperty property) {
            const int i = int(property);
            if (i < StyleProps::Count && !StyleProps::Write(i, *style, anew(state.style[i]), fonts_)) state.style[i].clear();
        });
}

void ScriptUiMirrorHost::WriteChanges(MirrorWriter to, int32_t id, const State& before, const State& now) {
    for (const auto& [op, text] :
         {std::pair{Op::Name, &State::name}, {Op::Classes, &State::classes}, {Op::Text, &State::text}})
        if (now.*text != before.*text) to.Put(op, id), to.String(engine::AsText(now.*text));
    if (now.flags != before.flags) to.Put(Op::Flags, id), to.Append(now.flags);
    // The client holds a value to the range that it knows from the extra data, so the value is sent after that, and again
    // when the range changes.
    for (const auto& [op, part] : {std::pair{Op::Extra, &State::extra}, {Op::Value, &State::value}}) {
        if (now.*part == before.*part && (now.extra == before.extra || (now.*part).empty())) continue;
        const bool fits = (now.*part).size() <= UINT16_MAX;
        if (!fits) engine::Log::Warning("A value of a script's UI is too long to be sent");
        to.Put(op, id, uint16_t(fits ? (now.*part).size() : 0));
        if (fits) to.Append(now.*part);
    }

    uint8_t count = 0;
    for (int i = 0; i < StyleProps::Count; i++) count += now.style[i] != before.style[i];
    if (count > 0) to.Put(Op::Style, id, count);
    for (uint8_t i = 0; i < StyleProps::Count; i++)
        if (now.style[i] != before.style[i]) to.Put(i, !now.style[i].empty()), to.Append(now.style[i]);
}

void ScriptUiMirrorHost::EndCapture() {
    Close([this](const HostDoc& document) { return document.seen != cycle_; });
}

void ScriptUiMirrorHost::Close(const std::function<bool(const HostDoc&)>& isOver) {
    for (auto document = docs_.rbegin(); document != docs_.rend(); ++document)
        if (isOver(*document)) closed_.emplace_back(document->id, document->audience);
    std::erase_if(docs_, isOver);
}

// ---- Blocks

void ScriptUiMirrorHost::WriteOpening(MirrorWriter to, const HostDoc& document) {
    to.Put(Op::DocOpen, document.id), to.String(document.layer), to.Put(document.audience != Everyone);
}

void ScriptUiMirrorHost::WriteStored(MirrorWriter to, const HostDoc& document, Element& parent) {
    for (const Ptr<Element>& element : parent.Children()) {
        const auto known = document.elements.find(element);
        if (known == document.elements.end()) continue;
        const HostElem& stored = known->second;
        to.Put(Op::Add, stored.id, stored.parent, stored.index, KindOf(*element));
        WriteChanges(to, stored.id, {}, stored.state);
        if (HostsChildren(*element)) WriteStored(to, document, *element);
    }
}

engine::Bytes ScriptUiMirrorHost::DiffFor(int8_t slot) const {
    engine::Bytes block;
    for (const HostDoc& document : docs_)
        if (Sees(document.audience, slot)) MirrorWriter{block}.Append(document.ops);
    for (const auto& [id, audience] : closed_)
        if (Sees(audience, slot)) MirrorWriter{block}.Put(Op::DocClose, id);
    return block;
}

std::vector<engine::Bytes> ScriptUiMirrorHost::FullFor(int8_t slot, std::size_t most) const {
    std::vector<engine::Bytes> blocks(1);
    for (const HostDoc& document : docs_) {
        if (!Sees(document.audience, slot)) continue;
        engine::Bytes one;
        WriteOpening({one}, document), WriteStored({one}, document, *document.root);
        if (!blocks.back().empty() && blocks.back().size() + one.size() > most) blocks.emplace_back();
        MirrorWriter{blocks.back()}.Append(one);
    }
    return blocks;
}

void ScriptUiMirrorHost::ClearOps() {
    for (HostDoc& document : docs_) document.ops.clear();
    closed_.clear();
}

bool ScriptUiMirrorHost::Dispatch(int8_t slot, const MirrorInput& input) {
    for (const HostDoc& document : docs_)
        for (const auto& [element, stored] : document.elements)
            if (stored.id == input.id)
                return Sees(document.audience, slot) && element->OnPanel() && element->Enabled() &&
                       ApplyInput(*Ptr<Element>(element), input);
    return false;
}

}  // namespace game
