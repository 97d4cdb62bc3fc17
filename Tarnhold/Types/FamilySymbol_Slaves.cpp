// The relation between masters and slaves, and the selection of a type for an instance.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Adaptive/FlexGeomFamRefBase.h"
#include "Family/Family.h"
#include "Family/GridFamRef.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "Regeneration/FamSymGlobalSlaveCache.h"
#include "Regeneration/FamSymRegenServices.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementDependencies.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/SlaveTrackerCell.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "Types/FamilySlaveTrackerElem.h"
#include "Types/FamilySymbol.h"
#include "Wallix/HostObjAttr.h"

#include <algorithm>

FamilySymbol* FamilySymbol::getMasterSymbol() {
    if (!isASlave())
        return this;
    ADocument* doc = getDocument();
    return doc ? doc->getElementAs<FamilySymbol>(m_masterId) : nullptr;
}

void FamilySymbol::getAllMasterIdsImpl(kvo::Set<ElementId>* ids) const {
    if (const FamilySymbol* master = getMasterSymbol())
        ids->insert(master->getId());
}

const kvo::Set<ElementId>* FamilySymbol::getSlaveIds(Owner<kvo::Set<ElementId>>& found) const {
    found.reset();
    const ADocument* doc = getDocument();
    if (isASlave() || !doc)
        return nullptr;
    if (const kvo::Set<ElementId>* known = FamSymGlobalSlaveCache::findSlavesOfMaster(doc, getId()))
        return known;
    found = Owner<kvo::Set<ElementId>>(new kvo::Set<ElementId>);
    // A type may have thousands of dependent components, so if there are only a few types, searching those is faster.
    constexpr std::size_t kFew = 100;
    std::vector<ElementId> candidates = doc->getElementTable().getIds(FamilySymbol::s_GetARunTimeClass());
    if (candidates.size() > kFew)
        candidates = ElemDepFunctions::updateAndGetElementDependencies(doc).getTotalChildren(getId());
    for (ElementId id : candidates) {
        const FamilySymbol* type = doc->getElementAs<FamilySymbol>(id);
        if (type && type != this && type->getMasterSymbolId() == getId())
            found->insert(id);
    }
    return found.get();
}

void FamilySymbol::getSlaveIds(Arr<ElementId>* ids) const {
    Owner<kvo::Set<ElementId>> found;
    if (const kvo::Set<ElementId>* slaves = getSlaveIds(found))
        for (ElementId id : *slaves)
            ids->append(id);
}

FamilySymbol* FamilySymbol::createFamilySymbol(const Family* family, ElementId masterId, bool mirrored,
                                               bool hostLayersFlippedY) const {
    return new FamilySymbol(family, masterId, mirrored, hostLayersFlippedY);
}

// ---- The tracker of a master's slaves --------------------------------------------------------------------------

const SlaveTrackerCell* FamilySymbol::getSlaveTrackerCell() const {
    const ADocument* doc = getDocument();
    const Element* tracker = doc ? doc->getElement(m_slaveTrackerId) : nullptr;
    return tracker ? tracker->getCells().getUniqueCell<SlaveTrackerCell>() : nullptr;
}

SlaveTrackerCell* FamilySymbol::getSlaveTrackerCellFW() {
    ADocument* doc = getDocument();
    Element* tracker = doc ? doc->getElement(m_slaveTrackerId) : nullptr;
    return tracker ? tracker->getCellsForWrite().getUniqueCellFW<SlaveTrackerCell>() : nullptr;
}

void FamilySymbol::quietlyWipePartitionSurrogateAndSlaveTrackerIds() {
    m_slaveTrackerId = ElementId();
    m_partitionSurrogateId = ElementId();
}

// ---- Selecting the type for an instance ------------------------------------------------------------------------

