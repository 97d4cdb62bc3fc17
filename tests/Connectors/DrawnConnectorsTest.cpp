// Connectors, knobs and lettering drawn on the faces of a family's solids move with them.
#include "Ductory/ConnectorElem.h"
#include "Formex/Plane.h"
#include "Kernova/Datums/PlaneRef.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Kernova/Forms/SweepElem.h"
#include "Kernova/Forms/Text3dElem.h"
#include "Kernova/Instances/Instance.h"
#include "Ostrel/ObjectText.h"
#include "Ostrel/Outline.h"
#include "Ostrel/ReportSinks.h"
#include "Pictal/GLine.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/SqlDatabase.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "tests/Loading/FamilyFile.h"
#include "tests/support/OldDocument.h"

namespace {

// A box of 5 x 2 x 1 with a connector and a knob on its right side.
struct DrawnConnectorsTest : testing::Test {
    // The file owns the document, and the pointers below refer to elements in it. They stay in use
    // through all changes of a test.
    FamilyFile file;
    ExtrusionElem *box = nullptr, *knob = nullptr;
    // A test that writes to the connector has to get it from the document by its id, as this
    // pointer is const.
    const ConnectorElem* connector = nullptr;

    DrawnConnectorsTest() {
        // The order matters: the box has to be regenerated before one of its faces can be referred
        // to, and the plane on that face must exist before the connector and the knob are drawn on
        // it.
        file.change([&] {
            file.family->setFamilyCategoryId(OST_MechanicalEquipment);
            VarSketch* outline =
                file.addSketch(file.addSketchPlane(file.addLevel(0)), {{0, 0, 0}, {5, 0, 0}, {5, 2, 0}, {0, 2, 0}});
            box = ExtrusionElem::create(&file.doc, outline, 0, 1);
            file.doc.regenerate(RegenerateOptions("Box"));
            // Curve 1 of the outline runs from (5, 0) to (5, 2), so it creates the side at x = 5.
            const GeomRef side(box->getId(),
                               box->getSideFaceId(outline->getTagOfCurveElement(outline->getCurveElemId(1))));
            // The plane refers to the face and not to a fixed position. This is what makes the
            // content follow the box.
            const auto* plane = file.draw(new SketchPlane(&file.doc, newGeomOnPlaneRef(side), ElementId()));
            // The connector is in the middle of the knob's outline, which spans 0.5 to 1 in y and
            // 0.2 to 0.8 in z. A single point can therefore describe where both are.
            connector = ConnectorElem::create(&file.doc, plane->getId(), {5, 0.75, 0.5}, ConnectorDomainType::Piping);
            knob = ExtrusionElem::create(
                &file.doc, file.addSketch(plane, {{5, 0.5, 0.2}, {5, 1, 0.2}, {5, 1, 0.8}, {5, 0.5, 0.8}}), 0, 1);
        });
    }
    ~DrawnConnectorsTest() override { ReportSinks::clear(); }  // families drawn without views have no preview

