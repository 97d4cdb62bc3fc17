// Connectors in a family: repeated in an array, and moved together with the whole content.
#include "Ductory/HylSystem.h"
#include "Formex/Plane.h"
#include "Kernova/Datums/PlaneRef.h"
#include "Pictal/GLine.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Families/ConfirmFamilyReload.h"
#include "TovelDB/Files/ManageDocTemplates.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "tests/Connectors/PipedProject.h"
#include "tests/Loading/FamilyFile.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace {

// Tests how connectors of a placed family keep their identity and position while the family
// changes. Most tests draw in the family document `file`, call `load` to bring it into the
// project, place an instance and then change the family or its parameters, after which they look
// at the same instance and its pipes again. `file.change` edits the family and plain `change` the
// project, and a family edit reaches the project with the next `load`. `findType` depends on the
// id that `load` stores, so it must come after it. The tests of the ring and of moving the whole
// content stay within the family document.
struct RepeatedOutletsTest : PipedProject {
    FamilyFile file;
    TempFile folder;

    RepeatedOutletsTest() {
        file.change([&] { file.family->setFamilyCategoryId(OST_MechanicalEquipment); });
    }
    // The answer is set through a free function and would outlast the test, so it is reset here.
    ~RepeatedOutletsTest() override { setFamilyReloadAnswer({}); }
    void load() {
        // The path is the same each time, so a second call reloads the family that is already in
        // the project instead of adding another.
        const AString path = (folder.folder + "/Manifold.family").c_str();
        // The answer has to be in place before loading, because a reload asks for it.
        setFamilyReloadAnswer({true, true, false});
        ASSERT_EQ(DocumentFile::saveAs(&file.doc, path), Err_Success);
        ASSERT_EQ(ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(&doc, path, &familyId), Err_Success);
    }
    // Filled by `load` and used by `findType` to tell this family's types from others in the
    // project.
    ElementId familyId;

    // The first outlet of a manifold along the Y axis.
    ConnectorElem* drawOutlet() {
        ConnectorElem* outlet = nullptr;
        file.change([&] {
            // The box is 5 long in Y and 1 high. The outlet is on its side at x = 1, halfway up,
            // so copies at a distance of 1 fit on the same side up to y = 4.
            ExtrusionElem::create(
                &file.doc,
                file.addSketch(file.addSketchPlane(file.addLevel(0)), {{0, 0, 0}, {1, 0, 0}, {1, 5, 0}, {0, 5, 0}}), 0,
                1);
            outlet = ConnectorElem::create(&file.doc, {1, 0, 0.5}, {1, 0, 0}, ConnectorDomainType::Piping);
        });
        return outlet;
    }
    FamilySymbol* findType(const char* name) {
        for (ElementId id : doc.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass())) {
            auto* type = doc.getElementAs<FamilySymbol>(id);
            AString own;
            // A null name accepts any type, which suits families with a single one. Slave symbols
            // of the same family are passed over, as they aren't types to place.
            if (type->getSymbolFamilyId() == familyId && !type->isASlave() && (!name || type->getName(&own) == name))
                return type;
        }
        return nullptr;
    }
    static std::vector<double> getOutlets(const FamilyInstance* manifold) {
        std::vector<double> places;
        for (const Connector* connector : manifold->getConnectorManager()->getConnectors(ConnectorType::End)) {
            XYZ at;
            connector->getOrigin(&at);
            // Rounding to a millionth lets the tests compare with exact numbers: 2.0000000004
            // becomes 2. Sorting makes the result independent of the order in which the manager
            // lists its connectors.
            places.push_back(std::round(1e6 * at.y) / 1e6);
        }
        std::sort(places.begin(), places.end());
        return places;
    }
    using Pipes = std::map<double, const MEPCurve*>;  // by the positions of their outlets
    Pipes connectPipes(const FamilyInstance* manifold) {
        Pipes pipes;
        for (Connector* connector : manifold->getConnectorManager()->getConnectors(ConnectorType::End)) {
            XYZ at;
            connector->getOrigin(&at);
            MEPCurve* pipe = addPipe(at, at + XYZ(5, 0, 0));
            // The pipe starts exactly at the outlet, so joining moves neither of them. The map
            // keeps the position from this moment, which later shows whether the pipe is still at
            // its own outlet and hasn't been swapped with a neighbour.
            join(pipe->getEndConnector(0), connector);
            pipes[at.y] = pipe;
        }
        return pipes;
    }
    static void expectConnected(const Pipes& pipes, double height) {
        for (const auto& [y, pipe] : pipes) {
            // Exactly one reference means that the pipe was neither disconnected nor joined a
            // second time. The outlets are at x = 1, and the height is passed in because a new
            // family version may change it.
            EXPECT_EQ(pipe->getEndConnector(0)->getAllRefs().size(), 1);
            EXPECT_POINT(pipe->getEnd(0), {1, y, height});
        }
    }
};

