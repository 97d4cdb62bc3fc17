// In views with coarse detail, fittings of ducts, pipes, trays and conduits are drawn as symbols. The radius of a
// selected bend is displayed, and can be changed.
#include "Connectors/FamilyConnectorEnumerations.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Ductory/MEPConnectorDataModifier.h"
#include "FamilyProject.h"
#include "Graphics/FamInstRadiusControl.h"
#include "Kernova/Curves/CenterLine.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GOutliner.h"
#include "Pictal/GPoint.h"
#include "Pictal/GRep.h"
#include "Pictal/GText.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Helpers/DesignPropertyManager.h"
#include "TovelDB/Parameters/ParamValues.h"
#include "TovelDB/Project/RestrictTempElemCreation.h"
#include "TovelDB/Views/DBView.h"

#include <numbers>

namespace {

// A connector position set by the test.
class PlacedEnd : public ConnectorPositionModifier {
    A_CLASS(PlacedEnd)
public:
    PlacedEnd() = default;
    explicit PlacedEnd(const Trf& frame) : m_frame(frame) {}
    // Each call returns a new copy that the caller owns, so the stored frame stays as the test set
    // it.
    Owner<Trf> getCoordinateSystem_() const override { return Owner<Trf>(new Trf(m_frame)); }

private:
    Trf m_frame;
};
A_CLASS_DEF(PlacedEnd, ConnectorPositionModifier, A_CREATE)
A_FIELDS(PlacedEnd, 1, A_F(m_frame))

class EndData : public MEPConnectorDataModifier {
    // Answers with the constructor's values, so a test can combine domain, profile and width
    // without a family that defines them.
    A_CLASS(EndData)
public:
    EndData() = default;
    EndData(ConnectorDomainType::Enum domain, ConnectorProfileType::Enum profile, double width)
        : m_domain(domain), m_profile(profile), m_width(width) {}
    double width() const override { return m_width; }
    ConnectorProfileType::Enum profileType() const override { return m_profile; }

protected:
    ConnectorDomainType::Enum getDomain_() const override { return m_domain; }

private:
    ConnectorDomainType::Enum m_domain{};
    ConnectorProfileType::Enum m_profile{};
    double m_width = 0.0;
};
A_CLASS_DEF(EndData, MEPConnectorDataModifier, A_CREATE)
A_FIELDS(EndData, 1, A_F(m_domain), A_F(m_profile), A_F(m_width))

class RunLine : public CenterLine {
    A_CLASS(RunLine)
public:
    RunLine() = default;
    RunLine(ADocument* doc, const XYZ& from, const XYZ& to) : CenterLine(doc), m_line(new GLine(from, to)) {}
    // Appends a copy, because the array owns its curves while m_line has to stay here for the next
    // call.
    void getCurves(const Element&, OwnerArr<GCurve>* curves) const override { curves->append(m_line->copy()); }

private:
    Owner<GCurve> m_line;
};
A_CLASS_DEF(RunLine, CenterLine, A_CREATE)
A_FIELDS(RunLine, 1, A_F(m_line))

struct FittingTest : FamilyProject {
    DBViewPlan* plan = nullptr;

