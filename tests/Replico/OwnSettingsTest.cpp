// Copies in a row follow the first member, except for what was set on them alone.
#include "Gathra/ElementGroup.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "Wallix/ProfileRoof.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/ColumnFamily.h"
#include "tests/support/OldDocument.h"
#include "tests/support/Phases.h"

namespace {

// Four desks, 2 wide.
struct OwnSettingsTest : FurnishedProject {
    // An id, not a pointer, because the helpers also look the row up in a document opened from a
    // file.
    ElementId row;

    OwnSettingsTest() {
        const FamilyInstance* desk = place(addStretchedFamily("Desk", OST_Furniture), {0, 0, 0});
        change([&] { row = BaseArray::create(&doc, {desk->getId()}, Trf::translation({0, 5, 0}), 4)->getId(); });
    }
    // The index counts the members that the row has at the moment, so it shifts when a desk before
    // it is deleted.
    FamilyInstance* getDesk(const ADocument& in, int i) const {
        return const_cast<FamilyInstance*>(
            in.getElementAs<FamilyInstance>(in.getElementAs<BaseArray>(row)->getMember(i)[0]));
    }
    void setWidth(ADocument* in, int i, double width) const {
        const DoubleParameterValue value(width);
        EXPECT_EQ(World::changeIn(in, [&] { getDesk(*in, i)->setParameterValue(FURNITURE_WIDTH, &value); }),
                  Err_Success);
    }
    // Measures the shapes and not the parameter, so a copy whose geometry was not regenerated
    // would show its old width.
    std::string getWidths(const ADocument& in) const {
        std::string widths;
        for (int i = 0; i < in.getElementAs<BaseArray>(row)->getCount(); ++i) {
            Outline box;
            EXPECT_TRUE(getDesk(in, i)->getBBox(&box));
            widths += (i ? " " : "") + std::to_string(std::lround(box.getMax().x - box.getMin().x));
        }
        return widths;
    }
};

TEST_F(OwnSettingsTest, ACopyKeepsItsWidthUntilItAgreesWithTheFirst) {
    // Each step starts from the result of the one before. Desk 1 gets 3 and keeps it while the
    // first one becomes 4, and desk 2 gets 5. When the first becomes 3 as well, desk 1 agrees with
    // it and loses its own setting, so the last step takes it along to 6, while desk 2 stays at 5.
    const struct {
        int desk;
        double width;
        const char* widths;
    } steps[] = {{1, 3, "2 3 2 2"}, {0, 4, "4 3 4 4"}, {2, 5, "4 3 5 4"}, {0, 3, "3 3 5 3"}, {0, 6, "6 6 5 6"}};
    for (const auto& [desk, width, widths] : steps) {
        setWidth(&doc, desk, width);
        EXPECT_EQ(getWidths(doc), widths);
    }
    // Takes back the widths 6, 3 and 5, which leaves 4 3 4 4. Desk 1 has its own width again and
    // desk 2 no longer does, so the first one now takes along 2 and 3 but not 1.
    EXPECT_TRUE(doc.getTransactions().undo() && doc.getTransactions().undo() && doc.getTransactions().undo());
    setWidth(&doc, 0, 6);
    EXPECT_EQ(getWidths(doc), "6 3 6 6");
}

TEST_F(OwnSettingsTest, TheNextDeskKeepsTheWidthsOfTheOthers) {
    setWidth(&doc, 1, 3);
    // The desk with the width of 3 is now the first. The others are 2 wide and thus differ from
    // it, so they keep 2 when it becomes 4.
    change([&] { doc.deleteElementAndChildren(getDesk(doc, 0)->getId()); });
    setWidth(&doc, 0, 4);
    EXPECT_EQ(getWidths(doc), "4 2 2");
}

TEST_F(OwnSettingsTest, ADeskKeepsAWidthThatItGetsWhenAnotherIsDeleted) {
    const DoubleParameterValue width(3);
    // The row closes up within the transaction: after the deletion, index 1 means the desk that
    // was 2. It gets its width before the transaction ends, and must still keep it.
    change([&] {
        doc.deleteElementAndChildren(getDesk(doc, 1)->getId());
        getDesk(doc, 1)->setParameterValue(FURNITURE_WIDTH, &width);
    });
    setWidth(&doc, 0, 4);
    EXPECT_EQ(getWidths(doc), "4 3 4");
}

TEST_F(OwnSettingsTest, ACopyKeepsItsHeightInEachGroup) {
    ElementGroup *group = nullptr, *other = nullptr;
    change([&] {
        Arr<ElementId> all{row};
        for (const int i : {0, 1, 2, 3})
            all.push_back(getDesk(doc, i)->getId());
        group = ElementGroup::create(&doc, all, "Desks");
        other = group->place(Trf::translation({50, 0, 0}));
    });
    // The height is set within a modification of the group, and has to reach the other group too.
    const auto setHeight = [&](int desk, double height) {
        change([&] {
            const DoubleParameterValue value(height);
            group->beginModification();
            EXPECT_EQ(getDesk(doc, desk)->setParameterValue(INSTANCE_FREE_HOST_OFFSET_PARAM, &value), Err_Success);
            EXPECT_EQ(group->finishModification(), Err_Success);
        });
    };
    setHeight(2, 3);
    setHeight(0, 1);
    for (const int i : {0, 1, 2, 3}) {
        const ElementId desk = getDesk(doc, i)->getId();
        // Both groups number their members alike, so the index of a desk in the first finds its
        // counterpart in the second. Desk 2 got 3 of its own, and the others follow the first one
        // to 1.
        for (const ElementGroup* each : {group, other})
            EXPECT_DOUBLE_EQ(doc.getElementAs<FamilyInstance>(each->getGroupHelper()->getMemberIdFromIndex(
                                                                  group->getGroupHelper()->getMemberIndex(desk)))
                                 ->getTrf()
                                 .getOrigin()
                                 .z,
                             i == 2 ? 3 : 1)
                << i;
    }
}

TEST_F(OwnSettingsTest, ADeskStaysBesideACopyOfAColumnThatReachesAHigherLevel) {
    const FamilySymbol* post = ColumnFamily().load(&doc);
    const FamilyInstance* desk = place(getDesk(doc, 0)->getMasterFamilySymbol(), {20, 2, 0});
    const FamilyInstance* column = nullptr;
    BaseArray* both = nullptr;
    const Level *upper = nullptr, *higher = nullptr;
    change([&] {
        upper = addLevel(10);
        higher = addLevel(20);
        column = ColumnFamily::place(this, post, {20, 0, 0}, static_cast<const Level*>(floor), upper);
        both = BaseArray::create(&doc, {column->getId(), desk->getId()}, Trf::translation({5, 0, 0}), 3);
    });
    // Reference 1 is the upper end, so this copy now ends at 20 and the other still at 10.
    change([&] { doc.getElementAs<FamilyInstance>(both->getMember(1)[0])->setRefId(1, higher->getId()); });
    // Changes the first column, which updates the copies. The desk was not moved, so its copies
    // are expected at 25 and 30, not 26 and 31.
    change([&] { transformElements(&doc, {column->getId()}, Trf::translation({1, 0, 0})); });
    for (const int i : {1, 2}) {
        Outline box;
        EXPECT_TRUE(doc.getElement(both->getMember(i)[0])->getBBox(&box));
        EXPECT_DOUBLE_EQ(box.getMax().z, i == 1 ? 20 : 10);
        expectAt(doc.getElementAs<FamilyInstance>(both->getMember(i)[1]), {20.0 + 5 * i, 2, 0});
    }
    EXPECT_EQ(change([&] {
                  doc.getElementAs<FamilyInstance>(column->getId())->setRefIds({upper->getId(), higher->getId()});
              }),
              Err_Success)
        << "the higher column has the same levels now";
}

TEST_F(OwnSettingsTest, ADeskKeepsItsDesignOption) {
    ElementId option;
    change([&] {
        option = draw(new DesignOptionSet(&doc, "Desks"))->addOption("Wide desk")->getId();
        getDesk(doc, 1)->setDesignOptionId(option);
    });
    setWidth(&doc, 0, 4);
    for (int i = 0; i < 4; ++i)
        EXPECT_EQ(getDesk(doc, i)->getDesignOptionId(), i == 1 ? option : ElementId()) << i;
    change([&] { getDesk(doc, 0)->setDesignOptionId(option); });
    change([&] { getDesk(doc, 0)->setDesignOptionId(ElementId()); });  // it agreed with the first one, and follows it
    change([&] { getDesk(doc, 2)->setDesignOptionId(option); });
    // Deleting the option deletes desk 2 with it. Three widths are left, which also shows that
    // desk 1 had lost the option.
    change([&] { doc.deleteElementAndChildren(option); });
    EXPECT_EQ(getWidths(doc), "4 4 4");
}

// The row only places them.
TEST_F(OwnSettingsTest, GroupsKeepTheirMembersAndDesignOption) {
    const FamilySymbol* bench = addStretchedFamily("Bench", OST_Furniture);
    const ElementId benches[] = {place(bench, {10, 0, 0})->getId(), place(bench, {10, 2, 0})->getId()};
    ElementId groups[3], option;
    change([&] {
        groups[0] = ElementGroup::create(&doc, {benches[0], benches[1]}, "Benches")->getId();
        const BaseArray* array = BaseArray::create(&doc, {groups[0]}, Trf::translation({5, 0, 0}), 3);
        for (const int i : {1, 2})
            groups[i] = array->getMember(i)[0];
        option = draw(new DesignOptionSet(&doc, "Benches"))->addOption("Bench")->getId();
    });
    // Copies of the group share its member indices, so a bench is found through its index in the
    // first group. That works for as long as the first group still has it.
    const auto getBench = [&](int group, int member) {
        const GroupHelper &first = *doc.getElement(groups[0])->getGroupHelper(),
                          &own = *doc.getElement(groups[group])->getGroupHelper();
        return doc.getElementAs<FamilyInstance>(own.getMemberIdFromIndex(first.getMemberIndex(benches[member])));
    };
    // The middle group loses a bench and the last one gets an option. The move of the first group
    // then updates both, and must undo neither.
    change([&] {
        doc.deleteElementAndChildren(getBench(1, 1)->getId());
        doc.getElement(groups[2])->setDesignOptionId(option);
    });
    change([&] { transformElements(&doc, {groups[0]}, Trf::translation({0, 1, 0})); });
    ElementId added;
    change([&] {
        auto* last = doc.getElementAs<ElementGroup>(groups[2]);
        last->beginModification();
        added = Drawing::place(bench, {20, 5, 0})->getId();
        EXPECT_TRUE(last->addMember(added));
        EXPECT_EQ(last->finishModification(), Err_Success);
    });
    for (const int i : {0, 1, 2}) {
        expectAt(getBench(i, 0), {10.0 + 5 * i, 1, 0});
        const auto* group = doc.getElementAs<ElementGroup>(groups[i]);
        // The bench added to the last group comes to the others too, so two have 2 + 1 = 3
        // members. The middle one has 2 - 1 + 1 = 2, because the lost bench doesn't come back.
        EXPECT_EQ(group->getMembers().size(), i == 1 ? 2u : 3u);
        for (const auto& [index, id] : group->getMembers())
            EXPECT_EQ(doc.getElement(id)->getDesignOptionId(), i == 2 ? option : ElementId()) << i;
    }
    // What only the first one has lost stays in the others, also when it gets a floor with its sketch.
    const ElementId kept = getBench(2, 1)->getId();
    // The id in kept had to be looked up before this, because getBench asks the first group for
    // the index.
    change([&] { doc.deleteElementAndChildren(benches[1]); });
    change([&] {
        auto* first = doc.getElementAs<ElementGroup>(groups[0]);
        first->beginModification();
        EXPECT_TRUE(first->addMember(addSlab({10, 5, 0}, {14, 8, 0}, addLayers(0.3), floor)->getId()));
        EXPECT_EQ(first->finishModification(), Err_Success);
    });
    EXPECT_TRUE(doc.getElement(kept));
}

TEST_F(OwnSettingsTest, AWindowLostInOneCopyDoesNotReturnWithTheWall) {
    const FamilySymbol* type = addInsertFamily("Window", OST_Windows, {-0.5, 0, 0}, {0.5, 0, 1});
    VWall* wall = nullptr;
    change([&] { wall = addWall({0, 50, 0}, {10, 50, 0}, addLayers(0.3)); });
    const ElementId windows[] = {placeIn(type, {3, 50, 1}, wall)->getId(), placeIn(type, {6, 50, 1}, wall)->getId()};
    const BaseArray* array = nullptr;
    ElementGroup* group = nullptr;
    change([&] {
        group = ElementGroup::create(&doc, {windows[0], windows[1]}, "Windows");
        // Both rows have a spacing of 10 in y, so that the copies of the windows lie in the copied
        // walls at y = 60 and 70.
        BaseArray::create(&doc, {wall->getId()}, Trf::translation({0, 10, 0}), 3);
        array = BaseArray::create(&doc, {group->getId()}, Trf::translation({0, 10, 0}), 3);
    });
    const auto getWindow = [&](int i, int window) {
        return doc.getElement(array->getMember(i)[0])
            ->getGroupHelper()
            ->getMemberIdFromIndex(group->getGroupHelper()->getMemberIndex(windows[window]));
    };
    change([&] { doc.deleteElementAndChildren(getWindow(1, 1)); });
    // Takes the windows along, the first from x = 3 to 4. The next change moves that one back to
    // 3.
    change([&] { transformElements(&doc, {wall->getId()}, Trf::translation({1, 0, 0})); });
    change([&] {
        group->beginModification();
        transformElements(&doc, {windows[0]}, Trf::translation({-1, 0, 0}));
        EXPECT_EQ(group->finishModification(), Err_Success);
    });
    for (const int i : {0, 1, 2}) {
        expectAt(doc.getElementAs<FamilyInstance>(getWindow(i, 0)), {3, 50.0 + 10 * i, 1});
        EXPECT_EQ(getWindow(i, 1).isValid(), i != 1) << i;
    }
}

TEST_F(OwnSettingsTest, AWindowWithItsOwnSillRisesWithItsWall) {
    const FamilySymbol* type = addInsertFamily("Window", OST_Windows, {-0.5, 0, 0}, {0.5, 0, 1});
    VWall* wall = nullptr;
    BaseArray* walls = nullptr;
    change([&] { wall = addWall({0, 50, 0}, {10, 50, 0}, addLayers(0.3)); });
    placeIn(type, {3, 50, 1}, wall);
    change([&] { walls = BaseArray::create(&doc, {wall->getId()}, Trf::translation({20, 0, 0}), 3); });
    // The window was not named when the row was made and came along with its wall, so it is
    // searched for among the elements of a member.
    const auto getWindow = [&](int i) {
        for (const ElementId id : walls->getMember(i))
            if (auto* window = doc.getElementAs<FamilyInstance>(id))
                return window;
        return static_cast<FamilyInstance*>(nullptr);
    };
    const DoubleParameterValue sill(1.5);
    // The sill of this copy is now 1.5, while the others have 1. Raising the wall by 1 gives 1 + 1
    // = 2 for them and 1.5 + 1 = 2.5 for this one.
    change([&] { EXPECT_EQ(getWindow(1)->setParameterValue(INSTANCE_SILL_HEIGHT_PARAM, &sill), Err_Success); });
    change([&] { wall->setHeightAboveLevel(1); });
    for (const int i : {0, 1, 2})
        expectAt(getWindow(i), {3.0 + 20 * i, 50, i == 1 ? 2.5 : 2});
}

TEST_F(OwnSettingsTest, AWindowStaysInPlaceInACopiedWallThatWasRaised) {
    const FamilySymbol* type = addInsertFamily("Window", OST_Windows, {-0.5, 0, 0}, {0.5, 0, 1});
    VWall* wall = nullptr;
    BaseArray* walls = nullptr;
    change([&] { wall = addWall({0, 50, 0}, {10, 50, 0}, addLayers(0.3)); });
    FamilyInstance* window = placeIn(type, {3, 50, 1}, wall);
    change([&] { walls = BaseArray::create(&doc, {wall->getId()}, Trf::translation({20, 0, 0}), 2); });
    // m_twins leads from the id of an element of the first member to that of its copy, here also
    // for the window that came with the wall.
    const auto getCopy = [&]<class T>(const T* first) {
        return doc.getElementAs<T>(walls->getCopies()[0].m_twins.at(first->getId()));
    };
    // The window rises with the copied wall from 1 to 2. The new height of the first wall then
    // updates the copy, and the window must stay at 2.
    change([&] { getCopy(wall)->setHeightAboveLevel(1); });
    change([&] { wall->setHeight(4); });
    expectAt(getCopy(window), {23, 50, 2});
    const DoubleParameterValue sill(1.5);
    // The sill comes from the first window and the base from the copied wall: 1.5 + 1 = 2.5.
    change([&] { EXPECT_EQ(window->setParameterValue(INSTANCE_SILL_HEIGHT_PARAM, &sill), Err_Success); });
    expectAt(getCopy(window), {23, 50, 2.5});
}

TEST_F(OwnSettingsTest, AWindowStaysInPlaceWhenItWasMovedToARaisedWall) {
    const FamilySymbol* type = addInsertFamily("Window", OST_Windows, {-0.5, 0, 0}, {0.5, 0, 1});
    VWall *wall = nullptr, *other = nullptr;
    BaseArray* walls = nullptr;
    change([&] {
        wall = addWall({0, 50, 0}, {10, 50, 0}, addLayers(0.3));
        other = addWall({0, 60, 0}, {10, 60, 0}, wall->getTypeId());
    });
    const ElementId window = placeIn(type, {3, 50, 1}, wall)->getId();
    change([&] { walls = BaseArray::create(&doc, {wall->getId(), other->getId()}, Trf::translation({20, 0, 0}), 2); });
    const kvo::Map<ElementId, ElementId> twins = walls->getCopies()[0].m_twins;
    change([&] { doc.getElementAs<VWall>(twins.at(other->getId()))->setHeightAboveLevel(0.5); });
    // Moves the copied window from the copy of the wall at y = 50 to that of the wall at y = 60,
    // which stands 0.5 higher. The first window stays where it is, so this host belongs to the
    // copy alone.
    change([&] { doc.getElementAs<FamilyInstance>(twins.at(window))->changeHost(twins.at(other->getId()), 3); });
    // Updates the copies. The window must not go back to y = 50, and its height of 1 must not
    // change by the 0.5.
    change([&] { wall->setHeight(4); });
    expectAt(doc.getElementAs<FamilyInstance>(twins.at(window)), {23, 60, 1});
}

TEST_F(OwnSettingsTest, ACopiedSinkForgetsADeletedWorktop) {
    const FamilySymbol *board = addFamily("Board", OST_Casework,
                                          [&](Family*) {
                                              addBlock({0, 0, 0}, {3, 1, 0.1});
                                          }),
                       *sink = addFamily("Sink", OST_PlumbingFixtures, [&](Family*family) {
                           family->setCanCutWithUnattachedVoids(true);
                           addBlock({0, 0, 0}, {1, 1, 1}, true);
                       });
    const ElementId boards[] = {place(board, {0, 50, 0})->getId(), place(board, {0, 50.5, 0})->getId()};
    const ElementId basin = place(sink, {0, 50, 0})->getId();
    BaseArray* kitchens = nullptr;
    change([&] { kitchens = BaseArray::create(&doc, {basin, boards[0], boards[1]}, Trf::translation({5, 0, 0}), 2); });
    const kvo::Map<ElementId, ElementId> twins = kitchens->getCopies()[0].m_twins;
    const auto* copy = doc.getElementAs<FamilyInstance>(twins.at(basin));
    change([&] {
        for (const ElementId id : boards)
            doc.getElementAs<FamilyInstance>(copy->getId())->addExplicitHostId(twins.at(id));
    });
    // The copy of the board goes with it, so the list of the copied sink has to drop that id and
    // keep the other.
    change([&] { doc.deleteElementAndChildren(boards[0]); });
    EXPECT_EQ(copy->getExplicitHostIds(), Arr<ElementId>{twins.at(boards[1])});
}

TEST_F(OwnSettingsTest, APitchedRoofStaysLevelWithTheFirstOne) {
    const Element* roof = nullptr;
    const BaseArray* roofs = nullptr;
    Level* upper = nullptr;
    change([&] {
        upper = addLevel(10);
        auto* profile = draw(new Sketch(&doc, addSketchPlane(addPlane(1, 50))->getId()));
        profile->addCurve(Owner<GCurve>(new GLine({0, 50, 3}, {8, 50, 6})));
        roof = ProfileRoof::create(&doc, addLayers(0.3), profile, 0, 9);
        roofs = BaseArray::create(&doc, {roof->getId()}, Trf::translation({20, 0, 0}), 2);
    });
    const ElementId copy = roofs->getMember(1)[0];
    // The copy gets a level of its own. The two levels are then moved by different amounts, which
    // would part the roofs if each followed its level.
    change([&] { doc.getElement(copy)->setAssocLevelIdIfSupported(upper->getId()); });
    change([&] { floor->setElevation_(1); });
    change([&] { upper->setElevation_(12); });
    Outline box, ofCopy;
    EXPECT_TRUE(roof->getBBox(&box) && doc.getElement(copy)->getBBox(&ofCopy));
    EXPECT_NEAR(box.getMin().z, ofCopy.getMin().z, 1e-9);
}

TEST_F(OwnSettingsTest, ASingleDeskOfACopyKeepsItsLevel) {
    const FamilyInstance* desk = place(getDesk(doc, 0)->getMasterFamilySymbol(), {20, 0, 0});
    const FamilyInstance* next = place(getDesk(doc, 0)->getMasterFamilySymbol(), {20, 2, 0});
    BaseArray* both = nullptr;
    change([&] { both = BaseArray::create(&doc, {desk->getId(), next->getId()}, Trf::translation({5, 0, 0}), 3); });
    // Copy 1 gets the upper level for its first desk and copy 2 for its second, so each copy has
    // one desk on its own level beside one that follows.
    change([&] {
        const ElementIdParameterValue upper(addLevel(10)->getId());
        for (const int i : {1, 2})
            EXPECT_EQ(doc.getElement(both->getMember(i)[i - 1])->setParameterValue(FAMILY_LEVEL_PARAM, &upper),
                      Err_Success);
    });
    // Moves just the first desk by 1. Its copy in copy 1 is expected at 26, 0, 10, and the second
    // desk of copy 2 at 30, 2, 10.
    change([&] { transformElements(&doc, {desk->getId()}, Trf::translation({1, 0, 0})); });
    for (const int i : {1, 2})
        for (const int each : {0, 1})
            expectAt(doc.getElementAs<FamilyInstance>(both->getMember(i)[each]),
                     {20.0 + 5 * i + (each == 0), 2.0 * each, each == i - 1 ? 10.0 : 0.0});
}

// Older files don't contain which settings a copy has of its own.
TEST_F(OwnSettingsTest, CopiesKeepTheirWidthInFilesFromAnyRelease) {
    setWidth(&doc, 1, 3);
    for (const bool isOld : {false, true}) {
        // The first round writes the current number and leaves the text alone; the second writes
        // an older number and empties the lists.
        OldDocument file(doc, isOld ? OldDocument::kLastNumber : DocumentFile::kDocumentNumber);
        FileDamage::rewrite(file.file.path, row, [&](std::string text) {
            // isOld is tested first, so a current file is not searched. The name with its quotes
            // and colon has 8 characters, so the value begins at at + 8 and reaches to what
            // findEnd returns; an empty list replaces it.
            for (size_t at = 0; isOld && (at = text.find("\"m_own\":", at)) != text.npos; ++at)
                text.replace(at + 8, FileDamage::findEnd(text, at + 8) - at - 8, "[]");
            return text;
        });
        ADocument* opened = file.open();
        ASSERT_TRUE(opened);
        // Without the list, desk 1 can still be told apart by its width, 3 against the 2 of the
        // first one.
        setWidth(opened, 0, 4);
        EXPECT_EQ(getWidths(*opened), "4 3 4 4") << isOld;
    }
}

// The change of the phase doesn't wait for the row.
TEST_F(OwnSettingsTest, ACopyIsDemolishedInTheTransactionThatChangesTheRow) {
    ElementId later;
    change([&] {
        const ElementId first = addPhase(&doc);
        later = addPhase(&doc);
        for (int i = 0; i < 4; ++i)
            getDesk(doc, i)->setPhaseCreated_(first);
    });
    change([&] {
        const DoubleParameterValue distance(6);
        EXPECT_EQ(doc.getElement(row)->setParameterValue(ARRAY_DISTANCE, &distance), Err_Success);
        getDesk(doc, 2)->setPhaseDemolished_(later);
    });
    // Desk 4 must exist as soon as setCount returns, since it is used before the transaction ends.
    change([&] {
        EXPECT_EQ(doc.getElementAs<BaseArray>(row)->setCount(6), Err_Success);
        getDesk(doc, 4)->setPhaseDemolished_(later);
    });
    // One more update from the first desk, after which 2 and 4 must still have their phase and the
    // others none.
    setWidth(&doc, 0, 4);
    for (int i = 0; i < 6; ++i)
        EXPECT_EQ(getDesk(doc, i)->getDemolishedPhaseId(), i == 2 || i == 4 ? later : ElementId()) << i;
}

}  // namespace
