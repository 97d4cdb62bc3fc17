// Annotations and profiles cannot be flipped. Their families could have flip arrows once, which are taken out.
#include "Graphics/ControlIconElem.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/DocumentUpgradeHandle.h"

namespace RemoveControlIconElemsFromAnnotAndProfFams {

class Upgrader : public DocumentUpgrader {
public:
    DocumentUpgradeControl documentUpgrade(const DocumentUpgradeContext& context) override {
        m_icons.clear();
        const FamilyBase* family = context.getDocument()->getOwnerFamilyBase();
        return family && (family->isProfile() || !family->isModel()) ? VisitElements : SkipElements;
    }
    DocumentUpgradeControl singleElementUpgrade(const DocumentUpgradeContext&, Element* icon) override {
        m_icons.append(icon->getId());
        return Done;
    }
    DocumentUpgradeControl documentUpgradeEnd(const DocumentUpgradeContext& context) override {
        context.getDocument()->deleteElementsAndChildren(m_icons);
        m_icons.clear();
        return Done;
    }

private:
    Arr<ElementId> m_icons;
};

}  // namespace RemoveControlIconElemsFromAnnotAndProfFams

static const RegisterNumberedUpgrade<RemoveControlIconElemsFromAnnotAndProfFams::Upgrader, ControlIconElem>
    s_removeIcons(432);
