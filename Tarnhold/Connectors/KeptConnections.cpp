/*
 * Carries connections across a change of type in two phases. While the old connectors still exist,
 * add pairs them with those of the new type by position, direction and index, and cuts the
 * references that would end up at a wrong connector. It records each cut reference with its former
 * indices, plus a table from former to new index. Once the new connectors are in place, restore
 * looks up both ends through that table, joins them again and posts warnings for what could not be
 * joined or was joined by a guess.
 */
#include "Connectors/KeptConnections.h"

#include "Connectors/FamilyInstanceConnectorManager.h"
#include "Connectors/MEPConnectorUtilsFamily.h"
#include "Ductory/ConnectorDataCell.h"
#include "Ductory/ConnectorElem.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/FamilyContent/ConnectorData.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"

#include <algorithm>
#include <limits>

namespace {

constexpr FailureDefinitionId kAtOtherConnector{"E2F4B85C-0A7D-4936-B1C8-96D35E07A24F"};
const RegisterFailureDefinition kDefinition =
    defineFailure(kAtOtherConnector, FailureSeverity::Warning, {"Failure_AtOtherConnector"});

// The result points into the given array, so it is valid only as long as that array is unchanged.
// Null means that the connector had no data before the change.
const Trf* findPlace(const Arr<ConnectorData>& connectors, int index) {
    for (const ConnectorData& connector : connectors)
        if (connector.getConnectorIdx() == index)
            return &connector.getConnectorTrf();
    return nullptr;
}

// In this order: a connector at the same place, then one with the same index, then the nearest on the same side.
enum class Rule { SamePlace, SameIndex, SameSide };

// Matches the connectors of an instance with those of its new type.
class ConnectorMatches {
public:
    // Only a reference to the new connectors is kept, so that array must outlive this object.
    ConnectorMatches(KeptConnections::Change change, const FamilySymbol& newType, const Arr<ConnectorData>& after)
        : m_change(change), m_after(after) {
        MEPConnectorUtils::getConnectorDataCells(&newType, &m_cells);
    }

    // Finds at most one partner under the given rule and reserves it, so that two old connectors
    // can't end up at the same new one. Without a candidate nothing is recorded, and a later rule
    // may still succeed.
    void match(const Connector& connector, const Trf& before, Rule rule) {
        const int index = connector.connectorId().m_index;
        int best = -1;
        double least = std::numeric_limits<double>::max();
        for (const ConnectorData& other : m_after) {
            const int otherIndex = other.getConnectorIdx();
            const Trf& place = other.getConnectorTrf();
            const double distance = vecDist(place.getOrigin(), before.getOrigin());
            const bool isSameSide = vecsAreParallel(place.getZ(), before.getZ()) == 1,
                       isSameIndex = otherIndex == index;
            if (!isAllowed(rule, isSameSide, isSameIndex, distance) || m_taken.contains(otherIndex) ||
                !isEndOf(connector.getDomainType(), otherIndex) || (distance >= least && !isSameIndex))
                continue;
            best = otherIndex;
            // An equal index beats any distance. If connector 3 finds 1 and 3 at its place, 1 is
            // chosen at first with distance 0, then 3 replaces it and sets -1, which no later
            // distance can undercut.
            least = isSameIndex ? -1.0 : distance;
        }
        if (best == -1)
            return;
        m_matches[index] = best;
        m_taken.insert(best);
    }
    const int* find(int index) const { return kvo::find(m_matches, index); }
    bool isTaken(int index) const { return m_taken.contains(index); }

private:
    bool isAllowed(Rule rule, bool isSameSide, bool isSameIndex, double distance) const {
        switch (rule) {
            case Rule::SamePlace:
                return isSameSide && distance <= kVecTolerance;
            case Rule::SameIndex:
                // In another family an equal index may be a coincidence, so the direction has to
                // agree as well.
                return isSameIndex && (isSameSide || m_change == KeptConnections::Change::NewVersion);
            case Rule::SameSide:
                return isSameSide;
        }
        return false;
    }
    // Copies in an array have the data of their original.
    bool isEndOf(int domain, int index) const {
        return std::ranges::any_of(m_cells, [&](const ConnectorDataCell* cell) {
            return cell->m_connectorIdx == ConnectorElem::getOriginalIndex(index) && cell->m_domain == domain &&
                   cell->m_connectorType == ConnectorType::End;
        });
    }

