// The graphics of a type, which its instances display. Solids and lines come from the family; the type adds texts and
// controls.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Annora/NoteGraphics.h"
#include "Annora/TextNoteData.h"
#include "Family/Family.h"
#include "Formex/Edge.h"
#include "Formex/Face.h"
#include "Formex/GeomTable.h"
#include "Formex/Geometry.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GControl.h"
#include "Pictal/GCopyTrfVisitor.h"
#include "Pictal/GFilter.h"
#include "Pictal/GRep.h"
#include "Pictal/GText.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/ControlIcon.h"
#include "Types/FamilySymbol.h"

// ---- The model graphics --------------------------------------------------------------------------------------------

GRep* FamilySymbol::generateGRep(const DBView* view, bool* visible) { return generateGRepUseModelGRep(view, visible); }

namespace {

// Object type of model graphics. createBaseGRep_ and generateFamilySymbolModelGRep set it, and
// isComplete tests for it, so the three must agree.
constexpr int kModel = 3;

// The group for everything drawn in the style of the category, otherwise the whole representation.
const GGroup& findCategoryGroup(const GRep& grep, ElementId styleId) {
    // Searches from the end, so the last matching group wins. The tag must be -1: a group with the
    // right style but another tag is passed over.
    for (int i = grep.numSubNodes() - 1; i >= 0; --i) {
        const auto* group = asKindOf<const GGroup>(grep.getSubNode(i));
        if (group && group->getGStyleId() == styleId && group->getTag() == -1)
            return *group;
    }
    return grep;
}

// Texts are recognised directly, but a control only inside a filter that has it as its single
// child. A filter with two children counts as ordinary graphics and survives
// removeTextsAndControls.
bool isTextOrControl(const GNode* node) {
    const auto* filter = asKindOf<const GFilter>(node);
    return asKindOf<const GText>(node) ||
           (filter && filter->numSubNodes() == 1 && asKindOf<const GControl>(filter->getSubNode(0)));
}

// Whether the graphics of a type without texts and controls are complete.
bool isComplete(const GRep& grep, ElementId styleId) {
    // If no group matches, this is the whole representation, and the style test below then decides
    // whether it already has the category's style.
    const GGroup& group = findCategoryGroup(grep, styleId);
    for (int i = 0; i < group.numSubNodes(); ++i)
        if (isTextOrControl(group.getSubNode(i)))
            return false;
    return group.getGStyleId() == styleId && grep.getObjectType() == kModel;
}

// The type may be completed again while its solids and lines are kept.
void removeTextsAndControls(GGroup* group) {
    // Runs backwards because detaching a node moves the later ones down. With nodes 0 to 3,
    // detaching 2 leaves 1 and 0, still to be visited, in place.
    for (int i = group->numSubNodes() - 1; i >= 0; --i)
        if (isTextOrControl(group->getSubNode(i)))
            group->detachSubNode(i);
}

// In the other modes, each instance draws its texts, because they don't simply rotate with it.
void addTexts(const ControlledConstDocAccess& doc, const OwnerArr<TextNoteData>& notes, TextRotationMode::Enum mode,
              GGroup* group) {
    // Three modes get past the next test. In Rotate all notes are added and need not stay
    // readable; in RotateKeepReadable all are added and stay readable; in PerNote they stay
    // readable too, but notes marked m_keepUnrotated are left out.
    const bool isPerNote = mode == TextRotationMode::PerNote;
    if (mode != TextRotationMode::Rotate && mode != TextRotationMode::RotateKeepReadable && !isPerNote)
        return;
    const bool keepReadable = mode != TextRotationMode::Rotate;
    // A note that can't be added gives a warning, and the loop goes on with the next one.
    for (const TextNoteData* note : notes)
        if (!(isPerNote && note && note->m_keepUnrotated) &&
            addTextNoteToGGroup(doc, note, nullptr, Trf(), group, keepReadable) != Err_Success)
            A_WARN("Couldn't add text note to ggroup");
}

ElementId getCategoryStyleId(const FamilySymbol& type) {
    return CategoryTableInterface(type.getDocument()).getGStyleId(type.getCategoryId(), GStyleType::Projection);
}
}  // namespace

GRep* FamilySymbol::createBaseGRep_() const {
    GRep* grep = InsertableObj::createBaseGRep_();
    const Family* family = getSymbolFamily();
    grep->setGStyleId(getCategoryStyleId(*this));
    // Without a family the graphics count as model graphics. The type is set again in
    // generateFamilySymbolModelGRep, where the family is known to exist.
    grep->setObjectType(family && !family->isModel() ? GraphicsObjectType::Annotation : kModel);
    return grep;
}

