// Joins, moves, turns, retypes, copies and deletes pipes, elbows, tees, valves and sprinklers at random, in runs,
// branches and closed loops on two storeys with changing heights. After every step, joined connectors must refer to
// each other and coincide, also after undo and in a reopened file. To add a kind of edit, add a row to `edits`. More
// seeds find more.
#include "Connectors/FamilyConnectorControl.h"
#include "Ductory/HylSystem.h"
#include "Kernova/Datums/PlaneRef.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Ostrel/IsOneOf.h"
#include "Pictal/Pick.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Helpers/DeletePicks.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParamValues.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/Transaction.h"
#include "tests/Connectors/PipedProject.h"
#include "tests/Loading/FamilyFile.h"
#include "tests/support/RandomEdits.h"
#include "tests/support/TempFile.h"

namespace {

// The network is edited blindly, and its consistency is judged afterwards instead of comparing it
// with an expected result. Edits pick their targets afresh from the document through
// `getConnectors`, `anyFree`, `choose` and `any`, and do nothing if they find no suitable one.
// `checkJoins` then walks the end connectors and compares both sides of their references, while
// `checkPlace` compares a fitting's connectors with its type. The constructor has to place the
// first pieces and make the plan before an edit runs, because growth starts from free connectors
// and `clickOne` needs a view. The flow fixture further down inherits all this, adds a source and
// consumers, and compares the stored flows with recalculated ones.
struct RandomPipesTest : PipedProject, testing::WithParamInterface<int>, RandomEdits {
    const End left{{-1, 0, 0}, {-1, 0, 0}}, right{{1, 0, 0}, {1, 0, 0}}, back{{0, 1, 0}, {0, 1, 0}},
        front{{0, -1, 0}, {0, -1, 0}};
    // Connector 0 of a fitting comes first in its list and faces -X, because `grow` joins that
    // one. Small has arms of 0.5 and Large of 1, so a change between them moves the connectors and
    // the pipes on them must follow.
    FamilySymbol* small =
        addRoundFitting("Small", PartType::Elbow, {{{-0.5, 0, 0}, {-1, 0, 0}}, {{0, 0.5, 0}, {0, 1, 0}}}, 0.1);
    FamilySymbol* large = addRoundFitting("Large", PartType::Elbow, {left, back}, 0.2);
    FamilySymbol* tee = addRoundFitting("Tee", PartType::Tee, {left, right, back}, 0.1);
    FamilySymbol* cross = addRoundFitting("Cross", PartType::Cross, {left, right, back, front}, 0.2);
    FamilySymbol* sprinkler =
        addFitting("Sprinkler", OST_Sprinklers, ConnectorDomainType::Piping, {{{-0.2, 0, 0}, {-1, 0, 0}}});

    // This runs before the constructor's body. That works because the base classes are complete by
    // then and `addValve` uses no member declared below it.
    FamilySymbol* valve = addValve();

