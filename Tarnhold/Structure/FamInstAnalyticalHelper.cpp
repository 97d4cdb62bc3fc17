#define A_SOURCE "Elem\\StructAnalyticalModel"
#include "Structure/FamInstAnalyticalHelper.h"

#include "Formex/CurveTools.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Loadwise/AnalyticalModel.h"
#include "Loadwise/AnalyticalOutline.h"
#include "Loadwise/DLLAccess_Loadwise.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/MemoryReserve.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Structure/AnalyticalStep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Views/CategoryTableInterface.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Trussel/DLLAccess_Trussel.h"

#include <cmath>

using Step = AnalyticalIsolatedFoundationGStep;

// ---- Changes in a regeneration -------------------------------------------------------------------------------------

namespace {

// Whether both curves have the same path, in either direction. If not, the flags describe the difference.
bool compareAnalyticalCurves(const GCurve* a, const GCurve* b, unsigned char* flags) {
    *flags = 0;
    if (!a && !b)
        return true;
    if (!a || !b) {
        *flags = AnalyticalOutline::PlanChange | AnalyticalOutline::HeightChange;
        return false;
    }
    XYZ ofA[2], ofB[2];
    a->getEnds(ofA);
    b->getEnds(ofB);
    const bool isSame = vecDist(ofA[0], ofB[0]) < kVecTolerance && vecDist(ofA[1], ofB[1]) < kVecTolerance;
    const bool isReversed = vecDist(ofA[0], ofB[1]) < kVecTolerance && vecDist(ofA[1], ofB[0]) < kVecTolerance;
    if ((isSame || isReversed) && std::fabs(a->approxLength() - b->approxLength()) <= kVecTolerance &&
        curvesAreCoincident(*a, *b))
        return true;
    for (int end = 0; end < 2; ++end) {
        const XYZ way = ofB[end] - ofA[end];
        if (std::fabs(way.z) > kVecTolerance)
            *flags |= AnalyticalOutline::HeightChange;
        if (std::fabs(way.x) > kVecTolerance || std::fabs(way.y) > kVecTolerance)
            *flags |= AnalyticalOutline::PlanChange;
    }
    return false;
}

// Keeps a copy of the old curve. Its destructor, at the end of the regeneration, records in the step where the curve
// changed, or that nothing did.
class FamInstAnalyticalRegenChecker : public AnalyticalRegenHelper {
public:
    explicit FamInstAnalyticalRegenChecker(GeomStep* step) : m_step(asKindOf<Step>(step)) {
        if (A_ASSERT(m_step) && m_step->getAnalyticalCurve())
            m_oldCurve = m_step->getAnalyticalCurve()->copy();
    }
    ~FamInstAnalyticalRegenChecker() override {
        if (!m_step)
            return;
        const MemoryReserve reserve;
        if (m_step->getNoLongerTransient())
            publishOutline();
        else if (!detectCurveChange())
            m_step->setStepDidNothing();
    }
    void takeCurveOutline(const Outline& box) override { m_outline.reset(new AnalyticalOutline(box)); }

private:
    void publishOutline() {
        m_step->setNoLongerTransient(false);
        if (m_outline) {
            m_outline->addSubOutline(m_outline->getOutline());
            m_outline->setChangeFlags(AnalyticalOutline::PlanChange | AnalyticalOutline::HeightChange);
        }
        m_step->setAnalyticalOutline(m_outline);
    }
    // Ignores the rigid links.
    bool detectCurveChange() {
        unsigned char flags = 0;
        const GCurve* curve = m_step->getAnalyticalCurve();
        if (compareAnalyticalCurves(m_oldCurve.get(), curve, &flags))
            return false;
        Arr<Outline> parts;
        AnalyticalOutline::determineCurveChangeOutlines(m_oldCurve.get(), curve, &parts);
        if (m_outline) {
            for (const Outline& part : parts)
                m_outline->addSubOutline(part);
            m_outline->setChangeFlags(flags);
        }
        m_step->setAnalyticalOutline(m_outline);
        return true;
    }

    Step* m_step;
    Owner<GCurve> m_oldCurve;
    Owner<AnalyticalOutline> m_outline;
};

// The analytical step of the member; reports any other kind of step.
Step* checkStep(GeomStep* step, bool isComplete, const char* text) {
    auto* analytical = asKindOf<Step>(step);
    if (!analytical || !isComplete)
        A_WARN(text);
    return isComplete ? analytical : nullptr;
}

}  // namespace

// ---- Called by the step --------------------------------------------------------------------------------------------

FamilyInstance* FamInstAnalyticalHelper::getFamInst() const {
    auto* instance = asKindOf<FamilyInstance>(getElement());
    if (!instance)
        A_WARN("Expected FamInstAnalyticalHelper to have a FamInst");
    return instance;
}