namespace {

// Set while a type other than the master is tested or adapted; such changes are not made by the user.
thread_local bool s_modifyingExistingSymbol = false;

class ModifyingExistingSymbol {
public:
    ModifyingExistingSymbol() { s_modifyingExistingSymbol = true; }
    ~ModifyingExistingSymbol() { s_modifyingExistingSymbol = m_before; }
    ModifyingExistingSymbol(const ModifyingExistingSymbol&) = delete;

private:
    const bool m_before = s_modifyingExistingSymbol;
};

void reportMissingParam(const FamilySymbol& type, const Family& family, ElementId paramId) {
    const ParamDef* definition = getParamDef(family.getDocument(), paramId);
    AString name = "<empty>", typeName;
    if (definition)
        name = definition->getName();
    type.getName(&typeName);
    A_WARN(AString::format("Missing instance parameter %s in symbol %s", name.c_str(), typeName.c_str()) +
           (family.getDefaultParams()->lookup(paramId) ? "; it is in the family" : "; not in the family"));
}

// Whether a type created for the other side of a host can be used, too. That is the case if it doesn't depend on the
// host's layers.
bool areHostLayerFlipsCompatible(const FamilySymbol& type, const Family& family, const OwnerArr<FamilyRef>& refs) {
    if (!family.supportsRefsToStructLayerWrappingForLoadedFamily())
        return true;
    const bool wrapsComplexOpenings = family.hasAnyComplexCuts();
    bool first = false, second = false;
    const bool isKnown = type.getSideClosures(&first, &second);
    const bool closes = isKnown && (first || second);
    if (isKnown && !closes && !wrapsComplexOpenings)
        return true;
    const ADocument* doc = type.getDocument();
    for (const FamilyRef* ref : refs) {
        const auto* elementRef = asKindOf<FamilyElemRef>(ref);
        const auto* host = elementRef ? doc->getElementAs<HostObjAttr>(elementRef->getCookedRefId(doc)) : nullptr;
        if (host && hostLayersNeedClosure(host->getCompoundStructure(), wrapsComplexOpenings, closes))
            return false;
    }
    return true;
}

// Whether the shape depends on placement points or on a cell of a curtain grid.
bool isShapedByPlace(const OwnerArr<FamilyRef>& refs) { return isShapedByPoints(refs) || isShapedByGrid(refs); }

// Whether the type is used by any instance other than the one that needs a type.
bool isUsedByOthers(const FamilySymbol& type, bool excludesRequester) {
    constexpr int kMaxOthers = 8;  // defaults and the like refer to few types
    const ADocument* doc = type.getDocument();
    const ElementDependencies& dependencies = ElemDepFunctions::updateAndGetElementDependencies(doc);
    if (dependencies.getNumPartialChildren(type.getId()) > kMaxOthers)
        return true;
    int uses = excludesRequester ? -1 : 0;
    for (ElementId id : dependencies.getPartialChildren(type.getId()))
        if (const auto* instance = doc->getElementAs<FamilyInstance>(id))
            uses += instance->getComputedSymbolId() == type.getId();
    return uses > 0;
}

}  // namespace

bool FamilySymbol::isAppropriate(const OwnerArr<FamilyRef>& refs, const FamilyParams& params, bool mirrored,
                                 bool hostLayersFlippedY, bool compareRefs, bool* orientationOk,
                                 bool* stretchable) const {
    return !m_invalidSymbol &&
           wouldFit(refs, params, mirrored, hostLayersFlippedY, compareRefs, orientationOk, stretchable);
}

// The same test, ignoring whether the type could be regenerated.
bool FamilySymbol::wouldFit(const OwnerArr<FamilyRef>& refs, const FamilyParams& params, bool mirrored,
                            bool hostLayersFlippedY, bool compareRefs, bool* orientationOk, bool* stretchable) const {
    if (orientationOk)
        *orientationOk = true;
    if (stretchable)
        *stretchable = false;
    if (m_preview)
        return true;
    const Family* family = getSymbolFamily();
    if (!family)
        return A_WARNED(false, "No family");
    if (mirrored != m_mirrored ||
        (hostLayersFlippedY != m_bHostLayersFlippedY && !areHostLayerFlipsCompatible(*this, *family, refs))) {
        if (orientationOk)
            *orientationOk = false;
        return false;
    }
    // A type that would still have to be stretched isn't an exact match.
    const bool mayStretch = stretchable && !ignoreForStretching();
    bool isExact = true;
    if (compareRefs) {
        if (refs.size() != m_refs.size())
            return false;
        for (int i = 0; i < refs.size(); ++i) {
            if (refs[i]->isAppropriate(m_refs[i], family, false))
                continue;
            if (!mayStretch || !refs[i]->isStretchEquivalent(m_refs[i]))
                return false;
            isExact = false;
        }
    }
    for (int i = 0; i < params.getNumNamedParams(); ++i) {
        ParamStorage wanted, own;
        const ElementId id = params.getNamedParam_(i, &wanted);
        const bool isMissing = m_pParams->getParam_(id, &own) != Err_Success;
        if ((!isMissing && wanted == own) || m_pParams->isReportingParam(id) ||
            m_pParams->isReportingParamRelated(id) || family->isParamIdTrivial(id))
            continue;
        if (isMissing) {
            reportMissingParam(*this, *family, id);
            return false;
        }
        if (!mayStretch || !family->isStretchParam(id))
            return false;
        isExact = false;
    }
    if (!m_pParams->areGeomRefHandlesEqual(params))
        return false;
    if (stretchable)
        *stretchable = mayStretch;
    return isExact;
}

