// A flip arrow as the author of a family places it. Each type of the family gets a copy of it, which shows at the
// components that are placed and turns them when it is clicked.
//
// Two short lines through it can be dimensioned and referred to: line 0 across the arrow, line 1 along it.
#pragma once

#include "Formex/GeometryEnumerations.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/Element.h"

class ControlIcon;
class ControlledDocAccess;
class GeomGenerator;

class ControlIconElem : public Element {
    A_CLASS(ControlIconElem)
public:
    // Belongs to the view and goes with it.
    ControlIconElem(const ControlledDocAccess& doc, const DBView* view, ControlIconType::Enum type, const XYZ& origin);
    ~ControlIconElem() override;

    const ControlIcon* getControlIcon() const { return m_pControlIcon.get(); }
    ControlIcon* controlIconForWrite();
    const GCurve* getRefCurve(int index) const;  // null, with a warning, if it isn't a line
    int getRefCurveId(int index) const;          // by which it is referred to; -1 if it isn't a line
    XYZ getNorm() const;                         // of the view
    // Makes the lines again where the arrow is.
    void regenRefCurves(GeomGenerator* generator);

    // Element
    GRep* generateGRep(const DBView* view, bool* visible) override;
    Err move(const double* vector, Arr<Atom>* atoms) override;
    // A line takes the arrow along in the direction in which it can be dimensioned.
    Err movePick(const double* vector, const Pick& pick, Arr<Atom>* atoms) override;
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    Err transformIcon(const Trf& trf, Arr<Atom>* atoms);
    Err getUnderlyingRefPlane(const SegInPlaneRef& ref, const double* direction, const Plane* sketchPlane, Plane* plane,
                              Arr<Atom>* parents) const override;
    const AString& getName(AString* name) const override;
    int overloadedGetCreateSimilarCommand() const override { return CoreId::CreateControlIcon; }
    void getAllAtoms(Arr<Atom>* atoms) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    int getDebugInternalFamilyHelperState() const override { return m_oFamilyHelper ? 1 : 0; }

protected:
    ControlIconElem();
    void getGeomTableRoots_(std::vector<const GNode*>* roots) const override;
    bool existingElemIsValidInDocumentProtectedVirtual() const override;

private:
    void addRefCurves();
    int findRefCurve(const GeomRef& ref) const;  // its number; -1 when the reference names none
    Err moveLines(const XYZ& step, bool first, bool second, Arr<Atom>* atoms);

    ElementId m_DBViewId;  // of icons that were made before elements belonged to views
    Owner<ControlIcon> m_pControlIcon;
    Owner<GCurve> m_pRefCurve0;
    Owner<GCurve> m_pRefCurve1;
    Owner<FamilyHelper> m_oFamilyHelper;  // not stored
};

namespace ControlIconElemUtil {
// Err_InvalidInput without a view or outside a family, Err_Forbidden when the family allows no such change.
Err createNewControl(ADocument* doc, DBView* view, ControlIconType::Enum type, const double* origin,
                     ElementId* id = nullptr);
}  // namespace ControlIconElemUtil
