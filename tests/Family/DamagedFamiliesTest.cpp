// A file with a real family and a single damaged value is either refused, or its parameters can still be changed.
#include "Gathra/ElementGroup.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/AngularDim.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "tests/Family/BoardFamily.h"
#include "tests/support/FileDamage.h"

namespace {

struct DamagedFamiliesTest : BoardFamily, FileDamage {};

// Builds a family with many kinds of links between its elements, so that a damaged value can hit a
// label, a formula, a type, an angle, an array or a group.
TEST_F(DamagedFamiliesTest, DamagedFamiliesAreRefusedOrUsable) {
    label(refTo(left), refTo(right), {1, 0, 0}, {0, 0, 1}, FURNITURE_WIDTH);
    ElementId half;
    // Fatal, because trials on a family that was already broken would say nothing about the
    // damage.
    ASSERT_EQ(change([&] {
                  half = addParameter("Half", 1.5);
                  // Width is 3, so the formula gives the 1.5 that the parameter already has.
                  EXPECT_EQ(table->setFormula(half, "Width / 2"), Err_Success);
                  addType("Narrow", {{FURNITURE_WIDTH, 2.0}});
                  addType("Wide", {{FURNITURE_WIDTH, 4.0}});
                  OwnerArr<SegInPlaneRef> refs;
                  // The left plane and the diagonal one through the origin and (5, 5, 0) meet in
                  // the centre of the angular dimension.
                  refs.append(new GeomSegInPlaneRef(refTo(left)));
                  refs.append(new GeomSegInPlaneRef(
                      refTo(draw(new RefPlane(&doc, ElementId(), ElementId(), {0, 0, 1}, {0, 0, 0}, {5, 5, 0})))));
                  draw(new AngularDim(&doc, std::move(refs), {0, 0, 0}, 1, {0, 0, 1}, {1, 0, 0}));
                  // The shelf starts at y = 8, clear of the board, which ends at 2, and of its
                  // group copy, which reaches from 4 to 6.
                  const ExtrusionElem* shelf = ExtrusionElem::create(
                      &doc, addSketch(addSketchPlane(floor), {{0, 8, 0}, {1, 8, 0}, {1, 9, 0}, {0, 9, 0}}), 0, 1);
                  BaseArray::create(&doc, {shelf->getId()}, Trf::translation({0, 0, 2}), 2);
                  ElementGroup::create(&doc, {board->getId()}, "Board")->place(Trf::translation({0, 4, 0}));
              }),
              Err_Success);
    expectSound(&doc, 60, [](ADocument* opened) {
        Transaction transaction({}, opened, AString("Use"));
        // A damaged document may open without its family; there is then nothing to change.
        if (FamilyBase* family = opened->getOwnerFamilyBase()) {
            family->setCurrentType(0);
            // 2.5 differs from the widths set above, 3, 2 and 4, so this is a real change
            // whichever of these types is current.
            family->setValue(FURNITURE_WIDTH, 2.5);
        }
        transaction.commit();
    });
}

}  // namespace