const GCurve* FamInstAnalyticalHelper::getFirstCurve() const { return getCurves().empty() ? nullptr : getCurves()[0]; }

bool FamInstAnalyticalHelper::isAnalytical() const {
    const FamilyInstance* instance = getFamInst();
    const DLLAccess_Loadwise& analysis = DLLAccess_Loadwise::getInstance();
    if (!instance)
        return false;
    const FamilyInstance* super = instance->getSuperInstance();
    if ((super && !analysis.isAnalyticalElement(super)) || !analysis.isAnalyticalElement(instance) ||
        isInPlace(instance))
        return false;
    const AnalyticalModel* model = instance->getAnalyticalModel();
    return model && model->getAnalyzeAs() != AnalyticalModel::NotAnalysed;
}

Owner<AnalyticalRegenHelper> FamInstAnalyticalHelper::getAnalyticalRegenHelper(GeomStep* step) const {
    return Owner<AnalyticalRegenHelper>(new FamInstAnalyticalRegenChecker(step));
}

int FamInstAnalyticalHelper::getGStepUpgradeVersion(const GeomStep* step) const {
    if (!A_ASSERT(step))
        return 0;
    return step->getVersion() == 2 ? 3 : int(step->getVersion());
}

void FamInstAnalyticalHelper::getGStepParents(Arr<Atom>* parents) const {
    const FamilyInstance* instance = getFamInst();
    if (!instance || !parents)
        return;
    parents->append(Atom(AtomType::Param, instance->getId(), STRUCTURAL_ANALYTICAL_MODEL));
    if (const FamilyInstance* super = instance->getSuperInstance())
        parents->append(Atom(AtomType::Param, super->getId(), STRUCTURAL_ANALYTICAL_MODEL));
}

void FamInstAnalyticalHelper::getGStepOrderOnlyParents(Arr<Atom>* parents) const {
    const FamilyInstance* instance = getFamInst();
    const DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    kvo::Set<ElementId> ids;
    if (!instance || structure.getAnalyticalOrderParents(instance, &ids))
        return;
    for (const ElementId id : ids)
        if (id.isValid())
            parents->append(Atom(AtomType::AnalyticalOrder, id));
}

void FamInstAnalyticalHelper::getAnalyticalModelGStepAndCells(AnalyticalModel* model, Owner<GeomStep>& step,
                                                              OwnerArr<Cell>& cells) const {
    if (const Step* own = Step::find(getFamInst()))
        own->getAnalyticalModelGStepAndCells(model, step, cells);
    else if (model)
        step.reset(new Step(model));
}

// ---- Writing into the step -----------------------------------------------------------------------------------------

void FamInstAnalyticalHelper::setAnalyticalCurve(GeomStep* step, Owner<GCurve>* curve) const {
    if (Step* analytical = checkStep(step, curve, "Expected Structural Step and a line"))
        analytical->setAnalyticalCurve(curve->release());
}

void FamInstAnalyticalHelper::setRigidLinkEnd(GeomStep* step, RigidLinksOptions::Enum end, Owner<GCurve>* curve) const {
    if (Step* analytical = checkStep(step, curve, "Expected Structural Step and a line"))
        analytical->setRigidLinkEnd(end, curve);
}

const GCurve* FamInstAnalyticalHelper::getRigidLinkEnd(const GeomStep* step, RigidLinksOptions::Enum end) const {
    const Step* analytical = checkStep(const_cast<GeomStep*>(step), true, "Expected Structural Step");
    return analytical ? analytical->getRigidLinkEnd(end) : nullptr;
}

void FamInstAnalyticalHelper::setHasAnalyticalCurve(GeomStep* step) const {
    if (Step* analytical = checkStep(step, true, "Expected Structural Step"))
        analytical->setHasAnalyticalCurve(true);
}

void FamInstAnalyticalHelper::makeNonAnalytical(GeomStep* step) const {
    if (Step* analytical = checkStep(step, true, "Expected Structural Step"))
        analytical->makeNonAnalytical();
}

void FamInstAnalyticalHelper::computeOutlineOfCurve(const GCurve* curve, Outline& outline) const {
    if (!curve) {
        A_WARN("Expected a curve to calculate outline");
        return;
    }
    Outline box;
    curve->addToBBox(&box);
    if (!box.isEmpty())
        outline = box;
}

void FamInstAnalyticalHelper::styleCurve(const FamilyInstance& instance, ElementId category, GeomStep* step,
                                         GCurve* curve) {
    curve->setTag(step->updateForCurve(curve, CurveHist(AnalyticalModel::getMainCurveHistKey(), 0)));
    curve->setFlag(NodeFlag::Reference);
    if (const StyleSettings* styles = instance.getDocument()->getStyleSettings())
        curve->setGStyleId(styles->getCategoryTable()->getGStyleId(category, GStyleType::Projection));
}
