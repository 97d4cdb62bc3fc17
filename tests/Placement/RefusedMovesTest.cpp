// Moves that a component can't make are refused completely, whichever function is used.
#include "tests/Instances/Kinds.h"

namespace {

// Each test places one component with place() and hands a forbidden transform to expectRefused(),
// which reads the component back through `placed`.
struct RefusedMovesTest : KindProject, testing::Test {
    const Instance* placed = nullptr;

    void place(ElementId category, Template kind, const XYZ& point, const Element* host) {
        KindFamily family;
        ASSERT_EQ(family.make(category, kind), "");
        ASSERT_EQ(load(family.doc), "");
        // A component of the Line kind gets a segment from `point` to a point 2000 further along
        // x, while the other kinds get a single point.
        ASSERT_EQ(change(doc,
                         [&] {
                             placed = kind == Template::Line
                                          ? d.placeAlong(type("Small"), point, point + at(2000, 0), host)
                                          : d.place(type("Small"), point, host);
                         }),
                  0)
            << told();
    }
    // Refusal has two parts: the change must report a nonzero result, and the box must read as it
    // did before. The element is fetched again by its id, so the second box comes from what the
    // document holds after the failed change.
    void expectRefused(const Trf& way) {
        const ElementId id = placed->getId();
        const std::string before = boxOf(placed);
        EXPECT_NE(change(doc, [&] { transformElements(&doc, {id}, way); }), 0);
        EXPECT_EQ(boxOf(doc.getElement(id)), before);
    }
    // The mirror plane passes through `y` with its normal along the y axis, so only y coordinates
    // change: with y = 900, a point at 600 lands at 1200.
    static Trf mirrorAt(double y) {
        Trf mirror;
        mirror.setMirrorTrf(at(0, y), {0, 1, 0});
        return mirror;
    }
};

TEST_F(RefusedMovesTest, ADeskOnAFloorCannotBeTilted) {
    place(OST_Furniture, Template::Plain, at(3000, 4000), floor);
    Trf tilt;
    tilt.setToRotationAtPoint(at(3000, 4000), {1, 0, 0}, M_PI / 6);
    expectRefused(tilt);
}

TEST_F(RefusedMovesTest, ALedgeCannotBeMirroredOffItsWall) {
    place(OST_GenericModel, Template::Line, at(4000, 600, 1000), wall);
    expectRefused(mirrorAt(900));
}

TEST_F(RefusedMovesTest, AWindowCannotBeMovedOutOfItsWall) {
    place(OST_Windows, Template::Plain, at(4000, 500), wall);
    expectRefused(Trf::translation(at(0, 5000, 300)));
}

TEST_F(RefusedMovesTest, ADoorCannotBeMirroredWithoutItsWall) {
    place(OST_Doors, Template::Plain, at(4000, 500), wall);
    expectRefused(mirrorAt(5000));
}

}  // namespace
