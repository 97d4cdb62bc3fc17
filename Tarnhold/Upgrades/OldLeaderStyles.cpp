// In older documents, texts and tags contain the data of their arrowheads, and viewports that of their labels. Converts
// both to types.
#include "Annora/TextNoteAttributes.h"
#include "Kernova/Dimensions/DimensionStyle.h"
#include "Kernova/Dimensions/LeaderStyle.h"
#include "Kernova/Views/MarkTypes.h"
#include "Ostrel/StdMessage.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/SymbolIdMgr.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Views/CategoryTableInterface.h"
#include "TovelDB/Views/Viewport.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/AllOfClass.h"

#include <optional>

namespace {

bool isTagWithLeader(const FamilySymbol& type) {
    // Shared by kArrowheads and kRetiredArrows, so both treat the same tag types. Slave types are
    // left out.
    return !type.isASlave() && (isFreeModelTagCategory(type.getCategoryId()) || type.getCategoryId() == OST_RoomTags);
}

LeaderStyle* getDefaultLeaderStyle(const ADocument& doc) {
    // Null if the document has no manager for default types, or if the default id doesn't lead to
    // a leader style. Callers must handle both cases alike.
    const SymbolIdMgr* defaults = getSymbolIdMgr(&doc);
    return defaults ? doc.getElementAs<LeaderStyle>(defaults->getDefaultElementTypeId(ElementTypeGroup::LeaderStyle))
                    : nullptr;
}

}  // namespace

// ---- Arrowheads ----------------------------------------------------------------------------------------------------

namespace {

// The values stored in documents, slightly different from 60, 90 and 50 degrees.
constexpr double kPointed = 1.0471975511965967, kOpen = 1.570796326794895, kSharp = 0.8726646259971639;
// Handled in moveArrowToStyle before translateArrow is called. It leads to an invalid id instead
// of a style.
constexpr int kNoArrow = 4;

// Everything that decides the look of an arrowhead except its size, which comes from a separate
// parameter.
struct Arrow {
    int tickType;
    bool isFilled;
    double angle;
};

// Old numbers 1, 2, 5 and 6 all become the replacement tick type and differ only in fill and
// angle. Example: 5 and 6 share the angle of about 0.87 radians, but only 6 is filled.
Arrow translateArrow(int oldType) {
    switch (oldType) {
        case 1:
            return {TickType::Replacement, false, kPointed};
        case 2:
            return {TickType::Replacement, false, kOpen};
        case 3:
            return {3, true, kPointed};
        case 5:
            return {TickType::Replacement, false, kSharp};
        case 6:
            return {TickType::Replacement, true, kSharp};
        default:
            // A number without a case is kept as the tick type. This includes 0, which
            // moveArrowToStyle passes on when the old value is missing.
            return {oldType, false, kPointed};
    }
}

ElementId addLeaderStyle(ADocument& doc, const AString& name, const Arrow& arrow, double size) {
    auto* style = new LeaderStyle(&doc, name);
    // All properties are set before the style is added, so the document receives it complete.
    style->setTickType(arrow.tickType);
    style->setArrowFilled(arrow.isFilled);
    style->setArrowSizeAndAngle(size, arrow.angle);
    return doc.addSymbol(style, ElementId());
}

ElementId findOrAddLeaderStyle(ADocument& doc, const Arrow& arrow, double size) {
    // Fetched once, for the search by look as well as for the test of names. Styles with equal
    // look and size are shared, so a style is added only if none matches.
    const std::vector<LeaderStyle*> styles = getAll<LeaderStyle>(doc);
    for (const LeaderStyle* style : styles)
        if (style->looksLike(arrow.tickType, arrow.isFilled, size, arrow.angle))
            return style->getId();
    AString name;
    // Refers to the name variable itself, so it tests whichever name the loop below has just made.
    const auto isTaken = [&](const LeaderStyle* style) {
        AString other;
        return style->getName(&other) == name;
    };
    // Counting starts after the number of existing styles. Example: with three styles the first
    // attempt is "Arrowhead 4", and if that name is taken, "Arrowhead 5" follows.
    int number = static_cast<int>(styles.size());
    do
        name = AString::format("Arrowhead %d", ++number);
    while (std::any_of(styles.begin(), styles.end(), isTaken));
    return addLeaderStyle(doc, name, arrow, size);
}

void moveArrowToStyle(FamilySymbol& type) {
    // Both values must be read before their parameters are removed below.
    const Owner<ParameterValue> oldType = type.getParameterValue(ARROW_TYPE),
                                oldSize = type.getParameterValue(ARROW_SIZE);
    // A missing value, or one of another kind, counts as 0 here and as size 0.0 below, so the type
    // still receives the new parameter.
    const int arrowType = oldType && oldType->isInteger() ? oldType->asInteger() : 0;
    const double size = oldSize && oldSize->isDouble() ? oldSize->asDouble() : 0.0;
    type.removeParamInt(ARROW_TYPE);
    type.removeParamDouble(ARROW_SIZE);
    type.addParamElementId(LEADER_ARROWHEAD,
                           arrowType == kNoArrow
                               ? ElementId()
                               : findOrAddLeaderStyle(*type.getDocument(), translateArrow(arrowType), size));
}

}  // namespace

