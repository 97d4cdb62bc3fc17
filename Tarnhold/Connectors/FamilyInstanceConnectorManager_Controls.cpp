// Chooses and places the controls beside the connectors of a selected component.
#include "Connectors/ElectricalConnectorControl.h"
#include "Connectors/FamilyConnectorControl.h"
#include "Connectors/FamilyConnectorEnumerations.h"
#include "Connectors/FamilyConnectorSizeControl.h"
#include "Connectors/FamilyInstanceConnectorManager.h"
#include "Connectors/MEPConnectorUtilsFamily.h"
#include "Connectors/MEPFamilyConnectorDataModifier.h"
#include "Ductory/HylSystem.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Views/Controls.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/Millimetres.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/GView.h"

#include <cmath>
#include <optional>
#include <vector>

namespace {

// Any one of these bits makes the component a takeoff in exec(), which then gets rotation controls
// and nothing else.
constexpr int kTakeoff = MEPBehaviorBits::Takeoff | MEPBehaviorBits::OtherTakeoff | MEPBehaviorBits::TakeoffOnCurve;

// A missing parameter and one that isn't an integer both read as 0, so a comparison with 1 counts
// them as "no".
int readInteger(const Element& element, ElementId param) {
    const Owner<ParameterValue> value = element.getParameterValue(param);
    return value && value->isInteger() ? value->asInteger() : 0;
}

// The direction is the Z axis of the connector's frame. A null connector, or one whose frame can't
// be determined, gives a default XYZ, which callers can't tell apart from a real result.
XYZ getFacing(const Connector* connector) {
    Trf frame;
    return connector && connector->getCoordinateSystem(&frame) == Err_Success ? frame.getZ() : XYZ();
}

XYZ getOrigin(const Connector* connector) {
    XYZ origin;
    if (connector)
        connector->getOrigin(&origin);
    return origin;
}

// Connectors at the same point of the view share one control.
struct Site {
    // Index in the manager of the connector that the control acts on. A free connector at the same
    // point replaces an occupied one here.
    int position;
    bool isOccupied;
    // The connector's origin projected onto the plane of the view. It serves to find connectors
    // that coincide on screen, not to place the control.
    XYZ seenAt;
    // For each kind, the index of the first free connector of that kind at this point, or -1.
    // There must be one -1 for each kind: an entry left out would start as 0, which is a valid
    // index.
    int kinds[FamilyConnectorControl::NumKinds] = {-1, -1, -1, -1, -1, -1};
};

// Connectors without a value still get a site and a control, but they are not entered in
// Site::kinds.
std::optional<FamilyConnectorControl::Kind> getKind(const Connector& connector) {
    const auto* data = findConnectorModifier<MEPFamilyConnectorDataModifier>(&connector);
    // A connector without a data modifier counts as Undefined and ends in the default branch, so
    // the cases above it can use the data without a check.
    switch (data ? data->getDomainType() : ConnectorDomainType::Undefined) {
        case ConnectorDomainType::Hvac:
            return FamilyConnectorControl::Hvac;
        case ConnectorDomainType::Electrical:
            return FamilyConnectorControl::Electrical;
        case ConnectorDomainType::Piping:
            return FamilyConnectorControl::Piping;
        case ConnectorDomainType::CableTrayConduit:
            // This domain covers three kinds. The surface test has to come first, as the profile
            // would otherwise make a surface connector a conduit or a cable tray.
            if (connector.connectorType() == ConnectorType::Surface)
                return FamilyConnectorControl::SurfaceConnector;
            return data->profileType() == ConnectorProfileType::Round ? FamilyConnectorControl::Conduit
                                                                      : FamilyConnectorControl::CableTray;
        default:
            return std::nullopt;
    }
}

// Creates the controls of one component in one view. It is made for a single exec() call and only
// borrows the document, instance, manager, view and id list. The constructor fixes the distance
// and the view directions, from which the steps of exec() then work out their offsets.
class ControlMaker {
public:
    ControlMaker(ADocument* doc, const FamilyInstance& instance, const FamilyInstanceConnectorManager& manager,
                 const DBView* view, const GView* window, Arr<ElementId>* created)
        : m_doc(doc), m_instance(instance), m_manager(manager), m_view(view), m_created(created) {
        constexpr double onPaper = 2 * kMm, onScreen = 2.0;  // a length on paper, and a number of screen points
        // Dividing by the scales turns the length into model units, so the distance looks the same
        // in every view. With a view scale of 0.01, for example, 2 mm on paper become 200 mm in
        // the model. With a window, its own scales are included and the distance is a number of
        // screen points instead.
        m_size = window ? onScreen / (window->getModelScale() * window->getDeviceScale() * view->getViewScale_())
                        : onPaper / view->getViewScale_();
        view->getViewDirections(&m_right, &m_up, &m_towards);
    }

