// Answers questions about how instances relate to hosts and levels, and updates the main host of
// inserts in several walls. Column ends are computed as level elevation plus offset; one check
// uses them to refuse an offset, another to warn about crossed ends. The host search follows the
// direct host first and then surfaces, faces and planes. The update works on the stored host,
// extra hosts and host parameter together, and finishes by making the insert consistent.
#define A_SOURCE "Elem\\FamilyUtil"
#include "Hosting/HostQueries.h"

#include "Adaptive/TilePatternTileFamRef.h"
#include "Family/Family.h"
#include "Family/FamilyVersionKey.h"
#include "Hosting/CarryingFaces.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"
#include "Volumo/DividedSurface.h"
#include "Wallix/HostInfill.h"
#include "Wallix/InsertHosts.h"
#include "Wallix/VWall.h"
#include "Wallix/WallCutoutGStep.h"

#include <cmath>

namespace {

constexpr FailureDefinitionId kInvalidColumnOffsets{"B8DE8B68-C6E4-4F16-8F1C-48F1463B65D6"};
// Both definitions show the same text but differ in severity: a refused offset is an error, while
// ends found crossed later only give a warning.
const RegisterFailureDefinition kInvalidColumnOffsetsRegistered =
    defineFailure(kInvalidColumnOffsets, FailureSeverity::Error, {"String_Family_InvalidColumnOffsets"});
constexpr FailureDefinitionId kCrossedColumnLevels{"464F9CA5-CB55-41D0-BB6F-37643BA8B875"};
const RegisterFailureDefinition kCrossedColumnLevelsRegistered =
    defineFailure(kCrossedColumnLevels, FailureSeverity::Warning, {"String_Family_InvalidColumnOffsets"});

const Family* getFamilyOfComputedType(const FamilyInstance* instance) {
    // Null at any stage, be it instance, type or family, comes out as null, so callers test just
    // once.
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    return type ? type->getSymbolFamily() : nullptr;
}

}  // namespace

FamHost::FamilyHosts getHostTypeForFamilyInstance(const Element* host) {
    // The first matching kind wins. An element that is none of these in-place hosts gives None.
    return isWallFamilyInstance(host)      ? FamHost::Wall
           : isRoofFamilyInstance(host)    ? FamHost::Roof
           : isCeilingFamilyInstance(host) ? FamHost::Ceiling
           : isFloorFamilyInstance(host)   ? FamHost::Floor
                                           : FamHost::None;
}

bool insertInInplaceHostUsesAssocLevel(FamHost::FamilyHosts hostType, const FamilyInstance* instance) {
    const Family* family = getFamilyOfComputedType(instance);
    // Applies to in-place walls only, and only if the instance's family keeps its elevation fixed.
    // Without a family the answer is false.
    return hostType == FamHost::Wall && family && family->isElevationFixed();
}

namespace {

// The heights of base and top, optionally with a different offset at one end. False if the instance isn't between
// levels.
bool findHeights(const FamilyInstance& instance, double (&heights)[2], int end = -1, double offset = 0.0) {
    for (int i = 0; i < 2; ++i) {
        const auto* level = instance.getDocument()->getElementAs<Level>(instance.getRefId(i));
        if (!level)
            return false;
        // The default end of -1 matches neither index, so both stored offsets are used. With
        // levels at 0 and 10 and offsets 1 and -2 the heights are 1 and 8; passing end 1 and
        // offset 3 makes them 1 and 13.
        heights[i] = level->getElevation() + (i == end ? offset : instance.getRefLevelOffset(i));
    }
    return true;
}
// Ends at equal height, within the tolerance, don't count as upside down.
bool isUpsideDown(const double (&heights)[2]) { return heights[0] > heights[1] + kVecTolerance; }

Owner<FailureMessage> makeMessage(const FailureDefinitionId& id, const FamilyInstance& instance) {
    Owner<FailureMessage> message(new FailureMessage(id));
    message->setRefsToShow(instance.getId());
    return message;
}

}  // namespace

