// Makes a type the default for its category, together with the instance values captured from an
// element when the object was constructed. Without an element, only the type is set and old values
// may be cleared.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Types/SIMPrepFamilySym.h"

#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Parameters/FamilyParamSetUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "Types/FamilySymbol.h"

SIMPrepFamilySym::SIMPrepFamilySym(ADocument* doc, ElementId categoryId, ElementId typeId, const Element* element)
    : SIMPrep(doc), m_categoryId(categoryId), m_typeId(typeId), m_elementId(element ? element->getId() : ElementId()) {
    if (element)
        findInstParamSetToMatch(element, &m_values);
}

void SIMPrepFamilySym::setSIMDef(SymbolIdMgr* defaults) {
    // Must be read before the next line replaces it, as the comparison below needs the former
    // default.
    const ElementId before = defaults->getDefFamilySymId(m_categoryId);
    defaults->setDefFamilySymId(m_categoryId, m_typeId);
    const auto* type = getDocument()->getElementAs<FamilySymbol>(m_typeId);
    if (!type) {
        A_WARN("Null symbol, not copying params in SIMPrepFamilySym::setSIMDef");
        return;
    }
    const auto* instance = getDocument()->getElementAs<FamilyInstance>(m_elementId);
    // Captured values go to the set for this type and instance. Without an element, the unique set
    // is only cleared if the default type really changes.
    if (m_elementId.isValid())
        copyParams(getDocument(), &m_values, defaults->getParamSetForWrite(getFamInstParamSetKey(type, instance)));
    else if (!(before == m_typeId))
        defaults->clearUniqueParamSet();
}
