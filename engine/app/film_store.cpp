#include "engine/app/film_store.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstring>
#include <optional>

#include "engine/app/mp4_file.h"

namespace engine::film {

// What must be known about each track to write the film's file.
struct FilmStore::Track {
    AVCodecID codec;
    int format, width, height, rate, channels, frame;
    AVRational tick, pace;
    uint32_t extraSize;  // 0: the film has no such track
    uint8_t extra[1024];

    void Take(const Packer& packer) {
        const AVCodecParameters& from = packer.Describes();
        if (from.extradata_size <= 0 || std::size_t(from.extradata_size) > sizeof extra)
            throw Error("No place for the codec's data");
        codec = from.codec_id, format = from.format, width = from.width, height = from.height;
        rate = from.sample_rate, channels = from.ch_layout.nb_channels, frame = from.frame_size;
        tick = packer.Tick(), pace = packer.Rate();
        std::memcpy(extra, from.extradata, std::size_t(from.extradata_size));
        extraSize = uint32_t(from.extradata_size);
    }

    Parameters Describes() const {
        Parameters to(avcodec_parameters_alloc());
        to->codec_type = channels ? AVMEDIA_TYPE_AUDIO : AVMEDIA_TYPE_VIDEO;
        to->codec_id = codec, to->format = format, to->width = width, to->height = height;
        to->sample_rate = rate, to->frame_size = frame;
        if (channels) av_channel_layout_default(&to->ch_layout, channels);
        to->extradata = static_cast<uint8_t*>(av_mallocz(extraSize + AV_INPUT_BUFFER_PADDING_SIZE));
        std::memcpy(Need(to->extradata, "memory"), extra, extraSize);
        to->extradata_size = int(extraSize);
        return to;
    }
};

// Positions count all bytes since the film began. Whatever lies between `begin` and `end` is complete, even if the program
// crashes.
struct FilmStore::Head {
    static constexpr uint32_t kMark = 0x464D4C31;

    uint32_t mark;
    uint64_t room;
    std::atomic<uint64_t> begin, end;
    Track tracks[2];  // pictures and sound

    std::byte* Ring() { return reinterpret_cast<std::byte*>(this + 1); }
};

// The head of a piece. Its bytes follow.
struct FilmStore::Piece {
    int64_t pts, dts;
    uint32_t size;
    bool isSound, isKey;

    uint64_t Whole() const { return sizeof(Piece) + size; }
};

namespace {

// Copies bytes out of a ring buffer.
void Take(const std::byte* ring, uint64_t room, uint64_t place, void* into, std::size_t size) {
    const std::size_t at = place % room, first = std::min<std::size_t>(size, room - at);
    std::memcpy(into, ring + at, first);
    std::memcpy(static_cast<std::byte*>(into) + first, ring, size - first);
}

}  // namespace

FilmStore::FilmStore(std::size_t room, const Path& path) {
    const std::size_t size = sizeof(Head) + room;
    std::error_code ignored;
    std::filesystem::remove(path, ignored);  // removed first, since another program may still read the old film in this file
    const int file = path.empty() ? -1 : open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    // Reserved now: a page without room on the disk would end the program.
    const bool isFile = file >= 0 && posix_fallocate(file, 0, off_t(size)) == 0;
    void* const memory = mmap(nullptr, size, PROT_READ | PROT_WRITE, isFile ? MAP_SHARED : MAP_PRIVATE | MAP_ANONYMOUS,
                              isFile ? file : -1, 0);
    if (file >= 0) close(file);
    if (file >= 0 && !isFile) std::filesystem::remove(path, ignored);
    if (memory == MAP_FAILED) throw Error("No memory for a film");
    head_ = {static_cast<Head*>(memory), [size](Head* head) { munmap(head, size); }};
    head_->room = room;
}

void FilmStore::Begin(const Packer& pictures, const Packer* sound) {
    head_->tracks[0].Take(pictures);
    if (sound) head_->tracks[1].Take(*sound);
    head_->mark = Head::kMark;
}

FilmStore::Piece FilmStore::At(uint64_t place) const {
    Piece piece;
    Take(head_->Ring(), head_->room, place, &piece, sizeof piece);
    return piece;
}

void FilmStore::Put(uint64_t place, Span bytes) {
    const std::size_t at = place % head_->room, first = std::min<std::size_t>(bytes.size(), head_->room - at);
    std::memcpy(head_->Ring() + at, bytes.data(), first);
    std::memcpy(head_->Ring(), bytes.data() + first, bytes.size() - first);
}

void FilmStore::Add(const AVPacket& packet, bool isSound) {
    const Piece piece{packet.pts, packet.dts, uint32_t(packet.size), isSound, !isSound && packet.flags & AV_PKT_FLAG_KEY};
    const uint64_t end = head_->end;
    if (piece.Whole() > head_->room) return;
    while (end + piece.Whole() - head_->begin > head_->room) head_->begin = SecondKey();
    // The first piece must be a whole picture, without which a film can't begin
    if (head_->begin == end && !piece.isKey) return;
    Put(end, std::as_bytes(std::span(&piece, 1)));
    Put(end + sizeof piece, std::as_bytes(std::span(packet.data, piece.size)));
    head_->end = end + piece.Whole();
}

uint64_t FilmStore::SecondKey() const {
    uint64_t place = head_->begin;
    do place += At(place).Whole();
    while (place < head_->end && !At(place).isKey);
    return place;
}

void FilmStore::Forget(int64_t before) {
    while (head_->begin < head_->end) {
        const uint64_t second = SecondKey();
        if (second == head_->end || At(second).pts > before) return;
        head_->begin = second;
    }
}

Bytes FilmStore::Copy() const {
    const auto* const all = reinterpret_cast<const std::byte*>(head_.get());
    return Bytes(all, all + sizeof(Head) + head_->room);
}

bool FilmStore::WriteFilm(Span copy, const Path& path) {
    const auto& head = *reinterpret_cast<const Head*>(copy.data());
    if (copy.size() < sizeof head || head.mark != Head::kMark || head.room != copy.size() - sizeof head) return false;
    const uint64_t end = head.end;
    uint64_t place = head.begin;
    if (place >= end || end - place > head.room) return false;

    Mp4File file(path);
    for (const Track& track : head.tracks)
        if (track.extraSize && track.extraSize <= sizeof track.extra) file.Add(*track.Describes(), track.tick, track.pace);
    file.Begin();
    std::optional<int64_t> begins;
    while (end - place > sizeof(Piece)) {
        Piece piece;
        Take(copy.data() + sizeof head, head.room, place, &piece, sizeof piece);
        if (piece.Whole() > end - place) break;
        if (!begins) begins = piece.pts;
        const int64_t earlier = piece.isSound ? av_rescale_q(*begins, head.tracks[0].tick, head.tracks[1].tick) : *begins;
        if (piece.dts >= earlier) {
            const Packet packet(Need(av_packet_alloc(), "memory"));
            Check(av_new_packet(packet.get(), int(piece.size)), "No memory");
            Take(copy.data() + sizeof head, head.room, place + sizeof piece, packet->data, piece.size);
            packet->pts = piece.pts - earlier, packet->dts = piece.dts - earlier;
            if (piece.isKey || piece.isSound) packet->flags |= AV_PKT_FLAG_KEY;
            file.Write(*packet, piece.isSound);
        }
        place += piece.Whole();
    }
    file.Finish();
    return true;
}

}  // namespace engine::film
