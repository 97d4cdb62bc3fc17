/*
 * Gives an instance its own copy of its type's solids, as a regeneration step whose result later
 * steps can change. The functions that add the step reuse an existing one and put a new one first
 * in the Element list. getParents makes it wait for the type's solids and the instance's
 * transform; regen then walks the type's GRep with SolidCopier and attaches tagged, transformed
 * copies to the instance's base GRep.
 */
#include "Kernova/Instances/CopyGeomToInstGStep.h"

#include "Formex/GeomCopyData.h"
#include "Formex/Geometry.h"
#include "Kernova/Instances/Instance.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GFilter.h"
#include "Pictal/GInstance.h"
#include "Pictal/GInstanceWalk.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"

A_CLASS_DEF(CopyGeomToInstGStep, GeomStep, A_CREATE)
A_FIELDS(CopyGeomToInstGStep, 1, A_F(m_allDetailLevels))

CopyGeomToInstGStep::CopyGeomToInstGStep() = default;
CopyGeomToInstGStep::CopyGeomToInstGStep(Element* instance, bool allDetailLevels)
    : GeomStep(instance), m_allDetailLevels(allDetailLevels) {}

const CopyGeomToInstGStep* CopyGeomToInstGStep::getCopyStep(const Element* instance) {
    if (!instance || !instance->hasGeomSteps())
        return nullptr;
    for (const GeomStep* step : instance->getGeomSteps().getGList(GStepType::Element))
        if (const auto* copy = asKindOf<CopyGeomToInstGStep>(step))
            return copy;
    return nullptr;
}

CopyGeomToInstGStep* CopyGeomToInstGStep::addCopyGeomToInstGStep(Element* instance, bool allDetailLevels) {
    // An existing step is returned as it is, so allDetailLevels is ignored in that case. A caller
    // that needs all levels must promote the step itself.
    if (const CopyGeomToInstGStep* there = getCopyStep(instance))
        return const_cast<CopyGeomToInstGStep*>(there);
    auto* step = new CopyGeomToInstGStep(instance, allDetailLevels);
    GeomStepList& steps = instance->getGeomStepsForWrite();
    steps.addGStep(step);
    // Moves the step from the end to index 0 while the others keep their order: with three steps,
    // it swaps 2 with 1, then 1 with 0.
    for (int i = steps.getGList(GStepType::Element).size() - 1; i > 0; --i)
        steps.swapGSteps(GStepType::Element, i, i - 1);  // must precede all steps that modify the copy
    return step;
}

void CopyGeomToInstGStep::setAllDetailLevels(bool all) { m_allDetailLevels = all; }

void removeCopyStepFromInst(Element* instance, int leavingStepId) {
    const CopyGeomToInstGStep* copy = CopyGeomToInstGStep::getCopyStep(instance);
    if (!copy)
        return;
    // The leaving step may still be in the list, so it doesn't count as a user of the copy.
    for (GeomStepListIter it(instance->getGeomSteps(), GStepType::Element); !it.isDone(); it.increment())
        if (it.getGStep() != copy && it.getGStep()->getId() != leavingStepId)
            return;
    instance->getGeomStepsForWrite().removeGeomStepDeferred(copy->getId());
}

void addCopyStepWithAllDetailLevelsOrPromoteExistingCopyStep(Element* instance, bool touch) {
    CopyGeomToInstGStep* step = CopyGeomToInstGStep::addCopyGeomToInstGStep(instance, true);
    // A step that was just added already has stage 4 and ends here, whatever `touch` says. Only
    // one with stage 2 is promoted below.
    if (step->getStage() >= 4)
        return;
    instance->preTouch();
    step->setAllDetailLevels(true);
    if (touch)
        step->markMyAtomTouched();
}

void CopyGeomToInstGStep::putVersion0ThirdKey(int geometryIdx, int faceTag) {
    FaceHist history;
    if (getFaceHistForId(faceTag, &history)) {
        // Index 2 is the third key. A face tag without a history is left alone.
        history.setKey(2, geometryIdx);
        replaceFaceHist(faceTag, history);
    }
}

int CopyGeomToInstGStep::getGStepType() const { return GStepType::Element; }

Atom CopyGeomToInstGStep::getSolidsAtom(const ElementType& type) {
    const int last = type.hasGeomSteps() ? type.getGeomSteps().lastBRepGStep() : -1;
    // If the type has no BRep step, its Finish atom is used, so that the instance still waits for
    // the type.
    return last < 0 ? Atom(AtomType::Finish, type.getId()) : Atom(AtomType::GeomStep, type.getId(), last);
}

// Runs after the type's last solid step and after the instance's transform is known. The instance may also have
// switched to an existing type.
void CopyGeomToInstGStep::getParents(Arr<Atom>* parents) const {
    const auto* instance = asKindOf<Instance>(getElement());
    const ElementType* type = instance ? instance->getSymbol() : nullptr;
    if (!type)
        return;
    parents->append(getSolidsAtom(*type));
    parents->append(Atom(AtomType::SettledType, instance->getId()));
    parents->append(Atom(AtomType::InstanceTransform, instance->getId()));
}

namespace {
// Copies the solids below a node of the type, including the filters that control their visibility.
class SolidCopier {
public:
    explicit SolidCopier(GeomGenerator* generator) : m_generator(generator) {}

    void copyBelow(const GNode& from, const Trf& trf, GGroup* to) {
        for (int i = 0; i < from.numSubNodes(); ++i)
            copyNode(*from.getSubNode(i), trf, to);
    }

private:
    void copyNode(const GNode& node, const Trf& trf, GGroup* to) {
        if (const auto* solid = asKindOf<Geometry>(&node)) {
            // m_count runs on across groups, filters and nested instances, so the numbers follow
            // the order of the walk. Visiting the nodes in another order would number the solids
            // differently.
            Owner<Geometry> copy = solid->copy(GeomCopyData(m_generator, m_count++));
            copy->setGeometryTag(m_generator,
                                 CurveHist(CurveHistoryKind::FamilySymbolGeometry, solid->getGeometryTag()));
            copy->transform(trf);
            to->attachSubNode(std::move(copy));
        } else if (const auto* instance = asKindOf<GInstance>(&node)) {
            const GInstanceWalk walk(*instance);
            if (walk.getGRep())
                copyBelow(*walk.getGRep(), trf * instance->getTrf(), to);
        } else if (const auto* filter = asKindOf<GFilter>(&node)) {
            // The conditions move along with the solids. A filter is only attached if a solid was
            // found below it, so no empty filters remain.
            Owner<GFilter> shown(new GFilter);
            shown->assignGConditions(*filter);
            shown->transformConditions(trf);
            copyBelow(*filter, trf, shown.get());
            if (shown->numSubNodes() > 0)
                to->attachSubNode(std::move(shown));
        } else {
            // Other nodes are not copied themselves, only the solids below them, which flattens
            // plain groups.
            copyBelow(node, trf, to);
        }
    }

    GeomGenerator* m_generator;
    int m_count = 0;
};
}  // namespace

Err CopyGeomToInstGStep::regen(Element* element) {
    const auto* instance = asKindOf<Instance>(element);
    const ElementType* type = instance ? instance->getSymbol() : nullptr;
    // A new copier starts counting at 0, so repeated runs number the solids of an unchanged type
    // alike. Without a type or its GRep, nothing is copied and the step still succeeds.
    if (type && type->getGRep())
        SolidCopier(this).copyBelow(*type->getGRep(), instance->getTrf(), element->getOrCreateAndAddBaseGRep());
    return Err_Success;
}
