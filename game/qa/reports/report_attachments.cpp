#include "game/qa/reports/report_attachments.h"

#include <fmt/format.h>

#include <algorithm>
#include <ranges>
#include <set>

#include "engine/assets/files.h"
#include "engine/assets/zip.h"
#include "engine/core/log.h"
#include "game/framework/io/secret_files.h"
#include "game/qa/client/snagwire_config.h"
#include "game/qa/profiler/memory_governor.h"

using namespace engine;

namespace game {
namespace {

namespace fs = std::filesystem;

constexpr int64_t kAll = 50 << 20, kOne = 20 << 20;
constexpr std::size_t kMostLoose = 32, kMostZipped = 2000;
constexpr int kDepth = 16;

std::string Mb(int64_t bytes) { return fmt::format("{:.1f} MB", double(bytes) / (1 << 20)); }

struct Found {
    Path path;
    std::string name;  // path below the folder that was searched
    int64_t size;
    fs::file_time_type written;
};

// Finds files. Links are not followed, and folders that can't be read are skipped.
void Walk(const Path& folder, std::string_view pattern, const std::string& below, int depth, std::vector<Found>& found) {
    std::error_code failure;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder, failure)) {
        if (found.size() > kMostZipped) return;
        const std::string name = below + entry.path().filename().string();
        if (entry.is_symlink(failure)) continue;
        if (entry.is_directory(failure) && depth < kDepth) Walk(entry.path(), pattern, name + "/", depth + 1, found);
        if (!entry.is_regular_file(failure) || IsSecretFile(entry.path())) continue;
        if (pattern.empty() || MatchesGlob(pattern, name))
            found.push_back({entry.path(), name, int64_t(entry.file_size(failure)), entry.last_write_time(failure)});
    }
}

// Nothing if the file can't be read: then the report goes without it.
std::optional<Bytes> ReadOrSkip(const Path& file) {
    try {
        return Files::Read(file);
    } catch (const fs::filesystem_error& failure) {
        Log::Warning(std::string("[Snagwire.SnagwireReportAttachments] Left out: ") + failure.what());
        return {};
    }
}

std::optional<Path> Resolve(const std::string& path) {
    if (path.empty()) return {};
    if (path.front() == '[') return ResolvePathToken(path);
    return Path(path).is_absolute() ? Path(path) : ResolvePathToken("[PersistentDataPath]/" + path);
}

class Staging {
public:
    StagedAttachments result;

    void Take(const SnagwireAttachment& attachment) {
        part_ = PartName(attachment.name, attachment.data.empty() ? attachment.sourcePath : attachment.filename);
        for (const std::string first = part_; !names_.insert(part_).second;) part_ = fmt::format("{}_x{}", first, ++copies_);
        copies_ = 1;
        if (SnagwireMemoryGovernor::IsCritical()) return Tell("skipped: memory pressure is critical");
        most_ = std::min(attachment.maxBytes < 1 ? kOne : attachment.maxBytes, left_);
        if (most_ < 1) return Tell("skipped: report attachment limit (" + Mb(kAll) + ") used");
        try {
            if (!attachment.data.empty())
                Add(part_, attachment.filename.empty() ? "data.bin" : attachment.filename, attachment.data);
            else TakePath(attachment);
        } catch (const std::exception& failure) {
            Tell(std::string("failed: ") + failure.what());
        }
    }

private:
    void Tell(std::string reason) {
        Log::Info("[Snagwire.SnagwireReportAttachments] " + part_ + ": " + reason);
        result.statuses.push_back({part_, std::move(reason)});
    }

    void Add(std::string field, std::string fileName, Bytes bytes) {
        left_ -= int64_t(bytes.size());
        std::string type = MimeOf(fileName);
        result.files.push_back({std::move(field), std::move(fileName), std::move(type), {}, std::move(bytes)});
    }

