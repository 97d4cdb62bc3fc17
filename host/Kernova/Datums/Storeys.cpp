#define A_SOURCE "Kernova\\Storeys"
#include "Kernova/Datums/Storeys.h"

#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/LevelTie.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/HeightHelper.h"
#include "TovelDB/Helpers/SketchHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Wallix/DLLAccess_Wallix.h"
#include "Wallix/VWall.h"

#include <cmath>

ElementId getStoreyId(const Element& element) {
    const ElementId tied = LevelTie::getLevelId(&element);
    return tied.isValid() ? tied : element.getAssocLevelId();
}

ElementId getOwnLevelId(const Element& element) {
    const auto* plane = asKindOf<const SketchPlane>(&element);
    return !plane || plane->getRefElemId_() == element.getAssocLevelId() ? element.getAssocLevelId() : ElementId();
}

// ---- Moving what belongs to a storey --------------------------------------------------------------------------------

Trf leaveRiseToLevel(const Element& element, const MovePickPredicate& moved, const Trf& trf) {
    const ElementId level = getStoreyId(element);
    return level.isValid() && moved.isMoved(level) ? Trf::translation({0.0, 0.0, -trf.getOrigin().z}) * trf : trf;
}

Err StoreyMoveHelper::transformWithIds(const Trf& trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms) {
    return genericTrfImpl(trf, PickIsMemberOfElementIdSet(ids), atoms);
}

Err StoreyMoveHelper::genericTrfImpl(const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms) {
    return transform(leaveRiseToLevel(*getElement(), moved, trf), atoms);
}

Arr<SketchPlane*> getOwnPlanes(const Sketch& sketch) {
    const ADocument* doc = sketch.getDocument();
    Arr<SketchPlane*> planes;
    for (const ElementId id : ElemDepFunctions::getChildren(doc, sketch.getId()))
        if (auto* plane = doc->getElementAs<SketchPlane>(id); plane && plane->getSketchId_() == sketch.getId())
            planes.push_back(plane);
    return planes;
}

bool putSketchOnLevel(Sketch* sketch, const Level& level, const Trf& frame) {
    ADocument* doc = sketch->getDocument();
    for (const SketchPlane* own : getOwnPlanes(*sketch))
        if (own->getRefElemId_() == level.getId() && own->getFrame().isEqual(frame, kVecTolerance)) {
            sketch->setSketchPlaneId(own->getId());
            return true;
        }
    Owner<SketchPlane> own(new SketchPlane(doc, newOnDatumPlaneRef(&level), sketch->getId()));
    if (!own->getFrame().isEqual(frame, kVecTolerance))
        return false;
    sketch->setSketchPlaneId(doc->addElement(own.release()));
    return true;
}

// ---- Repeating it higher up -----------------------------------------------------------------------------------------

double getRise(const ADocument& doc, ElementId from, ElementId to) {
    const Level *lower = doc.getElementAs<Level>(from), *upper = doc.getElementAs<Level>(to);
    return lower && upper ? upper->getElevation() - lower->getElevation() : 0.0;
}

