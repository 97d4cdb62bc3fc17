// Copies types and families to another document in the order of their dependencies: nested families, then the family,
// then its types. Each one then finds everything it refers to.
#define A_SOURCE "Elem\\FamSymXCopyCore"
#include "Regeneration/FamSymXCopyCore.h"

#include "Family/Family.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Parameters/FamDocXCopy.h"
#include "Pictal/GRep.h"
#include "TovelDB/Copying/CoreHelper.h"
#include "TovelDB/Copying/ElemXCopyCore.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/ElementAndGRep.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "Types/FamilySymbol.h"

namespace {

// ---- Adding copies to the destination ------------------------------------------------------------------------------

using IdMap = kvo::Map<ElementId, ElementId>;

// Core elements are never packed and so have no entry in the map. Strict remapping has to ignore
// their ids for that reason.
ElementIdRemapperStrictOptions makeOptions(const char* name, ElementId signature, const ADocument* source) {
    ElementIdRemapperStrictOptions options;
    options.setDbgString(name);
    options.setSignatureId(signature);
    options.setIgnoredIds([source](ElementId id) { return CoreHelper::isCoreId_(source, id); });
    return options;
}

// Turns a copy from the source to the destination, first its ids and then its document pointers.
// The class comes from the static type of the argument, so elements are handled as Element and
// graphics as GRep. The map must already contain the ids that the object refers to.
template <class Object>
void aimAt(ADocument* destination, Object* object, const ADocument* source, const IdMap& map,
           const ElementIdRemapperStrictOptions& options) {
    const ARuntimeClass* kind = Object::s_GetARunTimeClass();
    remapElementIdsStrict(object, kind, map, options);
    remapDocumentPointers(object, kind, source, destination);
}

// Both callers add the element first, so the id exists in the destination when its graphics
// arrive. A copy without graphics is left as it is.
void addGraphics(ADocument* destination, ElementAndGRep& from, ElementId id, const ADocument* source, const IdMap& map,
                 const ElementIdRemapperStrictOptions& options) {
    Owner<GRep> graphics = from.relinquishGRep();
    if (!graphics)
        return;
    aimAt(destination, graphics.get(), source, map, options);
    destination->addGRep(id, std::move(graphics));
}

// Reads the source document from the packed element itself. It has to be called before the element
// is relinquished and before aimAt replaces its document pointers.
const ADocument* findSource(const ElementAndGRep* packed) {
    const Element* element = packed ? packed->getElement() : nullptr;
    const ADocument* source = element ? element->getDocument() : nullptr;
    if (!element)
        A_WARN("Where is the Element?");
    else if (!source)
        A_WARN("Where is the source Document?");
    return source;
}

// Adds a single type.
class GenericElemXCopyCore : public ElemXCopyCore {
    A_CLASS(GenericElemXCopyCore)
public:
    GenericElemXCopyCore() = default;
    explicit GenericElemXCopyCore(Owner<ElementAndGRep> element) : m_oElementAndGRep(std::move(element)) {}
    void addElemToADoc(ADocument* destination, IdMap* map) override;

private:
    // addElemToADoc takes the element and its graphics out of here, so a core serves for one
    // addition.
    Owner<ElementAndGRep> m_oElementAndGRep;
};
A_CLASS_DEF(GenericElemXCopyCore, ElemXCopyCore, A_CREATE)
A_FIELDS(GenericElemXCopyCore, 1, A_F(m_oElementAndGRep))

// The destination needs its own tracker for the slaves of a type.
void giveSlaveTracker(FamilySymbol* type, ADocument* destination) {
    // The tracker joins a family only if the destination has an owner family, as a family's own
    // document does. In other documents it stays without one.
    Element* tracker = destination->getElement(type->attachFamilySlaveTrackerIfNeeded(destination));
    const ElementId ownerFamilyId = destination->getOwnerFamilyId();
    if (!tracker || !ownerFamilyId.isValid())
        return;
    // Both sides of the membership are recorded: the family id in the tracker, and the tracker in
    // the family.
    tracker->setFamilyId(ownerFamilyId);
    if (FamilyBase* ownerFamily = destination->getElementAs<FamilyBase>(ownerFamilyId))
        addNewElementToFamily(destination, ownerFamily, tracker->getId());
}

// Adds the copy in a fixed order: map its new id, remap it, add it, add its graphics, then create
// the helpers that were wiped when it was packed. Cores that ran earlier must have mapped the
// family and whatever else the type refers to.
void GenericElemXCopyCore::addElemToADoc(ADocument* destination, IdMap* map) {
    const ADocument* source = findSource(m_oElementAndGRep.get());
    if (!source)
        return;
    const auto options = makeOptions("GenericElemXCopyCore__addElemToADoc", FAILED_TO_REMAP_ID_ELEM_XCOPY_CORE, source);
    Owner<Element> element = m_oElementAndGRep->relinquishElement();
    // The new id goes into the map before the type is remapped, so that references to itself are
    // changed as well. If type 500 receives 9001, its own mentions of 500 become 9001.
    const ElementId id = destination->reserveSequentialIds(1);
    (*map)[element->getId()] = id;
    aimAt(destination, element.get(), source, *map, options);
    destination->addElement_impl(element.release(), id);
    addGraphics(destination, *m_oElementAndGRep, id, source, *map, options);
    // Fetched again by id, because ownership of the element was released to the destination above.
    auto* type = destination->getElementAs<FamilySymbol>(id);
    if (!type) {
        A_WARN("GenericElemXCopyCore normally expects a FamSym.");
        return;
    }
    // Packing wiped the surrogate id that was valid in the source, so the destination needs a
    // surrogate of its own.
    if (PartitionHelper* helper = type->getPartitionHelper())
        helper->createSurrogate(destination);
    giveSlaveTracker(type, destination);
}

// Adds a family, then its members.
class GenericMultiElemXCopyCore : public ElemXCopyCore {
    A_CLASS(GenericMultiElemXCopyCore)
public:
    GenericMultiElemXCopyCore() = default;
    GenericMultiElemXCopyCore(OwnerArr<ElementAndGRep>& elements, OwnerArr<ElemXCopyCore>& nested) {
        m_oElementAndGRepArr.takeOver(elements);
        m_oNestedElemCores.takeOver(nested);
    }
    void addElemToADoc(ADocument* destination, IdMap* map) override;

private:
    // The family is at index 0. addElemToADoc relies on this when it looks up the Family under the
    // first reserved id.
    OwnerArr<ElementAndGRep> m_oElementAndGRepArr;
    OwnerArr<ElemXCopyCore> m_oNestedElemCores;
};
A_CLASS_DEF(GenericMultiElemXCopyCore, ElemXCopyCore, A_CREATE)
A_FIELDS(GenericMultiElemXCopyCore, 1, A_F(m_oElementAndGRepArr), A_F(m_oNestedElemCores))

void GenericMultiElemXCopyCore::addElemToADoc(ADocument* destination, IdMap* map) {
    if (m_oElementAndGRepArr.empty()) {
        A_WARN("Where are the Elements?");
        return;
    }
    const ADocument* source = findSource(m_oElementAndGRepArr[0]);
    if (!source)
        return;
    // Reserves one block for all members and maps it before anything is remapped, so members can
    // refer to each other in either direction. With first = 9000 and three elements, the new ids
    // are 9000, 9001 and 9002.
    const ElementId first = destination->reserveSequentialIds(m_oElementAndGRepArr.size());
    for (int i = 0; i < m_oElementAndGRepArr.size(); ++i)
        (*map)[m_oElementAndGRepArr[i]->getElement()->getId()] = ElementId(first.getInt() + i);
    // Runs after the members are mapped, so nested copies can refer to them, and before the
    // members are remapped, so these find the nested families, types and materials in the map.
    applyXCopyCores(destination, map, m_oNestedElemCores);

    const auto options =
        makeOptions("GenericMultiElemXCopyCore__addElemToADoc", FAILED_TO_REMAP_ID_MULTI_ELEM_XCOPY_CORE, source);
    Arr<Element*> elements;
    for (ElementAndGRep* packed : m_oElementAndGRepArr) {
        // The packed object keeps the graphics for the second loop. The raw pointers pass to the
        // destination in addElements.
        elements.append(packed->relinquishElement().release());
        aimAt(destination, elements.back(), source, *map, options);
    }
    // The elements must be in the order in which they were mapped, since they take consecutive ids
    // starting at first.
    destination->addElements(elements, first, nullptr);
    for (int i = 0; i < elements.size(); ++i)
        addGraphics(destination, *m_oElementAndGRepArr[i], elements[i]->getId(), source, *map, options);
    auto* family = destination->getElementAs<Family>(first);
    // A negative surrogate id means that there is none, as after the wipe in pack. A family that
    // has one keeps it, and a FamilyBase that isn't a Family gets none.
    PartitionHelper* helper = family && family->getSurrogateId().getInt() < 0 ? family->getPartitionHelper() : nullptr;
    if (helper)
        helper->createSurrogate(destination);
}

// ---- Packing a type ------------------------------------------------------------------------------------------------

class FamilySymbolCoreAdder : public ElemXCopyCoreAdder {
public:
    using ElemXCopyCoreAdder::ElemXCopyCoreAdder;

protected:
    bool addCoresImpl(const ADocument* source, const Element* element, const ParamDef* paramDef,
                      kvo::Set<ElementId>* skipped, OwnerArr<ElemXCopyCore>* cores) const override;
};
const FamilySymbolCoreAdder kAdder(FamilySymbol::s_GetARunTimeClass());

// Packs whatever the type depends on, then the type itself. With null cores it goes through the
// same dependencies but only records them in skipped.
bool FamilySymbolCoreAdder::addCoresImpl(const ADocument* source, const Element* element, const ParamDef*,
                                         kvo::Set<ElementId>* skipped, OwnerArr<ElemXCopyCore>* cores) const {
    const auto* type = asKindOf<const FamilySymbol>(element);
    if (!type)
        return A_WARNED(false, "Not a pFamSym");
    const FamilyBase* family = type->getSymbolFamilyBase();
    // Marked before the family is walked. If the family leads back to this type, the walk passes
    // over it instead of packing it twice.
    skipped->insert(type->getId());
    // If the family is already packed, only the elements behind this type's parameter values
    // remain to be collected. Otherwise the replica takes care of them, as it receives the same
    // parameters.
    if (family && skipped->contains(family->getId()))
        collectParamValueElemXCopyCores(source, type->getParams(), skipped, cores);
    else
        addReplicaFamilyToADoc(source, family, type->getParams(), skipped, cores);
    if (!cores)
        return true;

    // Holds what the copy may go on referring to: everything packed or skipped so far, and the
    // elements that the parameter values need.
    kvo::Set<ElementId> kept = *skipped, parents, referenced;
    type->getParams().addDeletionParentsOrCheck(&kept);
    type->addDeletionParentsToSets(nullptr, &parents, nullptr, &referenced);
    // Picks the references that the copy must drop. With 700 and 800 in referenced and only 700 in
    // kept, 800 is dropped. Negative ids are never dropped.
    const kvo::Closure1<ElementId, bool> staysBehind = [&](ElementId id) {
        return id.getInt() >= 0 && referenced.contains(id) && !kept.contains(id);
    };
    Owner<ElementAndGRep> copy = source->copyElemAndGRep(ElemRecAccess(type), &staysBehind);
    // These ids name elements of the source. GenericElemXCopyCore creates new ones in the
    // destination.
    static_cast<FamilySymbol*>(copy->getElement())->quietlyWipePartitionSurrogateAndSlaveTrackerIds();
    // Comes after the cores of the family, whose new ids the type needs in the map.
    cores->append(new GenericElemXCopyCore(std::move(copy)));
    return true;
}

// ---- Packing a family ----------------------------------------------------------------------------------------------

class FamilyReplica {
public:
    FamilyReplica(const ADocument* source, const FamilyBase* family, const FamilyParams& params,
                  kvo::Set<ElementId>* skipped);
    void pack(OwnerArr<ElemXCopyCore>* cores);

private:
    bool isMissing(ElementId id) const;
    void carryNamed(const kvo::Set<ElementId>& ids);
    Owner<ElementAndGRep> copy(const Element& element);
    void warnOfMissing() const;

