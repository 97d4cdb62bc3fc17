/*
 * Builds a solid panel of a given thickness over a closed chain of straight lines and keeps it up
 * to date as an element. Creation checks the thickness and the chain, then adds a geometry step
 * that names the lines and the thickness as its inputs. On regeneration the step calls back into
 * the element, which reads the corners afresh from the lines. A flat outline is extruded in one
 * go, while one with corners out of plane is split into triangles whose prisms are united. The
 * setters mark what they change, and only the thickness mark matches an input of the step.
 */
#include "Kernova/Forms/PanelForm.h"

#include "Formex/CurveTools.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Kernova/Forms/FormProperties.h"
#include "Kernova/Forms/FormSolid.h"
#include "Kernova/Sketches/CurveByPointsData.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Validation.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"

#include <algorithm>
#include <array>

A_CLASS_DEF(PanelForm, Element, A_CREATE)
A_FIELDS(PanelForm, 1, A_F(m_curveIds), A_F(m_thickness), A_F(m_materialId), A_F(m_visibility), A_F(m_visible))

class PanelGStep : public GeomStep {
    A_CLASS(PanelGStep)
public:
    explicit PanelGStep(Element* element) : GeomStep(element) {}
    int getGStepType() const override { return GStepType::Element; }
    // Only what createGeometry reads is listed: each line, its sketch plane and the thickness.
    // Material and visibility are left out because the shape doesn't depend on them. A new input
    // to createGeometry needs an atom here too, or the solid would go stale when that input
    // changes.
    void getParents(Arr<Atom>* parents) const override {
        for (ElementId id : static_cast<const PanelForm*>(getElement())->getCurveIds()) {
            parents->push_back(Atom(AtomType::Curve, id));
            parents->push_back(Atom(AtomType::CurveSketchPlane, id));
        }
        parents->push_back(Atom(AtomType::Param, getElement()->getId(), PanelForm::getThicknessParamId()));
    }
    Err regen(Element* element) override {
        Owner<Geometry> solid;
        // The step passes itself as the generator for the new geometry. On failure the solid stays
        // null, and setFormSolid gets the error along with it.
        const Err made = static_cast<PanelForm*>(element)->createGeometry(this, &solid);
        return setFormSolid(element, made, std::move(solid));
    }

private:
    PanelGStep() = default;
};
A_CLASS_DEF(PanelGStep, GeomStep, A_CREATE)
A_FIELDS(PanelGStep, 1)

// ---- Solid ---------------------------------------------------------------------------------------------------------

