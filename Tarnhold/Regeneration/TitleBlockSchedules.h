// Adds the schedules in a title block's family to its sheet. They are recreated when the type or position of the title
// block changes.
#pragma once

#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/RegenStep.h"

class TitleBlockScheduleStep : public RegenStep {
public:
    explicit TitleBlockScheduleStep(ElementId instance) : RegenStep(AtomType::TitleBlockSchedules, instance) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};
