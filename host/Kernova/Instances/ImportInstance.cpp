/*
 * Displays an imported drawing by putting transformed copies of its stored curves into the base
 * GRep.
 */
#include "Kernova/Instances/ImportInstance.h"

#include "Ostrel/ADDTable.h"
#include "Pictal/GCurve.h"
#include "Pictal/GRep.h"

A_CLASS_DEF(ImportInstance, Instance, A_CREATE)
A_FIELDS(ImportInstance, 1, A_F(m_lines))

ImportInstance::ImportInstance() = default;
ImportInstance::ImportInstance(ADocument* doc, OwnerArr<GCurve> lines)
    : Instance(doc, ElementId()), m_lines(std::move(lines)) {}
ImportInstance::~ImportInstance() = default;

GRep* ImportInstance::generateInstanceModelGRep() {
    GRep* grep = getOrCreateAndAddBaseGRep();
    // Without this, each call would add the lines once more.
    grep->clear();
    for (const GCurve* line : m_lines) {
        // The stored line stays untransformed; otherwise repeated calls would apply the transform
        // again and again.
        Owner<GCurve> shown = line->copy();
        shown->transform(getTrf());
        grep->attachSubNode(shown.release(), -1);
    }
    return grep;
}
