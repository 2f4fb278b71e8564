/*
 * Decodes common video files through the FFmpeg libraries, hands out single frames as BGR pixels
 * and measures sound streams. Opening a file decodes its first two frames and gathers the facts. A
 * request then goes through MoveTo, which seeks or decodes on until `current` is the frame to
 * show, and through Converted, which writes it into the one `picture` buffer that callers get a
 * pointer into. Time stamps need not begin at zero, so requested times are counted from `start`.
 */
#include "video/module.h"

#include "platform/colors.h"
#include "platform/numbers.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/display.h>
#include <libswscale/swscale.h>
}

#include <algorithm>
#include <climits>
#include <memory>
#include <string>

namespace
{
constexpr AVRational Milliseconds{1, 1000};
constexpr int DecodeAhead = 2000; // up to this many milliseconds, decoding on is faster than a seek

// The FFmpeg functions that take the address of a pointer also set it to null; here that is just
// the parameter's copy.
struct TFree
{
    void operator()(AVFormatContext* input) const { avformat_close_input(&input); }
    void operator()(AVCodecContext* decoder) const { avcodec_free_context(&decoder); }
    void operator()(AVPacket* packet) const { av_packet_free(&packet); }
    void operator()(AVFrame* frame) const { av_frame_free(&frame); }
    void operator()(SwsContext* scaler) const { sws_freeContext(scaler); }
};
template <class T> using TOwned = std::unique_ptr<T, TFree>;

TOwned<AVFormatContext> OpenInput(const std::string& path)
{
    av_log_set_level(AV_LOG_QUIET);
    // Without these limits, a playlist under a video's name would open other files and addresses.
    AVDictionary* options = nullptr;
    av_dict_set(&options, "protocol_whitelist", "file", 0);
    av_dict_set(&options, "format_whitelist", "mov,avi,matroska,flv,mpeg,mpegts,mpegvideo,asf,rm,mp3,wav", 0);
    AVFormatContext* opened = nullptr;
    // On failure this frees the context and leaves `opened` null, which the check below covers.
    // The "file:" prefix keeps a colon in the path from being taken for the end of a protocol
    // name.
    avformat_open_input(&opened, ("file:" + path).c_str(), nullptr, &options);
    av_dict_free(&options);
    TOwned<AVFormatContext> input(opened);
    if (input && avformat_find_stream_info(opened, nullptr) < 0)
        input.reset();
    return input;
}

// Null at the end of the file.
TOwned<AVPacket> NextPacket(AVFormatContext& input, int stream)
{
    TOwned<AVPacket> packet(av_packet_alloc());
    // Packets of other streams are released before the next read; the wanted one leaves the loop
    // with its data. A read error ends the search just as the end of the file does.
    for (; packet && av_read_frame(&input, packet.get()) >= 0; av_packet_unref(packet.get()))
        if (packet->stream_index == stream)
            return packet;
    return nullptr;
}

// 180000 ticks of 1/90000 second give 2000. Negative times become 0 and huge ones INT_MAX.
int InMilliseconds(int64_t ticks, AVRational unit)
{
    return int(std::clamp<int64_t>(av_rescale_q(ticks, unit, Milliseconds), 0, INT_MAX));
}

// The length of the main stream of a kind; 0 without one.
int LengthOf(AVFormatContext& input, AVMediaType kind, const std::string& path)
{
    const int index = av_find_best_stream(&input, kind, -1, -1, nullptr, 0);
    if (index < 0)
        return 0;
    const AVStream& stream = *input.streams[index];
    if (input.duration_estimation_method != AVFMT_DURATION_FROM_BITRATE) {
        // The stream's own length comes first, as the container's may be that of a longer stream
        // beside it.
        if (stream.duration > 0)
            return InMilliseconds(stream.duration, stream.time_base);
        if (input.duration > 0)
            return InMilliseconds(input.duration, AVRational{1, AV_TIME_BASE});
    }
    // A guess from the bit rate can be minutes off.
    int64_t ticks = 0;
    // Counting in a second context leaves the read position of `input` alone. 100 packets of 3600
    // ticks at 1/90000 second add up to 4000 milliseconds.
    if (const auto again = OpenInput(path))
        while (const auto packet = NextPacket(*again, index))
            ticks += std::clamp<int64_t>(packet->duration, 0, INT_MAX);
    return InMilliseconds(ticks, stream.time_base);
}

int RotationOf(const AVStream& stream)
{
    std::size_t size = 0;
#if LIBAVFORMAT_VERSION_MAJOR < 61
    const uint8_t* const matrix = av_stream_get_side_data(&stream, AV_PKT_DATA_DISPLAYMATRIX, &size);
#else
    const AVCodecParameters& codec = *stream.codecpar;
    const AVPacketSideData* const data =
        av_packet_side_data_get(codec.coded_side_data, codec.nb_coded_side_data, AV_PKT_DATA_DISPLAYMATRIX);
    const uint8_t* const matrix = data ? data->data : nullptr;
    size = data ? data->size : 0;
#endif
    // The library reports the angle counterclockwise, hence the minus sign. Without a matrix of
    // nine numbers, the picture counts as upright.
    return size < 9 * sizeof(int32_t)
               ? 0
               : Round(-av_display_rotation_get(reinterpret_cast<const int32_t*>(matrix)));
}

// Mirrors each row, then swaps rows from the outside in. In a picture of odd height, the middle
// row is mirrored but stays in place. Rows are found through linesize because they can be padded.
void TurnHalf(AVFrame& picture)
{
    const auto row = [&](int y) {
        return reinterpret_cast<TPixel*>(picture.data[0] + std::ptrdiff_t(y) * picture.linesize[0]);
    };
    for (int y = 0; y < picture.height; ++y)
        std::reverse(row(y), row(y) + picture.width);
    for (int y = 0; y < picture.height / 2; ++y)
        std::swap_ranges(row(y), row(y) + picture.width, row(picture.height - 1 - y));
}

// Holds two decoded frames: `current` shows until `next` starts. Their pts count in the stream's ticks.
class TDecodedFile : public TVideoFile
{
public:
    explicit TDecodedFile(const char* path) : path(path) {}

