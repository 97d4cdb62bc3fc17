/*
 * Computes flow, fixture units and direction at the connectors of a system by walking from its
 * source through the connected elements, and stores them there. One walk is made per scene, a pair
 * of design option and phase, and connected elements that a scene leaves out add further scenes to
 * the list. A walk builds a tree of pieces, adds up their loads from the far ends back to the
 * source, and then resolves shares of the total. The first scene gives the totals of the system,
 * and the first scene to store an element decides its flows. Former elements no longer reached
 * fall back to their own loads.
 */
#include "Ductory/SystemFlows.h"

#include "Ductory/HylSystem.h"
#include "Ductory/MEPConnectorCalculation.h"
#include "Ductory/MEPConnectorDataModifier.h"
#include "Ductory/MEPCurve.h"
#include "Ostrel/IsOneOf.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Views/Presence.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <vector>

namespace {

// Some consumers take a share of the total flow, which is only known at the end.
struct Load {
    // The share is a factor of the total flow of the system, not an amount: 0.25 stands for a
    // quarter of it. Fixture units are added up separately and never converted to flow here.
    double flow = 0.0, share = 0.0, units = 0.0;
    void operator+=(const Load& other) {
        flow += other.flow;
        share += other.share;
        units += other.units;
    }
};

const MEPConnectorCalculation* getCalculation(const Connector* connector) {
    return findConnectorModifier<MEPConnectorCalculation>(connector);
}

// False if the load is the total of everything behind the connector.
bool readLoad(const Connector* connector, Load* load) {
    // If this returns false, the load is left as it was, so callers get zeros from a fresh one.
    const MEPConnectorCalculation* calculation = getCalculation(connector);
    LoadConfiguration::Enum configuration = LoadConfiguration::Calculated;
    double value = 0.0, factor = 1.0;
    if (!calculation || calculation->getLoadCalculated(value, &configuration, &factor) != Err_Success)
        return false;
    // Exactly one member is set in each case, and the assignment resets the others to zero.
    switch (configuration) {
        case LoadConfiguration::Preset:
            *load = {.flow = value};
            return true;
        case LoadConfiguration::System:
            *load = {.share = factor};
            return true;
        case LoadConfiguration::Demand:
            *load = {.units = value};
            return true;
        default:
            return false;
    }
}

// Bidirectional also stands for a direction that isn't set or can't be read. The walk relies on
// its being zero when it tests for a set direction.
FlowDirectionType::Enum getSetDirection(const Connector* connector) {
    const MEPConnectorCalculation* calculation = getCalculation(connector);
    FlowDirectionType::Enum direction = FlowDirectionType::Bidirectional;
    bool isSet = false;
    return calculation && calculation->getDirectionCalculated(direction, &isSet) == Err_Success && isSet
               ? direction
               : FlowDirectionType::Bidirectional;
}

// Undefined covers a missing calculation, a failed reading and a value that isn't set. It has to
// be zero for the test in getExit.
SystemClassification::Enum getSetClassification(const Connector* connector) {
    const MEPConnectorCalculation* calculation = getCalculation(connector);
    SystemClassification::Enum classification = SystemClassification::Undefined;
    bool isSet = false;
    return calculation && calculation->getSystemTypeCalculated(classification, &isSet, false) == Err_Success && isSet
               ? classification
               : SystemClassification::Undefined;
}

// ---- Possible paths ----------------------------------------------------------------------------------------------

bool passesFlowThrough(const Element& element) {
    // In these elements, all physical connectors of one domain are joined, so the whole element
    // becomes a single piece of the walk.
    return asKindOf<MEPCurve>(&element) ||
           isOneOf(element.getCategoryId(), {OST_DuctFitting, OST_PipeFitting, OST_DuctAccessory, OST_PipeAccessory});
}

// In other components, the flow only passes between connectors linked in the family. Connectors of different systems
// share no flow, as in a duct coil heated with water.
Connector* getExit(Connector* entry) {
    auto* data = findConnectorModifier<MEPConnectorDataModifier>(entry);
    Connector* exit = data ? data->getLinked() : nullptr;
    if (!exit || exit->getDomainType() != entry->getDomainType())
        return nullptr;
    const SystemClassification::Enum here = getSetClassification(entry), there = getSetClassification(exit);
    // The link is refused only if both sides have a classification and these differ; one that is
    // undefined fits any other.
    return here && there && here != there ? nullptr : exit;
}

// The connectors through which the flow can leave the element, starting with the entry itself.
Arr<Connector*> getReachableConnectors(Connector* entry) {
    // The entry must stay first: the walk takes the first connector of a piece as the one that
    // leads back to the source.
    Arr<Connector*> all{entry};
    if (passesFlowThrough(*entry->ownerPtr())) {
        for (Connector* other :
             entry->ownerPtr()->getConnectorManagerForWrite()->getConnectors(ConnectorType::MaskPhysical))
            if (other != entry && other->getDomainType() == entry->getDomainType())
                all.append(other);
    } else if (Connector* exit = getExit(entry)) {
        all.append(exit);
    }
    return all;
}

bool isMember(const Connector* connector, const HylSystem& system) {
    // A connector belongs to the system if it refers to the system element itself, besides its
    // references to neighbours.
    return std::ranges::any_of(connector->getAllRefs(),
                               [&](const ConnectorId& ref) { return ref.m_elementId == system.getId(); });
}

// ---- Design options and phases ------------------------------------------------------------------------------------

// The elements that exist at the same time: in the given phase, or after completion of all phases.
struct Scene {
    // An invalid phase id stands for the state after completion of all phases.
    ElementId optionId, phaseId;
    bool operator==(const Scene&) const = default;
};

// Whether the element exists if this design option is chosen. For other sets, the primary option is assumed.
bool isInOption(const Element& element, ElementId chosenId) {
    const ADocument* doc = element.getDocument();
    const auto* option = doc->getElementAs<DesignOption>(element.getDesignOptionId());
    const auto* chosen = doc->getElementAs<DesignOption>(chosenId);
    // Elements outside all options are part of every choice.
    if (!option || option == chosen)
        return true;
    // If the second option of a set is chosen, the primary option of that set is out, but the
    // primary options of other sets are still in.
    return option->isPrimary() && !(chosen && chosen->getSetId() == option->getSetId());
}

// A demolished source feeds the elements that are demolished with it. So their flow stays in schedules.
bool standsIn(const Element& element, const Element& source, ElementId phaseId) {
    // Without a phase, the element has to share the fate of the source: both demolished, or
    // neither.
    if (!phaseId.isValid())
        return element.getDemolishedPhaseId().isValid() == source.getDemolishedPhaseId().isValid();
    // Creation in this phase is enough, so an element that is also demolished in it still takes
    // part.
    return element.getCreatedPhaseId() == phaseId || getPresence(element, phaseId) == Presence::There;
}

bool isThere(const Element& element, const Element& source, const Scene& scene) {
    return isInOption(element, scene.optionId) && standsIn(element, source, scene.phaseId);
}

// The scene in which this element exists, if it is excluded from others.
Scene getSceneOf(const Element& element) {
    // For an element created in phase 1 and demolished in phase 2, this is its option with phase
    // 1. If it was never demolished, the phase stays invalid.
    const bool isGone = element.getDemolishedPhaseId().isValid();
    return {element.getDesignOptionId(), isGone ? element.getCreatedPhaseId() : ElementId()};
}

// ---- Traversal ---------------------------------------------------------------------------------------------------

class FlowWalk {
public:
    // The constructor does the entire walk, and the other public methods only read the result. The
    // order matters: the pieces have to be complete before loads are added up. The system and the
    // source are kept by reference and must outlive the walk.
    FlowWalk(const HylSystem& system, const Element& source, const Scene& scene)
        : m_system(system), m_source(source), m_doc(*system.getDocument()), m_scene(scene) {
        const ConnectorManager* connectors = source.getConnectorManager();
        Piece first;
        for (int i = 0; connectors && i < connectors->numConnectors(); ++i)
            if (Connector* connector = connectors->getAt(i); isMember(connector, system))
                first.connectors.append(connector);
        // Without a connector in the system, there is no walk. This also protects the sum, whose
        // start at the number of pieces minus one would wrap around for an empty list.
        if (first.connectors.empty())
            return;
        // The first connector decides the direction for the whole walk.
        m_isAway = flowsAway(first.connectors[0]);
        // The source is registered under the keys that the walk would compute on arriving there,
        // so a path back to it is recognized as a loop to piece 0.
        for (Connector* connector : first.connectors)
            m_known[getKey(getReachableConnectors(connector))] = 0;
        enter(std::move(first));
        walk();
        addUp();
    }

