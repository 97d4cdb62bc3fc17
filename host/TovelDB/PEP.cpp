// Ties properties of elements in a family to family parameters, and the element's type to one more
// parameter. The ties are kept in a cell on the element, which is added with the first binding and
// removed with the last, so unbound elements carry none. Binding functions look up the current
// state first and write only on a change. applyToFamElems then carries the parameters' default
// values over to the bound elements.
#define A_SOURCE "Param\\PEP"
#include "TovelDB/PEP.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/FamilyBase.h"
#include "TovelDB/FamilyParams.h"
#include "TovelDB/ParamValues.h"

A_CLASS_DEF(ParametrizedPropsCell, Cell, A_CREATE)
A_FIELDS(ParametrizedPropsCell, 0, A_F(m_bindings), A_F(m_symbolParam))

namespace {

const ParametrizedPropsCell* findCell(const Element* element) {
    return element ? element->getCells().getUniqueCell<ParametrizedPropsCell>() : nullptr;
}

// The element must not be null, unlike in findCell.
ParametrizedPropsCell* getCellForWrite(Element* element) {
    if (!findCell(element))
        element->addCell(new ParametrizedPropsCell);
    return element->getCellsForWrite().getUniqueCellFW<ParametrizedPropsCell>();
}

// To be called after a binding is taken away; it keeps the rule that no empty cell remains.
void removeIfEmpty(Element* element) {
    const ParametrizedPropsCell* cell = findCell(element);
    if (cell && cell->isEmpty())
        element->removeCell(cell);
}

}  // namespace

// ---- The cell --------------------------------------------------------------------------------------------------

const ARuntimeClass* ParametrizedPropsCell::getUniqueCellClassVirtual() const { return s_GetARunTimeClass(); }

void ParametrizedPropsCell::addDeletionParents(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>* parents,
                                               DependencySets*, kvo::Set<ElementId>* referenced) const {
    // Ids count as references if the caller collects those, otherwise as parents.
    kvo::Set<ElementId>* used = referenced ? referenced : parents;
    // Negative ids are built in and can't be deleted, so they are left out: for property -200
    // bound to parameter 57, only 57 is added.
    for (const auto& [propId, paramId] : m_bindings)
        for (ElementId id : {propId, paramId})
            if (id.getInt() >= 0)
                used->insert(id);
    if (m_symbolParam.getInt() >= 0)
        used->insert(m_symbolParam);
}

bool ParametrizedPropsCell::updateForDeletion(Element* element, UpdateForDeletionArgs*,
                                              const kvo::Closure1<ElementId, bool>& isDeleted, ADocument*) {
    auto isGone = [&](ElementId id) { return id.getInt() >= 0 && isDeleted(id); };
    bool isConcerned = isGone(m_symbolParam);
    // Looks before it changes anything, so that an element that loses no binding is not touched.
    for (const auto& [propId, paramId] : m_bindings)
        isConcerned |= isGone(propId) || isGone(paramId);
    if (!isConcerned)
        return false;
    element->preTouch();
    std::erase_if(m_bindings, [&](const auto& binding) { return isGone(binding.first) || isGone(binding.second); });
    if (isGone(m_symbolParam))
        m_symbolParam = ElementId();
    // True once the last binding has gone and the cell has nothing left to hold.
    return isEmpty();
}

// ---- Bindings --------------------------------------------------------------------------------------------------

bool PEP::isBoundAny(const Element* element) {
    const ParametrizedPropsCell* cell = findCell(element);
    return cell && !cell->isEmpty();
}

bool PEP::isBoundProp(const Element* element, ElementId propId, ElementId* paramId) {
    const ParametrizedPropsCell* cell = findCell(element);
    if (!cell)
        return false;
    // An invalid propId asks for any binding and gets the first in the map. Callers that mean one
    // property must rule that value out themselves, as replacePropId does.
    auto it = propId == ElementId() ? cell->m_bindings.begin() : cell->m_bindings.find(propId);
    if (it == cell->m_bindings.end())
        return false;
    if (paramId)
        *paramId = it->second;
    return true;
}

bool PEP::isBoundSymbol(const Element* element, ElementId* paramId) {
    const ParametrizedPropsCell* cell = findCell(element);
    if (!cell || cell->m_symbolParam == ElementId())
        return false;
    if (paramId)
        *paramId = cell->m_symbolParam;
    return true;
}

// An invalid paramId removes the binding.
Err PEP::bindProp(Element* element, ElementId propId, ElementId paramId) {
    if (!element || propId == ElementId())
        return Err_InvalidInput;
    ElementId current;
    const bool isBound = isBoundProp(element, propId, &current);
    // Nothing to do if the property already has this parameter, or if an unbound one is to be
    // unbound. Returning here also avoids creating a cell just to erase from it.
    if (isBound ? current == paramId : paramId == ElementId())
        return Err_Success;
    if (paramId == ElementId()) {
        getCellForWrite(element)->m_bindings.erase(propId);
        removeIfEmpty(element);
    } else {
        getCellForWrite(element)->m_bindings[propId] = paramId;
    }
    return Err_Success;
}

Err PEP::bindSymbol(Element* element, ElementId paramId) {
    ElementId current;
    if (!element)
        return Err_InvalidInput;
    // Leaves current invalid if there is no binding, so unbinding an unbound type ends at the
    // comparison below.
    isBoundSymbol(element, &current);
    if (current == paramId)
        return Err_Success;
    getCellForWrite(element)->m_symbolParam = paramId;
    // Has an effect only when the type was unbound and no property binding is left.
    removeIfEmpty(element);
    return Err_Success;
}

