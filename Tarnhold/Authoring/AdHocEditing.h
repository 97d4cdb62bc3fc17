// Families that are made on the spot for one instance, and edited where that stands. Between two edits the content lies
// in the family's own coordinates.
//
// beginEditingAdHocFamily and finishEditingAdHocFamily of the interface object make the family and open the
// transaction; these two only open and close. After a failure the caller takes back its transaction.
#pragma once

#include "Ostrel/Err.h"

class ADocument;
class Family;
class FamilyInstance;

// Err_Failure, and no change, while another family is edited.
Err beginEditingAdHocFam(ADocument* doc, FamilyInstance* instance);
Err beginEditingAdHocFamImpl(ADocument* doc, FamilyInstance* instance);
// Err_Failure, and no change, when the family is not the one that was opened so.
Err finishEditingAdHocFamilyImpl(ADocument* doc, Family* family);