    // The distance between its connectors is an instance parameter. The family is loaded from a file.
    FamilySymbol* addValve() {
        FamilyFile valve;
        valve.change([&] {
            valve.family->setFamilyCategoryId(OST_PipeFitting);
            const ElementId length = valve.addParameter("Length", 1);
            // As an instance parameter, the length can differ between two valves of the same type,
            // which `lengthenValve` relies on.
            valve.family->getDefaultParamsForWrite()->setInstanceParam(length, true);
            const ExtrusionElem* body =
                ExtrusionElem::create(&valve.doc,
                                      valve.addSketch(valve.addSketchPlane(valve.addPlane(0, 0)),
                                                      {{0, -0.2, -0.2}, {0, 0.2, -0.2}, {0, 0.2, 0.2}, {0, -0.2, 0.2}}),
                                      0, 1);
            // The far end of the body follows Length, which starts at 1. A valve with length 2
            // therefore ends at x = 2 in its own coordinates, while its start stays at 0.
            PEP::bindProp(valve.doc.getElement(body->getId()), ExtrusionElem::getEndParamId(1), length);
            ConnectorElem::create(&valve.doc, {0, 0, 0}, {-1, 0, 0}, ConnectorDomainType::Piping);
            // The body needs its geometry before its end face can be referred to in the next
            // statement.
            valve.doc.regenerate(RegenerateOptions("Valve"));
            // The outlet's sketch plane refers to the end face and not to a fixed position, so the
            // outlet moves along when the length changes. The first connector above is fixed at
            // the origin.
            const auto* outlet = valve.draw(new SketchPlane(
                &valve.doc, newGeomOnPlaneRef(GeomRef(body->getId(), body->getEndFaceId(1))), ElementId()));
            ConnectorElem::create(&valve.doc, outlet->getId(), {1, 0, 0}, ConnectorDomainType::Piping);
            valve.addType("Valve");
        });
        // The folder object lives until the method returns, so it outlasts both saving and
        // loading.
        const TempFile folder;
        const AString path = (folder.folder + "/Valve.family").c_str();
        EXPECT_EQ(DocumentFile::saveAs(&valve.doc, path), Err_Success);
        change([&] { EXPECT_EQ(load(path), Err_Success) << reason; });
        auto* type = asKindOf<FamilySymbol>(findType("Valve", "Valve"));
        change([&] { type->activateForAPI(); });
        return type;
    }

