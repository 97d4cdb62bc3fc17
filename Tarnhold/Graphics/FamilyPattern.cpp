// Answers which material, area, volume and pattern belong to the faces of a family type or
// instance. An instance without its own solids passes most such questions to the helper of its
// type, while one with its own solids uses the general PatternHelper code. For columns in walls, a
// regeneration step calls setupSubstituteFaceMap, which pairs column faces with wall faces and
// stores the pairs in substituteFaceMap. The type helper also adds hatched cut faces for coarse
// views. Each helper is a cell of its element, created on first request.
#define A_SOURCE "Elem\\FamilyPattern"
#include "Graphics/FamilyPattern.h"

#include "Formex/Geometry.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GFilter.h"
#include "Selvo/CutFaceTags.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Views/PatternElem.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "Wallix/CutPairGStep.h"
#include "Wallix/ShellInfo.h"
#include "Wallix/VWall.h"

A_CLASS_DEF(FamilySymbolPatternHelper, PatternHelper, A_CREATE)
A_FIELDS(FamilySymbolPatternHelper, 0)
A_CLASS_DEF(FamilyInstancePatternHelper, PatternHelper, A_CREATE)
A_FIELDS(FamilyInstancePatternHelper, 0)

// ---- Types -------------------------------------------------------------------------------------------------------

PatternHelper* FamilySymbol::getOrCreatePatternHelper() {
    // The helper is added on first request, so an element has at most one from here. Read access
    // through getPatternHelper can therefore give null, which getHelperOfType passes on to its
    // callers.
    if (!getPatternHelper())
        addCell(new FamilySymbolPatternHelper(this));
    return getPatternHelperForWrite();
}

FamilySymbolPatternHelper::FamilySymbolPatternHelper(FamilySymbol* type) : PatternHelper(type) {}
// The cast is unchecked and relies on the constructor, which accepts nothing but a FamilySymbol.
// The pointer may be null, as the constructor's argument defaults to null, hence the tests in the
// methods below.
FamilySymbol* FamilySymbolPatternHelper::getFamilySymbol() { return static_cast<FamilySymbol*>(getElement_()); }
const FamilySymbol* FamilySymbolPatternHelper::getFamilySymbol() const {
    return static_cast<const FamilySymbol*>(getElement_());
}

// Both outputs are overwritten although the answer is false, so a caller can't go on with values
// left from an earlier face.
bool FamilySymbolPatternHelper::getFillPatternIfNotByMaterial(int, ElementId* patternId, unsigned* colour) const {
    *patternId = ElementId();
    *colour = 0x1000000;
    return false;
}

ElementId FamilySymbolPatternHelper::getMaterialIdForGeometryTag(int tag) const {
    return getFamilySymbol() ? getFamilySymbol()->getMaterialIdForGeomTag(tag) : ElementId();
}

// In the family, such faces have the tags assigned by cuts.
bool FamilySymbolPatternHelper::isCutFace(int faceId) const {
    const FamilySymbol* type = getFamilySymbol();
    // The history is looked up in the step named by the type's first step atom. Without a type, a
    // step or a history for this face the answer is false, and the order of the conditions ensures
    // that history is read only after it has been filled.
    const GeomStep* step = type ? type->getGeomSteps().findGStep(type->getFirstGStepAtom().getOtherData()) : nullptr;
    FaceHist history;
    return step && step->getFaceHistForId(faceId, &history) && history.getType() == FaceHistoryKind::CopiedFace &&
           CutFaceTags::contains(history.getKey(1));
}

// Replaces solid by a group with two filtered versions of it: the unchanged one for medium and
// fine detail, and a hatched copy for coarse detail. If solid isn't a plain Geometry, the pattern
// is unknown or no face is cut, solid stays as it was.
void FamilySymbolPatternHelper::addCoarseCutFacesToGRep(Owner<GNode>& solid, ElementId patternId,
                                                        unsigned colour) const {
    const auto* plain = asKindOf<Geometry>(solid.get());
    if (!plain || !getFamilySymbol())
        return;
    const StyleSettings* styles = getFamilySymbol()->getDocument()->getStyleSettings();
    const bool hasPattern = styles->getFillPatternTable()->getPattern(patternId);
    Arr<int> cutFaces;
    // Without a pattern the loop doesn't run, so the list stays empty and the method returns
    // below.
    for (int i = 0; hasPattern && i < plain->getNumFaces(); ++i)
        if (isCutFace(plain->getFace(i)->getTag()))
            cutFaces.append(i);
    if (cutFaces.empty())
        return;

    const ElementId styleId = styles->getCategoryTable()->getGStyleId(OST_FillPatterns, GStyleType::Projection);
    // The hatching goes onto a copy, because the other detail levels still need the plain faces.
    // The indices were collected from the original, so this relies on the copy having its faces in
    // the same order.
    Owner<Geometry> hatched = plain->copy(GeomCopyData());
    for (int i : cutFaces) {
        GFilling* filling = hatched->getFace(i)->getFillingForWrite();
        filling->setStyleId(styleId);
        filling->placeFaceHatching(nullptr, nullptr, 1.0, false, nullptr, patternId, colour, true);
    }
    // The two conditions exclude each other, Equal and NotEqual to Coarse, so a view shows exactly
    // one of the versions. If they overlapped, the faces would be drawn twice.
    Owner<GFilter> coarse(new GFilter), finer(new GFilter);
    coarse->addCondition(FilterConditionType::DetailLevel, FilterComparison::Equal, ViewDetailLevel::Coarse);
    coarse->attachSubNode(std::move(hatched));
    finer->addCondition(FilterConditionType::DetailLevel, FilterComparison::NotEqual, ViewDetailLevel::Coarse);
    // Ownership of the original passes to the filter here; solid receives the finished group at
    // the end.
    finer->attachSubNode(std::move(solid));
    Owner<GGroup> both(new GGroup);
    both->attachSubNode(std::move(finer));
    both->attachSubNode(std::move(coarse));
    solid = std::move(both);
}

