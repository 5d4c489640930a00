#include "game/scripting/sandbox/policy.h"

namespace VYRGames::Scripting {

ScriptApiPolicy ScriptApiPolicy::SafeBase() {
    ScriptApiPolicy policy;
    const auto allow = [&](const std::string& space, std::initializer_list<const char*> names) {
        for (const char* name : names) policy.AllowedTypes.push_back(space + "." + name);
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
    policy.Members = {
        {.Type = "System.Object", .Allow = {"ToString", "Equals", "GetHashCode", ".ctor"}},
        {.Type = "System.ValueType", .Allow = common},
        {.Type = "System.Enum", .Allow = {"ToString", "Equals", "GetHashCode", "HasFlag", "CompareTo"}},
        {.Type = "System.Array",
         .Allow = {"GetLength", "GetLowerBound", "GetUpperBound", "GetEnumerator", "IndexOf", "LastIndexOf", "Sort",
                   "Reverse", "Copy", "Clear", "Exists", "Find", "FindIndex", "BinarySearch", "Empty"},
         .ReadOnly = {"Length", "LongLength", "Rank"}},
        {.Type = "System.Exception", .Allow = {".ctor", "ToString"}, .ReadOnly = {"Message", "InnerException"}},
        {.Type = "Engine.Time",
         .ReadOnly = {"now", "unscaled", "real", "delta", "unscaledDelta", "fixedStep", "scale", "frame"}},
        {.Type = "Engine.Object", .Allow = common, .ReadOnly = {"name"}, .Pure = ofObject},
        {.Type = "Engine.SceneObject", .ReadOnly = ofSceneObject, .Pure = ofSceneObject},
        {.Type = "Engine.Component", .ReadOnly = ofComponent, .Pure = ofComponent},
        {.Type = "Engine.Transform", .ReadOnly = ofTransform, .Pure = ofTransform},
    };
    return policy;
}

}  // namespace VYRGames::Scripting
