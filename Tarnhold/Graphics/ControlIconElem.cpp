#define A_SOURCE "Elem\\ControlIcon"
#include "Graphics/ControlIconElem.h"

#include "Formex/GeometryBender.h"
#include "Formex/Plane.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/FamilyContent/FamSymRegenArgs.h"
#include "Kernova/Forms/FamilyContentForms.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Outline.h"
#include "Ostrel/StdMessage.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GElement.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Families/FamilyKinds.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Views/DBView.h"
#include "Types/ControlIcon.h"

#include <cmath>

static const RegisterFailureDefinition kNotBent =
    defineFailure(BendFailures::NotBentControl, FailureSeverity::Warning, {"String_Family_NotBentControl", 6154})
        .addExtraString({"String_Tovel_TypeName", 7369});

A_CLASS_DEF(ControlIconElem, Element, A_CREATE)
A_FIELDS(ControlIconElem, 3, A_F(m_DBViewId), A_F(m_pControlIcon), A_F(m_pRefCurve0), A_F(m_pRefCurve1),
         // The first icons had no lines.
         A_UPGRADER(2, [](ControlIconElem& icon, const ClassUpgradeContext&) { icon.addRefCurves(); }),
         // Older icons stored their view themselves.
         A_UPGRADER(3, [](ControlIconElem& icon, const ClassUpgradeContext&) {
             icon.deprecatedSetSpecificDBViewId(icon.m_DBViewId);
         }))

// ---- The step that creates the lines -------------------------------------------------------------------------------

class ControlIconElemGeomStep : public GeomStep {
    A_CLASS(ControlIconElemGeomStep)
public:
    explicit ControlIconElemGeomStep(Element* element) : GeomStep(element) {}
    int getGStepType() const override { return GStepType::NonSolid; }
    void getParents(Arr<Atom>* parents) const override {
        for (int line : {0, 1})
            parents->append(Atom(AtomType::ControlIconLine, getElement()->getId(), line));
    }
    Err regen(Element* element) override {
        if (auto* icon = asKindOf<ControlIconElem>(element))
            icon->regenRefCurves(this);
        return Err_Success;
    }
    void getNonBRepGeomPtrs(Arr<const GNode*>* nodes) const override {
        nodes->clear();
        if (const auto* icon = asKindOf<ControlIconElem>(getElement()))
            for (int line : {0, 1})
                nodes->append(icon->getRefCurve(line));
    }

private:
    ControlIconElemGeomStep() = default;
};
A_CLASS_DEF(ControlIconElemGeomStep, GeomStep, A_CREATE)
A_FIELDS(ControlIconElemGeomStep, 0)

// ---- Copies of the icon in the family's types ----------------------------------------------------------------------

namespace {

// The icon keeps its base point on the line, and its arrow rotates with the line about the vertical axis.
Err bendControlIcon(ControlIcon* icon, const GeometryBender& bender, const GLine& line) {
    // The origin may lie off the line, so its foot on the line is what gets bent, and the offset
    // between them is turned to match. The icon isn't changed until the whole chain of
    // calculations has succeeded.
    const XYZ origin = icon->getOrigin(), up(0, 0, 1);
    XYZ foot;
    Trf section, turn;
    if (line.projectPoint(origin, &foot) || bender.getSectionTrfAtPnt(foot, &section) ||
        Trf::findRigidBodyTrf(origin, line.getDirection(), up, origin, section.mapVector(line.getDirection()), up,
                              &turn))
        return Err_Failure;
    icon->transform(turn);
    // The rotation leaves the origin in place, so the shift is the new origin minus the old. With
    // origin (5,1,0), foot (5,0,0), a quarter turn to the left and the foot sent to (8,2,0), the
    // offset (0,1,0) becomes (-1,0,0), the shift is (2,1,0) and the icon ends at (7,2,0).
    icon->transform(Trf::translation(section.mapPoint(foot) + turn.mapVector(origin - foot) - origin));
    return Err_Success;
}

class ControlIconElemFamilyHelper : public FamilyHelper {
public:
    explicit ControlIconElemFamilyHelper(const ControlIconElem* element) : m_element(element) {}
    bool isUserCreated() const override { return true; }
    BendBehavior::Enum shouldBendInFamSym(const GeometryBender*, FailureDefinitionId* failure) const override {
        if (failure)
            *failure = BendFailures::NotBentControl;
        return BendBehavior::ControlIcon;
    }
    Err generateModelGNodes4FamSym(FamSymRegenArgs* args) override {
        args->m_visProcessed = true;
        // The copy is bent, so the element's icon keeps its place. Without a bender it is added as
        // it stands. If bending fails, the copy is dropped and the member is recorded as unbent.
        Owner<ControlIcon> icon = copyObject(m_element->getControlIcon());
        const GeometryBender* bender = args->m_bender.get();
        if (bender && bendControlIcon(icon.get(), *bender, bender->getLine())) {
            A_WARN_SEVERITY(5, "Can't find transform for ControlIcon");
            args->m_unbent.emplace(args->m_memberIdx, BendFailures::NotBentControl);
            return Err_Skipped;
        }
        args->getControlIconArr()->append(std::move(icon));
        return Err_Success;
    }

private:
    const ControlIconElem* m_element;
};

}  // namespace

