// The instance's kind of structural member, its usage and its material.
#define A_SOURCE "Elem\\FamInst"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/FamilyCurveRef.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/Family.h"
#include "FramingEnds/StructSetbackFamRef.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CDJoinInfo.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Positioning/GeomPosUtil.h"
#include "Structure/FramingUsage.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

#include <algorithm>

using Type = StructuralType;
using Usage = StructuralInstanceUsage;

// ---- Type ------------------------------------------------------------------------------------------------------

StructuralType::Enum FamilyInstance::getStructTypeFromSymbol_(const FamilySymbol* type,
                                                              const FamilyInstance* instance) {
    // The instance's category takes precedence over that of the type. With neither given, the
    // category is invalid and the result is NonStructural.
    const ElementId category = instance ? instance->getCategoryId() : type ? type->getCategoryId() : ElementId();
    if (category == OST_StructuralColumns)
        return Type::Column;
    const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
    // Beams and braces share a category, so only the instance's stored kind can tell them apart; a
    // type on its own counts as Beam. Framing from a family without a driving curve falls through
    // to NonStructural.
    if (category == OST_StructuralFraming && family && family->isCrvDriven())
        return instance ? instance->m_structType : Type::Beam;
    return category == OST_StructuralFoundation ? Type::Footing : Type::NonStructural;
}

// The checked entry for callers with a type and instance of their own. getStructTypeFromSymbol_
// accepts a null type and doesn't compare the categories.
StructuralType::Enum FamilyInstance::getStructTypeFromSymbol(const FamilySymbol* type, const FamilyInstance* instance) {
    if (!type) {
        A_WARN("bad input");
        return Type::NonStructural;
    }
    if (instance && instance->getCategoryId() != type->getCategoryId()) {
        A_WARN("category mismatch");
        return Type::NonStructural;
    }
    return getStructTypeFromSymbol_(type, instance);
}

StructuralType::Enum FamilyInstance::getStructType() const {
    return getStructTypeFromSymbol_(getMasterFamilySymbol(), this);
}

void FamilyInstance::setStructType(StructuralType::Enum structType, bool slantedColumn) {
    // A valid id means that the instance is already live. The kind decides which driver and
    // references are created below, so it has to be set before that.
    if (getId().isValid()) {
        A_WARN("Refusing to set struct type to live FamInst");
        return;
    }
    // Stored ahead of the checks below, so the kind remains set even when one of them ends the
    // call without creating a driver.
    m_structType = structType;
    if (structType == Type::NonStructural)
        return;
    const FamilySymbol* type = getComputedSymbol();
    const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
    if (!family) {
        A_WARN("Failed to get the family!");
        return;
    }
    const bool isColumn = structType == Type::Column;
    // Upright columns and families without a driving curve need no curve driver. A slanted column
    // gets one whatever its family says.
    if (!family->isCrvDriven() && !(slantedColumn && isColumn))
        return;
    if (m_pCurveDriver) {
        A_WARN("Curve driver is already set");
        return;
    }
    // The cast gives both branches a common pointer type. The driver must be in place before
    // setCurve is called through m_pCurveDriver.
    acquireCurveDriver(
        isColumn ? static_cast<CurveDriver*>(new StructColumnCurveDriver(SlantedOrVericalColumnType::CT_EndPointDriven))
                 : new FamInstCurveDriver);
    // A placeholder that only has the right direction, until the real curve is set.
    m_pCurveDriver->setCurve(this, Owner<GCurve>(new GLine(-kVecTolerance * m_RefDir, kVecTolerance * m_RefDir)), false,
                             true);
    // The references start out with invalid ids, to be filled in later: a column gets a single
    // curve reference, framing a setback reference for each of ends 0 and 1.
    if (isColumn) {
        addRef(new FamilyCurveRef(ElementId()));
        if (DLLAccess_Trussel::getInstance().addColumnEndCell(this))
            A_WARN("Slanted column end geometry cell not added on slanted column creation");
    } else {
        addRef(new StructSetbackFamRef(ElementId(), 0));
        addRef(new StructSetbackFamRef(ElementId(), 1));
        GeomPosUtil::getOrAddGeomPositioningCell(this);
    }
}

// ---- Usage -----------------------------------------------------------------------------------------------------

