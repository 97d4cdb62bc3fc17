// Panels placed by their own points change shape with them.
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "Inkwell/ViewPicture.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Pictal/Pick.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Helpers/DeletePicks.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/SketchHelper.h"
#include "TovelDB/Helpers/UserMoves.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Views/DBView.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/SketchedHost.h"
#include "tests/Adaptive/PanelProject.h"

namespace {

// Bends, moves, hosts, copies, retypes and deletes panels and judges the result by volume, height
// and corner positions. SunshadeTest loads the square type that its tests place, HungShadeTest
// adds a shade with two corners on a line, and TipTest draws a roof whose tip is a handle. A
// placed square brings four corners and one coordinate system point, which explains the point
// counts. Volumes are the area within the corners times the thickness, so the plain square gives 4
// * 4 * 0.1 = 1.6.
struct SunshadeTest : PanelProject {
    FamilySymbol* type = loadPanel("Sunshade", kSquare);
};

TEST_F(SunshadeTest, ASunshadeBendsWithItsCorners) {
    const FamilyInstance* shade = place(type);
    ASSERT_TRUE(shade);
    EXPECT_EQ(doc.getElementTable().getIds(PointElement::s_GetARunTimeClass()).size(), 5u);
    EXPECT_NEAR(volumeOfAll(shade), 1.6, 1e-6);

    // The corners (0, 0), (4, 0), (6, 7) and (0, 4) enclose an area of 26, hence 2.6.
    EXPECT_EQ(moveCorner(shade, 3, {6, 7, 0}), Err_Success);
    EXPECT_NEAR(volumeOfAll(shade), 2.6, 1e-6);

    EXPECT_EQ(moveCorner(shade, 3, {4, 4, 0}), Err_Success);
    EXPECT_EQ(change([&] {
                  corner(shade, 2)->setPosition({4, 0, 1});
                  corner(shade, 4)->setPosition({0, 4, 1});
              }),
              Err_Success);
    // The thickness is measured upwards, so lifting corners leaves the volume at the plan area of
    // 16 times 0.1.
    EXPECT_NEAR(volumeOfAll(shade), 1.6, 1e-6);
    expectHeights(shade, 0, 1.1);
    // The frame takes the mean height of the corners, (0 + 1 + 0 + 1) / 4 = 0.5. It doesn't tilt,
    // because the two raised corners lie opposite each other.
    EXPECT_TRUE(shade->getTrf().isEqual(Trf::translation({0, 0, 0.5}), 1e-9));
}

TEST_F(SunshadeTest, EqualShadesShareAHiddenType) {
    const FamilyInstance *first = place(type), *second = place(type);
    Trf away;
    away.setToRotationAtPoint({0, 0, 0}, {0, 0, 1}, M_PI / 6);
    // The right factor applies first: a point is turned by 30 degrees about the origin and then
    // shifted.
    away = Trf::translation({20, 5, 3}) * away;
    EXPECT_EQ(change([&] {
                  for (int i = 0; i < 4; ++i)
                      corner(second, i + 1)->setPosition(away.mapPoint(kSquare[i]));
              }),
              Err_Success);
    // Moved and turned as a whole, the second shade has the same shape as the first, so both use
    // one computed type. The turn goes into the transformation of the instance, whose x axis then
    // has cos 30 = 0.8660 as its x.
    EXPECT_EQ(second->getComputedSymbolId(), first->getComputedSymbolId());
    EXPECT_TRUE(second->getTrf().isEqual(away * first->getTrf(), 1e-9));
    EXPECT_NEAR(second->getTrf().getX().x, 0.8660, 1e-4);

    // A slave with a single user is changed in place.
    const int before = countHiddenTypes();
    // Corner 3 goes from x = 5 to x = 9. The first step gives the second shade a hidden type of
    // its own and the four others change that type, so the count grows by one and not by five.
    for (int step = 1; step <= 5; ++step)
        EXPECT_EQ(moveCorner(second, 3, away.mapPoint({4.0 + step, 4, 0})), Err_Success);
    EXPECT_EQ(countHiddenTypes(), before + 1);
    // With the corner at (9, 4) the shape is a trapezoid of (4 + 9) / 2 * 4 = 26.
    EXPECT_NEAR(volumeOfAll(second), 2.6, 1e-6);
    EXPECT_NEAR(volumeOfAll(first), 1.6, 1e-6);
}

// They don't need a curtain wall, and can't fill its cells.
TEST_F(SunshadeTest, CurtainPanelsCanBePlacedByTheirPoints) {
    const FamilySymbol* panels = loadDrawnFamily(&doc, "Panel", OST_GenericModel, [](ADocument* drawn) {
        drawPanel(drawn, kSquare, 0.1);
        Drawing drawing(drawn);
        // The four planes make the family a curtain panel as well, while drawPanel has already
        // given it the points that place it.
        EXPECT_EQ(drawing.makePanel(drawing.addPlane(0, 0), drawing.addPlane(0, 4), drawing.addPlane(2, 0),
                                    drawing.addPlane(2, 4)),
                  Err_Success);
    });
    const FamilyInstance* panel = place(panels);
    ASSERT_TRUE(panel);
    EXPECT_EQ(change([&] { transformElements(&doc, {panel->getId()}, Trf::translation({10, 0, 3})); }), Err_Success);
    expectHeights(panel, 3, 3.1);

    const DBView* plan = nullptr;
    change([&] { plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId())); });
    const ViewPicture picture(plan);
    EXPECT_TRUE(
        std::ranges::any_of(picture.getShapes(), [&](const auto& shape) { return shape.elementId == panel->getId(); }));
}

