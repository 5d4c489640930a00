#include "engine/render/device/memory.h"

#include <epoxy/gl.h>

#include <cstring>

#include "engine/render/device/state.h"

namespace engine::device {
namespace {

// Some buffers are filled one after the other. One that comes again gets fresh memory, and the driver frees the old one
// when the last draw has read it. So nobody ever waits.
constexpr std::size_t kBuffers = 4, kLeastSize = 4 << 20, kAlignment = 256;
struct {
    uint32_t buffers[kBuffers] = {};
    std::size_t size = 0, used = 0;
    int64_t turns = 0;

    uint32_t Now() const { return buffers[std::size_t(turns) % kBuffers]; }
} stream;

void Turn(std::size_t size) {
    stream.turns++;
    uint32_t& buffer = stream.buffers[std::size_t(stream.turns) % kBuffers];
    if (!buffer) glGenBuffers(1, &buffer);
    stream.size = std::max(size, kLeastSize);
    stream.used = 0;
    glBindBuffer(GL_COPY_WRITE_BUFFER, buffer);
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

// ---- Fence

Fence::~Fence() {
    if (sync_ && run_ == run) glDeleteSync(static_cast<GLsync>(sync_));
}

void Fence::Set() {
    if (!On()) return;
    *this = {};
    sync_ = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
    run_ = run;
}

bool Fence::Passed(bool wait) const {
    if (!sync_ || run_ != run) return true;
    const GLenum state = glClientWaitSync(static_cast<GLsync>(sync_), GL_SYNC_FLUSH_COMMANDS_BIT, wait ? ~GLuint64() : 0);
    return state != GL_TIMEOUT_EXPIRED;
}

// ---- The stream

Place Put(Span bytes) {
    if (!On() || bytes.empty()) return {};
    if (stream.used + bytes.size() > stream.size) Turn(bytes.size());
    const Place place{stream.Now(), stream.used, bytes.size(), stream.turns};
    glBindBuffer(GL_COPY_WRITE_BUFFER, place.buffer);
    void* memory = glMapBufferRange(GL_COPY_WRITE_BUFFER, GLintptr(place.offset), GLsizeiptr(bytes.size()),
                                    GL_MAP_WRITE_BIT | GL_MAP_INVALIDATE_RANGE_BIT | GL_MAP_UNSYNCHRONIZED_BIT);
    if (memory) std::memcpy(memory, bytes.data(), bytes.size());
    glUnmapBuffer(GL_COPY_WRITE_BUFFER);
    stream.used = (stream.used + bytes.size() + kAlignment - 1) / kAlignment * kAlignment;
    return place;
}

bool Place::StillThere() const { return buffer && stream.turns - age < int64_t(kBuffers); }

void StopStream() {
    glDeleteBuffers(kBuffers, stream.buffers);
    stream = {.turns = stream.turns + int64_t(kBuffers)};  // nothing of it is still there
}

}  // namespace engine::device
