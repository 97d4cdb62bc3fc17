// Keeps the hosts that an instance cuts besides its main one in step with the model.
// adjustExtraHosts runs a HostSearch, which goes through the hosts known so far, collects walls,
// floors and infills that continue next to them, and notes which known ones are out of reach. The
// search leaves the instance's list of extra hosts alone: it posts an AdjustExtraHostsCB, which
// changes the list after execution. Newly found hosts aren't searched in the same run, so the
// search goes one step outwards at a time.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstRegenHelper"
#include "Hosting/ExtraHosts.h"

#include "Family/Family.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Hosting/HostAmongWalls.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Outline.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Wallix/CleanPairGStep.h"
#include "Wallix/HostInfill.h"
#include "Wallix/InsertCutters.h"
#include "Wallix/InsertHosts.h"
#include "Wallix/VWall.h"
#include "Wallix/WallCutoutGStep.h"
#include "Wallix/WallEmbedWallGStep.h"
#include "Wallix/WallNeighbors.h"

#include <algorithm>

namespace {

const RegisterFailureDefinition kMayCutOthers =
    defineFailure(FamilyFailures::InstMayCutMoreOrFewerHosts, FailureSeverity::Warning,
                  {"String_Family_InstMayCutMoreOrFewerHosts", 6185});

// Holds ids rather than pointers, because elements can be deleted between the search and the call.
class AdjustExtraHostsCB : public AfterExecutionCallback {
public:
    AdjustExtraHostsCB(ElementId instance, const kvo::Set<ElementId>& added, const kvo::Set<ElementId>& dropped,
                       bool cutsHost)
        : m_instance(instance), m_added(added), m_dropped(dropped), m_cutsHost(cutsHost) {}

    Err operator()(ADocument* doc) const override {
        auto* instance = doc->getElementAs<FamilyInstance>(m_instance);
        if (!instance)
            return A_WARNED(Err_Success, "FamInst is gone");
        for (ElementId id : m_dropped)
            instance->removeExtraHostId(id);
        // The search already tested this, but a host may have been deleted or changed its phases
        // since then.
        for (ElementId id : m_added)
            if (const Element* host = doc->getElement(id); host && elemsCoexist(instance, host))
                instance->addExtraHostId(id);
        // Comes last, so that it sees the final list of hosts. The main host is passed only if the
        // opening really cuts it.
        updateMultiHostData(doc, instance, m_cutsHost ? instance->getHostId() : ElementId());
        return Err_Success;
    }
    // A later search compares with the list stored in the instance, which a waiting callback
    // hasn't changed yet. Its result is therefore complete and can take the place of the earlier
    // one. The cast requires that `earlier` is of this class.
    bool replaces(const AfterExecutionCallback& earlier) const override {
        return static_cast<const AdjustExtraHostsCB&>(earlier).m_instance == m_instance;
    }
    ElementId getSubject() const override { return m_instance; }

private:
    ElementId m_instance;
    kvo::Set<ElementId> m_added;
    kvo::Set<ElementId> m_dropped;
    bool m_cutsHost;
};

class HostSearch {
public:
    // `box` is kept by reference and must outlive the search.
    HostSearch(ADocument* doc, FamilyInstance& instance, const Outline& box)
        : m_doc(doc), m_instance(instance), m_box(box), m_known{instance.getHostId()} {
        for (ElementId id : instance.getExtraHostIds())
            m_known.insert(id);
    }

