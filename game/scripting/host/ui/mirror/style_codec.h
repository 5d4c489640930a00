#pragma once

#include <map>

#include "engine/ui/doc/style_set.h"
#include "game/scripting/host/ui/mirror/wire.h"

namespace game {

namespace doc = engine::ui::doc;

using MirrorFonts = std::map<std::string, engine::Ref<engine::ui::Font>, std::less<>>;

// The properties of styles on the wire, numbered as the engine numbers them: a keyword, and after Keyword::Value the value.
struct StyleProps {
    static constexpr int Count = 74;

    // Writes a property. False: it is not set, or names what the other side could not find. What was written is then of no
    // use.
    static bool Write(int property, const doc::StyleSet&, MirrorWriter, const MirrorFonts&);
    // These throw FormatError if there is no such property.
    static void Read(int property, doc::Style&, MirrorReader&, const MirrorFonts&);
    static void Clear(int property, doc::Style&);
};

// Pictures travel by their name, and are looked for among those that are loaded.
void WriteAsset(MirrorWriter, const doc::Picture&);
doc::Picture ReadAsset(MirrorReader&);

}  // namespace game
