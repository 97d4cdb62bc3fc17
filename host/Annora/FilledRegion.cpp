/*
 * Builds the graphics of sketched areas filled with a pattern, along with the types that hold
 * their pattern and color. A region refers to its sketch and type by id, and makeArea() turns the
 * two into one planar face. Both ways of drawing go through it: finishOrGetParents() for the
 * region as an element, and the family helper for a region inside a family symbol. Type setters
 * mark the Appearance atom, which regions name as a parent next to the sketch's result, so a
 * change to either reaches the drawn area.
 */
#include "Annora/FilledRegion.h"

#include "Formex/CurveLoop.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/FamilyContent/FamSymRegenArgs.h"
#include "Kernova/Sketches/Sketch.h"
#include "Kernova/Sketches/SketchUser.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/StdMessage.h"
#include "Pictal/GRep.h"
#include "Pictal/TypeGraphics.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Views/FillPatterns.h"
#include "TovelDB/Views/StyleSettings.h"

// The field lists below leave out the helper pointers of FilledRegion, which are created again on
// demand.
A_CLASS_DEF(FilledRegionAttributes, ElementType, A_CREATE)
A_FIELDS(FilledRegionAttributes, 1, A_F(m_fillPatternId), A_F(m_color))
A_CLASS_DEF(SketchedRegion, Element, A_ABSTRACT)
A_FIELDS(SketchedRegion, 1)
A_CLASS_DEF(FilledRegion, SketchedRegion, A_CREATE)
A_FIELDS(FilledRegion, 2, A_F(m_sketchId), A_F(m_isMasking))

// ---- Types --------------------------------------------------------------------------------------------------------

FilledRegionAttributes::FilledRegionAttributes(ADocument* doc, const AString& name, ElementId fillPatternId)
    : ElementType(doc), m_fillPatternId(fillPatternId) {
    setName(name);
}

ElementId FilledRegionAttributes::addDefault(ADocument* doc, bool isAnnotation) {
    // An existing type of either kind counts: if there is a masking type, a call with isAnnotation
    // false adds nothing either.
    if (!ElemIter(*doc, s_GetARunTimeClass()).isDone())
        return ElementId();
    const ResourceId name = isAnnotation ? ResourceId("String_Annora_MaskingRegion", 60503)
                                         : ResourceId("String_Annora_FilledRegion", 60502);
    auto* type = new FilledRegionAttributes(doc, StdMessage(name).getText(),
                                            doc->getStyleSettings()->getFillPatternTable()->getSolidFillId());
    // Other types keep color 0, which is black. The field is set directly because the type is not
    // in the document yet, so no region can depend on it.
    if (isAnnotation)
        type->m_color = 0xFFFFFF;
    return doc->addSymbol(type, ElementId());
}

// Unlike FilledRegion::setMasking(), this does not compare with the old value, so setting the same
// pattern again still marks the regions' parent atom as touched.
void FilledRegionAttributes::setFillPatternId(ElementId patternId) {
    preTouch();
    m_fillPatternId = patternId;
    markAtomTouched(AtomType::Appearance);
}

void FilledRegionAttributes::setColor(int color) {
    preTouch();
    m_color = color;
    markAtomTouched(AtomType::Appearance);
}

void FilledRegionAttributes::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                                DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    // The pattern is reported as referenced and not as a parent, whereas a region reports its type
    // and sketch as parents. Callers may pass null for this set.
    if (referenced && m_fillPatternId.isValid())
        referenced->insert(m_fillPatternId);
    ElementType::addDeletionParents(args, parents, dependencies, referenced);
}

// ---- Regions ------------------------------------------------------------------------------------------------------