    const KeptConnections::Change m_change;
    const Arr<ConnectorData>& m_after;
    Arr<const ConnectorDataCell*> m_cells;
    kvo::Map<int, int> m_matches;
    kvo::Set<int> m_taken;
};

}  // namespace

void KeptConnections::add(FamilyInstance* instance, const Arr<ConnectorData>& before, const FamilySymbol& newType,
                          const Arr<ConnectorData>& after) {
    const Arr<Connector*> connectors = instance->getConnectorManagerForWrite()->getConnectors(ConnectorType::End);
    ConnectorMatches matches(m_change, newType, after);
    // The rules form the outer loop so that each connector has tried the stronger rule before a
    // weaker one is used. Otherwise a guess for one connector could take the partner that fits
    // another exactly.
    for (const Rule rule : {Rule::SamePlace, Rule::SameIndex, Rule::SameSide})
        for (const Connector* connector : connectors) {
            const int index = connector->connectorId().m_index;
            const Trf* place = findPlace(before, index);
            // In a new version, an index that is still free after the second rule has no suitable
            // connector any more, so this one counts as gone. If another connector took the index,
            // the nearest one on the same side is tried, and the result is noted as a guess.
            const bool isGone = rule == Rule::SameSide && m_change == Change::NewVersion && !matches.isTaken(index);
            if (!place || isGone || matches.find(index))
                continue;
            matches.match(*connector, *place, rule);
            if (rule == Rule::SameSide && m_change == Change::NewVersion && matches.find(index))
                m_guessed.insert({connector->ownerId(), index});
        }
    for (Connector* connector : connectors) {
        const ConnectorId id = connector->connectorId();
        const int* match = matches.find(id.m_index);
        // References may stay if the index is unchanged, or if there is no match but no other
        // connector takes over the index. If 1 and 2 swap places, both are cut and the table gets
        // 1 to 2 and 2 to 1.
        if (match ? *match == id.m_index : !matches.isTaken(id.m_index))
            continue;
        m_newIndices[{id.m_elementId, id.m_index}] = match ? *match : -1;
        // The references must be copied before they are removed below, as restore has no other
        // source for them.
        for (const ConnectorId& ref : connector->getAllRefs())
            m_connections.emplace_back(id, ref);
        connector->removeAllRefs();
    }
}

void KeptConnections::restore(ADocument* doc) const {
    // Translates a former index where the table has one and uses others as they are. The result is
    // null if the element, its manager or the connector doesn't exist.
    const auto find = [&](ConnectorId id) -> Connector* {
        if (const int* index = kvo::find(m_newIndices, std::pair(id.m_elementId, id.m_index)))
            id.m_index = *index;
        const Element* element = doc->getElement(id.m_elementId);
        const ConnectorManager* manager = element ? element->getConnectorManager() : nullptr;
        return manager ? manager->getConnectorFromConnectorId(id) : nullptr;
    };
    const auto wasJoined = [&](const ConnectorId& id) {  // then there is a message already
        return std::ranges::any_of(m_connections, [&](const auto& connection) {
            return connection.first == id && connection.second.m_type & ConnectorType::MaskPhysical;
        });
    };
    kvo::Set<ElementId> atOthers;
    // A lost physical connection is reported at the other element if its connector still exists,
    // otherwise at the own one. A lost system is reported only if the same connector had no
    // physical connection.
    for (const auto& [own, other] : m_connections) {
        Connector *connector = find(own), *theirs = find(other);
        if (connector && theirs) {
            theirs->addRef(connector);
            if (other.m_type & ConnectorType::MaskPhysical && m_guessed.contains({own.m_elementId, own.m_index}))
                atOthers.insert({own.m_elementId, other.m_elementId});
        } else if (other.m_type & ConnectorType::MaskPhysical)
            warnAboutLostConnection(doc, {(theirs ? other : own).m_elementId});
        else if (theirs && !wasJoined(own))
            warnAboutLostSystem(doc, own.m_elementId, other.m_elementId);
    }
    // The set merges repeated elements, so one message covers all guessed connections.
    if (!atOthers.empty())
        doc->postFailure(Owner<FailureMessage>(new FailureMessage(kAtOtherConnector, atOthers)));
}
