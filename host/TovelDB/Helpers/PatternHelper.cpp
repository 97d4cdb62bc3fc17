/*
 * Answers which material and pattern a face shows, and measures areas and volumes from such
 * answers. Paint and substitute faces sit in two maps keyed by face id. The displayed material
 * comes from the substitute face if there is one, then from paint, the face's own style and
 * finally the tag of its solid. Patterns build on that lookup, and the grid and transform
 * functions place a filling on the surface. Measurements walk the solids in the element's
 * graphics. Painting and deletion touch the element before they change a map.
 */
#include "TovelDB/Helpers/PatternHelper.h"

#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/CellList.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "TovelDB/Views/MaterialElem.h"
#include "TovelDB/Views/StyleSettings.h"

#include <algorithm>

A_CLASS_DEF(PatternHelper, Cell, A_CREATE)
A_FIELDS(PatternHelper, 1, A_F(m_facePaint), A_F(m_substituteFaces))

PatternHelper::~PatternHelper() = default;

// ---- The helper of an element ------------------------------------------------------------------------------------

const PatternHelper* Element::getPatternHelper() const { return m_cells.getUniqueCell<PatternHelper>(); }

// Touches the element even if it has no helper, in which case the result is null. Callers that may
// have nothing to change should look at the read-only helper first, as setFacePaintMaterial does.
PatternHelper* Element::getPatternHelperForWrite() {
    preTouch();
    return const_cast<PatternHelper*>(getPatternHelper());
}

void Element::destroyPatternHelper() {
    if (const PatternHelper* helper = getPatternHelper())
        removeCell(helper);
}

// Overridden by elements whose faces can be painted.
PatternHelper* Element::getOrCreatePatternHelper() { return getPatternHelperForWrite(); }

// ---- Faces -------------------------------------------------------------------------------------------------------

void PatternHelper::setFacePaintMaterial(Element* element, int faceId, ElementId materialId) {
    // Compares before asking for write access, so repeating the same paint, or clearing a face
    // that has none, leaves the element untouched.
    const PatternHelper* present = element->getPatternHelper();
    if (!present || present->getFacePaintMaterial(faceId) == materialId)
        return;
    PatternHelper* helper = element->getPatternHelperForWrite();
    // Clearing erases the entry instead of storing an invalid id, so the map holds painted faces
    // only and its size does not grow with cleared ones.
    if (materialId.isValid())
        helper->m_facePaint[faceId] = materialId;
    else
        helper->m_facePaint.erase(faceId);
    element->markAtomTouched(AtomType::PatternSource);
}

ElementId PatternHelper::getFacePaintMaterial(int faceId) const {
    auto paint = m_facePaint.find(faceId);
    return paint == m_facePaint.end() ? ElementId() : paint->second;
}

// Does not look at substitute faces; getSubstitutedFaceMaterial adds that step. The result is
// invalid if paint, face and tag all give nothing.
ElementId PatternHelper::getFaceMaterial(const Geometry& solid, const GFace& face) const {
    if (const ElementId paint = getFacePaintMaterial(face.getTag()); paint.isValid())
        return paint;
    return face.getRenderStyleId().isValid() ? face.getRenderStyleId()
                                             : getMaterialIdForGeometryTag(solid.getGeometryTag());
}

// Leaves the output as it was when the face has no substitute.
bool PatternHelper::getSubstituteFaceInfo(int faceId, ElementIdPlusIndex* other) const {
    auto found = m_substituteFaces.find(faceId);
    if (found == m_substituteFaces.end())
        return false;
    *other = found->second;
    return true;
}

kvo::Set<ElementId> PatternHelper::getSubstituteFaceOwners() const {
    kvo::Set<ElementId> ids;
    for (const auto& [faceId, other] : m_substituteFaces)
        ids.insert(other.id);
    return ids;
}

// A region index past the end gives an invalid id, not the material of the face. The default of -2
// skips regions.
ElementId PatternHelper::getSubstitutedFaceMaterial(const Face& face, int regionIndex) const {
    if (regionIndex >= 0)
        return regionIndex < face.getNumRegions() ? face.getRegion(regionIndex)->getRenderStyleId() : ElementId();
    ElementIdPlusIndex substitute;
    if (getElement_() && getSubstituteFaceInfo(face.getTag(), &substitute)) {
        const Element* other = getElement_()->getDocument()->getElement(substitute.id);
        const PatternHelper* helper = other ? other->getPatternHelper() : nullptr;
        const auto* otherFace = other ? asKindOf<Face>(other->getGeometryFromId(substitute.index)) : nullptr;
        // Asks the other helper for its paint and own materials but not for its substitutes, so
        // the lookup goes one step and two faces that stand for each other cannot loop. If the
        // other element or face is not found, the face's own material is used.
        if (otherFace)
            return helper ? helper->getMaterialOf(*otherFace) : otherFace->getRenderStyleId();
    }
    return getMaterialOf(face);
}

