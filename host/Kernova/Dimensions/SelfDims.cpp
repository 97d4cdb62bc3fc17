#include "Kernova/Dimensions/SelfDims.h"

#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Views/DBView.h"

Err createLengthSelfDim(ADocument* doc, ElementId viewId, OwnerArr<Dimension>* dimensions, const Element* element,
                        const GLine& line, double, double, const GeomRef& start, const GeomRef& end, const XYZ& normal,
                        int, const GView*) {
    if (!element || !dimensions || !vecsAreOrthogonal(line.getDirection(), normal))
        return Err_InvalidInput;
    OwnerArr<SegInPlaneRef> refs;
    refs.append(new GeomSegInPlaneRef(start));
    refs.append(new GeomSegInPlaneRef(end));
    auto* dimension = new LinearConstraint(doc, std::move(refs), line.getDirection(), normal, line.getEnd(0));
    dimension->setControlledElemId(element->getId());
    dimension->setOwnerDBViewId(viewId);
    dimensions->append(dimension);
    return Err_Success;
}

double dimOffsetSetting(int, const DBView* view) {
    constexpr double onPaper = 0.03;
    return view ? onPaper / view->getViewScale_() : 0.0;
}
