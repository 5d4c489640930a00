#pragma once

#include <concepts>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <variant>
#include <vector>

#include "engine/types/codec.h"

namespace game {

// A JSON value, for talking to other programs. Any thread may use it.
//     Json answer = Json::Map{{"ok", true}, {"path", path}};
//     answer.Serialize();  // {"ok":true,"path":"Level/Mods/Race.cs"}
// Reading gives doubles for all numbers. Getters never fail: what is missing or of another kind gives the fallback.
class Json {
public:
    class Map;
    using List = std::vector<Json>;

    Json() = default;  // null
    Json(std::nullptr_t) {}
    template <std::same_as<bool> B> Json(B value) : value_(value) {}
    template <std::integral I> requires(!std::same_as<I, bool>) Json(I value) : value_(int64_t(value)) {}
    Json(double value) : value_(value) {}
    Json(float value);  // keeps the short text that a float has
    Json(std::string value) : value_(std::move(value)) {}
    Json(std::string_view value) : value_(std::string(value)) {}
    Json(const char* value) : value_(std::string(value)) {}
    Json(List value) : value_(std::move(value)) {}
    Json(Map value);
    template <class T> Json(const std::optional<T>& value) {
        if (value) *this = Json(*value);
    }

    // Throw engine::FormatError with a text for people. Nothing but blanks gives null, as "" does for Parse.
    static Json Parse(std::string_view text);
    static Map ParseObject(std::string_view text);  // empty if it holds anything else

    std::string Serialize() const;  // all in one line

    bool IsNull() const { return std::holds_alternative<std::monostate>(value_); }
    const std::string* AsText() const { return std::get_if<std::string>(&value_); }
    const bool* AsBool() const { return std::get_if<bool>(&value_); }
    std::optional<double> AsNumber() const;
    const List* AsList() const { return std::get_if<List>(&value_); }
    const Map* AsMap() const;

    bool operator==(const Json& other) const { return Serialize() == other.Serialize(); }

private:
    friend class JsonWriter;
    struct Short {
        std::string text;
    };  // the text of a number, which is written exactly like this
    std::variant<std::monostate, bool, int64_t, double, Short, std::string, List, std::shared_ptr<const Map>> value_;
};

// Members in the order in which they came. Setting one again keeps its place.
class Json::Map {
public:
    using Entry = std::pair<std::string, Json>;

    Map() = default;
    Map(std::initializer_list<Entry> entries) {
        for (const Entry& each : entries) Set(each.first, each.second);
    }
    template <class M> static Map Of(const M& texts) {  // makes one from a map of texts
        Map all;
        for (const auto& [key, value] : texts) all.Set(key, value);
        return all;
    }

    Map& Set(std::string key, Json value);
    const Json* Find(std::string_view key) const;
    const Json& operator[](std::string_view key) const;  // null if there is none
    bool Has(std::string_view key) const { return Find(key); }

    std::string GetString(std::string_view key, std::string_view fallback = {}) const;
    // Unlike GetString, it distinguishes "" from a missing text
    std::optional<std::string> GetText(std::string_view key) const;
    int GetInt(std::string_view key, int fallback = 0) const;  // also reads numbers in texts
    int64_t GetLong(std::string_view key) const;               // 0 unless it is a number
    bool GetBool(std::string_view key, bool fallback = false) const;

    std::size_t Size() const { return entries_.size(); }
    bool IsEmpty() const { return entries_.empty(); }
    auto begin() const { return entries_.begin(); }
    auto end() const { return entries_.end(); }

private:
    static constexpr std::size_t kSearched = 16;  // maps with more members than this have an index for look-ups

    std::vector<Entry> entries_;
    std::unordered_map<std::string, std::size_t> index_;
};

inline Json::Json(Map value) : value_(std::make_shared<const Map>(std::move(value))) {}
inline const Json::Map* Json::AsMap() const {
    const auto* map = std::get_if<std::shared_ptr<const Map>>(&value_);
    return map ? map->get() : nullptr;
}

}  // namespace game
