// What the game keeps by key on this machine:
//     GET  /playerprefs            POST /playerprefs/set {"key":"LANG","type":"string","value":"de"}
//     POST /playerprefs/delete {"key":"LANG"}           /playerprefs/delete-all
//     POST /files/prefs/export ["LANG","VOLUME"]        some of them, in the form that import takes
//     POST /files/prefs/import {"LANG":{"type":"string","value":"de"}}         with clear=true in place of all others
#include <climits>
#include <cmath>
#include <limits>

#include "engine/assets/preferences.h"
#include "engine/types/convert.h"
#include "game/qa/remote/remote_route.h"
#include "game/screens/settings/parental_lock.h"

using namespace engine;

namespace game {
namespace {

const Json kOk = Json::Map{{"ok", true}};

// The parents' password is never shown.
bool IsShown(const std::string& key) { return Preferences::Has(key) && key != UIOptionParental::PARENT_PASSWORD_KEY; }

// Values can only be read by their own type, so each type is tried.
Json::Map Describe(const std::string& key) {
    constexpr float kNone = std::numeric_limits<float>::lowest();
    if (const int whole = Preferences::Int(key, INT_MIN); whole != INT_MIN) return {{"type", "int"}, {"value", whole}};
    if (const float real = Preferences::Float(key, kNone); real != kNone) return {{"type", "float"}, {"value", real}};
    return {{"type", "string"}, {"value", Preferences::Text(key)}};
}

Json GetAll(const RemoteRequest&) {
    Json::List all;
    for (const std::string& key : Preferences::Keys())
        if (IsShown(key)) all.push_back(Describe(key).Set("key", key));
    return all;
}

std::string KeyOf(const RemoteRequest& request) {
    const std::string key = request.Text("key");
    if (key.empty()) throw ArgumentError("Key is required");
    return key;
}

Json Set(const RemoteRequest& request) {
    const std::string key = KeyOf(request), type = request.Text("type", "string"), value = request.Text("value");
    const double number = request.Number("value", NAN);
    if (type != "string" && std::isnan(number)) throw ArgumentError("'" + value + "' is no number");
    if (type == "int") Preferences::Set(key, int(number));
    else if (type == "float") Preferences::Set(key, float(number));
    else Preferences::Set(key, std::string_view(value));
    Preferences::Save();
    return kOk;
}

Json Delete(const RemoteRequest& request) {
    Preferences::Delete(KeyOf(request));
    Preferences::Save();
    return kOk;
}

Json DeleteAll(const RemoteRequest&) {
    Preferences::DeleteAll();
    Preferences::Save();
    return kOk;
}

Json Export(const RemoteRequest& request) {
    const Json keys = request.body.empty() ? Json() : Json::Parse(request.body);
    Json::Map found;
    for (const Json& key : keys.AsList() ? *keys.AsList() : Json::List())
        if (const std::string* const name = key.AsText(); name && IsShown(*name)) found.Set(*name, Describe(*name));
    return Json::Map{{"ok", true}, {"prefs", std::move(found)}};
}

// False: the value is none of this type. A text may hold a number, since people who write such a file put quotes around all.
bool Take(const std::string& key, const std::string& type, const Json& value) {
    const std::string text = value.AsText() ? *value.AsText() : value.Serialize();
    int whole = 0;
    float real = 0;
    if (type == "string" && value.AsText()) Preferences::Set(key, std::string_view(text));
    else if (type == "int" && FromText(text, whole)) Preferences::Set(key, whole);
    else if (type == "float" && FromText(text, real) && std::isfinite(real)) Preferences::Set(key, real);
    else return false;
    return true;
}

Json Import(const RemoteRequest& request) {
    const Json::Map all = Json::ParseObject(request.body);  // parsed first, so that a bad request deletes nothing
    if (request.Flag("clear")) Preferences::DeleteAll();
    int imported = 0;
    for (const auto& [key, entry] : all)
        if (const Json::Map* const one = entry.AsMap()) imported += Take(key, one->GetString("type"), (*one)["value"]);
    Preferences::Save();
    return Json::Map{{"ok", true}, {"imported", imported}};
}

const RemoteRoute all{"GET /playerprefs", &GetAll}, listed{"GET /playerprefs/list", &GetAll},
    set{"POST /playerprefs/set", &Set}, remove_{"POST /playerprefs/delete", &Delete},
    removeAll{"POST /playerprefs/delete-all", &DeleteAll}, give{"POST /files/prefs/export", &Export},
    take{"POST /files/prefs/import", &Import};

}  // namespace
}  // namespace game
