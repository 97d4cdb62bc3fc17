// Finds and deletes damaged elements of a document, for instance after a faulty save.
#define A_SOURCE "Elem\\DebugLoad"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/Sketch.h"
#include "Kernova/Views/Controls.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/ResourceId.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Search/ElemRecIterTest.h"
#include "TovelDB/Transactions/Transaction.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

namespace {

// ---- Damaged elements ----------------------------------------------------------------------------------------------

// Null if the element is intact.
const char* findFault(const ADocument& doc, const Element& element) {
    if (asKindOf<const WallEndControl>(&element) || asKindOf<const CurveElemEndControl>(&element) ||
        asKindOf<const DimControl>(&element))
        return "Always transient element";
    if (const CurveDriver* driver = element.getCurveDriver()) {
        const auto* wall = asKindOf<const VWall>(&element);
        const auto* line = asKindOf<const CurveElem>(&element);
        XYZ start, end;
        if (driver->getCurve() && !driver->getEnds(&start, &end) && vecAlmostEqual(start, {-1000, 0, 0}) &&
            vecAlmostEqual(end, {1000, 0, 0}))
            return "Dummy element";
        return wall && !wall->isValid_(true, nullptr) ? "Wall without height"
               : line && !line->getSketchPlane()      ? "Curve without sketchPlane"
                                                      : nullptr;
    }
    if (const auto* sketch = asKindOf<const Sketch>(&element)) {
        if (!sketch->isUsed() || sketch->getUser())
            return nullptr;
        if (DebugModes::DebugCorruptFiles)
            stdOut().printf("Sketch:%d with missing user:%d is being deleted\n", sketch->getId().getInt(),
                            sketch->getUserId().getInt());
        return "Sketch with missing user";
    }
    if (const auto* dimension = asKindOf<const Dimension>(&element)) {
        ElementEvaluator evaluator(11, dimension);
        for (int i = 0; i < dimension->getNumWitnessRefs(evaluator); ++i) {
            const Ref* witness = dimension->getWitnessRef(evaluator, i);
            const GeomRef* ref = witness ? witness->getDefiningGeomRef() : nullptr;
            const ElementId id = ref ? ref->getElementId() : ElementId();
            if (id.getInt() < 0 || doc.getElement(id))
                continue;
            if (DebugModes::DebugCorruptFiles)
                stdOut().printf("Dimension:%d with missing reference:%d is being deleted\n",
                                dimension->getId().getInt(), id.getInt());
            return "Dimension with missing reference";
        }
    }
    return nullptr;
}

// ---- Trial runs ----------------------------------------------------------------------------------------------------

class OnlyElement : public ElemRecIterTest {
public:
    explicit OnlyElement(ElementId id) : m_id(id) {}
    bool operator()(const ElemRecAccess* record) const override { return record->id() == m_id; }

private:
    ElementId m_id;
};

class IsMissing : public kvo::Closure1<ElementId, bool> {
public:
    explicit IsMissing(const ADocument* doc) : m_doc(doc) {}
    bool operator()(ElementId id) const override { return id.getInt() >= 0 && !m_doc->getElement(id); }

private:
    const ADocument* m_doc;
};

bool reportMissingRefs(const Element& element, const kvo::Set<ElementId>& parents, const char* kind,
                       ADumpContext& out) {
    const IsMissing isMissing(element.getDocument());
    bool found = false;
    for (const ElementId id : parents)
        if (isMissing(id)) {
            out.printf("id = %d %s misses %s:%d\n", element.getId().getInt(), element.debugGetClassName(), kind,
                       id.getInt());
            found = true;
        }
    return found;
}

// Removes references to missing elements. False if the element can't exist without them.
bool forgetMissing(ADocument* doc, Element* element) {
    Transaction forgetting({A_SOURCE, __LINE__}, doc, ResourceId("IDS_DELETE_MENU", 8347), 1);
    const ElementId id = element->getId();
    UpdateForDeletionArgs args;
    element->preTouch();
    element->updateForDeletion(&args, IsMissing(doc), doc);
    addDetermStepsToRegen(element, doc, nullptr);
    return forgetting.commit() == Err_Success && doc->getElement(id) == element;
}

bool missesParents(ADocument* doc, Element* element, ADumpContext& out) {
    kvo::Set<ElementId> total, partial, ofSteps;
    element->addDeletionParentsToSets(nullptr, &total, nullptr, &partial);
    if (reportMissingRefs(*element, partial, "partialParent", out) && !forgetMissing(doc, element))
        return true;
    const OwnerArr<RegenStep> steps = element->getDetermRegenStepsPublic();
    for (RegenStep* step : steps) {
        Arr<Atom> parents;
        step->getParents(doc, &parents);
        for (const Atom& atom : parents)
            ofSteps.insert(atom.getElementId());
    }
    const bool missesTotal = reportMissingRefs(*element, total, "totalParent", out);
    return reportMissingRefs(*element, ofSteps, "regenParent", out) || missesTotal;
}

// Regenerates the element on its own and rolls the change back.
Err testElement(ADocument* doc, ElementId id, ADumpContext& out) {
    Element* element = doc->getElement(id);
    if (!element) {
        out.printf("id = %d NULL element\n", id.getInt());
        return Err_NotFound;
    }
    if (missesParents(doc, element, out))
        return Err_NotFound;
    Transaction trial({A_SOURCE, __LINE__}, doc, ResourceId("IDS_REGENERATING", 38806), 1);
    addDetermStepsToRegen(element, doc, nullptr);
    const OnlyElement test(id);
    const Err result = doc->regenerate(RegenerateOptions("testElement"), &test);
    const bool isMoribund = element->isMoribund();
    if (result || isMoribund)
        out.printf("%sid = %d %s err:%d\n", !result ? "(moribund) " : "", id.getInt(), element->debugGetClassName(),
                   result);
    trial.setEndOptions(EndUndoTransactionOptions(true));
    return result;
}

}  // namespace

