/*
 * Packs byte arrays into a chunk count followed by deflated chunks, and unpacks them again.
 * Cut-off data and counts too large for what follows must throw TBadFile.
 */
#include "formats/input.h"
#include "formats/streams.h"

#include <gmock/gmock.h>

#include <cstring>

// Chunks of 1 MiB, the last one with the rest.
TEST(Streams, ChunksHaveTheirSizes)
{
    constexpr int MiB = 1 << 20;
    // Above zero the count is the size over 1 MiB rounded down, but at least 1: 2.5 MiB gives two
    // chunks, the second of 1.5 MiB.
    const std::pair<int, uint32_t> cases[] = {{0, 0},           {1, 1},       {MiB, 1},        {MiB + 1, 1},
                                              {2 * MiB - 1, 1}, {2 * MiB, 2}, {MiB * 5 / 2, 2}};
    QByteArray found;
    for (const auto& [size, count] : cases) {
        QByteArray source(size, 'a'), packed;
        for (int i = 0; i < size; i += 7)
            source[i] = char(i >> 5);
        ASSERT_TRUE(CompressChunkedStream(source, packed));
        uint32_t chunks;
        std::memcpy(&chunks, packed.data(), 4);
        EXPECT_EQ(chunks, count) << size;
        DecompressChunkedStream(packed, found, 3);
        EXPECT_EQ(found, source);
        EXPECT_THROW(DecompressChunkedStream(packed.chopped(1), found), TBadFile);
    }
    // A count that no bytes stand behind takes no memory.
    EXPECT_THROW(DecompressChunkedStream(QByteArray("\xFF\xFF\xFF\x7F", 4), found), TBadFile);
    // The literal's closing zero is the fourth byte, so the count is 0xFFFFF. The 4 MiB of zeros
    // would hold a 4-byte length of 0 for each chunk, and that must be refused too.
    EXPECT_THROW(DecompressChunkedStream(QByteArray("\xFF\xFF\x0F", 4) + QByteArray(4 << 20, '\0'), found),
                 TBadFile);
}

TEST(Streams, ChunksOfOtherSizesAreAppended)
{
    QByteArray packed("\4\0\0\0", 4), source, found;
    for (const int size : {10, 3 << 19, 70'000, 5}) {
        // qCompress puts four bytes of unpacked size in front, which the chunks here don't have.
        const QByteArray chunk(size, char('a' + size % 7)), deflated = qCompress(chunk).mid(4);
        const auto length = uint32_t(deflated.size());
        packed += QByteArray(reinterpret_cast<const char*>(&length), 4) + deflated;
        source += chunk;
    }
    DecompressChunkedStream(packed, found, 2);
    EXPECT_TRUE(found == source);
}
