// Solids of instances and their shared sub-instances are divided into parts, which follow them.
#include "Formex/GeomGenerator.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "Kernova/Forms/GeomCombination.h"
#include "Pictal/Pick.h"
#include "Replico/BaseArray.h"
#include "Sectil/DPart.h"
#include "Sectil/DPartData.h"
#include "Sectil/PartMaker.h"
#include "Sectil/PartMakerMethod.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Helpers/DPartHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Views/MaterialElem.h"
#include "tests/Instances/FurnishedProject.h"

#include <gmock/gmock.h>

namespace {

// Divides placed instances into parts and checks that the parts keep up with what happens to the
// instance: a new type, mirroring, deletion, arrays, groups and splitting. The fixture loads a
// bench made of a wooden seat and two shared legs, and a board that is the same seat without legs.
// Tests place an instance and create a part maker for it through its DPartHelper. They then find
// the parts in the element table and compare their volumes, or trace their faces back to the
// element they came from.
struct PartsOfInstancesTest : FurnishedProject {
    FamilySymbol *bench = nullptr, *board = nullptr;
    ElementId wood;

    PartsOfInstancesTest() {
        // Being shared makes each leg an instance of its own inside a placed bench. Its volume is
        // 0.1 * 0.5 * 0.4 = 0.02.
        const FamilySymbol* leg = addFamily("Leg", OST_GenericModel, [&](Family* family) {
            family->setShared(true);
            addBlock({0, 0, 0}, {0.1, 0.5, 0.4});
        });
        board = addFamily("Board", OST_GenericModel, [&](Family*) { addBlock({0, 0, 0.4}, {2, 0.5, 0.5}); });
        // The material must exist before the bench is drawn, because the seat takes its id.
        change([&] { wood = draw(new MaterialElem(&doc, "Wood"))->getId(); });
        bench = addFamily("Bench", OST_GenericModel, [&](Family*) {
            addBlock({0, 0, 0.4}, {2, 0.5, 0.5})->setMaterialId(wood);
            for (XYZ at : {XYZ(0.2, 0, 0), XYZ(1.7, 0, 0)})
                draw(FamilyInstance::create(&doc, at.data(), leg->getId()));
        });
    }
    Owner<DPartHelper> helperOf(FamilyInstance* instance) { return DPartHelper::createHelper(instance); }
    // Takes the document as an argument because changeAndBack hands its checks the document they
    // should look at.
    static std::vector<const DPart*> findParts(const ADocument& document) {
        std::vector<const DPart*> parts;
        for (const ElementId id : document.getElementTable().getIds(DPart::s_GetARunTimeClass()))
            parts.push_back(document.getElementAs<DPart>(id));
        return parts;
    }
    // Volumes come in the order of the element table, so callers compare them without regard to
    // order.
    static std::vector<double> measure(const ADocument& document) {
        std::vector<double> volumes;
        for (const DPart* part : findParts(document))
            volumes.push_back(part->getData()->getSolid()->computeVolume());
        return volumes;
    }
    void expectFacesOf(const FamilyInstance* placed) const {
        for (const DPart* part : findParts(doc)) {
            const Geometry& solid = *part->getData()->getSolid();
            for (int i = 0; i < solid.getNumFaces(); ++i) {
                Pick pick;
                // No face has this id, so a lookup that leaves it unset fails the checks below.
                int face = -1;
                EXPECT_EQ(part->getPartMaker()->getPartMakerMethod_()->getFaceOriginByTag_(
                              part->getData()->getKey(), solid.getFace(i)->getTag(), &pick, &face, nullptr, nullptr,
                              nullptr, nullptr),
                          PartMakerMethod::FaceOrigin::SourceFace);
                // The source must be the placed instance itself, and the tag in the pick must name
                // a real face in the geometry of its computed symbol.
                EXPECT_EQ(pick.getElementIds()[0], placed->getId());
                EXPECT_EQ(pick.getTag(), face);
                EXPECT_TRUE(asKindOf<Face>(placed->getComputedSymbol()->getGeometryFromId(face))) << face;
            }
        }
    }
};

TEST_F(PartsOfInstancesTest, PartsFollowTheirInstance) {
    using testing::DoubleNear;
    using testing::UnorderedElementsAre;
    FamilyInstance* placed = place(bench, {5, 0, 0});
    ASSERT_TRUE(helperOf(placed)->canCreateParts_());
    change([&] { helperOf(placed)->createPartMaker_(&doc, HostOrLinkElementId(placed->getId())); });
    changeAndBack([&] { EXPECT_EQ(Drawing::changeType(placed, board->getId()), Err_Success); },
                  [&](const ADocument& document, bool isBoard) {
                      // The seat measures 2 * 0.5 * 0.1 = 0.1. As a board the instance has that
                      // one part; as a bench it has two more of 0.02 for the legs.
                      const auto ofSeat = DoubleNear(0.1, 1e-9), ofLeg = DoubleNear(0.02, 1e-9);
                      if (isBoard)
                          EXPECT_THAT(measure(document), UnorderedElementsAre(ofSeat));
                      else
                          EXPECT_THAT(measure(document), UnorderedElementsAre(ofSeat, ofLeg, ofLeg));
                  });
    expectFacesOf(placed);
    const auto findSeat = [&](const ADocument& document) {
        // The legs end at 1.8 from the bench's origin and the seat at 2, so the largest x belongs
        // to the seat. With no parts the start value remains and the check fails.
        double farthest = -1e9;
        for (const DPart* part : findParts(document)) {
            Outline box;
            part->getData()->getSolid()->addToBBox(&box);
            farthest = std::max(farthest, box.getMax().x);
        }
        return farthest;
    };
    changeAndBack(
        [&] {
            // The seat reaches from x = 5 to 7. Mirrored about x = 4 it reaches from 1 to 3, so
            // its far end moves from 7 to 3.
            EXPECT_EQ(mirrorElements(&doc, {placed->getId()}, Plane({1, 0, 0}, {4, 0, 0})), Err_Success);
        },
        [&](const ADocument& document, bool isMirrored) { EXPECT_NEAR(findSeat(document), isMirrored ? 3 : 7, 1e-9); });
    change([&] { doc.deleteElementAndChildren(placed->getId()); });
    EXPECT_TRUE(findParts(doc).empty());
}

TEST_F(PartsOfInstancesTest, SplitFacesCountAsOneFaceOfTheInstance) {
    const FamilySymbol* grooved = addFamily("Sill", OST_GenericModel, [&](Family*) {
        // The groove runs past both ends and out of the top. It leaves two strips of the top face,
        // y from 0 to 0.2 and from 0.3 to 0.5, over a base 0.1 thick that keeps the solid in one
        // piece.
        ExtrusionElem *solid = addBlock({0, 0, 0}, {1, 0.5, 0.2}),
                      *groove = addBlock({-1, 0.2, 0.1}, {2, 0.3, 1}, true);
        EXPECT_TRUE(GeomCombinationUtils::onTwoPrimitives(solid, groove));
    });
    FamilyInstance* placed = place(grooved, {5, 0, 0});
    change([&] { helperOf(placed)->createPartMaker_(&doc, HostOrLinkElementId(placed->getId())); });
    ASSERT_EQ(findParts(doc).size(), 1);
    expectFacesOf(placed);
}

TEST_F(PartsOfInstancesTest, PartsOfNestedLegsKeepTheLegsMaterial) {
    FamilyInstance* placed = place(bench, {5, 0, 0});
    change([&] { helperOf(placed)->createPartMaker_(&doc, HostOrLinkElementId(placed->getId())); });
    for (const DPart* part : findParts(doc)) {
        const Geometry& solid = *part->getData()->getSolid();
        // The limit lies between the volume of a leg, 0.02, and that of the seat, 0.1.
        const bool isLeg = solid.computeVolume() < 0.05;
        // The leg's block was given no material, so its parts must not pick up the wood of the
        // seat they stand under.
        EXPECT_EQ(part->getGeometry()->getFace(0)->getRenderStyleId(), isLeg ? ElementId() : wood) << isLeg;
        Pick pick;
        part->getPartMaker()->getPartMakerMethod_()->getFaceOriginByTag_(
            part->getData()->getKey(), solid.getFace(0)->getTag(), &pick, nullptr, nullptr, nullptr, nullptr, nullptr);
        // Faces of the seat lead back to the bench, while faces of a leg lead back to another
        // element.
        EXPECT_EQ(pick.getElemId() == placed->getId(), !isLeg);
    }
}

TEST_F(PartsOfInstancesTest, CopiesInRowsAndGroupsGetPartsToo) {
    FamilyInstance* placed = place(board, {5, 0, 0});
    change([&] { helperOf(placed)->createPartMaker_(&doc, HostOrLinkElementId(placed->getId())); });
    // The count of 3 includes the original board, so one part becomes three.
    change([&] { BaseArray::create(&doc, {placed->getId()}, Trf::translation({0, 3, 0}), 3); });
    EXPECT_EQ(findParts(doc).size(), 3u);
    // Takes back the array only. The group below therefore starts from one board with its part,
    // and placing it once more makes two.
    ASSERT_TRUE(doc.getTransactions().undo());
    change([&] { ElementGroup::create(&doc, {placed->getId()}, "Boards")->place(Trf::translation({0, 30, 0})); });
    EXPECT_EQ(findParts(doc).size(), 2u);
}

TEST_F(PartsOfInstancesTest, BothPiecesOfASplitKerbHaveParts) {
    const FamilySymbol* type = addFamily("Kerb", OST_GenericModel, [&](Family* family) {
        family->setCurveBased(true);
        family->addUserParam(FAMILY_LINE_LENGTH_PARAM, 3.0);
        // The length has to belong to the instance, because both pieces of a split kerb share one
        // type but differ in length.
        family->getDefaultParamsForWrite()->setInstanceParam(FAMILY_LINE_LENGTH_PARAM, true);
        drawStretched(this, FAMILY_LINE_LENGTH_PARAM, {3, 1, 1});
    });
    FamilyInstance* kerb = nullptr;
    change([&] { kerb = asKindOf<FamilyInstance>(placeAlong(type, {0, 0, 0}, {5, 0, 0})); });
    change([&] { helperOf(kerb)->createPartMaker_(&doc, HostOrLinkElementId(kerb->getId())); });
    ElementId rest;
    // Cuts the kerb of length 5 at 0.4 of its length. Its section is 1 by 1, so the pieces have
    // volumes 2 and 3.
    change([&] { EXPECT_EQ(kerb->split(&doc, 0.4, &rest), Err_Success); });
    EXPECT_THAT(measure(doc),
                testing::UnorderedElementsAre(testing::DoubleNear(2, 1e-6), testing::DoubleNear(3, 1e-6)));
}

TEST_F(PartsOfInstancesTest, FurnitureAndNestedComponentsCannotHaveParts) {
    const auto addAndPlace = [&](const char* name, ElementId category) {
        return place(addFamily(name, category, [&](Family*) { addBlock({0, 0, 0}, {1, 1, 1}); }), {0, 5, 0});
    };
    EXPECT_TRUE(helperOf(addAndPlace("Pier", OST_Columns))->canCreateParts_());
    EXPECT_FALSE(helperOf(addAndPlace("Chair", OST_Furniture))->canCreateParts_());
    const FamilyInstance* placed = place(bench, {5, 0, 0});
    // Makes sure that the loop below has legs to check; with an empty table it would pass without
    // testing anything.
    ASSERT_EQ(placed->getSubInstTable().size(), 2);
    // The legs are refused although they have the same category as the bench, which does accept
    // parts when placed.
    for (const auto& [id, index] : placed->getSubInstTable())
        EXPECT_FALSE(helperOf(doc.getElementAs<FamilyInstance>(id))->canCreateParts_());
}

}  // namespace
