// Everyday work of family authors: nested parts that are locked to planes, outlines and each other, and evenly spaced
// rows and rings.
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "Kernova/Datums/FamilyPredefRef.h"
#include "Kernova/Forms/Text3dElem.h"
#include "Ostrel/StdMessage.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "tests/Authoring/AuthoredFamily.h"

#include <numbers>

namespace {

// Checks how nested components move, stretch and repeat when they are locked to planes, to
// outlines or to each other. The helpers load small families with named sides into doc, refOf
// turns a named side of a placed part into a reference, and lock ties two references at their
// present distance. Tests then change labelled dimensions or drag elements, and compare bounding
// boxes with positions worked out by hand. Two derived fixtures supply shared scenes, a rail and a
// row of bars. Families must be loaded before parts of them are placed, and sides named before
// they can be referenced.
struct AuthorsPartsTest : AuthoredFamily {
    // Precondition: the family of the part has a plane with the matching reference name, as the
    // first reference of that kind is used. A failed conversion is recorded and the test goes on.
    static GeomRef refOf(const FamilyInstance* part, FamilyInstanceReferenceType::Enum kind) {
        GeomRef ref;
        EXPECT_TRUE(part->convertPickToGeomRef(*part->getReferences(kind)[0], &ref));
        return ref;
    }
    // Pass the sketch if one of them is a line of it.
    void lock(const GeomRef& first, const GeomRef& second, const Sketch* sketch = nullptr, int axis = 0) {
        // The lock holds whatever distance the references have along the axis when it is made, so
        // parts must be placed where they belong beforehand. Without a sketch, a default ElementId
        // is passed in its place.
        LinearConstraint::create(&doc, {first, second}, vecGetBasis(axis), {0, 0, 1},
                                 sketch ? sketch->getId() : ElementId())
            ->setSegLocked(author.evaluator, 0, true);
    }
    // A family whose type has the same name. Its left and right sides can be locked.
    void loadBlock(const char* name, double width) {
        FamilyDraft block;
        block.change([&] {
            block.family->setWorkPlaneBased(true);
            // The two planes sit at the sides of the block and carry no parameter, so its width is
            // fixed once loaded.
            block.author.addPlane(0, 0)->setReferenceName(FamilyPredefRef::Left);
            block.author.addPlane(0, width)->setReferenceName(FamilyPredefRef::Right);
            ExtrusionElem::create(
                &block.doc, block.author.addSketch(block.floor, {{0, 0, 0}, {width, 0, 0}, {width, 1, 0}, {0, 1, 0}}),
                0, 1);
        });
        block.addType(name);
        ASSERT_EQ(load(&doc, block.doc, name), Err_Success);
    }
    // Names the planes of a box, so that components can be locked by them.
    static void nameSides(FamilyDraft* draft) {
        // The name is computed as 3 * axis, plus 0 for a side near the origin or 2 for the far
        // side: with a normal along x, x = 0 gives 0 for Left and x = 1 gives 2 for Right; with a
        // normal along y, y = 0 gives 3 for Front. A side counts as near below 0.5, so the box
        // must be larger than that when it is named. Horizontal planes match neither axis and keep
        // their names.
        for (const ElementId id : draft->doc.getElementTable().getIds(RefPlane::s_GetARunTimeClass()))
            if (auto* plane = draft->doc.getElementAs<RefPlane>(id))
                for (const int axis : {0, 1})
                    if (std::fabs(plane->getNrmVec()[axis]) > 0.9)
                        plane->setReferenceName(
                            static_cast<FamilyPredefRef::RefName>(3 * axis + (plane->getOrigin()[axis] < 0.5 ? 0 : 2)));
    }
    // The family "Bar", 1 wide. Each part can have its own width, and its sides can be locked.
    void loadBar() {
        FamilyDraft bar;
        bar.change([&] {
            // The box brings the planes that nameSides looks for, so the order matters. Width is
            // the one instance parameter here; Depth and Height belong to the type.
            bar.addBox(bar.addLength("Width", 1, true), bar.addLength("Depth", 1), bar.addLength("Height", 1));
            nameSides(&bar);
        });
        bar.addType("B");
        EXPECT_EQ(load(&doc, bar.doc, "Bar"), Err_Success);
    }
};

// A rail from the first of two planes to an outline that follows the second one. Both planes move in the same change:
// at first, the outline is still to the left of where the rail starts now.
struct RailToAnOutline : AuthorsPartsTest {
    ElementId start, end;
    const RefPlane* planes[2] = {};

    RailToAnOutline() { loadBar(); }
    FamilyInstance* placeBar(double x) {
        return asKindOf<FamilyInstance>(author.place(author.findType("Bar", "B"), {x, 0, 0}));
    }
    // Call this first.
    void addPlanes() {
        // Both planes are measured from the same origin plane, so Start and End move them
        // independently. lockRail reads planes, which holds nulls until this has run.
        start = draft.addLength("Start", 1), end = draft.addLength("End", 3);
        const RefPlane* origin = author.addPlane(0, 0);
        planes[0] = author.addPlane(0, 1), planes[1] = author.addPlane(0, 3);
        author.addDimension(origin, planes[0], {1, 0, 0})->setSegParamId(author.evaluator, 0, start);
        author.addDimension(origin, planes[1], {1, 0, 0})->setSegParamId(author.evaluator, 0, end);
    }
    // Draws a unit square from x to x + 1. Edge 3 is its left side and edge 1 its right side; the
    // dimension between them keeps the form 1 wide, so that a lock on the left edge moves the
    // whole outline instead of stretching it.
    VarSketch* addOutline(double x) {
        VarSketch* outline = author.addSketch(draft.floor, {{x, 0, 0}, {x + 1, 0, 0}, {x + 1, 1, 0}, {x, 1, 0}});
        author.addDimension(outline->getCurveElem(3), outline->getCurveElem(1), {1, 0, 0}, outline, true);
        ExtrusionElem::create(&doc, outline, 0, 1);
        return outline;
    }
    void lockRail(const FamilyInstance* rail, const VarSketch* outline) {
        // Locked at both ends, the rail has to change its Width and not just its place when the
        // planes move by different amounts.
        lock(Drawing::refTo(planes[0]), refOf(rail, FamilyInstanceReferenceType::Left));
        lock(Drawing::refTo(outline->getCurveElem(3)), refOf(rail, FamilyInstanceReferenceType::Right));
    }
    // The rail keeps its distance from the outline.
    void expectRailAfterMove(const FamilyInstance* rail) {
        // Start and End go from 1 and 3 to 6 and 10 in one step. The right side of the rail was
        // drawn 1 short of the plane for End, at 2 against 3, so it must arrive at 10 - 1 = 9 and
        // the rail becomes 3 wide.
        draft.change([&] { EXPECT_EQ(draft.family->setValues({{start, 6.0}, {end, 10.0}}), Err_Success); });
        Outline box;
        ASSERT_TRUE(rail->getBBox(&box));
        EXPECT_NEAR(box.getMin().x, 6, 1e-6);
        EXPECT_NEAR(box.getMax().x, 9, 1e-6);
    }
};

// Three bars that are locked to each other.
struct RowOfBars : AuthorsPartsTest {
    FamilyInstance* bars[3] = {};

    // Bars stand at 0, 1 and 2 and touch, so the locks hold a distance of 0. No plane takes part,
    // which leaves the row free to move as a whole.
    RowOfBars() {
        loadBar();
        draft.change([&] {
            for (int i = 0; i < 3; ++i) {
                bars[i] = asKindOf<FamilyInstance>(author.place(author.findType("Bar", "B"), {1.0 * i, 0, 0}));
                if (i > 0)
                    lock(refOf(bars[i - 1], FamilyInstanceReferenceType::Right),
                         refOf(bars[i], FamilyInstanceReferenceType::Left));
            }
        });
    }
    void expectAt(double x) {
        for (int i = 0; i < 3; ++i) {
            Outline box;
            ASSERT_TRUE(bars[i]->getBBox(&box));
            EXPECT_NEAR(box.getMin().x, x + i, 1e-6);
            EXPECT_NEAR(box.getMax().x, x + i + 1, 1e-6);
        }
    }
};

}  // namespace

TEST_F(AuthorsPartsTest, ARowOfShelvesIsSpacedEvenly) {
    ElementId height, count;
    BaseArray* shelves = nullptr;
    draft.change([&] {
        height = draft.addLength("Height", 6);
        count = add("Shelves", new ParamDefInt, 4);
        const ElementId between = draft.addLength("Between", 2);
        // Shelves counts both ends, so 4 shelves have 3 gaps: 6 / (4 - 1) = 2, the step the array
        // is drawn with.
        EXPECT_EQ(draft.family->setFormula(between, "Height / (Shelves - 1)"), Err_Success);
        const auto* shelf = ExtrusionElem::create(
            &doc, author.addSketch(draft.floor, {{0, 0, 0}, {3, 0, 0}, {3, 1, 0}, {0, 1, 0}}), 0, 0.1);
        shelves = BaseArray::create(&doc, {shelf->getId()}, Trf::translation({0, 0, 2}), 4);
        shelves->setCountParam(count);
        EXPECT_EQ(PEP::bindProp(shelves, ARRAY_DISTANCE, between), Err_Success);
    });
    // The pairs give steps of 6 / 2 = 3, 9 / 6 = 1.5 and 1.5 / 1 = 1.5, so the last shelf sits at
    // Height in the three cases.
    for (const auto& [high, number] : {std::pair(6.0, 3), std::pair(9.0, 7), std::pair(1.5, 2)}) {
        draft.change([&] {
            StdMessage message;
            EXPECT_EQ(draft.family->setValues({{height, high}, {count, number}}, &message), Err_Success);
        });
        ASSERT_EQ(shelves->getCount(), number);
        for (int i = 0; i < number; ++i) {
            Outline box;
            ASSERT_TRUE(doc.getElement(shelves->getMember(i)[0])->getBBox(&box));
            EXPECT_NEAR(box.getMin().z, i * high / (number - 1), 1e-6) << high << ", " << number;
        }
    }
}

