// What kind of structural member the instance is, the role it plays, and what it is made of.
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
    const ElementId category = instance ? instance->getCategoryId() : type ? type->getCategoryId() : ElementId();
    if (category == OST_StructuralColumns)
        return Type::Column;
    const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
    if (category == OST_StructuralFraming && family && family->isCrvDriven())
        return instance ? instance->m_structType : Type::Beam;
    return category == OST_StructuralFoundation ? Type::Footing : Type::NonStructural;
}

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
    if (getId().isValid()) {
        A_WARN("Refusing to set struct type to live FamInst");
        return;
    }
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
    if (!family->isCrvDriven() && !(slantedColumn && isColumn))
        return;
    if (m_pCurveDriver) {
        A_WARN("Huh - Curve Driver is already set?!");
        return;
    }
    acquireCurveDriver(
        isColumn ? static_cast<CurveDriver*>(new StructColumnCurveDriver(SlantedOrVericalColumnType::CT_EndPointDriven))
                 : new FamInstCurveDriver);
    // A placeholder that has the direction only, until the real curve comes.
    m_pCurveDriver->setCurve(this, Owner<GCurve>(new GLine(-kVecTolerance * m_RefDir, kVecTolerance * m_RefDir)), false,
                             true);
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
    switch (getStructType()) {
        case Type::Beam:
        case Type::Brace:  // as long as nobody has chosen one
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
    if (usage == m_structUsage || (!isDummy() && (usage == Usage::Undefined || usage == Usage::Unset)))
        return;
    preTouch();
    m_structUsage = usage;
    markAtomTouched(AtomType::Param, INSTANCE_STRUCT_USAGE_PARAM);
}

namespace {

// What carries the two ends: the references, and what the ends are joined to.
Arr<ElementId> getSupports(const FamilyInstance& instance) {
    Arr<ElementId> ids;
    instance.getRefIds(&ids);
    ids.erase(std::remove_if(ids.begin(), ids.end(), [](ElementId id) { return !id.isValid(); }), ids.end());
    const FamInstCurveDriver* driver = instance.getFamInstCurveDriver();
    for (int end = 0; driver && end < 2; ++end) {
        Arr<EndInfo> joined;
        driver->getElemsAtControlJoin(end, &joined);
        for (const EndInfo& other : joined)
            if (other.getElementId() != instance.getId() && !ids.contains(other.getElementId()))
                ids.append(other.getElementId());
    }
    return ids;
}

// False for elements that carry nothing.
bool getUsage(const Element* support, Usage::Enum* usage) {
    if (const FamilyInstance* instance = asKindOf<FamilyInstance>(support))
        *usage = instance->getStructUsage();
    else if (const VWall* wall = asKindOf<VWall>(support))
        *usage = wall->isStructural_() ? Usage::Column : Usage::Other;
    else
        return false;
    return true;
}

bool isRank(Usage::Enum usage) { return usage >= Usage::Column && usage <= Usage::Rank5; }

// A member that rests on two equal ones ranks behind them, else behind none but the higher.
Usage::Enum combine(Usage::Enum a, Usage::Enum b) {
    if (a == Usage::Dominant || b == Usage::Dominant) {
        const Usage::Enum other = a == Usage::Dominant ? b : a;
        return isRank(other) || other == Usage::Dominant ? Usage::Dominant : Usage::Other;
    }
    if (!isRank(a) || !isRank(b))
        return Usage::Other;
    return a == b ? std::min(static_cast<Usage::Enum>(a + 1), Usage::Rank5) : std::max(a, b);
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
    // Members may lie on each other in a ring. Those that are carried by more than that all have the last rank.
    constexpr int kDeepest = 5;
    static thread_local int s_depth = 0;
    struct Deeper {
        Deeper() { ++s_depth; }
        ~Deeper() { --s_depth; }
    } deeper;
    if (s_depth > kDeepest)
        return Usage::Other;
    const Arr<ElementId> supports = getSupports(*instance);
    Usage::Enum first, second;
    if (supports.size() != 2 || !getUsage(doc->getElement(supports[0]), &first) ||
        !getUsage(doc->getElement(supports[1]), &second))
        return Usage::Other;
    return combine(first, second);
}

// ---- Material --------------------------------------------------------------------------------------------------

StructuralMaterialType::Enum FamilyInstance::structMaterial() const {
    if (const FamilySymbol* type = getComputedSymbol())
        return type->structMaterial();
    A_WARN("Family Instance does not contain a computed symbol.");
    return StructuralMaterialType::Undefined;
}