// Hangs corners 1 and 2 of a shade on a line and leaves 3 and 4 free. The shade is placed during
// construction, once the base has loaded the type; the line follows in SetUp.
struct HungShadeTest : SunshadeTest {
    const FamilyInstance* shade = place(type);
    CurveElem* line = nullptr;

    void SetUp() override {
        EXPECT_EQ(change([&] {
                      line = CurveElem::create(&doc, Owner<GCurve>(new GLine({0, 0, 0}, {8, 0, 0})),
                                               addSketchPlane(floor)->getId(), CurveElem::Type::Model);
                      // 0.5 * i gives the parameters 0 and 0.5. On a line of length 8 these are
                      // (0, 0, 0) and (4, 0, 0), where the corners were already, so hanging them
                      // doesn't bend the shade.
                      for (int i = 0; i < 2; ++i)
                          corner(shade, i + 1)
                              ->setPointElementReference(
                                  Owner<PointElementReference>(new PointOnCurveElementData(&doc, refTo(line), 0.5 * i)),
                                  nullptr, false);
                  }),
                  Err_Success);
    }
};

TEST_F(HungShadeTest, ShadeCornersFollowTheirLine) {
    // The hung corners go to y = -2 and the free ones stay at y = 4, so the panel becomes 4 by 6
    // and its volume 24 * 0.1 = 2.4.
    EXPECT_EQ(change([&] { move(line, {0, -2, 0}); }), Err_Success);
    EXPECT_NEAR(volumeOfAll(shade), 2.4, 1e-6);
    // Kept beforehand, because the pointer could not be used to ask whether the shade has survived
    // the deletion.
    const ElementId shadeId = shade->getId();
    EXPECT_EQ(change([&] { deletePicks(&doc, {Pick(line->getId())}); }), Err_Success);
    ASSERT_TRUE(doc.getElement(shadeId));
    // The corners stay where the line left them, so the volume doesn't fall back to 1.6.
    EXPECT_NEAR(volumeOfAll(shade), 2.4, 1e-6);
}