    void exec() {
        const int behavior = m_instance.behaviorType();
        const bool isTakeoff = behavior & kTakeoff;
        // Only fittings for cable trays and conduits can be bends; either the parameter value 1 or
        // the BendOnly bit is enough. Bends are not offered the controls that add or remove a
        // branch.
        const bool isBend = isOneOf(m_instance.getCategoryId(), {OST_CableTrayFitting, OST_ConduitFitting}) &&
                            (readInteger(m_instance, HYL_CABLETRAYCONDUIT_BENDORFITTING) == 1 ||
                             (behavior & MEPBehaviorBits::BendOnly));
        if (!isTakeoff)
            addSites();
        addRotation();
        // The remaining steps deal with sizes, electrical values, branches and flips, none of
        // which a takeoff gets.
        if (isTakeoff)
            return;
        addSizes();
        if (m_manager.hasConnectorsOf(ConnectorDomainType::Electrical))
            addElectrical();
        if (!isBend)
            addOtherKinds();
        addFlips();
    }

private:
    // Each control made in this class ends here, after its offset, indices and editability have
    // been set; nothing in the class deletes one. With ofView false an invalid view id is passed
    // on, as for the electrical texts and the plus and minus controls.
    void add(Element* control, bool ofView = true) {
        finishCreatingControl(control, m_doc, m_created, ofView ? m_view->getId() : ElementId());
    }
    FamilyConnectorControl* make(CoreId::Enum command, int position, BitmapType::Enum icon) const {
        return new FamilyConnectorControl(m_doc, m_instance.getId(), command, position, icon);
    }
    // Only physical connections count. A connector that merely belongs to a system is still free.
    bool isOccupied(const Connector* connector) const {
        return m_manager.isOccupied(connector->connectorId(), ConnectorType::MaskPhysical);
    }

    // ---- Commands for the connector
    std::vector<Site> collectSites() const {
        // Builds the sites in the order of the connectors, merging those that coincide in the
        // view. Each point yields one site, whose position is a free connector if there is one.
        XYZ planeOrigin, normal(0, 0, 1);
        m_view->getProjectionPlane(&planeOrigin, nullptr, nullptr, &normal);
        std::vector<Site> sites;
        for (int i = 0; i < m_manager.numConnectors(); ++i) {
            const Connector* connector = m_manager.getAt(i);
            if (!MEPConnectorUtils::isFamilyConnector(connector))
                continue;
            const XYZ origin = getOrigin(connector);
            // Removes the part of the origin along the view's normal, which has to be a unit
            // vector. With the plane at height 0 and the normal (0, 0, 1), connectors at (3, 2, 5)
            // and (3, 2, 1) both give (3, 2, 0) and share a control.
            Site site{i, isOccupied(connector), origin - vecDot(origin - planeOrigin, normal) * normal};
            const auto kind = getKind(*connector);
            // An occupied connector leaves the list of kinds empty, so that the control offers
            // free connectors only.
            if (!site.isOccupied && kind)
                site.kinds[*kind] = i;
            Site* same = nullptr;
            for (Site& other : sites)
                if (!same && vecAlmostEqual(other.seenAt, site.seenAt))
                    same = &other;
            if (!same) {
                sites.push_back(site);
                continue;
            }
            // The point already has its control, and an occupied connector has nothing to add to
            // it.
            if (site.isOccupied)
                continue;
            // The first free connector of a kind keeps its entry. If connectors 0 and 2 are both
            // free Hvac connectors at this point, the entry stays 0.
            if (kind && same->kinds[*kind] == -1)
                same->kinds[*kind] = i;
            // The new connector has already been entered in the kinds of the old site, so copying
            // them over before the site is replaced keeps its entry. If 0 is occupied and 1 is
            // free, the site ends up with position 1 and counts as free.
            if (same->isOccupied) {  // free connectors take precedence
                std::copy(std::begin(same->kinds), std::end(same->kinds), site.kinds);
                *same = site;
            }
        }
        return sites;
    }

