/*
 * Joins forms into one shape and keeps that shape up to date. The link is stored on both sides:
 * the combination lists its members by number, and each member holds the combination's id, so both
 * must be changed together. A change of the list touches the geometry step, which then reads the
 * members' solids again and writes the result to the combination. Helpers pass the shape to
 * instances and moves to the members. The commands at the end decide whether a pair of elements
 * becomes a combination or a cut in the sample host.
 */
#include "Kernova/Forms/GeomCombination.h"

#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Kernova/FamilyContent/FamGeomCommon.h"
#include "Kernova/FamilyContent/FamSymContributions.h"
#include "Kernova/FamilyContent/FamSymRegenArgs.h"
#include "Kernova/Forms/ComplexOpening.h"
#include "Kernova/Forms/FamilyContentForms.h"
#include "Kernova/Forms/FormSolid.h"
#include "Kernova/Forms/GenSweep.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Trf.h"
#include "Pictal/GLine.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/DependencySets.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/WholeMoveHelper.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"

#include <algorithm>

A_CLASS_DEF(GeomCombination, Element, A_CREATE)
A_FIELDS(GeomCombination, 1, A_F(m_members), A_F(m_nextNumber))
A_CLASS_DEF(FamilyGeomCombination, GeomCombination, A_CREATE)
A_FIELDS(FamilyGeomCombination, 1)

// Unites the solids and subtracts the voids. The name of a face consists of the member's number and the face's tag
// there.
class CombineFormsGStep : public GeomStep {
    A_CLASS(CombineFormsGStep)
public:
    explicit CombineFormsGStep(GeomCombination* combination) : GeomStep(combination) {}

    int getGStepType() const override { return GStepType::Element; }

    // Each member contributes two atoms: its last solid, so that the finished shape is combined,
    // and its visibility, because combine leaves out hidden members. Without the second, hiding a
    // form wouldn't update the result.
    void getParents(Arr<Atom>* parents) const override {
        for (const auto& [number, id] : static_cast<const GeomCombination*>(getElement())->getMembers())
            if (const Element* form = getOtherElement(id)) {
                parents->push_back(Atom(AtomType::GeomStep, id, form->getGeomSteps().lastBRepGStep()));
                parents->push_back(Atom(AtomType::Param, id, IS_VISIBLE_PARAM));
            }
    }

    Err regen(Element* element) override {
        Owner<Geometry> solid;
        const Err made = combine(*static_cast<GeomCombination*>(element), &solid);
        return setFormSolid(element, made, std::move(solid));
    }

private:
    CombineFormsGStep() = default;

    // Runs once for the solids and once for the voids, so the order of the members doesn't decide
    // what is cut. With solid 0, void 1 and solid 2, the first pass unites 0 and 2, and the second
    // subtracts 1 from both.
    Err combine(const GeomCombination& combination, Owner<Geometry>* result) {
        for (const bool isVoid : {false, true}) {
            std::vector<SecondOperand> others;
            for (const auto& [number, id] : combination.getMembers()) {
                const auto* form = asKindOf<GenSweep>(getOtherElement(id));
                const Geometry* solid = form && form->isVoid() == isVoid ? form->getGeometry() : nullptr;
                // The first solid takes part even if it is hidden, because its visibility applies
                // to the combination as a whole. Other hidden members and those without a solid
                // are left out.
                if (!solid || (form != combination.getFirstSolid() && !form->isVisible()))
                    continue;
                // The first usable solid is copied to start the result, since the boolean
                // operations change the result in place and the member must keep its own solid.
                if (!*result) {
                    // The solids have already been through their pass, so there is nothing from
                    // which a void could be subtracted.
                    if (isVoid)
                        return Err_Failure;
                    *result = solid->copy(GeomCopyData(this, number));
                    (*result)->setGenerator(this);
                    continue;
                }
                // The index is the member's number and not its position in this list. After member
                // 1 is removed, member 2 is still passed as 2, and the names of its faces stay the
                // same.
                others.push_back({.solid = solid, .index = number});
            }
            if (others.empty())
                continue;
            if (const Err err = booleanSolidsCopySecondOperands(
                    result->get(), &others, isVoid ? BooleanOperation::Difference : BooleanOperation::Union))
                return err;
        }
        return *result ? Err_Success : Err_Failure;
    }
};
A_CLASS_DEF(CombineFormsGStep, GeomStep, A_CREATE)
A_FIELDS(CombineFormsGStep, 1)

