// The atoms and steps of a family, and the steps that the regeneration guesses when a plane or dimension of the family
// document is touched.
#include "Constraints/RefPlaneConstraints.h"
#include "Family/FamDimConstrMgr.h"
#include "Family/Family.h"
#include "Family/FamilySubstitutionMarkerCell.h"
#include "Formex/Plane.h"
#include "Kernova/Datums/DatumPlane.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/VecOps.h"
#include "Parameters/MakeFamilyNonParametricCB.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ScopesWithoutEffect.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Regeneration/RegenHelper.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"

// Tells regeneration which atoms a family has, which steps compute them and which extra steps a
// touched plane or dimension calls for. FamilyRegenHelper mostly forwards to the Family that holds
// it, and adds a cleanup before regeneration and a check of the host face after it. Fixed steps
// come from getDetermRegenSteps, depending on the family's state. Guessed steps depend on what the
// repository already has as touched: they are added if FamilyOrder is touched and RefPlaneSolve is
// not. getSymbolParentAtoms looks outward instead and collects the atoms outside the family on
// which its types depend.
#define A_SOURCE "Elem\\Family"

namespace {

// After the transaction, makes a family non-parametric if its content no longer needs parameters.
class AdjustFamParametricityRegenStep : public RegenStep {
public:
    explicit AdjustFamParametricityRegenStep(ElementId family) : RegenStep(AtomType::FamilyParametricity, family) {}
    // Serves two calls. With `parents` given, `family` stays null and the step reports success
    // without adding a parent; the checks below run only on execution.
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        auto* family = parents ? nullptr : doc->getElementAs<Family>(getElementId());
        if (!family || !family->getIsParametric_() || !canMakeFamilyNonParametric(family))
            return Err_Success;
        // Executing the step leaves the family as it is and just posts the callback. The callback
        // gets the id, not the pointer found here.
        doc->postAfterExecutionCallback(
            Owner<AfterExecutionCallback>(new MakeFamilyNonParametricCB(getElementId())),
            Owner<FailureMessage>(new FailureMessage(FamilyFailures::FailedToBecomeNonParametric)));
        return Err_Success;
    }
};

class FamilyRegenHelper : public FamilyBaseRegenHelper {
public:
    explicit FamilyRegenHelper(Family* family) : FamilyBaseRegenHelper(family), m_family(family) {}

    void getConstrainedElements(Arr<ElementId>* ids) const override { m_family->getConstrainedElements(ids); }
    // Guesses are made in mode 0 only. In other modes the repository is left alone and false is
    // returned.
    bool getConstraintStepsGuessed(const Atom& atom, RegenStepRepository* repository, bool*, int mode) override {
        return mode == 0 && m_family->getConstraintStepsGuessed(atom, repository);
    }
    // Adds one exception to the base rule: the name of this family itself may be touched. Names of
    // other elements still depend on the base class.
    bool allowAtomToBeTouched(const ADocument* doc, const Atom& atom, const CollectedAtoms& collected) const override {
        return FamilyBaseRegenHelper::allowAtomToBeTouched(doc, atom, collected) ||
               (atom.getType() == AtomType::ElemName && atom.getElementId() == m_family->getId());
    }
    bool shouldRegenerateImmediately(const Atom& atom) const override {
        // The order matters: the manager is not asked for, let alone dereferenced, unless driven
        // dimensions are enabled.
        return m_family->areDrivenDimsEnabled() && m_family->getFamDimConstrMgr()->shouldRegenerateImmediately(atom);
    }
    Err preRegenUpdate(ADocument* doc) override;
    Err postRegenCheck(ADocument* doc, const kvo::Set<ElementId>& regenerated) override;

private:
    Family* m_family;
};

Err FamilyRegenHelper::preRegenUpdate(ADocument* doc) {
    // A leftover marker is reported but doesn't stop the regeneration. It is removed before the
    // base class does its own preparation.
    if (const Cell* marker = getFamilySubstitutionMarkerCell(m_family)) {
        A_WARN("It was expected that this Family will be deleted by now!");
        m_family->removeCell(marker);
    }
    return FamilyBaseRegenHelper::preRegenUpdate(doc);
}