// No building would accept a type with this distance.
TEST_F(AuthorsPartsTest, ARowWithoutRoomKeepsItsDistanceWithAWarning) {
    ElementId between;
    const BaseArray* row = nullptr;
    draft.change([&] {
        between = draft.addLength("Between", 2);
        const auto* seat = ExtrusionElem::create(
            &doc, author.addSketch(draft.floor, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}), 0, 1);
        BaseArray* seats = BaseArray::create(&doc, {seat->getId()}, Trf::translation({2, 0, 0}), 3);
        EXPECT_EQ(PEP::bindProp(seats, ARRAY_DISTANCE, between), Err_Success);
        row = seats;
    });
    // A distance of 0 would put the seats into the same place. The array refuses it with a warning
    // that names the parameter and keeps its step of 2.
    give(between, 0.0);
    EXPECT_NE(takeMessages(doc).find("not allowed: Between"), std::string::npos);
    EXPECT_NEAR(row->getStep().getOrigin().x, 2, 1e-9);
    // The same 0 is passed through on the way to 3 within one transaction. What counts is the
    // value at the end, so no warning may appear.
    draft.change([&] {
        for (const double distance : {0.0, 3.0})
            EXPECT_EQ(draft.family->setValue(between, distance), Err_Success);
    });
    EXPECT_EQ(takeMessages(doc), "");
    EXPECT_NEAR(row->getStep().getOrigin().x, 3, 1e-9);
}

// Any number of stools, evenly spaced round a table, in either direction.
TEST_F(AuthorsPartsTest, ARingOfStoolsIsSpacedEvenly) {
    constexpr double full = 2 * std::numbers::pi;
    for (const double sense : {1.0, -1.0}) {
        ElementId number, angle;
        BaseArray* ring = nullptr;
        draft.change([&] {
            number = add("Stools", new ParamDefInt, 6);
            // The value is in radians, 60 degrees being full / 6, while the formula uses degrees.
            // Both agree at 6 stools, so the formula changes nothing at first.
            angle = add("Angle", new ParamDefValue(ElementId(), UnitType::Angle), full / 6);
            EXPECT_EQ(draft.family->setFormula(angle, "360° / Stools"), Err_Success);
            const auto* stool = ExtrusionElem::create(
                &doc, author.addSketch(draft.floor, {{8, 4, 0}, {10, 4, 0}, {10, 6, 0}, {8, 6, 0}}), 0, 1);
            Trf turn;
            // The sense sits in the turn alone; the parameter bound to the array stays positive in
            // both passes, so the array has to keep its direction when the angle changes.
            turn.setToRotationAtPoint({5, 5, 0}, {0, 0, 1}, sense * full / 6);
            ring = BaseArray::create(&doc, {stool->getId()}, turn, 6);
            ring->setCountParam(number);
            EXPECT_EQ(PEP::bindProp(ring, ARRAY_ANGLE, angle), Err_Success);
        });
        for (const int count : {8, 2, 5}) {
            give(number, count);
            ASSERT_EQ(ring->getCount(), count);
            for (int i = 0; i < count; ++i) {
                SCOPED_TRACE(testing::Message() << i << " of " << count << ", " << sense);
                Outline box;
                ASSERT_TRUE(doc.getElement(ring->getMember(i)[0])->getBBox(&box));
                // A turned square has a larger box, but the centre of the box stays the centre of
                // the stool. Subtracting the table centre and half the height leaves a vector of
                // length 4: with 8 stools, stool 1 is at about (2.83, 2.83), or (2.83, -2.83) the
                // other way round.
                const XYZ out = 0.5 * (box.getMin() + box.getMax()) - XYZ(5, 5, 0.5);
                EXPECT_NEAR(out.x, 4 * std::cos(full * i / count), 1e-6);
                EXPECT_NEAR(out.y, sense * 4 * std::sin(full * i / count), 1e-6);
            }
        }
        draft.change([&] {
            doc.deleteElementAndChildren(ring->getId());
            // Angle is removed before Stools because its formula refers to it.
            draft.family->removeUserParam(angle);
            draft.family->removeUserParam(number);
        });
    }
}

TEST_F(AuthorsPartsTest, ARingOfLettersFollowsThePlaneOfTheFirst) {
    ElementId radius;
    const BaseArray* ring = nullptr;
    draft.change([&] {
        radius = draft.addLength("Radius", 3);
        const RefPlane *middle = author.addPlane(0, 0), *side = author.addPlane(0, 3);
        author.addDimension(middle, side, {1, 0, 0})->setSegParamId(author.evaluator, 0, radius);
        const auto* letter = Text3dElem::create(&doc, author.addSketchPlane(side), {3, 0, 0}, "I", 1, 0.1);
        Trf turn;
        turn.setToRotationAtPoint({}, {0, 0, 1}, std::numbers::pi);
        ring = BaseArray::create(&doc, {letter->getId()}, turn, 2);
    });
    for (const double size : {5.0, 4.0}) {
        give(radius, size);
        Outline box;
        ASSERT_TRUE(doc.getElement(ring->getMember(1)[0])->getBBox(&box));
        // A half turn maps x to -x. The letter rises from its plane away from the centre, so the
        // side of the copy that faces the centre is its largest x, -5 and then -4.
        EXPECT_NEAR(box.getMax().x, -size, 1e-6);
    }
}

// The parts stand on upright planes, which copies leave when they are turned.
TEST_F(AuthorsPartsTest, ARingOfUprightPartsFollowsThePlaneOfTheFirst) {
    FamilyDraft panel;
    panel.makeBlockForPlanes({1, 2, 0.1}, "P");
    ASSERT_EQ(load(&doc, panel.doc, "Panel"), Err_Success);
    for (const int count : {4, 2}) {
        ElementId radius;
        BaseArray* ring = nullptr;
        draft.change([&] {
            radius = draft.addLength("Radius", 3);
            const RefPlane *middle = author.addPlane(1, 0), *front = author.addPlane(1, -3);
            author.addDimension(middle, front, {0, 1, 0})->setSegParamId(author.evaluator, 0, radius);
            const Instance* part =
                author.place(author.findType("Panel", "P"), {0, -3, 0}, author.addSketchPlane(front));
            ASSERT_TRUE(part) << author.reason;
            Trf turn;
            turn.setToRotationAtPoint({}, {0, 0, 1}, 2 * std::numbers::pi / count);
            ring = BaseArray::create(&doc, {part->getId()}, turn, count);
        });
        const int numElements = static_cast<int>(doc.getAllElementIds().size());
        for (const double size : {3.0, 5.0, 4.0}) {
            give(radius, size);
            for (int i = 0; i < count; ++i) {
                Trf turn;
                turn.setToRotationAtPoint({}, {0, 0, 1}, i * 2 * std::numbers::pi / count);
                Outline box;
                ASSERT_TRUE(doc.getElement(ring->getMember(i)[0])->getBBox(&box));
                // Centre of the first panel, which stands in front of the plane y = -size, turned
                // into the place of member i. With size 5 and 4 panels, member 1 has (0.5, -5.05,
                // 1) turned to (5.05, 0.5, 1).
                const XYZ middle = turn.mapPoint({0.5, -size - 0.05, 1});  // one wide, 0.1 thick and two high
                EXPECT_LT(vecDist(0.5 * (box.getMin() + box.getMax()), middle), 1e-6) << i << " of " << count;
            }
        }
        EXPECT_LE(static_cast<int>(doc.getAllElementIds().size()), numElements) << "no planes are left over";
        draft.change([&] {
            doc.deleteElementAndChildren(ring->getId());
            draft.family->removeUserParam(radius);
        });
    }
}

