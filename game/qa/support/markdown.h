#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/ui/doc/element.h"

namespace game {

namespace doc = engine::ui::doc;

// Wishes and their comments are written with *stars*, `code`, lists and [links](https://...). Players see what is meant without
// the signs. A paragraph with a link opens the first one in it.
class SnagwireMarkdownRenderer {
public:
    static void RenderTo(doc::Element& container, std::string_view source);  // a label for each paragraph and item
    static std::string StripForPreview(std::string_view source);

    enum class InlineKind { Text, Code, Bold, Italic, Link, Br };
    struct InlineToken {
        InlineKind kind;
        std::string value = {}, href = {};  // href is only set for links
    };
    static std::vector<InlineToken> TokenizeInline(std::string_view source);

    struct Block {
        std::string text, href = {};
        bool item = false;  // whether it is an item of a list
    };
    static std::vector<Block> Blocks(std::string_view source);
};

}  // namespace game
