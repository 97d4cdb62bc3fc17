// Small pictures to choose by: of a type, though no component of it may stand anywhere, and of a whole document. The
// document stays as it was, and so does its history.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Views/ViewPicture.h"

class ADocument;

struct PreviewPicture {
    // Looked at straight on, a type shows the lengths that its parameters label.
    enum class Side { Corner, Front, Top };

    // Null if it isn't a type of a family, or has no shape. In a project that has a level, outside of transactions or
    // within one.
    static Owner<ViewPicture> drawType(ADocument* doc, ElementId typeId, Side side = Side::Corner);
    // In the view that the user has chosen for it, else in the one that suits best. Null when there is none.
    static Owner<ViewPicture> drawDocument(ADocument* doc);
};