    FittingTest() {
        change([&] { plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId())); });
    }
    // Builds a cylinder of radius 1 and height 1 and places it at (10, 0, 0). The tests count on
    // these numbers: volume pi, width 2, positions measured from x = 10. It adds no connectors;
    // tests that need them call connect afterwards.
    FamilyInstance* placeFitting(ElementId category, int behavior, PartType::Enum part,
                                 const std::vector<std::pair<ElementId, ParamStorage>>& values = {}) {
        const FamilySymbol* type = addFamily("Fitting", category, [&](Family* family) {
            family->setBehaviorType(behavior);
            family->setPartType(part);
            for (const auto& [id, value] : values) {
                family->addUserParam(id, value);
                family->getDefaultParamsForWrite()->setInstanceParam(id, true);
            }
            VarSketch* circle = draw(new VarSketch(&doc, addSketchPlane(addLevel(0))->getId()));
            // Two half circles, 0 to pi and pi to 2 pi, close the outline. The extruded side
            // therefore has two seams where they meet, which
            // RoundJunctionsHideSeamsAtOneDetailLevel counts.
            for (const double from : {0.0, std::numbers::pi})
                circle->addCurve(
                    Owner<GCurve>(new GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 1, from, from + std::numbers::pi)));
            ExtrusionElem::create(&doc, circle, 0, 1);
        });
        return place(type, {10, 0, 0});
    }
    // Adds an end connector that faces along way. For a fitting at (10, 0, 0), way (1, 0, 0) puts
    // it at (11, 0, 0). Pass a unit vector, since way is both the offset and an axis of the frame.
    Connector* connect(FamilyInstance* fitting, const XYZ& way, ConnectorProfileType::Enum profile, double width = 1) {
        const ElementId category = fitting->getCategoryId();
        const auto domain = category == OST_DuctFitting ? ConnectorDomainType::Hvac
                            : category == OST_PipeFitting || category == OST_PipeAccessory
                                ? ConnectorDomainType::Piping
                                : ConnectorDomainType::CableTrayConduit;
        auto* connector = new Connector(fitting, ConnectorType::End);
        // across must be perpendicular to way. The z axis serves horizontal directions; for a
        // vertical way the cross product would be zero, so the x axis is taken. Way (1, 0, 0)
        // gives the axes (0, 1, 0), (0, 0, 1), (1, 0, 0).
        const XYZ across = std::abs(way.z) > 0.5 ? XYZ(1, 0, 0) : XYZ(0, 0, 1);
        const Trf frame(vecCross(across, way), across, way, fitting->getTrf().getOrigin() + way);
        Owner<ConnectorModifier> place(new PlacedEnd(frame)), data(new EndData(domain, profile, width));
        change([&] {
            if (!fitting->getConnectorManager())
                fitting->createDefaultConnectorManager();
            connector->addModifier_(place);
            connector->addModifier_(data);
            fitting->getConnectorManagerForWrite()->addConnector(connector,
                                                                 fitting->getConnectorManager()->numConnectors());
        });
        return connector;
    }
    // Collects the nodes of kind T from a tree of graphics. The pointers refer into that tree, so
    // its owner must outlive any use of them; taking just the size of the result works with a
    // temporary.
    template <class T>
    static std::vector<const T*> find(const GNode* graphics) {
        Arr<const GNode*> found;
        const kvo::Closure1<const GNode*, int> isWanted = [](const GNode* node) {
            return asKindOf<T>(node) ? GNodeSearchAnswer::Take : GNodeSearchAnswer::Pass;
        };
        parseForGNodes(graphics, isWanted, &found);
        std::vector<const T*> nodes;
        for (const GNode* node : found)
            nodes.push_back(static_cast<const T*>(node));
        return nodes;
    }
};

// ---- The radius of a bend --------------------------------------------------------------------------------------

