// Changes to boilers, pumps and pipes, and their effect on drawings and schedules.
#include "Annora/DBViewSchedule.h"
#include "Connectors/FamilyConnectorControl.h"
#include "Ductory/CurveIds.h"
#include "Gathra/ElementGroup.h"
#include "Inkwell/ViewPicture.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Project/PerformanceAdviser.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "tests/Connectors/PipedProject.h"
#include "tests/Loading/FamilyFile.h"

#include <algorithm>
#include <numbers>
#include <set>

namespace {

// The fixture adds to the piped project three stock connector ends, each 1 from the family's
// origin and facing outwards, and helpers that read back what a change caused. The tests place
// equipment, join pipes to it, alter one side, and then look at the connections, the failures
// shown, the adviser's texts or the shapes in a view.
struct EquipmentTest : PipedProject {
    const End left{{-1, 0, 0}, {-1, 0, 0}}, right{{1, 0, 0}, {1, 0, 0}}, back{{0, 1, 0}, {0, 1, 0}};

    // The position is the connector's index within its family, so the same physical side can have
    // another position after a type change.
    static double getRadius(const FamilyInstance* component, int position) {
        return findConnectorModifier<MEPConnectorDataModifier>(getConnector(component, position))->radius();
    }
    // One failure has to both name the element and contain the word "disconnected". Two separate
    // failures that each meet half of this don't count.
    bool isToldOf(const Element* disconnected) {
        const auto shown = doc.getFailures()->getShown();
        return std::any_of(shown.begin(), shown.end(), [&](const ShownFailure& failure) {
            return failure.elements.contains(disconnected->getId()) && failure.text.contains("disconnected");
        });
    }
    // The advice given about these two elements.
    std::string advise(const Element* one, const Element* other) {
        // The rules run on the whole document, so advice counts only if its elements are exactly
        // these two, in either order. An empty result means that no rule had anything to say about
        // the pair.
        std::string all;
        for (const ShownFailure& advice : PerformanceAdviser::getPerformanceAdviser()->executeRules(&doc))
            if (advice.elements == kvo::Set<ElementId>{one->getId(), other->getId()})
                all += advice.text.c_str();
        return all;
    }
    // An element can give several shapes, and the set reduces them to one id. An element without
    // shapes in the view is absent.
    static std::set<ElementId> getShown(const DBView* view) {
        const ViewPicture picture(view);
        std::set<ElementId> shown;
        for (const ViewPicture::Shape& shape : picture.getShapes())
            shown.insert(shape.elementId);
        return shown;
    }
};

// This type is added without a behaviour such as InRun. The point x = 4 lies inside the pipe,
// which runs from 0 to 9, and the placement has to return null and leave an explanation in the
// reason.
TEST_F(EquipmentTest, AValveCannotBePlacedInAPipe) {
    const FamilySymbol* type = addFitting("Valve", OST_PipeAccessory, ConnectorDomainType::Piping,
                                          {{{-0.5, 0, 0}, {-1, 0, 0}}, {{0.5, 0, 0}, {1, 0, 0}}});
    const MEPCurve* pipe = addPipe({0, 0, 0}, {9, 0, 0});
    change([&] {
        EXPECT_FALSE(Drawing::place(type, {4, 0, 0}, pipe));
        EXPECT_TRUE(reason.contains("connect both")) << reason;
    });
}

// The other manufacturer's family has the same connectors in a different order, and may not have been used yet.
TEST_F(EquipmentTest, ReplacingAValveKeepsPipesOnTheirSide) {
    const auto add = [&](const char* name, const std::vector<End>& ends) {
        return addFitting(name, OST_PipeAccessory, ConnectorDomainType::Piping, ends, MEPBehaviorBits::InRun);
    };
    // Connector 0 is on the left in the first family and on the right in the second. Matching
    // connectors by index would swap the pipes.
    FamilySymbol *first = add("First", {left, right}), *second = add("Second", {right, left});
    for (const bool isNew : {false, true}) {
        SCOPED_TRACE(isNew ? "new" : "used");
        // The second pass is 10 further along y, so that its pipes and valve stay clear of those
        // left by the first pass.
        const XYZ at(0, isNew ? 10 : 0, 0);
        FamilyInstance* valve = place(first, at);
        const MEPCurve *before = addPipe(at + XYZ(-5, 0, 0), at + XYZ(-1, 0, 0)),
                       *after = addPipe(at + XYZ(1, 0, 0), at + XYZ(5, 0, 0));
        join(before->getEndConnector(1), getConnector(valve, 0));
        join(after->getEndConnector(0), getConnector(valve, 1));
        // The first pass activates the second type before the swap, and the other pass deactivates
        // it, so the type change also has to cope with a type that isn't active.
        change([&] { second->setActive(!isNew, &doc); });
        change([&] { Drawing::changeType(valve, second->getId()); });
        EXPECT_POINT(before->getEnd(1), (at + XYZ(-1, 0, 0)));
        EXPECT_POINT(after->getEnd(0), (at + XYZ(1, 0, 0)));
        // The indices are crossed on purpose: the left pipe was joined to connector 0 and now
        // belongs to connector 1, while its end hasn't moved.
        EXPECT_TRUE(areJoined(before->getEndConnector(1), getConnector(valve, 1)));
        EXPECT_TRUE(areJoined(after->getEndConnector(0), getConnector(valve, 0)));
    }
}

// Here the connectors are told apart by their domain as well as by their place. The pipe has to go
// from connector 0 to 1 and the duct from 1 to 0, because the second family creates them in the
// opposite order.
TEST_F(EquipmentTest, ReplacingAFanCoilKeepsItsPipesAndDucts) {
    const auto add = [&](const char* name, bool ductFirst) {
        return addFamily(name, OST_MechanicalEquipment, [&](Family* family) {
            addBlock({-0.5, -0.5, 0}, {0.5, 0.5, 1});
            // Both ends are created in either case. The flag decides only which comes first, and
            // with it which one gets index 0.
            for (const bool isDuct : {ductFirst, !ductFirst})
                addEnd(isDuct ? back : left, isDuct ? ConnectorDomainType::Hvac : ConnectorDomainType::Piping);
            ConnectorElem::computeAndSetFamilyData(family, family);
        });
    };
    const FamilySymbol *first = add("First", false), *second = add("Second", true);
    FamilyInstance* coil = place(first, {0, 0, 0});
    const MEPCurve *pipe = addPipe({-5, 0, 0}, {-1, 0, 0}),
                   *duct = addCurve(ConnectorDomainType::Hvac, {0, 1, 0}, {0, 5, 0});
    join(pipe->getEndConnector(1), getConnector(coil, 0));
    join(duct->getEndConnector(0), getConnector(coil, 1));
    change([&] { Drawing::changeType(coil, second->getId()); });
    EXPECT_TRUE(areJoined(pipe->getEndConnector(1), getConnector(coil, 1)));
    EXPECT_TRUE(areJoined(duct->getEndConnector(0), getConnector(coil, 0)));
}

// Both families have a connector at the same place and facing the same way, but in different
// domains. Position alone must not be enough to carry the pipe over, and the user has to be told
// that it came loose.
TEST_F(EquipmentTest, APipeDisconnectedByATypeChangeIsReported) {
    const FamilySymbol *water = addFitting("Water", OST_MechanicalEquipment, ConnectorDomainType::Piping, {left}),
                       *air = addFitting("Air", OST_MechanicalEquipment, ConnectorDomainType::Hvac, {left});
    FamilyInstance* heater = place(water, {0, 0, 0});
    const MEPCurve* pipe = addPipe({-5, 0, 0}, {-1, 0, 0});
    join(pipe->getEndConnector(1), getConnector(heater, 0));
    change([&] { Drawing::changeType(heater, air->getId()); });
    EXPECT_TRUE(pipe->getEndConnector(1)->getAllRefs().empty());
    EXPECT_TRUE(isToldOf(pipe));
}

TEST_F(EquipmentTest, ASocketKeepsItsWireWhenItsFamilyChanges) {
    constexpr auto power = ConnectorDomainType::Electrical;
    const auto add = [&](const char* name, const std::vector<End>& ends) {
        return addFitting(name, OST_ElectricalFixtures, power, ends);
    };
    // The second family offers an equal connector for the wire. The third has no connectors at
    // all, so switching to it has to end in a message about the wire.
    const FamilySymbol *first = add("First", {left}), *second = add("Second", {left}), *none = add("None", {});
    FamilyInstance* socket = place(first, {0, 0, 0});
    const MEPCurve* wire = addCurve(power, {-1, 0, 0}, {-9, 0, 0});
    join(wire->getEndConnector(0), getConnector(socket, 0));
    change([&] { Drawing::changeType(socket, second->getId()); });
    EXPECT_TRUE(areJoined(wire->getEndConnector(0), getConnector(socket, 0)));
    change([&] { Drawing::changeType(socket, none->getId()); });
    EXPECT_TRUE(isToldOf(wire)) << "there is nothing left to connect it to";
}

// A boiler is chosen for its power. A fitting, in contrast, switches to a type of matching width
// (FittingsFindTheTypeForTheirPipe).
TEST_F(EquipmentTest, BoilersKeepTheirTypeWhenAPipeIsResized) {
    // The shared end is copied so that its radius can be driven by a type parameter. Each type's
    // connector size then follows from its FURNITURE_WIDTH.
    End supply = left;
    supply.driven = {{CONNECTOR_RADIUS, FURNITURE_WIDTH}};
    FamilySymbol* small = addFitting("Boiler", OST_MechanicalEquipment, ConnectorDomainType::Piping, {supply}, 0,
                                     PartType::None, {{FURNITURE_WIDTH, 0.5, false}});
    // The larger type, with radius 0.75, is made available and active, so a switch to it would be
    // possible. Without it the later check that the type stays the same would prove nothing.
    change([&] {
        FamilySymbol* large = draw(small->getSymbolFamily()->createSymbol());
        large->setName("Three times the power");
        const DoubleParameterValue radius(0.75);
        EXPECT_EQ(large->setParameterValue(FURNITURE_WIDTH, &radius), Err_Success);
        large->setActive(true, &doc);
    });
    FamilyInstance* boiler = place(small, {10, 0, 0});
    MEPCurve* pipe = addPipe({0, 0, 0}, {9, 0, 0});
    join(pipe->getEndConnector(1), getConnector(boiler, 0));
    // This equals the radius of the boiler's connector, 0.5, so there is nothing to advise. It is
    // the baseline for the next two changes.
    change([&] { pipe->setSize(0.5, 0.5); });
    EXPECT_EQ(advise(boiler, pipe), "");
    change([&] { pipe->setSize(0.75, 0.75); });
    // A type that fits 0.75 exists, but the boiler keeps its 0.5 connector and the mismatch is
    // left to the adviser.
    EXPECT_EQ(boiler->getTypeId(), small->getId());
    EXPECT_NE(advise(boiler, pipe), "") << "one is larger than the other";
    // The sizes are made equal again first, so that advice after the rotation can come only from
    // the direction.
    change([&] { pipe->setSize(0.5, 0.5); });
    EXPECT_EQ(advise(boiler, pipe), "");
    // A quarter turn about the vertical axis through the boiler takes its connector from (9, 0, 0)
    // to (10, -1, 0), where it faces along -y instead of towards the pipe.
    change([&] { rotateElements(&doc, {boiler->getId()}, GLine({10, 0, 0}, {10, 0, 1}), std::numbers::pi / 2); });
    EXPECT_NE(advise(boiler, pipe), "") << "they no longer meet straight";
}

// The coupling has a type that would fit the resized pipe, but it belongs to a group. It has to
// keep its type, with the adviser reporting the mismatch with the pipe outside.
TEST_F(EquipmentTest, GroupedCouplingsKeepTheirTypeWhenPipesAreResized) {
    End ends[] = {left, right};
    for (End& end : ends)
        end.driven = {{CONNECTOR_RADIUS, FURNITURE_WIDTH}};
    FamilySymbol* narrow = addFitting("Coupling", OST_PipeFitting, ConnectorDomainType::Piping, {ends[0], ends[1]}, 0,
                                      PartType::None, {{FURNITURE_WIDTH, 0.5, false}});
    change([&] {
        FamilySymbol* wide = draw(narrow->getSymbolFamily()->createSymbol());
        wide->setName("Wide");
        const DoubleParameterValue radius(0.75);
        EXPECT_EQ(wide->setParameterValue(FURNITURE_WIDTH, &radius), Err_Success);
        wide->setActive(true, &doc);
    });
    FamilyInstance* coupling = place(narrow, {10, 0, 0});
    MEPCurve *inGroup = addPipe({0, 0, 0}, {9, 0, 0}), *outside = addPipe({11, 0, 0}, {20, 0, 0});
    join(inGroup->getEndConnector(1), getConnector(coupling, 0));
    join(outside->getEndConnector(0), getConnector(coupling, 1));
    // The group holds the coupling and one pipe, and a further instance of it is placed 10 along
    // y. The second pipe stays outside, so it can be resized without editing a group member.
    change([&] {
        ElementGroup::create(&doc, {coupling->getId(), inGroup->getId()}, "Riser")->place(Trf::translation({0, 10, 0}));
    });
    change([&] { outside->setSize(0.75, 0.75); });
    EXPECT_EQ(coupling->getTypeId(), narrow->getId());
    EXPECT_NE(advise(coupling, outside), "");
}

// The pipe is resized to 0.4 before it is joined to an elbow made for 0.5. The radius is read at
// connector 1, the free end, which shows that the new size has reached the whole fitting and not
// just the joined end.
TEST_F(EquipmentTest, AFittingTakesTheSizeOfItsPipe) {
    FamilyInstance* elbow = place(addRoundFitting("Elbow", PartType::Elbow, {left, back}, 0.5), {10, 0, 0});
    MEPCurve* pipe = addPipe({0, 0, 0}, {9, 0, 0});
    change([&] { pipe->setSize(0.4, 0.4); });
    join(getConnector(elbow, 0), pipe->getEndConnector(1));
    EXPECT_NEAR(getRadius(elbow, 1), 0.4, 1e-9);
}

TEST_F(EquipmentTest, APipeCanBeResizedBesideAValveWithAComputedSize) {
    End inlet = left;
    inlet.driven = {{CONNECTOR_RADIUS, FURNITURE_WIDTH}};
    FamilySymbol* type = addFitting("Valve", OST_PipeAccessory, ConnectorDomainType::Piping, {inlet}, 0, PartType::None,
                                    {{FURNITURE_WIDTH, 0.5}});
    // The formula fixes the width that drives the connector's radius, so the valve can't follow
    // the pipe's size.
    change([&] { EXPECT_EQ(type->getSymbolFamily()->setFormula(FURNITURE_WIDTH, "0.5 ft"), Err_Success); });
    FamilyInstance* valve = place(type, {10, 0, 0});
    MEPCurve* pipe = addPipe({0, 0, 0}, {9, 0, 0});
    join(getConnector(valve, 0), pipe->getEndConnector(1));
    // The resize has to succeed although the valve can't adapt: its radius stays 0.5 against the
    // pipe's 0.4, and the difference shows up as advice.
    EXPECT_EQ(change([&] { pipe->setSize(0.4, 0.4); }), Err_Success);
    EXPECT_NEAR(getRadius(valve, 0), 0.5, 1e-9);
    EXPECT_NE(advise(valve, pipe), "");
}

// The cap has one connector and the elbow two. The cap is a valid type while at most one end of
// the elbow is in use, and stops being one once both ends are joined.
TEST_F(EquipmentTest, AConnectedFittingIsOfferedOnlyCompatibleTypes) {
    const FamilyInstance* elbow = place(addRoundFitting("Elbow", PartType::Elbow, {left, back}, 0.5), {10, 0, 0});
    const FamilySymbol* cap = addRoundFitting("Cap", PartType::None, {left}, 0.5);
    const auto isOffered = [&] { return elbow->isValidType(ElemRecAccess(cap)); };
    EXPECT_TRUE(isOffered());
    join(getConnector(elbow, 0), addPipe({0, 0, 0}, {9, 0, 0})->getEndConnector(1));
    EXPECT_TRUE(isOffered());
    join(getConnector(elbow, 1), addPipe({10, 1, 0}, {10, 9, 0})->getEndConnector(0));
    EXPECT_FALSE(isOffered()) << "it has no second end";
}

// As docs/buildings.md shows it, in a single change.
TEST_F(EquipmentTest, NewFittingsCanBeConnectedInTheSameTransaction) {
    // The family is built in a document of its own, saved to a temporary file and loaded into the
    // project, so the type placed below comes from a loaded family.
    FamilyFile file;
    file.change([&] {
        file.family->setFamilyCategoryId(OST_PipeFitting);
        ConnectorElem::create(&file.doc, left.at, left.facing, ConnectorDomainType::Piping);
        EXPECT_EQ(file.addType("Cap"), Err_Success);
    });
    const TempFile saved;
    ASSERT_EQ(DocumentFile::saveAs(&file.doc, saved.path), Err_Success);
    ASSERT_EQ(load(saved.path.c_str()), Err_Success);
    claimReport("Uugh - could not find a preview-worthy view");
    // Declared outside the change because its end is checked after the transaction has finished.
    MEPCurve* pipe = nullptr;
    change([&] {
        const Instance* cap = Drawing::place(findType("document", "Cap"), {10, 0, 0});
        pipe = draw(new MEPCurve(&doc, ConnectorDomainType::Piping, {0, 0, 0}, {8, 0, 0}));
        // A failed assertion here leaves only the lambda, so the change still ends normally and
        // the check after it still runs.
        ASSERT_TRUE(cap && cap->getConnectorManager());
        EXPECT_EQ(pipe->getEndConnector(1)->addRef(cap->getConnectorManager()->getAt(0)), Err_Success);
    });
    // The pipe was drawn to x = 8, and the cap's connector is at 10 - 1 = 9. Connecting them has
    // to stretch the pipe by 1.
    EXPECT_POINT(pipe->getEnd(1), {9, 0, 0});
}

// Flipping through the pump's own control has to reverse its direction while its origin and the
// pipe stay where they are. The third, electrical connector must not prevent this.
TEST_F(EquipmentTest, AFlippedPumpStaysInPlace) {
    FamilySymbol* type = addFamily("Pump", OST_PipeAccessory, [&](Family* family) {
        family->setBehaviorType(MEPBehaviorBits::InRun);
        addBlock({-1, -0.5, -0.5}, {1, 0.5, 0.5});
        addEnd(left, ConnectorDomainType::Piping);
        addEnd(right, ConnectorDomainType::Piping);
        addEnd({{0.5, 1, 0}, {0, 1, 0}}, ConnectorDomainType::Electrical);  // the motor connector is not a pipe branch
        ConnectorElem::computeAndSetFamilyData(family, family);
    });
    FamilyInstance* pump = place(type, {10, 0, 0});
    MEPCurve *before = addPipe({0, 0, 0}, {9, 0, 0}), *after = addPipe({11, 0, 0}, {20, 0, 0});
    join(before->getEndConnector(1), getConnector(pump, 0));
    join(after->getEndConnector(0), getConnector(pump, 1));
    const Arr<ElementId> controls = createControls(pump);
    // The controls can be of several kinds, so the cast may give null, and the command id then
    // picks the flip arrow among those that remain.
    const auto arrow = std::ranges::find_if(controls, [&](ElementId id) {
        const auto* control = doc.getElementAs<FamilyConnectorControl>(id);
        return control && control->getCommandId() == CoreId::FlipFitting;
    });
    ASSERT_NE(arrow, controls.end());
    change([&] { EXPECT_EQ(doc.getElementAs<FamilyConnectorControl>(*arrow)->flipFitting(&doc), Err_Success); });
    // With X reversed, the connector at local x = -1 lies at 10 + 1 = 11. The first pipe must
    // nevertheless still end at 9 and not follow it across the pump.
    EXPECT_POINT(pump->getTrf().getX(), {-1, 0, 0});
    EXPECT_POINT(getPlace(pump), {10, 0, 0});
    EXPECT_POINT(before->getEnd(1), {9, 0, 0});
}

TEST_F(EquipmentTest, AMechanicalPlanShowsPipesAboveItsCutPlane) {
    constexpr double high = 6;  // the cut is at 4, and fittings are shown up to 7.5
    FamilySymbol* type = addElbow("Elbow", 1);
    // Only the ids are kept, since they are what the set of shown elements is compared with.
    const ElementId elbow = place(type, {10, 0, high})->getId(), pipe = addPipe({0, 0, high}, {9, 0, high})->getId();
    change([&] {
        plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId()));
        // The discipline is set in the same change that creates the plan, before its picture is
        // taken. Both elements lie at height 6, above the cut at 4.
        const IntegerParameterValue mechanical(ViewDiscipline::Mechanical);
        EXPECT_EQ(plan->setParameterValue(VIEW_DISCIPLINE, &mechanical), Err_Success);
    });
    const std::set<ElementId> shown = getShown(plan);
    EXPECT_TRUE(shown.contains(elbow));
    EXPECT_TRUE(shown.contains(pipe));
}

