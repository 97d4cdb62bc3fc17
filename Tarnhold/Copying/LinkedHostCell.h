// Components on faces of a linked document. The list of changes in the link also reports when such a face has lost its
// element.
#pragma once

#include "TovelDB/Links/WatchRule.h"

class FamilyInstance;

class FaceHostedFamilyCellHelper : public MonitorRelationshipCellHelper {
    A_CLASS(FaceHostedFamilyCellHelper)
public:
    HostOrLinkElementId getIdOfMonitoredElement(const Element* element) const override;
    void addRulesToCell(MonitorRelationshipCell* cell) const override;
};

// Adds a cell to the instance while its host is in a linked document, and removes it otherwise. True if this changed.
bool updateFamInstMonitorRelationshipCell(FamilyInstance* instance);
