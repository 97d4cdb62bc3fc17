// A structural member as analysis sees it: an element of its own that stands for the physical one and goes with it.
#pragma once

#include "Ostrel/XYZ.h"
#include "TovelDB/Document/CellInterface.h"
#include "TovelDB/Document/Element.h"

class AnalyticalModel : public Element {
    A_CLASS(AnalyticalModel)
public:
    AnalyticalModel(ADocument* doc, ElementId physical) : Element(doc), m_elementId(physical) {}

    ElementId getElementId() const { return m_elementId; }  // of the physical one
    const Element* getAnalyticalModelParent_() const;
    Element* getElementForWrite_();
    static const AnalyticalModel* getModelFromElem_(const Element* physical) {
        return physical ? physical->getAnalyticalModel() : nullptr;
    }

    // The planes into which the model is moved, by direction: a datum plane, or a value of AnalyticalPlaneCode.
    ElementId getProjectionDatumPlane(int direction) const;
    void setProjectionDatumPlane(int direction, ElementId plane);
    // What an older document stored for a direction, as a plane; with the second -1 for a datum plane that is gone.
    ElementId translateAnalyticalProjection(int kind) const;
    ElementId translateAndMigrateAnalyticalProjection(int kind, ElementId stored);
    void setOffset(int end, const XYZ& offset);  // from the end of the physical element
    XYZ getOffset(int end) const { return end ? m_endOffset : m_startOffset; }
    bool isModified() const { return m_isModified; }  // adjusted by hand
    // The driving curve of the physical element between the offset ends; null for one without a curve.
    Owner<GCurve> makeCurve() const;
    bool hasExtension() const { return false; }
    void disconnect(int /*end*/) {}  // ends are not connected with anything

    virtual bool isSurface() const { return false; }
    virtual int getMainGeomStepId_() const { return -1; }
    virtual bool shouldHaveAnalyticalCell() const { return false; }

    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

protected:
    AnalyticalModel() = default;

private:
    ElementId m_elementId;
    kvo::Map<int, ElementId> m_projectionPlanes;
    XYZ m_startOffset;
    XYZ m_endOffset;
    bool m_isModified = false;
};

// Keeps the model's id with the physical element.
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