namespace {

constexpr double kMinThickness = 1e-3;
constexpr double kFlat = 1e-6;  // deviations below this count as flat, because the kernel can't fold less

using Triangle = std::array<int, 3>;

// The start point of each line. Empty if the lines aren't closed.
Arr<XYZ> findCorners(const ADocument* doc, const Arr<ElementId>& curveIds) {
    Arr<XYZ> corners;
    XYZ end;
    for (ElementId id : curveIds) {
        const auto* curve = doc->getElementAs<CurveElem>(id);
        const auto* line = curve ? asKindOf<const GLine>(curve->getCurve()) : nullptr;
        // The lines must run head to tail in list order. A line that touches its neighbour but is
        // drawn the other way round breaks the chain, as does a missing element or a curve that
        // isn't a line.
        if (!line || (!corners.empty() && !vecAlmostEqual(end, line->getEnd(0), 1e-6)))
            return {};
        corners.push_back(line->getEnd(0));
        end = line->getEnd(1);
    }
    // The last end must also come back to the first corner, and two lines that run there and back
    // are too few to enclose an area.
    return corners.size() >= 3 && vecAlmostEqual(end, corners[0], 1e-6) ? corners : Arr<XYZ>();
}

// A vector along the mean normal whose length is twice the enclosed area.
XYZ getMeanNormal(const Arr<XYZ>& corners) {
    // Sums the cross products of a fan of triangles from corner 0, so dents subtract themselves.
    // For a unit square the four terms are 0, 1, 1 and 0, which gives length 2 for area 1. Listing
    // the lines in the opposite order flips the vector, and with it the side the panel grows to.
    XYZ sum;
    for (int i = 0; i < corners.size(); ++i)
        sum += vecCross(corners[i] - corners[0], corners[(i + 1) % corners.size()] - corners[0]);
    return sum;
}

// Positive for a left turn, seen against the normal.
double getTurn(const Arr<XYZ>& corners, const XYZ& normal, int a, int b, int c) {
    return vecVolume(corners[b] - corners[a], corners[c] - corners[a], normal);
}

// Triangulates by repeatedly cutting off a corner whose triangle contains no other corner. If the result has fewer than
// n - 2 triangles, the outline intersects itself.
std::vector<Triangle> divide(const Arr<XYZ>& corners, const XYZ& normal) {
    std::vector<Triangle> triangles;
    std::vector<int> left;
    for (int i = 0; i < corners.size(); ++i)
        left.push_back(i);
    const auto isEar = [&](const Triangle& t) {
        // An ear must turn left by more than kFlat, which also keeps slivers out. The comparisons
        // with 0 let a corner lying exactly on a side count as inside, so it blocks the ear.
        // Heights play no part, since getTurn measures along the normal only.
        return getTurn(corners, normal, t[0], t[1], t[2]) > kFlat && std::none_of(left.begin(), left.end(), [&](int i) {
                   return i != t[0] && i != t[1] && i != t[2] && getTurn(corners, normal, t[0], t[1], i) >= 0 &&
                          getTurn(corners, normal, t[1], t[2], i) >= 0 && getTurn(corners, normal, t[2], t[0], i) >= 0;
               });
    };
    while (left.size() >= 3) {
        std::size_t at = 0;
        const auto triangleAt = [&](std::size_t i) {
            return Triangle{left[(i + left.size() - 1) % left.size()], left[i], left[(i + 1) % left.size()]};
        };
        while (at < left.size() && !isEar(triangleAt(at)))
            ++at;
        // No ear is left, so the short list is returned and makeFolded recognises the failure by
        // its length.
        if (at == left.size())
            return triangles;
        triangles.push_back(triangleAt(at));
        // The neighbours of the removed corner become adjacent, and the search starts again at the
        // front. A convex outline with corners 0 to 3 first gives {3, 0, 1}, then {3, 1, 2} from
        // the remaining three.
        left.erase(left.begin() + at);
    }
    return triangles;
}

// Outer sides are tagged with the number of their line. Inner sides, which disappear later, get higher tags.
Owner<CurveLoop> makeOutline(const Arr<XYZ>& corners, const Triangle& triangle) {
    Owner<CurveLoop> loop(new CurveLoop);
    for (int k = 0; k < 3; ++k) {
        const int from = triangle[k], to = triangle[(k + 1) % 3];
        Owner<GCurve> side(new GLine(corners[from], corners[to]));
        // With 4 corners, triangle {3, 0, 1} gets tag 3 for side 3-0 and tag 0 for side 0-1. Side
        // 1-3 isn't a line of the outline, so it gets 4 + 2 = 6.
        side->setTag(to == (from + 1) % corners.size() ? from : corners.size() + k);
        loop->append(std::move(side));
    }
    return loop;
}

// The solid for one triangle: the part of a vertical prism between the triangle's plane and the same plane raised by
// the thickness.
Err makePrism(const Arr<XYZ>& corners, const Triangle& triangle, const XYZ& up, double thickness, Geometry* prism) {
    // All corners are projected along up onto the plane through corner 0, not just the three in
    // use, because makeOutline derives its tags from the corner numbers and their count.
    Arr<XYZ> plan;
    double low = 0, high = 0;
    for (const XYZ& corner : corners) {
        const double height = vecDot(corner - corners[0], up);
        plan.push_back(corner - height * up);
        low = std::min(low, height);
        high = std::max(high, height);
    }
    OwnerArr<CurveLoop> loops;
    loops.append(makeOutline(plan, triangle));
    // The prism overshoots both cutting planes by at least the thickness, so that each trim cuts
    // right through its sides. With heights from 0 to 0.5 and thickness 0.2 it runs from -0.2 to
    // 0.9, while the planes stay between 0 and 0.7 over the triangle.
    if (const Err err = extrudeLoops(prism, loops, up, low - thickness, high + 2 * thickness))
        return err;
    const XYZ corner = corners[triangle[0]];
    XYZ normal = vecCross(corners[triangle[1]] - corner, corners[triangle[2]] - corner);
    // The length can't be zero here, because divide only returns triangles whose turn exceeds
    // kFlat. For the same reason the normal points to the same side as up.
    vecUnit(&normal);
    for (int end = 0; end < 2; ++end) {
        const FaceHist history(FaceHistoryKind::SewnFace, end);
        // The upper plane is raised along up and not along the triangle's own normal. Neighbouring
        // triangles therefore meet in the same edges above and below, with no gap or overlap at
        // the fold. The price is that a triangle tilted by 60 degrees is only half as thick when
        // measured square to its face.
        const Plane plane(end ? normal : -normal, end ? corner + thickness * up : corner);
        if (const Err err = trimByPlane(prism, plane, &history))
            return err;
    }
    return Err_Success;
}

// Unites the prisms of all triangles in the given solid. After an error the solid may be half
// built, so the caller has to drop it.
Err makeFolded(const Arr<XYZ>& corners, const XYZ& up, double thickness, Geometry* solid) {
    const std::vector<Triangle> triangles = divide(corners, up);
    // A complete division of n corners has n - 2 triangles, for example 3 for 5 corners. Anything
    // less would leave a hole in the panel.
    if (triangles.size() + 2 != static_cast<std::size_t>(corners.size()))
        return Err_Failure;
    for (std::size_t i = 0; i < triangles.size(); ++i) {
        // The first prism is built directly in the result and so uses the generator that
        // createGeometry has set on it.
        if (i == 0) {
            if (const Err err = makePrism(corners, triangles[i], up, thickness, solid))
                return err;
            continue;
        }
        // Later prisms are temporary and take their ids from a local generator. It is declared
        // before the geometry that points to it, so it is destroyed after it.
        LocalGeomGenerator ids;
        Geometry next;
        next.setGenerator(&ids);
        Err err = makePrism(corners, triangles[i], up, thickness, &next);
        BooleanOptions options;
        // The number of the triangle tells the unions of one panel apart.
        options.index = static_cast<int>(i);
        if (!err)
            err = booleanSolidsCopySecondOperand(solid, next, BooleanOperation::Union, options);
        if (err)
            return err;
    }
    return Err_Success;
}

// The lower limit itself is allowed. Both create and setThickness check with this, so a thickness
// that gets in by either way is never zero or negative.
bool isThickness(double value) { return DoubleValidation::isLength_(value) && value >= kMinThickness; }

using PanelFamilyHelper = FormFamilyHelper<PanelForm, FamilyHelper::BendBehavior::Bendable>;

}  // namespace