    // Leaves the decoder on the first frame, or further on if the length had to be checked at the
    // end of the file; MoveTo copes with either.
    bool Open()
    {
        input = OpenInput(path);
        const AVCodec* codec = nullptr;
        index = input ? av_find_best_stream(input.get(), AVMEDIA_TYPE_VIDEO, -1, -1, &codec, 0) : -1;
        if (index < 0)
            return false;
        AVStream* const stream = input->streams[index];
        decoder.reset(avcodec_alloc_context3(codec));
        if (!decoder || avcodec_parameters_to_context(decoder.get(), stream->codecpar) < 0)
            return false;
        decoder->thread_count = 0; // one for each core
        decoder->pkt_timebase = tick = stream->time_base;
        if (avcodec_open2(decoder.get(), codec, nullptr) < 0)
            return false;
        rate = av_guess_frame_rate(input.get(), stream, nullptr);
        // Frame numbers and FrameTicks divide by the rate, so an unknown one must not stay zero.
        if (rate.num <= 0 || rate.den <= 0)
            rate = {25, 1};
        Restart();
        if (!current)
            return false;
        // The first frame that could be decoded defines time zero for all later requests.
        start = current->pts;
        facts.Rotate = RotationOf(*stream);
        if (const auto aspect = av_guess_sample_aspect_ratio(input.get(), stream, current.get());
            aspect.num > 0) {
            facts.AspectX = aspect.num;
            facts.AspectY = aspect.den;
        }

        facts.TimeLength = LengthOf(*input, AVMEDIA_TYPE_VIDEO, path);
        if (input->duration_estimation_method == AVFMT_DURATION_FROM_PTS)
            AddLastFrames(); // it may open the input anew: the old streams are gone
        facts.AudioTimeLength = LengthOf(*input, AVMEDIA_TYPE_AUDIO, path);
        facts.FrameCount = Round(facts.TimeLength / 1000.0 * av_q2d(rate));
        return true;
    }

    TVideoFacts Facts() const override { return facts; }
    void MpgSetLoop(bool CanNotLoop) override { hold = CanNotLoop; }