// A face without a solid is looked up with an empty Geometry, so that overrides of getFaceMaterial
// still get a reference.
ElementId PatternHelper::getMaterialOf(const Face& face) const {
    return face.getGeometry() ? getFaceMaterial(*face.getGeometry(), face) : getFaceMaterial(Geometry(), face);
}

// ---- Patterns ----------------------------------------------------------------------------------------------------

bool PatternHelper::computeFillingForFace(const Face& face, GFilling* filling) const {
    if (!getElement_() || !filling)
        return false;
    const GFilling* own = face.getFilling();
    // A filling with a valid pattern is taken as it is, without looking at the material or
    // checking the pattern table.
    if (own && own->getPatternId().isValid()) {
        *filling = *own;
        return true;
    }
    const ADocument& doc = *getElement_()->getDocument();
    ElementId patternId;
    unsigned colour = 0;
    if (!getFillPatternIfNotByMaterial(face.getTag(), &patternId, &colour)) {
        const auto* material = doc.getElementAs<MaterialElem>(getSubstitutedFaceMaterial(face));
        if (!material)
            return false;
        patternId = material->getSurfacePatternId();
        colour = unsigned(material->getColor());
    }
    // The output is written only on success, so a pattern that is not in the table leaves the
    // caller's filling unchanged.
    if (!doc.getStyleSettings()->getFillPatternTable()->getPattern(patternId))
        return false;
    GFilling made;
    made.setStyleId(doc.getStyleSettings()->getCategoryTable()->getGStyleId(OST_FillPatterns, GStyleType::Projection));
    // If the face has a filling here, its pattern id is invalid, but its origin and direction can
    // still place the pattern of the material.
    const bool isPlacedByFace = own && takePatternPositionFromFace();
    made.placeFaceHatching(isPlacedByFace ? own->getOrigin() : nullptr, isPlacedByFace ? own->getDirection() : nullptr,
                           1, false, nullptr, patternId, colour, true);
    *filling = made;
    return true;
}

// Without an origin the grid starts at (0, 0), and without a direction it runs along u. The
// outputs can already be written when an error is returned.
Err PatternHelper::getPatternGrid(const Face& face, const GFilling& filling, UV* origin, UV* direction) {
    const Surface* surface = face.getSurface();
    if (!surface)
        return Err_InvalidInput;
    *origin = UV();
    *direction = {1, 0};
    if (filling.getOrigin())
        if (Err err = surface->projectPntToSurf(*filling.getOrigin(), origin))
            return err;
    if (!filling.getDirection())
        return Err_Success;
    // Projects the direction onto the surface and expresses it in the surface's derivatives.
    XYZ du, dv;
    surface->evaluate(*origin, nullptr, nullptr, &du, &dv);
    // Solves for the u and v whose combination of du and dv has the same dot products as the
    // direction. With du = (1, 0, 0), dv = (1, 1, 0) and direction (0, 1, 0), uu = 1, uv = 1, vv =
    // 2 and area = 1, which gives (-1, 1): -du + dv is the direction again.
    const double uu = vecDot(du, du), uv = vecDot(du, dv), vv = vecDot(dv, dv), area = uu * vv - uv * uv;
    const double alongU = vecDot(*filling.getDirection(), du), alongV = vecDot(*filling.getDirection(), dv);
    // The area is 0 where du and dv are parallel or vanish, and the negated test also catches NaN.
    // Both dot products are near 0 when the direction is perpendicular to the surface and so has
    // no projection.
    if (!(area > 0) || (almostEqual(alongU, 0) && almostEqual(alongV, 0)))
        return Err_Failure;
    *direction = {(alongU * vv - alongV * uv) / area, (alongV * uu - alongU * uv) / area};
    return Err_Success;
}

Err PatternHelper::getPatternTrf(const Face& face, const GFilling& filling, Trf* trf) {
    UV origin, direction;
    if (const Err err = getPatternGrid(face, filling, &origin, &direction))
        return err;
    XYZ point, du, dv, normal;
    face.getSurface()->evaluate(origin, nullptr, nullptr, &du, &dv);
    face.evaluate(origin, &point, &normal);
    XYZ x = direction.u * du + direction.v * dv;
    // Since y is the normal crossed with x, the axes are right-handed whichever way the face is
    // turned relative to its surface.
    XYZ y = vecCross(normal, x);
    if (vecUnit(&x) || vecUnit(&y))
        return Err_Failure;
    *trf = Trf(x, y, normal, point);
    return Err_Success;
}

