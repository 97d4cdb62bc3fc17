/*
 * Implements the module interface with a static object, which becomes the active one through the
 * base class constructor. It answers queries about labelled elements and light sources; the other
 * calls keep their defaults.
 */
#include "Kernova/DLLAccess_Kernova.h"

#include "Kernova/Dimensions/LabelIndex.h"
#include "Kernova/FamilyContent/ImposterLight.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"

// Null is a constant initializer, so it is in place before the constructor of s_interface stores
// its own address here.
DLLAccess_Kernova* DLLAccess_Kernova::s_pInstance = nullptr;

namespace {

class EssentialElementsInterface : public DLLAccess_Kernova {
public:
    void getLabeledElems(const ADocument* doc, ElementId paramId, ElementId familyId,
                         Arr<ElementId>* ids) const override {
        const auto* family = doc->getElementAs<FamilyBase>(familyId);
        if (!family || !paramId.isValid())
            return;
        // The search covers the document, so elements outside the family are filtered out. Ids are
        // appended to what the list already holds.
        for (ElementId id : findLabeledBy(doc, paramId))
            if (family->containsElementId(id))
                ids->push_back(id);
    }
    // For the family in this document. The last light counts, as when the family is loaded.
    int getLightSourceDefBits(const ADocument* doc) const override {
        // Stays 0 if the document has no owner family or the family has no light.
        int bits = 0;
        if (const FamilyBase* family = doc->getOwnerFamilyBase())
            for (const auto& [id, index] : family->getContents())
                if (const auto* light = doc->getElementAs<ImposterLight>(id))
                    bits = light->getLightSourceDefBits();
        return bits;
    }
};

EssentialElementsInterface s_interface;

}  // namespace