// A worktop that begins and ends at a fixed distance from the cabinet beside it.
TEST_F(AuthorsPartsTest, AnOutlineFollowsThePartThatItIsLockedTo) {
    loadBlock("Cabinet", 1);
    ElementId start;
    const ExtrusionElem* worktop = nullptr;
    draft.change([&] {
        start = draft.addLength("Start", 2);
        const RefPlane *wall = author.addPlane(0, 0), *side = author.addPlane(0, 2);
        author.addDimension(wall, side, {1, 0, 0})->setSegParamId(author.evaluator, 0, start);
        const auto* part = asKindOf<FamilyInstance>(author.place(findType(doc, "Cabinet:Cabinet"), {2, 0, 0}));
        ASSERT_TRUE(part) << author.reason;
        // The chain runs in one direction: Start moves the plane, the plane the cabinet, and the
        // cabinet the worktop. The outline itself has no lock to a plane.
        lock(Drawing::refTo(side), refOf(part, FamilyInstanceReferenceType::Left));
        VarSketch* outline = author.addSketch(draft.floor, {{3, 0, 0}, {5, 0, 0}, {5, 1, 0}, {3, 1, 0}});
        // The right side of the cabinet is at x = 3, so edges 1 and 3 are held at distances of 2
        // and 0. With Start at 4 the cabinet ends at 5 and the worktop spans 5 to 7.
        for (const int line : {1, 3})
            lock(Drawing::refTo(outline->getCurveElem(line)), refOf(part, FamilyInstanceReferenceType::Right), outline);
        worktop = ExtrusionElem::create(&doc, outline, 0, 1);
    });
    give(start, 4.0);
    Outline box;
    ASSERT_TRUE(worktop->getBBox(&box));
    EXPECT_NEAR(box.getMin().x, 5, 1e-6);
    EXPECT_NEAR(box.getMax().x, 7, 1e-6);
}

// No plane holds the worktop and the cabinets along the wall at first.
TEST_F(AuthorsPartsTest, PartsFollowADraggedOutlineUnlessAPlaneHoldsThem) {
    loadBlock("Cabinet", 1);
    const FamilyInstance* parts[2] = {};
    VarSketch* outline = nullptr;
    ExtrusionElem* worktop = nullptr;
    const RefPlane* wall = nullptr;
    draft.change([&] {
        wall = author.addPlane(0, 0);
        for (const int i : {0, 1})
            parts[i] = asKindOf<FamilyInstance>(author.place(findType(doc, "Cabinet:Cabinet"), {2.0 + i, 0, 0}));
        outline = author.addSketch(draft.floor, {{2, 0, 0}, {5, 0, 0}, {5, 1, 0}, {2, 1, 0}});
        worktop = ExtrusionElem::create(&doc, outline, 0, 1);
        constexpr auto kLeft = FamilyInstanceReferenceType::Left;
        author.addDimension(outline->getCurveElem(3), outline->getCurveElem(1), {1, 0, 0}, outline, true);
        lock(refOf(parts[0], kLeft), Drawing::refTo(outline->getCurveElem(3)), outline);
        // The second cabinet is tied to the first and not to the worktop, so a drag has to travel
        // through two locks to reach it.
        lock(refOf(parts[0], FamilyInstanceReferenceType::Right), refOf(parts[1], kLeft));
    });
    const auto expectAt = [&](double x) {
        const std::pair<const Element*, double> starts[] = {{worktop, x}, {parts[0], x}, {parts[1], x + 1}};
        for (const auto& [element, start] : starts) {
            Outline box;
            ASSERT_TRUE(element->getBBox(&box));
            EXPECT_NEAR(box.getMin().x, start, 1e-6) << element->debugGetClassName();
        }
    };
    draft.change([&] { Drawing::move(worktop, {1, 0, 0}); });
    expectAt(3);
    const GLine axis({3, 0, 0}, {3, 0, 1});
    // Turned by 90 degrees, the left edge would run along x, where a lock that measures in x has
    // no distance to hold. The change has to fail and leave everything at 3.
    const auto rotate = [&] { rotateElements(&doc, {worktop->getId()}, axis, std::numbers::pi / 2); };
    EXPECT_NE(World::changeIn(&doc, rotate), Err_Success);
    expectAt(3);
    // From here on, the wall holds the second cabinet at x = 4, and through the locks the first
    // one and the worktop too. The same drag as before must now come back to 3.
    draft.change([&] { lock(Drawing::refTo(wall), refOf(parts[1], FamilyInstanceReferenceType::Left)); });
    draft.change([&] { Drawing::move(worktop, {1, 0, 0}); });
    expectAt(3);
}

// The worktop is locked to the cabinet below its right end first, then to planes on both sides.
TEST_F(AuthorsPartsTest, APartFollowsTheOutlineThatPlanesHold) {
    loadBlock("Cabinet", 1);
    ElementId width;
    FamilyInstance* part = nullptr;
    draft.change([&] {
        width = draft.addLength("Width", 4);
        const RefPlane *left = author.addPlane(0, 0), *right = author.addPlane(0, 4);
        author.addDimension(left, right, {1, 0, 0})->setSegParamId(author.evaluator, 0, width);
        part = asKindOf<FamilyInstance>(author.place(findType(doc, "Cabinet:Cabinet"), {3, 0, 0}));
        VarSketch* outline = author.addSketch(draft.floor, {{0, 0, 0}, {4, 0, 0}, {4, 1, 0}, {0, 1, 0}});
        ExtrusionElem::create(&doc, outline, 0, 1);
        // Worktop and cabinet are locked while neither is locked to a plane; the dimensions on the
        // next two lines then settle that the outline leads and the cabinet follows.
        lock(refOf(part, FamilyInstanceReferenceType::Right), Drawing::refTo(outline->getCurveElem(1)), outline);
        author.addDimension(left, outline->getCurveElem(3), {1, 0, 0}, outline, true);
        author.addDimension(right, outline->getCurveElem(1), {1, 0, 0}, outline, true);
    });
    const auto expectEnd = [&](double x) {
        Outline box;
        ASSERT_TRUE(part->getBBox(&box));
        EXPECT_NEAR(box.getMax().x, x, 1e-6);
    };
    give(width, 6.0);
    expectEnd(6);
    // A drag of the follower must not pull the outline off its planes: the cabinet returns to the
    // right edge at 6.
    draft.change([&] { Drawing::move(part, {-2, 0, 0}); });
    expectEnd(6);
}

// A worktop and the cabinet below its right end are both locked to the right plane. The wall cupboard has nothing to do
// with them.
TEST_F(AuthorsPartsTest, AnOutlineWithoutRoomLetsOthersMoveAfterUndo) {
    loadBlock("Cabinet", 1);
    ElementId width;
    FamilyInstance* cupboard = nullptr;
    draft.change([&] {
        width = draft.addLength("Width", 4);
        const RefPlane *left = author.addPlane(0, 0), *right = author.addPlane(0, 4);
        author.addDimension(left, right, {1, 0, 0})->setSegParamId(author.evaluator, 0, width);
        const auto* cabinet = asKindOf<FamilyInstance>(author.place(findType(doc, "Cabinet:Cabinet"), {3, 0, 0}));
        lock(refOf(cabinet, FamilyInstanceReferenceType::Right), Drawing::refTo(right));
        VarSketch* outline = author.addSketch(draft.floor, {{0, 0, 0}, {4, 0, 0}, {4, 1, 0}, {0, 1, 0}});
        ExtrusionElem::create(&doc, outline, 0, 1);
        // The cabinet and edge 1 are both held by the right plane, and this lock ties them to each
        // other as well, which closes a loop of three locks with the same answer.
        lock(refOf(cabinet, FamilyInstanceReferenceType::Right), Drawing::refTo(outline->getCurveElem(1)), outline);
        author.addDimension(left, outline->getCurveElem(3), {1, 0, 0}, outline, true);
        author.addDimension(right, outline->getCurveElem(1), {1, 0, 0}, outline, true);
        cupboard = asKindOf<FamilyInstance>(author.place(findType(doc, "Cabinet:Cabinet"), {0, 5, 0}));
        lock(Drawing::refTo(left), refOf(cupboard, FamilyInstanceReferenceType::Left));
    });
    give(width, 0.0);
    EXPECT_NE(takeMessages(doc).find("no length"), std::string::npos);
    give(width, 2.0);
    // Undo takes back the step to 2, so the document is again in the state with Width 0 and an
    // outline without room.
    doc.getTransactions().undo();
    // The cupboard is locked to the left plane alone. Moving it must not bring up the outline
    // again, so the messages stay empty.
    draft.change([&] { Drawing::move(cupboard, {1, 0, 0}); });
    EXPECT_EQ(takeMessages(doc), "");
}

// The cabinet is locked at a distance of 0.5 from the left edge of the worktop.
TEST_F(AuthorsPartsTest, APartKeepsItsSideWhenItIsMirroredOrRotatedWithAnOutline) {
    loadBlock("Cabinet", 1);
    kvo::Set<ElementId> both;
    const FamilyInstance* part = nullptr;
    draft.change([&] {
        part = asKindOf<FamilyInstance>(author.place(findType(doc, "Cabinet:Cabinet"), {2.5, 0, 0}));
        VarSketch* outline = author.addSketch(draft.floor, {{2, 0, 0}, {5, 0, 0}, {5, 1, 0}, {2, 1, 0}});
        both = {part->getId(), ExtrusionElem::create(&doc, outline, 0, 1)->getId()};
        lock(Drawing::refTo(outline->getCurveElem(3)), refOf(part, FamilyInstanceReferenceType::Left));
    });
    const auto expectFrom = [&](double x) {
        Outline box;
        ASSERT_TRUE(part->getBBox(&box));
        EXPECT_NEAR(box.getMin().x, x, 1e-6);
    };
    // Mirroring at x = 0 puts the edge at -2 and the left side of the cabinet, now facing right,
    // at -2.5, so the cabinet spans -3.5 to -2.5. The distance of 0.5 has changed its direction;
    // holding it as before would put that side at -1.5.
    draft.change([&] { EXPECT_EQ(mirrorElements(&doc, both, Plane(XYZ(1, 0, 0), XYZ())), Err_Success); });
    expectFrom(-3.5);
    draft.change(
        [&] { EXPECT_EQ(rotateElements(&doc, both, GLine(XYZ(), XYZ(0, 0, 1)), std::numbers::pi), Err_Success); });
    expectFrom(2.5);
}

