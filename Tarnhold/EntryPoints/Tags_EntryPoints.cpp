// Queries on tagged elements, for tags and the modules that draw them.
#define A_SOURCE "Elem\\FamInstGRepUtil"
#include "Annora/IndependentTag.h"
#include "Annora/LabelParamMapper.h"
#include "Annora/NoteGraphics.h"
#include "Annora/TextNoteData.h"
#include "Family/Family.h"
#include "Graphics/AnnotationContent.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Instances/TvlLinkInstance.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Exceptions.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Project/SymbolIdMgr.h"
#include "TovelDB/Views/CategoryTableInterface.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/DoorWindowTagHeads.h"
#include "Wallix/HostObj.h"

#include <algorithm>

using Access = DLLAccess_TarnholdImpl;

// ---- Types of tags --------------------------------------------------------------------------------------------------

namespace {

// Finds what a tag says, which category its family serves and where its head belongs. The queries
// by type id share findTagType, which warns and returns null if the id is no family symbol;
// formatTagText runs the category query first and relies on its success. The position queries take
// a point of the tagged instance, map it into the model and then shift it along the directions of
// the view. getTagTextForIndependentTag reports misuse by throwing instead of returning an error
// code.
const FamilySymbol* findTagType(const ControlledConstDocAccess& doc, ElementId typeId) {
    const auto* type = doc.getDocument() ? doc.getDocument()->getElementAs<FamilySymbol>(typeId) : nullptr;
    if (!type)
        A_WARN("could not find family symbol");
    return type;
}

}  // namespace

Err Access::addAnnotationFamilyToGGroup(const ControlledConstDocAccess& doc, ElementId typeId,
                                        const AnnotationFamilyToGGroupOptions& options, GGroup* group,
                                        XYZ (*boxMiddlePoints)[4]) {
    BoxMiddlePoints points;
    // The leading :: picks the free function; the bare name would find this member. The points are
    // requested only if the caller wants them, and are copied out only on success, so on failure
    // the caller's array keeps its contents.
    const Err err = ::addAnnotationFamilyToGGroup(doc, typeId, options, group, boxMiddlePoints ? &points : nullptr);
    if (err == Err_Success && boxMiddlePoints)
        std::copy(points.begin(), points.end(), *boxMiddlePoints);
    return err;
}

Err Access::getTagFamilyCategoryId(const ControlledConstDocAccess& doc, ElementId typeId, ElementId* categoryId) {
    *categoryId = ElementId();
    const FamilySymbol* type = findTagType(doc, typeId);
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family)
        return Err_NotFound;
    // Only annotation families can serve as tags. The output was reset at the start, so it holds a
    // default id on this and the other failure paths.
    if (family->isModel())
        return A_WARNED(Err_Failure, "tag family is model family!");
    *categoryId = family->getFamilyCategoryIdForAPI_();
    return Err_Success;
}

// ---- Texts ----------------------------------------------------------------------------------------------------------

Err Access::formatTagText(const ControlledConstDocAccess& doc, const HostOrLinkElementId& tagged, ElementId tagTypeId,
                          ElementId paramId, const LabelParamMapper& params, AString* text) {
    // The category itself is not used. The call is made for its checks: the type exists, has a
    // family, and that family is no model family.
    ElementId category;
    if (const Err err = getTagFamilyCategoryId(doc, tagTypeId, &category))
        return err;
    // The result needs no null test, because the category query above has already found the same
    // type.
    for (const TagNoteData* note : findTagType(doc, tagTypeId)->getTagNotes())
        for (const ParamFormatting& label : note->getParamFormattingArr())
            if (params.getParamId(doc.getDocument(), tagged, label.m_paramId) == paramId) {
                // The formatter takes a list of labels, so a list of one limits the text to the
                // matching label. The first match in note order wins, even if a later label maps
                // to the same parameter.
                Arr<ParamFormatting> only;
                only.push_back(label);
                return TagFormatting::formatTagText(doc, tagged, only, text);
            }
    return Err_NotFound;
}

AString Access::getTagTextForIndependentTag(const IndependentTag* tag) {
    // The null test has to come first, since the later conditions dereference the tag.
    const char* problem = !tag                     ? "NULL tagging element"
                          : tag->isTaggingLink_()  ? "The tagging element in link is not supported"
                          : !tag->getOwnerDBView() ? "NULL tag owner DBView"
                                                   : nullptr;
    if (problem)
        throw InvalidOperationException(A_FUNCTION_ID, problem);
    AString text;
    const ADocument* doc = tag->getDocument();
    // A tag whose type can't be found gives an empty text, not an exception.
    if (const auto* type = doc->getElementAs<FamilySymbol>(tag->getTypeId()))
        for (const TagNoteData* note : type->getTagNotes())
            for (const ParamFormatting& label : note->getParamFormattingArr()) {
                AString value;
                TagFormatting::getParamValueForTag(&value, doc, tag->getTaggedElementId(), label);
                label.getFormattedStringForParam(value, &text);
            }
    return text;
}

// ---- Positions ------------------------------------------------------------------------------------------------------

