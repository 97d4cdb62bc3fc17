// The dependencies of type copies in family documents.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/ReplicaElemDepAdder.h"
#include "Types/FamilySymbol.h"

namespace {

// A copy is updated with the values, parameters, name and family of its type.
class TypeReplicaDepAdder : public ReplicaElemDepAdder {
public:
    using ReplicaElemDepAdder::ReplicaElemDepAdder;

protected:
    void addAtomsImpl(const ControlledConstDocAccess& doc, ElementId id, Arr<Atom>* atoms) const override {
        for (int type :
             {AtomType::TypeParams, AtomType::TypeParamAdded, AtomType::TypeParamsAdjusted, AtomType::ElemName})
            atoms->append(Atom(type, id, -1));
        if (const FamilySymbol* type = doc->getElementAs<FamilySymbol>(id))
            addAtoms(doc, type->getSymbolFamilyId(), atoms);
        else
            A_WARN("Where is the FamilySymbol?");
    }
};
const TypeReplicaDepAdder kReplicaDeps(FamilySymbol::s_GetARunTimeClass());

}  // namespace
