#define A_SOURCE "Sectil\\PartMaker"
#include "Sectil/PartMaker.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/NotBuilt.h"
#include "Sectil/DPart.h"
#include "Sectil/PartMakerMethod.h"

#include <cstring>

A_CLASS_DEF(DPartKey, AObject, A_ABSTRACT)
A_FIELDS(DPartKey, 1)
A_CLASS_DEF(DPartKeyWithUniqueSource, DPartKey, A_ABSTRACT)
A_FIELDS(DPartKeyWithUniqueSource, 1, A_F(m_sourceId))
A_CLASS_DEF(PartMakerMethod, Cell, A_ABSTRACT)
A_FIELDS(PartMakerMethod, 1)
A_CLASS_DEF(PartMaker, Element, A_CREATE)
A_FIELDS(PartMaker, 1, A_F(m_sources))
A_CLASS_DEF(DPart, Element, A_KIND_ONLY)

int DPartKey::compare(const DPartKey& other, bool flag) const {
    return getRuntimeClass() == other.getRuntimeClass() ? specializedCompare_(other, flag)
                                                        : std::strcmp(getClassName(), other.getClassName());
}

int DPartKeyWithUniqueSource::specializedCompare_(const DPartKey& other, bool) const {
    const HostOrLinkElementId& source = static_cast<const DPartKeyWithUniqueSource&>(other).m_sourceId;
    return m_sourceId == source ? 0 : m_sourceId < source ? -1 : 1;
}

OwnerArr<DPartData> DPartData::createFromGeomComponents(const DPartKey&, Owner<Geometry>, const void*) {
    return notBuilt<OwnerArr<DPartData>>("DPartData::createFromGeomComponents");
}

PartMakerMethod::~PartMakerMethod() = default;

PartMaker::PartMaker(const ControlledDocAccess& doc, PartMakerMethod* method, ElementId) : Element(doc) {
    addCell(method);
}

void PartMaker::addToSourceElements_(const HostOrLinkElementId& source) {
    preTouch();
    m_sources.insert(source);
}

void PartMaker::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                   DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    for (const HostOrLinkElementId& source : m_sources)
        parents->insert(source.hostId());
    Element::addDeletionParents(args, parents, dependencies, referenced);
}
