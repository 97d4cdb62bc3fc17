// A steel beam whose types only set its height. The other dimensions of its section come from a table.
#include "Pictal/Pick.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Parameters/FamilySizeTableManager.h"
#include "app/house/FrameFamilies.h"
#include "tests/library/Library.h"

#include <fstream>

namespace {

// Height is the one free parameter. The table gives the other three through formulas, all four
// move planes, and the outline of the section lies on those planes. The table has to be imported
// before the formulas that read it are set.
void drawSteelBeam(ADocument* doc, Family* family, const std::string& tablePath) {
    // The stream is a temporary, so the file is written and closed at the end of this statement,
    // before the import reads it.
    std::ofstream(tablePath) << ",Height [length mm],Width [length mm],Web [length mm],Flange [length mm]\n"
                                "200,200,100,5.6,8.5\n"
                                "300,300,150,7.1,10.7\n"
                                "400,400,180,8.6,13.5\n";
    // The manager has to exist before it can be requested for writing.
    FamilySizeTableManager::createFamilySizeTableManager(doc, family->getId());
    FamilySizeTableErrorInfo error;
    EXPECT_TRUE(FamilySizeTableManager::getFamilySizeTableManagerForWrite(doc, family->getId())
                    ->importSizeTable(doc, tablePath.c_str(), &error))
        << error.m_message;

    Drawing drawing(doc);
    constexpr double kHeight = 300, kWidth = 150, kWeb = 7.1, kFlange = 10.7;
    const ElementId height = drawing.addParameter("Height", kHeight * kMm),
                    width = drawing.addParameter("Width", kWidth * kMm), web = drawing.addParameter("Web", kWeb * kMm),
                    flange = drawing.addParameter("Flange", kFlange * kMm);
    // Height selects the row. The lengths in the formulas are for a height without a row. As 5 mm
    // and 8 mm are in no row for web and flange, a failed lookup would show in the volume.
    for (const auto& [param, formula] : {std::pair(width, R"(size_lookup("Sections", "Width", 100 mm, Height))"),
                                         std::pair(web, R"(size_lookup("Sections", "Web", 5 mm, Height))"),
                                         std::pair(flange, R"(size_lookup("Sections", "Flange", 8 mm, Height))")})
        EXPECT_EQ(family->setFormula(param, formula), Err_Success);

    // Planes on both sides of the axis. The parameter is the distance between them.
    const RefPlane* axes[] = {nullptr, drawing.addPlane(1, 0), drawing.addPlane(2, 0)};
    // The width and the web share the middle plane of their axis, so both stay centred on it: as
    // drawn, they are at 75 and 3.55 on either side.
    const auto addPair = [&](int axis, double distance, ElementId param) {
        const RefPlane *low = drawing.addPlane(axis, -distance / 2 * kMm),
                       *high = drawing.addPlane(axis, distance / 2 * kMm);
        // Without equal segments, a new distance could move one plane and leave the other.
        LinearConstraint::create(doc, {Drawing::refTo(low), Drawing::refTo(axes[axis]), Drawing::refTo(high)},
                                 vecGetBasis(axis), {1, 0, 0})
            ->setSegsEqual(true);
        drawing.addDimension(low, high, vecGetBasis(axis))->setSegParamId(drawing.evaluator, 0, param);
        return std::pair(low, high);
    };
    addPair(1, kWidth, width);
    addPair(1, kWeb, web);
    const auto [bottom, top] = addPair(2, kHeight, height);
    for (const double side : {-1.0, 1.0}) {
        // Measured from the outer plane on the same side, so the flanges keep their thickness when
        // the height changes. As drawn, the inner planes are at 150 - 10.7 = 139.3 above and below
        // the axis.
        const RefPlane* inside = drawing.addPlane(2, side * (kHeight / 2 - kFlange) * kMm);
        drawing.addDimension(side < 0 ? bottom : top, inside, {0, 0, 1})->setSegParamId(drawing.evaluator, 0, flange);
    }

    // The corners of the section in y and z. They are on the planes and follow them.
    const double y = kWidth / 2, s = kWeb / 2, z = kHeight / 2, t = z - kFlange;
    // The twelve corners go once around: along the bottom flange, up one side of the web, around
    // the top flange and down the other side.
    drawBeam(doc, {at(-y, -z), at(y, -z), at(y, -t), at(s, -t), at(s, t), at(y, t), at(y, z), at(-y, z), at(-y, t),
                   at(-s, t), at(-s, -t), at(-y, -t)});
    // The name is also the height in millimetres.
    for (const char* name : {"200", "300", "400"})
        EXPECT_EQ(drawing.addType(name, {{height, std::stod(name) * kMm}}), Err_Success);
}

}  // namespace

TEST_F(LibraryTest, ASteelBeamWithATableOfSections) {
    load(save("Steel", OST_StructuralFraming,
              [&](ADocument* doc, Family* family) { drawSteelBeam(doc, family, files.folder + "/Sections.csv"); }));
    Drawing drawing(&building);
    change(&building, [&] { drawing.addLevel(0); });
    // 5 m long. The area of the section is 2 * width * flange + (height - 2 * flange) * web.
    double y = 0;
    // For "200" the area is 2 * 100 * 8.5 + (200 - 17) * 5.6 = 2724.8 square millimetres, and a
    // length of 5000 makes that 13.624 litres.
    for (const Size& size : {Size{"200", {5000, 100, 200}, 13.624},
                             {"300", {5000, 150, 300}, 25.94030},
                             {"400", {5000, 180, 400}, 40.339}}) {
        const Instance* beam = nullptr;
        change(&building, [&] {
            beam = drawing.placeAlong(drawing.findType("Steel", size.type), at(0, y, 3000), at(5000, y, 3000));
        });
        expectSize(beam, size);
        // The next beam is 1 m further on, well clear of the widest section of 180.
        y += 1000;
    }
}