    void execute() {
        const ElementId hostId = m_instance.getHostId();
        // What is found goes into `m_added`, not into `m_known`, so the set doesn't change during
        // the loop.
        for (ElementId id : m_known) {
            const Element* host = m_doc->getElement(id);
            const auto* cutout =
                host ? WallCutoutGStepBase::findWallCutoutGStepBase(host, m_instance.getId(), nullptr, true) : nullptr;
            // The order matters: collectBeside also gathers neighbours, and it must not do so for
            // a curtain wall or for a host without a cutout step.
            const bool isCut = cutout && !isGlassFront(*host) && collectBeside(*host, *cutout);
            // The main host is never dropped here, even if it is out of reach. `m_hasCut` says
            // that it has a cutout step, `m_cutsHost` that this step removes something.
            if (id == hostId) {
                m_cutsHost = isCut;
                m_hasCut = cutout;
            } else if (!host || (!isInReach(*host) && !isEliminatedInfill(host))) {
                // An opening goes through everything, so a wall that was moved away would keep its hole.
                m_dropped.insert(id);
            }
        }
        decide();
    }

private:
    bool isInReach(const Element& host) const {
        return !isGlassFront(host) && elemsCoexist(&m_instance, &host) && getBoxOf(host).intersects(m_box);
    }
    // A curtain wall consists of panels, so nothing can be cut out of it.
    static bool isGlassFront(const Element& host) {
        const auto* wall = asKindOf<const VWall>(&host);
        return wall && wall->hasCurtainWallType_();
    }
    // The bounding box of a host. For an infill, use its uncut solids, because inserts from other phases may have
    // removed everything.
    static Outline getBoxOf(const Element& host) {
        Outline box;
        if (!asKindOf<const HostInfill>(&host))
            host.getBBox(&box);
        else
            for (const Geometry* solid : findUncutSolids(host))
                solid->addToBBox(&box);
        return box;
    }
    // Keeps an infill in the list although it is out of reach, if this instance's opening is what
    // eliminates it.
    bool isEliminatedInfill(const Element* host) const {
        const auto* infill = asKindOf<const HostInfill>(host);
        return infill && cutoutEliminatesInfill(infill, m_instance.getId());
    }
    // The same element may be offered several times, for instance as a neighbour and at a corner;
    // the set keeps it once.
    void offer(const Element* candidate) {
        if (candidate && !m_known.contains(candidate->getId()) && isInReach(*candidate))
            m_added.insert(candidate->getId());
    }
    void offer(ElementId id) { offer(m_doc->getElement(id)); }

    // Collects elements that continue next to a host. Returns whether the host is cut at all.
    bool collectBeside(const Element& element, const WallCutoutGStepBase& cutout) {
        const auto* host = asKindOf<const HostObj>(&element);
        const auto* solid = element.getGeometry();
        // Having a cutout step isn't enough, as it may miss the solid. Neighbours are collected
        // even then, since the opening may reach one of them instead.
        const bool isCut = solid && cutout.didCutSomethingExt(&element, solid);
        if (!host || isThinCeiling(host))
            return isCut;
        kvo::Set<ElementId> infills;
        addInfillToInsertHostsIfNeeded(host, &m_instance, &infills);
        for (ElementId id : infills)
            offer(id);
        const auto* wall = asKindOf<const VWall>(host);
        // Floors and the like continue in elements joined to them, whereas walls continue in
        // neighbours, in walls around them and at corners.
        if (!wall) {
            collectJoined(*host, cutout);
            return isCut;
        }
        if (!familyLoadedBefore1053(&m_instance)) {
            Arr<ElementId> around;
            wall->getEmbeddedTo_(&around);
            for (ElementId id : around)
                offer(id);
        }
        for (const VWall* neighbor : findNeighborWalls(m_doc, wall))
            offer(neighbor);
        collectAtCorners(*wall, cutout);
        return isCut;
    }

    // Collects walls that meet this one at an end that the opening reaches.
    void collectAtCorners(const VWall& wall, const WallCutoutGStepBase& cutout) {
        Arr<int> ends;
        wall.getCurveDriver()->getControlJoinIds(&ends);
        for (int i = 0; i < ends.size(); ++i) {
            Arr<const Face*> faces;
            wall.getJoinedEndFaces_(ends[i], &faces);
            Arr<VWall*> others;
            // Without this test, an opening in the middle of a long wall would offer the walls at
            // both of its ends.
            if (bordersHole(wall, faces, cutout))
                wall.getWallsAtControlJoin_(i, &others);
            for (const VWall* other : others)
                offer(other);
        }
    }
    static bool bordersHole(const VWall& wall, const Arr<const Face*>& faces, const WallCutoutGStepBase& cutout) {
        const Geometry* solid = wall.getGeometry();
        FaceHist ofHole;
        // An edge lies between two faces. If one is an end face of the wall and the other was made
        // by the cutout, the opening reaches that end. Both ways round are tried, as either side
        // can be the end face.
        for (int i = 0; solid && i < solid->getNumEdges(); ++i)
            for (const int side : {0, 1})
                if (const Edge& edge = *solid->getEdge(i);
                    faces.contains(edge.getFace(side)) &&
                    cutout.getFaceHistForId(edge.getFace(1 - side)->getTag(), &ofHole))
                    return true;
        return false;
    }