    // Base classes are built in the order of their list, so `doc` exists when `RandomEdits` gets
    // its address. The test parameter is the seed. The three pieces placed here have 2 + 3 + 2 = 7
    // free connectors, from which the first pipes can grow.
    RandomPipesTest() : RandomEdits(&doc, GetParam()) {
        change([&] { addLevel(1); });
        place(small, {2, 2, 0});
        place(tee, {9, 4, 0});
        place(valve, {5, 7, 0});
        // `clickOne` creates its controls for this view.
        change([&] { plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId())); });
    }

    // The list is gathered anew on each call, since edits add and delete elements. It asks for end
    // connectors, so the surface connector of the tank in the flow test is not among the ones to
    // grow from.
    Arr<Connector*> getConnectors() {
        Arr<Connector*> all;
        for (const ElementId id : doc.getAllElementIds())
            if (Element* element = doc.getElement(id); element->getConnectorManagerForWrite())
                all.append(element->getConnectorManagerForWrite()->getConnectors(ConnectorType::End));
        return all;
    }
    // Just physical joins make a connector occupied; one with nothing but logical references still
    // counts as free. The result is null if none is free, and two calls in a row may return the
    // same connector.
    Connector* anyFree() {
        Arr<Connector*> free;
        for (Connector* connector : getConnectors())
            if (!connector->ownerPtr()->getConnectorManager()->isOccupied(connector->connectorId(),
                                                                          ConnectorType::MaskPhysical))
                free.append(connector);
        return free.empty() ? nullptr : free[roll(free.size())];
    }

    // ---- Edits
    // Adds a matching piece to a pipe, or a pipe to a piece.
    void grow() {
        // The new element is first put where its connector coincides with the free one and is
        // joined after that, so that the join itself has nothing to move.
        Connector* from = anyFree();
        Trf there;
        // A result other than success is nonzero, so a connector without a coordinate system ends
        // the edit here.
        if (!from || from->getCoordinateSystem(&there))
            return;
        const XYZ at = there.getOrigin(), way = there.getZ();
        if (!asKindOf<MEPCurve>(from->ownerPtr())) {
            // The pipe leaves the piece in the direction its connector faces and is 1 to 6 long.
            auto* pipe = draw(new MEPCurve(&doc, ConnectorDomainType::Piping, at, at + (1.0 + roll(6)) * way));
            from->addRef(pipe->getEndConnector(0));
            return;
        }
        // A sloping direction such as (0.6, 0, 0.8) becomes (1, 0, 0). A vertical one leaves a
        // zero vector, which can't be made a unit vector, so nothing is added to the end of a
        // riser.
        XYZ flat(way.x, way.y, 0);  // pieces are placed upright
        if (vecUnit(&flat) != Err_Success)
            return;
        // The number is the distance from connector 0 to the origin of the piece and must agree
        // with the families above. The valve has 0 because its first connector is at its origin. A
        // new row also needs a larger roll below.
        const std::pair<FamilySymbol*, double> pieces[] = {
            {small, 0.5}, {large, 1}, {tee, 1}, {sprinkler, 0.2}, {valve, 0}};
        const auto& [type, reach] = pieces[roll(5)];
        // With a pipe ending at (4, 2, 0) in the direction (1, 0, 0), a large elbow gets its
        // origin at (5, 2, 0). Its connector 0, at -1 on its own X axis, is then at (4, 2, 0)
        // again.
        XYZ origin = at + reach * flat;
        FamilyInstance* piece = draw(FamilyInstance::create(&doc, origin.data(), type->getId()));
        // This turns the piece's X axis into the pipe's direction. It has to come before the join,
        // as connector 0 would otherwise be on the wrong side unless the pipe runs along X.
        piece->setInstRefDir(flat);
        from->addRef(getConnector(piece, 0));
    }
    void close() {
        // Joining two free connectors with a straight pipe closes a loop if they already belong to
        // the same run. Both may come from one element, which is left alone, as are points less
        // than 0.5 apart. The condition fills `start` and `end` before it measures the distance.
        Connector *from = anyFree(), *to = anyFree();
        XYZ start, end;
        if (!from || !to || from->ownerId() == to->ownerId() || from->getOrigin(&start) || to->getOrigin(&end) ||
            vecDist(start, end) < 0.5)
            return;
        auto* pipe = draw(new MEPCurve(&doc, ConnectorDomainType::Piping, start, end));
        // The new pipe is joined to pieces. At the end of another pipe it merely ends at the same
        // point, without a reference.
        if (!asKindOf<MEPCurve>(from->ownerPtr()))
            from->addRef(pipe->getEndConnector(0));
        if (!asKindOf<MEPCurve>(to->ownerPtr()))
            to->addRef(pipe->getEndConnector(1));
    }
    // The two may be anywhere; if they can't be brought together, they are disconnected.
    void connectAny() {
        Connector *from = anyFree(), *to = anyFree();
        if (!from || !to)
            return;
        auto* pipe = asKindOf<MEPCurve>(to->ownerPtr());
        // If the target is a pipe, half of the tries use the connector from `getFreeSeat` instead
        // of its end. The result isn't checked, because a refused join is fine as long as
        // `checkJoins` finds a consistent state.
        from->addRef(pipe && roll(2) ? pipe->getFreeSeat() : to);
    }
    void disconnectOne() {
        // Free connectors are in the list as well, so this step may change nothing. Logical
        // references stay, since the mask covers physical ones.
        if (const Arr<Connector*> all = getConnectors(); !all.empty())
            all[roll(all.size())]->removeAllRefs(ConnectorType::MaskPhysical);
    }
    // Makes one to three draws, each a pipe or a piece. The set merges repeated draws, so fewer
    // may come out, and it is empty if there is nothing to draw. Neighbours aren't included, so
    // edits regularly tear at a joint between a chosen and an unchosen element.
    kvo::Set<ElementId> choose() {
        kvo::Set<ElementId> ids;
        for (int i = roll(3); i >= 0; --i) {
            if (const auto* pipe = any<MEPCurve>(); pipe && roll(2))
                ids.insert(pipe->getId());
            else if (const auto* piece = any<FamilyInstance>())
                ids.insert(piece->getId());
        }
        return ids;
    }
    void moveSome() {
        // Shifts by whole steps from -2 to 2 in X and Y and by 0, 0.5 or 1 upwards. Rolls of 4, 0
        // and 1 give (2, -2, 0.5).
        transformElements(&doc, choose(), Trf::translation({roll(5) - 2.0, roll(5) - 2.0, 0.5 * roll(3)}));
    }
    void turnSome() {
        // The vertical axis goes through a grid point from 0 to 8 in both directions. The angle is
        // 90, 180 or 270 degrees, so a turn is never empty.
        const XYZ centre{double(roll(9)), double(roll(9)), 0};
        rotateElements(&doc, choose(), GLine(centre, centre + XYZ(0, 0, 1)), M_PI / 2 * (1 + roll(3)));
    }
    void resizeOne() {
        if (auto* pipe = any<MEPCurve>())
            pipe->setProfile(ConnectorProfileType::Round, 0.1 * (1 + roll(3)), 0);
    }
    void retypeOne() {
        auto* piece = any<FamilyInstance>();
        // Sprinklers and valves keep their types. The nested rolls give tee, small and large a
        // third each: one in three for the tee, and the rest is halved. A tee that becomes an
        // elbow loses a connector, and its pipe must not keep a reference to it.
        if (piece && piece->getTypeId() != sprinkler->getId() && piece->getTypeId() != valve->getId())
            Drawing::changeType(piece, (roll(3) == 0 ? tee : roll(2) ? small : large)->getId());
    }
    // Clicks a control beside a piece, which rotates it or adds or removes a branch.
    void clickOne() {
        auto* piece = any<FamilyInstance>();
        if (!piece)
            return;
        Arr<ElementId> ids;
        std::vector<FamilyConnectorControl*> controls;
        // The controls become elements of the document and their ids are collected in `ids`. The
        // list can hold other kinds of control too, so the loop below keeps the four commands
        // handled here.
        static_cast<const FamilyInstanceConnectorManager*>(piece->getConnectorManager())
            ->createControls(&doc, &ids, plan->getId(), nullptr, {});
        for (const ElementId id : ids)
            if (auto* control = doc.getElementAs<FamilyConnectorControl>(id);
                control && isOneOf(control->getCommandId(),
                                   {CoreId::FlipFitting, CoreId::ToTee, CoreId::TeeToElbow, CoreId::TeeToCross}))
                controls.push_back(control);
        if (!controls.empty()) {
            FamilyConnectorControl& control = *controls[roll(static_cast<int>(controls.size()))];
            // The behavior is read before the command runs, since the command changes the piece.
            const int behavior = piece->behaviorType();
            switch (control.getCommandId()) {
                case CoreId::FlipFitting:
                    control.flipFitting(&doc);
                    break;
                case CoreId::TeeToElbow:
                    control.downgradeTeeToElbow(&doc, piece);
                    break;
                case CoreId::TeeToCross:
                    control.upgradeTeeToCross(&doc, piece);
                    break;
                // `ToTee` appears on elbows and on crosses alike, so the piece's behavior decides
                // whether a branch is added or removed.
                default:
                    behavior& MEPBehaviorBits::Cross ? control.downgradeCrossToTee(&doc, piece)
                                                     : control.upgradeElbowToTee(&doc, piece);
            }
        }
        // All controls are removed, not just the clicked one. Some may have gone already with the
        // command or with a parent, hence the test for existence.
        for (const ElementId id : ids)
            if (doc.getElement(id))
                doc.deleteElementAndChildren(id);
    }
    void copySome() {
        const kvo::Set<ElementId> ids = choose();
        PasteOptions options;
        // The copy lands up to 4 away in X and Y. If a pipe was copied without the fitting it was
        // joined to, a reference left to the original would fail the position check in
        // `checkJoins` as soon as the shift isn't zero.
        options.trf = Trf::translation({roll(9) - 4.0, roll(9) - 4.0, 0});
        if (!copyToClipboard(&doc, nullptr, Arr<ElementId>(ids.begin(), ids.end())))
            pasteFromClipboard(&doc, nullptr, options);
        // The clipboard is emptied even if copying failed, so that the next edit doesn't start
        // with old content.
        clearClipboards();
    }
    // Moves a level by -0.5 to 0.5 in steps of 0.25, zero included.
    void liftLevel() { move(any<Level>(), {0, 0, 0.25 * (roll(5) - 2)}); }
    // Copies elements on and above a level, with a limit so that the building doesn't grow forever.
    void copyStorey() {
        // Both draws may give the same level, in which case the copies go onto their own storey.
        const auto *from = any<Level>(), *to = any<Level>();
        Arr<ElementId> ids;
        for (const Connector* connector : getConnectors())
            if (XYZ at; ids.size() < 12 && !connector->getOrigin(&at) && at.z >= from->getOrigin().z - 1e-6 &&
                        !ids.contains(connector->ownerId()))
                ids.push_back(connector->ownerId());
        PasteOptions options;
        options.levelId = to->getId();
        if (!ids.empty() && !copyToClipboard(&doc, nullptr, ids))
            pasteFromClipboard(&doc, nullptr, options);
        clearClipboards();
    }
    void lengthenValve() {
        std::vector<FamilyInstance*> valves;
        for (const ElementId id : doc.getAllElementIds())
            if (auto* piece = doc.getElementAs<FamilyInstance>(id); piece && piece->getTypeId() == valve->getId())
                valves.push_back(piece);
        // The parameter is looked up through the type but set on one valve. Lengths go from 0.5 to
        // 2.5, and whatever is joined to the outlet has to follow.
        if (!valves.empty())
            setParamValue(valves[roll(int(valves.size()))], valve->getParams().lookup_(&doc, "Length"),
                          0.5 * (1 + roll(5)));
    }
    void deleteOne() {
        // The loop returns in its first pass. It takes one id from the set and copes with an empty
        // one.
        for (const ElementId id : choose()) {
            deletePicks(&doc, {Pick(id)});
            return;
        }
    }
    // Several edits in one transaction, each based on the results of the others.
    void doSeveral() {
        // The roll below must match the number of entries. With the move in front, a step consists
        // of two to four edits.
        const std::function<void()> works[] = {[&] { moveSome(); }, [&] { resizeOne(); }, [&] { liftLevel(); },
                                               [&] { retypeOne(); }, [&] { lengthenValve(); }};
        moveSome();
        for (int i = roll(3); i >= 0; --i)
            works[roll(5)]();
    }
    // A repeated row gives its kind more weight: `grow` has three rows and `delete` one. The flow
    // test copies this list and appends its own kinds.
    const std::vector<Kind> edits = {
        {"grow", [&] { grow(); }},
        {"grow", [&] { grow(); }},
        {"grow", [&] { grow(); }},
        {"connect", [&] { connectAny(); }},
        {"disconnect", [&] { disconnectOne(); }},
        {"close", [&] { close(); }},
        {"move", [&] { moveSome(); }},
        {"turn", [&] { turnSome(); }},
        {"retype", [&] { retypeOne(); }},
        {"copy", [&] { copySome(); }},
        {"delete", [&] { deleteOne(); }},
        {"click", [&] { clickOne(); }},
        {"click", [&] { clickOne(); }},
        {"resize", [&] { resizeOne(); }},
        {"level", [&] { liftLevel(); }},
        {"storey", [&] { copyStorey(); }},
        {"valve", [&] { lengthenValve(); }},
        {"valve", [&] { lengthenValve(); }},
        {"several", [&] { doSeveral(); }},
    };

    // The connector must be where its type has it.
    static void checkPlace(const Connector& connector) {
        // Pipes have no type that places their connectors, so they are skipped.
        const auto* piece = asKindOf<FamilyInstance>(connector.ownerPtr());
        XYZ at;
        if (!piece)
            return;
        ASSERT_EQ(connector.getOrigin(&at), Err_Success);
        // The computed symbol is used because an instance parameter can move a connector: valves
        // of one type have outlets at different distances. The connector's id isn't its position
        // in the data, so it is converted to an index first.
        const ConnectorData& inType =
            piece->getComputedSymbol()
                ->getConnectorData()[piece->getConnectorManager()->connectorIdToIndex(connector.connectorId())];
        // The position in the type is brought into the project with the instance's own transform.
        // The tolerance is tighter than the 0.001 for two joined connectors.
        EXPECT_LT(vecDist(at, piece->getTrf().mapPoint(inType.getConnectorTrf().getOrigin())), 1e-6);
    }
    void checkJoins() {
        // A join between two end connectors is examined twice, once from either side, so a
        // reference that exists on one side alone is noticed.
        for (const Connector* connector : getConnectors()) {
            checkPlace(*connector);
            for (const ConnectorId& ref : connector->getAllRefs()) {
                // Logical references don't require two connectors to be at the same point.
                if (ref.m_type == ConnectorType::Logical)
                    continue;
                const Element* other = doc.getElement(ref.m_elementId);
                const Connector* joined =
                    other ? other->getConnectorManager()->getConnectorFromConnectorId(ref) : nullptr;
                // This fails if the other element or its connector is gone. It has to stop the
                // method, as the next lines use `joined`.
                ASSERT_TRUE(joined) << connector->ownerId().getInt();
                EXPECT_TRUE(areJoined(connector, joined));
                XYZ here, there;
                EXPECT_FALSE(connector->getOrigin(&here) || joined->getOrigin(&there));
                EXPECT_TRUE(vecAlmostEqual(here, there, 0.001))
                    << connector->ownerId().getInt() << " and " << joined->ownerId().getInt();
            }
        }
    }
};

