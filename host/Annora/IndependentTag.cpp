/*
 * Keeps an annotation in place relative to the element whose values it shows, and draws it. Moves
 * arrive through move() or the move helper and end in transformTag, which shifts the head and
 * records the shift in m_moved. The finish step in finishOrGetParents then asks getPlaceOf where
 * the element is now. A tag without a leader goes on to followTagged, which weighs m_anchor and
 * m_moved against that place, while an attached leader only gets a new end. generateGRep draws the
 * type's graphics at m_head and joins the leader to their outline.
 */
#include "Annora/IndependentTag.h"

#include "Annora/KeynoteTag.h"
#include "Formex/Edge.h"
#include "Formex/FaceTools.h"
#include "Formex/Geometry.h"
#include "Kernova/Instances/Instance.h"
#include "Kernova/Instances/LinkedCopies.h"
#include "Kernova/Instances/TvlLinkInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Trf.h"
#include "Ostrel/Validation.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GLine.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GOutliner.h"
#include "Pictal/GRep.h"
#include "Pictal/GText.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/NotedElements.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "TovelDB/Transactions/PendingState.h"
#include "TovelDB/Views/AnnotationFamilyToGGroupOptions.h"
#include "TovelDB/Views/DBView.h"

#include <limits>

A_CLASS_DEF(IndependentTag, Element, A_CREATE)
A_FIELDS(IndependentTag, 1, A_F(m_tagged), A_F(m_head), A_F(m_orientation), A_F(m_oLeader), A_F(m_anchor),
         A_F(m_hasAnchor))
A_CLASS_DEF(KeynoteTag, IndependentTag, A_KIND_ONLY)

IndependentTag::IndependentTag() = default;
IndependentTag::~IndependentTag() = default;

// m_moved is not in the field list above but registered here. In a tag without a leader it only
// bridges the time from a move to the next followTagged, which sets it back to zero.
const RegisterPendingState IndependentTag::s_moved(&IndependentTag::m_moved);

// How far it was moved doesn't apply to its new content.
void IndependentTag::fieldsReplaced_() {
    Element::fieldsReplaced_();
    m_moved = XYZ();
}

IndependentTag::IndependentTag(ADocument* doc, ElementId viewId, const HostOrLinkElementId& tagged, const XYZ& head,
                               bool withLeader, int orientation, ElementId typeId, int)
    : Element(doc), m_tagged(tagged), m_head(head), m_orientation(orientation) {
    setOwnerDBViewId(viewId);
    if (typeId.isValid())
        changeTypeIdInternal(typeId, nullptr, false);
    // All points of the new leader lie on the head until the finish step sets the end. For an
    // element in a link, the host id is that of the link instance, so the leader is attached to
    // the link.
    if (withLeader) {
        m_oLeader.reset(new Leader(head));
        m_oLeader->pointTo(doc->getElement(tagged.hostId()));
    }
}

static void findTagged(const Element& tag, Arr<HostOrLinkElementId>* referenced) {
    referenced->push_back(static_cast<const IndependentTag&>(tag).getTaggedElementId());
}
static const RegisterNotedElements kTagged(IndependentTag::s_GetARunTimeClass(), findTagged);

bool IndependentTag::isTaggingLink_() const { return m_tagged.isLinked(); }

// ---- Moving -------------------------------------------------------------------------------------------------------

class TagMoveHelper : public MoveHelper {
public:
    using MoveHelper::MoveHelper;
    Err transform(const Trf& trf, Arr<Atom>* atoms) override {
        return static_cast<IndependentTag*>(getElement())->transformTag(trf, atoms);
    }

protected:
    // The tag must move exactly as far as its element. For example, a door stays in its wall.
    bool shouldSuppressGenTrfImpl(const Pick*, const MovePickPredicate& moved,
                                  SuppressGenTrfArgs* args) const override {
        // If the element moves too, the tag's own share is suppressed: m_moved stays zero and
        // followTagged later shifts the head by the distance the element really covered. If a door
        // is dragged by (3, 1, 0) but its wall only lets it go (3, 0, 0), the tag also goes (3, 0,
        // 0).
        const auto& tag = static_cast<const IndependentTag&>(*getElement());
        return args->moveVector && tag.followsByItself() && moved.isMoved(tag.getTaggedElementId().hostId());
    }
};

