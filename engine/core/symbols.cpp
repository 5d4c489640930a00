#include "engine/core/symbols.h"

#include <cxxabi.h>
#include <elf.h>
#include <fcntl.h>
#include <link.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <span>
#include <vector>

namespace engine {
namespace {

struct Program {
    uintptr_t begin = 0, end = 0;  // addresses in memory

    Program() {
        dl_iterate_phdr(
            // The first call is for the program itself, later ones for its libraries
            [](dl_phdr_info* info, size_t, void* into) {
                auto& program = *static_cast<Program*>(into);
                program.begin = info->dlpi_addr;
                for (const auto& part : std::span(info->dlpi_phdr, info->dlpi_phnum))
                    if (part.p_type == PT_LOAD)
                        program.end = std::max(program.end, info->dlpi_addr + part.p_vaddr + part.p_memsz);
                return 1;
            },
            this);
    }
};

// The linker's table of all functions, as it lies in the program's file.
struct Table {
    struct Function {
        uintptr_t begin, size;
        const char* name;
    };
    std::vector<Function> functions;

    Table() {
        const int file = open("/proc/self/exe", O_RDONLY | O_CLOEXEC);
        struct stat facts{};
        if (file < 0 || fstat(file, &facts) != 0) return;
        // Stays mapped until the program ends
        const void* const mapped = mmap(nullptr, size_t(facts.st_size), PROT_READ, MAP_PRIVATE, file, 0);
        close(file);
        if (mapped == MAP_FAILED) return;
        const auto* const start = static_cast<const char*>(mapped);
        const auto& head = *reinterpret_cast<const Elf64_Ehdr*>(start);
        const std::span sections(reinterpret_cast<const Elf64_Shdr*>(start + head.e_shoff), head.e_shnum);
        for (const Elf64_Shdr& section : sections) {
            if (section.sh_type != SHT_SYMTAB) continue;
            const char* const names = start + sections[section.sh_link].sh_offset;
            const auto* const symbols = reinterpret_cast<const Elf64_Sym*>(start + section.sh_offset);
            for (const Elf64_Sym& symbol : std::span(symbols, section.sh_size / sizeof(Elf64_Sym)))
                if (ELF64_ST_TYPE(symbol.st_info) == STT_FUNC && symbol.st_value)
                    functions.push_back({symbol.st_value, symbol.st_size, names + symbol.st_name});
        }
        std::ranges::sort(functions, {}, &Function::begin);
    }
};

}  // namespace

std::string Symbols::NameAt(uintptr_t offset) {
    static const Table& table = *new Table;
    const auto after = std::ranges::upper_bound(table.functions, offset, {}, &Table::Function::begin);
    if (after == table.functions.begin() || offset >= after[-1].begin + after[-1].size) return "";
    const std::unique_ptr<char, decltype(&std::free)> plain(abi::__cxa_demangle(after[-1].name, nullptr, nullptr, nullptr),
                                                            &std::free);
    return plain ? plain.get() : after[-1].name;
}

uintptr_t Symbols::OffsetOf(const void* address) {
    static const Program program;
    const auto at = reinterpret_cast<uintptr_t>(address);
    return at >= program.begin && at < program.end ? at - program.begin : 0;
}

std::string Symbols::Build() {
    struct stat facts{};
    stat("/proc/self/exe", &facts);
    return std::to_string(facts.st_size) + "-" + std::to_string(facts.st_mtim.tv_sec);
}

}  // namespace engine
