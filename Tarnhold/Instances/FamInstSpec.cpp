#include "Instances/FamInstSpec.h"

#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/BuiltInIds.h"

A_CLASS_DEF(FamInstSpec, AObject, A_CREATE)
A_FIELDS(FamInstSpec, 1, A_F(m_pInst))
A_CLASS_DEF(FamInstDoor, FamInstSpec, A_CREATE)
A_FIELDS(FamInstDoor, 1, A_F(m_doorNumber))
A_CLASS_DEF(FamInstWindow, FamInstSpec, A_CREATE)
A_FIELDS(FamInstWindow, 0)
A_CLASS_DEF(FamInstTitleBlock, FamInstSpec, A_CREATE)
A_FIELDS(FamInstTitleBlock, 3)

FamInstSpec::~FamInstSpec() = default;

FamInstSpec* FamInstSpec::createForInstance(FamilyInstance* inst) {
    const ElementId category = inst->getCategoryId();
    if (category == OST_Doors)
        return new FamInstDoor(inst);
    if (category == OST_Windows)
        return new FamInstWindow(inst);
    return category == OST_TitleBlocks ? new FamInstTitleBlock(inst) : nullptr;
}