    // Elements that are already in the list keep their flows.
    void store(SystemFlows* flows) const {
        flows->hasRing |= m_hasRing;
        // A copy from before this walk. An element can consist of several pieces, and checking the
        // growing list would drop all but the first of them.
        const kvo::Set<ElementId> known(flows->elements.begin(), flows->elements.end());
        const std::vector<std::vector<ConnectorFlow>> results = computeResults();
        for (size_t i = 0; i < m_pieces.size(); ++i) {
            const Arr<Connector*>& connectors = m_pieces[i].connectors;
            // Elements that are not demolished get the final flows, or none.
            const bool isFormer =
                m_scene.phaseId.isValid() && !connectors[0]->ownerPtr()->getDemolishedPhaseId().isValid();
            if (isFormer || known.count(connectors[0]->ownerId()))
                continue;
            flows->elements.append(connectors[0]->ownerId());
            for (int at = 0; at < connectors.size(); ++at)
                if (auto* calculation = findConnectorModifier<MEPConnectorCalculation>(connectors[at]))
                    calculation->setFlow(&m_system, results[i][at]);
        }
        // The list must be sorted for the binary search in updateSystemFlows. Duplicates come from
        // elements with more than one piece.
        std::sort(flows->elements.begin(), flows->elements.end());
        flows->elements.erase(std::unique(flows->elements.begin(), flows->elements.end()), flows->elements.end());
    }

