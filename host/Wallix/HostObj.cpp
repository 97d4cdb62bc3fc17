#include "Wallix/HostObj.h"

#include "Formex/Geometry.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/ADocument.h"
#include "Wallix/HostObjAttr.h"

A_CLASS_DEF(HostObj, Element, A_ABSTRACT)
A_FIELDS(HostObj, 1)

HostObj::HostObj(ADocument* doc, ElementId typeId) : Element(doc) { changeTypeIdInternal(typeId, nullptr, false); }

const HostObjAttr* HostObj::getHostObjAttr() const {
    return getADocument() ? asKindOf<HostObjAttr>(getADocument()->getElement(getTypeId())) : nullptr;
}

bool HostObj::makeOtherLikeMe(HostObj* other) const {
    return other->getRuntimeClass() == getRuntimeClass() &&
           other->changeTypeIdInternal(getTypeId(), nullptr, false) == Err_Success;
}

double HostObj::getThickness() const {
    const HostObjAttr* type = getHostObjAttr();
    return type ? type->getTotalLayersWidth() : 0.0;
}