// ---- Materials ---------------------------------------------------------------------------------------------------

Arr<PatternHelper::ShownSolid> PatternHelper::getSolids() const {
    Arr<const Geometry*> solids;
    Arr<Trf> trfs;
    // Fills two parallel arrays: trfs[i] places solids[i]. Without an element both stay empty, so
    // areas and volumes come out as 0.
    if (getElement_())
        parseForGeometryIn3d(getElement_()->getGRep(), &solids, &trfs);
    Arr<ShownSolid> shown;
    for (int i = 0; i < solids.size(); ++i) {
        double scale = 1;
        trfs[i].isConformal(&scale);
        shown.push_back({solids[i], scale});
    }
    return shown;
}

// Compares the faces' own styles and ignores paint, so painting a face does not change the
// material of the volume. Faces with styles A, A, B give an invalid id.
ElementId PatternHelper::getVolumeMaterial(const Geometry& solid) const {
    const ElementId ofTag = getMaterialIdForGeometryTag(solid.getGeometryTag());
    if (ofTag.isValid() || !solid.hasFaces())
        return ofTag;
    const ElementId ofFaces = solid.getFace(0)->getRenderStyleId();
    for (int i = 1; i < solid.getNumFaces(); ++i)
        if (solid.getFace(i)->getRenderStyleId() != ofFaces)
            return ElementId();
    return ofFaces;
}

// Adds to the set without clearing it first.
void PatternHelper::getMaterials(kvo::Set<ElementId>* materials, bool paint) const {
    if (paint) {
        for (const auto& [faceId, materialId] : m_facePaint)
            materials->insert(materialId);
        return;
    }
    for (const ShownSolid& shown : getSolids()) {
        materials->insert(getVolumeMaterial(*shown.solid));
        for (int i = 0; i < shown.solid->getNumFaces(); ++i)
            materials->insert(getFaceMaterial(*shown.solid, *shown.solid->getFace(i)));
    }
    // Solids and faces without a material have put the invalid id into the set; it is removed once
    // here.
    materials->erase(ElementId());
}

// With paint set and an invalid material, this sums the unpainted faces, because their paint is
// invalid too.
double PatternHelper::calculateMaterialArea(ElementId materialId, bool paint) const {
    double area = 0;
    for (const ShownSolid& shown : getSolids())
        for (int i = 0; i < shown.solid->getNumFaces(); ++i) {
            const Face& face = *shown.solid->getFace(i);
            // Areas grow with the square of the scale: a face of area 3 shown at scale 2 adds 12.
            // Substitute faces count with their own material, not the displayed one.
            if (materialId == (paint ? getFacePaintMaterial(face.getTag()) : getFaceMaterial(*shown.solid, face)))
                area += shown.scale * shown.scale * face.getArea();
        }
    return area;
}

double PatternHelper::calculateMaterialVolume(ElementId materialId) const {
    double volume = 0;
    for (const ShownSolid& shown : getSolids())
        if (getVolumeMaterial(*shown.solid) == materialId)
            volume += shown.scale * shown.scale * shown.scale * shown.solid->computeVolume();
    return volume;
}

// ---- Deletion: a face that loses its paint or its wall shows its own material again --------------------------------

void PatternHelper::addDeletionParents(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>*, DependencySets*,
                                       kvo::Set<ElementId>* referenced) const {
    // Materials and substitute owners are reported only as referenced, never as parents, so
    // nothing is done without that set.
    if (!referenced)
        return;
    for (const auto& [faceId, materialId] : m_facePaint)
        referenced->insert(materialId);
    for (const auto& [faceId, other] : m_substituteFaces)
        referenced->insert(other.id);
}

bool PatternHelper::updateForDeletion(Element* element, UpdateForDeletionArgs*,
                                      const kvo::Closure1<ElementId, bool>& isDeleted, ADocument*) {
    auto isGone = [&](const auto& paint) { return isDeleted(paint.second); };
    auto isOfGone = [&](const auto& face) { return isDeleted(face.second.id); };
    // Looks before it erases, so an element that loses nothing is not touched, and preTouch comes
    // before the maps change.
    if (std::any_of(m_facePaint.begin(), m_facePaint.end(), isGone) ||
        std::any_of(m_substituteFaces.begin(), m_substituteFaces.end(), isOfGone)) {
        element->preTouch();
        std::erase_if(m_facePaint, isGone);
        std::erase_if(m_substituteFaces, isOfGone);
    }
    return false;
}
