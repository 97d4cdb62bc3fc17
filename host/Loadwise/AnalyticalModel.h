// The analytical model of a structural member: a separate element that represents the physical one and is deleted with
// it. Its line is created by a geometry step, which uses the AnalyticalHelper of the physical element.
#pragma once

#include "Formex/GeometryEnumerations.h"
#include "Loadwise/AnalyticalQuestions.h"
#include "Ostrel/Owner.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/CellInterface.h"
#include "TovelDB/Document/Element.h"

// Selects curves of a model.
struct AnalyticalModelOptions {
    enum Which : int { MainCurve = 0, LinkAtStart = 1, LinkAtEnd = 2, AllCurves = 4 };
    Which which = MainCurve;
    bool isLinksOnly() const { return which == LinkAtStart || which == LinkAtEnd; }
};

class GeomStep;

class AnalyticalModel : public Element, public AnalyticalQuestions {
    A_CLASS(AnalyticalModel)
public:
    AnalyticalModel(ADocument* doc, ElementId physical) : Element(doc), m_elementId(physical) {}

    ElementId getElementId() const { return m_elementId; }  // id of the physical element
    const Element* getAnalyticalModelParent_() const;
    Element* getElementForWrite_();
    static const AnalyticalModel* getModelFromElem_(const Element* physical) {
        return physical ? physical->getAnalyticalModel() : nullptr;
    }

    // ---- The analytical line, created by a step in the first list ----------------------------------------------
    const GeomStep* getMainGeomStep() const;
    int getMainGeomStepId_() const;  // -1: none
    void addMainGeomStep();          // as determined by the physical element, which may not have one
    // Copies of the curves with the original ids.
    OwnerArr<GCurve> getCurvesImpl(const AnalyticalModelOptions& options) const { return getCurvesImpl_(options); }
    OwnerArr<GCurve> getCurves_(AnalyticalCurveType::Enum type) const;
    static Owner<GCurve> copyCurve(const GCurve& curve);
    static int getMainCurveHistKey() { return CurveHistoryKind::AnalyticalShape; }  // first in the line's history
    int getAnalyzeAs() const { return getAnalyzeAs_(); }

    // ---- Projection planes of the line, by direction: a datum plane, or a value of AnalyticalPlaneCode ---------
    ElementId getProjectionDatumPlane(Direction direction) const { return getProjectionDatumPlane_(direction); }
    void setProjectionDatumPlane(Direction direction, ElementId plane) { setProjectionDatumPlane_(direction, plane); }
    // Converts the value to be stored for a direction: -1 if the datum plane was deleted.
    ElementId translateAndMigrateAnalyticalProjection(Direction direction, ElementId stored) {
        return translateAndMigrateAnalyticalProjection_(direction, stored);
    }

    virtual bool isSurface() const { return false; }
    virtual bool shouldHaveAnalyticalCell() const { return false; }

    // Element. The category is that of the physical element's analytical lines, and the graphics are the curves.
    ElementId getCategoryId() const override;
    Err finishOrGetParents(Arr<Atom>* parents) override;
    bool isVisible(const DBView* view) const override;  // hidden in drawings of the building
    Err listParams(Arr<ElementId>* ids) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

    // AnalyticalQuestions
    ElementId getProjectionDatumPlane_(Direction direction) const override;
    void setProjectionDatumPlane_(Direction direction, ElementId plane) override;
    ElementId translateAndMigrateAnalyticalProjection_(Direction direction, ElementId stored) override;
    bool isValidRigidLinksOption_(RigidLinks option) const override;
    RigidLinks getRigidLinksOption_() const override;
    void setRigidLinksOption_(RigidLinks option) override;

protected:
    AnalyticalModel() = default;
    virtual OwnerArr<GCurve> getCurvesImpl_(const AnalyticalModelOptions& options) const;
    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    Err setParameterValueImpl(ElementId paramId, const ParameterValue* value) override;

private:
    ElementId m_elementId;
    kvo::Map<int, ElementId> m_projectionPlanes;
};

// Stores the id of the model in the physical element.
class AnalyticalModelLink : public Cell {
    A_CLASS(AnalyticalModelLink)
public:
    AnalyticalModelLink() = default;
    explicit AnalyticalModelLink(ElementId model) : m_modelId(model) {}
    ElementId getModelId() const { return m_modelId; }
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }

private:
    ElementId m_modelId;
};