namespace {
class CombinationFamilyHelper : public FamilyHelper {
public:
    explicit CombinationFamilyHelper(const GeomCombination* combination) : m_combination(combination) {}

    FamElemVisType::Enum getVisType() const override { return FamElemVisType::Model; }
    FamElemVisibility getFamElemVisibility() const override {
        const GenSweep* first = m_combination->getFirstSolid();
        // Without any solid left, the default visibility is used.
        return first ? first->getVisibility() : FamElemVisibility();
    }
    bool isUserCreated() const override { return true; }
    BendBehavior::Enum shouldBendInFamSym(const GeometryBender*, FailureDefinitionId*) const override {
        return BendBehavior::Bendable;
    }
    Err generateModelGNodes4FamSym(FamSymRegenArgs* args) override {
        const GenSweep* first = m_combination->getFirstSolid();
        // Set before the test, so it also holds if a hidden first solid adds nothing to the
        // instance.
        args->m_visProcessed = true;
        if (first && first->isVisible() && !args->m_invisible && m_combination->getGeometry())
            return addSolidToFamSym(args, *m_combination->getGeometry(), first->getVisibility(), first->getMaterialId(),
                                    isNeverCutInPlanOrRCPViews());
        return Err_Success;
    }

private:
    const GeomCombination* m_combination;
};

// A combination has no position of its own. Members that aren't moved themselves move with it.
class CombinationMoveHelper : public WholeMoveHelper {
public:
    explicit CombinationMoveHelper(GeomCombination* combination) : WholeMoveHelper(combination) {}

    // The given ids become a predicate, so this takes the same path as other moves and spares the
    // members in the set.
    Err transformWithIds(const Trf& trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms) override {
        return genericTrfImpl(trf, PickIsMemberOfElementIdSet(ids), atoms);
    }

protected:
    Err genericTrfImpl(const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms) override {
        const auto& combination = *static_cast<const GeomCombination*>(getElement());
        for (const auto& [number, id] : combination.getMembers()) {
            // A member that is moved by itself is skipped here, or it would be moved twice.
            Element* member = moved.isMoved(id) ? nullptr : combination.getDocument()->getElement(id);
            SuppressGenTrfArgs args;
            // A fresh copy for each member, because the member's helper may change the vector
            // through args. Otherwise one member's restriction would carry over to the next.
            XYZ shift = trf.getOrigin();
            args.trf = &trf;
            args.moveVector = trf.isTranslation() ? shift.data() : nullptr;
            if (!member || member->getMoveHelper()->shouldSuppressGenTrf(nullptr, moved, &args))
                continue;
            // Built from the shift after the helper has seen it. If a helper clears the height of
            // (2, 0, 3), the member moves by (2, 0, 0). Transformations other than translations
            // are passed on unchanged.
            const Trf own = trf.isTranslation() ? Trf::translation(shift) : trf;
            // Stops at the first error. Members that come earlier in the list have been moved by
            // then.
            if (const Err result = member->getMoveHelper()->transform(own, atoms))
                return result;
        }
        return Err_Success;
    }
};

// The id may also be that of a complex opening, so a void that already cuts a host can't join a
// combination either.
bool canJoin(const Element* element) {
    const auto* form = asKindOf<GenSweep>(element);
    return form && !form->getCombinationId().isValid();
}
}  // namespace

GeomCombination::GeomCombination() = default;
GeomCombination::~GeomCombination() = default;

GeomCombination::GeomCombination(ADocument* doc) : Element(doc) {
    setCategoryId(OST_GenericModel);
    getGeomStepsForWrite().addGStep(new CombineFormsGStep(this));
}

