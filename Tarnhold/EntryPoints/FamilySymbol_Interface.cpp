// Queries on types for the host, through the module's interface object. For other elements the result is neutral; where
// a call makes no sense, there is also a warning.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Annora/TagNote.h"
#include "Annora/TextNoteData.h"
#include "Family/Family.h"
#include "Formex/CurveLoop.h"
#include "Formex/Geometry.h"
#include "Formex/LoopTools.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Forms/ComplexOpening.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Search/FilteredElementCollector.h"
#include "TovelDB/Views/CategoryTableInterface.h"
#include "Types/FamilySymbol.h"
#include "Types/FamilySymbolPredicate.h"
#include "Types/PartTypeFamily.h"
#include "Upgrades/UnusedTypes.h"

namespace {

// Used where a call for another element makes no sense, hence the warning. Queries that are also
// asked about arbitrary elements use asKindOf directly and stay silent. The deduced pointer keeps
// the constness of the argument.
template <class T>
auto* asType(T* element) {
    auto* type = asKindOf<FamilySymbol>(element);
    if (!type)
        A_WARN("Null pSym.");
    return type;
}

// Includes hidden ones: slaves, and members of families and groups.
template <class T, class Work>
void forAll(const ADocument* doc, Work work) {
    FilteredElementCollector collector(doc);
    // The class restriction is what makes the static_cast below valid: each element that comes
    // back is a T. Since hidden elements are included, the callbacks have to skip slaves
    // themselves where needed.
    collector.ofClass(T::s_GetARunTimeClass()).allowElementsForUpgrade_();
    for (Element* element : collector.getElements())
        work(*static_cast<T*>(element));
}

}  // namespace

Owner<SymbolPredicate> DLLAccess_TarnholdImpl::newFamilySymbolPredicate(ElementId categoryId) {
    return Owner<SymbolPredicate>(new FamilySymbolPredicate(categoryId, false, true));
}

void DLLAccess_TarnholdImpl::orderParameters(ElementId categoryId, Arr<ElementId>* params) {
    PartTypeFamily::orderParameters(categoryId, params);
}

// ---- Types by kind ---------------------------------------------------------------------------------------------

bool DLLAccess_TarnholdImpl::isFamilySymbolRec(const ElemRecAccess* element) {
    // A null record is allowed and gives false. The class is read from the record, without
    // fetching the element.
    return element && element->isElementKindOf(FamilySymbol::s_GetARunTimeClass());
}
bool DLLAccess_TarnholdImpl::isFamilySymbolRec2(const ElemRecAccess* element) { return isFamilySymbolRec(element); }
bool DLLAccess_TarnholdImpl::isFamilySymbolRec3(const ElemRecAccess* element) { return isFamilySymbolRec(element); }
bool DLLAccess_TarnholdImpl::isFamilySymbol(const Element* element) { return asKindOf<FamilySymbol>(element); }
// The sense is reversed: true means that the element is not a type, and in that case there is also
// a warning.
bool DLLAccess_TarnholdImpl::isNotFamilySymbolChecked(const Element* element) { return !asType(element); }

// ---- Data ------------------------------------------------------------------------------------------------------

ElementId DLLAccess_TarnholdImpl::getOwnerInstanceId(const Element* element) {
    const FamilySymbol* type = asType(element);
    return type ? type->getOwnerInstanceId() : ElementId();
}

ElementId DLLAccess_TarnholdImpl::getSymbolFamilyId(const Element* element) {
    const FamilySymbol* type = asType(element);
    return type ? type->getSymbolFamilyId() : ElementId();
}

// Answers whether the host type is a wall, not which type it is. The variant is passed on
// unchanged.
bool DLLAccess_TarnholdImpl::getFamilyHostTypeOfSymbol(const Element* element, int variant) {
    const auto* type = asKindOf<FamilySymbol>(element);
    return type && type->getFamilyHostType(variant) == FamHost::Wall;
}

bool DLLAccess_TarnholdImpl::isStandAloneSymbol(const Element* element) {
    const auto* type = asKindOf<FamilySymbol>(element);
    return type && type->isStandAlone();
}

bool DLLAccess_TarnholdImpl::isSymbolInvalid(const Element* element) {
    const auto* type = asKindOf<FamilySymbol>(element);
    return type && type->isSymbolInvalid();
}