    // Checks that the knob is outside the box, at the connector.
    void expectAt(const ADocument& doc, ElementId knobId, ElementId connectorId, const XYZ& at, double facing = 1) {
        Outline outline;
        ASSERT_TRUE(doc.getElement(knobId)->getBBox(&outline));
        // The knob is 1 long and begins at the face, so its middle is half a unit outwards. If it
        // were extruded into the box, this would be off by 1.
        EXPECT_TRUE(vecAlmostEqual(0.5 * (outline.getMin() + outline.getMax()), at + XYZ(0.5 * facing, 0, 0), 1e-6));
        const Trf frame = doc.getElementAs<ConnectorElem>(connectorId)->getFrame();
        EXPECT_TRUE(vecAlmostEqual(frame.getOrigin(), at, 1e-6));
        EXPECT_TRUE(vecAlmostEqual(frame.getZ(), {facing, 0, 0}));
        // The frame must remain right-handed, even if the box is mirrored.
        EXPECT_GT(frame.det(), 0);
    }
};

TEST_F(DrawnConnectorsTest, CopiedConnectorsFollowTheirOwnBox) {
    kvo::Map<ElementId, ElementId> copies;
    file.change([&] {
        // The three are copied together, so the copied knob and connector can refer to the copied
        // box instead of the original.
        copyElementsInPlace(&file.doc, nullptr, {box->getId(), knob->getId(), connector->getId()}, &copies);
        transformElements(&file.doc, {copies[box->getId()], copies[knob->getId()], copies[connector->getId()]},
                          Trf::translation({0, 5, 0}));
    });
    // Only the original box is moved. Its connector goes from y = 0.75 to -2.25, while the copy
    // stays at 0.75 + 5 = 5.75.
    file.change([&] { transformElements(&file.doc, {box->getId()}, Trf::translation({0, -3, 0})); });
    expectAt(file.doc, knob->getId(), connector->getId(), {5, -2.25, 0.5});
    expectAt(file.doc, copies[knob->getId()], copies[connector->getId()], {5, 5.75, 0.5});
}

// Types and values are created in the same change as the drawing.
TEST_F(DrawnConnectorsTest, ConnectorsFollowANewPipeInTheSameTransaction) {
    for (const bool isByType : {true, false}) {
        const ConnectorElem* end = nullptr;
        file.change([&] {
            // Both rounds use the same document, so the parameters need different names.
            const ElementId length = file.addParameter(isByType ? "Length" : "Other length", 3);
            VarSketch* outline = file.addSketch(file.addSketchPlane(file.addPlane(0, 20)),
                                                {{20, 0, 0}, {20, 1, 0}, {20, 1, 1}, {20, 0, 1}});
            ExtrusionElem* pipe = ExtrusionElem::create(&file.doc, outline, 0, 3);
            // The parameter's value of 3 equals the drawn length, so the binding itself doesn't
            // move anything.
            EXPECT_EQ(PEP::bindProp(pipe, ExtrusionElem::getEndParamId(1), length), Err_Success);
            // No plane is given here. The connector has to find the pipe's end at x = 20 + 3 = 23
            // from its position and direction.
            end = ConnectorElem::create(&file.doc, {23, 0.5, 0.5}, {1, 0, 0}, ConnectorDomainType::Piping);
            // The length becomes 5 either through a new type or through a value of the family, and
            // in both cases before the connector was ever committed. The end is then at 20 + 5 =
            // 25.
            EXPECT_EQ(isByType ? file.addType("Long", {{length, 5.0}}) : file.family->setValue(length, 5.0),
                      Err_Success);
        });
        EXPECT_TRUE(vecAlmostEqual(end->getFrame().getOrigin(), {25, 0.5, 0.5}, 1e-6)) << isByType;
    }
}

// A unit with a nested motor from another manufacturer, and connectors on top and in the middle of one side of the
// motor.
TEST_F(DrawnConnectorsTest, ConnectorsFollowTheNestedPartTheyAreOn) {
    const TempFile saved;
    FamilyFile motor;
    motor.change([&] {
        const ElementId height = motor.addParameter("Height", 3);
        // The height has to be an instance parameter, as it is later set on the placed part.
        EXPECT_EQ(motor.family->setInstanceParam(height, true), Err_Success);
        VarSketch* outline =
            motor.addSketch(motor.addSketchPlane(motor.addLevel(0)), {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}});
        EXPECT_EQ(
            PEP::bindProp(ExtrusionElem::create(&motor.doc, outline, 0, 3), ExtrusionElem::getEndParamId(1), height),
            Err_Success);
        motor.addType("M");
    });
    // Only the folder of the temporary file is used. The family takes its name from the file, and
    // the type is looked up as one of "Motor".
    const AString path = (saved.folder + "/Motor.family").c_str();
    ASSERT_EQ(DocumentFile::saveAs(&motor.doc, path), Err_Success);
    Instance* part = nullptr;
    const ConnectorElem *power = nullptr, *cooling = nullptr;
    const ElementType* type = nullptr;
    file.change([&] {
        ASSERT_EQ(file.load(path), Err_Success);
        type = file.findType("Motor", "M");
        // The motor now reaches from 20 to 21 in x and from 0 to 3 in z, so the connectors below
        // are on its top and at half the height of its side.
        part = file.place(type, {20, 0, 0});
        power = ConnectorElem::create(&file.doc, {20.5, 0.5, 3}, {0, 0, 1}, ConnectorDomainType::Electrical);
        cooling = ConnectorElem::create(&file.doc, {21, 0.5, 1.5}, {1, 0, 0}, ConnectorDomainType::Piping);
    });
    file.change([&] {
        // The motor grows and moves in the same change, so both effects have to be combined.
        const DoubleParameterValue height(4.0);
        EXPECT_EQ(part->setParameterValue(file.findParameter(type, "Height"), &height), Err_Success);
        transformElements(&file.doc, {part->getId()}, Trf::translation({5, 0, 0}));
    });
    EXPECT_TRUE(vecAlmostEqual(power->getFrame().getOrigin(), {25.5, 0.5, 4}, 1e-6));
    // The connector was in the middle of the side and stays there: half of the new height of 4 is
    // 2, where an unchanged distance from the floor would give 1.5.
    EXPECT_TRUE(vecAlmostEqual(cooling->getFrame().getOrigin(), {26, 0.5, 2}, 1e-6));
    // The connector is attached to the top, so only the part of the move within that face takes
    // effect. It goes 0.25 along x but doesn't rise by 1.
    file.change([&] { transformElements(&file.doc, {power->getId()}, Trf::translation({0.25, 0, 1})); });
    EXPECT_TRUE(vecAlmostEqual(power->getFrame().getOrigin(), {25.75, 0.5, 4}, 1e-6)) << "it stays on the motor";
}