// ---- Instances: materials ------------------------------------------------------------------------------------------

PatternHelper* FamilyInstance::getOrCreatePatternHelper() {
    if (!getPatternHelper())
        addCell(new FamilyInstancePatternHelper(this));
    return getPatternHelperForWrite();
}

FamilyInstancePatternHelper::FamilyInstancePatternHelper(FamilyInstance* instance) : PatternHelper(instance) {}
FamilyInstance* FamilyInstancePatternHelper::getFamilyInstance() { return static_cast<FamilyInstance*>(getElement_()); }
const FamilyInstance* FamilyInstancePatternHelper::getFamilyInstance() const {
    return static_cast<const FamilyInstance*>(getElement_());
}

namespace {
// Common guard of the material queries. Paint is refused with a warning, and a missing instance is
// refused silently; callers then return zero or leave their set untouched.
bool isAnswered(const FamilyInstance* instance, bool paint) {
    if (paint)
        A_WARN("Only handle paint material in HostObj, should not reach here!");
    return instance && !paint;
}
}  // namespace

// Null if the instance has no type or the type has no helper yet. The helper isn't created here,
// as this is a read-only query.
const PatternHelper* FamilyInstancePatternHelper::getHelperOfType() const {
    const FamilySymbol* type = getFamilyInstance()->getComputedSymbol();
    return type ? type->getPatternHelper() : nullptr;
}

void FamilyInstancePatternHelper::getMaterials(kvo::Set<ElementId>* materials, bool paint) const {
    if (!isAnswered(getFamilyInstance(), paint))
        return;
    // The set is only added to. When neither own geometry nor a type helper exists, it stays as
    // the caller passed it.
    if (instanceHasOwnGeometry(getFamilyInstance()))
        PatternHelper::getMaterials(materials, false);
    else if (const PatternHelper* ofType = getHelperOfType())
        ofType->getMaterials(materials, false);
}

// Panels fill their cell, which may differ in size from their type.
double FamilyInstancePatternHelper::getMaterialArea(ElementId materialId, bool paint) const {
    if (!isAnswered(getFamilyInstance(), paint))
        return 0.0;
    // Panels take this branch even when they share the geometry of their type, since the type's
    // area would be wrong for a cell of another size.
    if (instanceHasOwnGeometry(getFamilyInstance()) || getFamilyInstance()->getCategoryId() == OST_CurtainWallPanels)
        return PatternHelper::getMaterialArea(materialId, false);
    const PatternHelper* ofType = getHelperOfType();
    return ofType ? ofType->getMaterialArea(materialId, false) : 0.0;
}

double FamilyInstancePatternHelper::calculateMaterialArea(ElementId materialId, bool paint) const {
    if (!isAnswered(getFamilyInstance(), paint))
        return 0.0;
    if (getFamilyInstance()->getCategoryId() == OST_CurtainWallPanels) {
        // For a panel the area parameter is the answer whatever materialId is. If the parameter is
        // missing or not a double, a warning is given and the general calculation below takes
        // over.
        const Owner<ParameterValue> area = getFamilyInstance()->getParameterValue(HOST_AREA_COMPUTED);
        if (area && area->isDouble())
            return area->asDouble();
        A_WARN("CurtainWallPanel should have 'area' parameter");
    }
    return PatternHelper::calculateMaterialArea(materialId, false);
}

double FamilyInstancePatternHelper::getMaterialVolume(ElementId materialId) const {
    if (!getFamilyInstance())
        return 0.0;
    // Unlike getMaterialArea, this has no exception for panels: without own geometry their volume
    // is that of the type.
    if (instanceHasOwnGeometry(getFamilyInstance()))
        return PatternHelper::getMaterialVolume(materialId);
    const PatternHelper* ofType = getHelperOfType();
    return ofType ? ofType->getMaterialVolume(materialId) : 0.0;
}

ElementId FamilyInstancePatternHelper::getMaterialIdForGeometryTag(int tag) const {
    return getFamilyInstance() ? getFamilyInstance()->getMaterialIdForGeomTag(tag) : ElementId();
}