bool FamilySymbol::becomeAppropriate(OwnerArr<FamilyRef>& refs, const FamilyParams& params, bool mirrored,
                                     bool hostLayersFlippedY) {
    bool orientationOk = true;
    if (isAppropriate(refs, params, mirrored, hostLayersFlippedY, true, &orientationOk))
        return true;
    const Family* family = getSymbolFamily();
    if (!orientationOk || !family)  // the orientation of a type never changes
        return false;
    const bool needsHandles = family->shouldHaveGeomRefHandles();
    const bool takesRefs = !refs.empty() && (m_refs.empty() || isShapedByPlace(refs));
    if (!takesRefs && params.getNumNamedParams() == 0 && !needsHandles)
        return false;
    for (int i = 0; i < params.getNumNamedParams(); ++i)
        if (!m_pParams->lookup(params.getNamedParam_(i, nullptr)))
            return A_WARNED(false, "Can't set symbol parameter");

    preTouch();
    if (s_modifyingExistingSymbol)
        FYI::fyiComment("Modifying existing non-inplace symbol!");
    for (int i = 0; i < params.getNumNamedParams(); ++i) {
        ParamStorage value;
        const ElementId id = params.getNamedParam_(i, &value);
        m_pParams->setParam(id, value);
    }
    if (needsHandles)
        m_pParams->assignGeomRefHandles(params);
    if (&refs != &m_refs)
        m_refs = std::move(refs);
    markTouchedAfterParamChange();
    return true;
}

// Searches for a type with the required geometry. Each rule returns null if it finds none; getAppropriateSymbolId
// applies them in order of priority.
struct FamilySymbol::TypeSearch {
    FamilySymbol& asking;
    FamilySymbol& master;
    OwnerArr<FamilyRef>& refs;
    const FamilyParams& params;
    const bool mirrored, hostLayersFlippedY;
    ADocument* const doc;  // null: types must not be changed

    // Types without instance values can adopt the required references, unless they are used by others.
    const bool mayAdapt = doc && params.getNumNamedParams() == 0;
    const bool isByPlace = isShapedByPlace(refs);
    const bool looksAtItselfFirst =
        &master != &asking && !isByPlace &&
        (asking.getCategoryId() == OST_CurtainWallMullions || isSymbolCurtainWallPanel(&asking));

    Owner<kvo::Set<ElementId>> found = {};
    const kvo::Set<ElementId>* hidden = nullptr;  // the slaves of the master
    Arr<FamilySymbol*> invalid = {};              // slaves that couldn't be regenerated
    const FamilySymbol* prototype = nullptr;      // the least stretched type, from which another one can be derived
    const Family* const family = master.getSymbolFamily();
    const bool hasHandles = family && family->shouldHaveGeomRefHandles();

    bool fits(const FamilySymbol& type, bool* stretchable = nullptr) const {
        return type.isAppropriate(refs, params, mirrored, hostLayersFlippedY, true, nullptr, stretchable);
    }
    bool becomesFit(FamilySymbol& type) { return type.becomeAppropriate(refs, params, mirrored, hostLayersFlippedY); }

    FamilySymbol* findMaster() {
        const bool isOfOneInstance =
            doc && master.getOwnerInstanceId().isValid() && !master.getSymbolFamily()->isAdHoc();
        return fits(master) || (isOfOneInstance && becomesFit(master)) ? &master : nullptr;
    }