    // Collects floors that are joined to the host and reached by the opening.
    void collectJoined(const HostObj& host, const WallCutoutGStepBase& cutout) {
        kvo::Set<ElementId> joined;
        CleanPairGStep::getAllCleaningWithIds(&host, &joined);
        // Checked before the cutters are built, which is needed only if there is something to test
        // them against.
        if (joined.empty() || !cutout.hasTrueBoolean())
            return;
        OwnerArr<Geometry> cutters;
        cutout.makeCutters(&cutters);
        for (ElementId id : joined) {
            const auto* other = m_doc->getElementAs<HostObj>(id);
            // Only elements of the host's own category continue it, so a floor doesn't pass the
            // opening on to a wall joined to it. The uncut solids are tested, because a hole that
            // is already there would leave nothing to hit.
            if (other && other->getCategoryId() == host.getCategoryId() &&
                std::ranges::any_of(
                    cutters, [&](const Geometry* cutter) { return cutsAnyOf(*cutter, findUncutSolids(*other)); }))
                offer(other);
        }
    }

    // There is no warning when an opening is closed because a wall was removed, or when an insert is in a closed
    // opening of an earlier one. Copies are placed in their host before they cut it.
    void decide() {
        bool wouldChange = false;
        // Asks whether the update would change anything. The empty id is also what the callback
        // passes as long as `m_cutsHost` is false, so both look at the same case.
        if (m_added.empty() && !m_cutsHost)
            updateMultiHostData(m_doc, &m_instance, ElementId(), &wouldChange);
        // Infills alone are no reason for a warning, though they are still added through the
        // callback below.
        const auto isOtherHost = [this](ElementId id) { return !m_doc->getElementAs<HostInfill>(id); };
        if (std::ranges::any_of(m_added, isOtherHost) || wouldChange) {
            Owner<FailureMessage> message(new FailureMessage(FamilyFailures::InstMayCutMoreOrFewerHosts));
            message->setRefsToShow(m_instance.getId());
            m_doc->postFailure(std::move(message));
        } else if (const HostObj* host = m_added.empty() ? m_instance.getHost() : nullptr;
                   host && !asKindOf<const VWall>(host) && !isThinCeiling(host)) {
            // Turned on when the main host has a cutout step that removes nothing. In other cases
            // false is passed.
            updateInsertHostWarning(m_doc, host->getId(), m_instance.getId(), m_hasCut && !m_cutsHost);
        }
        // Wider than the condition for the warning: dropping a host or adding one infill changes
        // the list silently.
        if (!m_added.empty() || !m_dropped.empty() || wouldChange)
            m_doc->postAfterExecutionCallback(
                new AdjustExtraHostsCB(m_instance.getId(), m_added, m_dropped, m_cutsHost), nullptr);
    }

    ADocument* m_doc;
    FamilyInstance& m_instance;
    const Outline& m_box;
    // `m_known` is fixed after the constructor. `m_added` never overlaps it, and `m_dropped` is
    // always a part of it without the main host.
    kvo::Set<ElementId> m_known, m_added, m_dropped;
    bool m_cutsHost = false, m_hasCut = false;
};

}  // namespace

void adjustExtraHosts(ADocument* doc, FamilyInstance* instance) {
    const Family* family = instance->getFamInstFamily();
    Outline box;
    // Without a main host there is nowhere to start from, and an empty box would reach no other
    // host. `box` lives until execute has returned, as HostSearch needs.
    if (family && !family->isInPlace() && instance->getHost() && instance->getBBox(&box) && !box.isEmpty())
        HostSearch(doc, *instance, box).execute();
}