// The machine is held by a plane, and the plinth ends at a fixed distance from both of its sides.
TEST_F(AuthorsPartsTest, APlinthFollowsTheMachineThatStandsOnIt) {
    loadBlock("Machine", 2);
    ElementId start;
    const RefPlane* side = nullptr;
    VarSketch* outline = nullptr;
    const ExtrusionElem* plinth = nullptr;
    draft.change([&] {
        start = draft.addLength("Start", 1);
        const RefPlane* wall = author.addPlane(0, 0);
        side = author.addPlane(0, 1);
        author.addDimension(wall, side, {1, 0, 0})->setSegParamId(author.evaluator, 0, start);
        outline = author.addSketch(draft.floor, {{0, 0, 0}, {4, 0, 0}, {4, 1, 0}, {0, 1, 0}});
        // The plinth is finished in a change of its own, because the machine is placed on its top
        // face in the next one and needs that geometry.
        plinth = ExtrusionElem::create(&doc, outline, 0, 0.5);
    });
    draft.change([&] {
        // End face 1 is the top at z = 0.5, and a sketch plane on it carries the machine. The
        // machine thus depends on the plinth for its height, while the locks below make the plinth
        // depend on the machine in x.
        const GeomRef top(plinth->getId(), plinth->getEndFaceId(1));
        const auto* part = asKindOf<FamilyInstance>(
            author.place(findType(doc, "Machine:Machine"), {1, 0, 0.5},
                         author.draw(new SketchPlane(&doc, newGeomOnPlaneRef(top), ElementId()))));
        ASSERT_TRUE(part) << author.reason;
        const GeomRef left = refOf(part, FamilyInstanceReferenceType::Left),
                      right = refOf(part, FamilyInstanceReferenceType::Right);
        lock(left, Drawing::refTo(side));
        // Drawn from 0 to 4 under a machine from 1 to 3, the plinth projects by 1 on either side.
        // With Start at 3 the machine spans 3 to 5 and the plinth 2 to 6.
        lock(left, Drawing::refTo(outline->getCurveElem(3)), outline);
        lock(right, Drawing::refTo(outline->getCurveElem(1)), outline);
    });
    for (const double from : {3.0, 2.0}) {
        give(start, from);
        Outline box;
        ASSERT_TRUE(plinth->getBBox(&box));
        EXPECT_NEAR(box.getMin().x, from - 1, 1e-6);
        EXPECT_NEAR(box.getMax().x, from + 3, 1e-6);
    }
}

// Otherwise, each type of the outer family would store copies of their graphics.
TEST_F(AuthorsPartsTest, TypesOfNestedLampsAreNoLights) {
    FamilyDraft lamp(OST_LightingFixtures);
    lamp.change([&] {
        ExtrusionElem::create(&lamp.doc,
                              lamp.author.addSketch(lamp.floor, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}), 0, 1);
    });
    lamp.addType("L");
    ASSERT_EQ(load(&doc, lamp.doc, "Lamp"), Err_Success);
    draft.nest(findType(doc, "Lamp:L"));
    draft.addType("K");
    ASSERT_EQ(load(draft, "Arm"), Err_Success);
    // The nested lamp must still be visible in the outer type: its block is 1 x 1 x 1. Light
    // sources, in contrast, must not be counted there.
    EXPECT_NEAR(Drawing::volumeOfAll(place("Arm:K")), 1, 1e-6);
    EXPECT_EQ(findType("Arm:K")->getNumLightSources(), 0);
}

// When the first shelf is deleted, the next one takes its place. Deleting the array itself leaves separate shelves.
TEST_F(AuthorsPartsTest, WhatIsLeftOfARowFollowsItsPlanesAndParameters) {
    ElementId width, height;
    BaseArray* row = nullptr;
    ExtrusionElem* first = nullptr;
    draft.change([&] {
        width = author.addParameter("Width", 4), height = author.addParameter("Height", 1);
        author.addDimension(author.addPlane(0, 0), author.addPlane(0, 4), {1, 0, 0})
            ->setSegParamId(author.evaluator, 0, width);
        first = ExtrusionElem::create(&doc, author.addSketch(draft.floor, {{0, 0, 0}, {4, 0, 0}, {4, 1, 0}, {0, 1, 0}}),
                                      0, 1);
        // Binds the height on the first shelf before the array is made; the copies are expected to
        // follow it, later even without the array.
        EXPECT_EQ(PEP::bindProp(first, FORM_END_OFFSET, height), Err_Success);
        row = BaseArray::create(&doc, {first->getId()}, Trf::translation({0, 3, 0}), 4);
    });
    // Sets both values in one change and then looks at the extrusions in the document, not at the
    // members of the array. A leftover or lost shelf shows up in the count, and the check still
    // works once the array is gone. The depth is 1, so a volume is wide * high.
    const auto expectShelves = [&](size_t count, double wide, double high) {
        draft.change([&] { EXPECT_EQ(draft.family->setValues({{width, wide}, {height, high}}), Err_Success); });
        const std::vector<ElementId> shelves = doc.getElementTable().getIds(ExtrusionElem::s_GetARunTimeClass());
        EXPECT_EQ(shelves.size(), count);
        for (ElementId id : shelves)
            EXPECT_NEAR(Drawing::volumeOf(doc.getElement(id)), wide * high, 1e-9);
    };
    expectShelves(4, 5, 2);
    draft.change([&] { doc.deleteElementAndChildren(first->getId()); });
    expectShelves(3, 6, 1);
    // Shortens the row to 2 in one change and removes the array in the next, so the two shelves
    // left must carry the links to the planes and to Height themselves.
    draft.change([&] { EXPECT_EQ(row->setCount(2), Err_Success); });
    draft.change([&] { doc.deleteElementAndChildren(row->getId()); });
    expectShelves(2, 3, 3);
}

// A board between two planes, with a knob on the upright plane at its end. Both are placed again 20 further on, and
// tilted another 20 further on.
TEST_F(AuthorsPartsTest, GroupsFollowTheFirstOneWhenThePlanesAroundThatMove) {
    FamilyDraft knob;
    knob.makeBlockForPlanes({1, 1, 1}, "K");
    ASSERT_EQ(load(&doc, knob.doc, "Knob"), Err_Success);
    ElementId width;
    std::vector<ElementId> boards, knobs;
    draft.change([&] {
        width = draft.addLength("Width", 4);
        const RefPlane *left = author.addPlane(0, 0), *right = author.addPlane(0, 4);
        author.addDimension(left, right, {1, 0, 0})->setSegParamId(author.evaluator, 0, width);
        const Element* board = ExtrusionElem::create(
            &doc, author.addSketch(draft.floor, {{0, 0, 0}, {4, 0, 0}, {4, 1, 0}, {0, 1, 0}}), 0, 1);
        const Element* part = author.place(findType(doc, "Knob:K"), {4, 0, 0}, author.addSketchPlane(right));
        ASSERT_TRUE(part);
        ElementGroup* group = ElementGroup::create(&doc, {board->getId(), part->getId()}, "Board");
        // The third place tilts the group: y becomes z and z becomes -y, while x stays. The
        // expectations for x therefore hold for the three places with an offset of 20 from one to
        // the next.
        for (const ElementGroup* place : {group, group->place(Trf::translation({20, 0, 0})),
                                          group->place(Trf({1, 0, 0}, {0, 0, 1}, {0, -1, 0}, {40, 0, 0}))})
            for (const auto& [index, id] : place->getMembers())
                if (doc.getElementAs<ExtrusionElem>(id))
                    boards.push_back(id);
                else if (doc.getElementAs<FamilyInstance>(id))
                    knobs.push_back(id);
    });
    ASSERT_EQ(boards.size() + knobs.size(), 6u);
    for (const double wide : {6.0, 3.0}) {
        // An interim value of wide + 2 is followed by wide, so copies that were updated for the
        // first value must be updated again.
        draft.change([&] {  // two values in one transaction
            for (const double value : {wide + 2, wide})
                EXPECT_EQ(draft.family->setValue(width, value), Err_Success);
        });
        for (const int place : {0, 1, 2}) {
            Outline board, part;
            ASSERT_TRUE(doc.getElement(boards[place])->getBBox(&board) && doc.getElement(knobs[place])->getBBox(&part));
            EXPECT_NEAR(board.getMin().x, 20 * place, 1e-6) << wide;
            EXPECT_NEAR(board.getMax().x, 20 * place + wide, 1e-6) << wide;
            EXPECT_NEAR(part.getMin().x, 20 * place + wide, 1e-6) << wide;
        }
    }
    draft.addType("A");
    ASSERT_EQ(load(draft, "Boards"), Err_Success);
    place("Boards:A");
    EXPECT_EQ(set(findType("Boards:A"), "Width", 5.0), Err_Success);
    // With a width of 5, the last knob starts at 40 + 5 and is 1 wide, which gives 46 for the
    // whole.
    EXPECT_NEAR(sizeOf(findType("Boards:A")).x, 46, 1e-6);
}

