// Beams that are cut off at a face picked by the user.
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Drawing.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GLine.h"
#include "TovelDB/Helpers/SplitHelper.h"
#include "TovelDB/Regeneration/GRepAccessSetter.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailuresAccessor.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/Positioning/FramingWorld.h"
#include "tests/support/OldDocument.h"

namespace {

// A beam of length 6 that ends at an I-joist.
struct EndReferencesTest : FramingWorld {
    FamilyInstance *girder = nullptr, *beam = nullptr;

    EndReferencesTest() {
        // Makes the joist the current type just while the girder is drawn, and keeps the former
        // type for the beam.
        const FamilySymbol* timber = std::exchange(type, BeamFamily{.web = 0.1}.load(&project));
        girder = draw(new GLine(XYZ(0, 0, 10), XYZ(10, 0, 10)));
        type = project.getElementAs<FamilySymbol>(timber->getId());
        beam = draw(new GLine(XYZ(5, 0, 10), XYZ(5, 6, 10)));
        // Joins the two before a test begins, so the beam already stops at the girder's flange.
        change([&] { EXPECT_EQ(autoJoin(&project, true, {}), Err_Success); });
    }
    // The side of the girder's web that faces the beam.
    Pick pickWeb() const {
        Arr<const GBRep*> solids;
        const GFilterTestData all(4, nullptr, nullptr, false, 3);
        GRepAccessSetter::parseForGeometries(girder->getComputedSymbol(), &solids, &all);
        Pick pick;
        for (const GBRep* solid : solids)
            for (int i = 0; i < static_cast<const Geometry*>(solid)->getNumFaces(); ++i) {
                const Face* face = static_cast<const Geometry*>(solid)->getFace(i);
                XYZ at, normal;
                face->evaluateAtCenterOfEnvelope(&at, &normal);
                // The edges of the flanges face the same way, so the position has to decide: the
                // web is 0.1 thick and its side lies at 0.05, while the flanges reach 0.25.
                if (vecAlmostEqual(normal, {0, 1, 0}) && std::abs(at.y - 0.05) < 1e-9) {
                    EXPECT_TRUE(girder->convertGeomRefToPick(GeomRef(girder->getId(), face->getTag(), true), &pick));
                }
            }
        return pick;
    }
};

// Follows one reference through setting it, undo, redo, saving and reopening, and then through a
// girder type that can't keep it. Twice the volume is the beam's length, because its section has
// an area of 0.5.
TEST_F(EndReferencesTest, BeamsCanEndAtTheWebOfTheirGirder) {
    // The flange reaches 0.25 from the girder's axis: 6 - 0.25 = 5.75. At the web it is 6 - 0.05 =
    // 5.95.
    EXPECT_NEAR(volumeOf(beam) * 2, 5.75, 1e-6);
    const Pick web = pickWeb();
    ASSERT_TRUE(FamInstCurveDriver::canSetEndRef(beam, 0));
    ASSERT_TRUE(FamInstCurveDriver::isEndReferencePickValid(beam, web, 0));
    change([&] { beam->getFamInstCurveDriverForWrite()->setEndRef(beam, 0, web); });
    EXPECT_NEAR(volumeOf(beam) * 2, 5.95, 1e-6);
    ASSERT_TRUE(project.getTransactions().undo());
    EXPECT_NEAR(volumeOf(beam) * 2, 5.75, 1e-6) << "undone";
    // The reference has to be in place again before the project is reopened, or the length
    // expected there would be wrong.
    ASSERT_TRUE(project.getTransactions().redo());

    const Owner<ADocument> opened = reopen();
    ASSERT_TRUE(opened);
    // Looks the beam up by id on each call, because the pointer in the fixture belongs to the
    // first project.
    const auto getLength = [&] { return volumeOf(opened->getElementAs<FamilyInstance>(beam->getId())) * 2; };
    EXPECT_NEAR(getLength(), 5.95, 1e-6) << "opened";

    const FamilySymbol* wide = BeamFamily{.width = 1.0}.load(opened.get());
    int asked = 0;
    // Answers the failure that the change of type raises and counts its messages. The counter is
    // captured by reference, so it has to outlive the changes made in this document.
    opened->getFailures()->setHandler([&](FailuresAccessor& failures) {
        const Arr<FailureMessageAccessor> messages = failures.getFailureMessages();
        asked += messages.size();
        for (const FailureMessageAccessor& message : messages)
            EXPECT_EQ(message.getFailureDefinitionId(), JoinElementsFailures::CannotKeepReferenceOfJoinedElement);
        failures.resolveFailures(messages);
        return FailureProcessingResult::Resolved;
    });
    EXPECT_EQ(
        World::changeIn(
            opened.get(),
            [&] { EXPECT_EQ(Drawing::changeType(opened->getElement(girder->getId()), wide->getId()), Err_Success); }),
        Err_Success);
    EXPECT_EQ(asked, 1);
    // The web is gone with the old type, so the beam falls back to the outside of the new girder:
    // 6 - 1.0 / 2 = 5.5.
    EXPECT_NEAR(getLength(), 5.5, 1e-6) << "on another girder";
    ASSERT_TRUE(opened->getTransactions().undo());
    // Undo has to bring back the reference along with the type, since without it the beam would
    // end at the flange with 5.75.
    EXPECT_NEAR(getLength(), 5.95, 1e-6) << "on the old one again";
}

TEST_F(EndReferencesTest, BeamsStillEndAtASplitGirdersWeb) {
    const Pick web = pickWeb();
    change([&] {
        beam->getFamInstCurveDriverForWrite()->setEndRef(beam, 0, web);
        // Gives the girder's far end a reference of its own, so the test can see which half
        // inherits it.
        girder->getFamInstCurveDriverForWrite()->setEndRef(girder, 1, Pick(beam->getId()));
    });
    // The beam meets the girder at x = 5. After the cut at 3 its web belongs to the new piece,
    // after the cut at 7 to the piece that keeps the girder's id.
    for (const double cut : {3.0, 7.0}) {
        ElementId restId;
        change([&] {
            EXPECT_EQ(
                SplitHelper::createHelper(girder)->splitElem(&project, {cut, 0, 10}, {0, 0, -1}, 0.1, nullptr, &restId),
                Err_Success);
        });
        EXPECT_NEAR(volumeOf(beam) * 2, 5.95, 1e-6) << cut;
        EXPECT_TRUE(girder->getFamInstCurveDriver()->getEndRef(1)->isNull()) << "there is nothing at the cut";
        const auto* rest = project.getElementAs<FamilyInstance>(restId);
        // The new piece runs on to x = 10, so it takes over the reference of that end.
        EXPECT_FALSE(rest->getFamInstCurveDriver()->getEndRef(1)->isNull());
        // Makes the girder whole again for the second cut.
        ASSERT_TRUE(project.getTransactions().undo());
    }
}

// The girder and the beam have the same width, and the beam extends to the far side of the girder.
struct ChangedTypesTest : FramingWorld {
    // Both are drawn with the same current type, so a test that deletes this type has to move both
    // of them to another one first.
    FamilyInstance *girder = draw(new GLine(XYZ(0, 0, 10), XYZ(10, 0, 10))),
                   *beam = draw(new GLine(XYZ(5, 0, 10), XYZ(5, 6, 10)));
    int asked = 0;

