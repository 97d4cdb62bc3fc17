// A view of the model, such as a plan, section or sheet: an element with a direction and a scale. Pictures are created
// elsewhere.
#pragma once

#include "Formex/GeometryEnumerations.h"
#include "Ostrel/AString.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Views/GraphicOverrides.h"
#include "TovelDB/Views/ViewDisplayMgr.h"
#include "TovelDB/Views/ViewEnumerations.h"

class DBViewType;
class DrawOrderMgr;
class ExclusionMgr;
class GFilterTestData;
class GenericCutterBase;
class Plane;
class Viewer;

// Restricts the elements displayed in a view.
class DrawFilter : public AObject {
    A_CLASS(DrawFilter)
public:
    virtual bool isShown(const Element& element) const = 0;
};

// Accepts only the given elements.
class ElemIdDrawFilter : public DrawFilter {
    A_CLASS(ElemIdDrawFilter)
public:
    ElemIdDrawFilter() = default;
    explicit ElemIdDrawFilter(const kvo::Set<ElementId>& ids) : m_ids(ids) {}
    bool isShown(const Element& element) const override { return m_ids.count(element.getId()) > 0; }

private:
    kvo::Set<ElementId> m_ids;
};

class DBView : public Element {
    A_CLASS(DBView)
public:
    ~DBView() override;

    using Element::getName;
    const AString& getName() const { return m_name; }
    const AString& getName(AString* name) const override;
    void setName_(const AString& name);
    static bool isDuplicateFormattedName(const ADocument* doc, const AString& name);

    virtual ViewType::Enum getViewType() const = 0;
    const DBViewType* getDBViewType() const;                    // null if the view has none
    virtual Element* getGenElement() const { return nullptr; }  // its source, such as a level
    const Viewer* getViewer() const { return m_viewer.get(); }
    Viewer* getViewerForWrite();

    // Size on paper relative to the model: 0.01 at 1:100.
    double getViewScale_() const { return m_scale; }
    // Null keeps the current value. Sections cut at the origin, elevations don't cut. The viewer is in the direction of
    // right x up.
    void setViewFrameInfo(double scale, const XYZ* origin, const XYZ* right, const XYZ* up, const XYZ* target);
    // Right, up, and from the model towards the viewer.
    void getViewDirections(double (&right)[3], double (&up)[3], double (&view)[3]) const;
    void getViewDirections(XYZ* right, XYZ* up, XYZ* view) const;  // all arguments may be null
    void getProjectionPlane(XYZ* origin, XYZ* right, XYZ* up, XYZ* normal) const;
    XYZ getDeprecatedViewOrigin() const { return m_origin; }

    ViewDetailLevel::Enum getViewDetailLevel(ElementId categoryId = ElementId()) const;
    void setViewDetailLevel(ViewDetailLevel::Enum level, ElementId categoryId = ElementId());
    ElementId getViewPhaseId() const { return m_phaseId; }
    void setViewPhaseId(ElementId phaseId);
    bool isCategoryHidden(ElementId categoryId) const;
    void hideCategoryTemporary(ElementId categoryId);
    bool isElementVisible(const Element* element) const;
    const OwnerArr<DrawFilter>& getDrawFilters() const { return m_drawFilters; }  // elements must pass all
    void addDrawFilter(Owner<DrawFilter> filter);
    const ViewDisplayMgr& getViewDisplayMgr() const { return m_display; }
    void setViewDisplayMgr(const ViewDisplayMgr& display, int = 0, bool = false);
    DrawOrderMgr* getDetailDrawOrderMgrForWrite();
    const GraphicOverrides& getGraphicOverrides() const { return m_overrides; }
    void setGraphicOverrides(const GraphicOverrides& overrides);

    // ---- The graphics of elements in the view (DBView_Graphics.cpp) ------------------------------------------------
    // The data for graphics filters, with the detail level of the element's category.
    GFilterTestData initGFilterTestData(const Element* element = nullptr) const;
    // Removes the parts of the model that the view doesn't show; null if the view doesn't cut anything.
    Owner<GenericCutterBase> getConstCutter() const;
    ExclusionMgr getExclusionMgr(int = 0) const;
    // The position of an element in a schedule that draws its elements. Fails in all other views.
    virtual Err getElementTrf(ElementId, Trf*) const { return Err_NotApplicable; }
    // The graphics of an element in this view; null if it isn't displayed. The first version returns a copy that can be
    // changed.
    using Element::getGRep;
    Owner<GRep> getGRep(const Element* element) const;
    using Element::getSharedGRep;
    SharedConst<GRep> getSharedGRep(const Element* element) const;

    // These control caches of drawn elements, which this host doesn't have.
    void setFresh(bool) {}
    void clearDrawnElemRecs() {}
    void setADoc(ADocument*) {}

    Err listParams(Arr<ElementId>* ids) const override;
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

protected:
    DBView();
    DBView(ADocument* doc, ElementId viewTypeId);
    void setDirections(const XYZ& right, const XYZ& up, const XYZ& view);
    void setOrigin(const XYZ& origin) { m_origin = origin; }

    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    Err setParameterValueImpl(ElementId paramId, const ParameterValue* value) override;

private:
    AString m_name;
    ElementId m_viewTypeId;
    double m_scale = 0.01;
    XYZ m_origin;
    XYZ m_right;
    XYZ m_up;
    XYZ m_view;
    int m_detailLevel = ViewDetailLevel::Middle;
    kvo::Map<ElementId, int> m_detailLevels;  // for categories with a different level
    kvo::Set<ElementId> m_hiddenCategories;
    ElementId m_phaseId;
    Owner<Viewer> m_viewer;
    ViewDisplayMgr m_display;
    GraphicOverrides m_overrides;
    OwnerArr<DrawFilter> m_drawFilters;
};

