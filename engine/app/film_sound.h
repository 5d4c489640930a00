#pragma once

#include <cstdint>
#include <expected>
#include <memory>
#include <span>
#include <string>

#include "engine/core/path.h"

namespace engine {

// Reads the sound of films, and music that is packed as films are, such as M4A. What SoundReader knows too is better left to
// it. Any thread, one at a time. Errors are texts for the log.
class FilmSound {
public:
    static std::expected<FilmSound, std::string> Open(const Path&);
    FilmSound(FilmSound&&) noexcept;
    FilmSound& operator=(FilmSound&&) noexcept;
    ~FilmSound();

    int Channels() const;    // 1 to 8
    int Rate() const;        // 8,000 to 192,000
    int64_t Frames() const;  // about, as the file claims; 0: it doesn't say

    int Read(std::span<float>);  // frames read, channels side by side; 0: that was all

private:
    struct Impl;
    explicit FilmSound(std::unique_ptr<Impl>);
    std::unique_ptr<Impl> impl_;
};

}  // namespace engine
