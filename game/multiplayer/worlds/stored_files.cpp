#include "game/multiplayer/worlds/stored_files.h"

#include <fmt/format.h>

#include <algorithm>
#include <ranges>

#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/core/wait.h"
#include "engine/net/address.h"
#include "engine/net/web.h"
#include "engine/types/codec.h"
#include "game/framework/io/deflate.h"
#include "game/framework/util/budgets.h"

using namespace engine;

namespace game {
namespace {

enum class End { Read, Damaged, TooLarge, Unreachable };

struct Fetched {
    End end;
    Bytes bytes = {};
};

Task<Fetched> Fetch(std::string url) {
    constexpr int kAttempts = 3;
    constexpr double kDownload = 30;  // seconds
    if (url.empty()) co_return {End::Read};
    if (!IsTrusted(url)) {  // the server may name a file of this machine, or a program that listens here
        Log::Warning("[StoredFiles] A world's files don't lie at " + url);
        co_return {End::Damaged};
    }
    for (int attempt = 1;; attempt++) {
        WebReply reply = co_await Web::Send({.url = url, .limit = kDownload, .largest = kLargestWorld});
        if (reply.end == WebEnd::Ok) co_return {End::Read, std::move(reply.body)};
        Log::Warning(fmt::format("[StoredFiles] Download failed ({}): {}", reply.status, reply.error));
        if (reply.status == 403 || reply.status == 404 || reply.status == 410) co_return {End::Damaged};
        if (attempt == kAttempts) co_return {End::Unreachable};
        co_await RealSeconds(attempt);
    }
}

struct Contents {
    End end = End::Damaged;
    WorldTrees trees = {};
    FileSize size = {};
};

// Each addition is taken in before the next is unpacked, so no more memory is needed than for the result.
Contents Unpacked(const Bytes& whole, const std::vector<Bytes>& additions) {
    FileSize size{.whole = whole.size()};
    WorldRecord::File file;
    const auto add = [&](const Bytes& bytes) {
        // Throws if it would take far more memory than it is long, as no honest file does. Then all together can't, either.
        FromAuto<SceneEditData>(bytes,
                                {.memory = int64_t(bytes.size()) * kMemoryPerByte, .depth = Budgets::kLevelFile.depth});
        for (const WorldTree& tree : Unpack(SceneEditData::FromBytes(bytes))) WorldRecord::Add(file, tree);
    };
    if (!whole.empty()) add(whole);
    for (const Bytes& packed : additions) {
        const std::size_t left = kLargestWorld - std::min(kLargestWorld, size.Sum());
        const std::optional<Bytes> inflated = Inflate(packed, left);
        // If it is cut short, it is too large, or was never packed.
        if (!inflated && InflateStart(packed, left).size() == left) return {.end = End::TooLarge};
        const Bytes& addition = inflated ? *inflated : packed;
        size.added += addition.size();
        add(addition);
    }
    const auto trees = std::views::values(file);
    return {End::Read, {trees.begin(), trees.end()}, size};
}

Task<Contents> Read(StoredFile file) {
    if (file.additions.bytes > int64_t(kLargestWorld)) co_return {.end = End::TooLarge};
    Fetched whole = co_await Fetch(file.url);
    const Fetched added = co_await Fetch(file.additions.url);
    if (whole.end != End::Read || added.end != End::Read) co_return {.end = std::max(whole.end, added.end)};
    try {
        co_return co_await Workers::Run([whole = std::move(whole.bytes), additions = file.additions.Split(added.bytes)] {
            return Unpacked(whole, additions);
        });
    } catch (const FormatError& error) {
        Log::Warning(fmt::format("[StoredFiles] A file of this world is damaged: {}", error.what()));
        co_return {.end = End::Damaged};
    }
}

// Plots go first: without the frame, in which they lie, the owner couldn't take one away.
void LeaveOutLargest(StoredFiles& all) {
    const auto sizeOf = [&](const auto& file) { return all.sizes.at(file.first).Sum(); };
    const auto rankOf = [&](const auto& file) { return std::pair(file.first != WorldRecord::kFrame, sizeOf(file)); };
    std::size_t sum = 0;
    for (const auto& [scope, size] : all.sizes) sum += size.Sum();
    while (sum > kLargestWorld && !all.files.empty()) {
        const auto largest = std::ranges::max_element(all.files, {}, rankOf);
        sum -= sizeOf(*largest);
        all.sizes.erase(largest->first);
        all.tooLarge.insert(largest->first);
        all.files.erase(largest);
    }
}

}  // namespace

Task<std::optional<StoredFiles>> ReadStored(std::map<std::string, StoredFile> sources,
                                            std::map<std::string, FileSize> known) {
    StoredFiles all{.sizes = std::move(known)};
    for (const auto& [scope, source] : sources) {
        Contents contents = co_await Read(source);
        if (contents.end == End::Unreachable) co_return std::nullopt;
        if (contents.end == End::Damaged) all.damaged.insert(scope);
        if (contents.end == End::TooLarge) all.tooLarge.insert(scope);
        if (contents.end != End::Read) continue;
        all.files[scope] = std::move(contents.trees);
        all.sizes[scope] = contents.size;
        LeaveOutLargest(all);  // before the next, so that not even a lie fills the memory
    }
    co_return all;
}

}  // namespace game
