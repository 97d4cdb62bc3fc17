// Draws, edits and undoes at random, and checks after every step what users expect: undo and redo restore the exact
// state, a refused change has no effect, and a file contains the same building, which also looks the same after a full
// regeneration. The same applies to any part of it copied to another document. To cover more, add a row to `draw`; for
// a longer search, raise the numbers below.
#include "Formex/CurveLoop.h"
#include "Gathra/ElementGroup.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Pasting/KrnCuttingEnvironment.h"
#include "Ostrel/ObjectText.h"
#include "Pictal/GArc.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Copying/XDocCopyFamElems.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/CutPairGStep.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"
#include "Wallix/WallCutoutGStep.h"
#include "tests/Kernova/World.h"
#include "tests/Wallix/Inserts.h"

#include <map>
#include <random>
#include <string>

namespace {

// Applies to each seed. With the eight seeds at the end of the file, that makes 320 steps.
constexpr int kNumSteps = 40;

struct RandomChangesTest : World, testing::WithParamInterface<unsigned> {
    using Texts = std::map<ElementId, std::string>;
    // The seed is the test parameter, so running a failed test again repeats its choices.
    std::mt19937 random{GetParam()};
    // The elements that each drawing step builds on. anyOf never returns them, so a step can't
    // pick one of them to move or delete.
    ElementId type, level, upper, plane;