// A knob is constrained across and along the door, and both sizes change at once.
TEST_F(AuthorsPartsTest, APartFollowsTwoPlanesAtOnce) {
    constexpr FamilyPredefRef::RefName kNames[] = {FamilyPredefRef::Left, FamilyPredefRef::Front};
    constexpr FamilyInstanceReferenceType::Enum kKinds[] = {FamilyInstanceReferenceType::Left,
                                                            FamilyInstanceReferenceType::Front};
    FamilyDraft knob;
    knob.change([&] {
        for (const int axis : {0, 1})
            knob.author.addPlane(axis, 0)->setReferenceName(kNames[axis]);
        ExtrusionElem::create(&knob.doc,
                              knob.author.addSketch(knob.floor, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}), 0, 1);
    });
    knob.addType("K");
    ASSERT_EQ(load(&doc, knob.doc, "Knob"), Err_Success);
    FamilyInstance* part = nullptr;
    ElementId sizes[2];
    draft.change([&] {
        part = asKindOf<FamilyInstance>(author.place(findType(doc, "Knob:K"), {0, 10, 0}));
        for (const int axis : {0, 1}) {
            sizes[axis] = draft.addLength(axis ? "Depth" : "Width", 5);
            const RefPlane *near = author.addPlane(axis, 0), *far = author.addPlane(axis, 5);
            author.addDimension(near, far, vecGetBasis(axis))->setSegParamId(author.evaluator, 0, sizes[axis]);
            GeomRef side;
            ASSERT_TRUE(part->convertPickToGeomRef(*part->getReferences(kKinds[axis])[0], &side));
            // The knob stands at (0, 10), so its left side is 5 before the far plane in x and its
            // front 5 beyond the one in y. Both distances must keep their sign.
            LinearConstraint::create(&doc, {Drawing::refTo(far), side}, vecGetBasis(axis), {0, 0, 1})
                ->setSegLocked(author.evaluator, 0, true);
        }
    });
    for (const double more : {2.0, 1.0, 3.0}) {
        draft.change([&] {
            // The two sizes grow by different amounts, so a mix-up of the axes would show: for
            // more = 2 the knob moves from (0, 10) to (2, 14).
            EXPECT_EQ(draft.family->setValues({{sizes[0], 5 + more}, {sizes[1], 5 + 2 * more}}), Err_Success);
        });
        Outline box;
        ASSERT_TRUE(part->getBBox(&box));
        EXPECT_LT(vecDist(box.getMin(), {more, 10 + 2 * more, 0}), 1e-6) << more;
    }
}

TEST_F(AuthorsPartsTest, PartsBetweenEqualSegmentsAreSpacedEvenly) {
    FamilyDraft knob;
    knob.change([&] {
        knob.author.addPlane(0, 0)->setReferenceName(FamilyPredefRef::CenterLeftRight);
        ExtrusionElem::create(&knob.doc,
                              knob.author.addSketch(knob.floor, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}), 0, 1);
    });
    knob.addType("K");
    ASSERT_EQ(load(&doc, knob.doc, "Knob"), Err_Success);
    FamilyInstance* const parts[] = {draft.nest(findType(doc, "Knob:K")), draft.nest(findType(doc, "Knob:K"))};
    ElementId width;
    draft.change([&] {
        width = draft.addLength("Width", 6);
        const RefPlane *left = author.addPlane(0, 0), *right = author.addPlane(0, 6);
        author.addDimension(left, right, {1, 0, 0})->setSegParamId(author.evaluator, 0, width);
        constexpr auto kMiddle = FamilyInstanceReferenceType::CenterLeftRight;
        const Arr<GeomRef> refs = {Drawing::refTo(left), refOf(parts[0], kMiddle), refOf(parts[1], kMiddle),
                                   Drawing::refTo(right)};
        // Four references give three equal segments. Their sum is fixed by Width, so the knobs go
        // to a third and two thirds: 2 and 4 for 6, 3 and 6 for 9.
        LinearConstraint::create(&doc, refs, {1, 0, 0}, {0, 0, 1})->setSegsEqual(true);
    });
    const auto expectThirds = [&](double wide, const char* when) {
        for (const int i : {0, 1})
            EXPECT_NEAR(parts[i]->getTrf().getOrigin().x, wide * (i + 1) / 3, 1e-6) << when << ", " << i;
    };
    expectThirds(6, "drawn");
    give(width, 9.0);
    expectThirds(9, "wider");
    // A dragged knob would make the segments unequal, so it must return to 3.
    draft.change([&] { Drawing::move(parts[0], {1, 0, 0}); });
    expectThirds(9, "dragged");
}

// One that is locked at a single edge moves with its plane instead.
TEST_F(AuthorsPartsTest, APartLockedAtBothEdgesStretchesBetweenPlanes) {
    FamilyDraft board;
    board.change([&] {
        board.addBox(board.addLength("Width", 4, true), board.addLength("Depth", 1),
                     board.addLength("Height", 1, true));
        for (const ElementId id : board.doc.getElementTable().getIds(RefPlane::s_GetARunTimeClass()))
            if (auto* plane = board.doc.getElementAs<RefPlane>(id); std::fabs(plane->getNrmVec().x) > 0.9)
                plane->setReferenceName(plane->getOrigin().x < 1 ? FamilyPredefRef::Left : FamilyPredefRef::Right);
    });
    board.addType("B");
    ASSERT_EQ(load(&doc, board.doc, "Board"), Err_Success);
    FamilyInstance *part = draft.nest(findType(doc, "Board:B")), *other = draft.nest(findType(doc, "Board:B"));
    ElementId width, height;
    draft.change([&] {
        width = draft.addLength("Width", 4), height = draft.addLength("Height", 1);
        EXPECT_EQ(PEP::bindProp(part, paramOf(part, "Height"), height), Err_Success);
        const RefPlane *left = author.addPlane(0, 0), *right = author.addPlane(0, 4);
        author.addDimension(left, right, {1, 0, 0})->setSegParamId(author.evaluator, 0, width);
        using Edge = FamilyInstanceReferenceType;
        // Here board is the placed part from the tuple and hides the draft of the same name. The
        // first part gets a lock on both edges, the other on its right edge.
        for (const auto& [plane, board, edge] :
             {std::tuple(left, part, Edge::Left), {right, part, Edge::Right}, {right, other, Edge::Right}})
            LinearConstraint::create(&doc, {Drawing::refTo(plane), refOf(board, edge)}, {1, 0, 0}, {0, 0, 1})
                ->setSegLocked(author.evaluator, 0, true);
    });
    for (const double wide : {6.0, 3.0}) {
        draft.change([&] { EXPECT_EQ(draft.family->setValues({{width, wide}, {height, wide / 2}}), Err_Success); });
        Outline box;
        ASSERT_TRUE(part->getBBox(&box));
        EXPECT_NEAR(box.getMin().x, 0, 1e-6) << wide;
        EXPECT_NEAR(box.getMax().x, wide, 1e-6) << wide;
        EXPECT_NEAR(box.getSize().z, wide / 2, 1e-6) << wide;
        ASSERT_TRUE(other->getBBox(&box));
        // Held at the right edge alone, this board keeps its own width of 4: with the plane at 6
        // it spans 2 to 6, with the plane at 3 it spans -1 to 3.
        EXPECT_NEAR(box.getMin().x, wide - 4, 1e-6) << wide;
        EXPECT_NEAR(box.getMax().x, wide, 1e-6) << wide;
    }
}

TEST_F(AuthorsPartsTest, APartAlongALineStretchesBetweenPlanes) {
    FamilyDraft busbar;
    busbar.change([&] {
        busbar.family->setCurveBased(true);
        // The length of the line is itself the parameter for the width of the box, so the sides
        // named below sit at the two ends of the line.
        busbar.family->addUserParam(FAMILY_LINE_LENGTH_PARAM, 3.0);
        busbar.addBox(FAMILY_LINE_LENGTH_PARAM, busbar.addLength("Depth", 1), busbar.addLength("Height", 1));
        nameSides(&busbar);
    });
    busbar.addType("B");
    ASSERT_EQ(load(&doc, busbar.doc, "Busbar"), Err_Success);
    FamilyInstance* part = nullptr;
    draft.change([&] {
        // Placed along a line from 0.5 to 3.5, the part keeps 0.5 free from the planes at 0 and 4
        // drawn below. With the right plane at 6 it must span 0.5 to 5.5.
        part = asKindOf<FamilyInstance>(author.placeAlong(author.findType("Busbar", "B"), {0.5, 0, 0}, {3.5, 0, 0}));
    });
    ASSERT_TRUE(part);
    ElementId width;
    draft.change([&] {
        width = draft.addLength("Width", 4);
        const RefPlane *left = author.addPlane(0, 0), *right = author.addPlane(0, 4);
        author.addDimension(left, right, {1, 0, 0})->setSegParamId(author.evaluator, 0, width);
        lock(Drawing::refTo(left), refOf(part, FamilyInstanceReferenceType::Left));
        lock(Drawing::refTo(right), refOf(part, FamilyInstanceReferenceType::Right));
    });
    for (const double wide : {6.0, 3.0}) {
        give(width, wide);
        Outline box;
        ASSERT_TRUE(part->getBBox(&box));
        EXPECT_NEAR(box.getMin().x, 0.5, 1e-6) << wide;
        EXPECT_NEAR(box.getMax().x, wide - 0.5, 1e-6) << wide;
    }
}

