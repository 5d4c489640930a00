#include "game/modes/editor/describe/level_routes.h"

#include <algorithm>
#include <cmath>

#include "game/framework/util/trim.h"
#include "game/scripting/assistant/text.h"
#include "game/scripting/host/stored_number.h"

using engine::Vec3;

namespace game::AiLevelRoutes {
namespace {

constexpr int kMaxOverview = 1200, kMaxPage = 1420, kMaxObject = 1460, kMaxName = 64, kMaxWord = 32;
constexpr std::size_t kMaxTypes = 24, kMaxEntries = 12, kMaxTags = 8, kMaxItems = 16;

int LengthOf(const Json& value) { return AiText::LengthOf(value.Serialize()); }

// Puts a text that a player has typed on one line, and shortens it.
std::string Clip(std::string_view text, int most) {
    std::string clipped = AiText::First(text, most);
    for (char& c : clipped)
        if (uint8_t(c) < ' ' || c == 127) c = ' ';
    return clipped;
}

int64_t Whole(double value) { return std::isfinite(value) ? int64_t(std::clamp(std::nearbyint(value), -9e18, 9e18)) : 0; }
Json::List Rounded(Vec3 point) { return {Whole(point.x), Whole(point.y), Whole(point.z)}; }

std::string ValueOf(const TextMap& asked, std::string_view key) {
    const auto value = asked.find(key);
    return value == asked.end() ? "" : std::string(Trim(value->second));
}

std::optional<double> NumberOf(std::string_view text) {
    const auto number = StoredNumber<double>(text);
    return number && std::isfinite(*number) ? number : std::nullopt;
}

std::optional<Vec3> PointOf(std::string_view text) {
    float coordinates[3];
    for (int i = 0; i < 3; i++) {
        const std::size_t comma = text.find(',');
        const auto number = NumberOf(text.substr(0, comma));
        if (!number || (comma == text.npos) != (i == 2)) return std::nullopt;
        coordinates[i] = float(std::clamp(*number, -1e9, 1e9));
        text.remove_prefix(std::min(comma, text.size() - 1) + 1);
    }
    return Vec3{coordinates[0], coordinates[1], coordinates[2]};
}

std::string TypeWord(const AiLevelObject& object) {
    const std::string_view type = Trim(object.type);
    return type.empty() ? "object" : Clip(AiText::Lowered(type), kMaxWord);
}

bool Same(std::string_view a, std::string_view b) { return AiText::Lowered(a) == AiText::Lowered(b); }
bool Holds(std::string_view text, std::string_view part) { return AiText::Lowered(text).contains(AiText::Lowered(part)); }

// Finds an object by its exact name, by the name as an answer has shortened it, or in another letter case.
const AiLevelObject* FindObject(const AiLevelSnapshot& level, std::string_view name) {
    if (name.empty()) return nullptr;
    using Test = bool (*)(const AiLevelObject&, std::string_view);
    for (const Test is :
         {Test([](const AiLevelObject& each, std::string_view name) { return each.name == name; }),
          Test([](const AiLevelObject& each, std::string_view name) { return Clip(each.name, kMaxName) == name; }),
          Test([](const AiLevelObject& each, std::string_view name) { return Same(each.name, name); })})
        for (const AiLevelObject& each : level.objects)
            if (is(each, name)) return &each;
    return nullptr;
}

void SetSame(Json::Map& reply, const AiLevelSnapshot& level, const AiLevelObject& object) {
    if (const auto same = std::ranges::count(level.objects, object.name, &AiLevelObject::name); same > 1)
        reply.Set("same", same);
}

Json Trimmed(const Json& value, int depth = 0) {
    if (const std::string* const text = value.AsText()) return Clip(*text, 200);
    if (value.AsBool() || value.IsNull()) return value;
    if (const auto number = value.AsNumber()) return std::nearbyint(*number * 100) / 100;
    if (depth > 1) return Clip(value.Serialize(), 200);
    if (const Json::List* const list = value.AsList()) {
        Json::List trimmed;
        for (const Json& each : *list)
            if (trimmed.size() < kMaxItems) trimmed.push_back(Trimmed(each, depth + 1));
        return trimmed;
    }
    Json::Map trimmed;
    for (const auto& [key, each] : *value.AsMap())
        if (trimmed.Size() < kMaxItems) trimmed.Set(Clip(key, kMaxWord), Trimmed(each, depth + 1));
    return trimmed;
}

Json::Map NotFound(std::string_view what, std::string_view name) {
    return {{"error", "not_found"},
            {"message", "There is no " + std::string(what) + " called " + Clip(name, kMaxName) + "."}};
}

}  // namespace

Json::Map Overview(const AiLevelSnapshot& level) {
    std::map<std::string, int> counts;
    for (const AiLevelObject& each : level.objects) counts[TypeWord(each)]++;
    std::vector<std::pair<std::string, int>> types(counts.begin(), counts.end());
    std::ranges::sort(types, {}, [](const auto& type) { return std::tuple(-type.second, type.first); });
    std::vector<const AiLevelEntry*> on;
    for (const AiLevelEntry& each : level.entries)
        if (each.on) on.push_back(&each);

    std::size_t typesShown = std::min(types.size(), kMaxTypes), onShown = std::min(on.size(), kMaxEntries);
    while (true) {  // drops details until the text is short enough
        Json::Map reply;
        const auto add = [&](const char* key, const std::string& text, int most) {
            if (!text.empty()) reply.Set(key, Clip(text, most));
        };
        add("name", level.name, kMaxName);
        add("theme", level.theme, kMaxName);
        if (level.size) reply.Set("size", Rounded(*level.size));
        add("find", level.findHint, 120);
        if (level.here) reply.Set("here", Rounded(*level.here));
        add("selected", level.selected, kMaxName);
        reply.Set("objects", level.objects.size());

        Json::Map shownTypes;
        for (std::size_t i = 0; i < typesShown; i++) shownTypes.Set(types[i].first, types[i].second);
        reply.Set("types", std::move(shownTypes));
        if (typesShown < types.size()) reply.Set("moreTypes", types.size() - typesShown);

        Json::Map shownOn;
        for (std::size_t i = 0; i < onShown; i++) {
            const std::string kind = on[i]->kind.empty() ? "entry" : on[i]->kind;
            const Json::List* const before = shownOn[kind].AsList();
            Json::List names = before ? *before : Json::List();
            names.push_back(Clip(on[i]->name, kMaxName));
            shownOn.Set(kind, std::move(names));
        }
        if (!shownOn.IsEmpty()) reply.Set("on", std::move(shownOn));
        if (onShown < on.size()) reply.Set("moreOn", on.size() - onShown);
        if (on.size() < level.entries.size()) reply.Set("off", level.entries.size() - on.size());

        if (LengthOf(reply) <= kMaxOverview || (!typesShown && !onShown)) return reply;
        (typesShown ? typesShown : onShown)--;
    }
}

Json::Map FindObjects(const AiLevelSnapshot& level, const TextMap& asked) {
    struct Found {
        const AiLevelObject* object;
        std::string type;
        float distance = 0;
    };
    const std::string type = ValueOf(asked, "type"), text = ValueOf(asked, "text"), near = ValueOf(asked, "near");
    std::optional<Vec3> centre = PointOf(near);
    if (const AiLevelObject* const object = centre ? nullptr : FindObject(level, near)) centre = object->position;
    if (!near.empty() && !centre) return {{"error", "near must be x,y,z or an object's name."}};
    const double radius = NumberOf(ValueOf(asked, "radius")).value_or(0);

    std::vector<Found> found;
    for (const AiLevelObject& each : level.objects) {
        Found one{&each, TypeWord(each), centre ? Distance(each.position, *centre) : 0};
        const bool fits = text.empty() || Holds(each.name, text) || Holds(each.type, text) ||
                          std::ranges::any_of(each.tags, [&](const std::string& tag) { return Holds(tag, text); });
        const bool isNear = !centre || radius <= 0 || double(one.distance) <= radius;
        if (fits && isNear && (type.empty() || Same(one.type, type))) found.push_back(std::move(one));
    }
    std::ranges::sort(found, {}, [&](const Found& each) {  // the pointers keep equal ones in the level's order
        return std::tuple(each.distance, centre ? "" : std::string_view(each.type), std::string_view(each.object->name),
                          each.object);
    });

    const auto place = [&](const char* key, double otherwise, double least, double most) {
        return std::size_t(std::clamp(std::trunc(NumberOf(ValueOf(asked, key)).value_or(otherwise)), least, most));
    };
    const std::size_t limit = place("limit", 10, 1, 20);
    std::size_t next = place("after", 0, 0, double(found.size()));
    Json::List page;
    for (int length = 2; next < found.size() && page.size() < limit; next++) {
        const Found& each = found[next];
        Json::Map item{
            {"name", Clip(each.object->name, kMaxName)}, {"type", each.type}, {"pos", Rounded(each.object->position)}};
        if (centre) item.Set("d", Whole(each.distance));
        SetSame(item, level, *each.object);
        length += LengthOf(item) + 1;
        if (length > kMaxPage) break;
        page.push_back(std::move(item));
    }
    Json::Map reply{{"objects", std::move(page)}, {"total", found.size()}};
    if (next < found.size()) reply.Set("next", std::to_string(next));
    return reply;
}

Json::Map ObjectOf(const AiLevelSnapshot& level, const AiLevelObject& object, const Json::Map& details,
                   std::string_view fields) {
    Json::Map reply{{"name", Clip(object.name, kMaxName)}, {"type", TypeWord(object)}, {"pos", Rounded(object.position)}};
    Json::List tags;
    for (const std::string& each : object.tags)
        if (tags.size() < kMaxTags) tags.push_back(Clip(each, kMaxWord));
    if (!tags.empty()) reply.Set("tags", std::move(tags));
    SetSame(reply, level, object);

    std::vector<std::string> wanted;
    while (!fields.empty()) {
        const std::size_t end = std::min(fields.find(','), fields.size());
        if (std::string field(Trim(fields.substr(0, end))); !field.empty() && !std::ranges::count(wanted, field))
            wanted.push_back(std::move(field));
        fields.remove_prefix(std::min(end + 1, fields.size()));
    }
    if (wanted.empty()) {
        Json::List names;
        for (const auto& [name, value] : details) names.push_back(name);
        std::ranges::sort(names, {}, [](const Json& name) { return *name.AsText(); });
        reply.Set("fields", std::move(names));
        return reply;
    }
    Json::List unknown;
    bool full = false;
    for (const std::string& field : wanted) {
        if (!details.Has(field)) {
            if (unknown.size() < kMaxTags) unknown.push_back(Clip(field, kMaxWord));
            continue;
        }
        if (full) continue;
        Json value = Trimmed(details[field]);
        full = LengthOf(reply) + AiText::LengthOf(field) + LengthOf(value) > kMaxObject;
        if (full) reply.Set("truncated", true);
        else reply.Set(field, std::move(value));
    }
    if (!unknown.empty()) reply.Set("unknown", std::move(unknown));
    return reply;
}

Json::Map EntryOf(const AiLevelEntry& entry) {
    Json::Map reply{{"name", Clip(entry.name, kMaxName)}, {"kind", entry.kind}, {"path", entry.path}, {"on", entry.on}};
    Json::Map values;
    for (const auto& [key, value] : entry.values) {
        if (LengthOf(reply) + LengthOf(values) + AiText::LengthOf(key) + 70 > kMaxAnswer) {
            reply.Set("truncated", true);
            break;
        }
        values.Set(key, Clip(value, 60));
    }
    reply.Set("values", std::move(values));
    return reply;
}

Json::Map Answer(IAiLevelContext& context, std::string_view tool, const TextMap& asked) {
    const AiLevelSnapshot level = context.Snapshot();
    if (tool == "find_objects") return FindObjects(level, asked);
    const std::string name = ValueOf(asked, "name");
    if (tool == "get_object") {
        const AiLevelObject* const object = FindObject(level, name);
        if (!object) return NotFound("object", name);
        return ObjectOf(level, *object, context.Details(object->name).value_or(Json::Map()), ValueOf(asked, "fields"));
    }
    auto entry = std::ranges::find(level.entries, name, &AiLevelEntry::name);
    if (entry == level.entries.end())
        entry = std::ranges::find_if(level.entries, [&](const AiLevelEntry& each) { return Same(each.name, name); });
    return entry == level.entries.end() ? NotFound("mode or mod", name) : EntryOf(*entry);
}

}  // namespace game::AiLevelRoutes
