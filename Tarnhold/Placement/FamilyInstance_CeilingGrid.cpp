// Lamps and other inserts keep their position in the grid of their ceiling. As long as its pattern and slope stay the
// same, the instance moves with the grid, and its stored origin and direction are updated.
#include "Family/Family.h"
#include "Formex/Face.h"
#include "Instances/FamilyInstance.h"
#include "Instances/RelToGridPosInfo.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/AngleTolerance.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Helpers/PatternHelper.h"
#include "Types/FamilySymbol.h"
#include "Wallix/InsertHosts.h"
#include "Wallix/SketchedHost.h"

#include <cmath>

namespace {

// Stores where a ceiling insert sits relative to the pattern on the ceiling's bottom face, and
// puts the insert back there when the pattern has moved. shouldUsePosRelToGrid decides whether
// there is a usable grid and yields its face, transform and pattern. setPosRelToGrid records the
// position, applyPosRelToGrid turns it back into a transform, and followGrid writes the result to
// the stored origin and directions. A recorded position counts only while pattern and slope still
// match. Once that fails, setPosRelToGridIfNeeded clears it, keeping the current placement, and
// records it anew.
Trf getMirror() {
    Trf mirror;
    FamilySymbol::getMirrorTrf(&mirror);
    return mirror;
}

// The result is the size of the normal's z component, not an angle: with a unit normal, a level
// face gives 1 and a plumb one 0. Without the sign, it doesn't matter whether the normal points up
// or down.
double getSteepness(const Face& face) {
    XYZ normal;
    face.evaluateAtCenterOfEnvelope(nullptr, &normal);
    return std::abs(normal.z);
}

// A position stored without m_checkAngleToVert matches a face of any slope.
bool hasSlopeOf(const RelToGridPosInfo& position, const Face& face) {
    return !position.m_checkAngleToVert || std::abs(getSteepness(face) - position.m_angleToVert) <= kTenthOfDegree;
}

// The recording and the applying of a position must both use this point, or the instance would
// shift by the difference.
XYZ getTypeOrigin(const FamilyInstance& instance) {
    XYZ origin;
    instance.getInsertionPointInSym(&origin);
    return instance.isMirrored() ? getMirror().mapVector(origin) : origin;
}

// The transform of the instance, with its origin moved to the type's origin.
Trf getTrfAtTypeOrigin(const FamilyInstance& instance) {
    Trf trf = instance.getTrf();
    trf.setOrigin(trf.mapPoint(getTypeOrigin(instance)));
    return trf;
}

// Makes the frame upright, keeping the direction of its less steep horizontal axis.
void makeUpright(Trf* trf) {
    XYZ x = trf->getX(), y = trf->getY();
    // The tolerance makes a z axis that is horizontal but for rounding point up, so that noise
    // around zero can't turn the instance over.
    const XYZ z(0, 0, trf->getZ().z > -kVecTolerance ? 1 : -1);
    // With x = (1, 0, 0) and y = (0, 0.8, 0.6), y is steeper, so x is kept and y becomes (0, 1,
    // 0). With x = (0.8, 0, 0.6) and y = (0, 1, 0), y is kept and x becomes (1, 0, 0).
    if (std::abs(y.z) - kVecTolerance > std::abs(x.z)) {
        y = vecCross(z, x).unit();
        x = vecCross(y, z).unit();
    } else {
        x = vecCross(y, z).unit();
        y = vecCross(z, x).unit();
    }
    *trf = Trf(x, y, z, trf->getOrigin());
}

}  // namespace

bool FamilyInstance::shouldUsePosRelToGrid(const Face** face, Trf* gridTrf, ElementId* patternId,
                                           bool* thinCeiling) const {
    const auto* ceiling = asKindOf<Ceiling>(getHost());
    const PatternHelper* patterns = ceiling ? ceiling->getPatternHelper() : nullptr;
    Arr<int> faceIds;
    // A ceiling with several bottom faces, or none, has no single grid to follow.
    if (!patterns || !doCeilingInsertsUseGrid() || ceiling->getTopOrBottomFaces(false, &faceIds) || faceIds.size() != 1)
        return false;
    const auto* bottom = asKindOf<Face>(ceiling->getGeometryFromId(faceIds[0]));
    if (!bottom)
        return false;
    const GFilling* own = bottom->getFilling();
    ElementId pattern = own ? own->getPatternId() : ElementId();
    const bool isFromFace = pattern.isValid();
    GFilling filling;
    // A pattern on the face itself wins. Without one, the face needs a substituted material, and
    // the pattern comes from the computed filling. The filling is needed in both cases, because
    // the grid's transform is derived from it.
    if ((!isFromFace && !patterns->getSubstitutedFaceMaterial(*bottom).isValid()) ||
        !patterns->computeFillingForFace(*bottom, &filling))
        return false;
    if (!isFromFace)
        pattern = filling.getPatternId();
    // The transform is computed only on request, and failing to get it counts as having no grid.
    // Callers that pass no gridTrf skip this test.
    if (!pattern.isValid() || (gridTrf && PatternHelper::getPatternTrf(*bottom, filling, gridTrf)))
        return false;
    if (face)
        *face = bottom;
    if (patternId)
        *patternId = pattern;
    if (thinCeiling)
        *thinCeiling = isThinCeiling(ceiling);
    return true;
}