// Hands over a solid only on success and otherwise leaves the caller's pointer as it was. The
// lines are checked again because they may have been moved apart since create.
Err PanelForm::createGeometry(GeomGenerator* generator, Owner<Geometry>* solid) const {
    const Arr<XYZ> corners = findCorners(getDocument(), m_curveIds);
    XYZ up = getMeanNormal(corners);
    // The areas of an outline can cancel out, as in an even figure of eight, and then there is no
    // direction to extrude in.
    if (corners.empty() || vecUnit(&up) != Err_Success)
        return Err_Failure;
    Owner<Geometry> panel(new Geometry);
    panel->setGenerator(generator);
    // Each corner is measured against the plane through corner 0. One corner more than kFlat away
    // from it is enough to take the folded route.
    const bool isFlat = std::all_of(corners.begin(), corners.end(), [&](const XYZ& corner) {
        return std::abs(vecDot(corner - corners[0], up)) <= kFlat;
    });
    Err err = Err_Success;
    if (isFlat) {
        OwnerArr<CurveLoop> loops;
        loops.append(makePolygon(corners));
        err = extrudeLoops(panel.get(), loops, up, 0, m_thickness);
    } else {
        err = makeFolded(corners, up, m_thickness, panel.get());
    }
    if (!err)
        *solid = std::move(panel);
    return err;
}

// ---- Creating and editing ------------------------------------------------------------------------------------------

PanelForm::PanelForm() = default;
PanelForm::~PanelForm() = default;

PanelForm::PanelForm(ADocument* doc, const Arr<ElementId>& curveIds, double thickness)
    : Element(doc), m_curveIds(curveIds), m_thickness(thickness) {
    setCategoryId(OST_GenericModel);
    getGeomStepsForWrite().addGStep(new PanelGStep(this));
}

