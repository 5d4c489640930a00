#include <gtest/gtest.h>

#include <regex>

#include "game/scripting/binding/debug_instrumenter.h"
#include "game/scripting/binding/iterator_lowering.h"
#include "game/scripting/binding/receiver.h"
#include "game/scripting/binding/using_lowering.h"
#include "game/scripting/parsing/parser.h"
#include "tests/game/scripting/tree_text.h"

namespace VYRGames::Scripting::Binding {
namespace {

using namespace Syntax;

// What a pass should give is written as script text too, where the language can say it.
struct ScriptLowering : testing::Test {
    SyntaxArena arena;

    const CompilationUnit* Parse(const std::string& text) {
        const std::u16string source(text.begin(), text.end());
        Parsing::Parser parser(source, "s", arena);
        const CompilationUnit* unit = parser.ParseCompilationUnit();
        EXPECT_TRUE(parser.Diagnostics().empty()) << text;
        return unit;
    }
    // Passes write -1 as one literal.
    std::string Expected(const std::string& text) {
        return std::regex_replace(TreeText(Parse(text)), std::regex(R"(\(Unary 1 1\))"), "-1");
    }
    std::string MoveNext(const std::string& body) {
        auto* machine =
            IteratorLowering::Lower(arena, Parse("T F() {" + body + "}"))->Members.back()->As<ClassDeclaration>();
        return TreeText(machine->Members.end()[-2]);
    }
    std::string Statements(const std::string& text) {
        const std::string block = TreeText(Parse("{" + text + "}")->Members.front());
        return block.substr(8, block.size() - 10);
    }
};

TEST_F(ScriptLowering, UsingDisposesInAFinally) {
    const auto* unit =
        UsingLowering::Lower(arena, Parse("class C { int P { get { using var f = a; if (b) using (c) d(); } } }"));
    EXPECT_EQ(std::regex_replace(TreeText(unit), std::regex("__res\\d+"), "r"),
              Expected("class C { int P { get { { var f = a; try { if (b) { var r = c; try { d(); } "
                       "finally { if (r != null) r.Dispose(); } } } finally { if (f != null) f.Dispose(); } } } } }"));
}

TEST_F(ScriptLowering, MembersGoThroughTheReceiverUnlessHidden) {
    const std::pair<std::string, std::string> cases[] = {
        {"{ m(this.m, o.m, p, $\"{m}\", () => m); }", "{ r.m(r.m, o.m, p, $\"{r.m}\", () => m); }"},
        {"{ { m++; var m = 0; m++; } m++; }", "{ { r.m++; var m = 0; m++; } r.m++; }"},
        {"{ foreach (var m in m) m++; m++; }", "{ foreach (var m in r.m) m++; r.m++; }"},
        {"try { m++; } catch (E m) { m++; } finally { m++; }", "try { r.m++; } catch (E m) { m++; } finally { r.m++; }"},
        {"if (m is T m) m++;", "if (r.m is T m) m++;"},
    };
    for (const auto& [before, after] : cases)
        EXPECT_EQ(TreeText(ImplicitThisQualifier(arena, ThisRewriter(arena, Parse(before)->Members[0], "r", "C"), {"m", "p"},
                                                 {"p"}, "r")),
                  TreeText(Parse(after)->Members[0]));
    EXPECT_EQ(TreeText(ThisRewriter(arena, Parse("base.M;")->Members[0], "r", "C")),
              "(Expression (MemberAccess (Base r C) M 0))");
}

TEST_F(ScriptLowering, IteratorBecomesAStateMachine) {
    EXPECT_EQ(TreeText(IteratorLowering::Lower(
                  arena, Parse("class C { int m; T F(int n) { { int v = n; } float v = m; yield return v++; } }"))),
              Expected(R"(
        using VYRGames.Scripting.VirtualMachine;
        class C { int m; T F(int n) {
            var __sm = new __SM_Iter_C_F_0(); __sm.__this0 = this; __sm.n = n; return ScriptIteratorFactory.Create(__sm); } }
        public class __SM_Iter_C_F_0 {
            public int __pc; public object __current; public object __this0; public int n; public object v;
            public bool MoveNext() {
                if (__pc == 1) goto __y1;
                v = n; v = __this0.m;
                { __current = v++; __pc = 1; return true; __y1: {} }
                __yend: __pc = -1; return false; }
            public object get_Current() { return __current; } })"));
}

TEST_F(ScriptLowering, FlattenedLoopsKeepTheirMeaning) {
    const std::pair<std::string, std::string> cases[] = {
        {"for (int i = 0; c; i++) switch (i) { case 1: continue; default: break; }",
         "i = 0; __while_cond_0: if (!c) goto __while_exit_1; switch (i) { case 1: goto __while_cond_0_next; default: "
         "break; }"
         "__while_cond_0_next: {} i = i + 1; goto __while_cond_0; __while_exit_1: {}"},
        {"do continue; while (c);",
         "goto __while_cond_0_next; __while_cond_0_next: {} if (!c) goto __while_exit_1; goto __while_cond_0;"},
        {"foreach (var x in s) try { while (c) break; break; } catch {}",
         "__e0 = s.GetEnumerator(); __while_cond_1: if (!__e0.MoveNext()) goto __while_exit_2; x = __e0.Current;"
         "try { while (c) break; goto __while_exit_2; } catch {} goto __while_cond_1;"},
    };
    for (const auto& [loop, flat] : cases)
        EXPECT_TRUE(MoveNext(loop + "yield break;").contains(Statements(flat))) << MoveNext(loop + "yield break;");
}

TEST_F(ScriptLowering, IteratorThatYieldsInATryFillsAList) {
    EXPECT_EQ(TreeText(IteratorLowering::Lower(arena, Parse("T F() { try { yield return 1; } catch { yield break; } }"))),
              Expected(R"(
        using VYRGames.Scripting.VirtualMachine;
        T F() { System.Collections.Generic.List<object> __yieldList = new System.Collections.Generic.List<object>();
            { try { __yieldList.Add(1); } catch { return __yieldList; } } return __yieldList; })"));
}

TEST_F(ScriptLowering, DebugStepsKnowWhatIsCaughtAroundThem) {
    const auto* unit = DebugInstrumenter::Rewrite(
        arena, Parse("void G() { goto x; } try { for (a;;) break; } catch (S.E) { b; } catch {}"));
    EXPECT_EQ(TreeText(unit),
              "(CompilationUnit [] [(Method 0 void G [] [] [] (Block [(Goto x)]) -) (DebugEnter <main> -) "
              "(DebugStep (Try (Block [(DebugStep (For (Expression a) - [] (DebugStep (Break) E|* 0)) E|* 1)]) "
              "[(S.E - (Block [(DebugStep (Expression b)  1)])) (- - (Block []))] -)  1)])");
}

TEST_F(ScriptLowering, PassesTakeTheDeepestScriptThatParses) {
    std::string nest;
    for (int level = 0; level < Parsing::Parser::MaxDepth - 10; ++level) nest += "using (a) ";
    const auto* unit = Parse("class C { T F() { yield break; " + nest + "; } void G() {" + nest + "; } }");
    unit = DebugInstrumenter::Rewrite(arena, IteratorLowering::Lower(arena, UsingLowering::Lower(arena, unit)));
    EXPECT_EQ(unit->Members.size(), 2u);
}

}  // namespace
}  // namespace VYRGames::Scripting::Binding