// Checks all forms before adding anything, so a refusal leaves the document unchanged. A form that
// is listed twice is added once, because addMember refuses it the second time.
GeomCombination* GeomCombination::create(ADocument* doc, const Arr<ElementId>& forms) {
    bool hasSolid = false;
    for (ElementId id : forms) {
        const auto* form = doc->getElementAs<GenSweep>(id);
        if (!canJoin(form))
            return nullptr;
        hasSolid |= !form->isVoid();
    }
    // An empty list ends here as well, so the access to forms[0] below is valid.
    if (!hasSolid)
        return nullptr;
    const bool inFamily = doc->getElement(forms[0])->isInAFamily();
    auto* combination = inFamily ? new FamilyGeomCombination(doc) : new GeomCombination(doc);
    // Must come before the members are added, because they refer to the combination by its id.
    doc->addElement(combination);
    for (ElementId id : forms)
        combination->addMember(id);
    return combination;
}

// A void in a complex opening has a valid id, too, but it leads to an element of another class, so
// the result is null.
GeomCombination* GeomCombination::getContainingGeomCombination(const Element* element) {
    const auto* form = asKindOf<GenSweep>(element);
    return form && form->getDocument() ? form->getDocument()->getElementAs<GeomCombination>(form->getCombinationId())
                                       : nullptr;
}

// Must be called after each change of m_members. The step's parents only report changes within the
// members, not that the list has become longer or shorter.
void GeomCombination::membersChanged() { markAtomTouched(AtomType::GeomStep, getGeomSteps().firstBRepGStep()); }

Err GeomCombination::addMember(ElementId id) {
    auto* form = getDocument()->getElementAs<GenSweep>(id);
    if (!canJoin(form))
        return Err_InvalidInput;
    preTouch();
    // Numbers only go up and aren't given out again. If members 0 and 1 exist and 1 is removed,
    // the next form gets 2, so its faces can't be taken for those of the former member.
    m_members.emplace(m_nextNumber++, id);
    form->setCombinationId(getId());
    membersChanged();
    return Err_Success;
}

// Returns directly after the erasure, because the iterator is no longer valid then. An id that
// isn't listed is an error and changes nothing.
Err GeomCombination::removeMember(ElementId id) {
    for (auto at = m_members.begin(); at != m_members.end(); ++at)
        if (at->second == id) {
            preTouch();
            m_members.erase(at);
            // Clears the other side of the link, so the form can join a combination again.
            if (auto* form = getDocument()->getElementAs<GenSweep>(id))
                form->setCombinationId(ElementId());
            membersChanged();
            // The deletion is deferred because this method is still running on the element.
            if (m_members.size() < 2)
                getDocument()->deleteElementDeferred(getId());  // a single form needs no combination
            return Err_Success;
        }
    return Err_InvalidInput;
}

// The map is sorted by number, so this is the solid that was added earliest. If it is removed, the
// next solid takes over and may change visibility and material of the combination.
const GenSweep* GeomCombination::getFirstSolid() const {
    for (const auto& [number, id] : m_members)
        if (const auto* form = getDocument()->getElementAs<GenSweep>(id))
            if (!form->isVoid())
                return form;
    return nullptr;
}

// An id in the form doesn't prove that its owner lists the form, so the owner's list is searched
// as well. Both kinds of owner keep their forms as values of a map, so one predicate serves both.
bool isInItsCombination(const GenSweep& form) {
    const Element* owner = form.getDocument()->getElement(form.getCombinationId());
    const auto* combination = asKindOf<GeomCombination>(owner);
    const auto* opening = asKindOf<ComplexOpening>(owner);
    const auto isForm = [&](const auto& member) { return member.second == form.getId(); };
    return (combination && std::any_of(combination->getMembers().begin(), combination->getMembers().end(), isForm)) ||
           (opening && std::any_of(opening->getVoids().begin(), opening->getVoids().end(), isForm));
}

void joinLikeOriginal(const GenSweep& original, GenSweep* copy) {
    Element* owner = original.getDocument()->getElement(original.getCombinationId());
    // A copy that already has an owner keeps it.
    if (copy->getCombinationId().isValid())
        return;
    if (auto* combination = asKindOf<GeomCombination>(owner))
        combination->addMember(copy->getId());
    else if (auto* opening = asKindOf<ComplexOpening>(owner))
        opening->addVoid(copy->getId());
}

