// Which members have positioning settings, and access to the cell that stores them.
#define A_SOURCE "Elem\\Positioning\\GeomPositioningUtil"
#include "Positioning/GeomPosUtil.h"

#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/EntryPoint.h"
#include "Positioning/GeomPositioningCell.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Project/GeomPos.h"
#include "Types/FamilySymbol.h"

// Answers two questions about an element: whether its kind is switched on for positioning, and
// whether it already carries the cell that stores its settings. The tests for a kind look only at
// the structural type and a global switch; the tests for an element add the cell on top. Because a
// kind test fails for anything but a family instance, code that runs after it casts the element
// without another check. New cells are created behind the same kind test, so beams and braces
// whose switch is off don't get one here.
#define A_ENTRY(signature) \
    static constexpr EntryPoint ep { "gensrc\\GeomPositioningUtil.gen", signature }

namespace {
// Beams and braces have separate switches; other elements aren't positioned.
bool isEnabled(const Element* element, bool (*forBeams)(), bool (*forBraces)()) {
    const auto* member = asKindOf<const FamilyInstance>(element);
    if (!member)
        return false;
    const StructuralType::Enum type = member->getStructType();
    // Only the switch for the member's own type is called. A column, for example, matches neither
    // type and gives false without calling either.
    return type == StructuralType::Beam ? forBeams() : type == StructuralType::Brace && forBraces();
}
}  // namespace

bool GeomPosUtil::isGeomJustificationEnabledForStructType(const Element* element) {
    A_ENTRY("bool __cdecl GeomPosUtil::isGeomJustificationEnabledForStructType(const class Element *)");
    ep.notNull(__LINE__, element, "element");
    return isEnabled(element, &GeomPos::isGeomJustificationEnabled, &GeomPos::isGeomJustificationEnabledForBrace);
}

bool GeomPosUtil::isGeomJustificationEnabledForElement(const Element* element) {
    A_ENTRY("bool __cdecl GeomPosUtil::isGeomJustificationEnabledForElement(const class Element *)");
    ep.notNull(__LINE__, element, "element");
    return isGeomJustificationEnabledForStructType(element) && hasGeomPositioningCell(element);
}

bool GeomPosUtil::isParameterizedJoinCutbackEnabledForStructType(const Element* element) {
    A_ENTRY("bool __cdecl GeomPosUtil::isParameterizedJoinCutbackEnabledForStructType(const class Element *)");
    ep.notNull(__LINE__, element, "element");
    return isEnabled(element, &GeomPos::isParameterizedJoinCutbackEnabled,
                     &GeomPos::isParameterizedJoinCutbackEnabledForBrace);
}

bool GeomPosUtil::isParameterizedJoinCutbackEnabledForElement(const Element* element) {
    A_ENTRY("bool __cdecl GeomPosUtil::isParameterizedJoinCutbackEnabledForElement(const class Element *)");
    ep.notNull(__LINE__, element, "element");
    // Passing the kind test proves that the element is a FamilyInstance, so the cast below can be
    // dereferenced directly.
    if (!isParameterizedJoinCutbackEnabledForStructType(element) || !hasGeomPositioningCell(element))
        return false;
    const FamilySymbol* type = asKindOf<const FamilyInstance>(element)->getComputedSymbol();
    if (!type)
        return A_WARNED(false, "Family instance does not contain a computed symbol!");
    const Family* family = type->getSymbolFamily();
    // A type without a family counts as not concrete and gives true, whereas a missing type was
    // refused above with a warning.
    return !family || family->getStructMaterialType() != StructuralMaterialType::Concrete;
}

bool GeomPosUtil::hasGeomPositioningCell(const Element* element) {
    A_ENTRY("bool __cdecl GeomPosUtil::hasGeomPositioningCell(const class Element *)");
    ep.notNull(__LINE__, element, "element");
    return element->getCells().getUniqueCell<GeomPositioningCell>() != nullptr;
}

GeomPositioningCell* GeomPosUtil::getOrAddGeomPositioningCell(FamilyInstance* instance) {
    A_ENTRY("class GeomPositioningCell * __cdecl GeomPosUtil::getOrAddGeomPositioningCell(class FamilyInstance *)");
    ep.notNull(__LINE__, instance, "famInst");
    if (!isGeomJustificationEnabledForStructType(instance))
        return nullptr;
    // The read-only lookup comes first, so write access to the cells is requested only if there is
    // a cell to return. This path marks no atoms as touched.
    if (hasGeomPositioningCell(instance))
        return instance->getCellsForWrite().getUniqueCellFW<GeomPositioningCell>();
    const FamilySymbol* type = instance->getComputedSymbol();
    if (!type)
        return A_WARNED(nullptr, "Family instance does not contain a computed symbol!");
    const Family* family = type->getSymbolFamily();
    if (!family)
        return A_WARNED(nullptr, "Family instance has no family!");
    // The cell is constructed from the structural type and the family's material, so both type and
    // family must be found first. If either is missing, the instance is left unchanged.
    auto* cell = new GeomPositioningCell(instance->getStructType(), family->getStructMaterialType());
    instance->addCell(cell);
    // The location and insertion curves both depend on the cell, so adding one marks both as
    // touched.
    instance->markAtomTouched(AtomType::LocationCurve);
    instance->markAtomTouched(AtomType::InsertionCurve);
    return cell;
}

bool GeomPosUtil::getParameterValueAtoms(const FamilyInstance* instance, ElementId paramId, Arr<Atom>* atoms) {
    A_ENTRY(
        "bool __cdecl GeomPosUtil::getParameterValueAtoms(const class FamilyInstance *,class ElementId,"
        "class Arr<class Atom> *)");
    ep.notNull(__LINE__, instance, "pFamInst");
    ep.notNull(__LINE__, atoms, "pAtoms");
    atoms->clear();
    // Both bounds are accepted: START_EXTENSION is the highest id of the range and
    // END_Z_OFFSET_VALUE the lowest. The list has been cleared by now, so it is empty when this
    // returns false. Whether the instance has a cell isn't tested.
    if (paramId > START_EXTENSION || paramId < END_Z_OFFSET_VALUE)  // the cell's parameters have consecutive ids
        return false;
    atoms->append(Atom(AtomType::Param, instance->getId(), paramId.getInt()));
    return true;
}

bool DLLAccess_TarnholdImpl::isGeomJustificationEnabledForElement(const Element* element) {
    return GeomPosUtil::isGeomJustificationEnabledForElement(element);
}
