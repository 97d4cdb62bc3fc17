// Keeps the copies in line with the first member.
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/DetachedEnds.h"
#include "Kernova/Curves/Joins.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/WorkPlaneInterface.h"
#include "Kernova/Dimensions/DimensionSteps.h"
#include "Kernova/Instances/Instance.h"
#include "Kernova/Instances/TwinCarriers.h"
#include "Kernova/Sketches/WorkPlaneUser.h"
#include "Ostrel/Checksum.h"
#include "Ostrel/ObjectText.h"
#include "Pictal/GRep.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/CarriedElements.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/CallLater.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "Wallix/InsertHosts.h"

#include <algorithm>
#include <array>
#include <optional>

// Includes sketches and similar elements, and openings cut into walls and floors at any time.
static kvo::Set<ElementId> withBelongings(const ADocument& doc, const Arr<ElementId>& ids,
                                          const kvo::Set<ElementId>& leftOut = {}) {
    Arr<ElementId> all = withOpenings(doc, ids);
    all.erase(std::remove_if(all.begin(), all.end(), [&](ElementId id) { return leftOut.count(id) != 0; }), all.end());
    return withCopyChildren(doc, all);
}

// Elements hosted on another member that was deleted, such as a screen on its desk. The original would have no host,
// while the copies could not be created without the desk.
static kvo::Set<ElementId> findElementsWithLostHost(const BaseArray& array) {
    const FormerElements former = CommitRounds::getFormerElements(*array.getDocument());
    const Element* const* before = kvo::find(former, array.getId());
    kvo::Set<ElementId> lost;
    if (array.isInAFamily() || !before || !*before)
        return lost;
    const kvo::Set<ElementId> members = array.listMembers(),
                              formerMembers = static_cast<const BaseArray&>(**before).listMembers();
    if (std::ranges::all_of(formerMembers, [&](ElementId id) { return array.getDocument()->getElement(id); }))
        return lost;  // thousands of arrays may change together, and the search below covers all changes
    for (const auto& [id, carrier] : findElementsOfDeletedHosts(*array.getDocument()))
        if (members.count(id) && formerMembers.count(carrier))
            lost.insert(id);
    return lost;
}

Err BaseArray::followFirstMember(BaseArray* row) {
    ADocument* doc = row->getDocument();
    const ElementId id = row->getId();
    if (const kvo::Set<ElementId> lost = findElementsWithLostHost(*row); !lost.empty())
        doc->deleteElementsAndChildren(lost);
    auto* left = doc->getElementAs<BaseArray>(id);
    return left ? left->updateCopies() : Err_Success;
}

// ---- Copies -------------------------------------------------------------------------------------------------------

// Adds the member in the first gap left by a deleted copy, otherwise at the end.
Err BaseArray::addMember() {
    int index = 0;
    while (index < m_copies.size() && m_copies[index].m_place == index + 1)
        ++index;
    m_copies.insertAt(index, {index + 1, {}, {}, {}});
    m_members.insertAt(index + 1, {});
    return updateCopy(index + 1, withBelongings(*getDocument(), m_members[0]), {});
}

kvo::Set<ElementId> BaseArray::withoutLeftOut(const ArrayCopy& copy, const kvo::Set<ElementId>& originals) const {
    if (copy.m_leftOut.empty())
        return originals;
    Arr<ElementId> kept;
    for (const ElementId id : m_members[0])
        if (!copy.m_leftOut.count(id))
            kept.push_back(id);
    return withBelongings(*getDocument(), kept, copy.m_leftOut);
}

// Copies in a ring of nested parts stand on planes of their own, and get new ones with each update.
static kvo::Set<ElementId> findFreePlanes(const ADocument& doc, const kvo::Set<ElementId>& ids) {
    kvo::Set<ElementId> planes;
    for (const ElementId id : ids)
        if (const Element* element = doc.getElement(id); element && liesInFreePlane(*element))
            if (ElementId plane; WorkPlaneInterface::hasWorkPlaneParam(element, &plane))
                planes.insert(plane);
    return planes;
}
static void deleteUnusedPlanes(ADocument* doc, const kvo::Set<ElementId>& planes) {
    kvo::Set<ElementId> unused;
    for (const ElementId plane : planes)
        if (std::ranges::all_of(ElemDepFunctions::getUsers(doc, plane),
                                [doc](ElementId user) { return doc->getElementAs<FamilyBase>(user) != nullptr; }))
            unused.insert(plane);
    if (!unused.empty())
        doc->deleteElementsAndChildren(unused);
}

// Only for beams: walls handle their own corners.
static const CurveDriver* findBeamLine(const ADocument& doc, ElementId id) {
    const auto* member = doc.getElementAs<Instance>(id);
    return member ? member->getCurveDriver() : nullptr;
}

// When a copy has moved, beams that met it at a corner stay where they are.
static void detachRemainingEnds(ADocument* doc, const kvo::Set<ElementId>& members,
                                const kvo::Map<ElementId, std::array<XYZ, 2>>& formerEnds) {
    for (const auto& [id, before] : formerEnds) {
        const CurveDriver* line = findBeamLine(*doc, id);
        XYZ now[2];
        if (line && !line->getEnds(&now[0], &now[1]))
            detachRemainingEnds(doc, id, {before[0], before[1]}, now,
                                [&](ElementId other) { return members.count(other) || formerEnds.count(other); });
    }
}

