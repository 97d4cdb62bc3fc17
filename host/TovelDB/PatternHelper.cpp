/*
 * Works out which material each face and solid of an element shows, and adds up areas and volumes
 * by material. The helper is a cell of its element, and paint is changed through the element so
 * that it is touched first. m_facePaint maps face tags to paint, which overrides the materials of
 * the geometry. The totals walk the solids that getSolids finds in the element's GRep. When
 * materials are deleted, paint that uses them is dropped.
 */
#include "TovelDB/PatternHelper.h"

#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/CellList.h"
#include "TovelDB/Element.h"

#include <algorithm>

A_CLASS_DEF(PatternHelper, Cell, A_CREATE)
A_FIELDS(PatternHelper, 1, A_F(m_facePaint))

PatternHelper::~PatternHelper() = default;

// ---- The helper of an element ------------------------------------------------------------------------------------

const PatternHelper* Element::getPatternHelper() const { return m_cells.getUniqueCell<PatternHelper>(); }

PatternHelper* Element::getPatternHelperForWrite() {
    preTouch();
    return const_cast<PatternHelper*>(getPatternHelper());
}

void Element::destroyPatternHelper() {
    if (const PatternHelper* helper = getPatternHelper())
        removeCell(helper);
}

// Elements that paint their faces override this.
PatternHelper* Element::getOrCreatePatternHelper() { return getPatternHelperForWrite(); }

// ---- Faces -------------------------------------------------------------------------------------------------------

void PatternHelper::setFacePaintMaterial(Element* element, int faceId, ElementId materialId) {
    // Without a helper nothing is painted, and none is created here. Setting the paint that a face
    // already has returns before preTouch, so the element stays untouched.
    const PatternHelper* present = element->getPatternHelper();
    if (!present || present->getFacePaintMaterial(faceId) == materialId)
        return;
    PatternHelper* helper = element->getPatternHelperForWrite();
    // An invalid id means no paint and removes the entry, so only valid ids are written to the
    // map. getMaterials relies on this when it lists paint without filtering.
    if (materialId.isValid())
        helper->m_facePaint[faceId] = materialId;
    else
        helper->m_facePaint.erase(faceId);
}

ElementId PatternHelper::getFacePaintMaterial(int faceId) const {
    auto paint = m_facePaint.find(faceId);
    return paint == m_facePaint.end() ? ElementId() : paint->second;
}

ElementId PatternHelper::getFaceMaterial(const Geometry& solid, const GFace& face) const {
    // Paint wins over the face's render style, and that wins over the material for the solid's
    // geometry tag. With paint 70 and style 50 the face gives 70, and 50 once the paint is
    // removed.
    if (const ElementId paint = getFacePaintMaterial(face.getTag()); paint.isValid())
        return paint;
    return face.getRenderStyleId().isValid() ? face.getRenderStyleId() : getMaterialIdForGeometryTag(solid.getGeometryTag());
}

bool PatternHelper::getSubstituteFaceInfo(int faceId, ElementIdPlusIndex* other) const {
    auto found = m_substituteFaces.find(faceId);
    if (found == m_substituteFaces.end())
        return false;
    *other = found->second;
    return true;
}

// ---- Materials ---------------------------------------------------------------------------------------------------

Arr<const Geometry*> PatternHelper::getSolids() const {
    Arr<const GNode*> nodes;
    auto test = [](const GNode* node) -> int {
        return asKindOf<Geometry>(node) ? GNodeSearchAnswer::Take : GNodeSearchAnswer::Pass;
    };
    // The result points to nodes of the GRep, so it must not be used after the GRep is gone.
    // Without an element or a GRep the list is empty.
    if (getElement_() && getElement_()->getGRep())
        parseForGNodes(getElement_()->getGRep(), test, &nodes);
    Arr<const Geometry*> solids;
    for (const GNode* node : nodes)
        solids.append(static_cast<const Geometry*>(node));
    return solids;
}

void PatternHelper::getMaterials(kvo::Set<ElementId>* materials, bool paint) const {
    if (paint) {
        for (const auto& [faceId, materialId] : m_facePaint)
            materials->insert(materialId);
        return;
    }
    for (const Geometry* solid : getSolids()) {
        materials->insert(getMaterialIdForGeometryTag(solid->getGeometryTag()));
        for (int i = 0; i < solid->getNumFaces(); ++i)
            materials->insert(getFaceMaterial(*solid, *solid->getFace(i)));
    }
    materials->erase(ElementId());
}

double PatternHelper::calculateMaterialArea(ElementId materialId, bool paint) const {
    double area = 0;
    for (const Geometry* solid : getSolids()) {
        for (int i = 0; i < solid->getNumFaces(); ++i) {
            const Face& face = *solid->getFace(i);
            // Take a face of area 4 with paint 70 and an unpainted one of area 6 with material 50.
            // Material 70 gives 4 either way; 50 gives 6 without `paint` and 0 with it. An invalid
            // id with `paint` adds up the unpainted faces.
            if (materialId == (paint ? getFacePaintMaterial(face.getTag()) : getFaceMaterial(*solid, face)))
                area += face.getArea();
        }
    }
    return area;
}

double PatternHelper::calculateMaterialVolume(ElementId materialId) const {
    double volume = 0;
    for (const Geometry* solid : getSolids()) {
        // Volume goes by the solid's own material, since paint and render styles belong to faces.
        if (getMaterialIdForGeometryTag(solid->getGeometryTag()) == materialId)
            volume += solid->computeVolume();
    }
    return volume;
}

// ---- Deletion: a face without its paint shows its own material again ----------------------------------------------

void PatternHelper::addDeletionParents(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>*, DependencySets*,
                                       kvo::Set<ElementId>* referenced) const {
    if (referenced)
        getMaterials(referenced, true);
}

bool PatternHelper::updateForDeletion(Element* element, UpdateForDeletionArgs*, const kvo::Closure1<ElementId, bool>& isDeleted,
                                      ADocument*) {
    auto isGone = [&](const auto& paint) { return isDeleted(paint.second); };
    // The check comes first so that the element is touched only if paint is removed, and before
    // the map changes.
    if (std::any_of(m_facePaint.begin(), m_facePaint.end(), isGone)) {
        element->preTouch();
        std::erase_if(m_facePaint, isGone);
    }
    return false;
}
