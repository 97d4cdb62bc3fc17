// Components that are built together, wherever and however often they stand.
#include "Formex/Plane.h"
#include "Kitwise/Assembly.h"
#include "TovelDB/Assemblies/AssemblyComponentDescriptor.h"
#include "TovelDB/Assemblies/AssemblyMemberDifference.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/RandomEdits.h"

namespace {

// A table of 2 by 4 with two chairs at one side of it.
struct AssembliesTest : FurnishedProject {
    FamilySymbol *table = nullptr, *chair = nullptr;
    Assembly* dining = nullptr;
    kvo::Map<ElementId, ElementId> copies;

    AssembliesTest() {
        table = addFamily("Table", OST_Furniture, [&](Family*) { addBlock({-1, -2, 0}, {1, 2, 2.5}); });
        chair = addFamily("Chair", OST_Furniture, [&](Family*) { addBlock({-0.5, -0.5, 0}, {0.5, 0.5, 1.5}); });
        const Arr<ElementId> ids{place(table, {10, 5, 0})->getId(), place(chair, {12, 4, 0})->getId(),
                                 place(chair, {12, 6, 0})->getId()};
        change([&] { dining = Assembly::create(&doc, ids); });
    }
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
    static int countTypes(const ADocument& in) {
        return in.getElementTable().getIds(AssemblyType::s_GetARunTimeClass()).size();
    }
};

TEST_F(AssembliesTest, TurnedAndMirroredOnesAreOfTheSameType) {
    ASSERT_TRUE(dining && dining->getType());
    const Assembly* turned = copy([&](const kvo::Set<ElementId>& ids) {
        EXPECT_EQ(rotateElements(&doc, ids, GLine({0, 0, 0}, {0, 0, 1}), 40 * M_PI / 180), Err_Success);
    });
    const Assembly* mirrored = copy([&](const kvo::Set<ElementId>& ids) {
        EXPECT_EQ(mirrorElements(&doc, ids, Plane({1, 0, 0}, {30, 0, 0})), Err_Success);
    });
    ASSERT_EQ(mirrored->getMemberIds().size(), 3u);
    EXPECT_EQ(turned->getType(), dining->getType());
    EXPECT_EQ(mirrored->getType(), dining->getType());
    EXPECT_EQ(countTypes(doc), 1);

    const ElementId moved = *mirrored->getMemberIds().rbegin();
    changeAndBack(
        [&] {
            Drawing::move(doc.getElement(moved), {0, 0.5, 0});
        },
        [&](const ADocument& in, bool differ) {
            EXPECT_EQ(countTypes(in), 1 + differ);
            EXPECT_EQ(in.getElement(mirrored->getId())->getTypeId() != dining->getTypeId(), differ);
            EXPECT_EQ(in.getElement(turned->getId())->getTypeId(), dining->getTypeId());
        });
    change([&] { Drawing::move(doc.getElement(moved), {0, -0.5, 0}); });
    EXPECT_EQ(mirrored->getType(), dining->getType());
    EXPECT_EQ(countTypes(doc), 1);
}

TEST_F(AssembliesTest, MembersThatAreChosenWithTheirAssemblyGoOnce) {
    const auto* member = doc.getElementAs<FamilyInstance>(*dining->getMemberIds().begin());
    const kvo::Set<ElementId> both{dining->getId(), member->getId()};
    change([&] { EXPECT_EQ(rotateElements(&doc, both, GLine({0, 0, 0}, {0, 0, 1}), M_PI / 2), Err_Success); });
    expectAt(member, {-5, 10, 0});
    change([&] { EXPECT_EQ(mirrorElements(&doc, both, Plane({1, 0, 0}, {0, 0, 0})), Err_Success); });
    expectAt(member, {5, 10, 0});
}

TEST_F(AssembliesTest, TellWhyTheyDiffer) {
    const Assembly* other = copy([](const kvo::Set<ElementId>&) {});
    Owner<AssemblyMemberDifference> difference;
    EXPECT_TRUE(dining->isSameAs(*other, &difference));
    EXPECT_FALSE(difference);
    const ElementId chairId = *other->getMemberIds().rbegin();
    change([&] { Drawing::move(doc.getElement(chairId), {0, 0.5, 0}); });
    EXPECT_FALSE(dining->isSameAs(*other, &difference));
    EXPECT_TRUE(dynamic_cast<AssemblyMemberDifferentGeometry*>(difference.get()));
    change([&] { doc.getElement(chairId)->changeTypeIdInternal(table->getId(), nullptr, false); });
    EXPECT_FALSE(dining->isSameAs(*other, &difference));
    EXPECT_TRUE(dynamic_cast<AssemblyMemberDifferentType*>(difference.get()));
}

TEST_F(AssembliesTest, GoWithTheirLastMemberAndLeaveOthersAlone) {
    const kvo::Set<ElementId> members = dining->getMemberIds();
    const ElementId tableId = *members.begin();
    kvo::Map<ElementId, ElementId> copies;
    change([&] {
        EXPECT_FALSE(Assembly::create(&doc, {tableId})) << "it is a member already";
        copyElementsInPlace(&doc, nullptr, {tableId}, &copies);
    });
    EXPECT_FALSE(doc.getElement(copies.at(tableId))->getAssemblyInstanceId().isValid()) << "copied alone";
    changeAndBack([&] { doc.deleteElementsAndChildren(kvo::Set<ElementId>{tableId}); },
                  [&](const ADocument& in, bool isGone) {
                      EXPECT_EQ(in.getElementAs<Assembly>(dining->getId())->getMemberIds().size(), isGone ? 2u : 3u);
                      EXPECT_EQ(countTypes(in), 1);
                  });
    const std::string before = RandomEdits::textOf(doc);
    change([&] { doc.deleteElementsAndChildren(kvo::Set<ElementId>{chair->getSymbolFamilyId()}); });
    doc.getTransactions().undo();
    EXPECT_EQ(RandomEdits::textOf(doc), before) << "also what the type says of its chairs";
    changeAndBack([&] { doc.deleteElementsAndChildren(members); },
                  [&](const ADocument& in, bool areGone) { EXPECT_EQ(!in.getElement(dining->getId()), areGone); });
    doc.getTransactions().undo();
    changeAndBack([&] { doc.deleteElementsAndChildren(kvo::Set<ElementId>{dining->getId()}); },
                  [&](const ADocument& in, bool isGone) {
                      for (ElementId id : members)
                          if (const Element* member = in.getElement(id))
                              EXPECT_EQ(member->getAssemblyInstanceId().isValid(), !isGone);
                  });
}

// As the upgrade of older documents does.
TEST_F(AssembliesTest, AreComparedAnewWhenTheDataOfAMemberAreTouched) {
    change([&] {
        OwnerArr<AssemblyComponentDescriptor> outdated;
        doc.getElementAs<AssemblyType>(dining->getTypeId())->setMembers(outdated);
        doc.getElement(*dining->getMemberIds().begin())->markAtomTouched(AtomType::AssemblyMatch);
    });
    EXPECT_EQ(dining->getType()->getMembers().size(), 3);
}

}  // namespace
