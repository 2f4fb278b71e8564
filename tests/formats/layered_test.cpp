#include "facts.h"
#include "formats/layered_files.h"
#include "formats/selection_file.h"
#include "support/golden.h"

#include <gmock/gmock.h>

#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>

#include <csignal>
#include <sys/resource.h>

using namespace testing;

namespace
{
const QString Samples = TEST_DATA "formats/";

QByteArray Content(const QString& path)
{
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << path.toStdString();
    return file.readAll();
}

void Write(const QString& path, const QByteArray& bytes)
{
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
}

template <class T> T NumberAt(const QByteArray& bytes, qsizetype at)
{
    T value;
    std::memcpy(&value, bytes.data() + at, sizeof value);
    return value;
}

// Loads a sample and tells all that the document then holds; what fails must change nothing.
TOperation Loading(bool (*load)(TqzImageVcl&, const QString&), int first = 0)
{
    return [=](TScene& scene) {
        const TFacts before = FactsOf(scene.img);
        scene.img.OnCallMessageBox = [&](const QString& text, int) { scene.Answer("message", text); };
        const bool done = load(scene.img, Samples + scene.Text(0));
        if (!done)
            EXPECT_EQ(Difference(before, FactsOf(scene.img)), "");
        const TFacts facts = FactsOf(scene.img, first);
        for (auto fact = facts.begin(); fact != facts.end(); ++fact)
            scene.Answer(fact.key(), fact.value());
        return done;
    };
}

struct Layered : Test
{
    QTemporaryDir folder;
    QString Path(const char* name) const { return folder.filePath(name); }
};
}

TEST(Formats, ReadsFilesOfEveryVersion)
{
    CheckTable("formats.tsv",
               {{"LoadkvlFile", Loading(LoadkvlFile)},
                {"LoadqzlFile1", Loading(LoadqzlFile1)},
                {"AddLayerFromqzlFile", Loading(AddLayerFromqzlFile, 1)},
                {"LoadSaveSelrgn", [](TScene& scene) {
                     const TFacts before = FactsOf(scene.img);
                     const bool done = LoadSaveSelrgn(scene.img, Samples + scene.Text(0));
                     if (!done)
                         EXPECT_EQ(Difference(before, FactsOf(scene.img)), "");
                     QByteArray saved;
                     SaveSelRgnToStream(scene.img, saved);
                     scene.Answer("saved", QString("%1:").arg(saved.size()) + CrcText(saved.data(), saved.size()));
                     return done;
                 }}},
               21);
}

TEST_F(Layered, SavedDocumentsComeBack)
{
    const auto img = FullDocument();
    const TFacts saved = FactsOf(*img);
    for (const auto save : {SaveTokvlFileWithZlib, SaveTokvlFile}) {
        ASSERT_TRUE(save(*img, Path("a.kvl"), "", "", "", ""));
        EXPECT_EQ(Difference(saved, FactsOf(*img)), "");
        TqzImageVcl read;
        ASSERT_TRUE(LoadkvlFile(read, Path("a.kvl")));
        TFacts found = FactsOf(read);
        // The lengths of the streams stand in the records.
        for (const char* settings : {"nProjectionset", "nInnerProjectionSet", "nOutLightSet", "nInnerLightSet",
                                     "nInnerBevelSet", "nDrawFrameSet", "nDesignAddSet"})
            found[QString("L1.") + settings] = saved[QString("L1.") + settings];
        EXPECT_EQ(Difference(saved, found), "");
        EXPECT_EQ(read.Layers[1].nInnerBevelSet.nDarkColor, 0x405060);
    }
}