// A floor plan or ceiling plan of a level.
class DBViewPlan : public DBView {
    A_CLASS(DBViewPlan)
public:
    DBViewPlan(ADocument* doc, ElementId viewTypeId, ElementId levelId, bool isCeilingPlan = false);

    ViewType::Enum getViewType() const override;
    Element* getGenElement() const override;
    ElementId getLevelId() const { return m_levelId; }
    double getLevelElevation_() const;
    double getCutPlaneElev_() const;            // absolute elevation
    bool isOfServices() const;                  // also shows pipes, ducts and fittings above the cut
    void setCutPlaneOffset(double aboveLevel);  // 4 feet in new plans
    // Some categories are also shown on the other side of the cut plane, up to the top (in ceiling plans, the bottom).
    void setTopOffset(double aboveLevel);
    // The range on the visible side of the cut plane: from the plane to the bottom (in ceiling plans, the top). Some
    // categories are shown beyond it, down to the depth. Both values are relative to the level.
    double getBottomOffset() const { return m_bottomOffset; }
    void setRangeOffsets(double bottom, double depth);
    // A value of PlanViewCondition; 0 if the element isn't displayed.
    int getViewCondition(const Element* element) const;
    // The plane's normal points towards the viewer. Fails if the graphics, which may be null, are outside the range.
    Err getPlanViewCutPlane_(const GRep* grep, bool, Plane* plane) const;
    double getSlantedColumnSymbolElevation_() const { return getCutPlaneElev_(); }

    // Plan regions with their own cut planes are not supported.
    Arr<ElementId> getPlanRegionIds_() const { return {}; }
    ElementId isPntInPlanRegion(const XYZ&) const { return ElementId(); }
    Err getPlanRegionSymbolElev_(ElementId /*region*/, double* /*elevation*/) const { return Err_NotApplicable; }
    ElementId getAreaSchemeId_() const { return ElementId(); }  // areas aren't supported either

    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;

protected:
    DBViewPlan() = default;

private:
    ElementId m_levelId;
    bool m_isCeilingPlan = false;
    double m_cutPlaneOffset = 4.0;
    double m_topOffset = 7.5;
    double m_bottomOffset = 0.0;
    double m_depthOffset = 0.0;
};

class DBViewSection : public DBView {
    A_CLASS(DBViewSection)
public:
    struct SectionOrElevation {
        enum Enum : int { Elevation = 1, Section = 2 };
    };
    // The direction from which an elevation is seen.
    struct CompassDirs {
        enum Enum : int { North = 0, South = 1, East = 2, West = 3 };
    };

    DBViewSection(ElementId viewTypeId, ADocument* doc, ElementId markerId, SectionOrElevation::Enum kind, bool = false,
                  bool = false, bool = true);
    ViewType::Enum getViewType() const override;
    SectionOrElevation::Enum getSectionViewType_() const { return m_kind; }
    void setCompassDir(CompassDirs::Enum direction);  // also rotates the view

protected:
    DBViewSection() = default;

private:
    SectionOrElevation::Enum m_kind = SectionOrElevation::Elevation;
    CompassDirs::Enum m_direction = CompassDirs::South;
};

class DBView3d : public DBView {
    A_CLASS(DBView3d)
public:
    DBView3d(ADocument* doc, ElementId viewTypeId);
    static ElementId createDefaultView3d_(ADocument* doc, bool);
    ViewType::Enum getViewType() const override;

protected:
    DBView3d() = default;
};

// Contains only annotations. Sheets and legends are special cases.
class DBViewDrafting : public DBView {
    A_CLASS(DBViewDrafting)
public:
    DBViewDrafting(ElementId viewTypeId, ADocument* doc, bool isSheet = false, bool isLegend = false);
    ViewType::Enum getViewType() const override;
    bool isSheet() const { return m_isSheet; }

protected:
    DBViewDrafting() = default;

private:
    bool m_isSheet = false;
    bool m_isLegend = false;
};

class DBViewLegend : public DBViewDrafting {
    A_CLASS(DBViewLegend)
public:
    DBViewLegend(ElementId viewTypeId, ADocument* doc) : DBViewDrafting(viewTypeId, doc, false, true) {}

protected:
    DBViewLegend() = default;
};

// Lists the contents of the document and has no picture. Each document has one.
class DBViewProject : public DBView {
    A_CLASS(DBViewProject)
public:
    explicit DBViewProject(ADocument* doc) : DBView(doc, ElementId()) {}
    ViewType::Enum getViewType() const override { return ViewType::None; }

protected:
    DBViewProject() = default;
};

// A loaded family's record of a view in its content document, for its preview.
struct DBViewInfoForPreview : public AObject {
    A_CLASS(DBViewInfoForPreview)
public:
    DBViewInfoForPreview() = default;

    AString m_name;
    ViewType::Enum m_viewType{};
    ViewFamily::Enum m_viewFamily{};
    XYZ m_targetPos;
    double m_scale = 0.01;
    XYZ m_origin;
    XYZ m_right;
    XYZ m_up;
};
