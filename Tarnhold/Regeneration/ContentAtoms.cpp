// Translates element ids between a project and a family's content document. Values go in through
// mapToContentDoc, which replaces the ids inside a copy of the parameters; atoms come back through
// remapAtomsToBigADoc, which uses a map for the opposite direction. Ids that mean the same in both
// documents are left alone, as isSameEverywhere or the core id check tells.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Regeneration/ContentAtoms.h"

#include "Ostrel/DbgWarn.h"
#include "TovelDB/Copying/CoreHelper.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Parameters/FamilyParams.h"

namespace {
// For these atom types the other data is an element id and has to be translated, too; for the rest
// it is copied as a plain value.
bool namesSecondElement(const Atom& atom) {
    switch (atom.getType()) {
        case AtomType::Param:
        case AtomType::FamilyElementParam:
        case AtomType::InstanceParamInput:
            return true;
        default:
            return false;
    }
}
}  // namespace

bool isSameEverywhere(const ADocument* doc, ElementId id) { return id.getInt() < 0 || CoreHelper::isCoreId_(doc, id); }

FamilyParams mapToContentDoc(const ADocument* project, const FamilyDocument& content, const FamilyParams& params) {
    FamilyParams mapped(params);
    kvo::Set<ElementId> ids;
    collectElementIds(mapped, &ids);
    kvo::Map<ElementId, ElementId> big2Small;
    // There are three cases: an id with a counterpart is mapped to it, a common id gets no entry
    // and so stays, and any other becomes -8.
    for (ElementId id : ids) {
        const auto found = content.getBig2SmallMap().find(id);
        if (found != content.getBig2SmallMap().end())
            big2Small.emplace(id, found->second.id());
        else if (!isSameEverywhere(project, id))
            big2Small.emplace(id, kNoCounterpart);
    }
    remapElementIds(&mapped, FamilyParams::s_GetARunTimeClass(), big2Small);
    return mapped;
}

void remapAtomsToBigADoc(const ADocument* project, const Arr<Atom>& atoms,
                         const kvo::Map<ElementId, ElementId>& small2Big, Arr<Atom>* out, ElementId familyId,
                         const kvo::Set<Atom>* collected) {
    kvo::Set<Atom> seen;
    bool isFamilyNamed = false;
    // Goes backwards and keeps the last occurrence: A, B, A gives A, B.
    for (int i = atoms.size() - 1; i >= 0; --i) {
        const Atom& atom = atoms[i];
        if (!seen.insert(atom).second)
            continue;
        const auto big = small2Big.find(atom.getElementId());
        if (big == small2Big.end()) {
            if (CoreHelper::isCoreId_(project, atom.getElementId())) {
                out->append(atom);
            } else if (collected && collected->contains(atom) && !isFamilyNamed) {
                out->append(Atom(AtomType::FamilyCopiedElements, familyId));
                out->append(Atom(AtomType::FamilyReplica, familyId));
                isFamilyNamed = true;
            }
            continue;
        }
        if (!namesSecondElement(atom) || isSameEverywhere(project, atom.getOtherElementId())) {
            out->append(Atom(atom.getType(), big->second, atom.getOtherData()));
            continue;
        }
        // If only the second id is unknown, the atom is dropped with a warning, because half a
        // translation would name a wrong element.
        const auto other = small2Big.find(atom.getOtherElementId());
        if (other != small2Big.end())
            out->append(Atom(atom.getType(), big->second, other->second));
        else
            A_WARN("Failed to remap Other Data ElementId back to Big ADoc.");
    }
}
