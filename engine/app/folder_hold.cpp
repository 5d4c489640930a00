#include "engine/app/folder_hold.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <csignal>
#include <cstring>
#include <string>

namespace engine {
namespace {

std::atomic<bool> called = false;
static_assert(std::atomic<bool>::is_always_lock_free);  // a signal sets it

void CallHolder(int file) {
    char text[16] = {};
    if (pread(file, text, sizeof text - 1, 0) > 0)
        if (const pid_t holder = pid_t(std::strtol(text, nullptr, 10)); holder > 1) kill(holder, SIGUSR1);
}

}  // namespace

FolderHold::FolderHold(const Path& folder) : file_(open((folder / "in_use").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600)) {
    if (file_ < 0)
        throw Error("It cannot save in " + folder.string() + " (" + std::strerror(errno) +
                    "). Make sure that this folder belongs to you and that the disk has room.");
    if (flock(file_, LOCK_EX | LOCK_NB) != 0) {
        CallHolder(file_);
        close(file_);
        throw InUse("It is running already.");
    }
    std::signal(SIGUSR1, [](int) { called = true; });  // before anybody can read whom to call
    const std::string own = std::to_string(getpid()) + '\n';
    if (ftruncate(file_, 0) != 0 || pwrite(file_, own.data(), own.size(), 0) < 0) return;  // a full disk: nobody calls
}

FolderHold::~FolderHold() { close(file_); }

bool FolderHold::WasCalled() { return called.exchange(false); }

}  // namespace engine
