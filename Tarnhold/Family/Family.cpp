// The family element itself: its stored data and simple queries. Most answers depend on the host type, which is the
// first type id of the dummy references.
#define A_SOURCE "Elem\\Family"
#include "Family/Family.h"

#include "Annora/FilledRegion.h"
#include "Family/FamDimConstrMgr.h"
#include "Family/FamilyReferenceIdxMgr.h"
#include "Gathra/DLLAccess_Gathra.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/Sketch.h"
#include "Kernova/Sketches/SketchTooBigWarning.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DD.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Placement/FreeInstCreator.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyUsers.h"

// Upgrades data stored by older versions.
struct FamilyUpgrades {
    // A family only belongs to another one if it is among its contents.
    static void forgetOwner(Family& family, const ClassUpgradeContext&) { family.setFamilyId(ElementId()); }
    // Goes through the setter, so a door family whose elevation is already free is left untouched,
    // and one that changes also has its users marked as changed. Curtain panels keep their flag
    // even in the door category.
    static void freeDoors(Family& family, const ClassUpgradeContext&) {
        if (family.getFamilyCategoryId() == OST_Doors && !family.isCurtainPanel())
            family.setElevationFixed(false);
    }
    // Only in-place and ad hoc families can have references to the outside.
    static void forgetOutside(Family& family, const ClassUpgradeContext&) {
        if (!family.isInPlace() && !family.isAdHoc())
            family.m_outOfFamilyRefs.clear();
    }
};

// The members that the header lists as not stored are absent here, so a family that has been read
// starts with their default values. A new stored member must be added to this list.
A_CLASS_DEF(Family, FamilyBase, A_CREATE)
A_FIELDS(Family, 19, A_F_OPT(m_oFamDimConstrMgr, 1, 0, 0), A_F(m_refs), A_F(m_refTypeIds), A_F(m_oDefaultStretchLine),
         A_F(m_outOfFamilyRefs), A_F(m_outOfFamilyHostIds), A_F(m_outOfFamilyHostGrefs), A_F(m_oFamilyReferenceIdxMgr),
         A_F(m_fixedElevation), A_F(m_defaultColumnHeight), A_F(m_defaultHostThickness), A_F(m_defaultHeightAboveLevel),
         A_F(m_inplaceFamElevation), A_F(m_surrogateId), A_F(m_elevationFixed), A_F(m_isUserCreated),
         A_F(m_setCreated2011FaceBasedFamily), A_F(m_bHasAnyDummyRefs),

         A_UPGRADER(12, FamilyUpgrades::forgetOwner), A_UPGRADER(13, FamilyUpgrades::freeDoors),
         A_UPGRADER(17, FamilyUpgrades::forgetOutside))

namespace {
const DDInit kWithdrawnUpgrades([](DD& dd) {
    dd.addObsoleteUpgrade("c704155f-24f9-4dac-ac0f-97c0f85b98d8");
    dd.addObsoleteUpgrade("01E804FC-60B1-4A49-8F44-99E94747FFD6");
});
}  // namespace

namespace {

template <class T>
bool isKind(const Element* element) {
    return asKindOf<T>(element) != nullptr;
}

}  // namespace

// ---- Construction ----------------------------------------------------------------------------------------------

void Family::fieldsReplaced_() {
    // Checked before the base class continues, so that later code can rely on an object at each
    // index of the dummy references. An empty array passes.
    for (const FamilyRef* ref : m_refs)
        if (!ref)
            throw CorruptDataException("Family.m_refs", "A reference is missing.");
    FamilyBase::fieldsReplaced_();
}

// Both constructors call init(), so the dimension manager exists before any stored data replaces
// it.
Family::Family() { init(); }
Family::Family(ADocument* doc) : FamilyBase(doc) { init(); }

void Family::init() { m_oFamDimConstrMgr.reset(FamDimConstrMgr::newFamDimConstrMgr(this)); }