// The host face of a face-based family must be perpendicular to an axis of the coordinate system in which its types are
// created.
Err FamilyRegenHelper::postRegenCheck(ADocument* doc, const kvo::Set<ElementId>& regenerated) {
    const GeomRef* face = m_family->getHostFaceGeomRef();
    // A host that was not regenerated this time is not checked again, so its error isn't posted
    // anew by each regeneration.
    if (face && face->getElementId().isValid() && regenerated.count(face->getElementId())) {
        const Element* host = doc->getElement(face->getElementId());
        Plane plane;
        // getPlaneFromGeomRef returns non-zero on failure, hence the negation. A missing host or a
        // failed plane counts as bad, and the short circuit keeps `plane` from being read before
        // it is filled. The normal has to lie along Y or Z: (0, 0, 1) passes, (1, 0, 0) doesn't.
        const bool isGood =
            A_ASSERT(host) && !host->getPlaneFromGeomRef(*face, &plane, nullptr) &&
            (vecsAreParallel(plane.getNorm(), {0, 1, 0}) || vecsAreParallel(plane.getNorm(), {0, 0, 1}));
        if (!isGood) {
            Owner<FailureMessage> failure(new FailureMessage(FamilyFailures::DummyHostMustBePerpendicularToXY));
            failure->setRefsToShow(face->getElementId());
            // The error reaches the user through the document, not through the return value. The
            // steps below still run, and the function returns Err_Success.
            doc->postError(std::move(failure));
        }
    }
    // Skipped if `doc` is not its own main document, so that regenerating such a document leaves
    // the collected atoms in place.
    if (m_family->getFamilyDocument() && doc->getMainDocument() == doc)
        m_family->getFamilyDocument()->clearCollectedAtoms(m_family->getDocument());
    m_family->checkAndJournalContentDocCorruption();
    return Err_Success;
}

}  // namespace

// Lists the atoms regardless of the current state. FamilyParametricity, for example, is included
// even if getDetermRegenSteps adds no step for it.
void Family::getAllAtoms(Arr<Atom>* atoms) const {
    static constexpr int types[] = {AtomType::RefPlaneSolve,        AtomType::FamilyOrder,
                                    AtomType::FamilyParametricity,  AtomType::DrivenDimsRedo,
                                    AtomType::DrivenDims,           AtomType::DimDriverUpdate,
                                    AtomType::DimsFromFamily,       AtomType::DrivenDimsEval,
                                    AtomType::HasLabeledDimensions, AtomType::FixedSketchCurves};
    for (int type : types)
        atoms->append(Atom(type, getId()));
    FamilyBase::getAllAtoms(atoms);
}

// The result depends on the family's state at the time of the call, so it can differ between two
// regenerations. The new steps pass to the caller, who has to delete them.
void Family::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    // Applies to the family that owns the document, not to other families inside it.
    if (getDocument() && getDocument()->getOwnerFamilyId() == getId())
        steps->append(new AdjustFamParametricityRegenStep(getId()));
    if (canRedoFamDimDriver())
        steps->append(new RedoFamDrivenDimsStep(getId()));
    if (canUpdateFamDimDriver())
        steps->append(new UpdateFamDimDriverStep(getId()));
    if (trackingLabeledDimensions())
        steps->append(new HasLabeledDimensionsRegenStep(getId()));
    FamilyBase::getDetermRegenSteps(steps);
}

RegenHelper* Family::getRegenHelper() { return makeOnce<FamilyRegenHelper>(m_oRegenHelper, this); }

// Goes through the non-const overload, so even a call on a const family can create the helper.
const RegenHelper* Family::getRegenHelper() const { return const_cast<Family*>(this)->getRegenHelper(); }

// ---- Constraints between reference planes -------------------------------------------------------------------------

void Family::getConstrainedElements(Arr<ElementId>* ids) const {
    // The family lists itself because its own DimensionValue atoms can also lead to guessed steps,
    // see getConstraintStepsGuessed.
    ids->append(getId());
    const AllowExpansionForReason expansion(0, 3);
    for (const Element* element : getPlanesAndTies(*this))
        if (isSolvedPlane(element, isNew2010()) ||
            isConstrainingDimension(element->getId(), getDocument(), isNew2010(), nullptr, nullptr))
            ids->append(element->getId());
    // The host counts as well; postRegenCheck tests its face once it has been regenerated.
    if (const GeomRef* face = getHostFaceGeomRef())
        ids->append(face->getElementId());
}