    void addSites() {
        for (const Site& site : collectSites()) {
            const Connector* connector = m_manager.getAt(site.position);
            // Passes the kinds of the site on to a control and adds it. A label receives the Hvac
            // and Piping indices only.
            const auto setKinds = [&](FamilyConnectorControl* control, bool isLabel) {
                for (int kind = 0; kind < FamilyConnectorControl::NumKinds; ++kind)
                    if (!isLabel || kind == FamilyConnectorControl::Hvac || kind == FamilyConnectorControl::Piping)
                        control->setSameOriginIndex(static_cast<FamilyConnectorControl::Kind>(kind), site.kinds[kind]);
                add(control);
            };
            const bool isSurface = connector->connectorType() == ConnectorType::Surface;
            setKinds(make(CoreId::ConnectorControl, site.position,
                          isSurface ? BitmapType::SurfaceConnector : BitmapType::Connector),
                     false);
            // The label is a second control at the same site, in addition to the one above.
            if (FamilyConnectorLabelControl::isValidForConnector(connector))
                setKinds(
                    new FamilyConnectorLabelControl(m_doc, m_instance.getId(), CoreId::ConnectorControl, site.position),
                    true);
        }
    }

    // ---- Rotation and sizes
    // In front of the connector and to its side, as far as both are visible in the view.
    XYZ getOffset(const Connector* connector) const {
        Trf frame;
        if (connector->getCoordinateSystem(&frame) != Err_Success)
            return XYZ();
        // An axis along the line of sight would put the control on top of the connector, so the
        // third axis takes its place. Seen from above, a connector with Z = (0, 0, 1) and X = (1,
        // 0, 0) gets the front (0, 1, 0) and thus the offset m_size * (1, 1, 0). With Z = (1, 0,
        // 0) and X = (0, 0, 1) it is the side that changes.
        XYZ front = frame.getZ(), side = frame.getX();
        const bool facesViewer = vecsAreParallel(front, m_towards);
        if (facesViewer)
            front = vecCross(frame.getZ(), frame.getX());
        if (vecsAreParallel(side, m_towards))
            side = facesViewer ? front : frame.getY();
        return m_size * (front + side);
    }

    // A component with nothing attached gets a control at each of its family connectors, as
    // showRotationControl() then accepts every position.
    void addRotation() {
        for (int i = 0; i < m_manager.numConnectors(); ++i) {
            const Connector* connector = m_manager.getAt(i);
            if (!MEPConnectorUtils::isFamilyConnector(connector) || !m_manager.showRotationControl(i))
                continue;
            FamilyConnectorControl* control = make(CoreId::RotateFitting, i, BitmapType::Rotate);
            control->setOffset(getOffset(connector));
            add(control);
        }
    }