FamilyHelper* ControlIconElem::getFamilyHelper() {
    return makeOnce<ControlIconElemFamilyHelper>(m_oFamilyHelper, this);
}
const FamilyHelper* ControlIconElem::getFamilyHelper() const {
    return const_cast<ControlIconElem*>(this)->getFamilyHelper();
}

// ---- Creation ------------------------------------------------------------------------------------------------------

ControlIconElem::ControlIconElem() = default;
ControlIconElem::~ControlIconElem() = default;

ControlIconElem::ControlIconElem(const ControlledDocAccess& doc, const DBView* view, ControlIconType::Enum type,
                                 const XYZ& origin)
    : Element(doc), m_pControlIcon(new ControlIcon(view, type, origin)) {
    // The order counts: addRefCurves needs the icon from the initializer list and, through
    // getNorm, the direction of the owner view.
    setOwnerDBView(view);
    addRefCurves();
}

Err ControlIconElemUtil::createNewControl(ADocument* doc, DBView* view, ControlIconType::Enum type,
                                          const double* origin, ElementId* id) {
    // A document without an owner family, or a missing view, is refused. `origin` and `id` may be
    // null.
    const FamilyBase* family = doc ? doc->getOwnerFamilyBase() : nullptr;
    if (!family || !view)
        return Err_InvalidInput;
    if (family->isInPlace() ||
        !FamilyOperationValidation::canPerformFamilyOperation(family, FamilyOperationValidation::AddFlipArrow))
        return Err_Forbidden;
    auto* element = new ControlIconElem(doc, view, type, origin ? XYZ(origin) : XYZ());
    const ElementId newId = doc->addElement(element);
    if (id)
        *id = newId;
    if (newId.isValid())
        registerElementWithFamily(doc, element, 1);
    return Err_Success;
}

ControlIcon* ControlIconElem::controlIconForWrite() {
    preTouch();
    return m_pControlIcon.get();
}

// ---- The lines -----------------------------------------------------------------------------------------------------

const GCurve* ControlIconElem::getRefCurve(int index) const {
    if (index != 0 && index != 1)
        A_WARN("Bad index passed to getRefCurve");
    return index == 0 ? m_pRefCurve0.get() : index == 1 ? m_pRefCurve1.get() : nullptr;
}

int ControlIconElem::getRefCurveId(int index) const {
    const GCurve* line = index == 0 || index == 1 ? getRefCurve(index) : nullptr;
    return line ? line->getTag() : -1;
}

XYZ ControlIconElem::getNorm() const {
    XYZ normal(0, 0, 1);
    if (const DBView* view = getOwnerDBView())
        view->getViewDirections(nullptr, nullptr, &normal);
    return normal;
}

void ControlIconElem::addRefCurves() {
    Owner<GeomStep> step(new ControlIconElemGeomStep(this));
    // The list takes over the step, so the plain pointer is fetched beforehand and stays valid for
    // the first run.
    GeomStep* generator = step.get();
    getGeomStepsForWrite().addGStep(std::move(step));
    regenRefCurves(generator);
}

void ControlIconElem::regenRefCurves(GeomGenerator* generator) {
    constexpr int kRefLine = 2;
    const XYZ origin = m_pControlIcon->getOrigin(), along = m_pControlIcon->getBaseDir();
    const XYZ directions[] = {vecCross(along, getNorm()), along};
    Owner<GCurve>* lines[] = {&m_pRefCurve0, &m_pRefCurve1};
    preTouch();
    for (int i : {0, 1}) {
        const XYZ half = 0.5 * directions[i];
        // The old tag has to be read and its table entry cleared before reset destroys the old
        // line. On the first run there is no line, so the id is -1 and nothing is cleared.
        if (const int former = getRefCurveId(i); former >= 0)
            generator->clearGeomTableEntry(former);
        lines[i]->reset(new GLine(origin - half, origin + half));
        generator->updateForCurve(lines[i]->get(), CurveHist(kRefLine, i));
    }
}

void ControlIconElem::getGeomTableRoots_(std::vector<const GNode*>* roots) const {
    roots->push_back(m_pRefCurve0.get());
    roots->push_back(m_pRefCurve1.get());
    Element::getGeomTableRoots_(roots);
}

int ControlIconElem::findRefCurve(const GeomRef& ref) const {
    for (int i : {0, 1})
        if (!ref.isWholeElement() && ref.getGeomTag() == getRefCurveId(i))
            return i;
    return -1;
}

