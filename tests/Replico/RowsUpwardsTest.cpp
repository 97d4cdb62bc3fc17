// Arrays across storeys: each member uses the floor, ceiling and wall of its own storey.
#include "Gathra/ElementGroup.h"
#include "Kernova/Drawing.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "tests/Instances/FurnishedProject.h"

namespace {

// Three storeys at z = 0, 10 and 20, each with its own slab, ceiling and wall in the same places.
// A row that goes up by 10 therefore finds a matching host for each of its elements.
struct RowsUpwardsTest : FurnishedProject {
    struct Storey {
        Level* level;
        ElementId slab, ceiling, wall;
    };
    // The tests refer to a storey by its position in this list.
    std::vector<Storey> storeys;
    Arr<ElementId> first;  // a desk, a lamp and a window

    RowsUpwardsTest() {
        const FamilySymbol *desk = addFamily("Desk", OST_Furniture,
                                             [&](Family*) {
                                                 addBlock({0, 0, 0}, {2, 1, 1});
                                             }),
                           *lamp = addSocketFamily(),
                           *window = addInsertFamily("Window", OST_Windows, {-0.45, 0, 1}, {0.45, 0, 2});
        // The hosts are made in a transaction before the one that places the elements on them.
        change([&] {
            const ElementId layers = addLayers(0.3);
            for (const double z : {0, 10, 20}) {
                // The lowest level already exists in the project, so just the upper two are added.
                Level* level = z > 0 ? addLevel(z) : const_cast<Level*>(static_cast<const Level*>(floor));
                Ceiling* ceiling = Ceiling::create(
                    &doc, layers, addSketch(addSketchPlane(level), {{0, 0, z}, {50, 0, z}, {50, 30, z}, {0, 30, z}}));
                ceiling->setHeightAboveLevel(8);
                storeys.push_back(
                    {level, addSlab({0, 0, z}, {50, 30, z}, layers, level)->getId(), ceiling->getId(),
                     makeNewWall(WallClass::Basic, &doc, GLine({0, 0, z}, {50, 0, z}), layers, level->getId(), 7)
                         ->getId()});
            }
        });
        change([&] {
            // The order is fixed: expectIn compares the elements one by one with the slab, the
            // ceiling and the wall. All three have x = 5, so a single number tells how far a
            // member has moved along the storey.
            first = {Drawing::place(desk, {5, 5, 0}, doc.getElement(storeys[0].slab))->getId(),
                     Drawing::place(lamp, {5, 8, 8}, doc.getElement(storeys[0].ceiling))->getId(),
                     Drawing::place(window, {5, 0, 0}, doc.getElement(storeys[0].wall))->getId()};
        });
    }
    // Instances are carried in different ways. One on a work plane refers to that plane's element.
    // Otherwise a valid free host comes first, and the ordinary host is the last choice.
    static ElementId findCarrier(const FamilyInstance& instance) {
        if (instance.isWorkPlaneBasedInst())
            return instance.getWorkPlaneRefId();
        const ElementId ground = instance.getFreeFamilyHostId();
        return ground.isValid() ? ground : instance.getHostId();
    }
    // Checks both the host and the place, since an element could be in the right place and still
    // belong to another storey.
    void expectIn(const ADocument& in, const Arr<ElementId>& member, int storey, double x) const {
        const Storey& due = storeys[storey];
        // The height is read from the given document, so a level that has been raised or an undone
        // change needs no other expectation.
        const double z = in.getElementAs<Level>(due.level->getId())->getElevation();
        const std::pair<ElementId, XYZ> places[] = {
            {due.slab, {x, 5, z}}, {due.ceiling, {x, 8, z + 8}}, {due.wall, {x, 0, z}}};
        for (int i = 0; i < 3; ++i) {
            SCOPED_TRACE(i);
            const auto* instance = in.getElementAs<FamilyInstance>(member[i]);
            ASSERT_TRUE(instance);
            EXPECT_EQ(findCarrier(*instance), places[i].first);
            expectAt(instance, places[i].second);
        }
    }
    void moveFirst(const XYZ& way) {
        transformElements(&doc, kvo::Set<ElementId>(first.begin(), first.end()), Trf::translation(way));
    }
    // Has no transaction of its own, so it is called within a change, where it can be combined
    // with other steps.
    void setDistance(BaseArray* row, double distance) {
        const DoubleParameterValue value(distance);
        EXPECT_EQ(row->setParameterValue(ARRAY_DISTANCE, &value), Err_Success);
    }
};

TEST_F(RowsUpwardsTest, RowMembersUseTheHostsOfTheirStorey) {
    ElementId row;
    const auto getRow = [&](const ADocument& in) { return in.getElementAs<BaseArray>(row); };
    const auto expectRow = [&](const ADocument& in, std::vector<int> onStoreys, double x) {
        // A wrong count ends the check here, before a member that doesn't exist is asked for.
        ASSERT_EQ(getRow(in)->getCount(), int(onStoreys.size()));
        for (size_t i = 0; i < onStoreys.size(); ++i)
            expectIn(in, getRow(in)->getMember(int(i)), onStoreys[i], x);
    };
    change([&] { row = BaseArray::create(&doc, first, Trf::translation({0, 0, 10}), 3)->getId(); });
    changeAndBack(
        [&] {
            moveFirst({1, 0, 0});
        },
        [&](const ADocument& in, bool isChanged) {
            expectRow(in, {0, 1, 2}, isChanged ? 6 : 5);
        });
    // The storeys are no longer evenly spaced: 0, 11 and 20. When the first member moves next, the
    // second has to stay at 11 on its slab and at 19 on its ceiling, although the array's step
    // would give 10 and 18.
    change([&] { storeys[1].level->setElevation_(11); });
    change([&] { moveFirst({1, 0, 0}); });
    expectRow(doc, {0, 1, 2}, 7);
    changeAndBack(
        [&] {
            // With two members 20 apart, the second one skips the middle storey and has to change
            // to the hosts of the top one. Both steps are in one transaction, so one undo brings
            // all three members back.
            getRow(doc)->setCount(2);
            setDistance(getRow(doc), 20);
        },
        [&](const ADocument& in, bool isChanged) {
            expectRow(in, isChanged ? std::vector{0, 2} : std::vector{0, 1, 2}, 7);
        });
}

TEST_F(RowsUpwardsTest, ANewRowCanBeSpacedInTheSameTransaction) {
    BaseArray* row = nullptr;
    change([&] {
        const auto* desk = doc.getElementAs<FamilySymbol>(doc.getElement(first[0])->getTypeId());
        // This desk gets no host, so its copies can stand at heights where there is no slab.
        row = BaseArray::create(&doc, {Drawing::place(desk, {20, 10, 0})->getId()}, Trf::translation({0, 0, 2}), 3);
        // The new distance is set before the transaction that made the row ends. The desks must
        // end up at z = 0, 3 and 6 and not at 0, 2 and 4.
        setDistance(row, 3);
    });
    for (int i = 0; i < 3; ++i)
        expectAt(doc.getElementAs<FamilyInstance>(row->getMember(i)[0]), {20, 10, 3.0 * i});
}

TEST_F(RowsUpwardsTest, RowsCanBeRepeatedOnUpperStoreys) {
    BaseArray *row = nullptr, *raster = nullptr;
    change([&] {
        row = BaseArray::create(&doc, first, Trf::translation({4, 0, 0}), 2);
        // The upper storeys repeat both members of the row, which is 6 elements in a fixed order.
        Arr<ElementId> all = row->getMember(0);
        all.append(row->getMember(1));
        raster = BaseArray::create(&doc, all, Trf::translation({0, 0, 10}), 3);
    });
    change([&] { moveFirst({1, 0, 0}); });
    // The row grows after it has been repeated, so the third member has to appear on the upper
    // storeys as well, with hosts from there.
    change([&] { row->setCount(3); });
    for (const int storey : {0, 1, 2})
        for (const int i : {0, 1, 2}) {
            Arr<ElementId> member;
            // Each storey now has 9 elements, three for each member of the row. The lamp of the
            // last member is at 3 * 2 + 1 = 7, for example, and its x is 6 + 4 * 2 = 14.
            for (const int k : {0, 1, 2})
                member.push_back(raster->getMember(storey)[3 * i + k]);
            expectIn(doc, member, storey, 6 + 4 * i);
        }
}

// The rooms of a hotel. A component added to one of them gets the local host in all of them.
TEST_F(RowsUpwardsTest, RowsOfGroupsCanBeRepeatedOnUpperStoreys) {
    ElementGroup* room = nullptr;
    change([&] {
        room = ElementGroup::create(&doc, first, "Room");
        const BaseArray* row = BaseArray::create(&doc, {room->getId()}, Trf::translation({4, 0, 0}), 3);
        // Three rooms side by side on three storeys make 9 groups.
        BaseArray::create(&doc, {row->getMember(0)[0], row->getMember(1)[0], row->getMember(2)[0]},
                          Trf::translation({0, 0, 10}), 3);
    });
    const auto expectAll = [&](const char* when) {
        SCOPED_TRACE(when);
        int numGroups = 0;
        for (const ElementId id : doc.getElementTable().getIds(ElementGroup::s_GetARunTimeClass())) {
            Arr<ElementId> member;
            // An element has the same index in all copies of its group. The index in the first
            // room thus leads to the matching desk, lamp or window in this one.
            for (const ElementId original : first)
                member.push_back(doc.getElementAs<ElementGroup>(id)->getGroupHelper()->getMemberIdFromIndex(
                    room->getGroupHelper()->getMemberIndex(original)));
            // The groups are expected storey by storey, three on each. Number 5, for example, is
            // on storey 5 / 3 = 1 at x = 5 + 4 * 2 = 13.
            expectIn(doc, member, numGroups / 3, 5 + 4 * (numGroups % 3));
            ++numGroups;
        }
        EXPECT_EQ(numGroups, 9);
    };
    expectAll("made at once");
    change([&] {
        // Members are added between these two calls. The other rooms are then updated from the
        // changed one.
        room->beginModification();
        const auto* desk = doc.getElementAs<FamilyInstance>(first[0]);
        EXPECT_TRUE(room->addMember(
            Drawing::place(desk->getMasterFamilySymbol(), {5, 12, 0}, doc.getElement(storeys[0].slab))->getId()));
        room->finishModification();
    });
    // The three original members are looked up again, which shows that they have kept their hosts
    // and places through the update.
    expectAll("with another desk");
}

TEST_F(RowsUpwardsTest, RepeatingALampWithoutACeilingShowsAWarning) {
    change([&] { doc.deleteElementAndChildren(storeys[1].ceiling); });
    // Clears what the deletion may have shown, so that the count below is about the row alone.
    doc.getFailures()->clearShown();
    // The lamps are due at z = 8, 18 and 28. The middle storey is the one without a ceiling, hence
    // a single warning.
    change([&] { BaseArray::create(&doc, {first[1]}, Trf::translation({0, 0, 10}), 3); });
    ASSERT_EQ(doc.getFailures()->getShown().size(), 1);
    EXPECT_TRUE(doc.getFailures()->getShown()[0].text.contains("outside the face"));
}

// There are two ceilings and two slabs side by side at the same height.
TEST_F(RowsUpwardsTest, ARowContinuesFromOneSlabToTheNext) {
    const BaseArray* row = nullptr;
    change([&] {
        const ElementId layers = doc.getElement(storeys[0].slab)->getTypeId();
        Level* level = storeys[0].level;
        Ceiling* ceiling = Ceiling::create(
            &doc, layers, addSketch(addSketchPlane(level), {{50, 0, 0}, {90, 0, 0}, {90, 30, 0}, {50, 30, 0}}));
        ceiling->setHeightAboveLevel(8);
        // This becomes entry 3 of the list. It has the same level as entry 0, so the height can't
        // tell them apart, just the place along x.
        storeys.push_back(
            {level, addSlab({50, 0, 0}, {90, 30, 0}, layers, level)->getId(), ceiling->getId(),
             makeNewWall(WallClass::Basic, &doc, GLine({50, 0, 0}, {90, 0, 0}), layers, level->getId(), 7)->getId()});
    });
    // The members are at x = 5, 35 and 65. The second is still within the first slab, which ends
    // at 50, and the third is on the new one.
    change([&] { row = BaseArray::create(&doc, first, Trf::translation({30, 0, 0}), 3); });
    expectIn(doc, row->getMember(1), 0, 35);
    expectIn(doc, row->getMember(2), 3, 65);
}

}  // namespace
