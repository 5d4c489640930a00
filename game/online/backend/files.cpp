#include "game/online/backend/files.h"

#include <fmt/format.h>
#include <zlib.h>

#include <algorithm>

#include "engine/assets/zip.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/render/halved.h"
#include "engine/render/texture.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/cache/file_cache.h"
#include "game/framework/util/budgets.h"
#include "game/online/backend/failures.h"

using namespace engine;

namespace game {

bool IFileReader::Next(FileEntry& entry) {
    const bool isMore = index_ < entries_.size();
    entry = isMore ? std::move(entries_[index_++]) : FileEntry();
    return isMore;
}

namespace ParseUtil {
namespace {

using Entries = std::vector<FileEntry>;

constexpr std::string_view kZip = "PK\x03\x04", kGzip = "\x1F\x8B\x08";
constexpr std::string_view kSignatures[] = {kZip,           kGzip,  "\x89PNG\r\n\x1A\n",
                                            "\xFF\xD8\xFF", "RIFF", "\xABKTX 20\xBB\r\n\x1A\n"};
constexpr std::size_t kShortestCached = 100;
constexpr int kCachedGameDays = 30, kCompression = 5;
constexpr ZipLimits kLimits{.files = 1000, .bytes = 256 << 20};

Bytes Gunzip(Span packed) {
    z_stream stream{};
    if (inflateInit2(&stream, MAX_WBITS + 16) != Z_OK) throw std::bad_alloc();  // + 16: with gzip's frame
    const std::unique_ptr<z_stream, int (*)(z_stream*)> ending(&stream, &inflateEnd);
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<std::byte*>(packed.data()));
    stream.avail_in = uInt(packed.size());

    constexpr uInt kStep = 1 << 18;
    Bytes unpacked;
    int result = Z_OK;
    while (result == Z_OK && int64_t(stream.total_out) <= kLimits.bytes) {
        unpacked.resize(stream.total_out + kStep);
        stream.next_out = reinterpret_cast<Bytef*>(unpacked.data() + stream.total_out);
        stream.avail_out = kStep;
        result = inflate(&stream, Z_NO_FLUSH);
    }
    if (result != Z_STREAM_END) throw Error("The file is damaged or too large.");
    unpacked.resize(stream.total_out);
    return unpacked;
}

Entries Unpack(Bytes file) {
    Entries entries;
    if (AsText(file).starts_with(kZip)) {
        ZipReader archive(std::move(file), kLimits);
        while (const ZipEntry* next = archive.Next()) entries.push_back({next->name, archive.ReadAll()});
    } else {
        entries.push_back({IFileReader::kUncompressed, IsZip(file) ? Gunzip(file) : std::move(file)});
    }
    return entries;
}

// Lists ask for dozens of files at once, and a hostile server's small archives become as large as the limit allows. So archives
// take turns.
Task<Entries> UnpackAsync(Bytes file, Cancel token = {}) {
    static Gate gate(1);
    std::optional<Gate::Place> turn;
    if (IsZip(file)) turn.emplace(co_await gate.Enter(token));
    co_return co_await Workers::Run([file = std::move(file)]() mutable { return Unpack(std::move(file)); });
}

CacheEntry CacheOf(const Parse::File& file) {
    return FileCache::Get(CacheTier::Temporary, CacheKeys::ParseFile(file.name), kCachedGameDays);
}

// The cache is only a saving: no failure of it fails a read. What is damaged there is dropped.
Task<std::optional<Entries>> ReadCached(Parse::File file) {
    try {
        const CacheEntry cache = CacheOf(file);
        std::optional<Bytes> kept = co_await cache.ReadBytesAsync();
        if (!kept) co_return std::nullopt;
        try {
            if (IsValidCachedFile(*kept)) co_return co_await UnpackAsync(*std::move(kept));
        } catch (const Error&) {
        }
        cache.Delete();
    } catch (const std::exception&) {
    }
    co_return std::nullopt;
}

Task<> WriteCached(Parse::File file, Bytes content) {
    try {
        if (IsValidCachedFile(content)) co_await CacheOf(file).WriteBytesAsync(std::move(content));
    } catch (const std::exception&) {
    }
}

Task<Bytes> Download(std::string url, Cancel token) {
    if (url.empty()) throw InvalidOperation("Empty file URL.");
    WebReply reply = co_await Web::Send({.url = url, .foreign = true}, token);
    if (reply.end == WebEnd::Cancelled) throw Cancelled();
    if (reply.end == WebEnd::Ok) co_return std::move(reply.body);
    const WebRequestError failure(reply);
    Log::Warning(fmt::format("[PARSE] Unable to load File from URL: {} ({})", url, failure.what()));
    throw failure;
}

}  // namespace

bool IsZip(Span file) { return AsText(file).starts_with(kZip) || AsText(file).starts_with(kGzip); }

bool IsValidCachedFile(Span file) {
    return file.size() >= kShortestCached &&
           std::ranges::any_of(kSignatures, [&](std::string_view signature) { return AsText(file).starts_with(signature); });
}

Task<Response<IFileReader>> ReadFile(Parse::File file, bool suppressException, Cancel token, CloudFuncOptions options) {
    try {
        if (file == Parse::File()) throw NullArgument("file");
        const bool usesCache = options.shouldUseLocalCache && !file.name.empty();
        if (usesCache)
            if (std::optional<Entries> cached = co_await ReadCached(file)) co_return IFileReader(*std::move(cached));

        Bytes content = co_await Download(file.url, token);
        if (content.empty()) co_return Response<IFileReader>::Failure();
        Entries entries = co_await UnpackAsync(content, token);
        if (usesCache) co_await WriteCached(file, std::move(content));
        co_return IFileReader(std::move(entries));
    } catch (const std::exception&) {
        if (suppressException) co_return Response<IFileReader>::Failure();
        co_return ProcessCloudOperationFailure("ReadFile", std::current_exception(), options, false);
    }
}

Task<Response<Ref<Texture>>> ReadTexture2D(Parse::File file, Cancel token, CloudFuncOptions options) {
    Response<IFileReader> read = co_await ReadFile(file, false, token, options);
    if (!read.Success()) co_return read.Typeless();
    FileEntry entry;
    if (!std::move(read).Value().Next(entry)) co_return Error("The backend file's reader has no entries.");
    const std::optional<std::vector<Image>> levels = co_await Workers::Run(
        [picture = std::move(entry.stream)] { return ReadImage(picture, Budgets::kPicture).transform(WithLevels); });
    if (token.Requested()) co_return Cancelled();
    if (!levels) co_return Error("The image data could not be loaded into a texture.");
    co_return Ref<Texture>(&Texture::Create(file.name, *levels));
}

Bytes CompressData(std::span<const FileEntry> entries) {
    ZipWriter archive(kCompression);
    for (const FileEntry& entry : entries) {
        if (IsZip(entry.stream)) throw InvalidOperation("Data was already compressed for entry " + entry.filename);
        archive.Add(entry.filename, entry.stream);
    }
    return archive.Finish();
}

Bytes CompressData(Bytes stream, std::string filename) {
    const FileEntry only{std::move(filename), std::move(stream)};
    return CompressData(std::span(&only, 1));
}

}  // namespace ParseUtil
}  // namespace game
