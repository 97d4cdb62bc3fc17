/*
 * Compares the height of pasted columns with that of their originals and gathers those that became
 * too short into one warning. The same function measures both, each against the levels of its own
 * document.
 */
#include "Copying/PastedColumns.h"

#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Pasting/ElementCutting.h"
#include "TovelDB/Transactions/FailureMessage.h"

namespace {

constexpr FailureDefinitionId kShortColumns{"9A1F3EC9-3C6E-496F-B844-1F060EAC7F03"};
const RegisterFailureDefinition kDefinition =
    defineFailure(kShortColumns, FailureSeverity::Warning, {"String_Pasting_ShortColumns", 60602});

// The height between its two levels; negative if it doesn't have two.
double getHeight(const ADocument& doc, const FamilyInstance* column) {
    if (!column || !isColumn(column) || column->getNumRefIds() != 2)
        return -1.0;
    double ends[2];
    for (const int end : {0, 1}) {
        const auto* level = doc.getElementAs<Level>(column->getRefId(end));
        if (!level)
            return -1.0;
        ends[end] = level->getElevation() + column->getRefLevelOffset(end);
    }
    return ends[1] - ends[0];
}

}  // namespace

void warnOfShortColumns(ADocument* doc, const ElementCutting& cutting) {
    constexpr double shortest = 0.5;
    kvo::Set<ElementId> shown;
    for (const auto& [copy, original] : cutting.getPastedToOriginalMap()) {
        const double height = getHeight(*doc, doc->getElementAs<FamilyInstance>(copy));
        const ADocument* source = cutting.getDocument();
        // The -1 of getHeight fails either comparison, so anything but a column with two levels
        // drops out. A copy between 10.0 and 10.3 is 0.3 high: it is reported if the original was
        // 3.0 high, but not if that was 0.4.
        if (height >= 0.0 && height < shortest && source &&
            getHeight(*source, source->getElementAs<FamilyInstance>(original)) > shortest)
            shown.insert(copy);
    }
    if (!shown.empty())
        doc->postFailure(Owner<FailureMessage>(new FailureMessage(kShortColumns, shown)));
}