TEST_F(FittingTest, BendRadiusCanBeEditedInTheView) {
    // radius is the parameter's value, and width that of both connectors. mark is the expected
    // length of the short strokes drawn with the radius line; 0 means that there are none, as for
    // radius 0.05.
    static const struct {
        ElementId category, radiusParam;
        PartType::Enum part;
        double radius, width, mark;
    } rows[] = {
        {OST_CableTrayFitting, HYL_CABLETRAY_BENDRADIUS, PartType::RadiusFitting35, 0.3, 1.0, 0.072},
        {OST_CableTrayFitting, HYL_CABLETRAY_BENDRADIUS, PartType::RadiusFitting44, 2.0, 1.0, 0.08},
        {OST_CableTrayFitting, HYL_CABLETRAY_BENDRADIUS, PartType::RadiusFitting44, 0.05, 1.0, 0},
        {OST_ConduitFitting, HYL_CONDUIT_BENDRADIUS, PartType::Elbow, 0.3, 0.1, 0.08},
    };
    for (const auto& row : rows) {
        FamilyInstance* bend =
            placeFitting(row.category, MEPBehaviorBits::Elbow, row.part, {{row.radiusParam, row.radius}});
        connect(bend, {1, 0, 0}, ConnectorProfileType::Rectangular, row.width);
        connect(bend, {0, 1, 0}, ConnectorProfileType::Rectangular, row.width);
        Arr<ElementId> ids;
        change([&] { FamInstKDXUtil::createMEPInstanceControls(&doc, bend, &ids, plan->getId(), nullptr, {}); });
        ASSERT_EQ(ids.size(), 1);
        auto* control = doc.getElementAs<FamInstRadiusControl>(ids[0]);
        bool isVisible = false;
        const Owner<GRep> drawn(control->generateGRep(plan, &isVisible));
        ASSERT_TRUE(drawn && isVisible);

        const bool isTray = row.category == OST_CableTrayFitting;
        // The tray parameter measures to the inner edge, so half the width leads to the middle:
        // 0.3 + 1.0 / 2 = 0.8. The conduit value already applies to the centre line and stays 0.3.
        const double middleRadius = isTray ? row.radius + row.width / 2 : row.radius;
        const std::vector<const GLine*> lines = find<GLine>(drawn.get());
        ASSERT_EQ(lines.size(), row.mark ? 5u : 1u);
        // The ends point along x and y from (10, 0, 0). An arc touching both directions has its
        // centre one middle radius from each, so the first tray's line starts at (10.8, 0.8, 0).
        EXPECT_TRUE(vecAlmostEqual(lines[0]->getEnd(0), {10 + middleRadius, middleRadius, 0}));
        EXPECT_NEAR(vecDist(lines[0]->getEnd(0), lines[0]->getEnd(1)), row.radius, 1e-9);
        // Both sides are offsets from the bend's centre. A larger y offset puts the line's end on
        // the upper left of the diagonal.
        EXPECT_GT(lines[0]->getEnd(1).y - middleRadius, lines[0]->getEnd(1).x - 10 - middleRadius);  // higher up
        for (size_t i = 1; i < lines.size(); ++i)
            EXPECT_NEAR(vecDist(lines[i]->getEnd(0), lines[i]->getEnd(1)), i < 3 ? 2 * row.mark : row.mark, 1e-9);
        EXPECT_EQ(find<GArc>(drawn.get()).size(), isTray ? 0u : 1u);
        const std::vector<const GText*> texts = find<GText>(drawn.get());
        ASSERT_EQ(texts.size(), 1u);
        EXPECT_FALSE(texts[0]->getText().isEmpty());
        EXPECT_EQ(texts[0]->getGInfo().getControlCommand(), CoreId::EditRadius);
        EXPECT_TRUE(vecAlmostEqual(texts[0]->getCoord(), control->getOrigin()));

        // The control has to go with its bend; one left behind would refer to a deleted fitting.
        change([&] { doc.deleteElementAndChildren(bend->getId()); });
        EXPECT_FALSE(doc.getElement(ids[0]));
    }
}

TEST_F(FittingTest, FittingsWithoutABendShowNoRadius) {
    // Builds the control directly instead of through createMEPInstanceControls, so the answer
    // comes from generateGRep alone. The lambda hides the inherited draw.
    const auto draw = [&](FamilyInstance* fitting) {
        FamInstRadiusControl control(&doc, fitting->getId());
        bool isVisible = false;
        return Owner<GRep>(control.generateGRep(plan, &isVisible)) != nullptr;
    };
    FamilyInstance* conduit = placeFitting(OST_ConduitFitting, MEPBehaviorBits::Elbow, PartType::Elbow,
                                           {{HYL_CONDUIT_BENDRADIUS, 0.3}, {HYL_FAMILY_CONTENT_ANNOTATION_DISPLAY, 1}});
    EXPECT_FALSE(draw(conduit));  // without connectors
    connect(conduit, {1, 0, 0}, ConnectorProfileType::Round);
    connect(conduit, {0, 1, 0}, ConnectorProfileType::Round);
    EXPECT_FALSE(draw(conduit));  // a symbol is displayed instead
    change([&] { plan->setViewDetailLevel(ViewDetailLevel::Detailed); });
    EXPECT_TRUE(draw(conduit));

    // The ends point in opposite directions, so there is no arc to measure, although the type is
    // an elbow with a radius. The plan is still detailed, so the directions alone explain the
    // missing graphics.
    FamilyInstance* coupling =
        placeFitting(OST_ConduitFitting, MEPBehaviorBits::Elbow, PartType::Elbow, {{HYL_CONDUIT_BENDRADIUS, 0.3}});
    connect(coupling, {1, 0, 0}, ConnectorProfileType::Round);
    connect(coupling, {-1, 0, 0}, ConnectorProfileType::Round);
    EXPECT_FALSE(draw(coupling));

    Arr<ElementId> ids;
    FamilyInstance* tee =
        placeFitting(OST_ConduitFitting, MEPBehaviorBits::Tee, PartType::Tee, {{HYL_CONDUIT_BENDRADIUS, 0.3}});
    change([&] { FamInstKDXUtil::createMEPInstanceControls(&doc, tee, &ids, plan->getId(), nullptr, {}); });
    EXPECT_TRUE(ids.empty());
}

