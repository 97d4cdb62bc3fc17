// Dimensions along a row of tagged elements show "equal" only where the tags have the same text.
#include "Annora/NoteGraphics.h"
#include "Annora/TextNoteData.h"
#include "Family/Family.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Dimensions/EqualReferenceZone.h"
#include "Kernova/Dimensions/LinearDimString.h"
#include "Kernova/Instances/TvlLinkInstance.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "TovelDB/Document/ADocument.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

// Formats both tags with the label's own parameter formatting and compares the results. The `&&`
// chain stops at the first failure, so a tag whose text can't be formatted counts as different
// from its neighbour, even if both fail.
static bool tagTextsEqual(const ControlledConstDocAccess& doc, const TagNoteData& label, const HostOrLinkElementId& a,
                          const HostOrLinkElementId& b) {
    AString texts[2];
    return !TagFormatting::formatTagText(doc, a, label.getParamFormattingArr(), &texts[0]) &&
           !TagFormatting::formatTagText(doc, b, label.getParamFormattingArr(), &texts[1]) && texts[0] == texts[1];
}

// Splits the references, in their given order, into runs of neighbours with the same text. Texts
// A, A, B, A give three zones with 2, 1 and 1 references; the last A doesn't rejoin the first
// zone, because a reference is compared only with the one before it.
Err DLLAccess_TarnholdImpl::getEqualReferenceZones(ElementEvaluator& evaluator, const ControlledDocAccess& doc,
                                                   const DBView*, ElementId tagTypeId,
                                                   const Arr<HostOrLinkElementId>& references,
                                                   const HostOrLinkElementId& dimensionId,
                                                   Arr<EqualReferenceZone>* zones) {
    const auto* type = doc->getElementAs<FamilySymbol>(tagTypeId);
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    const auto* dimension = asKindOf<LinearDimString>(getElementFromCorrectDocument(doc, dimensionId));
    // Checked before anything is appended, so `zones` is unchanged on failure.
    if (!family || family->isModel() || !dimension)
        return Err_Failure;
    evaluator.addElementToTrack(dimension);
    for (const HostOrLinkElementId& reference : references) {
        const auto saysTheSame = [&](const TagNoteData* label) {
            return tagTextsEqual(doc, *label, zones->back().references.back(), reference);
        };
        const auto& labels = type->getTagNotes();
        // The address test picks out the first reference, which has no open zone to compare with;
        // `saysTheSame` would otherwise read `back()` of a possibly empty list. For a type without
        // labels `all_of` is true, and all references share one zone.
        if (&reference == &references[0] || !std::all_of(labels.begin(), labels.end(), saysTheSame))
            zones->push_back({});
        zones->back().references.push_back(reference);
        zones->back().numVisibleEnds += dimension->countVisibleWitnessRefsForElem(evaluator, reference);
    }
    return Err_Success;
}
