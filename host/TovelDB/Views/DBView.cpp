/*
 * Keeps what defines a view, such as its name, scale, directions, detail levels and phase, and
 * offers part of it as parameters. Constructors start from the directions of a floor plan, and
 * those of other kinds of views replace them where needed. Public setters call preTouch before
 * they change a stored value, and several then mark parameters as touched. Values that involve
 * other elements, such as the scale text of a sheet, the number of the sheet that shows a view or
 * the elevation of a level, are looked up at each request. When elements are deleted,
 * addDeletionParents reports the references and updateForDeletion clears or replaces them.
 */
#include "TovelDB/Views/DBView.h"

#include "Formex/Plane.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/IsOneOf.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Views/DBViewType.h"
#include "TovelDB/Views/Viewer.h"
#include "TovelDB/Views/Viewport.h"

#include <cmath>
#include <set>

A_CLASS_DEF(Viewer, AObject, A_CREATE)
A_FIELDS(Viewer, 0, A_F(m_targetPos), A_F(m_bounds))
A_RECORD_DEF(ViewDisplayMgr)
A_FIELDS(ViewDisplayMgr, 0, A_F(m_backgroundType), A_F(m_backgroundColor), A_F(m_skyColor), A_F(m_groundColor))
A_CLASS_DEF(DBViewType, ElementType, A_CREATE)
A_FIELDS(DBViewType, 0, A_F(m_family), A_F(m_pocheMaterialId))
A_CLASS_DEF(DrawFilter, AObject, A_ABSTRACT)
A_FIELDS(DrawFilter, 0)
A_CLASS_DEF(ElemIdDrawFilter, DrawFilter, A_CREATE)
A_FIELDS(ElemIdDrawFilter, 0, A_F(m_ids))
A_CLASS_DEF(DBView, Element, A_ABSTRACT)
A_FIELDS(DBView, 0, A_F(m_name), A_F(m_viewTypeId), A_F(m_scale), A_F(m_origin), A_F(m_right), A_F(m_up), A_F(m_view),
         A_F(m_detailLevel), A_F(m_detailLevels), A_F(m_hiddenCategories), A_F(m_phaseId), A_F(m_viewer),
         A_F(m_display), A_F(m_overrides), A_F(m_drawFilters))
A_CLASS_DEF(DBViewPlan, DBView, A_CREATE)
A_FIELDS(DBViewPlan, 0, A_F(m_levelId), A_F(m_isCeilingPlan), A_F(m_cutPlaneOffset), A_F(m_topOffset),
         A_F(m_bottomOffset), A_F(m_depthOffset))
A_CLASS_DEF(DBViewSection, DBView, A_CREATE)
A_FIELDS(DBViewSection, 0, A_F(m_kind), A_F(m_direction))
A_CLASS_DEF(DBView3d, DBView, A_CREATE)
A_FIELDS(DBView3d, 0)
A_CLASS_DEF(DBViewDrafting, DBView, A_CREATE)
A_FIELDS(DBViewDrafting, 0, A_F(m_isSheet), A_F(m_isLegend))
A_CLASS_DEF(DBViewLegend, DBViewDrafting, A_CREATE)
A_FIELDS(DBViewLegend, 0)
A_CLASS_DEF(DBViewProject, DBView, A_CREATE)
A_FIELDS(DBViewProject, 0)
A_CLASS_DEF(DBViewInfoForPreview, AObject, A_CREATE)
A_FIELDS(DBViewInfoForPreview, 0, A_F(m_name), A_F(m_viewType), A_F(m_viewFamily), A_F(m_targetPos), A_F(m_scale),
         A_F(m_origin), A_F(m_right), A_F(m_up))

// ---- View types ------------------------------------------------------------------------------------------------

DBViewType::DBViewType(ADocument* doc, const AString& name, ViewFamily::Enum family)
    : ElementType(doc), m_family(family) {
    setName(name);
}

