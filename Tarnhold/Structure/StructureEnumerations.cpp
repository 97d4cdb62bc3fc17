/*
 * Lists the enumerator names of two enumerations for column attachments.
 */
#include "Structure/StructureEnumerations.h"

#include "Ostrel/EnumNames.h"

A_ENUM_NAMES(ColumnAttachmentCutStyle, CutColumn, CutTarget, None)
A_ENUM_NAMES(ColumnAttachmentJustification, Minimum, Midpoint, Maximum, Tangent)
