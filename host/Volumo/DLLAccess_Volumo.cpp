/*
 * Implements the massing interface with one static object, which makes itself the active one when
 * constructed, and marks masses by attaching data whose class alone identifies them.
 */
#include "Volumo/DLLAccess_Volumo.h"

#include "Kernova/Instances/FamInstUserData.h"
#include "Kernova/Instances/Instance.h"
#include "Ostrel/ADDTable.h"

// Constant initialisation, so this is null before the constructor of s_interface stores its
// address here.
DLLAccess_Volumo* DLLAccess_Volumo::s_pInstance = nullptr;

// Marks an instance as a mass.
class MassUserData : public FamInstUserData {
    A_CLASS(MassUserData)
public:
    MassUserData() = default;
};
A_CLASS_DEF(MassUserData, FamInstUserData, A_CREATE)
A_FIELDS(MassUserData, 1)

namespace {

class MassingInterface : public DLLAccess_Volumo {
public:
    FamInstUserData* createMassUserData(Element*) override { return new MassUserData; }
    bool isMassUserData(const FamInstUserData* data) const override { return asKindOf<const MassUserData>(data); }
    // Code that turns an element into a mass adds new data.
    void updateForMassCategoryChange(ADocument*, Element* element) override {
        // Elements other than instances are ignored.
        if (auto* instance = asKindOf<Instance>(element)) {
            instance->preTouch();
            instance->setFamInstUserData(nullptr);
        }
    }
};

MassingInterface s_interface;

}  // namespace
