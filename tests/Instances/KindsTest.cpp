// Furniture, plants, signs and columns of each kind: their types, sizes and positions in a project.
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/Forms/Text3dElem.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "TovelDB/Document/FormParamIds.h"
#include "tests/Instances/Kinds.h"

namespace {

// Builds small families, puts them into a building project and checks the boxes, messages,
// references and volumes that come out. A KindFamily is made for a category and a template, then
// loaded either directly or as a part of another family that reads it from a file. Edits run
// inside change(), which gives 0 when the work went through, and told() holds the messages of the
// latest change, so it has to be read before the next one. Googletest creates a new fixture for
// each test, but the passes of a loop share it unless they create their own KindProject.
struct KindsTest : KindProject, testing::Test {};

}  // namespace

TEST_F(KindsTest, TypeValuesCanBeChanged) {
    KindFamily desk;
    // make() and load() give the reason for a failure as text, so comparing with an empty string
    // also prints that reason when the check fails.
    ASSERT_EQ(desk.make(OST_Furniture, Template::Plain), "");
    placeOne(desk);
    const FamilySymbol* small = type("Small");
    // The id of Width is looked up by name in the type that was loaded into this project, not
    // taken from the family document.
    EXPECT_TRUE(small->isParameterModifiable(small->getParams().lookup_(&doc, "Width")));
}

// The change is refused with a message if the component can't follow.
TEST_F(KindsTest, ComponentsCannotBeMovedOutOfTheirHost) {
    const char *stays = "can't leave", *badTurn = "can't be rotated";
    const XYZ up(0, 0, 1), across(0, 1, 0);
    // The move in way takes a component out of its host, and axes holds directions for turns that
    // do the same. The wall has its faces at y = 350 and y = 650, so a shelf placed at 350 and
    // moved by 700 ends at 1050, beyond the far face. A zero way means that no move is tried.
    const struct {
        const char* name;
        ElementId category;
        Template kind;
        XYZ way;
        std::vector<XYZ> axes;
    } rows[] = {{"Shelf", OST_Furniture, Template::Wall, at(0, 700), {up, across}},
                {"Door", OST_Doors, Template::Wall, at(0, 700), {up, across}},
                {"Lamp", OST_LightingFixtures, Template::Ceiling, at(0, 0, 300), {across}},
                {"Sign", OST_GenericModel, Template::Face, XYZ(), {up}},
                {"Ledge", OST_GenericModel, Template::Line, XYZ(), {up}}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.name);
        KindFamily family;
        ASSERT_EQ(family.make(row.category, row.kind), "");
        ASSERT_EQ(load(family.doc, row.name), "");
        const Instance* placed = nullptr;
        change(doc, [&] {
            // A line-based component needs two end points and the lamp a point at the ceiling,
            // while the others go on the near face of the wall.
            if (row.kind == Template::Line)
                placed = d.placeAlong(type("Small", row.name), at(4000, 400, 1000), at(5000, 400, 1000), wall);
            else if (row.kind == Template::Ceiling)
                placed = d.place(type("Small", row.name), pointFor(row.kind), ceiling);
            else
                placed = d.place(type("Small", row.name), at(4000, 350, 1000), wall);
        });
        ASSERT_TRUE(placed);
        // The id and the box as text are kept because the element is looked up again after a
        // refused change, not reached through the old pointer.
        const ElementId id = placed->getId();
        const std::string place = boxOf(placed);
        // The work has to fail as a whole: change() gives something other than 0, the message
        // contains the reason, and the box is the same as before.
        const auto expectTold = [&](const char* what, const auto& work) {
            EXPECT_NE(change(doc, work), 0);
            EXPECT_NE(told().find(what), std::string::npos) << told();
            EXPECT_EQ(boxOf(doc.getElement(id)), place);
        };
        if (!vecIsNull(row.way))
            expectTold(stays, [&] { transformElements(&doc, {id}, Trf::translation(row.way)); });
        for (const XYZ& axis : row.axes) {
            const XYZ from = at(4500, 500, 1200);
            // The same quarter turn is tried through rotateElements and transformElements, since
            // both ways have to be refused.
            Trf turn;
            turn.setToRotationAtPoint(from, axis, M_PI / 2);
            expectTold(badTurn, [&] { rotateElements(&doc, {id}, GLine(from, from + axis), M_PI / 2); });
            expectTold(badTurn, [&] { transformElements(&doc, {id}, turn); });
        }
    }
}

