// A family's references, and its relations to elements outside its content.
#include "../Kernova/World.h"
#include "Authoring/NewFamily.h"
#include "CurveDrivers/FamilyCurveRef.h"
#include "Family/Family.h"
#include "Family/FamilyElemIPFRef.h"
#include "Family/FamilyReferenceIdxMgr.h"
#include "Kernova/Datums/FamilyPredefRef.h"
#include "Kernova/FamilyContent/FamMoveRestrictions.h"
#include "Kernova/Forms/ComplexOpening.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Ostrel/Matrix.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Search/FilteredElementCollector.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"

namespace {

struct FamilyOutsideTest : testing::Test {
    FamilyOutsideTest() { initStyleSettings(&doc, UnitSystem::Metric); }

    // Runs work inside one transaction and returns the result of the commit. Several tests read
    // geometry only after this call, because the commit brings it up to date. An ASSERT inside
    // work leaves just the lambda, so the commit still runs.
    template <class Work>
    Err change(Work work) {
        Transaction transaction({}, &doc, AString("test"));
        work();
        return transaction.commit();
    }
    // A closed outline in the plane y = 0, seen from the front.
    Sketch* drawInWall(const std::vector<XYZ>& corners) {
        // The axes of the sketch are world x and world z, and their cross product (0, -1, 0) is
        // the normal, so the frame is right-handed and faces the viewer in front.
        const Trf front({1, 0, 0}, {0, 0, 1}, {0, -1, 0}, {0, 0, 0});
        auto* plane = new SketchPlane(&doc, Owner<PlaneRef>(new DummyPlaneRef(front)), ElementId());
        doc.addElement(plane);
        auto* outline = new Sketch(&doc, plane->getId());
        doc.addElement(outline);
        // The index wraps around, so with four corners the last line runs from corner 3 back to
        // corner 0 and closes the outline.
        for (size_t i = 0; i < corners.size(); ++i)
            outline->addCurve(Owner<GCurve>(new GLine(corners[i], corners[(i + 1) % corners.size()])));
        return outline;
    }
    // In the plane of the base level.
    ElementId addReferenceLine(const XYZ& start, const XYZ& end) {
        // The document must already contain a level, since the first one found carries the new
        // sketch plane.
        const auto levels = FilteredElementCollector::findAllElementsOfType<Level>(&doc);
        auto* plane = new SketchPlane(&doc, newOnDatumPlaneRef(levels[0]), ElementId());
        doc.addElement(plane);
        return CurveElem::create(&doc, Owner<GCurve>(new GLine(start, end)), plane->getId(), CurveElem::Type::Reference)
            ->getId();
    }

