// Small preview pictures of types and of whole documents. A type needs no placed component for this. The document and
// its undo history don't change.
#pragma once

#include "Inkwell/ViewPicture.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Owner.h"

class ADocument;

struct PreviewPicture {
    // In a straight-on view, a type also shows its labelled lengths.
    enum class Side { Corner, Front, Top };

    // Null if it isn't a type of a family or has no shape. Requires a project with a level; works both inside and
    // outside transactions.
    static Owner<ViewPicture> drawType(ADocument* doc, ElementId typeId, Side side = Side::Corner);
    // Uses the view that the user has chosen, or else the most suitable one. Null if there is none.
    static Owner<ViewPicture> drawDocument(ADocument* doc);
};
