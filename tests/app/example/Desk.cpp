#include "Kernova/Drawing.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Ostrel/ModuleLoader.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/StyleSettings.h"

#include <cstdio>

// Draws the top of a desk between two planes. The parameter Width is the distance between them.
bool drawDesk(const AString& path) {
    ADocument doc;
    Transaction change({"Example", 0}, &doc, "Desk");
    initStyleSettings(&doc, UnitSystem::Metric);
    DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&doc, AString(), OST_Furniture);

    Drawing drawing(&doc);
    const ElementId width = drawing.addParameter("Width", 3);
    const RefPlane *left = drawing.addPlane(0, 0), *right = drawing.addPlane(0, 3);
    drawing.addDimension(left, right, {1, 0, 0})->setSegParamId(drawing.evaluator, 0, width);
    VarSketch* top = drawing.addSketch(drawing.addSketchPlane(drawing.addPlane(2, 2.4)),
                                       {{0, 0, 2.4}, {3, 0, 2.4}, {3, 2, 2.4}, {0, 2, 2.4}});
    drawing.addDimension(left, top->getCurveElem(3), {1, 0, 0}, top, true);  // locked: the outline follows the planes
    drawing.addDimension(right, top->getCurveElem(1), {1, 0, 0}, top, true);
    ExtrusionElem::create(&doc, top, 0, 0.1);
    drawing.addType("Long", {{width, ParamStorage(5.0)}});
    return !change.commit() && !DocumentFile::saveAs(&doc, path);
}

// Usage: desk MODULE. Draws the family, loads it into an office and places a long desk there.
int main(int, char** arguments) {
    ModuleLoader module;
    if (module.load(arguments[1]) || !drawDesk("Desk.family"))
        return 1;
    ADocument office;
    Drawing drawing(&office);
    AString reason;
    if (drawing.load("Desk.family", &reason)) {
        std::fprintf(stderr, "%s\n", reason.c_str());
        return 1;
    }
    Transaction change({"Example", 0}, &office, "Furnish");
    if (!drawing.place(drawing.findType("Desk", "Long"), {8, 0, 0}) || change.commit())
        return 1;  // a transaction that is not committed is rolled back
    return DocumentFile::saveAs(&office, "Office.project") ? 1 : 0;
}