// There is no message as long as part of the sign is in front of its face.
TEST_F(KindsTest, MovingASignOffItsFaceShowsAWarning) {
    KindFamily sign;
    ASSERT_EQ(sign.make(OST_GenericModel, Template::Face), "");
    ASSERT_EQ(load(sign.doc), "");
    const struct {
        const char* where;
        const Element* host;
        XYZ point;
    } rows[] = {{"before the wall", wall, at(4000, 350, 1500)}, {"behind it", wall, at(4000, 650, 1500)},
                {"on the floor", floor, at(4000, 4000, 0)},     {"below the ceiling", ceiling, at(4000, 4000, 2400)},
                {"below the roof", roof, at(4000, 4000, 5900)}, {"on a level", nullptr, at(4000, 4000, 0)},
                {"in the air", nullptr, at(4000, 4000, 1200)}};
    // A warning must not stop the work, so change() has to give 0 whether or not one is expected.
    // A failed ASSERT_EQ leaves this lambda but not the test, which is why placed is checked
    // separately below.
    const auto expectTold = [&](const char* where, bool isTold, const auto& work) {
        ASSERT_EQ(change(doc, work), 0) << told();
        EXPECT_EQ(told().find("outside the face") != std::string::npos, isTold) << where << told();
    };
    for (const auto& [where, host, point] : rows) {
        SCOPED_TRACE(where);
        Instance* placed = nullptr;
        expectTold("placed", false, [&] { placed = d.place(type("Small"), point, host); });
        ASSERT_TRUE(placed);
        const auto move = [&](double x) { Drawing::move(placed, at(x, 0)); };
        // The sign starts at x = 4000. If its own x axis points along that of the project, it goes
        // to 10700 and extends towards larger x; if it is reversed, it goes to 11300 and extends
        // back. Either way it reaches across x = 11000, with one part still on the face.
        expectTold("over the edge", false, [&] { move(placed->getTotalTrf().getX().x > 0 ? 6700 : 7300); });
        // The sign is now at 12700 or 13300. The pointer converts to bool, so a warning is
        // expected just for the rows with a host: a sign on a level or in the air has no face to
        // leave.
        expectTold("beyond it", host, [&] { move(2000); });
        // This takes the sign to 8700 or 9300. It stays there after the loop, and the checks with
        // the shorter wall depend on that.
        expectTold("back", false, [&] { move(-4000); });
        kvo::Map<ElementId, ElementId> copies;
        // The copy is made and moved in one change, so it has to be judged by its final place at
        // 13700 or 14300 and not by where it was created.
        expectTold("a copy", host, [&] {
            copyElementsInPlace(&doc, nullptr, {placed->getId()}, &copies);
            Drawing::move(doc.getElement(copies.at(placed->getId())), at(5000, 0));
        });
        // A copy left out there would still be past the end of the wall at 11000 and could disturb
        // the last check.
        change(doc, [&] { doc.deleteElementAndChildren(copies.at(placed->getId())); });
    }
    const auto endWallAt = [&](double x) { wall->getCurveDriverForWrite()->setLineEnd(wall, 1, at(x, 500)); };
    // The signs before and behind the wall are still at 8700 and 9300, so a wall that ends at 6000
    // leaves both without a face, and one that ends at 11000 supports them again.
    expectTold("a shorter wall", true, [&] { endWallAt(6000); });
    expectTold("a longer one", false, [&] { endWallAt(11000); });
}

