#include <gtest/gtest.h>

#include <regex>

#include "game/scripting/binding/async_lowering.h"
#include "game/scripting/binding/async_normaliser.h"
#include "game/scripting/binding/debug_instrumenter.h"
#include "game/scripting/binding/iterator_lowering.h"
#include "game/scripting/binding/receiver.h"
#include "game/scripting/binding/using_lowering.h"
#include "game/scripting/parsing/parser.h"
#include "tests/game/scripting/tree_text.h"

namespace game::scripting {
namespace {

// The expected result of each pass is written as a script, too, where the language allows that.
struct ScriptLowering : testing::Test {
    SyntaxArena arena;
    std::vector<ScriptDiagnostic> diagnostics;

    const CompilationUnit* Parse(const std::string& text) {
        const std::u16string source(text.begin(), text.end());
        Parser parser(source, "s", arena);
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
            IteratorLowering::Lower(arena, Parse("T F() {" + body + "}"))->members.back()->As<ClassDeclaration>();
        return TreeText(machine->members.end()[-2]);
    }
    std::string Statements(const std::string& text) {
        const std::string block = TreeText(Parse("{" + text + "}")->members.front());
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
        EXPECT_EQ(TreeText(ImplicitThisQualifier(arena, ThisRewriter(arena, Parse(before)->members[0], "r", "C"), {"m", "p"},
                                                 {"p"}, "r")),
                  TreeText(Parse(after)->members[0]));
    EXPECT_EQ(TreeText(ThisRewriter(arena, Parse("base.M;")->members[0], "r", "C")),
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

TEST_F(ScriptLowering, AwaitsLeaveExpressionsInOrder) {
    const std::pair<std::string, std::string> cases[] = {
        {"o.g(a(), await b, c());", "var __t0 = a(); var __t1 = await b; o.g(__t0, __t1, c());"},
        {"a[i()] += await f;", "var __t0 = i(); var __t1 = a[__t0]; var __t2 = await f; a[__t0] = __t1 + __t2;"},
        {"return a && await b;",
         "var __t0; if (a) { var __t1 = await b; __t0 = __t1; } else { __t0 = false; } return __t0;"},
        {"for (; c; u()) continue;",
         "var __t0 = false; while (true) { if (__t0) { u(); } __t0 = true; if (!c) break; continue; }"},
        {"try {} catch { throw; }", "throw __catchEx0;"},
    };
    for (const auto& [before, after] : cases) {
        AsyncLoweringContext context{arena, diagnostics};
        const std::string found =
            TreeText(NormaliseAsyncBody(context, static_cast<const Statement*>(Parse(before)->members[0])));
        EXPECT_TRUE(found.contains(Statements(after))) << found;
    }
}

TEST_F(ScriptLowering, AsyncMethodsAreCutIntoStates) {
    const char* leaving = "while (c) try { await t; break; } finally { f(); }";
    const std::pair<std::string, std::string> cases[] = {
        {"var x = await t;",
         "if (!B.IsCompleted(__aw0)) { __state = 1; __pc = 1; B.AwaitOnCompleted(__aw0, this); return; }"},
        {"var x = await t;", "x = B.GetResult(__aw0); __aw0 = null;"},
        {"try {} catch (A a) {} catch {}",
         R"(B.PushHandler(this, 3, "", "__catchEx0", 4); B.PushHandler(this, 2, "A", "a", 4);)"},
        {"try { while (c) return 5; } finally {}",
         "while (c) { __pendingRet = 5; __hasPendingRet = true; { B.PopHandler(this); __pc = 2; goto __dispatch; } }"},
        {leaving, "__leave5 = 8; { B.PopHandler(this); __pc = 5; continue; }"},
        {leaving, "if (__leave5 != null) { __pc = __leave5; continue; }"},
        {leaving, "if (__pc == 8) { { __pc = 3; continue; } }"},
        {"while (c) { await t; switch (v) { case 1: continue; default: break; } }",
         "switch (v) { case 1: { { __pc = 1; continue; } } default: break; }"},
        {"int n; g(async p => await m(p, n));",
         "__sm.__this0 = __this0; __sm.p = p; __sm.__cap_n = n; return B.Start(__sm);"},
        {"int n; g(async p => await m(p, n));", "__aw0 = B.GetAwaiter(__this0.m(p, __cap_n));"},
    };
    for (const auto& [body, part] : cases) {
        const auto* unit =
            AsyncLowering::Lower(arena, Parse("class C { T m; async Task F() {" + body + "} }"), diagnostics, false);
        const std::string found = std::regex_replace(TreeText(unit), std::regex("ScriptAsyncBuilder"), "B");
        EXPECT_TRUE(found.contains(Statements(part))) << part << "\n" << found;
    }
    EXPECT_TRUE(diagnostics.empty());
}

TEST_F(ScriptLowering, AsyncCodeThatCannotWorkIsReported) {
    AsyncLowering::Lower(arena, Parse("class C { int F() { switch (v) { default: await t; } } }"), diagnostics, true);
    ASSERT_EQ(diagnostics.size(), 2u);
    EXPECT_EQ(diagnostics[0].ToString(), "s(1,11): error VYR0123: async method return type must be Task or Task<T>");
    EXPECT_EQ(diagnostics[1].ToString(), "s(1,21): error VYR0121: await is not supported inside a switch statement");
}

TEST_F(ScriptLowering, PassesTakeTheDeepestScriptThatParses) {
    std::string nest;
    for (int level = 0; level < Parser::MaxDepth - 10; ++level) nest += "using (a) ";
    const auto* unit = Parse("class C { T F() { yield break; " + nest + "; } void G() {" + nest + "; } }");
    unit = DebugInstrumenter::Rewrite(arena, IteratorLowering::Lower(arena, UsingLowering::Lower(arena, unit)));
    EXPECT_EQ(unit->members.size(), 2u);
    EXPECT_EQ(AsyncLowering::Lower(arena, Parse("class C { void F() {" + nest + "await t; } }"), diagnostics, true)
                  ->members.size(),
              2u);
}

}  // namespace
}  // namespace game::scripting
