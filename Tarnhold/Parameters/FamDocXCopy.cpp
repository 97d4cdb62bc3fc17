// Built-in and core elements are the same in all documents, so they aren't copied.
#define A_SOURCE "Elem\\FamDocXCopy"
#include "Parameters/FamDocXCopy.h"

#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Copying/CoreHelper.h"
#include "TovelDB/Copying/ElemXCopyCore.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"

// Works in two passes: the elements to copy are first worked out from `source` alone, and
// `destination` is touched only when the cores are applied.
void xCopyParamValueElems(const ADocument* source, const FamilyParams& params, ADocument* destination,
                          kvo::Map<ElementId, ElementId>* idMap) {
    // The keys of the map are source ids, so an element that an earlier copy has entered there is
    // left out of the collection.
    kvo::Set<ElementId> skip;
    for (const auto& [from, to] : *idMap)
        skip.insert(from);
    OwnerArr<ElemXCopyCore> cores;
    collectParamValueElemXCopyCores(source, params, &skip, &cores);
    applyXCopyCores(destination, idMap, cores);
}

void collectParamValueElemXCopyCores(const ADocument* source, const FamilyParams& params, kvo::Set<ElementId>* skip,
                                     OwnerArr<ElemXCopyCore>* cores) {
    for (int i = params.getNumNamedParams() - 1; i >= 0; --i) {
        ParamStorage value;
        const ElementId paramId = params.getNamedParam(source, i, &value);
        // Built-in ids are negative and need no copy. A value of -5, for example, is dropped here,
        // while 0 or 1200 goes on.
        if (value.getStorageType() != StorageTypeEnum::STU_ELEMENTID || value.getElemId().getInt() < 0)
            continue;
        // A null `skip` means that no element is left out.
        if (!skip || !skip->contains(value.getElemId()))
            collectValueElemXCopyCores(source, paramId, value.getElemId(), skip, cores);
    }
}

void collectValueElemXCopyCores(const ADocument* source, ElementId paramId, ElementId valueElemId,
                                kvo::Set<ElementId>* skip, OwnerArr<ElemXCopyCore>* cores) {
    const ParamDef* def = getParamDef(source, paramId);
    // A missing definition or element costs just this one value; the caller's loop goes on with
    // the remaining parameters.
    if (!def) {
        A_WARN("Where is the ParamDef?");
        return;
    }
    const Element* element = source->getElement(valueElemId);
    if (!element) {
        A_WARN("Where is the value element?");
        return;
    }
    if (CoreHelper::isCore_(element))
        return;
    // With null `cores` there is nothing to collect into, so an unsupported element isn't reported
    // then.
    if (!ElemXCopyCoreAdder::addCores(source, element, def, skip, cores) && cores)
        A_WARN(AString::format("ElemXCopyCore not implemented for Element %d %s, ParamId = %d", valueElemId.getInt(),
                               element->getRuntimeClass()->getName(), paramId.getInt()));
}

void applyXCopyCores(ADocument* destination, kvo::Map<ElementId, ElementId>* idMap,
                     const OwnerArr<ElemXCopyCore>& cores) {
    // The cores share one map and run in the order of collection, so ids that one core enters are
    // there for the next.
    for (ElemXCopyCore* core : cores)
        core->addElemToADoc(destination, idMap);
}
