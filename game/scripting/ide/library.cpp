#include "game/scripting/ide/library.h"

#include <cwctype>

#include "game/framework/util/small_letters.h"
#include "game/scripting/diagnostic.h"

namespace game {
namespace {

std::string Or(const std::string& text, const std::string& fallback) { return text.empty() ? fallback : text; }

std::string Plain(std::string_view query) {
    const std::size_t first = query.find_first_not_of(" \t\r\n");
    return first == query.npos ? "" : InSmallLetters(query.substr(first, query.find_last_not_of(" \t\r\n") + 1 - first));
}

std::optional<IdeLibraryItem> ById(std::vector<IdeLibraryItem> items, std::string_view id) {
    const auto found = std::ranges::find(items, id, &IdeLibraryItem::id);
    return found == items.end() ? std::nullopt : std::optional(std::move(*found));
}

bool HasMember(const IdeLibraryItem& item, const std::string& query) {
    const Json::Map* type = item.api ? (*item.api)["type"].AsMap() : nullptr;
    const Json::List* members = type ? (*type)["members"].AsList() : nullptr;
    return members && std::ranges::any_of(*members, [&](const Json& member) {
               return member.AsMap() && InSmallLetters(member.AsMap()->GetString("name")).contains(query);
           });
}

}  // namespace

std::string FileStemOf(std::string_view name, std::string_view ifNothingIsLeft) {
    std::u16string units = ToUtf16(name);
    for (char16_t& unit : units)
        if (!(unit < 0x80 ? std::isalnum(int(unit)) != 0 : std::iswalnum(unit) != 0 || unit > 0xBF)) unit = '_';
    const std::size_t first = units.find_first_not_of('_');
    return first == units.npos ? std::string(ifNothingIsLeft)
                               : ToUtf8(std::u16string_view(units).substr(first, units.find_last_not_of('_') + 1 - first));
}

bool IdeLibraryItem::Matches(std::string_view query) const {
    const std::string plain = Plain(query);
    return InSmallLetters(title).contains(plain) || InSmallLetters(group).contains(plain) ||
           InSmallLetters(description).contains(plain);
}

Json::Map IdeLibraryItem::ToMap(std::string_view sourceId, bool withFiles) const {
    Json::Map map{{"source", sourceId},
                  {"id", id},
                  {"title", Or(title, id)},
                  {"kind", kind},
                  {"group", group},
                  {"description", description},
                  {"icon", icon.empty() ? Json() : Json(icon)}};
    if (!withFiles) return map;
    Json::List list;
    for (const IdeLibraryFile& each : files)
        if (!each.name.empty()) list.push_back(Json::Map{{"name", each.name}, {"content", each.content}});
    map.Set("files", std::move(list));
    if (api) map.Set("api", *api);
    return map;
}

const IIdeLibrarySource::Card& ApiLibrarySource::About() const {
    static const Card card{"api", "Game API", "box", "Every type, member and event a script can use."};
    return card;
}

std::vector<IdeLibraryItem> ApiLibrarySource::Items() const {
    std::vector<IdeLibraryItem> items;
    const auto add = [&](const Json::List& all, const std::string& prefix, const char* kind, const char* group,
                         const char* icon) {
        for (const Json& each : all) {
            const std::string name = each.AsMap() ? each.AsMap()->GetString("name") : "";
            if (name.empty()) continue;
            items.push_back({.id = prefix + ":" + name,
                             .title = name,
                             .kind = each.AsMap()->GetString("kind", kind),
                             .group = each.AsMap()->GetString("category", group),
                             .description = each.AsMap()->GetString("description"),
                             .icon = icon,
                             .api = Json::Map{{prefix, each}}});
        }
    };
    add(types_(), "type", "type", "Types", "box");
    add(events_(), "event", "event", "Events", "zap");
    return items;
}

std::vector<IdeLibraryItem> ApiLibrarySource::List(std::string_view query) {
    std::vector<IdeLibraryItem> items = Items();
    std::erase_if(items, [&](const IdeLibraryItem& each) { return !each.Matches(query) && !HasMember(each, Plain(query)); });
    return items;
}

std::optional<IdeLibraryItem> ApiLibrarySource::Item(std::string_view id) { return ById(Items(), id); }

std::vector<IdeLibraryItem> TemplateLibrarySource::Items() const {
    std::vector<IdeLibraryItem> items;
    const IdeLayout layout = layout_();
    const auto add = [&](const IdeTemplate& from, const std::string& prefix, const std::string& kind,
                         const std::string& group, const std::string& icon) {
        if (from.id.empty()) return;
        const std::string title = Or(from.label, from.id), stem = FileStemOf(title, "Template");
        IdeLibraryItem item{prefix + "/" + from.id, title, kind, group, from.description, Or(from.icon, icon)};
        item.files.push_back({stem + extension_, from.source});
        for (const auto& [name, content] : from.files) item.files.push_back({stem + "/" + name, content});
        items.push_back(std::move(item));
    };
    for (const IdeSection& section : layout.sections)
        if (section.templates && !section.id.empty())
            for (const IdeTemplate& each : *section.templates)
                add(each, section.id, Or(section.kind, section.id), Or(section.title, section.id), section.icon);
    if (layout.samples)
        for (const IdeTemplate& each : *layout.samples) add(each, "samples", "sample", "Samples", "palette");
    return items;
}

const IIdeLibrarySource::Card& TemplateLibrarySource::About() const {
    static const Card card{"templates", "Templates & samples", "layout-template",
                           "The starters the game offers for each kind of script."};
    return card;
}

std::vector<IdeLibraryItem> TemplateLibrarySource::List(std::string_view query) {
    std::vector<IdeLibraryItem> items = Items();
    std::erase_if(items, [&](const IdeLibraryItem& each) { return !each.Matches(query); });
    return items;
}

std::optional<IdeLibraryItem> TemplateLibrarySource::Item(std::string_view id) { return ById(Items(), id); }

}  // namespace game