TEST_F(SunshadeTest, CornersOnAFloorMoveWithIt) {
    const FamilyInstance* shade = place(type);
    EXPECT_EQ(
        change([&] {
            const ElementId layers = draw(new BasicWallType(&doc, 0.3, WallFunction::Exterior))->getId();
            Floor* slab = Floor::create(&doc, layers,
                                        addSketch(addSketchPlane(floor), {{0, 0, 0}, {9, 0, 0}, {9, 9, 0}, {0, 9, 0}}));
            // Ties the slab to the level, so that raising the level lifts the slab and with it the
            // corners.
            slab->setAssocLevelId_Internal(floor->getId());
            Arr<int> top;
            // The new slab needs a regeneration before it has faces to ask for, and the corners
            // are put on one within the same change.
            doc.regenerate(RegenerateOptions("the floor's faces"));
            EXPECT_EQ(slab->getTopOrBottomFaces(true, &top), Err_Success);
            for (int i = 1; i <= 4; ++i)
                corner(shade, i)->setPointElementReference(
                    PointElementReferenceUtil::createNewHostCell(&doc, GeomRef(slab->getId(), top[0]), kSquare[i - 1]),
                    nullptr, false);
        }),
        Err_Success);
    EXPECT_EQ(change([&] { floor->setElevation_(3); }), Err_Success);
    expectHeights(shade, 3, 3.1);
}

TEST_F(SunshadeTest, FreeCornersFollowTheLevelOfTheirShade) {
    FamilyInstance* shade = nullptr;
    const Level* upper = nullptr;
    change([&] {
        shade = static_cast<FamilyInstance*>(Drawing::place(type, {20, 0, 0}));
        upper = addLevel(12);
    });
    // No corner has a carrier here, so the level can reach them just through the shade they belong
    // to.
    change([&] { floor->setElevation_(3); });
    expectHeights(shade, 3, 3.1);
    const ElementIdParameterValue wanted(upper->getId());
    // The shade goes from the level at 3 to the one at 12 and keeps its offset of 0, so it ends at
    // 12.
    change([&] { EXPECT_EQ(shade->setParameterValue(FAMILY_LEVEL_PARAM, &wanted), Err_Success); });
    expectHeights(shade, 12, 12.1);
}

TEST_F(SunshadeTest, APinnedShadeCannotBeMoved) {
    const FamilyInstance* shade = place(type);
    change([&] { EXPECT_EQ(lockElement(&doc, shade->getId(), true), Err_Success); });
    // The lock is set on the shade alone, yet its corner has to refuse the move as well, or a
    // pinned shade could still be bent.
    for (const ElementId id : {shade->getId(), corner(shade, 3)->getId()})
        change([&] { EXPECT_EQ(transformElements(&doc, {id}, Trf::translation({0, 0, 1})), Err_NotApplicable); });
    expectHeights(shade, 0, 0.1);
}

TEST_F(SunshadeTest, AGroupedShadeCannotBeMovedAlone) {
    FamilyInstance* shade = place(type);
    // The shade becomes a member of a group that is placed a second time, 20 further along x.
    // Moving the member by itself is then refused and leaves its height unchanged.
    change([&] { ElementGroup::create(&doc, {shade->getId()}, "Shades")->place(Trf::translation({20, 0, 0})); });
    change([&] {
        EXPECT_EQ(Utils::moveAdaptiveComponentInstance(shade, Trf::translation({0, 0, 5}), true), Err_NotApplicable);
    });
    expectHeights(shade, 0, 0.1);
}