TEST_P(RandomPipesTest, PipesStayConnectedThroughRandomEdits) {
    // The check runs between the edits, so a failure shows up close to the step that caused it.
    run(40, edits, [&] { checkJoins(); });
    // The list of steps is attached to failures from here on, that is, to those of the comparison
    // with the file.
    SCOPED_TRACE(steps);
    expectSamePlacesInFile(doc);
}
// The end of the range is excluded, so the seeds are 1 to 6.
INSTANTIATE_TEST_SUITE_P(Seeds, RandomPipesTest, testing::Range(1, 7));

// A pump feeds taps, which are opened and closed, and there are pipes connected to a tank. After every step, each
// connector's flow must equal that of a full recalculation.
struct RandomFlowsTest : RandomPipesTest {
    // The tap's flow is taken from `FURNITURE_HEIGHT`, an ordinary parameter that serves as a
    // valve handle here and starts at 1. Changing it in `turnTap` changes the demand at the
    // connector.
    FamilySymbol* tap = addFitting("Tap", OST_PlumbingFixtures, ConnectorDomainType::Piping,
                                   {{{-0.2, 0, 0},
                                     {-1, 0, 0},
                                     {{HYL_PIPE_FLOW_CONFIGURATION_PARAM, ParamStorage(LoadConfiguration::Preset)}},
                                     {{HYL_PIPE_FLOW_PARAM, FURNITURE_HEIGHT}}}},
                                   0, PartType::None, {{FURNITURE_HEIGHT, 1}});
    FamilyInstance* tank = nullptr;
    HylSystem* system = nullptr;

