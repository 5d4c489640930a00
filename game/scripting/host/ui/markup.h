#pragma once

#include "engine/ui/doc/markup.h"
#include "engine/ui/doc/sheet.h"
#include "game/scripting/host/vector/svg_document.h"

namespace game {

namespace doc = engine::ui::doc;

struct UiLimits {
    int maxElements = 200, maxViews = 8, maxBindings = 64;  // the most that one script shows at once
    int maxDepth = 16;
    int textLength = 200;  // UTF-16 units
    float refreshSeconds = 0.1f;
    float maxInputScreenShare = 0.25f;  // share of the screen that one control may cover
    SvgLimits svg{};
};

struct UxmlDocument {
    std::vector<doc::MarkupNode> roots;
    std::vector<std::string> styleSources;  // paths relative to the document's folder
    UiDiagnostics diagnostics;
};

struct UssSheet {
    doc::ParsedSheet sheet;
    UiDiagnostics diagnostics;
};

// The documents and sheets of mods: the engine's, without all that names a file of the game. Nothing throws. What has an
// error is not fit to be built. Main thread.
namespace UiMarkup {

constexpr std::string_view UiNamespace = "engine.ui";
constexpr float LargestStyleNumber = 4096;  // the limit is low, since layout multiplies percentages

std::vector<std::string_view> Elements();
std::string_view NamespaceOf(std::string_view element);
std::string_view TextAttribute(std::string_view element);
std::string_view Attr(const doc::MarkupNode&, std::string_view name);  // empty: absent

UxmlDocument ParseUxml(std::string_view text, std::string_view path, const UiLimits& = {});
UssSheet ParseUss(std::string_view text, std::string_view path);
inline UiDiagnostics CheckUss(std::string_view text, std::string_view path) { return ParseUss(text, path).diagnostics; }

// Sets one property of an inline style, written as in a sheet. False: mods can't use this property, or the value doesn't
// fit.
bool SetStyle(doc::Element&, std::string_view property, std::string_view value);

bool IsLocalFile(std::string_view path, std::string_view extension);  // whether the path stays within the mod's folder
bool IsUiFile(std::string_view path);
// Problems of a document, sheet or image; the path's extension tells which it is
UiDiagnostics Diagnostics(std::string_view path, std::string_view text);
std::string NormalizeLocal(std::string_view path);

}  // namespace UiMarkup
}  // namespace game
