// Places panels of adaptive families on the tiles of a divided surface. A panel's family ref
// stores the surface id, the tile tag and a flag for border tiles, and looks up the rest from the
// surface when asked. A tile clipped by the border can be filled in two ways: the family's points
// go to the corners of the visible part, or the panel takes the whole tile's shape and is cropped.
// Point counts decide, with the flag breaking a tie, and counts also limit the types a panel
// accepts. A regen step repeats that check after a family reload or type choice.
#define A_SOURCE "Elem\\Adaptive\\TilePatternTileFamRef"
#include "Adaptive/TilePatternTileFamRef.h"

#include "Adaptive/TilePatternExtents.h"
#include "Family/Family.h"
#include "Family/SubInstFamRefData.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Families/FamilyKinds.h"
#include "TovelDB/Families/RestrictedSymbolAccess.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamTable.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "TovelDB/Views/XRayContext.h"
#include "Types/FamilySymbol.h"
#include "Types/FamilySymbolPredicate.h"
#include "Volumo/DividedSurface.h"

A_CLASS_DEF(TilePatternTileInstFamRef, FlexGeomInstFamRefBase, A_CREATE)
A_FIELDS(TilePatternTileInstFamRef, 1, A_F(m_dividedSurfaceId), A_F(m_tileTag), A_F(m_overhangAndCut))
A_CLASS_DEF(TilePatternTileSymbFamRef, FlexGeomSymbFamRefBase, A_CREATE)
A_FIELDS(TilePatternTileSymbFamRef, 1)
A_CLASS_DEF(TilePatternTileSubInstFamRef, FlexGeomSymbFamRefBase, A_CREATE)
A_FIELDS(TilePatternTileSubInstFamRef, 1)

namespace {

const DividedSurface* findSurface(const ControlledConstDocAccess& doc, ElementId id) {
    const auto* surface = doc->getElementAs<DividedSurface>(id);
    return surface ? surface : A_WARNED(surface, "The divided face of a panel is missing");
}

const DividedSurfaceCellGStep* findCells(const DividedSurface& surface) {
    const auto* cells = DividedSurfaceCellGStep::getCellGStep(&surface, nullptr);
    return cells ? cells : A_WARNED(cells, "A divided face has no tiles");
}

const Family* findFamily(const FamilySymbol* type) { return type ? type->getSymbolFamily() : nullptr; }

// The enum values are the integers exchanged by getParameterValue and setParameterValue. The
// setter takes 0 as fitted and other values as cropped, so FitToBorderTile has to stay 0.
void addDefinitions(ParamTable* table) {
    auto* extents = new ParamDefComboStatic(TILE_PATTERN_FAMREF_COMPONENT_EXTENTS);
    extents->add(TilePatternExtents::FitToBorderTile, ResourceId("String_Family_TilePatternFitToBorderTile", 6304));
    extents->add(TilePatternExtents::OverhangCropped, ResourceId("String_Family_TilePatternOverhangCropped", 6305));
    table->addParam(extents);
}
const ParamTableInit kParameters(addDefinitions, false);

const FailureDefinitionId kInvalidFamilyId("{18C516F0-5471-4F3C-89FB-8387ACA82B45}");
const RegisterFailureDefinition kInvalidFamily =
    defineFailure(kInvalidFamilyId, FailureSeverity::Error, {"String_Family_TilePatternTileInvalidFamily", 6432})
        .addDeletion({"IDS_DELETE_INSTANCE", 10539});

}  // namespace

// ---- The tile ------------------------------------------------------------------------------------------------------

// On a partial border tile, a new panel has the shape of a whole tile and is cropped.
TilePatternTileInstFamRef::TilePatternTileInstFamRef(const DividedSurface* surface, int tileTag)
    : m_dividedSurfaceId(surface->getId()), m_tileTag(tileTag) {
    ADocument* doc = surface->getDocument();
    // isPartialBorderTile reads the surface id and the tile tag, so it can be called only after
    // the initializer list has set them. The loops aren't needed here, hence the null.
    m_overhangAndCut = isPartialBorderTile(doc, nullptr);
    if (!findFamily(doc->getElementAs<FamilySymbol>(surface->getPanelTypeId())))
        A_WARN("The panels of a divided face must have a type with a family");
}