MoveHelper* IndependentTag::getMoveHelper() { return makeOnce<TagMoveHelper>(m_oMoveHelper, this); }
const MoveHelper* IndependentTag::getMoveHelper() const { return const_cast<IndependentTag*>(this)->getMoveHelper(); }

Err IndependentTag::move(const double* vector, Arr<Atom>* atoms) {
    return transformTag(Trf::translation(vector), atoms);
}

Err IndependentTag::transformTag(const Trf& trf, Arr<Atom>* atoms) {
    // With a list this is only a query: it reports the atom that a move touches and leaves the tag
    // unchanged.
    if (atoms) {
        atoms->push_back(Atom(AtomType::Finish, getId()));
        return Err_Success;
    }
    const XYZ head = trf.mapPoint(m_head);
    // Checked before preTouch(), so that a transform without a usable result changes nothing.
    if (!DoubleValidation::isPoint_(head))
        return Err_InvalidInput;
    preTouch();
    m_head = head;
    // Successive moves add up: with the anchor at (10, 0, 0), moves by (2, 0, 0) and (0, 1, 0)
    // give (2, 0, 0) and then (2, 1, 0). In a rotation this is the path of the anchor, not of the
    // head, because followTagged compares it with the path of the element.
    m_moved = trf.mapPoint(m_anchor + m_moved) - m_anchor;
    if (m_oLeader)
        m_oLeader->transform(trf);
    markAtomTouched(AtomType::Finish);  // reconnects the leader to the element
    return Err_Success;
}

// movePick also clears the leader's target, so isAttached() is false afterwards and the finish
// step no longer pulls the end back.
Err IndependentTag::moveLeaderEnd(const XYZ& vector) {
    if (!m_oLeader)
        return Err_NotApplicable;
    preTouch();
    return m_oLeader->movePick(vector, Leader::Part::End);
}

// ---- The leader ---------------------------------------------------------------------------------------------------

