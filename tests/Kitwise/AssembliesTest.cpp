// Components that are built together, in any position and number.
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "Kitwise/Assembly.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Assemblies/AssemblyComponentDescriptor.h"
#include "TovelDB/Assemblies/AssemblyMemberDifference.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/RandomEdits.h"

#include <functional>

namespace {

// A 2 x 4 table with two chairs on one side.
struct AssembliesTest : FurnishedProject {
    FamilySymbol *table = nullptr, *chair = nullptr;
    Assembly* dining = nullptr;
    kvo::Map<ElementId, ElementId> copies;

    AssembliesTest() {
        // Both blocks are centred on their origin in plan, so the points given to place() are the
        // centres of the furniture.
        table = addFamily("Table", OST_Furniture, [&](Family*) { addBlock({-1, -2, 0}, {1, 2, 2.5}); });
        chair = addFamily("Chair", OST_Furniture, [&](Family*) { addBlock({-0.5, -0.5, 0}, {0.5, 0.5, 1.5}); });
        // Braced lists are evaluated from left to right, so the table is placed first. The tests
        // depend on this: they take the first member id for the table and the last one for a
        // chair.
        const Arr<ElementId> ids{place(table, {10, 5, 0})->getId(), place(chair, {12, 4, 0})->getId(),
                                 place(chair, {12, 6, 0})->getId()};
        change([&] { dining = Assembly::create(&doc, ids); });
    }
    // Copying and moving share one transaction, so the copy is already in its final position at
    // the commit. The assembly is looked up by its new id afterwards.
    template <class Work>
    Assembly* copy(Work moveCopies) {
        kvo::Map<ElementId, ElementId> made;
        EXPECT_EQ(change([&] {
                      EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {dining->getId()}, &made), Err_Success);
                      moveCopies(kvo::Set<ElementId>{made.at(dining->getId())});
                  }),
                  Err_Success);
        return doc.getElementAs<Assembly>(made.at(dining->getId()));
    }
    // Counts the types that exist in the given document, which shows whether equal assemblies
    // share one and whether unused ones disappear.
    static int countTypes(const ADocument& in) {
        return in.getElementTable().getIds(AssemblyType::s_GetARunTimeClass()).size();
    }
};

TEST_F(AssembliesTest, RotatedAndMirroredAssembliesShareTheirType) {
    ASSERT_TRUE(dining && dining->getType());
    // 40 degrees is no multiple of a right angle, so the match cannot depend on members being
    // parallel to the axes.
    const Assembly* turned = copy([&](const kvo::Set<ElementId>& ids) {
        EXPECT_EQ(rotateElements(&doc, ids, GLine({0, 0, 0}, {0, 0, 1}), 40 * M_PI / 180), Err_Success);
    });
    // The mirror plane is at x = 30, so the table goes from x = 10 to 50 and the chairs from 12 to
    // 48. The layout is symmetric about y = 5, so a half turn would arrange the members the same
    // way.
    const Assembly* mirrored = copy([&](const kvo::Set<ElementId>& ids) {
        EXPECT_EQ(mirrorElements(&doc, ids, Plane({1, 0, 0}, {30, 0, 0})), Err_Success);
    });
    ASSERT_EQ(mirrored->getMemberIds().size(), 3u);
    EXPECT_EQ(turned->getType(), dining->getType());
    EXPECT_EQ(mirrored->getType(), dining->getType());
    EXPECT_EQ(countTypes(doc), 1);

    const ElementId moved = *mirrored->getMemberIds().rbegin();
    // The check receives the document to look at and whether the move is in effect there. It looks
    // the assemblies up by id in that document instead of reading doc.
    changeAndBack(
        [&] {
            Drawing::move(doc.getElement(moved), {0, 0.5, 0});
        },
        [&](const ADocument& in, bool differ) {
            // The flag counts as 0 or 1: a second type exists only while the chair is out of
            // place.
            EXPECT_EQ(countTypes(in), 1 + differ);
            // Only the changed assembly may get another type. The turned one, compared next, must
            // keep the shared type.
            EXPECT_EQ(in.getElement(mirrored->getId())->getTypeId() != dining->getTypeId(), differ);
            EXPECT_EQ(in.getElement(turned->getId())->getTypeId(), dining->getTypeId());
        });
    // The move is still in effect after changeAndBack, so the opposite move is needed. The
    // assembly must then find the shared type again, and its own type must go.
    change([&] { Drawing::move(doc.getElement(moved), {0, -0.5, 0}); });
    EXPECT_EQ(mirrored->getType(), dining->getType());
    EXPECT_EQ(countTypes(doc), 1);
}

