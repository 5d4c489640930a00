#pragma once

#include <memory>

#include "engine/app/film_packers.h"
#include "engine/core/path.h"

namespace engine::film {

// The packed pictures and sound of a film's last seconds, one after the other in a ring of bytes. If that memory belongs to
// a file, the film outlives a crash. One thread at a time.
class FilmStore {
public:
    // `room` is in bytes. An empty path: only in memory. Throws an Error if it can't have that much.
    FilmStore(std::size_t room, const Path& file);

    void Begin(const Packer& pictures, const Packer* sound);
    void Add(const AVPacket&, bool isSound);
    void Forget(int64_t before);  // drops everything up to the last key picture before this time, in ticks

    Bytes Copy() const;                                  // the whole film as one file
    static bool WriteFilm(Span copy, const Path& film);  // false: the copy holds no film

private:
    struct Track;
    struct Head;
    struct Piece;

    Piece At(uint64_t place) const;
    uint64_t SecondKey() const;  // the next place where the film could begin; the end if there is none
    void Put(uint64_t place, Span);

    std::shared_ptr<Head> head_;
};

}  // namespace engine::film
