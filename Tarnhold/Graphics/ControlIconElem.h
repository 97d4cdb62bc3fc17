// A flip arrow placed by the author of a family. Each type of the family gets a copy, which is displayed at placed
// components and flips them when clicked.
//
// Two short lines through the arrow can be used for dimensions and references: line 0 is perpendicular to the arrow,
// line 1 is parallel.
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
    // The icon belongs to the view and is deleted with it.
    ControlIconElem(const ControlledDocAccess& doc, const DBView* view, ControlIconType::Enum type, const XYZ& origin);
    ~ControlIconElem() override;

    const ControlIcon* getControlIcon() const { return m_pControlIcon.get(); }
    ControlIcon* controlIconForWrite();
    const GCurve* getRefCurve(int index) const;  // null, with a warning, if it isn't a line
    int getRefCurveId(int index) const;          // used in references to the line; -1 if it isn't a line
    XYZ getNorm() const;                         // normal of the view
    // Recreates the lines at the position of the arrow.
    void regenRefCurves(GeomGenerator* generator);

    // Element
    GRep* generateGRep(const DBView* view, bool* visible) override;
    Err move(const double* vector, Arr<Atom>* atoms) override;
    // Moving a line also moves the arrow, in the direction that can be dimensioned.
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
    int findRefCurve(const GeomRef& ref) const;  // 0 or 1; -1 if the reference isn't to a line
    Err moveLines(const XYZ& step, bool first, bool second, Arr<Atom>* atoms);

    ElementId m_DBViewId;  // used before elements had a common field for their view
    Owner<ControlIcon> m_pControlIcon;
    Owner<GCurve> m_pRefCurve0;
    Owner<GCurve> m_pRefCurve1;
    Owner<FamilyHelper> m_oFamilyHelper;  // not stored
};

namespace ControlIconElemUtil {
// Err_InvalidInput without a view or outside a family, Err_Forbidden if the family doesn't allow it.
Err createNewControl(ADocument* doc, DBView* view, ControlIconType::Enum type, const double* origin,
                     ElementId* id = nullptr);
}  // namespace ControlIconElemUtil