namespace {

// The area inside the sketch as a planar face; null if the sketch has no closed loops.
Owner<Geometry> makeArea(const FilledRegion* region) {
    const Sketch* sketch = region->getSketch();
    const SketchPlane* sketchPlane = sketch ? sketch->getSketchPlane() : nullptr;
    // Covers a region outside a document and a sketch id that no longer resolves, since
    // getSketch() returns null for both.
    if (!sketchPlane || sketch->getCurveLoops().empty())
        return Owner<Geometry>();
    Plane plane;
    sketchPlane->getPlane(&plane);
    Owner<Geometry> area(new Geometry);
    Face* face = area->addFace(plane, sketch->getCurveLoops());
    if (!face)
        return Owner<Geometry>();
    const auto* type = region->getDocument()->getElementAs<FilledRegionAttributes>(region->getTypeId());
    // A masking region passes an invalid pattern id but still uses the color of its type. If the
    // type can't be found, the color is 0.
    applyFillPattern(face, region->getDocument(), region->isMasking() ? ElementId() : region->getFillPatternId(),
                     type ? type->getColor() : 0, OST_DetailComponents);
    return area;
}

class FilledRegionFamilyHelper : public FamilyHelper {
public:
    explicit FilledRegionFamilyHelper(const FilledRegion* region) : m_region(region) {}
    bool isUserCreated() const override { return true; }
    FamElemVisType::Enum getVisType() const override { return FamElemVisType::Planar; }
    Err generateModelGNodes4FamSym(FamSymRegenArgs* args) override {
        args->m_visProcessed = true;
        // An invisible member skips the geometry but still counts as processed and successful, as
        // does a region without a usable sketch.
        Owner<Geometry> area = args->m_invisible ? Owner<Geometry>() : makeArea(m_region);
        if (area) {
            area->setTag(args->m_memberIdx);  // temporary tag
            // Both boxes must be extended before the next step, because release() hands the
            // geometry to the list and leaves area empty.
            area->addToBBox(&args->m_outline);
            area->addToBBox(&args->m_planarBox);
            args->m_filledRegions.append(Owner<GNode>(area.release()));
        }
        return Err_Success;
    }

private:
    // Not owned. The region owns this helper through m_oFamilyHelper, so the pointer stays valid
    // as long as the helper is kept there.
    const FilledRegion* m_region;
};

}  // namespace

FilledRegion::FilledRegion() = default;
FilledRegion::FilledRegion(ADocument* doc, ElementId typeId, ElementId sketchId)
    : SketchedRegion(doc), m_sketchId(sketchId) {
    setCategoryId(OST_DetailComponents);
    changeTypeIdInternal(typeId, nullptr, false);
}
FilledRegion::~FilledRegion() = default;

FilledRegion* FilledRegion::create(ADocument* doc, ElementId typeId, Sketch* outline) {
    // Everything is checked before the region is allocated, so a refused call leaves the document
    // and the sketch unchanged. An id of another kind of element is refused as a type too.
    if (!outline || outline->isUsed() || !doc->getElementAs<FilledRegionAttributes>(typeId))
        return nullptr;
    auto* region = new FilledRegion(doc, typeId, outline->getId());
    doc->addElement(region);
    // Done once the region has been added to the document, so that the sketch refers to an element
    // that is already there.
    outline->setUser(region->getId());
    return region;
}

Sketch* FilledRegion::getSketch() const {
    return getDocument() ? getDocument()->getElementAs<Sketch>(m_sketchId) : nullptr;
}

Err SketchedRegion::getNormal(XYZ* normal) const {
    const Sketch* sketch = getSketch();
    const SketchPlane* plane = sketch ? sketch->getSketchPlane() : nullptr;
    // On failure the output vector is left untouched, so callers must check the result before
    // using it.
    if (!plane)
        return Err_Failure;
    *normal = plane->getZVector();
    return Err_Success;
}

