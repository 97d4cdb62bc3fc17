#include "Trussel/DLLAccess_Trussel.h"

#include "Kernova/TrimExtendAdapter.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/Element.h"
#include "Trussel/StructuralSectionCell.h"

DLLAccess_Trussel* DLLAccess_Trussel::s_pInstance = nullptr;

namespace {
DLLAccess_Trussel s_access;

template <class Adapted>
TrimExtendAdapter* adaptCurve(Adapted* member) {
    return member->getCurveDriver() ? new CurveDrivenElementTrimExtendAdapter(member) : nullptr;
}
}  // namespace

Owner<AObject> DLLAccess_Trussel::getStructuralSection(const ADocument* doc, ElementId typeId) const {
    const Element* type = doc ? doc->getElement(typeId) : nullptr;
    const auto* cell = type ? type->getCells().getUniqueCell<StructuralSectionCell>() : nullptr;
    return cell ? copyObject(cell->getSection()) : Owner<AObject>();
}

void DLLAccess_Trussel::setStructuralSection(ADocument* doc, ElementId typeId, const AObject* section) {
    Element* type = doc ? doc->getElement(typeId) : nullptr;
    if (!type)
        return;
    if (section)
        type->addCell(new StructuralSectionCell(copyObject(section)));
    else if (const auto* cell = type->getCells().getUniqueCell<StructuralSectionCell>())
        type->removeCell(cell);
}

TrimExtendAdapter* DLLAccess_Trussel::createTrimExtendAdapter(const Element* member) const {
    return adaptCurve(member);
}
TrimExtendAdapter* DLLAccess_Trussel::createTrimExtendAdapterFw(Element* member) const { return adaptCurve(member); }
