// Fittings loaded from family files, with sizes per instance, and reloaded with different connectors.
#include "Connectors/FamilyConnectorEnumerations.h"
#include "Ductory/ConnectorElem.h"
#include "Ductory/MEPConnectorDataModifier.h"
#include "Ductory/MEPCurve.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/ConfirmFamilyReload.h"
#include "TovelDB/Families/LoadFamAuxData.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/ManageDocTemplates.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "Types/FamilySymbol.h"
#include "tests/Loading/FamilyFile.h"
#include "tests/support/TempFile.h"

#include <gtest/gtest.h>

namespace {

// Draws a family, saves it to a file, loads it into a project and places and connects an instance.
// Many tests then load another version from the same path, which replaces the family in the
// project, and check that pipes keep the connector at their place even if its index has changed.
// Connections that can't be kept have to be reported, and the others must not cause messages. The
// connectors come from the placed instance, so the family has to be loaded and placed before
// anything is joined.
struct LoadedFittingsTest : testing::Test {
    FamilyFile fitting;
    TempFile folder;
    ADocument project;

    // The style settings are made in a change of their own, before a family is loaded. The second
    // project in the last test gets them in the same way.
    LoadedFittingsTest() {
        World::changeIn(&project, [&] { initStyleSettings(&project, UnitSystem::Metric); });
    }
    // The path is the same for each save, so loading it a second time meets the family that is
    // already there.
    AString getPath() const { return (folder.folder + "/Fitting.zpk").c_str(); }
    ConnectorElem* addEnd(const XYZ& at, const XYZ& facing, ConnectorDomainType::Enum domain) {
        return ConnectorElem::create(&fitting.doc, at, facing, domain);
    }
    // Saves the family as it is now and then loads that file, so edits made since the last call
    // are included. A failed assertion leaves just this method, and the test goes on.
    void load(ADocument* into) {
        ASSERT_EQ(DocumentFile::saveAs(&fitting.doc, getPath()), Err_Success);
        ElementId familyId;
        ASSERT_EQ(ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(into, getPath(), &familyId, nullptr),
                  Err_Success);
        claimReport("Uugh - could not find a preview-worthy view");
    }
    // Places the first type in the table of the document. This suits families with a single type;
    // a test that needs a certain type has to place it in another way.
    static FamilyInstance* place(ADocument* doc, XYZ at) {
        FamilyInstance* placed = nullptr;
        // All types are activated in a change of their own, before one of them is used to create
        // the instance.
        World::changeIn(doc, [&] {
            for (const ElementId id : doc->getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()))
                doc->getElementAs<FamilySymbol>(id)->activateForAPI();
        });
        World::changeIn(doc, [&] {
            const ElementId type = *doc->getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()).begin();
            placed = FamilyInstance::create(doc, at.data(), type);
            doc->addElement(placed);
        });
        return placed;
    }
    MEPCurve* addCurve(ConnectorDomainType::Enum domain, const XYZ& from, const XYZ& to) {
        MEPCurve* curve = nullptr;
        World::changeIn(&project, [&] {
            curve = new MEPCurve(&project, domain, from, to);
            project.addElement(curve);
        });
        return curve;
    }
    void join(Connector* one, Connector* other) {
        // Stops before the change if a connector is missing, for instance if the family was loaded
        // without it.
        ASSERT_TRUE(one && other);
        World::changeIn(&project, [&] { one->addRef(other); });
    }
};