// The casing of a radiator and its collector end in the same plane. When the casing gets higher, the collector stays
// below its top.
TEST_F(DrawnConnectorsTest, LeadOutOfTheNozzleAndNotOfTheCasingAroundIt) {
    const ConnectorElem* flow = nullptr;
    file.change([&] {
        const ElementId height = file.addParameter("Height", 6);
        // The blocks have the same extent in x, so their ends lie in one plane at x = 25. They
        // differ in their foot, their height and their extent in y.
        const auto addBlock = [&](const RefPlane* foot, double low, double high) {
            VarSketch* outline = file.addSketch(file.addSketchPlane(foot), {{20, low, foot->getOrigin().z},
                                                                            {25, low, foot->getOrigin().z},
                                                                            {25, high, foot->getOrigin().z},
                                                                            {20, high, foot->getOrigin().z}});
            return ExtrusionElem::create(&file.doc, outline, 0, 1);
        };
        const RefPlane *ground = file.addPlane(2, 0), *top = file.addPlane(2, 6), *collector = file.addPlane(2, 4);
        // The parameter controls the distance from the ground to the top, and the casing's height
        // is bound to it as well.
        file.addDimension(ground, top, {0, 0, 1})->setSegParamId(file.evaluator, 0, height);
        // This distance is locked at 6 - 4 = 2, so the collector goes up with the top.
        file.addDimension(top, collector, {0, 0, 1}, nullptr, true);
        EXPECT_EQ(PEP::bindProp(addBlock(ground, 0, 3), ExtrusionElem::getEndParamId(1), height), Err_Success);
        addBlock(collector, 1, 2);
        // The point is within the ends of both blocks: the casing covers 0 to 6 in z and the
        // collector 4 to 5. The connector has to choose the collector.
        flow = ConnectorElem::create(&file.doc, {25, 1.5, 4.5}, {1, 0, 0}, ConnectorDomainType::Piping);
        EXPECT_EQ(file.family->setValue(height, 9.0), Err_Success);
    });
    // The top rises by 3 to 9 and takes the collector's foot to 7, so its middle is at 7.5.
    EXPECT_TRUE(vecAlmostEqual(flow->getFrame().getOrigin(), {25, 1.5, 7.5}, 1e-6));
}

// The duct is of sheet metal, so the connector is in none of its faces.
TEST_F(DrawnConnectorsTest, AConnectorInTheOpenEndOfADuctMovesWithIt) {
    const ConnectorElem* outlet = nullptr;
    file.change([&] {
        const ElementId length = file.addParameter("Length", 5);
        VarSketch* outline = file.draw(new VarSketch(&file.doc, file.addSketchPlane(file.addPlane(2, 9))->getId()));
        // The second rectangle is 0.1 inside the first, which leaves a wall of that thickness and
        // an opening in the middle.
        for (const double sheet : {0.0, 0.1}) {
            const XYZ corners[] = {
                {sheet, sheet, 9}, {2 - sheet, sheet, 9}, {2 - sheet, 1 - sheet, 9}, {sheet, 1 - sheet, 9}};
            // The remainder leads from the last corner back to the first, as each rectangle has to
            // be closed.
            for (int i = 0; i < 4; ++i)
                outline->addCurve(Owner<GCurve>(new GLine(corners[i], corners[(i + 1) % 4])));
        }
        ExtrusionElem* duct = ExtrusionElem::create(&file.doc, outline, 0, 5);
        EXPECT_EQ(PEP::bindProp(duct, ExtrusionElem::getEndParamId(1), length), Err_Success);
        // The point is in the plane of the duct's end, at 9 + 5 = 14, but in the opening. A search
        // for a face that contains the point would find nothing.
        outlet = ConnectorElem::create(&file.doc, {1, 0.5, 14}, {0, 0, 1}, ConnectorDomainType::Hvac);
        EXPECT_EQ(file.family->setValue(length, 7.0), Err_Success);
    });
    // The foot stays at 9 and the length becomes 7, hence 16.
    EXPECT_TRUE(vecAlmostEqual(outlet->getFrame().getOrigin(), {1, 0.5, 16}, 1e-6));
}

