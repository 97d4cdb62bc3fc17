// Panels whose corners are hosted on walls move with them, exactly once, when the walls are moved, copied or repeated.
#include "Formex/Geometry.h"
#include "Gathra/ElementGroup.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Sketches/TilePatternType.h"
#include "Pictal/Pick.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Files/SqlDatabase.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Views/GStyleElem.h"
#include "Types/FamilySymbol.h"
#include "Volumo/DividedSurface.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/Adaptive/PanelProject.h"
#include "tests/support/BeamFamily.h"
#include "tests/support/StretchedBlock.h"

#include <algorithm>

namespace {

// Hosts panel corners on faces or edges of walls, beams and tiles, changes the host, and compares
// the corners with places worked out beforehand. Edits run inside change(), and the fixture keeps
// the wall drawn last, on which divide() works. For upright panels the expected places come from
// getPlace(), mapped by the same transformation as the elements, so a corner moved twice or not at
// all shows up as a distance. Other tests compare the tiles of divided walls, drag the side of a
// component, provoke refusals, check bounding boxes and paste into a second project.
struct HungPanelsTest : PanelProject {
    // Loaded anew for each test, since the framework constructs one fixture per test. The same
    // type serves as the tile in divide().
    FamilySymbol* type = loadPanel("Awning", kSquare, 0.1);
    VWall* wall = nullptr;
    FamilyInstance* panel = nullptr;

