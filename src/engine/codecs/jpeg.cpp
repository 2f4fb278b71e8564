/*
 * Decodes and encodes JPEG pictures in memory with libjpeg, whose errors leave by longjmp. TReader
 * and TWriter own the library's state and release it in their destructors, while the steps that
 * can fail run inside TErrors::Guard. Whatever owns memory, such as bitmaps and row buffers, is
 * created outside those steps so that a jump cannot skip its destructor. Rows go straight between
 * the library and the bitmap, except for four-ink pictures, which are mixed to BGR through a row
 * buffer.
 */
#include "codecs/jpeg.h"

#include "platform/memory.h"
#include "platform/numbers.h"

#include <csetjmp>
#include <cstdio>
#include <cstdlib>
#include <new>
#include <vector>

#include <jpeglib.h>

namespace
{
// Derives from the library's struct so that error_exit can cast `err` back and reach `back`. The
// jump target is valid only while Guard is running.
struct TErrors : jpeg_error_mgr
{
    std::jmp_buf back;

    TErrors()
    {
        // Fills in all the default handlers, so the replacements must follow it. The default
        // error_exit would end the whole program.
        jpeg_std_error(this);
        error_exit = [](j_common_ptr jpeg) { std::longjmp(static_cast<TErrors*>(jpeg->err)->back, 1); };
        output_message = [](j_common_ptr) {};
    }

    // Runs the steps. Returns false when the library met an error: it then jumps out of them, so they must
    // not hold anything that needs a destructor.
    template <class F> bool Guard(F steps)
    {
        if (setjmp(back))
            return false;
        steps();
        return true;
    }
};

// The file in memory. Bytes past its end are an error, but a missing end mark is not.
struct TSource : jpeg_source_mgr
{
    bool ended = false;

    explicit TSource(QByteArrayView file)
    {
        next_input_byte = reinterpret_cast<const JOCTET*>(file.data());
        bytes_in_buffer = file.size();
        init_source = [](j_decompress_ptr) {};
        term_source = [](j_decompress_ptr) {};
        resync_to_restart = jpeg_resync_to_restart;
        // The whole file is the first buffer, so the library calls this only once the bytes have
        // run out. It then gets an end mark, which lets it finish with warnings instead of waiting
        // for data. The array is static because the library reads it after the return.
        fill_input_buffer = [](j_decompress_ptr jpeg) -> boolean {
            static const JOCTET end[] = {0xFF, JPEG_EOI};
            static_cast<TSource*>(jpeg->src)->ended = true;
            jpeg->src->next_input_byte = end;
            jpeg->src->bytes_in_buffer = sizeof end;
            return TRUE;
        };
        skip_input_data = [](j_decompress_ptr jpeg, long count) {
            if (count <= 0)
                return;
            // A skip beyond the data drops what is left and goes on at the artificial end mark.
            if (std::size_t(count) > jpeg->src->bytes_in_buffer) {
                jpeg->src->fill_input_buffer(jpeg);
                return;
            }
            jpeg->src->next_input_byte += count;
            jpeg->src->bytes_in_buffer -= count;
        };
    }
};

// Must not be copied or moved, since `jpeg` points to the `errors` and `source` of the same
// object.
struct TReader
{
    TErrors errors;
    TSource source;
    jpeg_decompress_struct jpeg{};
    bool opened;

    explicit TReader(QByteArrayView file) : source(file)
    {
        jpeg.err = &errors;
        opened = errors.Guard([this] {
            // Creation clears the struct apart from `err`, so the source is set after it. Markers
            // are kept only if asked for before the header is read.
            jpeg_create_decompress(&jpeg);
            jpeg.src = &source;
            jpeg_save_markers(&jpeg, JPEG_APP0 + 1, 0xFFFF);
        });
    }
    ~TReader() { jpeg_destroy_decompress(&jpeg); }

    // The data ran out inside the picture.
    bool CutShort() const { return source.ended && jpeg.err->num_warnings > 0; }
};

struct TWriter
{
    TErrors errors;
    jpeg_compress_struct jpeg{};
    // Starts as null, so jpeg_mem_dest allocates the block itself with malloc; hence std::free in
    // the destructor.
    unsigned char* bytes = nullptr;
    unsigned long size = 0;

    TWriter() { jpeg.err = &errors; }
    ~TWriter()
    {
        // Has to precede jpeg_destroy_compress, which frees `dest` too. `dest` is still null if
        // creation failed.
        if (jpeg.dest) // after a failure only this makes `bytes` point to the newest block
            jpeg.dest->term_destination(&jpeg);
        jpeg_destroy_compress(&jpeg);
        std::free(bytes);
    }
};

int DotsPerInch(const jpeg_decompress_struct& jpeg)
{
    // Unit 2 means dots per centimetre: 118 gives 299.72, rounded to 300.
    if (jpeg.density_unit == 2)
        return Round(jpeg.X_density * 2.54);
    // Without a unit, small numbers are the ratio of a pixel's sides, large ones likely dots per inch.
    return jpeg.density_unit == 1 || jpeg.X_density > 10 ? jpeg.X_density : 0;
}
}