// The border mode is tested first: with a mode other than Partial the tile counts as whole and the
// loops aren't filled. Otherwise each loop lists ids of curves, which hasCompatiblePointsWithFam
// turns back into geometry to find the corners.
bool TilePatternTileInstFamRef::isPartialBorderTile(const ControlledDocAccess& doc, Arr<Arr<int>>* loops) const {
    const DividedSurface* surface = findSurface(doc, m_dividedSurfaceId);
    if (!surface || surface->getBorderTileMode() != BorderTileMode::Partial)
        return false;
    const DividedSurfaceCellGStep* cells = findCells(*surface);
    return cells && cells->isPartialBorderTile(m_tileTag, loops);
}

// Counts the nodes of the whole tile, not the corners left after clipping. Without a surface the
// result is -1, which equals no loop's size.
int TilePatternTileInstFamRef::numPointsInTile(const Family* family) const {
    const DividedSurface* surface = findSurface(family->getDocument(), m_dividedSurfaceId);
    Arr<GeomRef> refs;
    if (!surface)
        return -1;
    DividedSurfaceCellUtils::getPointGeomRefsFromTile(surface, m_tileTag, &refs);
    return refs.size();
}

// False means that the tile is whole or the family is fitted to the clipped corners. Fitting needs
// a single loop with as many corners as the family has points. Take a tile of four nodes clipped
// to five corners: a family of five points is fitted, one of four is cropped. Clipped to four
// corners, a family of four suits both, and m_overhangAndCut decides. Several loops always mean
// cropped. `loops` is written only if the result is true.
bool TilePatternTileInstFamRef::isPartialBorderTileOverhangAndCropped(const Family* family,
                                                                      Arr<Arr<int>>* loops) const {
    Arr<Arr<int>> border;
    if (!isPartialBorderTile(family->getDocument(), &border))
        return false;
    if (border.size() == 1 && !(m_overhangAndCut && border[0].size() == numPointsInTile(family)) &&
        border[0].size() == numPointsInFamily(family))
        return false;
    if (loops)
        *loops = border;
    return true;
}

double TilePatternTileInstFamRef::getTileArea(const ControlledDocAccess& doc) const {
    const DividedSurface* surface = findSurface(doc, m_dividedSurfaceId);
    const DividedSurfaceCellGStep* cells = surface ? findCells(*surface) : nullptr;
    return cells ? cells->getTileArea(m_tileTag) : 0.0;
}

// ---- Driving points ------------------------------------------------------------------------------------------------

// The panel's n-th point is placed on the n-th node of the tile. Further points have no node.
Err TilePatternTileInstFamRef::getDrivingGeomRefMap(const Family* family, GeomRefMap* map) const {
    if (!family || !map)
        return A_WARNED(Err_Failure, "The family and a map to fill must be given");
    const DividedSurface* surface = findSurface(family->getDocument(), m_dividedSurfaceId);
    if (!surface)
        return Err_Failure;
    Arr<GeomRef> nodes;
    DividedSurfaceCellUtils::getPointGeomRefsFromTile(surface, m_tileTag, &nodes);
    const Arr<AUID> ids = AUID::getFamAUIDs(family);
    if (nodes.size() != ids.size())
        return Err_Failure;
    GeomRefMap found;
    for (const AUID& id : ids) {
        const auto* point = asKindOf<const AdaptivePointElementData>(id.getAdaptiveElementData(family));
        if (!point)
            return A_WARNED(Err_Failure, "A point of the family has no placement number");
        const int number = point->getPlacementNumber();
        if (number < 1)
            return Err_Failure;
        // Placement numbers start at 1 and the node array at 0, so number 3 takes nodes[2].
        // Numbers below 1 or beyond the last node are turned down before the array is read.
        if (number > nodes.size())
            return A_WARNED(Err_Failure, "The tile has too few nodes for the placement number of a point");
        found[id] = nodes[number - 1];
    }
    // Entries are keyed by id, so a repeated id would overwrite the earlier one and leave the map
    // smaller than the list. `map` is assigned after this test and stays untouched on failure.
    if (static_cast<int>(found.size()) != ids.size())
        return A_WARNED(Err_Failure, "Two points of the family are the same");
    *map = std::move(found);
    return Err_Success;
}

