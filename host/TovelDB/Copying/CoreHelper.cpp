#include "TovelDB/Copying/CoreHelper.h"

#include "Ostrel/AString.h"
#include "Ostrel/ARuntimeClass.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Views/CategoryElem.h"
#include "TovelDB/Views/MaterialElem.h"
#include "TovelDB/Views/PatternElem.h"

namespace {

bool isShared(const Element* element) {
    if (const auto* category = asKindOf<CategoryElem>(element))
        return !category->getParentCategoryId().isValid();
    return asKindOf<MaterialElem>(element) || asKindOf<LinePatternElement>(element) ||
           asKindOf<FillPatternElement>(element) || asKindOf<ParamElemExternal>(element);
}

bool standForTheSame(const Element& a, const Element& b) {
    if (a.getRuntimeClass() != b.getRuntimeClass())
        return false;
    if (const auto* parameter = asKindOf<ParamElemExternal>(&a))
        return parameter->getGUID() == static_cast<const ParamElemExternal&>(b).getGUID();
    AString nameOfA, nameOfB;
    return a.getName(&nameOfA) == b.getName(&nameOfB);
}

}  // namespace

bool coreElemsON() { return false; }

Owner<CoreHelper> CoreHelper::createHelper(const Element* element) {
    return Owner<CoreHelper>(isShared(element) ? new CoreHelper(element) : nullptr);
}

bool CoreHelper::isCoreElement_(const CoreElementOptions&) const { return true; }

bool CoreHelper::findEquivalentElemInHost(const ADocument* host, const std::function<const Element*(ElementId)>&,
                                          ElementId* equivalentId,
                                          const std::function<bool(ElementId)>& isExcluded) const {
    for (ElementId id : host->getElementTable().getIds(m_element->getRuntimeClass())) {
        const Element* candidate = host->getElement(id);
        if ((isExcluded && isExcluded(id)) || !isShared(candidate) || !standForTheSame(*m_element, *candidate))
            continue;
        *equivalentId = id;
        return true;
    }
    return false;
}

bool CoreHelper::isCoreId_(const ControlledConstDocAccess&, ElementId) { return false; }
bool CoreHelper::isCoreId(ElementId) const { return false; }
bool CoreHelper::isCore_(const Element*) { return false; }
