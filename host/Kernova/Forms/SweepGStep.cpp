/*
 * Connects a form to regeneration: the step names what the solid depends on, then has the form
 * build it and hands the result to setFormSolid. It works through GenSweep's virtual methods, so
 * each kind of form adds its own parents and geometry.
 */
#include "Kernova/Forms/SweepGStep.h"

#include "Formex/Geometry.h"
#include "Kernova/Forms/FormBetweenEnds.h"
#include "Kernova/Forms/FormSolid.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"

A_CLASS_DEF(SweepGStep, GeomStep, A_CREATE)
A_FIELDS(SweepGStep, 1)

SweepGStep::SweepGStep(GenSweep* form) : GeomStep(form) {}

void SweepGStep::getParents(Arr<Atom>* parents) const {
    const auto* form = static_cast<const GenSweep*>(getElement());
    parents->push_back(Sketch::getResultAtom(form->getSketchId()));
    parents->push_back(Atom(AtomType::DrivenElemParams, form->getId()));
    Arr<ElementId> params;
    form->getDrivableParams(&params);
    for (ElementId param : params)
        parents->push_back(Atom(AtomType::Param, form->getId(), param));
    form->addSolidParents(parents);
}

Err SweepGStep::regen(Element* form) {
    // Parameters can move both ends to the same place.
    const auto* ends = dynamic_cast<const FormBetweenEnds*>(form);
    if (ends && !FormBetweenEnds::areEnds(ends->getEndParam(0), ends->getEndParam(1))) {
        // The failure is reported to the user, but the step itself counts as done. Neither
        // createGeometry nor setFormSolid is called.
        reportFormFailure(form->getDocument(), form->getId(), KernovaFailures::FormHasNoThickness);
        return Err_Success;
    }
    Owner<Geometry> solid;
    const Err made = static_cast<GenSweep*>(form)->createGeometry(this, &solid);
    return setFormSolid(form, made, std::move(solid));
}
