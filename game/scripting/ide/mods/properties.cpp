#include "game/scripting/ide/mods/properties.h"

#include <condition_variable>

#include "engine/core/threads.h"

namespace game {
namespace {

using enum ScriptPropertyKind;

constexpr const char* kKinds[]{"object", "prefab", "int", "float", "bool", "text", "color", "objectList"};

std::string Answered(const std::function<std::string()>& answer) {
    try {
        return answer();
    } catch (const std::exception& error) {
        return IdeCommandResult::Error(error.what());
    }
}

template <class F> auto OnMain(F function) {
    auto result = engine::Main::Call(std::move(function));
    if (!result) throw engine::Error("The game did not respond.");
    return *result;
}

Json Shown(const std::string& value, const std::vector<ModPropertyChoice>& choices) {
    const auto found = std::ranges::find(choices, value, &ModPropertyChoice::value);
    Json::Map shown{{"value", value}, {"label", found == choices.end() ? value : found->label}};
    if (found == choices.end()) shown.Set("missing", true);
    return shown;
}

Json::List ToList(const std::vector<ModPropertyChoice>& choices) {
    Json::List all;
    for (const ModPropertyChoice& each : choices)
        if (!each.value.empty())
            all.push_back(Json::Map{
                {"value", each.value}, {"label", each.label.empty() ? each.value : each.label}, {"group", each.group}});
    return all;
}

// What the player picks, for the thread that waits.
struct Picked {
    std::mutex lock;
    std::condition_variable changed;
    bool done = false;
    std::string reference;
};

}  // namespace

ModIdeProperties::Snapshot ModIdeProperties::Take(const std::string& path) const {
    return OnMain([this, path] {
        sync_.Sync();
        Snapshot taken;
        taken.path = path, taken.entryId = sync_.EntryIdForFile(path);
        const IModEntry* const entry = taken.entryId.empty() ? nullptr : host_.Entry(taken.entryId);
        if (!entry) return taken.entryId.clear(), taken;
        taken.name = entry->name, taken.source = entry->source, taken.scriptPath = entry->path;
        taken.values = entry->values;
        taken.objects = host_.Choices(Object), taken.prefabs = host_.Choices(Prefab);
        return taken;
    });
}

ModEntrySchema ModIdeProperties::SchemaOf(const Snapshot& taken) {
    const std::scoped_lock hold(lock_);
    ModEntrySchema& schema = schemas_[taken.entryId];
    schema.Refresh(loader_, taken.source, taken.scriptPath);
    return schema;
}

ScriptPropertyInfo ModIdeProperties::PropertyOf(const Snapshot& taken, const std::string& field) {
    if (taken.entryId.empty()) throw engine::Error("Properties belong to a game mode or mod.");
    const ScriptProperties all = SchemaOf(taken).Properties();
    const auto found = std::ranges::find(all, field, &ScriptPropertyInfo::field);
    if (found == all.end()) throw engine::Error("The script has no property '" + field + "'.");
    return *found;
}

std::string ModIdeProperties::Describe(const Snapshot& taken) {
    Json::Map map{{"path", taken.path}, {"entryId", taken.entryId.empty() ? Json() : Json(taken.entryId)}};
    if (taken.entryId.empty()) return Json(map.Set("properties", Json::List())).Serialize();
    const ModEntrySchema schema = SchemaOf(taken);
    const auto exists = [&](const std::string& reference) {
        return std::ranges::count(taken.objects, reference, &ModPropertyChoice::value) > 0;
    };
    Json::List properties;
    bool hasObjects = false, hasPrefabs = false;
    for (const ScriptPropertyInfo& each : schema.Properties()) {
        const std::string value = each.ValueOrDefault(taken.values);
        Json::Map property{{"field", each.field},
                           {"label", each.label},
                           {"kind", kKinds[int(each.kind)]},
                           {"type", each.typeName},
                           {"value", value},
                           {"default", each.byDefault},
                           {"min", each.min},
                           {"max", each.max},
                           {"ranged", each.ranged},
                           {"help", each.help},
                           {"required", each.Required()},
                           {"filled", ModEntrySchema::IsFilled(each, taken.values, exists)}};
        if (each.kind == Object || each.kind == Prefab)
            property.Set("display",
                         value.empty() ? Json() : Shown(value, each.kind == Object ? taken.objects : taken.prefabs));
        if (each.kind == ObjectList) {
            Json::List items;
            for (const std::string& item : ScriptPropertyInfo::ListItems(value)) items.push_back(Shown(item, taken.objects));
            property.Set("items", std::move(items));
        }
        hasObjects |= each.kind == Object || each.kind == ObjectList;
        hasPrefabs |= each.kind == Prefab;
        properties.push_back(std::move(property));
    }
    map.Set("entry", taken.name).Set("error", schema.compileError).Set("properties", std::move(properties));
    if (hasObjects) map.Set("objects", ToList(taken.objects));
    if (hasPrefabs) map.Set("prefabs", ToList(taken.prefabs));
    return Json(std::move(map)).Serialize();
}

std::string ModIdeProperties::Apply(const Snapshot& taken, const std::string& field, const std::string& value) {
    if (!OnMain([this, id = taken.entryId, field, value] { return host_.SetValue(id, field, value); }))
        return IdeCommandResult::Error("The game didn't take the value.");
    return Describe(Take(taken.path));
}

std::optional<std::string> ModIdeProperties::Get(const std::string& path) {
    return Answered([&] { return Describe(Take(path)); });
}

std::optional<std::string> ModIdeProperties::Set(const std::string& request) {
    return Answered([&] {
        const Json::Map body = Json::ParseObject(request);
        const std::string field = body.GetString("field");
        const Snapshot taken = Take(body.GetString("path"));
        const ScriptPropertyInfo property = PropertyOf(taken, field);
        std::string value = body.GetString("value");
        if (const Json::List* list = body["value"].AsList()) {
            std::vector<std::string> items;
            for (const Json& each : *list) items.push_back(each.AsText() ? *each.AsText() : "");
            value = ScriptPropertyInfo::FormatList(items);
        }
        if (!property.Accepts(value))
            return IdeCommandResult::Error("'" + value + "' isn't a valid " + property.label + ".");
        return Apply(taken, field, value);
    });
}

std::optional<std::string> ModIdeProperties::Pick(const std::string& request) {
    return Answered([&]() -> std::string {
        const Json::Map body = Json::ParseObject(request);
        const auto cancel = [this] { return engine::Main::Call([this] { host_.CancelPick(); }); };
        if (body.GetBool("cancel")) return cancel(), Json(Json::Map{{"ok", true}}).Serialize();

        const std::string path = body.GetString("path"), field = body.GetString("field");
        const ScriptPropertyInfo property = PropertyOf(Take(path), field);
        if (property.kind != Object && property.kind != ObjectList)
            return IdeCommandResult::Error(property.label + " isn't a level object.");
        const auto picked = std::make_shared<Picked>();
        OnMain([this, picked] {
            host_.BeginPick([picked](std::string reference) {
                const std::scoped_lock hold(picked->lock);
                picked->done = true, picked->reference = std::move(reference);
                picked->changed.notify_all();
            });
            return true;
        });
        std::string reference;
        {
            std::unique_lock hold(picked->lock);
            if (picked->changed.wait_for(hold, pickTimeout, [&] { return picked->done; })) reference = picked->reference;
            else hold.unlock(), cancel();
        }
        if (reference.empty()) return Json(Json::Map{{"cancelled", true}}).Serialize();

        const Snapshot now = Take(path);
        std::string value = reference;
        if (property.kind == ObjectList) {
            std::vector<std::string> items = ScriptPropertyInfo::ListItems(property.ValueOrDefault(now.values));
            if (!std::ranges::count(items, value)) items.push_back(value);
            value = ScriptPropertyInfo::FormatList(items);
        }
        return Apply(now, field, value);
    });
}

std::optional<std::string> ModIdeProperties::Select(const std::string& request) {
    return Answered([&] {
        const std::string value = Json::ParseObject(request).GetString("value");
        if (!OnMain([this, value] { return host_.Select(value); }))
            return IdeCommandResult::Error("That object isn't in the level.");
        return Json(Json::Map{{"ok", true}}).Serialize();
    });
}

}  // namespace game