// Lamps from old files may shift once, when their ceiling is next changed.
void FamilyInstance::setPosRelToGrid(bool* changed) {
    if (changed)
        *changed = false;
    const Face* face = nullptr;
    Trf grid;
    ElementId patternId;
    bool isThin = false;
    if (isTransient() || !shouldUsePosRelToGrid(&face, &grid, &patternId, &isThin))
        return;
    // A position that no longer matches is left alone here, so it has to be cleared before a new
    // one can be recorded.
    if (m_posRelToGrid && (m_posRelToGrid->m_patternId != patternId || !hasSlopeOf(*m_posRelToGrid, *face)))
        return;
    Owner<RelToGridPosInfo> position(new RelToGridPosInfo);
    // This is the inverse of the product in applyPosRelToGrid. For unrotated axes, a grid at (10,
    // 0, 0) and a type origin at (12, 3, 0) give (2, 3, 0). When the grid moves to (11, 0, 0), the
    // instance lands at (13, 3, 0).
    position->m_trf = grid.invert() * getTrfAtTypeOrigin(*this);
    position->m_patternId = patternId;
    position->m_checkAngleToVert = true;
    position->m_angleToVert = getSteepness(*face);
    position->m_thinCeiling = isThin;
    preTouch();
    m_posRelToGrid = std::move(position);
    if (changed)
        *changed = true;
}

void FamilyInstance::setPosRelToGridIfNeeded(bool* changed) {
    if (changed)
        *changed = false;
    const Face* face = nullptr;
    ElementId patternId;
    bool isThin = false;
    if (!shouldUsePosRelToGrid(&face, nullptr, &patternId, &isThin)) {
        clearPosRelToGrid(true, changed);
        return;
    }
    if (m_posRelToGrid && m_posRelToGrid->m_patternId == patternId && !isLockedForRegen() &&
        m_posRelToGrid->m_thinCeiling == isThin && hasSlopeOf(*m_posRelToGrid, *face))
        return;
    // Clearing comes first, since setPosRelToGrid returns early while a position with another
    // pattern or slope is stored.
    clearPosRelToGrid(true, nullptr);
    setPosRelToGrid(nullptr);
    if (changed)
        *changed = true;
}

void FamilyInstance::clearPosRelToGrid(bool keepPlacement, bool* changed) {
    if (changed)
        *changed = m_posRelToGrid.get();
    if (!m_posRelToGrid)
        return;
    preTouch();
    if (const FamilySymbol* type = keepPlacement ? getComputedSymbol() : nullptr) {
        const Family* family = type->getSymbolFamily();
        if (family && family->isVertical() && family->isStandAlone() && getHost()) {
            const Trf trf = isMirrored() ? getTrf() * getMirror() : getTrf();
            XYZ origin;
            type->getOrigin(&origin);
            if (flippedY())
                origin = getMirror().mapVector(origin);
            storePlacement(m_flippedX ? -trf.getX() : trf.getX(), trf.getZ(), trf.mapPoint(origin));
        } else {
            const Trf trf = getTrfAtTypeOrigin(*this);
            // The x axis of the transform includes the hand flip, which is stored separately. It
            // is taken out here: a flipped instance with x = (-1, 0, 0) stores (1, 0, 0).
            storePlacement(m_flippedX ? -trf.getX() : trf.getX(), trf.getZ(), trf.getOrigin());
        }
    }
    m_posRelToGrid.reset();
}

// The height isn't changed.
void FamilyInstance::storePlacement(const XYZ& refDir, const XYZ& zAxis, const XYZ& origin) {
    setRefDir(refDir);
    setZAxis(zAxis);
    preTouch();
    m_instOrigin = {origin.x, origin.y, m_instOrigin.z};
    if (touchesAtomInstanceParamsOnOriginChange())
        touchPlacement();
}

