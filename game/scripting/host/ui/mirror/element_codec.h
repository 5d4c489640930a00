#pragma once

#include "game/scripting/host/ui/elements.h"
#include "game/scripting/host/ui/mirror/style_codec.h"

// What an element is, and its settings, on the wire. An element that has no value, or no extra, writes nothing.
namespace game {

uint8_t KindOf(const doc::Element&);
doc::Ptr<doc::Element> MakeKind(uint8_t kind);  // a plain one for a kind that is unknown
bool HostsChildren(doc::Element&);              // false: what lies in it are its own parts

void WriteValue(const doc::Element&, MirrorWriter);
void ReadValue(doc::Element&, MirrorReader, int textLength);  // it tells nobody

// Where the images of a document are found.
struct MirrorFiles {
    std::string entryId, folder;
};
using MirrorSvgLoader = std::function<std::shared_ptr<const SvgDocument>(std::string_view entryId, std::string_view path)>;

void WriteExtra(const doc::Element&, MirrorWriter, const MirrorFiles&);
void ReadExtra(doc::Element&, MirrorReader, const MirrorSvgLoader&, int textLength);

}  // namespace game
