// Replaces fittings by others. Each candidate is tried in place: the axes of its connectors must meet at the same point
// as before, and shapes and sizes must match. If its arms have a different length, the pipes are lengthened or
// shortened.
#include "Ductory/ConnectorDataCell.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Ductory/MEPConnectorDataModifier.h"
#include "Ductory/MEPCurve.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/DocTransactions.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>
#include <vector>

namespace {

constexpr double kTolerance = 1e-6;

// The requirements for one connector of the new fitting.
struct Opening {
    Trf frame;
    ConnectorProfileType::Enum profile = ConnectorProfileType::Unknown;
    double size[2] = {0.0, 0.0};
    Arr<ConnectorId> joined;  // empty for a new branch, for which only the direction matters

    // A connector without MEP data keeps the profile Unknown and sizes of 0, so two such
    // connectors match each other. The result is empty only if the coordinate system can't be
    // read.
    static std::optional<Opening> read(const Connector* connector) {
        Opening opening;
        if (connector->getCoordinateSystem(&opening.frame) != Err_Success)
            return std::nullopt;
        if (const auto* data = findConnectorModifier<MEPConnectorDataModifier>(connector)) {
            opening.profile = data->profileType();
            data->getSize(opening.size[0], opening.size[1]);
        }
        // Logical connections, which make an element a member of a system, are left out. They
        // don't count as joined, and meet doesn't restore them.
        for (const ConnectorId& ref : connector->getAllRefs())
            if (ref.m_type & ConnectorType::MaskPhysical)
                opening.joined.append(ref);
        return opening;
    }
    bool isAsLargeAs(const Opening& other) const {
        return std::abs(size[0] - other.size[0]) < kTolerance && std::abs(size[1] - other.size[1]) < kTolerance;
    }
    bool isMetBy(const Opening& other) const {
        if (!vecAlmostEqual(frame.getZ(), other.frame.getZ(), kTolerance))
            return false;
        // Only the offset across the axis counts. With an axis along X, an offset of (2, 0, 0) is
        // just a longer or shorter arm and passes, leaving the gap to stretchTo, whereas (2, 0.1,
        // 0) lies beside the axis and fails.
        XYZ beside;
        vecDecompose(other.frame.getOrigin() - frame.getOrigin(), frame.getZ(), nullptr, &beside);
        return joined.empty() ||
               (vecAlmostEqual(beside, {}, kTolerance) && profile == other.profile && isAsLargeAs(other));
    }
    // The point on this axis that is nearest to the axis of the other opening.
    XYZ getCorner(const Opening& other) const {
        // The axes must not be parallel, or the divisor would be zero; findTurn checks this before
        // each call. Example: from (0, 0) along X, with the other axis from (3, 2) along Y, `way`
        // is (3, 2) and the cosine 0, so the corner is 3 along X, at (3, 0).
        const XYZ own = frame.getZ(), theirs = other.frame.getZ();
        const XYZ way = other.frame.getOrigin() - frame.getOrigin();
        const double cosine = vecDot(own, theirs);
        return frame.getOrigin() + (vecDot(way, own) - cosine * vecDot(way, theirs)) / (1 - cosine * cosine) * own;
    }
};

// Moves the end of a pipe to a point on its line. Other elements can't be stretched.
Err stretchTo(Element* element, const Connector& connector, const XYZ& point) {
    // A connector that is already in place needs no change, whatever its element is. This is the
    // only way to succeed when meet passes a null element, because stretching isn't allowed yet.
    XYZ present;
    if (connector.getOrigin(&present) == Err_Success && vecAlmostEqual(present, point, kTolerance))
        return Err_Success;
    auto* pipe = asKindOf<MEPCurve>(element);
    for (const int end : {0, 1})
        if (pipe && pipe->getEndConnector(end) == &connector) {
            // The far end stays fixed. For a pipe from 0 to 5 whose end at 5 moves to 4, the
            // product is 4 * 5 = 20. For a point at -1 it is -5, as the pipe would be turned
            // round.
            const XYZ other = pipe->getEnd(1 - end);
            if (vecDot(point - other, pipe->getEnd(end) - other) < kTolerance)
                return Err_Failure;  // the new arm is longer than the pipe
            pipe->takeEnds(end == 0 ? point : other, end == 0 ? other : point);
            return Err_Success;
        }
    return Err_Failure;
}

// Records what the old fitting is connected to, then tests candidates on the fitting itself in
// nested transactions: the outer one covers the activation of a type, the inner one a single
// assignment of connectors. exec collects m_openings without clearing it first, so an object
// serves for one call.
class FittingChange {
public:
    FittingChange(ADocument* doc, Element* fitting) : m_doc(doc), m_fitting(fitting) {}

