/*
 * Makes arrays in a document and checks which members stay, appear or move when the count, the
 * first member, a copy or the array itself changes. What is passed to change() is a transaction of
 * its own, so the checks after it see the regenerated members. Positions are read from bounding
 * boxes: with a spacing of 2, member i is expected to begin at x = 2 * i. Members are mostly
 * looked up by id, because shrinking an array deletes elements and growing it makes others.
 */
#include "Gathra/ElementGroup.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/Joins.h"
#include "Kernova/FamilyContent/ArrMembHistMaker.h"
#include "Kernova/FamilyContent/ArrMembHistTable.h"
#include "Replico/BaseArray.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Search/ElemIter.h"
#include "tests/Kernova/World.h"
#include "tests/support/TempFile.h"

TEST_F(World, ChangingTheCountKeepsRemainingArrayMembers) {
    BaseArray* array = nullptr;
    ExtrusionElem* post = nullptr;
    change([&] {
        post = ExtrusionElem::create(
            &doc, addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}), 0, 3);
        array = BaseArray::create(&doc, {post->getId()}, Trf::translation({2, 0, 0}), 2);
        ASSERT_TRUE(array);
    });
    const auto memberId = [&](int i) { return array->getMember(i)[0]; };
    // Gives -1 for a member without a box, which no expected position equals.
    const auto left = [&](int i) {
        Outline box;
        return doc.getElement(memberId(i))->getBBox(&box) ? box.getMin().x : -1;
    };
    change([&] { EXPECT_EQ(array->setCount(5), Err_Success); });
    for (int i = 0; i < 5; ++i)
        EXPECT_NEAR(left(i), 2 * i, 1e-9);
    // A new count must leave the ids at the front alone: from 5 to 3, members 3 and 4 go and 0 to
    // 2 remain the same elements.
    const Arr<ElementId> first{memberId(0), memberId(1), memberId(2)};
    const ElementId last = memberId(4);
    change([&] { EXPECT_EQ(array->setCount(3), Err_Success); });
    EXPECT_EQ((Arr<ElementId>{memberId(0), memberId(1), memberId(2)}), first);
    EXPECT_FALSE(doc.getElement(last));
    // Refused counts leave the array as it was, with 3 members at 0, 2 and 4.
    for (const int count : {1, 20000})
        change([&] { EXPECT_NE(array->setCount(count), Err_Success); });
    EXPECT_EQ(array->getCount(), 3);
    for (int i = 0; i < 3; ++i)
        EXPECT_NEAR(left(i), 2 * i, 1e-9);
    EXPECT_FALSE(DLLAccess_Replico::getInstance().getBadCountText(array).isEmpty());

    // The saved array must be able to grow too. The new fourth member begins at 3 * 2 = 6, beside
    // the three with their old ids.
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    const Owner<ADocument> read = DocumentFile::open(file.path).document;
    auto* same = read->getElementAs<BaseArray>(array->getId());
    Transaction transaction({}, read.get(), AString("Grow"));
    EXPECT_EQ(same->setCount(4), Err_Success);
    EXPECT_EQ(transaction.commit(), Err_Success);
    EXPECT_EQ((Arr<ElementId>{same->getMember(0)[0], same->getMember(1)[0], same->getMember(2)[0]}), first);
    Outline box;
    EXPECT_TRUE(read->getElement(same->getMember(3)[0])->getBBox(&box));
    EXPECT_NEAR(box.getMin().x, 6, 1e-9);
    // The refused counts left nothing to undo, so one step takes back the change from 5 to 3.
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_EQ(array->getCount(), 5);
    EXPECT_TRUE(doc.getElement(last));
}

TEST_F(World, FamilyPlanesAndDimensionsCannotBeArrayed) {
    change([&] {
        RefPlane *left = addPlane(0, 0), *right = addPlane(0, 4);
        const Element* rows[] = {left, addDimension(left, right, {1, 0, 0}), addLevel(0)};
        for (const Element* element : rows)
            EXPECT_FALSE(BaseArray::create(&doc, {element->getId()}, Trf::translation({2, 0, 0}), 2))
                << element->getClassName();
    });
}

// These indices identify the graphics of types.
TEST_F(World, RecreatedArrayMembersGetTheirIndicesBack) {
    BaseArray* array = nullptr;
    const CurveElem* first = nullptr;
    change([&] {
        first = CurveElem::create(&doc, Owner<GCurve>(new GLine({0, 0, 0}, {1, 0, 0})),
                                  addSketchPlane(addLevel(0))->getId(), CurveElem::Type::Model);
        array = BaseArray::create(&doc, {first->getId()}, Trf::translation({2, 0, 0}), 4);
        ASSERT_TRUE(array);
    });
    // Outlives the makers, which indexOf creates anew on each call, so that an index given before
    // the members are deleted can be found again.
    ArrMembHistTable table;
    const auto indexOf = [&](int member) {
        return ArrMembHistMaker(&doc, family, true, &table, nullptr).getEffectiveIdx(array->getMember(member)[0]);
    };
    const int last = indexOf(3);
    EXPECT_NE(last, indexOf(2));
    EXPECT_EQ(indexOf(0), EffectiveFamContents(&doc, family, nullptr).lookupIndex(first->getId()));
    // Deletes members 2 and 3, and the next change makes them again as new elements.
    change([&] { array->setCount(2); });
    change([&] { array->setCount(4); });
    EXPECT_EQ(indexOf(3), last);
}

