/*
 * Registers the schedule classes by kind only, including DBViewSchedule, which is declared in a
 * header of its own.
 */
#include "Kernova/Views/ScheduleInstance.h"

#include "Kernova/Views/DBViewSchedule.h"
#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(DBViewSchedule, DBView, A_KIND_ONLY)
A_CLASS_DEF(ScheduleInstance, Element, A_KIND_ONLY)
A_CLASS_DEF(ScheduleSchema, AObject, A_KIND_ONLY)
A_CLASS_DEF(ScheduleData, AObject, A_KIND_ONLY)
A_CLASS_DEF(AllScheduleInstanceRegenData, FamSymRegenData, A_KIND_ONLY)