bool DLLAccess_TarnholdImpl::grepHasImproperTags(const Element* element) {
    const auto* type = asKindOf<FamilySymbol>(element);
    return type && type->grepHasImproperTags();
}

bool DLLAccess_TarnholdImpl::symbolQueryAlwaysFalse(const Element* element) {
    // Called just for its warning about a wrong element; the answer does not depend on it.
    asType(element);
    return false;
}

// The array is not copied here, so the pointer must not be used after the type is gone. Null means
// that the element was no type.
const OwnerArr<TagNoteData>* DLLAccess_TarnholdImpl::getTagNotes(const Element* element) {
    const FamilySymbol* type = asType(element);
    return type ? &type->getTagNotes() : nullptr;
}

int DLLAccess_TarnholdImpl::numProfileLoops(const Element* element) {
    const FamilySymbol* type = asType(element);
    return type ? type->numProfileLoops() : 0;
}

const CurveLoop* DLLAccess_TarnholdImpl::getProfileLoop(const Element* element, int index) {
    // A shared empty loop, so the result is not null even for a wrong element or index. It is
    // static because the pointer outlives the call, and callers must not delete it.
    static const CurveLoop kNone;
    const FamilySymbol* type = asType(element);
    if (!type)
        return &kNone;
    // With two loops, 0 and 1 are valid; -1 and 2 get the warning and the empty loop.
    if (index >= 0 && index < type->numProfileLoops())
        return &type->getProfileLoop(index);
    A_WARN("There is no such profile loop");
    return &kNone;
}

int DLLAccess_TarnholdImpl::getNumCuts(const Element* element) {
    const FamilySymbol* type = asType(element);
    return type ? type->getNumCuts() : 0;
}

void DLLAccess_TarnholdImpl::getCut(const Element* element, int index, const CurveLoop** loop, XYZ* direction,
                                    int* refIndex) {
    // The direction is optional: a null pointer is passed on as null and not dereferenced. Without
    // a type none of the outputs is written.
    if (const FamilySymbol* type = asType(element))
        type->getCut(index, loop, direction ? direction->data() : nullptr, refIndex);
}

int DLLAccess_TarnholdImpl::getNumComplexCuts(const Element* element) {
    const FamilySymbol* type = asType(element);
    return type ? type->getNumComplexCuts() : 0;
}

void DLLAccess_TarnholdImpl::getComplexCutInfo(const Element* element, int index, int* refIndex,
                                               const Geometry** cutter, const Geometry** dummyHost,
                                               const kvo::Set<int>** cutFaceTags, Arr<int>* insertionFaceTags) {
    // The outputs stay untouched for another element, so callers should initialize the pointers
    // they pass.
    if (const FamilySymbol* type = asType(element))
        type->getComplexCutInfo(index, refIndex, cutter, dummyHost, cutFaceTags, insertionFaceTags);
}

// ---- Positions -------------------------------------------------------------------------------------------------

bool DLLAccess_TarnholdImpl::getBBox(const Element* element, XYZ* low, XYZ* high) {
    const FamilySymbol* type = asType(element);
    return !type || type->getBBox(low, high);
}

// Both corners are zeroed before the type is looked up, so they hold defined values even if the
// result is false. The document and both pointers must not be null.
bool DLLAccess_TarnholdImpl::getSymbolBBoxById(const ADocument* doc, ElementId typeId, XYZ* low, XYZ* high) {
    *low = *high = XYZ();
    const auto* type = doc->getElementAs<FamilySymbol>(typeId);
    return A_ASSERT(type) && type->getBBox(low, high);
}

void DLLAccess_TarnholdImpl::getOrigin(const Element* element, XYZ* origin) {
    if (const FamilySymbol* type = asType(element))
        type->getOrigin(origin);
}

void DLLAccess_TarnholdImpl::getSymbolMirrorTrf(Trf* trf) { FamilySymbol::getMirrorTrf(trf); }

// ---- Activation and regeneration -------------------------------------------------------------------------------

bool DLLAccess_TarnholdImpl::isActiveFamilySymbol(const Element* element) {
    const auto* type = asKindOf<FamilySymbol>(element);
    return type && type->isActive();
}