    bool hasSource() const { return !m_pieces.empty(); }
    double getFlow() const { return m_total; }
    // Additional sources count as negative, so the net sum can fall below zero. Unlike the flow,
    // the units are reported after deducting them.
    double getFixtureUnits() const { return hasSource() ? std::abs(m_pieces[0].load.units) : 0.0; }
    // For connected elements that don't exist in this scene.
    const std::vector<Scene>& getOtherScenes() const { return m_otherScenes; }

private:
    // Connectors of one element that are connected internally. The first piece is the source.
    struct Piece {
        // Indexes instead of pointers, as the list of pieces grows during the walk.
        int before = 0, positionBefore = 0;  // the connector through which the piece was reached
        Arr<Connector*> connectors;          // the entry comes first
        Load load;
        // Starts as the piece's own number. A smaller one means that some path behind this piece
        // leads back past it.
        int highest = 0;  // the piece closest to the source that is also reachable from here by another path
        // Counts only the pieces reached directly from this one; more than one makes it a
        // branching point.
        int numBehind = 0;
        // The piece then has a load of its own, which replaces the sum of what is behind it.
        bool isLoadSet = false;
    };
    // A connection still to be followed, from a connector of a known piece to the connector it
    // refers to.
    struct Way {
        int piece, position;
        ConnectorId to;
    };

    bool flowsAway(const Connector* source) const {
        // A direction set on the source takes precedence over the one that is usual for the kind
        // of system.
        if (const FlowDirectionType::Enum direction = getSetDirection(source))
            return direction == FlowDirectionType::Out;
        // In these systems, the flow runs from the other elements to the source.
        return !isOneOf(m_system.getClassification(),
                        {SystemClassification::ReturnAir, SystemClassification::ExhaustAir,
                         SystemClassification::ReturnHydronic, SystemClassification::CondensateDrain,
                         SystemClassification::Sanitary, SystemClassification::Vent, SystemClassification::Storm});
    }

