/*
 * Keeps for an element a map from properties to parameters, plus one parameter that picks the
 * element's type, and writes parameter values into the bound elements. Both are held in a
 * ParametrizedPropsCell, which comes into being with the first binding and is dropped by bindProp
 * and bindSymbol when nothing is left in it. The replacing and deleting functions of PEP go
 * through these two, so they share their checks and side effects. In the other direction,
 * BindingIndex leads from a parameter to the elements bound to it, and applyTo then writes the
 * values that differ.
 */
#include "TovelDB/Parameters/PEP.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Document/IndexAppInfo.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Parameters/ParamUsers.h"
#include "TovelDB/Parameters/ParamValues.h"

A_CLASS_DEF(ParametrizedPropsCell, Cell, A_CREATE)
A_FIELDS(ParametrizedPropsCell, 0, A_F(m_bindings), A_F(m_symbolParam))

namespace {

// A null element counts as one without bindings, which is why the query functions below need no
// null check of their own.
const ParametrizedPropsCell* findCell(const Element* element) {
    return element ? element->getCells().getUniqueCell<ParametrizedPropsCell>() : nullptr;
}

// The element must not be null. A missing cell is added here, so call this only once a binding is
// certain to be stored or erased; otherwise an empty cell stays behind.
ParametrizedPropsCell* getCellForWrite(Element* element) {
    if (!findCell(element))
        element->addCell(new ParametrizedPropsCell);
    return element->getCellsForWrite().getUniqueCellFW<ParametrizedPropsCell>();
}

// To be called after anything that may have taken away the last binding. It does nothing if there
// is no cell or if either kind of binding remains.
void removeIfEmpty(Element* element) {
    const ParametrizedPropsCell* cell = findCell(element);
    if (cell && cell->isEmpty())
        element->removeCell(cell);
}

}  // namespace

// ---- The cell --------------------------------------------------------------------------------------------------

const ARuntimeClass* ParametrizedPropsCell::getUniqueCellClassVirtual() const { return s_GetARunTimeClass(); }

void ParametrizedPropsCell::addDeletionParents(const Element*, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                               DependencySets*, kvo::Set<ElementId>* referenced) const {
    // The ids go to one of two sets: to the parents if required elements are asked for, otherwise
    // to the referenced ones. Either pointer may be null, and then nothing is collected.
    kvo::Set<ElementId>* used = args && args->includesRequiredElements() ? parents : referenced;
    if (!used)
        return;
    // Negative ids stand for built-in properties and parameters. No element exists for them, so
    // they can't take part in a deletion.
    for (const auto& [propId, paramId] : m_bindings)
        for (ElementId id : {propId, paramId})
            if (id.getInt() >= 0)
                used->insert(id);
    if (m_symbolParam.getInt() >= 0)
        used->insert(m_symbolParam);
}

bool ParametrizedPropsCell::updateForDeletion(Element* element, UpdateForDeletionArgs*,
                                              const kvo::Closure1<ElementId, bool>& isDeleted, ADocument*) {
    // Built-in ids never count as deleted here, whatever the closure says about them.
    // PEP::updateForDeletion differs in this: it asks the closure about every id.
    auto isGone = [&](ElementId id) { return id.getInt() >= 0 && isDeleted(id); };
    bool isConcerned = isGone(m_symbolParam);
    for (const auto& [propId, paramId] : m_bindings)
        isConcerned |= isGone(propId) || isGone(paramId);
    // The first pass only looks, so that an element whose bindings are unaffected isn't touched.
    if (!isConcerned)
        return false;
    // Has to precede the first change to the bindings.
    element->preTouch();
    std::erase_if(m_bindings, [&](const auto& binding) { return isGone(binding.first) || isGone(binding.second); });
    if (isGone(m_symbolParam))
        m_symbolParam = ElementId();
    // True tells the caller that the cell holds nothing any more. The cell doesn't remove itself.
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
    // The map is in ascending order, so -1 yields the binding with the lowest property id. In an
    // empty map begin() equals end(), and the result is false as for an unknown property.
    auto it = propId == ElementId() ? cell->m_bindings.begin() : cell->m_bindings.find(propId);
    if (it == cell->m_bindings.end())
        return false;
    if (paramId)
        *paramId = it->second;
    return true;
}

