#include "game/scripting/ide/layout.h"

#include "game/framework/util/trim.h"

namespace game {
namespace {

std::string Or(const std::string& text, std::string_view fallback) { return text.empty() ? std::string(fallback) : text; }
Json OrNull(const std::string& text) { return text.empty() ? Json() : Json(text); }

bool ConsistsOf(std::string_view text, auto isAllowed) { return std::ranges::all_of(text, isAllowed); }
bool IsLetter(char c) { return std::string_view("abcdefghijklmnopqrstuvwxyz").contains(char(c | 32)); }
bool IsDigit(char c) { return c >= '0' && c <= '9'; }

// The page puts these into its style sheet and its pictures, so only plain colours and pictures pass.
bool IsPicture(std::string_view logo) {
    for (const char* kind : {"png", "jpeg", "webp", "gif", "svg+xml"}) {
        const std::string start = std::string("data:image/") + kind + ";base64,";
        if (!logo.starts_with(start) || logo.size() == start.size() || logo.size() > IdeLayout::MaxLogoChars) continue;
        return ConsistsOf(logo.substr(start.size()),
                          [](char c) { return IsLetter(c) || IsDigit(c) || std::string_view("+/=").contains(c); });
    }
    return false;
}

bool IsColour(std::string_view value) {
    if (value.starts_with('#')) {
        const auto isHex = [](char c) { return IsDigit(c) || (IsLetter(c) && char(c | 32) <= 'f'); };
        return value.size() >= 4 && value.size() <= 9 && ConsistsOf(value.substr(1), isHex);
    }
    for (const std::string_view name : {"rgb(", "rgba(", "hsl(", "hsla("})
        if (value.starts_with(name) && value.ends_with(')') && value.size() > name.size() + 1)
            return ConsistsOf(value.substr(name.size(), value.size() - name.size() - 1),
                              [](char c) { return IsDigit(c) || std::string_view(".,% \t").contains(c); });
    return false;
}

bool IsThemeKey(std::string_view key) {
    return !key.empty() && key.size() <= 32 && IsLetter(key[0]) &&
           ConsistsOf(key, [](char c) { return IsLetter(c) || IsDigit(c); });
}

Json::Map ToMap(const IdeBranding& branding) {
    Json::Map theme;
    for (const auto& [key, value] : branding.theme)
        if (IsThemeKey(key) && IsColour(Trim(value))) theme.Set(key, Trim(value));
    return {{"title", OrNull(branding.title)},
            {"tagline", OrNull(branding.tagline)},
            {"logo", IsPicture(branding.logo) ? Json(branding.logo) : Json()},
            {"welcome", OrNull(branding.welcome)},
            {"theme", std::move(theme)}};
}

std::string FolderOf(const IdeSection& section) {
    std::string folder = Or(section.folder, section.id + "/");
    std::ranges::replace(folder, '\\', '/');
    folder.erase(0, folder.find_first_not_of('/'));
    return folder.ends_with('/') ? folder : folder + "/";
}

Json::Map ToMap(const IdeSection& section) {
    Json::List templates;
    if (section.templates)
        for (const IdeTemplate& each : *section.templates)
            if (!each.id.empty())
                templates.push_back(Json::Map{{"id", each.id},
                                              {"label", Or(each.label, each.id)},
                                              {"description", each.description},
                                              {"source", each.source},
                                              {"icon", OrNull(each.icon)}});
    constexpr const char* kCreate[]{"template", "object", "none"};
    return {{"id", section.id},
            {"title", Or(section.title, section.id)},
            {"icon", Or(section.icon, "file-code")},
            {"folder", FolderOf(section)},
            {"kind", Or(section.kind, section.id)},
            {"noun", Or(section.noun, "script")},
            {"description", section.description},
            {"create", kCreate[int(section.create)]},
            {"canRename", section.canRename},
            {"canDelete", section.canDelete},
            {"templates", std::move(templates)}};
}

Json::Map ToMap(const IdeFileRole& role) {
    std::string extension = role.extension;
    for (char& letter : extension)
        if (letter >= 'A' && letter <= 'Z') letter += 32;
    return {{"id", role.id},
            {"label", Or(role.label, role.id)},
            {"icon", Or(role.icon, "file")},
            {"extension", extension.starts_with('.') ? extension : "." + extension},
            {"newName", Or(role.newName, role.id)},
            {"starter", role.starter},
            {"folder", role.folder}};
}

Json::Map ToMap(const IdeUiDevice& device) {
    return {{"name", Or(device.name, std::to_string(device.width) + "x" + std::to_string(device.height))},
            {"width", device.width},
            {"height", device.height},
            {"insets", Json::Map{{"left", device.insetLeft},
                                 {"top", device.insetTop},
                                 {"right", device.insetRight},
                                 {"bottom", device.insetBottom}}}};
}

std::vector<std::string> AllElements() {
    std::vector<std::string> names;
    for (const std::string_view each : UiMarkup::Elements())
        names.push_back((UiMarkup::NamespaceOf(each) == UiMarkup::UiNamespace ? "ui:" : "vyr:") + std::string(each));
    return names;
}

Json::Map ToMap(const IdeUiDesign& design) {
    const std::vector<std::string> elements = design.elements ? *design.elements : AllElements();
    Json::List devices, fonts, widgets, reserved;
    for (const IdeUiDevice& each : design.devices)
        if (each.width > 0 && each.height > 0) devices.push_back(ToMap(each));
    for (const IdeUiFont& each : design.fonts)
        if (!each.id.empty())
            fonts.push_back(Json::Map{{"id", each.id}, {"label", Or(each.label, each.id)}, {"web", each.web}});
    for (const IdeUiWidget& each : design.widgets)
        if (!each.id.empty())
            widgets.push_back(Json::Map{{"id", each.id},
                                        {"label", Or(each.label, each.id)},
                                        {"icon", OrNull(each.icon)},
                                        {"description", each.description},
                                        {"uxml", each.uxml},
                                        {"uss", each.uss},
                                        {"cs", each.cs}});
    for (const IdeUiRect& each : design.reserved)
        reserved.push_back(
            Json::Map{{"x", each.x}, {"y", each.y}, {"w", each.w}, {"h", each.h}, {"label", OrNull(each.label)}});
    return {{"elements", Json::List(elements.begin(), elements.end())},
            {"devices", std::move(devices)},
            {"referenceResolution", Json::Map{{"width", design.referenceWidth}, {"height", design.referenceHeight}}},
            {"match", design.match},
            {"narrowClass", OrNull(design.narrowClass)},
            {"fonts", std::move(fonts)},
            {"widgets", std::move(widgets)},
            {"themeUss", OrNull(design.themeUss)},
            {"render", design.render},
            {"reserved", std::move(reserved)},
            {"maxInputShare", design.maxInputShare}};
}

}  // namespace

const std::vector<std::string>& IdeBranding::ThemeTokens() {
    static const std::vector<std::string> tokens{
        "accent", "accentHover", "accentText", "bg",      "panel",      "surface",       "border",       "text",
        "muted",  "danger",      "warning",    "success", "statusIdle", "statusRunning", "statusPaused", "statusText"};
    return tokens;
}

std::vector<IdeFileRole> IdeFileRole::Defaults() {
    const std::string document = "<ui:UXML xmlns:ui=\"" + std::string(UiMarkup::UiNamespace) +
                                 "\">\n"
                                 "    <Style src=\"{name}.uss\" />\n"
                                 "    <ui:VisualElement class=\"panel\">\n"
                                 "        <ui:Label name=\"title\" text=\"Hello\" />\n"
                                 "    </ui:VisualElement>\n"
                                 "</ui:UXML>\n";
    return {{"script", "Script", "code", ".cs"},
            {"ui", "UI", "layout-template", ".uxml", "hud", document},
            {"style", "Style", "palette", ".uss", "hud", ".panel {\n    padding: 8px;\n}\n"},
            {"data", "Data", "database", ".json", "data", "{\n}\n"},
            {"asset", "Asset", "image", ".svg", "icon",
             "<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"0 0 24 24\">\n"
             "    <circle cx=\"12\" cy=\"12\" r=\"10\" fill=\"#ffffff\" />\n"
             "</svg>\n",
             "assets/"}};
}

std::vector<IdeUiDevice> IdeUiDevice::Common() {
    return {{"iPhone 15", 2556, 1179}, {"Pixel 8", 2400, 1080},  {"Android 19.5:9", 2340, 1080}, {"16:9", 1920, 1080},
            {"16:10", 2560, 1600},     {"iPad Air", 2360, 1640}, {"iPad 4:3", 2048, 1536}};
}

Json::Map IdeLayout::ToMap() const {
    Json::List sectionList, roleList, docList, actionList;
    for (const IdeSection& each : sections)
        if (!each.id.empty()) sectionList.push_back(game::ToMap(each));
    for (const IdeFileRole& each : roles ? *roles : IdeFileRole::Defaults())
        if (!each.id.empty() && !each.extension.empty()) roleList.push_back(game::ToMap(each));
    for (const IdeDoc& each : docs)
        if (!each.markdown.empty())
            docList.push_back(Json::Map{{"id", Or(each.id, each.title)},
                                        {"title", Or(each.title, each.id)},
                                        {"icon", Or(each.icon, "book-open")},
                                        {"markdown", each.markdown}});
    constexpr const char* kSlots[]{nullptr, "start", "pause", "resume", "stop", "restart"};
    for (const IdeAction& each : actions)
        if (!each.command.empty())
            actionList.push_back(Json::Map{{"command", each.command},
                                           {"icon", OrNull(each.icon)},
                                           {"label", OrNull(each.label)},
                                           {"primary", each.primary},
                                           {"slot", kSlots[int(each.slot)] ? Json(kSlots[int(each.slot)]) : Json()}});
    return {{"branding", game::ToMap(branding)},
            {"sections", std::move(sectionList)},
            {"roles", std::move(roleList)},
            {"docs", std::move(docList)},
            {"apiReference", apiReference},
            {"actions", std::move(actionList)},
            {"allFiles", allFiles},
            {"ui", ui ? Json(game::ToMap(*ui)) : Json()}};
}

}  // namespace game
