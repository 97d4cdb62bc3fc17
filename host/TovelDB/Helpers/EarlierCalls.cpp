#define A_SOURCE "TovelDB\\EarlierCalls"
#include "TovelDB/Helpers/EarlierCalls.h"

#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Instances/Instance.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Connectors/Connector.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/FreePlacementScope.h"
#include "TovelDB/Helpers/HolesMayWait.h"
#include "TovelDB/Regeneration/OwnRegeneration.h"
#include "TovelDB/Regeneration/RegenEngine.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenTempDataEntry.h"
#include "TovelDB/Transactions/AfterExecutionQueue.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Transactions/UndoItemList.h"

#include <algorithm>
#include <optional>

namespace {

constexpr int kMaxRounds = 20;    // of callbacks that post others
thread_local int s_numCalls = 0;  // calls in progress

bool isBetweenCalls(const ADocument* doc) {
    return doc && s_numCalls == 0 && !FreePlacementScope::isOpen() && doc->getTransactions().isOpen() &&
           !doc->isContentDocument() && !doc->isLoading() && !doc->getRegenStepRepository()->isRegenerating();
}

// The content of a family follows its values whenever it is regenerated, apart from some nested components. Setting
// values of many types in a row would be slow if each call brought everything up to date.
bool isSettled(const ADocument& doc) {
    const FamilyBase* family = doc.getOwnerFamilyBase();
    const auto isComponent = [](const Element* element) { return asKindOf<Instance>(element) != nullptr; };
    const bool isAnyLeft = (family && family->isContentOutdated()) ||
                           (OwnRegeneration::isNoted(doc) && (!family || doc.getElementTable().hasAny(isComponent)));
    return !isAnyLeft && doc.getRegenStepRepository()->isSettled() && !doc.getAfterExecutionQueue().isAnyForNextCall();
}

void regenerate(ADocument* doc) {
    int numRounds = 0;
    do {
        RegenEngine::setCutsWait(doc, HolesMayWait::isOpen());
        Transaction({A_SOURCE, __LINE__}, doc, "Follow earlier calls").commit();
    } while (++numRounds < kMaxRounds && doc->getAfterExecutionQueue().runBeforeNextCall());
    RegenEngine::setCutsWait(doc, false);
}

// The effect of the last calls, if the next one may belong to them. Stored in the document until its next
// regeneration.
struct LastCalls : RegenTempDataEntry {
    enum class Effect { Copied, Moved, NewValue, NewLine };
    LastCalls(const ADocument* doc, Effect what, kvo::Set<ElementId> all, const Trf& by = Trf())
        : RegenTempDataEntry(true), effect(what), ids(std::move(all)), way(by) {
        noteState(*doc);
    }
    void noteState(const ADocument& doc) { numTouches = countTouches(doc); }
    bool isUnchanged(const ADocument& doc) const { return numTouches == countTouches(doc); }
    // Callers ask for the line of an element in order to change it, which touches the element, but none of its atoms.
    // Otherwise the state counts, because a rollback restores it.
    long countTouches(const ADocument& doc) const {
        return effect == Effect::NewLine ? doc.getRegenStepRepository()->getNumTouches()
                                         : doc.getTransactions().getState();
    }
    Effect effect;
    kvo::Set<ElementId> ids;
    Trf way;              // of moved elements
    long numTouches = 0;  // after the calls
};
using Effect = LastCalls::Effect;
const Atom kLastCalls;
// Stored if anything was moved since the last regeneration.
const Atom kMoved(AtomType::InstanceTransform, ElementId());

// Stored if a nested transaction brought the document up to date and was rolled back.
const Atom kTried(AtomType::TypeInUse, ElementId());

LastCalls* findLast(const ADocument* doc) { return static_cast<LastCalls*>(doc->getRegenTempDataEntry(kLastCalls)); }

// Null if anything has changed since.
const LastCalls* findUnchanged(const ADocument* doc) {
    const LastCalls* last = findLast(doc);
    return last && last->isUnchanged(*doc) ? last : nullptr;
}

// What was known about the calls before a nested transaction, in case it is rolled back.
class CallsBefore : public UndoItem {
public:
    explicit CallsBefore(const ADocument& doc)
        : m_isAnyMoved(doc.getRegenTempDataEntry(kMoved)), m_isNoted(OwnRegeneration::isNoted(doc)) {
        if (const LastCalls* last = findUnchanged(&doc))
            m_last = *last;
    }
    void exchange(ADocument* doc) override {
        if (!doc->getTransactions().isOpen())
            return;
        const CallsBefore now(*doc);
        doc->setRegenTempDataEntry(kLastCalls, m_last ? new LastCalls(*m_last) : nullptr);
        doc->setRegenTempDataEntry(kMoved, m_isAnyMoved ? new RegenTempDataEntry(true) : nullptr);
        m_isNoted ? OwnRegeneration::note(doc) : OwnRegeneration::forget(doc);
        doc->setRegenTempDataEntry(kTried, new RegenTempDataEntry(true));
        m_last = now.m_last;
        m_isAnyMoved = now.m_isAnyMoved;
        m_isNoted = now.m_isNoted;
    }
    void repoint(ADocument*, ADocument*) override {}

private:
    std::optional<LastCalls> m_last;
    bool m_isAnyMoved, m_isNoted;
};

// Once for each nested transaction, because a rollback returns to its start. Thousands of calls may follow.
struct KeptIn : RegenTempDataEntry {
    explicit KeptIn(long stamp) : RegenTempDataEntry(true), transaction(stamp) {}
    long transaction;
};
const Atom kKept(AtomType::SketchPlane, ElementId());

void keepForRollback(ADocument* doc) {
    const int depth = doc->getTransactions().getDepth();
    const long transaction = doc->getTransactions().getStamp(depth - 1);
    const auto* kept = static_cast<const KeptIn*>(doc->getRegenTempDataEntry(kKept));
    if (depth <= 1 || (kept && kept->transaction == transaction))
        return;
    const bool isUnchanged = findUnchanged(doc);
    doc->getTransactions().record(std::make_unique<CallsBefore>(*doc));
    if (isUnchanged)
        findLast(doc)->noteState(*doc);
    doc->setRegenTempDataEntry(kKept, new KeptIn(transaction));
}

bool isJoinedWall(const Element& element) {
    const CurveDriver* driver = element.getCategoryId() == OST_Walls ? element.getCurveDriver() : nullptr;
    return driver && (driver->isJoinedAtEnd(0) || driver->isJoinedAtEnd(1) || driver->getNumSideJoins() > 0);
}

// Moves that may continue in the next call: levels and floors, which may have to pass each other, and connected pipes,
// fittings and walls that are moved individually by the same transform.
std::optional<Trf> findCommonTransform(const ADocument* doc, const kvo::Set<ElementId>& ids, const Trf& way) {
    const auto isLevel = [doc](ElementId id) { return doc->getElementAs<Level>(id); };
    const auto isJoined = [doc](ElementId id) {
        const Element* element = doc->getElement(id);
        const ConnectorManager* connectors = element ? element->getConnectorManager() : nullptr;
        return element &&
               (isJoinedWall(*element) || (connectors && connectors->isOccupied(ConnectorType::MaskPhysical)));
    };
    if (std::ranges::all_of(ids, isLevel))
        return Trf();  // each may move by a different height
    return !way.isEqual(Trf()) && std::ranges::all_of(ids, isJoined) ? std::optional(way) : std::nullopt;
}

bool continuesLastCalls(const ADocument* doc, const kvo::Set<ElementId>& ids, const std::optional<Trf>& way) {
    const LastCalls* last = findUnchanged(doc);
    const auto isAmongThem = [last](ElementId id) { return last->ids.count(id) > 0; };
    if (last && last->effect == Effect::Copied)
        return std::ranges::all_of(ids, isAmongThem);
    return last && last->effect == Effect::Moved && way && way->isEqual(last->way) &&
           std::ranges::none_of(ids, isAmongThem);
}

void settleBeforeMove(ADocument* doc, kvo::Set<ElementId> ids, const std::optional<Trf>& common) {
    const HolesMayWait waiting(doc, ids);
    if (!continuesLastCalls(doc, ids, common))
        EarlierCalls::settle(doc);
    else if (findLast(doc)->effect == Effect::Moved)
        ids.insert(findLast(doc)->ids.begin(), findLast(doc)->ids.end());
    doc->setRegenTempDataEntry(kLastCalls,
                               common ? new LastCalls(doc, Effect::Moved, std::move(ids), *common) : nullptr);
    doc->setRegenTempDataEntry(kMoved, new RegenTempDataEntry(true));
}

void settleBeforeNewValue(ADocument* doc, ElementId owner) {
    const LastCalls* last = findUnchanged(doc);
    if (last && last->effect == Effect::NewValue && last->ids.count(owner))
        return;
    EarlierCalls::settle(doc);
    doc->setRegenTempDataEntry(kLastCalls, new LastCalls(doc, Effect::NewValue, {owner}));
}

void settleBeforeNewLine(ADocument* doc) {
    const LastCalls* last = findUnchanged(doc);
    if (last && last->effect == Effect::NewLine)
        return;
    EarlierCalls::settle(doc);
    doc->setRegenTempDataEntry(kLastCalls, new LastCalls(doc, Effect::NewLine, {}));
}

}  // namespace