    static long getKey(const Arr<Connector*>& connectors) {
        const Element& owner = *connectors[0]->ownerPtr();
        // Zero stands for the whole element. Otherwise, the highest index makes the key the same
        // from both sides: linked connectors 0 and 2 give 3, whichever of them is the entry.
        int index = 0;
        if (!passesFlowThrough(owner))
            for (const Connector* connector : connectors)
                index = std::max(index, 1 + connector->connectorId().m_index);
        return (static_cast<long>(owner.getId().getInt()) << 32) + index;
    }

    // The number is the position the piece is about to take in the list, so nothing else may be
    // added before the end of this method.
    void enter(Piece piece) {
        const int number = static_cast<int>(m_pieces.size());
        piece.highest = number;
        // Backwards, because the last connection put on the stack is followed first. So the
        // connectors are visited in their own order.
        for (int position = piece.connectors.size() - 1; position >= 0; --position)
            for (const ConnectorId& ref : piece.connectors[position]->getAllRefs())
                if ((ref.m_type & ConnectorType::MaskPhysical) && !isReturnConnection(piece, number, position, ref))
                    m_open.push_back({number, position, ref});
        m_pieces.push_back(std::move(piece));
    }
    bool isReturnConnection(const Piece& piece, int number, int position, const ConnectorId& ref) const {
        // Only the very connection through which the piece was reached is skipped. Taken for a
        // loop, it would put every piece in a ring. A second connection between the same two
        // elements does count as one.
        return number > 0 && position == 0 &&
               ref.names(m_pieces[piece.before].connectors[piece.positionBefore]->connectorId());
    }

    // Depth-first search: reaching a known piece closes a loop.
    void walk() {
        while (!m_open.empty()) {
            // Whether the target is known is decided here, not when the connection was put on the
            // stack. Each path is therefore followed to its end before the next, which the
            // detection of rings depends on.
            const Way way = m_open.back();
            m_open.pop_back();
            Element* element = m_doc.getElement(way.to.m_elementId);
            const ConnectorManager* manager = element ? element->getConnectorManager() : nullptr;
            Connector* entry = manager ? manager->getConnectorFromConnectorId(way.to) : nullptr;
            if (!entry)
                continue;
            // The path ends here, but the scene in which the element exists is noted for a later
            // walk.
            if (!isThere(*element, m_source, m_scene)) {
                m_otherScenes.push_back(getSceneOf(*element));
                continue;
            }
            Piece piece;
            piece.before = way.piece;
            piece.positionBefore = way.position;
            piece.connectors = getReachableConnectors(entry);
            // If the key is already known, nothing is inserted and the number of the earlier piece
            // comes back. Otherwise, the number is the one that enter is about to give.
            const auto [known, isNew] = m_known.emplace(getKey(piece.connectors), static_cast<int>(m_pieces.size()));
            if (isNew)
                enter(std::move(piece));
            else
                m_pieces[way.piece].highest = std::min(m_pieces[way.piece].highest, known->second);
        }
    }

