#include "TovelDB/Families/CategorySetSymbolPredicate.h"

#include "Ostrel/ARuntimeClass.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/ElementType.h"

A_CLASS_DEF(CategorySetSymbolPredicate, SymbolPredicate, A_KIND_ONLY)

bool CategorySetSymbolPredicate::operator()(const ElemRecAccess& type, const ControlledConstDocAccess&) const {
    return type.isElementKindOf(ElementType::s_GetARunTimeClass()) && m_categories.count(type.categoryId());
}

Owner<SymbolPredicate> CategorySetSymbolPredicate::copy() const {
    return Owner<SymbolPredicate>(new CategorySetSymbolPredicate(*this));
}

bool CategorySetSymbolPredicate::mergeImpl(const SymbolPredicate& other) {
    const auto* set = asKindOf<CategorySetSymbolPredicate>(&other);
    if (!set)
        return false;
    std::erase_if(m_categories, [&](ElementId id) { return !set->m_categories.count(id); });
    return true;
}