TEST_F(SunshadeTest, AFaceBasedShadeIsPlacedAtItsPoint) {
    const FamilySymbol* forFaces = loadDrawnFamily(&doc, "ForFaces", OST_GenericModel, [](ADocument* drawn) {
        drawn->getOwnerFamilyBase()->setWorkPlaneBased(true);
        drawPanel(drawn, kSquare, 0.1);
    });
    const Instance* shade = nullptr;
    change([&] { shade = Drawing::place(forFaces, {20, 0, 0}); });
    expectHeights(static_cast<const FamilyInstance*>(shade), 0, 0.1);

    for (const FamilySymbol* placed : {forFaces, const_cast<const FamilySymbol*>(type)}) {
        change([&] {
            shade = Drawing::place(placed, {20, 0, 0});
            // Seen from the point of placement this is (6, 7, 0), the bend that gives 2.6. The
            // corners therefore have to exist before the change that places the shade has ended.
            corner(asKindOf<FamilyInstance>(shade), 3)->setPosition({26, 7, 0});  // in the same transaction
        });
        EXPECT_NEAR(volumeOfAll(shade), 2.6, 1e-6);
    }
}

TEST_F(HungShadeTest, APastedShadeAttachesToThePastedLine) {
    PasteOptions options;
    options.trf = Trf::translation({30, 5, 0});
    Arr<ElementId> pasted;
    // The line is copied along, so that the pasted corners find a copy of their carrier.
    EXPECT_EQ(copyToClipboard(&doc, nullptr, {shade->getId(), line->getId()}), Err_Success);
    EXPECT_EQ(change([&] { EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success); }),
              Err_Success);
    clearClipboards();
    const FamilyInstance* copy = nullptr;
    // The pasted ids cover more than the shade, such as the line. Elements of another kind give
    // null here and are passed over.
    for (ElementId id : pasted)
        if (const auto* instance = doc.getElementAs<FamilyInstance>(id))
            copy = instance;
    ASSERT_TRUE(copy);
    for (int i = 0; i < 4; ++i)
        EXPECT_LT(vecLength(corner(copy, i + 1)->getPosition() - options.trf.mapPoint(kSquare[i])), 1e-9) << i;
    EXPECT_TRUE(corner(copy, 1)->getPointElementReference());
}

TEST_F(SunshadeTest, AShadeShowsTheWorkPlaneOfItsCorners) {
    const FamilyInstance* shade = place(loadPanel("Shade", kSquare));
    const auto findPlanes = [&] {
        Arr<ElementId> planes;
        Arr<GeomRef> faces;
        shade->getSketchHelper()->getHostsForWorkplaneViewer(&planes, &faces, nullptr);
        return planes;
    };
    EXPECT_TRUE(findPlanes().empty());
    const SketchPlane* plane = nullptr;
    EXPECT_EQ(change([&] {
                  plane = addSketchPlane(floor);
                  for (int number : {1, 2}) {
                      PointElement* point = corner(shade, number);
                      // The corner's own frame is passed on, so it keeps its place when it gets a
                      // carrier.
                      Owner<PointElementReference> onPlane(
                          new PointOnSketchData(&doc, plane->getId(), point->getCoordinateSystem()));
                      point->setPointElementReference(std::move(onPlane), nullptr, false);
                  }
              }),
              Err_Success);
    // Two corners lie on the plane, but it is listed once.
    EXPECT_EQ(findPlanes(), Arr<ElementId>{plane->getId()});
}

