#pragma once

#include <list>

#include "game/scripting/host/ui/mirror/element_codec.h"

namespace game {

constexpr int8_t Everyone = -1;  // as an audience; the others are slots of clients

// Where scripts run: turns their elements into operations, and takes what the clients did. Main thread. One cycle:
//     BeginCapture();  Capture(...) for each view;  EndCapture();  DiffFor(slot) or FullFor(slot) for each client;  ClearOps();
class ScriptUiMirrorHost {
public:
    explicit ScriptUiMirrorHost(MirrorFonts fonts = {}) : fonts_(std::move(fonts)) {}

    void BeginCapture() { cycle_++; }
    // Captures everything under the root, with the style that its own sheets give it. `key` identifies the view.
    void Capture(const void* key, const doc::Ptr<doc::Element>& root, std::string_view layer, int8_t audience, MirrorFiles);
    void EndCapture();  // closes documents that weren't captured this time

    engine::Bytes DiffFor(int8_t slot) const;  // empty: nothing to send
    // All documents, in blocks of so many bytes where there are several. No document is split between blocks.
    std::vector<engine::Bytes> FullFor(int8_t slot, std::size_t most) const;
    engine::Bytes FullFor(int8_t slot) const { return FullFor(slot, SIZE_MAX)[0]; }
    void ClearOps();

    bool Dispatch(int8_t slot, const MirrorInput&);  // false: this client isn't allowed to do so

private:
    // The element's state as it was last sent, each part encoded as it is sent. Empty: it has none.
    struct State {
        engine::Bytes name{}, classes{}, text{}, flags{}, value{}, extra{};
        std::array<engine::Bytes, StyleProps::Count> style{};
    };
    struct HostElem {
        int32_t id, parent;
        int16_t index;
        int seen;
        State state{};
    };
    struct HostDoc {
        int32_t id;
        const void* key;
        doc::Ptr<doc::Element> root;
        int8_t audience;
        std::string layer;
        MirrorFiles files;
        int seen = 0;
        std::map<doc::Ptr<doc::Element>, HostElem> elements{};
        engine::Bytes ops{};
    };

    void WalkBelow(HostDoc&, doc::Element& parent, int32_t parentId);
    void Encode(const HostDoc&, doc::Element&, State&) const;
    static void WriteChanges(MirrorWriter, int32_t id, const State& before, const State& now);
    static void WriteOpening(MirrorWriter, const HostDoc&);
    static void WriteStored(MirrorWriter, const HostDoc&, doc::Element& parent);
    void Close(const std::function<bool(const HostDoc&)>&);

    MirrorFonts fonts_;
    std::list<HostDoc> docs_;
    std::vector<std::pair<int32_t, int8_t>> closed_;  // documents that were closed, with their audience
    State scratch_;
    int cycle_ = 0;
    int32_t lastId_ = 0;
};

}  // namespace game