TEST_F(World, ArrayCopiesFollowChangesToTheFirstMember) {
    ExtrusionElem* post = nullptr;
    BaseArray* array = nullptr;
    change([&] {
        post = ExtrusionElem::create(
            &doc, addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}), 0, 3);
        array = BaseArray::create(&doc, {post->getId()}, Trf::translation({5, 0, 0}), 4);
        ASSERT_TRUE(array);
    });
    // Kept from the start, so that a copy can still be named by its first number after another one
    // is deleted.
    const Arr<ElementId> ids{array->getMember(1)[0], array->getMember(2)[0], array->getMember(3)[0]};
    const auto expect = [&](int copy, double left, double volume) {
        const auto* element = doc.getElement(ids[copy - 1]);
        ASSERT_TRUE(element);
        Outline box;
        ASSERT_TRUE(element->getBBox(&box));
        EXPECT_NEAR(box.getMin().x, left, 1e-9);
        EXPECT_NEAR(volumeOf(element), volume, 1e-9);
    };
    change([&] { post->setEndParam(1, 4); });
    for (int i = 1; i < 4; ++i)
        expect(i, 5 * i, 4);
    const auto countElements = [&] {
        int count = 0;
        for (ElemIter it(doc); !it.isDone(); it.increment())
            ++count;
        return count;
    };
    const int before = countElements();
    // Moves the side at x = 1 to x = 2, so the volume becomes 2 * 1 * 4 = 8.
    change([&] { move(post->getSketch()->getCurveElem(1), {1, 0, 0}); });
    for (int i = 1; i < 4; ++i)
        expect(i, 5 * i, 8);
    EXPECT_EQ(countElements(), before) << "the copies' sketches changed too, and were not made anew";

    // Deleting a copy leaves a gap.
    change([&] { doc.deleteElementAndChildren(ids[0]); });
    // The volume is now 2 * 1 * 2 = 4. Copies 2 and 3 stay at 10 and 15 and don't close the gap.
    change([&] { move(post, {0, 0, 0}), post->setEndParam(1, 2); });
    EXPECT_EQ(array->getCount(), 3);
    expect(2, 10, 4);
    expect(3, 15, 4);
    // Takes back the lower end but not the deletion before it.
    doc.getTransactions().undo();
    expect(3, 15, 8);
}

// Upgrades of a reopened document must not move the copy back, either.
TEST_F(World, MovedArrayCopyStaysUntilTheFirstMemberChanges) {
    ExtrusionElem* post = nullptr;
    BaseArray* array = nullptr;
    change([&] {
        post = ExtrusionElem::create(
            &doc, addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}), 0, 3);
        array = BaseArray::create(&doc, {post->getId()}, Trf::translation({5, 0, 0}), 2);
    });
    Element* copy = doc.getElement(array->getMember(1)[0]);
    change([&] { copy->move(XYZ(0, 2, 0).data(), nullptr); });
    change([&] { ASSERT_TRUE(ElementGroup::create(&doc, {post->getId()}, "Posts")); });
    // Reruns the steps without a real change to the post, so the copy must stay where it was
    // moved, at y = 2.
    change([&] { markAllAtomsTouched(&doc); });
    Outline box;
    ASSERT_TRUE(copy->getBBox(&box));
    EXPECT_NEAR(box.getMin().y, 2, 1e-9);
}

TEST_F(World, MovingAnArrayMovesItsMembers) {
    const BaseArray* array = nullptr;
    change([&] {
        const auto* post = ExtrusionElem::create(
            &doc, addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}), 0, 3);
        array = BaseArray::create(&doc, {post->getId()}, Trf::translation({5, 0, 0}), 3);
    });
    // Names just the array; the post and its copies have to come along by 2 in y.
    change([&] { EXPECT_EQ(transformElements(&doc, {array->getId()}, Trf::translation({0, 2, 0})), Err_Success); });
    for (int i = 0; i < 3; ++i) {
        Outline box;
        ASSERT_TRUE(doc.getElement(array->getMember(i)[0])->getBBox(&box));
        EXPECT_TRUE(vecAlmostEqual(box.getMin(), {5.0 * i, 2, 0}, 1e-9)) << i;
    }
}

TEST_F(World, ArrayCopiesAreNotJoinedToThemselves) {
    ExtrusionElem* post = nullptr;
    BaseArray* array = nullptr;
    change([&] {
        post = ExtrusionElem::create(
            &doc, addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}), 0, 3);
        // The spacing equals the width of a post, so that neighbours touch at x = 1 and x = 2.
        array = BaseArray::create(&doc, {post->getId()}, Trf::translation({1, 0, 0}), 3);
        autoJoin(&doc, true, {});
    });
    const ElementId copyId = array->getMember(1)[0];
    const auto* copiedSketch = doc.getElementAs<ExtrusionElem>(copyId)->getSketch();
    // Leaves the copy's sketch open, with three sides. The next change to the post has to restore
    // it, which the volume of 1 * 1 * 4 = 4 shows.
    change([&] { doc.deleteElementAndChildren(copiedSketch->getCurveElemId(1)); });
    change([&] { post->setEndParam(1, 4); });
    EXPECT_NEAR(volumeOf(doc.getElement(copyId)), 4, 1e-9);
    EXPECT_FALSE(repairJoins(&doc));
}
