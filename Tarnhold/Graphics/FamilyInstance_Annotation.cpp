// Annotations drawn in model families. They are displayed with each instance, at their size on paper.
#define A_SOURCE "Elem\\FamInstGRepUtil"
#include "Annora/NoteGraphics.h"
#include "Annora/TextNoteData.h"
#include "Family/Family.h"
#include "Graphics/CommonFamInstGRepUtil.h"
#include "Graphics/FittingGraphics.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/HostOrLinkElementId.h"
#include "Pictal/GElement.h"
#include "Pictal/GGTag.h"
#include "Pictal/GInstance.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"

// True for a generic annotation in the content of a model family.
bool FamilyInstance::isPretagging() const {
    if (getCategoryId() != OST_GenericAnnotation)
        return false;
    const ADocument* doc = getDocument();
    // For a transient instance the family that owns the document decides, for others the
    // instance's own family. Without a document or family the answer is false.
    const auto* family =
        doc ? doc->getElementAs<FamilyBase>(isTransient() ? doc->getOwnerFamilyId() : getFamilyId()) : nullptr;
    return family && family->isModel();
}

namespace {
// Only warns. The caller goes on with the mode as it is.
void warnOfUnsuitedRotation(TextRotationMode::Enum mode) {
    switch (int(mode)) {
        case 1:
        case 3:
            A_WARN(
                "TRM_RotateAndMirror and TRM_RotateAndMirrorKeepReadable should not be used with annotation families "
                "that "
                "use true mirrored FamilySymbols.");
            break;
        case 4:
            A_WARN("TRM_NoRotate not supported");
            break;
        case 5:
            A_WARN("TRM_NoRotateFixedOrigin not supported");
            break;
        default:
            break;
    }
}
}  // namespace

void FamilyInstance::addGNodesForPretagging(const DBView* view, const InstanceInfo& info, GGroup* group) const {
    // Attached before the type and family are looked up, so the instance's geometry stays in the
    // group even if there are no labels to add.
    Owner<GInstance> node(new GInstance(info));
    node->setTag(getGInstanceId());
    group->attachSubNode(std::move(node));
    const FamilySymbol* type = getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family)
        return;
    warnOfUnsuitedRotation(family->getTextRotationMode());
    const TextRotationMode::Enum mode = family->getTextRotationMode();
    const bool isKeptReadable =
        mode == TextRotationMode::RotateKeepReadable || mode == TextRotationMode::TRM_RotateAndMirrorKeepReadable;
    const OwnerArr<TagNoteData>& labels = type->getTagNotes();
    // Each label is passed with its index in the type. One that fails gives a warning and doesn't
    // stop the rest.
    for (int i = 0; i < labels.size(); ++i)
        if (addTagNoteToGGroup(getDocument(), labels[i], i, view, info.getTrf(), HostOrLinkElementId(getId()), group,
                               isKeptReadable) != Err_Success)
            A_WARN("addTagNoteToGGroup failed");
}

namespace {
// After all model graphics, and before everything that is drawn on top.
int findPlaceForTag(const GRep& graphics) {
    // Steps back from the end over nodes that have a style and lack the flag, and stops behind the
    // last node that differs. With five nodes of which index 2 is the last without a style, the
    // result is 3. If all are passed, it is 0.
    int place = graphics.numSubNodes();
    while (place > 0) {
        const GNode& node = *graphics.getSubNode(place - 1);
        if (node.hasFlag(0x4000) || !node.getGStyleId().getInt())
            break;
        --place;
    }
    return place;
}
}  // namespace

void FamilyInstance::pretagGRep(const DBView* view, GRep* graphics) const {
    const FamilySymbol* type = getComputedSymbol();
    if (!graphics || !type || type->getNumPretaggingGNodes() == 0)
        return;
    Owner<GElement> element(new GElement);
    element->setObjectType(2);
    element->setGStyleId(getDocument()->getStyleSettings()->getCategoryTable()->getGStyleId(OST_GenericAnnotation,
                                                                                            GStyleType::Projection));
    Trf fromPaper;
    // Turns sizes on paper into model sizes. A view scale of 0.01 gives a factor of 100, so 0.002
    // on paper becomes 0.2 in the model. The scale must not be zero.
    fromPaper.scaleRight(1.0 / view->getViewScale_());
    for (int i = type->getNumPretaggingGNodes() - 1; i >= 0; --i) {
        // Built anew for each node, since the orientation call below can change it.
        Trf place = getTrf() * fromPaper;
        maintainElectricalAnnotationOrientation(view, this, &place);
        // Set last, and from the instance's transform without the paper scale: the annotation's
        // size follows the view scale, but its position in the family must not.
        place.setOrigin(getTrf().mapPoint(type->getPretaggingTranslation(i)));
        type->attachPretaggedGNodeToGGroup(i, place, element.get());
    }
    Owner<GGTag> tag(new GGTag(false));
    tag->attachSubNode(std::move(element));
    // The tag isn't part of the graphics yet when its place is determined.
    graphics->attachSubNode(std::move(tag), findPlaceForTag(*graphics));
}

GRep* FamilyInstance::pretagOrCreateGRep(const DBView* view, bool visible, bool skipFabricationShape,
                                         Owner<GRep> graphics) {
    const FamilySymbol* type = getComputedSymbol();
    // Without annotations, or if the instance isn't visible, the graphics are returned as they
    // came, including null.
    if (visible && type && type->getNumPretaggingGNodes() > 0) {
        // Annotations need graphics of the instance's own to be attached to, so the base graphics
        // are made here if the caller had none.
        if (!graphics)
            graphics = CommonFamInstGRepUtil::generateInstanceGRepBase(this, view, skipFabricationShape);
        pretagGRep(view, graphics.get());
    }
    return graphics.release();
}
