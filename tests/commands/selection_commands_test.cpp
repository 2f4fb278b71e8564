#include "docwindow/document_window.h"
#include "shell/main_window.h"
#include "ui/message.h"

#include <QAction>
#include <gmock/gmock.h>

using namespace kvimage;

namespace
{
class SelectionCommands : public testing::Test
{
protected:
    SelectionCommands()
    {
        main.show();
        document = main.NewDocument();
        img = document->qzImg.get();
        img->CreatePicLayers(true, clWhite, 24, 20, 10);
        img->UpdateShowBmp();
        document->show();
        MessageAnswer = [this](const QString& text) {
            said += text;
            return 0;
        };
    }
    ~SelectionCommands() override { MessageAnswer = nullptr; }

    std::vector<int> Column(int x) const
    {
        std::vector<int> values;
        for (int y = 0; y < img->SelRgn.nRgn.Height(); ++y)
            values.push_back(img->SelRgn.nRgn.Row(y)[x]);
        return values;
    }

    TForm1 main;
    TForm2* document;
    TqzImageVcl* img;
    QString said;
};
}

TEST_F(SelectionCommands, DropInvertAndBringBack)
{
    main.RunItem("A3Click");
    EXPECT_TRUE(img->SelRgn.nSeled);
    EXPECT_EQ(img->SelRgn.nRgnPts.size(), 4u);
    img->SelRgn.nRgn.Row(0)[0] = 55;
    main.RunItem("N113Click");
    EXPECT_FALSE(img->SelRgn.nSeled);
    EXPECT_FALSE(main.Item("N113Click")->isEnabled());
    main.RunItem("N337");
    EXPECT_TRUE(img->SelRgn.nSeled);
    EXPECT_EQ(img->SelRgn.nType, skPolygon);
    EXPECT_EQ(img->SelRgn.nRgn.Row(0)[0], 55);
    EXPECT_EQ(said, "");
    main.RunItem("N112Click");
    EXPECT_EQ(img->SelRgn.nRgn.Row(0)[0], 200);
    EXPECT_EQ(img->SelRgn.nRgn.Row(0)[1], 0);
}

TEST_F(SelectionCommands, TakeThePlanesOfTheLayer)
{
    TqzLayer& layer = img->Layers[0];
    layer.lx = 3;
    const TPixel colors[] = {{255, 255, 255}, {0, 0, 255}, {0, 255, 0}, {255, 0, 0}, {0, 0, 0}};
    for (int y = 0; y < 5; ++y)
        layer.Data.Pixels(y)[2] = colors[y];
    main.RunItem("N283");
    EXPECT_THAT(Column(2), testing::ElementsAre(255, 76, 149, 29, 0, 255, 255, 255, 255, 255));
    EXPECT_EQ(img->SelRgn.Lx, 3);

    layer.mark8.Row(4)[2] = 0;
    layer.mark8.Row(5)[2] = 100;
    main.RunItem("Alpha6");
    EXPECT_THAT(Column(2), testing::ElementsAre(255, 255, 255, 255, 0, 100, 255, 255, 255, 255));
    main.RunItem("N199");
    EXPECT_THAT(Column(2), testing::ElementsAre(255, 255, 255, 255, 0, 255, 255, 255, 255, 255));
    EXPECT_EQ(said, "");
    layer.mark8.Fill(100);
    main.RunItem("Alpha6");
    EXPECT_TRUE(said.startsWith("提示：任何像素都不大于50%选择"));
}

TEST_F(SelectionCommands, ClearWhatIsSelected)
{
    main.RunItem("A3Click");
    img->SelRgn.nRgn.Row(0)[0] = 128;
    main.RunItem("D2");
    EXPECT_EQ(img->Layers[0].mark8.Row(0)[0], 127);
    EXPECT_EQ(img->Layers[0].mark8.Row(0)[1], 0);
    EXPECT_TRUE(document->docchanged);
}