// Width and height are instance parameters that drive both connectors of a bend.
TEST_F(LoadedFittingsTest, BendsTakeTheSizeOfTheirDuct) {
    fitting.change([&] {
        fitting.family->setFamilyCategoryId(OST_DuctFitting);
        const ElementId width = fitting.addParameter("Width", 2), height = fitting.addParameter("Height", 1);
        // As instance parameters, width and height can differ from one placed bend to the next, so
        // a bend can follow its duct without changing its type.
        for (const ElementId param : {width, height})
            fitting.family->getDefaultParamsForWrite()->setInstanceParam(param, true);
        // The planes are at y = 0 and y = 2, where the two long edges of the outline are tied to
        // them.
        RefPlane *near = fitting.addPlane(1, 0), *far = fitting.addPlane(1, 2);
        VarSketch* outline = fitting.addSketch(fitting.addSketchPlane(fitting.addLevel(0)),
                                               {{0, 0, 0}, {1, 0, 0}, {1, 2, 0}, {0, 2, 0}});
        fitting.addDimension(near, outline->getCurveElem(0), {0, 1, 0}, outline, true);
        fitting.addDimension(far, outline->getCurveElem(2), {0, 1, 0}, outline, true);
        // The distance between the planes is taken from the width, so a new width moves a plane,
        // and the edge of the outline goes with it.
        fitting.addDimension(near, far, {0, 1, 0})->setSegParamId(fitting.evaluator, 0, width);
        ExtrusionElem::create(&fitting.doc, outline, 0, 1);
        // Both connectors are bound to the same two parameters. A size that arrives at one of them
        // therefore has to show up at the other one.
        for (const double x : {-1.0, 1.0}) {
            ConnectorElem* connector = addEnd({x, 0, 0}, {x, 0, 0}, ConnectorDomainType::Hvac);
            connector->setProfile(ConnectorProfileType::Rectangular);
            PEP::bindProp(connector, CONNECTOR_WIDTH, width);
            PEP::bindProp(connector, CONNECTOR_HEIGHT, height);
        }
    });
    load(&project);
    FamilyInstance* bend = place(&project, {10, 0, 0});
    ASSERT_TRUE(bend->getConnectorManager());
    MEPCurve* duct = addCurve(ConnectorDomainType::Hvac, {0, 0, 0}, {9, 0, 0});
    // The duct gets the default size of the bend before they are joined, so the first check starts
    // from matching sizes.
    World::changeIn(&project, [&] { duct->setProfile(ConnectorProfileType::Rectangular, 2, 1); });
    join(duct->getEndConnector(1), bend->getConnectorManager()->getAt(0));
    // Looks at connector 1, while the duct is at connector 0, so the size must have passed through
    // the parameters. The block is 1 long and 1 high, so its volume equals the width: 2 at first,
    // then 3.
    const auto expectWidth = [&](double width) {
        const auto* data = findConnectorModifier<MEPConnectorDataModifier>(bend->getConnectorManager()->getAt(1));
        double size[2] = {0, 0};
        EXPECT_EQ(data->getSize(size[0], size[1]), Err_Success);
        EXPECT_NEAR(size[0], width, 1e-9);
        EXPECT_NEAR(size[1], 1, 1e-9);
        EXPECT_NEAR(Drawing::volumeOfAll(bend), width, 1e-6);
    };
    expectWidth(2);
    World::changeIn(&project, [&] { duct->setSize(3, 1); });
    expectWidth(3);
    // The bend was resized in the same change as the duct, so one undo has to bring back both its
    // connectors and its shape.
    project.getTransactions().undo();
    expectWidth(2);
}

TEST_F(LoadedFittingsTest, EachTypeReportsItsOwnJoint) {
    fitting.change([&] {
        fitting.family->setFamilyCategoryId(OST_PipeFitting);
        ConnectorElem* end = addEnd({0, 0, 0}, {-1, 0, 0}, ConnectorDomainType::Piping);
        // The joint is an integer parameter that the connector is bound to, so each type can have
        // its own value, 1 or 2.
        const ElementId joint = fitting.addParameter("Joint", Owner<ParamDef>(new ParamDefInt), ParamStorage(1));
        EXPECT_EQ(PEP::bindProp(end, CONNECTOR_JOINT_TYPE, joint), Err_Success);
        fitting.addType("Threaded", {{joint, ParamStorage(1)}});
        fitting.addType("Flanged", {{joint, ParamStorage(2)}});
    });
    load(&project);
    // The types are named after the text that their joint is expected to give, so the name serves
    // as the expected value. No instance is needed, as the parameter is read from the type.
    for (const char* name : {"Threaded", "Flanged"})
        EXPECT_EQ(Drawing(&project).findType("Fitting", name)->getParameterValue(PIPING_CONNECTION_TYPE)->asString(),
                  name);
}