    // If `position` is valid, a new branch is required opposite that connector. Unconnected connectors may be anywhere.
    Err exec(PartType::Enum wanted, int position) {
        regenerate();  // so that rolling back a test doesn't revert pending changes
        for (const Connector* connector : getConnectors().getConnectors(ConnectorType::MaskPhysical))
            if (const std::optional<Opening> opening = Opening::read(connector); opening && !opening->joined.empty())
                m_openings.push_back(*opening);
        // A fitting without connections gets no branch, as there is nothing to align it with.
        // Hence m_openings[0], on which findTurn relies, is a connected one.
        const Connector* opposite = m_openings.empty() ? nullptr : getConnectors().getAt(position);
        if (const std::optional<Opening> opening = opposite ? Opening::read(opposite) : std::nullopt) {
            // An elbow with connectors towards -X and +Y, and the position of the first, gets a
            // branch towards +X, as in a tee with its run along X. The origin isn't set, because
            // isMetBy and findTurn ignore it for an opening without partners.
            Opening branch;
            branch.frame.setVec(2, -opening->frame.getZ());
            m_openings.push_back(branch);
        }
        DLLAccess_Tarnhold& families = *DLLAccess_Tarnhold::getInstance();
        Arr<ElementId> types;
        families.getAllFamSymsOfType(m_doc, &types, m_fitting->getCategoryId(), false);
        for (const bool mayStretch : {false, true})
            if (m_mayStretch = mayStretch; useAnyOf(types, wanted) == Err_Success)
                return Err_Success;
        return Err_Failure;
    }

private:
    Err useAnyOf(const Arr<ElementId>& types, PartType::Enum wanted) {
        DLLAccess_Tarnhold& families = *DLLAccess_Tarnhold::getInstance();
        for (const ElementId type : types) {
            const auto* family = m_doc->getElementAs<FamilyBase>(families.getSymbolFamilyId(m_doc->getElement(type)));
            const auto use = [&] {
                families.setFamilySymbolActive(m_doc, m_doc->getElement(type), true);  // it may never have been used
                regenerate();
                return tryType(type);
            };
            if (family && family->partType() == wanted && m_doc->getTransactions().tryOrRollBack(use) == Err_Success)
                return Err_Success;
        }
        return Err_Failure;
    }

    // Rolling back a test replaces the manager, so it must not be cached.
    ConnectorManager& getConnectors() const { return *m_fitting->getConnectorManagerForWrite(); }

    void regenerate() { m_doc->regenerate(RegenerateOptions("FittingChange")); }

    // Each assignment of connectors is tested separately, because it requires a different rotation.
    Err tryType(ElementId type) {
        // order[i] is the position of the new connector that takes over m_openings[i]. Positions
        // after the last opening remain unconnected.
        std::vector<int> order;
        do {
            const Err err = m_doc->getTransactions().tryOrRollBack([&] {
                getConnectors().removeAllConnections(ConnectorType::MaskPhysical);
                m_fitting->changeTypeIdInternal(type, nullptr, false);
                // The number of connectors is known only after the type has changed, so the first
                // test fills `order` with 0, 1, 2 and so on. It must start in ascending order, or
                // next_permutation would miss some: three connectors give 3! = 6 tests.
                const int count = getConnectors().numConnectors();
                if (order.empty()) {
                    order.resize(count);
                    std::iota(order.begin(), order.end(), 0);
                }
                // A type with too few connectors can't serve every connection: a tee with three
                // connected pipes can't become an elbow with two connectors.
                return count == static_cast<int>(order.size()) && order.size() >= m_openings.size() ? meet(order)
                                                                                                    : Err_Failure;
            });
            if (err == Err_Success)
                return err;
        } while (std::next_permutation(order.begin(), order.end()));
        return Err_Failure;
    }

    std::optional<Opening> readAt(int position) const { return Opening::read(getConnectors().getAt(position)); }

    // If the new fitting has instance parameters for its size, it takes the size of the old one.
    void takeSizes(const std::vector<int>& order) {
        // Comes before the alignment, because a new size may also move the connectors of the
        // fitting.
        bool isAny = false;
        for (std::size_t i = 0; i < m_openings.size(); ++i) {
            const Opening& wanted = m_openings[i];
            const std::optional<Opening> present = readAt(order[i]);
            auto* data = findConnectorModifier<MEPConnectorDataModifier>(getConnectors().getAt(order[i]));
            // A failure of setSize is ignored here, since isMetBy compares the sizes afterwards.
            // The call stands before `|| isAny`, so it is made for each such connector even after
            // an earlier success.
            if (data && present && !wanted.joined.empty() && wanted.profile == present->profile &&
                !wanted.isAsLargeAs(*present))
                isAny = data->setSize(wanted.size[0], wanted.size[1]) == Err_Success || isAny;
        }
        if (isAny)
            regenerate();
    }

