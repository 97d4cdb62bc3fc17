// Queries on the result of the last rebuild, and maintenance of its maps.
#include "Constraints/ElemParamExprIterImpl.h"
#include "Constraints/FamDimConstrMgrImpl.h"
#include "Family/Family.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/WriteAccess.h"

#include <climits>

// Answers questions from maps that the last rebuild left behind, and trims those maps when
// elements go away or their data is no longer wanted. A map key pairs an element with a segment or
// a similar number, and the entries of a value expression name the segments that the value is
// computed from. Parameter expressions and fixed references are split over a main and an
// additional map, and lookups try the main one first. Several scans and lookups rely on keys being
// ordered by element first. The maintenance methods announce a write before they change a map.
#define A_SOURCE "Elem\\FamDimConstrImpl"

using Key = ElementIdIntPair;

// ---- Map helpers --------------------------------------------------------------------------------------------------

void setDimValueExpr(FamDimConstrMgrImpl::ExprMap* map, const Key& key, Owner<DimValueExpr> expression) {
    // An empty owner removes the key, so storing and withdrawing a value use the same call. A
    // caller that wants to keep a key without any terms has to pass an empty DimValueExpr, not a
    // null one.
    if (expression)
        (*map)[key].set(std::move(expression));
    else
        map->erase(key);
}

// Matches by element alone, whatever the segment. The predicate lets callers ask about one id or
// about a whole set of doomed ids. A null expression uses nothing.
bool exprUsesDimension(const DimValueExpr* expression, const kvo::Closure1<ElementId, bool>& predicate) {
    if (!expression)
        return false;
    for (const DimValueExprEntry& entry : expression->m_entries) {
        if (predicate(entry.m_dimId))
            return true;
    }
    return false;
}

// Collects both sides of an entry: the key itself and the segments its expression reads. An entry
// (10, 0) computed from (20, 0) and (20, 1) adds three keys. The set is not cleared, so several
// maps can be gathered into it.
void addExprKeys(const FamDimConstrMgrImpl::ExprMap& map, kvo::Set<Key>* keys) {
    for (const auto& [key, owner] : map) {
        keys->insert(key);
        if (!owner.get())
            continue;
        for (const DimValueExprEntry& entry : owner.get()->m_entries)
            keys->insert(entry.getKey());
    }
}

namespace {

// Compares the whole key, unlike exprUsesDimension: an entry for (20, 0) does not count as a use
// of (20, 1).
bool usesSegment(const DimValueExpr* expression, const Key& key) {
    if (!expression)
        return false;
    for (const DimValueExprEntry& entry : expression->m_entries) {
        if (entry.getKey() == key)
            return true;
    }
    return false;
}

template <class Map>
const typename Map::mapped_type* find(const Map& map, const Key& key) {
    // The result points into the map, so it must not be used after its entry has been erased.
    auto found = map.find(key);
    return found == map.end() ? nullptr : &found->second;
}

// Whether the map has a key with this element. Keys of the same element are adjacent.
template <class Map>
bool hasKeyOf(const Map& map, ElementId id) {
    // Segments can be negative, so the search starts at the smallest possible int. If element 7
    // only has the key (7, -1), a search from (7, 0) would miss it.
    auto found = map.lower_bound(Key(id, INT_MIN));
    return found != map.end() && found->first.getElementId() == id;
}

}  // namespace

// Null means either that the key is not in the map or that its entry holds no expression; callers
// can't tell these apart.
const DimValueExpr* FamDimConstrMgrImpl::findDriver(const Key& key) const {
    const DimValueExprOwner* owner = find(getCurrentDriven(), key);
    return owner ? owner->get() : nullptr;
}

// The additional map holds expressions that pruneParamExprsAndFixedRefs() took out of the main
// map, so both have to be searched before a key counts as unknown.
const ParamExpr* FamDimConstrMgrImpl::findParamExpr(const Key& key) const {
    const ParamExpr* found = find(m_paramExprs, key);
    return found ? found : find(m_additionalParamExprs, key);
}

const GrefAndDir* FamDimConstrMgrImpl::findFixedRef(const Key& key) const {
    const GrefAndDir* found = find(m_fixedRefs, key);
    return found ? found : find(m_additionalFixedRefs, key);
}

// ---- Dimensions ---------------------------------------------------------------------------------------------------

// Checks for an empty map first: this is called for every dimension, and most families have no driven ones.
bool FamDimConstrMgrImpl::isDimDriven(ElementEvaluator& evaluator, ElementId dimensionId, bool* allDriven) const {
    return !getCurrentDriven().empty() && FamDimConstrMgr::isDimDriven(evaluator, dimensionId, allDriven);
}