TEST_F(LoadedFittingsTest, ReloadingReportsPipesThatLoseTheirConnector) {
    // The number of connectors that are left after the reload. The family losing one connector and
    // losing all of them are both tried.
    for (const int left : {1, 0}) {
        SCOPED_TRACE(left);
        ConnectorElem* ends[2];
        fitting.change([&] {
            fitting.family->setFamilyCategoryId(OST_PipeFitting);
            // 2 * i - 1 gives -1 and 1, so the ends are on opposite sides and face outwards.
            for (const int i : {0, 1})
                ends[i] = addEnd({2.0 * i - 1, 0, 0}, {2.0 * i - 1, 0, 0}, ConnectorDomainType::Piping);
        });
        load(&project);
        FamilyInstance* valve = place(&project, {10, 0, 0});
        // The pipe starts at 10 + 1 = 11, at connector 1, which is deleted in both rounds.
        const MEPCurve* pipe = addCurve(ConnectorDomainType::Piping, {11, 0, 0}, {20, 0, 0});
        join(pipe->getEndConnector(0), valve->getConnectorManager()->getAt(1));
        fitting.change([&] {
            // Deletes from the last end down: with 1 left just ends[1] goes, with 0 left ends[0]
            // follows.
            for (int i = 1; i >= left; --i)
                fitting.doc.deleteElementAndChildren(ends[i]->getId());
        });
        load(&project);
        EXPECT_TRUE(pipe->getEndConnector(0)->getAllRefs().empty());
        bool isTold = false;
        // Searches all the messages for the text, as others may be shown along with it.
        for (const auto& shown : project.getFailures()->getShown())
            isTold = isTold || shown.text.contains("will be disconnected");
        EXPECT_TRUE(isTold);
        // Removes the end that was left, so that the next round starts with an empty family and
        // its two new ends get the indices 0 and 1 again.
        fitting.change([&] {
            if (left)
                fitting.doc.deleteElementAndChildren(ends[0]->getId());
        });
    }
}

// Draws a valve whose first connector is at `first`, and the other one opposite.
static void addEnds(FamilyFile* file, double first) {
    // The connectors get their indices in the order of creation. With -1 connector 0 is on the
    // left, with 1 it is on the right, and the valve looks the same in both cases.
    file->change([&] {
        file->family->setFamilyCategoryId(OST_PipeAccessory);
        for (const double x : {first, -first})
            ConnectorElem::create(&file->doc, {x, 0, 0}, {x, 0, 0}, ConnectorDomainType::Piping);
    });
}

// The family hasn't been used yet, and has the same connectors in a different order.
TEST_F(LoadedFittingsTest, PipesKeepTheirSideOnANewlyLoadedValve) {
    addEnds(&fitting, -1);
    load(&project);
    FamilyInstance* valve = place(&project, {10, 0, 0});
    const MEPCurve* pipe = addCurve(ConnectorDomainType::Piping, {0, 0, 0}, {9, 0, 0});
    join(pipe->getEndConnector(1), valve->getConnectorManager()->getAt(0));

    // Saved under another name, so this is loaded as a second family next to the first one and
    // doesn't replace it.
    FamilyFile other;
    addEnds(&other, 1);
    const AString path = (folder.folder + "/Other.zpk").c_str();
    ASSERT_EQ(DocumentFile::saveAs(&other.doc, path), Err_Success);
    // The family is loaded and its type used in the same change, so the type has had no chance to
    // be activated or placed before.
    World::changeIn(&project, [&] {
        Drawing drawing(&project);
        ASSERT_EQ(drawing.load(path), Err_Success);
        Drawing::changeType(valve, drawing.findType("Other", "Other")->getId());
    });
    claimReport("Uugh - could not find a preview-worthy view");
    // Connector 0 of the new valve is at 11. A pipe that kept its index would have been drawn
    // there; it has to stay at 9, which is connector 1 now.
    EXPECT_TRUE(vecAlmostEqual(pipe->getEnd(1), {9, 0, 0}, 1e-6)) << pipe->getEnd(1).x;
}