StructuralInstanceUsage::Enum FamilyInstance::getStructUsage() const {
    // Columns and the remaining kinds have a fixed usage, whatever is stored. Beams and braces
    // return the stored one, and only Undefined leads to a computation, which needs a document and
    // a real instance; a dummy returns Undefined itself.
    switch (getStructType()) {
        case Type::Beam:
        case Type::Brace:  // if the user hasn't set one
            return m_structUsage == Usage::Undefined && !isDummy() && getDocument()
                       ? determineUsage(getDocument(), this)
                       : m_structUsage;
        case Type::Column:
            return Usage::Column;
        default:
            return Usage::Other;
    }
}

void FamilyInstance::setStructUsage(StructuralInstanceUsage::Enum usage) {
    // Only a dummy can go back to Undefined or Unset. On other instances such a request is
    // ignored, as is one that changes nothing.
    if (usage == m_structUsage || (!isDummy() && (usage == Usage::Undefined || usage == Usage::Unset)))
        return;
    // Called while the old usage is still in place; the parameter is marked as touched after the
    // change.
    preTouch();
    m_structUsage = usage;
    markAtomTouched(AtomType::Param, INSTANCE_STRUCT_USAGE_PARAM);
}

namespace {

// What supports the two ends: the references, and whatever the ends are joined to.
Arr<ElementId> getSupports(const FamilyInstance& instance) {
    Arr<ElementId> ids;
    instance.getRefIds(&ids);
    // Empty references have to go, since rankAboveSupports counts the entries and an invalid id
    // would pass for a support.
    ids.erase(std::remove_if(ids.begin(), ids.end(), [](ElementId id) { return !id.isValid(); }), ids.end());
    const FamInstCurveDriver* driver = instance.getFamInstCurveDriver();
    for (int end = 0; driver && end < 2; ++end) {
        Arr<EndInfo> joined;
        driver->getElemsAtControlJoin(end, &joined);
        // A joined element that is already listed is not added again. With references to A and B
        // and joins to A and C, the result is A, B, C, which is one too many for
        // rankAboveSupports.
        for (const EndInfo& other : joined)
            if (other.getElementId() != instance.getId() && !ids.contains(other.getElementId()))
                ids.append(other.getElementId());
    }
    return ids;
}

// False for elements that can't support anything.
bool getUsage(const Element* support, Usage::Enum* usage) {
    // For a framing member this can lead back into determineUsage, so the search climbs down from
    // support to support. When the result is false, usage is not written.
    if (const FamilyInstance* instance = asKindOf<FamilyInstance>(support))
        *usage = instance->getStructUsage();
    else if (const VWall* wall = asKindOf<VWall>(support))
        *usage = wall->isStructural_() ? Usage::Column : Usage::Other;
    else
        return false;
    return true;
}

// Relies on the order of the enumerators: Column is the highest rank and Rank5 the lowest, and a
// larger value means a lower rank.
bool isRank(Usage::Enum usage) { return usage >= Usage::Column && usage <= Usage::Rank5; }

// A member on two supports of equal rank ranks one below them, otherwise the same as the lower-ranking one.
Usage::Enum combine(Usage::Enum a, Usage::Enum b) {
    // Dominant is kept if the other support is Dominant too or has a rank; with anything else the
    // result is Other.
    if (a == Usage::Dominant || b == Usage::Dominant) {
        const Usage::Enum other = a == Usage::Dominant ? b : a;
        return isRank(other) || other == Usage::Dominant ? Usage::Dominant : Usage::Other;
    }
    if (!isRank(a) || !isRank(b))
        return Usage::Other;
    // Two Columns give the value after Column, while Column and Rank5 give Rank5. Two Rank5
    // supports stay at Rank5, because the minimum stops the step beyond the end.
    return a == b ? std::min(static_cast<Usage::Enum>(a + 1), Usage::Rank5) : std::max(a, b);
}

}  // namespace

