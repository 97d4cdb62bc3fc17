// Registrations for the family queries: a debug mode, a parameter, and the preparation of previews for conceptual
// families.
#include "Module/FamilySwitches.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamTable.h"
#include "TovelDB/Project/PreparePreviewEvent.h"
#include "TovelDB/Views/DBView.h"

namespace DebugModes {
DebugMode InPlaceAndTemplateTrusses(
    "InPlaceAndTemplateTrusses", 5,
    "Allows users to create in-place trusses and truss families (possibly 3d) from any template.");
}

namespace {

// Determines how wall layers wrap at inserts.
void addWallClosure(ParamTable* table) {
    auto* closure = new ParamDefComboStatic(TYPE_WALL_CLOSURE);
    closure->add(0, ResourceId("String_Family_ByHost"));
    closure->add(1, ResourceId("String_Family_Neither"));
    closure->add(2, ResourceId("IDS_INTERIOR_ONLY"));
    closure->add(3, ResourceId("IDS_EXTERIOR_ONLY"));
    closure->add(4, ResourceId("String_Family_Both"));
    table->addParam(closure);
}
const ParamTableInit kWallClosure(&addWallClosure);

// Levels and references are hidden in previews, because they only matter for editing.
void hideReferences(PreparePreviewEvent& event) {
    DBView* view = event.getView_();
    const ADocument* doc = view->getDocument();
    const auto* family = doc->getElementAs<FamilyBase>(view->getFamilyId());
    if (!family || !family->isNew2010() || view->getViewType() != ViewType::ThreeD)
        return;
    for (const ElementId category : {OST_Levels, OST_CLines, OST_ReferencePoints, OST_AdaptivePoints})
        view->hideCategoryTemporary(category);
    view->getDocument()->updateAllViews(nullptr, 0);
    event.setChanged();
}
const PreparePreviewEvent::Observer kOnPreparePreviewEvent("OnPreparePreviewEvent", &hideReferences);

}  // namespace
