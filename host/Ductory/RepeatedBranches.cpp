// When a branch is copied along its pipe, duct or tray, the copy is connected to that, too, if it ends there. If a row
// of branches becomes longer than its pipe, the pipe is extended.
#include "Ductory/ConnectorSteps.h"
#include "Ductory/MEPCurve.h"
#include "Ductory/MEPCurveParts.h"
#include "Ostrel/VecOps.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Transactions/CallbackBeforeNextCall.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

// The tolerance for two points to count as the same place, and the smallest offset worth moving a
// branch for.
constexpr double kReach = 0.001;

constexpr FailureDefinitionId kCopyInPlace{"3F9B61D8-A2C4-4E07-9D5B-E81C04B7F362"};
const RegisterFailureDefinition kDefinitions[] = {
    defineFailure(kCopyInPlace, FailureSeverity::Warning, {"Failure_BranchInPlace", 60759}),
    defineFailure(kCopyBeyondEnd, FailureSeverity::Warning, {"Failure_BranchBeyondEnd"})};

// Looks up the connector anew from its id, ignoring the type stored in the id. Null if the element
// is gone or has no connectors, so callers must test the result.
Connector* findConnector(const ADocument* doc, const ConnectorId& id) {
    Element* element = const_cast<Element*>(doc->getElement(id.m_elementId));
    ConnectorManager* manager = element ? element->getConnectorManagerForWrite() : nullptr;
    return manager ? manager->getConnectorFromConnectorId({id.m_elementId, id.m_index, ConnectorType::MaskAll})
                   : nullptr;
}

// Both conditions are needed: past an end, the point may still be within reach of the pipe but no
// longer lies on it.
bool passesThrough(const MEPCurve& pipe, const XYZ& point) {
    bool isBeyond = false;
    return vecDist(pipe.getNearestPoint(point, &isBeyond), point) <= kReach && !isBeyond;
}

// The first pipe of the run that fits. There may be fittings and accessories between them.
template <class Fits>
MEPCurve* findPiece(MEPCurve* first, Fits fits) {
    // A breadth-first search. The list grows during the loop, so it is read by index; iterators
    // would become invalid.
    ADocument* doc = first->getDocument();
    kvo::Set<ElementId> known{first->getId()};
    std::vector<Element*> run{first};
    for (size_t i = 0; i < run.size(); ++i) {
        // Tested when the element's turn comes, so the piece with the fewest connections between
        // it and the first one wins.
        if (auto* pipe = asKindOf<MEPCurve>(run[i]); pipe && fits(pipe))
            return pipe;
        for (const ElementId id : run[i]->getConnectorManager()->getConnectedObjects(ConnectorType::MaskPhysical)) {
            Element* next = doc->getElement(id);
            const auto* pipe = asKindOf<MEPCurve>(next);
            // The insertion comes first, so an element is judged once and loops in the network
            // end. Pipes in another direction are left out, which keeps the search from turning
            // into side branches.
            if (known.insert(id).second &&
                (pipe ? vecsAreParallel(pipe->getDirection(), first->getDirection()) != 0 : !isFreestanding(*next)))
                run.push_back(next);
        }
    }
    return nullptr;
}

MEPCurve* findPieceAt(MEPCurve* first, const XYZ& point) {
    return findPiece(first, [&](const MEPCurve* pipe) { return passesThrough(*pipe, point); });
}

// The shortest way from the point to the infinite axis of the run, so the point may lie beyond its
// ends. For a run along X through the origin and the end (5, 3, 0), the way (-5, -3, 0) loses its
// part along X and (0, -3, 0) remains.
XYZ getWayToCenterLine(const MEPCurve& run, const XYZ& end) {
    const XYZ way = run.getEnd(0) - end;
    return way - vecDot(way, run.getDirection()) * run.getDirection();
}

// At a tee or elbow, the branch ends before the centre line of the run.
double getGap(const MEPCurve& run, const XYZ& end) { return vecLength(getWayToCenterLine(run, end)); }

// A branch is lengthened, or moved sideways as a whole.
void bring(Connector* copy, const XYZ& way, const XYZ& facing) {
    // Anything but a pipe, duct or tray has no length to adjust and is moved by the full way.
    auto* branch = asKindOf<MEPCurve>(copy->ownerPtr());
    if (!branch) {
        copy->ownerPtr()->move(way.data(), nullptr);
        return;
    }
    XYZ ends[] = {branch->getEnd(0), branch->getEnd(1)};
    // The connector index is used as the number of the end, so it must be 0 or 1.
    const int end = copy->connectorId().m_index;
    ends[end] = ends[end] + way;
    // The far end follows only the part of the way across the facing direction, so the branch
    // keeps its direction. With facing (0, 0, 1) and the way (2, 0, 3), the near end moves by all
    // of it, the far end by (2, 0, 0), and the branch becomes 3 longer.
    ends[1 - end] = ends[1 - end] + way - vecDot(way, facing) * facing;
    branch->takeEnds(ends[0], ends[1]);
}