namespace {

// The members visited while determining one usage. Members may support each other in a ring, so a member that is
// reached again while its own supports are being visited gets the lowest rank. So does one at the end of a very long
// chain.
class VisitedMembers {
public:
    // The outermost object on a thread lends its map to all those created while it lives, so
    // nested calls of determineUsage share their results.
    VisitedMembers() : m_isFirst(!s_usages) {
        if (m_isFirst)
            s_usages = &m_usages;
    }
    // Only the object that lent its map takes it back; a nested one must leave it for the calls
    // still running.
    ~VisitedMembers() {
        if (m_isFirst)
            s_usages = nullptr;
    }
    // A copy would inherit m_isFirst and, when destroyed, withdraw the map while the original
    // still needs it.
    VisitedMembers(const VisitedMembers&) = delete;

    bool isKnown(ElementId id, Usage::Enum* usage) const {
        constexpr size_t kMost = 50;
        // Inserting claims the member with the lowest rank before its supports are visited; a ring
        // that leads back finds this entry. A finished member returns its noted usage. The 51st
        // member is new but exceeds the limit, so its search ends with Rank5.
        const auto [known, isNew] = s_usages->insert({id, Usage::Rank5});
        *usage = known->second;
        return !isNew || s_usages->size() > kMost;
    }
    void note(ElementId id, Usage::Enum usage) { (*s_usages)[id] = usage; }

private:
    using Usages = kvo::Map<ElementId, Usage::Enum>;
    // Null while no usage is being determined on this thread. Threads don't share it, so it needs
    // no lock.
    static thread_local Usages* s_usages;
    Usages m_usages;
    bool m_isFirst;
};
thread_local VisitedMembers::Usages* VisitedMembers::s_usages = nullptr;

Usage::Enum rankAboveSupports(const ADocument& doc, const FamilyInstance& member) {
    const Arr<ElementId> supports = getSupports(member);
    Usage::Enum first, second;
    // Exactly two supports are needed, wherever they are; one, or three, give Other. The
    // short-circuit also ensures that first and second are read only after both were written.
    return supports.size() == 2 && getUsage(doc.getElement(supports[0]), &first) &&
                   getUsage(doc.getElement(supports[1]), &second)
               ? combine(first, second)
               : Usage::Other;
}

}  // namespace

StructuralInstanceUsage::Enum determineUsage(const ControlledConstDocAccess& doc, const FamilyInstance* instance) {
    switch (instance->getStructType()) {
        case Type::Brace:
            return Usage::Brace;
        case Type::Column:
            return Usage::Column;
        default:
            break;
    }
    // Must stay alive until the end of the function, because rankAboveSupports can come back here
    // for the supports and they need the same map.
    VisitedMembers asked;
    Usage::Enum usage;
    if (asked.isKnown(instance->getId(), &usage))
        return usage;
    usage = rankAboveSupports(*doc, *instance);
    // Replaces the provisional Rank5, so that another member resting on this one gets the computed
    // usage without a second search.
    asked.note(instance->getId(), usage);
    return usage;
}

// The usage depends on at most three levels of supports.
void addUsageAtoms(const FamilyInstance& member, Arr<Atom>* atoms) {
    constexpr int kLevels = 4;
    const ADocument* doc = member.getDocument();
    // Holds every id ever queued, so a ring of members or a shared support is visited once. The
    // member has to be in a document, which is used without a check.
    kvo::Set<ElementId> named{member.getId()};
    Arr<ElementId> level{member.getId()};
    // The first round handles the member itself and the other three one level of supports each.
    for (int i = 0; i < kLevels; ++i) {
        Arr<ElementId> below;
        for (const ElementId id : level) {
            const auto* one = doc->getElementAs<FamilyInstance>(id);
            // Walls and other elements without this driver add no atoms and are not followed
            // further.
            if (!one || !one->getFamInstCurveDriver())
                continue;
            atoms->append(Atom(AtomType::Param, id, INSTANCE_STRUCT_USAGE_PARAM));
            for (const int end : {0, 1})
                atoms->append(Atom(AtomType::CurveControl, id, end));
            for (const ElementId support : getSupports(*one))
                if (named.insert(support).second)
                    below.append(support);
        }
        level = below;
    }
}

// ---- Material --------------------------------------------------------------------------------------------------

StructuralMaterialType::Enum FamilyInstance::structMaterial() const {
    // The material comes from the computed symbol; without one the result is Undefined, with a
    // warning.
    if (const FamilySymbol* type = getComputedSymbol())
        return type->structMaterial();
    A_WARN("Family Instance does not contain a computed symbol.");
    return StructuralMaterialType::Undefined;
}
