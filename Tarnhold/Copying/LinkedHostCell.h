// Components on the faces of a linked document. The list of what has changed there also tells when such a face has lost
// its element.
#pragma once

#include "TovelDB/Links/WatchRule.h"

class FamilyInstance;

class FaceHostedFamilyCellHelper : public MonitorRelationshipCellHelper {
    A_CLASS(FaceHostedFamilyCellHelper)
public:
    HostOrLinkElementId getIdOfMonitoredElement(const Element* element) const override;
    void addRulesToCell(MonitorRelationshipCell* cell) const override;
};

// The instance has a cell while its host lies in a linked document. True when that has changed.
bool updateFamInstMonitorRelationshipCell(FamilyInstance* instance);