// Takes over all nodes: the array is empty afterwards, and the nodes belong to the list passed on
// to shiftGCurves().
void FilledRegion::shift(OwnerArr<GNode>& regions, const Outline& box, GGroup* target) {
    Arr<SymbolicNode> nodes;
    for (int i = 0; i < regions.size(); ++i) {
        const auto* area = asKindOf<Geometry>(regions[i]);
        const auto* plane = area && area->getNumFaces() ? asKindOf<Plane>(area->getFace(0)->getSurface()) : nullptr;
        // Stays -1 for a node without a planar first face and for a slanted one. A normal of (0,
        // 0, 1) gives 2, while one halfway between Y and Z matches no basis vector.
        int axis = -1;
        for (int candidate = 0; plane && candidate < 3; ++candidate)
            if (vecsAreParallel(plane->getNorm(), vecGetBasis(candidate)))
                axis = candidate;
        nodes.push_back({regions.release(i), FamElemVisibility(false), axis, -1});
    }
    shiftGCurves(nodes, box, target);
    regions.clear();
}

ElementId FilledRegion::getFillPatternId() const {
    const auto* type = getDocument() ? getDocument()->getElementAs<FilledRegionAttributes>(getTypeId()) : nullptr;
    return type ? type->getFillPatternId() : ElementId();
}

void FilledRegion::setMasking(bool isMasking) {
    if (isMasking == m_isMasking)
        return;
    preTouch();
    m_isMasking = isMasking;
    markAtomTouched(AtomType::Appearance);
}

Err FilledRegion::finishOrGetParents(Arr<Atom>* parents) {
    // Works in two modes: with an array it only reports the atoms this region depends on, and with
    // null it builds the graphics from their results.
    if (parents) {
        parents->push_back(Sketch::getResultAtom(m_sketchId));
        parents->push_back(Atom(AtomType::Appearance, getTypeId()));
        return Element::finishOrGetParents(parents);
    }
    // Without a face, the region is not touched and no new graphics are added, but the base class
    // still finishes.
    if (Owner<Geometry> area = makeArea(this)) {
        preTouch();
        Owner<GRep> graphics(createBaseGRep());
        graphics->attachSubNode(area.release(), -1);
        addGRep(std::move(graphics));
    }
    return Element::finishOrGetParents(nullptr);
}

FamilyHelper* FilledRegion::getFamilyHelper() { return makeOnce<FilledRegionFamilyHelper>(m_oFamilyHelper, this); }
// Casting away const lets both overloads share one helper, which is created on first use even
// through a const region.
const FamilyHelper* FilledRegion::getFamilyHelper() const { return const_cast<FilledRegion*>(this)->getFamilyHelper(); }

void FilledRegion::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                                   const kvo::Set<ElementId>& copied) const {
    // The sketch has to come along because create() accepts only an unused one, so a copy can't
    // share the outline of its source.
    children->insert(m_sketchId);
    Element::addCopyChildren(args, children, copied);
}

// Moves the sketch, and the area with it.
Err FilledRegion::move(const double* vector, Arr<Atom>* atoms) {
    // The region itself is not changed here. Its area follows because finishOrGetParents() names
    // the sketch's result as a parent.
    return getSketch() ? getSketch()->transformSketch(Trf::translation(vector), atoms) : Err_Failure;
}
SketchHelper* FilledRegion::getSketchHelper() {
    if (!m_oSketchHelper)
        m_oSketchHelper = Owner<SketchHelper>(new SketchOf<FilledRegion>(this));
    return m_oSketchHelper.get();
}
const SketchHelper* FilledRegion::getSketchHelper() const { return const_cast<FilledRegion*>(this)->getSketchHelper(); }
MoveHelper* FilledRegion::getMoveHelper() { return makeOnce<SketchUserMoveHelper>(m_oMoveHelper, this); }
const MoveHelper* FilledRegion::getMoveHelper() const { return const_cast<FilledRegion*>(this)->getMoveHelper(); }

void FilledRegion::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                      DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    // The region needs both: the sketch supplies its outline, and the type its color and pattern.
    parents->insert(m_sketchId);
    parents->insert(getTypeId());
    Element::addDeletionParents(args, parents, dependencies, referenced);
}
