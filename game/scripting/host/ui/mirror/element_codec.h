#pragma once

#include "game/scripting/host/ui/elements.h"
#include "game/scripting/host/ui/mirror/style_codec.h"

// Sends an element's type and settings to other players. Elements without a value or extra data write nothing for it.
namespace game {

uint8_t KindOf(const doc::Element&);
doc::Ptr<doc::Element> MakeKind(uint8_t kind);  // an unknown kind gives a plain element
bool HostsChildren(doc::Element&);              // false: it creates its children by itself

void WriteValue(const doc::Element&, MirrorWriter);
void ReadValue(doc::Element&, MirrorReader, int textLength);  // sets the value without raising an event

// Where the images of a document are found.
struct MirrorFiles {
    std::string entryId, folder;
};
using MirrorSvgLoader = std::function<std::shared_ptr<const SvgDocument>(std::string_view entryId, std::string_view path)>;

void WriteExtra(const doc::Element&, MirrorWriter, const MirrorFiles&);
void ReadExtra(doc::Element&, MirrorReader, const MirrorSvgLoader&, int textLength);

}  // namespace game