// The latest changes of these elements. Not a filtered copy of the whole list, which would take quadratic time when
// many arrays change together.
static kvo::Map<ElementId, const Element*> findFormerAmong(const ADocument& doc, const kvo::Set<ElementId>& ids) {
    const DocTransactions::LatestChanges latest(&doc.getTransactions());
    const FormerElements all = CommitRounds::getFormerElements(doc);
    kvo::Map<ElementId, const Element*> former;
    for (const ElementId id : ids)
        if (const auto found = all.find(id); found != all.end())
            former.insert(*found);
    return former;
}

Err BaseArray::updateCopies() {
    const std::int64_t now = describeFirstMember();
    if (now == m_firstMember)
        return Err_Success;
    noteOwnSettings();
    preTouch();
    m_firstMember = now;
    followCarrier();
    const kvo::Set<ElementId> originals = withBelongings(*getDocument(), m_members[0]);
    kvo::Set<ElementId> noted = originals;
    noted.insert(getId());  // for its step
    const FormerOriginals former = findFormerAmong(*getDocument(), noted);
    const kvo::Set<ElementId> twins = listTwins(), formerPlanes = isInAFamily() ? findFreePlanes(*getDocument(), twins)
                                                                                : kvo::Set<ElementId>();
    kvo::Map<ElementId, std::array<XYZ, 2>> ends;
    for (const ElementId id : twins)
        if (const CurveDriver* line = findBeamLine(*getDocument(), id))
            line->getEnds(&ends[id][0], &ends[id][1]);
    for (int i = 1; i < getCount(); ++i)
        if (const Err err = updateCopy(i, originals, former))
            return err;
    deleteUnusedPlanes(getDocument(), formerPlanes);
    if (!isInAFamily())
        detachRemainingEnds(getDocument(), originals, ends);
    kvo::Set<ElementId> options;
    for (const ElementId id : m_members[0])
        if (const Element* element = getDocument()->getElement(id))
            options.insert(element->getDesignOptionId());
    if (options.size() == 1 && !options.count(getDesignOptionId()))
        setDesignOptionId(*options.begin());  // otherwise it would be deleted with the option that they have left
    if (const FamilyBase* family = getFamilyOf(this))
        family->markAtomTouched(AtomType::FamilyParametricity);  // the copies may have lost their labels, too
    return Err_Success;
}

// The position of elements that store it relative to their plane. In a ring, their copies don't follow that plane.
static std::optional<XYZ> findPlaceInPlane(const Element& element) {
    if (const auto* part = asKindOf<Instance>(&element))
        return part->getTrf().getOrigin();
    const MoveHelper* helper = element.getMoveHelper();
    if (!dynamic_cast<const WorkPlaneUserMoveHelper*>(helper))
        return {};
    const auto* plane =
        element.getDocument()->getElementAs<SketchPlane>(element.getSketchHelper()->getWorkPlaneElementId());
    return plane ? plane->getOrigin() : std::optional<XYZ>();
}

// Excludes settings that copies don't adopt, and members of groups, which are updated through their group. Members that
// still have to find their ceiling are included; otherwise copies created in the meantime would have none.
std::int64_t BaseArray::describeFirstMember() const {
    std::string text;
    const kvo::Set<ElementId> all = withBelongings(*getDocument(), m_members[0]);
    for (ElementId id : all) {
        if (const Element* element = getDocument()->getElement(id); all.count(element->getGroupId())) {
            if (liesInFreePlane(*element))
                text += std::to_string(id.getInt());
            continue;
        }
        const Owner<Element> copy = getDocument()->copyElement(id);
        copy->setGroupId(ElementId());
        copy->setSharedGRep(SharedConst<GRep>());  // computed data, shared in different ways
        forgetJoins(copy.get());
        PEP::clearBindings(copy.get());
        text += ObjectWriter().write(*copy);
        if (const std::optional<XYZ> place = findPlaceInPlane(*getDocument()->getElement(id));
            place && isInAFamily() && !m_step.isTranslation())
            text += AString::format(" %.6f %.6f %.6f", place->x, place->y, place->z).c_str();
    }
    return getChecksum(text);
}

// Nothing may be deleted that callers could still hold.
static bool canBeUpdatedBetweenCalls(const BaseArray& array) {
    const auto isAnyDeleted = [doc = array.getDocument()](const ArrayCopy& copy) {
        return std::ranges::any_of(copy.m_twins, [doc](const auto& pair) { return !doc->getElement(pair.first); });
    };
    return !array.isInAFamily() && std::ranges::none_of(array.getCopies(), isAnyDeleted);
}

// Copies can't be changed during a regeneration.
Err BaseArray::finishOrGetParents(Arr<Atom>* parents) {
    if (parents)
        for (ElementId id : withBelongings(*getDocument(), m_members[0]))
            parents->push_back(Atom(AtomType::Finish, id));
    else if (const std::int64_t now = describeFirstMember(); now != m_firstMember) {
        if (getDocument()->isLoading() && !isInAFamily()) {
            preTouch();
            m_firstMember = now;  // the upgrade has also changed the copies, and they keep their own settings
        } else if (canBeUpdatedBetweenCalls(*this)) {
            callBeforeNextCall<followFirstMember>(*this);  // which may change the copies, too
        } else {
            callLater<followFirstMember>(*this);
        }
    }
    return Element::finishOrGetParents(parents);
}