// Without parents the first match decides. With parents the scan goes through the whole map,
// because each matching expression contributes its own parents. In the family editor a dimension
// also qualifies if it is a term marked m_mayBeDriven in another value's expression, or if it has
// a key in m_dimSegDataMap.
bool FamDimConstrMgrImpl::dimCanBeDriven(ElementId dimensionId, bool editorFamily, Arr<Atom>* parents) const {
    bool matched = false;
    for (const auto& [key, owner] : m_drivenDimSegs) {
        // Keys are ordered by element, so a search for 12 among keys of 5, 12 and 15 can stop at
        // 15. This doesn't hold in the editor, where the dimension may be a term in the expression
        // of a later key.
        if (!editorFamily && !parents && dimensionId < key.getElementId())
            break;
        const DimValueExpr* expression = owner.get();
        bool matches = key.getElementId() == dimensionId;
        if (!matches && editorFamily && expression) {
            for (const DimValueExprEntry& entry : expression->m_entries)
                matches = matches || (entry.m_mayBeDriven && entry.m_dimId == dimensionId);
        }
        if (!matches)
            continue;
        if (!parents)
            return true;
        // Set even if the entry has no expression, so the answer can be true while no parents were
        // added.
        matched = true;
        if (expression)
            addDimValueExprEvalParents(*expression, parents);
    }
    return matched || (editorFamily && hasKeyOf(m_dimSegDataMap, dimensionId));
}

// An entry with an empty owner counts as not driven here, whereas getDrivenDimSegSet() goes by the
// keys alone and includes it.
bool FamDimConstrMgrImpl::isDimSegDriven(ElementId dimensionId, int segment, Arr<Atom>* parents) const {
    const DimValueExpr* driver = findDriver(Key(dimensionId, segment));
    if (driver && parents)
        addDimValueExprEvalParents(*driver, parents);
    return driver != nullptr;
}

void FamDimConstrMgrImpl::getDrivenDimSegSet(kvo::Set<Key>* segments) const {
    if (!A_ASSERT(segments))
        return;
    for (const auto& [key, owner] : getCurrentDriven())
        segments->insert(key);
}

// Driven keys belong to dimensions or to other elements with parameter expressions. This method
// takes the first kind and getDrivenElemSet() the rest, so together they cover each driven key.
void FamDimConstrMgrImpl::getDrivenDimSet(kvo::Set<ElementId>* dimensions) const {
    if (!A_ASSERT(dimensions))
        return;
    for (const auto& [key, owner] : getCurrentDriven()) {
        if (getDoc()->getElementAs<Dimension>(key.getElementId()))
            dimensions->insert(key.getElementId());
    }
}

void FamDimConstrMgrImpl::getDrivenElemSet(kvo::Set<ElementId>* elements) const {
    if (!A_ASSERT(elements))
        return;
    for (const auto& [key, owner] : getCurrentDriven()) {
        if (!getDoc()->getElementAs<Dimension>(key.getElementId()))
            elements->insert(key.getElementId());
    }
}

bool FamDimConstrMgrImpl::isDimSegPropagatedByDriving(ElementId dimensionId, int segment) const {
    return m_propagatedDrivers.count(Key(dimensionId, segment)) != 0;
}

bool FamDimConstrMgrImpl::isDimSegRedundant(ElementId dimensionId, int segment) const {
    return m_redundantConstrs.count(Key(dimensionId, segment)) != 0;
}

// The two key lookups are cheap and come first. Only if both fail are the expressions of all
// driven values searched for the element.
bool FamDimConstrMgrImpl::isInDimDriver(ElementId id) const {
    if (hasKeyOf(m_drivenDimSegs, id) || hasKeyOf(m_dimSegDataMap, id))
        return true;
    const auto isIt = [id](ElementId other) { return other == id; };
    for (const auto& [key, owner] : m_drivenDimSegs) {
        if (exprUsesDimension(owner.get(), isIt))
            return true;
    }
    return false;
}

// True for a driven segment and for one that a driven value is computed from. The last test
// ignores the asked segment, so an entry under -1 gives the same answer for every segment of the
// dimension.
bool FamDimConstrMgrImpl::isDimSegRelatedToDrivenDims(ElementId dimensionId, int segment) const {
    const Key asked(dimensionId, segment);
    if (m_drivenDimSegs.count(asked))
        return true;
    for (const auto& [key, owner] : m_drivenDimSegs) {
        if (usesSegment(owner.get(), asked))
            return true;
    }
    return m_dimSegDataMap.count(Key(dimensionId, -1)) != 0;  // the equality of the first two segments
}