    void addSize(CoreId::Enum command, int position, bool isEditable) {
        auto* control = new FamilyConnectorSizeControl(m_doc, m_instance.getId(), command, position);
        control->setOffset(getOffset(m_manager.getAt(position)));
        control->setIsEditable(isEditable);
        add(control);
    }

    void addSizes() {
        for (int i = 0; i < m_manager.numConnectors(); ++i) {
            const Connector* connector = m_manager.getAt(i);
            const auto* data = findConnectorModifier<MEPFamilyConnectorDataModifier>(connector);
            // Surface connectors have no size controls, and neither have connectors that already
            // got a label in addSites().
            if (!data || connector->connectorType() == ConnectorType::Surface ||
                FamilyConnectorLabelControl::isValidForConnector(connector))
                continue;
            SizeEditability sizes = getSizeEditability(*data, m_manager);
            if (data->profileType() == ConnectorProfileType::Round) {
                // The family may drive a round connector by its radius or its diameter. The radius
                // is preferred, and the diameter is assumed if no parameter drives the radius.
                const ElementId param =
                    data->getDrivingFamilyParam(CONNECTOR_RADIUS).isValid() ? CONNECTOR_RADIUS : CONNECTOR_DIAMETER;
                addSize(CoreId::EditDiameter, i, sizes.first && isDrivenByInstanceParam(*data, param, true));
                continue;
            }
            // If the connector is connected and both sizes could be edited, isFixed decides for
            // both: they stay editable together or not at all.
            if (sizes.first && sizes.second && sizes.isConnected)
                sizes.first = sizes.second = sizes.isFixed;
            // Unless both sizes are driven by family parameters, neither of them gets a control.
            if (!data->getDrivingFamilyParam(CONNECTOR_WIDTH).isValid() ||
                !data->getDrivingFamilyParam(CONNECTOR_HEIGHT).isValid())
                continue;
            addSize(CoreId::EditWidth, i, sizes.first && isDrivenByInstanceParam(*data, CONNECTOR_WIDTH, false));
            addSize(CoreId::EditHeight, i, sizes.second && isDrivenByInstanceParam(*data, CONNECTOR_HEIGHT, false));
        }
    }

    // ---- Electrical values
    bool isInSystem(const Connector& connector) const {
        // Only a system in the connector's own domain counts. Switch systems are ignored, so a
        // connector that is only in one of those can keep its editable values.
        Arr<ElementId> systems;
        m_manager.getConnectedObjects(connector.connectorId(), &systems, ConnectorType::Logical);
        for (const ElementId id : systems)
            if (const auto* system = m_doc->getElementAs<HylSystem>(id);
                system && system->getDomain() == connector.getDomainType() &&
                system->getClassification() != SystemClassification::Switch)
                return true;
        return false;
    }

