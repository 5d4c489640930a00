#include <fmt/format.h>

#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/cache/cache_state.h"

using namespace engine;

namespace game {
namespace {

using FileCache::counts, FileCache::DebugLogging;

std::string_view NameOf(CacheTier tier) { return tier == CacheTier::Persistent ? "Persistent" : "Temporary"; }

void NoteMiss(const CacheEntry& entry) {
    counts.misses++;
    if (DebugLogging) Log::Info(fmt::format("[Cache MISS] {:<10} {}", NameOf(entry.tier), entry.key));
}
void NoteHit(const CacheEntry& entry, const Path& path) {
    FileCache::RecordAccess(entry);
    counts.hits++;
    if (DebugLogging) Log::Info(fmt::format("[Cache HIT ] {:<10} {} → {}", NameOf(entry.tier), entry.key, path.string()));
}
void NoteWrite(const CacheEntry& entry, std::size_t bytes) {
    FileCache::RecordAccess(entry, true);
    if (entry.tier == CacheTier::Temporary) FileCache::TrimAfterWriting(bytes);
    counts.writes++;
    if (DebugLogging) Log::Info(fmt::format("[Cache WRT ] {:<10} {} ({}KB)", NameOf(entry.tier), entry.key, bytes / 1024));
}

// These two run on any thread.
std::optional<Bytes> Read(const Path& path, const std::string& key) {
    try {
        std::optional<Bytes> content = Files::Read(path);
        if (content && CacheKeys::IsObfuscated(key)) FileCache::scrambler.Apply(*content, key);
        return content;
    } catch (const std::filesystem::filesystem_error&) {
        return std::nullopt;
    }
}
void Write(const Path& path, const std::string& key, Bytes content) {
    if (CacheKeys::IsObfuscated(key)) FileCache::scrambler.Apply(content, key);
    Files::Replace(path, content);
}

Task<std::optional<Bytes>> ReadLater(CacheEntry entry) {
    const std::optional<Path> path = entry.ExistingPath();
    if (!path) {
        NoteMiss(entry);
        co_return std::nullopt;
    }
    std::optional<Bytes> content = co_await Workers::Run([path = *path, key = entry.key] { return Read(path, key); });
    if (content) NoteHit(entry, *path);
    co_return content;
}
Task<> WriteLater(CacheEntry entry, Bytes content) {
    const std::size_t size = content.size();
    co_await Workers::Run([path = FileCache::PathOf(entry.tier, entry.key), key = entry.key,
                           content = std::move(content)] mutable { Write(path, key, std::move(content)); });
    NoteWrite(entry, size);
}

}  // namespace

std::optional<Path> CacheEntry::ExistingPath() const {
    for (const CacheTier tier : {CacheTier::Persistent, CacheTier::Temporary})
        if (Path path = FileCache::PathOf(tier, key); std::filesystem::exists(path)) return path;
    return std::nullopt;
}

DateTime CacheEntry::LastWriteTimeUtc() const {
    const std::optional<Path> path = ExistingPath();
    return path ? Files::WrittenAt(*path) : DateTime::Least();
}

bool CacheEntry::IsPersistent() const { return std::filesystem::exists(FileCache::PathOf(CacheTier::Persistent, key)); }
std::string CacheEntry::From() const { return FileCache::manifest.Find(key).from; }

std::optional<Bytes> CacheEntry::ReadBytes() const {
    const std::optional<Path> path = ExistingPath();
    if (!path) return NoteMiss(*this), std::nullopt;
    std::optional<Bytes> content = Read(*path, key);
    if (content) NoteHit(*this, *path);
    return content;
}
Task<std::optional<Bytes>> CacheEntry::ReadBytesAsync() const { return ReadLater(*this); }

void CacheEntry::WriteBytes(Span content) const {
    Write(FileCache::PathOf(tier, key), key, Bytes(content.begin(), content.end()));
    NoteWrite(*this, content.size());
}
Task<> CacheEntry::WriteBytesAsync(Bytes content) const { return WriteLater(*this, std::move(content)); }

void CacheEntry::Delete() const { FileCache::Release(key); }

}  // namespace game
