/*
 * Measures a document by writing out each element and adding the byte counts to its class's record
 * and to the totals, or dumps the elements one after another.
 */
#include "TovelDB/Search/DebugDump.h"

#include "Ostrel/ADumpContext.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/ObjectText.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"

DebugElemCountData debugDumpElemCount(const ADocument* doc) {
    DebugElemCountData data;
    ObjectWriter writer;
    for (ElementId id : doc->getAllElementIds()) {
        const Element* element = doc->getElement(id);
        const AString className(element->getRuntimeClass()->getPersistentName());
        // With 4-byte ints, a class name of 10 bytes gives 10 + 3 * 4 = 22.
        const std::uint64_t headSize = className.str().size() + 3 * sizeof(int);
        const std::uint64_t grepSize = element->getGRep() ? writer.write(*element->getGRep()).size() : 0;
        // Relies on the element's output including its graphics: 500 bytes with 200 of graphics
        // leave 300.
        const std::uint64_t elemSize = writer.write(*element).size() - grepSize;
        DebugElemCountData::Record& record = data.classes[className];
        ++record.count;
        record.headSize += headSize;
        record.elemSize += elemSize;
        record.grepSize += grepSize;
        data.totalHeadSize += headSize;
        data.totalElemSize += elemSize;
        data.totalGRepSize += grepSize;
    }
    return data;
}

void debugDumpAllElements(const ADocument* doc, ADumpContext& out) {
    for (ElementId id : doc->getAllElementIds())
        doc->getElement(id)->dumpElem(out, false);
}