    void addElectrical() {
        // The texts form a block of two columns and two rows around the connector: circuit above
        // poles on the left, voltage above load on the right. With an m_size of 6 they are 3 to
        // the side and 2 up or down. Unlike the other controls, they are given a point in the
        // model instead of an offset.
        const XYZ across = 0.5 * m_size * m_right, upwards = m_size / 3 * m_up;
        for (int i = 0; i < m_manager.numConnectors(); ++i) {
            const Connector* connector = m_manager.getAt(i);
            const auto* data = findConnectorModifier<MEPFamilyConnectorDataModifier>(connector);
            if (!data || FamilyConnectorLabelControl::isValidForConnector(connector))
                continue;
            const bool inSystem = isInSystem(*connector);
            // Power is the starting value, so it stands wherever reading the parameter leaves the
            // variable alone.
            int circuit = SystemClassification::Power;
            data->getParam(HYL_ELEC_CIRCUIT_TYPE, circuit);
            const BitmapType::Enum icon =
                circuit == SystemClassification::Data ? BitmapType::DataCircuit : BitmapType::PowerCircuit;
            const XYZ origin = getOrigin(connector);
            const auto addText = [&](CoreId::Enum command, const XYZ& at, bool isEditable) {
                auto* control = new ElectricalConnectorControl(m_doc, m_instance.getId(), command, i, icon);
                control->setOrigin(at);
                control->setIsEditable(isEditable);
                add(control, false);
            };
            // Values are locked as soon as the connector is in a system. Otherwise the family
            // parameter that drives the value decides.
            const auto mayChange = [&](ElementId param) {
                return !inSystem && m_instance.paramNeedsRegenToUpdateOtherParams(data->getDrivingFamilyParam(param));
            };
            if (inSystem)
                addText(CoreId::EditCircuit, origin - across + upwards, false);
            // Poles, voltage and load are shown for power circuits only; other circuits have at
            // most the circuit text.
            if (circuit != SystemClassification::Power)
                continue;
            int numPoles = 0;
            // The values read into these two variables are not used. Reading only shows whether
            // the connector has the parameter at all.
            double value = 0.0;
            if (data->getParam(HYL_ELEC_NUMBER_OF_POLES, numPoles) == Err_Success)
                addText(CoreId::EditPoles, origin - across - upwards, mayChange(HYL_ELEC_NUMBER_OF_POLES));
            if (data->getParam(HYL_ELEC_VOLTAGE, value) == Err_Success)
                addText(CoreId::EditVoltage, origin + across + upwards, mayChange(HYL_ELEC_VOLTAGE));
            // The parameter that drives phase 1 decides for all phases: either the load by phase
            // is shown or the total, never both.
            const bool isByPhase = m_instance.paramNeedsRegenToUpdateOtherParams(
                data->getDrivingFamilyParam(HYL_ELEC_APPARENT_LOAD_PHASE1));
            const ElementId load = isByPhase ? HYL_ELEC_APPARENT_LOAD_PHASE1 : HYL_ELEC_APPARENT_LOAD;
            if (data->getParam(load, value) == Err_Success)
                addText(isByPhase ? CoreId::EditApparentLoadPhase : CoreId::EditApparentLoad, origin + across - upwards,
                        mayChange(load));
        }
    }

    // ---- Arrows that rotate a fitting
    struct FlipRule {
        ElementId category;
        ConnectorDomainType::Enum domain;
        // Compared with the number of all connectors, including those of other domains.
        int leastConnectors;
    };
    static const FlipRule* findFlipRule(ElementId category) {
        // The array is static because the function returns a pointer into it. A minimum of 0 sets
        // no limit for conduit fittings, but addFlips() still needs two main connectors. A duct
        // fitting with two connectors gets no arrows, while a duct accessory with two can have
        // them.
        static constexpr FlipRule rules[] = {
            {OST_DuctFitting, ConnectorDomainType::Hvac, 3},
            {OST_PipeFitting, ConnectorDomainType::Piping, 3},
            {OST_CableTrayFitting, ConnectorDomainType::CableTrayConduit, 3},
            {OST_ConduitFitting, ConnectorDomainType::CableTrayConduit, 0},
            {OST_DuctAccessory, ConnectorDomainType::Hvac, 2},
            {OST_PipeAccessory, ConnectorDomainType::Piping, 2},
        };
        for (const FlipRule& rule : rules)
            if (rule.category == category)
                return &rule;
        return nullptr;
    }

    // The result is in ascending order of the index, whatever the order of the given connectors.
    Arr<int> getPositions(const Arr<const Connector*>& connectors) const {
        Arr<int> positions;
        for (int i = 0; i < m_manager.numConnectors(); ++i)
            if (isOneOf<const Connector*>(m_manager.getAt(i), connectors))
                positions.append(i);
        return positions;
    }

