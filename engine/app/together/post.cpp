#include "engine/app/together/post.h"

#include <sys/socket.h>
#include <unistd.h>

#include "engine/net/session/packet.h"

namespace engine {

Post::~Post() { close(socket_); }

bool Post::Send(const std::vector<Note>& notes) {
    wire::Writer out;
    for (const Note& note : notes)
        out.Number(uint64_t(note.kind))
            .Number(uint64_t(note.number))
            .Number(uint64_t(note.channel))
            .Number(note.reliable)
            .Data(note.bytes);
    const std::size_t size = out.bytes.size();
    Bytes message(sizeof size);
    std::memcpy(message.data(), &size, sizeof size);
    message.insert(message.end(), out.bytes.begin(), out.bytes.end());
    for (Span rest = message; !rest.empty();) {
        const ssize_t sent = send(socket_, rest.data(), rest.size(), MSG_NOSIGNAL);
        if (sent <= 0) return false;
        rest = rest.subspan(std::size_t(sent));
    }
    return true;
}

std::optional<std::vector<Note>> Post::Receive() {
    std::size_t size = 0;
    if (recv(socket_, &size, sizeof size, MSG_WAITALL) != sizeof size) return {};
    Bytes message(size);
    if (size > 0 && recv(socket_, message.data(), size, MSG_WAITALL) != ssize_t(size)) return {};
    std::vector<Note> notes;
    for (wire::Reader in(message); !in.AtEnd();) {
        Note& note = notes.emplace_back(Note::Kind(in.Number()), int(in.Number()), int(in.Number()), in.Flag());
        const Span bytes = in.Data(size);
        note.bytes.assign(bytes.begin(), bytes.end());
    }
    return notes;
}

}  // namespace engine
