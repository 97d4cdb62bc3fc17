// References and closure surfaces that instances get from their type.
#include "Formex/Cylinder.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Ostrel/Exceptions.h"
#include "Pictal/GArc.h"
#include "Pictal/Pick.h"
#include "Placement/SnapReferences.h"
#include "Types/FamilySymbol.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/Regeneration/LoadedBoard.h"

namespace {

// Checks what a placed instance answers about references, closure surfaces and 3D snapping, most
// of which it takes from its type. The fixture first names reference planes inside the family and
// refreshes the type, then places one board that the tests query. Tests that add to the family
// must do the same again: change the content, recompute the reference index, and touch the type so
// that the board sees the result.
struct NamedReferencesTest : LoadedBoard {
    FamilyInstance* board = nullptr;

    NamedReferencesTest() {
        change([&] {  // names two sides of the board Left and Right
            const FamilyPredefRef::RefName names[] = {FamilyPredefRef::Left, FamilyPredefRef::Right};
            int side = 0;
            // Only the first two reference planes found are named. The test of side also keeps the
            // index within the two entries of names.
            for (const auto& [id, index] : table->getContents())
                if (auto* plane = doc.getElementAs<RefPlane>(id); plane && side < 2)
                    plane->setReferenceName(names[side++]);
            // The index is built from the names, so it is computed after they are set. Touching
            // the type then makes it regenerate with the new index.
            table->computeAndSetFamilyReferenceIdxMgr(table);
            small->markTouchedAfterParamChange();
        });
        // A change of its own, so that the type is already up to date when the board is made from
        // it.
        change([&] {
            XYZ at(5, 0, 0);
            board = draw(FamilyInstance::create(&doc, at.data(), small->getId()));
        });
    }
};

TEST_F(NamedReferencesTest, ReferencesAreFoundByTypeAndName) {
    using Type = FamilyInstanceReferenceType;
    const Pick whole(board->getId());
    EXPECT_EQ(board->getReferenceType(&whole), Type::NotAReference);
    EXPECT_FALSE(board->getReferenceByName(""));
    int found = 0;
    for (int type = Type::Left; type < Type::NotAReference; ++type)
        for (const Pick* reference : board->getReferences(Type::Enum(type))) {
            ++found;
            EXPECT_EQ(board->getReferenceType(reference), type);
            const AString name = board->getReferenceName(reference);
            // A reference may have a type but no name, so only named ones are looked up again by
            // name.
            if (!name.empty()) {
                EXPECT_TRUE(board->getReferenceByName(name));
            }
        }
    // Without this the loops would pass even if the board had no references at all.
    EXPECT_GT(found, 0);
}

TEST_F(NamedReferencesTest, ReferenceLinesAreFoundByTheirStrength) {
    using Type = FamilyInstanceReferenceType;
    change([&] {
        const FamIdSetter content(&doc, table->getId());
        const SketchPlane* plane = addSketchPlane(addPlane(2, 0));
        // The strength also serves as the y of the line's end, so the two lines do not coincide.
        for (const auto strength : {ReferenceLineStrength::Strong, ReferenceLineStrength::Weak})
            CurveElem::create(&doc, Owner<GCurve>(new GLine({0, 0, 0}, {1, static_cast<double>(strength), 0})),
                              plane->getId(), CurveElem::Type::Reference)
                ->setReferenceType(strength);
        table->computeAndSetFamilyReferenceIdxMgr(table);
        small->markTouchedAfterParamChange();
    });
    for (const Type::Enum type : {Type::StrongReference, Type::WeakReference}) {
        // The board was placed before the lines were drawn. It must find exactly one of each
        // strength through its regenerated type, without being placed again.
        const OwnerArr<Pick> found = board->getReferences(type);
        ASSERT_EQ(found.size(), 1) << type;
        EXPECT_EQ(board->getReferenceType(found[0]), type);
    }
}

TEST_F(NamedReferencesTest, InvalidReferenceQueriesThrow) {
    EXPECT_THROW(board->getReferenceType(nullptr), ArgumentNullException);
    EXPECT_THROW(board->getReferenceName(nullptr), ArgumentNullException);
    // One value below the range and one above it. NotAReference itself is not tried here.
    for (int type : {-1, FamilyInstanceReferenceType::NotAReference + 1})
        EXPECT_THROW(board->getReferences(FamilyInstanceReferenceType::Enum(type)), ArgumentOutOfRangeException)
            << type;
}

// Without closure planes, the layers end at the type's own plane. In a round wall this becomes a cylinder about the
// wall's axis.
TEST_F(NamedReferencesTest, WallLayersCloseAtAPlaneOrACylinder) {
    Owner<Surface> surface;
    ASSERT_EQ(board->getClosureSurface(&surface, nullptr), Err_Success);
    const auto* plane = asKindOf<Plane>(surface.get());
    ASSERT_TRUE(plane);
    EXPECT_TRUE(vecAlmostEqual(plane->getNorm(), XYZ(0, 1, 0)));
    VWall* round = nullptr;
    change([&] {
        const ElementId wallType = draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior))->getId();
        // The arc has its centre at (0, 7) and a radius of 5, so the wall's axis is 7 away from
        // the board's closure plane at y = 0.
        round = makeNewWall(WallClass::Basic, &doc, GArc({0, 7, 0}, {1, 0, 0}, {0, 1, 0}, 5, 0, 1), wallType,
                            addLevel(0)->getId(), 3.0);
    });
    ASSERT_EQ(board->getClosureSurface(&surface, round), Err_Success);
    const auto* cylinder = asKindOf<Cylinder>(surface.get());
    ASSERT_TRUE(cylinder);
    // The radius is the distance from the axis to the plane, 7, and not the wall's own radius of
    // 5.
    EXPECT_DOUBLE_EQ(cylinder->getRadius(), 7.0);
    // A missing output is reported by an error code here, not by an exception as in the queries
    // for references.
    EXPECT_EQ(board->getClosureSurfaces(nullptr, round), Err_InvalidInput);
}

// User data of a member that offers one of its faces for 3D snapping.
struct MemberData : FamInstUserData {
    GeomRef ref;
    explicit MemberData(const GeomRef& ofMember) : ref(ofMember) {}
    void getGeomRefsFor3DSnapping(const Element*, Arr<GeomRef>& refs) const override { refs.append(ref); }
};

TEST_F(NamedReferencesTest, MembersOnlySnapIn3DToTheirOwnReferences) {
    const GeomRef own(board->getId(), 7, true), other(board->getId(), 8, true);
    Pick ofOwn, ofOther;
    // Both picks belong to the board and differ only in their tag, 7 or 8, so the element alone
    // cannot decide the answer.
    ASSERT_TRUE(board->convertGeomRefToPick(own, &ofOwn) && board->convertGeomRefToPick(other, &ofOther));
    EXPECT_FALSE(isStruct3DSnappingPick(board, ofOwn));
    change([&] {
        board->setFamInstUserData(new MemberData(own));
        EXPECT_TRUE(isStruct3DSnappingPick(board, ofOwn));
        EXPECT_FALSE(isStruct3DSnappingPick(board, ofOther));
        // Taken off within the same change, so the board no longer has the test's user data when
        // the change ends.
        board->setFamInstUserData(nullptr);
    });
}

}  // namespace