    // Additional sources reduce the required flow.
    void addUp() {
        Load consumed;
        // A piece always has a higher number than the one before it, so going backwards completes
        // everything behind a piece before its sum is passed on. The source has nothing before it
        // and is left out.
        for (size_t i = m_pieces.size() - 1; i > 0; --i) {
            Piece& piece = m_pieces[i];
            Piece& before = m_pieces[piece.before];
            // An own load replaces the sum from behind, so the connections towards the source
            // carry the former.
            if (Load own; readLoad(piece.connectors[0], &own)) {
                const FlowDirectionType::Enum direction = getSetDirection(piece.connectors[0]);
                // The component feeds the system like the source does, so its load is deducted on
                // the way. With consumers of 300 behind a connection and a second source of 100,
                // 200 are left to pass through it.
                if (direction == (m_isAway ? FlowDirectionType::Out : FlowDirectionType::In))
                    own = {-own.flow, -own.share, -own.units};
                else
                    consumed += own;
                piece.load = own;
                piece.isLoadSet = true;
            }
            before.load += piece.load;
            // Passes loops on towards the source. If piece 3 leads back to 1 in the chain 0, 1, 2,
            // 3, then 3 and 2 get the value 1 and are in the ring. Piece 1 keeps its own number,
            // so its connection to the source isn't.
            before.highest = std::min(before.highest, piece.highest);
            ++before.numBehind;
            m_hasRing = m_hasRing || isInRing(i);
        }
        // The total includes the shares taken from it: with 300 fixed and a share of 0.25, it is
        // 300 / 0.75 = 400, of which the share is 100. From a share of 1 on, there is no such
        // total, and the fixed flow is used.
        m_total = consumed.share < 1.0 ? consumed.flow / (1.0 - consumed.share) : consumed.flow;
    }
    // Whether the connection to the previous piece is part of a loop.
    bool isInRing(size_t piece) const { return m_pieces[piece].highest < static_cast<int>(piece); }

    // For each connector of each piece.
    std::vector<std::vector<ConnectorFlow>> computeResults() const {
        if (m_pieces.empty())
            return {};
        // Has the same order as the pieces and their connectors, so store can use the same indexes
        // for both.
        std::vector<std::vector<ConnectorFlow>> results(m_pieces.size());
        std::vector<int> sections(m_pieces.size());  // a new section starts at the source and after each branch
        int numSections = 0;
        for (size_t i = 0; i < m_pieces.size(); ++i) {
            const Piece& piece = m_pieces[i];
            // The source always ends a section. In the chain 0, 1, 2 with 3 and 4 behind 2, the
            // pieces get the sections 0, 1, 1, 2 and 3.
            const bool continues = piece.before > 0 && m_pieces[piece.before].numBehind == 1;
            sections[i] = continues ? sections[piece.before] : i == 0 ? 0 : ++numSections;
            results[i].resize(piece.connectors.size(), {.section = sections[i]});
            if (i == 0)
                continue;
            ConnectorFlow& here = results[i][0];
            ConnectorFlow& there = results[piece.before][piece.positionBefore];
            // How the flow splits between the two sides of a ring isn't known from sums, so it is
            // left out there unless the piece has its own load.
            if (piece.isLoadSet || !isInRing(i)) {
                here.flow = piece.load.flow + piece.load.share * m_total;
                here.fixtureUnits = piece.load.units;
            }
            // A negative sum means that the sources behind this connection outweigh the consumers,
            // so the flow is reversed. With -50 in a system that flows away from its source, the
            // piece's entry becomes Out. This has to be read before the signs are dropped.
            const bool isAway = m_isAway == (here.flow + here.fixtureUnits >= 0.0);
            here.flow = there.flow = std::abs(here.flow);
            here.fixtureUnits = there.fixtureUnits = std::abs(here.fixtureUnits);
            here.direction = isAway ? FlowDirectionType::In : FlowDirectionType::Out;
            there.direction = isAway ? FlowDirectionType::Out : FlowDirectionType::In;
        }
        // Comes last because the loop above has written the flows of the neighbours to these
        // connectors. A load set on the source itself takes precedence over them, while the
        // direction stays.
        for (int i = 0; i < m_pieces[0].connectors.size(); ++i)
            if (Load own; readLoad(m_pieces[0].connectors[i], &own)) {
                results[0][i].flow = own.flow + own.share * m_total;
                results[0][i].fixtureUnits = own.units;
            }
        return results;
    }

