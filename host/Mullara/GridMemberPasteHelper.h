// Lines of a curtain grid, and walls in its cells, are only copied together with it.
#pragma once

#include "TovelDB/Helpers/PasteHelper.h"

class GridMemberPasteHelper : public PasteHelper {
public:
    using PasteHelper::PasteHelper;

protected:
    bool canCopyInternal(const PickPredicate& picked, ResourceId* message, const ElementCuttingOptions&,
                         CanCopyArgs*) const override;
};
