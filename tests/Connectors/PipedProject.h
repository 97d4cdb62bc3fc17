// A project with ducts, pipes and wires, and with components that have connectors.
#pragma once
#include "Connectors/FamilyConnectorEnumerations.h"
#include "Connectors/FamilyInstanceConnectorManager.h"
#include "Ductory/ConnectorElem.h"
#include "Ductory/MEPConnectorDataModifier.h"
#include "Ductory/MEPCurve.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Views/DBView.h"
#include "tests/Graphics/FamilyProject.h"
#include "tests/Instances/SamePlaces.h"

// Test fixture that builds families with connectors, draws pipes between points, and joins, moves
// and inspects the placed components. Family builders funnel into addFitting, which draws a block,
// adds parameters and connectors, and then computes the family's connector data. Edits to the
// project itself go through change, and undo and redo act on the transactions of the same
// document. The plan view is shared state, made on first need and then reused.
struct PipedProject : FamilyProject {
    struct End {
        XYZ at, facing;
        std::vector<std::pair<ElementId, ParamStorage>> values = {};
        std::vector<std::pair<ElementId, ElementId>> driven = {};  // connector and family parameters
        ConnectorProfileType::Enum profile = ConnectorProfileType::Round;
    };
    // A length parameter of each instance or of each type.
    struct Length {
        ElementId param;
        double value;
        bool ofComponents = true;
    };

    // Adds a connector to the family being drawn.
    ConnectorElem* addEnd(const End& end, ConnectorDomainType::Enum domain) {
        ConnectorElem* connector = ConnectorElem::create(&doc, end.at, end.facing, domain);
        // Round is the End default and is left to what create gives; only other profiles are set
        // explicitly.
        if (end.profile != ConnectorProfileType::Round)
            connector->setProfile(end.profile);
        for (const auto& [param, value] : end.values)
            EXPECT_EQ(connector->setParameterValue(param, ParameterValue::create(value).get()), Err_Success);
        // Binding names a family parameter, so addFitting adds the lengths before it adds any
        // connector.
        for (const auto& [param, familyParam] : end.driven)
            EXPECT_EQ(PEP::bindProp(connector, param, familyParam), Err_Success);
        return connector;
    }
    FamilySymbol* addFitting(const char* name, ElementId category, ConnectorDomainType::Enum domain,
                             const std::vector<End>& ends, int behavior = 0, PartType::Enum part = PartType::None,
                             const std::vector<Length>& lengths = {}) {
        return addFamily(name, category, [&](Family* family) {
            family->setBehaviorType(behavior);
            family->setPartType(part);
            addBlock({-0.5, -0.5, 0}, {0.5, 0.5, 1});
            // An entry with ofComponents true makes the length an instance parameter, so
            // components of one type can differ; false makes it a type parameter.
            for (const auto& [param, value, ofComponents] : lengths) {
                family->addUserParam(param, value);
                family->getDefaultParamsForWrite()->setInstanceParam(param, ofComponents);
            }
            for (const End& end : ends)
                addEnd(end, domain);
            // Runs last because it works from the connectors and parameters added above; a
            // connector added after it would not be counted.
            ConnectorElem::computeAndSetFamilyData(family, family);
        });
    }
    // A pipe fitting whose connectors share one instance parameter for their radius.
    FamilySymbol* addRoundFitting(const char* name, PartType::Enum part, std::vector<End> ends, double radius) {
        // The ends are a by-value copy, so the caller's list stays as it was, but any driven
        // bindings it held are replaced here.
        for (End& end : ends)
            end.driven = {{CONNECTOR_RADIUS, FURNITURE_WIDTH}};
        return addFitting(name, OST_PipeFitting, ConnectorDomainType::Piping, ends, 0, part,
                          {{FURNITURE_WIDTH, radius}});
    }
    // The two connectors face out along -X and +Y, a right-angle turn about the origin. With reach
    // 2 they sit at (-2, 0, 0) and (0, 2, 0).
    FamilySymbol* addElbow(const char* name, double reach) {
        return addFitting(name, OST_PipeFitting, ConnectorDomainType::Piping,
                          {{{-reach, 0, 0}, {-1, 0, 0}}, {{0, reach, 0}, {0, 1, 0}}}, MEPBehaviorBits::Elbow,
                          PartType::Elbow);
    }

    MEPCurve* addCurve(ConnectorDomainType::Enum domain, const XYZ& from, const XYZ& to) {
        MEPCurve* curve = nullptr;
        // The lambda captures by reference so that the drawn curve outlives the change; the result
        // stays null if the lambda never draws.
        change([&] { curve = draw(new MEPCurve(&doc, domain, from, to)); });
        return curve;
    }
    MEPCurve* addPipe(const XYZ& from, const XYZ& to) { return addCurve(ConnectorDomainType::Piping, from, to); }
    // The controls of a selected component in a plan.
    Arr<ElementId> createControls(const FamilyInstance* piece) {
        Arr<ElementId> ids;
        // The cast is unchecked, so the piece's manager must really be a
        // FamilyInstanceConnectorManager.
        const auto* connectors = static_cast<const FamilyInstanceConnectorManager*>(piece->getConnectorManager());
        change([&] {
            // Drawing the view needs an open change, so it happens in the same one that creates
            // the controls.
            if (!plan)
                plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId()));
            connectors->createControls(&doc, &ids, plan->getId(), nullptr, {});
        });
        return ids;
    }
    DBViewPlan* plan = nullptr;

    static Connector* getConnector(const FamilyInstance* component, int position) {
        return component->getConnectorManager()->getAt(position);
    }
    // Only one side is told of the other; areJoined checks that the reference shows up on both.
    void join(Connector* one, Connector* other) {
        change([&] { one->addRef(other); });
    }
    static bool areJoined(const Connector* one, const Connector* other) {
        const auto names = [](const Connector* from, const Connector* to) {
            for (const ConnectorId& ref : from->getAllRefs())
                if (ref.names(to->connectorId()))
                    return true;
            return false;
        };
        // A one-sided reference fails the test without stopping it, and the answer returned is
        // then that of the first connector.
        EXPECT_EQ(names(one, other), names(other, one)) << "only one names the other";
        return names(one, other);
    }
    static XYZ getPlace(const FamilyInstance* component) { return component->getTrf().getOrigin(); }
    void moveBy(Element* element, const XYZ& way) {
        EXPECT_EQ(change([&] { move(element, way); }), Err_Success);
    }
    // A failed ASSERT leaves only this helper, so the calling test carries on after it.
    void undo() { ASSERT_TRUE(doc.getTransactions().undo()); }
    void redo() { ASSERT_TRUE(doc.getTransactions().redo()); }
};

// The wanted point is variadic because the preprocessor splits a braced list at its commas: {1, 2,
// 3} arrives as three arguments and is rejoined into one initializer. The point is evaluated once,
// and each coordinate may differ only within the 1e-6 tolerance.
#define EXPECT_POINT(point, ...)                                                                                    \
    do {                                                                                                            \
        const XYZ is_ = point, wanted_ __VA_ARGS__;                                                                 \
        EXPECT_TRUE(vecAlmostEqual(is_, wanted_, 1e-6)) << #point << ": " << is_.x << ' ' << is_.y << ' ' << is_.z; \
    } while (false)