void DBViewType::setPocheMatId(ElementId materialId) {
    preTouch();
    m_pocheMaterialId = materialId;
}

// Returns the first type of the family that the iteration meets, or an invalid id if there is
// none. The last argument has no effect.
ElementId DBViewType::getDefDBViewTypeId(const ADocument* doc, ViewFamily::Enum family, bool) {
    for (ElemIter it(*doc, DBViewType::s_GetARunTimeClass()); !it.isDone(); it.increment())
        if (static_cast<const DBViewType*>(it.getElement())->getViewFamily() == family)
            return it.elementId();
    return ElementId();
}

// ---- All views -------------------------------------------------------------------------------------------------

DBView::DBView() = default;
DBView::DBView(ADocument* doc, ElementId viewTypeId) : Element(doc), m_viewTypeId(viewTypeId), m_viewer(new Viewer) {
    // The directions of a floor plan: x to the right, y up, and the viewer above the model.
    setDirections(XYZ(1.0, 0.0, 0.0), XYZ(0.0, 1.0, 0.0), XYZ(0.0, 0.0, 1.0));
}
DBView::~DBView() = default;

const AString& DBView::getName(AString* name) const {
    *name = m_name;
    return *name;
}

void DBView::setName_(const AString& name) {
    // An unchanged name returns before preTouch, so the view isn't recorded as changed and
    // onSetName isn't called.
    if (m_name == name)
        return;
    preTouch();
    m_name = name;
    onSetName(name);
}

// Looks at every view, including one that already has the name itself, so a caller that renames a
// view has to expect a match with its present name.
bool DBView::isDuplicateFormattedName(const ADocument* doc, const AString& name) {
    for (ElemIter it(*doc, DBView::s_GetARunTimeClass()); !it.isDone(); it.increment())
        if (static_cast<const DBView*>(it.getElement())->getName() == name)
            return true;
    return false;
}

const DBViewType* DBView::getDBViewType() const {
    return getDocument() ? getDocument()->getElementAs<DBViewType>(m_viewTypeId) : nullptr;
}

Viewer* DBView::getViewerForWrite() {
    preTouch();
    // The default constructor doesn't create a viewer, so it is made here when first needed.
    if (!m_viewer)
        m_viewer = Owner<Viewer>(new Viewer);
    return m_viewer.get();
}

// Each part is optional: a scale that isn't positive and finite is ignored, and right and up are
// taken only as a pair, because the view direction is computed from both.
void DBView::setViewFrameInfo(double scale, const XYZ* origin, const XYZ* right, const XYZ* up, const XYZ* target) {
    preTouch();
    if (scale > 0.0 && std::isfinite(scale) && scale != m_scale) {
        m_scale = scale;
        // Views may not have an id yet, as when the constructor of a sheet sets the scale.
        if (getId().isValid())
            markAtomTouched(AtomType::Param, VIEW_SCALE);  // annotations keep their size on paper
    }
    if (origin)
        m_origin = *origin;
    if (right && up) {
        m_right = *right;
        m_up = *up;
        // The cross product right x up. With right (1, 0, 0) and up (0, 1, 0) it is (0, 0, 1), a
        // view from above. It has unit length only if the two are perpendicular unit vectors.
        m_view = XYZ(right->y * up->z - right->z * up->y, right->z * up->x - right->x * up->z,
                     right->x * up->y - right->y * up->x);
    }
    if (target)
        getViewerForWrite()->setTargetPos(*target);
}

// Stores the three vectors as given. The view direction isn't derived from the others, since that
// of a ceiling plan is opposite to right x up. There is no preTouch here, so callers that change
// an existing view do that first, as setCompassDir does.
void DBView::setDirections(const XYZ& right, const XYZ& up, const XYZ& view) {
    m_right = right;
    m_up = up;
    m_view = view;
}

void DBView::getViewDirections(XYZ* right, XYZ* up, XYZ* view) const {
    if (right)
        *right = m_right;
    if (up)
        *up = m_up;
    if (view)
        *view = m_view;
}