std::optional<TJpeg> ReadJpeg(QByteArrayView file)
{
    if (!file.startsWith("\xFF\xD8"))
        return {};
    TReader reader(file);
    jpeg_decompress_struct& jpeg = reader.jpeg;
    if (!reader.opened || !reader.errors.Guard([&] { jpeg_read_header(&jpeg, TRUE); }))
        return {};
    // Every block of 64 pixels takes a bit at least.
    if (qint64(jpeg.image_width) * jpeg.image_height / 1024 > file.size())
        return {};

    TJpeg picture{.Bitmap = TBitmap::Raw(jpeg.image_width, jpeg.image_height), .Dpi = DotsPerInch(jpeg)};
    // The same marker also carries other data, such as XMP, hence the test for "Exif". The first
    // match is copied, as the list goes away with the reader.
    for (const auto* marker = jpeg.marker_list; marker; marker = marker->next) {
        const QByteArray data(reinterpret_cast<const char*>(marker->data), marker->data_length);
        if (data.startsWith("Exif") && picture.App1.isEmpty())
            picture.App1 = data;
    }
    if (jpeg_has_multiple_scans(&jpeg)) // the library keeps all of a progressive picture in two bytes a value
        RequireFree(2.0 * jpeg.num_components * jpeg.image_width * jpeg.image_height);
    const bool inks = jpeg.num_components == 4;
    // Empty unless there are four components, in which case the mixing loop below does not run at
    // all.
    std::vector<uint8_t> inkrow(inks ? 4 * std::size_t(jpeg.image_width) : 0);
    const bool read = reader.errors.Guard([&] {
        // The output format has to be chosen after the header is read and before decompression
        // starts.
        jpeg.out_color_space = inks ? JCS_CMYK : JCS_EXT_BGR;
        jpeg_start_decompress(&jpeg);
        while (jpeg.output_scanline < jpeg.output_height) {
            // Fetched before the read, which advances output_scanline.
            TPixel* const pixels = picture.Bitmap.Pixels(jpeg.output_scanline);
            JSAMPROW row = inks ? inkrow.data() : reinterpret_cast<JSAMPROW>(pixels);
            jpeg_read_scanlines(&jpeg, &row, 1);
            for (std::size_t x = 0; x < inkrow.size() / 4; ++x) {
                // Files with this marker store the inks inverted.
                const auto light = [&](int i) {
                    return jpeg.saw_Adobe_marker ? row[4 * x + i] : 255 - row[4 * x + i];
                };
                // Each ink's light is dimmed by that of black: 200 and 128 give 200 * 128 / 255 =
                // 100. Pixels store blue first, so yellow, at index 2, comes first.
                const auto mixed = [&](int i) { return uint8_t(light(i) * light(3) / 255); };
                pixels[x] = {mixed(2), mixed(1), mixed(0)};
            }
        }
    });
    // Damage inside a file that has all its bytes only raises warnings, and the picture is still
    // returned.
    if (!read || reader.CutShort())
        return {};
    return picture;
}

QByteArray WriteJpeg(const TBitmap& bitmap, const TJpegOptions& options)
{
    if (bitmap.Empty() || bitmap.Width() > JPEG_MAX_DIMENSION || bitmap.Height() > JPEG_MAX_DIMENSION)
        return {};
    TBitmap converted;
    if (bitmap.Bits() < 24) {
        converted = bitmap;
        converted.SetBits(24);
    }
    const TBitmap& source = bitmap.Bits() < 24 ? converted : bitmap;
    TWriter writer;
    jpeg_compress_struct& jpeg = writer.jpeg;
    const bool written = writer.errors.Guard([&] {
        jpeg_create_compress(&jpeg);
        jpeg_mem_dest(&jpeg, &writer.bytes, &writer.size);
        jpeg.image_width = source.Width();
        jpeg.image_height = source.Height();
        jpeg.input_components = source.Bits() / 8;
        // The fourth byte of 32-bit pixels is skipped, so an alpha has no effect on the file.
        jpeg.in_color_space = source.Bits() == 24 ? JCS_EXT_BGR : JCS_EXT_BGRX;
        // Depends on in_color_space and resets the other settings, so quality, sampling and
        // density come after it.
        jpeg_set_defaults(&jpeg);
        jpeg_set_quality(&jpeg, Clamp(options.Quality, 1, 100), TRUE);
        // The colour channels already have the factor 1; lowering the brightness channel to 1 as
        // well gives all of them full resolution.
        if (!options.Subsampling)
            jpeg.comp_info[0].h_samp_factor = jpeg.comp_info[0].v_samp_factor = 1;
        jpeg.density_unit = 1;
        jpeg.X_density = jpeg.Y_density = uint16_t(Clamp(options.Dpi, 1, 65535));
        jpeg_start_compress(&jpeg, TRUE);
        // A segment's length is 16 bits and counts its own two bytes, which leaves 65533. The
        // marker has to go between the start and the first row.
        if (!options.App1.isEmpty() && options.App1.size() <= 65533)
            jpeg_write_marker(&jpeg, JPEG_APP0 + 1, reinterpret_cast<const JOCTET*>(options.App1.constData()),
                              unsigned(options.App1.size()));
        while (jpeg.next_scanline < jpeg.image_height) {
            JSAMPROW row = const_cast<JSAMPROW>(source.Row(jpeg.next_scanline));
            jpeg_write_scanlines(&jpeg, &row, 1);
        }
        jpeg_finish_compress(&jpeg);
    });
    // Size, quality and density were brought into range above, so a failure here is reported as
    // lack of memory.
    if (!written)
        throw std::bad_alloc();
    return QByteArray(reinterpret_cast<const char*>(writer.bytes), qsizetype(writer.size));
}
