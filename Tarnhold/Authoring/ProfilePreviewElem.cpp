#define A_SOURCE "Elem\\ProfilePreviewElem"
#include "Authoring/ProfilePreviewElem.h"

#include "Family/Family.h"
#include "Formex/CurveLoop.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "Types/FamilySymbol.h"

A_CLASS_DEF(ProfilePreviewElem, Element, A_CREATE)
A_FIELDS(ProfilePreviewElem, 1, A_F(m_profileSymId))

ProfilePreviewElem::ProfilePreviewElem(const ControlledDocAccess& doc, ElementId profileTypeId)
    : Element(doc.getDocument()), m_profileSymId(profileTypeId) {}

const FamilySymbol* ProfilePreviewElem::getProfileSymbol() const {
    const auto* type = getDocument()->getElementAs<FamilySymbol>(m_profileSymId);
    const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
    if (family && !family->isProfile())
        A_WARN("Should be a profile family");
    return type;
}

GRep* ProfilePreviewElem::generateGRep(const DBView*, bool* visible) {
    const FamilySymbol* type = getProfileSymbol();
    if (visible)
        *visible = type;
    if (!type)
        return nullptr;
    Owner<GRep> grep(createBaseGRep());
    for (int i = 0; i < type->numProfileLoops(); ++i) {
        const CurveLoop& loop = type->getProfileLoop(i);
        for (int j = 0; j < loop.getNumCurves(); ++j) {
            Owner<GCurve> curve = loop.getCurve(j)->copy();
            curve->setFlag(NodeFlag::Reference, false);
            grep->attachSubNode(std::move(curve));
        }
    }
    return grep.release();
}

Err ProfilePreviewElem::finishOrGetParents(Arr<Atom>* parents) {
    if (A_ASSERT(m_profileSymId.isValid()) && parents)
        parents->append(Atom(AtomType::Finish, m_profileSymId));
    return Element::finishOrGetParents(parents);
}

void ProfilePreviewElem::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                            DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    if (parents && m_profileSymId.isValid())
        parents->insert(m_profileSymId);
    Element::addDeletionParents(args, parents, dependencies, referenced);
}