void DBView::getViewDirections(double (&right)[3], double (&up)[3], double (&view)[3]) const {
    auto copy = [](const XYZ& from, double(&to)[3]) {
        to[0] = from.x;
        to[1] = from.y;
        to[2] = from.z;
    };
    copy(m_right, right);
    copy(m_up, up);
    copy(m_view, view);
}

void DBView::getProjectionPlane(XYZ* origin, XYZ* right, XYZ* up, XYZ* normal) const {
    if (origin)
        *origin = m_origin;
    getViewDirections(right, up, normal);
}

ViewDetailLevel::Enum DBView::getViewDetailLevel(ElementId categoryId) const {
    // A category without an entry has the general level of the view. This also covers the default
    // argument, for which setViewDetailLevel makes no entry.
    auto it = m_detailLevels.find(categoryId);
    return static_cast<ViewDetailLevel::Enum>(it == m_detailLevels.end() ? m_detailLevel : it->second);
}

void DBView::setViewDetailLevel(ViewDetailLevel::Enum level, ElementId categoryId) {
    preTouch();
    if (categoryId == ElementId())
        m_detailLevel = level;
    else
        m_detailLevels[categoryId] = level;
}

void DBView::setViewPhaseId(ElementId phaseId) {
    preTouch();
    m_phaseId = phaseId;
    markAtomTouched(AtomType::Param);
}

bool DBView::isCategoryHidden(ElementId categoryId) const {
    return m_hiddenCategories.find(categoryId) != m_hiddenCategories.end();
}

void DBView::hideCategoryTemporary(ElementId categoryId) {
    preTouch();
    m_hiddenCategories.insert(categoryId);
}

void DBView::setViewDisplayMgr(const ViewDisplayMgr& display, int, bool) {
    preTouch();
    m_display = display;
}

// ---- Parameters ------------------------------------------------------------------------------------------------

Err DBView::listParams(Arr<ElementId>* ids) const {
    ids->append(VIEW_SCALE);
    ids->append(VIEW_DETAIL_LEVEL);
    ids->append(VIEW_DISCIPLINE);
    return Element::listParams(ids);
}

namespace {

// User-defined texts that title blocks display for their sheet, or for the plan they were placed in.
bool isSheetText(ElementId paramId) {
    const ElementId texts[] = {SHEET_NUMBER,   SHEET_DATE,       SHEET_FILE_PATH,   SHEET_ISSUE_DATE,
                               SHEET_DRAWN_BY, SHEET_CHECKED_BY, SHEET_DESIGNED_BY, SHEET_APPROVED_BY};
    return isOneOf(paramId, texts);
}

// The scale of a sheet is that of the views on it.
AString getScaleText(const DBView& view) {
    // The set removes duplicates and sorts by denominator: views at 0.01, 0.02 and 0.01 give 50
    // and 100, and so the text "1 : 50, 1 : 100".
    std::set<long> scales;
    for (const Viewport* viewport : Viewport::getAllOnSheet(view))
        if (const auto* shown = view.getDocument()->getElementAs<DBView>(viewport->getDBViewId()))
            scales.insert(std::lround(1.0 / shown->getViewScale_()));
    // Reached for empty sheets and for views that aren't sheets, which then show their own scale.
    if (scales.empty())
        scales.insert(std::lround(1.0 / view.getViewScale_()));
    AString text;
    for (const long scale : scales)
        text += AString::format(text.isEmpty() ? "1 : %ld" : ", 1 : %ld", scale);
    return text;
}

// The number of the sheet that contains the view; empty if there is none.
AString getNumberOfSheet(const DBView& view) {
    // Goes through all views and, for each sheet, through its viewports. If the view is on several
    // sheets, the first one found counts.
    for (const DBView* sheet : view.getDocument()->getAllDBViews())
        for (const Viewport* viewport : Viewport::getAllOnSheet(*sheet))
            if (viewport->getDBViewId() == view.getId())
                return sheet->getParameterValue(SHEET_NUMBER)->asString();
    return AString();
}

}  // namespace

