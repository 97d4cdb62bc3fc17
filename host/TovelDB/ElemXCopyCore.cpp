#include "TovelDB/ElemXCopyCore.h"

#include "Ostrel/ADDTable.h"
#include "Pictal/GRep.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/ElemRecAccess.h"
#include "TovelDB/Element.h"
#include "TovelDB/ElementAndGRep.h"
#include "TovelDB/ElementIdRemap.h"
#include "TovelDB/ElementTable.h"
#include "TovelDB/ElementType.h"
#include "TovelDB/StyleElements.h"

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
        return {};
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
    ElementIdRemapperStrictOptions options;
    options.setDbgString("NamedElemXCopyCore__addElemToADoc");
    remapElementIdsStrict(element.get(), Element::s_GetARunTimeClass(), *map, options);
    remapDocumentPointers(element.get(), Element::s_GetARunTimeClass(), element->getADocument(), destination);
    destination->addElement_impl(element.release(), id);
}

const NamedElemXCopyCoreAdder s_types(ElementType::s_GetARunTimeClass());
const NamedElemXCopyCoreAdder s_styles(NamedStyleElem::s_GetARunTimeClass());

}  // namespace

bool NamedElemXCopyCoreAdder::addCoresImpl(const ADocument* source, const Element* element, const ParamDef*,
                                           kvo::Set<ElementId>* skipped, OwnerArr<ElemXCopyCore>* cores) const {
    if (!skipped->insert(element->getId()).second)
        return true;
    // What the element needs comes first, so that it has a counterpart when the element is added.
    kvo::Set<ElementId> parents;
    element->addDeletionParentsToSets(nullptr, &parents, nullptr, nullptr);
    for (ElementId id : parents)
        if (const Element* parent = source->getElement(id))
            addCores(source, parent, nullptr, skipped, cores);
    if (!cores)
        return true;
    const kvo::Closure1<ElementId, bool> staysBehind = [&](ElementId id) { return id.getInt() >= 0 && !skipped->count(id); };
    cores->append(new NamedElemXCopyCore(source->copyElemAndGRep(ElemRecAccess(element), &staysBehind)));
    return true;
}
