/*
 * Packs elements of a source document into cores and later unpacks them at a destination. Packing
 * goes from an element to those it refers to: addCores picks the adder by runtime class, and the
 * cores of the others are nested in the core of the element. Unpacking settles the categories
 * first, then looks for a counterpart, and only without one adds the copy and what it needs. The
 * id map passed from core to core records what is settled, so that references can be remapped.
 */
#include "TovelDB/Copying/ElemXCopyCore.h"

#include "Ostrel/ADDTable.h"
#include "Pictal/GRep.h"
#include "TovelDB/Copying/CoreHelper.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementAndGRep.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Document/NamedStyleElem.h"
#include "TovelDB/Views/CategoryElem.h"

A_CLASS_DEF(ElemXCopyCore, AObject, A_ABSTRACT)
A_FIELDS(ElemXCopyCore, 1)

ElemXCopyCore::~ElemXCopyCore() = default;

bool ElemXCopyCoreAdder::addCores(const ADocument* source, const Element* element, const ParamDef* paramDef,
                                  kvo::Set<ElementId>* skipped, OwnerArr<ElemXCopyCore>* cores) {
    // A null element and a class without an adder both give false, which an element that depends
    // on this one treats as "can't be carried".
    const auto* adder = element ? DetachedVirtualSlot::find<ElemXCopyCoreAdder>(element->getRuntimeClass()) : nullptr;
    return adder && adder->addCoresImpl(source, element, paramDef, skipped, cores);
}

// ---- Elements identified by class and name -----------------------------------------------------------------------

namespace {

class NamedElemXCopyCore : public ElemXCopyCore {
    A_CLASS(NamedElemXCopyCore)
public:
    NamedElemXCopyCore() = default;
    NamedElemXCopyCore(Owner<ElementAndGRep> element, OwnerArr<ElemXCopyCore>& category,
                       OwnerArr<ElemXCopyCore>& needed)
        : m_oElementAndGRep(std::move(element)) {
        m_category.takeOver(category);
        m_needed.takeOver(needed);
    }
    void addElemToADoc(ADocument* destination, kvo::Map<ElementId, ElementId>* map) override;

private:
    Owner<ElementAndGRep> m_oElementAndGRep;
    OwnerArr<ElemXCopyCore> m_category;  // part of the element's identity
    OwnerArr<ElemXCopyCore> m_needed;    // only copied if the element itself is
};

A_CLASS_DEF(NamedElemXCopyCore, ElemXCopyCore, A_CREATE)
A_FIELDS(NamedElemXCopyCore, 1, A_F(m_oElementAndGRep), A_F(m_category), A_F(m_needed))

void NamedElemXCopyCore::addElemToADoc(ADocument* destination, kvo::Map<ElementId, ElementId>* map) {
    Owner<Element> element = m_oElementAndGRep ? m_oElementAndGRep->relinquishElement() : nullptr;
    // The same element can be packed in several cores; the first one unpacked settles it, and the
    // others stop here.
    if (!element || map->count(element->getId()))
        return;
    // Categories come before the search, because findCounterpart compares parent categories
    // through the map.
    for (ElemXCopyCore* core : m_category)
        core->addElemToADoc(destination, map);
    const ElementId found = findCounterpart(*destination, *element, map);
    const ElementId id = found.isValid() ? found : destination->reserveSequentialIds(1);
    map->emplace(element->getId(), id);  // added first, because the elements it needs may refer to it
    if (found.isValid())
        return;
    for (ElemXCopyCore* core : m_needed)
        core->addElemToADoc(destination, map);
    // Cleared before the remap, which would report a family id that isn't in the map.
    element->setFamilyId(ElementId());
    ElementIdRemapperStrictOptions options;
    options.setDbgString("NamedElemXCopyCore__addElemToADoc");
    // No signature id is set, so references without an entry in the map become -1, with a warning.
    remapElementIdsStrict(element.get(), Element::s_GetARunTimeClass(), *map, options);
    remapDocumentPointers(element.get(), Element::s_GetARunTimeClass(), element->getDocument(), destination);
    destination->addElement_impl(element.release(), id);
}

// The types and members of a loaded family are copied with the family, whatever their names.
bool isCopiedWithFamily(const Element& element, const ParamDef* paramDef) {
    // A `paramDef` admits elements of user-inaccessible families, but not types that belong to a
    // family symbol.
    const auto* type = asKindOf<const ElementType>(&element);
    return (type && type->getSymbolFamilyId().isValid()) || (!paramDef && element.isInUserInaccessibleFamily());
}

const NamedElemXCopyCoreAdder kTypes(ElementType::s_GetARunTimeClass());
const NamedElemXCopyCoreAdder kStyles(NamedStyleElem::s_GetARunTimeClass());

}  // namespace

// True means that the element is packed or already was. With null `cores` the same walk only tests
// whether packing is possible.
bool NamedElemXCopyCoreAdder::addCoresImpl(const ADocument* source, const Element* element, const ParamDef* paramDef,
                                           kvo::Set<ElementId>* skipped, OwnerArr<ElemXCopyCore>* cores) const {
    if (isCopiedWithFamily(*element, paramDef))
        return false;
    kvo::Set<ElementId> own;
    if (!skipped)
        skipped = &own;
    // Inserted before the walk, so elements that refer to each other in a circle end here instead
    // of recursing forever.
    if (!skipped->insert(element->getId()).second)
        return true;
    // Elements that this one refers to are only packed with it: if it has a counterpart at the destination, they aren't
    // copied either.
    Arr<ElementId> dependentIds;
    OwnerArr<ElemXCopyCore> category, needed;
    // Fails only if no adder accepts the other element. Null and already listed elements count as
    // carried, but aren't added to `dependentIds`, since they aren't this call's to remove.
    auto carry = [&](const Element* other, OwnerArr<ElemXCopyCore>* packages) {
        if (!other || skipped->count(other->getId()))
            return true;
        // The `paramDef` isn't passed on, so a dependent in a user-inaccessible family is refused
        // even if this element was accepted.
        if (!addCores(source, other, nullptr, skipped, cores ? packages : nullptr))
            return false;
        dependentIds.append(other->getId());
        return true;
    };
    kvo::Set<ElementId> parents, referenced;
    element->addDeletionParentsToSets(nullptr, &parents, nullptr, &referenced);
    bool canBeCopied = true;
    for (ElementId id : parents) {
        const Element* parent = source->getElement(id);
        // The first parent that can't be carried ends the packing of further ones: without its
        // parents the element can't be copied.
        canBeCopied = canBeCopied && carry(parent, asKindOf<CategoryElem>(parent) ? &category : &needed);
    }
    // Plain references are optional. The result is ignored, and an id that wasn't carried is
    // selected by `staysBehind` below.
    for (ElementId id : referenced)
        if (canBeCopied)
            carry(source->getElement(id), &needed);
    if (cores && canBeCopied) {
        // Must run while the dependents are still in `skipped`, or their ids would count as left
        // behind too.
        const kvo::Closure1<ElementId, bool> staysBehind = [&](ElementId id) {
            return id.getInt() >= 0 && !skipped->count(id);
        };
        Owner<ElementAndGRep> copy = source->copyElemAndGRep(ElemRecAccess(element), &staysBehind);
        cores->append(new NamedElemXCopyCore(std::move(copy), category, needed));
    }
    // Forgotten again, so that the next element packs them as well. If A and B both need P, and A
    // has a counterpart, A's core never unpacks P, and B must bring its own.
    for (ElementId id : dependentIds)
        skipped->erase(id);
    if (!canBeCopied)
        skipped->erase(element->getId());
    return canBeCopied;
}