void DLLAccess_TarnholdImpl::setFamilySymbolActive(ADocument* doc, Element* element, bool active) {
    auto* type = asKindOf<FamilySymbol>(element);
    // A type already in the wanted state is left alone, so repeated calls do not mark it as
    // touched again.
    if (!type || type->isActive() == active)
        return;
    // The new state is set first, so that it is in place when the type is marked as touched.
    type->setActive(active, doc);
    type->markTouchedAfterParamChange();
}

// Activates the types that the element depends on. Its own content is not affected.
void DLLAccess_TarnholdImpl::activateParentSymbolsOfElement(ADocument* doc, Element* element) {
    // The element must not be null. Its helper, if it has one, can opt out of the whole
    // activation.
    const FamilyHelper* helper = element->getFamilyHelper();
    if (helper && helper->dontActivateParentSymbols())
        return;
    kvo::Set<ElementId> parents;
    // The same set is passed twice, so two groups of parents end up together and an ID that is in
    // both is visited once. The null arguments stand for groups that are not wanted.
    element->addDeletionParentsToSets(nullptr, &parents, nullptr, &parents);
    for (ElementId id : parents) {
        // The element may be among its own parents; it is treated as no type and skipped.
        auto* type = id == element->getId() ? nullptr : doc->getElementAs<FamilySymbol>(id);
        // The last test matters when the element is a family: its own types have it as their
        // family and are left as they are. Slaves and in-place types are not activated either.
        if (type && !type->isASlave() && !type->isInplaceFamSym() && type->getFamilyId() != element->getId())
            setFamilySymbolActive(doc, type, true);
    }
}

void DLLAccess_TarnholdImpl::deactivateUnusedFamilySymbols(ADocument* doc) { deactivateUnusedFamSyms(doc); }

void DLLAccess_TarnholdImpl::markTouchedAfterParamChange(Element* element) {
    if (FamilySymbol* type = asType(element))
        type->markTouchedAfterParamChange();
}

// The atom is written in either case; another element yields a default one.
void DLLAccess_TarnholdImpl::getLastGStepAtom(Atom* atom, const Element* element) {
    const FamilySymbol* type = asType(element);
    *atom = type ? type->getLastGStepAtom() : Atom();
}

// ---- Profiles --------------------------------------------------------------------------------------------------

// The profile of a deck is a single loop; its depth is the height of the loop.
double DLLAccess_TarnholdImpl::getDeckProfileDepth(ElementId profileTypeId, const ControlledConstDocAccess& doc,
                                                   XYZ* box, Owner<CurveLoop>* loop) {
    // The outputs are reset before anything can fail, so a caller never finds a loop or a box from
    // an earlier call.
    if (loop)
        loop->reset();
    // The box must point to two corners: box[0] takes the lower one, box[1] the upper one.
    if (box)
        box[0] = box[1] = XYZ();
    const Element* type = doc->getElement(profileTypeId);
    UV lower, upper;
    // The order of the tests matters: the loop is fetched just when there is exactly one. Its
    // extents are measured along X and Y from the origin, so u is the width and v the height.
    if (!type || numProfileLoops(type) != 1 ||
        computeCurveLoopExtents(*getProfileLoop(type, 0), XYZ(), {1, 0, 0}, {0, 1, 0}, &lower, &upper) != Err_Success) {
        A_WARN("invalid deck profile");
        return 0.0;
    }
    if (box) {
        box[0] = {lower.u, lower.v, 0};
        box[1] = {upper.u, upper.v, 0};
    }
    // The loop belongs to the type, so the caller receives a copy that it owns.
    if (loop)
        *loop = getProfileLoop(type, 0)->copy();
    // With v running from -1.5 to 0.5 the depth is 2.0, wherever the loop lies relative to the
    // origin.
    return upper.v - lower.v;
}