Err ControlIconElem::getUnderlyingRefPlane(const SegInPlaneRef& ref, const double* direction, const Plane* sketchPlane,
                                           Plane* plane, Arr<Atom>* parents) const {
    if (!sketchPlane)
        return Err_Failure;
    const GeomRef* curve = ref.getDefiningGeomRef();
    const int line = curve ? findRefCurve(*curve) : -1;
    const XYZ along = m_pControlIcon->getBaseDir(), normal = sketchPlane->getNorm();
    // The shortcut holds if the icon's direction is parallel to the sketch plane, that is,
    // perpendicular to its normal. Other references and planes go to the base class.
    if (line < 0 || std::fabs(vecDot(normal, along)) > kVecTolerance)
        return Element::getUnderlyingRefPlane(ref, direction, sketchPlane, plane, parents);
    if (parents)
        parents->append(Atom(AtomType::ControlIconLine, getId(), line));
    if (plane)
        return plane->setArbitraryPlane(direction   ? XYZ(direction)
                                        : line == 0 ? along
                                                    : vecCross(normal, along),
                                        m_pControlIcon->getOrigin());
    return Err_Success;
}

// ---- Moving --------------------------------------------------------------------------------------------------------

namespace {

class ControlIconMoveHelper : public MoveHelper {
public:
    using MoveHelper::MoveHelper;

protected:
    Err genericTrfImpl(const Trf& trf, const MovePickPredicate&, Arr<Atom>* atoms) override {
        return static_cast<ControlIconElem*>(getElement())->transformIcon(trf, atoms);
    }
};

}  // namespace

MoveHelper* ControlIconElem::getMoveHelper() { return makeOnce<ControlIconMoveHelper>(m_oMoveHelper, this); }
const MoveHelper* ControlIconElem::getMoveHelper() const { return const_cast<ControlIconElem*>(this)->getMoveHelper(); }

Err ControlIconElem::transformIcon(const Trf& trf, Arr<Atom>* atoms) {
    // With `atoms` given, nothing moves and the affected atoms are just listed. The zero step
    // afterwards shifts nothing more but makes moveLines list or mark both lines.
    if (!atoms)
        controlIconForWrite()->transform(trf);
    return moveLines(XYZ(), true, true, atoms);
}

Err ControlIconElem::move(const double* vector, Arr<Atom>* atoms) { return moveLines(XYZ(vector), true, true, atoms); }

Err ControlIconElem::movePick(const double* vector, const Pick& pick, Arr<Atom>* atoms) {
    GeomRef ref;
    if (pick.isElement())
        return move(vector, atoms);
    // A pick that hits neither line gives -1, so both flags are false and moveLines succeeds
    // without doing anything.
    const int line = convertPickToGeomRef(pick, &ref) ? findRefCurve(ref) : -1;
    return moveLines(XYZ(vector), line == 0, line == 1, atoms);
}

Err ControlIconElem::moveLines(const XYZ& step, bool first, bool second, Arr<Atom>* atoms) {
    if (!first && !second)
        return Err_Success;
    XYZ along, across;
    vecDecompose(step, m_pControlIcon->getBaseDir(), &along, &across);
    if (!atoms) {
        const XYZ way = first && second ? step : first ? along : across;
        controlIconForWrite()->transform(Trf::translation(way));
    }
    for (int line : {0, 1}) {
        if (!(line == 0 ? first : second))
            continue;
        // The stored lines aren't shifted here. Touching their atoms leaves that to the step,
        // which lists them as parents.
        if (atoms)
            atoms->append(Atom(AtomType::ControlIconLine, getId(), line));
        else
            markAtomTouched(AtomType::ControlIconLine, line);
    }
    return Err_Success;
}

// ---- Element -------------------------------------------------------------------------------------------------------

// The lines are invisible, but can be picked.
GRep* ControlIconElem::generateGRep(const DBView*, bool* visible) {
    *visible = true;
    Owner<GElement> graphics(new GElement);
    graphics->attachSubNode(m_pControlIcon->newGControl(getDocument(), false, -1, Outline()));
    for (int i : {0, 1}) {
        // Works on copies, so the stored lines keep their flags and display code. Both lines must
        // exist by now, which the constructor and the upgrade to version 2 see to.
        Owner<GCurve> line = getRefCurve(i)->copy();
        line->setFlag(NodeFlag::Reference);
        line->setDisplayCode(DisplayCode::Hidden);
        graphics->attachSubNode(std::move(line));
    }
    return graphics.release();
}

const AString& ControlIconElem::getName(AString* name) const {
    // The text goes into the caller's string, which must not be null, and the result refers to
    // that same string.
    return *name = StdMessage(ResourceId("IDS_FLIP_CONTROL", 10434)).getText();
}

void ControlIconElem::getAllAtoms(Arr<Atom>* atoms) const {
    for (int line : {0, 1})
        atoms->append(Atom(AtomType::ControlIconLine, getId(), line));
    Element::getAllAtoms(atoms);
}

void ControlIconElem::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                         DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    // Naming the view as a parent ties the icon's deletion to it.
    parents->insert(getOwnerDBViewId());
    Element::addDeletionParents(args, parents, dependencies, referenced);
}

bool ControlIconElem::existingElemIsValidInDocumentProtectedVirtual() const {
    // Both checks must pass, and the base class is asked after the class itself has been accepted.
    return isNew2010FamilyElementClassContextValid(this, New2010FamilyContext::getContextForOldElements()) &&
           Element::existingElemIsValidInDocumentProtectedVirtual();
}
