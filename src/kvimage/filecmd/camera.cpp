/*
 * Takes pictures from a V4L2 camera and hands each shot on as a bitmap. N420Click looks for the
 * first device that starts and gives ShowCamera a function that reads its frames. The window calls
 * this function from a timer, decodes each frame with PictureOf and keeps the latest for the
 * shutter. Device and function must outlive the window, which holds only a reference.
 */
#include "filecmd/camera.h"

#include "codecs/jpeg.h"
#include "filecmd/documents.h"
#include "platform/bitmap_handle.h"
#include "platform/files.h"
#include "platform/numbers.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/dialog.h"

#include <QTimer>

#include <span>

#include <fcntl.h>
#include <linux/videodev2.h>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <unistd.h>

namespace kvimage
{
namespace
{
// A V4L2 device that streams into buffers which it shares with us.
class TVideoDevice
{
public:
    // Without O_NONBLOCK, Read would hold up the user interface until a frame arrives. If opening
    // fails, `device` is -1, each ioctl fails and Start returns false.
    explicit TVideoDevice(const QString& path)
        : device(open(QFile::encodeName(path), O_RDWR | O_NONBLOCK | O_CLOEXEC))
    {
    }
    ~TVideoDevice()
    {
        // Also clears up after a start that failed halfway, as `buffers` holds just those that
        // were mapped.
        for (const std::span<char> buffer : buffers)
            munmap(buffer.data(), buffer.size());
        if (device >= 0)
            close(device); // ends the stream
    }
    Q_DISABLE_COPY_MOVE(TVideoDevice)

    // False for a device that is no camera, is in use or has neither format.
    bool Start()
    {
        // A copy, because the request needs the address of an int and `Type` is constant.
        int type = Type;
        // The order matters: the format determines the size of the buffers, and these must be
        // queued before the stream starts.
        return (SetFormat(V4L2_PIX_FMT_MJPEG) || SetFormat(V4L2_PIX_FMT_YUYV)) && QueueBuffers() &&
               Ask(VIDIOC_STREAMON, type);
    }

    std::optional<TCameraFrame> Read()
    {
        v4l2_buffer buffer = Buffer(0);
        // EAGAIN means that no frame is ready yet and EINTR that a signal came between; both are
        // tried again at the next tick. Other errors end the stream for good.
        if (!Ask(VIDIOC_DQBUF, buffer)) {
            if (errno == EAGAIN || errno == EINTR)
                return {};
            throw std::runtime_error("the camera is gone");
        }
        const std::span<char> memory = buffers.at(buffer.index);
        // The bytes are copied before VIDIOC_QBUF gives the buffer back, since the driver may then
        // overwrite it. A compressed frame fills only part of its buffer, so `bytesused` sets the
        // length, but never beyond the mapped memory.
        TCameraFrame frame{
            QByteArray(memory.data(), qsizetype(std::min<std::size_t>(buffer.bytesused, memory.size()))),
            format.pixelformat == V4L2_PIX_FMT_MJPEG, int(format.width), int(format.height),
            int(format.bytesperline)};
        Ask(VIDIOC_QBUF, buffer);
        return frame;
    }

private:
    static constexpr v4l2_buf_type Type = V4L2_BUF_TYPE_VIDEO_CAPTURE;

    bool Ask(unsigned long request, auto& data) const { return ioctl(device, request, &data) == 0; }

    static v4l2_buffer Buffer(unsigned index)
    {
        v4l2_buffer buffer{};
        buffer.index = index;
        buffer.type = Type;
        buffer.memory = V4L2_MEMORY_MMAP;
        return buffer;
    }

    // The driver takes the nearest size that it has.
    bool SetFormat(uint32_t pixels)
    {
        v4l2_format wanted{};
        wanted.type = Type;
        wanted.fmt.pix.width = 1920;
        wanted.fmt.pix.height = 1080;
        wanted.fmt.pix.pixelformat = pixels;
        // The driver writes what it really chose into `wanted`. It may succeed with another pixel
        // format, hence the comparison.
        const bool taken = Ask(VIDIOC_S_FMT, wanted);
        format = wanted.fmt.pix;
        return taken && format.pixelformat == pixels;
    }

    bool QueueBuffers()
    {
        v4l2_requestbuffers request{};
        request.count = 3;
        request.type = Type;
        request.memory = V4L2_MEMORY_MMAP;
        if (!Ask(VIDIOC_REQBUFS, request))
            return false;
        // The driver may grant another number than the three asked for and writes it back to
        // `count`.
        for (unsigned i = 0; i < request.count; ++i) {
            v4l2_buffer buffer = Buffer(i);
            if (!Ask(VIDIOC_QUERYBUF, buffer))
                return false;
            void* const memory =
                mmap(nullptr, buffer.length, PROT_READ | PROT_WRITE, MAP_SHARED, device, buffer.m.offset);
            if (memory == MAP_FAILED)
                return false;
            // Noted before the next request can fail, so that the destructor unmaps it.
            buffers.emplace_back(static_cast<char*>(memory), buffer.length);
            if (!Ask(VIDIOC_QBUF, buffer))
                return false;
        }
        return true;
    }

