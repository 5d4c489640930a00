#include "game/data/store/salvage.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <map>
#include <optional>
#include <utility>

#include "engine/assets/files.h"
#include "game/framework/util/budgets.h"

// The format of the file: https://www.sqlite.org/fileformat2.html. Numbers are big-endian.
using namespace engine;

namespace game {
namespace {

constexpr std::size_t kPage = 4096;
constexpr int64_t kHighestOID = 1'000'000'000;  // new records go on from the highest one, and need room above it

uint32_t Number(Span bytes, std::size_t at, int size) {
    uint32_t number = 0;
    for (int i = 0; i < size; i++) number = number << 8 | uint32_t(bytes[at + i]);
    return number;
}

// ---- The pages as the last commit left them

// Newer versions of pages lie in the write-ahead log, a frame each. Those after the last commit don't count. Behind a broken frame
// the others are still good: only the database stops there.
class Pages {
public:
    Pages(Bytes file, Bytes log) : file_(std::move(file)), log_(std::move(log)) { ReadLog(); }

    bool isLogDamaged = false;

    std::size_t Size() const { return file_.size() + log_.size(); }
    std::vector<std::size_t> Numbers() const {  // a log may name any page, so this doesn't count up to the last one
        std::vector<std::size_t> numbers;
        for (std::size_t number = 1; number * kPage <= file_.size(); number++) numbers.push_back(number);
        for (const auto& [number, place] : newer_)
            if (number * kPage > file_.size()) numbers.push_back(number);
        return numbers;
    }
    Span Get(std::size_t number) const {  // numbers begin with 1. Empty: there is no such page
        if (const auto found = newer_.find(number); found != newer_.end()) return Span(log_).subspan(found->second, kPage);
        return number && number * kPage <= file_.size() ? Span(file_).subspan((number - 1) * kPage, kPage) : Span();
    }

private:
    struct Sum {
        uint32_t first = 0, second = 0;
        void Add(Span bytes) {
            for (std::size_t i = 0; i + 8 <= bytes.size(); i += 8) {
                uint32_t pair[2];  // little-endian in logs that are written on such machines
                std::memcpy(pair, &bytes[i], 8);
                first += pair[0] + second;
                second += pair[1] + first;
            }
        }
        bool Is(Span log, std::size_t at) const { return Number(log, at, 4) == first && Number(log, at + 4, 4) == second; }
    };

    void ReadLog() {
        constexpr std::size_t kHeader = 32, kFrameHeader = 24, kFrame = kFrameHeader + kPage;
        const Span log = log_;
        if (log.size() < kHeader + kFrame) return;
        Sum start;
        start.Add(log.first(24));
        bool isBroken = !start.Is(log, 24);
        // All frames of one log have the same mark. Behind them may be frames of an older log.
        const Span mark = isBroken ? log.subspan(kHeader + 8, 8) : log.subspan(16, 8);
        std::map<std::size_t, std::size_t> pending;
        for (std::size_t at = kHeader; at + kFrame <= log.size(); at += kFrame) {
            const std::size_t before = at == kHeader ? 24 : at - kFrame + 16;  // each sum goes on from the last
            Sum sum{Number(log, before, 4), Number(log, before + 4, 4)};
            sum.Add(log.subspan(at, 8));
            sum.Add(log.subspan(at + kFrameHeader, kPage));
            if (!std::ranges::equal(log.subspan(at + 8, 8), mark) || !sum.Is(log, at + 16)) {
                isBroken = true;
                continue;
            }
            pending[Number(log, at, 4)] = at + kFrameHeader;
            if (Number(log, at + 4, 4) == 0) continue;  // this frame is no commit
            // a broken frame matters only if a commit follows: after the last one, a write that was given up may remain
            isLogDamaged |= isBroken;
            for (const auto& [page, place] : std::exchange(pending, {})) newer_[page] = place;
        }
    }

    Bytes file_, log_;
    std::map<std::size_t, std::size_t> newer_;  // where in the log the newest version of each page lies
};

// ---- The rows on the pages

struct Torn {};  // a row that is not whole

class Cursor {
public:
    explicit Cursor(Span bytes, std::size_t at = 0) : bytes_(bytes), at_(at) {}