// ---- Elements with driven parameters ------------------------------------------------------------------------------

ElemParamExprIter* FamDimConstrMgrImpl::newElemParamExprIter(ElementId id) const {
    // The caller receives a plain new object and has to delete it.
    return new ElemParamExprIterImpl(this, id);
}

// Without output arguments this only tests whether there is a first expression. The outputs are
// added to and not cleared, so results for several elements can be collected.
bool FamDimConstrMgrImpl::areElemParamsDriven(ElementId id, kvo::Set<ElementId>* paramIds, kvo::Set<Key>* dimParams,
                                              Arr<Atom>* parents) const {
    if (m_paramExprs.empty() && m_additionalParamExprs.empty())
        return false;  // true for most families
    ElemParamExprIterImpl expressions(this, id);
    if (expressions.isDone())
        return false;
    if (!paramIds && !dimParams && !parents)
        return true;
    for (; !expressions.isDone(); expressions.increment()) {
        if (paramIds)
            expressions.getParamExpr()->getAllParamIds(paramIds);
        if (dimParams) {
            // The second part of the keys put into dimParams is a parameter id, not a segment. If
            // the driving key (30, -2) has an expression with the parameters 101 and 102,
            // dimParams gets (30, 101) and (30, 102). A driving segment without an expression in
            // m_paramExprs adds nothing.
            kvo::Set<Key> driving;
            expressions.getDrivingDimSegSet(&driving);
            for (const Key& key : driving) {
                const ParamExpr* expression = find(m_paramExprs, key);
                for (int i = 0; expression && i < expression->getNumEntries(); ++i)
                    dimParams->insert(Key(key.getElementId(), expression->getParamId(i).getInt()));
            }
        }
        const DimValueExpr* driver = parents ? expressions.getDriver() : nullptr;
        if (driver)
            addDimValueExprEvalParents(*driver, parents);
    }
    return true;
}

// ---- Maintenance --------------------------------------------------------------------------------------------------

void FamDimConstrMgrImpl::getAllDimDriverIds(kvo::Set<ElementId>* ids, bool withSketches) const {
    if (!A_ASSERT(ids))
        return;
    // Ignored, pending, redundant and contradicting values count too, because their entries also
    // refer to elements by id.
    for (const ExprMap* map : {&m_drivenDimSegs, &m_ignoredDimValueExprs, &m_pendingDrivenDimSegs, &m_overconstrDimSegs,
                               &m_redundantConstrs}) {
        kvo::Set<Key> keys;
        addExprKeys(*map, &keys);
        for (const Key& key : keys)
            ids->insert(key.getElementId());
    }
    for (const ParamExprMap* map : {&m_paramExprs, &m_additionalParamExprs}) {
        for (const auto& [key, expression] : *map)
            ids->insert(key.getElementId());
    }
    for (const RefMap* map : {&m_fixedRefs, &m_additionalFixedRefs, &m_fixedByRegenRefs}) {
        for (const auto& [key, reference] : *map) {
            ids->insert(key.getElementId());
            ids->insert(reference.m_gref.getElementId());
            // A negative id means that the reference has no group, and must not end up among the
            // element ids.
            if (reference.m_groupId.getInt() >= 0)
                ids->insert(reference.m_groupId);
        }
    }
    for (const auto& [key, value] : m_fixedByRegenValues)
        ids->insert(key.getElementId());
    for (const Key& key : m_propagatedDrivers)
        ids->insert(key.getElementId());
    for (const auto& [key, data] : m_dimSegDataMap) {
        ids->insert(key.getElementId());
        for (int i = 0; i < data.getNumGrefs(); ++i)
            ids->insert(data.getGref(i)->getElementId());
    }
    if (!withSketches)
        return;
    // Gathered in a set of their own, because inserting into ids while looping over it would
    // change the container under the loop. Ids that the caller had already put into the set get
    // their sketches added as well.
    kvo::Set<ElementId> sketches;
    for (ElementId id : *ids) {
        const auto* curve = getDoc()->getElementAs<CurveElem>(id);
        if (curve && curve->getSketchAnyId().getInt() >= 0)
            sketches.insert(curve->getSketchAnyId());
    }
    ids->merge(sketches);
}

