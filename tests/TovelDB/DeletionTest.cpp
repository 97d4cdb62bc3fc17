// Which elements are deleted together, and how the remaining ones are notified.
#include "DependentElement.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/DeletionParentsAdder.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"

#include <gtest/gtest.h>

#include <new>
#include <utility>

namespace {

// Levels L and M. A needs L, B refers to it, and C needs L or M.
class DeletionTest : public testing::Test {
protected:
    // Builds everything in one transaction. C gives L and M a weight of 1 each with a threshold of
    // 2, so it goes only when both are gone.
    DeletionTest() {
        Transaction transaction({}, &doc, "Build");
        l = add(7.5);
        m = add(9);
        a = add();
        get(a)->m_total = {l};
        b = add();
        get(b)->m_partial = {l};
        c = add();
        get(c)->m_weights = {{l, 1}, {m, 1}};
        get(c)->m_threshold = 2;
        EXPECT_EQ(Err_Success, transaction.commit());
    }
    ElementId add(double elevation = 0) {
        auto* element = new DependentElement(&doc);
        element->m_elevation = elevation;
        return doc.addElement(element);
    }
    DependentElement* get(ElementId id) { return doc.getElementAs<DependentElement>(id); }
    // Each call is one undo step, which also restores the elements that were deleted along with
    // the given one.
    void remove(ElementId id) {
        Transaction transaction({}, &doc, "Delete");
        EXPECT_EQ(Err_Success, doc.deleteElementAndChildren(id));
        EXPECT_EQ(Err_Success, transaction.commit());
    }
    std::vector<ElementId> left() { return doc.getAllElementIds(); }

    ADocument doc;
    ElementId l, m, a, b, c;
};

// Counts the elements of the document.
class ElementCount : public AppInfo {
    A_CLASS(ElementCount)
public:
    using AppInfo::AppInfo;
    int getInfoType() const override { return 9999; }
    Err onElementAddition(ElementId, ADocument*) override { return change(1); }
    // The list holds all elements deleted together. Removing L also removes A, so the count falls
    // by 2.
    Err onElementDeletion(const Arr<ElementId>& ids, ADocument*) override { return change(-ids.size()); }
    int m_count = 0;

private:
    // The count has to be touched before it changes, so that undo can restore the old value.
    Err change(int by) {
        preTouchAppInfo();
        m_count += by;
        return Err_Success;
    }
};
A_CLASS_DEF(ElementCount, AppInfo, A_CREATE)
A_FIELDS(ElementCount, 1, A_F(m_count))

// Counts again after an undo instead of being saved for it.
class RebuiltCount : public ElementCount {
    A_CLASS(RebuiltCount)
public:
    using ElementCount::ElementCount;
    int getInfoType() const override { return 9998; }
    // Nothing is saved for undo, so the count has to be corrected from the elements that came back
    // or disappeared.
    bool copyAppInfoForUndo() const override { return false; }
    // Reads both sets without a check, so neither may be null. When the deletion of L and A is
    // undone, back holds two elements and the count rises from 0 to 2.
    void rebuildAppInfoAfterUndo(const kvo::Set<ElementId>* back, const kvo::Set<ElementId>* gone) override {
        m_count += int(back->size()) - int(gone->size());
    }
};
A_CLASS_DEF(RebuiltCount, ElementCount, A_CREATE)
A_FIELDS(RebuiltCount, 1)

// Memory runs out at the first change.
class FullIndex : public ElementCount {
    A_CLASS(FullIndex)
public:
    using ElementCount::ElementCount;
    // Throws only once, because the flag is cleared before the exception leaves. Later
    // notifications, such as those during the rollback, pass.
    void onElementChanged(ElementId) override {
        if (std::exchange(m_isFull, false))
            throw std::bad_alloc();
    }

private:
    bool m_isFull = true;
};
A_CLASS_DEF(FullIndex, ElementCount, A_CREATE)
A_FIELDS(FullIndex, 1)

}  // namespace

TEST_F(DeletionTest, DeletedElementIsBackAfterMemoryHasRunOut) {
    {
        Transaction transaction({}, &doc, "Delete");
        AppInfo::addAppInfo(&doc, new FullIndex(&doc));
        // The exception interrupts the deletion halfway. The transaction is never committed, so
        // leaving the block has to restore A.
        EXPECT_THROW(doc.deleteElementAndChildren(a), std::bad_alloc);
    }
    EXPECT_TRUE(get(a));
}

