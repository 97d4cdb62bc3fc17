/*
 * Creates and changes the type that gives railings their support type and spacing. Both setters
 * check the value before they touch anything, then touch the atom for kOwnValues, which
 * Railing::getPlaceParents lists, so that the places of the supports follow. A new support type is
 * also passed on to the existing railings of this type.
 */
#include "Stepwell/BaseRailingSym.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/Validation.h"
#include "Stepwell/Railing.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Helpers/EarlierCalls.h"

A_CLASS_DEF(BaseRailingSym, ElementType, A_CREATE)
A_FIELDS(BaseRailingSym, 1, A_F(m_supportTypeId), A_F(m_spacing))

namespace {

bool isSupportType(const ADocument* doc, ElementId typeId) {
    const auto* type = doc->getElementAs<ElementType>(typeId);
    return type && type->getCategoryId() == OST_RailingSupport;
}

// The lower limit also rules out zero and negative spacings.
bool isSpacing(double spacing) { return DoubleValidation::isLength_(spacing) && spacing >= 0.01; }

}  // namespace

BaseRailingSym* BaseRailingSym::create(ADocument* doc, const AString& name, ElementId supportTypeId, double spacing) {
    if (!isSupportType(doc, supportTypeId) || !isSpacing(spacing))
        return nullptr;
    auto* type = new BaseRailingSym(doc);
    type->setCategoryId(OST_StairsRailing);
    type->setName(name);
    type->m_supportTypeId = supportTypeId;
    type->m_spacing = spacing;
    doc->addSymbol(type, ElementId());
    return type;
}

Err BaseRailingSym::setSupportTypeId(ElementId typeId) {
    const EarlierCalls::Whole call(getDocument());
    if (!isSupportType(getDocument(), typeId))
        return Err_InvalidInput;
    // Kept because changeMemberTypes needs the old type as well as the new one, and the field is
    // overwritten before the loop.
    const ElementId former = m_supportTypeId;
    preTouch();
    m_supportTypeId = typeId;
    markAtomTouched(AtomType::GeomStep, kOwnValues);
    // Railings of other types share the class, so the type of each is compared.
    for (ElementId id : getDocument()->getElementTable().getIds(Railing::s_GetARunTimeClass()))
        if (auto* railing = getDocument()->getElementAs<Railing>(id); railing->getTypeId() == getId())
            railing->changeMemberTypes(former, typeId);
    return Err_Success;
}

Err BaseRailingSym::setSpacing(double spacing) {
    if (!isSpacing(spacing))
        return Err_InvalidInput;
    preTouch();
    m_spacing = spacing;
    markAtomTouched(AtomType::GeomStep, kOwnValues);
    return Err_Success;
}

void BaseRailingSym::getAllAtoms(Arr<Atom>* atoms) const {
    ElementType::getAllAtoms(atoms);
    atoms->push_back(Atom(AtomType::GeomStep, getId(), kOwnValues));
}

void BaseRailingSym::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                        DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    // The support type counts as a parent for deletion, whereas a railing reports its host merely
    // as referenced.
    parents->insert(m_supportTypeId);
    ElementType::addDeletionParents(args, parents, dependencies, referenced);
}