    // Needs two main connectors; their indices tell the control where the run ends. The lists
    // first and second change places between the two flips, as does the use of the X and Z axes.
    void addFlip(const Arr<const Connector*>& mains, const XYZ& axis, const XYZ& arrows, const XYZ& centre,
                 const Arr<int>& first, const Arr<int>& second, const XYZ& offset) {
        const int ends[] = {m_manager.connectorIdToIndex(mains[0]->connectorId()),
                            m_manager.connectorIdToIndex(mains[1]->connectorId())};
        auto* control =
            new FamilyFlipControl(m_doc, m_instance.getId(), CoreId::FlipFitting, ends[0], BitmapType::Rotate, ends[1]);
        control->setFlipControl(true, axis, arrows, centre, first, second);
        control->setOffset(offset);
        add(control);
    }

    void addFlips() {
        const FlipRule* rule = findFlipRule(m_instance.getCategoryId());
        Arr<const Connector*> mains, others;
        if (!rule || m_manager.numConnectors() < rule->leastConnectors ||
            !m_manager.getConnectorsOf(rule->domain, mains, others))
            return;
        // The electrical connector of a pump is not a branch of its pipe; it moves with the fitting.
        for (int i = others.size() - 1; i >= 0; --i)
            if (others[i]->getDomainType() != rule->domain)
                others.removeAt(i);
        Trf main;
        mains[0]->getCoordinateSystem(&main);
        // A direction across the run that lies in the plane of the view.
        XYZ beside = vecCross(main.getZ(), m_towards);
        // With a run along (1, 0, 0) seen from (0, 0, 1), beside is (0, -1, 0). A single branch
        // facing (0, -1, 0) turns it round to (0, 1, 0). With several branches there may be no
        // empty side, so the direction stays as it is.
        if (others.size() == 1 && vecDot(getFacing(others[0]), beside) >= 0.0)
            beside = -beside;  // on the side away from the branch
        const Arr<int> ofRun = getPositions(mains), ofBranches = getPositions(others);
        const XYZ middle = 0.5 * (getOrigin(mains[0]) + getOrigin(mains[1]));
        // Remains the centre if there is no branch, or if the branch isn't at right angles to the
        // run.
        XYZ centre = middle;
        if (!others.empty()) {
            // The branch must be in the same place after half a turn.
            const XYZ branch = getFacing(others[0]);
            // The share of the branch's direction that lies along the axis of rotation. It is the
            // divisor below, so a branch across that axis must be left out.
            const double slope = vecDot(branch, main.getX());
            // Follows the branch back to the level of the run. With the first main connector at
            // (0, 0, 0), X = (0, 1, 0) and a branch at (2, 3, 0) facing (0, 1, 0), the slope is 1
            // and the factor -3, so the centre is (2, 0, 0). If the run extends from 0 to 5, its
            // middle at 2.5 would move the branch to 3.
            if (vecsAreOrthogonal(main.getZ(), branch) && std::abs(slope) > kVecTolerance) {
                const XYZ from = getOrigin(others[0]);
                centre = from + vecDot(main.getOrigin() - from, main.getX()) / slope * branch;
            }
        }
        addFlip(mains, main.getX(), main.getZ(), centre, ofRun, ofBranches, 2.5 * m_size * beside);
        // Turning about the run itself is offered only if there are at least two branches.
        if (others.size() < 2)
            return;
        // If only the first end is occupied, the frame of the free end is used, so that the
        // control is offset towards that end.
        Trf chosen = main;
        if (isOccupied(mains[0]) && !isOccupied(mains[1]))
            mains[1]->getCoordinateSystem(&chosen);
        addFlip(mains, chosen.getZ(), chosen.getX(), middle, ofBranches, ofRun, 2.6 * m_size * chosen.getZ());
    }