// Two counters see the same events. One is restored from its saved state, the other corrects
// itself after each undo and redo.
TEST_F(DeletionTest, AppInfoFollowsDeletionAndUndo) {
    auto* count = new ElementCount(&doc);
    AppInfo::addAppInfo(&doc, count);
    auto* rebuilt = new RebuiltCount(&doc);
    AppInfo::addAppInfo(&doc, rebuilt);
    {
        Transaction transaction({}, &doc, "Add");
        add();
        add();
        transaction.commit();
    }
    // Both counters start at 0 although five elements exist. Two additions followed by the
    // deletion of L and A lead back to 0.
    remove(l);
    EXPECT_EQ(0, count->m_count);
    doc.getTransactions().undo();
    EXPECT_EQ(2, count->m_count);
    doc.getTransactions().undo();
    EXPECT_EQ(0, count->m_count);
    doc.getTransactions().redo();
    EXPECT_EQ(2, count->m_count);
    // Undo and redo must keep the attached objects themselves, because the pointers from the start
    // of the test are still used.
    EXPECT_EQ(count, AppInfo::getAppInfo(&doc, 9999));
    ASSERT_EQ(rebuilt, AppInfo::getAppInfo(&doc, 9998));
    EXPECT_EQ(2, rebuilt->m_count);
}

TEST_F(DeletionTest, DeletionRemovesDependantsAndUpdatesSurvivors) {
    // A needs L and goes with it. B loses its reference and takes over the elevation 7.5, and C
    // still has M.
    remove(l);
    EXPECT_EQ((std::vector<ElementId>{m, b, c}), left());
    EXPECT_EQ(7.5, get(b)->m_elevation);
    EXPECT_TRUE(get(b)->m_partial.empty());
    remove(m);
    EXPECT_EQ((std::vector<ElementId>{b}), left());

    doc.getTransactions().undo();
    doc.getTransactions().undo();
    EXPECT_EQ((std::vector<ElementId>{l, m, a, b, c}), left());
    EXPECT_EQ(0, get(b)->m_elevation);
    // Deleting L again gives the same result, so undo must have restored the dependencies along
    // with the elements.
    remove(l);
    EXPECT_EQ((std::vector<ElementId>{m, b, c}), left());
}

// M and A need each other, so collecting what to delete has to come to an end despite the cycle.
// The negative ids among the parents of A belong to no element of the test and must do no harm.
TEST_F(DeletionTest, MutuallyDependentElementsAreDeletedTogether) {
    {
        Transaction transaction({}, &doc, "Change");
        get(m)->preTouch();
        get(m)->m_total = {a};
        get(a)->preTouch();
        get(a)->m_total = {m, ElementId(-1), ElementId(-2000000)};
        transaction.commit();
    }
    EXPECT_EQ((Arr<ElementId>{m}), ElemDepFunctions::getChildren(&doc, a));
    // B and C refer to L too, but neither is deleted with it alone, so they don't count as its
    // children.
    EXPECT_TRUE(ElemDepFunctions::getChildren(&doc, l).empty());
    remove(a);
    EXPECT_EQ((std::vector<ElementId>{l, b, c}), left());
}

// No element has the id 9000. Deleting it still succeeds and takes A along, which needs it.
TEST_F(DeletionTest, DeletingAMissingIdDeletesItsDependants) {
    const ElementId missing(9000);
    {
        Transaction transaction({}, &doc, "Change");
        get(a)->preTouch();
        get(a)->m_total = {missing};
        transaction.commit();
    }
    remove(missing);
    EXPECT_EQ((std::vector<ElementId>{l, m, b, c}), left());
}

TEST_F(DeletionTest, ParentCollectionRespectsItsOptions) {
    get(m)->m_total = {a};
    struct Case {
        bool partial, onwards;
        ElementId ignored;
        kvo::Set<ElementId> expected;
    };
    // M needs A, and A needs L. Without going onwards only A is found, with it L is found too.
    // Ignoring A also cuts off the way to L, so nothing is left.
    for (const Case& row :
         {Case{false, false, ElementId(), {a}}, Case{false, true, ElementId(), {a, l}}, Case{true, true, a, {}}}) {
        DeletionParentsAdder adder(&doc, row.partial, row.onwards);
        adder.addParentToIgnore(row.ignored);
        kvo::Set<ElementId> parents;
        adder.add(m, &parents, &parents);
        EXPECT_EQ(row.expected, parents);
    }
}