    ADocument doc;
};

TEST_F(FamilyOutsideTest, ReferencesAreListedByTheirIndexInTheContents) {
    Family* family = createFamilyOfCategory(&doc, OST_Furniture, false);
    ElementId lineId;
    change([&] {
        lineId = addReferenceLine({0, 0, 0}, {1, 0, 0});
        // The strength is set before computeAndSetFamilyReferenceIdxMgr runs, since the reference
        // types it stores are taken from the elements at that moment.
        doc.getElementAs<CurveElem>(lineId)->setReferenceType(ReferenceLineStrength::Strong);
        family->computeAndSetFamilyReferenceIdxMgr(family);
    });
    Arr<int> types;
    // The contents pair an element id with an index, and that index is the key into the reference
    // manager. Elements other than reference planes and the new line are skipped, so the list has
    // one entry for each of these, in the order of the contents.
    for (const auto& [id, index] : family->getContents())
        if (doc.getElementAs<RefPlane>(id) || id == lineId)
            types.push_back(family->getFamilyReferenceIdxMgr()->getReferenceType(index));
    // Three entries belong to the reference planes that the new family starts with.
    // StrongReference is the line, which was set to Strong above.
    EXPECT_EQ(types,
              (Arr<int>{FamilyInstanceReferenceType::CenterFrontBack, FamilyInstanceReferenceType::NotAReference,
                        FamilyInstanceReferenceType::CenterLeftRight, FamilyInstanceReferenceType::StrongReference}));
}

// Doors are drawn in a sample wall. During the regeneration of a type, the wall is extended so that no opening reaches
// its ends or top.
TEST_F(FamilyOutsideTest, TheSampleWallIsSolidAndExtendedForRegeneration) {
    Family* family = createFamilyOfCategory(&doc, OST_Doors, false);
    ASSERT_TRUE(family);
    // The sample wall is the first placeholder of a door family. It is 10 long, 0.5 thick and 12
    // high, so its volume is 60.
    const auto* wall = doc.getElementAs<SWall>(family->getDummyRefId(0));
    ASSERT_TRUE(wall && wall->getGeometry());
    EXPECT_NEAR(wall->getGeometry()->computeVolume(), 10.0 * 0.5 * 12.0, 1e-9);
    ASSERT_TRUE(wall->getSideFace_(0) && wall->getSideFace_(1));
    XYZ point, normal;
    // Side 0 lies half the thickness from the wall's axis, at y = 0.5 / 2 = 0.25, and faces away
    // from the wall in +y.
    wall->getSideFace_(0)->evaluate({0, 0}, &point, &normal);
    EXPECT_NEAR(point.y, 0.25, 1e-9);
    EXPECT_NEAR(normal.y, 1.0, 1e-9);
    Arr<GeomRef> refs;
    family->getRefsForAutodim(doc, &refs);
    EXPECT_EQ(refs.size(), 3);

    OwnerArr<FamilyRef> none;
    change([&] {
        // Regen writes to the document, so it runs inside a transaction, and the enlarged wall is
        // measured before the commit.
        EXPECT_EQ(
            Family::regen(&doc, family->getId(), *family->getDefaultParams(), none, nullptr, nullptr, nullptr, false),
            Err_Success);
        // The wall is now 2000 long instead of 10 and 1012 high instead of 12, while its thickness
        // stays 0.5. The volume is 1,012,000, hence the coarser tolerance.
        EXPECT_NEAR(wall->getGeometry()->computeVolume(), 2000.0 * 0.5 * 1012.0, 1e-3);
    });
    // The extension belongs to the transaction, so one undo brings back the volume of 60.
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_NEAR(wall->getGeometry()->computeVolume(), 60.0, 1e-9);
}

// The template's floor, ceiling or roof represents the host of instances, and is extended in the same way.
TEST_F(FamilyOutsideTest, TemplatesWithASampleHostCreateHostedFamilies) {
    Family* family = createFamilyOfCategory(&doc, OST_GenericModel, false);
    SketchedHost* hosts[3] = {};
    change([&] {
        auto* type = new BasicWallType(&doc, 0.5, WallFunction::Exterior);
        doc.addElement(type);
        // Every host gets a work plane and a sketch of its own: a closed square of 10 by 10 on the
        // first level.
        const auto draw = [&] {
            const auto levels = FilteredElementCollector::findAllElementsOfType<Level>(&doc);
            auto* plane = new SketchPlane(&doc, newOnDatumPlaneRef(levels[0]), ElementId());
            doc.addElement(plane);
            auto* sketch = new VarSketch(&doc, plane->getId());
            doc.addElement(sketch);
            const XYZ corners[] = {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}};
            for (int i = 0; i < 4; ++i)
                sketch->addCurve(Owner<GCurve>(new GLine(corners[i], corners[(i + 1) % 4])));
            return sketch;
        };
        hosts[0] = Floor::create(&doc, type->getId(), draw());
        // Each call to createNewFamily follows the creation of one more host, and the host type of
        // the family must switch to the newest one although the earlier hosts are still in the
        // document.
        EXPECT_TRUE(createNewFamily(&doc, "Drain", ElementId()));
        EXPECT_EQ(family->getHostType(0), FamHost::Floor);
        hosts[1] = Ceiling::create(&doc, type->getId(), draw());
        EXPECT_TRUE(createNewFamily(&doc, "Lamp", ElementId()));
        EXPECT_EQ(family->getHostType(0), FamHost::Ceiling);
        hosts[2] = Roof::create(&doc, type->getId(), draw());
        EXPECT_TRUE(createNewFamily(&doc, "Skylight", ElementId()));
        EXPECT_EQ(family->getHostType(0), FamHost::Roof);
    });
    // Expected height and direction of the face that takes inserts, for floor, ceiling and roof.
    // The floor has its top at the level and the ceiling its underside, while the roof stands on
    // the level and has its top at its thickness, 0.5.
    const double insertHeights[] = {0.0, 0.0, 0.5}, insertNormals[] = {1.0, -1.0, 1.0};
    for (int i = 0; i < 3; ++i) {
        // 10 * 10 * 0.5 = 50 for each host, before any of them is extended.
        EXPECT_NEAR(hosts[i]->getGeometry()->computeVolume(), 50.0, 1e-9);
        const auto* face = asKindOf<Face>(hosts[i]->getGeometryFromId(hosts[i]->getFaceIdForInsert(0)));
        ASSERT_TRUE(face);
        XYZ point, normal;
        face->evaluate({0, 0}, &point, &normal);
        EXPECT_NEAR(point.z, insertHeights[i], 1e-9);
        EXPECT_NEAR(normal.z, insertNormals[i], 1e-9);
    }
    // A single placeholder slot is reused: after the three calls it holds the roof, which was made
    // last.
    EXPECT_EQ(family->getDummyRefId(0), hosts[2]->getId());
    change([&] {
        EXPECT_EQ(
            Family::regen(&doc, family->getId(), *family->getDefaultParams(), {}, nullptr, nullptr, nullptr, false),
            Err_Success);
    });
    // The roof grows by 100 on each side, so 10 becomes 210 and the volume 210 * 210 * 0.5 =
    // 22050. The floor is no longer the placeholder and keeps its 50.
    EXPECT_NEAR(hosts[2]->getGeometry()->computeVolume(), 210.0 * 210.0 * 0.5, 1e-6);
    EXPECT_NEAR(hosts[0]->getGeometry()->computeVolume(), 50.0, 1e-9);
}