// Connects one connector of a copy to the run of its original, after the command that made the
// copy. It keeps ids instead of pointers, as elements may be changed or deleted until then.
class ConnectCopy : public CallbackBeforeNextCall {
public:
    ConnectCopy(const Connector& original, const ConnectorId& copy, ElementId pipe)
        : m_original(original.connectorId()), m_copy(copy), m_pipeId(pipe) {
        // Remembered now so that a later shift of the original can be measured when the callback
        // runs.
        original.getOrigin(&m_from);
    }
    Err operator()(ADocument* doc) const override {
        Connector *copy = findConnector(doc, m_copy), *original = findConnector(doc, m_original);
        auto* pipe = doc->getElementAs<MEPCurve>(m_pipeId);
        Trf place, former;
        // A copy that was deleted or connected in the meantime needs nothing more, so this counts
        // as success.
        if (!copy || !pipe || copy->getCoordinateSystem(&place) ||
            copy->ownerPtr()->getConnectorManager()->isOccupied(copy->connectorId(), ConnectorType::MaskPhysical))
            return Err_Success;
        // This also fills the former position, which the steps below use whenever the original
        // still exists.
        const bool isInPlace = original && !original->getCoordinateSystem(&former) &&
                               vecAlmostEqual(former.getOrigin(), place.getOrigin(), kReach);
        // A copy on top of its original would claim the same spot on the pipe, so it only gets a
        // warning.
        if (isInPlace && elemsCoexist(copy->ownerPtr(), original->ownerPtr())) {
            doc->postFailure(Owner<FailureMessage>(new FailureMessage(kCopyInPlace, {m_copy.m_elementId})));
            return Err_Success;
        }
        const double gap = original ? getGap(*pipe, former.getOrigin()) : 0.0;
        // The copy has to bridge the same gap as its original. If the original ends 0.2 before the
        // centre line at its tee, the copy is to reach 0.2 further in the direction it faces.
        XYZ way = (gap > kReach ? gap : 0.0) * place.getZ();
        MEPCurve* piece = isInPlace ? nullptr : findPieceAt(pipe, place.getOrigin() + way);
        if (!piece && original && !isInPlace) {  // the pipe may have moved since, together with the original
            const XYZ moved = former.getOrigin() - m_from, direction = pipe->getDirection();
            // Only the shift across the pipe counts. If the pipe runs along X and the original
            // moved by (4, 1, 0), the copy follows by (0, 1, 0) and keeps its place along the
            // pipe.
            way = way + moved - vecDot(moved, direction) * direction;
            piece = findPieceAt(pipe, place.getOrigin() + way);
        }
        // Only copies in an array may extend a pipe; others stay unconnected if no piece passes
        // through their end.
        const bool isBeyond = !piece && DLLAccess_Replico::getInstance().isCopyInArray(copy->ownerPtr());
        if (isBeyond)
            piece = findPiece(pipe, [&](const MEPCurve* each) { return each->canExtendTo(place.getOrigin() + way); });
        // The warning is limited to ends on the axis of the pipe. A copy beside it was not meant
        // to be connected.
        if (isBeyond && !piece && getGap(*pipe, place.getOrigin() + way) <= kReach)
            doc->postFailure(Owner<FailureMessage>(new FailureMessage(kCopyBeyondEnd, {m_copy.m_elementId})));
        // A branch parallel to the pipe can't end on its side, and only a pipe, duct or tray can
        // be lengthened to bridge a gap.
        if (!piece || vecsAreParallel(place.getZ(), piece->getDirection()) || !elemsCoexist(copy->ownerPtr(), piece) ||
            (gap > kReach && !asKindOf<MEPCurve>(copy->ownerPtr())))
            return Err_Success;
        // The pipe and then the branch get their final positions before they are connected, so
        // that the connection joins points that already meet.
        if (isBeyond)
            piece->extendTo(place.getOrigin() + way);
        if (vecLength(way) > kReach)
            bring(copy, way, place.getZ());
        copy->addRef(piece->getFreeSeat());
        return Err_Success;
    }
    // Each copied connector needs its own callback, so none may take the place of another.
    bool replaces(const AfterExecutionCallback&) const override { return false; }

private:
    ConnectorId m_original, m_copy;
    XYZ m_from;  // the position of the original
    ElementId m_pipeId;
};

// Connectors are matched by index alone. False if there is no former element or it has no such
// connector.
bool wasConnectedTo(const Element* before, const ConnectorId& own, const ConnectorId& ref) {
    const ConnectorManager* manager = before ? before->getConnectorManager() : nullptr;
    for (int i = 0; manager && i < manager->numConnectors(); ++i)
        if (const Connector* connector = manager->getAt(i); connector->connectorId().m_index == own.m_index)
            return std::ranges::any_of(connector->getAllRefs(),
                                       [&](const ConnectorId& each) { return each.names(ref); });
    return false;
}

