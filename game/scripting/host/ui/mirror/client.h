#pragma once

#include <set>

#include "engine/core/event.h"
#include "game/scripting/host/ui/input_guard.h"
#include "game/scripting/host/ui/markup.h"
#include "game/scripting/host/ui/mirror/element_codec.h"

namespace game {

// Where no script runs: builds the host's elements from its blocks, and sends back what the player does. The host is a
// stranger, so all the limits of a mod's own documents hold here again. Main thread.
class ScriptUiMirrorClient {
public:
    static constexpr double ChangeSendSeconds = 0.1;
    // Seconds after a change by the player. Until then, values from the host are older, and are held back
    static constexpr double LocalEchoSeconds = 0.5;
    using Send = std::function<void(const MirrorInput&)>;

    explicit ScriptUiMirrorClient(MirrorFonts fonts = {}, UiLimits limits = {})
        : fonts_(std::move(fonts)), limits_(limits) {}
    ScriptUiMirrorClient(const ScriptUiMirrorClient&) = delete;
    ~ScriptUiMirrorClient() { ClearClient(); }

    void AttachClient(doc::Ptr<doc::Element> root, const IScriptUiArea*, Send, MirrorSvgLoader);
    // Throws a FormatError for a block that cannot be read, or that takes too long. What came before the fault stays; ask for a full one.
    void Apply(engine::Span block);
    void TickClient();  // each frame
    void ClearClient();
    int ClientElementCount() const { return int(elements_.size()); }

private:
    struct ClientDoc {
        doc::Ptr<doc::Element> container;
        std::string capKey;  // documents with the same key share the limit maxElements
    };
    struct ClientElem {
        doc::Ptr<doc::Element> element;
        int32_t document;
        bool hostEnabled = true, clickable = false;
        double echoUntil = 0;
        engine::Bytes held{};  // a value from the host that is held back until echoUntil
        engine::Subscription click{};
    };

    void ApplyOp(MirrorReader&);
    void ApplySetting(Op, ClientElem&, MirrorReader&);
    void OpenDoc(int32_t id, std::string_view layer, bool personal);
    void CloseDoc(int32_t id);
    void Add(int32_t id, int32_t parent, int index, uint8_t kind);
    void Insert(const ClientElem&, int32_t parent, int index);
    int32_t DocumentOf(int32_t parent) const;
    void RemoveTree(doc::Ptr<doc::Element>);
    bool MayKeep(std::string_view word);
    void Settle();
    void GuardControls();

    void Listen(int32_t id, ClientElem&);
    void Changed(MirrorInput);
    void SendClick(int32_t id);
    void FlushChanges();

    MirrorFonts fonts_;
    UiLimits limits_;
    doc::Ptr<doc::Element> root_;
    const IScriptUiArea* area_ = nullptr;
    Send send_;
    MirrorSvgLoader svg_;

    std::map<std::string, doc::Ptr<doc::Element>, std::less<>> layers_;
    std::map<int32_t, ClientDoc> docs_;
    std::map<int32_t, ClientElem> elements_;
    std::map<int32_t, MirrorInput> pending_;
    std::set<std::string, std::less<>> words_;
    DrawingBudget budget_;
    double nextSend_ = 0;
    double effort_ = 0, lastApplied_ = 0;  // what blocks have taken of late, in seconds
    bool applying_ = false;
};

}  // namespace game