// The output is written only if there is a binding. bindSymbol relies on this: its variable keeps
// the value -1 when the type is unbound.
bool PEP::isBoundSymbol(const Element* element, ElementId* paramId) {
    const ParametrizedPropsCell* cell = findCell(element);
    if (!cell || cell->m_symbolParam == ElementId())
        return false;
    if (paramId)
        *paramId = cell->m_symbolParam;
    return true;
}

// Properties bound to family parameters get their values when the family is regenerated.
static void leaveToFamily(const Element* element) {
    ADocument* doc = element->getDocument();
    // Marks the family only; no value is written here. If the element has no document or its
    // family id leads to no family, nothing happens.
    if (auto* family = doc ? doc->getElementAs<FamilyBase>(element->getFamilyId()) : nullptr)
        family->setContentOutdated(true);
}

// Whether the property is shared by all components of the type.
static bool belongsToType(const Element& element, ElementId propId) {
    const ADocument* doc = element.getDocument();
    const auto* type = doc ? doc->getElementAs<ElementType>(element.getTypeId()) : nullptr;
    // Built-in properties (negative ids) are never treated as belonging to the type. For the
    // others, the type's family must know the parameter and not list it as an instance parameter.
    const FamilyBase* family = type && propId.getInt() >= 0 ? type->getSymbolFamilyBase() : nullptr;
    const FamilyParams* params = family ? family->getDefaultParams() : nullptr;
    return params && params->lookup(propId) && !params->isInstanceParam(propId);
}

Err PEP::bindProp(Element* element, ElementId propId, ElementId paramId) {
    if (!element || propId == ElementId())
        return Err_InvalidInput;
    ElementId current;
    const bool isBound = isBoundProp(element, propId, &current);
    // Nothing to do if the same binding exists already, or if a binding is to be removed that
    // doesn't exist. This must come before getCellForWrite, which would add a cell.
    if (isBound ? current == paramId : paramId == ElementId())
        return Err_Success;
    EarlierCalls::settleMoves(element->getDocument());
    // Removal skips the checks below, so a binding can still be removed after its property or
    // parameter has disappeared. The property keeps its present value.
    if (paramId == ElementId()) {
        getCellForWrite(element)->m_bindings.erase(propId);
        removeIfEmpty(element);
        return Err_Success;
    }
    const ADocument* doc = element->getDocument();
    // The element must have the property, and a parameter with an id of 0 or more must exist in
    // the document. Built-in parameters aren't looked up.
    if (ParamStorage own; getParamValue(element, propId, &own) == Err_NotFound ||
                          (doc && paramId.getInt() >= 0 && !doc->getElement(paramId)))
        return Err_NotFound;  // the binding would have no effect
    if (belongsToType(*element, propId))
        return Err_NotInstanceParameter;
    // Adds the binding or overwrites the previous one; a property has at most one parameter.
    getCellForWrite(element)->m_bindings[propId] = paramId;
    leaveToFamily(element);
    // A global parameter already has a value, so it is written at once instead of waiting for a
    // family. The binding is stored by then: an error from setParamValue means that the value was
    // refused, not the binding.
    const auto* global = doc ? doc->getElementAs<const ParamElemGlobal>(paramId) : nullptr;
    return global && global->getValue().getStorageType() != StorageTypeEnum::STU_NONE
               ? setParamValue(element, propId, global->getValue())
               : Err_Success;
}

Err PEP::bindSymbol(Element* element, ElementId paramId) {
    ElementId current;
    if (!element)
        return Err_InvalidInput;
    // The result can be ignored, because `current` stays -1 without a binding. Removing a type
    // binding that doesn't exist therefore ends at the comparison below.
    isBoundSymbol(element, &current);
    if (current == paramId)
        return Err_Success;
    getCellForWrite(element)->m_symbolParam = paramId;
    leaveToFamily(element);
    // Needed when `paramId` is -1 and no property is bound, since the cell is then empty.
    removeIfEmpty(element);
    return Err_Success;
}

