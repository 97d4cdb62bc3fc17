#include "TovelDB/Copying/ElemXCopyCore.h"

#include "Ostrel/ADDTable.h"
#include "Pictal/GRep.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementAndGRep.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Document/NamedStyleElem.h"

A_CLASS_DEF(ElemXCopyCore, AObject, A_ABSTRACT)
A_FIELDS(ElemXCopyCore, 1)

ElemXCopyCore::~ElemXCopyCore() = default;

bool ElemXCopyCoreAdder::addCores(const ADocument* source, const Element* element, const ParamDef* paramDef,
                                  kvo::Set<ElementId>* skipped, OwnerArr<ElemXCopyCore>* cores) {
    const auto* adder = element ? DetachedVirtualSlot::find<ElemXCopyCoreAdder>(element->getRuntimeClass()) : nullptr;
    return adder && adder->addCoresImpl(source, element, paramDef, skipped, cores);
}

// ---- Elements known by class and name ----------------------------------------------------------------------------

namespace {

class NamedElemXCopyCore : public ElemXCopyCore {
    A_CLASS(NamedElemXCopyCore)
public:
    NamedElemXCopyCore() = default;
    explicit NamedElemXCopyCore(Owner<ElementAndGRep> element) : m_oElementAndGRep(std::move(element)) {}
    void addElemToADoc(ADocument* destination, kvo::Map<ElementId, ElementId>* map) override;

private:
    Owner<ElementAndGRep> m_oElementAndGRep;
};

A_CLASS_DEF(NamedElemXCopyCore, ElemXCopyCore, A_CREATE)
A_FIELDS(NamedElemXCopyCore, 1, A_F(m_oElementAndGRep))

ElementId findSame(const ADocument& doc, const Element& element) {
    AString name, other;
    if (element.getName(&name).isEmpty())
        return {};  // only itself is like it
    for (ElementId id : doc.getElementTable().getIds(element.getRuntimeClass())) {
        const Element* candidate = doc.getElement(id);
        if (candidate->getRuntimeClass() == element.getRuntimeClass() && candidate->getName(&other) == name)
            return id;
    }
    return {};
}

void NamedElemXCopyCore::addElemToADoc(ADocument* destination, kvo::Map<ElementId, ElementId>* map) {
    Owner<Element> element = m_oElementAndGRep ? m_oElementAndGRep->relinquishElement() : nullptr;
    if (!element || map->count(element->getId()))
        return;
    ElementId& id = (*map)[element->getId()];
    id = findSame(*destination, *element);
    if (id.isValid())
        return;
    id = destination->reserveSequentialIds(1);
    element->setFamilyId(ElementId());
    ElementIdRemapperStrictOptions options;
    options.setDbgString("NamedElemXCopyCore__addElemToADoc");
    remapElementIdsStrict(element.get(), Element::s_GetARunTimeClass(), *map, options);
    remapDocumentPointers(element.get(), Element::s_GetARunTimeClass(), element->getADocument(), destination);
    destination->addElement_impl(element.release(), id);
}

// What belongs to a family comes with the family, under whatever name: the types of a loaded one, and its members.
bool comesWithItsFamily(const Element& element, const ParamDef* paramDef) {
    const auto* type = asKindOf<const ElementType>(&element);
    return (type && type->getSymbolFamilyId().isValid()) || (!paramDef && element.isInUserInaccessibleFamily());
}

const NamedElemXCopyCoreAdder s_types(ElementType::s_GetARunTimeClass());
const NamedElemXCopyCoreAdder s_styles(NamedStyleElem::s_GetARunTimeClass());

}  // namespace

bool NamedElemXCopyCoreAdder::addCoresImpl(const ADocument* source, const Element* element, const ParamDef* paramDef,
                                           kvo::Set<ElementId>* skipped, OwnerArr<ElemXCopyCore>* cores) const {
    if (comesWithItsFamily(*element, paramDef))
        return false;
    if (skipped && skipped->count(element->getId()))
        return true;
    // What the element names comes first, so that it has a counterpart when the element is added.
    kvo::Set<ElementId> carried = skipped ? *skipped : kvo::Set<ElementId>();
    carried.insert(element->getId());
    OwnerArr<ElemXCopyCore> needed;
    kvo::Set<ElementId> parents, referenced;
    element->addDeletionParentsToSets(nullptr, &parents, nullptr, &referenced);
    for (ElementId id : parents)
        if (const Element* parent = source->getElement(id))
            if (!addCores(source, parent, nullptr, &carried, cores ? &needed : nullptr) && !carried.count(id))
                return false;  // the copy could not live without it
    for (ElementId id : referenced)
        if (const Element* other = source->getElement(id))
            addCores(source, other, nullptr, &carried, cores ? &needed : nullptr);
    if (cores) {
        const kvo::Closure1<ElementId, bool> staysBehind = [&](ElementId id) { return id.getInt() >= 0 && !carried.count(id); };
        needed.append(new NamedElemXCopyCore(source->copyElemAndGRep(ElemRecAccess(element), &staysBehind)));
        for (int i = 0; i < needed.size(); ++i)
            cores->append(needed.release(i));
    }
    if (skipped)
        *skipped = std::move(carried);
    return true;
}