// The new version moves the first outlet, and the array recreates the others.
TEST_F(RepeatedOutletsTest, AReloadedManifoldKeepsItsPipes) {
    ConnectorElem* outlet = drawOutlet();
    // The count includes the original, so the outlets are at y = 0, 1 and 2.
    file.change([&] { BaseArray::create(&file.doc, {outlet->getId()}, Trf::translation({0, 1, 0}), 3); });
    load();
    FamilySymbol* type = findType(nullptr);
    ASSERT_TRUE(type);
    change([&] { type->activateForAPI(); });
    // The instance is at the origin, so positions in the family and in the project are the same
    // numbers.
    const auto pipes = connectPipes(place(type, {0, 0, 0}));
    ASSERT_EQ(pipes.size(), 3u);
    // The outlets rise from 0.5 to 0.75. The pipes in the project have to follow, including those
    // at the two recreated outlets.
    file.change([&] { Drawing::move(outlet, {0, 0, 0.25}); });
    load();
    expectConnected(pipes, 0.75);
    ReportSinks::clear();  // families drawn without views have no preview
}

// The family is saved in the state of its smaller type. Adding a drain later must not disconnect any pipe.
TEST_F(RepeatedOutletsTest, TypesCanHaveMoreOutletsThanTheSavedFamily) {
    const ConnectorElem* outlet = drawOutlet();
    ElementId number;
    file.change([&] {
        auto* parameter = new ParamElemFamily(&file.doc, file.family->getId(), false);
        // The parameter element needs its id before the definition can be made with it. The
        // definition is then handed over to the element.
        number = file.doc.addElement(parameter);
        auto* definition = new ParamDefInt(number);
        definition->setName_("Outlets");
        parameter->acquireParamDef(definition);
        file.family->addUserParam(number, ParamStorage(2));
        // The count parameter takes over the number of copies, so the types below differ in their
        // number of outlets.
        BaseArray::create(&file.doc, {outlet->getId()}, Trf::translation({0, 1, 0}), 2)->setCountParam(number);
    });
    file.change([&] {
        file.addType("Two", {{number, ParamStorage(2)}});
        file.addType("Four", {{number, ParamStorage(4)}});
    });
    file.change([&] { EXPECT_EQ(file.family->setCurrentType(0), Err_Success); });
    load();
    FamilySymbol *two = findType("Two"), *four = findType("Four");
    ASSERT_TRUE(two && four);
    change([&] { two->activateForAPI(), four->activateForAPI(); });
    FamilyInstance* manifold = place(two, {0, 0, 0});
    EXPECT_EQ(getOutlets(manifold), (std::vector<double>{0, 1}));
    // The instance now has outlets at y = 2 and 3 that don't exist in the family as it was saved.
    change([&] { EXPECT_EQ(Drawing::changeType(manifold, four->getId()), Err_Success); });
    EXPECT_EQ(getOutlets(manifold), (std::vector<double>{0, 1, 2, 3}));
    const auto pipes = connectPipes(manifold);
    // The drain is on the opposite side at y = 2.5, between two outlets. The reloaded family then
    // has a connector that is new while the outlets at 2 and 3 come from the type's count, and the
    // pipes there must not be mixed up with it.
    file.change([&] { ConnectorElem::create(&file.doc, {0, 2.5, 0.5}, {-1, 0, 0}, ConnectorDomainType::Piping); });
    load();
    EXPECT_EQ(getOutlets(manifold), (std::vector<double>{0, 1, 2, 2.5, 3}));
    expectConnected(pipes, 0.5);
    ReportSinks::clear();
}

TEST_F(RepeatedOutletsTest, AParameterCanLeaveOutAnOutlet) {
    drawOutlet();
    file.change([&] {
        const ElementId hasDrain = file.addParameter("Drain", Owner<ParamDef>(new ParamDefYesNo), 1);
        ConnectorElem* drain = ConnectorElem::create(&file.doc, {1, 4, 0.5}, {1, 0, 0}, ConnectorDomainType::Piping);
        // Visibility decides whether the connector exists in a type at all. It isn't merely
        // hidden, as the lists of outlets below show.
        EXPECT_EQ(PEP::bindProp(drain, IS_VISIBLE_PARAM, hasDrain), Err_Success);
        file.addType("With", {});
        // The other type sets nothing and keeps the default of 1, so it has the drain at y = 4.
        file.addType("Without", {{hasDrain, 0}});
    });
    load();
    FamilySymbol *with = findType("With"), *without = findType("Without");
    change([&] { with->activateForAPI(), without->activateForAPI(); });
    EXPECT_EQ(getOutlets(place(with, {0, 0, 0})), (std::vector<double>{0, 4}));
    EXPECT_EQ(getOutlets(place(without, {0, 0, 0})), (std::vector<double>{0}));
    ReportSinks::clear();
}

