// When a panel family is reloaded with different points, placed panels keep their existing points and get the new ones.
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "TovelDB/Families/ConfirmFamilyReload.h"
#include "TovelDB/Families/LoadedFamilySaver.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "tests/Adaptive/PanelProject.h"

#include <numbers>

namespace {

// Edits a loaded family in a document of its own and loads it back, to see what becomes of panels
// that are already placed. reloadWith takes the family out of the project, gathers its points,
// lets the caller's work change them, saves the result and reloads it. The panel is placed from
// the type, so the order of these two members matters. The points handed to the work count from 0
// while corner counts from 1, so in the square as first drawn points[2] belongs to corner 3.
struct PanelReloadTest : PanelProject {
    FamilySymbol* type = loadPanel("Panel", kSquare);
    FamilyInstance* panel = place(type);

    // `work` receives the family's document and its points.
    template <class Work>
    void reloadWith(Work work) {
        Owner<ADocument> out;
        ProjectRef scratch;
        const Family* family = type->getSymbolFamily();
        const TempFile file;
        // The file bears the name of the loaded family, so that loading it updates that family
        // instead of adding a second one.
        const AString path = (file.folder + "/Panel").c_str();
        // ASSERT, because without the extracted document there is nothing to edit.
        ASSERT_EQ(LoadedFamilySaver(&doc, family->getId()).exec(scratch, true, &out, nullptr), Err_Success);
        EXPECT_EQ(World::changeIn(out.get(),
                                  [&] {
                                      const auto* cell = getAdaptiveOwnerFamBaseCell(out->getOwnerFamilyBase());
                                      // The points keep the order of the cell's ids. The tests
                                      // count on it: a point added to the four corners is
                                      // points[4] in the next reload.
                                      std::vector<PointElement*> points;
                                      for (ElementId id : cell->getElementIds())
                                          points.push_back(out->getElementAs<PointElement>(id));
                                      work(out.get(), points);
                                  }),
                  Err_Success);
        EXPECT_EQ(DocumentFile::saveAs(out.get(), path), Err_Success);
        // Has to be set before loading, since it answers the question that a reload asks.
        setFamilyReloadAnswer({true, false, false});
        EXPECT_EQ(ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(&doc, path, nullptr), Err_Success);
        // Left unclaimed, this report would fail the test in TearDown.
        claimReport("Uugh - could not find a preview-worthy view");
    }
    // Counts corners, handles and one coordinate system point for each panel, so a single square
    // has 4 + 1 = 5.
    int countPoints() const { return int(doc.getElementTable().getIds(PointElement::s_GetARunTimeClass()).size()); }
};

// Existing corners stay where they are, whatever happens to the others.
TEST_F(PanelReloadTest, AddedAndRenumberedPointsUpdateThePanel) {
    // The corners (0, 0), (4, 0), (6, 7) and (0, 4) enclose an area of 26, so the volume becomes
    // 2.6.
    EXPECT_EQ(moveCorner(panel, 3, {6, 7, 0}), Err_Success);
    reloadWith([](ADocument* out, const std::vector<PointElement*>&) {
        ReferencePoint* added =
            ReferencePoint::create(out, Trf::translation({2, 2, 0}), 0, nullptr, nullptr, ElementId());
        addNewElementToFamily(out, out->getOwnerFamilyBase(), added->getId());
        added->setFlexiblePoint(true, true);
    });
    // Five corners and the coordinate system make 6. The new point carries no part of the shape,
    // so the volume stays as it was.
    EXPECT_EQ(countPoints(), 6);
    EXPECT_NEAR(volumeOfAll(panel), 2.6, 1e-6);
    reloadWith([](ADocument*, const std::vector<PointElement*>& points) {  // slaves still refer to them
        // The fifth point turns into a handle and the third into an ordinary point. That leaves
        // three corners, one handle and the coordinate system, which makes 5.
        points[4]->setFlexiblePoint(true, false);
        points[2]->setFlexiblePoint(false, false);
    });
    EXPECT_EQ(countPoints(), 5);
    // The old corner 4 has moved up to number 3 and stays at (0, 4, 0). The family's third point
    // is back at its drawn place (4, 4), hence 16 * 0.1 = 1.6.
    EXPECT_LT(vecLength(corner(panel, 3)->getPosition() - XYZ(0, 4, 0)), 1e-9);
    EXPECT_NEAR(volumeOfAll(panel), 1.6, 1e-6);
    reloadWith([](ADocument* out, const std::vector<PointElement*>& points) {
        // This changes the numbering, not the positions, so corner 3 is now the one at the origin.
        getAdaptiveOwnerFamBaseCellFW(out->getOwnerFamilyBase())->setElementPlacementNum(points[0]->getId(), 3);
    });
    EXPECT_LT(vecLength(corner(panel, 3)->getPosition() - XYZ(0, 0, 0)), 1e-9);
    EXPECT_NEAR(volumeOfAll(panel), 1.6, 1e-6);
}

// The host of a shape handle is computed from the family.
TEST_F(PanelReloadTest, PanelPointsFollowEditsToTheirFamily) {
    reloadWith([](ADocument*, const std::vector<PointElement*>& points) {
        points[3]->setFlexiblePoint(true, false);
        // The point moves in the family while the placed corner stays at (0, 0, 0). The panel is
        // fitted to its corners anew, so its origin leaves 0, and the coordinate system point has
        // to go along.
        points[0]->setPosition({1, 0.5, 0});
    });
    ElementId csysId;
    EXPECT_EQ(Utils::getInstanceCSysPointElementRefId(panel, &csysId), Err_Success);
    const auto* csys = doc.getElementAs<PointElement>(csysId);
    EXPECT_GT(vecLength(panel->getTrf().getOrigin()), 0.1);
    EXPECT_TRUE(csys->getCoordinateSystem().isEqual(panel->getTrf(), 1e-9));
    reloadWith([](ADocument* out, const std::vector<PointElement*>& points) {
        // The constraint ties the handle to a plane of the panel, so after the reload it has a
        // carrier.
        getAdaptiveOwnerFamBaseCellFW(out->getOwnerFamilyBase())
            ->setElementConstraintType(points[3]->getId(), AdaptivePointConstraintType::PlaneXY);
    });
    Arr<ElementId> handles;
    EXPECT_EQ(Utils::getInstanceShapeHandlePointElementRefIds(panel, &handles), Err_Success);
    ASSERT_EQ(handles.size(), 1);
    EXPECT_TRUE(doc.getElementAs<PointElement>(handles[0])->getPointElementReference());
    // Once it is a placement point again, it is no longer hosted.
    reloadWith([](ADocument*, const std::vector<PointElement*>& points) { points[3]->setFlexiblePoint(true, true); });
    EXPECT_FALSE(corner(panel, 4)->getPointElementReference());
}

TEST_F(PanelReloadTest, NewHandlesFollowMirroredAndRotatedPanels) {
    const FamilyInstance *mirrored = place(type), *turned = place(type);
    change([&] {
        // The mirror plane at x = 20 sends x to 40 - x, and half a turn about (0, 30) sends (x, y)
        // to (-x, 60 - y). The handle drawn at (1, 1, 2) is therefore expected at (39, 1, 2) and
        // (-1, 59, 2).
        mirrorElements(&doc, {mirrored->getId()}, Plane(XYZ(1, 0, 0), XYZ(20, 0, 0)));
        rotateElements(&doc, {turned->getId()}, GLine({0, 30, 0}, {0, 30, 1}), std::numbers::pi);
    });
    reloadWith([](ADocument* out, const std::vector<PointElement*>&) {
        ReferencePoint* added =
            ReferencePoint::create(out, Trf::translation({1, 1, 2}), 0, nullptr, nullptr, ElementId());
        addNewElementToFamily(out, out->getOwnerFamilyBase(), added->getId());
        added->setFlexiblePoint(true, false);
    });
    const std::pair<const FamilyInstance*, XYZ> rows[] = {
        {panel, {1, 1, 2}}, {mirrored, {39, 1, 2}}, {turned, {-1, 59, 2}}};
    for (const auto& [each, at] : rows) {
        Arr<ElementId> handles;
        EXPECT_EQ(Utils::getInstanceShapeHandlePointElementRefIds(each, &handles), Err_Success);
        ASSERT_EQ(handles.size(), 1);
        EXPECT_LT(vecDist(doc.getElementAs<PointElement>(handles[0])->getPosition(), at), 1e-6);
    }
}

// Programs that regenerate a family create new elements for the same points.
TEST_F(PanelReloadTest, PanelsKeepTheirCornersWhenTheirFamilyIsRedrawn) {
    EXPECT_EQ(moveCorner(panel, 3, {6, 7, 0}), Err_Success);
    const double before = volumeOfAll(panel);
    // Twice the thickness, with corner 3 still out at (6, 7), has to double the volume from 2.6 to
    // 5.2.
    loadPanel("Panel", kSquare, 0.2);
    EXPECT_LT(vecDist(corner(panel, 3)->getPosition(), {6, 7, 0}), 1e-9);
    EXPECT_NEAR(volumeOfAll(panel), 2 * before, 1e-6);
}

TEST_F(PanelReloadTest, ACornerStaysWhenItsFamilyPointIsRedrawn) {
    EXPECT_EQ(moveCorner(panel, 3, {6, 7, 0}), Err_Success);
    reloadWith([](ADocument* out, const std::vector<PointElement*>& points) {
        const XYZ at = points[2]->getPosition();
        points[2]->setFlexiblePoint(false, false);
        ReferencePoint* added = ReferencePoint::create(out, Trf::translation(at), 0, nullptr, nullptr, ElementId());
        addNewElementToFamily(out, out->getOwnerFamilyBase(), added->getId());
        added->setFlexiblePoint(true, true);
        // With the old point gone from the corners, the new one would come after the three that
        // are left. Number 3 puts it where the old one was, so the placed corner can be matched
        // with it.
        getAdaptiveOwnerFamBaseCellFW(out->getOwnerFamilyBase())->setElementPlacementNum(added->getId(), 3);
    });
    EXPECT_EQ(countPoints(), 5);
    // The placed corner keeps its bent position, although the new point of the family lies at (4,
    // 4, 0).
    EXPECT_LT(vecDist(corner(panel, 3)->getPosition(), {6, 7, 0}), 1e-9);
    EXPECT_LT(vecDist(corner(panel, 4)->getPosition(), {0, 4, 0}), 1e-9);
}

}  // namespace
