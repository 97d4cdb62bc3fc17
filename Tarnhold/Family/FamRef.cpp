// Element and level references, and their snapshots. Types are compared by cooked references, in which a wall is
// represented by its type, and a level by itself and the offset.
#define A_SOURCE "Elem\\FamRef"
#include "Family/FamRef.h"

#include "Family/FamRefCore.h"
#include "Family/Family.h"
#include "Family/SubInstFamRefData.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Atom.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Search/SymbolPredicate.h"
#include "Wallix/HostObj.h"
#include "Wallix/HostObjAttr.h"

// Carries the data behind family references between a project and a family's content document. On
// the project side, copy4UpdateRef condenses a reference into a core object holding host type
// attributes or a level height; the core's updateRef then writes these into the element behind the
// dummy reference at the same index. The element references also decide whether a type fits an
// instance, by comparing cooked ids, and name the atoms and elements they depend on. FamilyRef
// supplies defaults, many of which warn because a derived class was expected to override them.
A_CLASS_DEF(FamilyRef, AObject, A_ABSTRACT)
A_FIELDS(FamilyRef, 0)

A_CLASS_DEF(FamilyElemRef, FamilyRef, A_CREATE)
A_FIELDS(FamilyElemRef, 1, A_F(m_elemId))

A_CLASS_DEF(FamilyLevelRef, FamilyElemRef, A_CREATE)
A_FIELDS(FamilyLevelRef, 1, A_F(m_offset), A_F(m_attachedId))

A_CLASS_DEF(FamilyElemRefCore, FamilyRef, A_CREATE)
A_FIELDS(FamilyElemRefCore, 1, A_F(m_oHostObjAttrCore))

A_CLASS_DEF(FamilyLevelRefCore, FamilyRef, A_CREATE)
A_FIELDS(FamilyLevelRefCore, 1, A_F(m_levelHeight), A_F(m_bIsValid))

namespace {

// Uses the runtime class, so that a warning raised in the base class names the derived class that
// lacks the override.
const char* className(const FamilyRef& ref) { return ref.getRuntimeClass()->getName(); }

}  // namespace

// ---- FamilyRef -------------------------------------------------------------------------------------------------

FamilyRef::~FamilyRef() = default;

void FamilyRef::dump(ADumpContext& out) const { out.printf("FamilyRef::dump not overriden\n"); }

void FamilyRef::updateRef(Family*, int) const {
    A_WARN(AString::format("Unexpected call to %s::updateRef().", className(*this)));
}

// By default the snapshot is a full copy of the reference. The element and level references
// replace it with core objects, which can be applied in another document.
Owner<FamilyRef> FamilyRef::copy4UpdateRef(const ControlledDocAccess&) const { return copyObject(this); }

FamilyRef* FamilyRef::getCookedRef(const Family*, ElementId) const {
    A_WARN(AString::format("Unexpected call to %s::getCookedRef().", className(*this)));
    return nullptr;
}

// Fixed frame around the virtual cookupSubInstRefsImpl: it checks the input before and the results
// after. The reference it is called on must be the first entry of data.m_refs.
void FamilyRef::cookupSubInstRefs(const SubInstFamRefData& data, OwnerArr<FamilyRef>* out) const {
    if (!data.m_refs || data.m_refs->empty() || (*data.m_refs)[0] != this) {
        A_WARN("Bad input data");
        return;
    }
    if (!A_ASSERT(out))
        return;
    cookupSubInstRefsImpl(data, out);
    // Runs backwards because removeAt shifts the later entries down. Removing index 1 of 3 moves
    // entry 2 to index 1, and that one has already been checked. Entries that were in out before
    // the call are checked too.
    for (int i = out->size() - 1; i >= 0; --i) {
        if ((*out)[i] && (*out)[i]->supportsFamSubInstOps())
            continue;
        A_WARN("Inappropriate sub-instance ref. Removing ref");
        out->removeAt(i);
    }
}

FamilyRef* FamilyRef::copy() const {
    A_WARN("copy() not implemented");
    return nullptr;
}

FamilyRef* FamilyRef::createFamSubInstRef(const CreateFamSubInstRefData&) const {
    A_WARN("createFamSubInstRef() not implemented");
    return nullptr;
}

bool FamilyRef::willCreateFamSubInstRefIdenticalTo(const FamilyRef&, const CompareFamSubInstRefData&) const {
    A_WARN("willCreateFamSubInstRefIdenticalTo() not implemented");
    return false;
}

// Derives the answer from addDeletionParents, so a subclass usually needs to override only that.
// The reference counts as lost as soon as one of its parents is deleted.
bool FamilyRef::updateForDeletion(UpdateForDeletionArgs* args, ElementId,
                                  const kvo::Closure1<ElementId, bool>& isDeleted, const ControlledDocAccess& doc) {
    kvo::Set<ElementId> parents, secondary;
    // Secondary parents are collected only because the call reports them separately; their
    // deletion doesn't make the reference lost.
    addDeletionParents(args ? args->getDeletionParentsArgs() : nullptr, doc, &parents, nullptr, &secondary);
    for (ElementId id : parents)
        if (id != ElementId() && isDeleted(id))
            return true;
    return false;
}