TEST_F(AuthorsPartsTest, APaneLockedOnAllSidesStretchesBothWays) {
    FamilyDraft pane;
    pane.change([&] {
        pane.addBox(pane.addLength("Width", 4, true), pane.addLength("Depth", 2, true), pane.addLength("Height", 1));
        for (const ElementId id : pane.doc.getElementTable().getIds(RefPlane::s_GetARunTimeClass()))
            if (auto* plane = pane.doc.getElementAs<RefPlane>(id); std::fabs(plane->getNrmVec().z) < 0.1) {
                // Planes with a normal along z were filtered out, so what is not across x is
                // across y. The names are numbered 0 and 2 for x, 3 and 5 for y, and the locks
                // below use the same numbers.
                const int axis = std::fabs(plane->getNrmVec().x) > 0.9 ? 0 : 1;
                plane->setReferenceName(FamilyPredefRef::RefName(3 * axis + (plane->getOrigin()[axis] < 1 ? 0 : 2)));
            }
    });
    pane.addType("P");
    ASSERT_EQ(load(&doc, pane.doc, "Pane"), Err_Success);
    const FamilyInstance* part = draft.nest(findType(doc, "Pane:P"));  // at y = 10
    ElementId sizes[2];
    draft.change([&] {
        for (const int axis : {0, 1}) {
            const double from = 10 * axis, size = 4 - 2 * axis;
            sizes[axis] = draft.addLength(axis ? "Depth" : "Width", size);
            const RefPlane* planes[] = {author.addPlane(axis, from), author.addPlane(axis, from + size)};
            author.addDimension(planes[0], planes[1], vecGetBasis(axis))
                ->setSegParamId(author.evaluator, 0, sizes[axis]);
            for (const int side : {0, 1})
                LinearConstraint::create(
                    &doc,
                    {Drawing::refTo(planes[side]), refOf(part, FamilyInstanceReferenceType::Enum(3 * axis + 2 * side))},
                    vecGetBasis(axis), {0, 0, 1})
                    ->setSegLocked(author.evaluator, 0, true);
        }
    });
    // Width and depth change together, so four locks have to be met in one step. The near planes
    // stay, which keeps the corner at (0, 10, 0).
    for (const XYZ& size : {XYZ(6, 5, 1), XYZ(3, 1, 1)}) {
        draft.change([&] {
            EXPECT_EQ(draft.family->setValues({{sizes[0], size.x}, {sizes[1], size.y}}), Err_Success);
        });
        Outline box;
        ASSERT_TRUE(part->getBBox(&box));
        EXPECT_LT(vecDist(box.getMin(), {0, 10, 0}), 1e-6) << size.x;
        EXPECT_LT(vecDist(box.getSize(), size), 1e-6) << size.x;
    }
}

TEST_F(AuthorsPartsTest, APaneStretchesBetweenPostsThatBothMove) {
    FamilyDraft pane;
    pane.change([&] {
        pane.addBox(pane.addLength("Width", 4, true), pane.addLength("Depth", 1), pane.addLength("Height", 1, true));
        for (const ElementId id : pane.doc.getElementTable().getIds(RefPlane::s_GetARunTimeClass()))
            if (auto* plane = pane.doc.getElementAs<RefPlane>(id); std::fabs(plane->getNrmVec().x) > 0.9)
                plane->setReferenceName(plane->getOrigin().x < 1 ? FamilyPredefRef::Left : FamilyPredefRef::Right);
    });
    pane.addType("P");
    ASSERT_EQ(load(&doc, pane.doc, "Pane"), Err_Success);
    FamilyInstance* const parts[] = {draft.nest(findType(doc, "Pane:P")), draft.nest(findType(doc, "Pane:P"))};
    ElementId start, width, height;
    draft.change([&] {
        start = draft.addLength("Start", 1), width = draft.addLength("Width", 4), height = draft.addLength("Height", 1);
        RefPlane* origin = author.addPlane(0, -1);
        origin->setDefinesOrigin(true);
        const RefPlane* posts[] = {author.addPlane(0, 0), author.addPlane(0, 4)};
        author.addDimension(origin, posts[0], {1, 0, 0})->setSegParamId(author.evaluator, 0, start);
        author.addDimension(posts[0], posts[1], {1, 0, 0})->setSegParamId(author.evaluator, 0, width);
        for (const int first : {0, 1}) {  // the side that is locked first
            EXPECT_EQ(PEP::bindProp(parts[first], paramOf(parts[first], "Height"), height), Err_Success);
            // One pane gets its left lock first and the other its right lock. The result must not
            // depend on that order, so the same expectations apply to both.
            for (const int side : {first, 1 - first})
                LinearConstraint::create(
                    &doc,
                    {Drawing::refTo(posts[side]), refOf(parts[first], FamilyInstanceReferenceType::Enum(2 * side))},
                    {1, 0, 0}, {0, 0, 1})
                    ->setSegLocked(author.evaluator, 0, true);
        }
    });
    constexpr struct {
        const char* change;
        double start, width, height;
    } kCases[] = {{"wider and higher", 1, 6, 2},   {"moved", 3, 6, 2},         {"moved and higher", 2, 6, 3},
                  {"moved and narrower", 4, 3, 3}, {"all of them", 0.5, 5, 1}, {"as drawn", 1, 4, 1},
                  {"wider and higher", 1, 6, 2},   {"as drawn", 1, 4, 1}};  // with types that exist already
    // The left post stands at start - 1: for "moved and narrower", a start of 4 and a width of 3
    // give a pane from 3 to 6.
    for (const auto& c : kCases) {
        draft.change([&] {
            EXPECT_EQ(draft.family->setValues({{start, c.start}, {width, c.width}, {height, c.height}}), Err_Success);
        });
        for (const FamilyInstance* part : parts) {
            Outline box;
            ASSERT_TRUE(part->getBBox(&box));
            EXPECT_LT(vecDist(box.getMin(), {c.start - 1, 10, 0}), 1e-6) << c.change;
            EXPECT_LT(vecDist(box.getSize(), {c.width, 1, c.height}), 1e-6) << c.change;
        }
    }
}

// Both posts take another width while the fence gets shorter. A spacer keeps the second one away from its plane.
TEST_F(AuthorsPartsTest, ARailFitsBetweenPostsThatGetWider) {
    loadBar();
    ElementId size, length;
    draft.change([&] {
        size = draft.addLength("Post", 1), length = draft.addLength("Length", 6.25);
        const RefPlane *left = author.addPlane(0, 0), *right = author.addPlane(0, 6.25);
        author.addDimension(left, right, {1, 0, 0})->setSegParamId(author.evaluator, 0, length);
        std::vector<GeomRef> sides{Drawing::refTo(left)};
        // The pairs give the place and an own width; 0 marks a post, whose width is bound to Post.
        // In order: post 0 to 1, rail 1 to 5, post 5 to 6, spacer 6 to 6.25.
        for (const auto& [x, own] : {std::pair(0.0, 0.0), {1.0, 4.0}, {5.0, 0.0}, {6.0, 0.25}}) {
            auto* part = asKindOf<FamilyInstance>(author.place(author.findType("Bar", "B"), {x, 0, 0}));
            ASSERT_TRUE(part) << author.reason;
            const DoubleParameterValue width(own);
            EXPECT_EQ(own > 0 ? part->setParameterValue(paramOf(part, "Width"), &width)
                              : PEP::bindProp(part, paramOf(part, "Width"), size),
                      Err_Success);
            sides.push_back(refOf(part, FamilyInstanceReferenceType::Left));
            sides.push_back(refOf(part, FamilyInstanceReferenceType::Right));
        }
        sides.push_back(Drawing::refTo(right));
        // In sides, the left plane has index 0, left and right of the four parts have 1 to 8, and
        // the right plane has 9. The first five pairs close the joints from plane to plane; 6 and
        // 9 also hold the second post 0.25 away from the right plane, the width of the spacer.
        for (const auto& [from, to] : {std::pair(0, 1), {2, 3}, {4, 5}, {6, 7}, {8, 9}, {6, 9}})
            LinearConstraint::create(&doc, {sides[from], sides[to]}, {1, 0, 0}, {0, 0, 1})
                ->setSegLocked(author.evaluator, 0, true);
    });
    draft.addType("Thin");
    // For Thick, posts of 1.5 and the spacer of 0.25 take 3.25 of 4.25, so the rail has to shrink
    // from 4 to 1 while the posts grow.
    draft.addType("Thick", {{size, 1.5}, {length, 4.25}});
    ASSERT_EQ(load(draft, "Fence"), Err_Success);
    for (const auto& [type, volume] : {std::pair("Fence:Thin", 6.25), {"Fence:Thick", 4.25}}) {
        ASSERT_TRUE(findType(type)) << type;
        const FamilyInstance* fence = place(type);
        // Parts are 1 deep and 1 high and stand without gaps or overlaps, so volume and length are
        // the same number.
        EXPECT_NEAR(Drawing::volumeOfAll(fence), volume, 1e-6) << type;
        EXPECT_NEAR(sizeOf(fence).x, volume, 1e-6) << type;
    }
}