// The opening stays in place when the wall grows. Without it, the wall is solid again.
TEST_F(FamilyOutsideTest, AnOpeningCutsTheWallOfADoorFamily) {
    Family* family = createFamilyOfCategory(&doc, OST_Doors, false);
    const auto* wall = doc.getElementAs<SWall>(family->getDummyRefId(0));
    // The id of the side face is noted before the cut, because references to the face must still
    // find it afterwards.
    const int side = wall->getSideFaceId(0, true);
    Opening* opening = nullptr;
    change([&] {
        // The outline is 3 wide and 7 high and starts at the bottom of the wall, as a door does.
        Sketch* outline = drawInWall({{-1.5, 0, 0}, {1.5, 0, 0}, {1.5, 0, 7}, {-1.5, 0, 7}});
        opening = Opening::create(&doc, wall->getId(), outline);
        ASSERT_TRUE(opening);
    });
    // The opening takes 3 * 7 * 0.5 = 10.5 out of 60, which leaves 49.5.
    EXPECT_NEAR(wall->getGeometry()->computeVolume(), 60.0 - 3.0 * 7.0 * 0.5, 1e-6);
    EXPECT_EQ(wall->getSideFaceId(0, true), side);
    // getSideFace_ gives the face without the opening: its area is still 10 * 12 = 120 and not 120
    // - 21 = 99.
    EXPECT_NEAR(wall->getSideFace_(0)->getArea(), 120.0, 1e-6);
    change([&] { doc.deleteElementAndChildren(opening->getId()); });
    EXPECT_NEAR(wall->getGeometry()->computeVolume(), 60.0, 1e-6);
}