// Defined here because the header only forward-declares the classes held by its Owner members, and
// destroying them needs the complete types.
Family::~Family() = default;

// ---- Elevations and flags --------------------------------------------------------------------------------------

void Family::setElevationFixed(bool fixed) {
    // Without this early return, setting the same value again would touch the element and mark its
    // users for nothing.
    if (fixed == m_elevationFixed)
        return;
    // Called while the element still has its old state, so it has to stay ahead of the assignment.
    // The setters below keep the same order.
    preTouch();
    m_elevationFixed = fixed;
    // Comes last so that the users are marked once the new value is in place. The other setters
    // here don't affect users in this way.
    markUsersChanged(*this);
}

void Family::setIsUserCreated(bool userCreated) {
    if (userCreated == m_isUserCreated)
        return;
    preTouch();
    m_isUserCreated = userCreated;
}

// The stored value counts only while the family is in-place; for any other family the result is 0,
// whatever the field contains.
double Family::getInplaceFamElevation() const { return isInPlace() ? m_inplaceFamElevation : 0.0; }

void Family::setInplaceFamElevation(double elevation) {
    // The comparison is with the stored value, not with the last one requested, so small steps
    // can't drift unnoticed. With a tolerance t, a request 0.6t away is ignored, but a following
    // one 1.2t away from the stored value is written.
    if (!isInPlace() || std::abs(elevation - m_inplaceFamElevation) <= kVecTolerance)
        return;
    preTouch();
    m_inplaceFamElevation = elevation;
}

void Family::setSurrogateId(ElementId id) {
    if (id == m_surrogateId)
        return;
    preTouch();
    m_surrogateId = id;
}

// ---- Host type -------------------------------------------------------------------------------------------------

FamHost::FamilyHosts Family::getHostType(int index) const { return FamHost::FamilyHosts(getDummyRefTypeId(index)); }

bool Family::hasGenericHost() const { return !m_refTypeIds.empty() && m_refTypeIds[0] == FamHost::WorkPlane; }

// Both arrays are checked because they can differ: copyDataFromOwnerFam() fills the type ids
// without the references, and getDummyRefId() needs an index in range.
ElementId Family::getGenericHostId() const {
    return hasGenericHost() && !m_refs.empty() ? getDummyRefId(0) : ElementId();
}

// The order of the cases matters. An in-place family is stand-alone even if its host type is a
// wall, and a curtain panel isn't, even if it has no host type. For the rest, only a wall as first
// type id makes the result false.
bool Family::isStandAlone() const {
    if (isInPlace() || isAdHoc())
        return true;
    if (isCurtainPanel() || getFamilyCategoryId() == OST_CurtainWallMullions)
        return false;
    return m_refTypeIds.empty() || m_refTypeIds[0] != FamHost::Wall;
}

bool Family::mayHaveFreeHost() const {
    if (isInPlace() || isAdHoc() || is2d() || !isStandAlone())
        return false;
    if (getFamilyCategoryId() == OST_StairsRailingBaluster)
        return false;
    // A false flag is relied on only if the family document is available or there are no local
    // references to contradict it. Otherwise the host type decides: with references present, a
    // work-plane host still gives true and a level host gives false.
    if (!m_bHasAnyDummyRefs && (getFamilyDocument() || m_refs.empty()))
        return true;
    return hasGenericHost();
}

bool Family::isCuttableInInst() const {
    const FamHost::FamilyHosts host = getHostType(0);
    return isCuttable() && (host == FamHost::None || host == FamHost::WorkPlane);
}

bool Family::isAdaptiveComponent(bool* out) const {
    return isOwnerFamilyBase(this) ? isOwnerFamilyAdaptiveComponent(this, out, nullptr)
                                   : isLoadedFamilyAdaptiveComponent(this, out, nullptr);
}

// ---- Sketches too large for automatic dimensions ---------------------------------------------------------------

