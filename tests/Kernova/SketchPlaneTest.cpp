/*
 * Tests what a sketch plane does as its reference changes: when an existing plane is reused, how
 * it outlives a deleted level or face, how elements on it follow its moves, and how circles of
 * references are refused or broken. A plane takes its frame from a level or a face, sketches lie
 * on the plane, and forms grow from the sketches. A plane that loses its reference keeps its
 * frame, and planeRefCanMoveAlongNorm_() then returns true.
 */
#include "Formex/Plane.h"
#include "Kernova/Datums/WorkPlaneInterface.h"
#include "Ostrel/Outline.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/SqlDatabase.h"
#include "TovelDB/Helpers/PlaneValidator.h"
#include "World.h"
#include "tests/support/TempFile.h"

#include <cmath>
#include <set>

TEST_F(World, SketchPlaneIsReusedOnlyForTheSameReferenceAndFrame) {
    ElementId levelId, there;
    change([&] {
        const Level* level = addLevel(3);
        levelId = level->getId();
        there = addSketchPlane(level)->getId();
    });
    const auto choose = [&](ADocument* document, const Trf& turn) {
        const auto* level = document->getElementAs<Level>(levelId);
        const Trf frame = level->getFrame() * turn;
        Owner<SketchPlane> candidate(new SketchPlane(document, newOnDatumPlaneRef(level), ElementId(), &frame));
        // Kept as a raw pointer because chooseSketchPlane() may take the candidate out of its
        // owner. The owner stays full exactly when another plane is chosen.
        const SketchPlane* offered = candidate.get();
        const ElementId chosen = chooseSketchPlane(document, 1, ElementId(), candidate);
        EXPECT_EQ(bool(candidate), document->getElement(chosen) != offered);  // unused candidates are still ours
        return chosen;
    };
    // acos(0) is a quarter turn, here about the normal, and acos(-1) is a half turn about x, which
    // reverses the normal.
    Trf quarter, over;
    quarter.setToRotation({0, 0, 1}, std::acos(0.0));
    over.setToRotation({1, 0, 0}, std::acos(-1.0));
    ElementId turned, reversed;
    change([&] {
        EXPECT_EQ(choose(&doc, Trf()), there);
        turned = choose(&doc, quarter);
        reversed = choose(&doc, over);
    });
    EXPECT_EQ((std::set<ElementId>{there, turned, reversed}).size(), 3u);
    const Owner<ADocument> opened = reopen();
    for (ADocument* document : {&doc, opened.get()}) {
        changeIn(document, [&] { document->getElementAs<Level>(levelId)->setElevation_(5); });
        // The level has gone from 3 to 5, and choose() builds its frame from the new height. The
        // planes are found again only if they have moved with the level.
        changeIn(document, [&] {
            EXPECT_EQ(choose(document, quarter), turned);
            EXPECT_EQ(choose(document, over), reversed);
        });
    }
    ASSERT_TRUE(doc.getTransactions().undo());  // the level's move
    // This undo removes the turned and reversed planes, so the quarter turn needs a new one and
    // must not settle for the plane in the unturned frame.
    ASSERT_TRUE(doc.getTransactions().undo());
    change([&] { EXPECT_NE(choose(&doc, quarter), there); });
}

TEST_F(World, SketchPlaneSurvivesDeletionOfItsLevel) {
    Level* level = nullptr;
    SketchPlane* plane = nullptr;
    change([&] {
        level = addLevel(3);
        plane = addSketchPlane(level);
    });
    change([&] { doc.deleteElementAndChildren(level->getId()); });
    ASSERT_EQ(doc.getElement(plane->getId()), plane);
    EXPECT_TRUE(plane->planeRefCanMoveAlongNorm_());
    EXPECT_DOUBLE_EQ(plane->getOrigin().z, 3);
}

TEST_F(World, SketchPlaneSurvivesDeletionOfItsFace) {
    VarSketch* sketch = nullptr;
    SketchPlane* plane = nullptr;
    ExtrusionElem* form = nullptr;
    change([&] {
        sketch = addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {4, 0, 0}, {4, 2, 0}, {2, 4, 0}, {0, 2, 0}});
        form = ExtrusionElem::create(&doc, sketch, 0, 3);
    });
    const int side = form->getSideFaceId(sketch->getTagOfCurveElement(sketch->getCurveElemId(3)));
    change([&] { plane = draw(new SketchPlane(&doc, newGeomOnPlaneRef(GeomRef(form->getId(), side)), ElementId())); });
    const Trf frame = plane->getFrame();
    change([&] {
        // Edge 2 is redrawn to end at (0, 2, 0), where edge 4 starts, so the outline stays closed
        // without edge 3. The form survives and the referenced face goes.
        sketch->getCurveElem(2)->setCurve(Owner<GCurve>(new GLine({4, 2, 0}, {0, 2, 0})));
        doc.deleteElementAndChildren(sketch->getCurveElemId(3));
    });
    EXPECT_TRUE(plane->planeRefCanMoveAlongNorm_());
    EXPECT_TRUE(plane->getFrame().isEqual(frame));
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_FALSE(plane->planeRefCanMoveAlongNorm_());
}

// Follows the last motion of its plane in each regeneration, like instances on sketch planes.
class Rider : public Element {
public:
    Rider(ADocument* doc, const SketchPlane* plane) : Element(doc), m_plane(plane) {}
    // Works in two ways: with a list it names the plane's atom as a parent, and without one it
    // applies the plane's motion. When the plane gives no motion, m_place stays as it is.
    Err finishOrGetParents(Arr<Atom>* parents) override {
        Trf motion;
        if (parents)
            parents->push_back(SketchPlane::atom_(m_plane->getId()));
        else if (m_plane->getAdjustingTrf_(&motion) == Err_Success)
            m_place = motion.mapPoint(m_place);
        return Element::finishOrGetParents(parents);
    }
    const SketchPlane* m_plane;
    XYZ m_place;
};