    // ---- Adding or removing a branch
    void addOtherKinds() {
        // What is offered depends on the number of free physical connectors. An elbow must have
        // none to become a tee; a tee becomes a cross if none is free and an elbow if one is; a
        // cross becomes a tee if exactly one is free. In other cases nothing is added.
        const int behavior = m_instance.behaviorType(), count = m_manager.numConnectors();
        std::vector<int> unused;
        for (int i = 0; i < count; ++i) {
            const Connector* connector = m_manager.getAt(i);
            // A connector whose only reference leads to an element that isn't in the document
            // rules out these controls for the whole component.
            if (connector->getAllRefs().size() == 1 && !m_doc->getElement(connector->getAllRefs()[0].m_elementId))
                return;
            if ((connector->connectorType() & ConnectorType::MaskPhysical) && !isOccupied(connector))
                unused.push_back(i);
        }
        const int numUnused = static_cast<int>(unused.size());
        if ((behavior & MEPBehaviorBits::Elbow) && numUnused == 0)
            for (int i = 0; i < count; ++i)
                addUpgrade(CoreId::ToTee, i);
        // A tee whose connectors are all free is left alone.
        if ((behavior & MEPBehaviorBits::Tee) && numUnused != count) {
            if (numUnused == 0)
                addUpgrade(CoreId::TeeToCross, findBranch());
            else if (numUnused == 1)
                addOtherKind(CoreId::TeeToElbow, unused[0], BitmapType::DowngradeFitting, false);
        }
        if ((behavior & MEPBehaviorBits::Cross) && numUnused == 1)
            addOtherKind(CoreId::ToTee, unused[0], BitmapType::DowngradeFitting, false);
    }
    void addUpgrade(CoreId::Enum command, int position) {
        // findBranch() returns -1 if no connector qualifies.
        if (position >= 0)
            addOtherKind(command, position, BitmapType::UpgradeFitting, true);
    }

    // The branch is the first connector that is not parallel to exactly two others. In a tee
    // facing (1, 0, 0), (-1, 0, 0) and (0, 1, 0), each end of the run differs from the branch only
    // and counts 1, while the branch counts 2. This relies on opposite directions being parallel.
    int findBranch() const {
        for (int i = 0; i < m_manager.numConnectors(); ++i) {
            int numAcross = 0;
            for (int j = 0; j < m_manager.numConnectors(); ++j)
                numAcross += j != i && !vecsAreParallel(getFacing(m_manager.getAt(i)), getFacing(m_manager.getAt(j)));
            if (numAcross == 2)
                return i;
        }
        return -1;
    }

    // The plus is where the new branch will be, opposite its connector; the minus is in front of the connector to be
    // removed.
    void addOtherKind(CoreId::Enum command, int position, BitmapType::Enum icon, bool isOpposite) {
        const Connector* connector = m_manager.getAt(position);
        const XYZ from = getOrigin(connector);
        XYZ to, direction;
        m_instance.getInstanceOrigin(&to);
        direction = to - from;
        // The length has to be taken before the next line reduces the direction to a unit vector.
        double length = 0.5 * vecLength(direction);
        vecUnit(&direction);
        // At a distance of 10 between connector and origin and an m_size of 2, the plus of a tee
        // is 10 + 2 beyond the origin, so its offset is 22. For an elbow it is 5 + 2 beyond,
        // giving 17. A minus is 7 from its connector, away from the origin.
        if (isOpposite && !(m_instance.behaviorType() & MEPBehaviorBits::Elbow))
            length *= 2;
        length += m_size;
        XYZ offset = isOpposite ? to + length * direction - from : -length * direction;
        // Along the line of sight the control would cover the component, so another direction is
        // chosen.
        if (vecsAreParallelApprox(offset, m_towards) || isSeenEndOn(offset))
            offset = getOffsetInView(*connector, offset);
        FamilyConnectorControl* control = make(command, position, icon);
        control->setOffset(offset);
        add(control, false);
    }
    bool isSeenEndOn(const XYZ& offset) const {
        constexpr double fiveDegrees = 0.0872664625997165;
        // The angle is measured to the nearer end of the line of sight: 178 degrees count as 2, so
        // an offset pointing away from the viewer is found as well.
        const double angle = vecAngle(offset, m_towards);
        return std::min(angle, std::acos(-1.0) - angle) < fiveDegrees;
    }
    // Looks for another connector of the same domain that is elsewhere and doesn't face the same
    // way. The new offset is perpendicular to the old one and to that connector's direction, and
    // as long as the distance between the two connectors. With the old offset along (0, 0, 1), a
    // connector 4 away facing (1, 0, 0) gives (0, 4, 0). Without such a connector the old offset
    // remains.
    XYZ getOffsetInView(const Connector& connector, const XYZ& otherwise) const {
        const XYZ origin = getOrigin(&connector), facing = getFacing(&connector);
        for (int i = 0; i < m_manager.numConnectors(); ++i) {
            const Connector* other = m_manager.getAt(i);
            const double distance = vecDist(getOrigin(other), origin);
            XYZ across;
            if (other->getDomainType() == connector.getDomainType() && distance > kVecTolerance &&
                vecsAreParallelApprox(facing, getFacing(other)) != 1 &&
                vecCrossUnit(otherwise, getFacing(other), &across) == Err_Success)
                return distance * across;
        }
        return otherwise;
    }