    // Panels and mullions keep their current type as long as it fits.
    FamilySymbol* findCurrentType() {
        if (!looksAtItselfFirst)
            return nullptr;
        const ModifyingExistingSymbol scope;
        const bool adapts = mayAdapt && !isUsedByOthers(asking, true);
        return (adapts ? becomesFit(asking) : fits(asking)) ? &asking : nullptr;
    }

    FamilySymbol* findHidden() {
        hidden = master.getSlaveIds(found);
        if (found && doc)
            FamSymGlobalSlaveCache::registerSlaves(doc, master.getId(), *found);
        const ADocument* ownDoc = asking.getDocument();
        const ModifyingExistingSymbol scope;
        for (ElementId id : *hidden) {  // adapting a type invalidates this set, but also ends the search
            auto* type = ownDoc->getElementAs<FamilySymbol>(id);
            if (!type)
                continue;
            if (!(looksAtItselfFirst && type == &asking) && isOrBecomesFit(*type))
                return type;
            if (type->m_invalidSymbol)
                invalid.append(type);
        }
        return nullptr;
    }
    bool isOrBecomesFit(FamilySymbol& type) {
        // An unstretched prototype is the best possible, and the exact test alone is much faster.
        const bool seeksPrototype = master.getMayBeStretchable() && !(prototype && prototype->getStretchCount() == 0);
        // Types that have references keep them. A master may have thousands of these, and comparing the first reference
        // excludes most of them.
        const bool takesOver = mayAdapt && !isByPlace && (type.m_refs.empty() || hasHandles);
        const bool isComparable =
            !type.m_preview && mirrored == type.m_mirrored && !refs.empty() && refs.size() == type.m_refs.size();
        if (isComparable && !seeksPrototype && !takesOver && !refs[0]->isAppropriate(type.m_refs[0], family, false))
            return false;
        bool stretchable = false;
        if (fits(type, seeksPrototype ? &stretchable : nullptr))
            return true;
        if (stretchable && type.isActive() && (!prototype || type.getStretchCount() < prototype->getStretchCount()))
            prototype = &type;
        // Check for other users last, because that may search all instances of the master.
        return takesOver && !isUsedByOthers(type, &type == &asking) && becomesFit(type);
    }

    // A type that fits but couldn't be regenerated would fail again under a new id.
    FamilySymbol* findFailed() {
        const auto failsAlready = [this](const FamilySymbol* type) {
            return type->m_invalidSymbol &&
                   type->wouldFit(refs, params, mirrored, hostLayersFlippedY, true, nullptr, nullptr);
        };
        if (failsAlready(&master))
            return &master;
        const auto failed = std::find_if(invalid.begin(), invalid.end(), failsAlready);
        return failed == invalid.end() ? nullptr : *failed;
    }

    // Otherwise, every new point position and every move of a grid line would leave a type behind. Reshapes the type of
    // the requesting instance if no other instance uses it, or an unused one.
    FamilySymbol* reshapeOne() {
        const ModifyingExistingSymbol scope;
        FamilySymbol* type = isByPlace ? findTypeToReshape() : nullptr;
        return type && becomesFit(*type) ? type : nullptr;
    }
    FamilySymbol* findTypeToReshape() const {
        if (asking.isASlave() && asking.isMirrored() == mirrored && !isUsedByOthers(asking, true))
            return &asking;
        for (ElementId id : *hidden) {
            auto* type = asking.getDocument()->getElementAs<FamilySymbol>(id);
            if (type && isShapedByPlace(type->getFamilyRefs()) && type->isMirrored() == mirrored &&
                !isUsedByOthers(*type, false))
                return type;
        }
        return nullptr;
    }
};