Err FamilyRef::getBendingData(GLine*, const GCurve**, Trf*) const { return Err_NotApplicable; }
Err FamilyRef::getStretchLine(GLine*) const { return Err_NotApplicable; }
Err FamilyRef::getDefaultStretchLine(const Family*, GLine*) const { return Err_NotApplicable; }

TrueFalseMaybe FamilyRef::isParameterModifiable(const Element*, ElementId) const { return TrueFalseMaybe(-1); }

// An unknown parameter gives a value object that carries Err_NotFound, not a null owner.
Owner<ParameterValue> FamilyRef::getParameterValue(const Element*, ElementId) const {
    return Owner<ParameterValue>(new SpecialParameterValue(Err_NotFound));
}

Err FamilyRef::setParameterValue(Element*, ElementId, const ParameterValue*) { return Err_NotFound; }

Owner<SymbolPredicate> FamilyRef::getSymbolPredicate(const FamilyInstance*) const { return {}; }

// ---- FamilyElemRef ---------------------------------------------------------------------------------------------

void FamilyElemRef::dump(ADumpContext& out) const { out.printf("%d\n", getRefId().getInt()); }

ElementId FamilyElemRef::getCookedRefId(const ControlledConstDocAccess& doc) const {
    // A wall 501 of type 42 gives 42, while a level 7 gives 7. References of in-place families
    // skip the lookup and keep their own id, as does a reference whose element is no host object.
    const HostObj* host = isIPFRef() ? nullptr : asKindOf<HostObj>(doc->getElement(m_elemId));
    return host ? host->getTypeId() : m_elemId;
}

Owner<FamilyRef> FamilyElemRef::copy4UpdateRef(const ControlledDocAccess& doc) const {
    const HostObjAttr* hostType = asKindOf<HostObjAttr>(doc->getElement(getCookedRefId(doc)));
    if (!hostType) {
        A_WARN("FamilyElemRef failed to updateRef X!");
        return {};
    }
    // The snapshot takes the attributes of the host type and not its id, since an id of the
    // project means nothing in the family's document.
    return Owner<FamilyRef>(new FamilyElemRefCore(hostType->getHostObjAttrCore(false)));
}

FamilyRef* FamilyElemRef::getCookedRef(const Family* family, ElementId) const {
    // The result is a plain FamilyElemRef, whatever the class of this reference.
    return new FamilyElemRef(getCookedRefId(family->getDocument()));
}

// Names what a type built on this reference must be regenerated for. The cooked id is used, so the
// dependency is on the host type and not on one particular wall.
void FamilyElemRef::addFamSymParentAtoms(const Family* family, Arr<Atom>* atoms) const {
    const ElementId id = getCookedRefId(family->getDocument());
    const Element* element = family->getDocument()->getElement(id);
    if (const HostObjAttr* hostType = asKindOf<HostObjAttr>(element)) {
        // A host type without a compound structure adds no atoms; it doesn't fall through to the
        // Finish atom of other element types.
        if (!hostType->needsCompoundStructure())
            return;
        atoms->append(HostObjAttr::getTotalLayersWidthAtom(id));
        atoms->append(Atom(AtomType::CompoundStructure, id, -1));
    } else if (asKindOf<ElementType>(element)) {
        atoms->append(Atom(AtomType::Finish, id, -1));
    }
}

bool FamilyElemRef::isAppropriate(const FamilyRef* other, const Family* family, bool) const {
    const FamilyElemRef* otherRef = asKindOf<FamilyElemRef>(other);
    const ControlledConstDocAccess doc(family->getDocument());
    // Walls 501 and 502 of the same type 42 both cook to 42, so one family type can serve
    // instances in either of them.
    return otherRef && getCookedRefId(doc) == otherRef->getCookedRefId(doc);
}

bool FamilyElemRef::isLessForSorting(const FamilyRef* other, const Family* family) const {
    const FamilyElemRef* otherRef = asKindOf<FamilyElemRef>(other);
    const ControlledConstDocAccess doc(family->getDocument());
    // Uses the same key as isAppropriate: references with equal cooked ids are neither less nor
    // greater. A reference of another class is never greater.
    return otherRef && getCookedRefId(doc) < otherRef->getCookedRefId(doc);
}

void FamilyElemRef::addDeletionParents(DeletionParentsArgs*, const ControlledDocAccess&, kvo::Set<ElementId>* parents,
                                       DependencySets*, kvo::Set<ElementId>*) const {
    // Negative ids, such as the -1 of an empty reference, name no element to wait for. The
    // uncooked id is inserted, so deleting the host itself loses the reference. FamilyLevelRef
    // inherits this and therefore doesn't report its attached element.
    if (getRefId().getInt() >= 0)
        parents->insert(getRefId());
}

// ---- FamilyLevelRef --------------------------------------------------------------------------------------------

void FamilyLevelRef::dump(ADumpContext& out) const {
    out.printf("%d, attached %d, offset %g\n", m_elemId.getInt(), m_attachedId.getInt(), m_offset);
}

