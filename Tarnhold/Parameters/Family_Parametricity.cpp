// Switches a family between parametric and non-parametric: what requires it to be parametric, and how its content is
// converted.
#define A_SOURCE "Elem\\Family"
#include "Family/FamDimConstrMgr.h"
#include "Family/Family.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/NPS.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/DbgWarn.h"
#include "Parameters/MakeFamilyNonParametricCB.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ScopesWithoutEffect.h"
#include "TovelDB/Document/WriteAccess.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"

namespace {

bool isArray(const Element* element) { return DLLAccess_Replico::getInstance().isArray(element); }

// A label on any segment is enough. Equal segments count only outside sketches: three equal
// segments without labels give true for a free dimension, but false for one in a sketch.
bool dimensionNeedsParameters(const Dimension& dimension) {
    ElementEvaluatorNested evaluator(32, &dimension);
    const bool inSketch = dimension.getSketchAnyId().getInt() >= 0;
    for (int i = dimension.getNumSegs(evaluator) - 1; i >= 0; --i)
        if (dimension.getSegParamId(evaluator, i) != ElementId() ||
            (!inSketch && dimension.isSegAmongEquals(evaluator, i)))
            return true;
    return false;
}

// An array without a count parameter isn't decided by the first test; it passes on to the others.
bool elementNeedsParameters(const Element* element) {
    if (isArray(element) && DLLAccess_Replico::getInstance().getCountParam(element) != ElementId())
        return true;
    if (const Dimension* dimension = asKindOf<Dimension>(element))
        return dimensionNeedsParameters(*dimension);
    if (NPS::isNonPlanarSketch(element))
        return true;
    const CurveElem* curve = asKindOf<CurveElem>(element);
    // A lock at either end of the curve is enough, hence the test of both 0 and 1.
    return curve && (curve->hasTangentLocks(0) || curve->hasTangentLocks(1));
}

// Clears the labels that dimensionNeedsParameters() looks for. Equality between segments isn't
// touched.
void removeLabels(Dimension& dimension) {
    ElementEvaluator evaluator(&dimension);
    for (int i = dimension.getNumSegs(evaluator) - 1; i >= 0; --i)
        dimension.setSegParamId(evaluator, i, ElementId());
}

void makeContentPlain(Family& family) {
    ADocument* doc = family.getDocument();
    if (FamDimConstrMgr* constraints = family.getFamDimConstrMgr())
        constraints->clearAllConstraints({&family, constraints});
    // Weak dimensions are collected and deleted after the loop, because deleting them inside it
    // could change the contents being iterated over. They get no label removal, since they
    // disappear anyway.
    kvo::Set<ElementId> weakDimensions;
    for (const auto& [id, index] : family.getContents()) {
        Element* element = doc->getElement(id);
        if (Dimension* dimension = asKindOf<Dimension>(element)) {
            if (dimension->isWeak())
                weakDimensions.insert(id);
            else
                removeLabels(*dimension);
        } else if (isArray(element)) {
            DLLAccess_Replico::getInstance().setCountParam(element, ElementId());
        } else if (CurveElem* curve = asKindOf<CurveElem>(element)) {
            curve->unlockTangentJoins_();
        }
    }
    doc->deleteElementsAndChildren(weakDimensions);
}

// If the id doesn't lead to a sketch, the message is still posted, just without elements to show.
void postSketchFailure(ADocument* doc, ElementId sketchId) {
    Owner<FailureMessage> message(new FailureMessage(FamilyFailures::SketchCannotBeAutomaticallyDimensioned));
    if (const Sketch* sketch = asKindOf<Sketch>(doc->getElement(sketchId)))
        message->setRefsToShow(sketch->getElems());
    doc->postError(std::move(message));
}

// A failed sketch doesn't end the conversion. The message is posted, the remaining content is
// still processed, and the error is returned at the end.
Err makeContentParametric(Family& family) {
    ADocument* doc = family.getDocument();
    ElementId failedSketchId;
    Err err = family.autodimFamSketches(true, nullptr, true, false, false, &failedSketchId);
    // The call can report success and still name a sketch that it couldn't dimension. That counts
    // as a failure too.
    if (err == Err_Success && failedSketchId != ElementId())
        err = Err_Failure;
    if (err != Err_Success)
        postSketchFailure(doc, failedSketchId);
    if (family.areDrivenDimsEnabled())
        family.markAtomTouched(AtomType::DrivenDimsRedo, -1);
    for (const auto& [id, index] : family.getContents()) {
        Dimension* dimension = asKindOf<Dimension>(doc->getElement(id));
        // Constraints inside sketches are left out; the ones outside are marked so that they are
        // processed again.
        if (dimension && dimension->isConstraint() && !dimension->getSketchAny())
            dimension->markAtomTouched(AtomType::Finish, -1);
    }
    return err;
}

}  // namespace

// Changes nothing. The family's own requirement is tested first, then the search through the
// content ends at the first element that needs parameters.
bool canMakeFamilyNonParametric(const Family* family) {
    if (family->shouldStayParametric())
        return false;
    for (const auto& [id, index] : family->getContents()) {
        const Element* element = family->getDocument()->getElement(id);
        if (element && elementNeedsParameters(element))
            return false;
    }
    return true;
}

// The direction comes from the family's current flag, so a caller must set the flag before calling
// this. With the old flag, the content would be converted the wrong way.
Err Family::updateFamilyContentsForChangedParametricity() {
    const EarlierCalls::Whole call;
    AllowUnplacedElemAccess unplaced(getDocument());
    if (getIsParametric_())
        return makeContentParametric(*this);
    makeContentPlain(*this);
    return Err_Success;
}

Err MakeFamilyNonParametricCB::operator()(ADocument* doc) const {
    FamilyBase* family = asKindOf<FamilyBase>(doc->getElement(m_familyId));
    // The family is found by id when the callback runs, so it can have been deleted or converted
    // by then. Both cases count as success because no work remains.
    if (!family)
        return A_WARNED(Err_Success, "Family gone - nothing to do!");
    if (!family->isParametric())
        return A_WARNED(Err_Success, "Family already non-parametric - nothing to do!");
    // Must come before the update, which reads this flag.
    family->setIsParametric(false);
    // Whatever error the update returns, the caller receives the single code Err_HostChangeFailed.
    return family->updateFamilyContentsForChangedParametricity() == Err_Success ? Err_Success : Err_HostChangeFailed;
}
