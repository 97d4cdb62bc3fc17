#include "TovelDB/Families/CommonTypePredicate.h"

#include "Ostrel/ARuntimeClass.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/ElementType.h"

#include <algorithm>

A_CLASS_DEF(CommonTypePredicate, SymbolPredicate, A_KIND_ONLY)

bool CommonTypePredicate::operator()(const ElemRecAccess& type, const ControlledConstDocAccess& doc) const {
    return type.isElementKindOf(ElementType::s_GetARunTimeClass()) &&
           std::all_of(m_elements.begin(), m_elements.end(), [&](ElementId id) {
               const Element* element = doc->getElement(id);
               return element && element->isValidType(type);
           });
}

Owner<SymbolPredicate> CommonTypePredicate::copy() const {
    return Owner<SymbolPredicate>(new CommonTypePredicate(*this));
}

bool CommonTypePredicate::mergeImpl(const SymbolPredicate& other) {
    const auto* common = asKindOf<CommonTypePredicate>(&other);
    if (common)
        m_elements.append(common->m_elements.begin(), common->m_elements.end());
    return common;
}