// Complete graphics must not be written to: the states between geometry steps share them, and write access would copy
// all solids.
const GRep* FamilySymbol::generateFamilySymbolModelGRep() {
    // This comes before the test for activity, so an inactive type also gets its base
    // representation, although the call returns null for it.
    if (!getGRep())
        addGRep(Owner<GRep>(createBaseGRep()));
    if (!isActive())
        return nullptr;
    const Family* family = getSymbolFamily();
    if (!family)
        return A_WARNED(nullptr, "No family");
    const ElementId styleId = getCategoryStyleId(*this);
    // The shared graphics can be returned as they are only for a model family without control
    // icons. Icons are attached anew on each call, so a type that has them always takes the path
    // with write access.
    if (family->isModel() && m_controlIcons.empty() && isComplete(*getGRep(), styleId))
        return getGRep();

    ADocument* doc = getDocument();
    // From here on the graphics may be copied. The group must be searched for after this call, in
    // the writable representation; one found earlier could belong to the shared one.
    GRep* grep = getGRepForWrite();
    // The cast is allowed because the group lies inside the representation just obtained for
    // writing, or is that representation itself.
    auto* group = const_cast<GGroup*>(&findCategoryGroup(*grep, styleId));
    group->setGStyleId(styleId);
    // Old texts and controls must go before new ones are attached, or a second call would show
    // them twice.
    removeTextsAndControls(group);
    if (!family->isModel())
        addTexts(doc, m_textNoteData, family->getTextRotationMode(), group);
    grep->setObjectType(family->isModel() ? kModel : GraphicsObjectType::Annotation);

    // Tags run parallel to the icons and are kept between calls, so an icon has the same tag after
    // each regeneration. With three icons and two tags, one id is reserved, at index 2. A null
    // icon takes up a tag too, which keeps the indexes aligned.
    for (int i = 0; i < m_controlIcons.size(); ++i) {
        if (i == m_controlIconTags.size())
            m_controlIconTags.append(getGeomTableForWrite().reserveId(1, false));
        if (const ControlIcon* icon = m_controlIcons[i])
            if (Owner<GNode> control = icon->newGControl(doc, true, m_controlIconTags[i], m_outline))
                group->attachSubNode(std::move(control));
    }
    // The stored box was computed from the former contents and no longer fits after nodes have
    // been removed and attached.
    grep->forgetBBox();
    return grep;
}

// ---- Graphics copied by instances ----------------------------------------------------------------------------------

void FamilySymbol::attachPretaggedGNodeToGGroup(int index, const Trf& trf, GGroup* group) const {
    // The index is used without a range check, so it must be a valid position in
    // m_pretaggingGNodes. A null entry there gives a warning and adds nothing.
    const GNode* root = m_pretaggingGNodes[index];
    if (!root) {
        A_WARN("pRoot == NULL");
        return;
    }
    const auto copyMoved = [&trf](const GNode* node) { return GCopyTrfVisitor(trf).copy(node); };
    const auto* filter = asKindOf<GFilter>(root);
    if (!filter) {
        group->attachSubNode(copyMoved(root));
        return;
    }
    // A filter is rebuilt by hand because its conditions need another transform than its children:
    // the children take the full one, the conditions one without scale.
    Owner<GFilter> copy(new GFilter);
    copy->assignGConditions(*filter);
    for (int i = filter->numSubNodes() - 1; i >= 0; --i)
        if (Owner<GNode> node = copyMoved(filter->getSubNode(i)))
            copy->attachSubNode(std::move(node));
    // Directions rotate with the instance, but keep their length.
    Trf turned = trf;
    double scale = 1.0;
    // For a uniform scale of 2, scaling by 0.5 brings the factor back to 1 and leaves the
    // rotation. A transform that isn't conformal is used unchanged.
    if (turned.isConformal(&scale) && !almostEqual(scale, 1.0))
        turned.scaleRight(1.0 / scale);
    copy->transformConditions(turned);
    group->attachSubNode(std::move(copy));
}

// Appends to the array without clearing it. The pointers still belong to the type, and null
// entries of the first two lists are passed on, so callers must test for them.
void FamilySymbol::getAllNonBRepGeomPtrs(Arr<const GNode*>* nodes) const {
    for (const GNode* node : m_nonBRepGeomPtrs)
        nodes->append(node);
    for (const Face* face : m_refFaces)
        nodes->append(face);
    for (const Geometry* cut : m_complexCutGeoms) {
        if (!cut)
            continue;
        for (int i = 0; i < cut->getNumFaces(); ++i)
            nodes->append(cut->getFace(i));
        for (int i = 0; i < cut->getNumEdges(); ++i)
            nodes->append(cut->getEdge(i));
    }
}

// Computes the ids on the first call and returns the stored set afterwards. Code that changes the
// nodes must reset m_areNonBRepGeomIdsKnown, or the old ids are returned.
const kvo::Set<ElementId>& FamilySymbol::getNonBRepGeomIds() const {
    if (m_areNonBRepGeomIdsKnown)
        return m_nonBRepGeomIds;
    m_nonBRepGeomIds.clear();
    Arr<const GNode*> nodes;
    getAllNonBRepGeomPtrs(&nodes);
    // getAllNonBRepGeomPtrs leaves out the pretagging nodes, but the elements they refer to count
    // as well.
    for (const GNode* node : m_pretaggingGNodes)
        nodes.append(node);
    for (const GNode* node : nodes)
        if (node)
            collectElementIds(*node, &m_nonBRepGeomIds);
    m_areNonBRepGeomIdsKnown = true;
    return m_nonBRepGeomIds;
}