    const int device;
    v4l2_pix_format format{};
    std::vector<std::span<char>> buffers;
};

// Empty for a damaged frame.
TBitmap PictureOf(const TCameraFrame& frame)
{
    // A JPEG that cannot be read becomes an empty bitmap.
    if (frame.Jpeg)
        return ReadJpeg(frame.Bytes).value_or(TJpeg()).Bitmap;
    // Two pixels share four bytes, and an odd width needs a whole pair at its end: 5 pixels take 3
    // * 4 = 12 bytes. Short rows or missing bytes would make the loop read past the frame.
    if (frame.Stride < (frame.Width + 1) / 2 * 4 ||
        frame.Bytes.size() < qsizetype(frame.Stride) * frame.Height)
        return {};
    TBitmap picture = TBitmap::Raw(frame.Width, frame.Height);
    for (int y = 0; y < frame.Height; ++y) {
        const auto* const row =
            reinterpret_cast<const uint8_t*>(frame.Bytes.data()) + qsizetype(y) * frame.Stride;
        for (int x = 0; x < frame.Width; ++x) {
            // BT.601 with brightness from 16 to 235, in 256ths.
            const int light = 298 * (row[2 * x] - 16) + 128, u = row[x / 2 * 4 + 1] - 128,
                      v = row[x / 2 * 4 + 3] - 128;
            picture.Pixels(y)[x] = {Clamp255((light + 516 * u) >> 8),
                                    Clamp255((light - 100 * u - 208 * v) >> 8),
                                    Clamp255((light + 409 * v) >> 8)};
        }
    }
    return picture;
}

// The live picture of a camera and its shutter.
class TCameraWindow : public TDialog
{
public:
    TCameraWindow(QWidget* parent, const TCamera& camera)
        : TDialog(parent, "捕获摄像头等设备拍摄的图像"), camera(camera)
    {
        setObjectName("TCameraWindow");
        Image1 = Text(this, "Image1", "正在打开摄像头...");
        Image1->setFixedSize(480, 360);
        Image1->setAlignment(Qt::AlignCenter);
        Image1->setStyleSheet("background: black; color: white");
        Body->addWidget(Image1);
        Ok->setText("拍摄");
        // There is nothing to take until ShowFrame has a first picture.
        Ok->setEnabled(false);
        Cancel->setText("关闭");
        connect(&timer, &QTimer::timeout, this, &TCameraWindow::ShowFrame);
        timer.start(20);
    }

    // Does not call the inherited method, so the window stays open for more shots.
    void accept() override
    {
        const TBitmap shot = latest; // frames go on arriving while a message is shown
        CaptureBitmapProc(TBitmapHandle(shot).Number);
    }

private:
    void ShowFrame()
    try {
        const std::optional<TCameraFrame> frame = camera();
        TBitmap picture = frame ? PictureOf(*frame) : TBitmap();
        // No new frame, or a damaged one: the last good picture stays on show and can still be
        // taken.
        if (picture.Empty())
            return;
        latest = std::move(picture);
        Image1->setPixmap(QPixmap::fromImage(latest.View().scaled(Image1->size(), Qt::KeepAspectRatio)));
        // Only the first picture moves the focus; later ones must not take it from another button.
        if (!Ok->isEnabled()) {
            Ok->setEnabled(true);
            Ok->setFocus();
        }
    } catch (const std::runtime_error&) {
        // The camera will not come back, so asking it again would only throw at each tick.
        timer.stop();
        Ok->setEnabled(false);
        Image1->setText("摄像头已断开。");
    }

    const TCamera& camera;
    TBitmap latest;
    QLabel* Image1;
    QTimer timer;
};

// File > Capture from a camera
void N420Click(TForm1& main)
{
    // Device nodes are not ordinary files and are listed only with QDir::System. A device that
    // does not start is closed before the next is tried; the one that does stays open until
    // ShowCamera returns.
    for (const QString& name : GetFileList("/dev/video*", QDir::System))
        if (TVideoDevice device("/dev/" + name); device.Start())
            return ShowCamera(main, [&device] { return device.Read(); });
    ShowError(&main, "调入视频捕获插件失败！");
}

const TCommands commands{{"N420Click", N420Click}};
}

void ShowCamera(TForm1& main, const TCamera& camera)
{
    TCameraWindow window(&main, camera);
    ShowDialog(window);
}
}
