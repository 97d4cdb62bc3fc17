// The driver update. During the regeneration of a family document, the steps of some references determine their
// position directly. Values that depend on these references may then follow from them instead of from the drivers. The
// result is valid until the regeneration ends.
#include "Constraints/DimConstrSys.h"
#include "Constraints/DimValueExprDump.h"
#include "Constraints/FamDimConstrMgrImpl.h"
#include "Constraints/GrefAndDirRegistry.h"
#include "Family/Family.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/WriteAccess.h"

#include <algorithm>

#define A_SOURCE "Elem\\FamDimConstrImpl"

using Key = ElementIdIntPair;

namespace {

// Looks up each atom of the first set in the second, so the smaller set belongs first. An empty
// first set has nothing in common with anything and gives false.
bool haveCommonAtom(const kvo::Set<Atom>& few, const kvo::Set<Atom>& many) {
    return std::any_of(few.begin(), few.end(), [&](const Atom& atom) { return many.count(atom) != 0; });
}

bool isGroupMember(const ADocument* doc, ElementId id) {
    const Element* element = doc->getElement(id);
    return element && element->isElementGroupMember();
}

// Maps one reference of a segment to its canonical object, using the segment's direction and
// group. Null, after a warning, means that the segment data no longer match the document; callers
// then give up the whole update rather than work with an incomplete expression.
const GrefAndDir* findReference(const DimSegData& data, int index, const ADocument* doc) {
    const GeomRef* gref = data.getGref(index);
    const GrefAndDir* canonical =
        gref ? getCanonicalGrefAndDir(*gref, data.getDimDir(), data.getGroupId(), doc) : nullptr;
    return canonical ? canonical : A_WARNED(nullptr, "DimSegData out of sync");
}

void printAtoms(const char* title, const kvo::Set<Atom>& atoms) {
    ADumpContext& out = dbgOut();
    out.printf("%s", title);
    auto indent = out.addIndent(3);
    for (const Atom& atom : atoms)
        out.printf("%s\n", atom.asString().c_str());
}

void printKeys(const char* title, const kvo::Set<Key>& keys) {
    dbgOut().printf("%s", title);
    for (const Key& key : keys)
        dbgOut().printf("(%d, %d) ", key.getElementId().getInt(), key.getInt());
}

}  // namespace

// Runs one driver update for one set of regenerating atoms. It first collects the references that
// regeneration fixes, then fills a linear system with them and with the stored relations, and
// finally offers each segment to that system. A segment that is independent of everything added
// before remains drivable; a dependent one gets an expression in the manager's pending map. What
// is added first therefore decides what later segments depend on. The object keeps references to
// its arguments, so it must not outlive the call that creates it.
class FamDimConstrDriverUpdate {
public:
    FamDimConstrDriverUpdate(FamDimConstrMgrImpl& manager, const WriteAccess<FamDimConstrMgr>& access,
                             const kvo::Set<Atom>& regenerating)
        : m_mgr(manager),
          m_access(access),
          m_regenerating(regenerating),
          m_doc(manager.getDoc()),
          m_system(m_doc, manager.m_pFam) {
        GrefAndDirRegistry::get().clear();
        GrefAndDirRegistry::get().setUpdating(true);
    }
    ~FamDimConstrDriverUpdate() { GrefAndDirRegistry::get().clear(); }
    void run();

private:
    bool findRefsFixedByRegen();
    void forgetFixedRefs();
    void addFixedRef(const GrefAndDir* reference, int index, bool isOld);
    bool addStoredRelations(const FamDimConstrMgrImpl::ExprMap& relations);
    void findSketchNeighbours();
    bool updateSegment(const Key& key);
    bool addSegmentTerms(const Key& key, double factor, GrefAndDirExpr* expression, bool* isMissing) const;
    // Fixed references and stored relations are added with true, as given facts. Segments are
    // added with false, because the question there is whether they can still be driven.
    DimConstrSys::Options options(bool asConstraint) const {
        return {
            !DebugModes::FamDimConstrDisableMergeDOFs, false, asConstraint, {ElementId(), 0.0, false, asConstraint}};
    }

    FamDimConstrMgrImpl& m_mgr;
    const WriteAccess<FamDimConstrMgr>& m_access;
    const kvo::Set<Atom>& m_regenerating;
    // Must be declared before m_system, whose initializer already uses it; members are initialized
    // in declaration order.
    const ADocument* m_doc;
    DimConstrSys m_system;
    // References the manager already lists as fixed. They enter the system too, but do not count
    // as newly fixed and do not influence the order of the segments.
    Arr<const GrefAndDir*> m_oldFixedRefs;
    Arr<const GrefAndDir*> m_fixedByRegen;
    kvo::Set<Key> m_segmentsOfFixed;  // segments whose references are fixed by regeneration
    kvo::Set<Key> m_neighbours;       // segments with a reference in one of their sketches
    // Segments whose stored relation was already implied by the system. Used for the debug output
    // only.
    kvo::Set<Key> m_singular;
};

