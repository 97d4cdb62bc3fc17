#include "Gathra/CarriersAfterMove.h"

#include "Gathra/ElementGroup.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Pasting/FindNewHostArgs.h"

CarriersAfterMove::CarriersAfterMove(const ElementGroup& group, const MovePickPredicate& moved)
    : m_doc(group.getDocument()) {
    for (const auto& [index, id] : group.getMembers()) {
        const auto* member = m_doc->getElementAs<InsertableInst>(id);
        const Element* host = member ? m_doc->getElement(member->getHostId2Cut()) : nullptr;
        if (host && !host->isPlaceholder() && group.getGroupHelper()->getMemberIndex(host->getId()) < 0 &&
            !moved.isMoved(host->getId()) && !moved.isMoved(host->getAssocLevelId()))
            m_former.append(m_doc->copyElement(id));
    }
}

Err CarriersAfterMove::find(const Trf& way) const {
    for (const Element* former : m_former) {
        Element* member = m_doc->getElement(former->getId());
        FindNewHostArgs args(m_doc, member, nullptr, nullptr, nullptr);
        args.setFormer(former);
        args.setWay(&way, false);
        args.setModifyElementsIfNoHostFound(false);
        if (const Err err = member->getPasteHelper()->replaceDummyParentsPublic(m_doc, {}, &args))
            return err;
    }
    return Err_Success;
}