// ---- Symbols in plans ------------------------------------------------------------------------------------------

TEST_F(FittingTest, RoundJunctionsHideSeamsAtOneDetailLevel) {
    // At shownAt the cylinder's two seams are expected to be hidden, at the other levels no edge
    // is. The rows with Undefined show what prevents it: a rectangular profile, an elbow, a
    // connector pointing up, or an accessory.
    static const struct {
        ElementId category;
        int behavior;
        ConnectorProfileType::Enum profile;
        XYZ way;
        ViewDetailLevel::Enum shownAt;  // Undefined: never
    } rows[] = {
        {OST_DuctFitting, MEPBehaviorBits::Tee, ConnectorProfileType::Round, {1, 0, 0}, ViewDetailLevel::Middle},
        {OST_DuctFitting,
         MEPBehaviorBits::Tee,
         ConnectorProfileType::Rectangular,
         {1, 0, 0},
         ViewDetailLevel::Undefined},
        {OST_DuctFitting, MEPBehaviorBits::Elbow, ConnectorProfileType::Round, {1, 0, 0}, ViewDetailLevel::Undefined},
        {OST_PipeFitting, MEPBehaviorBits::Cross, ConnectorProfileType::Round, {1, 0, 0}, ViewDetailLevel::Detailed},
        {OST_PipeFitting, MEPBehaviorBits::InRun, ConnectorProfileType::Round, {1, 0, 0}, ViewDetailLevel::Detailed},
        {OST_PipeFitting, MEPBehaviorBits::InRun, ConnectorProfileType::Round, {0, 0, 1}, ViewDetailLevel::Undefined},
        {OST_PipeAccessory, MEPBehaviorBits::Tee, ConnectorProfileType::Round, {1, 0, 0}, ViewDetailLevel::Undefined},
    };
    for (const auto& row : rows) {
        FamilyInstance* fitting = placeFitting(row.category, row.behavior, PartType::Tee);
        connect(fitting, row.way, row.profile);
        for (const auto level : {ViewDetailLevel::Coarse, ViewDetailLevel::Middle, ViewDetailLevel::Detailed}) {
            change([&] { plan->setViewDetailLevel(level); });
            const Owner<GRep> drawn = plan->getGRep(fitting);
            const std::vector<const Geometry*> solids = find<Geometry>(drawn.get());
            ASSERT_EQ(solids.size(), 1u);
            int numHidden = 0;
            for (int i = 0; i < solids[0]->getNumEdges(); ++i)
                numHidden += solids[0]->getEdge(i)->isHidden();
            EXPECT_EQ(numHidden, level == row.shownAt ? 2 : 0) << &row - rows << " at detail " << level;
        }
    }
}