// If a form of the family cuts the wall, instances must stay on the face of their wall.
TEST_F(FamilyOutsideTest, VoidsInTheWallKeepInstancesOnItsFace) {
    Family* family = createFamilyOfCategory(&doc, OST_Windows, false);
    change([&] {
        Sketch* outline = drawInWall({{-1, 0, 3}, {1, 0, 3}, {1, 0, 5}, {-1, 0, 5}});
        // The extrusion runs from -1 to 1 across the wall, which lies between y = -0.25 and y =
        // 0.25, so it passes right through. ComplexOpening then joins the wall, by its placeholder
        // id, to the form that cuts it.
        const auto* form = ExtrusionElem::create(&doc, outline, -1, 1, true);
        ASSERT_TRUE(ComplexOpening::create(&doc, family->getDummyRefId(0), form->getId()));
    });
    // The hole is 2 by 2 through a thickness of 0.5, so 2 is taken out of 60.
    EXPECT_NEAR(doc.getElement(family->getDummyRefId(0))->getGeometry()->computeVolume(), 60.0 - 2.0 * 2.0 * 0.5, 1e-6);
    // Regen fills this in from the content of the family, so it has to run after the commit that
    // made the cut.
    FamMoveRestrictions restrictions;
    change([&] {
        Family::regen(&doc, family->getId(), *family->getDefaultParams(), {}, &restrictions, nullptr, nullptr, false);
    });
    Matrix basis;
    restrictions.computeBasis(&basis);
    // The projection removes the parts of a move that lie along the restricted directions. Of (3,
    // 4, 5) the 3 along the wall remains, while the 4 across the wall becomes 0. The vertical part
    // is not checked here.
    const XYZ way = projectPerpToBasis(basis, XYZ(3, 4, 5));
    EXPECT_NEAR(way.x, 3.0, 1e-9);
    EXPECT_NEAR(way.y, 0.0, 1e-9);
}

TEST_F(FamilyOutsideTest, TemplatesWithAReferenceLineCreateLineBasedFamilies) {
    Family* family = createFamilyOfCategory(&doc, OST_GenericModel, false);
    change([&] {
        const ElementId lineId = addReferenceLine({0, 0, 0}, {4, 0, 0});
        // The flag and the length parameter are set, and the line is present, before
        // createNewFamily looks at the template. The line then becomes placeholder 0.
        family->setCurveBased(true);
        family->addUserParam(FAMILY_LINE_LENGTH_PARAM, 4.0);
        EXPECT_TRUE(createNewFamily(&doc, "Shelf", ElementId()));
        EXPECT_EQ(family->getDummyRefId(0), lineId);
    });
    // For a line-based family the reference is a curve reference, checked after the commit.
    EXPECT_TRUE(asKindOf<FamilyCurveRef>(family->getDummyRef(0)));

    // If the line is deleted, and then the length parameter, the family is no longer line-based.
    change([&] {
        // With the line gone, the first call turns the family into one that is not line-based but
        // still succeeds. Once the second call has run, the length parameter must be gone too. The
        // two calls take these steps in turn, since the report about the parameter applies to a
        // template that is no longer curve-based.
        doc.deleteElementAndChildren(family->getDummyRefId(0));
        EXPECT_TRUE(createNewFamily(&doc, "Shelf", ElementId()));
        EXPECT_FALSE(family->isCurveBased());
        EXPECT_TRUE(createNewFamily(&doc, "Shelf", ElementId()));
        EXPECT_FALSE(family->getDefaultParams()->lookup(FAMILY_LINE_LENGTH_PARAM));
    });
    // The repairs above do not make createNewFamily fail, so the reports are what tells the user
    // about them.
    EXPECT_TRUE(claimReport("Curve-based template with no single ref line"));
    EXPECT_TRUE(claimReport("Non-curve-based template with FAMILY_LINE_LENGTH_PARAM"));
}

TEST_F(FamilyOutsideTest, FramingIsStretchedBetweenItsEndPlanes) {
    Family* family = createFamilyOfCategory(&doc, OST_StructuralFraming, false);
    GLine line;
    // A new framing family has no stretch line yet, and says so with an error code instead of
    // returning an empty line.
    EXPECT_EQ(family->getDefaultStretchLine(&line), Err_NotApplicable);
    change([&] {
        // Two vertical planes at x = -3 and x = 5 that mark the ends. Their names, Left and Right,
        // identify them as such.
        for (const auto& [x, name] : {std::pair(-3.0, FamilyPredefRef::Left), std::pair(5.0, FamilyPredefRef::Right)}) {
            auto* plane = new RefPlane(&doc, ElementId(), ElementId(), {0, 0, 1}, {x, -1, 0}, {x, 1, 0});
            doc.addElement(plane);
            plane->setReferenceName(name);
        }
        // The order matters: the flag comes first, createNewFamily then collects the planes as
        // placeholders, and the stretch line is computed last from them.
        family->setCrvDriven(true);
        EXPECT_TRUE(createNewFamily(&doc, "Beam", ElementId()));
        family->computeAndSetDefaultStretchLine(family);
    });
    // Beside the two end planes, the plane that defines the origin is the third placeholder, at
    // index 2.
    EXPECT_EQ(family->getNumDummyRefs(), 3);
    const auto* center = doc.getElementAs<RefPlane>(family->getDummyRefId(2));
    EXPECT_TRUE(center && center->definesOrigin());
    ASSERT_EQ(family->getDefaultStretchLine(&line), Err_Success);
    // The line runs from the Left plane to the Right plane, so it is 5 - (-3) = 8 long.
    EXPECT_NEAR(line.getEnd(0).x, -3.0, 1e-9);
    EXPECT_NEAR(line.getEnd(1).x, 5.0, 1e-9);
}

