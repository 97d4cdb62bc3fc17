// Moving, mirroring, dragging and locking elements.
#include "Formex/Plane.h"
#include "Ostrel/Trf.h"
#include "Ostrel/XYZ.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/UserMoves.h"
#include "tests/TovelDB/StandIns.h"

#include <gtest/gtest.h>

namespace {

// A lamp with a position, which responds as the test specifies.
class Lamp : public StandIn {
    A_CLASS(Lamp)
public:
    Lamp() : Lamp(nullptr) {}
    explicit Lamp(ADocument* doc) : StandIn(doc) {}
    Err move(const double* vector, Arr<Atom>* atoms) override {
        if (!atoms)
            place = place + XYZ(vector[0], vector[1], vector[2]);
        return Err_Success;
    }
    Err movePick(const double* vector, const Pick&, Arr<Atom>* atoms) override { return move(vector, atoms); }
    MoveHelper* getMoveHelper() override { return &helper; }
    const MoveHelper* getMoveHelper() const override { return &helper; }

    struct Helper : MoveHelper {
        using MoveHelper::MoveHelper;
        bool canMirror() const override { return mirrors; }
        bool isPickFixed(const Pick&) const override { return isFixed; }
        void preMoveUpdate(ADocument*, const Arr<Pick*>& picks, const kvo::Set<ElementId>*, const Pick&) override {
            told += "before " + std::to_string(picks.size()) + " ";
        }
        Err updateAfterMove(ADocument*, const void*, ElementId, bool*) override {
            told += "after ";
            return Err_Success;
        }
        Err getElementMoveDir(const Pick*, double* direction, bool*) const override {
            std::copy_n(rail.data(), 3, direction);
            return hasRail ? Err_Success : Err_NotApplicable;
        }
        bool getMoveConstraintGeometry(const Pick*, Owner<AObject>* allowed, double* centre,
                                       bool* isSet) const override {
            if (!table)
                return false;
            *allowed = Owner<AObject>(new Plane(*table));
            std::copy_n(static_cast<Lamp*>(getElement())->place.data(), 3, centre);
            return *isSet = true;
        }
        bool setLocked(bool lock) override {
            isFixed = lock;
            return hasOwnLock;
        }
        void notifyOnLock(ADocument*, Element*, bool lock, bool*) override { told += lock ? "locked " : "free "; }

        bool mirrors = true, isFixed = false, hasRail = false, hasOwnLock = false;
        XYZ rail;
        const Plane* table = nullptr;
        std::string told;
    };
    Helper helper{this};
    XYZ place;
};
A_CLASS_DEF(Lamp, StandIn, A_CREATE)
A_FIELDS(Lamp, 1)

struct MovingTest : StandInWorld, ::testing::Test {
    Transaction transaction{{}, &doc, "Move"};
    Lamp* addLamp() {
        auto* lamp = new Lamp(&doc);
        doc.addElement(lamp);
        return lamp;
    }
    Lamp *lamp = addLamp(), *other = addLamp();
    const kvo::Set<ElementId> both{lamp->getId(), other->getId()};
};

TEST_F(MovingTest, ElementsThatCannotMoveStayBehind) {
    other->helper.mirrors = false;
    EXPECT_EQ(transformElements(&doc, both, Trf::translation({1, 0, 0})), Err_Success);
    EXPECT_EQ(lamp->helper.told, "before 2 after ");
    EXPECT_EQ(mirrorElements(&doc, both, Plane({1, 0, 0}, {3, 0, 0})), Err_Success);
    EXPECT_EQ(other->place, XYZ(1, 0, 0));
    EXPECT_NE(lamp->place, XYZ(1, 0, 0));
    lamp->helper.isFixed = other->helper.isFixed = true;
    EXPECT_EQ(transformElements(&doc, both, Trf::translation({1, 0, 0})), Err_NotApplicable);
}

TEST_F(MovingTest, DeletedElementsAreIgnored) {
    doc.deleteElementAndChildren(other->getId());
    EXPECT_EQ(transformElements(&doc, both, Trf::translation({1, 0, 0})), Err_Success);
    EXPECT_EQ(lamp->place, XYZ(1, 0, 0));
}

TEST_F(MovingTest, DraggingFollowsTheAllowedDirection) {
    const Pick pick = lamp->getWholeElementPick();
    lamp->helper.hasRail = true;
    lamp->helper.rail = {0, 2, 0};
    EXPECT_EQ(dragPick(&doc, pick, {1, 3, 0}), Err_Success);
    EXPECT_TRUE(vecAlmostEqual(lamp->place, {0, 3, 0}));
    lamp->helper.hasRail = false;
    const Plane table({0, 0, 1}, {0, 0, 0});
    lamp->helper.table = &table;
    EXPECT_EQ(dragPick(&doc, pick, {1, 0, 5}), Err_Success);
    EXPECT_TRUE(vecAlmostEqual(lamp->place, {1, 3, 0}));
    lamp->helper.isFixed = true;
    EXPECT_EQ(dragPick(&doc, pick, {1, 0, 0}), Err_NotApplicable);
}

TEST_F(MovingTest, ElementsCanHandleTheirOwnLock) {
    other->helper.hasOwnLock = true;
    for (const ElementId id : both)
        EXPECT_EQ(lockElement(&doc, id, true), Err_Success);
    EXPECT_TRUE(lamp->isLocked());
    EXPECT_FALSE(other->isLocked());
    EXPECT_EQ(other->helper.told, "locked ");
    EXPECT_EQ(dragPick(&doc, other->getWholeElementPick(), {1, 0, 0}), Err_NotApplicable);
    EXPECT_EQ(lockElement(&doc, ElementId(999), true), Err_InvalidInput);
}

}  // namespace