bool FamilyInstancePatternHelper::takePatternPositionFromFace() const {
    // An instance without a copy step, or with one of a version below 5, doesn't take the position
    // from the face.
    const CopyGeomToInstGStep* copy = CopyGeomToInstGStep::getCopyStep(getFamilyInstance());
    return copy && copy->getVersion() >= 5;
}

// ---- Columns in walls ----------------------------------------------------------------------------------------------

void FamilyInstancePatternHelper::setupSubstituteFaceMap() {
    const FamilyInstance* column = getFamilyInstance();
    // For other categories this map stays empty, so entries left from a time when the instance was
    // a column are removed below.
    kvo::Map<int, ShellInfo> shells;
    if (column->getCategoryId() == OST_Columns)
        getShellInfo(column, &shells);
    kvo::Map<int, ElementIdPlusIndex> faces;
    // Faces for which findWallFace gives -1 are left out, so absence from the map means that the
    // column's own material applies.
    for (const auto& [faceId, shell] : shells)
        if (const int wallFace = findWallFace(faceId, shell.m_hostId, shell.m_side); wallFace != -1)
            faces[faceId] = {shell.m_hostId, wallFace};
    // Regeneration may run this often. Returning on an equal map avoids touching the instance
    // without need.
    if (faces == substituteFaceMap())
        return;
    // Must precede the assignment, so that the element is announced as changing before its data
    // differs.
    getFamilyInstance()->preTouch();
    substituteFaceMap() = std::move(faces);
}

// Looks in the element that holds the displayed geometry: the instance if it has its own,
// otherwise its type. Null if neither has a face with this id.
const Face* FamilyInstancePatternHelper::findFace(int faceId) const {
    const FamilyInstance* column = getFamilyInstance();
    const Element* shown =
        instanceHasOwnGeometry(column) ? static_cast<const Element*>(column) : column->getComputedSymbol();
    return shown ? asKindOf<Face>(shown->getGeometryFromId(faceId)) : nullptr;
}

// -1 if the face keeps its own appearance.
int FamilyInstancePatternHelper::findWallFace(int faceId, ElementId wallId, int side) const {
    const FamilyInstance* column = getFamilyInstance();
    const auto* wall = column->getDocument()->getElementAs<VWall>(wallId);
    const Face* face = findFace(faceId);
    if (!wall || !face)
        A_WARN("Unexpected, but harmless error");
    // A missing wall leaves nothing to refer to, but with a missing column face the side is still
    // known, so the wall's side face is used.
    if (!wall)
        return -1;
    if (!face)
        return wall->getSideFaceId(side, false);

    const auto* cut =
        asKindOf<CutPairGStep>(column->getGeomSteps().findGStep(column->getGeomGeneratorIdFromId(faceId)));
    FaceHist history;
    if (cut && cut->getFaceHistForIdAndType(faceId, FaceHistoryKind::CopiedFace, &history))
        return -1;  // created by a cut with the wall
    XYZ centre, normal;
    // Nonzero for a horizontal planar face. A normal of (0, 0, 1) gives 1 and selects the top face
    // of the wall, another nonzero result the bottom; 0, also for curved faces or a failed
    // evaluation, selects the side face.
    const int upwards = face->isPlanar() && face->evaluateAtCenterOfEnvelope(&centre, &normal) == Err_Success
                            ? vecsAreParallel(normal, {0, 0, 1})
                            : 0;
    return upwards ? wall->getTopOrBottomEndFaceId(upwards == 1, false, false) : wall->getSideFaceId(side, false);
}

SetSubstituteFaceMapStep::SetSubstituteFaceMapStep(ElementId typeOrInstance)
    : RegenStep(AtomType::SubstituteFaceMap, typeOrInstance) {}

// Serves two calls: with parents it only lists what the step depends on, without parents it does
// the work. Whatever the work reads must be covered by the list, or the map would become outdated.
Err SetSubstituteFaceMapStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    Element* element = doc->getElement(getElementId());
    if (!A_ASSERT(element))
        return Err_Success;
    if (!parents) {
        // The cast avoids asking for write access up front; setupSubstituteFaceMap calls preTouch
        // itself once it finds a difference. An element without a helper has nothing to update.
        if (auto* patterns = const_cast<PatternHelper*>(element->getPatternHelper()))
            patterns->setupSubstituteFaceMap();  // only writes if something has changed
        return Err_Success;
    }
    parents->append(Atom(AtomType::TypeParams, element->getTypeId()));
    parents->append(GeomStepList::snapshotAtom(element->getId(), GStepType::Finish));
    if (const auto* instance = asKindOf<FamilyInstance>(element)) {
        parents->append(Atom(AtomType::TypeInUse, element->getId()));
        parents->append(Atom(AtomType::InstanceTransform, element->getId()));
        if (const ElementType* type = instance->getSymbol())
            parents->append(CopyGeomToInstGStep::getSolidsAtom(*type));
        // Depends on the finish of walls as a class, not of one wall, because the walls concerned
        // are only found by getShellInfo during the work.
        parents->append(Atom(AtomType::Finish, VWall::s_GetARunTimeClass()));
    }
    return Err_Success;
}