namespace {

// The centre of a counter's bounding box may be between its arms; then the leader ends at the closest edge.
XYZ moveOnto(const Element& tagged, const XYZ& point, const XYZ& eye) {
    Arr<const Geometry*> solids;
    Arr<Trf> trfs;
    parseForGeometryIn3d(tagged.getGRep(), &solids, &trfs);
    // Without solids or usable edges, the point is returned as it came.
    XYZ nearest = point;
    double distance = std::numeric_limits<double>::max();
    for (int k = 0; k < solids.size(); ++k) {
        const Trf inSolid = trfs[k].invert();
        // Each solid is tested in its own coordinates. A single face on the line of sight through
        // the point, in whichever solid, is enough to keep the point.
        const XYZ at = inSolid.mapPoint(point), towards = inSolid.mapVector(eye);
        for (int i = 0; i < solids[k]->getNumFaces(); ++i)
            if (intersectFaceWithLine(*solids[k]->getFace(i), GLine::unbounded(at, towards), nullptr))
                return point;
        for (int i = 0; i < solids[k]->getNumEdges(); ++i) {
            const Owner<GCurve> edge = solids[k]->getEdge(i)->convertToCrv();
            XYZ foot;
            // The search starts from the point slid along the view direction to the depth of the
            // edge's start. For an edge that runs across the view, this finds the spot that looks
            // closest.
            if (!edge || edge->closestPoint(at + vecDot(edge->getEnd(0) - at, towards) * towards, &foot))
                continue;
            // Drops the part along the view direction, so that distances are compared as seen and
            // the result keeps its depth. For `at` (0, 0, 5), `towards` (0, 0, 1) and a foot at
            // (3, 0, 0), the way is (3, 0, 0) and the result (3, 0, 5).
            const XYZ way = foot - at - vecDot(foot - at, towards) * towards;
            // Edges that coincide in the view, such as those at the top and bottom of a box, are
            // equally far. The first one wins, so rounding can't make the result jump between
            // them.
            if (vecLength(way) >= distance - kVecTolerance)
                continue;
            distance = vecLength(way);
            nearest = trfs[k].mapPoint(at + way);
        }
    }
    return nearest;
}

// The family module determines the leader's target point on a component. `link` transforms from the component's
// document. For a door, the target is in the wall, because there is nothing between the leaf and its swing.
XYZ getPlaceOf(const IndependentTag& tag, const Element& tagged, const Trf& link) {
    Outline box;
    const DBView* view = tag.getOwnerDBView();
    const XYZ head = link.invert().mapPoint(tag.getHead());
    // The work is done in the coordinates of the element's document, hence the inverse for the
    // head above and the mapping at the end. The module below may replace this first guess.
    XYZ point = tagged.getBBox(&box) ? 0.5 * (box.getMin() + box.getMax()) : head;
    if (DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance()) {
        module->getModelTestPointForIndependentTag(view, &tagged, head, &point);
        XYZ inWall, eye;
        // Without a leader the place only serves to measure how far the element went, so it
        // needn't lie on the geometry.
        if (view && tag.getLeader() && asKindOf<Instance>(&tagged)) {
            view->getViewDirections(nullptr, nullptr, &eye);
            point = moveOnto(tagged, point, eye);
        }
        if (tagged.getCategoryId() == OST_Doors && view && view->getViewType() == ViewType::FloorPlan &&
            module->getDefHeadPosForDoorWindowTag(tagged.getDocument(), HostOrLinkElementId(tagged.getId()), view,
                                                  &inWall, false, 0.0) == Err_Success) {
            view->getViewDirections(nullptr, nullptr, &eye);
            // Position from the wall, depth from the head: with eye (0, 0, 1), inWall (4, 2, 0)
            // and a head at (5, 6, 3), the target is (4, 2, 3). It overrides the point found
            // above.
            point = inWall + vecDot(head - inWall, eye) * eye;
        }
    }
    return link.mapPoint(point);
}

}  // namespace

Err IndependentTag::finishOrGetParents(Arr<Atom>* parents) {
    const auto* link = m_tagged.isLinked() ? getDocument()->getElementAs<TvlLinkInstance>(m_tagged.hostId()) : nullptr;
    const Element* tagged = getElementFromCorrectDocument(getDocument(), m_tagged);
    // With a list, the call only names what this step depends on; without one, it updates the tag.
    // A linked element's id belongs to another document, so the link instance supplies the atoms
    // instead.
    if (parents && link) {
        link->addAtomsOfContent(parents);
    } else if (parents && tagged) {
        parents->push_back(Atom(AtomType::Finish, tagged->getId()));
    } else if (!parents && tagged) {
        const XYZ place = getPlaceOf(*this, *tagged, link ? link->getTrf() : Trf());
        if (!m_oLeader) {
            followTagged(place);
        } else if (m_oLeader->isAttached() && vecDist(place, m_oLeader->getEnd()) > kVecTolerance) {
            // Reached only if an attached end is off its place by more than the tolerance, so an
            // update with nothing to do leaves the tag untouched.
            preTouch();
            m_oLeader->setEnd(place);
        }
    }
    return Element::finishOrGetParents(parents);
}

// Elements without a position, such as rooms, use the position of the tag.
bool IndependentTag::followsByItself() const {
    // An anchor equal to the head came from the tag itself. Such a tag has nothing to follow, and
    // would be left behind if its own move were suppressed.
    return !m_oLeader && m_hasAnchor && vecDist(m_anchor, m_head) > kVecTolerance;
}

