// Trackers know the hidden types of a master and the instances that are built from them, whatever happens to these.
#include "Instances/FamilyInstance.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/ObjectText.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "Types/FamilySlaveTrackerElem.h"
#include "Types/FamilySlaveTrackerGlobal.h"
#include "tests/Regeneration/LoadedBoard.h"

#include <random>

namespace {

struct SlaveTrackersTest : LoadedBoard {
    const DebugModes::ScopedDebugMode on{"FamilySlaveTrackersOn"}, checks{"FamilySlaveTrackerCheck"};

    SlaveTrackersTest() {
        change([&] {
            for (FamilyParams* params :
                 {table->getDefaultParamsForWrite(), small->getParamsForWrite(), large->getParamsForWrite()})
                for (ElementId id : {FURNITURE_WIDTH, depth})
                    params->setInstanceParam(id, true);
            for (FamilySymbol* type : {small, large}) {
                EXPECT_TRUE(type->attachFamilySlaveTrackerIfNeeded(&doc).isValid());
                EXPECT_FALSE(type->attachFamilySlaveTrackerIfNeeded(&doc).isValid()) << "one is enough";
            }
        });
    }
    FamilyInstance* place(const FamilySymbol* type) {
        XYZ at(1, 2, 0);
        return draw(FamilyInstance::create(&doc, at.data(), type->getId()));
    }
    static void setWidthOf(FamilyInstance* instance, double width) {
        const DoubleParameterValue value(width);
        EXPECT_EQ(instance->setParameterValue(FURNITURE_WIDTH, &value), Err_Success);
    }
    // Answers the number of slaves.
    static int expectTrue(const ADocument& document, ElementId masterId) {
        kvo::Set<ElementId> slaves, instances;
        collectSlavesAndInstancesOfMaster(&document, masterId, &slaves, &instances);
        const SlaveTrackerCell* tracker = document.getElementAs<FamilySymbol>(masterId)->getSlaveTrackerCell();
        EXPECT_TRUE(tracker);
        EXPECT_EQ(tracker->getSlaveIds(), slaves);
        EXPECT_EQ(tracker->getInstanceIds(), instances);
        const auto* global = FamilySlaveTrackerGlobal::getFamilySlaveTrackerGlobal(&document);
        for (ElementId id : instances)
            EXPECT_EQ(global->getInstanceToMasterMap().at(id), masterId);
        return slaves.size();
    }
    // All masters that have a tracker. Answers the number of all their slaves.
    int expectAllTrue() {
        int numSlaves = 0;
        for (ElementId id : doc.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()))
            if (doc.getElementAs<FamilySymbol>(id)->getSlaveTrackerCell())
                numSlaves += expectTrue(doc, id);
        return numSlaves;
    }
    std::map<ElementId, std::string> describeAll() {
        std::map<ElementId, std::string> texts;
        for (ElementId id : doc.getAllElementIds())
            texts[id] = ObjectWriter().write(*doc.getElement(id));
        return texts;
    }
};

TEST_F(SlaveTrackersTest, InstancesOfOneWidthShareAHiddenType) {
    FamilyInstance *first = nullptr, *second = nullptr;
    change([&] {
        first = place(small);
        second = place(small);
    });
    EXPECT_EQ(expectTrue(doc, small->getId()), 0);
    change([&] {
        setWidthOf(first, 900 * mm);
        setWidthOf(second, 900 * mm);
    });
    EXPECT_EQ(expectTrue(doc, small->getId()), 1);
    EXPECT_EQ(first->getComputedSymbolId(), second->getComputedSymbolId());
    EXPECT_NEAR(first->getComputedSymbol()->getMinWidth(), 900 * mm, 1e-9);
    EXPECT_EQ(expectTrue(*reopen(), small->getId()), 1);
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_EQ(expectTrue(doc, small->getId()), 0);
    ASSERT_TRUE(doc.getTransactions().redo());
    EXPECT_EQ(expectTrue(doc, small->getId()), 1);

    change([&] { doc.deleteElementAndChildren(first->getId()); });
    expectAllTrue();
    auto* tracker = doc.getElementAs<FamilySlaveTrackerElem>(small->getSlaveTrackerId());
    change([&] {
        tracker->clear();
        tracker->rebuildTrackerFromScratch();
    });
    EXPECT_EQ(expectTrue(doc, small->getId()), 1);
    const ElementId trackerId = tracker->getId();
    change([&] { doc.deleteElementAndChildren(small->getId()); });
    EXPECT_FALSE(doc.isElementValid(trackerId));
    EXPECT_TRUE(FamilySlaveTrackerGlobal::getFamilySlaveTrackerGlobal(&doc)->getInstanceToMasterMap().empty());
}

// Whatever happens, trackers name what a search through the document finds, and undo leaves no trace.
TEST_F(SlaveTrackersTest, AreRightThroughALongLife) {
    std::mt19937 chance(7);
    const auto pick = [&](int count) { return std::uniform_int_distribution<int>(0, count - 1)(chance); };
    const auto pickMaster = [&] {
        std::vector<FamilySymbol*> masters;
        for (ElementId id : doc.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()))
            if (auto* type = doc.getElementAs<FamilySymbol>(id); !type->isASlave())
                masters.push_back(type);
        return masters[pick(masters.size())];
    };
    const std::map<ElementId, std::string> before = describeAll();
    const int firstStep = doc.getTransactions().getNumUndoSteps();
    int mostSlaves = 0;
    for (int step = 0; step < 500; ++step) {
        SCOPED_TRACE(step);
        const std::vector<ElementId> ids = doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass());
        auto* instance = ids.empty() ? nullptr : doc.getElementAs<FamilyInstance>(ids[pick(ids.size())]);
        const int kind = instance ? pick(11) : 0;
        if (kind > 8) {
            if (kind == 9 && doc.getTransactions().getNumUndoSteps() > firstStep)
                doc.getTransactions().undo();
            else
                doc.getTransactions().redo();
            expectAllTrue();
            continue;
        }
        const Err result = change([&] {
            FamilySymbol* master = pickMaster();
            switch (kind) {
                case 0:
                case 1:
                    place(master);
                    break;
                case 2:
                case 3:
                    setWidthOf(instance, (500 + 100 * pick(4)) * mm);
                    break;
                case 4:
                    doc.deleteElementAndChildren(instance->getId());
                    break;
                case 5:
                    instance->changeTypeIdInternal(master->getId(), nullptr, false);
                    break;
                case 6:
                    master->setName(AString::format("Type %d", step));
                    break;
                case 7: {
                    auto* copy = static_cast<FamilySymbol*>(master->createIdenticalSymbol(&doc));
                    doc.addSymbol(copy, ElementId());
                    copy->setName(AString::format("Copy %d", step));
                    copy->attachFamilySlaveTrackerIfNeeded(&doc);
                    break;
                }
                default:
                    if (master != small && master != large)
                        doc.deleteElementAndChildren(master->getId());
            }
        });
        EXPECT_EQ(result, Err_Success) << kind;
        mostSlaves = std::max(mostSlaves, expectAllTrue());
    }
    EXPECT_GT(mostSlaves, 10);
    while (doc.getTransactions().getNumUndoSteps() > firstStep)
        doc.getTransactions().undo();
    EXPECT_EQ(describeAll(), before);
}

}  // namespace