namespace {

// That which lies as much higher, or else the one below. -1 when there is none.
ElementId findLevelAbove(const ADocument* doc, ElementId id, double rise, bool isExact = true) {
    const auto* level = doc->getElementAs<Level>(id);
    ElementId found;
    bool isThere = false;
    if (level)
        findLevelNear(doc, level->getElevation() + rise, 0.0, 1e-6, isExact, &found, &isThere, ElementId(),
                      ElementId());
    return isThere || !isExact ? found : ElementId();
}

// Its wall goes along, and takes it up by nothing: where there is no such storey, it counts its height from another.
double raiseInWall(ADocument* doc, InsertableInst* insert, double rise) {
    const ElementId former = insert->getAssocLevelId(), level = findLevelAbove(doc, former, rise, false);
    const double left = level.isValid() && insert->setAssocLevelIdIfSupported(level) == Err_Success
                            ? rise - getRise(*doc, former, level)
                            : rise;
    return insert->move(XYZ(0.0, 0.0, left).data(), nullptr) == Err_Success ? rise : rise - left;
}

// The outline of a slab that was drawn on one level goes over to the other. False when it lies in another plane.
bool raiseSketch(ADocument* doc, const Element& element, ElementId from, ElementId to, double rise) {
    const SketchHelper* helper = element.getSketchHelper();
    Sketch* sketch = helper ? helper->getSketch() : nullptr;
    const SketchPlane* plane = sketch ? sketch->getSketchPlane() : nullptr;
    if (!plane || plane->getRefElemId_() != from)
        return false;
    return putSketchOnLevel(sketch, *doc->getElementAs<Level>(to),
                            Trf::translation({0.0, 0.0, rise}) * plane->getFrame());
}

// A beam lies where its line is, and goes up and down with the level from which it counts.
void changeReferenceLevel(const ADocument* doc, Element* beam, double rise, const LevelPartners& partners) {
    const Owner<ParameterValue> former = beam->getParameterValue(INSTANCE_REFERENCE_LEVEL_PARAM);
    const auto* level = former && former->isElementId() ? doc->getElementAs<Level>(former->asElementId()) : nullptr;
    if (!level)
        return;
    const ElementId* partner = kvo::find(partners, level->getId());
    const Level* other = partner ? doc->getElementAs<Level>(*partner)
                                 : findNearestLevel(doc, level->getElevation() + rise, ElementId(-2), ElementId());
    const ElementIdParameterValue value(other ? other->getId() : ElementId());
    if (other && other != level)
        beam->setParameterValue(INSTANCE_REFERENCE_LEVEL_PARAM, &value);
}

ElementId findPartner(const ADocument* doc, ElementId id, double rise, const LevelPartners& partners) {
    const ElementId* partner = kvo::find(partners, id);
    return partner ? *partner : findLevelAbove(doc, id, rise);
}

// A column that leans is where its line is, whatever levels it names.
bool leansBetweenLevels(Element& element) {
    const Owner<HeightHelper> heights = element.getCurveDriver() ? HeightHelper::createHelper(&element) : nullptr;
    return heights && heights->getNumLevels() == 2;
}
void nameLevelsAbove(ADocument* doc, Element* element, double rise, const LevelPartners& partners) {
    const Owner<HeightHelper> heights = HeightHelper::createHelper(element);
    for (int i = 0; i < heights->getNumLevels(); ++i)
        if (const ElementId level = findPartner(doc, heights->getLevelId(i), rise, partners); level.isValid())
            heights->setLevelId(doc, i, level);
}

// How far its levels take the element up. `partners` has the levels that twins of others have gone over to.
double changeStorey(ADocument* doc, Element* element, double rise, const LevelPartners& partners) {
    const auto findLevel = [&](ElementId id) { return findPartner(doc, id, rise, partners); };
    const Owner<HeightHelper> heights = HeightHelper::createHelper(element);
    if (!heights || heights->getNumLevels() < 2) {
        const ElementId former = element->getAssocLevelId(), level = findLevel(former);
        auto* insert = asKindOf<InsertableInst>(element);
        if (insert && former.isValid() && !level.isValid() && doc->getElementAs<VWall>(insert->getHostId2Cut()))
            return raiseInWall(doc, insert, rise);
        if (!former.isValid() && element->getCurveDriver())
            changeReferenceLevel(doc, element, rise, partners);
        if (!level.isValid() || element->setAssocLevelIdIfSupported(level) != Err_Success)
            return 0.0;
        const double up = getRise(*doc, former, level);
        // Walls and beams lie where their lines are.
        return raiseSketch(doc, *element, former, level, up) || (heights && !element->getCurveDriver()) ? up : 0.0;
    }
    // The top may reach beyond the last level.
    for (int i = 0; i < heights->getNumLevels(); ++i) {
        const ElementId former = heights->getLevelId(i), level = findLevel(former);
        const double left = rise - getRise(*doc, former, level);
        if (level.isValid())
            heights->setLevelId(doc, i, level);
        if (std::abs(left) > kVecTolerance)
            heights->changeOffset(doc, i == 0, heights->getLevelOffset(i == 0) + left);
    }
    return rise;
}

constexpr FailureDefinitionId kNoLevelThere{"B4D0A1C6-5B0E-4C37-9A53-1E7C0B8E2F41"};
const RegisterFailureDefinition kDefinition = FailureDefinition::createFailureDefinition(
    kNoLevelThere, FailureSeverity::Error, {"String_Kernova_NoLevelForWalls", 60610}, A_SOURCE, __LINE__);

}  // namespace

LevelPartners findLevelPartners(const ADocument& doc, const kvo::Map<ElementId, ElementId>& twins,
                                const kvo::Map<ElementId, const Element*>& former) {
    LevelPartners partners;
    const auto add = [&](ElementId from, ElementId to) {
        if (doc.getElementAs<Level>(from) && doc.getElementAs<Level>(to))
            partners.emplace(from, to);
    };
    for (const auto& [id, twinId] : twins) {
        Element *original = doc.getElement(id), *twin = doc.getElement(twinId);
        if (!original || !twin)
            continue;
        if (const Element* const* before = kvo::find(former, id); before && *before)
            original = const_cast<Element*>(*before);
        add(getOwnLevelId(*original), getOwnLevelId(*twin));
        const Owner<HeightHelper> from = HeightHelper::createHelper(original), to = HeightHelper::createHelper(twin);
        if (from && to && from->getNumLevels() == 2 && to->getNumLevels() == 2)
            add(from->getLevelId(1), to->getLevelId(1));
    }
    return partners;
}

Err transformToStorey(ADocument* doc, const kvo::Set<ElementId>& ids, const Trf& trf, const LevelPartners& partners,
                      double aboveLevels, const kvo::Set<ElementId>* allMoved) {
    const double rise = trf.getOrigin().z;
    const bool isUpright = vecAlmostEqual(trf.getZ(), {0.0, 0.0, 1.0});
    // By themselves elements go up by what their levels leave.
    kvo::Map<double, kvo::Set<ElementId>> ways;
    kvo::Map<ElementId, double> leaning;
    for (const ElementId id : ids) {
        Element* element = doc->getElement(id);
        const ElementId level = element ? element->getAssocLevelId() : ElementId(),
                        *partner = kvo::find(partners, level);
        const bool isElsewhere = partner && *partner != level;
        const double own = isElsewhere ? getRise(*doc, level, *partner) + aboveLevels : rise;
        if (!element || !isUpright || std::abs(own) <= kVecTolerance || ids.count(level)) {
            ways[rise].insert(id);
            continue;
        }
        if (leansBetweenLevels(*element)) {
            ways[own].insert(id);
            leaning.emplace(id, own);
            continue;
        }
        const double done = changeStorey(doc, element, own, partners);
        if (!partner && element->getAssocLevelId() == level &&
            DLLAccess_Wallix::getInstance().isBoundToLevel(element)) {
            doc->postError(Owner<FailureMessage>(new FailureMessage(kNoLevelThere)));
            return Err_Forbidden;
        }
        ways[own - done].insert(id);
    }
    for (const auto& [left, some] : ways)
        if (const Err err = transformTwins(doc, some, Trf::translation({0.0, 0.0, left - rise}) * trf, nullptr,
                                           allMoved ? allMoved : &ids))
            return err;
    for (const auto& [id, own] : leaning)
        nameLevelsAbove(doc, doc->getElement(id), own, partners);
    return Err_Success;
}