// The panel must fit its corners after every operation.
TEST_F(SunshadeTest, AShadeFitsItsCornersAfterEveryOperation) {
    FamilyInstance* shade = place(type);
    const kvo::Set<ElementId> ids = {shade->getId()};
    const Trf start = shade->getTrf();
    EXPECT_EQ(change([&] { transformElements(&doc, ids, Trf::translation({1, 2, 3})); }), Err_Success);
    EXPECT_TRUE(shade->getTrf().isEqual(Trf::translation({1, 2, 3}) * start, 1e-9));
    // Goes back by another way of moving, so both have to shift the shade by exactly the same
    // amount.
    EXPECT_EQ(change([&] { move(shade, {-1, -2, -3}); }), Err_Success);
    EXPECT_TRUE(shade->getTrf().isEqual(start, 1e-9));
    // A quarter turn brings corner 2 from (4, 0, 0) to (0, 4, 0). It is undone afterwards, because
    // the box of the mirrored shade is worked out from the unturned one.
    EXPECT_EQ(change([&] { rotateElements(&doc, ids, GLine({0, 0, 0}, {0, 0, 1}), M_PI / 2); }), Err_Success);
    EXPECT_LT(vecLength(corner(shade, 2)->getPosition() - XYZ(0, 4, 0)), 1e-9);
    EXPECT_TRUE(doc.getTransactions().undo());

    EXPECT_EQ(change([&] { mirrorElements(&doc, ids, Plane({1, 0, 0}, {0, 0, 0})); }), Err_Success);
    Outline box;
    ASSERT_TRUE(shade->getBBox(&box));
    EXPECT_NEAR(box.getMin().x, -4, 1e-6);
    EXPECT_NEAR(box.getMax().x, 0, 1e-6);
    expectHeights(shade, 0, 0.1);

    kvo::Map<ElementId, ElementId> copies;
    EXPECT_EQ(change([&] {
                  copyElementsInPlace(&doc, nullptr, {shade->getId()}, &copies);
                  transformElements(&doc, {copies.at(shade->getId())}, Trf::translation({0, 9, 0}));
              }),
              Err_Success);
    // The panel, its four corners and its coordinate system point are copied, which makes 6.
    EXPECT_EQ(copies.size(), 6u);
    const auto* copy = doc.getElementAs<FamilyInstance>(copies.at(shade->getId()));
    // Mirrored and shifted, this corner of the copy was at (-4, 13, 0). At (-6, 15, 0) the corners
    // enclose 24, so the copy reaches 2.4 while the original has to stay at 1.6.
    EXPECT_EQ(moveCorner(copy, 3, {-6, 15, 0}), Err_Success);
    EXPECT_NEAR(volumeOfAll(shade), 1.6, 1e-6);
    EXPECT_NEAR(volumeOfAll(copy), 2.4, 1e-6);
    EXPECT_EQ(change([&] { deletePicks(&doc, {Pick(shade->getId())}); }), Err_Success);
    // The five points of the original are deleted with it, and the five of the copy remain.
    EXPECT_EQ(doc.getElementTable().getIds(PointElement::s_GetARunTimeClass()).size(), 5u);
}

// The copy follows its original at the corners that both types have.
TEST_F(SunshadeTest, ACopyInAnArrayKeepsItsOwnType) {
    const FamilyInstance* shade = place(type);
    const FamilySymbol* larger = loadPanel("Larger", {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {2, 6, 0}, {0, 4, 0}});
    BaseArray* array = nullptr;
    EXPECT_EQ(change([&] {
                  // The 2 includes the original, so getMember(1) is the one copy, 9 further along
                  // x.
                  array = BaseArray::create(&doc, {shade->getId()}, Trf::translation({9, 0, 0}), 2);
              }),
              Err_Success);
    // Looked up anew for each use, since an update of the array may replace the element.
    const auto copy = [&] { return doc.getElementAs<FamilyInstance>(array->getMember(1)[0]); };
    EXPECT_EQ(change([&] { Drawing::changeType(copy(), larger->getId()); }), Err_Success);
    // The square has 4 + 1 points and the five-cornered copy 5 + 1, together 11.
    EXPECT_EQ(doc.getElementTable().getIds(PointElement::s_GetARunTimeClass()).size(), 11u);
    EXPECT_EQ(moveCorner(shade, 3, {6, 7, 0}), Err_Success);
    EXPECT_EQ(doc.getElementTable().getIds(PointElement::s_GetARunTimeClass()).size(), 11u) << "none is there twice";
    EXPECT_EQ(copy()->getTypeId(), larger->getId());
    // The copy takes over the original's corner, shifted by the step of the array: 6 + 9 = 15.
    EXPECT_LT(vecDist(corner(copy(), 3)->getPosition(), {15, 7, 0}), 1e-9);
}

