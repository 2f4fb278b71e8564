#include "platform/memory.h"

#include <unistd.h>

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