// One of them has a width of its own.
TEST_F(AuthorsPartsTest, ALongRowOfBoardsStaysTogetherWhenTheirWidthsChange) {
    constexpr int kNumber = 40, kOwn = 5;
    loadBar();
    FamilyInstance* boards[kNumber];
    ElementId width;
    draft.change([&] {
        width = draft.addLength("Board", 1);
        // This is the reference that the next board is locked to: first the plane, then the right
        // side of the board before. The result is a chain in which a new width near the start
        // moves the boards after it.
        GeomRef end = Drawing::refTo(author.addPlane(0, 0));
        for (int i = 0; i < kNumber; ++i) {
            auto* board = boards[i] =
                asKindOf<FamilyInstance>(author.place(author.findType("Bar", "B"), {1.0 * i, 0, 0}));
            ASSERT_TRUE(board) << author.reason;
            if (i != kOwn) {
                EXPECT_EQ(PEP::bindProp(board, paramOf(board, "Width"), width), Err_Success);
            }
            lock(end, refOf(board, FamilyInstanceReferenceType::Left));
            end = refOf(board, FamilyInstanceReferenceType::Right);
        }
    });
    const auto expectWidths = [&](double others, double own) {
        for (int i = 0; i < kNumber; ++i) {
            Outline box;
            ASSERT_TRUE(boards[i]->getBBox(&box));
            // Boards after number 5 are shifted by the difference between its width and the
            // others. With 1.5 and 1, board 6 starts at 6 * 1.5 - 0.5 = 8.5; with 1.5 and 3 it
            // starts at 10.5.
            EXPECT_NEAR(box.getMin().x, i * others + (i > kOwn ? own - others : 0), 1e-6) << i;
            EXPECT_NEAR(box.getSize().x, i == kOwn ? own : others, 1e-6) << i;
        }
    };
    give(width, 1.5);
    expectWidths(1.5, 1);
    EXPECT_EQ(set(boards[kOwn], "Width", 3.0), Err_Success);
    expectWidths(1.5, 3);
}

// The uprights are spaced evenly, and the shelf is 0.5 away from both.
TEST_F(AuthorsPartsTest, AShelfFitsBetweenEvenlySpacedUprights) {
    loadBar();
    ElementId width;
    RefPlane* sides[2] = {};
    FamilyInstance* parts[3] = {};
    draft.change([&] {
        width = draft.addLength("Width", 9);
        for (const int i : {0, 1})
            sides[i] = author.addPlane(0, 9 * i);
        author.addDimension(sides[0], sides[1], {1, 0, 0})->setSegParamId(author.evaluator, 0, width);
        // Places the bars at 3, 4.5 and 6. The uprights are parts 0 and 2, and the shelf, part 1,
        // has a gap of 0.5 on either side.
        for (const int i : {0, 1, 2})
            parts[i] = asKindOf<FamilyInstance>(author.place(author.findType("Bar", "B"), {3 + 1.5 * i, 0, 0}));
    });
    const auto left = [](const FamilyInstance* part) { return refOf(part, FamilyInstanceReferenceType::Left); };
    const auto right = [](const FamilyInstance* part) { return refOf(part, FamilyInstanceReferenceType::Right); };
    draft.change([&] {
        LinearConstraint::create(&doc,
                                 {Drawing::refTo(sides[0]), left(parts[0]), left(parts[2]), Drawing::refTo(sides[1])},
                                 {1, 0, 0}, {0, 0, 1})
            ->setSegsEqual(true);
        lock(right(parts[0]), left(parts[1]));
        lock(right(parts[1]), left(parts[2]));
    });
    const auto expectParts = [&](double wide) {
        // At 12 the uprights start at 4 and 8, so the shelf spans 5.5 to 7.5 and is 2 wide instead
        // of 1.
        const double ends[][2] = {
            {wide / 3, wide / 3 + 1}, {wide / 3 + 1.5, wide * 2 / 3 - 0.5}, {wide * 2 / 3, wide * 2 / 3 + 1}};
        for (const int i : {0, 1, 2}) {
            Outline box;
            ASSERT_TRUE(parts[i]->getBBox(&box));
            EXPECT_NEAR(box.getMin().x, ends[i][0], 1e-6) << wide;
            EXPECT_NEAR(box.getMax().x, ends[i][1], 1e-6) << wide;
        }
    };
    give(width, 12.0);
    expectParts(12);
    // Dragging the plane by 3 changes the width from 12 to 15, and the equal spacing has to follow
    // as it does after a new value.
    draft.change([&] { Drawing::move(sides[1], {3, 0, 0}); });
    expectParts(15);
}

// Its left side is against one plane, its sloping front against another. Later, a box is locked to it, too.
TEST_F(AuthorsPartsTest, ATriangularShelfFollowsBothOfItsPlanes) {
    // Unit vectors at right angles: 0.8 * 0.6 - 0.6 * 0.8 = 0. The front passes (0, 4) in the
    // direction of along and reaches (3, 0) after a length of 5, which is the sloping edge of the
    // triangle.
    const XYZ normal(0.8, 0.6, 0), along(0.6, -0.8, 0);
    const auto addFront = [&](Drawing& drawing) {
        return drawing.draw(
            new RefPlane(drawing.paper, ElementId(), ElementId(), {0, 0, 1}, {0, 4, 0}, XYZ(0, 4, 0) + along));
    };
    FamilyDraft shelf;
    shelf.change([&] {
        shelf.author.addPlane(0, 0)->setReferenceName(FamilyPredefRef::Left);
        addFront(shelf.author)->setReferenceName(FamilyPredefRef::Front);
        ExtrusionElem::create(&shelf.doc, shelf.author.addSketch(shelf.floor, {{0, 0, 0}, {3, 0, 0}, {0, 4, 0}}), 0, 1);
    });
    shelf.addType("S");
    ASSERT_EQ(load(&doc, shelf.doc, "Shelf"), Err_Success);
    loadBlock("Box", 1);
    ElementId start;
    const FamilyInstance* part = nullptr;
    draft.change([&] {
        start = draft.addLength("Start", 1);
        const RefPlane *origin = author.addPlane(0, -1), *side = author.addPlane(0, 0), *front = addFront(author);
        author.addDimension(origin, side, {1, 0, 0})->setSegParamId(author.evaluator, 0, start);
        part = asKindOf<FamilyInstance>(author.place(author.findType("Shelf", "S"), {0, 0, 0}));
        lock(Drawing::refTo(side), refOf(part, FamilyInstanceReferenceType::Left));
        // The distance is measured along the normal of the slope, as neither the x nor the y axis
        // is perpendicular to it. That is why the helper lock, which takes an axis, is not used.
        LinearConstraint::create(&doc, {Drawing::refTo(front), refOf(part, FamilyInstanceReferenceType::Front)}, normal,
                                 {0, 0, 1})
            ->setSegLocked(author.evaluator, 0, true);
    });
    const auto expectAt = [&](double x) {
        give(start, x + 1);
        Outline box;
        ASSERT_TRUE(part->getBBox(&box));
        // The shelf may slide along the front, which means 0.8 * dx + 0.6 * dy = 0. Moving x to
        // 1.5 takes y to -2, and 3 takes it to -4.
        EXPECT_TRUE(vecAlmostEqual(box.getMin(), {x, -x * normal.x / normal.y, 0}, 1e-6)) << box.getMin().y;
    };
    expectAt(1.5);
    draft.change([&] {
        const auto* box = asKindOf<FamilyInstance>(author.place(author.findType("Box", "Box"), {0.5, 0, 0}));
        // The box ends at 1.5, where the left side of the shelf is now. It is locked to nothing
        // else, so it must give way and not stop the shelf from following its planes.
        lock(refOf(part, FamilyInstanceReferenceType::Left), refOf(box, FamilyInstanceReferenceType::Right));
    });
    expectAt(3);
}

TEST_F(RowOfBars, FollowsTheBarThatIsDragged) {
    // The moves add up: a drag of 2 on the first, the middle and the last bar puts the row at 2, 4
    // and 6.
    for (const int dragged : {0, 1, 2}) {
        draft.change([&] { Drawing::move(bars[dragged], {2, 0, 0}); });
        expectAt(2 * (dragged + 1));
    }
}

TEST_F(RowOfBars, FollowsThePlaneFromWhichItsDistanceIsLabelled) {
    RefPlane* wall = nullptr;
    draft.change([&] {
        wall = author.addPlane(0, -1);
        // The distance of 1 carries a parameter instead of a lock. It has to hold the row to the
        // wall in the same manner when the wall is moved.
        LinearConstraint::create(&doc, {Drawing::refTo(wall), refOf(bars[0], FamilyInstanceReferenceType::Left)},
                                 {1, 0, 0}, {0, 0, 1})
            ->setSegParamId(author.evaluator, 0, draft.addLength("Distance", 1));
    });
    for (const double x : {-2.0, 3.0}) {
        // The wall goes to x - 1, since the row stands 1 further on; subtracting its present place
        // turns that target into an offset.
        draft.change([&] { Drawing::move(wall, {x - 1 - wall->getOrigin().x, 0, 0}); });
        expectAt(x);
    }
}

