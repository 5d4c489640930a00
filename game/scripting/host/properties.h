#pragma once

#include <expected>

#include "game/scripting/host/problem.h"

// The settings of a script are the public fields of its class. The level keeps their values as texts.
//     public int laps = 3;  // 1..10 Laps per race
namespace game {

enum class ScriptPropertyKind {
    Object,  // an object of the level
    Prefab,  // the key of something to spawn
    Int,
    Float,
    Bool,  // "1" or "0"
    Text,
    Color,       // "#FF8000FF"
    ObjectList,  // a JSON array of texts
};

struct ScriptPropertyInfo {
    ScriptPropertyKind kind;
    std::string field, label{}, byDefault{};
    float min = 0, max = 0;
    bool ranged = false;
    std::string help{}, typeName{};

    bool Required() const { return kind == ScriptPropertyKind::Object || kind == ScriptPropertyKind::Prefab; }
    bool Accepts(std::string_view stored) const;
    std::string ValueOrDefault(const TextMap& values) const;
    bool IsFilled(const TextMap& values) const { return !Required() || !ValueOrDefault(values).empty(); }
    engine::Value ToScalar(const std::string& stored) const;  // objects and their lists stay texts

    static std::vector<std::string> ListItems(std::string_view stored);  // empty if the text is no such list
    static std::string FormatList(const std::vector<std::string>& items);
};
using ScriptProperties = std::vector<ScriptPropertyInfo>;

// The types that a public field may have, by the name that the script writes.
class ScriptPropertyTypeMap {
public:
    using ByFieldName = std::function<ScriptPropertyKind(std::string_view)>;

    static ScriptPropertyTypeMap Primitives();
    ScriptPropertyTypeMap& Add(ScriptPropertyKind, const std::vector<std::string>& typeNames);
    ScriptPropertyTypeMap& Add(ByFieldName, const std::vector<std::string>& typeNames);

    std::optional<ScriptPropertyKind> TryKindOf(const std::string& typeName, std::string_view fieldName) const;
    std::string Describe() const;  // "int, float or bool"

private:
    std::map<std::string, ByFieldName> kinds_;
    std::vector<std::string> describedNames_;
};

struct ScriptPropertyReader {
    struct Result {
        ScriptProperties properties;
        std::string compilable;  // the source without the initial values of colours, which the host always sets
    };
    // Text that does not parse has no settings: the compiler will say what is wrong with it.
    static std::expected<Result, std::string> TryRead(const std::string& wrappedSource, const std::string& path,
                                                      const ScriptPropertyTypeMap&);

    static std::string LabelOf(const std::string& field);  // "maxLapCount": "max Lap Count". "AIRivals": "AI Rivals"

    static std::string Format(float value) { return engine::Value(value).Text(); }
    static std::string Format(int value) { return std::to_string(value); }
};

}  // namespace game