TEST_F(RepeatedOutletsTest, ALampThatLosesItsConnectorLeavesItsCircuitWithAMessage) {
    ElementId isWired;
    file.change([&] {
        file.family->setFamilyCategoryId(OST_LightingFixtures);
        isWired = file.addParameter("Wired", Owner<ParamDef>(new ParamDefYesNo), 1);
        // As an instance parameter, it can be switched off for the one lamp without touching its
        // type.
        file.family->getDefaultParamsForWrite()->setInstanceParam(isWired, true);
        auto* connector = ConnectorElem::create(&file.doc, {0, 0, 0}, {0, 0, 1}, ConnectorDomainType::Electrical);
        EXPECT_EQ(PEP::bindProp(connector, IS_VISIBLE_PARAM, isWired), Err_Success);
    });
    load();
    FamilySymbol* type = findType(nullptr);
    ASSERT_TRUE(type);
    change([&] { type->activateForAPI(); });
    FamilyInstance* lamp = place(type, {0, 0, 0});
    change([&] {
        auto* circuit =
            draw(new HylSystem(&doc, ConnectorDomainType::Electrical, SystemClassification::Power, "Kitchen"));
        // The lamp is connected to the circuit by its one connector, so losing that connector
        // means losing the membership.
        EXPECT_EQ(circuit->addMember(getConnector(lamp, 0)), Err_Success);
    });
    // Earlier messages are cleared, so the count below covers the next change alone.
    doc.getFailures()->clearShown();
    change([&] {
        const IntegerParameterValue no(0);
        EXPECT_EQ(lamp->setParameterValue(findParameter(type, "Wired"), &no), Err_Success);
    });
    // This must stop the test if there is no message, since the next line reads the first one.
    ASSERT_EQ(doc.getFailures()->getShown().size(), 1u);
    EXPECT_TRUE(doc.getFailures()->getShown()[0].text.contains("no longer belongs to \"Kitchen\""));
    ReportSinks::clear();
}

// Each transaction removes the last outlet before it is used.
TEST_F(RepeatedOutletsTest, AnOutletThatIsGoneCantBeUsed) {
    const ConnectorElem* outlet = drawOutlet();
    ElementId number;
    file.change([&] {
        number = file.addParameter("Outlets", Owner<ParamDef>(new ParamDefInt), 5);
        BaseArray::create(&file.doc, {outlet->getId()}, Trf::translation({0, 1, 0}), 5)->setCountParam(number);
    });
    load();
    FamilySymbol* type = findType(nullptr);
    ASSERT_TRUE(type);
    change([&] { type->activateForAPI(); });
    FamilyInstance* manifold = place(type, {0, 0, 0});
    // The pointers are taken once and kept while the number of outlets shrinks. Later calls must
    // recognize a connector that no longer exists instead of using it.
    const Arr<Connector*> outlets = manifold->getConnectorManagerForWrite()->getConnectors(ConnectorType::End);
    ASSERT_EQ(outlets.size(), 5);
    MEPCurve *kept = addPipe({1, 0, 0.5}, {5, 0, 0.5}), *lost = addPipe({1, 3, 0.5}, {5, 3, 0.5});
    HylSystem* system = nullptr;
    change([&] {
        system = draw(new HylSystem(&doc, ConnectorDomainType::Piping, SystemClassification::OtherPipe, "Water"));
    });
    // One use for each round of the loop below, in order: outlet 4 gets a size, outlet 3 joins a
    // system and outlet 2 gets a pipe.
    const std::function<Err(Connector*)> uses[] = {
        [](Connector* gone) { return findConnectorModifier<MEPConnectorDataModifier>(gone)->setSize(0.1, 0.1); },
        [&](Connector* gone) { return system->addMember(gone); },
        [&](Connector* gone) { return lost->getEndConnector(0)->addRef(gone); }};
    for (int last = 4; last > 1; --last)
        change([&] {
            const IntegerParameterValue fewer(last);
            // A count of `last` leaves the outlets 0 to `last` - 1, so the one at index `last` is
            // the first to go. With `last` = 4 that is the fifth outlet, at y = 4.
            EXPECT_EQ(type->setParameterValue(findParameter(type, "Outlets"), &fewer), Err_Success);
            EXPECT_EQ(uses[4 - last](outlets[last]), Err_NotFound);
        });
    // After the loop the count is 2, and the first outlet must still accept a pipe.
    change([&] { EXPECT_EQ(kept->getEndConnector(0)->addRef(outlets[0]), Err_Success); });
    EXPECT_EQ(getOutlets(manifold), (std::vector<double>{0, 1}));
    ReportSinks::clear();
}

