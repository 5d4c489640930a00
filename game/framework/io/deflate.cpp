#include "game/framework/io/deflate.h"

#include <zlib.h>

#include <memory>
#include <new>

using namespace engine;

namespace game {

using Ending = std::unique_ptr<z_stream, int (*)(z_stream*)>;

static void Feed(z_stream& stream, Span data) {
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<std::byte*>(data.data()));
    stream.avail_in = uInt(data.size());
}

// Runs the stream into so many more bytes, and keeps those that it has filled.
static int Run(z_stream& stream, int (*step)(z_stream*, int), int flush, Bytes& into, std::size_t more) {
    into.resize(into.size() + more);
    stream.next_out = reinterpret_cast<Bytef*>(into.data() + into.size() - more);
    stream.avail_out = uInt(more);
    const int result = step(&stream, flush);
    into.resize(into.size() - stream.avail_out);
    return result;
}

static Bytes Pack(Span data, Packing packing, int window) {
    z_stream stream{};
    if (deflateInit2(&stream, int(packing), Z_DEFLATED, window, 8, Z_DEFAULT_STRATEGY) != Z_OK) throw std::bad_alloc();
    const Ending ending(&stream, &deflateEnd);
    Feed(stream, data);
    Bytes packed;
    Run(stream, &deflate, Z_FINISH, packed, deflateBound(&stream, uLong(data.size())));
    return packed;
}

// How zlib is told the form: below 0 nothing around the data, and 16 more for a gzip.
Bytes Deflate(Span data, Packing packing) { return Pack(data, packing, -MAX_WBITS); }
Bytes Gzip(Span data, Packing packing) { return Pack(data, packing, MAX_WBITS + 16); }

// False: there was more than `mostBytes`, or `packed` is damaged. `data` then holds the beginning.
static bool InflateInto(Bytes& data, Span packed, std::size_t mostBytes) {
    z_stream stream{};
    if (inflateInit2(&stream, -MAX_WBITS) != Z_OK) throw std::bad_alloc();
    const Ending ending(&stream, &inflateEnd);
    Feed(stream, packed);
    int result = Z_OK;
    while (result == Z_OK && data.size() < mostBytes) result = Run(stream, &inflate, Z_NO_FLUSH, data, 64 << 10);
    return result == Z_STREAM_END;
}

std::optional<Bytes> Inflate(Span packed, std::size_t mostBytes) {
    Bytes data;
    if (!InflateInto(data, packed, mostBytes)) return {};
    return data;
}

Bytes InflateStart(Span packed, std::size_t bytes) {
    Bytes data;
    InflateInto(data, packed, bytes);
    return data;
}

}  // namespace game