    void TakePath(const SnagwireAttachment& attachment) {
        const std::optional<Path> path = Resolve(attachment.sourcePath);
        if (!path) return Tell("no path given");
        const std::string text = path->generic_string();
        if (const std::size_t wild = text.find_first_of("*?"); wild != text.npos) {
            const std::size_t slash = text.rfind('/', wild);
            return TakeMatches(text.substr(0, slash), text.substr(slash + 1), attachment.zip);
        }
        if (fs::is_directory(*path)) {
            std::vector<Found> files;
            Walk(*path, {}, path->filename().string() + "/", 0, files);
            return files.empty() ? Tell("empty folder: " + text) : Zip(files);
        }
        if (!fs::is_regular_file(*path)) return Tell("not found: " + text);
        const Found file{*path, path->filename().string(), int64_t(fs::file_size(*path)), {}};
        if (file.size > most_) return Tell("too large: " + Mb(file.size) + " over the " + Mb(most_) + " limit");
        if (attachment.zip) Zip(std::span(&file, 1));
        else Copy(file, part_);
    }

    void TakeMatches(const Path& folder, const std::string& pattern, bool zip) {
        if (!fs::is_directory(folder)) return Tell("not found: " + folder.string());
        std::vector<Found> files;
        Walk(folder, pattern, "", pattern.contains('/') || pattern.contains("**") ? 0 : kDepth, files);
        if (files.empty()) return Tell("no files match " + pattern + " in " + folder.string());
        if (zip) return Zip(files);
        std::ranges::sort(files, std::greater(), &Found::written);
        int64_t used = 0;
        std::size_t taken = 0, tooLarge = 0, tooMany = 0;
        for (const Found& file : files) {
            if (taken == kMostLoose) tooMany++;
            else if (used + file.size > most_) tooLarge++;
            else if (Copy(file, taken ? fmt::format("{}_{}", part_, taken) : part_)) taken++, used += file.size;
        }
        if (tooLarge) Tell(fmt::format("{} file(s) skipped: over the {} limit", tooLarge, Mb(most_)));
        if (tooMany)
            Tell(
                fmt::format("{} file(s) skipped: more than {} matched (use zip: true to bundle them)", tooMany, kMostLoose));
    }

    bool Copy(const Found& file, std::string field) {
        std::optional<Bytes> bytes = ReadOrSkip(file.path);
        if (!bytes || bytes->empty()) return Tell((bytes ? "empty file: " : "unreadable: ") + file.path.string()), false;
        Add(std::move(field), file.name, *std::move(bytes));
        return true;
    }

    void Zip(std::span<const Found> files) {
        ZipWriter zip;
        int64_t used = 0;
        std::size_t taken = 0, tooLarge = 0, tooMany = 0, unreadable = 0;
        for (const Found& file : files) {
            if (taken == kMostZipped) tooMany++;
            else if (used + file.size > most_) tooLarge++;
            else if (const auto bytes = ReadOrSkip(file.path)) zip.Add(file.name, *bytes), taken++, used += file.size;
            else unreadable++;
        }
        if (!taken)
            return Tell(tooLarge ? "too large: every file is over the " + Mb(most_) + " limit" : "no readable files");
        Add(part_, part_ + ".zip", zip.Finish());
        if (tooLarge) Tell(fmt::format("{} file(s) left out of the zip: over the {} limit", tooLarge, Mb(most_)));
        if (tooMany) Tell(fmt::format("{} file(s) left out of the zip: more than {} files", tooMany, kMostZipped));
        if (unreadable) Tell(fmt::format("{} file(s) left out of the zip: unreadable", unreadable));
    }

    std::string part_;
    std::set<std::string> names_;
    int copies_ = 1;
    int64_t left_ = kAll, most_ = 0;
};

}  // namespace

StagedAttachments StageAttachments(std::vector<SnagwireAttachment> attachments) {
    Staging staging;
    for (const SnagwireAttachment& attachment : attachments) staging.Take(attachment);
    return std::move(staging.result);
}