// The family shows its wide type. Another type gets a larger radius, so that its nozzles are elsewhere and larger at
// once.
TEST_F(RepeatedOutletsTest, OutletsStayInTheMiddleOfTheirNozzlesAndAreAsLarge) {
    file.change([&] {
        const ElementId pitch = file.addParameter("Pitch", 2), radius = file.addParameter("Radius", 0.25);
        const RefPlane *start = file.addPlane(1, 0), *middle = file.addPlane(1, 2), *low = file.addPlane(1, 1.75),
                       *high = file.addPlane(1, 2.25);
        // The planes start at y = 0, 2, 1.75 and 2.25. Pitch sets the distance from the start to
        // the middle and radius the distance to either edge, so the middle stays put when the
        // radius changes. Naming `std::tuple` in the first entry lets the other braces be
        // converted to the same type.
        for (const auto& [from, to, label] :
             {std::tuple(start, middle, pitch), {middle, low, radius}, {middle, high, radius}})
            file.addDimension(from, to, {0, 1, 0})->setSegParamId(file.evaluator, 0, label);
        const ExtrusionElem* nozzle =
            ExtrusionElem::create(&file.doc,
                                  file.addSketch(file.addSketchPlane(file.addPlane(2, 0)),
                                                 {{0, 1.75, 0}, {1, 1.75, 0}, {1, 2.25, 0}, {0, 2.25, 0}}),
                                  0, 1);
        const ConnectorElem* outlet =
            ConnectorElem::create(&file.doc, {0.5, 2, 1}, {0, 0, 1}, ConnectorDomainType::Piping);
        // The connector's radius and the nozzle's edges depend on the same parameter, so both must
        // change together.
        EXPECT_EQ(PEP::bindProp(file.doc.getElement(outlet->getId()), CONNECTOR_RADIUS, radius), Err_Success);
        BaseArray* row =
            BaseArray::create(&file.doc, {nozzle->getId(), outlet->getId()}, Trf::translation({0, 2, 0}), 3);
        // The pitch places the first nozzle and also sets the distance to the next. With 2 the
        // outlets are at 2, 4 and 6, with 3 at 3, 6 and 9.
        EXPECT_EQ(PEP::bindProp(row, ARRAY_DISTANCE, pitch), Err_Success);
        EXPECT_EQ(file.addType("Close"), Err_Success);
        EXPECT_EQ(file.addType("Wide", {{pitch, 3.0}}), Err_Success);
    });
    load();
    FamilySymbol* type = findType("Close");
    const FamilyInstance* manifold = place(type, {0, 0, 0});
    change([&] {
        // The nozzle of the placed type grows from y = 1.75 to 2.25 into y = 1.5 to 2.5. Its
        // middle remains at 2, so the outlets must be found at the close pitch and not at that of
        // the wide type shown in the file.
        const DoubleParameterValue radius(0.5);
        EXPECT_EQ(type->setParameterValue(findParameter(type, "Radius"), &radius), Err_Success);
    });
    EXPECT_EQ(getOutlets(manifold), (std::vector<double>{2, 4, 6}));
    for (const Connector* connector : manifold->getConnectorManager()->getConnectors(ConnectorType::End))
        EXPECT_NEAR(connector->getParameterValue(CONNECTOR_RADIUS)->asDouble(), 0.5, 1e-9);
    ReportSinks::clear();
}