    ADocument* m_doc;
    const FamilyInstance& m_instance;
    const FamilyInstanceConnectorManager& m_manager;
    const DBView* m_view;
    Arr<ElementId>* m_created;
    double m_size = 0.0;  // distance of the controls from their connector
    XYZ m_right, m_up, m_towards;
};

}  // namespace

void FamilyInstanceConnectorManager::createControls(ADocument* doc, Arr<ElementId>* created, ElementId viewId,
                                                    const GView* window, RestrictTempElemCreation) const {
    // Null for a missing document and also if the id doesn't belong to a view; no controls are
    // created then.
    const auto* view = doc ? doc->getElementAs<DBView>(viewId) : nullptr;
    // The order matters: the instance is used only after the list, the view and the family have
    // been checked, and ControlMaker itself checks none of them.
    if (created && view && isValidFamily() &&
        !isOneOf(getInstance()->getCategoryId(), {OST_LayoutPath_Bases, OST_LayoutPathBase_Pipings}))
        ControlMaker(doc, *getInstance(), *this, view, window, created).exec();
}

bool FamilyInstanceConnectorManager::showRotationControl(int position) const {
    const FamilyInstance* instance = getInstance();
    if (!instance)
        return false;
    const ElementId category = instance->getCategoryId();
    const int behavior = instance->behaviorType();
    // Components of other categories need the Union or the InRun bit.
    if (!isOneOf(category, {OST_DuctFitting, OST_PipeFitting, OST_CableTrayFitting, OST_ConduitFitting}) &&
        !(behavior & (MEPBehaviorBits::Union | MEPBehaviorBits::InRun)))
        return false;
    std::vector<int> occupied;
    for (int i = 0; i < numConnectors(); ++i)
        if (isOccupied(getAt(i)->connectorId(), ConnectorType::MaskPhysical))
            occupied.push_back(i);
    // Nothing holds the component in place, so it can be rotated about any of its connectors.
    if (numConnectors() < 2 || occupied.empty())
        return true;
    const bool isStraightTray = category == OST_CableTrayFitting && !(behavior & MEPBehaviorBits::BendOnly);
    // A cable tray fitting that isn't BendOnly can't be rotated once something is attached. For
    // the rest, the connector must be one of at most two occupied ones.
    if (isStraightTray || occupied.size() > 2 || !isOneOf(position, occupied))
        return false;
    // Two connections allow a rotation only if they face along parallel lines. An elbow attached
    // at connector 0 alone can be rotated about 0 but not about 1; attached at both ends, it can't
    // be rotated at all.
    return occupied.size() == 1 || vecsAreParallel(getFacing(getAt(occupied[0])), getFacing(getAt(occupied[1])));
}