// The symbol keeps the width 1 / 8 / 12 on paper, so its width in the model grows with the scale:
// 50 / 8 / 12 is about 0.521, and 100 / 8 / 12 about 1.042.
TEST_F(FittingTest, FittingSymbolsKeepTheirPaperSizeInEveryPlan) {
    FamilyInstance* fitting = placeFitting(OST_DuctFitting, MEPBehaviorBits::Elbow, PartType::Elbow);
    connect(fitting, {1, 0, 0}, ConnectorProfileType::Round);
    change([&] { setParamValue(fitting, HYL_FAMILY_CONTENT_ANNOTATION_DISPLAY, 1); });
    const auto getWidth = [&] {
        Outline box;
        // EXPECT is required here: ASSERT returns without a value, which does not compile in a
        // lambda that returns a number.
        EXPECT_EQ(GOutliner::computeOutline(plan->getGRep(fitting).get(), &box), Err_Success);
        return box.getSize().x;
    };
    // The parameter has no effect yet, as the plan is not coarse: this is the cylinder's diameter.
    EXPECT_NEAR(getWidth(), 2, 1e-6);
    for (const double scale : {50.0, 100.0}) {
        change([&] {
            plan->setViewDetailLevel(ViewDetailLevel::Coarse);
            plan->setViewFrameInfo(1 / scale, nullptr, nullptr, nullptr, nullptr);
        });
        EXPECT_NEAR(getWidth(), scale / 8 / 12, 1e-6);
    }
}

TEST_F(FittingTest, AdjacentFittingSymbolsAlongARunTouch) {
    const auto placeAt = [&](double x, ElementId category, int behavior, PartType::Enum part) {
        FamilyInstance* fitting = placeFitting(category, behavior, part, {{HYL_FAMILY_CONTENT_ANNOTATION_DISPLAY, 1}});
        change([&] { move(fitting, {x - 10, 0, 0}); });
        return fitting;
    };
    // At 6, 8 and 10, with connectors one unit to either side, the ends of neighbours coincide at
    // 7 and 9.
    FamilyInstance* run[] = {placeAt(6, OST_PipeFitting, MEPBehaviorBits::Elbow, PartType::Elbow),
                             placeAt(8, OST_PipeFitting, MEPBehaviorBits::Union, PartType::Elbow),
                             placeAt(10, OST_PipeAccessory, MEPBehaviorBits::Union, PartType::Elbow)};
    Connector* before = nullptr;
    for (FamilyInstance* fitting : run) {
        // back is linked to the previous fitting's front end, which before holds until the end of
        // the pass. The first fitting has no predecessor.
        Connector* back = connect(fitting, {-1, 0, 0}, ConnectorProfileType::Round);
        if (before)
            change([&] { back->addRef(before); });
        before = connect(fitting, {1, 0, 0}, ConnectorProfileType::Round);
    }
    change([&] {
        plan->setViewDetailLevel(ViewDetailLevel::Coarse);
        plan->setViewFrameInfo(0.01, nullptr, nullptr, nullptr, nullptr);
    });
    const double width = 100.0 / 8 / 12;
    for (int i = 0; i < 3; ++i) {
        Outline box;
        ASSERT_EQ(GOutliner::computeOutline(plan->getGRep(run[i]).get(), &box), Err_Success);
        // Symbols about 1.042 wide would leave gaps at 6, 8 and 10. The first stays and the others
        // move up to it, so the expected centres are 6, 7.042 and 8.083.
        EXPECT_NEAR(box.getCenter().x, 6 + i * width, 1e-6) << i;
    }
}

// ---- Centre lines and bends --------------------------------------------------------------------------------------

// Arranges fittings along a line, and fits solids to their neighbours.
struct RunsOfDucts : DLLAccess_Ductory {
    // The tests construct a RunsOfDucts and never pass it on; while it exists, drawing a fitting
    // reaches these overrides. It must therefore outlive the getGRep calls that depend on it.
    ElementId centerLine;
    // Mutable because adjustGeometry is const and still has to count its calls.
    mutable int numFitted = 0;
    DesignPropertyManager* createDesignPropertyManager(Element*) const override {
        auto* properties = new DesignPropertyManager;
        properties->setCenterLineId(centerLine);
        return properties;
    }
    void adjustGeometry(const DBView*, const Element*, Geometry*) const override { ++numFitted; }
};

