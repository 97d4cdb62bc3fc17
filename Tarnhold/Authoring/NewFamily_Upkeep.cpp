// Looking after family documents that exist: names of views that older versions gave, and a check of the contents.
#define A_SOURCE "Elem\\FamilyIO"
#include "Authoring/NewFamily.h"
#include "Family/Family.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/StdMessage.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Search/FilteredElementCollector.h"
#include "TovelDB/Views/DBView.h"

namespace {

const ElemIterTestCoverageContext s_vettingContext("context_FamilyIO_2");

AString getText(const ResourceId& id) { return StdMessage(id).getText(); }

}  // namespace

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
        if (!family || family->isInPlace())
            continue;
        for (const auto& row : kNames)
            if (view->getName() == getText(row.m_compass)) {
                view->setName_(getText(row.m_side));
                break;
            }
    }
}

void vetteFamilyContents(ADocument* doc) {
    const Family* family = getOwnerFamily(doc);
    if (!A_ASSERT(family))
        return;
    for (const auto& [id, index] : family->getContents())
        if (!doc->getElement(id))
            A_WARN("Family contents has something spurious.");
    for (ElemIter it(*doc, s_vettingContext, 33); !it.isDone(); it.increment()) {
        if (it.getElement() == family)
            continue;  // it owns the others, and is owned by none
        if (it.getElement()->getFamilyId() != family->getId())
            A_WARN("Element doesn't know about its family.");
        if (!family->containsElementId(it.elementId()))
            A_WARN("Family contents are lacking");
    }
}

void collectGLinesFromGNode(const GNode* node, Arr<const GLine*>* lines, bool descendIntoLines) {
    const int count = node->numSubNodes();
    for (int i = 0; i < count; ++i) {
        const GNode* subNode = node->getSubNode(i);
        if (!subNode)
            continue;
        const auto* line = asKindOf<GLine>(subNode);
        if (line)
            lines->push_back(line);
        if ((!line || descendIntoLines) && subNode->numSubNodes() != 0)
            collectGLinesFromGNode(subNode, lines, descendIntoLines);
    }
}