bool Family::hasLargeSketches() const {
    for (const auto& [id, index] : getContents()) {
        const Sketch* sketch = asKindOf<Sketch>(getDocument()->getElement(id));
        if (sketch && !sketch->isUnplaced_() && sketch->isTooLargeForAutodim(nullptr))
            return true;
    }
    return false;
}

void Family::checkForLargeSketchesAndWarn() {
    ADocument* doc = getDocument();
    // The cheap conditions come first, because hasLargeSketches() may go through the whole
    // content.
    if (!getIsParametric_() || !isOwnerFamilyBase(this) || doc->isLoading() || !hasLargeSketches())
        return;
    SketchTooBigWarning(getId()).updateWarning(doc, true);
}

// ---- Elements allowed in the family ----------------------------------------------------------------------------

namespace {

bool isArrayOrGroupElement(const Element* element) {
    return DLLAccess_Replico::getInstance().isArray(element) || DLLAccess_Gathra::getInstance().isGroupElement(element);
}

// Checks by name, because some of these classes belong to other modules.
bool isOneOf(const Element* element, std::initializer_list<const char*> classNames) {
    // A name for which no class is found is skipped, so it counts as no match. Derived classes
    // match too.
    for (const char* name : classNames)
        if (const ARuntimeClass* kind = ARuntimeClass::findClassByPersistentName(name); kind && element->isKindOf(kind))
            return true;
    return false;
}

bool mayDrawIn3dFamily(const Family& family, const Element* element) {
    if (family.isModel()) {
        const FilledRegion* region = asKindOf<FilledRegion>(element);
        // A filled region is accepted only if it is masking, and the list of names isn't consulted
        // for it.
        return region ? region->isMasking()
                      : isOneOf(element, {"ConnectorElem", "GenSweep", "Opening", "RefPlane", "DividedSurface"});
    }
    A_WARN("unknown family type");
    return false;
}

bool mayDrawIn2dFamily(const Family& family, const Element* element) {
    return isKind<RefPlane>(element) ? family.isModel() : isKind<FilledRegion>(element);
}

}  // namespace

// The first check that applies decides, so the order is part of the rule. For instance, a text
// note is refused here for an in-place family, although a later check would accept it.
bool Family::canCreateInstanceInFamily(const Element* element) const {
    if ((isInPlace() || isAdHoc()) && isOneOf(element, {"TextNote", "ControlIconElem", "Opening"}))
        return false;
    // If the element has a type, the type alone decides and none of the checks below are reached.
    if (const ElementType* type = asKindOf<ElementType>(getDocument()->getElement(element->getTypeId())))
        return type->canCreateInstanceOfSymbolInFamily(this);
    if (const CurveElem* curve = asKindOf<CurveElem>(element)) {
        // Compares the exact class, unlike the kind checks elsewhere, so curves of derived classes
        // are refused.
        if (curve->getRuntimeClass() != CurveElem::s_GetARunTimeClass())
            return false;
        const UserElemCurveData* data = curve->getUserData();
        return !data || data->isAllowedInFamily();
    }
    // An array or group is accepted only if it already belongs to this family.
    if (isArrayOrGroupElement(element))
        return element->getFamilyId() == getId();
    if (isOneOf(element, {"Dimension", "ControlIconElem", "TextNote"}))
        return true;
    return is2d() ? mayDrawIn2dFamily(*this, element) : mayDrawIn3dFamily(*this, element);
}

// ---- Graphics, copying, dump -----------------------------------------------------------------------------------

GRep* Family::generateGRep(const DBView* view, bool* visible) { return generateGRepUseModelGRep(view, visible); }

void Family::copyDataFromOwnerFam(const FamilyBase* other) {
    FamilyBase::copyDataFromOwnerFam(other);
    const Family* otherFamily = asKindOf<Family>(other);
    if (!A_ASSERT(otherFamily))
        return;
    // Only the type ids are taken over, not the references, so getNumDummyRefTypeIds() can be
    // positive while m_refs is empty.
    if (otherFamily != this)
        m_refTypeIds = otherFamily->m_refTypeIds;
    m_isUserCreated = otherFamily->m_isUserCreated;
    m_setCreated2011FaceBasedFamily = otherFamily->m_setCreated2011FaceBasedFamily;
}