    Err meet(const std::vector<int>& order) {
        if (m_openings.empty())
            return Err_Success;
        takeSizes(order);
        // Must run parallel to m_openings. If one connector can't be read, the later ones move up,
        // so the number is compared before findTurn uses the indices.
        std::vector<Opening> offered;
        for (std::size_t i = 0; i < m_openings.size(); ++i)
            if (const std::optional<Opening> opening = readAt(order[i]))
                offered.push_back(*opening);
        Trf turn;
        if (offered.size() < m_openings.size() || !findTurn(offered, &turn))
            return Err_Failure;
        if (!turn.isIdentity(kTolerance))
            m_fitting->getMoveHelper()->transformWithIds(turn, {m_fitting->getId()}, nullptr);
        // findTurn aligns at most two connectors. The others, and the profiles and sizes, are
        // checked here on freshly read connectors, before any pipe is changed.
        for (std::size_t i = 0; i < m_openings.size(); ++i) {
            const std::optional<Opening> opening = readAt(order[i]);
            if (!opening || !m_openings[i].isMetBy(*opening))
                return Err_Failure;
        }
        for (std::size_t i = 0; i < m_openings.size(); ++i)
            for (const ConnectorId& ref : m_openings[i].joined) {
                Element* element = m_doc->getElement(ref.m_elementId);
                Connector* joined = element->getConnectorManagerForWrite()->getConnectorFromConnectorId(ref);
                if (!joined)
                    continue;
                const XYZ point = readAt(order[i])->frame.getOrigin();
                // A null element makes stretchTo accept only partners that already touch the new
                // connector. One failure undoes the whole test, including pipes already stretched.
                if (const Err err = stretchTo(m_mayStretch ? element : nullptr, *joined, point))
                    return err;
                joined->addRef(getConnectors().getAt(order[i]));
            }
        return Err_Success;
    }

    // Aligns the first connector, and another one that isn't in line with it. If both are connected, their axes meet at
    // the same point as before.
    bool findTurn(const std::vector<Opening>& offered, Trf* turn) const {
        const Trf &from = offered[0].frame, &to = m_openings[0].frame;
        for (std::size_t i = 1; i < offered.size(); ++i)
            if (!vecsAreParallel(from.getZ(), offered[i].frame.getZ())) {
                // A new branch has no position of its own, so the first connectors are put on top
                // of each other instead. The same happens if the old axes were parallel, but
                // isMetBy can't accept that case, as no rotation makes non-parallel directions
                // parallel.
                const bool isCorner =
                    !m_openings[i].joined.empty() && !vecsAreParallel(to.getZ(), m_openings[i].frame.getZ());
                // Matching the corners allows for arms of different length: if they grow from 2 to
                // 3, each connector moves out by 1 on its old axis, and stretchTo shortens the
                // pipes.
                return Trf::findRigidBodyTrf(isCorner ? offered[0].getCorner(offered[i]) : from.getOrigin(),
                                             from.getZ(), offered[i].frame.getZ(),
                                             isCorner ? m_openings[0].getCorner(m_openings[i]) : to.getOrigin(),
                                             to.getZ(), m_openings[i].frame.getZ(), turn) == Err_Success;
            }
        // With one opening or a straight run, the X directions fix the rotation about the axis.
        return Trf::findRigidBodyTrf(from.getOrigin(), from.getZ(), from.getX(), to.getOrigin(), to.getZ(), to.getX(),
                                     turn) == Err_Success;
    }

    ADocument* m_doc;
    Element* m_fitting;
    std::vector<Opening> m_openings;
    bool m_mayStretch = false;  // types that fit without stretching are tried first
};

PartType::Enum getPartType(const ADocument* doc, const Element* fitting) {
    const auto* family = doc->getElementAs<FamilyBase>(
        DLLAccess_Tarnhold::getInstance()->getSymbolFamilyId(doc->getElement(fitting->getTypeId())));
    return family ? family->partType() : PartType::None;
}

}  // namespace