void FamilyInstance::applyPosRelToGrid(Trf* trf, Arr<Atom>* parents) const {
    if (!m_posRelToGrid)
        return;
    // The parents are added even if the position turns out not to apply, and also when the caller
    // passes no transform.
    if (parents) {
        const HostObj* host = getHost();
        if (const PatternHelper* patterns = host ? host->getPatternHelper() : nullptr)
            patterns->addParentAtoms(parents);
    }
    const Face* face = nullptr;
    Trf grid;
    ElementId patternId;
    if (!trf || isLockedForRegenByElement() || !shouldUsePosRelToGrid(&face, &grid, &patternId, nullptr) ||
        patternId != m_posRelToGrid->m_patternId || !hasSlopeOf(*m_posRelToGrid, *face))
        return;
    Trf moved = grid * m_posRelToGrid->m_trf;
    const Family* family = getFamInstFamily();
    if (family && family->isVertical())
        makeUpright(&moved);
    // Undoes the shift made by getTrfAtTypeOrigin. It must follow makeUpright, because the type's
    // origin has to be mapped with the final axes.
    moved.setOrigin(moved.getOrigin() - moved.mapVector(getTypeOrigin(*this)));
    if (!moved.isEqual(*trf))
        *trf = moved;
}

// Updates the stored origin and directions after the grid has moved the instance.
bool FamilyInstance::followGrid() {
    // Callers must make sure that a position is stored, since it is read without a test.
    const Face* face = nullptr;
    ElementId patternId;
    if (!shouldUsePosRelToGrid(&face, nullptr, &patternId, nullptr) || patternId != m_posRelToGrid->m_patternId ||
        isLockedForRegen() || !hasSlopeOf(*m_posRelToGrid, *face))
        return false;
    const FamilySymbol* type = getComputedSymbol();
    // The grid still determines the place, but without a type no placement can be derived.
    if (!type)
        return true;
    const Trf trf = getTrfAtTypeOrigin(*this);
    XYZ refDir = m_flippedX ? -trf.getX() : trf.getX(), z = trf.getZ();
    const XYZ y = trf.getY();
    const Family* family = type->getSymbolFamily();
    if (family && family->isVertical() && std::abs(z.z) < 0.999999999 && std::abs(refDir.z) > kVecTolerance) {
        z = {0, 0, z.z > -kVecTolerance ? 1.0 : -1.0};
        refDir = std::abs(y.z) - kVecTolerance > std::abs(refDir.z) ? refDir - vecDot(refDir, z) * z : vecCross(y, z);
        vecUnit(&refDir);
    }
    storePlacement(refDir, z, trf.getOrigin());
    return true;
}

void FamilyInstance::trfPosRelToGrid(const Trf& trf) {
    if (!m_posRelToGrid)
        return;
    preTouch();
    Trf grid;
    // The stored position is taken to model coordinates, transformed there and taken back to the
    // grid. If the grid's x axis points along the model's y axis, a move by (1, 0, 0) in the model
    // becomes (0, -1, 0) in the grid.
    if (shouldUsePosRelToGrid(nullptr, &grid, nullptr, nullptr))
        m_posRelToGrid->m_trf = grid.invert() * trf * grid * m_posRelToGrid->m_trf;
    else
        clearPosRelToGrid(true, nullptr);
}

// Rotates by half a turn, so the insert stays in its cell.
void FamilyInstance::updateRelToGridAfterFlipX() {
    if (!m_posRelToGrid)
        return;
    preTouch();
    if (shouldUsePosRelToGrid(nullptr, nullptr, nullptr, nullptr))
        m_posRelToGrid->m_trf =
            m_posRelToGrid->m_trf * Trf({-1, 0, 0}, {0, 1, 0}, {0, 0, 1}, XYZ()) * getMirror().invert();
    else
        clearPosRelToGrid(true, nullptr);
}

void FamilyInstance::setIfThinHostForPosRelToGrid() {
    const auto* ceiling = asKindOf<Ceiling>(getHost());
    if (!m_posRelToGrid || !ceiling)
        return;
    preTouch();
    // setPosRelToGridIfNeeded and shouldKeepTrfWhenHostChangedType compare this flag with the
    // ceiling, so once it is updated, a change of thickness alone no longer counts as a
    // difference.
    m_posRelToGrid->m_thinCeiling = isThinCeiling(ceiling);
}

bool FamilyInstance::shouldKeepTrfWhenHostChangedType() const {
    if (m_rehostInstance || !m_posRelToGrid)
        return m_rehostInstance;
    ElementId patternId;
    bool isThin = false;
    // The slope isn't compared here, only the pattern and the thickness class.
    return !shouldUsePosRelToGrid(nullptr, nullptr, &patternId, &isThin) || patternId != m_posRelToGrid->m_patternId ||
           isThin != m_posRelToGrid->m_thinCeiling;
}
