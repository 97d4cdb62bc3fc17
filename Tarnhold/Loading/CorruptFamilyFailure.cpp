#include "Loading/CorruptFamilyFailure.h"

#include "Ostrel/Journal.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/FailureResolution.h"

namespace {

const RegisterFailureDefinition kCorruptFamilies =
    defineFailure(FamilyFailures::UnableToUpgradeDueToCorruptFamilies, FailureSeverity::Fatal,
                  {"String_Family_UnableToUpgradeDueToCorruptFamilies", 6395})
        .addExtraString({"IDS_NAME", 8335})
        .addExtraString({"IDS_NAME", 8335})
        .addDeletion({"String_Family_DeleteFamilies"});

}  // namespace

bool postCorruptFamilyFailure(ADocument* doc, const kvo::Set<ElementId>& familyIds, const AString& text) {
    kvo::Set<ElementId> found;
    AString list;
    for (ElementId id : familyIds) {
        const Element* element = doc->getElement(id);
        if (!element)
            continue;
        found.insert(id);
        AString name;
        element->getName(&name);
        list += "\n- " + name;
        FYI::fyiComment("Family is corrupt and needs to be reloaded: " + name);
    }
    if (found.empty())
        return false;
    Owner<FailureMessage> message(new FailureMessage(FamilyFailures::UnableToUpgradeDueToCorruptFamilies));
    message->setMessageStrings(text, list);
    message->addResolution(FailureResolutionType::DeleteElements, new DeleteElements(found));
    doc->postError(std::move(message));
    return true;
}
