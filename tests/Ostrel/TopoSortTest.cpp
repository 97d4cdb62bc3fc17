/*
 * Checks that topoSortElementIds puts parents before their children, reports a cycle through a
 * second array, and passes on an error from the callback that supplies the parents.
 */
#include "Ostrel/TopoSort.h"

#include <gtest/gtest.h>

namespace {

class ParentsFromTable : public kvo::Closure2<ElementId, Arr<ElementId>*, Err> {
public:
    explicit ParentsFromTable(kvo::Map<ElementId, Arr<ElementId>> parents) : m_parents(std::move(parents)) {}
    Err operator()(ElementId id, Arr<ElementId>* parents) const override {
        const auto found = m_parents.find(id);
        if (found != m_parents.end())
            parents->append(found->second);
        // Id 99 makes the lookup fail, so that the sort can be seen to pass the error on.
        return id == ElementId(99) ? Err_NotFound : Err_Success;
    }

private:
    kvo::Map<ElementId, Arr<ElementId>> m_parents;
};

Arr<ElementId> ids(std::initializer_list<int> numbers) {
    Arr<ElementId> result;
    for (int number : numbers)
        result.append(ElementId(number));
    return result;
}

}  // namespace

TEST(TopoSort, ParentsComeFirstAndCyclesAreReported) {
    Arr<ElementId> order, ring;
    const kvo::Set<ElementId> all = {ElementId(1), ElementId(2), ElementId(3)};
    EXPECT_EQ(Err_Success, topoSortElementIds(all, ParentsFromTable({{ElementId(1), ids({3, 7})}}), &order, &ring));
    // 7 is outside the set but is listed as a parent of 1, so it is in the order too; 3 appears
    // once.
    EXPECT_EQ(ids({3, 7, 1, 2}), order);
    EXPECT_TRUE(ring.empty());

    order.clear();
    const ParentsFromTable inARing(
        {{ElementId(1), ids({2})}, {ElementId(2), ids({5, 4})}, {ElementId(4), ids({2})}, {ElementId(3), ids({6})}});
    EXPECT_EQ(Err_Failure, topoSortElementIds(all, inARing, &order, &ring));
    EXPECT_EQ(ids({4, 2}), ring);
    // 2 and 4 are each other's parents, yet each element is still placed once, with 5 ahead of 4
    // as 2 lists them.
    EXPECT_EQ(ids({5, 4, 2, 1, 6, 3}), order);

    EXPECT_EQ(Err_NotFound, topoSortElementIds({ElementId(99)}, inARing, &order, nullptr));
}