// Drops the type binding along with those of the properties. The values stay as they are.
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

// Returns a copy, so callers may bind and unbind while they iterate over it, even if that removes
// the cell.
kvo::Map<ElementId, ElementId> PEP::listPropId2FamParmIdBindings(const Element* element) {
    const ParametrizedPropsCell* cell = findCell(element);
    return cell ? cell->m_bindings : kvo::Map<ElementId, ElementId>();
}

// A parameter that several properties share appears once. BindingIndex uses this set as the
// element's entry, so a new kind of binding has to be added here to be found.
kvo::Set<ElementId> PEP::getBoundParams(const Element* element) {
    kvo::Set<ElementId> ids;
    if (const ParametrizedPropsCell* cell = findCell(element)) {
        for (const auto& [propId, paramId] : cell->m_bindings)
            ids.insert(paramId);
        if (cell->m_symbolParam.isValid())
            ids.insert(cell->m_symbolParam);
    }
    return ids;
}

// Passing -1 as the new parameter removes the bindings, because bindProp and bindSymbol treat it
// that way.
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
    // Both id checks matter. With equal ids, the second call below would remove the binding that
    // was just confirmed, and -1 would make isBoundProp report an arbitrary property's binding.
    if (!isBoundProp(element, oldPropId, &paramId) || oldPropId == newPropId || oldPropId == ElementId())
        return;
    bindProp(element, newPropId, paramId);
    bindProp(element, oldPropId, ElementId());
}

void PEP::updateForDeletion(UpdateForDeletionArgs* args, Element* element,
                            const kvo::Closure1<ElementId, bool>& isDeleted) {
    const ParametrizedPropsCell* cell = findCell(element);
    if (!cell)
        return;
    // `isDeleted` refers to properties here, including built-in ones.
    Arr<ElementId> gone;
    // The ids are collected first because bindProp erases from the map that this loop walks, and
    // removes the cell with its last entry.
    for (const auto& [propId, paramId] : cell->m_bindings)
        if (isDeleted(propId) || isDeleted(paramId))
            gone.append(propId);
    for (int i = 0; i < gone.size(); ++i)
        bindProp(element, gone[i], ElementId());
    // Looks the cell up again through isBoundSymbol, since the loop above may have removed it.
    if (ElementId symbolParam; isBoundSymbol(element, &symbolParam) && isDeleted(symbolParam))
        bindSymbol(element, ElementId());
    (void)args;
}

// ---- A whole family --------------------------------------------------------------------------------------------

namespace {

// Finds the elements of a document with properties bound to a parameter.
class BindingIndex : public IndexAppInfo<BindingIndex, 1003, ParamUsers> {
    A_CLASS(BindingIndex)
public:
    using IndexAppInfo::IndexAppInfo;
    // The parameters under which an element can be found. An element without bindings yields an
    // empty set.
    static kvo::Set<ElementId> getEntry(const Element* element) { return PEP::getBoundParams(element); }
};
A_CLASS_DEF(BindingIndex, AppInfo, A_CREATE)
A_FIELDS(BindingIndex, 0)

// The members of the family bound to any of the parameters, in ascending order.
kvo::Set<ElementId> getBoundMembers(const FamilyBase* family, const Arr<ElementId>& paramIds) {
    kvo::Set<ElementId> members;
    if (!family || !family->getDocument())
        return members;
    // The index covers the whole document, so its hits are narrowed down to the family. It is
    // brought up to date before the lookup. An element bound to several of the parameters appears
    // once in the result.
    const ADocument* doc = family->getDocument();
    const ParamUsers& users = BindingIndex::get(doc).update(doc);
    for (ElementId paramId : paramIds)
        for (ElementId id : users.find(paramId))
            if (family->containsElementId(id))
                members.insert(id);
    return members;
}

// The first error returned by an element, and the parameter whose value caused it.
struct Refusal {
    Err err = Err_Success;
    ElementId paramId;