TEST_F(SunshadeTest, ShadesCanChangeToAnOrdinaryTypeAndBack) {
    FamilyInstance* shade = place(type);
    const FamilySymbol* block = loadDrawnFamily(&doc, "Block", OST_GenericModel, [](ADocument* drawn) {
        Drawing drawing(drawn);
        const SketchPlane* plane = drawing.addSketchPlane(drawing.addLevel(0));
        ExtrusionElem::create(drawn, drawing.addSketch(plane, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}), 0, 1);
    });
    EXPECT_EQ(change([&] { transformElements(&doc, {shade->getId()}, Trf::translation({7, 0, 1})); }), Err_Success);
    const Trf stood = shade->getTrf();
    const auto& points = [&] { return doc.getElementTable().getIds(PointElement::s_GetARunTimeClass()); };
    const auto before = points();
    EXPECT_EQ(change([&] { Drawing::changeType(shade, block->getId()); }), Err_Success);
    // An ordinary type has no corners, so the points have to go when the type changes.
    EXPECT_TRUE(points().empty());
    EXPECT_NEAR(volumeOfAll(shade), 1, 1e-6);
    EXPECT_TRUE(shade->getTrf().isEqual(stood, 1e-9));
    EXPECT_TRUE(doc.getTransactions().undo());
    // Undo has to bring back the same ids, not just the same number of points.
    EXPECT_EQ(points(), before);
    EXPECT_TRUE(doc.getTransactions().redo());
    EXPECT_EQ(change([&] { Drawing::changeType(shade, type->getId()); }), Err_Success);
    EXPECT_EQ(points().size(), 5u);
    EXPECT_NEAR(volumeOfAll(shade), 1.6, 1e-6);
    EXPECT_TRUE(shade->getTrf().isEqual(stood, 1e-9));

    Outline ofShade, ofBlock, again;
    EXPECT_EQ(change([&] { mirrorElements(&doc, {shade->getId()}, Plane(XYZ(1, 0, 0), XYZ(0, 0, 0))); }), Err_Success);
    EXPECT_TRUE(shade->getBBox(&ofShade));
    EXPECT_EQ(change([&] { Drawing::changeType(shade, block->getId()); }), Err_Success);
    EXPECT_TRUE(shade->getBBox(&ofBlock));
    // The block is 1 high and the shade 0.1, so their centres lie 0.5 and 0.05 above the same
    // base. Taking off 0.45 brings the centre of the block to the middle height of the shade's
    // box.
    EXPECT_TRUE(ofShade.contains(ofBlock.getCenter() - XYZ(0, 0, 0.45), 1e-6)) << "it stays where it was";
    EXPECT_EQ(change([&] { Drawing::changeType(shade, type->getId()); }), Err_Success);
    EXPECT_TRUE(shade->getBBox(&again));
    // A panel that came back the wrong way round would leave corners outside its box.
    for (int number : {1, 2, 3, 4})
        EXPECT_TRUE(again.contains(corner(shade, number)->getPosition(), 1e-6)) << number;
}

// A four-cornered roof with a tip. The tip is a shape handle: it places nothing, and may be hosted by the instance.
struct TipTest : PanelProject {
    FamilyInstance* placeWith(AdaptivePointConstraintType::Enum constraint) {
        return place(loadDrawnFamily(&doc, "Tip", OST_GenericModel, [&](ADocument* drawn) {
            Arr<ReferencePoint*> points;
            drawPanel(drawn, {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {2, 6, 0}, {0, 4, 0}}, 0.1, &points);
            // points[3] is the tip at (2, 6, 0). As a handle it drops out of the numbered corners,
            // so getTip has to look for it in another list.
            points[3]->setFlexiblePoint(true, false);
            AdaptiveOwnerFamBaseCell* cell = getAdaptiveOwnerFamBaseCellFW(drawn->getOwnerFamilyBase());
            EXPECT_EQ(cell->setElementConstraintType(points[3]->getId(), constraint), Err_Success);
        }));
    }
    PointElement* getTip(const FamilyInstance* roof) {
        Arr<ElementId> ids;
        EXPECT_EQ(Utils::getInstanceShapeHandlePointElementRefIds(roof, &ids), Err_Success);
        return ids.empty() ? nullptr : doc.getElementAs<PointElement>(ids[0]);
    }
};