// The boiler was drawn again, starting with its drain.
TEST_F(LoadedFittingsTest, PipesKeepTheirNozzleInANewVersionWithAnotherOrder) {
    const auto addNozzles = [](FamilyFile* file, const std::vector<double>& heights) {
        file->change([&] {
            file->family->setFamilyCategoryId(OST_MechanicalEquipment);
            for (const double height : heights)
                ConnectorElem::create(&file->doc, {1, 0, height}, {1, 0, 0}, ConnectorDomainType::Piping);
        });
    };
    addNozzles(&fitting, {3, 2});
    load(&project);
    FamilyInstance* boiler = place(&project, {10, 0, 0});
    // The pipes start at the nozzles: pipe 0 at the height 3 and pipe 1 at 2, in the order of the
    // nozzles.
    const MEPCurve* pipes[] = {addCurve(ConnectorDomainType::Piping, {11, 0, 3}, {20, 0, 3}),
                               addCurve(ConnectorDomainType::Piping, {11, 0, 2}, {20, 0, 2})};
    for (const int i : {0, 1})
        join(pipes[i]->getEndConnector(0), boiler->getConnectorManager()->getAt(i));
    // A separate document drawn from scratch, not an edited copy, so its nozzles are new elements.
    // The path is the same, so it still counts as a new version of the family.
    FamilyFile again;
    addNozzles(&again, {0.5, 3, 2});
    ASSERT_EQ(DocumentFile::saveAs(&again.doc, getPath()), Err_Success);
    World::changeIn(&project, [&] { ASSERT_EQ(Drawing(&project).load(getPath()), Err_Success); });
    claimReport("Uugh - could not find a preview-worthy view");
    // The new nozzle at 0.5 comes first and shifts the others by one. Pipes that kept their index
    // would move from 3 to 0.5 and from 2 to 3.
    for (const int i : {0, 1}) {
        EXPECT_TRUE(vecAlmostEqual(pipes[i]->getEnd(0), {11, 0, 3.0 - i}, 1e-6)) << pipes[i]->getEnd(0).z;
        ASSERT_EQ(pipes[i]->getEndConnector(0)->getAllRefs().size(), 1);
        // The nozzle of pipe i is now at position i + 1, and the expected index is one more than
        // that: 2 for the first pipe and 3 for the second.
        EXPECT_EQ(pipes[i]->getEndConnector(0)->getAllRefs()[0].m_index, i + 2);
    }
    EXPECT_TRUE(project.getFailures()->getShown().empty());
}

// The type that was placed first has no drain, and the new version starts with it.
TEST_F(LoadedFittingsTest, PipesKeepTheirNozzleInANewVersionAlthoughAnotherTypeHidesIt) {
    const auto draw = [](FamilyFile* file, const std::vector<double>& heights) {
        file->change([&] {
            file->family->setFamilyCategoryId(OST_MechanicalEquipment);
            // The parameter decides whether the nozzle at the height 0 is visible. It is off in
            // the small type and on in the large one, so the same family has one connector or two,
            // depending on the type.
            const ElementId drain = file->addParameter("Drain", Owner<ParamDef>(new ParamDefYesNo), 1);
            for (const double height : heights) {
                auto* nozzle =
                    ConnectorElem::create(&file->doc, {1, 0, height}, {1, 0, 0}, ConnectorDomainType::Piping);
                if (height == 0) {
                    EXPECT_EQ(PEP::bindProp(nozzle, IS_VISIBLE_PARAM, drain), Err_Success);
                }
            }
            file->addType("Small", {{drain, 0}});
            file->addType("Large", {{drain, 1}});
        });
    };
    // The flow at 3 comes first here and the drain second. The new version below has them the
    // other way round.
    draw(&fitting, {3, 0});
    load(&project);
    Drawing drawing(&project);
    const MEPCurve* pipe = addCurve(ConnectorDomainType::Piping, {11, 0, 0}, {20, 0, 0});
    for (const char* type : {"Small", "Large"}) {
        // The small boiler is placed first, at y = 9, out of the way of the drain pipe. The large
        // one is at y = 0, where that pipe starts at its drain.
        const XYZ at(10, *type == 'S' ? 9 : 0, 0);
        FamilyInstance* boiler = nullptr;
        // The type is chosen by name, since the fixture's `place` would use the first type both
        // times.
        World::changeIn(
            &project, [&] { boiler = asKindOf<FamilyInstance>(drawing.place(drawing.findType("Fitting", type), at)); });
        // The small boiler has no connector 1, because its drain is hidden.
        if (*type == 'L')
            join(pipe->getEndConnector(0), boiler->getConnectorManager()->getAt(1));
        const MEPCurve* flow = addCurve(ConnectorDomainType::Piping, at + XYZ(1, 0, 3), at + XYZ(9, 0, 3));
        join(flow->getEndConnector(0), boiler->getConnectorManager()->getAt(0));
    }
    FamilyFile again;
    draw(&again, {0, 3});
    ASSERT_EQ(DocumentFile::saveAs(&again.doc, getPath()), Err_Success);
    World::changeIn(&project, [&] { ASSERT_EQ(drawing.load(getPath()), Err_Success); });
    claimReport("Uugh - could not find a preview-worthy view");
    // The order of the connectors can't be judged by the small boiler, which shows just one of
    // them. The pipe at the large one's drain has to stay connected all the same, though its index
    // goes from 1 to 0.
    EXPECT_EQ(pipe->getEndConnector(0)->getAllRefs().size(), 1);
    EXPECT_TRUE(project.getFailures()->getShown().empty());
}

