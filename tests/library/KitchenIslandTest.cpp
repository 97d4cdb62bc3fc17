// A kitchen island with as many cabinets as fit below its worktop. The cabinets are nested components of equal width.
#include "Kernova/Datums/FamilyPredefRef.h"
#include "Pictal/Pick.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "tests/library/Library.h"

namespace {

// 600 wide, 560 deep and 860 high. Its left and back planes are named, so that other families can refer to them.
void drawCabinet(ADocument* doc, Family* family) {
    Drawing drawing(doc);
    const ElementId width = drawing.addParameter("Width", 600 * kMm);
    EXPECT_EQ(family->setInstanceParam(width, true), Err_Success);  // each cabinet can have its own
    RefPlane *left = drawing.addPlane(0, 0), *back = drawing.addPlane(1, 0);
    left->setReferenceName(FamilyPredefRef::Left);
    back->setReferenceName(FamilyPredefRef::Back);
    // The left plane is at the origin. The width sets the distance to the right plane, on which
    // two corners of the sketch lie.
    drawing.addDimension(left, drawing.addPlane(0, 600 * kMm), {1, 0, 0})->setSegParamId(drawing.evaluator, 0, width);
    const SketchPlane* floor = drawing.addSketchPlane(drawing.addPlane(2, 0));
    ExtrusionElem::create(doc, drawing.addSketch(floor, {at(0, -560), at(600, -560), at(600, 0), at(0, 0)}), 0,
                          860 * kMm);
    EXPECT_EQ(drawing.addType("Plain"), Err_Success);
}

// Length and Overhang give the number of cabinets, which gives the width of each, and that width
// is also their spacing. As drawn, (2400 - 100) / 600 = 3.83 makes 3 cabinets of 2300 / 3 =
// 766.67.
void drawIsland(ADocument* doc, Family* family, const AString& cabinetPath) {
    Drawing drawing(doc);
    constexpr double kLength = 2400, kOverhang = 50;
    const ElementId length = drawing.addParameter("Length", kLength * kMm),
                    overhang = drawing.addParameter("Overhang", kOverhang * kMm),
                    count = drawing.addParameter("Cabinets", Owner<ParamDef>(new ParamDefInt), 3),
                    share = drawing.addParameter("Cabinet width", 1);
    // Overhang is left out and stays with the type. The count and the share are calculated from
    // the length, so they differ between islands too.
    for (const ElementId param : {length, count, share})
        EXPECT_EQ(family->setInstanceParam(param, true), Err_Success);  // each island can have its own length
    // Rounding down keeps each cabinet at least 600 wide. The next formula divides by this count,
    // so the length has to leave room for at least one cabinet between the overhangs.
    EXPECT_EQ(family->setFormula(count, "rounddown((Length - 2 * Overhang) / 600 mm)"), Err_Success);
    EXPECT_EQ(family->setFormula(share, "(Length - 2 * Overhang) / Cabinets"), Err_Success);

    const RefPlane *left = drawing.addPlane(0, 0), *right = drawing.addPlane(0, kLength * kMm),
                   *first = drawing.addPlane(0, kOverhang * kMm), *back = drawing.addPlane(1, 0);
    drawing.addDimension(left, right, {1, 0, 0})->setSegParamId(drawing.evaluator, 0, length);
    drawing.addDimension(left, first, {1, 0, 0})->setSegParamId(drawing.evaluator, 0, overhang);
    // The worktop lies on the cabinets, which are 860 high, and its thickness of 40 brings the
    // island to 900.
    const SketchPlane* top = drawing.addSketchPlane(drawing.addPlane(2, 860 * kMm));
    ExtrusionElem::create(
        doc, drawing.addSketch(top, {at(0, -900, 860), at(kLength, -900, 860), at(kLength, 0, 860), at(0, 0, 860)}), 0,
        40 * kMm);

    // The nested family has to be in this document before its type can be found and placed.
    EXPECT_EQ(drawing.load(cabinetPath), Err_Success);
    const ElementType* type = drawing.findType("Cabinet", "Plain");
    auto* cabinet = asKindOf<FamilyInstance>(drawing.place(type, at(kOverhang, 0)));
    const auto lock = [&](const RefPlane* plane, FamilyInstanceReferenceType::Enum side, const XYZ& way) {
        GeomRef ref;
        // The cabinet family named its left and back planes, which is why it can be asked for a
        // reference by side. The constraint takes a GeomRef, so the pick is converted.
        cabinet->convertPickToGeomRef(*cabinet->getReferences(side)[0], &ref);
        LinearConstraint::create(doc, {Drawing::refTo(plane), ref}, way, {0, 0, 1})
            ->setSegLocked(drawing.evaluator, 0, true);
    };
    // The first cabinet follows the overhang, and the row starts from it.
    lock(first, FamilyInstanceReferenceType::Left, {1, 0, 0});
    lock(back, FamilyInstanceReferenceType::Back, {0, 1, 0});
    EXPECT_EQ(PEP::bindProp(cabinet, drawing.findParameter(type, "Width"), share), Err_Success);
    // The spacing of 700 and the count of 3 are just a start, as the parameters bound below drive
    // both. Spacing and cabinet width are the same parameter, so the cabinets stand side by side
    // without gaps.
    BaseArray* row = BaseArray::create(doc, {cabinet->getId()}, Trf::translation(at(700, 0)), 3);
    row->setCountParam(count);
    EXPECT_EQ(PEP::bindProp(row, ARRAY_DISTANCE, share), Err_Success);

    // At the length of 2400, this type has 2400 / 600 = 4 cabinets and the next one (2400 - 600) /
    // 600 = 3.
    EXPECT_EQ(drawing.addType("Flush", {{overhang, 0.0}}), Err_Success);
    EXPECT_EQ(drawing.addType("Overhanging", {{overhang, 300 * kMm}}), Err_Success);
}

}  // namespace

TEST_F(LibraryTest, AnIslandOnAsManyCabinetsAsFit) {
    // Saved first, because drawing the island loads this file.
    const AString cabinet = save("Cabinet", OST_Furniture, drawCabinet);
    load(save("Island", OST_Furniture, [&](ADocument* doc, Family* family) { drawIsland(doc, family, cabinet); }));
    // The volume per millimetre of length is 0.036 l for the worktop and 0.4816 l for the cabinets.
    expectSizes("Island", {{"Flush", {2400, 900, 900}, 1242.24}, {"Overhanging", {2400, 900, 900}, 953.28}});

    Drawing drawing(&building);
    const ElementType* type = drawing.findType("Island", "Overhanging");
    for (const auto& [length, size] :
         {std::pair(3000, Size{"3 m", {3000, 900, 900}, 1263.84}), {1800, {"1.8 m", {1800, 900, 900}, 642.72}}}) {
        Instance* island = nullptr;
        change(&building, [&] {
            // The length is set in the same change that places the island. With overhangs of 300,
            // a length of 3000 leaves 2400 for 4 cabinets, and 1800 leaves 1200 for 2.
            island = drawing.place(type, XYZ());
            const DoubleParameterValue value(length * kMm);
            EXPECT_EQ(island->setParameterValue(drawing.findParameter(type, "Length"), &value), Err_Success);
        });
        expectSize(island, size);
    }
}