Err DLLAccess_TarnholdImpl::copyProfileLoops(const ControlledConstDocAccess& doc, ElementId profileTypeId,
                                             OwnerArr<CurveLoop>* loops, bool* hasFailed) {
    const auto* type = doc->getElementAs<FamilySymbol>(profileTypeId);
    // Cleared before the type is tested, so a failure leaves an empty list. A type without profile
    // loops also gives an empty list, but with Err_Success.
    loops->clear();
    // The flag is optional and repeats what the return value says. It is set in both cases, so it
    // need not be initialized.
    if (hasFailed)
        *hasFailed = !type;
    if (!type)
        return A_WARNED(Err_Failure, "No fam symbol");
    // Each loop is copied, because the list owns its content while the originals stay with the
    // type.
    for (int i = 0; i < type->numProfileLoops(); ++i)
        loops->append(type->getProfileLoop(i).copy());
    return Err_Success;
}

// ---- Whole documents -------------------------------------------------------------------------------------------

void DLLAccess_TarnholdImpl::getAllTagNoteParamIds(const ADocument* doc, kvo::Set<ElementId>* ids) {
    for (const TagNote* label : FilteredElementCollector::findAllElementsOfType<TagNote>(doc)) {
        Arr<ElementId> params;
        label->getParamIds(&params);
        ids->insert(params.begin(), params.end());
    }
}

void DLLAccess_TarnholdImpl::markSymbolsOfCategoryTypeTouched(ADocument* doc, int categoryType) {
    forAll<FamilySymbol>(doc, [&](FamilySymbol& type) {
        // A type whose category has no information in this document is skipped.
        const CategoryInfo* category = getCategoryInfo(doc, type.getCategoryId());
        if (category && category->m_type == categoryType)
            type.markTouchedAfterParamChange();
    });
}

void DLLAccess_TarnholdImpl::makeCurtainPanelSymbolsConsistent(ADocument* doc) {
    forAll<FamilyInstance>(doc, [&](FamilyInstance& panel) {
        // Leaves just the callback; the loop goes on with the next instance.
        if (!isCurtainPanel(&panel))
            return;
        panel.makeSymbolConsistent(doc);
        // The ID is read after makeSymbolConsistent(), so that a type changed by that call is the
        // one examined here.
        FamilySymbol* type = doc->getElementAs<FamilySymbol>(panel.getComputedSymbolId());
        // Just types without a graphical representation are touched; the others keep theirs.
        if (type && !type->getGRep())
            type->markTouchedAfterParamChange();
    });
}

void DLLAccess_TarnholdImpl::upgradeComplexOpenings(ADocument* doc) {
    forAll<Family>(doc, [&](Family& family) {
        // The contents can hold elements of other kinds. The lookup by class gives null for these,
        // so a family without complex openings is not touched.
        for (const auto& [id, index] : family.getContents())
            if (doc->getElementAs<ComplexOpening>(id))
                family.markAtomTouched(AtomType::Finish);
    });
}

// Names the types that were never named.
void DLLAccess_TarnholdImpl::setDefaultSymbolName(ADocument* doc) {
    // The placeholder text is loaded once, before the loop, and compared with each type.
    const AString unnamed = AString::loadStr(ResourceId("IDS_DEFAULT", 10544));
    forAll<FamilySymbol>(doc, [&](FamilySymbol& type) {
        AString name;
        const Family* family = type.getSymbolFamily();
        // A type counts as unnamed when its name equals the placeholder, however it came by it.
        // Slaves keep their names, and without a family there is nothing to derive a new one from.
        if (type.isASlave() || !family || type.getName(&name) != unnamed)
            return;
        // Overwrites the placeholder that getName() left in the variable.
        family->getDefaultSymbolName(&name, doc);
        type.setName(name);
    });
}

void DLLAccess_TarnholdImpl::addAnnotationSymbolParams(ADocument* doc) {
    forAll<FamilySymbol>(doc, [&](FamilySymbol& type) {
        const ElementId category = type.getCategoryId();
        // The inner parentheses keep the three category tests together under one negation: a type
        // goes on if it matches any of them and is not a slave. Room and area tags are named in
        // addition to the free model tags.
        if (type.isASlave() ||
            !(isFreeModelTagCategory(category) || category == OST_RoomTags || category == OST_AreaTags))
            return;
        type.addParamInt(ARROW_TYPE, 4);
        // The size is taken from the document's annotation setting at the time of the call, so
        // each type gets the same value in one run.
        type.addParamDouble(ARROW_SIZE, annotationSetting(doc, AnnotationSetting::ArrowSize));
    });
}