// A boiler with nozzles at the heights 3 and 2, a pipe at each, and then a new version with nozzles at other heights.
struct RenewedBoilerTest : LoadedFittingsTest {
    // Leaves the project as it is after the new version with nozzles at `heights` was loaded, with
    // the two pipes in `pipes`. The heights are also the order of the new nozzles.
    void renew(const std::vector<double>& heights) {
        fitting.change([&] {
            fitting.family->setFamilyCategoryId(OST_MechanicalEquipment);
            // Nozzle 0 is at 3 and nozzle 1 at 2; the pipes below use the same formula, so pipe i
            // starts at nozzle i.
            for (const int i : {0, 1})
                addEnd({1, 0, 3.0 - i}, {1, 0, 0}, ConnectorDomainType::Piping);
        });
        load(&project);
        FamilyInstance* boiler = place(&project, {10, 0, 0});
        for (const int i : {0, 1}) {
            pipes[i] = addCurve(ConnectorDomainType::Piping, {11, 0, 3.0 - i}, {20, 0, 3.0 - i});
            join(pipes[i]->getEndConnector(0), boiler->getConnectorManager()->getAt(i));
        }
        FamilyFile again;
        again.change([&] {
            again.family->setFamilyCategoryId(OST_MechanicalEquipment);
            for (const double height : heights)
                ConnectorElem::create(&again.doc, {1, 0, height}, {1, 0, 0}, ConnectorDomainType::Piping);
        });
        ASSERT_EQ(DocumentFile::saveAs(&again.doc, getPath()), Err_Success);
        World::changeIn(&project, [&] { ASSERT_EQ(Drawing(&project).load(getPath()), Err_Success); });
        claimReport("Uugh - could not find a preview-worthy view");
    }
    // Expects exactly one message, so a pipe that kept its nozzle must not be reported as well.
    // The number is asserted before the first message is read.
    void expectPipesAt(double first, double second, const char* message) {
        EXPECT_TRUE(vecAlmostEqual(pipes[0]->getEnd(0), {11, 0, first}, 1e-6)) << pipes[0]->getEnd(0).z;
        EXPECT_TRUE(vecAlmostEqual(pipes[1]->getEnd(0), {11, 0, second}, 1e-6)) << pipes[1]->getEnd(0).z;
        ASSERT_EQ(project.getFailures()->getShown().size(), 1u);
        EXPECT_TRUE(project.getFailures()->getShown()[0].text.contains(message));
    }
    // Null until `renew` has drawn them, so the checks have to come after it.
    MEPCurve* pipes[2] = {};
};

// The first nozzle is gone, so the second one has its index.
TEST_F(RenewedBoilerTest, PipesDoNotChangeToAnotherNozzleWhenTheirsIsGone) {
    renew({2});
    // The pipe at 3 stays where it was instead of moving down to the nozzle at 2, which already
    // has its own pipe.
    expectPipesAt(3, 2, "will be disconnected");
    // The expected number is i: none for the first pipe, whose nozzle is gone, and one for the
    // second.
    for (const int i : {0, 1})
        EXPECT_EQ(pipes[i]->getEndConnector(0)->getAllRefs().size(), i);
}

// The first nozzle may be gone or have moved down.
TEST_F(RenewedBoilerTest, PipesThatChangeToAnotherNozzleInANewVersionAreReported) {
    renew({2, 1});
    // The second pipe keeps the nozzle at 2, although that is number 0 now. This leaves the one at
    // 1 for the first pipe, which moves down from 3 and is reported.
    expectPipesAt(1, 2, "the nearest one");
}

