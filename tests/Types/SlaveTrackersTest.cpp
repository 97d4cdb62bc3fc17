// Trackers know the slaves of a master and the instances that use them, whatever happens to these.
#include "Instances/FamilyInstance.h"
#include "Kernova/Forms/Opening.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/ObjectText.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "Types/FamilySlaveTrackerElem.h"
#include "Types/FamilySlaveTrackerGlobal.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/Graphics/FamilyProject.h"
#include "tests/Regeneration/LoadedBoard.h"
#include "tests/support/StretchedBlock.h"

#include <random>

namespace {

// Listed as the first base of the fixtures. C++ sets up bases in that order and destroys them in
// reverse, so both modes are on before the document is built and until it is gone.
struct TrackersOn {
    const DebugModes::ScopedDebugMode on{"FamilySlaveTrackersOn"}, checks{"FamilySlaveTrackerCheck"};
};

// Compares the tracker with a search through the document. Returns the number of slaves.
int expectTrue(const ADocument& document, ElementId masterId) {
    // Gathered by the search and not taken from the tracker, so the two results can be held
    // against each other.
    kvo::Set<ElementId> slaves, instances;
    collectSlavesAndInstancesOfMaster(&document, masterId, &slaves, &instances);
    const SlaveTrackerCell* tracker = document.getElementAs<FamilySymbol>(masterId)->getSlaveTrackerCell();
    EXPECT_TRUE(tracker);
    EXPECT_EQ(tracker->getSlaveIds(), slaves);
    EXPECT_EQ(tracker->getInstanceIds(), instances);
    // The global tracker leads the other way, from an instance to its master, and must agree with
    // the tracker of this master.
    const auto* global = FamilySlaveTrackerGlobal::getFamilySlaveTrackerGlobal(&document);
    for (ElementId id : instances)
        EXPECT_EQ(global->getInstanceToMasterMap().at(id), masterId);
    return slaves.size();
}
// Checks all masters with a tracker. Returns the total number of their slaves.
int expectAllTrue(const ADocument& document) {
    // Types without a tracker are skipped, hidden ones among them if they have none. The sum lets
    // callers see whether there was anything to check.
    int numSlaves = 0;
    for (ElementId id : document.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()))
        if (document.getElementAs<FamilySymbol>(id)->getSlaveTrackerCell())
            numSlaves += expectTrue(document, id);
    return numSlaves;
}
// Needs an open transaction. The hidden type that fits the width is looked at by callers after
// that transaction has ended.
void setWidthOf(FamilyInstance* instance, double width) {
    const DoubleParameterValue value(width);
    EXPECT_EQ(instance->setParameterValue(FURNITURE_WIDTH, &value), Err_Success);
}

struct SlaveTrackersTest : TrackersOn, LoadedBoard {
    // Width and depth become instance parameters in the defaults and both types before the
    // trackers are attached. A second attempt to attach must return an invalid id.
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
    // Opens no transaction, so that a test can place several instances, or place and widen one, in
    // a single undo step.
    FamilyInstance* place(const FamilySymbol* type) {
        XYZ at(1, 2, 0);
        return draw(FamilyInstance::create(&doc, at.data(), type->getId()));
    }
};

TEST_F(SlaveTrackersTest, SlaveTrackersRequireADocument) {
    EXPECT_THROW(small->attachFamilySlaveTrackerIfNeeded(nullptr), ArgumentNullException);
    EXPECT_THROW(FamilySlaveTrackerElem::createFamilySlaveTrackerElem(nullptr, small->getId()), ArgumentNullException);
    EXPECT_THROW(FamilySlaveTrackerGlobal::getFamilySlaveTrackerGlobalAtom(nullptr), ArgumentNullException);
    // Both ways to reach the global tracker must end at the same atom.
    EXPECT_EQ(FamilySlaveTrackerGlobal::getFamilySlaveTrackerGlobalAtom(&doc),
              FamilySlaveTrackerGlobal::getFamilySlaveTrackerGlobal(&doc)->getAtom());
}