// The section's axes are x and z, and the pipe runs along x at height 3. The section therefore
// follows the pipe lengthwise instead of crossing it, and the pipe still has to appear.
TEST_F(EquipmentTest, ASectionAlongAPipeShowsIt) {
    const MEPCurve* pipe = addPipe({0, 0, 3}, {9, 0, 3});
    DBViewSection* section = nullptr;
    change([&] {
        section = draw(new DBViewSection(ElementId(), &doc, ElementId(), DBViewSection::SectionOrElevation::Section));
        const XYZ origin, east(1, 0, 0), up(0, 0, 1);
        // The scale is given as a fraction, here 1:50.
        section->setViewFrameInfo(0.02, &origin, &east, &up, nullptr);
    });
    EXPECT_TRUE(getShown(section).contains(pipe->getId()));
}

TEST_F(EquipmentTest, PipesAreListedWithTheirLengthAndSize) {
    MEPCurve* pipe = addPipe({0, 0, 0}, {10, 0, 0});
    // The duct has the same length as the pipe but another category. The schedule must leave it
    // out, which the check for exactly one row confirms.
    addCurve(ConnectorDomainType::Hvac, {0, 5, 0}, {10, 5, 0});
    DBViewSchedule* list = nullptr;
    change([&] {
        pipe->setSize(0.25, 0.25);
        ScheduleSchema schema("Pipes");
        schema.setCategoryId(OST_Pipes);
        schema.addField(&doc, INSTANCE_LENGTH_PARAM, "Length");
        schema.addField(&doc, CONNECTOR_DIAMETER, "Diameter");
        list = addSchedule(schema);
    });
    const auto expectRow = [&](const Arr<AString>& row) {
        // The row count is asserted first, because on failure it leaves the lambda before row 0 is
        // read.
        ASSERT_EQ(list->getScheduleData().getRows().size(), 1);
        EXPECT_EQ(list->getScheduleData().getRows()[0], row);
    };
    // Sizes are set as radii in feet and listed as diameters in millimetres: 2 * 0.25 * 304.8 =
    // 152.4. The length is 10 * 304.8 = 3048.
    expectRow({"3048 mm", "152.4 mm"});
    // The schedule isn't refreshed by hand here or after the next change. Its rows have to follow
    // the pipe on their own, and only the altered column may differ.
    change([&] { pipe->setSize(0.5, 0.5); });
    expectRow({"3048 mm", "304.8 mm"});
    change([&] { pipe->setEnds({0, 0, 0}, {20, 0, 0}); });
    expectRow({"6096 mm", "304.8 mm"});
}

}  // namespace