void PEP::clearBindings(Element* element) {
    if (const ParametrizedPropsCell* cell = findCell(element))
        element->removeCell(cell);
}

Arr<ElementId> PEP::listParametrizedPropIds(const Element* element) {
    Arr<ElementId> ids;
    if (const ParametrizedPropsCell* cell = findCell(element))
        for (const auto& [propId, paramId] : cell->m_bindings)
            ids.append(propId);
    return ids;
}

// Returns a copy, so callers can rebind or unbind while they loop over it.
kvo::Map<ElementId, ElementId> PEP::listPropId2FamParmIdBindings(const Element* element) {
    const ParametrizedPropsCell* cell = findCell(element);
    return cell ? cell->m_bindings : kvo::Map<ElementId, ElementId>();
}

// An invalid newParamId removes the bindings to the old parameter, since it is passed on to
// bindSymbol and bindProp.
void PEP::replaceFamilyParam(Element* element, ElementId oldParamId, ElementId newParamId) {
    ElementId symbolParam;
    if (isBoundSymbol(element, &symbolParam) && symbolParam == oldParamId)
        bindSymbol(element, newParamId);
    for (const auto& [propId, paramId] : listPropId2FamParmIdBindings(element))
        if (paramId == oldParamId)
            bindProp(element, propId, newParamId);
}

void PEP::replacePropId(Element* element, ElementId oldPropId, ElementId newPropId) {
    ElementId paramId;
    // Equal ids must stop here: binding would change nothing and the unbinding after it would then
    // delete the binding.
    if (!isBoundProp(element, oldPropId, &paramId) || oldPropId == newPropId || oldPropId == ElementId())
        return;
    // Binding the new property first keeps the cell from becoming empty and being removed in
    // between. A binding that the new property already had is overwritten.
    bindProp(element, newPropId, paramId);
    bindProp(element, oldPropId, ElementId());
}

void PEP::updateForDeletion(UpdateForDeletionArgs* args, Element* element,
                            const kvo::Closure1<ElementId, bool>& isDeleted) {
    const ParametrizedPropsCell* cell = findCell(element);
    if (!cell)
        return;
    // The predicate names properties here, built-in ones too.
    Arr<ElementId> gone;
    // The ids are collected first because bindProp erases from this map and may remove the cell
    // itself. Unlike in the cell's own method, negative ids are tested too.
    for (const auto& [propId, paramId] : cell->m_bindings)
        if (isDeleted(propId) || isDeleted(paramId))
            gone.append(propId);
    for (int i = 0; i < gone.size(); ++i)
        bindProp(element, gone[i], ElementId());
    if (ElementId symbolParam; isBoundSymbol(element, &symbolParam) && isDeleted(symbolParam))
        bindSymbol(element, ElementId());
    (void)args;
}

// ---- A whole family --------------------------------------------------------------------------------------------

int PEP::countFamParamUses(const FamilyBase* family, ElementId paramId, ElementId propId, Arr<ElementId>* elements) {
    const ADocument* doc = family ? family->getADocument() : nullptr;
    int numUses = 0;
    if (!doc)
        return 0;
    for (const auto& [id, index] : family->getContents()) {
        const ParametrizedPropsCell* cell = findCell(doc->getElement(id));
        if (!cell)
            continue;
        // The type binding counts only when no property is named. If parameter 57 drives the type
        // and two properties, the element adds 3 uses, or 1 when one of those properties is asked
        // for; it is listed once either way.
        int numHere = propId == ElementId() && cell->m_symbolParam == paramId;
        for (const auto& [boundProp, boundParam] : cell->m_bindings)
            numHere += boundParam == paramId && (propId == ElementId() || boundProp == propId);
        if (numHere > 0 && elements)
            elements->append(id);
        numUses += numHere;
    }
    return numUses;
}

Err PEP::applyToFamElems(ADocument* doc, FamilyBase* family) {
    const FamilyParams& params = *family->getDefaultParams();
    Err firstError = Err_Success;
    // Remembers the first error but lets the loop go on, so one failing element does not hold back
    // the others.
    auto keep = [&](Err err) {
        if (firstError == Err_Success)
            firstError = err;
    };
    // The ids are taken before any element changes, so the loop does not depend on the contents
    // staying the same.
    const Arr<ElementId> members = family->getContents().getIds();
    for (int i = 0; i < members.size(); ++i) {
        Element* element = doc->getElement(members[i]);
        if (!isBoundAny(element))
            continue;
        ParamStorage wanted;
        ElementId symbolParam;
        // The type comes first, so that the properties below are compared with and written to the
        // element as its new type leaves it. A parameter without a valid type id, or with the
        // present type, changes nothing.
        if (isBoundSymbol(element, &symbolParam) && params.getParam(doc, symbolParam, &wanted) == Err_Success &&
            wanted.getElemId().getInt() >= 0 && !(element->getTypeId() == wanted.getElemId()))
            keep(element->changeTypeIdInternal(wanted.getElemId(), nullptr, false));
        for (const auto& [propId, paramId] : listPropId2FamParmIdBindings(element)) {
            ParamStorage current;
            // A parameter without a default value is passed over and not reported as an error.
            if (params.getParam(doc, paramId, &wanted) != Err_Success)
                continue;
            // Equal values are not written again. If the present value can't be read, the write is
            // still tried and its error is kept.
            if (getParamValue(element, propId, &current) == Err_Success && current == wanted)
                continue;
            keep(setParamValue(element, propId, wanted));
        }
    }
    return firstError;
}