// Keeps the order of the tile's nodes. If one node has no location, the whole result is empty
// instead of shorter, so the caller needs to test only for emptiness.
OwnerArr<AdaptiveGeomData> getWholeTileAdaptiveGeomData(const ControlledDocAccess& doc,
                                                        const TilePatternTileInstFamRef* ref) {
    OwnerArr<AdaptiveGeomData> data;
    const DividedSurface* surface = findSurface(doc, ref->getDividedSurfaceId());
    Arr<GeomRef> nodes;
    if (surface)
        DividedSurfaceCellUtils::getPointGeomRefsFromTile(surface, ref->getTileTag(), &nodes);
    for (const GeomRef& node : nodes) {
        Owner<AdaptiveGeomData> ofNode = getAdaptiveGeomDataFromGeomRef(ControlledConstDocAccess(doc), node);
        if (!ofNode)
            return A_WARNED(OwnerArr<AdaptiveGeomData>(), "A node of the tile has no location");
        data.append(std::move(ofNode));
    }
    return data;
}

namespace {

// Corners of a clipped tile that are also nodes take the frame of the node, others that of the surface.
Owner<AdaptiveGeomData> getDataAtCorner(const DividedSurface& surface, const OwnerArr<AdaptiveGeomData>& wholeTile,
                                        const XYZ& corner) {
    // The first node at the corner's position, within the tolerance, gives its full frame, so a
    // corner that the border didn't cut is oriented as on the whole tile.
    for (const AdaptiveGeomData* data : wholeTile)
        if (!asKindOf<const AdaptivePointGeomData>(data))
            A_WARN("A node of the tile has no location");
        else if (vecAlmostEqual(data->getLocation().getOrigin(), corner))
            return Owner<AdaptiveGeomData>(new AdaptivePointGeomData(data->getLocation()));
    // This unrotated frame remains in use if the surface has no plane at the corner.
    Trf location = Trf::translation(corner);
    Plane plane;
    if (surface.getPlaneForPoint(corner, &plane) == Err_Success)
        location = Trf(plane.getX(), plane.getY(), plane.getNorm(), corner);
    else
        A_WARN("The divided face has no plane at a corner of the tile");
    return Owner<AdaptiveGeomData>(new AdaptivePointGeomData(location));
}

}  // namespace

// If the family has as many points as the clipped tile has corners, it is fitted to them.
bool TilePatternTileInstFamRef::hasCompatiblePointsWithFam(const Family* family, AdaptiveGeomDataMap* master,
                                                           AdaptiveGeomDataMap* driving) const {
    ADocument* doc = family ? family->getDocument() : nullptr;
    Arr<Arr<int>> loops;
    // The same choice as in isPartialBorderTileOverhangAndCropped: one loop, as many corners as
    // the family has points, and no tie that the flag settles for cropping. Change both together,
    // or the extents parameter would report something other than how the panel is built. The other
    // cases go to the base class.
    if (!family || !isPartialBorderTile(doc, &loops) || loops.size() != 1 ||
        (m_overhangAndCut && loops[0].size() == numPointsInTile(family)) ||
        loops[0].size() != numPointsInFamily(family))
        return FlexGeomInstFamRefBase::hasCompatiblePointsWithFam(family, master, driving);

    const Arr<int>& loop = loops[0];
    // `master` is filled here and can hold data even if a later test fails, whereas `driving` may
    // be null and is written only on success.
    if (getMasterAdaptiveGeomDataArr(family, master) != Err_Success || loop.size() != static_cast<int>(master->size()))
        return false;
    const DividedSurface* surface = findSurface(doc, m_dividedSurfaceId);
    if (!surface)
        return false;
    const OwnerArr<AdaptiveGeomData> wholeTile = getWholeTileAdaptiveGeomData(doc, this);
    const Arr<AUID> ids = AUID::getFamAUIDs(family);
    if (wholeTile.empty() || ids.size() != loop.size())
        return A_WARNED(false, "The tile and the family must have the same number of points");
    AdaptiveGeomDataMap found;
    // The start of each curve gives one corner, so a loop of five curves yields five corners, one
    // for each id in order.
    for (int i = 0; i < ids.size(); ++i) {
        const auto* curve = asKindOf<const GCurve>(surface->getGeometryFromId(loop[i]));
        if (!curve)
            return false;
        found[ids[i]] = getDataAtCorner(*surface, wholeTile, curve->getEnd(0));
    }
    if (driving)
        *driving = std::move(found);
    return true;
}

