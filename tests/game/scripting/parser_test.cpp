#include "game/scripting/parsing/parser.h"

#include <gtest/gtest.h>

#include <random>
#include <span>

#include "game/scripting/binding/async_lowering.h"
#include "game/scripting/binding/debug_instrumenter.h"
#include "game/scripting/binding/iterator_lowering.h"
#include "game/scripting/binding/using_lowering.h"
#include "game/scripting/syntax/expressions.h"
#include "tests/game/scripting/tree_text.h"

namespace game::scripting {
namespace {

using Case = std::pair<std::u16string_view, std::string_view>;

constexpr Case expressions[] = {
    {u"a - b - c * d", "(Binary 1 (Binary 1 a b) (Binary 2 c d))"},
    {u"a = b >>= c ?? d ?? e", "(Assignment 0 a (Assignment 10 b (Binary 18 c (Binary 18 d e))))"},
    {u"a ? b : c ? d : e", "(Conditional a b (Conditional c d e))"},
    {u"a || b && c | d ^ e & f == g < h >> i + j",
     "(Binary 12 a (Binary 11 b (Binary 14 c (Binary 15 d (Binary 13 e (Binary 5 f (Binary 7 g (Binary 17 h (Binary 0 i "
     "j)))))))))"},
    {u"-a?.b(out c)[0]++", "(Unary 1 (Unary 6 (Index (Invocation (MemberAccess a b 1) [] [(RefArgument 1 c)]) [0])))"},
    {u"(T)x.y + (float)-1", "(Binary 0 (Cast T (MemberAccess x y 0)) (Cast float (Unary 1 1)))"},
    {u"F<A.B<int?[,]>, (int, C)>(a < b > c)", "(Invocation F [A.B<int?[,]> (int, C)] [(Binary 9 (Binary 7 a b) c)])"},
    {u"async (int a, b) => x => await t", "(Lambda [(a int) (b -)] (Lambda [(x -)] (Await t) -) -)"},
    {u"x is int n && y is not null or > 0 and < 9",
     "(Binary 11 (Is x int n -) (Is y - - (BinaryPattern 0 (NotPattern (ConstantPattern null)) (BinaryPattern 1 "
     "(RelationalPattern 9 0) (RelationalPattern 7 9)))))"},
    {u"v switch { int when true => 1, _ => (2, default), }",
     "(Switch v [((TypePattern int -) true 1) ((DiscardPattern) - (Tuple [2 (Default -)]))])"},
    {u"new P(1) { X = new int[3], Y = new int[] { 1, }, }",
     "(New P [1] [(X (ArrayCreation int 3 -)) (Y (ArrayCreation int - [1]))] -)"},
    {u"new D { { k, 1 }, new { A = 1, p.B } }",
     "(New D [] - [([k 1]) ([(AnonymousObjectCreation [(A 1) (B (MemberAccess p B 0))])])])"},
    {uR"($"x={x:F2} {{y}}{(a ? ":" : c)}")",
     R"((InterpolatedString [('x=' - -) ('' x 'F2') (' {y}' - -) ('' (Parenthesized (Conditional a ":" c)) -)]))"},
};

constexpr Case programs[] = {
    {u"using static M; using A = B.C;", "[(UsingDirective [M] - 1) (UsingDirective [B C] A 0)] []"},
    {u"var (a, (_, b)) = t;",
     "[] [(LocalVariable - [(__decon_0 t)]) (LocalVariable - [(a (MemberAccess __decon_0 Item1 0))]) (LocalVariable - "
     "[(__decon_1 (MemberAccess __decon_0 Item2 0))]) (LocalVariable - [(b (MemberAccess __decon_1 Item2 0))])]"},
    {u"using var a = b; c; class C {}",
     "[] [(Class 0 C [] [] [] []) (Using (LocalVariable - [(a b)]) (Block [(Expression c)]))]"},
    {u"{ int F(int a) => a; using T t = u; x: goto x; }",
     "[] [(Block [(LocalVariable - [(F (Lambda [(a int)] a -))]) (Using (LocalVariable T [(t u)]) (Block [(Labeled x (Goto "
     "x))]))])]"},
    {u"for (int i = 0, j;; i, j) if (a) if (b) break; else continue;",
     "[] [(For (LocalVariable int [(i 0) (j -)]) - [i j] (If a (If b (Break) (Continue)) -))]"},
    {u"foreach (var x in y) do yield return x; while (z);", "[] [(Foreach - x y (DoWhile (Yield 0 x) z))]"},
    {u"switch (v) { case 1: case T t when g: return; default: throw e; }",
     "[] [(Switch v [([(1 - -) (- (TypePattern T t) g)] [(Return -)]) ([(- - -)] [(Throw e)])])]"},
    {u"try { checked {} } catch (E e) {} catch {} finally { ; }",
     "[] [(Try (Block [(Checked 1 (Block []))]) [(E e (Block [])) (- - (Block []))] (Block [(Block [])]))]"},
    {u"static T F<T>(ref T a, int b = 1) where T : class, new() => a;",
     "[] [(Method 16 T F [(T)] [(T [(0 -) (2 -)])] [(1 T a -) (0 int b 1)] - a)]"},
    {u"class C : B { public C() : this(1) {} int a, b = 2; int P { get; private init; } = 5; }",
     "[] [(Class 0 C [] [] [B] [(Constructor 1 C [] (1 [1]) (Block [])) (Field 0 int [(a -) (b 2)]) (Property 0 int P [(0 0 "
     "- -) (1 2 - -)] 5)])]"},
    {u"struct V { V operator -(V a); V operator >>(); public T this[K k] { get; set => x; } }",
     "[] [(Struct 0 V [] [] [] [(Method 0 V op_UnaryNegation [] [] [(0 V a -)] - -) (Method 0 V op_RightShift [] [] [] - -) "
     "(IndexerCarrier 1 [(Method 1 void set_Item [] [] [(0 K k -) (0 T value -)] - x)])])]"},
    {u"enum E : byte { A, B = 4, }", "[] [(Enum 0 E byte [(A -) (B 4)])]"},
};

// Invalid programs, each with its first error.
constexpr Case badPrograms[] = {
    {u"x = \"abc\n;", "s(1,5): error VYR0001: Unterminated string literal"},
    {u"$\"{a", "s(1,1): error VYR0001: Unterminated interpolated expression"},
    {u"'ab", "s(1,1): error VYR0002: Unterminated character literal"},
    {u"a;\n \u00e9", "s(2,2): error VYR0003: Unexpected character '\u00e9'"},
    {u"x > > 2;", "s(1,5): error VYR0100: Unexpected '>' in expression"},
    {u"new List<>();", "s(1,5): error VYR0102: Expected type, got identifier"},
    {u"class C {", "s(1,10): error VYR0103: Expected '}', got end of input"},
    {u"x = List<int>.Count;", "s(1,14): error VYR0103: Expected '(', got '.'"},
    {u"int x; using System;", "s(1,14): error VYR0103: Expected '(' after 'using', got identifier"},
    {u"\nx = $\"{a} {b ? c : d}\";", "s(2,18): error VYR0103: Expected ':' in conditional expression, got end of input"},
    {u"try {} x;", "s(1,8): error VYR0104: Expected 'catch' or 'finally'"},
    {u"class C { C() {} }", "s(1,11): error VYR0110: Expected member declaration"},
    {u"class C { int P { x } }", "s(1,19): error VYR0111: Expected 'get' or 'set'"},
    {u"class C { int P { get } }", "s(1,23): error VYR0112: Expected ';', '=>' or '{'"},
    {u"class C { public C() : () {} }", "s(1,24): error VYR0113: Expected 'base' or 'this'"},
    {u"goto 1;", "s(1,6): error VYR0114: Expected identifier"},
    {u"switch (v) { F(); }", "s(1,14): error VYR0115: Expected 'case' or 'default' in switch body"},
    {u"x = 9223372036854775808;", "s(1,5): error VYR0118: Number is malformed or out of range"},
    {u"0x;", "s(1,1): error VYR0118: Number is malformed or out of range"},
    {u"1e;", "s(1,1): error VYR0118: Number is malformed or out of range"},
    {u"class C { T this[] { init; } }", "s(1,22): error VYR0150: Expected 'get' or 'set' in indexer"},
    {u"class C { T operator true(); }", "s(1,22): error VYR0160: Unsupported operator overload"},
    {u"new { 1 + 2 };", "s(1,7): error VYR0205: Anonymous-object member needs an explicit name"},
    {u"var (a, 1) = t;", "s(1,9): error VYR0206: Expected identifier or '(' in deconstruction"},
};

std::vector<ScriptDiagnostic> Diagnose(std::u16string_view source) {
    SyntaxArena arena;
    Parser parser(source, "s", arena);
    // Whatever the text is, the compiler must be able to process the tree.
    const CompilationUnit* unit = UsingLowering::Lower(arena, parser.ParseCompilationUnit());
    std::vector<ScriptDiagnostic> later;
    unit = AsyncLowering::Lower(arena, IteratorLowering::Lower(arena, unit), later, source.size() % 2);
    TreeText(DebugInstrumenter::Rewrite(arena, unit));
    return parser.Diagnostics();
}

std::u16string Times(int count, std::u16string_view text) {
    std::u16string all;
    while (count--) all += text;
    return all;
}

TEST(ScriptParser, ReadsExpressions) {
    for (const auto& [source, tree] : expressions) {
        SyntaxArena arena;
        Parser parser(source, "s", arena);
        EXPECT_EQ(TreeText(parser.ParseExpression()), tree);
        EXPECT_TRUE(parser.Diagnostics().empty()) << tree;
    }
}

TEST(ScriptParser, ReadsPrograms) {
    for (const auto& [source, tree] : programs) {
        SyntaxArena arena;
        Parser parser(source, "s", arena);
        EXPECT_EQ(TreeText(parser.ParseCompilationUnit()), "(CompilationUnit " + std::string(tree) + ")");
        EXPECT_TRUE(parser.Diagnostics().empty()) << tree;
    }
}

TEST(ScriptParser, GivesLiteralsTheirValues) {
    const std::pair<std::u16string_view, LiteralValue> cases[] = {
        {u"0x1bUL", int64_t(27)},
        {u"0b101", int64_t(5)},
        {u"0xFFFFFFFFFFFFFFFF", int64_t(-1)},
        {u"1.5e2f", 150.0},
        {uR"("a\tb\q\\")", std::u16string(u"a\tbq\\")},
        {uR"('\n')", u'\n'},
        {u"''", u'\0'},
        {u"false", false},
    };
    for (const auto& [source, value] : cases) {
        SyntaxArena arena;
        EXPECT_TRUE(Parser(source, "s", arena).ParseExpression()->As<LiteralExpression>()->value == value) << ToUtf8(source);
    }
}

TEST(ScriptParser, SaysWhatIsWrongAndWhere) {
    for (const auto& [source, first] : badPrograms) {
        const std::vector<ScriptDiagnostic> found = Diagnose(source);
        EXPECT_EQ(found.empty() ? "" : found.front().ToString(), first);
    }
}

TEST(ScriptParser, RefusesWhatWouldOverflowTheStack) {
    const std::pair<std::u16string_view, std::u16string_view> startAndLink[] = {
        {u"", u"("},
        {u"", u"{"},
        {u"", u"!"},
        {u"", u"a+"},
        {u"", u"a="},
        {u"x", u".y"},
        {u"x", u"<T>()"},
        {u"", u"x=>"},
        {u"", u"x:"},
        {u"", u"if(a);else "},
        {u"", u"class C{"},
        {u"", u"A<"},
        {u"int", u"[]"},
        {u"int", u"? "},
        {u"x is ", u"not "},
        {u"x is ", u"1 or "},
        {u"var", u"("},
        {u"", u"using var a=b;"},
        {u"{", u"using var a=b;"},
        {u"", u"new A{"},
    };
    for (const auto& [start, link] : startAndLink) {
        const std::vector<ScriptDiagnostic> found = Diagnose(std::u16string(start) + Times(20'000, link));
        EXPECT_EQ(found.empty() ? "" : found.back().code, "VYR0116") << ToUtf8(link);
    }
    // Several short chains inside each other are as deep as one long chain.
    EXPECT_EQ(Diagnose(Times(50, u"(") + u"a" + Times(50, Times(50, u"+a") + u")")).back().code, "VYR0116");
}

TEST(ScriptParser, StopsWorkThatDoublesWithEachLevel) {
    EXPECT_EQ(Diagnose(u"{" + Times(40, u"T f(T a = () => {") + Times(40, u"});")).back().code, "VYR0117");
}

TEST(ScriptParser, TakesLongHonestScripts) {
    EXPECT_TRUE(Diagnose(Times(10'000, u"a.b.c((x.y),(z));")).empty());
    EXPECT_TRUE(Diagnose(Times(300, u"if (a) b(); else ") + u"x = " + Times(100, u"a + ") + u"a;").empty());
}

TEST(ScriptParser, SurvivesGarbage) {
    std::vector<std::u16string_view> samples;
    for (const auto table :
         {std::span<const Case>(expressions), std::span<const Case>(programs), std::span<const Case>(badPrograms)})
        for (const Case& row : table) samples.push_back(row.first);
    samples.push_back(
        u"class C { int m; T F(int p) { for (var i = m;; i++) { do yield return base.m; while (p); continue; } } }");
    samples.push_back(
        u"class C { Task F() { do try { a[i] += await b ?? g(x => await x); break; } catch {} finally {} while (await c); } "
        u"}");
    std::mt19937 random(1);
    for (int round = 0; round < 20'000; ++round) {
        std::u16string source(samples[random() % samples.size()]);
        for (int edits = 1 + random() % 6; edits > 0; --edits) {
            const std::u16string_view other = samples[random() % samples.size()];
            const size_t from = random() % other.size(), place = random() % (source.size() + 1), cut = random() % 4;
            source.replace(place, cut, other.substr(from, random() % 20));
            if (random() % 16 == 0) source.insert(place, 1, char16_t(random()));
        }
        for (const ScriptDiagnostic& found : Diagnose(source))
            ASSERT_LE(size_t(found.location.offset + found.location.length), source.size()) << ToUtf8(source);
    }
}

}  // namespace
}  // namespace game::scripting