TEST_F(FamilyOutsideTest, ExcessReferencesAreNotApplied) {
    Family* family = createFamilyOfCategory(&doc, OST_Columns, false);
    OwnerArr<FamilyRef> refs;
    // A column family has two placeholders, so a third reference has no counterpart. The mismatch
    // shows up as a report, which is what the test checks.
    for (int i = 0; i < 3; ++i)
        refs.append(new FamilyElemRef(ElementId(1)));
    change([&] {
        Family::regen(&doc, family->getId(), *family->getDefaultParams(), refs, nullptr, nullptr, nullptr, false);
    });
    EXPECT_TRUE(claimReport("has 2 refs and symbol has 3"));
}

// A family edited in its project, with copies of a wall and a level as placeholders for what instances attach to.
struct InPlaceFamilyTest : FamilyOutsideTest {
    Family* family = nullptr;
    Level* levels[2] = {};  // of the family, and of the project
    VWall* walls[2] = {};
    SketchPlane* plane = nullptr;  // in the family, on its level

    InPlaceFamilyTest() {
        change([&] {
            family = new Family(&doc);
            doc.addElement(family);
            family->setInPlace(true);
            auto* type = new BasicWallType(&doc, 0.5, WallFunction::Exterior);
            doc.addElement(type);
            for (int i = 0; i < 2; ++i) {
                // The family's level is at height 0 and the project's at 3.
                levels[i] =
                    new Level(&doc, ElementId(), ElementId(), {0, 1, 0}, {0, 0, 3.0 * i}, {30, 0, 3.0 * i}, "Level", 0);
                doc.addElement(levels[i]);
                // The family's wall is 4 long and the project's wall 8.
                const GLine line({0, 0, 0}, {4.0 + 4.0 * i, 0, 0});
                walls[i] = makeNewWall(WallClass::Basic, &doc, line, type->getId(), levels[i]->getId(), 10);
            }
            plane = new SketchPlane(&doc, newOnDatumPlaneRef(levels[0]), ElementId());
            doc.addElement(plane);
            // The casts give the list one element type; without them the loop over pointers of
            // different classes would not compile. The elements are already in the document when
            // they join the family.
            for (const Element* member : {(Element*)levels[0], (Element*)walls[0], (Element*)plane})
                addNewElementToFamily(&doc, family, member->getId());
            // These two calls fix the order of the placeholders: the wall is 0 and the level 1.
            // References passed to updateRefs are listed in the same order.
            family->addDummyRefId(walls[0]->getId(), walls[1]->getId());
            family->addDummyRefId(levels[0]->getId(), levels[1]->getId());
        });
    }
};

TEST_F(InPlaceFamilyTest, PlaceholdersMatchOrYieldToTheirCounterparts) {
    OwnerArr<FamilyRef> refs;
    // The project's element comes first and the placeholder that stands for it second.
    refs.append(new FamilyElemIPFRef(walls[1]->getId(), walls[0]->getId()));
    refs.append(new FamilyElemIPFRef(levels[1]->getId(), levels[0]->getId()));
    change([&] { family->updateRefs(refs); });
    // The wall matches its counterpart: its length goes from 4 to 8. The level yields instead: the
    // sketch plane on it now refers to the project's level, while the placeholder stays in the
    // family.
    EXPECT_NEAR(walls[0]->getCurve()->approxLength(), 8.0, 1e-9);
    EXPECT_EQ(plane->getRefElemId_(), levels[1]->getId());
    EXPECT_TRUE(family->containsElementId(levels[0]->getId()));
}