// Stops before the base class works on a tile whose tag finds no geometry in the surface.
// getCookedRef takes this failure as a reason to post an error.
Err TilePatternTileInstFamRef::getAdaptiveGeomDataMapAndComputeTrf(const Family* family, AdaptiveGeomDataMap* map,
                                                                   Trf* trf) const {
    const DividedSurface* surface = family ? findSurface(family->getDocument(), m_dividedSurfaceId) : nullptr;
    if (!surface || !surface->getGeometryFromId(m_tileTag))
        return Err_Failure;
    return FlexGeomInstFamRefBase::getAdaptiveGeomDataMapAndComputeTrf(family, map, trf);
}

// Two flips of the surface cancel out. With one flip, an unflipped panel needs the mirrored symbol
// and a flipped one doesn't; with none or both it is the other way round. A missing surface gives
// false.
bool TilePatternTileInstFamRef::usesMirroredSymbol(const ControlledDocAccess& doc) const {
    const DividedSurface* surface = findSurface(doc, m_dividedSurfaceId);
    return surface && isFlipped() != (surface->isFlipped(0) != surface->isFlipped(1));
}

// ---- Types ---------------------------------------------------------------------------------------------------------

bool familyPointCountMatches(const FamilyBase* family, int numPoints, int otherNumPoints) {
    // Shape handle points rule a family out, and at least one placement point is required. That
    // lower limit lets callers pass -1 for a count they don't have, as it can match nothing. With
    // 4 and 5, families of four or five placement points pass.
    if (!isLoadedFamilyAdaptiveComponent(family, nullptr, nullptr))
        return false;
    int numHandles = 0, numPlacementPoints = 0;
    if (getNumberOfShapeHandlePoints(family, &numHandles) != Err_Success ||
        getNumberOfPlacementPoints(family, &numPlacementPoints) != Err_Success)
        return A_WARNED(false, "The points of an adaptive family can't be counted");
    return numHandles == 0 && numPlacementPoints > 0 &&
           (numPlacementPoints == numPoints || numPlacementPoints == otherNumPoints);
}

FamilyRef* TilePatternTileInstFamRef::getCookedRef(const Family* family, ElementId ownerId) const {
    FamilyRef* none = nullptr;
    if (!family)
        return A_WARNED(none, "The family of the panel must be given");
    AdaptiveGeomDataMap data;
    // The family's placement points are counted against the points located on the tile; -1 says
    // that there is no second count to try. If either condition fails, the error is posted for
    // ownerId and null is returned.
    if (getAdaptiveGeomDataMapAndComputeTrf(family, &data, nullptr) == Err_Success &&
        familyPointCountMatches(family, static_cast<int>(data.size()), -1))
        return new TilePatternTileSymbFamRef(std::move(data));
    postCouldNotGenerateRefsError(family, ownerId);
    return none;
}

FamilyRef* TilePatternTileSymbFamRef::copy() const {
    return new TilePatternTileSymbFamRef(static_cast<const FlexGeomSymbFamRefBase&>(*this));
}

FamilyRef* TilePatternTileSymbFamRef::createFamSubInstRef(const CreateFamSubInstRefData&) const {
    return new TilePatternTileSubInstFamRef(*this);
}

bool TilePatternTileSymbFamRef::willCreateFamSubInstRefIdenticalTo(const FamilyRef& other,
                                                                   const CompareFamSubInstRefData& data) const {
    return isAppropriate(&other, data.m_family, false);
}

// Accepts the types whose points fit the whole tile or its visible part.
class TilePatternTileSymbolPredicate : public FamilySymbolPredicateBase {
    A_CLASS(TilePatternTileSymbolPredicate)
public:
    TilePatternTileSymbolPredicate(ElementId categoryId, int numPointsInTile, int numPointsInBorderTile)
        : FamilySymbolPredicateBase(categoryId, false, false),
          m_numPointsInTile(numPointsInTile),
          m_numPointsInBorderTile(numPointsInBorderTile) {}