TEST_F(World, DependentsFollowASketchPlaneMoveOnce) {
    Level* level = nullptr;
    Rider* rider = nullptr;
    change([&] {
        level = addLevel(0);
        rider = draw(new Rider(&doc, addSketchPlane(level)));
    });
    change([&] { level->setElevation_(3); });
    EXPECT_TRUE(vecAlmostEqual(rider->m_place, {0, 0, 3}));
    // Regenerates the rider while the plane stands still. A motion left over from the change
    // before would put it at z = 6.
    change([&] { rider->markAtomTouched(AtomType::Finish); });
    EXPECT_TRUE(vecAlmostEqual(rider->m_place, {0, 0, 3}));
}

TEST_F(World, SketchPlaneCannotDependOnItself) {
    SketchPlane *ground = nullptr, *top = nullptr;
    ExtrusionElem *table = nullptr, *vase = nullptr;
    const std::vector<XYZ> outline{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
    change([&] {
        ground = addSketchPlane(addLevel(0));
        table = ExtrusionElem::create(&doc, addSketch(ground, outline), 0, 3);
    });
    change([&] {
        top = draw(
            new SketchPlane(&doc, newGeomOnPlaneRef(GeomRef(table->getId(), table->getEndFaceId(1))), ElementId()));
        vase = ExtrusionElem::create(&doc, addSketch(top, {{0, 0, 3}, {1, 0, 3}, {1, 1, 3}, {0, 1, 3}}), 0, 1);
    });
    change([&] {
        const GeomRef onVase(vase->getId(), vase->getEndFaceId(1));
        // The vase stands on top, top on the table and the table on ground, so this would close a
        // circle.
        EXPECT_EQ(ground->replacePlaneRefPreservingTrf(newGeomOnPlaneRef(onVase)), Err_InvalidInput);
    });

    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    const auto id = [](const Element* element) { return std::to_string(element->getId().getInt()); };
    // Writes into the file the circle that the call above refused: ground gets a copy of top's
    // reference with the vase's id in it.
    const std::string damage =
        "UPDATE elements SET fields = json_set(unpack(fields), '$.m_oPlaneRef', json_set(json((SELECT "
        "json_extract(unpack(fields), '$.m_oPlaneRef') FROM elements WHERE id = " +
        id(top) + ")), '$.m_ref.m_elementId', " + id(vase) + ")) WHERE id = " + id(ground);
    // The database object is a temporary, gone at the end of this statement, before the file is
    // opened as a document.
    SqlDatabase(file.path, SqlDatabase::OpenExisting).exec(damage.c_str());
    const Owner<ADocument> read = DocumentFile::open(file.path).document;
    ASSERT_TRUE(read);
    EXPECT_TRUE(claimReport("sketch planes that lie on each other"));
    // Freeing one plane is enough to break the circle: top loses its reference and ground keeps
    // the one it was given.
    EXPECT_TRUE(read->getElementAs<SketchPlane>(top->getId())->planeRefCanMoveAlongNorm_());
    EXPECT_FALSE(read->getElementAs<SketchPlane>(ground->getId())->planeRefCanMoveAlongNorm_());
}

TEST_F(World, FormsCanBeRehostedOnlyToSuitablePlanes) {
    ExtrusionElem* form = nullptr;
    const SketchPlane *upper = nullptr, *upright = nullptr;
    change([&] {
        form = ExtrusionElem::create(&doc, addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {2, 0, 0}, {2, 3, 0}}), 0,
                                     1);
        upper = addSketchPlane(addLevel(7));
        upright = addSketchPlane(addPlane(0, 4));
    });
    ElementId plane;
    ASSERT_TRUE(WorkPlaneInterface::hasWorkPlaneParam(form, &plane));
    bool all = false, allowed = false;
    Owner<PlaneValidator> validator;
    EXPECT_EQ(WorkPlaneInterface::getAllowSketchPlaneChangeInfo(&doc, nullptr, {form->getId()}, &all, &allowed, true,
                                                                &validator, false),
              Err_Success);
    EXPECT_TRUE(all && allowed && validator->validForRehost());
    change([&] { EXPECT_EQ(WorkPlaneInterface::setWorkPlaneParam(form, &doc, upper->getId()), Err_Success); });
    Outline box;
    ASSERT_TRUE(form->getBBox(&box));
    EXPECT_NEAR(box.getMin().z, 7, 1e-9);
    // The triangle has an area of 2 * 3 / 2 = 3 and the height is 1, so the form has moved up
    // without changing its size.
    EXPECT_NEAR(volumeOf(form), 3, 1e-9);
    EXPECT_EQ(WorkPlaneInterface::setWorkPlaneParam(form, &doc, form->getId()), Err_InvalidInput);

    Plane level, wall;
    upper->getPlane(&level);
    upright->getPlane(&wall);
    EXPECT_TRUE(NonVerticalPlaneValidator().isValid(level));
    EXPECT_FALSE(NonVerticalPlaneValidator().isValid(wall));
    // The level's plane is accepted for a normal that points down. The wall's plane has its normal
    // along x and does not fit a vertical one.
    EXPECT_TRUE(FixedNormPlaneValidator({0, 0, -1}).isValid(level));
    EXPECT_FALSE(FixedNormPlaneValidator({0, 0, 1}).isValid(wall));
}