// Drops all results of the driver update. The element is touched before each change, and not at
// all if there is nothing to clear.
void FamDimConstrMgrImpl::clearPending(const WriteAccess<FamDimConstrMgr>& access) {
    if (m_usePendingDrivenDimSegs) {
        access.preTouchElement();
        m_usePendingDrivenDimSegs = false;
    }
    auto empty = [&](auto& map) {
        if (map.empty())
            return;
        access.preTouchElement();
        map.clear();
    };
    empty(m_pendingDrivenDimSegs);
    empty(m_fixedByRegenRefs);
    empty(m_fixedByRegenValues);
}

// Atoms of other types are refused at once. A driven parameter atom is accepted unless its element
// owns one of the references recorded by the last update, which include the old fixed ones. With
// no recorded references, every atom of this type is accepted.
bool FamDimConstrMgrImpl::shouldRegenerateImmediately(const Atom& atom) const {
    if (atom.getType() != AtomType::DrivenElemParams)
        return false;
    return std::none_of(m_fixedByRegenRefs.begin(), m_fixedByRegenRefs.end(),
                        [&](const auto& entry) { return entry.second.m_gref.getElementId() == atom.getElementId(); });
}

// Without regenerated atoms nothing is computed and the pending state stays as it is. The result
// is success even if the update stops early.
Err FamDimConstrMgrImpl::updateFamDimDriver(const kvo::Set<Atom>& regenerated,
                                            const WriteAccess<FamDimConstrMgr>& access) {
    if (!regenerated.empty())
        FamDimConstrDriverUpdate(*this, access, regenerated).run();
    return Err_Success;
}

void FamDimConstrDriverUpdate::run() {
    // This check comes before anything is cleared, so when no segment has a newly fixed reference,
    // the results of an earlier update stay valid.
    if (!findRefsFixedByRegen() || m_segmentsOfFixed.empty())
        return;
    if (DebugModes::FamDimConstrDebug) {
        dbgOut().printf("==============================\nUpdating driven dimensions in family %d:\n",
                        m_mgr.m_pFam->getId().getInt());
        printAtoms(" regeneratingAtoms:\n", m_regenerating);
    }
    forgetFixedRefs();
    // One counter runs through both lists, which keeps the keys unique. With two new and three old
    // references, the new ones get 0 and 1 and the old ones 2 to 4.
    int index = 0;
    for (const GrefAndDir* reference : m_fixedByRegen)
        addFixedRef(reference, index++, false);
    for (const GrefAndDir* reference : m_oldFixedRefs)
        addFixedRef(reference, index++, true);
    // Relations must be in the system before any segment is tested, otherwise a segment bound by
    // them would appear free.
    if (!addStoredRelations(m_mgr.m_ignoredDimValueExprs) || !addStoredRelations(m_mgr.m_drivenDimSegs))
        return;
    findSketchNeighbours();

    // Starts with segments whose references are fixed, continues with their neighbours in the same sketches, and ends
    // with all others.
    const auto& segments = m_mgr.m_dimSegDataMap;
    for (int pass = 0; pass < 3; ++pass) {
        for (const auto& [key, data] : segments) {
            // The first match wins: a segment with a fixed reference that is also a sketch
            // neighbour is handled in pass 0 and not again in pass 1. Each segment thus gets
            // exactly one pass.
            const int itsPass = m_segmentsOfFixed.count(key) ? 0 : m_neighbours.count(key) ? 1 : 2;
            if (itsPass == pass && !updateSegment(key))
                return;
        }
    }
    // Reached only after all three passes have completed; an early return leaves the flag as it
    // was.
    if (!m_mgr.m_usePendingDrivenDimSegs) {
        m_access.preTouchElement();
        m_mgr.m_usePendingDrivenDimSegs = true;
    }
    if (!DebugModes::FamDimConstrDebug)
        return;
    printKeys("Dim segment refs fixed by regeneration:\n", m_segmentsOfFixed);
    printKeys("\nOverconstrained segments:\n", m_singular);
    dbgOut().printf("\nUpdated driven dimensions:\n");
    for (const auto& [key, owner] : m_mgr.m_pendingDrivenDimSegs)
        dumpDimValueExprLine(dbgOut(), key, owner.get(), &m_mgr);
    dbgOut().printf("==============================\n");
    dbgOut().Flush();
}