    bool operator()(const ElemRecAccess& type, const ControlledConstDocAccess& doc) const override {
        const auto* family = doc->getElementAs<Family>(RestrictedSymbolAccess::getSymbolFamilyId(type));
        return FamilySymbolPredicateBase::operator()(type, doc) && family &&
               familyPointCountMatches(family, m_numPointsInTile, m_numPointsInBorderTile);
    }
    Owner<SymbolPredicate> copy() const override {
        return Owner<SymbolPredicate>(
            new TilePatternTileSymbolPredicate(getCategoryId(), m_numPointsInTile, m_numPointsInBorderTile));
    }

protected:
    // Merging succeeds only with an equal predicate, so nothing has to change here: this one
    // already covers the other. A different category or count gives false.
    bool mergeImpl(const SymbolPredicate& other) override {
        const auto* same = asKindOf<const TilePatternTileSymbolPredicate>(&other);
        return same && same->getCategoryId() == getCategoryId() && same->m_numPointsInTile == m_numPointsInTile &&
               same->m_numPointsInBorderTile == m_numPointsInBorderTile;
    }

private:
    int m_numPointsInTile = -1;
    // Corners of the clipped tile, or -1 if the tile is whole or falls into several loops.
    int m_numPointsInBorderTile = -1;
};
A_CLASS_DEF(TilePatternTileSymbolPredicate, FamilySymbolPredicateBase, A_KIND_ONLY)

Owner<SymbolPredicate> TilePatternTileInstFamRef::getSymbolPredicate(const FamilyInstance* instance) const {
    const FamilySymbol* type = instance ? instance->getMasterFamilySymbol() : nullptr;
    const Family* family = findFamily(type);
    if (!family)
        return A_WARNED(Owner<SymbolPredicate>(), "A panel must have a type with a family");
    Arr<Arr<int>> loops;
    // A tile cut into several loops has no single corner count that a family could fit, so only
    // the count of the whole tile applies. A tile of four nodes clipped to one loop of five
    // corners passes on 4 and 5.
    const bool isCut = isPartialBorderTile(family->getDocument(), &loops) && loops.size() == 1;
    return Owner<SymbolPredicate>(new TilePatternTileSymbolPredicate(instance->getCategoryId(), numPointsInTile(family),
                                                                     isCut ? loops[0].size() : -1));
}

// ---- Extents parameter ---------------------------------------------------------------------------------------------

void TilePatternTileInstFamRef::listParams(const Element* owner, Arr<ElementId>* ids) const {
    FlexGeomInstFamRefBase::listParams(owner, ids);
    ids->push_back(TILE_PATTERN_FAMREF_COMPONENT_EXTENTS);
}

Owner<ParameterValue> TilePatternTileInstFamRef::getParameterValue(const Element* owner, ElementId paramId) const {
    if (paramId != TILE_PATTERN_FAMREF_COMPONENT_EXTENTS)
        return FlexGeomInstFamRefBase::getParameterValue(owner, paramId);
    const auto* panel = asKindOf<const FamilyInstance>(owner);
    const Family* family = panel ? findFamily(asKindOf<const FamilySymbol>(panel->getSymbol())) : nullptr;
    if (!family)
        return A_WARNED(Owner<ParameterValue>(new SpecialParameterValue(Err_Success)),
                        "A panel must have a type with a family");
    // Reports how the panel comes out and not the stored flag. With the flag set, a family of five
    // points on a tile of four nodes clipped to five corners still shows as fitted.
    const bool isCropped = isPartialBorderTileOverhangAndCropped(family, nullptr);
    return Owner<ParameterValue>(new IntegerParameterValue(isCropped ? TilePatternExtents::OverhangCropped
                                                                     : TilePatternExtents::FitToBorderTile));
}

// Modifiable if the panel's family fits both the whole and the clipped tile.
TrueFalseMaybe TilePatternTileInstFamRef::isParameterModifiable(const Element* owner, ElementId paramId) const {
    const auto* panel = asKindOf<const FamilyInstance>(owner);
    const Family* family = panel ? findFamily(panel->getMasterFamilySymbol()) : nullptr;
    if (!family)
        return A_WARNED(TrueFalseMaybe(-1), "A panel must have a type with a family");
    if (paramId != TILE_PATTERN_FAMREF_COMPONENT_EXTENTS)
        return FlexGeomInstFamRefBase::isParameterModifiable(owner, paramId);
    Arr<Arr<int>> loops;
    // Only if the clipped and the whole tile have equal counts does the flag influence the outcome
    // in isPartialBorderTileOverhangAndCropped. Otherwise the family's point count alone settles
    // it, and a change of the parameter would have no effect.
    return TrueFalseMaybe(isPartialBorderTile(family->getDocument(), &loops) && loops.size() == 1 &&
                          loops[0].size() == numPointsInTile(family));
}