TEST_F(DrawnConnectorsTest, ConnectorsCannotHaveANegativeSize) {
    file.change([&] {
        // The fixture's pointer is const, so the connector is fetched again for writing.
        auto* drawn = file.doc.getElementAs<ConnectorElem>(connector->getId());
        for (const auto& [radius, result] : {std::pair(0.1, Err_Success), {-0.1, Err_InvalidInput}}) {
            const DoubleParameterValue value(radius);
            EXPECT_EQ(drawn->setParameterValue(CONNECTOR_RADIUS, &value), result);
        }
    });
    // The diameter is twice the accepted radius of 0.1. The refused value has left no trace,
    // though it was set later in the same change.
    EXPECT_EQ(connector->getParameterValue(CONNECTOR_DIAMETER)->asDouble(), 0.2);
}

TEST_F(DrawnConnectorsTest, UnattachedConnectorsCanBeMovedFreely) {
    const ConnectorElem* outlet = nullptr;
    // The box ends at x = 5, so there is no face at this point to hold the connector, and the
    // whole translation applies.
    file.change([&] { outlet = ConnectorElem::create(&file.doc, {9, 0, 0}, {1, 0, 0}, ConnectorDomainType::Piping); });
    file.change([&] { transformElements(&file.doc, {outlet->getId()}, Trf::translation({2, 3, 0})); });
    EXPECT_TRUE(vecAlmostEqual(outlet->getFrame().getOrigin(), {11, 3, 0}, 1e-6));
}

// Lettering and a line are drawn there, too.
TEST_F(DrawnConnectorsTest, LetteringAndLinesOnABoxMoveWithIt) {
    Text3dElem* label = nullptr;
    const CurveElem* mark = nullptr;
    file.change([&] {
        // The box is extruded from 0 to 1, so its end face 1 is the top at z = 1, where the label
        // and the line are drawn.
        const GeomRef top(box->getId(), box->getEndFaceId(1));
        const auto* plane = file.draw(new SketchPlane(&file.doc, newGeomOnPlaneRef(top), ElementId()));
        label = Text3dElem::create(&file.doc, plane, {1, 1, 1}, "I", 0.3, 0.1);
        mark = file.addLine(plane, {1, 1, 1}, {2, 1, 1});
    });
    ASSERT_TRUE(label && mark);
    // This keeps the original position of the label. All later checks give the total way from here
    // and not the step since the last check.
    Outline drawn;
    label->getBBox(&drawn);
    const auto expectMoved = [&](ElementId labelId, ElementId markId, const XYZ& way) {
        Outline outline;
        ASSERT_TRUE(file.doc.getElement(labelId)->getBBox(&outline));
        EXPECT_TRUE(vecAlmostEqual(outline.getMin(), drawn.getMin() + way, 1e-6));
        const GCurve* line = file.doc.getElementAs<CurveElem>(markId)->getCurve();
        EXPECT_TRUE(vecAlmostEqual(line->getEnd(0), XYZ(1, 1, 1) + way, 1e-6));
    };
    file.change([&] { transformElements(&file.doc, {box->getId()}, Trf::translation({0, -3, 0})); });
    expectMoved(label->getId(), mark->getId(), {0, -3, 0});
    // When the box is moved together with its content, the content must move once, and not a
    // second time because it also follows the box. The total is then (4, -3, 0).
    const kvo::Set<ElementId> all{box->getId(), label->getId(), mark->getId()};
    file.change([&] { transformElements(&file.doc, all, Trf::translation({4, 0, 0})); });
    expectMoved(label->getId(), mark->getId(), {4, -3, 0});

    kvo::Map<ElementId, ElementId> copies;
    file.change([&] {
        // The copies start at the total way of (4, -3, 0) and are then moved by 20 in y, to (4,
        // 17, 0).
        copyElementsInPlace(&file.doc, nullptr, Arr<ElementId>(all.begin(), all.end()), &copies);
        transformElements(&file.doc, {copies[box->getId()], copies[label->getId()], copies[mark->getId()]},
                          Trf::translation({0, 20, 0}));
    });
    // Moving the original box back must not affect the copies, which belong to the copied box.
    file.change([&] { transformElements(&file.doc, {box->getId()}, Trf::translation({0, 3, 0})); });
    expectMoved(label->getId(), mark->getId(), {4, 0, 0});
    expectMoved(copies[label->getId()], copies[mark->getId()], {4, 17, 0});
}

