/*
 * Keeps the program within the memory that it can really get, and lends out blocks for bitmaps.
 * SystemFreeMemory takes the least of what the machine and each control group leave. TakeBlock
 * first checks the fixed bounds, then looks for a kept block, and otherwise allocates, asking
 * RequireFree from time to time. GiveBlock puts large blocks back into the store, from which
 * RequireFree drops them when memory is short. The caller must give a block back with the size
 * that TakeBlock returned, since the counters and the alignment depend on it.
 */
#include "platform/memory.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <mutex>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

namespace
{
// ---- What the system has

std::string TextOf(const std::string& path)
{
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
}

// The number that follows a word. None when the text has another word there, such as "max", or ends before.
std::optional<std::size_t> NumberAfter(const std::string& text, const std::string& word)
{
    // An empty word is found at position 0, which reads a file that holds just one number.
    const std::size_t found = text.find(word);
    if (found == std::string::npos)
        return {};
    const char* const start = text.c_str() + found + word.size();
    char* end = nullptr;
    const std::size_t number = std::strtoull(start, &end, 10);
    // strtoull moves `end` only when it has read digits, so an unmoved one means that there was no
    // number.
    return end == start ? std::nullopt : std::optional(number);
}

// Leaves a part for what takes memory without asking.
std::size_t Usable(std::size_t free, std::size_t whole)
{
    // Holds back a sixteenth of the whole: of 16 GiB, 1 GiB. With less than that free the answer
    // is 0, where a plain subtraction would wrap around to a huge number.
    return free - std::min(free, whole / 16);
}

// Where a version of the control groups tells what it knows of their memory.
struct TGroupFiles
{
    // OwnGroup marks the program's line in /proc/self/cgroup. Limit and Used are appended to the
    // path of a group, which begins with Folder.
    const char *OwnGroup, *Folder, *Limit, *Used;
    const char* Cached[2]; // in memory.stat
};
// The line breaks in the second entry tie the names to the start of a line; "active_file " alone
// would also be found inside "inactive_file ".
constexpr TGroupFiles GroupVersions[] = {
    {":memory:",
     "/sys/fs/cgroup/memory",
     "/memory.limit_in_bytes",
     "/memory.usage_in_bytes",
     {"total_inactive_file ", "total_active_file "}},
    {"0::", "/sys/fs/cgroup", "/memory.max", "/memory.current", {"\ninactive_file ", "\nactive_file "}},
};

// What a control group leaves to its programs. The system drops cached files when it needs their memory.
std::size_t LeftIn(const std::string& group, const TGroupFiles& files)
{
    const auto limit = NumberAfter(TextOf(group + files.Limit), "");
    const auto used = NumberAfter(TextOf(group + files.Used), "");
    // SIZE_MAX means no limit and drops out when the least is taken. It stands for a missing file,
    // for "max" and for a limit above the machine's memory, which restricts nothing.
    if (!limit || !used || *limit > MachineMemory())
        return SIZE_MAX;
    const std::string about = TextOf(group + "/memory.stat");
    // Usage may be above the limit for a moment; the difference must not wrap around.
    std::size_t free = *limit - std::min(*limit, *used);
    for (const char* cached : files.Cached)
        free += NumberAfter(about, cached).value_or(0);
    return Usable(free, *limit);
}

// What the program's own group and those above it leave.
std::size_t LeftInGroups(const TGroupFiles& files)
{
    const std::string groups = TextOf("/proc/self/cgroup");
    const std::size_t found = groups.find(files.OwnGroup);
    if (found == std::string::npos)
        return SIZE_MAX;
    // The path runs from the first slash to the end of the line, such as "/a/b".
    const std::size_t start = groups.find('/', found);
    std::string group =
        start == std::string::npos ? "" : groups.substr(start, groups.find('\n', start) - start);
    // Every level can have its own limit, and the tightest one counts. For "/a/b" this asks the
    // top folder, "/a/b" and "/a"; then the text is empty and the loop ends.
    std::size_t least = LeftIn(files.Folder, files);
    for (; group.size() > 1; group.resize(group.rfind('/')))
        least = std::min(least, LeftIn(files.Folder + group, files));
    return least;
}
}

std::size_t MachineMemory()
{
    static const std::size_t bytes = std::size_t(sysconf(_SC_PHYS_PAGES)) * sysconf(_SC_PAGESIZE);
    return bytes;
}

std::size_t& MostBitmapBytes()
{
    static std::size_t most = MachineMemory() / 5 * 4;
    return most;
}

std::size_t SystemFreeMemory()
{
    const std::string machine = TextOf("/proc/meminfo");
    std::size_t least = SIZE_MAX;
    // /proc/meminfo counts in units of 1024 bytes. Swap is added because it can take pages too.
    // Without the MemAvailable line only the groups decide.
    if (const auto available = NumberAfter(machine, "MemAvailable:"))
        least = Usable((*available + NumberAfter(machine, "SwapFree:").value_or(0)) * 1024, MachineMemory());
    for (const TGroupFiles& files : GroupVersions)
        least = std::min(least, LeftInGroups(files));
    return least;
}