Err TilePatternTileInstFamRef::setParameterValue(Element* owner, ElementId paramId, const ParameterValue* value) {
    if (paramId != TILE_PATTERN_FAMREF_COMPONENT_EXTENTS || (value->asInteger() != 0) == m_overhangAndCut)
        return FlexGeomInstFamRefBase::setParameterValue(owner, paramId, value);
    // preTouch comes before the member changes, and the atom is marked after it. TypeChoice is a
    // parent of the reload step, which links this change to a new check of the panel.
    owner->preTouch();
    m_overhangAndCut = value->asInteger() != 0;
    owner->markAtomTouched(AtomType::TypeChoice);
    return Err_Success;
}

// ---- Its step ------------------------------------------------------------------------------------------------------

namespace {

// Checks the panel after its family was reloaded, perhaps with different points.
class TilePatternValidateReloadedFamilyStep : public RegenStep {
public:
    explicit TilePatternValidateReloadedFamilyStep(ElementId panelId)
        : RegenStep(AtomType::TilePatternReload, panelId) {}

    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        const auto* panel = doc->getElementAs<FamilyInstance>(getElementId());
        if (!panel)
            return A_WARNED(Err_Failure, "The panel to be checked is missing");
        if (parents) {
            parents->append(Atom(AtomType::FamilyParamsChanged, panel->getFamInstFamilyId()));
            parents->append(Atom(AtomType::TypeChoice, getElementId()));
            return Err_Success;
        }
        // The panel must have exactly one ref, and of the tile kind. Otherwise there is no
        // predicate to ask and the step fails.
        const auto* ref =
            panel->getNumRefs() == 1 ? asKindOf<const TilePatternTileInstFamRef>(panel->getFamilyRef(0)) : nullptr;
        const Owner<SymbolPredicate> accepts = ref ? ref->getSymbolPredicate(panel) : Owner<SymbolPredicate>();
        if (!accepts)
            return A_WARNED(Err_Failure, "A panel must be placed on exactly one tile");
        ADocument* document = panel->getDocument();
        if ((*accepts)(ElemRecAccess(document, panel->getTypeId()), document))
            return Err_Success;
        // An unsuitable family is reported through the document, with deletion of the panel as the
        // resolution, while the step itself still succeeds. Err_Failure is kept for a panel that
        // can't be checked at all.
        Owner<FailureMessage> message(new FailureMessage(kInvalidFamilyId));
        message->setFailingElement(panel->getId());
        message->addResolution(FailureResolutionType::DeleteElements, new DeleteElements(panel->getId()));
        document->postError(std::move(message));
        return Err_Success;
    }
};

}  // namespace

void TilePatternTileInstFamRef::getAllAtoms(const Element* owner, Arr<Atom>* atoms) const {
    // Must name the same atom type and id that TilePatternValidateReloadedFamilyStep passes to
    // RegenStep.
    if (owner)
        atoms->append(Atom(AtomType::TilePatternReload, owner->getId()));
    else
        A_WARN("The panel must be given");
}

void TilePatternTileInstFamRef::getDetermRegenSteps(const Element* owner, Arr<RegenStep*>* steps) const {
    if (owner)
        steps->append(new TilePatternValidateReloadedFamilyStep(owner->getId()));
    else
        A_WARN("The panel must be given");
}

// ---- Further operations --------------------------------------------------------------------------------------------

void TilePatternTileInstFamRef::addFamInstParentAtoms(const Family* family, Arr<Atom>* atoms) const {
    // The ref names the tile within the surface and not the surface alone, so the dependency is on
    // this tile's geometry.
    Ref::addRefAtoms(GeomRef(m_dividedSurfaceId, m_tileTag), atoms, family->getDocument());
}

void TilePatternTileInstFamRef::addDeletionParents(DeletionParentsArgs*, const ControlledDocAccess&,
                                                   kvo::Set<ElementId>* parents, DependencySets*,
                                                   kvo::Set<ElementId>*) const {
    // The panel takes its points from the surface and can't be placed without it, so the surface
    // is named as its parent for deletion.
    if (parents)
        parents->insert(m_dividedSurfaceId);
}

