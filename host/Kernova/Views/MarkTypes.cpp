/*
 * Stores which annotations mark datums and views, and draws them. Each type hands out pointers to
 * its mark fields through getMarks, and MarkedType uses these to report references and to clear
 * deleted marks, so a new mark field must be listed there, too. Retired fields have no member any
 * more; their values go to the document's upgrade notes under the type's id. Drawing goes through
 * addMark, which leaves the fallback to its caller.
 */
#include "Kernova/Views/MarkTypes.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/ObjectText.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GRep.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Views/AnnotationFamilyToGGroupOptions.h"

#include <algorithm>

// Stores the value of a retired field until the upgrades run.
template <class Old, class T>
static auto note(T Old::*member) {
    // Each retired field fills its own member of the record for this type id, so the fields of one
    // type may arrive in any order. Without a document there are no notes to write to, and the
    // value is dropped.
    return [member](const Element& type, const T& value, const ClassUpgradeContext& context) {
        if (context.getDocument())
            getUpgradeNotes<OldMarks<Old>>(context.getDocument()).byType[type.getId()].*member = value;
    };
}

A_CLASS_DEF(GridAttributes, ElementType, A_CREATE)
A_FIELDS(GridAttributes, 1, A_F(m_familyTagId),
         A_RETIRED(OldDatumBubble, m_bubbleRadius, note(&OldDatumBubble::m_bubbleRadius)),
         A_RETIRED(OldDatumBubble, m_bubbleCategoryId, note(&OldDatumBubble::m_bubbleCategoryId)))
A_CLASS_DEF(LevelAttributes, ElementType, A_CREATE)
A_FIELDS(LevelAttributes, 1, A_F(m_familyTagId),
         A_RETIRED(OldDatumBubble, m_bubbleRadius, note(&OldDatumBubble::m_bubbleRadius)))
A_CLASS_DEF(SectionAttributes, ElementType, A_CREATE)
A_FIELDS(SectionAttributes, 2, A_F(m_sectionHeadFamilyTagId), A_F(m_sectionTailFamilyTagId),
         A_RETIRED(OldSectionTail, m_tailWidth, note(&OldSectionTail::m_tailWidth)),
         A_RETIRED(OldSectionTail, m_tailLength, note(&OldSectionTail::m_tailLength)))
A_CLASS_DEF(ViewportAttributes, ElementType, A_CREATE)
A_FIELDS(ViewportAttributes, 1, A_F(m_labelTypeId))
A_CLASS_DEF(InteriorElevAttributes, ElementType, A_CREATE)
A_FIELDS(InteriorElevAttributes, 1, A_F(m_elevationSymbolId),
         A_RETIRED(OldElevationMark, m_pointerShape, note(&OldElevationMark::m_pointerShape)),
         A_RETIRED(OldElevationMark, m_width, note(&OldElevationMark::m_width)),
         A_RETIRED(OldElevationMark, m_arrowAngle, note(&OldElevationMark::m_arrowAngle)),
         A_RETIRED(OldElevationMark, m_isFilled, note(&OldElevationMark::m_isFilled)),
         A_RETIRED(OldElevationMark, m_showsViewName, note(&OldElevationMark::m_showsViewName)),
         A_RETIRED(OldElevationMark, m_textPosition, note(&OldElevationMark::m_textPosition)),
         A_RETIRED(OldElevationMark, m_viewNamePosition, note(&OldElevationMark::m_viewNamePosition)),
         A_RETIRED(OldElevationMark, m_referenceLabelPosition, note(&OldElevationMark::m_referenceLabelPosition)))

void GridAttributes::setFamilyTagId(ElementId id) {
    // The setters announce the change before they write.
    preTouch();
    m_familyTagId = id;
}

void LevelAttributes::setFamilyTagId(ElementId id) {
    preTouch();
    m_familyTagId = id;
}

void SectionAttributes::setSectionHeadFamilyTagId(ElementId id) {
    preTouch();
    m_sectionHeadFamilyTagId = id;
}

void SectionAttributes::setSectionTailFamilyTagId(ElementId id) {
    preTouch();
    m_sectionTailFamilyTagId = id;
}

void InteriorElevAttributes::setElevationSymbolId(ElementId id) {
    preTouch();
    m_elevationSymbolId = id;
}

ViewportAttributes::ViewportAttributes(ADocument* doc, const AString& name, ElementId labelTypeId)
    : MarkedType(doc), m_labelTypeId(labelTypeId) {
    setName(name);
}

void MarkedType::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                    DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    ElementType::addDeletionParents(args, parents, dependencies, referenced);
    // getMarks isn't const because updateForDeletion writes through its pointers; here they are
    // only read. The marks are references, not parents, so the type outlives them.
    for (const ElementId* mark : const_cast<MarkedType*>(this)->getMarks())
        if (referenced && mark->isValid())
            referenced->insert(*mark);
}

void MarkedType::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                   ADocument* doc) {
    ElementType::updateForDeletion(args, isDeleted, doc);
    for (ElementId* mark : getMarks())
        if (mark->isValid() && isDeleted(*mark)) {
            // Called only when a mark is really lost, so that other deletions leave the type
            // untouched.
            preTouch();
            *mark = ElementId();
        }
}

// On entry, `end` is the anchor of the annotation; on success it becomes the point where the line
// should stop. On failure it keeps its value, so the caller can draw something plain from the same
// point.
bool addMark(ElementId markId, const Element& marked, const DBView& view, double angle, GRep* graphics, XYZ* end,
             const XYZ& wayOfLine) {
    AnnotationFamilyToGGroupOptions options;
    options.m_anchor = *end;
    options.m_angle = angle;
    options.m_view = &view;
    options.m_taggedElement = HostOrLinkElementId(marked.getId());
    XYZ sides[4];
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    // The order matters: the module is only asked for a valid id, and the sides are only read
    // after it has succeeded.
    if (!markId.isValid() || !module ||
        module->addAnnotationFamilyToGGroup(marked.getDocument(), markId, options, graphics, &sides) != Err_Success)
        return false;
    // Starting from zero, the end can only move back against the line. If the sides lie at -4, 4,
    // 0 and 0 along the way, the line stops 4 before the anchor. The default way is the zero
    // vector, which makes every product 0 and leaves the end in place.
    double nearest = 0.0;
    for (const XYZ& side : sides)
        nearest = std::min(nearest, vecDot(side - *end, wayOfLine));
    *end = *end + nearest * wayOfLine;
    return true;
}