Owner<FamilyRef> FamilyLevelRef::copy4UpdateRef(const ControlledDocAccess& doc) const {
    const Element* element = doc->getElement(m_elemId);
    // Level and offset are merged into one height: an elevation of 10 with an offset of -2.5 is
    // stored as 7.5. The family side needs to know neither of them.
    if (const Level* level = asKindOf<Level>(element))
        return Owner<FamilyRef>(new FamilyLevelRefCore(level->getElevation() + m_offset));
    // An unset id is a normal case and stays silent. Both cases give a core without a height,
    // which updateRef recognizes by m_bIsValid.
    if (m_elemId != ElementId())
        A_WARN(AString::format("FamilyLevelRef refers to non-Level: ElemId = %d, %s", m_elemId.getInt(),
                               element ? element->getRuntimeClass()->getName() : "(NULL)"));
    return Owner<FamilyRef>(new FamilyLevelRefCore());
}

FamilyRef* FamilyLevelRef::getCookedRef(const Family*, ElementId) const {
    // Unlike a host, a level has no type to stand for it, so id, offset and attached element are
    // all kept.
    return new FamilyLevelRef(m_elemId, m_offset, m_attachedId);
}

void FamilyLevelRef::addFamSymParentAtoms(const Family* family, Arr<Atom>* atoms) const {
    if (m_elemId.getInt() < 0)
        return;
    // The type depends on the datum plane of the level, since its elevation goes into the snapshot
    // height.
    if (asKindOf<Level>(family->getDocument()->getElement(m_elemId)))
        atoms->append(Atom(AtomType::DatumPlane, m_elemId, -1));
    else
        A_WARN("FamilyLevelRef ref is not a Level elem");
}

bool FamilyLevelRef::isAppropriate(const FamilyRef* other, const Family*, bool) const {
    const FamilyLevelRef* otherRef = asKindOf<FamilyLevelRef>(other);
    // Offsets are compared with a tolerance, so rounding doesn't call for a new type. The attached
    // element is not compared. The inherited isLessForSorting looks only at the level, so
    // references that differ just in offset sort as equal.
    return otherRef && m_elemId == otherRef->m_elemId && almostEqual(m_offset, otherRef->m_offset);
}

// ---- Snapshots -------------------------------------------------------------------------------------------------

FamilyElemRefCore::FamilyElemRefCore() = default;
FamilyElemRefCore::FamilyElemRefCore(Owner<HostObjAttrCore> attributes) : m_oHostObjAttrCore(std::move(attributes)) {}
FamilyElemRefCore::~FamilyElemRefCore() = default;

// Runs on the family side: index selects the dummy reference, and the stored attributes are copied
// onto the host type behind it. The snapshot keeps ownership of them.
void FamilyElemRefCore::updateRef(Family* family, int index) const {
    const FamilyElemRef* dummy = asKindOf<FamilyElemRef>(family->getDummyRef(index));
    if (!dummy) {
        A_WARN("Expected a FamilyElemRef.");
        return;
    }
    ADocument* doc = family->getDocument();
    HostObjAttr* hostType = asKindOf<HostObjAttr>(doc->getElement(dummy->getCookedRefId(doc)));
    if (!hostType || hostType->copyHostObjAttr(m_oHostObjAttrCore.get()) != Err_Success)
        A_WARN("FamilyElemRef failed to updateRef!");
}

// Core objects exist only to transport data to updateRef. They are not meant to be matched or
// sorted, so both comparisons warn and return false.
bool FamilyElemRefCore::isAppropriate(const FamilyRef*, const Family*, bool) const {
    A_WARN("Unexpected call to FamilyElemRefCore::isAppropriate");
    return false;
}

bool FamilyElemRefCore::isLessForSorting(const FamilyRef*, const Family*) const {
    A_WARN("Unexpected call to FamilyElemRefCore::isLessForSorting");
    return false;
}

void FamilyLevelRefCore::updateRef(Family* family, int index) const {
    // The cast also accepts a FamilyLevelRef, which derives from FamilyElemRef. Only the element
    // id is needed here.
    const FamilyElemRef* dummy = asKindOf<FamilyElemRef>(family->getDummyRef(index));
    if (!dummy) {
        A_WARN("Expected a FamilyElemRef here.");
        return;
    }
    Level* level = asKindOf<Level>(family->getDocument()->getElement(dummy->getElemRefId()));
    // The height already includes the offset and is set as the absolute elevation. An invalid
    // snapshot leaves the level where it is, without a warning.
    if (level && m_bIsValid)
        level->setElevation_(m_levelHeight);
    else if (dummy->getElemRefId() != ElementId() && m_bIsValid)
        A_WARN(AString::format("FamilyLevelRef refers to non-Level: Family = %d", family->getId().getInt()));
}

bool FamilyLevelRefCore::isAppropriate(const FamilyRef*, const Family*, bool) const {
    A_WARN("Unexpected call to FamilyLevelRefCore::isAppropriate");
    return false;
}

bool FamilyLevelRefCore::isLessForSorting(const FamilyRef*, const Family*) const {
    A_WARN("Unexpected call to FamilyLevelRefCore::isLessForSorting");
    return false;
}