// The parameter moves the whole outline of the nozzle within its plane.
TEST_F(DrawnConnectorsTest, AConnectorOnANozzleMovesWithIt) {
    ElementId height;
    size_t numPlanes = 0;
    const ConnectorElem* inlet = nullptr;
    file.change([&] {
        height = file.addParameter("Inlet", 5);
        const Level* floor = file.addLevel(0);
        const RefPlane *axis = file.addPlane(2, 5), *side = file.addPlane(0, 2), *top = file.addPlane(2, 6);
        // The axis is held above the floor by the parameter, and the top is locked 1 above the
        // axis.
        file.addDimension(floor, axis, {0, 0, 1})->setSegParamId(file.evaluator, 0, height);
        file.addDimension(axis, top, {0, 0, 1}, nullptr, true);
        VarSketch* outline = file.addSketch(file.addSketchPlane(side), {{2, 0, 5}, {2, 1, 5}, {2, 1, 6}, {2, 0, 6}});
        // Curves 0 and 2 are the lower and upper edges of the outline, at z = 5 and 6. Locked to
        // the two planes, they move together, so the nozzle is shifted without changing its size.
        file.addDimension(axis, outline->getCurveElem(0), {0, 0, 1}, outline, true);
        file.addDimension(top, outline->getCurveElem(2), {0, 0, 1}, outline, true);
        ExtrusionElem::create(&file.doc, outline, 0, 1);
        // The planes are counted just before the connector is created, so that any plane added for
        // it would show.
        numPlanes = file.doc.getElementTable().getIds(RefPlane::s_GetARunTimeClass()).size();
        inlet = ConnectorElem::create(&file.doc, {3, 0.5, 5.5}, {1, 0, 0}, ConnectorDomainType::Piping);
    });
    EXPECT_EQ(file.doc.getElementTable().getIds(RefPlane::s_GetARunTimeClass()).size(), numPlanes)
        << "it needs none of its own";
    file.change([&] { EXPECT_EQ(file.family->setValue(height, ParamStorage(4.0), nullptr), Err_Success); });
    // The axis goes down from 5 to 4 and the connector with it, from 5.5 to 4.5.
    EXPECT_TRUE(vecAlmostEqual(inlet->getFrame().getOrigin(), {3, 0.5, 4.5}, 1e-6));
}