// Columns in older projects may be upside down, and are left alone. If both ends are attached, they are updated one
// after the other, so the height in between doesn't count; the attachments have checked it already.
bool levelOffsetChangeIsValid(const FamilyInstance* instance, int end, double offset) {
    double before[2], heights[2];
    // The conditions are ordered so that heights are computed only for columns they matter to. An
    // instance that isn't between two levels has nothing to compare and is accepted.
    if ((instance->getDocument()->getRegenStepRepository()->isRegenerating() &&
         instance->topIsAttachedAndActive(false) && instance->bottomIsAttachedAndActive(false)) ||
        instance->isCurveDrivenColumn() || !findHeights(*instance, before) ||
        !findHeights(*instance, heights, end, offset) || heights[1] > heights[0] + kVecTolerance ||
        (isUpsideDown(heights) && isUpsideDown(before)))
        return true;
    instance->getDocument()->postError(makeMessage(kInvalidColumnOffsets, *instance));
    return false;
}

void warnIfUpsideDown(const FamilyInstance* instance) {
    double heights[2];
    // Zero height passes here, unlike in the offset check, because only crossed ends are reported.
    if (!instance->isCurveDrivenColumn() && hasLevelRefs(instance, true) && findHeights(*instance, heights) &&
        isUpsideDown(heights))
        instance->getDocument()->postFailure(makeMessage(kCrossedColumnLevels, *instance));
}

bool familyLoadedBefore1053(const FamilyInstance* instance) {
    const Family* family = getFamilyOfComputedType(instance);
    if (!family)
        A_WARN("No family for the instance");
    // An instance whose family can't be found is treated like one with an older family.
    return !family || !family->hasBeenLoadedAfter(FamilyVersionKey::OrderHostCuts);
}

ElementId findPhasedHostId(const FamilyInstance& instance) {
    // Railing supports are answered by their owner, before any host of their own is looked at.
    if (FamilyUtil::isRailingSupport(&instance))
        return instance.getOwnerElemId();
    const ElementId hostId = instance.getHostId();
    const ADocument* doc = instance.getDocument();
    // A direct host settles the question. Without a document the same line returns the invalid id,
    // as nothing further can be looked up.
    if (hostId.isValid() || !doc)
        return hostId;
    if (ElementId surfaceId; isTilePatternFamRef(instance.getFamilyRef(0), &surfaceId)) {
        const auto* surface = doc->getElementAs<DividedSurface>(surfaceId);
        // A tile takes the host of the divided surface it belongs to. It never goes on to the
        // plane search, even if the surface is gone.
        return surface ? surface->getHostId() : ElementId();
    }
    const auto* plane = doc->getElementAs<SketchPlane>(instance.getSketchPlaneIdAny());
    // A work plane based instance needs a driver or an existing plane to count as being on a face.
    // Otherwise its plane is used only if it lies along a line.
    const bool isOnFace = instance.isWorkPlaneBasedInst() && (instance.getPointOnFaceDriver() || plane);
    const Element* carrier = isOnFace                           ? doc->getElement(instance.getWorkPlaneRefId())
                             : plane && liesAlongLine(instance) ? plane->getRefElem_()
                                                                : nullptr;
    // A plane can also belong to something that hosts nothing, such as a level, and then the
    // result is an invalid id.
    return asKindOf<HostObj>(carrier) || asKindOf<FamilyInstance>(carrier) ? carrier->getId() : ElementId();
}

// ---- Inserts in several walls -----------------------------------------------------------------------------------