    const ADocument* m_source;
    const FamilyBase* m_family;
    // Held by reference, which works because the replica lives for a single expression in
    // addReplicaFamilyToADoc.
    const FamilyParams& m_params;
    // Shared with the nested replicas and adders, which all add to it. This is what ends the
    // recursion when families lead back to each other.
    kvo::Set<ElementId>* m_skipped;
    kvo::Set<ElementId> m_ids;      // everything that belongs to the family
    kvo::Set<ElementId> m_parents;  // elements that the copies need
    // Whatever has to exist in the destination before this family's members are remapped.
    OwnerArr<ElemXCopyCore> m_nested;
};

FamilyReplica::FamilyReplica(const ADocument* source, const FamilyBase* family, const FamilyParams& params,
                             kvo::Set<ElementId>* skipped)
    : m_source(source), m_family(family), m_params(params), m_skipped(skipped) {
    m_ids.insert(family->getId());
    for (ElementId id : family->getContents().getIds())
        m_ids.insert(id);
    if (const FamilyDocument* content = family->getFamilyDocument())
        for (const auto& [big, small] : content->getBig2SmallMap())
            m_ids.insert(big);
    params.addDeletionParentsOrCheck(&m_ids);
    // The set is sorted, so this removes the negative ids at its front: {-7, -1, 12, 40} becomes
    // {12, 40}.
    m_ids.erase(m_ids.begin(), m_ids.lower_bound(ElementId(0)));
}

// Copies the family, lets the nested types bring their families, then copies the remaining members
// into one core. With null cores nothing is copied, but m_skipped is still filled in the same
// order.
void FamilyReplica::pack(OwnerArr<ElemXCopyCore>* cores) {
    OwnerArr<ElementAndGRep> elements;
    if (cores) {
        // Must be the first element, because GenericMultiElemXCopyCore expects the family at index
        // 0.
        elements.append(copy(*m_family));
        auto* family = static_cast<FamilyBase*>(elements[0]->getElement());
        // The requested values go into the copy alone; the source family keeps its defaults.
        family->getDefaultParamsForWrite()->assign(m_params);
        if (auto* ours = asKindOf<Family>(family))
            ours->quietlyWipePartitionSurrogateId();
    }
    // The family's id is also in m_ids. Without this mark the second walk below would find the
    // family and start to replicate it again, without end.
    m_skipped->insert(m_family->getId());
    OwnerArr<ElemXCopyCore>* nested = cores ? &m_nested : nullptr;
    // Looks at m_skipped anew for each id, because the work on one element can pack others that
    // come later in m_ids. Core elements are passed over silently, and ids without an element
    // cause a warning.
    const auto forEachLeft = [&](auto work) {
        for (ElementId id : m_ids) {
            const Element* element = m_skipped->contains(id) ? nullptr : m_source->getElement(id);
            if (element && !CoreHelper::isCore_(element))
                work(*element);
            else if (!element && !m_skipped->contains(id))
                A_WARN("Missing Big Elem");
        }
    };
    // Types first, because they bring their families.
    forEachLeft(
        [&](const Element& element) { ElemXCopyCoreAdder::addCores(m_source, &element, nullptr, m_skipped, nested); });
    // Handles what the first walk left. If type 31 brought its family 30, both are already
    // skipped; a nested family that no type brought is packed here with its own default values.
    forEachLeft([&](const Element& element) {
        if (const auto* family = asKindOf<const FamilyBase>(&element))
            addReplicaFamilyToADoc(m_source, family, *family->getDefaultParams(), m_skipped, nested);
        else if (cores)
            elements.append(copy(element));
        m_skipped->insert(element.getId());
    });
    if (!cores)
        return;
    // Waits until all copies are made, because an id that was missing earlier may have been packed
    // since.
    warnOfMissing();
    cores->append(new GenericMultiElemXCopyCore(elements, m_nested));
}

// The answer can change from true to false while packing goes on, since m_skipped grows.
bool FamilyReplica::isMissing(ElementId id) const {
    return id.getInt() >= 0 && !m_ids.contains(id) && !m_skipped->contains(id) && !CoreHelper::isCoreId_(m_source, id);
}

// Project materials and styles are matched by name in the destination, or copied there.
void FamilyReplica::carryNamed(const kvo::Set<ElementId>& ids) {
    // A type from outside is not carried, because its adder would bring its whole family along.
    for (ElementId id : ids)
        if (isMissing(id) && !m_source->getElementAs<FamilySymbol>(id))
            ElemXCopyCoreAdder::addCores(m_source, m_source->getElement(id), nullptr, m_skipped, &m_nested);
}

// References are carried before the copy is made, so that staysBehind finds them in m_skipped and
// keeps them. m_parents collects over all copies, and going through it again is harmless because
// carried ids are no longer missing.
Owner<ElementAndGRep> FamilyReplica::copy(const Element& element) {
    kvo::Set<ElementId> referenced;
    element.addDeletionParentsToSets(nullptr, &m_parents, nullptr, &referenced);
    carryNamed(m_parents);
    carryNamed(referenced);
    // Covers plain references only. A missing parent is not dropped here but reported by
    // warnOfMissing.
    const kvo::Closure1<ElementId, bool> staysBehind = [&](ElementId id) {
        return referenced.contains(id) && isMissing(id);
    };
    return m_source->copyElemAndGRep(ElemRecAccess(&element), &staysBehind);
}

void FamilyReplica::warnOfMissing() const {
    for (ElementId id : m_parents)
        if (isMissing(id))
            A_WARN(AString::format("A Big Element's TDP will not be copied: %d", id.getInt()));
}

}  // namespace

void addReplicaFamilyToADoc(const ADocument* source, const FamilyBase* family, const FamilyParams& params,
                            kvo::Set<ElementId>* skipped, OwnerArr<ElemXCopyCore>* cores) {
    if (!source || !family)
        A_WARN("NULL inputs to addReplicaFamilyToADoc()");
    else
        FamilyReplica(source, family, params, skipped).pack(cores);
}