// Checks everything before making the element, so a null result leaves the document unchanged.
// Only the chain is checked: whether a folded outline can be divided shows up in createGeometry.
PanelForm* PanelForm::create(ADocument* doc, const Arr<ElementId>& curveIds, double thickness) {
    if (!isThickness(thickness) || findCorners(doc, curveIds).empty())
        return nullptr;
    auto* form = new PanelForm(doc, curveIds, thickness);
    doc->addElement(form);
    return form;
}

// The step's parents, setThickness and the parameter methods all go by this id. If they disagreed,
// a new thickness would no longer regenerate the solid.
ElementId PanelForm::getThicknessParamId() { return FORM_END_OFFSET; }

Err PanelForm::setThickness(double thickness) {
    if (!isThickness(thickness))
        return Err_InvalidInput;
    if (thickness == m_thickness)
        return Err_Success;
    // Every setter here calls preTouch before it changes the member and marks the atom afterwards.
    // An equal thickness has already returned, so it causes no regeneration.
    preTouch();
    m_thickness = thickness;
    markAtomTouched(AtomType::Param, getThicknessParamId());
    return Err_Success;
}

void PanelForm::setVisibility(const FamElemVisibility& visibility) {
    preTouch();
    m_visibility = visibility;
    markAtomTouched(AtomType::Appearance);
}

void PanelForm::setVisible(bool isVisible) {
    if (isVisible == m_visible)
        return;
    preTouch();
    m_visible = isVisible;
    markAtomTouched(AtomType::Param, IS_VISIBLE_PARAM);
}

void PanelForm::setMaterialId(ElementId material) {
    preTouch();
    m_materialId = material;
    markAtomTouched(AtomType::Appearance);
}

// ---- Element -------------------------------------------------------------------------------------------------------

FamilyHelper* PanelForm::getFamilyHelper() { return makeOnce<PanelFamilyHelper>(m_oFamilyHelper, this); }
const FamilyHelper* PanelForm::getFamilyHelper() const { return const_cast<PanelForm*>(this)->getFamilyHelper(); }

// The lines are parents, because the panel has no shape without them. The material is merely
// referenced, and updateForDeletion clears it when it goes. The set for references may be null.
void PanelForm::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                   DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    parents->insert(m_curveIds.begin(), m_curveIds.end());
    if (referenced && m_materialId.isValid())
        referenced->insert(m_materialId);
    Element::addDeletionParents(args, parents, dependencies, referenced);
}

void PanelForm::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                  ADocument* doc) {
    // Goes through the setter so that the loss of the material is marked as a change of
    // appearance.
    if (m_materialId.isValid() && isDeleted(m_materialId))
        setMaterialId(ElementId());
    Element::updateForDeletion(args, isDeleted, doc);
}

// Takes the lines along, since a copied panel needs an outline too.
void PanelForm::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                                const kvo::Set<ElementId>& copied) const {
    children->insert(m_curveIds.begin(), m_curveIds.end());
    Element::addCopyChildren(args, children, copied);
}

Err PanelForm::listParams(Arr<ElementId>* ids) const {
    ids->append({getThicknessParamId(), IS_VISIBLE_PARAM, FORM_MATERIAL});
    return Element::listParams(ids);
}

// Thickness is answered here, the properties shared by forms go to their common code, and the rest
// goes to Element. The setter has to split the ids in the same way.
Owner<ParameterValue> PanelForm::getParameterValueImpl(ElementId paramId) const {
    if (paramId == getThicknessParamId())
        return Owner<ParameterValue>(new DoubleParameterValue(m_thickness));
    return isFormProperty(paramId) ? getFormProperty(*this, paramId) : Element::getParameterValueImpl(paramId);
}

Err PanelForm::setParameterValueImpl(ElementId paramId, const ParameterValue* value) {
    // A null value or one that isn't a double is refused here, and setThickness refuses numbers
    // out of range.
    if (paramId == getThicknessParamId())
        return value && value->isDouble() ? setThickness(value->asDouble()) : Err_InvalidInput;
    return isFormProperty(paramId) ? setFormProperty(this, paramId, value)
                                   : Element::setParameterValueImpl(paramId, value);
}
