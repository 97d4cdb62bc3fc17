// A title block brings the schedules of its family to its sheet. They are renewed when its type or its place changes.
#pragma once

#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/RegenStep.h"

class TitleBlockScheduleStep : public RegenStep {
public:
    explicit TitleBlockScheduleStep(ElementId instance) : RegenStep(AtomType::TitleBlockSchedules, instance) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};