static const Upgrade kArrowheads("upgradeTextAttrAndTagsToHaveLeaderStyleParam", 225, [](ADocument& doc) {
    const bool isProject = !doc.getOwnerFamilyId().isValid();
    const LeaderStyle* style = getDefaultLeaderStyle(doc);
    ElementId defaultId = style ? style->getId() : ElementId();
    // Only a project creates a missing default: unfilled, about 60 degrees, size 0. In a family
    // document the id stays invalid, and the texts then get a parameter that names no style.
    if (!style && isProject) {
        defaultId = findOrAddLeaderStyle(doc, translateArrow(1), 0.0);
        getSymbolIdMgrForWrite(&doc)->setDefaultElementTypeId(ElementTypeGroup::LeaderStyle, defaultId);
    }
    for (TextNoteAttributes* attributes : getAll<TextNoteAttributes>(doc))
        attributes->addParamElementId(LEADER_ARROWHEAD, defaultId);
    // Comes after the default has been created, so a tag with the same look and size can reuse
    // that style.
    for (FamilySymbol* type : getAll<FamilySymbol>(doc))
        if (isProject && isTagWithLeader(*type))
            moveArrowToStyle(*type);
});

// ---- Removed kinds of arrowheads -----------------------------------------------------------------------------------

namespace {

LeaderStyle* getLeaderStyle(const Element& element) {
    const Owner<ParameterValue> value = element.getParameterValue(LEADER_ARROWHEAD);
    // Gives null for a missing parameter, for a value that is no id, and for an id of some other
    // element.
    return value && value->isElementId() ? element.getDocument()->getElementAs<LeaderStyle>(value->asElementId())
                                         : nullptr;
}

void dropRetiredArrow(Element& element) {
    if (const LeaderStyle* style = getLeaderStyle(element); style && style->getTickType() == TickType::None)
        element.addParamElementId(LEADER_ARROWHEAD, ElementId());
}

// In a family document they belong to its content. Styles of nested families remain with those.
template <class Style>
void giveToFamily(ADocument& doc) {
    FamilyBase* family = doc.getOwnerFamilyBase();
    if (!family)
        return;
    for (const Style* style : getAll<Style>(doc))
        if (!style->isInAFamily())
            addNewElementToFamily(&doc, family, style->getId());
}

}  // namespace

static const Upgrade kRetiredArrows("upgradeLeaderStylesRemoveTickTypeNone", {238, 2}, [](ADocument& doc) {
    // Lives until the end of the callback, so it also spans the deletion and the transfer to the
    // family.
    const RegenStepRepository::NoSteps noSteps(doc.getRegenStepRepository());
    // Texts, tags and dimensions must let go of retired styles before these are deleted further
    // down. Texts and tags can do without an arrowhead, so theirs is simply cleared.
    for (TextNoteAttributes* attributes : getAll<TextNoteAttributes>(doc))
        dropRetiredArrow(*attributes);
    for (FamilySymbol* type : getAll<FamilySymbol>(doc))
        if (isTagWithLeader(*type))
            dropRetiredArrow(*type);
    LeaderStyle* const byDefault = getDefaultLeaderStyle(doc);
    for (DimensionStyle* dimensions : getAll<DimensionStyle>(doc)) {
        LeaderStyle* const style = dimensions->getLeaderStyle();
        if (!style || style->getTickType() != TickType::None)
            continue;
        // Without a default the dimension keeps its own style, which is then converted. The
        // default may itself be of the retired kind: the first dimension that needs it converts
        // it, and later ones find it ready.
        LeaderStyle* const substitute = byDefault ? byDefault : style;  // dimensions need one
        if (substitute->getTickType() == TickType::None)
            substitute->setTickType(TickType::Replacement);
        dimensions->addParamElementId(LEADER_ARROWHEAD, substitute->getId());
    }
    // Collected only now, because the loop above may have turned a retired style into a valid one
    // that must stay.
    Arr<ElementId> retired;
    for (const LeaderStyle* style : getAll<LeaderStyle>(doc))
        if (style->getTickType() == TickType::None)
            retired.append(style->getId());
    doc.deleteElementsAndChildren(retired);
    // Runs after the deletion, so only styles that remain are added to the family. In a project
    // both calls do nothing.
    giveToFamily<DimensionStyle>(doc);
    giveToFamily<LeaderStyle>(doc);
});

// ---- Viewports -----------------------------------------------------------------------------------------------------

static const Upgrade kViewports("upgradeViewportAttrAndTags", {64, 2}, [](ADocument& doc) {
    if (doc.getOwnerFamilyId().isValid())
        return;
    SymbolIdMgr* defaults = getSymbolIdMgrForWrite(&doc);
    ElementId labelId;
    // The first label type found wins, as the validity test keeps later ones from replacing it.
    for (const FamilySymbol* type : getAll<FamilySymbol>(doc))
        if (!labelId.isValid() && type->getCategoryId() == OST_ViewportLabel)
            labelId = type->getId();
    if (labelId.isValid())
        defaults->setDefFamilySymId(OST_ViewportLabel, labelId);
    // The new type is created even if no label was found, and then holds an invalid label id. It
    // becomes the default, and all existing viewports are switched to it.
    const AString name = AString::formatRes(ResourceId("String_Family_ViewportNum", 6048), "1");
    const ElementId typeId = doc.addSymbol(new ViewportAttributes(&doc, name, labelId), ElementId());
    defaults->setDefaultElementTypeId(ElementTypeGroup::ViewportType, typeId);
    for (Viewport* viewport : getAll<Viewport>(doc))
        viewport->changeTypeIdInternal(typeId, nullptr, true);
});
