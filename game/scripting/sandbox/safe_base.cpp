#include "game/scripting/sandbox/policy.h"

namespace game {

ScriptApiPolicy ScriptApiPolicy::SafeBase() {
    ScriptApiPolicy policy;
    const auto allow = [&](const std::string& space, std::initializer_list<const char*> names) {
        for (const char* name : names) policy.allowedTypes.push_back(space + "." + name);
    };
    allow("System", {"Boolean", "Char", "SByte", "Byte", "Int16", "UInt16", "Int32", "UInt32", "Int64", "UInt64", "Single",
                     "Double", "Decimal", "String", "Void", "Math", "MathF", "Nullable`1", "Convert"});
    allow("System", {"Action", "Action`1", "Action`2", "Action`3", "Action`4", "Func`1", "Func`2", "Func`3", "Func`4",
                     "Func`5", "Predicate`1", "Comparison`1"});
    allow("System", {"ValueTuple`1", "ValueTuple`2", "ValueTuple`3", "ValueTuple`4", "ValueTuple`5", "ValueTuple`6",
                     "ValueTuple`7", "ValueTuple`8", "IDisposable", "IComparable", "IComparable`1", "IEquatable`1"});
    allow("System",
          {"Exception", "InvalidOperationException", "ArgumentException", "ArgumentNullException",
           "ArgumentOutOfRangeException", "NotSupportedException", "NotImplementedException", "IndexOutOfRangeException",
           "NullReferenceException", "FormatException", "DivideByZeroException", "OverflowException"});
    allow("System.Collections", {"IEnumerable", "IEnumerator"});
    allow("System.Collections.Generic",
          {"List`1", "Dictionary`2", "HashSet`1", "Queue`1", "Stack`1", "KeyValuePair`2", "IEnumerable`1", "IEnumerator`1",
           "ICollection`1", "IList`1", "IDictionary`2", "IReadOnlyCollection`1", "IReadOnlyList`1", "IReadOnlyDictionary`2",
           "KeyNotFoundException"});
    allow("System.Text", {"StringBuilder"});
    allow("Engine", {"Vec2", "Vec3", "Vec4", "Quat", "Maths", "Colour", "Colour32", "Bounds", "Rect", "Ray", "Random"});

    const NameList common{"ToString", "Equals", "GetHashCode"};
    const NameList ofObject{"ToString", "Equals", "GetHashCode", "name"};
    const NameList ofSceneObject{"activeSelf", "activeInHierarchy", "transform"};
    const NameList ofComponent{"transform", "gameObject"};
    const NameList ofTransform{"position", "rotation", "forward", "right", "up", "eulerAngles", "localScale"};
    policy.members = {
        {.type = "System.Object", .allow = {"ToString", "Equals", "GetHashCode", ".ctor"}},
        {.type = "System.ValueType", .allow = common},
        {.type = "System.Enum", .allow = {"ToString", "Equals", "GetHashCode", "HasFlag", "CompareTo"}},
        {.type = "System.Array",
         .allow = {"GetLength", "GetLowerBound", "GetUpperBound", "GetEnumerator", "IndexOf", "LastIndexOf", "Sort",
                   "Reverse", "Copy", "Clear", "Exists", "Find", "FindIndex", "BinarySearch", "Empty"},
         .readOnly = {"Length", "LongLength", "Rank"}},
        {.type = "System.Exception", .allow = {".ctor", "ToString"}, .readOnly = {"Message", "InnerException"}},
        {.type = "Engine.Time",
         .readOnly = {"now", "unscaled", "real", "delta", "unscaledDelta", "smoothedDelta", "fixedStep", "scale", "frame",
                      "sinceLevel"}},
        {.type = "Engine.Object", .allow = common, .readOnly = {"name"}, .pure = ofObject},
        {.type = "Engine.SceneObject", .readOnly = ofSceneObject, .pure = ofSceneObject},
        {.type = "Engine.Component", .readOnly = ofComponent, .pure = ofComponent},
        {.type = "Engine.Transform", .readOnly = ofTransform, .pure = ofTransform},
    };
    return policy;
}

}  // namespace game