    std::optional<TVideoPicture> GetFrameByTime(int time, int& FrameID) override
    {
        if (!MoveTo(time))
            return {};
        // At a varying frame rate, two frames can have the same number.
        const int number = int(av_rescale_q(current->pts - start, tick, av_inv_q(rate)));
        // Comparing the time stamp as well lets a different frame through when its number is the
        // same.
        if (number == FrameID && current->pts == delivered)
            return {};
        FrameID = number;
        return Converted();
    }

    // At 25 frames a second, ID 10 asks for 420 milliseconds, halfway between 400 and 440.
    std::optional<TVideoPicture> GetFrameID(int ID) override
    {
        // The middle of the frame: files round the time of its start either way.
        return MoveTo(Trunc((ID + 0.5) * 1000 / av_q2d(rate))) ? Converted() : std::nullopt;
    }

private:
    // Kept because measuring and seeking may have to open the file again.
    const std::string path;
    TOwned<AVFormatContext> input;
    TOwned<AVCodecContext> decoder;
    TOwned<SwsContext> scaler;
    TOwned<AVFrame> current, next, picture;
    int index = -1;
    AVRational tick{}, rate{};
    // `delivered` is the time stamp of the frame converted last, in ticks like `start`.
    int64_t start = 0, delivered = AV_NOPTS_VALUE;
    bool hold = false, waitsForKey = true;
    TVideoFacts facts;

    // Rounding down keeps the target from passing the requested time and so from reaching a frame
    // that starts later.
    int64_t Ticks(int64_t time) const { return av_rescale_q_rnd(time, Milliseconds, tick, AV_ROUND_DOWN); }
    int64_t FrameTicks() const { return av_rescale_q(1, av_inv_q(rate), tick); }

    // In an MPEG program stream, a frame without a place of its own has no time stamp either, and after a
    // seek the library guesses it wrongly.
    bool CanStartAt(const AVPacket& packet) const
    {
        return packet.flags & AV_PKT_FLAG_KEY &&
               (packet.pos >= 0 || input->iformat->name != std::string("mpeg"));
    }

    // Null at the end. Damaged packets are passed over.
    TOwned<AVFrame> Decode()
    {
        TOwned<AVFrame> frame(av_frame_alloc());
        // Asks for a frame before feeding another packet, since one packet can give none or
        // several.
        for (bool ended = false; frame;) {
            const int state = avcodec_receive_frame(decoder.get(), frame.get());
            if (state >= 0) {
                frame->pts = frame->best_effort_timestamp;
                // A missing time stamp is guessed as one frame after `current`. Right after a
                // restart there is no `current`, so the stamp stays missing and Restart passes the
                // frame over.
                if (frame->pts == AV_NOPTS_VALUE && current)
                    frame->pts = current->pts + FrameTicks();
                return frame;
            }
            if (state == AVERROR_EOF || ended)
                break;
            const auto packet = NextPacket(*input, index);
            ended = !packet;
            // The null packet at the end also stops the waiting. It is then sent on purpose: it
            // makes the decoder give out the frames it still holds, after which AVERROR_EOF ends
            // the loop.
            waitsForKey = waitsForKey && packet && !CanStartAt(*packet);
            if (!waitsForKey)
                avcodec_send_packet(decoder.get(), packet.get());
        }
        return nullptr;
    }

    // Decodes from the next key frame on.
    void Restart()
    {
        // Besides dropping old pictures, the flush lets a decoder that has reached the end accept
        // packets again.
        avcodec_flush_buffers(decoder.get());
        waitsForKey = true;
        // Must be empty before decoding, or Decode would guess time stamps from the place that was
        // left.
        current.reset();
        TOwned<AVFrame> first;
        do // B frames before the key frame refer to pictures that were not decoded.
            first = Decode();
        while (first && (first->pict_type == AV_PICTURE_TYPE_B || first->pts == AV_NOPTS_VALUE));
        current = std::move(first);
        // Comes after `current` is set, so that a missing time stamp can be counted on from it.
        next = Decode();
    }