void Family::dumpElem(ADumpContext& out, bool full) const {
    FamilyBase::dumpElem(out, full);
    out.printf("   Has %d FamilyRefs\n", m_refs.size());
    {
        const auto indent = out.addIndent(6);
        for (int i = 0; i < m_refs.size(); ++i) {
            const FamilyRef* ref = m_refs[i];
            // The index still advances over a null entry, so the printed number is the one that
            // getDummyRef() takes.
            if (!ref)
                continue;
            out.printf("%d) [id=%d] %s: ", i, ref->getRefId().getInt(), ref->getRuntimeClass()->getName());
            ref->dump(out);
        }
    }
    if (DebugModes::FamDimConstrDebug)
        dumpFamDimDriver(out);
    if (!DebugModes::FamReferenceIdxMgrDebug)
        return;
    out.printf("FamilyReferenceIdxMgr:");
    if (!m_oFamilyReferenceIdxMgr) {
        out.printf(" null\n");
        return;
    }
    out.printf("\n");
    const auto indent = out.addIndent(2);
    m_oFamilyReferenceIdxMgr->dump(out);
}

void Family::transformContents(const Trf& trf, const kvo::Set<ElementId>& alsoMoved) {
    ADocument* doc = getDocument();
    kvo::Set<ElementId> ids;
    for (const auto& [id, index] : getContents()) {
        const Element* element = doc->getElement(id);
        // Content of a nested family has another family id and is left out here.
        if (!element || element->getFamilyId() != getId() || element->isUnplaced_())
            continue;
        if (!isOneOf(element, {"FamilyGeomCombination", "Family", "ElementType"}))
            ids.insert(id);  // combinations and nested types follow their members
    }
    // Two sets are needed: `ids` are the elements to transform, and `all` tells the call what
    // moves altogether. With content A and B and `alsoMoved` C, `ids` is {A, B} and `all` is {A,
    // B, C}.
    kvo::Set<ElementId> all = ids;
    all.insert(alsoMoved.begin(), alsoMoved.end());
    transformTwins(doc, ids, trf, nullptr, &all);  // including twins of components in a group or array
    markMovedSketchesForAutodim(doc, Arr<ElementId>(ids.begin(), ids.end()));
}

// ---- Owner family and regeneration leniency --------------------------------------------------------------------

Family* getOwnerFamily(ADocument* doc) { return asKindOf<Family>(doc->getOwnerFamilyBase()); }
const Family* getOwnerFamily(const ADocument* doc) { return asKindOf<Family>(doc->getOwnerFamilyBase()); }
Family* getOwnerFamily(const ControlledDocAccess& doc) { return getOwnerFamily(doc.getDocument()); }
const Family* getOwnerFamily(const ControlledConstDocAccess& doc) { return getOwnerFamily(doc.getDocument()); }

// The family must not be null. The previous value is read in the initializer list, before the body
// overwrites it, so nested setters restore correctly: Default, then X, then Y unwinds to X and
// then to Default.
FamRegenLeniencySetter::FamRegenLeniencySetter(Family* family, FamRegenLeniency::Enum leniency)
    : m_doc(family->getDocument()), m_familyId(family->getId()), m_previous(family->m_regenLeniency) {
    family->m_regenLeniency = leniency;
}

FamRegenLeniencySetter::~FamRegenLeniencySetter() {
    // Looks the family up by id instead of keeping a pointer, because it may have been deleted
    // within the scope; then there is nothing to restore. The document itself must outlive the
    // setter. Leniency isn't stored, so the element isn't touched.
    if (Family* family = asKindOf<Family>(m_doc->getElement(m_familyId)))
        family->m_regenLeniency = m_previous;
}
