// The file, lowest byte first: version (1 byte), count (4), and for each notification whether it has an id (1), that id
// (4), title, body, from version 1 on its data, badge number (4), time (8). A text is its length, seven bits a byte, and
// then its bytes.
#include "game/shell/notifications/notification.h"

#include <bit>
#include <cstring>
#include <filesystem>

#include "engine/assets/files.h"
#include "engine/core/error.h"
#include "engine/core/log.h"

using namespace engine;

namespace game {
namespace {

static_assert(std::endian::native == std::endian::little);
constexpr uint8_t kVersion = 1, kMore = 0x80;

struct Writer {
    Bytes bytes;

    void Raw(Span part) { bytes.insert(bytes.end(), part.begin(), part.end()); }
    template <class T> void Number(T value) { Raw(std::as_bytes(std::span(&value, 1))); }
    void Text(std::string_view text) {
        std::size_t length = text.size();
        for (; length >= kMore; length >>= 7) Number(uint8_t(length | kMore));
        Number(uint8_t(length));
        Raw(AsBytes(text));
    }
};

struct Reader {
    Span rest;

    Span Raw(std::size_t count) {
        if (count > rest.size()) throw Error("It ends too early");
        return std::exchange(rest, rest.subspan(count)).first(count);
    }
    template <class T> T Number() {
        T value;
        std::memcpy(&value, Raw(sizeof value).data(), sizeof value);
        return value;
    }
    std::string Text() {
        std::size_t length = 0;
        for (int shift = 0; shift < 35; shift += 7) {
            const auto part = Number<uint8_t>();
            length |= std::size_t(part & ~kMore) << shift;
            if (part < kMore) return std::string(AsText(Raw(length)));
        }
        throw Error("A length has no end");
    }
};

std::vector<PendingNotification> Read(Reader file) {
    const auto version = file.Number<uint8_t>();
    std::vector<PendingNotification> all;
    // If the count is wrong, the file soon ends, and reading fails
    for (auto left = file.Number<uint32_t>(); left > 0; left--) {
        auto& [notification, time, reschedule] = all.emplace_back();
        if (file.Number<uint8_t>()) notification.id = file.Number<int32_t>();
        notification.title = file.Text();
        notification.body = file.Text();
        if (version > 0) notification.data = file.Text();
        notification.badgeNumber = file.Number<int32_t>();
        time.ticks = file.Number<int64_t>();
        if (time < DateTime::Least() || time > DateTime::Largest()) throw Error("There is no such time");
    }
    return all;
}

}  // namespace

void DefaultSerializer::Serialize(const Path& path, const std::vector<PendingNotification>& all) {
    Writer file;
    file.Number(kVersion);
    file.Number(int32_t(all.size()));
    for (const PendingNotification& pending : all) {
        const NotificationData& notification = pending.notification;
        file.Number(uint8_t(notification.id.has_value()));
        if (notification.id) file.Number(int32_t(*notification.id));
        for (const std::string* text : {&notification.title, &notification.body, &notification.data}) file.Text(*text);
        file.Number(int32_t(notification.badgeNumber));
        file.Number(pending.deliveryTime.ticks);
    }
    try {
        Files::Replace(path, file.bytes);
    } catch (const std::filesystem::filesystem_error& e) {
        Log::Warning(std::string("[LOCAL_NOTIFICATION] Failed to save pending notifications: ") + e.what());
    }
}

std::vector<PendingNotification> DefaultSerializer::Deserialize(const Path& path) {
    try {
        if (const std::optional<Bytes> file = Files::Read(path)) return Read({*file});
    } catch (const std::exception& e) {
        Log::Warning(std::string("[LOCAL_NOTIFICATION] Discarding unreadable pending notifications file: ") + e.what());
        std::error_code ignored;
        std::filesystem::remove(path, ignored);
    }
    return {};
}

}  // namespace game