// The pipe on which the branch ends, or a pipe of the run that contains its tee or elbow. A fitting at the end of a
// pipe is not a branch, even if it was rotated.
const MEPCurve* findRun(const ADocument& doc, ElementId branch, const ConnectorId& joined) {
    const Element* element = doc.getElement(joined.m_elementId);
    // A fitting counts as a branch only if it sits on the side of the pipe, but a pipe, duct or
    // tray also if it is joined to an end.
    if (const auto* pipe = asKindOf<MEPCurve>(element))
        return joined.m_type == ConnectorType::Curve || doc.getElementAs<MEPCurve>(branch) ? pipe : nullptr;
    // The branch is joined to a fitting, so the run is sought among the other pipes of that
    // fitting.
    std::vector<const MEPCurve*> pipes;
    if (element && element->getConnectorManager() && !isFreestanding(*element))
        for (const ElementId id : element->getConnectorManager()->getConnectedObjects(ConnectorType::MaskPhysical))
            if (const auto* pipe = doc.getElementAs<MEPCurve>(id); pipe && id != branch)
                pipes.push_back(pipe);
    const auto* ending = doc.getElementAs<MEPCurve>(branch);
    // Two parallel pipes besides the branch make a tee, and one at an angle to it makes an elbow.
    // A straight coupling or a cross with three other pipes gives no run.
    const bool isTee = pipes.size() == 2 && vecsAreParallel(pipes[0]->getDirection(), pipes[1]->getDirection());
    const bool isElbow =
        pipes.size() == 1 && ending && !vecsAreParallel(pipes[0]->getDirection(), ending->getDirection());
    // Either pipe of a tee will do, as the search for a piece follows the run in both directions.
    return isTee || isElbow ? pipes[0] : nullptr;
}

// The original ends at its elbow or tee, but a copy that is connected to the run ends at its centre line.
void bringToCenterLine(const Connector& original, const MEPCurve& run, const ConnectorId& copyId) {
    Connector* copy = findConnector(run.getDocument(), copyId);
    const Connector* seat = copy ? getJoined(copy) : nullptr;
    Trf place;
    // Only a branch that now sits on the side of a pipe is adjusted; one still joined to a fitting
    // has to keep its length.
    if (!seat || seat->connectorType() != ConnectorType::Curve || !asKindOf<MEPCurve>(copy->ownerPtr()) ||
        original.getCoordinateSystem(&place))
        return;
    // Measured along the facing direction and with its sign: 0.2 lengthens the branch by 0.2, and
    // -0.2 shortens it.
    const double gap = vecDot(getWayToCenterLine(run, place.getOrigin()), place.getZ());
    if (std::abs(gap) > kReach)  // negative if the branch was mirrored without its fitting
        bring(copy, gap * place.getZ(), place.getZ());
}

// A copied branch is connected to the pipe it ends at; a copied tee isn't.
void connectLikeOriginal(const Element* before, const Element& original, Element* copy) {
    ADocument* doc = copy->getDocument();
    // The references name elements of the original's document and mean nothing in another one.
    if (original.getDocument() != doc || !original.getConnectorManager() || !copy->getConnectorManager())
        return;
    for (const Connector* connector : original.getConnectorManager()->getConnectors(ConnectorType::End))
        for (const ConnectorId& ref : connector->getAllRefs()) {
            // The copy's connector is addressed by the index and type of the original's.
            const ConnectorId own = connector->connectorId(), copied{copy->getId(), own.m_index, own.m_type};
            const MEPCurve* run =
                ref.m_type & ConnectorType::MaskPhysical ? findRun(*doc, original.getId(), ref) : nullptr;
            // If this connection already existed, only the length is corrected. Otherwise,
            // connecting waits for the callback, which finds the pipe and the copy in their final
            // places.
            if (run && wasConnectedTo(before, own, ref))
                bringToCenterLine(*connector, *run, copied);
            else if (run)
                doc->postAfterExecutionCallback(new ConnectCopy(*connector, copied, run->getId()), nullptr);
        }
}

const RegisterCopyRepair kConnectLikeOriginal(nullptr, nullptr, nullptr, nullptr, connectLikeOriginal);

// A copy stays in its row when the end of its pipe is moved past it.
void disconnectPassedCopies(ADocument* doc) {
    // Elements without a former state are new, so no end of theirs can have been moved past a
    // copy.
    for (const auto& [id, before] : CommitRounds::getFormerElements(*doc)) {
        const auto* pipe = before ? doc->getElementAs<MEPCurve>(id) : nullptr;
        for (const Connector* seat :
             pipe ? pipe->getConnectorManager()->getConnectors(ConnectorType::Curve) : Arr<Connector*>()) {
            const Connector* joined = getJoined(seat);
            XYZ place;
            // Only array copies are let go. If a pipe from 0 to 10 is shortened to 6, the copy at
            // 8 is disconnected with a warning and the one at 4 stays.
            if (!joined || joined->getOrigin(&place) || passesThrough(*pipe, place) ||
                !DLLAccess_Replico::getInstance().isCopyInArray(joined->ownerPtr()))
                continue;
            doc->postFailure(Owner<FailureMessage>(new FailureMessage(kCopyBeyondEnd, {joined->ownerId()})));
            // The joined connector is read-only here, so a writable one is looked up by its id.
            findConnector(doc, joined->connectorId())->removeRef(seat->connectorId());
        }
    }
}
const RegisterSettledCheck kDisconnect(disconnectPassedCopies, RegisterSettledCheck::Changes::AlsoMembers);

}  // namespace