Owner<ParameterValue> DBView::getParameterValueImpl(ElementId paramId) const {
    // The name is stored once, in m_name, and both parameters read it from there. Of the two,
    // setParameterValueImpl handles SHEET_NAME itself and leaves DATUM_TEXT to the base class.
    if (paramId == SHEET_NAME || paramId == DATUM_TEXT)  // for title blocks and marks
        return Owner<ParameterValue>(new StringParameterValue(m_name));
    if (paramId == VIEW_REFERENCING_SHEET)
        return Owner<ParameterValue>(new StringParameterValue(getNumberOfSheet(*this)));
    if (paramId == SHEET_SCALE)
        return Owner<ParameterValue>(new StringParameterValue(getScaleText(*this)));
    if (isSheetText(paramId)) {
        ParamStorage text;
        getParameterStorage(paramId, &text);
        return Owner<ParameterValue>(new StringParameterValue(text.getStr()));
    }
    // The parameter is the denominator: a scale of 0.01 gives 100. It is rounded because 1.0 /
    // number is inexact for many numbers, and a plain cast could end up one too low.
    if (paramId == VIEW_SCALE)
        return Owner<ParameterValue>(new IntegerParameterValue(static_cast<int>(std::lround(1.0 / m_scale))));
    if (paramId == VIEW_DETAIL_LEVEL)
        return Owner<ParameterValue>(new IntegerParameterValue(m_detailLevel));
    if (paramId == VIEW_DISCIPLINE) {
        // Starts at 0, so there is an integer to return even if the read leaves the storage as it
        // is.
        ParamStorage discipline(0);
        getParameterStorage(paramId, &discipline);
        return Owner<ParameterValue>(new IntegerParameterValue(discipline.getInt()));
    }
    return Element::getParameterValueImpl(paramId);
}

Err DBView::setParameterValueImpl(ElementId paramId, const ParameterValue* value) {
    // The name goes through setName_, which also calls onSetName, while the other texts are kept
    // in the element's parameter storage, where getParameterValueImpl reads them.
    if (paramId == SHEET_NAME || isSheetText(paramId)) {
        if (!value->isString())
            return Err_InvalidInput;
        if (paramId == SHEET_NAME)
            setName_(value->asString());
        else
            addParamAString(paramId, value->asString());
        markAtomTouched(AtomType::Param, paramId);
        return Err_Success;
    }
    if (paramId == VIEW_DISCIPLINE) {
        if (!value->isInteger())
            return Err_InvalidInput;
        setParameterStorage(paramId, value->asStorage());
        markAtomTouched(AtomType::Param, paramId);
        return Err_Success;
    }
    if (!(paramId == VIEW_SCALE) && !(paramId == VIEW_DETAIL_LEVEL))
        return Element::setParameterValueImpl(paramId, value);
    const int number = value->asInteger();
    // Both parameters start at 1. For the scale, this also keeps 0 out of the division below.
    if (!value->isInteger() || number < 1 || (paramId == VIEW_DETAIL_LEVEL && number > ViewDetailLevel::Detailed))
        return Err_InvalidInput;
    preTouch();
    // The inverse of getParameterValueImpl: 50 is stored as 0.02.
    if (paramId == VIEW_SCALE)
        m_scale = 1.0 / number;
    else
        m_detailLevel = number;
    markAtomTouched(AtomType::Param, paramId);
    return Err_Success;
}