// Both ends of each connection get another index.
TEST_F(LoadedFittingsTest, ValvesInSeriesStayConnectedInANewVersionWithAnotherOrder) {
    addEnds(&fitting, -1);
    load(&project);
    FamilyInstance* valves[3];
    // The valves are at 0, 2 and 4 and reach 1 to each side, so they touch at 1 and 3.
    for (const int i : {0, 1, 2})
        valves[i] = place(&project, {2.0 * i, 0, 0});
    for (const int i : {0, 1})
        join(valves[i]->getConnectorManager()->getAt(1), valves[i + 1]->getConnectorManager()->getAt(0));
    FamilyFile again;
    // Connector 0 is on the right now. The joint between two valves, once connector 1 with
    // connector 0, has to become connector 0 with connector 1.
    addEnds(&again, 1);
    ASSERT_EQ(DocumentFile::saveAs(&again.doc, getPath()), Err_Success);
    World::changeIn(&project, [&] { ASSERT_EQ(Drawing(&project).load(getPath()), Err_Success); });
    claimReport("Uugh - could not find a preview-worthy view");
    // If the connections kept their indices, they would join ends that lie apart, and valves would
    // have to move to close the gaps.
    for (const int i : {0, 1, 2})
        EXPECT_NEAR(valves[i]->getTrf().getOrigin().x, 2 * i, 1e-6);
    EXPECT_TRUE(project.getFailures()->getShown().empty());
}

TEST_F(LoadedFittingsTest, ReloadedElbowsGainAConnectorAndKeepTheirPipes) {
    fitting.change([&] {
        fitting.family->setFamilyCategoryId(OST_PipeFitting);
        addEnd({-1, 0, 0}, {-1, 0, 0}, ConnectorDomainType::Piping);
        addEnd({0, 1, 0}, {0, 1, 0}, ConnectorDomainType::Piping);
    });
    load(&project);
    FamilyInstance* elbow = place(&project, {10, 0, 0});
    ASSERT_EQ(elbow->getConnectorManager()->numConnectors(), 2);
    const MEPCurve *p = addCurve(ConnectorDomainType::Piping, {0, 0, 0}, {9, 0, 0}),
                   *q = addCurve(ConnectorDomainType::Piping, {10, 1, 0}, {10, 7, 0});
    join(p->getEndConnector(1), elbow->getConnectorManager()->getAt(0));
    join(q->getEndConnector(0), elbow->getConnectorManager()->getAt(1));

    // The new connector is added after the other two, so these keep the indices 0 and 1 that the
    // check expects.
    fitting.change([&] { addEnd({1, 0, 0}, {1, 0, 0}, ConnectorDomainType::Piping); });
    load(&project);
    // Finds the elements by their ids in the given document, because the reopened file has its own
    // objects. The pointers from the project serve just to supply the ids.
    const auto check = [&](const ADocument& doc) {
        const auto* placed = doc.getElementAs<FamilyInstance>(elbow->getId());
        ASSERT_TRUE(placed && placed->getConnectorManager());
        const ConnectorManager& connectors = *placed->getConnectorManager();
        ASSERT_EQ(connectors.numConnectors(), 3);
        EXPECT_EQ(connectors.findConnectorWhereConnected(p->getId(), ConnectorType::End), connectors.getAt(0));
        EXPECT_EQ(connectors.findConnectorWhereConnected(q->getId(), ConnectorType::End), connectors.getAt(1));
        // The pipe from 0 to 9 must not be stretched or shortened by the reload.
        EXPECT_NEAR(doc.getElementAs<MEPCurve>(p->getId())->getLength(), 9, 1e-9);
    };
    check(project);
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&project, file.path), Err_Success);
    // The opened document is a temporary that lasts until the end of this statement, so it
    // outlives the check.
    check(*DocumentFile::open(file.path).document);

    // A project that hasn't seen the family with two connectors, so the three found here come from
    // the file alone and not from a reload.
    ADocument empty;
    World::changeIn(&empty, [&] { initStyleSettings(&empty, UnitSystem::Metric); });
    load(&empty);
    EXPECT_EQ(place(&empty, {0, 0, 0})->getConnectorManager()->numConnectors(), 3);
}

}  // namespace