// The shrub is 500 mm high and 3 m away from its bed.
TEST_F(KindsTest, NestedShrubsKeepTheirSize) {
    KindFamily shrub, bed;
    ASSERT_EQ(shrub.make(OST_Planting, Template::Plain), "");
    // The file name becomes the name of the nested family, which is how findType finds "Shrub" in
    // the bed.
    const AString path = (files.folder + "/Shrub.family").c_str();
    ASSERT_EQ(DocumentFile::saveAs(&shrub.doc, path), Err_Success);
    ASSERT_EQ(bed.make(OST_Planting, Template::Plain), "");
    ASSERT_EQ(bed.load(path), Err_Success);
    change(bed.doc, [&] { EXPECT_TRUE(bed.place(bed.findType("Shrub", "Small"), at(3000, 0))); });
    // The bed's own block starts at 0 and the shrub covers 3000 to 4000, so the box of both ends
    // at 4000. Its height stays at 500.
    EXPECT_EQ(boxOf(doc.getElement(placeOne(bed)), at(4000, 4000)), "0 0 0 .. 4000 300 500");
}

TEST_F(KindsTest, AColumnKeepsItsHeightAboveItsLevel) {
    for (const ElementId category : {OST_Columns, OST_StructuralColumns}) {
        // Raising the level changes the building, so the second category needs a new project to
        // start from the same heights.
        KindProject hall;
        KindFamily column;
        ASSERT_EQ(column.make(category, Template::Plain), "");
        ASSERT_EQ(hall.load(column.doc), "");
        const Element* placed = nullptr;
        change(hall.doc, [&] { placed = hall.d.place(hall.type("Small"), at(4000, 4000, 3400)); });
        EXPECT_EQ(boxOf(placed, at(4000, 4000)), "0 0 3400 .. 1000 300 3900");
        // The column itself isn't among the moved elements. It has to follow its level by 300,
        // from 3400 to 3700, and its top from 3900 to 4200, which also shows that it isn't
        // stretched.
        change(hall.doc, [&] { transformElements(&hall.doc, {hall.upper->getId()}, Trf::translation(at(0, 0, 300))); });
        EXPECT_EQ(boxOf(placed, at(4000, 4000)), "0 0 3700 .. 1000 300 4200");
    }
}

TEST_F(KindsTest, OtherComponentsCannotBecomeColumnsOrTitleBlocks) {
    for (const auto& [from, to] :
         {std::pair(OST_Furniture, OST_StructuralColumns), std::pair(OST_GenericAnnotation, OST_TitleBlocks)}) {
        KindProject project;
        KindFamily one, other;
        // The two reasons are joined, so the result is empty only if both families could be made.
        ASSERT_EQ(one.make(from, Template::Plain) + other.make(to, Template::Plain), "");
        ASSERT_EQ(project.load(one.doc, "One") + project.load(other.doc, "Other"), "");
        // An annotation is placed on a sheet, while furniture needs no host.
        const Element* host = from == OST_Furniture ? nullptr : project.sheet;
        Instance* placed = nullptr;
        change(project.doc, [&] { placed = project.d.place(project.type("Small", "One"), at(4000, 4000), host); });
        ASSERT_TRUE(placed) << told();
        // The new type belongs to a family of another category. The change has to be refused with
        // a message, and the component has to keep the category it was placed with.
        change(project.doc, [&] { Drawing::changeType(placed, project.type("Small", "Other")->getId()); });
        EXPECT_TRUE(AString(told()).contains("can't be made")) << told();
        EXPECT_EQ(placed->getCategoryId(), from);
    }
}