ElementId FamilySymbol::getAppropriateSymbolId(OwnerArr<FamilyRef>& refs, const FamilyParams& params, bool mirrored,
                                               bool hostLayersFlippedY, ADocument* doc, const Atom* atom) {
    const Family* family = getSymbolFamily();
    if (!family)
        return A_WARNED(ElementId(), "No family");
    BlockTimerToJournal timer("FSRT:FamilySymbol::getAppropriateSymbolId");
    FamilySymbol* master = m_preview ? nullptr : getMasterSymbol();
    if (!master)  // it represents itself
        return getId();

    TypeSearch search{*this, *master, refs, params, mirrored, hostLayersFlippedY, doc};
    if (const FamilySymbol* type = search.findMaster())
        return type->getId();
    if (family->isAdHoc())
        return ElementId();
    if (const FamilySymbol* type = search.findCurrentType())
        return type->getId();
    if (const FamilySymbol* type = search.findHidden())
        return type->getId();
    timer.report();
    if (!doc)
        return getId();
    if (const FamilySymbol* type = search.findFailed())
        return type->getId();
    if (const FamilySymbol* type = search.reshapeOne())
        return type->getId();
    const ElementId slaveId = createSlave(refs, params, mirrored, hostLayersFlippedY, search.prototype, doc);
    if (atom && slaveId.isValid())
        FamilySlaveTrackerElem::registerNewSlaveInRegeneration(doc, master->getId(), slaveId, *atom);
    return slaveId;
}

ElementId FamilySymbol::createSlave(OwnerArr<FamilyRef>& refs, const FamilyParams& params, bool mirrored,
                                    bool hostLayersFlippedY, const FamilySymbol* prototype, ADocument* doc) {
    const FamilySymbol* master = getMasterSymbol();
    const ElementId masterId = master->getId();
    FamilySymbol* slave = createFamilySymbol(getSymbolFamily(), masterId, mirrored, hostLayersFlippedY);
    if (!slave)
        return ElementId();
    slave->m_pParams->assign(*m_pParams);
    AString name;
    slave->ElementType::setName(getName(&name));
    if (master->getMayBeStretchable())
        slave->setStretchPrototypeId(prototype ? prototype->getId() : ElementId());
    // The type belongs to the family in which its own family is nested, not to an in-place family that is currently
    // being edited. If a part got its family from outside, that isn't nested; it only visits the document of the
    // containing family.
    ElementId outerFamilyId = getSymbolFamily()->getFamilyId();
    if (!outerFamilyId.isValid() && doc->isContentDocument())
        outerFamilyId = doc->getOwnerFamilyId();
    const ElementId id = [&] {
        const FamIdSetter besideFamily(doc, outerFamilyId);
        return doc->addSymbol(slave, ElementId());
    }();
    addDetermStepsToRegen(slave, doc, nullptr);
    if (!slave->becomeAppropriate(refs, params, mirrored, hostLayersFlippedY)) {
        doc->deleteElementAndChildren(id);
        return ElementId();
    }
    return id;
}

ElementId FamilySymbol::getOrCreateMirroredSymbol(ADocument* doc, OwnerArr<FamilyRef>& refs, bool hostLayersFlippedY) {
    const FamilySymbol* master = getMasterSymbol();
    Arr<ElementId> ids;
    if (master) {
        ids.append(master->getId());
        master->getSlaveIds(&ids);
    }
    for (const bool compareRefs : {true, false})
        for (ElementId id : ids) {
            const auto* type = getDocument()->getElementAs<FamilySymbol>(id);
            if (type && type->isAppropriate(refs, *m_pParams, !m_mirrored, hostLayersFlippedY, compareRefs))
                return id;
        }
    return doc ? getAppropriateSymbolId(refs, *m_pParams, !m_mirrored, hostLayersFlippedY, doc, nullptr) : ElementId();
}

void FamilySymbol::dumpSlaves(ADumpContext& out) const {
    if (isASlave())
        return;
    Arr<ElementId> ids;
    getSlaveIds(&ids);
    out.printf("== %d slaves:\n", ids.size());
    for (ElementId id : ids) {
        const auto* slave = getDocument()->getElementAs<FamilySymbol>(id);
        if (!slave) {
            out.printf("  null symbol ?!?\n--------\n");
            continue;
        }
        out.printf("slave id %d\nFamilyParams:\n", id.getInt());
        slave->m_pParams->dump(out, slave->getDocument());
        out.printf("FamilyRefs:\n");
        for (const FamilyRef* ref : slave->m_refs)
            ref->dump(out);
        out.printf("--------\n");
    }
}

ElementId DLLAccess_TarnholdImpl::attachFamilySlaveTrackerIfNeeded(ADocument* doc, Element* type) {
    if (auto* symbol = asKindOf<FamilySymbol>(type))
        return symbol->attachFamilySlaveTrackerIfNeeded(doc);
    A_WARN("Not a FamilySymbol");
    return ElementId();
}