// Returns true if the atom led to steps, false if it is of no concern here or the steps could not
// be added. Driven dimensions come first, and their success ends the search before the state of
// the planes is looked at.
bool Family::getConstraintStepsGuessed(const Atom& atom, RegenStepRepository* repository) {
    if (propagateToUpdateFamDrivenDimsStep(atom, repository))
        return true;
    ADocument* doc = getDocument();
    if (repository->isAtomTouched(Atom(AtomType::RefPlaneSolve, getId()), doc))
        return false;  // the planes will be solved anyway
    if (!repository->isAtomTouched(Atom(AtomType::FamilyOrder, getId()), doc))
        return false;  // the family is not being regenerated as a family document
    const Element* element = doc->getElement(atom.getElementId());
    // A solved plane passes with any type of atom. Anything else needs a DimensionValue atom,
    // which must belong to the family itself or to a dimension that constrains planes. The
    // appearance of a dimension, for instance, is turned down here.
    if (!isSolvedPlane(element, isNew2010())) {
        if (atom.getType() != AtomType::DimensionValue)
            return false;
        if (atom.getElementId() != getId() &&
            !(element && isConstrainingDimension(atom.getElementId(), doc, isNew2010(), repository, nullptr)))
            return false;
    }
    // Splits the planes into three groups that are treated differently: dummies need no work, free
    // planes are updated one by one, and the rest are solved together. With one dummy and two free
    // planes, four steps are added: one, two and the common one.
    RefPlaneClasses planes = classifyFamRefPlanes(this, repository);
    OwnerArr<RegenStep> steps;
    // These planes still get a step for their DatumPlane atom, although it has nothing to compute.
    for (ElementId id : planes.dummySketchPlanes)
        steps.append(new DoNothingStep(AtomType::DatumPlane, id));
    for (ElementId id : planes.freePlanes) {
        steps.append(new UpdateRefPlaneFromFamilyStep(id, getId()));
        // Has to follow the append directly, since it marks whichever step is last in the array.
        AmbiguousRegenStepAccess::setAmbiguous(steps.back());
    }
    // Moves the input out of `planes`, so solveInput must not be used after this.
    steps.append(new FamilyRefPlanesStep(getId(), std::move(planes.solveInput)));
    // addSteps returns non-zero on failure, which the caller sees as an atom that was not handled.
    return !repository->addSteps(steps, doc);
}

// ---- External dependencies of in-place and ad hoc types -----------------------------------------------------------

void Family::getSymbolParentAtoms(Arr<Atom>* out) const {
    const bool isVerbose = DebugModes::Family__getSymbolParentAtoms_Verbose;
    if (isVerbose)
        dbgOut().printf("\nInside Family__getSymbolParentAtoms of Family [[%s]] id = %d\n", getName().c_str(),
                        getId().getInt());
    // Merely a warning; the atoms are collected for a loaded family too.
    if (!isInPlace() && !isAdHoc())
        A_WARN("Did not expect a Loaded Family.");
    Arr<ElementId> dummyIds;
    getDummyRefIds(&dummyIds);
    ADocument* doc = getDocument();
    // Shared by all elements and steps, so a parent that several steps report is added once.
    kvo::Set<Atom> taken;
    // If no class has this name, `extent` is null and no element is left out because of its class.
    const ARuntimeClass* extent = ARuntimeClass::findClassByPersistentName("ExtentElem");
    for (ElementId id : getOutOfFamilyRefs()) {
        const Element* element = dummyIds.contains(id) ? nullptr : doc->getElement(id);
        if (!element || (extent && element->isKindOf(extent)))
            continue;
        // The array owns the steps, so they live until the end of this round.
        const OwnerArr<RegenStep> steps = element->getDetermRegenStepsPublic();
        for (RegenStep* step : steps) {
            // What just the appearance depends on doesn't become a parent of the types.
            if (step->getAtom().getType() == AtomType::Appearance)
                continue;
            Arr<Atom> parents;
            step->getNonAutoFinishParents(doc, &parents);
            const int firstNew = out->size();
            for (const Atom& atom : parents) {
                const ElementId parentId = atom.getElementId();
                // Parents inside the family are dropped, as the types depend on those anyway, but
                // dummies are kept even if the family contains them. A parent dropped for being
                // inside isn't entered in `taken`.
                if ((!dummyIds.contains(parentId) && containsElementId(parentId)) || !taken.insert(atom).second)
                    continue;
                // For a datum plane, the dependency is on the plane's DatumPlane atom instead of
                // its geometry step. The element stays the same.
                const bool isPlane = atom.getType() == AtomType::GeomStep && doc->getElementAs<DatumPlane>(parentId);
                out->append(isPlane ? Atom(AtomType::DatumPlane, parentId) : atom);
            }
            // Steps that contributed nothing new are left out of the debug output.
            if (!isVerbose || out->size() == firstNew)
                continue;
            AString name;
            step->getAtom().appendDbgStringForAtom(&name);
            step->appendStepName(&name);
            dbgOut().printf("Step %s added these parents:\n", name.c_str());
            auto indent = dbgOut().addIndent(3);
            for (int i = firstNew; i < out->size(); ++i)
                dbgOut().printf("%s\n", (*out)[i].asString().c_str());
        }
    }
}