TEST_F(KindsTest, HiddenNestedPartsDoNotEnlargeTheBoundingBox) {
    for (const bool isShared : {false, true}) {
        KindFamily part, desk;
        ASSERT_EQ(part.make(OST_Furniture, Template::Plain), "");
        // The flag has to be set before the part is saved, because the desk reads the part from
        // the file.
        change(part.doc, [&] { part.family->setShared(isShared); });
        const AString path = (files.folder + "/Part.family").c_str();
        ASSERT_EQ(DocumentFile::saveAs(&part.doc, path), Err_Success);
        ASSERT_EQ(desk.make(OST_Furniture, Template::Plain), "");
        ASSERT_EQ(desk.load(path), Err_Success);
        const auto nestPart = [&] {
            // A yes/no parameter of the desk controls whether the part is visible, so two types of
            // the same desk can show and hide it.
            const ElementId shows = desk.addParameter("Part", Owner<ParamDef>(new ParamDefYesNo), ParamStorage(1));
            EXPECT_EQ(PEP::bindProp(desk.place(desk.findType("Part", "Small"), at(2000, 0)), IS_VISIBLE_PARAM, shows),
                      Err_Success);
            for (const auto& [name, value] : {std::pair("With", 1), {"Without", 0}})
                EXPECT_EQ(desk.addType(name, {{shows, ParamStorage(value)}}), Err_Success);
        };
        ASSERT_EQ(change(desk.doc, nestPart), 0) << told();
        KindProject room;
        ASSERT_EQ(room.load(desk.doc), "");
        // The desk itself covers x = 3000 to 5000. The part is placed 2000 further on and is 1000
        // wide, so it reaches 6000 when it is shown. Hidden, it must not count, whether it is
        // shared or not.
        for (const auto& [name, box] :
             {std::pair("With", "3000 3000 0 .. 6000 3300 500"), {"Without", "3000 3000 0 .. 5000 3300 500"}}) {
            const Instance* placed = nullptr;
            change(room.doc, [&] { placed = room.d.place(room.type(name), at(3000, 3000)); });
            EXPECT_EQ(boxOf(placed), box) << isShared;
        }
    }
}

// A dimension in the project keeps its reference to a plane of the family after resizing and reloading.
TEST_F(KindsTest, DimensionsKeepTheirStrongReferencesAfterReloading) {
    KindFamily desk;
    ASSERT_EQ(desk.make(OST_Furniture, Template::Plain), "");
    RefPlane* right = nullptr;
    change(desk.doc, [&] {
        // The right side of the desk is found by position: its plane is the one that lies beyond
        // half of the default width.
        for (const ElementId id : desk.doc.getAllElementIds())
            if (auto* plane = desk.doc.getElementAs<RefPlane>(id);
                plane && plane->getOrigin().x > KindFamily::Wide * kMm / 2)
                right = plane;
        ASSERT_TRUE(right);
        right->setReferenceName(FamilyPredefRef::StrongReference);
    });
    const ElementId id = placeOne(desk);
    const auto* placed = doc.getElementAs<FamilyInstance>(id);
    const auto strong = placed->getReferences(FamilyInstanceReferenceType::StrongReference);
    // With exactly one strong reference, strong[0] has to be the right side that was named above.
    ASSERT_EQ(strong.size(), 1);
    LinearConstraint* distance = nullptr;
    change(doc, [&] {
        GeomRef ref;
        ASSERT_TRUE(placed->convertPickToGeomRef(*strong[0], &ref));
        distance = LinearConstraint::create(&doc, {Drawing::refTo(d.addPlane(0, 0)), ref}, {1, 0, 0}, {0, 0, 1});
        ASSERT_TRUE(distance);
    });
    // The desk stands at x = 4000 and Small is 1000 wide, so its right side is 5000 away from the
    // plane at 0.
    EXPECT_NEAR(d.valueOf(distance) / kMm, 5000, 1e-3);
    change(desk.doc, [&] {
        // A second strong plane, 100 from the left side, makes the reference ambiguous by name
        // alone. If the dimension switched to it after reloading, it would end near 4100.
        desk.addPlane(0, 100 * kMm)->setReferenceName(FamilyPredefRef::StrongReference);
        EXPECT_EQ(desk.addType("Another", {}), Err_Success);
    });
    ASSERT_EQ(load(desk.doc), "");
    const DoubleParameterValue wider(1500 * kMm);
    change(doc, [&] { type("Small")->setParameterValue(type("Small")->getParams().lookup_(&doc, "Width"), &wider); });
    // The right side moves with the width: 4000 + 1500 = 5500. This shows that the dimension still
    // follows the same plane and hasn't just kept its old value.
    EXPECT_NEAR(d.valueOf(distance) / kMm, 5500, 1e-3);
}

