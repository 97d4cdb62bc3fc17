#define A_SOURCE "TovelDB\\EarlierCalls"
#include "TovelDB/Helpers/EarlierCalls.h"

#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Datums/Grid.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Instances/Instance.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementDeletion.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/CarriedElements.h"
#include "TovelDB/Helpers/FreePlacementScope.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/MovedTogether.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenTempDataEntry.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/AfterExecutionQueue.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "TovelDB/Transactions/Transaction.h"

#include <algorithm>

namespace {

// Filed in the document until its next regeneration.
struct MovedSince : RegenTempDataEntry {
    MovedSince() : RegenTempDataEntry(true) {}
    kvo::Set<ElementId> ids;
    kvo::Map<ElementId, Trf> ways;  // of those that have moved once, and not changed otherwise
    std::optional<Trf> onlyWay;     // of all
    Arr<ElementId> unjoined;
    long touchesByLevels = -1;  // how many the document had had when levels had moved last; -1: none has
};
const Atom kPlace;

MovedSince* findMoved(const ADocument* doc) { return static_cast<MovedSince*>(doc->getRegenTempDataEntry(kPlace)); }

MovedSince& getMoved(ADocument* doc) {
    if (!findMoved(doc))
        doc->setRegenTempDataEntry(kPlace, new MovedSince);
    return *findMoved(doc);
}

thread_local int s_numCalls = 0;  // that are under way

// Families say themselves when their content follows.
bool isBetweenCalls(const ADocument* doc) {
    return doc && s_numCalls == 0 && !FreePlacementScope::isOpen() && doc->getTransactions().isOpen() &&
           !doc->isFamilyOwned() && !doc->isContentDocument() && !doc->isLoading() &&
           !doc->getRegenStepRepository()->isRegenerating();
}

bool isAnyWaiting(const ADocument* doc) { return isBetweenCalls(doc) && !doc->getRegenStepRepository()->isSettled(); }

// As if the transaction had ended here.
void settle(ADocument* doc) {
    const EarlierCalls::Whole scope;
    const Arr<ElementId> unjoined = findMoved(doc) ? findMoved(doc)->unjoined : Arr<ElementId>();
    const auto regenerate = [&] { Transaction({A_SOURCE, __LINE__}, doc, "Follow earlier changes").commit(); };
    regenerate();
    if (!unjoined.empty()) {
        autoJoin(doc, false, unjoined);
        regenerate();
    }
    for (const auto turn : {RegisterSettledCheck::Turn::First, RegisterSettledCheck::Turn::Last}) {
        RegisterSettledCheck::callThoseThatChangeMembers(doc, turn);
        regenerate();
    }
    doc->getTransactions().noteSettled();
}

bool hasMoved(const ADocument* doc, const MovedSince& moved, ElementId id) {
    const Element* element = doc->getElement(id);
    return moved.ids.count(id) || (element && moved.ids.count(element->getTypeId()));
}

// By an earlier call. Elements that are moved one after another by the same way are moved together.
class MovedBefore : public MovePickPredicate {
public:
    MovedBefore(const ADocument* doc, const MovedSince& moved, const Trf* way = nullptr)
        : m_doc(doc), m_moved(moved), m_way(way) {}
    bool isMoved(ElementId id) const override {
        const auto found = m_way ? m_moved.ways.find(id) : m_moved.ways.end();
        return hasMoved(m_doc, m_moved, id) && (found == m_moved.ways.end() || !found->second.isEqual(*m_way));
    }

private:
    const ADocument* m_doc;
    const MovedSince& m_moved;
    const Trf* m_way;
};

bool isCarried(const Element& element, const MovePickPredicate& moved) {
    SuppressGenTrfArgs plain;
    return element.getMoveHelper()->shouldSuppressGenTrf(nullptr, moved, &plain);
}

// What waits to follow earlier calls, or others to follow it, before elements are moved by a way.
class Waiting {
public:
    Waiting(ADocument* doc, const MovedSince& moved, const Trf* way)
        : m_doc(doc),
          m_moved(moved),
          m_isTogether(way && moved.onlyWay && moved.onlyWay->isEqual(*way)),
          m_isMirror(way && way->det() < 0.0),
          m_before(doc, moved),
          m_otherwise(doc, moved, way) {}

