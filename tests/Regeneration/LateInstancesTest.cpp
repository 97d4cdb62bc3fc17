// When a type or component changes, the instances that depend on it only run steps if they are affected.
#include "Annora/ScheduleSchema.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/RegenLog.h"
#include "tests/Instances/FurnishedProject.h"

#include <set>

namespace {

// Records which placed instances run regeneration steps during a change. findWorking opens a
// RegenLog, runs the change and reduces the executed atoms to the ids of family instances that
// aren't inside a family, so a test can compare them with the set it expects. widthOf reads the
// bounding box instead, which shows whether an instance has the right size even if it ran no step.
struct LateInstancesTest : FurnishedProject {
    template <class Work>
    std::set<ElementId> findWorking(const Work& work) {
        RegenLog log(&doc);
        EXPECT_EQ(change(work), Err_Success);
        std::set<ElementId> ids;
        for (const Atom& atom : log.getExecuted())
            if (const auto* instance = doc.getElementAs<FamilyInstance>(atom.getElementId());
                instance && !instance->isInAFamily())
                ids.insert(instance->getId());
        return ids;
    }
    static double widthOf(const Element* element) {
        Outline box;
        EXPECT_TRUE(element->getBBox(&box));
        return box.getMax().x - box.getMin().x;
    }
};

TEST_F(LateInstancesTest, TypeChangeOnlyRegeneratesInstancesWithDependants) {
    FamilySymbol* type = addStretchedFamily("Desk", OST_Furniture, false);
    const FamilyInstance *first = place(type, {0, 0, 0}), *second = place(type, {5, 0, 0});
    const auto widen = [&](double width) {
        const DoubleParameterValue value(width);
        return findWorking([&] { EXPECT_EQ(type->setParameterValue(FURNITURE_WIDTH, &value), Err_Success); });
    };
    // Neither instance ran a step, yet the boxes below are 3 wide, so the new size reaches them
    // without one.
    EXPECT_TRUE(widen(3).empty());
    EXPECT_NEAR(widthOf(first), 3, 1e-9);
    EXPECT_NEAR(widthOf(second), 3, 1e-9);
    // Takes back widen(3) as a single step, which returns the boxes to the drawn width of 2.
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_NEAR(widthOf(second), 2, 1e-9);

    // A schedule depends on everything that it lists.
    change([&] {
        ScheduleSchema schema("Furniture");
        schema.setCategoryId(OST_Furniture);
        schema.addField(&doc, FURNITURE_WIDTH);
        addSchedule(schema);
    });
    EXPECT_EQ(widen(4), (std::set<ElementId>{first->getId(), second->getId()}));
}

TEST_F(LateInstancesTest, OnlyMismatchedNestedPartsAreRegenerated) {
    const FamilySymbol* chair = addFamily("Chair", OST_Furniture, [&](Family* family) {
        family->setShared(true);
        addBlock({0, 0, 0}, {0.4, 0.4, 0.4});
    });
    Family* tables = nullptr;
    FamilyInstance* nested = nullptr;
    const FamilySymbol* type = addFamily("Table", OST_Furniture, [&](Family* family) {
        // addFamily returns only the type, so the family is remembered here to be touched later.
        tables = family;
        addBlock({0, 0, 0.6}, {2, 1, 0.7});
        // Each pass overwrites nested, which ends up as the chair at the last corner. That is the
        // one moved and later deleted.
        for (XYZ corner : corners)
            nested = draw(FamilyInstance::create(&doc, corner.data(), chair->getId()));
    });
    const FamilyInstance* placed[] = {place(type, {0, 0, 0}), place(type, {9, 0, 0})};
    // Finds parts by position, because each table has elements of its own for the nested chairs.
    // For the table at {9, 0, 0}, the point {5, 0, 0} is looked up at {14, 0, 0}.
    const auto findPartsAt = [&](const XYZ& inTable) {
        std::set<ElementId> ids;
        for (const FamilyInstance* table : placed)
            for (const auto& [id, index] : table->getSubInstTable())
                if (const auto* part = doc.getElementAs<FamilyInstance>(id);
                    vecDist(part->getTrf().getOrigin(), table->getTrf().mapPoint(inTable)) < 1e-9)
                    ids.insert(id);
        return ids;
    };
    std::set<ElementId> working = findWorking([&] {
        nested->setInstanceOrigin({5, 0, 0});
        tables->markAtomTouched(AtomType::FamilyContents);
    });
    // The tables themselves may run steps too. Without them the set should hold just the moved
    // chair of each table.
    for (const FamilyInstance* table : placed)
        working.erase(table->getId());
    EXPECT_EQ(working, findPartsAt({5, 0, 0}));
    // Two empty sets would also be equal, so the count of one part for each of the two tables is
    // checked as well.
    EXPECT_EQ(working.size(), 2u);

    // Parts that the type no longer has are deleted, although nothing else touched them.
    change([&] {
        doc.deleteElementAndChildren(nested->getId());
        tables->markAtomTouched(AtomType::FamilyContents);
    });
    for (const ElementId id : working)
        EXPECT_FALSE(doc.getElement(id));
    // One of the four chairs is gone, and the first corner still has its part in both tables.
    EXPECT_EQ(placed[0]->getSubInstTable().size(), 3u);
    EXPECT_EQ(findPartsAt(corners[0]).size(), 2u);
}

}  // namespace
