#include <fmt/format.h>

#include <fstream>
#include <iterator>
#include <lua5.4/lua.hpp>

#include "engine/core/error.h"
#include "game/scripting/embedding/compiler.h"
#include "tests/speed/measure.h"

using namespace engine;
using namespace game;

namespace game::speed {
namespace {

CompiledScript Compile(const char* file) {
    ScriptCompileOptions options;
    options.defaultUsings = {"System.Collections.Generic", "Engine"};
    options.policy = ScriptApiPolicy::SafeBase();
    options.limits = {.maxInstructions = 1'000'000'000, .wallClockBudgetMs = 100'000};
    options.cacheKey = "-";
    std::ifstream stream(file);
    CompiledScript script = ScriptCompiler::TryCompile(std::string(std::istreambuf_iterator(stream), {}), options);
    if (!script.IsValid()) throw Error(std::string(file) + ": " + script.Diagnostics()[0].message);
    return script;
}

lua_Integer CallLua(lua_State* lua, const char* name, int count) {
    lua_getglobal(lua, name);
    lua_pushinteger(lua, count);
    if (lua_pcall(lua, 1, 1, 0)) throw Error(lua_tostring(lua, -1));
    const lua_Integer result = lua_tointeger(lua, -1);
    lua_pop(lua, 1);
    return result;
}

}  // namespace

// Runs the same programs in both languages alternately, so that other work on the machine slows down both.
void Scripts() {
    const Game game(false);
    lua_State* const lua = luaL_newstate();
    luaL_openlibs(lua);
    if (luaL_dofile(lua, "tests/speed/four.lua")) throw Error(lua_tostring(lua, -1));
    const CompiledScript script = Compile("tests/speed/four.script");

    constexpr std::pair<const char*, int> kPrograms[] = {
        {"Loop", 300'000}, {"Fib", 24}, {"Sort", 10'000}, {"Objects", 1000}};
    for (const auto& [name, count] : kPrograms) {
        const double ratio = Median(31, [&] {
            const double before = Cpu();
            const int64_t expected = CallLua(lua, name, count);
            const double between = Cpu();
            const Value result = script.Invoke(name, {Value(int64_t(count))});
            const double after = Cpu();
            if (!result.As<int64_t>() || *result.As<int64_t>() != expected)
                throw Error(fmt::format("{} gives another result than Lua's", name));
            return (after - between) / (between - before);
        });
        Say(fmt::format("scripts, {}: time beside Lua 5.4", name), ratio, 0.9, "times");
    }
    lua_close(lua);
}

}  // namespace game::speed