    std::size_t At() const { return at_; }
    Span Take(std::size_t size) {
        if (at_ > bytes_.size() || size > bytes_.size() - at_) throw Torn();
        return bytes_.subspan(std::exchange(at_, at_ + size), size);
    }
    int64_t Integer(int size) {
        int64_t number = 0;
        for (std::byte byte : Take(size)) number = number << 8 | int64_t(byte);
        return number;
    }
    uint64_t Varint() {  // seven bits a byte, the highest first; a ninth byte counts whole
        uint64_t number = 0;
        for (int i = 0; i < 8; i++) {
            const auto byte = uint8_t(Take(1)[0]);
            number = number << 7 | (byte & 127);
            if (byte < 128) return number;
        }
        return number << 8 | uint64_t(Take(1)[0]);
    }

private:
    Span bytes_;
    std::size_t at_;
};

// What does not fit on the row's page goes on elsewhere, from page to page.
Bytes Payload(const Pages& pages, Cursor& cell, std::size_t size) {
    constexpr std::size_t kMostHere = kPage - 35, kLeastHere = (kPage - 12) * 32 / 255 - 23, kElsewhere = kPage - 4;
    std::size_t here = size;
    if (size > kMostHere) {
        here = kLeastHere + (size - kLeastHere) % kElsewhere;
        if (here > kMostHere) here = kLeastHere;
    }
    const Span first = cell.Take(here);
    Bytes payload(first.begin(), first.end());
    for (std::size_t next = here < size ? cell.Integer(4) : 0; payload.size() < size;) {
        Cursor page(pages.Get(next));
        next = page.Integer(4);
        const Span more = page.Take(std::min(size - payload.size(), kElsewhere));
        payload.insert(payload.end(), more.begin(), more.end());
    }
    return payload;
}

struct Row {
    int64_t id;  // a later version of a record has a higher one
    StoredRecord record;
};

// A row begins with the types of its values: 1 to 6 are integers, 8 and 9 the numbers 0 and 1, from 12 on the even ones
// are bytes and the odd ones texts, with their length in the number.
// `room` is what all rows together may hold. A file made with ill will could name the same pages in each row.
std::optional<Row> ReadRow(const Pages& pages, Span page, std::size_t at, std::size_t& room) try {
    Cursor cell(page, at);
    const std::size_t size = cell.Varint();
    const int64_t id = int64_t(cell.Varint());

    Cursor types = cell;
    const std::size_t header = types.Varint();
    const uint64_t type = types.Varint(), oid = types.Varint(), key = types.Varint(), data = types.Varint();
    const bool isRecord = types.At() == cell.At() + header && type > 13 && type % 2 && oid > 0 && oid != 8 && oid < 10 &&
                          oid != 7 && key > 12 && key % 2 && data > 12 && data % 2 == 0;
    if (!isRecord || size > room) return {};
    room -= size;

    static constexpr int kSizes[] = {0, 1, 2, 3, 4, 6, 8, 8, 0, 0};
    const Bytes payload = Payload(pages, cell, size);
    Cursor values(payload, header);
    Row row{.id = id, .record = {}};
    row.record.type = AsText(values.Take((type - 13) / 2));
    const int64_t number = oid == 9 ? 1 : values.Integer(kSizes[oid]);
    if (number < 1 || number > kHighestOID) return {};
    row.record.oid = int(number);
    row.record.key = AsText(values.Take((key - 13) / 2));
    const Span bytes = values.Take((data - 12) / 2);
    row.record.data.assign(bytes.begin(), bytes.end());
    return row;
} catch (const Torn&) {
    return {};
}

}  // namespace

std::vector<StoredRecord> Salvage(Bytes file, Bytes log) {
    const Pages pages(std::move(file), std::move(log));
    std::size_t room = pages.Size();
    std::map<std::pair<std::string, int>, Row> found;
    for (const std::size_t number : pages.Numbers()) {
        const Span page = pages.Get(number);
        constexpr auto kRows = std::byte(13);  // a page of a table, not of an index
        if (page.empty() || page[0] != kRows) continue;
        const std::size_t count = std::min(Number(page, 3, 2), uint32_t(kPage / 4));
        for (std::size_t i = 0; i < count; i++) {
            std::optional<Row> row = ReadRow(pages, page, Number(page, 8 + i * 2, 2), room);
            if (!row) continue;
            const auto [known, isNew] = found.try_emplace({row->record.type, row->record.oid}, *row);
            if (!isNew && known->second.id < row->id) known->second = std::move(*row);
        }
        Budgets::kRecords.Check(found.size());
    }
    std::vector<StoredRecord> records;
    for (auto& [id, row] : found) records.push_back(std::move(row.record));
    return records;
}

static Bytes LogOf(const Path& file) { return Files::Read(file.string() + "-wal").value_or(Bytes()); }

std::vector<StoredRecord> Salvage(const Path& file) { return Salvage(Files::Read(file).value_or(Bytes()), LogOf(file)); }

bool IsLogDamaged(const Path& file) { return Pages({}, LogOf(file)).isLogDamaged; }

}  // namespace game