    RandomChangesTest() {
        change([&] {
            auto* ground = addLevel(0);
            level = ground->getId();
            upper = addLevel(8)->getId();
            plane = addSketchPlane(ground)->getId();
            type = World::draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior))->getId();
        });
        // The setup can't be undone, so the first entry of the history in the test is also the
        // earliest state that undo can reach.
        doc.getTransactions().clearHistory();
    }

    // Returns 0 to count - 1. The count must not be zero.
    int any(int count) { return static_cast<int>(random() % count); }
    // Picks one of the elements drawn since the setup, or null if there are none. The levels and
    // the sketch plane were created first, so comparing ids leaves them out. The wall type came
    // after the plane and has to be excluded by its own id.
    template <class T>
    T* anyOf() {
        Arr<T*> all;
        for (ElementId id : doc.getAllElementIds())
            if (auto* element = doc.getElementAs<T>(id); element && id > plane && id != type)
                all.push_back(element);
        return all.empty() ? nullptr : all[any(all.size())];
    }
    VarSketch* drawOutline() {
        // The sides are 2 to 9 long, so an outline is never empty. The positions overlap often
        // enough for floors and walls to meet.
        const double x = any(15), y = any(15), width = 2 + any(8), depth = 2 + any(8);
        return addSketch(doc.getElementAs<SketchPlane>(plane),
                         {{x, y, 0}, {x + width, y, 0}, {x + width, y + depth, 0}, {x, y + depth, 0}});
    }
    void drawWall() {
        // Starting points lie on a grid of 3, so that walls often touch or cross. The far end is
        // at least 3 further in x, so no wall has zero length.
        const double x = 3 * any(8), y = 3 * any(8);
        makeNewWall(WallClass::Basic, &doc, GLine({x, y, 0}, {x + 3 + any(9), y + 3 * any(4), 0}), type, level, 8);
    }

    // In a straight or round wall or in a floor, or at a random position in other hosts.
    void insert(HostObj* host) {
        const auto* wall = asKindOf<VWall>(host);
        // One in three is a block, whatever the host. The others get the kind that suits it: a
        // door for a wall, a shaft for anything else.
        const auto kind = any(3) == 0 ? InsertType::Block : wall ? InsertType::Door : InsertType::Shaft;
        auto* door = World::draw(
            new Insert(&doc, World::draw(new InsertType(&doc, kind, 1 + any(3), 3 + any(4)))->getId(), host->getId()));
        const Outline box = getBox(host);
        // Three out of four inserts in walls follow the wall. The position, 0 to 11, may lie past
        // the end of a short wall, which is intended as an edge case to regenerate.
        if (wall && any(4))
            door->followWall(any(12));
        else if (!wall && kind == InsertType::Shaft && any(2))
            door->followFace(host, host->getFaceIdForInsert(0), box.getCenter() + XYZ(any(3) - 1.0, any(3) - 1.0, 0));
        else
            door->setTrf(Trf::translation(box.getCenter()));
        // Placing an insert does not cut its host by itself. The host needs a step of its own for
        // that.
        addCut(host, door);
    }
    void addCut(HostObj* host, const Insert* door) {
        host->preTouch();
        host->getGeomStepsForWrite().addGStep(new WallCutoutGStep(host, door->getId(), false));
    }
    static Outline getBox(const Element* element) {
        Outline box;
        element->getBBox(&box);
        return box;
    }
    // The host is picked at random by the caller and need not be the one the insert is in.
    void changeInsert(Insert* door, HostObj* host) {
        auto* type = doc.getElementAs<InsertType>(door->getTypeId());
        switch (any(5)) {
            case 0:
                door->followWall(any(12));
                break;
            case 1:
                // Without this check, choosing the same pair twice would add a second step for the
                // same cut.
                if (!WallCutoutGStepBase::findWallCutoutGStepBase(host, door->getId(), nullptr, true))
                    addCut(host, door);
                // The insert's own host must not be listed as an extra one, so choosing it clears
                // the list instead.
                door->setExtraHosts(host->getId() == door->getHostId() ? Arr<ElementId>()
                                                                       : Arr<ElementId>{host->getId()});
                break;
            case 2:
                if (type && type->getNumCuts() > 0) {
                    // The shape and direction of the new cut depend on the host: through a wall
                    // along y, through anything else along z.
                    const bool isDoor = asKindOf<VWall>(doc.getElement(door->getHostId()));
                    type->clearCuts();
                    type->addCut(InsertType::makeLoop(isDoor ? InsertType::Door : InsertType::Shaft, 1 + any(4), 3),
                                 isDoor ? XYZ(0, 1, 0) : XYZ(0, 0, 1), -1);
                }
                break;
            case 3:
                Drawing::changeType(door, World::draw(new InsertType(&doc, InsertType::Block))->getId());
                break;
            case 4:
                doc.deleteElementAndChildren(door->getId());
        }
    }

    void draw() {
        auto* wall = anyOf<VWall>();
        auto* host = anyOf<HostObj>();
        auto* element = anyOf<Element>();
        auto* door = anyOf<Insert>();
        // Without a wall, one is drawn. Otherwise, host and element can't be null either, since a
        // wall counts as both. Only inserts and groups may be missing and are checked below. Steps
        // with several case labels come up more often.
        switch (wall ? any(26) : 0) {
            case 0:
            case 1:
                drawWall();
                break;
            case 2:
                drawWall(), autoJoin(&doc, true, {});
                break;
            case 3:
                Floor::create(&doc, type, drawOutline());
                break;
            case 4:
                ExtrusionElem::create(&doc, drawOutline(), 0, 1 + any(3));
                break;
            case 5:
            case 6:
                move(wall, {any(5) - 2.0, any(5) - 2.0, 0});
                break;
            case 7:
                move(element, {any(5) - 2.0, any(5) - 2.0, 0});
                break;
            case 8:
                // The host may be the wall itself or already be cut the other way round. Such a
                // cut is refused, so the result is not checked.
                CutPairGStep::addCutPairStep(host, wall->getId());
                break;
            case 9:
                doc.deleteElementAndChildren(element->getId());
                break;
            case 10:
                copyElementsInPlace(&doc, nullptr, {element->getId()}, nullptr);
                break;
            case 11:
                BaseArray::create(&doc, {wall->getId()}, Trf::translation({0, 5, 0}), 2 + any(3));
                break;
            case 12:
                if (auto* group = ElementGroup::create(&doc, {wall->getId()}, "Group"))
                    group->place(Trf({0, 1, 0}, {-1, 0, 0}, {0, 0, 1}, {40, 0, 0}));
                break;
            case 13:
                if (auto* group = anyOf<ElementGroup>(); group && !group->getMembers().empty()) {
                    // The member is moved between these two calls, since a group has to be opened
                    // for changes and then finished.
                    EXPECT_EQ(group->beginModification(), Err_Success);
                    move(doc.getElement(group->getMembers().begin()->second), {1, 0, 0});
                    EXPECT_EQ(group->finishModification(), Err_Success);
                }
                break;
            case 14:
            case 15:
            case 16:
                insert(host);
                break;
            case 17:
            case 18:
                if (door)
                    changeInsert(door, host);
                break;
            case 19:
                wall->setHeight(4 + any(8));
                break;
            case 20: {
                // Works on a copy of the layers and sets it back. Walls and floors share this
                // type, so one step changes the thickness of them all, to between 0.3 and 1.1.
                CompoundStructure layers = doc.getElementAs<BasicWallType>(type)->getCompoundStructure();
                layers.getLayersForWrite()[0].m_width = 0.3 + 0.2 * any(5);
                doc.getElementAs<BasicWallType>(type)->setCompoundStructure(layers);
                break;
            }
            case 21:
                makeNewWall(WallClass::Basic, &doc,
                            GArc({9, 9, 0}, {1, 0, 0}, {0, 1, 0}, 5 + any(3), any(3), 4 + any(2)), type, level, 8);
                break;
            case 22:
                paste(host);
                break;
            case 23:
                if (auto* group = anyOf<ElementGroup>())
                    group->place(Trf::translation({0, 0, 8}));
                break;
            case 24:
                BaseArray::create(&doc, {host->getId()}, Trf::translation({0, 5, 8}), 2);
                break;
            case 25:
                doc.getElementAs<Level>(upper)->setElevation_(7 + any(5));
        }
    }
    // Uses a cutting of its own, so the clipboard plays no part. The shift may be zero, which puts
    // the copy exactly over the original.
    void paste(const Element* element) {
        ElementCutting cutting(&doc, {element->getId()});
        KrnCuttingEnvironment environment(&doc, nullptr, &cutting);
        const Trf shift = Trf::translation({0, 3.0 * any(5), 0});
        EXPECT_EQ(
            environment.doInitialPasteWithTrf(&doc, nullptr, nullptr, ClipboardType::Elements, false, nullptr,
                                              PreservationFlags(), shift, Trf(), ElementId(), {}, nullptr, nullptr),
            Err_Success);
        doc.deleteElementsAndChildren(cutting.pastedTotalParentSet());
    }

    // Writes each element as text under its id. Comparing two of these maps finds any difference
    // in content as well as elements that were added, lost or given another id.
    static Texts describe(const ADocument& document) {
        Texts texts;
        for (ElementId id : document.getAllElementIds())
            texts[id] = ObjectWriter().write(*document.getElement(id));
        return texts;
    }
    // The volume of each element and the centre of its box.
    using Measures = std::map<ElementId, std::pair<double, XYZ>>;
    static Measures measure(const ADocument& document) {
        Measures measures;
        for (ElementId id : document.getAllElementIds()) {
            const Element* element = document.getElement(id);
            measures[id] = {volumeOf(element), getBox(element).getCenter()};
        }
        return measures;
    }
    // Marks everything as touched, so that nothing can be taken over from the earlier result, and
    // compares within a tolerance. An expected element that has disappeared makes `at` throw,
    // which also fails the test.
    static void expectRegenerated(ADocument* document, const Measures& expected) {
        changeIn(
            document, [&] { markAllAtomsTouched(document); }, true);
        const Measures anew = measure(*document);
        for (const auto& [id, measures] : expected) {
            EXPECT_NEAR(anew.at(id).first, measures.first, 1e-6) << id.getInt();
            EXPECT_TRUE(vecAlmostEqual(anew.at(id).second, measures.second, 1e-6)) << id.getInt();
        }
    }
    void copyPartTo(ADocument* target) {
        kvo::Set<ElementId> ids;
        // Goes through all elements, including the levels and types from the setup, and takes
        // about one in three. What a chosen element needs may therefore be missing from the set.
        for (ElementId id : doc.getAllElementIds())
            if (any(3) == 0 && !doc.getElementAs<BaseArray>(id))  // arrays would recreate their copies there
                ids.insert(id);
        initStyleSettings(target, UnitSystem::Metric);
        kvo::Map<ElementId, ElementId> map;
        changeIn(
            target, [&] { XDocCopyFamElems::go(&doc, ids, ElementId(), &map, target, false, nullptr); }, true);
    }
};

