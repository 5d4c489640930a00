#include "game/qa/reports/log_failures.h"

#include <algorithm>
#include <regex>

#include "game/framework/qa/snagwire_runtime.h"
#include "game/qa/profiler/memory_map.h"
#include "game/qa/reports/short_text.h"

using namespace engine;

namespace game {
namespace {

constexpr std::size_t kMostReports = 50, kLongestLine = 500;

// Only lines with one of these words are looked at more closely. All in small letters.
constexpr std::string_view kSigns[] = {"shader",         "gpu",           "vulkan",          "opengl",   "gl_", "vk_",
                                       "command buffer", "out of memory", "allocate memory", "bad_alloc"};

struct Pattern {
    const char* kind;
    std::regex text;
    const char* reportType = "broken_shader";

    Pattern(const char* kind, const char* text, const char* reportType = "broken_shader")
        : kind(kind), text(text, std::regex::icase | std::regex::optimize), reportType(reportType) {}
};

// The kinds of failures. The first pattern that fits a line decides.
const std::vector<Pattern>& Patterns() {
    static const std::vector<Pattern>& all = *new std::vector<Pattern>{
        {"unsupported", R"(\bShader\s+Unsupported\b)"},
        {"compile_error", R"(\bShader error in\b)"},
        {"compile_error", R"(\bshader\b.*\b(couldn'?t be compiled|failed to compile|compilation failed)\b)"},
        {"missing_fallback", R"(\bfallback shader\b.*\bnot found\b)"},
        {"native_alloc", R"(\bCould not allocate memory\b|\bSystem out of memory\b|\bbad_alloc\b)", "exception"},
        {"command_buffer", R"(\bcommand buffer\b.*\b(was aborted|aborted|error|failed)\b)"},
        {"device_lost", R"(\bVK_ERROR_DEVICE_LOST\b|\bGPU was reset\b)"},
        {"out_of_memory", R"(\b(GPU|graphics|Vulkan|OpenGL)\b.*\bout of memory\b)"},
        {"gpu_hang", R"(\bGPU\b.*\b(hang|hung)\b)"},
        {"vk_error", R"(\bVK_ERROR_\w+\b)"},
        {"gl_error", R"(\bGL_(INVALID_\w+|OUT_OF_MEMORY)\b)"},
    };
    return all;
}

// Every line of the game passes here, so it allocates nothing.
bool HasSign(std::string_view line) {
    const auto same = [](char a, char b) { return (a >= 'A' && a <= 'Z' ? a + 32 : a) == b; };
    return std::ranges::any_of(kSigns,
                               [&](std::string_view sign) { return !std::ranges::search(line, sign, same).empty(); });
}

const Pattern* Find(std::string_view line) {
    if (!HasSign(line) || line.starts_with("[Script] ")) return nullptr;  // a level's script may write what it likes
    for (const Pattern& pattern : Patterns())
        if (std::regex_search(line.begin(), line.end(), pattern.text)) return &pattern;
    return nullptr;
}

// The shader's name, which stands between the first two single quotes.
std::string ShaderIn(std::string_view line) {
    const std::size_t first = line.find('\''), last = first == line.npos ? first : line.find('\'', first + 1);
    return last == line.npos || last == first + 1 ? "unknown" : std::string(line.substr(first + 1, last - first - 1));
}

}  // namespace

std::string ClassOfFailure(std::string_view line) {
    const Pattern* const pattern = Find(line);
    return pattern ? pattern->kind : "";
}

SnagwireLogWatch::SnagwireLogWatch()
    : listening_(Log::Listen(ListenOn::AnyThread, [this](const LogEntry& entry) { OnLog(entry); })) {}

void SnagwireLogWatch::OnLog(const LogEntry& entry) {
    if (entry.kind != LogKind::Error && entry.kind != LogKind::Assert && entry.kind != LogKind::Warning) return;
    const std::string line = FirstLetters(entry.message, kLongestLine);
    const Pattern* const pattern = Find(line);
    if (!pattern) return;
    const std::string shader = ShaderIn(line);
    {
        const std::lock_guard lock(mutex_);
        if (seen_.size() >= kMostReports || !seen_.insert(shader + "|" + pattern->kind).second) return;
    }
    SnagwireReport report{pattern->reportType, line, line};
    if (report.type == "exception") {  // a failure to get memory
        report.extra = {{"oomClass", pattern->kind}, {"subtype", "oom_engine"}, {"oomEngine", true}};
        if (const Json::Map map = GetParkedPressureSnapshot(); !map.IsEmpty()) report.extra.Set("qz.memMap", map);
    } else {
        report.extra = {{"shaderName", shader}, {"shaderErrorClass", pattern->kind}};
    }
    SnagwireRuntime::ReportBug(std::move(report));
}

}  // namespace game