    RandomFlowsTest() {
        const FamilyInstance* pump =
            place(addFitting("Pump", OST_MechanicalEquipment, ConnectorDomainType::Piping, {{{0, 0, 0}, {1, 0, 0}}}),
                  {0, 0, 0});
        // The tank stands well away from the first pieces. Its connector becomes a surface
        // connector after it is created, so the family's connector data is computed once that type
        // is set.
        tank = place(addFamily("Tank", OST_PlumbingFixtures,
                               [&](Family* family) {
                                   addBlock({-1, -1, 0}, {1, 1, 1});
                                   addEnd({{0, 0, 1}, {0, 0, 1}}, ConnectorDomainType::Piping)
                                       ->setConnectorType(ConnectorType::Surface);
                                   ConnectorElem::computeAndSetFamilyData(family, family);
                               }),
                     {20, 20, 0});
        change([&] {
            system = draw(new HylSystem(&doc, ConnectorDomainType::Piping, SystemClassification::OtherPipe, "Water"));
            // The pump is the source of the system and its connector the first member. Pipes and
            // taps come in later by being joined.
            system->setSourceId(pump->getId());
            EXPECT_EQ(system->addMember(getConnector(pump, 0)), Err_Success);
        });
        // Random edits may well cause failures. Warnings are accepted, while anything worse rolls
        // the edit back, and the checks then apply to the restored state. The answer is set last,
        // so it doesn't cover the setup above.
        answer = [](FailuresAccessor& failures) {
            return failures.getSeverity() <= FailureSeverity::Warning ? FailureProcessingResult::Continue
                                                                      : FailureProcessingResult::RollBack;
        };
    }
    void addTap() {
        Connector* from = anyFree();
        Trf there;
        // Taps go on the ends of pipes, not directly on fittings.
        if (!from || !asKindOf<MEPCurve>(from->ownerPtr()) || from->getCoordinateSystem(&there))
            return;
        // The tap isn't turned, so its connector is 0.2 before its origin along the project's X
        // axis. For a pipe ending at (3, 1, 0) the origin is (3.2, 1, 0), which puts the connector
        // on the pipe's end.
        XYZ origin = there.getOrigin() + XYZ(0.2, 0, 0);
        from->addRef(getConnector(draw(FamilyInstance::create(&doc, origin.data(), tap->getId())), 0));
    }
    void turnTap() {
        // The flow becomes 0 to 2 in steps of 0.5, and 0 closes the tap. If the drawn piece isn't
        // a tap, nothing happens.
        if (auto* piece = any<FamilyInstance>(); piece && piece->getTypeId() == tap->getId())
            setParamValue(piece, FURNITURE_HEIGHT, 0.5 * roll(5));
    }
    void standOnTank() {
        Connector *from = anyFree(), *face = nullptr;
        // The tank may have been copied by an earlier edit, so it is searched by type and the last
        // one found is used. Whether its face already has pipes isn't asked.
        for (const ElementId id : doc.getAllElementIds())
            if (auto* piece = doc.getElementAs<FamilyInstance>(id); piece && piece->getTypeId() == tank->getTypeId())
                face = getConnector(piece, 0);
        if (from && face && asKindOf<MEPCurve>(from->ownerPtr()))
            from->addRef(face);
    }
    // Writes a line per connector with its flow and its system, so that one comparison covers both
    // and a failure shows where they differ. Four decimals keep tiny rounding differences out of
    // it.
    std::string tellFlows() {
        std::string text;
        for (const Connector* connector : getConnectors()) {
            const auto* calculation = findConnectorModifier<MEPConnectorCalculation>(connector);
            double flow = 0;
            ElementId of;
            calculation->getLoadCalculated(flow);
            calculation->getSystemCalculated(of, true);
            text += AString::format("%d/%d: %.4f of %d\n", connector->ownerId().getInt(),
                                    connector->connectorId().m_index, flow, of.getInt())
                        .c_str();
        }
        return text;
    }
    void checkFlows() {
        checkJoins();
        // The flows must be read before the recalculation, as they are what the edits left behind.
        const std::string told = tellFlows();
        // The second reading happens while this transaction is open and sees the new flows. It is
        // undone when the method ends, so the following edits continue from the untouched state
        // and errors can't be repaired by the check.
        Transaction trial({"RandomFlows", 0}, &doc, "Anew");  // rolled back
        for (const ElementId id : doc.getAllElementIds())
            if (auto* each = doc.getElementAs<HylSystem>(id))
                each->updateFlows();
        EXPECT_EQ(told, tellFlows());
    }
};

TEST_P(RandomFlowsTest, FlowsMatchARecalculationAfterRandomEdits) {
    // The inherited kinds stay as they are. Taps and their turning get three rows each, as many as
    // `grow`, so that flows change often during the 50 steps.
    std::vector<Kind> all = edits;
    for (int i = 0; i < 3; ++i) {
        all.push_back({"tap", [&] { addTap(); }});
        all.push_back({"turn tap", [&] { turnTap(); }});
    }
    all.push_back({"stand on tank", [&] { standOnTank(); }});
    run(50, all, [&] { checkFlows(); });
    SCOPED_TRACE(steps);
    expectSamePlacesInFile(doc);
}
INSTANTIATE_TEST_SUITE_P(Seeds, RandomFlowsTest, testing::Range(1, 7));

}  // namespace