void DBView::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                                kvo::Set<ElementId>* referenced) const {
    Element::addDeletionParents(args, parents, dependencies, referenced);
    // Callers that don't ask for references pass null.
    if (!referenced)
        return;
    auto add = [&](ElementId id) {
        if (id.getInt() >= 0)  // built-in categories can't be deleted
            referenced->insert(id);
    };
    // These ids are reported as referenced, not as parents: the view can exist without them, and
    // updateForDeletion adapts it when they go.
    add(m_viewTypeId);
    add(m_phaseId);
    for (const auto& [categoryId, level] : m_detailLevels)
        add(categoryId);
    for (ElementId categoryId : m_hiddenCategories)
        add(categoryId);
    m_overrides.addReferenced(referenced);
}

void DBView::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                               ADocument* doc) {
    Element::updateForDeletion(args, isDeleted, doc);
    preTouch();
    // The view then has no type, and getDBViewType has to be expected to return null.
    if (m_viewTypeId.getInt() >= 0 && isDeleted(m_viewTypeId))
        m_viewTypeId = ElementId();
    if (m_phaseId.isValid() && isDeleted(m_phaseId))  // without a phase, the view would show everything ever built
        setViewPhaseId(AllProjectPhases::getHeir(doc, m_phaseId, isDeleted));
    // Categories whose entry is removed here fall back to the general detail level.
    std::erase_if(m_detailLevels, [&](const auto& each) { return isDeleted(each.first); });
    std::erase_if(m_hiddenCategories, [&](ElementId id) { return isDeleted(id); });
    m_overrides.updateForDeletion(isDeleted);
}

// ---- Plans -----------------------------------------------------------------------------------------------------

DBViewPlan::DBViewPlan(ADocument* doc, ElementId viewTypeId, ElementId levelId, bool isCeilingPlan)
    : DBView(doc, viewTypeId), m_levelId(levelId), m_isCeilingPlan(isCeilingPlan) {
    if (!isCeilingPlan)
        return;
    setDirections(XYZ(1.0, 0.0, 0.0), XYZ(0.0, 1.0, 0.0), XYZ(0.0, 0.0, -1.0));  // up, as if mirrored in the floor
    // In ceiling plans, the offsets change sides: the visible range goes upwards from the cut
    // plane to m_bottomOffset, and m_topOffset limits the side below it. For a level at 10 with
    // the cut plane offset of 4, the cut is at 14, the range ends at 20 and the other side ends at
    // the level itself.
    m_topOffset = 0.0;
    m_bottomOffset = m_depthOffset = 10.0;
}

ViewType::Enum DBViewPlan::getViewType() const { return m_isCeilingPlan ? ViewType::CeilingPlan : ViewType::FloorPlan; }

Element* DBViewPlan::getGenElement() const { return getDocument() ? getDocument()->getElement(m_levelId) : nullptr; }

// Taken from the plane of the level at each call, so the view follows a level that is moved. It is
// 0 if the level is missing or yields no plane.
double DBViewPlan::getLevelElevation_() const {
    const Element* level = getGenElement();
    Plane plane;
    if (!level || level->getPlaneFromGeomRef(level->getWholeElementGeomRef(), &plane, nullptr) != Err_Success)
        return 0.0;
    return plane.getOrigin().z;
}

double DBViewPlan::getCutPlaneElev_() const { return getLevelElevation_() + m_cutPlaneOffset; }
// True if at least one bit of AllServices is set in the discipline, so a view that combines
// services with another discipline counts as well.
bool DBViewPlan::isOfServices() const {
    const Owner<ParameterValue> discipline = getParameterValue(VIEW_DISCIPLINE);
    return discipline && discipline->isInteger() && (discipline->asInteger() & ViewDiscipline::AllServices);
}

void DBViewPlan::setCutPlaneOffset(double aboveLevel) {
    preTouch();
    m_cutPlaneOffset = aboveLevel;
    if (getId().isValid())
        markAtomTouched(AtomType::Param);  // slanted columns are measured at the cut plane
}

void DBViewPlan::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                    DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    DBView::addDeletionParents(args, parents, dependencies, referenced);
    // Unlike the view type and the phase, the level is a parent, as a plan has no meaning without
    // it.
    if (m_levelId.getInt() >= 0)
        parents->insert(m_levelId);
}