// The outline moves by 10 and grows by 3. Neither the connector nor the lettering is in the middle of the top.
TEST_F(DrawnConnectorsTest, ElementsOnAFaceFollowWhenItMovesAndGrowsAtOnce) {
    ElementId offset, length;
    const ConnectorElem* outlet = nullptr;
    Text3dElem* label = nullptr;
    file.change([&] {
        offset = file.addParameter("Offset", 20), length = file.addParameter("Length", 5);
        const RefPlane *zero = file.addPlane(0, 0), *left = file.addPlane(0, 20), *right = file.addPlane(0, 25);
        // The offset places the left edge, and the length is measured from there to the right
        // edge. A change of both moves the left edge by one amount and the right edge by another.
        file.addDimension(zero, left, {1, 0, 0})->setSegParamId(file.evaluator, 0, offset);
        file.addDimension(left, right, {1, 0, 0})->setSegParamId(file.evaluator, 0, length);
        VarSketch* outline =
            file.addSketch(file.addSketchPlane(file.addLevel(0)), {{20, 0, 0}, {25, 0, 0}, {25, 2, 0}, {20, 2, 0}});
        // Curve 3 is the left edge of the outline at x = 20, and curve 1 is the right edge at 25.
        file.addDimension(left, outline->getCurveElem(3), {1, 0, 0}, outline, true);
        file.addDimension(right, outline->getCurveElem(1), {1, 0, 0}, outline, true);
        const ExtrusionElem* tank = ExtrusionElem::create(&file.doc, outline, 0, 1);
        outlet = ConnectorElem::create(&file.doc, {21, 0.5, 1}, {0, 0, 1}, ConnectorDomainType::Piping);
        const GeomRef top(tank->getId(), tank->getEndFaceId(1));
        const auto* plane = file.draw(new SketchPlane(&file.doc, newGeomOnPlaneRef(top), ElementId()));
        label = Text3dElem::create(&file.doc, plane, {21, 1, 1}, "I", 0.3, 0.1);
    });
    Outline before, after;
    ASSERT_TRUE(label->getBBox(&before));
    // The top now reaches from 30 to 38 instead of from 20 to 25.
    file.change([&] { EXPECT_EQ(file.family->setValues({{offset, 30.0}, {length, 8.0}}), Err_Success); });
    // The connector keeps its distance of 1 from the left edge, hence 31. Keeping its proportion
    // would give 30 + 8 / 5 = 31.6.
    EXPECT_TRUE(vecAlmostEqual(outlet->getFrame().getOrigin(), {31, 0.5, 1}, 1e-6));
    ASSERT_TRUE(label->getBBox(&after));
    EXPECT_TRUE(vecAlmostEqual(after.getMin(), before.getMin() + XYZ(10, 0, 0), 1e-6));
    // Going back has to restore the exact position, so the moves must not add up to a drift.
    file.change([&] { EXPECT_EQ(file.family->setValues({{offset, 20.0}, {length, 5.0}}), Err_Success); });
    EXPECT_TRUE(vecAlmostEqual(outlet->getFrame().getOrigin(), {21, 0.5, 1}, 1e-6));
}

// The rail is mirrored, rotated in its plane, tilted about itself, and tilted upwards.
TEST_F(DrawnConnectorsTest, ElementsOnARailsEndMoveWithIt) {
    const SweepElem* rail = nullptr;
    file.change([&] {
        auto* path = file.draw(new VarSketch(&file.doc, file.addSketchPlane(file.addLevel(0))->getId()));
        path->addCurve(Owner<GCurve>(new GLine({0, 0, 0}, {5, 0, 0})));
        // The profile is 2 wide and 1 high and is swept along x from 0 to 5.
        rail = SweepElem::create(
            &file.doc, path,
            file.addSketch(file.addSketchPlane(file.addPlane(0, 0)), {{0, 0, 0}, {0, 2, 0}, {0, 2, 1}, {0, 0, 1}}));
        // The end face can only be referred to once the rail has been computed.
        file.doc.regenerate(RegenerateOptions("Rail"));
        const GeomRef end(rail->getId(), rail->getEndFaceId(1));
        const auto* plane = file.draw(new SketchPlane(&file.doc, newGeomOnPlaneRef(end), ElementId()));
        knob = ExtrusionElem::create(
            &file.doc, file.addSketch(plane, {{5, 1.5, 0.2}, {5, 2, 0.2}, {5, 2, 0.4}, {5, 1.5, 0.4}}), 0, 1);
    });
    // Only the rail is mirrored at x = 0, and the knob has to follow. It reached from 5 to 6 and
    // is now between -6 and -5, so its lowest x is -6.
    file.change([&] { mirrorElements(&file.doc, {rail->getId()}, Plane(XYZ(1, 0, 0), XYZ())); });
    Outline outline;
    ASSERT_TRUE(knob->getBBox(&outline));
    EXPECT_TRUE(vecAlmostEqual(outline.getMin(), {-6, 1.5, 0.2}, 1e-6));

    // The start of a curve is a corner of the knob's outline. It is read from the sketch each
    // time, since the rail's changes move it.
    const auto getCorner = [&](int i) { return knob->getSketch()->getCurveElem(i)->getCurve()->getEnd(0); };
    for (const XYZ& axis : {XYZ(0, 0, 1), XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(1, 2, 3)}) {
        // The rotations add up from round to round, so each is compared with the corners just
        // before it. Two corners are needed, as one alone wouldn't show if the outline were turned
        // about it.
        const XYZ before[] = {getCorner(0), getCorner(1)};
        // All axes pass through (1, 1, 0), which is away from the rail's end, so every rotation
        // also shifts the knob.
        const GLine line({1, 1, 0}, XYZ(1, 1, 0) + axis.unit());
        file.change([&] { EXPECT_EQ(rotateElements(&file.doc, {rail->getId()}, line, 0.5), Err_Success); });
        Trf turn;
        turn.setToRotationAtPoint(line.getEnd(0), axis.unit(), 0.5);
        for (const int i : {0, 1})
            EXPECT_TRUE(vecAlmostEqual(getCorner(i), turn.mapPoint(before[i]), 1e-6)) << axis.x << axis.y << axis.z;
    }

    // In older files the content didn't follow when the rail was tilted, and still doesn't.
    file.change([&] {
        file.doc.getElementAs<SweepElem>(rail->getId())->keepFormerEndAxes();
        markAllAtomsTouched(&file.doc);
    });
    // This is taken after the regeneration with the former axes. It is the position that the
    // opened file has to reproduce.
    const XYZ left = getCorner(0);
    const std::string text(ObjectWriter().write(*rail));
    // The cut runs from the comma before the field to its closing bracket, so the rest remains
    // readable without it. If the field is missing, the check below fails instead of cutting
    // something else.
    const size_t from = text.find(",\"m_endAxes\":"), to = text.find(']', from);
    ASSERT_TRUE(from < to && to < text.size());
    OldDocument old(file.doc, OldDocument::kLastNumber);
    old.rewrite(rail->getId(), text.substr(from, to + 1 - from), "");
    ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    // Regenerating everything gives the knob a chance to move, which it must not do.
    World::changeIn(opened, [&] { markAllAtomsTouched(opened); });
    const Sketch* outlineThere = opened->getElementAs<ExtrusionElem>(knob->getId())->getSketch();
    EXPECT_TRUE(vecAlmostEqual(outlineThere->getCurveElem(0)->getCurve()->getEnd(0), left, 1e-6));
}