    // Later errors are dropped, so the error and the parameter stay a matching pair.
    void note(Err result, ElementId valueFrom) {
        if (err == Err_Success && result != Err_Success)
            *this = {result, valueFrom};
    }
};

// Applies the type first, because it determines which properties the element has.
template <class GetWanted>
void applyTo(Element* element, GetWanted getWanted, Refusal* refusal) {
    // `getWanted` returns false for parameters that have no value to apply, and their bindings are
    // skipped. A refused value doesn't stop the loop; the remaining properties are still set.
    ParamStorage wanted;
    ElementId symbolParam;
    // A negative id is no usable type, so the element then keeps the one it has. The same holds if
    // it already has the wanted type.
    if (PEP::isBoundSymbol(element, &symbolParam) && getWanted(symbolParam, &wanted) &&
        wanted.getElemId().getInt() >= 0 && !(element->getTypeId() == wanted.getElemId()))
        refusal->note(element->changeTypeIdInternal(wanted.getElemId(), nullptr, false), symbolParam);
    for (const auto& [propId, paramId] : PEP::listPropId2FamParmIdBindings(element)) {
        ParamStorage current;
        const Err state = getParamValue(element, propId, &current);
        // Skips properties that the element lacks, perhaps since the type change above, and values
        // that are already right, so that unchanged elements aren't written to.
        if (state == Err_NotFound || !getWanted(paramId, &wanted) || (state == Err_Success && current == wanted))
            continue;
        refusal->note(setParamValue(element, propId, wanted), paramId);
    }
}

}  // namespace

int PEP::countFamParamUses(const FamilyBase* family, ElementId paramId, ElementId propId, Arr<ElementId>* elements) {
    int numUses = 0;
    for (ElementId id : getBoundMembers(family, {paramId})) {
        const ParametrizedPropsCell* cell = findCell(family->getDocument()->getElement(id));
        // The type binding counts only if no particular property is asked for. An element with two
        // properties and its type bound to the parameter gives 1 + 1 + 1 = 3 uses, but is appended
        // to `elements` once.
        int numHere = propId == ElementId() && cell->m_symbolParam == paramId;
        for (const auto& [boundProp, boundParam] : cell->m_bindings)
            numHere += boundParam == paramId && (propId == ElementId() || boundProp == propId);
        if (numHere > 0 && elements)
            elements->append(id);
        numUses += numHere;
    }
    return numUses;
}

// The family must have default parameters; they are dereferenced unchecked. All bound members are
// visited even after a refusal, and the first error is returned. `refused` receives -1 if there
// was none.
Err PEP::applyToFamElems(ADocument* doc, FamilyBase* family, ElementId* refused) {
    const FamilyParams& params = *family->getDefaultParams();
    const auto getValue = [&](ElementId paramId, ParamStorage* value) {
        return params.getParam(doc, paramId, value) == Err_Success;
    };
    Refusal first;
    for (ElementId id : getBoundMembers(family, params.listFamParams(true, true)))
        if (Element* element = doc->getElement(id))
            applyTo(element, getValue, &first);
    if (refused)
        *refused = first.paramId;
    return first.err;
}

// The members are gathered before the first replacement, so the rebinding can't disturb the
// iteration.
void PEP::replaceInFamElems(FamilyBase* family, ElementId oldParamId, ElementId newParamId) {
    for (ElementId id : getBoundMembers(family, {oldParamId}))
        replaceFamilyParam(family->getDocument()->getElement(id), oldParamId, newParamId);
}

Err PEP::applyGlobalParam(ADocument* doc, ElementId globalParamId, const ParamStorage& value) {
    // Stays in force until the function returns, and so spans all the changes below.
    const EarlierCalls::Whole call(doc);
    // Bindings to other parameters are turned down by the return value. The value applied is the
    // one passed in, not the one stored in the parameter element.
    const auto getValue = [&](ElementId paramId, ParamStorage* wanted) {
        *wanted = value;
        return paramId == globalParamId;
    };
    Refusal first;
    // A copy, because applying values changes elements while the loop runs. No family filter is
    // applied, so this reaches the whole document.
    const kvo::Set<ElementId> bound = BindingIndex::get(doc).update(doc).find(globalParamId);
    for (ElementId id : bound)
        if (Element* element = doc->getElement(id))
            applyTo(element, getValue, &first);
    return first.err;
}