TEST_F(AssembliesTest, MembersSelectedWithTheirAssemblyMoveOnce) {
    // This is the table at (10, 5, 0). Its id is selected together with the assembly that contains
    // it.
    const auto* member = doc.getElementAs<FamilyInstance>(*dining->getMemberIds().begin());
    const kvo::Set<ElementId> both{dining->getId(), member->getId()};
    // A quarter turn takes (10, 5) to (-5, 10). If the member were turned for itself and again
    // with its assembly, it would end at (-10, -5).
    change([&] { EXPECT_EQ(rotateElements(&doc, both, GLine({0, 0, 0}, {0, 0, 1}), M_PI / 2), Err_Success); });
    expectAt(member, {-5, 10, 0});
    // Mirroring x once takes (-5, 10) to (5, 10). A second time would bring the member back to
    // where it started.
    change([&] { EXPECT_EQ(mirrorElements(&doc, both, Plane({1, 0, 0}, {0, 0, 0})), Err_Success); });
    expectAt(member, {5, 10, 0});
}

// Each operation must move or copy the members exactly once: 30 to the right, or to the next storey.
TEST_F(AssembliesTest, AssembliesAreMovedAndCopiedWithTheirMembers) {
    const Level* upper = nullptr;
    // The level is as high as the upward translation, so members pasted there fit the new storey.
    change([&] { upper = addLevel(10); });
    const XYZ aside(30, 0, 0), up(0, 0, 10);
    const auto paste = [&](const XYZ& way) {
        PasteOptions options;
        options.trf = Trf::translation(way);
        // Only the upward paste names a level. Sideways, the id stays invalid.
        options.levelId = way.z > 0 ? upper->getId() : ElementId();
        return copyToClipboard(&doc, nullptr, {dining->getId()}) == Err_Success &&
               pasteFromClipboard(&doc, nullptr, options) == Err_Success;
    };
    // The count of 2 includes the original, so one copy is made at the given distance.
    const auto repeat = [&](const XYZ& way) {
        return BaseArray::create(&doc, {dining->getId()}, Trf::translation(way), 2) != nullptr;
    };
    // The original stays in its group, and the placed copy is the one expected at the new
    // position.
    const auto placeGroup = [&](const XYZ& way) {
        return ElementGroup::create(&doc, {dining->getId()}, "Dining")->place(Trf::translation(way)) != nullptr;
    };
    // No copy here: moving the group must carry the assembly and its members along.
    const auto moveGroup = [&](const XYZ& way) {
        const ElementGroup* group = ElementGroup::create(&doc, {dining->getId()}, "Dining");
        return transformElements(&doc, {group->getId()}, Trf::translation(way)) == Err_Success;
    };
    using Work = std::function<bool(const XYZ&)>;
    // Lambdas have different types, so std::function is needed to keep them in one list. Each
    // operation is tried in both directions.
    for (const auto& [what, work] : {std::pair<const char*, Work>("pasted", paste),
                                     {"in a row", repeat},
                                     {"in a group", placeGroup},
                                     {"moved with a group", moveGroup}})
        for (const XYZ& way : {aside, up}) {
            SCOPED_TRACE(what);
            EXPECT_EQ(change([&] { EXPECT_TRUE(work(way)); }), Err_Success);
            int numThere = 0;
            // Compares each instance with the three target positions. One correct move or copy
            // gives 3. Members moved twice would be at 60 instead of 30 and give 0, and copies
            // made twice in the same place would give 6.
            for (const ElementId id : doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()))
                for (const XYZ& from : {XYZ(10, 5, 0), XYZ(12, 4, 0), XYZ(12, 6, 0)})
                    numThere += vecDist(doc.getElementAs<FamilyInstance>(id)->getTrf().getOrigin(), from + way) < 1e-6;
            EXPECT_EQ(numThere, 3) << way.x << ' ' << way.z;
            // The next round expects the original layout. If undo fails, later counts mean
            // nothing, so the test stops.
            ASSERT_TRUE(doc.getTransactions().undo());
        }
}

TEST_F(AssembliesTest, AssembliesReportWhyTheyDiffer) {
    // Nothing is moved, so the copy lies exactly on the original and no difference may be
    // reported.
    const Assembly* other = copy([](const kvo::Set<ElementId>&) {});
    Owner<AssemblyMemberDifference> difference;
    EXPECT_TRUE(dining->isSameAs(*other, &difference));
    EXPECT_FALSE(difference);
    const ElementId chairId = *other->getMemberIds().rbegin();
    change([&] { Drawing::move(doc.getElement(chairId), {0, 0.5, 0}); });
    EXPECT_FALSE(dining->isSameAs(*other, &difference));
    EXPECT_TRUE(dynamic_cast<AssemblyMemberDifferentGeometry*>(difference.get()));
    // The chair is still displaced, so both its type and its position differ now. The type must be
    // the reported reason.
    change([&] { Drawing::changeType(doc.getElement(chairId), table->getId()); });
    EXPECT_FALSE(dining->isSameAs(*other, &difference));
    EXPECT_TRUE(dynamic_cast<AssemblyMemberDifferentType*>(difference.get()));
}