TEST_F(SlaveTrackersTest, SlaveTrackerCanChangeItsMaster) {
    FamilySlaveTrackerElem* tracker = nullptr;
    change([&] {
        // This gives "small" a slave, while "large" has none. The extra tracker starts with
        // "large", so its count has to go from 0 to 1 when it changes sides.
        setWidthOf(place(small), 900 * kMm);
        tracker = draw(FamilySlaveTrackerElem::createFamilySlaveTrackerElem(&doc, large->getId()));
    });
    // Reads the cell of this tracker element itself. Asking the type instead could give the cell
    // of the tracker that the constructor attached.
    const auto countSlaves = [&] {
        return tracker->getCells().getUniqueCell<SlaveTrackerCell>()->getSlaveIds().size();
    };
    EXPECT_EQ(countSlaves(), 0u);
    change([&] {
        // Setting the master comes first, because the rebuild has to search for the slaves of the
        // new one. Both are in one transaction, so one undo brings "large" back.
        tracker->setMasterId(small->getId());
        tracker->rebuildTrackerFromScratch();
    });
    EXPECT_EQ(countSlaves(), 1u);
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_EQ(tracker->getMaster(), large);
}

TEST_F(SlaveTrackersTest, InstancesOfEqualWidthShareAHiddenType) {
    FamilyInstance *first = nullptr, *second = nullptr;
    change([&] {
        first = place(small);
        second = place(small);
    });
    // Instances with the values of their type use it directly, so no slave is needed yet.
    EXPECT_EQ(expectTrue(doc, small->getId()), 0);
    change([&] {
        setWidthOf(first, 900 * kMm);
        setWidthOf(second, 900 * kMm);
    });
    // Two instances but one slave: equal widths must lead to the same hidden type. The same count
    // must hold after reopening, undo and redo.
    EXPECT_EQ(expectTrue(doc, small->getId()), 1);
    EXPECT_EQ(first->getComputedSymbolId(), second->getComputedSymbolId());
    EXPECT_NEAR(first->getComputedSymbol()->getMinWidth(), 900 * kMm, 1e-9);
    EXPECT_EQ(expectTrue(*reopen(), small->getId()), 1);
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_EQ(expectTrue(doc, small->getId()), 0);
    ASSERT_TRUE(doc.getTransactions().redo());
    EXPECT_EQ(expectTrue(doc, small->getId()), 1);

    // The second instance still uses the hidden type, so the slave must outlive the first one.
    change([&] { doc.deleteElementAndChildren(first->getId()); });
    expectAllTrue(doc);
    auto* tracker = doc.getElementAs<FamilySlaveTrackerElem>(small->getSlaveTrackerId());
    // Emptying the tracker and rebuilding it must lead to the same content as following the
    // changes one by one.
    change([&] {
        tracker->clear();
        tracker->rebuildTrackerFromScratch();
    });
    EXPECT_EQ(expectTrue(doc, small->getId()), 1);
    // Taken before the master is deleted, because the tracker must disappear with it and its
    // pointer can't be used then. The remaining instance must leave the global map as well.
    const ElementId trackerId = tracker->getId();
    change([&] { doc.deleteElementAndChildren(small->getId()); });
    EXPECT_FALSE(doc.isElementValid(trackerId));
    EXPECT_TRUE(FamilySlaveTrackerGlobal::getFamilySlaveTrackerGlobal(&doc)->getInstanceToMasterMap().empty());
}

// Three families, each with a board whose width is an instance parameter. Windows are in walls.
struct LongLifeTest : TrackersOn, FamilyProject {
    static constexpr int numFamilies = 3;
    FamilySymbol* first[numFamilies] = {};
    VWall* walls[2] = {};