// A tag without a leader follows its element, unless both were moved together.
void IndependentTag::followTagged(const XYZ& place) {
    const bool stays = !m_hasAnchor || vecDist(place, m_anchor) <= kVecTolerance;
    // With the anchor at (10, 0, 0) and the element now at (12, 0, 0), a tag that wasn't moved is
    // shifted by (2, 0, 0), and one that was moved along by (2, 0, 0) isn't shifted again. The
    // first call only records the anchor.
    const XYZ way = stays ? XYZ() : place - m_anchor - m_moved;
    // A tag moved alone must get past this: its head stays, but m_moved has to be cleared, or it
    // would be subtracted from the element's next move.
    if (m_hasAnchor && stays && vecIsNull(m_moved))
        return;
    preTouch();
    m_head = m_head + way;
    m_anchor = place;
    m_moved = XYZ();
    m_hasAnchor = true;
}

ElementId IndependentTag::getCategoryId() const {
    const Element* type = getDocument() ? getDocument()->getElement(getTypeId()) : nullptr;
    return type ? type->getCategoryId() : Element::getCategoryId();
}

// In an outline, texts have a position but no size, because that depends on the view. Adds the size of texts without a
// frame, so that leaders end beside them.
static void addTextsWithoutFrame(const GRep& graphics, const DBView& view, Outline* drawn) {
    Arr<GShownNode> texts;
    parseForShownNodes(
        &graphics, view.initGFilterTestData(),
        [](const GNode* node) -> int {
            return asKindOf<GTextNode>(node) ? GNodeSearchAnswer::Take : GNodeSearchAnswer::Pass;
        },
        &texts);
    // A copy, so that texts added in the loop don't count as a frame for the ones after them.
    const Outline frame = *drawn;
    for (const GShownNode& shown : texts) {
        const auto& text = static_cast<const GTextNode&>(*shown.m_node);
        const double size = text.getSize() / view.getViewScale_(), gap = 0.5 * size;
        double width = 0.0, height = 0.0;
        GTextNode::measure(text.getText(), size, &width, &height);
        const XYZ corner = shown.m_trf.mapPoint(text.getCoord()), along = shown.m_trf.mapVector(text.getBaseVec()),
                  up = shown.m_trf.mapVector(text.getUpVec());
        const auto at = [&](double x, double y) { return corner + x * along + y * up; };
        // The text runs right and down from its corner, so two opposite corners inside the outline
        // mean that it already has a frame.
        if (text.getText().isEmpty() || (frame.contains(at(0.0, 0.0)) && frame.contains(at(width, -height))))
            continue;
        for (const XYZ& point :
             {at(-gap, gap), at(width + gap, gap), at(width + gap, -height - gap), at(-gap, -height - gap)})
            drawn->addPoint(point);
    }
}

GRep* IndependentTag::generateGRep(const DBView* view, bool* visible) {
    const Element* tagged = m_tagged.isLinked() ? nullptr : getDocument()->getElement(m_tagged.hostId());
    if (view && tagged && !view->isElementVisible(tagged)) {  // demolished, or in a hidden category
        *visible = false;
        return nullptr;
    }
    AnnotationFamilyToGGroupOptions options;
    options.m_view = view;
    options.m_anchor = m_head;
    options.m_taggedElement = m_tagged;
    Owner<GRep> graphics(createBaseGRep());
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    if (!view || !module || !getTypeId().isValid() ||
        module->addAnnotationFamilyToGGroup(getDocument(), getTypeId(), options, graphics.get(), nullptr) !=
            Err_Success) {
        *visible = false;
        return nullptr;
    }
    Outline drawn;
    // The outline is taken before the leader is added, as the leader would otherwise enlarge it.
    // If there is none, the leader starts at its head.
    if (m_oLeader && GOutliner::computeOutline(graphics.get(), &drawn) == Err_Success && !drawn.isEmpty()) {
        addTextsWithoutFrame(*graphics, *view, &drawn);
        m_oLeader->addToCommonGRepOutside(graphics.get(), view, this, drawn);
    } else if (m_oLeader) {
        m_oLeader->addToCommonGRep(graphics.get(), view, this, true);
    }
    return graphics.release();
}

void IndependentTag::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                        DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    // For an element in a link this is the link instance, not the element itself.
    parents->insert(m_tagged.hostId());
    if (getTypeId().isValid())
        parents->insert(getTypeId());
    Element::addDeletionParents(args, parents, dependencies, referenced);
}