TEST_F(AssembliesTest, AssemblyIsDeletedWithItsLastMember) {
    // A copy of the set, because it is used after the assembly has been deleted.
    const kvo::Set<ElementId> members = dining->getMemberIds();
    const ElementId tableId = *members.begin();
    kvo::Map<ElementId, ElementId> copies;
    change([&] {
        EXPECT_FALSE(Assembly::create(&doc, {tableId})) << "it is a member already";
        copyElementsInPlace(&doc, nullptr, {tableId}, &copies);
    });
    EXPECT_FALSE(doc.getElement(copies.at(tableId))->getAssemblyInstanceId().isValid()) << "copied alone";
    // Two members are left and still form an assembly. The type count stays 1 because the type
    // with three members must not remain beside the new one.
    changeAndBack([&] { doc.deleteElementsAndChildren(kvo::Set<ElementId>{tableId}); },
                  [&](const ADocument& in, bool isGone) {
                      EXPECT_EQ(in.getElementAs<Assembly>(dining->getId())->getMemberIds().size(), isGone ? 2u : 3u);
                      EXPECT_EQ(countTypes(in), 1);
                  });
    // The table is deleted at this point. Removing the chair family takes the remaining members
    // too, and a single undo must restore the whole text.
    const std::string before = RandomEdits::textOf(doc);
    change([&] { doc.deleteElementsAndChildren(kvo::Set<ElementId>{chair->getSymbolFamilyId()}); });
    doc.getTransactions().undo();
    EXPECT_EQ(RandomEdits::textOf(doc), before) << "also what the type says of its chairs";
    changeAndBack([&] { doc.deleteElementsAndChildren(members); },
                  [&](const ADocument& in, bool areGone) { EXPECT_EQ(!in.getElement(dining->getId()), areGone); });
    // Brings the assembly and its chairs back, so that the assembly itself can be deleted next.
    doc.getTransactions().undo();
    changeAndBack([&] { doc.deleteElementsAndChildren(kvo::Set<ElementId>{dining->getId()}); },
                  [&](const ADocument& in, bool isGone) {
                      for (ElementId id : members)
                          if (const Element* member = in.getElement(id)) {
                              // Members that do not exist, such as the table deleted earlier, are
                              // skipped. The others must name an assembly exactly as long as it is
                              // there.
                              EXPECT_EQ(member->getAssemblyInstanceId().isValid(), !isGone);
                          }
                  });
}

TEST_F(AssembliesTest, MembersCopiedAloneDoNotJoinTheAssembly) {
    const ElementId tableId = *dining->getMemberIds().begin();
    Arr<ElementId> pasted;
    BaseArray* row = nullptr;
    change([&] {
        copyToClipboard(&doc, nullptr, {tableId});
        pasteFromClipboard(&doc, nullptr, {}, &pasted);
        row = BaseArray::create(&doc, {pasted[0]}, Trf::translation({5, 0, 0}), 2);
        // Creation fails for an element that is in an assembly already, as with the table in the
        // test above. Success shows that the pasted table was free.
        EXPECT_TRUE(Assembly::create(&doc, {pasted[0]})) << "pasted alone";
    });
    // Moving the first member changes the row after the assembly was made. The second member must
    // still not belong to one.
    change([&] { Drawing::move(doc.getElement(row->getMember(0)[0]), {0, 30, 0}); });
    EXPECT_FALSE(doc.getElement(row->getMember(1)[0])->getAssemblyInstanceId().isValid())
        << "only the first in its row";
}

// The upgrade of older documents causes the same.
TEST_F(AssembliesTest, TouchingAMemberRecomparesItsAssembly) {
    // The empty list makes the type describe no members. Touching one member must be enough to
    // compare the assembly again at the commit and to restore all three descriptions.
    change([&] {
        OwnerArr<AssemblyComponentDescriptor> outdated;
        doc.getElementAs<AssemblyType>(dining->getTypeId())->setMembers(outdated);
        doc.getElement(*dining->getMemberIds().begin())->markAtomTouched(AtomType::AssemblyMatch);
    });
    EXPECT_EQ(dining->getType()->getMembers().size(), 3);
}

}  // namespace
