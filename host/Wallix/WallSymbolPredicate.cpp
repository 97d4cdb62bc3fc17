#include "Wallix/WallSymbolPredicate.h"

#include "Ostrel/ARuntimeClass.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "Wallix/BasicWallType.h"

A_CLASS_DEF(WallSymbolPredicate, SymbolPredicate, A_KIND_ONLY)

bool WallSymbolPredicate::operator()(const ElemRecAccess& type, const ControlledConstDocAccess&) const {
    return type.isElementKindOf(BasicWallType::s_GetARunTimeClass());
}

Owner<SymbolPredicate> WallSymbolPredicate::copy() const {
    return Owner<SymbolPredicate>(new WallSymbolPredicate(*this));
}
