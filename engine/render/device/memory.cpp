#include "engine/render/device/memory.h"

#include <epoxy/gl.h>

#include <cstring>

#include "engine/render/device/state.h"

namespace engine::device {
namespace {

// One buffer is filled from its beginning to its end; then it gets fresh memory, and the driver frees the old one when
// the last draw has read it. So nobody ever waits.
struct {
    uint32_t buffer = 0;
    std::size_t size = 0, used = 0;
} stream;

constexpr std::size_t kLeastStream = 4 << 20, kAlignment = 256;

void Renew(std::size_t size) {
    if (!stream.buffer) glGenBuffers(1, &stream.buffer);
    stream.size = std::max(size, kLeastStream);
    stream.used = 0;
    glBindBuffer(GL_COPY_WRITE_BUFFER, stream.buffer);
    glBufferData(GL_COPY_WRITE_BUFFER, GLsizeiptr(stream.size), nullptr, GL_STREAM_DRAW);
}

}  // namespace

Buffer::~Buffer() {
    if (const GLuint number = name_.Number()) glDeleteBuffers(1, &number);
}

void Buffer::Make() {
    if (name_) return;
    GLuint number = 0;
    glGenBuffers(1, &number);
    name_ = Name(number);
}

void Buffer::Fill(Span bytes) {
    if (!On()) return;
    Make();
    glBindBuffer(GL_COPY_WRITE_BUFFER, name_.Number());
    glBufferData(GL_COPY_WRITE_BUFFER, GLsizeiptr(bytes.size()), bytes.data(), GL_STATIC_DRAW);
}

void Buffer::Fill(std::size_t size) { Fill(Bytes(size)); }

void Buffer::Write(std::size_t at, Span bytes) {
    if (!name_ || bytes.empty()) return;
    glBindBuffer(GL_COPY_WRITE_BUFFER, name_.Number());
    glBufferSubData(GL_COPY_WRITE_BUFFER, GLintptr(at), GLsizeiptr(bytes.size()), bytes.data());
}

void Buffer::Read(std::size_t at, std::span<std::byte> into) const {
    if (!name_ || into.empty()) return;
    glBindBuffer(GL_COPY_READ_BUFFER, name_.Number());
    const auto size = GLsizeiptr(into.size());
    if (const void* bytes = glMapBufferRange(GL_COPY_READ_BUFFER, GLintptr(at), size, GL_MAP_READ_BIT))
        std::memcpy(into.data(), bytes, into.size());
    glUnmapBuffer(GL_COPY_READ_BUFFER);
}

Place Put(Span bytes) {
    if (!On() || bytes.empty()) return {};
    if (stream.used + bytes.size() > stream.size) Renew(bytes.size());
    const Place place{stream.buffer, stream.used, bytes.size()};
    glBindBuffer(GL_COPY_WRITE_BUFFER, stream.buffer);
    void* memory = glMapBufferRange(GL_COPY_WRITE_BUFFER, GLintptr(place.offset), GLsizeiptr(bytes.size()),
                                    GL_MAP_WRITE_BIT | GL_MAP_INVALIDATE_RANGE_BIT | GL_MAP_UNSYNCHRONIZED_BIT);
    if (memory) std::memcpy(memory, bytes.data(), bytes.size());
    glUnmapBuffer(GL_COPY_WRITE_BUFFER);
    stream.used = (stream.used + bytes.size() + kAlignment - 1) / kAlignment * kAlignment;
    return place;
}

void StopStream() {
    if (stream.buffer) glDeleteBuffers(1, &stream.buffer);
    stream = {};
}

}  // namespace engine::device