namespace
{
// ---- Blocks for bitmaps

class TBlockStore
{
public:
    static constexpr std::size_t Large = 1 << 20, Kept = 384u << 20;

    uint8_t* Take(std::size_t& size)
    {
        // Testing the single block first also keeps the sum that follows from overflowing.
        if (size > MachineMemory() / 2 || used + size > MostBitmapBytes())
            throw std::bad_alloc();
        if (size >= Large) {
            const std::lock_guard lock(mutex);
            // Accepts up to a quarter more than asked, so 4 MiB may get a block of 4 to 5 MiB. A
            // looser fit would waste memory for as long as the bitmap lives.
            const auto found = std::find_if(blocks.begin(), blocks.end(), [&](const TBlock& block) {
                return block.size >= size && block.size <= size + size / 4;
            });
            if (found != blocks.end()) {
                // Must come before Remove, which erases the entry. It counts the whole block, as
                // Give later subtracts the whole block.
                used += found->size;
                return Remove(found, size);
            }
        }
        // Asking the system means reading several files, so it happens once per 16 MiB of new
        // large blocks: with blocks of 4 MiB, at the fourth. The lock above is already released
        // here, and must be, because RequireFree may call Drop, which takes the same mutex.
        if (size >= Large && (unchecked += size) >= Checked) {
            RequireFree(double(size));
            // Not reached when RequireFree throws, so the next new large block asks again.
            unchecked = 0;
        }
        auto* const data = static_cast<uint8_t*>(::operator new(size, Alignment(size)));
#ifdef MADV_HUGEPAGE
        // Huge pages mean fewer page faults on first use. The call is mere advice, so its result
        // is not needed.
        if (size >= 2 * HugePage)
            madvise(data, size, MADV_HUGEPAGE);
#endif
        used += size;
        return data;
    }

    void Give(uint8_t* data, std::size_t size)
    {
        used -= size;
#ifndef __SANITIZE_ADDRESS__
        // A block above the limit of the store would push out all others and then itself, so it is
        // freed at once.
        if (size >= Large && size <= Kept) {
            const std::lock_guard lock(mutex);
            blocks.push_back({data, size});
            total += size;
            // The new block is the last in the list and fits the limit alone, so it stays.
            DropOldest(Kept);
            return;
        }
#endif
        ::operator delete(data, Alignment(size));
    }

    // Gives the kept blocks back to the system.
    void Drop()
    {
        const std::lock_guard lock(mutex);
        DropOldest(0);
        // Freed memory may remain in the heap of the C library; this hands it to the system, so
        // that the next look at the free memory sees it.
        malloc_trim(0);
    }

private:
    static constexpr std::size_t HugePage = 2 << 20, Checked = 16 << 20;

    static std::align_val_t Alignment(std::size_t size)
    {
        // Allocation and release must name the same alignment, and both derive it from the size of
        // the block.
        return std::align_val_t(size >= 2 * HugePage ? HugePage : 64);
    }

    struct TBlock
    {
        uint8_t* data;
        std::size_t size;
    };
    // Guards `blocks` and `total`; the two atomic counters are changed without it.
    std::mutex mutex;
    std::vector<TBlock> blocks; // the oldest first
    std::size_t total = 0;
    std::atomic<std::size_t> used = 0;      // bytes of all living bitmaps
    std::atomic<std::size_t> unchecked = 0; // large blocks taken since the last look at the free memory

    // The caller holds the mutex. Erasing ends the life of the entry, so its data and size are
    // copied first.
    uint8_t* Remove(std::vector<TBlock>::iterator block, std::size_t& size)
    {
        uint8_t* const data = block->data;
        size = block->size;
        total -= size;
        blocks.erase(block);
        return data;
    }

    void DropOldest(std::size_t most)
    {
        // `total` is the sum of the sizes in the list, so the list cannot be empty while it is
        // above the bound.
        while (total > most) {
            std::size_t size = 0;
            uint8_t* const oldest = Remove(blocks.begin(), size);
            ::operator delete(oldest, Alignment(size));
        }
    }
};

// Never destroyed: bitmaps of static life give their blocks back late.
TBlockStore& Store()
{
    static auto* const store = new TBlockStore;
    return *store;
}
}

uint8_t* TakeBlock(std::size_t& size)
{
    return Store().Take(size);
}

void GiveBlock(uint8_t* block, std::size_t size)
{
    Store().Give(block, size);
}

void RequireFree(double bytes)
{
    // A double lets callers pass a product that would overflow an integer; it then simply compares
    // as too much.
    if (bytes <= double(FreeMemory()))
        return;
    Store().Drop();
    // Asks again, since dropping the kept blocks may have freed enough.
    if (bytes > double(FreeMemory()))
        throw std::bad_alloc();
}