TEST_F(DrawnConnectorsTest, ElementsOnABoxsSideAreMirroredWithIt) {
    const auto mirror = [&](const XYZ& normal, const XYZ& at) {
        file.change([&] { EXPECT_EQ(mirrorElements(&file.doc, {box->getId()}, Plane(normal, at)), Err_Success); });
    };
    // The plane y = 1 is the middle of the box, so the box covers the same space as before. Only
    // its content shows the mirroring, with the connector going from 0.75 to 2 - 0.75 = 1.25.
    mirror({0, 1, 0}, {0, 1, 0});
    expectAt(file.doc, knob->getId(), connector->getId(), {5, 1.25, 0.5});
    mirror({1, 0, 0}, {0, 0, 0});
    // The side now faces the other way, so the knob has to extend towards negative x.
    expectAt(file.doc, knob->getId(), connector->getId(), {-5, 1.25, 0.5}, -1);
    // This brings the side back to x = 5, where the file is then saved.
    mirror({1, 0, 0}, {0, 0, 0});

    // In older files, the side face of a mirrored box points inwards. Content drawn on it stays in place.
    const std::string text(ObjectWriter().write(*file.doc.getElement(connector->getWorkPlaneId())));
    // The end is the comma before the next field, so the cut contains the frame without a
    // separator and can be replaced by another frame as it is.
    const size_t from = text.find("\"m_refFrame\":"), to = text.find(",\"m_adjustingTrf\":");
    ASSERT_TRUE(from < to && to < text.size());
    const TempFile saved;
    ASSERT_EQ(DocumentFile::saveAs(&file.doc, saved.path), Err_Success);
    // The file is altered directly, as the program itself would write the present form. One
    // replacement lowers the number stored with the sketch planes from 6 to 2, and the other
    // exchanges the frame. Elements without these texts stay as they are.
    SqlDatabase(saved.path, SqlDatabase::OpenExisting)
        .exec(("UPDATE elements SET fields = replace(replace(unpack(fields), '\"SketchPlane\",\"@v\":6', "
               "'\"SketchPlane\",\"@v\":2'), '" +
               text.substr(from, to - from) + "', '\"m_refFrame\":[0,0,-1,-1,0,0,0,1,0,5,2,0]')")
                  .c_str());
    const Owner<ADocument> opened = DocumentFile::open(saved.path).document;
    ASSERT_TRUE(opened);
    // The content has to keep its place and direction even when everything is recomputed from the
    // inward frame.
    World::changeIn(opened.get(), [&] { markAllAtomsTouched(opened.get()); });
    expectAt(*opened, knob->getId(), connector->getId(), {5, 1.25, 0.5});
}

}  // namespace