TEST_F(FittingTest, FittingCentreLinesAreHiddenInCoarseViews) {
    RunsOfDucts runs;
    // The line crosses the cylinder through its axis at half height, and its length of 2 equals
    // the diameter.
    change([&] { runs.centerLine = draw(new RunLine(&doc, {10, -1, 0.5}, {10, 1, 0.5}))->getId(); });
    FamilyInstance* duct = placeFitting(OST_DuctFitting, MEPBehaviorBits::Elbow, PartType::Elbow);
    connect(duct, {0, 1, 0}, ConnectorProfileType::Rectangular);
    // Subtracts everything found from the expected totals. A remainder above 0 means that
    // something is missing, below 0 that there is too much.
    const auto look = [&](const DBView* view, double volume, double length) {
        const Owner<GRep> drawn = view->getGRep(duct);
        for (const Geometry* solid : find<Geometry>(drawn.get()))
            volume -= solid->computeVolume();
        for (const GLine* line : find<GLine>(drawn.get()))
            length -= vecDist(line->getEnd(0), line->getEnd(1));
        EXPECT_NEAR(volume, 0, 1e-6);
        EXPECT_NEAR(length, 0, 1e-6);
    };
    look(plan, std::numbers::pi, 2);
    change([&] { plan->setViewDetailLevel(ViewDetailLevel::Coarse); });
    look(plan, std::numbers::pi, 0);

    change([&] { doc.getElementAs<Family>(duct->getComputedSymbol()->getSymbolFamilyId())->setCuttable(true); });
    // Each pair holds the section's y and the expected share of the cylinder. Sections look
    // towards +y: from -5 the whole solid lies ahead, at 0 one half, at 5 nothing.
    for (const auto& [y, part] : {std::pair(-5.0, 1.0), {0.0, 0.5}, {5.0, 0.0}}) {
        DBViewSection* section = nullptr;
        change([&] {
            section =
                draw(new DBViewSection(ElementId(), &doc, ElementId(), DBViewSection::SectionOrElevation::Section));
            const XYZ origin(10, y, 0), right(1, 0, 0), up(0, 0, 1);
            section->setViewFrameInfo(0.01, &origin, &right, &up, nullptr);
        });
        // The centre line appears only where the section cuts the fitting, trimmed to the half
        // ahead: y from 0 to 1, so length 1.
        look(section, std::numbers::pi * part, y == 0 ? 1 : 0);
    }
}

TEST_F(FittingTest, BendsAdaptToTheirConnectedConduits) {
    RunsOfDucts runs;
    FamilyInstance* bend = placeFitting(OST_ConduitFitting, MEPBehaviorBits::Elbow, PartType::Elbow,
                                        {{HYL_CABLETRAYCONDUIT_BENDORFITTING, 1}});
    FamilyInstance* other = placeFitting(OST_ConduitFitting, MEPBehaviorBits::Elbow, PartType::Elbow);
    Connector* end = connect(bend, {1, 0, 0}, ConnectorProfileType::Round);
    connect(bend, {0, 1, 0}, ConnectorProfileType::Round);
    change([&] { plan->setViewDetailLevel(ViewDetailLevel::Detailed); });
    // Resetting the counter makes each answer depend on one drawing alone, in which the solid must
    // be adjusted exactly once.
    const auto isFitted = [&] {
        runs.numFitted = 0;
        EXPECT_TRUE(plan->getGRep(bend));
        return runs.numFitted == 1;
    };
    // Points show where the run can be continued.
    const auto countPoints = [&] { return find<GPoint>(plan->getGRep(other).get()).size(); };
    EXPECT_FALSE(isFitted());
    // From (12, 0, 0), an end facing -x lies at (11, 0, 0), exactly where the bend's end is.
    // Meeting there does not link them, so the point is drawn until addRef.
    change([&] { move(other, {2, 0, 0}); });
    Connector* neighbour = connect(other, {-1, 0, 0}, ConnectorProfileType::Round);
    EXPECT_EQ(countPoints(), 1u);
    // The link is a change of its own, so the undo below takes back just the link and keeps the
    // move and the connectors. A change added in between would be undone instead.
    change([&] { end->addRef(neighbour); });
    EXPECT_TRUE(isFitted());
    EXPECT_EQ(countPoints(), 0u);
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_FALSE(isFitted());
    EXPECT_EQ(countPoints(), 1u);
    ASSERT_TRUE(doc.getTransactions().redo());
    EXPECT_TRUE(isFitted());
    // Deleting the neighbour has to end the link as well, so the bend is drawn unfitted again.
    change([&] { doc.deleteElementAndChildren(other->getId()); });
    EXPECT_FALSE(isFitted());
}

}  // namespace