// Does what the end of a transaction would do.
bool EarlierCalls::settle(ADocument* doc) {
    if (!isBetweenCalls(doc) || isSettled(*doc))
        return false;
    if (onSettling)
        onSettling();
    keepForRollback(doc);
    const Whole scope;
    regenerate(doc);
    for (const auto turn : {RegisterSettledCheck::Turn::First, RegisterSettledCheck::Turn::Last}) {
        RegisterSettledCheck::callMemberChecks(doc, turn);
        regenerate(doc);
    }
    doc->getTransactions().noteSettled();
    OwnRegeneration::forget(doc);
    return true;
}

void EarlierCalls::settleMoves(ADocument* doc) {
    if (doc && (doc->getRegenTempDataEntry(kMoved) || doc->getAfterExecutionQueue().isAnyForNextCall()))
        settle(doc);
}

void EarlierCalls::settleForTrials(ADocument* doc) {
    if (doc->getRegenTempDataEntry(kTried) && !findUnchanged(doc))
        settle(doc);
}

void EarlierCalls::settleWithCallbacks(ADocument* doc) {
    if (!isBetweenCalls(doc))
        return;
    settle(doc);
    const Whole scope;
    doc->getAfterExecutionQueue().run();
}

bool EarlierCalls::isOutermost() { return s_numCalls <= 1; }
void (*EarlierCalls::onSettling)() = nullptr;