    bool isAny(const kvo::Set<ElementId>& ids) const {
        if (m_moved.touchesByLevels >= 0 || !m_moved.unjoined.empty())
            return true;
        for (const ElementId id : ids)
            if (const Element* element = m_doc->getElement(id);
                element && (isCarried(*element, m_before) || isPulled(*element)))
                return true;
        const std::vector<Element*> carried = findWhatStandsOn(m_doc, ids);
        return (m_isMirror && !carried.empty()) || isAnyOn(ids) ||
               std::any_of(carried.begin(), carried.end(), [this](const Element* each) { return isPulled(*each); });
    }
    bool isAnyOn(const kvo::Set<ElementId>& ids) const { return isAnyMovedOn(m_doc, ids, m_otherwise); }

    // Whether a connector of the element or of its parts waits for another, or is waited for.
    bool isPulled(const Element& element) const {
        if (m_isTogether && !m_moved.ids.count(element.getId()))
            return false;
        Arr<ElementId> pieces{element.getId()};
        element.getSubComponentIds(&pieces);
        for (const ElementId id : pieces) {
            const Element* piece = m_doc->getElement(id);
            const ConnectorManager* connectors = piece ? piece->getConnectorManager() : nullptr;
            const kvo::Set<ElementId> pullers = connectors ? connectors->getPullers() : kvo::Set<ElementId>();
            if (!pullers.empty() && m_before.isMoved(element.getId()))
                return true;
            for (const ElementId puller : pullers)
                if (const Element* other = m_doc->getElement(puller);
                    m_otherwise.isMoved(puller) || isCarried(*other, m_otherwise))
                    return true;
        }
        return false;
    }

private:
    ADocument* m_doc;
    const MovedSince& m_moved;
    const bool m_isTogether, m_isMirror;
    const MovedBefore m_before, m_otherwise;
};

// Another thickness of their type moves the faces of walls and floors.
kvo::Set<ElementId> withThoseOfTypes(ADocument* doc, kvo::Set<ElementId> ids) {
    const kvo::Set<ElementId> given = ids;
    for (const ElementId id : given)
        if (doc->getElementAs<ElementType>(id))
            for (const ElementId ofType : ElemDepFunctions::getChildren(doc, id))
                ids.insert(ofType);
    return ids;
}

bool isAnyLevelOrGrid(const ADocument* doc, const kvo::Set<ElementId>& ids) {
    return std::any_of(ids.begin(), ids.end(),
                       [&](ElementId id) { return doc->getElementAs<Level>(id) || doc->getElementAs<Grid>(id); });
}

// Whether types or families are deleted together with components.
bool takeComponentsAlong(ADocument* doc, const Arr<ElementId>& ids) {
    const auto isComponent = [doc](ElementId id) { return doc->getElementAs<Instance>(id) != nullptr; };
    const auto isOfComponents = [doc](ElementId id) {
        return doc->getElementAs<ElementType>(id) || doc->getElementAs<FamilyBase>(id);
    };
    return std::ranges::any_of(ids, isOfComponents) &&
           std::ranges::any_of(ElementDeletion(doc).getAllThatGoes(ids), isComponent);
}

void letFollowBefore(ADocument* doc, const kvo::Set<ElementId>& ids, const Trf* way) {
    const MovedSince* moved = isAnyWaiting(doc) ? findMoved(doc) : nullptr;
    if (moved && Waiting(doc, *moved, way).isAny(withThoseOfTypes(doc, withMembersOfGroups(doc, ids))))
        settle(doc);
}

}  // namespace

void EarlierCalls::letFollow(ADocument* doc, const kvo::Set<ElementId>& ids) { letFollowBefore(doc, ids, nullptr); }

void EarlierCalls::letRest(ADocument* doc, const kvo::Set<ElementId>& ids) {
    const MovedSince* moved = isAnyWaiting(doc) ? findMoved(doc) : nullptr;
    if (moved && Waiting(doc, *moved, nullptr).isAnyOn(ids))
        settle(doc);
}