namespace {

// Whether the wall has material at the insert that the insert doesn't remove completely.
bool holdsInsert(const VWall* wall, const FamilyInstance* insert) {
    const Geometry* solid = instanceWithinWall(insert, wall) ? wall->getGeometry() : nullptr;
    if (!solid)
        return false;
    const WallCutoutGStepBase* cut = WallCutoutGStepBase::find(wall, insert->getId());
    // The solid may still contain faces made by the cut. If none of them is active, the insert has
    // swallowed the wall there and the wall can't hold it.
    return !cut || anyFacesActiveFromGStep(solid, cut);
}

// The wall that should be the host. Also removes extra hosts that are neither walls nor infills.
Err findBestHost(const ADocument* doc, FamilyInstance* insert, const VWall* host, const VWall** best) {
    const VWall* overlapped = nullptr;
    const VWall* holding = nullptr;
    auto consider = [&](const VWall* wall) {
        // The current host is exempt from the similarity test, as it would only be compared with
        // itself. Curtain walls and infills are never chosen, even if they are the host.
        if (wall->hasCurtainWallType_() || (wall != host && !hostsAreSimilar(wall, host, false)) || wall->isInfill_() ||
            !instanceOverlapsWall(insert, wall))
            return;
        if (!overlapped)
            overlapped = wall;
        if (!holding && holdsInsert(wall, insert))
            holding = wall;
    };
    consider(host);
    for (int i = 0; i < insert->getNumExtraHosts();) {
        const ElementId id = insert->getExtraHostIds()[i];
        if (const auto* wall = doc->getElementAs<VWall>(id)) {
            consider(wall);
            ++i;
        } else if (doc->getElementAs<HostInfill>(id)) {
            ++i;  // the infill of an insert that no longer exists
        } else if (insert->removeExtraHostId(id)) {
            A_WARN("Extra host not found");
            return Err_Failure;
        }
    }
    *best = holding ? holding : overlapped;
    return Err_Success;
}

void changeHost(FamilyInstance* insert, const VWall* oldHost, const VWall* newHost) {
    const EarlierCalls::Whole call;
    // The new host leaves the extra hosts first, so that it isn't listed in both roles. If that
    // fails, nothing else has been changed yet.
    if (insert->removeExtraHostId(newHost->getId())) {
        A_WARN("Extra host not found");
        return;
    }
    bool reversed = false;
    const double param = findEquivInsertParam(oldHost, insert->getHostParam(), newHost, &reversed);
    insert->setHostId(newHost->getId());
    insert->addExtraHostId(oldHost->getId());
    insert->setHostParam(param);
    if (reversed) {  // keep the door opening into the same room; flipHost would swap the rooms
        insert->flipX();
        insert->flipY();
    }
}

// Members of groups may be touched from outside the group here, because their position doesn't change.
void refresh(ADocument* doc, FamilyInstance* insert) {
    // For an insert outside groups the pointer stays null, and the steps below run without
    // collecting.
    RegenStepRepository* steps = insert->isElementGroupMember(true) ? doc->getRegenStepRepository() : nullptr;
    if (steps)
        steps->startCollectingTouchedAtoms();
    insert->makeConsistent(doc);
    insert->markAtomTouched(AtomType::TypeInUse);
    if (steps)
        if (const Owner<CollectedAtoms> atoms = steps->stopCollectingTouchedAtoms())
            SuspendAtomVerification::untilNextRegeneration(doc, atoms->markedAtoms());
}

}  // namespace

double getHeightInModel(const FamilyInstance& instance) {
    const Level* level = instance.getAssocLevel();
    // The elevation is relative to the level: 2.5 above a level at 3 gives 5.5. Without a level it
    // is used as it is.
    return instance.getElevation() + (level ? level->getElevation() : 0.0);
}

void updateMultiHostData(ADocument* doc, FamilyInstance* insert, ElementId preferredId, bool* wouldChange) {
    if (wouldChange)
        *wouldChange = false;
    if (insert->getNumExtraHosts() == 0)
        return;
    const auto* host = doc->getElementAs<VWall>(insert->getHostId());
    if (!host) {
        refresh(doc, insert);
        return;
    }
    const auto* best = doc->getElementAs<VWall>(preferredId);
    // A valid preferred wall skips the search and its tests entirely, so the caller answers for
    // its suitability.
    if (!best && findBestHost(doc, insert, host, &best))
        return;
    const bool changes = best && best != host;
    if (wouldChange) {
        *wouldChange = changes;
        return;
    }
    if (changes)
        changeHost(insert, host, best);
    // Runs even if the host stays the same, since the list of extra hosts may have changed.
    refresh(doc, insert);
}
