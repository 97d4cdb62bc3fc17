#include "Types/PartTypeFamily.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(PartTypeFamily, PartTypeBaseCell, A_CREATE)
A_FIELDS(PartTypeFamily, 1)
A_CLASS_DEF(PartTypeFamilyPiping, PartTypeFamily, A_CREATE, A_STORED_AS("PipePartTypeCell"))
A_FIELDS(PartTypeFamilyPiping, 4)

PartTypeFamily::~PartTypeFamily() = default;