TEST_P(RandomChangesTest, RandomChangesUndoAndRedoExactly) {
    DocTransactions& transactions = doc.getTransactions();
    // history[i] is the state after i changes, and `now` is the current one. Entries after `now`
    // are those that redo can still reach.
    std::vector<Texts> history{describe(doc)};
    size_t now = 0;
    for (int step = 0; step < kNumSteps; ++step) {
        SCOPED_TRACE("step " + std::to_string(step));
        // One step in eight is an undo and one in eight a redo. If there is nothing to undo or
        // redo, a change is drawn instead.
        if (const int way = any(8); way == 0 && now > 0) {
            ASSERT_TRUE(transactions.undo());
            --now;
        } else if (way == 1 && now + 1 < history.size()) {
            ASSERT_TRUE(transactions.redo());
            ++now;
        } else {
            const int numBefore = transactions.getNumUndoSteps();
            // A change may be refused, or succeed without altering anything. Neither adds an undo
            // step, so the history stays as it is and the check after the branches expects the old
            // state.
            if (change([&] { draw(); }, true) == Err_Success && transactions.getNumUndoSteps() != numBefore) {
                // A new change ends what could be redone. With five states and now = 2, the states
                // 3 and 4 are dropped and the new one becomes history[3].
                history.resize(++now);
                history.push_back(describe(doc));
                // Each change is undone and redone at once, so an error shows up at the step that
                // caused it and not many steps later.
                ASSERT_TRUE(transactions.undo());
                ASSERT_TRUE(describe(doc) == history[now - 1]);
                ASSERT_TRUE(transactions.redo());
            }
        }
        ASSERT_TRUE(describe(doc) == history[now]);
    }
    for (int i = 0; i < 3; ++i) {
        ADocument other;
        copyPartTo(&other);
        // The copy is measured before it is regenerated, as the argument is evaluated first.
        expectRegenerated(&other, measure(other));
        // Copying must only read from the source.
        EXPECT_TRUE(describe(doc) == history[now]);
    }
    const Owner<ADocument> opened = reopen();
    EXPECT_TRUE(describe(*opened) == history[now]);
    // Compares the reopened building after full regeneration with the one in memory, which was
    // only updated step by step. This finds changes that failed to update something that depends
    // on them.
    expectRegenerated(opened.get(), measure(doc));
}

// The end of the range is excluded, so the seeds are 1 to 8.
INSTANTIATE_TEST_SUITE_P(Seeds, RandomChangesTest, testing::Range(1u, 9u));

}  // namespace