TEST_F(RailToAnOutline, ARailReachesAnOutlineThatMovesInTheSameChange) {
    const FamilyInstance* rail = nullptr;
    draft.change([&] {
        addPlanes();
        VarSketch* post = addOutline(3);
        author.addDimension(planes[1], post->getCurveElem(3), {1, 0, 0}, post, true);
        rail = placeBar(1);
        ASSERT_TRUE(rail) << author.reason;
        lockRail(rail, post);
    });
    expectRailAfterMove(rail);
}

// The cap follows its post in x, and leads it in y.
TEST_F(RailToAnOutline, APartFollowsAnOutlineThatItLeadsInAnotherDirection) {
    const FamilyInstance *rail = nullptr, *post = nullptr;
    draft.change([&] {
        addPlanes();
        VarSketch* cap = addOutline(4);
        post = placeBar(3);
        rail = placeBar(1);
        ASSERT_TRUE(post && rail) << author.reason;
        // In x the order is plane, post, cap, rail; in y the post follows the cap. Taken per part
        // this is a circle, taken per direction it is not.
        lock(Drawing::refTo(planes[1]), refOf(post, FamilyInstanceReferenceType::Left));
        lock(refOf(post, FamilyInstanceReferenceType::Right), Drawing::refTo(cap->getCurveElem(3)), cap);
        lock(Drawing::refTo(cap->getCurveElem(0)), refOf(post, FamilyInstanceReferenceType::Front), nullptr, 1);
        // The cap stands at 4, 2 from the right side of the rail. With End at 10 the post spans 10
        // to 11, the cap starts at 11 and the rail ends at 9.
        lockRail(rail, cap);
    });
    expectRailAfterMove(rail);
}

// The rail leads the outline in y. Until it has moved down, the outline would have no depth.
TEST_F(RailToAnOutline, ARailCanMakeRoomForTheOutlineThatItFollows) {
    ElementId front, back;
    const FamilyInstance* rail = nullptr;
    draft.change([&] {
        addPlanes();
        front = draft.addLength("Front", 1), back = draft.addLength("Back", 3);
        const RefPlane *origin = author.addPlane(1, 0), *low = author.addPlane(1, 1), *high = author.addPlane(1, 3);
        author.addDimension(origin, low, {0, 1, 0})->setSegParamId(author.evaluator, 0, front);
        author.addDimension(origin, high, {0, 1, 0})->setSegParamId(author.evaluator, 0, back);
        rail = placeBar(1);
        ASSERT_TRUE(rail) << author.reason;
        const GeomRef side = refOf(rail, FamilyInstanceReferenceType::Front);
        // The rail has its front at y = 0, 1 below the low plane. The lower edge of the post is
        // locked 1 above that front, so it ends up level with the plane, though it is reached
        // through the rail.
        lock(Drawing::refTo(low), side, nullptr, 1);
        VarSketch* post = author.addSketch(draft.floor, {{3, 1, 0}, {4, 1, 0}, {4, 3, 0}, {3, 3, 0}});
        author.addDimension(planes[1], post->getCurveElem(3), {1, 0, 0}, post, true);
        author.addDimension(post->getCurveElem(3), post->getCurveElem(1), {1, 0, 0}, post, true);
        author.addDimension(high, post->getCurveElem(2), {0, 1, 0}, post, true);
        lock(side, Drawing::refTo(post->getCurveElem(0)), post, 1);
        ExtrusionElem::create(&doc, post, 0, 1);
        lockRail(rail, post);
    });
    draft.change([&] {
        // Front 0.5 and Back 1 leave the post a depth of 0.5. With the rail still in its old
        // place, the lower edge would stay at y = 1, the new place of the upper one.
        EXPECT_EQ(draft.family->setValues({{start, 6.0}, {end, 10.0}, {front, 0.5}, {back, 1.0}}), Err_Success);
    });
    Outline box;
    ASSERT_TRUE(rail->getBBox(&box));
    EXPECT_NEAR(box.getMin().x, 6, 1e-6);
    EXPECT_NEAR(box.getMax().x, 9, 1e-6);
}

// It is as wide as twice the distance between the planes that hold its middle and one side.
TEST_F(AuthorsPartsTest, APaneLockedAtItsMiddleAndOneSideIsStretchedAndMoved) {
    FamilyDraft pane;
    pane.change([&] {
        const ElementId width = pane.addLength("Width", 2, true);
        RefPlane* planes[3];
        // The middle plane is drawn first. Index i stands at x = i - 1 and gets the name with
        // number i: 0 is the left side, 1 the centre, 2 the right side.
        for (const int i : {1, 0, 2}) {
            planes[i] = pane.author.addPlane(0, i - 1);
            planes[i]->setReferenceName(FamilyPredefRef::RefName(i));
        }
        const auto ref = [&](int i) { return Drawing::refTo(planes[i]); };
        LinearConstraint::create(&pane.doc, {ref(0), ref(1), ref(2)}, {1, 0, 0}, {0, 0, 1})->setSegsEqual(true);
        pane.author.addDimension(planes[0], planes[2], {1, 0, 0})->setSegParamId(pane.author.evaluator, 0, width);
        VarSketch* outline = pane.author.addSketch(pane.floor, {{-1, 0, 0}, {1, 0, 0}, {1, 1, 0}, {-1, 1, 0}});
        for (const int i : {0, 2})
            pane.author.addDimension(planes[i], outline->getCurveElem(3 - i), {1, 0, 0}, outline, true);
        ExtrusionElem::create(&pane.doc, outline, 0, 1);
    });
    pane.addType("P");
    ASSERT_EQ(load(&doc, pane.doc, "Pane"), Err_Success);
    using Side = FamilyInstanceReferenceType;
    FamilyInstance* parts[4];  // the second and fourth are held at the left, the last two between equal segments
    for (FamilyInstance*& part : parts)
        part = draft.nest(findType(doc, "Pane:P"));
    ElementId place, half;
    draft.change([&] {
        place = draft.addLength("Place", 3), half = draft.addLength("Half", 1);
        RefPlane* origin = author.addPlane(0, 0);
        origin->setDefinesOrigin(true);
        const RefPlane *middle = author.addPlane(0, 3), *sides[] = {author.addPlane(0, 4), author.addPlane(0, 2)},
                       *far = author.addPlane(0, 6);
        author.addDimension(origin, middle, {1, 0, 0})->setSegParamId(author.evaluator, 0, place);
        for (const RefPlane* side : sides)
            author.addDimension(middle, side, {1, 0, 0})->setSegParamId(author.evaluator, 0, half);
        // Puts a reference halfway between the origin and far. Applied to the middle plane, it
        // makes far follow at twice Place, as far has no labelled dimension of its own; applied to
        // the centre of a part, it then brings that part to Place too.
        const auto space = [&](const GeomRef& between) {
            LinearConstraint::create(&doc, {Drawing::refTo(origin), between, Drawing::refTo(far)}, {1, 0, 0}, {0, 0, 1})
                ->setSegsEqual(true);
        };
        const auto lock = [&](const RefPlane* plane, const GeomRef& ref) {
            LinearConstraint::create(&doc, {Drawing::refTo(plane), ref}, {1, 0, 0}, {0, 0, 1})
                ->setSegLocked(author.evaluator, 0, true);
        };
        space(Drawing::refTo(middle));
        for (const int i : {0, 1, 2, 3}) {
            // The panes are nested around x = 0. Moved by 3, they span 2 to 4 and touch the
            // planes, so the locks hold a distance of 0.
            Drawing::move(parts[i], {3, 0, 0});
            const GeomRef centre = refOf(parts[i], Side::CenterLeftRight);
            i < 2 ? lock(middle, centre) : space(centre);
            // sides[0] is right of the middle and sides[1] left of it, so even parts are held at
            // the right and odd ones at the left.
            lock(sides[i % 2], refOf(parts[i], i % 2 ? Side::Left : Side::Right));
        }
    });
    // The steps change the width alone, the place alone, or both, and one pair comes up twice. For
    // a place of 5 and a half of 2 the panes must span 3 to 7.
    constexpr struct { double place, half; } kCases[] = {{3, 2}, {5, 2}, {4, 1.5}, {6, 0.5}, {3, 1}, {4, 1.5}};
    for (const auto& c : kCases) {
        draft.change([&] { EXPECT_EQ(draft.family->setValues({{place, c.place}, {half, c.half}}), Err_Success); });
        for (const FamilyInstance* part : parts) {
            Outline box;
            ASSERT_TRUE(part->getBBox(&box));
            EXPECT_NEAR(box.getMin().x, c.place - c.half, 1e-6) << c.place;
            EXPECT_NEAR(box.getMax().x, c.place + c.half, 1e-6) << c.place;
        }
    }
}

TEST_F(AuthorsPartsTest, OnlyInstanceParametersOfAPartCanBeDriven) {
    Desk desk;
    desk.addSize("D", 2);
    ASSERT_EQ(load(&doc, desk.doc, "Desk"), Err_Success);
    FamilyInstance* part = draft.nest(findType(doc, "Desk:D"));
    draft.change([&] {
        const ElementId size = draft.addLength("Size", 4);
        // Height belongs to the single part and can follow a parameter of the outer family. Width
        // belongs to the type, which parts share, so the binding is refused with an error code.
        EXPECT_EQ(PEP::bindProp(part, paramOf(part, "Height"), size), Err_Success);
        EXPECT_EQ(PEP::bindProp(part, paramOf(part, "Width"), size), Err_NotInstanceParameter);
    });
}
