#include "game/qa/reports/pending_file.h"

#include <algorithm>

#include "engine/assets/files.h"
#include "game/framework/io/deflate.h"
#include "game/framework/util/small_letters.h"
#include "game/qa/client/home_folder.h"
#include "game/qa/profiler/memory_governor.h"

using namespace engine;

namespace game {
namespace {

constexpr std::string_view kPacked[] = {".zip",  ".gz",  ".tgz",  ".bz2",  ".xz",   ".7z",   ".zst", ".br",
                                        ".qzgz", ".png", ".jpg",  ".jpeg", ".webp", ".heic", ".gif", ".mp4",
                                        ".mov",  ".m4v", ".webm", ".mp3",  ".m4a",  ".aac",  ".ogg"};
constexpr std::pair<std::string_view, const char*> kMimes[] = {
    {".json", "application/json"}, {".txt", "text/plain"},      {".log", "text/plain"}, {".xml", "application/xml"},
    {".csv", "text/csv"},          {".png", "image/png"},       {".jpg", "image/jpeg"}, {".jpeg", "image/jpeg"},
    {".zip", "application/zip"},   {".gz", "application/gzip"},
};

// Packs a piece of the beginning as a test. A file that shrinks by less than 15 % is sent as it is.
bool IsWorthPacking(Span bytes, std::string_view fileName) {
    constexpr std::size_t kSmallest = 4096, kProbe = 65'536;
    constexpr double kWorth = 0.85;
    if (bytes.size() < kSmallest || SnagwireMemoryGovernor::IsCritical()) return false;
    const std::string name = InSmallLetters(fileName);
    if (std::ranges::any_of(kPacked, [&](std::string_view ending) { return name.ends_with(ending); })) return false;
    const Span probe = bytes.first(std::min(kProbe, bytes.size()));
    return double(Deflate(probe, Packing::Fastest).size()) <= kWorth * double(probe.size());
}

}  // namespace

ManagedPendingFile LogFile(const Path& file, bool asked) {
    constexpr std::size_t kMost = 1 << 20;
    const std::optional<Bytes> all = Files::Read(file);
    if (!all) return {};
    const std::string text = WithoutHome(std::string(AsText(*all).substr(all->size() - std::min(all->size(), kMost))));
    const Span bytes = AsBytes(text);
    return {"logs", "logs.log", "text/plain", asked ? "logs" : "", Bytes(bytes.begin(), bytes.end())};
}

std::string MimeOf(std::string_view fileName) {
    const std::string name = InSmallLetters(fileName);
    for (const auto& [ending, type] : kMimes)
        if (name.ends_with(ending)) return type;
    return "application/octet-stream";
}

void AddFilePart(Form& form, const ManagedPendingFile& file) {
    if (!IsWorthPacking(file.bytes, file.filename))
        return form.File(file.field, file.filename, file.contentType, file.bytes);
    form.File(file.field, file.filename + ".qzgz", file.contentType, Gzip(file.bytes));
}

}  // namespace game