// Keeps the expressions and references needed by driven values, moves those that only the driver update may need to the
// additional maps, and removes the rest.
void FamDimConstrMgrImpl::pruneParamExprsAndFixedRefs() {
    // A key that is both driven and ignored counts as driven and stays in the main map. One that
    // is only ignored moves to the additional map, and one that is neither is dropped.
    kvo::Set<Key> driven, ignored;
    addExprKeys(m_drivenDimSegs, &driven);
    addExprKeys(m_ignoredDimValueExprs, &ignored);
    for (auto entry = m_paramExprs.begin(); entry != m_paramExprs.end();) {
        if (driven.count(entry->first)) {
            ++entry;
            continue;
        }
        if (ignored.count(entry->first))
            m_additionalParamExprs.emplace(entry->first, entry->second);
        // erase() returns the next entry, so the loop has no increment of its own. The copy above
        // has to come first, as the entry is gone afterwards.
        entry = m_paramExprs.erase(entry);
    }
    // A fixed reference may also be needed because a stored segment measures its geometry, though
    // no expression names its key. This reads m_dimSegDataMap, which therefore has to be up to
    // date before the call.
    kvo::Set<GeomRef> measured;
    for (const auto& [key, data] : m_dimSegDataMap) {
        for (int i = 0; i < data.getNumGrefs(); ++i)
            measured.insert(*data.getGref(i));
    }
    for (auto entry = m_fixedRefs.begin(); entry != m_fixedRefs.end();) {
        if (driven.count(entry->first)) {
            ++entry;
            continue;
        }
        if (ignored.count(entry->first) || measured.count(entry->second.m_gref))
            m_additionalFixedRefs.insert_or_assign(entry->first, entry->second);
        entry = m_fixedRefs.erase(entry);
    }
}

// Leaves the driven values and the main maps alone, so findDriver() still works afterwards, while
// answers that rest on m_dimSegDataMap change.
void FamDimConstrMgrImpl::purgeDrivenDimDataInLoadedFamily(const WriteAccess<FamDimConstrMgr>& access) {
    auto empty = [&](auto& map) {
        if (map.empty())
            return;
        access.preTouchElement();
        map.clear();
    };
    empty(m_dimSegDataMap);
    empty(m_additionalParamExprs);
    empty(m_additionalFixedRefs);
}

// An entry goes as a whole even if only one of its terms refers to a removed element, since the
// remaining terms would add up to a different value.
void FamDimConstrMgrImpl::removeIdsFromDimDriver(const kvo::Closure1<ElementId, bool>& shouldRemove) {
    if (!A_ASSERT(m_pFam))
        return;
    bool changed = false;
    auto remove = [&](auto& container, const auto& isDoomed) {
        for (auto entry = container.begin(); entry != container.end();) {
            if (!isDoomed(*entry)) {
                ++entry;
                continue;
            }
            // Announced only when something is really erased, so a family without matching entries
            // is not touched.
            preTouchForWriteAccess(m_pFam);
            entry = container.erase(entry);
            changed = true;
        }
    };
    auto keyIsDoomed = [&](const auto& entry) { return shouldRemove(entry.first.getElementId()); };
    for (ExprMap* map : {&m_drivenDimSegs, &m_ignoredDimValueExprs, &m_pendingDrivenDimSegs, &m_overconstrDimSegs,
                         &m_redundantConstrs})
        remove(*map, [&](const auto& entry) {
            return keyIsDoomed(entry) || exprUsesDimension(entry.second.get(), shouldRemove);
        });
    remove(m_paramExprs, keyIsDoomed);
    remove(m_additionalParamExprs, keyIsDoomed);
    for (RefMap* map : {&m_fixedRefs, &m_additionalFixedRefs, &m_fixedByRegenRefs})
        remove(*map, [&](const auto& entry) {
            // The group id is passed on even if it is negative, so the predicate has to cope with
            // ids that name no element.
            return keyIsDoomed(entry) || shouldRemove(entry.second.m_gref.getElementId()) ||
                   shouldRemove(entry.second.m_groupId);
        });
    remove(m_fixedByRegenValues, keyIsDoomed);
    remove(m_propagatedDrivers, [&](const Key& key) { return shouldRemove(key.getElementId()); });
    remove(m_dimSegDataMap, [&](const auto& entry) {
        if (keyIsDoomed(entry) || shouldRemove(entry.second.getGroupId()))
            return true;
        for (int i = 0; i < entry.second.getNumGrefs(); ++i) {
            if (shouldRemove(entry.second.getGref(i)->getElementId()))
                return true;
        }
        return false;
    });
    // The remaining entries are not recomputed here; the family is only marked, once, however many
    // entries were erased.
    if (changed)
        m_pFam->markAtomTouched(AtomType::DrivenDimsRedo);
}
