#pragma once

#include <span>
#include <string>
#include <vector>

#include "engine/net/parse/data.h"
#include "game/framework/core/response.h"
#include "game/online/backend/cloud_func_options.h"

namespace engine {
class Texture;
}

// Files that lie on the backend: levels and pictures, made by strangers.
namespace game {

struct FileEntry {
    std::string filename;  // may contain any text if it comes from an archive, so never use it as a path
    engine::Bytes stream;
};

// Hands out the files of an archive in their order; anything else as one entry, named kUncompressed.
class IFileReader {
public:
    static constexpr const char* kUncompressed = "$uncompressed_buffer";

    explicit IFileReader(std::vector<FileEntry> entries = {}) : entries_(std::move(entries)) {}
    bool Next(FileEntry& entry);  // false: that was all

private:
    std::vector<FileEntry> entries_;
    std::size_t index_ = 0;
};

namespace ParseUtil {

// Downloads and unpacks it. With CloudFuncOptions::UseLocalCache it is kept for 30 game days. `suppressException`: a
// failure is neither shown nor explained.
engine::Task<Response<IFileReader>> ReadFile(engine::Parse::File, bool suppressException, engine::Cancel = {},
                                             CloudFuncOptions = {});
// The caller destroys the texture.
engine::Task<Response<engine::Ref<engine::Texture>>> ReadTexture2D(engine::Parse::File, engine::Cancel = {},
                                                                   CloudFuncOptions = {});

// A zip archive. Any thread. Throws InvalidOperation for what is packed already.
engine::Bytes CompressData(std::span<const FileEntry>);
engine::Bytes CompressData(engine::Bytes stream, std::string filename);

bool IsZip(engine::Span);              // or gzip
bool IsValidCachedFile(engine::Span);  // an archive or a picture that isn't cut short

}  // namespace ParseUtil
}  // namespace game