void DLLAccess_TarnholdImpl::deleteInvalidSketchElements(ADocument* doc) {
    Arr<ElementId> invalid;
    for (const ElementId id : doc->getAllElementIds())
        if (const char* fault = findFault(*doc, *doc->getElement(id))) {
            stdOut().printf("Element %d is deleted: %s\n", id.getInt(), fault);
            invalid.append(id);
        }
    if (!invalid.empty())
        doc->deleteElementsAndChildren(invalid);
}

bool DLLAccess_TarnholdImpl::dumpFamilyMembers(ADocument* doc, ElementId id, ADumpContext& out) {
    if (!doc->getElementAs<Family>(id))
        return false;
    out.printf("\n***FamilyInstances of family:%d\n", id.getInt());
    for (const ElementId each : doc->getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()))
        if (const FamilySymbol* type = doc->getElementAs<FamilyInstance>(each)->getComputedSymbol();
            type && type->getSymbolFamilyId() == id)
            out.printf(" %d", each.getInt());
    out.printf("\n***FamilySymbols of family:%d\n", id.getInt());
    for (const ElementId each : doc->getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()))
        if (doc->getElementAs<FamilySymbol>(each)->getSymbolFamilyId() == id)
            out.printf(" %d", each.getInt());
    out.printf("\n");
    out.Flush();
    return true;
}

void DLLAccess_TarnholdImpl::checkDeleteInvalidElements(ADocument* doc) {
    ADumpContext& out = stdOut();
    out.printf("Begin checkDeleteInvalidElements: startId:%d, endId:%d\n", -1, -1);
    const auto ids = doc->getAllElementIds();
    TransactionGroup oneStep({A_SOURCE, __LINE__}, doc, AString::loadStr({"IDS_DELETE_MENU", 8347}));
    Arr<ElementId> invalid;
    for (const ElementId id : ids)
        if (testElement(doc, id, out))
            invalid.append(id);
    if (!invalid.empty()) {
        out.printf("startId:%d, endId:%d, nElem:%d, nInvalid:%d, del:%d\n", -1, -1, int(ids.size()), invalid.size(), 1);
        Transaction transaction({A_SOURCE, __LINE__}, doc, ResourceId("IDS_DELETE_MENU", 8347), 1);
        doc->clearRegenSteps();
        doc->deleteElementsAndChildren(invalid);
        if (DebugModes::LoadCorruptFiles)
            doc->clearRegenSteps();
        if (!DebugModes::LoadCorruptFiles &&
            doc->regenerate(RegenerateOptions("DLLAccess_TarnholdImpl::checkDeleteInvalidElements")))
            out.printf("deletion aborted because of regen failure\n");
        else
            transaction.commit();
    }
    oneStep.commit();
    if (!invalid.empty())
        doc->updateAllViews(nullptr, 0, nullptr);
    out.printf("end of checkDeleteInvalidElements\n");
    out.Flush();
}