// A reference is assigned to the first segment that uses it.
bool FamDimConstrDriverUpdate::findRefsFixedByRegen() {
    // Compares canonical references by address. It is filled with the old fixed references first,
    // so that the loop over the segments does not report them as new.
    kvo::Set<const GrefAndDir*> handled;
    for (const FamDimConstrMgrImpl::RefMap* map : {&m_mgr.m_fixedRefs, &m_mgr.m_additionalFixedRefs}) {
        for (const auto& [key, reference] : *map) {
            const GrefAndDir* canonical = canonicalizeGrefAndDir(reference, m_doc);
            if (!canonical)
                continue;
            handled.insert(canonical);
            m_oldFixedRefs.append(canonical);
        }
    }
    for (const auto& [key, data] : m_mgr.m_dimSegDataMap) {
        for (int i = 0; i < data.getNumGrefs(); ++i) {
            const GrefAndDir* canonical = findReference(data, i, m_doc);
            if (!canonical)
                return false;
            // Also skips references that were tested before and found not to be fixed, so the move
            // atoms are collected once per reference.
            if (!handled.insert(canonical).second)
                continue;
            bool isFixed = m_mgr.m_pFam->isGeomRefFixedForDimDriver(canonical->m_gref);
            // The family's own answer is asked first. Otherwise a reference is fixed if any atom
            // that moves it is among those regenerating now.
            if (!isFixed) {
                kvo::Set<Atom> moved;
                addGrefAndDirMoveAtoms(*canonical, m_doc, &moved);
                isFixed = haveCommonAtom(moved, m_regenerating);
            }
            if (isFixed) {
                m_segmentsOfFixed.insert(key);
                m_fixedByRegen.append(canonical);
            }
        }
    }
    return true;
}

// Removes the references of an earlier update in this regeneration, and everything derived from them, because the new
// ones use the same keys.
void FamDimConstrDriverUpdate::forgetFixedRefs() {
    auto empty = [&](auto& map) {
        if (map.empty())
            return;
        m_access.preTouchElement();
        map.clear();
    };
    empty(m_mgr.m_fixedByRegenRefs);
    empty(m_mgr.m_fixedByRegenValues);
    const ElementId familyId = m_mgr.m_pFam->getId();
    for (auto entry = m_mgr.m_pendingDrivenDimSegs.begin(); entry != m_mgr.m_pendingDrivenDimSegs.end();) {
        // Fixed references are keyed by the family's id, so an expression that mentions this id
        // was derived from one of them.
        if (exprUsesDimension(entry->second.get(), [&](ElementId id) { return id == familyId; })) {
            m_access.preTouchElement();
            entry = m_mgr.m_pendingDrivenDimSegs.erase(entry);
        } else {
            ++entry;
        }
    }
}

// Records the reference in the manager, either as a value or as the reference itself depending on
// the debug mode, and adds it to the system as a single term with coefficient 1.
void FamDimConstrDriverUpdate::addFixedRef(const GrefAndDir* reference, int index, bool isOld) {
    const Key key(m_mgr.m_pFam->getId(), index);
    // Evaluated only when the value is stored or printed; the 0.0 is never used otherwise.
    const double value = DebugModes::FamDimConstrFixedByRegenUseValue || DebugModes::FamDimConstrDebug
                             ? evalGrefAndDir(*reference, m_doc)
                             : 0.0;
    m_access.preTouchElement();
    if (DebugModes::FamDimConstrFixedByRegenUseValue)
        m_mgr.m_fixedByRegenValues[key] = value;
    else
        m_mgr.m_fixedByRegenRefs.insert_or_assign(key, *reference);
    if (DebugModes::FamDimConstrDebug) {
        dbgOut().printf("  %s: [%d](%d, %d)[%4f]\n", isOld ? "old fixed ref" : "fixed by regen", index,
                        reference->m_gref.getElementId().getInt(), reference->m_gref.getGeomTag(), value);
        if (!isOld) {
            kvo::Set<Atom> moved;
            addGrefAndDirMoveAtoms(*reference, m_doc, &moved);
            printAtoms(" moveAtoms:\n", moved);
        }
    }
    GrefAndDirExpr expression;
    expression.addTerm(reference, 1.0);
    const Err result = m_system.addDimConstr(key, expression, options(true));
    // A reference that already follows from those added before brings nothing new. This is
    // expected and not an error.
    if (result == Err_Dependent) {
        if (DebugModes::FamDimConstrDebug)
            dbgOut().printf("    - singular\n");
    } else if (result) {
        A_WARN("Cannot add a fixed gref");
    }
}

