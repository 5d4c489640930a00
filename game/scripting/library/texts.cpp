#include <algorithm>

#include "game/scripting/library/formatting.h"
#include "game/scripting/library/sequences.h"
#include "game/scripting/vm/errors.h"

// Char, String and StringBuilder. Texts compare by code unit.
namespace game::scripting {
namespace {

using View = std::u16string_view;
constexpr std::size_t kNowhere = View::npos;
constexpr View kWhiteSpace = u" \t\n\v\f\r\u0085\u00A0\u2003\u2028\u2029\u3000";

// The capitals of Latin-1, Greek and Cyrillic, and how far above them their small letters lie.
struct Capitals {
    char16_t first, last;
    int toSmall;
};
constexpr Capitals kCapitals[] = {{'A', 'Z', 32},     {0xC0, 0xD6, 32},   {0xD8, 0xDE, 32},  {0x391, 0x3A1, 32},
                                  {0x3A3, 0x3AB, 32}, {0x410, 0x42F, 32}, {0x400, 0x40F, 80}};

char16_t Lower(char16_t letter) {
    for (const Capitals& run : kCapitals)
        if (letter >= run.first && letter <= run.last) return char16_t(letter + run.toSmall);
    return letter;
}
char16_t Upper(char16_t letter) {
    for (const Capitals& run : kCapitals)
        if (letter >= run.first + run.toSmall && letter <= run.last + run.toSmall) return char16_t(letter - run.toSmall);
    return letter;
}
bool IsDigit(char16_t letter) { return letter >= '0' && letter <= '9'; }
bool IsLetter(char16_t letter) {
    return Lower(letter) != Upper(letter) || (letter >= 0xF8 && letter < 0x2000) || (letter >= 0x3040 && letter < 0xD800) ||
           letter == u'ß';
}

View Own(Call c) { return c.This<TextCell>().text; }

// An argument that may be a text or a single letter, as a text.
View Piece(Call c, std::size_t i) {
    if (c[i].tag == ValueTag::Char) c[i] = TextOf(c[i]);
    return c.Text(i);
}

// Each place that is tried counts against the script's budget: a search for a long piece can cost the product of both
// lengths.
std::size_t Find(View text, View piece, std::size_t from) {
    if (piece.empty()) return from;
    for (std::size_t at = from;; at++) {
        const std::size_t next = text.find(piece[0], at);
        Budget::Work(std::min(next, text.size()) - at + (next == kNowhere ? 0 : piece.size()));
        if (next == kNowhere || text.substr(next).starts_with(piece)) return next;
        at = next;
    }
}

std::size_t FindLast(View text, View piece) {
    std::size_t last = piece.empty() ? text.size() : kNowhere;
    for (std::size_t at = 0; !piece.empty() && (at = Find(text, piece, at)) != kNowhere; at++) last = at;
    return last;
}

// The part of the text that the arguments choose: a start, and perhaps a length.
View Span(Call c, View text) {
    const View rest = text.substr(c.Index(0, text.size() + 1));
    return c.Count() > 1 ? rest.substr(0, c.Index(1, rest.size() + 1)) : rest;
}

StackSlot Spliced(View text, View removed, View inserted) {
    const std::size_t at = std::size_t(removed.data() - text.data());
    TextBuilder result;
    for (const View piece : {text.substr(0, at), inserted, text.substr(at + removed.size())}) result.Append(piece);
    return result.Finish();
}

StackSlot Replaced(Call c, View text) {
    const View old = Piece(c, 0), replacement = c[1].IsNull() ? u"" : Piece(c, 1);
    if (old.empty()) Raise("ArgumentException", "String cannot be of zero length.");
    TextBuilder result;
    for (std::size_t at; (at = Find(text, old, 0)) != kNowhere; text.remove_prefix(at + old.size())) {
        result.Append(text.substr(0, at));
        result.Append(replacement);
    }
    result.Append(text);
    return result.Finish();
}

template <bool start, bool end> constexpr auto kTrim = [](Call c) {
    const View unwanted = c.Count() ? Piece(c, 0) : kWhiteSpace;
    View text = Own(c);
    Budget::Work(text.size());
    if (start) text.remove_prefix(std::min(text.find_first_not_of(unwanted), text.size()));
    return end ? text.substr(0, text.find_last_not_of(unwanted) + 1) : text;
};

template <bool left> constexpr auto kPad = [](Call c) {
    const int64_t missing = int64_t(c.Index(0, INT32_MAX)) - int64_t(Own(c).size());
    TextBuilder result;
    if (!left) result.Append(Own(c));
    result.Repeat(c.Count() > 1 ? c.Char(1) : u' ', missing);
    if (left) result.Append(Own(c));
    return result.Finish();
};

template <char16_t (*change)(char16_t)> constexpr auto kChangeCase = [](Call c) {
    TextBuilder result;
    result.Append(Own(c));
    Budget::Work(result.text.size() * 4);
    std::ranges::transform(result.text, result.text.begin(), change);
    return result.Finish();
};

constexpr auto kSplit = [](Call c) {
    const View separator = Piece(c, 0);
    const auto parts = MakeArray(*Builtin().string, 0);
    View text = Own(c);
    for (std::size_t at; !separator.empty() && (at = Find(text, separator, 0)) != kNowhere;
         text.remove_prefix(at + separator.size()))
        Append(*parts, SlotOf(text.substr(0, at)));
    Append(*parts, SlotOf(text));
    return parts;
};

// The values of the format are the arguments after it, or one array of them.
void AppendFormatOf(Call c, TextBuilder& text) {
    const auto* const array = c.Count() == 2 ? c[1].As<ListCell>() : nullptr;
    const bool spreads = array && array->type->kind == TypeKind::Array && !array->Element().IsValueType();
    AppendFormat(text, c.Text(0), spreads ? std::span<const StackSlot>(array->items) : c.values.subspan(1));
}

template <class F> void AddFormats(LibraryMembers& members, std::string signature, F format) {
    signature += "(string format";
    for (int count = 0; count < 8; count++)
        members.emplace_back((signature += fmt::format(", object arg{}", count)) + ")", format);
}

LibraryMembers OfChar() {
    return {
        {"static bool IsDigit(char c)", [](Call c) { return IsDigit(c.Char(0)); }},
        {"static bool IsLetter(char c)", [](Call c) { return IsLetter(c.Char(0)); }},
        {"static bool IsLetterOrDigit(char c)", [](Call c) { return IsLetter(c.Char(0)) || IsDigit(c.Char(0)); }},
        {"static bool IsWhiteSpace(char c)", [](Call c) { return kWhiteSpace.contains(c.Char(0)); }},
        {"static bool IsUpper(char c)", [](Call c) { return Lower(c.Char(0)) != c.Char(0); }},
        {"static bool IsLower(char c)", [](Call c) { return Upper(c.Char(0)) != c.Char(0); }},
        {"static char ToUpper(char c)", [](Call c) { return Upper(c.Char(0)); }},
        {"static char ToLower(char c)", [](Call c) { return Lower(c.Char(0)); }},
        {"int CompareTo(object value)", [](Call c) { return CompareValues(c.self, c[0]); }},
    };
}

LibraryMembers StaticsOfString() {
    const auto join = [](Call c) {
        TextBuilder result;
        const HeapVector<StackSlot> items = ItemsOf(c, 1);
        for (const StackSlot& item : items) {
            if (&item != items.data()) result.Append(c[0]);
            result.Append(item);
        }
        return result.Finish();
    };
    const auto concat = [](Call c) {
        TextBuilder result;
        for (const StackSlot& item : c.values) result.Append(item);
        return result.Finish();
    };
    LibraryMembers members{
        {"new(char c, int count)",
         [](Call c) {
             TextBuilder result;
             result.Repeat(c.Char(0), int64_t(c.Index(1, INT32_MAX)));
             return result.Finish();
         }},
        {"new(char[] value)",
         [](Call c) {
             TextBuilder result;
             for (const StackSlot& letter : c.Argument<ListCell>(0).items) result.Repeat(char16_t(letter.i64), 1);
             return result.Finish();
         }},
        {"static string Empty", [](Call c) { return View(); }},
        {"static bool IsNullOrEmpty(string value)", [](Call c) { return c[0].IsNull() || c.Text(0).empty(); }},
        {"static bool IsNullOrWhiteSpace(string value)",
         [](Call c) {
             return c[0].IsNull() || (Budget::Work(c.Text(0).size()), c.Text(0).find_first_not_of(kWhiteSpace) == kNowhere);
         }},
        {"static bool Equals(string a, string b)", [](Call c) { return ItemsEqual(c[0], c[1]); }},
        {"static int Compare(string a, string b)",
         [](Call c) { return c[0].IsNull() ? -!c[1].IsNull() : CompareValues(c[0], c[1]); }},
        {"static string Join(object separator, IEnumerable values)", join},
        {"static string Concat(object a, object b)", concat},
        {"static string Concat(object a, object b, object c)", concat},
        {"static string Concat(object a, object b, object c, object d)", concat},
    };
    AddFormats(members, "static string Format", [](Call c) {
        TextBuilder result;
        AppendFormatOf(c, result);
        return result.Finish();
    });
    return members;
}

// Declares the searches for a text, each of which also takes a single letter.
LibraryMembers SearchesOfString(const std::string& piece) {
    const auto indexOf = [](Call c) { return Find(Own(c), Piece(c, 0), c.Count() > 1 ? c.Index(1, Own(c).size() + 1) : 0); };
    const auto declare = [&](const char* pattern) { return fmt::format(fmt::runtime(pattern), piece); };
    return {
        {declare("int IndexOf({0} value)"), indexOf},
        {declare("int IndexOf({0} value, int startIndex)"), indexOf},
        {declare("int LastIndexOf({0} value)"), [](Call c) { return FindLast(Own(c), Piece(c, 0)); }},
        {declare("bool Contains({0} value)"), [](Call c) { return Find(Own(c), Piece(c, 0), 0) != kNowhere; }},
        {declare("bool StartsWith({0} value)"),
         [](Call c) { return Budget::Work(Piece(c, 0).size()), Own(c).starts_with(c.Text(0)); }},
        {declare("bool EndsWith({0} value)"),
         [](Call c) { return Budget::Work(Piece(c, 0).size()), Own(c).ends_with(c.Text(0)); }},
        {declare("string Replace({0} oldValue, {0} newValue)"), [](Call c) { return Replaced(c, Own(c)); }},
        {declare("string[] Split({0} separator)"), kSplit},
    };
}

std::size_t IndexOfAny(Call c) {
    const ListCell& letters = c.Argument<ListCell>(0);
    const View text = Own(c);
    for (std::size_t i = c.Count() > 1 ? c.Index(1, text.size() + 1) : 0; i < text.size(); i++) {
        Budget::Work(letters.items.size());
        for (const StackSlot& letter : letters.items)
            if (char16_t(letter.i64) == text[i]) return i;
    }
    return kNowhere;
}

constexpr auto kSplitAtAny = [](Call c) {
    const ListCell& letters = c.Argument<ListCell>(0);
    const auto parts = MakeArray(*Builtin().string, 0);
    const View text = Own(c);
    Budget::Work(text.size() * letters.items.size());
    std::size_t from = 0;
    for (std::size_t i = 0; i < text.size(); i++)
        if (std::ranges::any_of(letters.items, [&](const StackSlot& letter) { return char16_t(letter.i64) == text[i]; }))
            Append(*parts, SlotOf(text.substr(from, i - from))), from = i + 1;
    Append(*parts, SlotOf(text.substr(from)));
    return parts;
};

bool NextLetter(EnumeratorCell& walk) {
    const HeapText& text = walk.source.As<TextCell>()->text;
    if (walk.next >= text.size()) return false;
    walk.current = StackSlot::FromChar(text[walk.next++]);
    return true;
}

LibraryMembers OfString() {
    const auto substring = [](Call c) { return Span(c, Own(c)); };
    const auto remove = [](Call c) { return Spliced(Own(c), Span(c, Own(c)), u""); };
    return {
        {"int Length", [](Call c) { return Own(c).size(); }},
        {"char this[int index]",
         [](Call c) {
             if (uint64_t(c[0].i64) >= Own(c).size())
                 Raise("IndexOutOfRangeException", "Index was outside the bounds of the array.");
             return Own(c)[std::size_t(c.Int(0))];
         }},
        {"int IndexOfAny(char[] anyOf)", [](Call c) { return IndexOfAny(c); }},
        {"int IndexOfAny(char[] anyOf, int startIndex)", [](Call c) { return IndexOfAny(c); }},
        {"string[] Split(char[] separators)", kSplitAtAny},
        {"string Substring(int startIndex)", substring},
        {"string Substring(int startIndex, int length)", substring},
        {"string Remove(int startIndex)", remove},
        {"string Remove(int startIndex, int count)", remove},
        {"string Insert(int startIndex, string value)",
         [](Call c) { return Spliced(Own(c), Own(c).substr(c.Index(0, Own(c).size() + 1), 0), c.Text(1)); }},
        {"string Trim()", kTrim<true, true>},
        {"string Trim(char trimChar)", kTrim<true, true>},
        {"string TrimStart()", kTrim<true, false>},
        {"string TrimStart(char trimChar)", kTrim<true, false>},
        {"string TrimEnd()", kTrim<false, true>},
        {"string TrimEnd(char trimChar)", kTrim<false, true>},
        {"string PadLeft(int totalWidth)", kPad<true>},
        {"string PadLeft(int totalWidth, char paddingChar)", kPad<true>},
        {"string PadRight(int totalWidth)", kPad<false>},
        {"string PadRight(int totalWidth, char paddingChar)", kPad<false>},
        {"string ToUpper()", kChangeCase<Upper>},
        {"string ToUpperInvariant()", kChangeCase<Upper>},
        {"string ToLower()", kChangeCase<Lower>},
        {"string ToLowerInvariant()", kChangeCase<Lower>},
        {"int CompareTo(object value)", [](Call c) { return CompareValues(c.self, c[0]); }},
        {"char[] ToCharArray()",
         [](Call c) {
             const auto letters = MakeArray(*Builtin().character, int64_t(Own(c).size()));
             std::ranges::transform(Own(c), letters->items.begin(), StackSlot::FromChar);
             return letters;
         }},
        {"IEnumerator GetEnumerator()", [](Call c) { return Make<EnumeratorCell>(c.self, NextLetter); }},
    };
}

TextBuilder& Built(Call c) { return c.This<BuilderCell>().builder; }
StackSlot Become(Call c, const StackSlot& text) { return Built(c).text = text.As<TextCell>()->text, c.self; }

LibraryMembers OfStringBuilder() {
    const auto make = [](Call c) {
        const auto made = Make<BuilderCell>(*c.member.owner);
        if (c.Count() && c[0].IsInt()) Budget::CountAllocation(int64_t(c.Index(0, INT32_MAX)), "StringBuilder..ctor");
        else if (c.Count()) made->builder.Append(c[0]);
        return made;
    };
    const auto appendLine = [](Call c) {
        if (c.Count()) Built(c).Append(c[0]);
        return Built(c).Append(u"\n"), c.self;
    };
    LibraryMembers members{
        {"new()", make},
        {"new(string value)", make},
        {"new(int capacity)", make},
        {"int Length", [](Call c) { return Built(c).text.size(); },
         [](Call c) {
             Built(c).Repeat(0, int64_t(c.Index(0, INT32_MAX)) - int64_t(Built(c).text.size()));
             Built(c).text.resize(std::size_t(c.Int(0)));
         }},
        {"char this[int index]", [](Call c) { return Built(c).text[c.Index(0, Built(c).text.size())]; },
         [](Call c) { Built(c).text[c.Index(0, Built(c).text.size())] = c.Char(1); }},
        {"StringBuilder Append(object value)", [](Call c) { return Built(c).Append(c[0]), c.self; }},
        {"StringBuilder Append(char value, int repeatCount)",
         [](Call c) { return Built(c).Repeat(c.Char(0), int64_t(c.Index(1, INT32_MAX))), c.self; }},
        {"StringBuilder AppendLine()", appendLine},
        {"StringBuilder AppendLine(object value)", appendLine},
        {"StringBuilder Clear()", [](Call c) { return Built(c).text.clear(), c.self; }},
        {"StringBuilder Insert(int index, object value)",
         [](Call c) {
             const View text = Built(c).text;
             return Become(c, Spliced(text, text.substr(c.Index(0, text.size() + 1), 0), TextOf(c[1]).As<TextCell>()->text));
         }},
        {"StringBuilder Remove(int startIndex, int length)",
         [](Call c) { return Become(c, Spliced(Built(c).text, Span(c, Built(c).text), u"")); }},
        {"StringBuilder Replace(string oldValue, string newValue)",
         [](Call c) { return Become(c, Replaced(c, Built(c).text)); }},
    };
    AddFormats(members, "StringBuilder AppendFormat", [](Call c) { return AppendFormatOf(c, Built(c)), c.self; });
    return members;
}

}  // namespace

void AddTexts(LibraryTypes& types) {
    types.push_back({"System.Char", TypeKind::Char, "IComparable", OfChar()});
    types.push_back({"System.String", TypeKind::String, "IEnumerable<char>, IComparable",
                     StaticsOfString() + SearchesOfString("string") + SearchesOfString("char") + OfString()});
    types.push_back({"System.Text.StringBuilder", TypeKind::Class, "", OfStringBuilder()});
}

}  // namespace game::scripting
