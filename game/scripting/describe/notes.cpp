#include "game/scripting/describe/notes.h"

#include <ranges>

#include "game/framework/util/trim.h"
#include "game/scripting/assistant/text.h"

namespace game::AiNotes {
namespace {

constexpr std::string_view kHeading = "## Recent", kArrow = "→";
constexpr std::size_t kKept = 10;
constexpr int kMaxPrompt = 300, kMaxSummary = 200;

std::string_view FileOf(const TextMap& files) {
    const auto file = files.find(kFile);
    return file == files.end() ? std::string_view() : file->second;
}

std::size_t HeadingAt(std::string_view text) {
    if (text.starts_with(kHeading)) return 0;
    const std::size_t found = text.find("\n" + std::string(kHeading));
    return found == text.npos ? found : found + 1;
}

// The text in one line of at most this length.
std::string Squashed(std::string_view text, int most) { return AiText::CutWithEllipsis(AiText::CollapseSpaces(text), most); }

}  // namespace

std::string Of(const TextMap& files) {
    const std::string_view text = FileOf(files);
    return std::string(Trim(text.substr(0, HeadingAt(text))));
}

std::vector<AiRecent> RecentOf(const TextMap& files) {
    std::vector<AiRecent> recent;
    std::string_view text = FileOf(files);
    const std::size_t heading = HeadingAt(text);
    if (heading == text.npos) return recent;
    text.remove_prefix(heading + kHeading.size());
    while (!text.empty()) {
        const std::size_t length = std::min(text.find('\n'), text.size());
        const std::string_view line = Trim(text.substr(0, length));
        text.remove_prefix(std::min(length + 1, text.size()));
        if (line.starts_with('#')) break;
        const std::size_t end = line.find(']');
        if (line.starts_with("- [") && end != line.npos && end > 3)
            recent.push_back({std::string(line.substr(3, end - 3)), std::string(Trim(line.substr(end + 1))), ""});
        else if (line.starts_with(kArrow) && !recent.empty()) recent.back().summary = Trim(line.substr(kArrow.size()));
    }
    // Players edit the notes too, so there may be any number
    if (recent.size() > kKept) recent.erase(recent.begin(), recent.end() - kKept);
    return recent;
}

TextMap With(TextMap files, const std::optional<std::string>& notes, const AiRecent& latest) {
    std::vector<AiRecent> recent = RecentOf(files);
    recent.push_back(latest);
    std::string text = notes ? std::string(Trim(std::string_view(*notes).substr(0, HeadingAt(*notes)))) : Of(files);
    if (!text.empty()) text += "\n\n";
    text += std::string(kHeading) + "\n";
    for (const AiRecent& each : recent | std::views::drop(recent.size() > kKept ? 1 : 0)) {
        text += "- [" + each.op + "] " + Squashed(each.prompt, kMaxPrompt) + "\n";
        if (const std::string summary = Squashed(each.summary, kMaxSummary); !summary.empty())
            text += "  " + std::string(kArrow) + " " + summary + "\n";
    }
    files.insert_or_assign(std::string(kFile), std::move(text));
    return files;
}

TextMap WithoutRecent(TextMap files) {
    const auto file = files.find(kFile);
    if (file == files.end()) return files;
    file->second = Of(files) + "\n";
    return files;
}

}  // namespace game::AiNotes
