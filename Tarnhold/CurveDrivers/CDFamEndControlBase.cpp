// Keeps a grip at its place on the curve of an instance and draws it there. The grip stores only
// the instance's id and a tag for the place, and looks up the curve whenever it needs it.
// getParentsAtomic names the curve atoms that the place depends on, regenAtomic computes the point
// from the tag and stores it through setOrigin, and constructGenericGRep draws at the stored
// point. The graphics are therefore right only after the position has been regenerated.
#define A_SOURCE "Elem\\CDFamEndControlBase"
#include "CurveDrivers/CDFamEndControlBase.h"

#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/MultilineData.h"
#include "Kernova/Views/Controls.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GCurve.h"
#include "Pictal/GElement.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"

A_CLASS_DEF(CDFamEndControlBase, Element, A_ABSTRACT)
A_FIELDS(CDFamEndControlBase, 1, A_F(m_origin), A_F(m_famInstId), A_F(m_end))
A_CLASS_DEF(GenericCDFamilyEndControl, CDFamEndControlBase, A_CREATE)
A_FIELDS(GenericCDFamilyEndControl, 1)

namespace {

// Tags below kMiddle are ends, which the drawing and the dependencies rely on.
constexpr int kMiddle = 2, kFirstQuarter = 3, kLastQuarter = 6;

const CurveDriver* getDriver(const Element* instance) { return instance ? instance->getCurveDriver() : nullptr; }

}  // namespace

CDFamEndControlBase::CDFamEndControlBase(const ControlledDocAccess& doc, ElementId instanceId, int end)
    : Element(doc), m_famInstId(instanceId), m_end(end) {}

void CDFamEndControlBase::setOrigin(const XYZ& origin) {
    // An unchanged position leaves the element untouched, so regenerating it doesn't count as a
    // change.
    if (vecAlmostEqual(origin, m_origin))
        return;
    preTouch();
    m_origin = origin;
}

void CDFamEndControlBase::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                             DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    Element::addDeletionParents(args, parents, dependencies, referenced);
    // Makes the grip go when its instance is deleted.
    parents->insert(m_famInstId);
}

// ---- Position ------------------------------------------------------------------------------------------------------

void CDFamEndControlBase::getParentsAtomic(Arr<Atom>* parents) const {
    parents->append(Atom(AtomType::Curve, m_famInstId));
    // A grip at an end depends on that end only, the others on both: tag 1 adds the atoms of end
    // 1, tag 4 those of ends 0 and 1.
    for (int end : {0, 1})
        if (m_end >= kMiddle || m_end == end) {
            parents->append(Atom(AtomType::CurveEnd, m_famInstId, end));
            parents->append(Atom(AtomType::CurveEndPoint, m_famInstId, end));  // a neighbour may have moved it
        }
}

Err CDFamEndControlBase::regenAtomic(const RegenStepExecutionData*) {
    const Element* instance = getDocument()->getElement(m_famInstId);
    const CurveDriver* driver = getDriver(instance);
    const GCurve* curve = driver ? driver->getCurve() : nullptr;
    // The instance may be null here. Derived classes decide whether a missing curve is an error.
    if (!curve)
        return errToReturnWhenNoCurve(instance);
    // Points of a polyline come from the driver's control data, not from the curve. A tag whose
    // point no longer exists is a failure.
    if (m_end >= MultilineData::kFirstTag) {
        const auto* data = asKindOf<const MultilineData>(driver->getControlData());
        const XYZ* point = data ? data->findPoint(m_end) : nullptr;
        if (!point)
            return Err_Failure;
        setOrigin(*point);
        return Err_Success;
    }
    if (m_end == 0 || m_end == 1) {
        setOrigin(curve->getEnd(m_end));
    } else if (m_end == kMiddle) {
        setOrigin(curve->getPoint(0.5));
    } else if (m_end >= kFirstQuarter && m_end <= kLastQuarter) {
        // The midpoint is asked for as a fraction, but quarter points as a parameter of the curve
        // itself. With a period of 2 pi, tags 3 to 6 give 0, pi/2, pi and 3 pi/2.
        double period = 0.0;
        if (curve->isParamCyclic(&period))
            setOrigin(curve->getPoint((m_end - kFirstQuarter) * 0.25 * period, false));
        else
            A_WARN("Ellipse is not periodic");
    }
    return Err_Success;
}

// ---- Graphics ------------------------------------------------------------------------------------------------------

GRep* CDFamEndControlBase::constructGenericGRep() const {
    const bool isAtEnd = m_end < kMiddle;
    int icon = isAtEnd ? BitmapType::EndControl : BitmapType::MiddleControl;
    int command = getCommandId();
    const CurveDriver* driver = getDriver(getDocument()->getElement(m_famInstId));
    const GCurve* curve = driver ? driver->getGeomCurve() : nullptr;
    const int curveType = curve ? curve->curveType() : 0;
    // Both curve types change the icon, but only a closed curve changes the command, and only for
    // grips that aren't at an end. Without a curve the type is 0 and the plain icons are used.
    if (curveType == CurveType::ClosedCurve || curveType == CurveType::Curve5) {
        icon = isAtEnd ? BitmapType::EndControlOnCurve : BitmapType::MiddleControlOnCurve;
        if (!isAtEnd && curveType == CurveType::ClosedCurve)
            command = CoreId::QuarterPointControl;
    }
    Owner<GElement> graphics(new GElement);
    graphics->attachSubNode(Owner<GNode>(generateControlGRep(icon, m_origin, command, false, 0.0, 0.0)));
    graphics->setFlag(NodeFlag::Control);
    return graphics.release();
}

GRep* CDFamEndControlBase::generateGRep(const DBView* view, bool* visible) {
    *visible = isVisible(view);
    return *visible ? constructGenericGRep() : nullptr;
}

Err CDFamEndControlBase::finishOrGetParents(Arr<Atom>* parents) {
    // The same call serves two purposes: with `parents` it asks for dependencies, and there are
    // none to add; without, it adds the graphics.
    if (!parents)
        addGRep(Owner<GRep>(constructGenericGRep()));
    return Err_Success;
}