TEST_F(InPlaceFamilyTest, DependenciesOnOutsideElementsAreRecorded) {
    RefPlane* inside = nullptr;
    SketchPlane* onInside = nullptr;
    change([&] {
        inside = new RefPlane(&doc, ElementId(), ElementId(), {0, 0, 1}, {0, -5, 0}, {0, 5, 0});
        doc.addElement(inside);
        // This sketch plane rests on a reference plane that is an ordinary member of the family,
        // so it depends on nothing outside.
        onInside = new SketchPlane(&doc, newOnDatumPlaneRef(inside), ElementId());
        doc.addElement(onInside);
        addNewElementToFamily(&doc, family, inside->getId());
        addNewElementToFamily(&doc, family, onInside->getId());
        // Computed last, once the new elements have joined the family, so that a reference between
        // two members is not taken for one to the outside.
        family->computeOutOfFamilyRefs();
    });
    const kvo::Set<ElementId>& dependent = family->getOutOfFamilyRefs();
    EXPECT_EQ(dependent.count(plane->getId()), 1u);  // on the placeholder of a level
    EXPECT_EQ(dependent.count(onInside->getId()), 0u);
}

// Deleting a placeholder within the family only removes the reference. Only deleting one outside also deletes the
// family.
TEST_F(InPlaceFamilyTest, DeletingAnOutsidePlaceholderDeletesTheFamily) {
    // The id is kept because the family is deleted below and comes back by undo, after which it is
    // looked up again.
    const ElementId familyId = family->getId();
    LinearConstraint* toOutside = nullptr;
    RefPlane* outside = nullptr;
    change([&] {
        RefPlane* planes[2] = {};
        for (int i = 0; i < 2; ++i) {
            // The planes stand at x = 0 and x = 3. The first joins the family and the second does
            // not, so the constraint between them is a member with one end outside.
            planes[i] = new RefPlane(&doc, ElementId(), ElementId(), {0, 0, 1}, {3.0 * i, -5, 0}, {3.0 * i, 5, 0});
            doc.addElement(planes[i]);
        }
        outside = planes[1];
        addNewElementToFamily(&doc, family, planes[0]->getId());
        toOutside =
            LinearConstraint::create(&doc, {planes[0]->getWholeElementGeomRef(), outside->getWholeElementGeomRef()},
                                     {1, 0, 0}, {0, 0, 1}, ElementId());
        addNewElementToFamily(&doc, family, toOutside->getId());
        family->computeOutOfFamilyRefs();
    });
    // Asks which members would lose a reference if the given element were deleted.
    const auto getDangling = [&](ElementId deleted) {
        kvo::Set<ElementId> ids;
        family->getDeletableElemIdsWithRefsToOutside({deleted}, &ids);
        return ids;
    };
    // The constraint depends on the outside plane. No member refers to the project's wall in this
    // way, so deleting that yields an empty set.
    EXPECT_EQ(getDangling(outside->getId()), kvo::Set<ElementId>{toOutside->getId()});
    EXPECT_TRUE(getDangling(walls[1]->getId()).empty());

    // walls[0] is a member of the family, so its placeholder entry goes, the level's entry remains
    // and the family survives.
    change([&] { doc.deleteElementAndChildren(walls[0]->getId()); });
    ASSERT_EQ(doc.getElement(familyId), family);
    EXPECT_EQ(family->getNumDummyRefs(), 1);
    change([&] {
        // The plane at x = 3 becomes a placeholder without being a member, which is the case in
        // which its deletion takes the family along.
        family->addDummyRefId(outside->getId(), levels[1]->getId());
        doc.deleteElementAndChildren(outside->getId());
    });
    EXPECT_FALSE(doc.getElement(familyId));
    // The first undo reverts the deletion of the plane and the family, the second that of the
    // wall. The placeholders are then the wall and the level again.
    ASSERT_TRUE(doc.getTransactions().undo());
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_EQ(doc.getElementAs<Family>(familyId)->getNumDummyRefs(), 2);
}

}  // namespace