    // Sets up two parallel walls, 50 long and 20 apart, then the families, and last the trackers.
    // The walls come first because the window family borrows their wall type.
    LongLifeTest() {
        change([&] {
            const ElementId wallType = draw(new BasicWallType(&doc, 1, WallFunction::Exterior))->getId();
            for (int i = 0; i < 2; ++i)
                walls[i] = makeNewWall(WallClass::Basic, &doc, GLine({0, 20.0 * i, 0}, {50, 20.0 * i, 0}), wallType,
                                       floor->getId(), 10);
        });
        first[0] = addFamily("Board", OST_Furniture, [&](Family* family) { drawBoard(family, 1); });
        first[1] = addFamily("Shelf", OST_Furniture, [&](Family* family) { drawBoard(family, 2); });
        first[2] = addFamily("Window", OST_Windows, [&](Family* family) {
            drawBoard(family, 1);
            // The window family needs a wall of its own for the opening to cut. It is registered
            // as the dummy reference for the host before the opening is made. The sketch is 2
            // wide, from -1 to 1, like the board at its default width.
            const VWall* wall = makeNewWall(WallClass::Basic, &doc, GLine({-10, 0, 0}, {10, 0, 0}),
                                            walls[0]->getTypeId(), floor->getId(), 10);
            family->updateDummyRefIds({wall->getId()});
            family->addDummyRefTypeId(FamHost::Wall);
            Opening::create(&doc, wall->getId(),
                            addSketch(addSketchPlane(addPlane(1, 0)), {{-1, 0, 2}, {1, 0, 2}, {1, 0, 4}, {-1, 0, 4}}));
        });
        // Just the three original types get their trackers here. Copies made during the test get
        // theirs when they are duplicated.
        change([&] {
            for (FamilySymbol* type : first)
                EXPECT_TRUE(type->attachFamilySlaveTrackerIfNeeded(&doc).isValid());
        });
    }
    // The width has to exist as a parameter before the stretched block refers to it. Its default
    // of 2 equals the width of the block as drawn.
    void drawBoard(Family* family, double depth) {
        family->addUserParam(FURNITURE_WIDTH, 2.0);
        family->getDefaultParamsForWrite()->setInstanceParam(FURNITURE_WIDTH, true);
        drawStretched(this, FURNITURE_WIDTH, {2, depth, 1});
    }
    // Writes each element as text under its id. Comparing two such maps shows elements that were
    // added, lost or altered, trackers included.
    std::map<ElementId, std::string> describeAll() {
        std::map<ElementId, std::string> texts;
        for (ElementId id : doc.getAllElementIds())
            texts[id] = ObjectWriter().write(*doc.getElement(id));
        return texts;
    }
};

