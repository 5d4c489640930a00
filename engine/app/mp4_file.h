#pragma once

#include "engine/app/film_packers.h"
#include "engine/core/path.h"

namespace engine::film {

// A film of packed tracks. It has its name only when it is whole. All throw an Error.
class Mp4File {
public:
    explicit Mp4File(const Path&);
    Mp4File(const Mp4File&) = delete;
    ~Mp4File();  // deletes what is not finished

    int Add(const AVCodecParameters&, AVRational tick, AVRational rate);  // gives the track's number; before Begin
    int Add(const Packer& packer) { return Add(packer.Describes(), packer.Tick(), packer.Rate()); }
    void Begin();
    void Write(AVPacket&, int track);  // takes over the packet's data, and leaves it empty
    void Finish();

private:
    struct Free {
        void operator()(AVFormatContext* film) const {
            avio_closep(&film->pb);
            avformat_free_context(film);
        }
    };

    const Path path_, unfinished_;
    std::unique_ptr<AVFormatContext, Free> film_;
    std::vector<AVRational> ticks_;  // for each track, the length of the ticks in which times of its packets are counted
};

}  // namespace engine::film