// ---- Sections and elevations -----------------------------------------------------------------------------------

DBViewSection::DBViewSection(ElementId viewTypeId, ADocument* doc, ElementId, SectionOrElevation::Enum kind, bool, bool,
                             bool)
    : DBView(doc, viewTypeId), m_kind(kind) {
    // Replaces the plan directions set by the base class, so that the vectors agree with the
    // initial value of m_direction, which is south.
    setCompassDir(m_direction);
}

// Elevations are reported as sections too. getSectionViewType_ tells them apart.
ViewType::Enum DBViewSection::getViewType() const { return ViewType::Section; }

void DBViewSection::setCompassDir(CompassDirs::Enum direction) {
    struct Row {
        double m_right[2];
        double m_view[2];  // from the model towards the viewer
    };
    // Rows are in the order of CompassDirs, whose values are the index. In each row, the view
    // direction is right x up with z as up: for east, (0, 1, 0) x (0, 0, 1) is (1, 0, 0).
    static constexpr Row kRows[] = {
        {{-1.0, 0.0}, {0.0, 1.0}},   // north
        {{1.0, 0.0}, {0.0, -1.0}},   // south
        {{0.0, 1.0}, {1.0, 0.0}},    // east
        {{0.0, -1.0}, {-1.0, 0.0}},  // west
    };
    // Other values would read outside the table, so they leave the view as it is.
    if (direction < CompassDirs::North || direction > CompassDirs::West)
        return;
    preTouch();
    m_direction = direction;
    const Row& row = kRows[direction];
    setDirections(XYZ(row.m_right[0], row.m_right[1], 0.0), XYZ(0.0, 0.0, 1.0), XYZ(row.m_view[0], row.m_view[1], 0.0));
}

// ---- Three-dimensional and drafting views ----------------------------------------------------------------------

DBView3d::DBView3d(ADocument* doc, ElementId viewTypeId) : DBView(doc, viewTypeId) {
    // Seen from above, at the front right.
    const double a = std::sqrt(1.0 / 2.0);
    const double b = std::sqrt(1.0 / 6.0);
    const double c = std::sqrt(1.0 / 3.0);
    // The vectors are perpendicular and of length 1: for up, b * b + b * b + 4 * b * b is 6 / 6.
    // The viewer is at positive x, negative y and positive z, and the direction equals right x up
    // because 2 * a * b is c.
    setDirections(XYZ(a, a, 0.0), XYZ(-b, b, 2.0 * b), XYZ(c, -c, c));
}

// Returns the id of the new view. If the document has no type for three-dimensional views, the
// view is created without a type.
ElementId DBView3d::createDefaultView3d_(ADocument* doc, bool) {
    auto* view = new DBView3d(doc, DBViewType::getDefDBViewTypeId(doc, ViewFamily::ThreeD, true));
    view->setName_("{3D}");
    return doc->addElement(view);
}

ViewType::Enum DBView3d::getViewType() const { return ViewType::ThreeD; }

DBViewDrafting::DBViewDrafting(ElementId viewTypeId, ADocument* doc, bool isSheet, bool isLegend)
    : DBView(doc, viewTypeId), m_isSheet(isSheet), m_isLegend(isLegend) {
    if (isSheet)  // sheets are always 1:1
        setViewFrameInfo(1.0, nullptr, nullptr, nullptr, nullptr);
}

ViewType::Enum DBViewDrafting::getViewType() const {
    // A sheet takes precedence if both flags are set.
    return m_isSheet ? ViewType::Sheet : m_isLegend ? ViewType::Legend : ViewType::Drafting;
}

// Null without a document. The pick holds the id of its view, which is looked up anew at each
// call.
DBView* Pick::getOwnerDBView(const ADocument* doc) const {
    return doc ? doc->getElementAs<DBView>(m_ownerViewId) : nullptr;
}
