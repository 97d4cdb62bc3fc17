/*
 * Tells wall types from other types. Basic ones are recognised by class, curtain walls by their
 * grid together with the wall category.
 */
#include "Wallix/WallSymbolPredicate.h"

#include "Ostrel/ARuntimeClass.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "Wallix/BasicWallType.h"

bool isCurtainWallType(const HostObjAttr& type) { return type.hasCurtainGrid() && type.getCategoryId() == OST_Walls; }

A_CLASS_DEF(WallSymbolPredicate, SymbolPredicate, A_KIND_ONLY)

bool WallSymbolPredicate::operator()(const ElemRecAccess& type, const ControlledConstDocAccess&) const {
    // Stays null unless curtain walls are wanted, so the class of basic wall types alone decides
    // then.
    const auto* divided = m_acceptsCurtainWalls ? asKindOf<HostObjAttr>(type.getElement()) : nullptr;
    return type.isElementKindOf(BasicWallType::s_GetARunTimeClass()) || (divided && isCurtainWallType(*divided));
}

Owner<SymbolPredicate> WallSymbolPredicate::copy() const {
    return Owner<SymbolPredicate>(new WallSymbolPredicate(*this));
}
