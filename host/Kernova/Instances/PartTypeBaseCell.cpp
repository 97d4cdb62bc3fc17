#include "Kernova/Instances/PartTypeBaseCell.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(PartTypeBaseCell, Cell, A_ABSTRACT)
A_FIELDS(PartTypeBaseCell, 1)

PartTypeBaseCell::~PartTypeBaseCell() = default;