std::vector<ManagedPendingFile> CollectGameAttachments(std::span<const SnagwireAttachmentRule> rules, bool asked) {
    constexpr std::size_t kMostOfARule = 8;
    std::vector<ManagedPendingFile> all;
    for (const SnagwireAttachmentRule& rule : rules) {
        const std::optional<Path> folder = ResolvePathToken(rule.path);
        if (rule.name.empty() || !folder || rule.path.contains("..")) continue;
        std::vector<Found> files;
        Walk(*folder, rule.pattern.empty() ? "*" : rule.pattern, "", kDepth, files);
        std::ranges::sort(files, std::greater(), &Found::written);
        std::size_t taken = 0;
        for (const Found& file : files) {
            if (taken == kMostOfARule) break;
            if (file.size == 0 || file.size > (rule.maxBytes > 0 ? rule.maxBytes : 1 << 20)) continue;
            std::optional<Bytes> bytes = ReadOrSkip(file.path);
            if (!bytes) continue;
            all.push_back({taken ? fmt::format("{}_{}", rule.name, taken) : rule.name, file.name, MimeOf(file.name),
                           asked ? "attach_" + rule.name : "", *std::move(bytes)});
            taken++;
        }
    }
    return all;
}

// ---- Names

bool MatchesGlob(std::string_view pattern, std::string_view path) {
    if (pattern.starts_with("**/") && MatchesGlob(pattern.substr(3), path)) return true;
    if (pattern.starts_with("**")) {
        for (std::size_t skipped = 0; skipped <= path.size(); skipped++)
            if (MatchesGlob(pattern.substr(2), path.substr(skipped))) return true;
        return false;
    }
    if (pattern.starts_with("*")) {
        for (std::size_t skipped = 0; skipped <= path.size(); skipped++) {
            if (MatchesGlob(pattern.substr(1), path.substr(skipped))) return true;
            if (skipped < path.size() && path[skipped] == '/') break;
        }
        return false;
    }
    if (pattern.empty() || path.empty()) return pattern.empty() && path.empty();
    std::size_t taken = 1;
    bool same = pattern[0] == path[0];
    if (pattern[0] == '?') same = path[0] != '/';
    const std::size_t end = pattern[0] == '[' ? pattern.find(']', 2) : pattern.npos;
    if (end != pattern.npos) {
        const bool negated = pattern[1] == '!';
        same = negated;
        for (std::size_t i = negated ? 2 : 1; i < end; i++) {
            const bool range = i + 2 < end && pattern[i + 1] == '-';
            if (range ? path[0] >= pattern[i] && path[0] <= pattern[i + 2] : path[0] == pattern[i]) same = !negated;
            if (range) i += 2;
        }
        taken = end + 1;
    }
    return same && MatchesGlob(pattern.substr(taken), path.substr(1));
}

std::string PartName(std::string_view wanted, std::string_view path) {
    constexpr std::size_t kLongest = 28;
    // The service uses these names for other things.
    static const std::set<std::string, std::less<>> kReserved = {"metadata",
                                                                 "screenshot",
                                                                 "contextScreenshot",
                                                                 "context_screenshot",
                                                                 "video",
                                                                 "annotations",
                                                                 "traces",
                                                                 "logs",
                                                                 "hierarchy",
                                                                 "stack_mem",
                                                                 "videoMeta",
                                                                 "videoStatus",
                                                                 "anrScreenshots",
                                                                 "screenshotStatus",
                                                                 "attachmentStatuses",
                                                                 "breadcrumbs"};
    std::string name(wanted);
    if (name.empty()) {
        const Path last = Path(path.substr(0, path.find_last_not_of('/') + 1)).filename();
        name = last.string().find_first_of("*?") == std::string::npos ? last.stem().string() : "files";
    }
    for (char& c : name)
        if (!std::isalnum(uint8_t(c))) c = '_';
    name.resize(std::min(name.size(), kLongest));
    // The service would take "log_2" for the third file called "log".
    const std::size_t word = name.find_last_not_of("0123456789");
    if (word != name.npos && word + 1 < name.size() && name[word] == '_') name.erase(word, 1);
    if (name.find_first_not_of('_') == name.npos) name = "attachment";
    return kReserved.contains(name) ? name + "_file" : name;
}

}  // namespace game