// The box was drawn on an upright plane, so its top is one of its sides.
TEST_F(RepeatedOutletsTest, ConnectorsInARingStayOnTheirBoxes) {
    file.change([&] {
        const SketchPlane* back = file.addSketchPlane(file.addPlane(1, 3));
        const ExtrusionElem* box =
            ExtrusionElem::create(&file.doc, file.addSketch(back, {{0, 3, 0}, {2, 3, 0}, {2, 3, 1}, {0, 3, 1}}), 0, 1);
        const ConnectorElem* outlet =
            ConnectorElem::create(&file.doc, {1, 2.5, 1}, {0, 0, 1}, ConnectorDomainType::Piping);
        Trf turn;
        // A quarter turn about the vertical axis through the origin takes (x, y) to (-y, x), and
        // four of them fill the circle.
        turn.setToRotationAtPoint({}, {0, 0, 1}, std::numbers::pi / 2);
        ASSERT_TRUE(BaseArray::create(&file.doc, {box->getId(), outlet->getId()}, turn, 4));
    });
    // The first place is the outlet as drawn; the turn takes (1, 2.5) to (-2.5, 1), then to (-1,
    // -2.5) and (2.5, -1). The height stays 1.
    std::vector<XYZ> places{{1, 2.5, 1}, {-2.5, 1, 1}, {-1, -2.5, 1}, {2.5, -1, 1}};
    for (const ElementId id : file.doc.getElementTable().getIds(ConnectorElem::s_GetARunTimeClass())) {
        const Trf frame = file.doc.getElementAs<ConnectorElem>(id)->getFrame();
        EXPECT_POINT(frame.getZ(), (XYZ(0, 0, 1)));
        // Each connector crosses off the place where it is found, in whatever order they come. A
        // place that remains has no connector.
        std::erase_if(places, [&](const XYZ& place) { return vecAlmostEqual(place, frame.getOrigin(), 1e-6); });
    }
    EXPECT_TRUE(places.empty());
}

// One connector is on a side of the box, the other on its own plane.
TEST_F(RepeatedOutletsTest, ConnectorsMoveWithTheWholeFamilyContent) {
    ExtrusionElem* box = nullptr;
    const ConnectorElem *side = nullptr, *free = nullptr;
    file.change([&] {
        VarSketch* outline =
            file.addSketch(file.addSketchPlane(file.addLevel(0)), {{0, 0, 0}, {5, 0, 0}, {5, 2, 0}, {0, 2, 0}});
        box = ExtrusionElem::create(&file.doc, outline, 0, 1);
        // The box must have its faces before one of them can be looked up.
        file.doc.regenerate(RegenerateOptions("Box"));
        // Curve 1 is the second edge of the outline, from (5, 0) to (5, 2). Its tag leads to the
        // side face that the extrusion makes from it, the one at x = 5.
        const GeomRef face(box->getId(), box->getSideFaceId(outline->getTagOfCurveElement(outline->getCurveElemId(1))));
        side = ConnectorElem::create(
            &file.doc, file.draw(new SketchPlane(&file.doc, newGeomOnPlaneRef(face), ElementId()))->getId(),
            {5, 1, 0.5}, ConnectorDomainType::Piping);
        // This connector isn't tied to a face of the box, so it has to move on its own account.
        free = ConnectorElem::create(&file.doc, {0, 1, 0.5}, {-1, 0, 0}, ConnectorDomainType::Piping);
    });
    kvo::Set<ElementId> all;
    for (const ElementId id : file.doc.getAllElementIds())
        if (const Element* each = file.doc.getElement(id); each->isInAFamily() && !asKindOf<FamilyBase>(each) &&
                                                           !asKindOf<SketchPlane>(each) && !asKindOf<Level>(each))
            all.insert(id);
    const auto expectAt = [&](const XYZ& atSide, const XYZ& atFree) {
        EXPECT_POINT(side->getFrame().getOrigin(), (atSide));
        EXPECT_POINT(free->getFrame().getOrigin(), (atFree));
    };
    // The three transformations build on each other. The shift by (2, 3) takes (5, 1) to (7, 4)
    // and (0, 1) to (2, 4).
    file.change([&] { EXPECT_EQ(transformElements(&file.doc, all, Trf::translation({2, 3, 0})), Err_Success); });
    expectAt({7, 4, 0.5}, {2, 4, 0.5});
    // The mirror plane is at y = 7, so y = 4 becomes 14 - 4 = 10 and x stays.
    file.change([&] { EXPECT_EQ(mirrorElements(&file.doc, all, Plane(XYZ(0, 1, 0), XYZ(0, 7, 0))), Err_Success); });
    expectAt({7, 10, 0.5}, {2, 10, 0.5});
    file.change([&] {
        // The axis is at (2, 0). Relative to it the side connector is at (5, 10), which turns to
        // (-10, 5) and gives (-8, 5); the free one goes from (0, 10) to (-10, 0) and gives (-8,
        // 0).
        EXPECT_EQ(rotateElements(&file.doc, all, GLine({2, 0, 0}, {2, 0, 1}), std::numbers::pi / 2), Err_Success);
    });
    expectAt({-8, 5, 0.5}, {-8, 0, 0.5});
    ReportSinks::clear();
}

}  // namespace
