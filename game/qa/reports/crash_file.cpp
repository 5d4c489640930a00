#include "game/qa/reports/crash_file.h"

#include <execinfo.h>
#include <fcntl.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <cstring>
#include <span>

#include "engine/app/application.h"
#include "engine/app/movie_ring.h"
#include "engine/assets/files.h"
#include "engine/core/error.h"
#include "engine/core/log.h"
#include "engine/core/symbols.h"
#include "engine/core/threads.h"
#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"
#include "game/framework/core/version.h"
#include "game/framework/qa/snagwire_runtime.h"
#include "game/framework/qa/tester_role.h"
#include "game/qa/reports/hierarchy_attachment.h"
#include "game/qa/reports/managed_reporter.h"
#include "game/qa/reports/report_attachments.h"
#include "game/qa/support/report_forms.h"

using namespace engine;

namespace game {
namespace {

constexpr const char *kStack = "stack.txt", *kLog = "log.txt", *kNotes = "notes.json", *kKeptNotes = "last_notes.json";
// Files of the running game, and the names that they get after a crash.
constexpr std::pair<const char*, const char*> kMoved[] = {{kNotes, kKeptNotes},
                                                          {"scenes.json", "last_scenes.json"},
                                                          {"picture.raw", "last_picture.raw"},
                                                          {"film.ring", "last_film.ring"}};
constexpr const char *kScenes = kMoved[1].first, *kPicture = kMoved[2].first;
constexpr const char *kKeptScenes = kMoved[1].second, *kKeptPicture = kMoved[2].second, *kKeptFilm = kMoved[3].second;
constexpr const char* kFilm = "last_film.mp4";
constexpr double kBetweenNotes = 1;  // seconds
constexpr int kSignals[] = {SIGSEGV, SIGBUS, SIGILL, SIGFPE, SIGABRT};

// All that the signal handler uses. It is prepared, since a handler may neither allocate nor lock.
struct {
    char stack[PATH_MAX], log[PATH_MAX], keptLog[PATH_MAX];
    char moved[std::size(kMoved)][2][PATH_MAX];
    char reason[512];  // why the game ended, if nobody caught an exception
    char build[64];
    alignas(16) char ownStack[64 << 10];
} ready;

void Copy(char (&to)[PATH_MAX], const Path& path) { std::strncpy(to, path.c_str(), PATH_MAX - 1); }

void Say(int file, const char* text) { [[maybe_unused]] const ssize_t written = write(file, text, std::strlen(text)); }

void SayOffset(int file, uintptr_t offset) {
    char text[] = "(+0x0000000000000000)\n";
    for (char* digit = text + 19; offset; offset >>= 4) *digit-- = "0123456789abcdef"[offset & 15];
    Say(file, text);
}

void OnSignal(int signal) {
    if (const int file = open(ready.stack, O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600); file >= 0) {
        const char* const name = sigabbrev_np(signal);
        Say(file, "SIG");
        Say(file, name ? name : "?");
        if (*ready.reason) Say(file, ": "), Say(file, ready.reason);
        Say(file, "\n"), Say(file, ready.build), Say(file, "\n");
        void* calls[64];
        for (void*& call : std::span(calls, std::size_t(backtrace(calls, std::size(calls)))))
            if (const uintptr_t offset = Symbols::OffsetOf(call)) SayOffset(file, offset);
            else backtrace_symbols_fd(&call, 1, file);
        close(file);
    }
    rename(ready.log, ready.keptLog);  // the next start writes a new log
    for (const auto& [from, to] : ready.moved) rename(from, to);
    std::signal(signal, SIG_DFL);
    raise(signal);
}

void OnTerminate() {
    try {
        if (const std::exception_ptr failure = std::current_exception()) std::rethrow_exception(failure);
    } catch (const std::exception& failure) {
        std::strncpy(ready.reason, (TypeNameOf(failure) + ": " + failure.what()).c_str(), sizeof ready.reason - 1);
    } catch (...) {
    }
    std::abort();
}

[[maybe_unused]] void Catch() {  // not used under sanitizers, which report crashes themselves
    void* warm[1];
    backtrace(warm, 1);  // loads what backtrace needs: a handler must not do that
    Symbols::OffsetOf(nullptr);
    const stack_t own{.ss_sp = ready.ownStack, .ss_flags = 0, .ss_size = sizeof ready.ownStack};
    sigaltstack(&own, nullptr);
    struct sigaction action{};
    action.sa_handler = &OnSignal;
    action.sa_flags = SA_ONSTACK | SA_NODEFER;
    for (const int signal : kSignals) sigaction(signal, &action, nullptr);
    std::set_terminate(&OnTerminate);
}

std::string_view TakeLine(std::string_view& text) {
    const std::string_view line = text.substr(0, text.find('\n'));
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    return line;
}

struct Crash {
    SnagwireReport report{"crash", "", ""};
    Json::Map notes;
    std::vector<ManagedPendingFile> files;
    Bytes picture;  // a JPEG of the last moments
    Path film;      // empty if there is no film
};

// The film of the crash. Empty if there is none that can be used: the report is then sent without it.
Path FilmIn(const Path& folder) {
    try {
        if (MovieRing::WriteLeft(folder / kKeptFilm, folder / kFilm)) return folder / kFilm;
    } catch (const std::exception& failure) {
        Log::Warning(std::string("The film of the crash cannot be read: ") + failure.what());
    }
    return {};
}

std::optional<Crash> ReadLast(const Path& folder, const std::vector<SnagwireAttachmentRule>& rules) {
    const std::optional<Bytes> stack = Files::Read(folder / kStack);
    if (!stack) return {};
    Crash crash;
    std::string_view text = AsText(*stack);
    crash.report.title = TakeLine(text);
    const bool sameProgram = TakeLine(text) == Symbols::Build();
    crash.report.description = ReadableStack(text, sameProgram);
    try {
        crash.notes = Json::ParseObject(AsText(Files::Read(folder / kKeptNotes).value_or(Bytes())));
    } catch (const FormatError&) {
    }
    crash.notes.Set("crashedAt", int64_t(Files::WrittenAt(folder / kStack).UnixSeconds() * 1000));
    crash.files = CollectGameAttachments(rules, true);
    if (ManagedPendingFile log = LogFile(folder / kLog, true); !log.bytes.empty()) crash.files.push_back(std::move(log));
    if (std::optional<Bytes> scenes = Files::Read(folder / kKeptScenes))
        crash.files.push_back({"hierarchy", "hierarchy.json", "application/json", "hierarchy", *std::move(scenes)});
    if (const std::optional<Image> picture = SnagwireCrashRetain::Read(folder / kKeptPicture)) {
        constexpr int kQuality = 75;
        crash.picture = WriteJpeg(*picture, kQuality);
        crash.files.push_back({"screenshot", "screenshot.jpg", "image/jpeg", "screenshot", crash.picture});
    }
    crash.film = FilmIn(folder);
    if (std::optional<Bytes> film = Files::Read(crash.film))
        crash.files.push_back({"video", "video.mp4", "video/mp4", "video", *std::move(film)});
    return crash;
}

// Asks the tester what they were doing, or whether the crash is worth a report. It stays on disk until they have answered.
Task<std::optional<Crash>> AskAbout(Crash crash) {
    SceneObject& host = SceneObject::Create("Snagwire_CrashReport");
    host.KeepAcrossLoads();
    const Promise<std::optional<CrashReportResult>> answer;
    host.Add<CrashReportUI>().Init(
        {.exceptionMessage = crash.report.title,
         .stackTrace = crash.report.description,
         .videoPath = crash.film,
         .screenshotJpg = crash.picture},
        [answer](CrashReportResult typed) { answer.TrySet(std::move(typed)); }, [answer] { answer.TrySet(std::nullopt); });
    const std::optional<CrashReportResult> typed = co_await answer;
    Destroy(&host);
    if (!typed) co_return std::nullopt;
    crash.report.title = typed->title;
    crash.report.description = typed->description + "\n\n" + crash.report.description;
    crash.report.extra.Set("severity", typed->severity);
    if (!typed->includeVideo) std::erase_if(crash.files, [](const auto& file) { return file.field == "video"; });
    if (!typed->includeLogs) std::erase_if(crash.files, [](const auto& file) { return file.field == "logs"; });
    co_return crash;
}

// The crash of the last run, if there was one.
Task<> SendLast(Path folder) {
    // seconds; the rules that say which files belong to a report are only known when the game opens its store
    constexpr double kPatience = 10;
    co_await AnyOf(Until([] { return !SnagwireRuntime::AttachmentRules().empty(); }), RealSeconds(kPatience));
    std::optional<Crash> crash =
        co_await Workers::Run([folder, rules = SnagwireRuntime::AttachmentRules()] { return ReadLast(folder, rules); });
    if (!crash) co_return;
    const std::function<void()> forget = [folder] {
        std::error_code failure;
        for (const char* file : {kStack, kLog, kFilm}) std::filesystem::remove(folder / file, failure);
        for (const auto& [file, kept] : kMoved) std::filesystem::remove(folder / kept, failure);
    };
    if (RoleState::IsInternal()) crash = co_await AskAbout(*std::move(crash));
    if (!crash) co_return forget();
    // Forgets the crash as soon as it is sent: the game may end before the service has answered, and must not tell of it
    // again.
    co_await SnagwireManagedReporter::Send(std::move(crash->report), std::move(crash->notes), std::move(crash->files), {},
                                           forget);
    forget();  // also forgotten if the report could not be stored, as when the disk is full
}

// Notes what is in the scenes shortly after one has begun, and again when all of it has been loaded.
Task<> KeepScenes(Path file) {
    for (const double pause : {0.5, 15.0}) {
        co_await RealSeconds(pause);
        const Bytes scenes = HierarchyAttachment::CaptureLean();
        co_await Workers::Run([scenes, file] { Files::Replace(file, scenes); });
    }
}

}  // namespace

static Path Folder() { return Application::Info().persistent / "snagwire_crash"; }
Path SnagwireCrashFile::FilmFile() { return Folder() / kMoved[3].first; }

SnagwireCrashFile::SnagwireCrashFile() : folder_(Folder()) {
    std::error_code failure;
    std::filesystem::create_directories(folder_, failure);
    Copy(ready.stack, folder_ / kStack);
    Copy(ready.log, Application::Info().log);
    Copy(ready.keptLog, folder_ / kLog);
    for (std::size_t i = 0; i < std::size(kMoved); i++) {
        Copy(ready.moved[i][0], folder_ / kMoved[i].first);
        Copy(ready.moved[i][1], folder_ / kMoved[i].second);
        std::filesystem::remove(folder_ / kMoved[i].first, failure);  // left from a run that ended well
    }
    std::strncpy(ready.build, Symbols::Build().c_str(), sizeof ready.build - 1);
#if !__has_feature(address_sanitizer) && !__has_feature(thread_sanitizer)  // sanitizers must be the first to see signals
    Catch();
#endif
    sendingLast_ = SendLast(folder_);
    if (RoleState::IsTester()) picture_.emplace(folder_ / kPicture);
    scene_ = Scenes::ActiveChanged.Add([this](Scene) { keepingScenes_ = KeepScenes(folder_ / kScenes); });
    keepingScenes_ = KeepScenes(folder_ / kScenes);
}

SnagwireCrashFile::~SnagwireCrashFile() {
    for (const int signal : kSignals) std::signal(signal, SIG_DFL);
    std::set_terminate(nullptr);
}

void SnagwireCrashFile::Tick() {
    if (Time::Real() < next_ || told_ == SnagwireRuntime::NotesVersion()) return;
    next_ = Time::Real() + kBetweenNotes;
    told_ = SnagwireRuntime::NotesVersion();
    // asked for now: the notes contain the version, and only this thread may read it from the content
    Version::Application();
    Workers::Run([file = folder_ / kNotes] {
        Files::Replace(file, AsBytes(Json(SnagwireRuntime::Notes()).Serialize()));
    }).Forget();
}

// Turns "(+0x2375)" into "game::Run::Begin()". That only works in the same build, since functions move.
std::string ReadableStack(std::string_view lines, bool sameProgram) {
    std::string text;
    while (!lines.empty()) {
        const std::string_view line = TakeLine(lines);
        const std::size_t absolute = line.find("(+0x");
        const uintptr_t offset = absolute == line.npos ? 0 : std::strtoull(line.data() + absolute + 4, nullptr, 16);
        const std::string name = offset && sameProgram ? Symbols::NameAt(offset - 1) : "";
        text += (name.empty() ? std::string(line) : name) + '\n';
    }
    return text;
}

}  // namespace game
