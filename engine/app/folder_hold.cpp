#include "engine/app/folder_hold.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <cstring>
#include <string>
#include <thread>
#include <utility>

namespace engine {
namespace {

std::atomic<bool> called = false;
static_assert(std::atomic<bool>::is_always_lock_free);  // a signal handler sets it, and must not wait for a lock

constexpr auto kPatience = std::chrono::seconds(8);  // more than a program takes to leave
// Longer than the system takes to close the files of a program that was killed
constexpr auto kDies = std::chrono::seconds(2);

// The file holds the process id of the program that uses the folder. It is empty while that program is ending.
pid_t Holder(int file) {
    char text[16] = {};
    return pread(file, text, sizeof text - 1, 0) > 0 ? pid_t(std::strtol(text, nullptr, 10)) : 0;
}

bool Take(int file) {
    auto latest = std::chrono::steady_clock::now() + kPatience;
    bool hasCalled = false;
    while (flock(file, LOCK_EX | LOCK_NB) != 0) {
        if (const pid_t holder = Holder(file); holder > 1 && !std::exchange(hasCalled, true)) {
            kill(holder, SIGUSR1);
            latest = std::chrono::steady_clock::now() + kDies;
        }
        if (std::chrono::steady_clock::now() > latest) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    return true;
}

}  // namespace

FolderHold::FolderHold(const Path& folder) : file_(open((folder / "in_use").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600)) {
    if (file_ < 0)
        throw Error("It cannot save in " + folder.string() + " (" + std::strerror(errno) +
                    "). Make sure that this folder belongs to you and that the disk has room.");
    if (!Take(file_)) {
        close(file_);
        throw InUse("It is running already.");
    }
    // Must come first: once the file holds our number, others may send the signal
    std::signal(SIGUSR1, [](int) { called = true; });
    const std::string own = std::to_string(getpid()) + '\n';
    // The disk is full: without the id, other programs can't call this one
    if (ftruncate(file_, 0) != 0 || pwrite(file_, own.data(), own.size(), 0) < 0) return;
}

FolderHold::~FolderHold() { close(file_); }

void FolderHold::SayLeaving() {
    if (ftruncate(file_, 0) != 0) return;  // a program that starts now is told that the game is running
}

bool FolderHold::WasCalled() { return called.exchange(false); }

}  // namespace engine