// After every step, trackers must match a search through the document, and undo must restore their state.
TEST_F(LongLifeTest, TrackersStayConsistentThroughRandomChanges) {
    // The fixed seed makes a failure repeatable with the same standard library.
    std::mt19937 chance(7);
    // Gives 0 to count - 1, so count must be at least 1.
    const auto pick = [&](int count) { return std::uniform_int_distribution<int>(0, count - 1)(chance); };
    // Slaves are left out, since users choose among the visible types. The list can't be empty,
    // because the original type of each family is never deleted below.
    const auto pickMaster = [&](ElementId familyId) {
        std::vector<FamilySymbol*> masters;
        for (ElementId id : doc.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()))
            if (auto* type = doc.getElementAs<FamilySymbol>(id);
                !type->isASlave() && type->getSymbolFamilyId() == familyId)
                masters.push_back(type);
        return masters[pick(masters.size())];
    };
    const auto place = [&](const FamilySymbol* type) {
        // Gives 5 to 44, which stays clear of both ends of the walls. Anything but a window gets
        // an invalid host id.
        XYZ at(5 + pick(40), 0, 0);
        const ElementId host = type->getCategoryId() == OST_Windows ? walls[pick(2)]->getId() : ElementId();
        draw(FamilyInstance::create(&doc, at.data(), type->getId(), nullptr, host, floor->getId()));
    };
    // Some actions have two names so that they come up twice as often. Placing has 2 chances in 12
    // and deleting an instance 1 in 12, so instances tend to pile up. Count must stay last, as it
    // is the number of kinds.
    enum Kind {
        Place,
        PlaceMore,
        Widen,
        Narrow,
        Delete,
        ChangeType,
        Rename,
        Duplicate,
        DeleteType,
        ChangeHost,
        Undo,
        Redo,
        Count
    };

    // The state and the number of undo steps are taken together, after the project is built.
    // Undoing is never allowed past this point, or the families and walls would vanish.
    const std::map<ElementId, std::string> before = describeAll();
    const int firstStep = doc.getTransactions().getNumUndoSteps();
    int mostSlaves = 0, numHostChanges = 0;
    for (int step = 0; step < 500; ++step) {
        SCOPED_TRACE(step);
        // Read anew in each step, because instances come and go, also through undo. If there are
        // none, placing one is the only choice.
        const std::vector<ElementId> ids = doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass());
        auto* instance = ids.empty() ? nullptr : doc.getElementAs<FamilyInstance>(ids[pick(ids.size())]);
        const int kind = instance ? pick(Count) : Place;
        // These two move through finished transactions, so they run outside change(). A redo with
        // nothing to redo is harmless here, because the trackers are checked either way.
        if (kind == Undo || kind == Redo) {
            if (kind == Redo)
                doc.getTransactions().redo();
            else if (doc.getTransactions().getNumUndoSteps() > firstStep)
                doc.getTransactions().undo();
            expectAllTrue(doc);
            continue;
        }
        const Err result = change([&] {
            // Picks from the whole family and not just its original type, so copies take part too.
            FamilySymbol* master = pickMaster(first[pick(numFamilies)]->getSymbolFamilyId());
            switch (kind) {
                case Place:
                case PlaceMore:
                    place(master);
                    break;
                case Widen:
                case Narrow:
                    // With only the widths 1 to 4, instances often share a hidden type, and it has
                    // to stay until the last of them leaves it.
                    setWidthOf(instance, 1 + pick(4));
                    break;
                case Delete:
                    doc.deleteElementAndChildren(instance->getId());
                    break;
                case ChangeType:
                    // Stays within the family of the instance. The pick can also be the type that
                    // it already has.
                    Drawing::changeType(instance, pickMaster(instance->getSymbol()->getSymbolFamilyId())->getId());
                    break;
                case Rename:
                    // The step number never repeats, so new names don't clash, even after undo.
                    master->setName(AString::format("Type %d", step));
                    break;
                case Duplicate: {
                    auto* copy = static_cast<FamilySymbol*>(master->createIdenticalSymbol(&doc));
                    doc.addSymbol(copy, ElementId());
                    copy->setName(AString::format("Copy %d", step));
                    // The result isn't checked, unlike in the constructor, because what matters is
                    // the comparison after the step.
                    copy->attachFamilySlaveTrackerIfNeeded(&doc);
                    break;
                }
                case DeleteType:
                    // The original types must stay, since their pointers are used in each later
                    // step. A pick of one of them leaves the document as it is.
                    if (std::find(std::begin(first), std::end(first), master) == std::end(first))
                        doc.deleteElementAndChildren(master->getId());
                    break;
                case ChangeHost:
                    // Only windows are placed with a host, so for other instances nothing happens.
                    // The wall can be the current one, in which case the window may just move
                    // along it.
                    if (instance->getHostId().isValid()) {
                        instance->changeHost(walls[pick(2)]->getId(), 5 + pick(40));
                        ++numHostChanges;
                    }
            }
        });
        EXPECT_EQ(result, Err_Success) << kind;
        mostSlaves = std::max(mostSlaves, expectAllTrue(doc));
    }
    // Guard against a run that passes because hardly anything happened: the random choices must
    // have led to many slaves and many moves between or along walls.
    EXPECT_GT(mostSlaves, 10);
    EXPECT_GT(numHostChanges, 10);
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    expectAllTrue(*DocumentFile::open(file.path).document);
    // Goes back to the start and compares all elements as text. This also finds a tracker whose
    // content undo didn't restore, even if it agrees with the search.
    while (doc.getTransactions().getNumUndoSteps() > firstStep)
        doc.getTransactions().undo();
    EXPECT_EQ(describeAll(), before);
}

}  // namespace