    // Makes `current` a frame at or before the target. Without an index, the library seeks too far.
    void Seek(int64_t target)
    {
        // Steps back by 0, 1, 2, 4, 8 seconds and so on until the decoded frame is early enough.
        // For a target of 10 seconds, that tries 10, 9, 8, 6 and 2, then once a point before the
        // start.
        for (int64_t earlier = 0;; earlier = std::max<int64_t>(1000, 2 * earlier)) {
            const int64_t point = target - Ticks(earlier);
            if (av_seek_frame(input.get(), index, point, AVSEEK_FLAG_BACKWARD) >= 0) {
                Restart();
                if (current && current->pts <= target)
                    return;
            }
            if (point < start)
                break;
        }
        // The last resort is to read from the beginning of a newly opened file; MoveTo then
        // decodes up to the target. The decoder is kept, and the stream must still exist under the
        // same index.
        if (auto again = OpenInput(path); again && index < int(again->nb_streams)) {
            input = std::move(again);
            Restart();
        }
    }

    // Call only while `next` exists: at the end of the file, it would leave `current` empty and
    // lose the last frame.
    void Advance()
    {
        current = std::move(next);
        next = Decode();
    }

    // MPEG files tell their length by their last time stamp, but not every frame has one.
    void AddLastFrames()
    {
        Seek(start + Ticks(facts.TimeLength));
        // The limit bounds the work if the seek lands far from the end: 300 frames are 12 seconds
        // at 25 a second.
        for (int left = 300; next && left > 0; --left)
            Advance();
        if (current)
            facts.TimeLength =
                std::max(facts.TimeLength, InMilliseconds(current->pts + FrameTicks() - start, tick));
    }

    bool MoveTo(int time)
    {
        // With a length of 10000, a request for 12500 shows 2500, or 10000 when `hold` is set. A
        // length of 0 is unknown and limits nothing.
        if (time > facts.TimeLength && facts.TimeLength > 0)
            time = hold ? facts.TimeLength : time % facts.TimeLength;
        const int64_t target = start + Ticks(std::max(time, 0));
        // Going back always takes a seek, going forward only beyond DecodeAhead. Without a `next`,
        // `current` is the last frame and already right for later times.
        if (!current || target < current->pts || (next && target > next->pts + Ticks(DecodeAhead)))
            Seek(target);
        while (next && next->pts <= target)
            Advance();
        return current != nullptr;
    }

    std::optional<TVideoPicture> Converted()
    {
        const int width = current->width, height = current->height;
        // The buffer is used again until the frame size changes, which can happen within a stream.
        if (!picture || picture->width != width || picture->height != height) {
            TOwned<AVFrame> sized(av_frame_alloc());
            if (!sized)
                return {};
            sized->width = width;
            sized->height = height;
            sized->format = AV_PIX_FMT_BGR24;
            if (av_frame_get_buffer(sized.get(), 0) < 0)
                return {};
            picture = std::move(sized);
        }
        // The scaler is released, not lent: the call either returns the same context or frees it
        // and makes another, so the pointer must not keep owning the old one.
        scaler.reset(sws_getCachedContext(scaler.release(), width, height, AVPixelFormat(current->format),
                                          width, height, AV_PIX_FMT_BGR24, SWS_BILINEAR, nullptr, nullptr,
                                          nullptr));
        if (!scaler)
            return {};
        const int* const matrix = sws_getCoefficients(current->colorspace);
        // Without this, the scaler would assume its default colour matrix. The output uses the
        // full range; 1 << 16 is a factor of one for contrast and saturation.
        sws_setColorspaceDetails(scaler.get(), matrix, current->color_range == AVCOL_RANGE_JPEG, matrix, 1, 0,
                                 1 << 16, 1 << 16);
        sws_scale(scaler.get(), current->data, current->linesize, 0, height, picture->data,
                  picture->linesize);
        // Only half turns are made here, as they keep the width and height. Quarter turns are left
        // to the caller, which learns of them from Rotate.
        if (std::abs(facts.Rotate) == 180)
            TurnHalf(*picture);
        delivered = current->pts;
        return TVideoPicture{picture->data[0], width, height, picture->linesize[0]};
    }
};
}

TVideoFile* AddVideoFile(const char* path)
{
    auto file = std::make_unique<TDecodedFile>(path);
    // When opening fails, the unique_ptr destroys the half-opened file; on success, the caller
    // takes it over.
    return file->Open() ? file.release() : nullptr;
}

int GetMusicLength(const char* path)
{
    const auto input = OpenInput(path);
    return input ? LengthOf(*input, AVMEDIA_TYPE_AUDIO, path) : 0;
}
