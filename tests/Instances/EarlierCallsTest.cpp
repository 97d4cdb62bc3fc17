// Calls see the effects of earlier ones in the same transaction, without each of them regenerating everything.
#include "EarlierCallsProject.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/RegenLog.h"

namespace {

// Checks that calls in one transaction work with the results of earlier calls, and that this costs
// few regeneration steps. Each test starts from a freshly drawn building. Tests of results compare
// look() or told() with what is expected, often taken from the same edits made in separate
// transactions; tests of cost count the steps that a RegenLog recorded while it was alive.
struct EarlierCallsTest : EarlierCallsProject, testing::Test {
    void SetUp() override { draw(); }
};

// The call that is rolled back was the first to bring the document up to date.
TEST_F(EarlierCallsTest, RollingBackACallKeepsTheEffectOfEarlierOnes) {
    // Also places a post on the line of the grid, so the grid move that follows concerns an
    // element that this call has only just added.
    const auto changeDesk = [&] {
        EXPECT_FALSE(Drawing::changeType(get(deskId), type("Small", "Chest")->getId()));
        placePost(at(50000, 1000));
    };
    const auto moveGrid = [&] { move(get(gridId), at(500, 0)); };
    change(doc, changeDesk);
    change(doc, moveGrid);
    // The reference is the result of the two edits in separate transactions. undo(2) then returns
    // to the drawn building for the variant with a rollback.
    const std::vector<std::string> expected = look();
    undo(2);
    change(doc, [&] {
        changeDesk();
        // Nothing commits this transaction, so leaving the lambda rolls it back, and the lamp must
        // be in its old place in the comparison.
        Transaction inner({}, &doc, "Rolled back");
        move(get(lampId), at(700, 0));
    });
    change(doc, moveGrid);
    EXPECT_EQ(look(), expected);
}

TEST_F(EarlierCallsTest, OnlyTheFirstOfSeveralTrialsHasToFollowEarlierCalls) {
    change(doc, [&] {
        move(get(gridId), at(500, 0));
        for (const bool isFirst : {true, false, false}) {
            Transaction trial({}, &doc, "Rolled back");
            // settle() tells whether there was anything to bring up to date. The first trial has
            // to follow the grid move; the later ones must find that done, although the first
            // trial was rolled back.
            EXPECT_EQ(EarlierCalls::settle(&doc), isFirst);
            move(get(lampId), at(700, 0));
        }
    });
}

// Rolling back also makes the document record the sign once more.
TEST_F(EarlierCallsTest, ASignThatLeavesItsWallAfterARollbackIsReported) {
    change(doc, [&] {
        // The sign starts at y 300, and the move by -700 below takes it to -400, off the face of
        // the wall.
        const ElementId signId = place("Sign", at(2000, 300, 1500), wall)->getId();
        {
            Transaction inner({}, &doc, "Rolled back");
            EarlierCalls::settle(&doc);
        }
        move(get(signId), at(0, -700));
    });
    EXPECT_EQ(told(), " [The element lies outside the face of its host.]");
}

TEST_F(EarlierCallsTest, MovesThatAreRefusedLeaveEverythingInPlace) {
    const kvo::Set<ElementId> deskAndWall{deskId, outerId}, withWindow{wall->getId()};
    // These are plain coordinates without the conversion from millimetres that at() does, so `far`
    // is 40000 internal units away.
    const XYZ x(1, 0, 0), far(40000, 0, 0);
    const struct {
        const char* name;
        std::function<Err()> call;
    } rows[] = {
        {"moved too far", [&] { return transformElements(&doc, deskAndWall, Trf::translation(far)); }},
        {"turned too far", [&] { return rotateElements(&doc, deskAndWall, GLine(far, far + XYZ(0, 0, 1)), 2); }},
        {"mirrored too far", [&] { return mirrorElements(&doc, withWindow, Plane(x, far)); }},
    };
    const auto moveLamp = [&] { move(get(lampId), at(700, 0)); };
    change(doc, moveLamp);
    const std::vector<std::string> expected = look();
    for (const auto& [name, call] : rows) {
        SCOPED_TRACE(name);
        // Each round leaves exactly one transaction behind, as the first change before the loop
        // did, so a single undo returns to the drawn building every time.
        undo(1);
        change(doc, [&] {
            // True means an error here: the call must be refused, and moveLamp() in the same
            // transaction must still give the result that it gives alone.
            EXPECT_TRUE(call());
            moveLamp();
        });
        EXPECT_EQ(look(), expected);
    }
}

TEST_F(EarlierCallsTest, AWallIsCutOnceForAllChangesOfItsWindows) {
    RegenLog log(&doc);
    change(doc, [&] {
        for (const double x : {5000, 6500, 8000}) {
            Instance* window = place("Window", at(x, 500), wall);
            move(window, at(200, 0));
            set(window, INSTANCE_SILL_HEIGHT_PARAM, DoubleParameterValue(2));
        }
        kvo::Map<ElementId, ElementId> copies;
        EXPECT_FALSE(copyElementsInPlace(&doc, nullptr, {windowId}, &copies));
        // The copy lies exactly on the original, so it is moved from x 3000 to 1800 before the
        // original is deleted.
        move(get(copies[windowId]), at(-1200, 0));
        EXPECT_FALSE(doc.deleteElementAndChildren(windowId));
    });
    const auto& steps = log.getExecuted();
    // The wall may be finished only once, although windows were placed, moved, changed, copied and
    // deleted in it.
    EXPECT_EQ(std::count(steps.begin(), steps.end(), Atom(AtomType::Finish, wall->getId())), 1);
}

TEST_F(EarlierCallsTest, ChangesOfAWindowDoNotUpdateTheOthersInItsWall) {
    const ElementId large = type("Large", "Window")->getId();
    const VWall* longWall = nullptr;
    std::vector<ElementId> windows;
    const auto placeWindows = [&](int number) {
        // The place follows from the number of windows: 1000 for the first, 2500 for the second.
        // Ids must therefore be removed from the list together with their windows, so that the
        // next ones fill the free places.
        while (number-- > 0)
            windows.push_back(place("Window", at(1500 * windows.size() + 1000, 90000), longWall)->getId());
    };
    change(doc, [&] { longWall = doc.getElementAs<VWall>(addWall(at(0, 90000), at(40000, 90000))); });
    int numAsked[3];  // with more and more other windows
    for (int& number : numAsked) {
        change(doc, [&] { placeWindows(10); });
        // Created after the ten windows are placed, so it counts only the steps for the edits that
        // follow.
        const RegenLog log(&doc);
        change(doc, [&] {
            placeWindows(1);
            EXPECT_FALSE(Drawing::changeType(get(windows.back()), large));
            for (int i = 0; i < 3; ++i, windows.pop_back())
                EXPECT_FALSE(doc.deleteElementAndChildren(windows.back()));
        });
        number = log.getNumAsked();
    }
    constexpr int kStepsOfWindow = 10;  // at least
    // A round adds 10 + 1 windows and deletes 3, so the wall holds 8 more each time: 11, 19 and 27
    // at most. If the others were updated too, 8 windows of at least 10 steps would add 80 or
    // more.
    EXPECT_LT(numAsked[2] - numAsked[1], (10 - 2) * kStepsOfWindow);
}

TEST_F(EarlierCallsTest, WallsThatWaitForTheirHolesDoNotDelayFurtherCalls) {
    std::vector<const Instance*> windows;
    change(doc, [&] {
        // Ten separate walls, from y 90000 to 117000, with one window each.
        for (int y = 90000; y < 120000; y += 3000)
            windows.push_back(place("Window", at(2000, y), get(addWall(at(0, y), at(5000, y)))));
    });
    std::vector<int> numAsked;
    change(doc, [&] {
        for (const Instance* window : windows) {
            const RegenLog log(&doc);
            move(window, at(500, 0));
            numAsked.push_back(log.getNumAsked());
        }
    });
    // The tenth move may ask for no more steps than the third. If walls moved through earlier were
    // visited again, the number would grow with each call.
    EXPECT_EQ(numAsked.back(), numAsked[2]);
}

TEST_F(EarlierCallsTest, IndependentChangesAreRegeneratedTogether) {
    RegenLog log(&doc);
    change(doc, [&] {
        move(wall, at(0, -900));
        for (int i = 0; i < 5; ++i)
            move(place("Desk", at(2000 * i, -9000)), at(0, -1000));
        upper->setElevation_(3500 * kMm);
        ground->setElevation_(300 * kMm);
    });
    const auto& steps = log.getExecuted();
    // Ten calls for desks lie between the move of the wall and the changes of its levels, and they
    // must not cause further updates of it.
    EXPECT_LE(std::count(steps.begin(), steps.end(), Atom(AtomType::Finish, wall->getId())), 2);
}

TEST_F(EarlierCallsTest, WallsOfAStoreyGetNewHeightsTogether) {
    const XYZ corners[] = {at(0, 30000), at(5000, 30000), at(5000, 35000), at(0, 35000)};
    std::vector<VWall*> walls;
    change(doc, [&] {
        for (int i = 0; i < 4; ++i)
            walls.push_back(makeNewWall(WallClass::Basic, &doc, GLine(corners[i], corners[(i + 1) % 4]),
                                        wall->getTypeId(), ground->getId(), 3000 * kMm));
        autoJoin(&doc, true, {});
    });
    RegenLog log(&doc);
    change(doc, [&] {
        upper->setElevation_(3500 * kMm);
        for (VWall* each : walls)
            EXPECT_FALSE(each->setHeight(3500 * kMm));
    });
    // The upper level and four heights change in five calls, yet the first wall is finished once.
    EXPECT_EQ(std::ranges::count(log.getExecuted(), Atom(AtomType::Finish, walls[0]->getId())), 1);
}

}  // namespace