Err DLLAccess_Ductory::upgradeFitting(ADocument* doc, ElementId id, int position) {
    const EarlierCalls::Whole call(doc);
    Element* fitting = doc->getElement(id);
    if (!fitting || !fitting->getConnectorManager())
        return Err_InvalidInput;
    const PartType::Enum part = getPartType(doc, fitting);
    // The new branch points away from this connector, so it must exist even if nothing is
    // connected to it.
    if (!fitting->getConnectorManager()->getAt(position) || (part != PartType::Elbow && part != PartType::Tee))
        return Err_NotApplicable;
    return FittingChange(doc, fitting).exec(part == PartType::Elbow ? PartType::Tee : PartType::Cross, position);
}

Err DLLAccess_Ductory::downgradeFitting(ADocument* doc, Element* fitting) {
    const EarlierCalls::Whole call(doc);
    if (!fitting || !fitting->getConnectorManager())
        return Err_InvalidInput;
    const PartType::Enum part = getPartType(doc, fitting);
    if (part != PartType::Cross && part != PartType::Tee)
        return Err_NotApplicable;
    // No branch is added. A cross can become a tee with three connectors only if one of its four
    // is free.
    return FittingChange(doc, fitting).exec(part == PartType::Cross ? PartType::Tee : PartType::Elbow, -1);
}

// ---- Allowed types -----------------------------------------------------------------------------------------------

bool DLLAccess_Ductory::choosesTypes(const Element* instance) const {
    // Unconnected fittings are left out, as isTypeAllowed would accept every type for them.
    return isOneOf(instance->getCategoryId(), {OST_DuctFitting, OST_PipeFitting, OST_DuctAccessory, OST_PipeAccessory,
                                               OST_CableTrayFitting, OST_ConduitFitting}) &&
           instance->getConnectorManager() && instance->getConnectorManager()->isOccupied(ConnectorType::MaskPhysical);
}

// Connectors of different types are matched by index.
static bool hasConnectorLike(const FamilyBase& family, const Connector& connector) {
    // Sizes aren't compared, and a connector without this data matches any profile.
    const auto* data = findConnectorModifier<MEPConnectorDataModifier>(&connector);
    int begin = 0, end = 0;
    family.getCells().getBeginAndEnd(CellSortKey::ConnectorData, &begin, &end);
    for (int i = begin; i < end; ++i)
        if (const auto* cell = asKindOf<ConnectorDataCell>(family.getCells().getCellByIndex(i));
            cell && cell->m_connectorIdx == connector.connectorId().m_index &&
            cell->m_domain == connector.getDomainType() && (!data || cell->m_profile == data->profileType()))
            return true;
    return false;
}

// One unmatched connector of one instance rules the type out. Free connectors, missing instances
// and those without connectors set no conditions, and a type without a family is allowed.
bool DLLAccess_Ductory::isTypeAllowed(const Element* type, const Arr<ElementId>& instances) const {
    const ADocument* doc = type->getDocument();
    const auto* family = doc->getElementAs<FamilyBase>(DLLAccess_Tarnhold::getInstance()->getSymbolFamilyId(type));
    for (const ElementId id : instances) {
        const Element* instance = doc->getElement(id);
        const ConnectorManager* connectors = instance ? instance->getConnectorManager() : nullptr;
        for (int i = 0; family && connectors && i < connectors->numConnectors(); ++i)
            if (const Connector* connector = connectors->getAt(i);
                connectors->isOccupied(connector->connectorId(), ConnectorType::MaskPhysical) &&
                !hasConnectorLike(*family, *connector))
                return false;
    }
    return true;
}

// ---- Connecting ----------------------------------------------------------------------------------------------------

static Err connect(Connector* connector, Element* other, int index) {
    // MaskAll finds the connector by its index, whatever its type. A missing element, manager or
    // connector and a different domain all end in Err_Failure before anything is connected.
    ConnectorManager* connectors = other ? other->getConnectorManagerForWrite() : nullptr;
    Connector* joined =
        connectors ? connectors->getConnectorFromConnectorId({other->getId(), index, ConnectorType::MaskAll}) : nullptr;
    if (!connector || !joined || joined->getDomainType() != connector->getDomainType())
        return Err_Failure;
    return joined->addRef(connector);
}

Err DLLAccess_Ductory::connectToFamilyInstance(ADocument*, Element*, Connector* connector, Element* other, int index) {
    return connect(connector, other, index);
}

Err DLLAccess_Ductory::connectCurveToFitting(ADocument* doc, ElementId fitting, ElementId curve, int index,
                                             const ConnectorId& connector) {
    Element* element = doc->getElement(fitting);
    ConnectorManager* connectors = element ? element->getConnectorManagerForWrite() : nullptr;
    return connect(connectors ? connectors->getConnectorFromConnectorId(connector) : nullptr, doc->getElement(curve),
                   index);
}
