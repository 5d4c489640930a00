#include <gtest/gtest.h>

#include <random>

#include "game/scripting/vm/heap.h"
#include "tests/engine_test.h"
#include "tests/game/scripting/probe.h"
#include "tests/game/scripting/script_run.h"

namespace game::Tests {
namespace {

struct ScriptLanguage : engine::EngineTest {
    ~ScriptLanguage() override { Probe::DestroyAll(); }
};

TEST_F(ScriptLanguage, ScriptsDoWhatTheySay) {
    const ScriptCompileOptions guarded = GuardedOptions();
    for (const auto& [source, expected] : LanguageCases()) EXPECT_EQ(Tests::Run(source, guarded), expected) << source;
}

TEST_F(ScriptLanguage, DebugBuildsDoTheSame) {
    ScriptCompileOptions options = OpenOptions();
    options.debugHooks = true;
    for (const auto& [source, expected] : LanguageCases()) EXPECT_EQ(Tests::Run(source, options), expected) << source;
}

TEST_F(ScriptLanguage, MistakesAreExplained) {
    const Case cases[] = {
        {"var speed = 1; sped;", "Undefined identifier 'sped' — did you mean 'speed'?"},
        {"var n = 0; var f = () => n++;",
         "A lambda cannot change 'n', a local variable from outside it (the change would be lost). Make 'n' a field, or "
         "return the new value from the lambda."},
        {"var way = new List<Vec3>(); way[0].y = 3;",
         "Cannot change 'y' of an element of a list: that is a copy (the change would be lost). Keep it in a variable, "
         "change "
         "that, and store it again."},
        {"Math.Sqr(2);", "No static method 'Sqr' on System.Math with 1 argument(s).\n  Did you mean: 'Sqrt', 'Sin', 'Abs'?"},
        {"Probe.Split(1);",
         "No static method 'Split' on Testing.Probe with 1 argument(s).\n  Available overloads:\n"
         "    Probe.Split(int all, out int half, ref int count)"},
        {"Probe.GetInstanceID();",
         "No static method 'GetInstanceID' on Testing.Probe with 0 argument(s).\n  Note: 'GetInstanceID' is an instance "
         "method "
         "on Probe — call it on a value of that type, not on the type itself.\n    Instance overloads:\n"
         "      Probe.GetInstanceID() : int"},
        {"new Math(1);",
         "No constructor on System.Math taking 1 argument(s).\n  This type has no public constructors. Use a static factory "
         "method or a different type."},
        {"Vec3.up = Vec3.zero;", "Static property 'Vec3.up' has no setter"},
        {"break;", "'break' outside of a loop"},
        {"goto nowhere;", "goto target 'nowhere' has no matching label"},
        {"goto inside; try { inside: ; } finally {}", "A goto cannot jump into a try statement"},
        {"throw;", "'throw;' is only valid inside a catch block"},
        {"class A : B {} class B : A {}", "The class 'A' is its own base, or has more than 100 bases"},
        {"interface I { void F(int x); } class A : I { void F() {} }",
         "class 'A' does not implement interface method 'F' with 1 argument(s)"},
        {"class A { static int n = Math.Abs(1); }", "static field initializer for 'n' must be a constant"},
        {"class A { int n; static int F() => this.n; }", "'this' is not available in a static member"},
        {"enum E { A = \"x\" }", "enum member 'A' must have a constant value"},
        {"null ?? 1;", "Unsupported binary operator NullCoalescing"},
    };
    for (const auto& [source, expected] : cases)
        EXPECT_EQ(Tests::Run(source, OpenOptions()), std::string("compile: ") + expected);
}

std::vector<std::string> WordsOf(std::string_view source) {
    std::vector<std::string> words;
    const auto isWord = [](char letter) { return std::isalnum(uint8_t(letter)) || letter == '_'; };
    for (std::size_t i = 0; i < source.size(); i++)
        if (i && isWord(source[i]) && isWord(source[i - 1])) words.back() += source[i];
        else if (i && source[i] == ' ') words.back() += ' ';
        else words.emplace_back(1, source[i]);
    return words;
}

// Names are replaced by names and operators by operators, so that many of the changed scripts still compile.
// MUTANTS=100000 tries more of them.
TEST_F(ScriptLanguage, MutatedScriptsEndWithAValueOrAnErrorAndLeaveNothing) {
    std::vector<std::vector<std::string>> seeds;
    for (const Case& each : LanguageCases()) seeds.push_back(WordsOf(each.source));
    const std::vector<std::string> oddities =
        WordsOf("null this 0 2147483647 99999999999 true __this0 __pc __builder __dbgF __sm");
    ScriptCompileOptions options = GuardedOptions();
    options.limits->maxInstructions = 20'000;
    options.policy->members.push_back({.type = "Testing.Probe", .deny = {"Sleep"}});

    std::mt19937 random(7);
    const auto any = [&](auto& items) -> auto& { return items[random() % items.size()]; };
    const int mutants = std::getenv("MUTANTS") ? std::atoi(std::getenv("MUTANTS")) : 4000;
    scripting::Heap::Collect();
    const std::size_t before = scripting::Heap::Used();
    int ran = 0;
    for (int i = 0; i < mutants; i++) {
        std::vector<std::string> words = any(seeds);
        for (int changes = 1 + int(random() % 2); changes--;) {
            std::string& word = any(words);
            const std::string other = random() % 8 ? any(random() % 3 ? words : any(seeds)) : any(oddities);
            if (random() % 8 == 0) word += other;
            else if (bool(std::isalnum(uint8_t(word[0]))) == bool(std::isalnum(uint8_t(other[0]))) || other[0] == '_')
                word = other + " ";
            else changes++;
        }
        std::string source;
        for (const std::string& word : words) source += word;
        options.debugHooks = i % 4 == 0;
        const std::string outcome = Tests::Run(source, options);
        ASSERT_FALSE(outcome.contains("unsound")) << source;
        ran += !outcome.starts_with("compile: ");
        Probe::DestroyAll();
    }
    EXPECT_GT(ran, mutants / 10);
    Frame();
    Tests::Run("new Probe().Pinged += x => x;");  // removes the handlers of destroyed objects
    scripting::Heap::Collect();
    EXPECT_LT(scripting::Heap::Used(), before + 10'000);
}

}  // namespace
}  // namespace game::Tests