void EarlierCalls::letStand(ADocument* doc, const kvo::Set<ElementId>& ids) {
    if (!isAnyWaiting(doc))
        return;
    const kvo::Set<ElementId> all = withMembersOfGroups(doc, withPlacingElements(doc, ids));
    const MovedSince* moved = findMoved(doc);
    const auto isUnsettled = [&](ElementId id) {
        const auto* component = doc->getElementAs<Instance>(id);
        return component && (!component->getGRep() || (moved && hasMoved(doc, *moved, id)));
    };
    if (std::any_of(all.begin(), all.end(), isUnsettled))
        settle(doc);
    else
        letFollow(doc, ids);
}

void EarlierCalls::letPass(ADocument* doc, const Arr<ElementId>& ids) {
    if (isAnyWaiting(doc) && takeComponentsAlong(doc, ids)) {
        settle(doc);
        const Whole scope;
        doc->getAfterExecutionQueue().run();  // copies in rows get the type that the first one has got
    }
    const MovedSince* moved = isAnyWaiting(doc) ? findMoved(doc) : nullptr;
    if (!moved)
        return;
    const Waiting waiting(doc, *moved, nullptr);
    if (std::ranges::any_of(
            ids, [&](ElementId id) { return doc->getElement(id) && waiting.isPulled(*doc->getElement(id)); }))
        settle(doc);
}

void EarlierCalls::letArrive(ADocument* doc, ElementId carrier) {
    const MovedSince* moved = isAnyWaiting(doc) ? findMoved(doc) : nullptr;
    if (moved && hasMoved(doc, *moved, carrier))
        settle(doc);
    else if (moved)
        letFollow(doc, {carrier});
}

void EarlierCalls::noteMoved(ADocument* doc, const kvo::Set<ElementId>& ids) {
    if (!isBetweenCalls(doc))
        return;
    MovedSince& moved = getMoved(doc);
    moved.onlyWay.reset();
    for (const ElementId id : withMembersOfGroups(doc, ids)) {
        moved.ids.insert(id);
        moved.ways.erase(id);
    }
}

void EarlierCalls::noteUnjoined(ADocument* doc, const Arr<ElementId>& ids) {
    if (isBetweenCalls(doc))
        getMoved(doc).unjoined.append(ids);
}

EarlierCalls::Whole::Whole() { ++s_numCalls; }
EarlierCalls::Whole::~Whole() { --s_numCalls; }

EarlierCalls::LevelMove::LevelMove(ADocument* doc) : m_doc(doc) {
    const MovedSince* moved = isAnyWaiting(doc) ? findMoved(doc) : nullptr;
    const bool isFirst = !moved || moved->touchesByLevels != doc->getTransactions().getNumTouches();
    if (isAnyWaiting(doc) && isFirst)
        settle(doc);
    ++s_numCalls;
}

EarlierCalls::LevelMove::~LevelMove() {
    --s_numCalls;
    if (isBetweenCalls(m_doc))
        getMoved(m_doc).touchesByLevels = m_doc->getTransactions().getNumTouches();
}

EarlierCalls::Move::Move(ADocument* doc, const kvo::Set<ElementId>& ids, const Trf& way)
    : m_doc(doc), m_ids(ids), m_way(way) {
    letFollowBefore(doc, ids, &way);
    if (isBetweenCalls(doc) && way.det() < 0.0)
        for (const Element* carried : findWhatStandsOn(doc, ids))
            m_mirrored.insert(carried->getId());
    if (doc && isAnyLevelOrGrid(doc, ids))
        m_levels.emplace(doc);
    ++s_numCalls;
}

EarlierCalls::Move::~Move() {
    --s_numCalls;
    m_levels.reset();
    if (!isBetweenCalls(m_doc))
        return;
    MovedSince& moved = getMoved(m_doc);
    if (moved.ids.empty())
        moved.onlyWay = m_way;
    else if (moved.onlyWay && !moved.onlyWay->isEqual(m_way))
        moved.onlyWay.reset();
    for (const ElementId id : withMembersOfGroups(m_doc, m_ids)) {
        if (moved.ids.insert(id).second) {
            moved.ways[id] = m_way;
        } else {
            moved.ways.erase(id);
            moved.onlyWay.reset();
        }
    }
    for (const ElementId id : m_mirrored) {
        moved.ids.insert(id);
        moved.ways.erase(id);
    }
}
