#include "Ostrel/ReportSinks.h"
#include "TovelDB/DocumentFile.h"
#include "TovelDB/SqlDatabase.h"
#include "World.h"
#include "tests/support/TempFile.h"

TEST_F(World, SketchPlaneIsReusedOnlyForTheSameReferenceAndFrame) {
    change([&] {
        const Level* level = addLevel(3);
        const ElementId there = addSketchPlane(level)->getId();
        const auto choose = [&](const Trf& turn) {
            const Trf frame = level->getFrame() * turn;
            Owner<SketchPlane> candidate(new SketchPlane(&doc, newOnDatumPlaneRef(level), ElementId(), &frame));
            const SketchPlane* offered = candidate.get();
            const ElementId chosen = chooseSketchPlane(&doc, 1, ElementId(), candidate);
            EXPECT_EQ(bool(candidate), doc.getElement(chosen) != offered);  // what was not taken stays ours
            return chosen;
        };
        EXPECT_EQ(choose(Trf()), there);
        Trf quarter, over;
        quarter.setToRotation({0, 0, 1}, std::acos(0.0));
        over.setToRotation({1, 0, 0}, std::acos(-1.0));
        const ElementId turned = choose(quarter), reversed = choose(over);
        EXPECT_NE(turned, there);
        EXPECT_NE(reversed, there);
        EXPECT_NE(reversed, turned);
        EXPECT_EQ(choose(quarter), turned);
    });
}

TEST_F(World, SketchPlaneStaysWhenItsLevelGoes) {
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

TEST_F(World, SketchPlanesCannotLieOnThemselves) {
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
        EXPECT_EQ(ground->replacePlaneRefPreservingTrf(newGeomOnPlaneRef(onVase)), Err_InvalidInput);
    });

    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    const auto id = [](const Element* element) { return std::to_string(element->getId().getInt()); };
    const std::string damage =
        "UPDATE elements SET fields = json_set(fields, '$.m_oPlaneRef', json_set(json((SELECT "
        "json_extract(fields, '$.m_oPlaneRef') FROM elements WHERE id = " +
        id(top) + ")), '$.m_ref.m_elementId', " + id(vase) + ")) WHERE id = " + id(ground);
    SqlDatabase(file.path, SqlDatabase::OpenExisting).exec(damage.c_str());
    const Owner<ADocument> read = DocumentFile::open(file.path).document;
    ASSERT_TRUE(read);
    EXPECT_TRUE(claimReport("sketch planes that lie on each other"));
    EXPECT_TRUE(read->getElementAs<SketchPlane>(top->getId())->planeRefCanMoveAlongNorm_());
    EXPECT_FALSE(read->getElementAs<SketchPlane>(ground->getId())->planeRefCanMoveAlongNorm_());
}