TEST_F(TipTest, AFreeTipBendsThePanelAndMovesWithIt) {
    FamilyInstance* roof = placeWith(AdaptivePointConstraintType::None);
    PointElement* tip = getTip(roof);
    ASSERT_TRUE(tip);
    // The 4 by 4 square and the triangle of height 2 on top of it have an area of 16 + 4 = 20,
    // hence 2. With the tip at y = 8 the triangle grows to 8 and the volume to 2.4.
    EXPECT_NEAR(volumeOfAll(roof), 2, 1e-6);
    const Trf stood = roof->getTrf();
    EXPECT_EQ(change([&] { tip->setPosition({2, 8, 0}); }), Err_Success);
    EXPECT_NEAR(volumeOfAll(roof), 2.4, 1e-6);
    // The frame is fitted to the placement points, so a moved handle must not shift it.
    EXPECT_TRUE(roof->getTrf().isEqual(stood, 1e-9));
    EXPECT_EQ(change([&] { transformElements(&doc, {roof->getId()}, Trf::translation({10, 0, 5})); }), Err_Success);
    EXPECT_LT(vecLength(tip->getPosition() - XYZ(12, 8, 5)), 1e-9);
    EXPECT_NEAR(volumeOfAll(roof), 2.4, 1e-6);
    const Trf back = Trf::translation({-10, 0, -5});
    EXPECT_EQ(change([&] { EXPECT_EQ(Utils::moveAdaptiveComponentInstance(roof, back, false), Err_Success); }),
              Err_Success);
    EXPECT_LT(vecLength(tip->getPosition() - XYZ(2, 8, 0)), 1e-9);
    EXPECT_NEAR(volumeOfAll(roof), 2.4, 1e-6);
}

TEST_F(TipTest, AConstrainedTipStaysInThePanelsPlane) {
    FamilyInstance* roof = placeWith(AdaptivePointConstraintType::PlaneXY);
    PointElement* tip = getTip(roof);
    ASSERT_TRUE(tip);
    EXPECT_EQ(change([&] { tip->setPosition({2, 8, 3}); }), Err_Success);
    // The plane of the panel is z = 0 here, so the 3 is dropped while x and y are kept.
    EXPECT_LT(vecLength(tip->getPosition() - XYZ(2, 8, 0)), 1e-9);
    EXPECT_EQ(change([&] {
                  rotateElements(&doc, {roof->getId()}, GLine({0, 0, 0}, {1, 0, 0}), M_PI / 2);
              }),
              Err_Success);
    // The turn about the x axis carries y = 8 over to z = 8, so the tip has stayed in the plane of
    // the turned panel.
    EXPECT_LT(vecLength(tip->getPosition() - XYZ(2, 0, 8)), 1e-9);
    EXPECT_NEAR(volumeOfAll(roof), 2.4, 1e-6);
    EXPECT_EQ(change([&] { mirrorElements(&doc, {roof->getId()}, Plane({1, 0, 0}, {0, 0, 0})); }), Err_Success);
    EXPECT_LT(vecLength(tip->getPosition() - XYZ(-2, 0, 8)), 1e-9);
    EXPECT_NEAR(volumeOfAll(roof), 2.4, 1e-6);
    // Clearing the flip after a mirroring has to leave the tip and the shape as they are.
    EXPECT_EQ(change([&] { EXPECT_EQ(Utils::setInstanceFlipped(roof, false), Err_Success); }), Err_Success);
    EXPECT_LT(vecLength(tip->getPosition() - XYZ(-2, 0, 8)), 1e-9);
    EXPECT_NEAR(volumeOfAll(roof), 2.4, 1e-6);
}

}  // namespace
