// Families created for a single instance and edited in place. Between edits, the content is kept in the family's own
// coordinates.
//
// beginEditingAdHocFamily and finishEditingAdHocFamily of the interface object create the family and open the
// transaction; these two only begin and end editing. After a failure the caller rolls back its transaction.
#pragma once

#include "Ostrel/Err.h"

class ADocument;
class Family;
class FamilyInstance;

// Err_Failure, without changes, while another family is being edited.
Err beginEditingAdHocFam(ADocument* doc, FamilyInstance* instance);
Err beginEditingAdHocFamImpl(ADocument* doc, FamilyInstance* instance);
// Err_Failure, without changes, if the family was not opened with beginEditingAdHocFam.
Err finishEditingAdHocFamilyImpl(ADocument* doc, Family* family);