    // Replaces `wall`, so a later divide() works on the new one. The thickness is 0.3, which puts
    // the sides 0.15 from the middle: a wall drawn at y = 20 has a side at y = 20.15.
    VWall* drawWall(const XYZ& from, const XYZ& to, double height) {
        change([&] {
            const auto* layers = draw(new BasicWallType(&doc, 0.3, WallFunction::Exterior));
            wall = makeNewWall(WallClass::Basic, &doc, GLine(from, to), layers->getId(), floor->getId(), height);
        });
        return wall;
    }
    // Corner numbers start at 1, the array at 0. The y of the flat square becomes a height, so the
    // panel stands upright against the side of the wall: corner 3, at (4, 4) in the square, gets
    // (36, 20.15, 5).
    static XYZ getPlace(int number) { return XYZ(32, 20.15, 1) + XYZ(kSquare[number - 1].x, 0, kSquare[number - 1].y); }
    // Hosts all corners on the side of a wall.
    void hangOnWall() {
        drawWall({30, 20, 0}, {50, 20, 0}, 8);
        panel = place(type);
        change([&] {
            const GeomRef face(wall->getId(), wall->getSideFaceId(0, true));
            for (int i = 1; i <= 4; ++i)
                putOn(panel, i, face, getPlace(i));
        });
    }
    // To be called inside change(). It returns the result of setting the reference, so that a test
    // can tell a refused host from a transaction that fails as a whole.
    Err putOn(const FamilyInstance* of, int number, const GeomRef& ref, const XYZ& at) {
        return corner(of, number)
            ->setPointElementReference(PointElementReferenceUtil::createNewHostCell(&doc, ref, at), nullptr, false);
    }
    // Compares positions rather than references, so it also works for copies and for reopened
    // documents. `way` leads from getPlace() to the expected places; the identity means that the
    // corners must not have moved.
    void expectCorners(const FamilyInstance* of, const Trf& way, const std::string& when) {
        for (int i = 1; i <= 4; ++i)
            EXPECT_LT(vecDist(corner(of, i)->getPosition(), way.mapPoint(getPlace(i))), 1e-6)
                << when << ", corner " << i;
    }
    DividedSurface* divide(double size) {
        DividedSurface* surface = nullptr;
        change([&] {
            // The patterns must exist before the next statement, which uses the result of find()
            // without a check.
            TilePatternType::createHardcodedTilePatternTypes(&doc);
            surface = DividedSurface::create(&doc, GeomRef(wall->getId(), wall->getSideFaceId(0, true)),
                                             TilePatternType::find(&doc, 1)->getId(), size);
            EXPECT_EQ(surface->setPanelTypeId(type->getId()), Err_Success);
        });
        return surface;
    }
};

// In older files, positions on beams are measured from the midpoint.
TEST_F(HungPanelsTest, LengtheningABeamKeepsItsPanelInPlace) {
    FamilyInstance* beam = nullptr;
    const ElementId beams = BeamFamily{.height = 8}.load(&doc)->getId();
    change([&] {
        beam = draw(FamilyInstance::create(&doc, new GLine({30, 20.4, 8}, {50, 20.4, 8}), beams, StructuralType::Beam));
    });
    const Geometry* solid = beam->getComputedSymbol()->getGeometry();
    panel = place(type);
    for (int i = 0; i < solid->getNumFaces(); ++i) {
        const auto* side = asKindOf<Plane>(solid->getFace(i)->getSurface());
        // The axis of the beam is at y = 20.4 and the panel at y = 20.15, so the side wanted is
        // the one that faces -y.
        if (side && vecAlmostEqual(side->getNorm(), {0, -1, 0}))
            change([&] {
                for (int corner = 1; corner <= 4; ++corner)
                    putOn(panel, corner, GeomRef(beam->getId(), solid->getFace(i)->getTag(), true), getPlace(corner));
            });
    }
    expectCorners(panel, Trf(), "at first");

    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    // Rewrites the saved positions into the older form: version 1, no flag for the middle, and
    // distances from the midpoint. The beam runs from x = 30 to 50 with its middle at 40, so the
    // corners at x = 32 change from 2 to -8 and those at x = 36 from 6 to -4. The replacement is
    // textual and depends on exactly these numbers, so another beam or panel position needs other
    // ones.
    SqlDatabase(file.path, SqlDatabase::OpenExisting)
        .exec(
            "UPDATE elements SET fields = replace(replace(replace(replace(unpack(fields), '\"m_ref\":{\"@v\":2', "
            "'\"m_ref\":{\"@v\":1'), ',\"m_isFromMiddle\":false', ''), '\"m_u\":2,', '\"m_u\":-8,'), "
            "'\"m_u\":6,', '\"m_u\":-4,') WHERE unpack(fields) LIKE '%PointOnFaceData%'");
    const Owner<ADocument> old = DocumentFile::open(file.path).document;
    ASSERT_TRUE(old);
    // Touching everything has the corners computed from the rewritten numbers. Otherwise the check
    // could pass on positions merely read from the file.
    World::changeIn(old.get(), [&] { markAllAtomsTouched(old.get()); });
    expectCorners(old->getElementAs<FamilyInstance>(panel->getId()), Trf(), "in an old file");

    // The ends move by different amounts, 6 and 10, so that both the start and the middle shift.
    // With its number unchanged, a corner 2 from the start would slide from x = 32 to 26, and one
    // at -8 from the middle to 34, as the middle is now at 42.
    for (const int end : {0, 1})
        change([&] { beam->getCurveDriverForWrite()->setLineEnd(beam, end, {end ? 60.0 : 24.0, 20.4, 8}); });
    expectCorners(panel, Trf(), "longer");
    // Only the beam is moved; the panel has to follow through its references.
    change([&] { transformElements(&doc, {beam->getId()}, Trf::translation({3, 5, 0})); });
    expectCorners(panel, Trf::translation({3, 5, 0}), "moved");
}

TEST_F(HungPanelsTest, APanelMovesOnlyOnceWithItsWall) {
    hangOnWall();
    // The order matters below: index 0 is the wall and index 1 the panel, also in the members of
    // the array.
    const Arr<ElementId> both{wall->getId(), panel->getId()};
    const kvo::Set<ElementId> set(both.begin(), both.end());
    const Trf shift = Trf::translation({3, 5, 0});
    // The expected results of the rotation and the mirroring are built independently of the
    // operations under test. The mirror plane is at x = 60, so a corner at x = 32 must end at 88.
    Trf turn, mirror;
    turn.setToRotationAtPoint({30, 20, 0}, {0, 0, 1}, 0.5);
    mirror.setMirrorTrf({60, 0, 0}, {1, 0, 0});
    // Undoes one transaction, so each case must make exactly one. The next case then starts from
    // getPlace() again. Corners that followed both the wall and the panel would be off by a second
    // (3, 5, 0) in the first case.
    const auto expectAndUndo = [&](const Trf& way, const char* how) {
        expectCorners(panel, way, how);
        EXPECT_TRUE(doc.getTransactions().undo());
    };
    change([&] { transformElements(&doc, set, shift); });
    expectAndUndo(shift, "moved");
    change([&] { rotateElements(&doc, set, GLine({30, 20, 0}, {30, 20, 1}), 0.5); });
    expectAndUndo(turn, "turned");
    change([&] { mirrorElements(&doc, set, Plane(XYZ(1, 0, 0), XYZ(60, 0, 0))); });
    expectAndUndo(mirror, "mirrored");
    for (const Trf& way : {Trf::translation({3, 30, 0}), Trf::translation({0, 40, 0}) * turn}) {
        kvo::Map<ElementId, ElementId> copies;
        change([&] {
            // Both are copied in one call and then moved together, so the corners of the copy are
            // tested against a copied wall that moves in the same transaction.
            copyElementsInPlace(&doc, nullptr, both, &copies);
            transformElements(&doc, {copies.at(both[0]), copies.at(both[1])}, way);
        });
        expectCorners(doc.getElementAs<FamilyInstance>(copies.at(both[1])), way, "copied");
        ElementId inRow;
        change([&] { inRow = BaseArray::create(&doc, both, way, 2)->getMember(1)[1]; });
        expectCorners(doc.getElementAs<FamilyInstance>(inRow), way, "in a row");
        // Takes back only the array, which used the same `way` as the copies. The copies stay,
        // which is why the second `way` leads to another place.
        EXPECT_TRUE(doc.getTransactions().undo());
    }
    ElementGroup *group = nullptr, *second = nullptr;
    change([&] {
        group = ElementGroup::create(&doc, both, "Bay");
        // The mirroring also reverses the orientation of the group, which a mere shift would not
        // test.
        second = group->place(Trf::translation({0, 30, 0}) * mirror);
    });
    const auto findPanel = [&](const ElementGroup* in) {
        for (const auto& [index, id] : in->getMembers())
            if (const auto* member = doc.getElementAs<FamilyInstance>(id))
                return member;
        // The cast gives both return statements the same type, which the deduction of the lambda's
        // return type requires.
        return static_cast<const FamilyInstance*>(nullptr);
    };
    expectCorners(findPanel(second), Trf::translation({0, 30, 0}) * mirror, "in a second group");
    // Only the group is named, yet its wall and its panel both move. The earlier moves were
    // undone, so `shift` alone is expected.
    change([&] { transformElements(&doc, {group->getId()}, shift); });
    expectCorners(panel, shift, "with its group");
}

TEST_F(HungPanelsTest, ACornerOnTheEdgeOfAWallRisesWithIt) {
    drawWall({30, 20, 0}, {50, 20, 0}, 8);
    panel = place(type);
    // The panel stays flat here. Corners 1 and 2 come to lie on the upper edge of the side, at x =
    // 32 and 36, while 3 and 4 stick out from the wall.
    change([&] { transformElements(&doc, {panel->getId()}, Trf::translation({32, 20.15, 8})); });
    GeomRef top;
    for (int i = 0; i < wall->getGeometry()->getNumEdges(); ++i)
        if (const Edge* edge = wall->getGeometry()->getEdge(i);
            vecDist(0.5 * (edge->getVertex(0) + edge->getVertex(1)), {40, 20.15, 8}) < 1e-6)
            top = GeomRef(wall->getId(), edge->getTag());
    change([&] {
        for (int i : {1, 2})
            EXPECT_EQ(putOn(panel, i, top, corner(panel, i)->getPosition()), Err_Success);
    });
    change([&] { EXPECT_EQ(wall->setHeight(9), Err_Success); });
    EXPECT_TRUE(vecAlmostEqual(corner(panel, 1)->getPosition(), {32, 20.15, 9}, 1e-6));
    EXPECT_TRUE(vecAlmostEqual(corner(panel, 2)->getPosition(), {36, 20.15, 9}, 1e-6));
    // Corner 3 has no host, so it must stay at 8 while the hosted corners rise to 9.
    EXPECT_NEAR(corner(panel, 3)->getPosition().z, 8, 1e-6);
}

// The edges of a panel are recreated with it, and may change direction.
TEST_F(HungPanelsTest, CornersOnTileEdgesKeepTheirPlaceAlongThem) {
    drawWall({30, 20, 0}, {46, 20, 0}, 8);
    const DividedSurface* front = divide(4);
    const auto* tile = doc.getElementAs<FamilyInstance>(front->getPanels().begin()->second);
    const Geometry* solid = tile->getComputedSymbol()->getGeometry();
    panel = place(type);
    int numHeld = 0;
    for (int i = 0; i < solid->getNumEdges(); ++i) {
        const Edge* edge = solid->getEdge(i);
        // A quarter of the way along the edge, not the middle, since a reversed edge would go
        // unnoticed there. On an edge of length 4, a position kept from the wrong end would jump
        // from 1 to 3.
        const XYZ at = tile->getTrf().mapPoint(0.75 * edge->getVertex(0) + 0.25 * edge->getVertex(1));
        const ElementId tileId = tile->getId();
        // A refused transaction skips the remaining checks for this edge, which then is missing
        // from the count at the end.
        if (change([&] { EXPECT_EQ(putOn(panel, 1, GeomRef(tileId, edge->getTag(), true), at), Err_Success); }))
            continue;
        ++numHeld;
        const XYZ before = corner(panel, 1)->getPosition();
        EXPECT_LT(vecDist(before, at), 1e-6) << i;
        change([&] { markAllAtomsTouched(&doc); });
        EXPECT_LT(vecDist(corner(panel, 1)->getPosition(), before), 1e-6) << i;
        // Going to another height and back changes the tiles in between, but must bring the corner
        // back to the same spot.
        change([&] { wall->setHeight(7); });
        change([&] { wall->setHeight(8); });
        change([&] { markAllAtomsTouched(&doc); });
        EXPECT_LT(vecDist(corner(panel, 1)->getPosition(), before), 1e-6) << i << ", after another height";
        // The tile may have been recreated, so it and its geometry are fetched again by id before
        // the next edge is read.
        tile = doc.getElementAs<FamilyInstance>(tileId);
        solid = tile->getComputedSymbol()->getGeometry();
    }
    // A square plate has four edges below, four above and four between them.
    EXPECT_EQ(numHeld, 12);
}

TEST_F(HungPanelsTest, TilesAreIdenticalInCopiedGroupsAndRows) {
    const auto measure = [&](const DividedSurface* surface) {
        std::vector<double> areas;
        const DividedSurfaceCellGStep* cells = DividedSurfaceCellGStep::getCellGStep(surface, nullptr);
        for (int tag : cells->getTileTags())
            areas.push_back(cells->getTileArea(tag));
        // Sorted because the order of the tags may differ between two surfaces; only the set of
        // areas has to agree.
        std::sort(areas.begin(), areas.end());
        return areas;
    };
    const auto expectAlike = [&](const DividedSurface* front, const auto& ids) {
        const std::vector<double> due = measure(front);
        // Guards against comparing surfaces that were hardly divided. A failing ASSERT leaves only
        // this lambda, not the test.
        ASSERT_GT(due.size(), 9u);
        const DividedSurface* twin = nullptr;
        for (const ElementId id : ids)
            if (const auto* surface = doc.getElementAs<DividedSurface>(id))
                twin = surface;
        ASSERT_TRUE(twin);
        const std::vector<double> found = measure(twin);
        ASSERT_EQ(found.size(), due.size());
        for (std::size_t i = 0; i < due.size(); ++i)
            EXPECT_NEAR(found[i], due[i], 1e-4) << i;
    };
    // The wall is slanted and about 19.72 long, since 17² + 10² = 389, so steps of 4 don't come
    // out even. Tiles divided from another starting point would have other areas.
    drawWall({112, 47, 0}, {129, 57, 0}, 10);
    const DividedSurface* front = divide(4);
    ElementGroup *group = nullptr, *second = nullptr;
    change([&] {
        group = ElementGroup::create(&doc, {wall->getId(), front->getId()}, "Facade");
        second = group->place(Trf::translation({50, 0, 0}));
    });
    change([&] {
        // The height is changed between these two calls so that the second group takes it over.
        // `front` is measured only afterwards, at the new height.
        group->beginModification();
        wall->setHeight(9);
        group->finishModification();
    });
    Arr<ElementId> members;
    for (const auto& [index, id] : second->getMembers())
        members.push_back(id);
    expectAlike(front, members);

    // From here on `wall` is the new one, 100 further along y, and divide() works on it.
    drawWall({112, 147, 0}, {129, 157, 0}, 10);
    const DividedSurface* next = divide(4);
    BaseArray* row = nullptr;
    change([&] { row = BaseArray::create(&doc, {wall->getId(), next->getId()}, Trf::translation({5, 50, 0}), 3); });
    // Here a plain change of the first wall must reach the other two members of the row.
    change([&] { wall->setHeight(9); });
    for (int i : {1, 2})
        expectAlike(next, row->getMember(i));
}

// The component also contains a block with a width, whose side can be dragged like that of any component.
TEST_F(HungPanelsTest, SidesOfAPointBasedComponentCanBeDragged) {
    const FamilySymbol* planter = loadDrawnFamily(&doc, "Planter", OST_GenericModel, [&](ADocument* drawn) {
        drawPanel(drawn, kSquare, 0.1);
        Drawing drawing(drawn);
        const ElementId wide = drawing.addParameter("Width", 2);
        // As an instance parameter, the width can differ for each placed component, and dragging
        // can change it for this one.
        drawn->getOwnerFamilyBase()->getDefaultParamsForWrite()->setInstanceParam(wide, true);
        drawStretched(&drawing, wide, {2, 1, 1}, 1);
    });
    // `wide` is an id of the drawn document, so the loaded family is asked for its own.
    const ElementId width = planter->getSymbolFamily()->getDefaultParams()->listFamParams(true, true)[0];
    panel = place(planter);
    Pick side(panel->getId());
    // Looks for the handle whose plane passes through (2, 0, 0), where the side of the block is at
    // its width of 2. The loop ends at the first match.
    for (int i = 0; i < panel->getComputedSymbol()->getNumHandles() && side.numTags() == 0; ++i) {
        GeomRef ref;
        Plane plane;
        if (panel->getHandle(i, &ref, &plane, nullptr, nullptr) || std::abs(plane.signedDistance({2, 0, 0})) > 1e-9)
            continue;
        side.pushTag(ref.getGeomTag());
        side.setInstance();
        side.setSurface();
    }
    ASSERT_EQ(side.numTags(), 1);
    const XYZ step(0.5, 0, 0);
    // Both the drag itself and the transaction around it must succeed.
    EXPECT_EQ(change([&] { EXPECT_EQ(panel->movePick(step.data(), side, nullptr), Err_Success); }), Err_Success)
        << doc.getFailures()->getRefusal();
    EXPECT_NEAR(panel->getParameterValue(width)->asDouble(), 2.5, 1e-9);
    // The plate has 4 * 4 * 0.1 = 1.6 and the block, 1 by 1 across, now has 2.5 instead of 2.
    EXPECT_NEAR(volumeOfAll(panel), 1.6 + 2.5, 1e-6);
    // The dragged width must also survive a complete recomputation.
    EXPECT_EQ(change([&] { markAllAtomsTouched(&doc); }), Err_Success) << doc.getFailures()->getRefusal();
}

TEST_F(HungPanelsTest, InvalidPanelCornersAreRefused) {
    panel = place(type);
    const Geometry* solid = panel->getComputedSymbol()->getGeometry();
    for (int i = 0; i < solid->getNumFaces(); ++i) {
        const GeomRef own(panel->getId(), solid->getFace(i)->getTag(), true);
        // The point is where corner 3 already is, so the position gives no reason for a refusal,
        // only the host does.
        change([&] { EXPECT_NE(putOn(panel, 3, own, {4, 4, 0}), Err_Success) << "it would hang on itself"; });
    }
    EXPECT_FALSE(corner(panel, 3)->getPointElementReference());
    EXPECT_NE(change([&] {
                  for (int i = 1; i <= 4; ++i)
                      corner(panel, i)->setPosition({1, 1, 0});
              }),
              Err_Success)
        << "all corners on one spot";
    EXPECT_FALSE(doc.getFailures()->getRefusal().isEmpty());
    // The failed transaction must have been rolled back: corner 3 is at its old place, not at (1,
    // 1, 0).
    EXPECT_LT(vecDist(corner(panel, 3)->getPosition(), {4, 4, 0}), 1e-9);
}

TEST_F(HungPanelsTest, TheBoundingBoxOfACutPanelFitsIt) {
    drawWall({30, 20, 0}, {50, 20, 0}, 6);
    double top = 0;
    // With tiles of 4 on a wall 6 high, an uncut second row would reach 8. The limits of 6 to 6.2
    // therefore show that the box follows the cut shape.
    for (const auto& [tile, id] : divide(4)->getPanels()) {
        Outline box;
        ASSERT_TRUE(doc.getElement(id)->getBBox(&box));
        top = std::max(top, box.getMax().z);
    }
    EXPECT_NEAR(top, 6.1, 0.1) << "panels reach a little beyond the border";
}

TEST_F(HungPanelsTest, TheBoundingBoxOfAGableFitsIt) {
    // Upright at x = 10, while the type is drawn flat: the heights must come from the placed
    // corners.
    const XYZ corners[] = {{10, 0, 10}, {10, 3, 13}, {10, 6, 10}};
    panel = place(loadPanel("Gable", {{0, 0, 0}, {4, 0, 0}, {2, 3, 0}}));
    change([&] {
        for (const int i : {1, 2, 3})
            corner(panel, i)->setPosition(corners[i - 1]);
    });
    expectHeights(panel, 10, 13);
    change([&] { transformElements(&doc, {panel->getId()}, Trf::translation({0, 0, 5})); });
    expectHeights(panel, 15, 18);
}

TEST_F(HungPanelsTest, APastedPanelUsesTheStylesOfItsNewProject) {
    struct Other : PanelProject {
        // The framework declares this function as pure virtual, so without a body the second
        // project couldn't be created as a local object.
        void TestBody() override {}
    } other;
    const auto countStyles = [&] {
        return other.doc.getElementTable().getIds(GStyleElem::s_GetARunTimeClass()).size();
    };
    const std::size_t before = countStyles();
    Arr<ElementId> pasted;
    EXPECT_EQ(copyToClipboard(&doc, nullptr, {place(type)->getId()}), Err_Success);
    other.change([&] { EXPECT_EQ(pasteFromClipboard(&other.doc, nullptr, {}, &pasted), Err_Success); });
    // Comes before the ASSERT so that the clipboard is emptied even if nothing was pasted.
    clearClipboards();
    // Without a pasted element, the number of styles would be unchanged for the wrong reason.
    ASSERT_FALSE(pasted.empty());
    EXPECT_EQ(countStyles(), before);
}

}  // namespace