    const HylSystem& m_system;
    const Element& m_source;
    const ADocument& m_doc;
    const Scene m_scene;
    std::vector<Scene> m_otherScenes;
    bool m_isAway = true;  // direction from the source to the consumers
    bool m_hasRing = false;
    // What the consumers take, shares included. Additional sources are not deducted from it.
    double m_total = 0.0;
    std::vector<Piece> m_pieces;
    std::vector<Way> m_open;
    // From the key of a group of connectors to the number of its piece.
    std::unordered_map<long, int> m_known;
};

// Members of the system keep their own consumption.
void release(Element* element, const HylSystem& system) {
    ConnectorManager* connectors = element->getConnectorManagerForWrite();
    for (int i = 0; connectors && i < connectors->numConnectors(); ++i) {
        const Connector* connector = connectors->getAt(i);
        auto* calculation = findConnectorModifier<MEPConnectorCalculation>(connectors->getAt(i));
        ElementId stored;
        // Flows that belong to another system are left alone, since one component can serve
        // several.
        if (!calculation || calculation->getSystemCalculated(stored, true) != Err_Success || stored != system.getId())
            continue;
        Load own;
        // The result can be ignored: without a load of its own, the connector gets zeros. A share
        // of the total is dropped, as there is no total to apply it to.
        readLoad(connector, &own);
        calculation->setFlow(isMember(connector, system) ? &system : nullptr,
                             {.flow = own.flow, .fixtureUnits = own.units});
    }
}

// The copy isn't connected to the systems of its original yet.
void forgetFlowsOfOriginals(ADocument* doc, const kvo::Set<ElementId>& copies) {
    for (const ElementId id : copies) {
        Element* copy = doc->getElement(id);
        const ConnectorManager* connectors = copy ? copy->getConnectorManager() : nullptr;
        // The systems are collected first because releasing changes what the connectors store. The
        // set also keeps a system with several connectors from being handled repeatedly.
        kvo::Set<ElementId> systems;
        for (int i = 0; connectors && i < connectors->numConnectors(); ++i)
            if (ElementId system; getCalculation(connectors->getAt(i)) &&
                                  !getCalculation(connectors->getAt(i))->getSystemCalculated(system, true))
                systems.insert(system);
        // A copy that the system already lists as its element keeps its flows. The search needs
        // the ids of the system in ascending order.
        for (const ElementId each : systems)
            if (const auto* system = doc->getElementAs<HylSystem>(each);
                system && !std::ranges::binary_search(system->getElementIds(), id))
                release(copy, *system);
    }
}
const RegisterCopyRepair kCopies(forgetFlowsOfOriginals);

// The system reports the flows for the primary options after completion of all phases. Elements of other options have
// the flow with that option, and demolished elements their flow until then.
SystemFlows walkInAllScenes(const HylSystem& system) {
    SystemFlows flows;
    const Element* source = system.getDocument()->getElement(system.getSourceId());
    if (!source)
        return flows;
    // The first scene is the source's own option after completion. It is never skipped below, as
    // the source always exists there.
    std::vector<Scene> scenes{{source->getDesignOptionId(), ElementId()}};
    // The list grows while it is worked through. A scene is added only if it isn't in the list
    // yet, so the loop ends once the walks find no new ones.
    for (size_t i = 0; i < scenes.size(); ++i) {
        // Without its source, a scene has no flow to follow.
        if (!isThere(*source, *source, scenes[i]))
            continue;
        const FlowWalk walk(system, *source, scenes[i]);
        if (i == 0) {
            flows.hasSource = walk.hasSource();
            flows.flow = walk.getFlow();
            flows.fixtureUnits = walk.getFixtureUnits();
        }
        // The order of the scenes matters, as a later walk doesn't overwrite elements stored by an
        // earlier one.
        walk.store(&flows);
        for (const Scene& other : walk.getOtherScenes())
            if (std::ranges::find(scenes, other) == scenes.end())
                scenes.push_back(other);
    }
    return flows;
}

}  // namespace

SystemFlows updateSystemFlows(const HylSystem& system, const Arr<ElementId>& formerElements) {
    const SystemFlows flows = walkInAllScenes(system);
    // Runs after the walks because only the new list shows who dropped out. If the source is gone,
    // that list is empty and all former elements that still exist are released.
    for (const ElementId id : formerElements)
        if (Element* element = system.getDocument()->getElement(id);
            element && !std::ranges::binary_search(flows.elements, id))
            release(element, system);
    return flows;
}