// Looks at the corners of an L whose top is 600 above its component. In a readable L, the long leg goes up from the
// left end of the short one.
static bool canBeRead(const FamilyInstance& sign) {
    Arr<const Geometry*> solids;
    parseForGeometry(sign.getComputedSymbol()->getGRep(),
                     GFilterTestData(ViewType::ThreeD, nullptr, nullptr, false, ViewDetailLevel::Detailed), &solids);
    for (const Geometry* solid : solids) {
        Outline box;
        XYZ middle;
        int count = 0;
        // Corners are collected as ends of edges. In an extruded letter three edges meet at a
        // corner, so all corners have the same weight in the mean.
        for (int i = 0; i < solid->getNumEdges(); ++i)
            for (const int end : {0, 1}) {
                const XYZ corner = sign.getTrf().mapPoint(solid->getEdge(i)->getEnd(end));
                box.addPoint(corner);
                middle = middle + corner;
                ++count;
            }
        // Skips solids that don't end at 600, such as the block of the sign. This works only for a
        // component placed at height 0, as the corners are in project coordinates.
        if (std::fabs(box.getMax().z / kMm - 600) > 1)
            continue;
        // The mean of the corners lies towards the corner where the two legs meet. For an L 160
        // wide and 250 high with strokes of 30, the mean is at (63.3, 93.3) and the centre at (80,
        // 125), so way is (-16.7, -31.7).
        const XYZ way = (1.0 / count) * middle - box.getCenter(), size = box.getSize();
        // For that L the product of way is positive and so is 250 - 160, which means readable.
        // Mirroring changes one sign of way and gives a negative result. A quarter turn changes
        // the signs of both factors, so a turned L still counts as readable.
        return way.x * way.y * (size.y - size.x) > 0;
    }
    // Without this failure, a missing letter would pass as a mirrored one wherever false is
    // expected.
    ADD_FAILURE() << "no letter";
    return false;
}

// Only letters on a nested part are mirrored.
TEST_F(KindsTest, ReversedLetteringOnAMirroredSignIsReported) {
    KindFamily sign, frame;
    ASSERT_EQ(sign.make(OST_GenericModel, Template::Face) + frame.make(OST_GenericModel, Template::Face), "");
    change(sign.doc, [&] {
        EXPECT_TRUE(
            Text3dElem::create(&sign.doc, sign.addSketchPlane(sign.level()), at(100, 0), "L", 250 * kMm, 600 * kMm));
    });
    const AString path = (files.folder + "/Part.family").c_str();
    ASSERT_EQ(DocumentFile::saveAs(&sign.doc, path), Err_Success);
    ASSERT_EQ(frame.load(path), Err_Success);
    change(frame.doc, [&] { EXPECT_TRUE(frame.place(frame.findType("Part", "Small"), at(0, 0))) << frame.reason; });
    // The sign holds the letter itself, while the frame has it only through the nested sign.
    for (KindFamily* family : {&sign, &frame}) {
        const bool isPart = family == &frame;
        const char* name = isPart ? "Frame" : "Sign";
        ASSERT_EQ(load(family->doc, name), "");
        const FamilyInstance* placed = nullptr;
        change(doc, [&] { placed = asKindOf<FamilyInstance>(d.place(type("Small", name), at(4000, 4000))); });
        ASSERT_TRUE(placed) << told();
        EXPECT_TRUE(canBeRead(*placed));
        const ElementId id = placed->getId();
        // The second pass mirrors the same component back across the same plane, so it has to be
        // readable again without a message, and the group below starts from the original state.
        for (const bool isMirrored : {true, false}) {
            change(doc, [&] { mirrorElements(&doc, {id}, Plane({1, 0, 0}, at(5000, 0))); });
            EXPECT_EQ(told().find("now reversed") != std::string::npos, isMirrored && isPart) << name << told();
            EXPECT_EQ(canBeRead(*placed), !isMirrored || !isPart) << name;
        }
        ElementGroup* group = nullptr;
        Trf mirror;
        // The group is mirrored across y = -3000, which takes a sign at y = 4000 to y = -10000.
        mirror.setMirrorTrf(at(0, -3000), {0, 1, 0});
        change(doc, [&] { group = ElementGroup::create(&doc, {id}, name); });
        change(doc, [&] { group->place(mirror); });
        EXPECT_EQ(told().find("now reversed") != std::string::npos, isPart);
        change(doc, [&] {
            // Finishing the edit also updates the mirrored copy of the group, which must not
            // repeat the warning given when that copy was placed.
            group->beginModification();
            transformElements(&doc, {id}, Trf::translation(at(100, 0)));
            EXPECT_EQ(group->finishModification(), Err_Success);
        });
        EXPECT_EQ(told(), "") << "it has been told already";
    }
}