void TilePatternTileInstFamRef::dump(ADumpContext& out) const {
    FlexGeomInstFamRefBase::dump(out);
    const auto indent = out.addIndent(3);
    out.printf("m_dividedSurfaceId = %d\n", m_dividedSurfaceId.getInt());
    out.printf("m_tileTag = %d\n", m_tileTag);
    out.printf("m_overhangAndCut = %s\n", m_overhangAndCut ? "true" : "false");
}

// `dividedSurfaceId` may be null, and it keeps its old value if the ref isn't a tile ref, so
// callers must look at the result before reading it.
bool isTilePatternFamRef(const FamilyRef* ref, ElementId* dividedSurfaceId) {
    const auto* tile = asKindOf<const TilePatternTileInstFamRef>(ref);
    if (tile && dividedSurfaceId)
        *dividedSurfaceId = tile->getDividedSurfaceId();
    return tile;
}

// A ref of another kind or a missing surface gives false, so such a component counts as visible.
bool thisRefPanelIsInvisible(const ControlledDocAccess& doc, const FamilyRef* ref) {
    const auto* tile = asKindOf<const TilePatternTileInstFamRef>(ref);
    const DividedSurface* surface = tile ? findSurface(doc, tile->getDividedSurfaceId()) : nullptr;
    return surface && (!surface->shouldDisplayComponents() || XRayContext::isXRayingElement(surface->getHostId()));
}

bool isCurtainPanelFamilyInstanceFromNew2010Family(const FamilyInstance* instance) {
    bool isCurtainPanel = false;
    return isNew2010FamilyElem(instance ? instance->getFamInstFamilyBase() : nullptr, nullptr, &isCurtainPanel) &&
           isCurtainPanel;
}

bool isFamilyInstanceFromNew2010Family(const FamilyInstance* instance, bool* unused, bool* isCurtainPanel) {
    return isNew2010FamilyElem(instance ? instance->getFamInstFamilyBase() : nullptr, unused, isCurtainPanel);
}

// ---- Panels --------------------------------------------------------------------------------------------------------

namespace {

// Flips the panel to the side of the surface that it belongs to.
void matchFlipToSurface(FamilyInstance* panel, const TilePatternTileInstFamRef& ref) {
    // With the mirror transformation enabled, the wanted state is unflipped, whatever the surface
    // says. flipX is called only if the panel's state differs from the wanted one, so a matching
    // panel is left alone.
    const bool isMirrored = ref.usesMirroredSymbol(panel->getDocument()) && !enableMirrorTrfForFamInst();
    if (panel->flippedX() != isMirrored)
        panel->flipX();
}

}  // namespace

// The id is cleared first, so an early return leaves an invalid one. The order below matters: the
// panel needs its ref before it is added and its steps are collected, and the flip reads the
// surface through that ref. The surface is told of the panel after this setup, under the tag that
// the ref also stores.
void DLLAccess_TarnholdImpl::createTilePatternInstance(ADocument* doc, ElementId surfaceId, int tileTag,
                                                       ElementId typeId, ElementId* instanceId) {
    if (instanceId)
        *instanceId = ElementId();
    auto* surface = doc->getElementAs<DividedSurface>(surfaceId);
    if (!surface) {
        A_WARN("The divided face of a panel is missing");
        return;
    }
    double origin[3] = {0.0, 0.0, 0.0};
    FamilyInstance* panel = FamilyInstance::create(doc, origin, typeId, nullptr, surfaceId);
    if (!panel) {
        A_WARN("A panel of this type can't be created");
        return;
    }
    auto* ref = new TilePatternTileInstFamRef(surface, tileTag);
    panel->addRef(ref);
    doc->addElement(panel);
    addDetermStepsToRegen(panel, doc, nullptr);
    matchFlipToSurface(panel, *ref);
    surface->setPanel(tileTag, panel->getId());
    if (instanceId)
        *instanceId = panel->getId();
}

// Repeats only the flip from createTilePatternInstance, for a panel that already exists, such as
// after the surface was flipped. The ref, the steps and the surface's record of the panel stay as
// they are.
void DLLAccess_TarnholdImpl::syncTilePatternInstanceFlip(ADocument* doc, ElementId instanceId) {
    auto* panel = doc->getElementAs<FamilyInstance>(instanceId);
    const auto* ref = panel ? asKindOf<const TilePatternTileInstFamRef>(panel->getFamilyRef(0)) : nullptr;
    if (ref)
        matchFlipToSurface(panel, *ref);
    else
        A_WARN("The component isn't a panel on a tile");
}
