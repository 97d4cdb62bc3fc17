// Names elevation views of families after the sides of the object (left, front). Older versions used compass
// directions.
#include "Authoring/NewFamily.h"
#include "Family/Family.h"
#include "Ostrel/StdMessage.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Search/FilteredElementCollector.h"
#include "TovelDB/Views/DBView.h"

static AString getText(const ResourceId& id) { return StdMessage(id).getText(); }

// Compares names by their message texts, so a view that was given another name is left alone. A
// view named with the text of String_Family_EastElevation, for example, gets that of
// IDS_RIGHT_ELEVATION.
void renameCompassElevationViews(ADocument* doc) {
    static constexpr struct {
        ResourceId m_compass, m_side;
    } kNames[] = {
        {{"String_Family_EastElevation", 6043}, {"IDS_RIGHT_ELEVATION", 38698}},
        {{"String_Family_WestElevation", 6044}, {"IDS_LEFT_ELEVATION", 38697}},
        {{"String_Family_SouthElevation", 6042}, {"IDS_FRONT_ELEVATION", 38699}},
        {{"String_Family_NorthElevation", 6041}, {"IDS_BACK_ELEVATION", 38700}},
    };
    FilteredElementCollector collector(doc);
    collector.ofClass(DBViewSection::s_GetARunTimeClass()).allowElementsForUpgrade_();
    for (Element* element : collector.getElements()) {
        auto* view = static_cast<DBViewSection*>(element);
        const auto* family = doc->getElementAs<Family>(view->getFamilyId());
        // Skips views that belong to no family, and those of in-place families.
        if (!family || family->isInPlace())
            continue;
        for (const auto& row : kNames)
            if (view->getName() == getText(row.m_compass)) {
                view->setName_(getText(row.m_side));
                // One match is enough. Without the break, the new name would be compared with the
                // remaining rows and could be replaced again.
                break;
            }
    }
}