// The plate and its letters are one nested part.
TEST_F(KindsTest, ASignWithoutTextKeepsItsPlate) {
    KindFamily plate, sign;
    ASSERT_EQ(plate.make(OST_GenericModel, Template::Plain) + sign.make(OST_GenericModel, Template::Plain), "");
    // Adds a text that can differ between components of the same type, with "I" as its first
    // value.
    const auto addText = [](KindFamily* family) {
        const ElementId text = family->addParameter("Text", Owner<ParamDef>(new ParamDefString), "I");
        family->family->getDefaultParamsForWrite()->setInstanceParam(text, true);
        return text;
    };
    change(plate.doc, [&] {
        // The letters stand at y = 1000, clear of the block that ends at y = 300, so their volumes
        // simply add up.
        Text3dElem* letters = Text3dElem::create(&plate.doc, plate.addSketchPlane(plate.level()), at(100, 1000), "I",
                                                 250 * kMm, 600 * kMm);
        EXPECT_EQ(PEP::bindProp(letters, FORM_TEXT, addText(&plate)), Err_Success);
    });
    const AString path = (files.folder + "/Plate.family").c_str();
    ASSERT_EQ(DocumentFile::saveAs(&plate.doc, path), Err_Success);
    ASSERT_EQ(sign.load(path), Err_Success);
    change(sign.doc, [&] {
        const ElementType* type = sign.findType("Plate", "Small");
        Instance* part = sign.place(type, at(0, 2000));
        // The text goes through two levels: the parameter of the sign sets that of the part, which
        // in turn sets the letters.
        EXPECT_EQ(PEP::bindProp(part, sign.findParameter(type, "Text"), addText(&sign)), Err_Success);
    });
    ASSERT_EQ(load(sign.doc, "Sign"), "");
    Instance* placed = nullptr;
    change(doc, [&] { placed = d.place(type("Small", "Sign"), at(4000, 4000)); });
    ASSERT_TRUE(placed) << told();
    // Two blocks of 1000 x 300 x 500 are expected, one from the sign and one from the nested
    // plate. What remains of the volume is one letter "I".
    const double withLetter = Drawing::volumeOfAll(placed), plates = 2 * std::pow(kMm, 3) * 1000 * 300 * 500;
    EXPECT_GT(withLetter, plates + 1e-3);
    // Empty and blank texts have to leave both blocks alone. The last row shows that the letter
    // comes back after it has been gone.
    for (const auto& [text, letters] : {std::pair("", 0), {"II", 2}, {" ", 0}, {"I", 1}}) {
        const StringParameterValue value(text);
        change(doc, [&] { placed->setParameterValue(d.findParameter(type("Small", "Sign"), "Text"), &value); });
        EXPECT_EQ(told(), "") << text;
        EXPECT_NEAR(Drawing::volumeOfAll(placed), plates + letters * (withLetter - plates), 1e-9) << text;
    }
}
