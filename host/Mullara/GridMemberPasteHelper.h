// Lines of a curtain grid, and walls in its cells, are copied with it or not at all.
#pragma once

#include "TovelDB/Helpers/PasteHelper.h"

class GridMemberPasteHelper : public PasteHelper {
public:
    using PasteHelper::PasteHelper;

protected:
    bool canCopyInternal(const PickPredicate& picked, ResourceId* message, const ElementCuttingOptions&,
                         CanCopyArgs*) const override;
};