void EarlierCalls::noteCopied(ADocument* doc, const kvo::Set<ElementId>& copies) {
    doc->setRegenTempDataEntry(kLastCalls, new LastCalls(doc, Effect::Copied, copies));
}

EarlierCalls::Whole::Whole() { ++s_numCalls; }

EarlierCalls::Whole::Whole(ADocument* doc) {
    settle(doc);
    ++s_numCalls;
}

template <class Settle>
EarlierCalls::Whole::Whole(ADocument* doc, const Settle& settleIfNew) {
    if (isBetweenCalls(doc)) {
        if (!isSettled(*doc))
            keepForRollback(doc);
        settleIfNew();
        m_noting = doc;
    }
    ++s_numCalls;
}

EarlierCalls::Whole EarlierCalls::Whole::forMove(ADocument* doc, const kvo::Set<ElementId>& moved, const Trf& way) {
    return Whole(doc, [&] { settleBeforeMove(doc, moved, findCommonTransform(doc, moved, way)); });
}

EarlierCalls::Whole EarlierCalls::Whole::forNewHeight(ADocument* doc, ElementId element) {
    return Whole(doc, [&] { settleBeforeMove(doc, {element}, Trf()); });
}

EarlierCalls::Whole EarlierCalls::Whole::forNewValue(ADocument* doc, ElementId owner) {
    return Whole(doc, [&] { settleBeforeNewValue(doc, owner); });
}

EarlierCalls::Whole EarlierCalls::Whole::forNewLine(ADocument* doc) {
    return Whole(doc, [&] { settleBeforeNewLine(doc); });
}

EarlierCalls::Whole::~Whole() {
    --s_numCalls;
    if (LastCalls* last = m_noting ? findLast(m_noting) : nullptr)
        last->noteState(*m_noting);
}