    ChangedTypesTest() {
        change([&] { EXPECT_EQ(autoJoin(&project, true, {}), Err_Success); });
        // Set after the first join, so asked starts from the finished setup. Other failures are
        // resolved too but not counted, as the comparison adds 1 only for a lost reference.
        project.getFailures()->setHandler([&](FailuresAccessor& failures) {
            const Arr<FailureMessageAccessor> messages = failures.getFailureMessages();
            for (const FailureMessageAccessor& message : messages)
                asked += message.getFailureDefinitionId() == JoinElementsFailures::CannotKeepReferenceOfJoinedElement;
            failures.resolveFailures(messages);
            return FailureProcessingResult::Resolved;
        });
    }
    // Ends the beam at the face of other whose normal is outward. With isInType the face is
    // referred to through the type, otherwise through the element itself, so solid has to be the
    // geometry of the same one. If several faces match, the last wins.
    void cutAt(const Element* other, const Geometry* solid, bool isInType, const XYZ& outward) {
        Pick pick;
        for (int i = 0; i < solid->getNumFaces(); ++i) {
            const Face* face = solid->getFace(i);
            XYZ normal;
            face->evaluateAtCenterOfEnvelope(nullptr, &normal);
            if (vecAlmostEqual(normal, outward))
                other->convertGeomRefToPick(GeomRef(other->getId(), face->getTag(), isInType), &pick);
        }
        change([&] { beam->getFamInstCurveDriverForWrite()->setEndRef(beam, 0, pick); });
        // The far side is 0.25 beyond the axis where the beam's line starts: 6 + 0.25 = 6.25.
        EXPECT_NEAR(volumeOf(beam) * 2, 6.25, 1e-6) << "through to the far side";
    }
    void changeType(Element* element, ElementId to) {
        change([&] { EXPECT_EQ(Drawing::changeType(element, to), Err_Success); });
    }
    void removeType(ElementId id) {
        change([&] { EXPECT_EQ(project.deleteElementAndChildren(id), Err_Success); });
    }
};

TEST_F(ChangedTypesTest, EndReferencesAreKeptOnlyWithinTheSameFamily) {
    // Read before the girder changes its type, since this is the type deleted further down.
    const ElementId former = girder->getTypeId();
    ElementId same;
    change([&] {
        same = project.addSymbol(type->createIdenticalSymbol(&project), ElementId());
        project.getElementAs<FamilySymbol>(same)->setName("Same");
    });
    cutAt(girder, girder->getComputedSymbol()->getGeometry(), true, {0, -1, 0});
    // The beam has to leave the former type as well, or deleting that type would affect the beam
    // itself.
    changeType(beam, same);
    changeType(girder, same);
    // With the former type gone, the length can only hold if the reference has moved on to the new
    // type.
    removeType(former);
    EXPECT_EQ(asked, 0);
    EXPECT_NEAR(volumeOf(beam) * 2, 6.25, 1e-6) << "the former type is gone";

    changeType(girder, BeamFamily{.width = 1.0}.load(&project)->getId());
    EXPECT_EQ(asked, 1);
    // Half the width of the new girder is taken off: 6 - 0.5 = 5.5.
    EXPECT_NEAR(volumeOf(beam) * 2, 5.5, 1e-6) << "on a girder of another family";
}

// Here the beam that holds the reference changes its type, while the girder stays as it is.
TEST_F(ChangedTypesTest, AConcreteBeamLosesItsEndReference) {
    cutAt(girder, girder->getComputedSymbol()->getGeometry(), true, {0, -1, 0});
    changeType(beam,
               BeamFamily{.material = StructuralMaterialType::Concrete, .name = "Concrete"}.load(&project)->getId());
    EXPECT_EQ(asked, 1);
    EXPECT_TRUE(beam->getFamInstCurveDriver()->getEndRef(0)->isNull());
}

TEST_F(ChangedTypesTest, AnEndReferenceSurvivesAChangeOfWallType) {
    ElementId types[2];
    VWall* wall = nullptr;
    change([&] {
        Drawing building(&project);
        // The wall takes the girder's place under the beam. The fixture's girder pointer must not
        // be used from here on.
        project.deleteElementAndChildren(girder->getId());
        // Two types of the same thickness, so a different length could only come from a lost
        // reference.
        for (ElementId& layers : types)
            layers = building.draw(new BasicWallType(&project, 0.5, WallFunction::Exterior))->getId();
        wall = makeNewWall(WallClass::Basic, &project, GLine({0, 0, 0}, {10, 0, 0}), types[0],
                           building.addLevel(0)->getId(), 12);
        wall->setStructurallySignificant_(true);
    });
    // The setup joined the beam to the girder, so it has to be joined again now that the wall
    // exists.
    change([&] { EXPECT_EQ(autoJoin(&project, true, {}), Err_Success); });
    // The face is taken from the wall's own geometry, hence false: the reference names the wall
    // and not its type.
    cutAt(wall, wall->getGeometry(), false, {0, -1, 0});
    changeType(wall, types[1]);
    removeType(types[0]);
    EXPECT_NEAR(volumeOf(beam) * 2, 6.25, 1e-6);
}

// Older projects referred to the face itself, not to the type.
TEST_F(EndReferencesTest, EndReferencesOfOldProjectsAreUpgraded) {
    const Pick web = pickWeb();
    // Has to be set before the project is handed to OldDocument, as the text rewritten below must
    // already contain both fields.
    change([&] { beam->getFamInstCurveDriverForWrite()->setEndRef(beam, 0, web); });
    GeomRef face;
    // Gives the element id and face tag that the old form of the reference stored.
    ASSERT_TRUE(girder->convertPickToGeomRef(web, &face));
    OldDocument old(project, OldDocument::kLastNumber);
    FileDamage::rewrite(old.file.path, beam->getId(), [&](std::string text) {
        const auto replace = [&](const char* today, const std::string& old) {
            const size_t at = text.find(today);
            EXPECT_NE(at, text.npos) << today;
            // Replaces the field from its name to the end of its value. A missing name is reported
            // first, because replace throws for a position past the end.
            text.replace(at, FileDamage::findEnd(text, at) - at, old);
        };
        replace("\"m_endRefTypeId\":", "\"m_endRefFamId\":[0,0]");
        // The array has one entry per end. The first names the girder's web, and the second
        // carries only a version, as the other end has no reference.
        replace("\"m_endRefPicks\":",
                "\"m_endRefs\":[{\"@v\":1,\"m_elementId\":" + std::to_string(face.getElementId().getInt()) +
                    ",\"m_geomTag\":" + std::to_string(face.getGeomTag()) + ",\"m_inSymbol\":true},{\"@v\":1}]");
        return text;
    });
    const ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    const auto* member = opened->getElementAs<FamilyInstance>(beam->getId());
    EXPECT_NEAR(volumeOf(member) * 2, 5.95, 1e-6);
    // The old form held no type, so this one must have been found from the girder while the
    // project was opened.
    EXPECT_EQ(member->getFamInstCurveDriver()->getEndRefTypeId(0), girder->getTypeId());
    old.expectDone();
}

}  // namespace