// Adds the terms of a segment's own references. Copies in other groups have no segment data, which is not an error.
bool FamDimConstrDriverUpdate::addSegmentTerms(const Key& key, double factor, GrefAndDirExpr* expression,
                                               bool* isMissing) const {
    auto found = m_mgr.m_dimSegDataMap.find(key);
    if (found == m_mgr.m_dimSegDataMap.end()) {
        *isMissing = true;
        return false;
    }
    const DimSegData& data = found->second;
    for (int i = 0; i < data.getNumGrefs(); ++i) {
        const GrefAndDir* canonical = findReference(data, i, m_doc);
        if (!canonical)
            return false;
        expression->addTerm(canonical, factor * data.getCoef(i));
    }
    return true;
}

// Adds the results of the rebuild as relations between references. Terms that may be driven are moved to the left side.
bool FamDimConstrDriverUpdate::addStoredRelations(const FamDimConstrMgrImpl::ExprMap& relations) {
    for (const auto& [key, owner] : relations) {
        if (!owner.get())
            continue;
        GrefAndDirExpr references;
        DimValueExpr value(owner.get()->m_offset);
        bool isMissing = false;
        bool isGood = addSegmentTerms(key, 1.0, &references, &isMissing);
        for (const DimValueExprEntry& entry : owner.get()->m_entries) {
            if (!isGood)
                break;
            if (entry.m_mayBeDriven)
                isGood = addSegmentTerms(entry.getKey(), -entry.m_coeff, &references, &isMissing);
            else
                value.m_entries.append(entry);
        }
        // Only a missing segment is excused here, and only if the relation belongs to a group
        // member. A reference that could not be resolved still ends the update.
        if (!isGood && isMissing && isGroupMember(m_doc, key.getElementId()))
            continue;
        if (!isGood) {
            if (isMissing)
                A_WARN("Dim seg not found in m_dimSegDataMap");
            return false;
        }
        const Err result = m_system.addDimConstr(value, references, options(true));
        if (result == Err_Dependent)
            m_singular.insert(key);
        else if (result)
            A_WARN("Failed to add to basis");
    }
    return true;
}

void FamDimConstrDriverUpdate::findSketchNeighbours() {
    kvo::Set<ElementId> sketches;
    for (const GrefAndDir* reference : m_fixedByRegen) {
        const ElementId sketchId = getSketchSolverId(m_doc, reference->m_gref);
        // Invalid ids are left out, so references outside any sketch cannot match each other
        // below.
        if (sketchId.isValid())
            sketches.insert(sketchId);
    }
    if (sketches.empty())
        return;
    for (const auto& [key, data] : m_mgr.m_dimSegDataMap) {
        for (int i = 0; i < data.getNumGrefs(); ++i) {
            // The pointer can be dereferenced because findRefsFixedByRegen() has already resolved
            // every reference of every segment, and stops the update if one is null.
            if (sketches.count(getSketchSolverId(m_doc, *data.getGref(i)))) {
                m_neighbours.insert(key);
                break;
            }
        }
    }
}

// Tests one segment against everything added so far and brings its pending entry up to date. False
// is returned only when its references cannot be collected.
bool FamDimConstrDriverUpdate::updateSegment(const Key& key) {
    GrefAndDirExpr references;
    bool isMissing = false;
    if (!addSegmentTerms(key, 1.0, &references, &isMissing))
        return false;
    Owner<DimValueExpr> equivalent;
    // On success the segment itself becomes part of the system. If two segments measure the same
    // thing, the first stays drivable and the second is expressed through it.
    const Err result = m_system.addDimConstr(key, references, options(false), &equivalent);
    if (result == Err_Success) {
        // The segment is free, although an earlier update may have driven it.
        if (m_mgr.m_pendingDrivenDimSegs.count(key)) {
            m_access.preTouchElement();
            m_mgr.m_pendingDrivenDimSegs.erase(key);
        }
    } else if (result == Err_Dependent) {
        m_access.preTouchElement();
        // Without an equivalent an empty expression is stored, so that the segment still has an
        // entry and counts as driven.
        if (!equivalent)
            equivalent = Owner<DimValueExpr>(new DimValueExpr);
        setDimValueExpr(&m_mgr.m_pendingDrivenDimSegs, key, std::move(equivalent));
    } else {
        // Any other error concerns this segment alone: its pending entry is kept unchanged and the
        // pass goes on.
        A_WARN("Could not add constraint");
        return true;
    }
    if (DebugModes::FamDimConstrDebug)
        dbgOut().printf("Drivable segment (%d, %d): added to %s\n", key.getElementId().getInt(), key.getInt(),
                        result == Err_Success ? "basis" : "driven");
    return true;
}