// ---- Element --------------------------------------------------------------------------------------------------------

GRep* GeomCombination::generateGRep(const DBView* view, bool* visible) {
    return FamGeomCommon::generateSolidGRep(this, view, visible);
}

FamilyHelper* GeomCombination::getFamilyHelper() { return makeOnce<CombinationFamilyHelper>(m_oFamilyHelper, this); }
const FamilyHelper* GeomCombination::getFamilyHelper() const {
    // Shares the helper with the other overload, which creates it when it is first needed.
    return const_cast<GeomCombination*>(this)->getFamilyHelper();
}

MoveHelper* GeomCombination::getMoveHelper() { return makeOnce<CombinationMoveHelper>(m_oMoveHelper, this); }
const MoveHelper* GeomCombination::getMoveHelper() const { return const_cast<GeomCombination*>(this)->getMoveHelper(); }

Err GeomCombination::move(const double* vector, Arr<Atom>* atoms) {
    return getMoveHelper()->transform(Trf::translation(XYZ(vector)), atoms);
}

// A combination with a single member is deleted.
void GeomCombination::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                         DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    // Each member weighs 1 and the threshold is one less than their number. Of three members, two
    // must be lost before the combination is deleted, because one would remain.
    DependencySets::DependencySet losses{static_cast<int>(m_members.size()) - 1, {}};
    for (const auto& [number, id] : m_members)
        losses.weights.push_back({id, 1});
    // With two members, the threshold is 1 and the loss of either is enough, so they are plain
    // parents. The same stricter rule applies if the caller doesn't collect dependency sets.
    if (losses.threshold > 1 && dependencies)
        dependencies->addSet(std::move(losses));
    else
        for (const auto& [number, id] : m_members)
            parents->insert(id);
    Element::addDeletionParents(args, parents, dependencies, referenced);
}

void GeomCombination::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                                      const kvo::Set<ElementId>& copied) const {
    // Copying a combination takes its members along.
    for (const auto& [number, id] : m_members)
        children->insert(id);
    Element::addCopyChildren(args, children, copied);
}

void GeomCombination::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                        ADocument* doc) {
    // Iterates over a copy, since entries are erased from m_members in the loop. removeMember
    // isn't used, because these forms are being deleted and need no new state.
    const kvo::Map<int, ElementId> members = m_members;
    for (const auto& [number, id] : members)
        if (isDeleted(id)) {
            preTouch();
            m_members.erase(number);
            membersChanged();
        }
    Element::updateForDeletion(args, isDeleted, doc);
}

// ---- Commands -------------------------------------------------------------------------------------------------------

namespace {
// The sample host isn't part of the family, so a void cuts it through an opening instead of a combination.
bool openHost(const Element* host, const Element* element) {
    const auto* form = asKindOf<GenSweep>(element);
    if (!ComplexOpening::isHost(host) || !form || !form->isVoid())
        return false;
    // There is one complex opening per sample host as far as possible: further voids are added to
    // the one that is found.
    if (ComplexOpening* opening = getComplexOpeningFromHostInFamEnv(host))
        opening->addVoid(form->getId());
    else
        ComplexOpening::create(host->getDocument(), host->getId(), form->getId());
    return true;
}
}  // namespace

GeomCombination* GeomCombinationUtils::onTwoPrimitives(Element* first, Element* second) {
    // Either element may have been picked first, so both orders are tried. openHost makes the cut
    // as soon as it applies, so it must not be called again after it returned true.
    if (first == second || openHost(first, second) || openHost(second, first) || !canJoin(first) || !canJoin(second))
        return nullptr;
    return GeomCombination::create(first->getDocument(), {first->getId(), second->getId()});
}

Err GeomCombinationUtils::onPrimAndCombination(Element* form, GeomCombination* combination) {
    // addMember refuses a form that already belongs to a combination or opening.
    return form && combination ? combination->addMember(form->getId()) : Err_InvalidInput;
}