// On the side of the element that faces the view, at the depth of the tag head.
void Access::getModelTestPointForIndependentTag(const DBView* view, const Element* element, const XYZ& head,
                                                XYZ* point) {
    const auto* instance = asKindOf<FamilyInstance>(element);
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    XYZ low, high, toEye, depth;
    // On this return the point is left unchanged, so the caller should initialize it.
    if (!view || !type || !type->getBBox(&low, &high))
        return;
    // After a rotation the mapped corners need not be minimum and maximum any more: turned by 90
    // degrees about z, (0,0,0) and (4,1,0) become (0,0,0) and (-1,4,0). Their midpoint is still
    // the center of the box.
    low = instance->getTrf().mapPoint(low);
    high = instance->getTrf().mapPoint(high);
    view->getViewDirections(nullptr, nullptr, &toEye);
    *point = 0.5 * (low + high);
    // Plans use the height of the mapped upper corner. Sections go half the extent along toEye
    // plus a tolerance, to end just in front of the element; vecDot may be negative after a
    // rotation, hence the std::abs. Other views keep the center.
    if (view->getViewType() == ViewType::FloorPlan || view->getViewType() == ViewType::CeilingPlan)
        point->z = high.z;
    else if (view->getViewType() == ViewType::Section)
        *point += (std::abs(vecDot(high - low, toEye)) * 0.5 + kVecTolerance) * toEye;
    // Only the part of the difference along toEye is added. With toEye (0,0,1), a point (1,2,3)
    // and a head (5,5,10) give (1,2,10).
    if (vecDecompose(head - *point, toEye, &depth, nullptr) == Err_Success)
        *point += depth;
}

namespace {

// The size of the default tag of a category, which is the distance to keep between tag and element.
double getTagMargin(const ControlledConstDocAccess& doc, ElementId categoryId) {
    const SymbolIdMgr* defaults = getSymbolIdMgr(doc.getDocument());
    const ElementId tagCategory = getTagForCategory(categoryId);
    const auto* type = defaults && tagCategory.isValid()
                           ? doc.getDocument()->getElementAs<FamilySymbol>(defaults->getDefFamilySymId(tagCategory))
                           : nullptr;
    XYZ low, high;
    // Half the mean of width and height: a tag of 4 by 2 gives 0.25 * 6 = 1.5. Without a default
    // tag or a box the margin is 0.
    return type && type->getBBox(&low, &high) ? 0.25 * ((high.x - low.x) + (high.y - low.y)) : 0.0;
}

// Moves the head away from the wall, on the side where it is.
Err moveAwayFromCurve(const GCurve& curve, const XYZ& toEye, double distance, XYZ* head) {
    XYZ foot, derivative, way;
    double param = 0.0;
    if (curve.projectPoint(*head, &foot, &param) != Err_Success)
        return A_WARNED(Err_Failure, "is projectErr handled properly?");
    // Brings the foot to the depth of the head, so that the shift stays in the view plane. With
    // toEye (0,0,1), head (3,2,5) and foot (3,0,0), the foot becomes (3,0,5) and way is (0,2,0); a
    // distance of 1 then puts the head at (3,1,5).
    foot += vecDot(*head - foot, toEye) * toEye;
    way = *head - foot;
    // A head on the curve is on neither side, and a zero vector has no direction to normalize. The
    // side is then taken from the curve: toEye (0,0,1) and a derivative (1,0,0) give (0,1,0).
    if (vecLength(way) <= kVecTolerance) {
        curve.evaluate(param, false, nullptr, &derivative);
        way = vecCross(toEye, derivative);
    }
    vecUnit(&way);
    *head = foot + distance * way;
    return Err_Success;
}

}  // namespace

Err Access::getDefHeadPosForDoorWindowTag(const ControlledConstDocAccess& doc, const HostOrLinkElementId& id,
                                          const DBView* view, XYZ* head, bool addOffset, double offset) {
    *head = XYZ();
    const auto* instance = asKindOf<FamilyInstance>(getElementFromCorrectDocument(doc, id, view));
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    if (!type || !view)
        return Err_NotApplicable;
    const auto* link = id.isLinked() ? doc.getDocument()->getElementAs<TvlLinkInstance>(id.hostId()) : nullptr;
    // An instance in a link is placed by the link's proxy view if there is one, otherwise by the
    // given view.
    const DBView* shownIn = link && link->getProxyDBView() ? link->getProxyDBView() : view;
    if (getDefHeadPosForDoorWindowInst(instance, shownIn, head) != Err_Success) {
        type->getOrigin(head);
        *head = instance->getTrf().mapPoint(*head);
    }
    // From here on the head is in host coordinates. This must precede the offset, which uses the
    // directions of the host's view.
    if (link)
        *head = link->getTrf().mapPoint(*head);
    if (!addOffset)
        return Err_Success;

    // Dividing by the view scale turns sizes on the sheet into model distances: an offset of 0.5
    // and a margin of 1.5 at a scale of 0.01 give 200.
    const double distance = (offset + getTagMargin(doc, getCategoryIdInHostDocument(doc, id))) / view->getViewScale_();
    XYZ up, toEye;
    view->getViewDirections(nullptr, &up, &toEye);
    const HostObj* host = view->getViewType() == ViewType::FloorPlan ? instance->getHost() : nullptr;
    const CurveDriver* driver = host ? host->getCurveDriver() : nullptr;
    // Outside floor plans, or without a host curve, there is no wall to move away from, so the
    // head goes up in the view.
    if (!driver || !driver->getCurve()) {
        *head += distance * up;
        return Err_Success;
    }
    // The transform below changes the curve in place, so it must work on a copy and not on the
    // curve of the host's driver.
    const Owner<GCurve> curve = driver->getCurve()->copy();
    if (link && curve->transform(link->getTrf()) != Err_Success)
        return A_WARNED(Err_Failure, "Failed to transform curve.");
    return moveAwayFromCurve(*curve, toEye, distance, head);
}
