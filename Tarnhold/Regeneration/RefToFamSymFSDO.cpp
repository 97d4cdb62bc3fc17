// Refers to the nested type that a part of a family uses, and finds the atoms that a type
// containing the part depends on. The walk starts in addParentAtomsOfContents() or
// addFinishParentAtomsOfContents() and asks the dependency objects of the family. A reference
// finds its nested type, computes the values the type has in this place and continues into the
// nested family with them. A path of families, shared by all levels, stops the walk at a cycle. If
// a family has its own content document, its objects are asked there and their atoms are remapped
// to the outer document afterwards.
#define A_SOURCE "Elem\\RefToFamSymFSDO"
#include "Regeneration/RefToFamSymFSDO.h"

#include "Family/Family.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "Parameters/FamilyParamUtil.h"
#include "Regeneration/ContentAtoms.h"
#include "Regeneration/FamSymGlobalSlaveCache.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/WriteAccess.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "Types/FamilySymbol.h"

#include <algorithm>
#include <utility>

A_CLASS_DEF(RefToFamSymFSDO, FamSymDepObj, A_CREATE)
A_FIELDS(RefToFamSymFSDO, 0, A_F(m_famSymId), A_F(m_instParams), A_F(m_small2BigFamParamIds))

namespace {

using ParamMap = RefToFamSymFSDO::ParamMap;
using Path = kvo::Set<const FamilyBase*>;

AString describeParam(const ADocument* doc, ElementId id) {
    const ParamDef* definition = getParamDef(doc, id);
    return AString::format("%s [%d]", definition ? definition->getName().c_str() : "<NULL>", id.getInt());
}

// ---- Dependencies inside the nested family -------------------------------------------------------------------------

// Arguments for the calls to each dependency of the nested family.
struct AddParentsFuncArguments {
    // The values are held by reference, so they must live until the call returns. The path may be
    // null only in the outermost call; addParentAtoms4FamSym() then supplies one.
    const ADocument* doc;
    const FamilyParams& typeParams;
    Arr<Atom>* parents;
    Arr<Atom>* orderOnly;
    Path* path;
    ElementId familyId = ElementId();  // of the outermost type; -1 at deeper levels
};
using AddParentsFunc = bool (*)(const FamSymDepObj& object, const AddParentsFuncArguments& arguments);

// The walk is the same for both passes, which differ only in the function passed as `ask`. If it
// returns true, the object couldn't be resolved in this document, and visitContentDocObjects()
// asks a remapped copy instead.
bool callAddParentAtoms(const FamSymDepObj& object, const AddParentsFuncArguments& arguments) {
    return object.addParentAtoms(arguments.doc, arguments.typeParams, arguments.parents, arguments.orderOnly,
                                 arguments.path);
}
bool callAddFinishParentAtoms(const FamSymDepObj& object, const AddParentsFuncArguments& arguments) {
    return object.addFinishParentAtoms(arguments.doc, arguments.typeParams, arguments.parents, arguments.path);
}

// Keeps a family on the path while its content is visited. Prevents endless recursion if two families contain each
// other.
class PathEntry {
public:
    // If family 3 contains 7 and 7 contains 3, the second entry for 3 isn't new. The ids are
    // sorted for the message, because the path itself is ordered by pointers.
    PathEntry(Path* path, const FamilyBase* family) : m_path(path), m_family(family) {
        m_isNew = path->insert(family).second;
        if (m_isNew)
            return;
        kvo::Set<int> ids;
        for (const FamilyBase* on : *path)
            ids.insert(on->getId().getInt());
        AString text("Nesting cycle involving owner families");
        for (int id : ids)
            text += AString::format(id == *ids.begin() ? " %d" : ", %d", id);
        FYI::fyiComment(text);
    }
    ~PathEntry() {
        // An entry that isn't new must leave the family on the path, since the outer entry for it
        // is still in use.
        if (m_isNew)
            m_path->erase(m_family);
    }
    // A copy would take the family off the path while the original still needs it there.
    PathEntry(const PathEntry&) = delete;
    PathEntry& operator=(const PathEntry&) = delete;
    bool isNew() const { return m_isNew; }

private:
    Path* m_path;
    const FamilyBase* m_family;
    bool m_isNew;
};

// These objects are already in the outer document, so there is no remapped copy to try and the
// result of `ask` isn't used. On a cycle the loop doesn't start.
void visitDependencyObjects(const FamilyBase& family, const AddParentsFuncArguments& arguments, AddParentsFunc ask) {
    const PathEntry entry(arguments.path, &family);
    for (int i = family.getNumFamSymDepObjs() - 1; entry.isNew() && i >= 0; --i)
        if (const FamSymDepObj* object = family.getFamSymDepObj(i))
            ask(*object, arguments);
        else
            A_WARN(ask == callAddParentAtoms ? "Where is this FSDO?" : "Where did this FSDO go?");
}

// Visits the nested family's own document, but handles here whatever depends on types in the project.
void visitContentDocObjects(const FamilyDocument& content, const AddParentsFuncArguments& arguments,
                            AddParentsFunc ask) {
    const Owner<ContentDocAccessorConst> accessor = content.getSmallDocConstAccessor(arguments.doc);
    // Without a cached document the nested family adds no atoms.
    const ADocument* contentDoc = FamilyDocument::getSmallDocCached(accessor);
    if (!contentDoc)
        return;
    const FamilyBase* owner = contentDoc->getOwnerFamilyBase();
    if (!owner) {
        A_WARN("Where is the owner family?");
        return;
    }
    const PathEntry entry(arguments.path, owner);
    if (!entry.isNew())
        return;
    // The objects inside know only the ids of their own document, so the values are translated
    // before they are asked.
    const FamilyParams params = mapToContentDoc(arguments.doc, content, arguments.typeParams);
    Arr<Atom> parents, orderOnly;
    // The inner lists collect atoms with ids of the content document. A list that the caller
    // doesn't want stays null inside, too. The family id isn't passed on, which marks this as a
    // deeper level.
    const AddParentsFuncArguments inside{contentDoc, params, arguments.parents ? &parents : nullptr,
                                         arguments.orderOnly ? &orderOnly : nullptr, arguments.path};
    for (int i = owner->getNumFamSymDepObjs() - 1; i >= 0; --i) {
        const FamSymDepObj* object = owner->getFamSymDepObj(i);
        if (!object)
            A_WARN("FSDO is gone");
        if (!object || !ask(*object, inside))
            continue;
        Owner<FamSymDepObj> copy;
        object->getRemappedCopy(&copy, contentDoc, arguments.doc, arguments.typeParams, content.getSmall2BigMap());
        // The copy has ids of the outer document, so it gets the outer arguments and adds directly
        // to the outer lists. In the inner lists its atoms would be remapped again below.
        if (copy)
            ask(*copy, arguments);
        else
            A_WARN("Failed to produce a remapped copy of FSDO.");
    }
    // Only the outermost family has a valid id here, so only its collected atoms are passed along.
    for (const auto& [from, to] : {std::pair(&parents, arguments.parents), std::pair(&orderOnly, arguments.orderOnly)})
        if (to)
            remapAtomsToBigADoc(arguments.doc, *from, content.getSmall2BigMap(), to, arguments.familyId,
                                arguments.familyId.isValid() ? &content.getCollectedAtoms(arguments.doc) : nullptr);
}

// The arguments are taken by value, so the path can be set without changing those of the caller.
// The outermost call starts with an empty path. Deeper calls hand on the existing one, so a cycle
// is noticed across any number of levels.
void addParentAtoms4FamSym(const FamilyBase& family, AddParentsFuncArguments arguments, AddParentsFunc ask) {
    Path ownPath;
    if (!arguments.path)
        arguments.path = &ownPath;
    if (const FamilyDocument* content = family.getFamilyDocument())
        visitContentDocObjects(*content, arguments, ask);
    else
        visitDependencyObjects(family, arguments, ask);
}

}  // namespace

void addParentAtomsOfContents(const FamilyBase& family, const ADocument* doc, const FamilyParams& params,
                              Arr<Atom>* parents, Arr<Atom>* orderOnly) {
    // A family with a corrupt content document adds nothing. The null path marks this as the
    // outermost call.
    if (!family.isFamilyContentDocCorrupt())
        addParentAtoms4FamSym(family, {doc, params, parents, orderOnly, nullptr, family.getId()}, callAddParentAtoms);
}

void addFinishParentAtomsOfContents(const FamilyBase& family, const ADocument* doc, const FamilyParams& params,
                                    Arr<Atom>* parents) {
    // This pass has no order-only parents, so that list is null at all levels.
    if (!family.isFamilyContentDocCorrupt())
        addParentAtoms4FamSym(family, {doc, params, parents, nullptr, nullptr, family.getId()},
                              callAddFinishParentAtoms);
}

RefToFamSymFSDO::RefToFamSymFSDO(ElementId typeId, const FamilyParams& instanceParams, const ParamMap& small2BigParams)
    : m_famSymId(typeId), m_instParams(instanceParams), m_small2BigFamParamIds(small2BigParams) {
    A_ASSERT(typeId.getInt() >= 0);
}

void DLLAccess_TarnholdImpl::newRefToFamSymFSDO(Owner<FamSymDepObj>* object, ElementId typeId,
                                                const FamilyParams& instanceParams, const ParamMap& small2BigParams) {
    object->reset(new RefToFamSymFSDO(typeId, instanceParams, small2BigParams));
}

// The map normally leads from parameters of the nested family to those of the outer one. An entry
// whose key is the type's own id is special: its parameter chooses the type. Null means that the
// type is fixed.
const ElementId* RefToFamSymFSDO::findDrivingParam() const { return kvo::find(m_small2BigFamParamIds, m_famSymId); }

// ---- The nested type and its values --------------------------------------------------------------------------------

const FamilySymbol* RefToFamSymFSDO::findFamSym(const ADocument* doc, const FamilyParams& typeParams) const {
    // With a recorded type 500 and a driving parameter whose value is 512, the result is type 512.
    // If the parameter is missing, holds no element id or holds an invalid one, it is type 500.
    ElementId id = m_famSymId;
    if (const ElementId* driving = findDrivingParam()) {
        ParamStorage value;
        if (typeParams.getParam(doc, *driving, &value))
            A_WARN("Type-driving param not found :" + describeParam(doc, *driving));
        else if (value.getStorageType() == StorageTypeEnum::STU_ELEMENTID && value.getElemId().isValid())
            id = value.getElemId();  // if no type was chosen, the part keeps the family's
    }
    const auto* type = doc->getElementAs<FamilySymbol>(id);
    // This id is expected to have no type, so null is returned without a warning.
    if (!type && id != kNoCounterpart)
        A_WARN("should not happen");
    return type;
}

// Builds the values in three layers: those of the type, then those recorded for the part, then
// those that follow parameters of the outer type. If the type has a width of 10, the part 12 and
// the followed parameter 15, the result is 15; without the link it is 12. If no type is found,
// `params` isn't changed.
void RefToFamSymFSDO::computeFamSymParams(const ADocument* doc, const FamilyParams& typeParams,
                                          FamilyParams* params) const {
    const FamilySymbol* type = findFamSym(doc, typeParams);
    if (!type) {
        A_WARN("No FamSym found.");
        return;
    }
    FamilyParams instanceParams = m_instParams;
    ParamMap followed = m_small2BigFamParamIds;
    const auto* recorded = doc->getElementAs<FamilySymbol>(m_famSymId);
    // The recorded values use parameter ids of the recorded type's family. If the driving
    // parameter chose a type of another family, they have to be matched to its parameters by name.
    const bool isOtherFamily = !recorded || recorded->getSymbolFamilyId() != type->getSymbolFamilyId();
    // The loop reads the member while the copy is changed, so deleting or replacing entries
    // doesn't shift the index.
    for (int i = 0; isOtherFamily && i < m_instParams.getNumNamedParams(); ++i) {
        const ElementId id = m_instParams.getNamedParam(i);
        if (type->getParams().lookup(id))
            continue;
        const ElementId itsId = findParamOfSameName(doc, type->getParams().listFamParams(true, true), id);
        if (!itsId.isValid()) {
            instanceParams.deleteParam(id);
            continue;
        }
        instanceParams.replaceParamImpl(doc, id, itsId, nullptr);
        // The link moves to the new id as well. Otherwise the parameter would keep its recorded
        // value and no longer follow the outer one.
        if (const ElementId* outer = kvo::find(followed, id)) {
            followed[itsId] = *outer;
            followed.erase(id);
        }
    }
    // The order matters: values of the part have to be set after those of the type in order to
    // override them.
    params->assign(type->getParams());
    params->setOrAddParams(doc, instanceParams);
    followed.merge(PEP::listPropId2FamParmIdBindings(type));

    for (int i = params->getNumNamedParams() - 1; i >= 0; --i) {
        const ElementId id = params->getNamedParam(i);
        const ElementId* outer = kvo::find(followed, id);
        // Global parameters are elements of the document and not values of the outer type, so they
        // aren't looked up there.
        if (!outer || doc->getElementAs<ParamElemGlobal>(*outer))
            continue;
        ParamStorage value;
        const ParamDef* definition = getParamDef(doc, id);
        // If the outer value is missing or has another storage type, the parameter keeps the value
        // from the earlier layers. While the document is loading, a missing value is reported with
        // another severity.
        if (typeParams.getParam(doc, *outer, &value))
            A_WARN_SEVERITY(doc->isLoading() ? 5 : 8, "Big FamParam not found : " + describeParam(doc, *outer));
        else if (definition && definition->getStorageType() == value.getStorageType())
            params->setParam(id, value);
        else
            A_WARN("Param StorageType mismatch: " + describeParam(doc, *outer) + " and " + describeParam(doc, id));
    }
}

// ---- Parents -------------------------------------------------------------------------------------------------------

bool RefToFamSymFSDO::addParentAtoms(const ADocument* doc, const FamilyParams& typeParams, Arr<Atom>* parents,
                                     Arr<Atom>* orderOnly, kvo::Set<const FamilyBase*>* path) const {
    const FamilySymbol* type = findFamSym(doc, typeParams);
    const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
    // True tells visitContentDocObjects() that the type can't be found here, so that it asks a
    // copy with ids of the outer document. Nothing has been added at this point.
    if (!family)
        return true;
    if (parents) {
        parents->append(type->getFirstGStepAtom());
        if (!type->isActive())  // its own steps ignore new values
            parents->append(Atom(AtomType::TypeParams, type->getId()));
    }
    // The slaves only have to come earlier in the order. For shared families they are taken from
    // the cache, where a null result means that there are none to add.
    if (orderOnly) {
        Arr<ElementId> slaves;
        const kvo::Set<ElementId>* shared =
            family->isShared() ? FamSymGlobalSlaveCache::findSlavesOfMaster(doc, type->getId()) : nullptr;
        // The set is copied backwards because the loop below also runs backwards. Together they
        // give ascending ids: {4, 9} becomes 9, 4 and is then visited as 4, 9.
        if (shared)
            slaves = Arr<ElementId>(shared->rbegin(), shared->rend());
        else if (!family->isShared())
            type->getSlaveIds(&slaves);
        for (int i = slaves.size() - 1; i >= 0; --i)
            if (const auto* slave = doc->getElementAs<FamilySymbol>(slaves[i]))
                orderOnly->append(slave->getFirstGStepAtom());
    }
    // The nested family is asked with the values its type has in this place, since these can
    // choose other types further down. Passing on the path lets the walk notice cycles.
    FamilyParams params;
    computeFamSymParams(doc, typeParams, &params);
    addParentAtoms4FamSym(*family, {doc, params, parents, orderOnly, path}, callAddParentAtoms);
    return false;
}

bool RefToFamSymFSDO::addFinishParentAtoms(const ADocument* doc, const FamilyParams& typeParams, Arr<Atom>* parents,
                                           kvo::Set<const FamilyBase*>* path) const {
    const FamilySymbol* type = findFamSym(doc, typeParams);
    const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
    // Shared families and types that aren't found add nothing in this pass. The result is false in
    // either case, so no remapped copy is asked.
    if (!family || family->isShared())
        return false;
    FamilyParams params;
    computeFamSymParams(doc, typeParams, &params);
    addParentAtoms4FamSym(*family, {doc, params, parents, nullptr, path}, callAddFinishParentAtoms);
    // Unlike addParentAtoms(), this needs a list of parents. The nested contents have added theirs
    // by now, so the family's own atom follows them.
    parents->append(Atom(AtomType::FamilyTypesFinish, family->getId()));
    return false;
}

void RefToFamSymFSDO::getRemappedCopy(Owner<FamSymDepObj>* copy, const ADocument* content, const ADocument* project,
                                      const FamilyParams& projectParams,
                                      const kvo::Map<ElementId, ElementId>& small2Big) const {
    // Returns -1 for elements that don't exist in the project.
    const auto toProject = [&](ElementId id) {
        // The map has priority. An unmapped id is kept only if it means the same in both
        // documents.
        const ElementId* big = kvo::find(small2Big, id);
        return big ? *big : isSameEverywhere(content, id) ? id : ElementId();
    };
    // The type must have a valid id in the project. On this and the next failure `copy` isn't set,
    // which the caller reports.
    const ElementId* type = kvo::find(small2Big, m_famSymId);
    if (!type || type->getInt() < 0) {
        A_WARN("Failed to get my FamSym in other ADoc");
        return;
    }
    ParamMap followed;
    if (const ElementId* driving = findDrivingParam()) {
        const ElementId itsId = toProject(*driving);
        if (!itsId.isValid()) {
            A_WARN("Cannot figure out the proper FamSym Id");
            return;
        }
        // The driving parameter is the only link that the copy keeps, stored under the new type id
        // so that findDrivingParam() finds it. Other links are resolved to values below.
        followed.emplace(*type, itsId);
    }
    FamilyParams params;
    for (int i = 0; i < m_instParams.getNumNamedParams(); ++i) {
        ParamStorage value;
        const ElementId id = m_instParams.getNamedParam_(i, &value), itsId = toProject(id);
        // The copy gets only parameters that hold element ids and exist in the project.
        if (value.getStorageType() != StorageTypeEnum::STU_ELEMENTID || !itsId.isValid())
            continue;
        const ElementId* outer = kvo::find(m_small2BigFamParamIds, id);
        // Suppose the parameter follows 31, and 31 is 131 in the project with the value 900. The
        // copy then records 900 and doesn't need the link any more.
        const ElementId outerId = outer ? toProject(*outer) : ElementId();
        if (outerId.isValid()) {
            if (projectParams.getParam(project, outerId, &value)) {
                A_WARN("Failed to get param value in other Doc");
                continue;
            }
        } else if (value.getElemId().isValid()) {
            // A recorded element is translated, and if that fails the parameter is left out. An
            // invalid id skips this branch and is recorded unchanged, so "none" remains "none".
            value = toProject(value.getElemId());
            if (!value.getElemId().isValid()) {
                A_WARN("Failed to up-remap param value.");
                continue;
            }
        }
        params.addParam(project, itsId, value, enIgnoreDuplicateNamesWarning::Ignore);
    }
    copy->reset(new RefToFamSymFSDO(*type, params, followed));
}

// ---- Deletion ------------------------------------------------------------------------------------------------------

bool RefToFamSymFSDO::addDeletionParents(kvo::Set<ElementId>* ids) const {
    // Reports everything that updateForDeletion() reacts to: the type, what the recorded values
    // refer to, and both ends of each link.
    ids->insert(m_famSymId);
    m_instParams.addDeletionParentsOrCheck(ids);
    for (const auto& [inner, outer] : m_small2BigFamParamIds)
        ids->insert({inner, outer});
    return true;
}

bool RefToFamSymFSDO::updateForDeletion(Element* holder, const kvo::Closure1<ElementId, bool>& isDeleted,
                                        const WriteAccess<FamSymDepObj>& access) {
    if (!asKindOf<RefToFamSymFSDO>(access.get())) {
        A_WARN_SEVERITY(10, "down cast failed");
        return false;
    }
    // The first call only checks whether the values are affected, so a deletion that doesn't
    // concern them touches nothing.
    if (m_instParams.addDeletionParentsOrCheck(nullptr, &isDeleted))
        m_instParams.updateForDeletionAndTouch(holder->getDocument(), isDeleted,
                                               Atom(AtomType::FamilyParamsChanged, holder->getId()), nullptr);
    // Only the loss of the recorded type is reported to the caller. Lost values and links are
    // removed here, and the object remains usable without them.
    const bool isTypeDeleted = isDeleted(m_famSymId);
    const auto isGone = [&](const auto& entry) { return isDeleted(entry.first) || isDeleted(entry.second); };
    if (std::any_of(m_small2BigFamParamIds.begin(), m_small2BigFamParamIds.end(), isGone)) {
        // The element is pretouched before the change, and only if there is a link to remove.
        access.preTouchElement();
        // If only the driving parameter was deleted, its link goes and the part keeps the recorded
        // type as a fixed one.
        std::erase_if(m_small2BigFamParamIds, isGone);
    }
    return isTypeDeleted;
}

// ---- Order and dump ------------------------------------------------------------------------------------------------

bool RefToFamSymFSDO::isLessThan(const ADocument* doc, const FamSymDepObj& other) const {
    // Compares the type first, then the number of values, then the values that are element ids.
    // The base class decides between references that are equal in all of these, and between
    // different kinds of objects.
    const auto* ref = asKindOf<const RefToFamSymFSDO>(&other);
    if (!ref)
        return FamSymDepObj::isLessThan(doc, other);
    if (m_famSymId != ref->m_famSymId)
        return m_famSymId < ref->m_famSymId;
    const int count = m_instParams.getNumNamedParams(), otherCount = ref->m_instParams.getNumNamedParams();
    if (count != otherCount)
        return count < otherCount;
    // Collects the ids from both sides, in ascending order. Both a < b and b < a therefore meet
    // the same first difference, which keeps the order consistent.
    kvo::Set<ElementId> ids;
    for (int i = 0; i < count; ++i)
        ids.insert({m_instParams.getNamedParam(i), ref->m_instParams.getNamedParam(i)});
    for (ElementId id : ids) {
        const ParamDef* definition = getParamDef(doc, id);
        if (!definition)
            A_WARN("ParamDef not found");
        // Differences in numbers, texts and the like don't affect the order at this level.
        if (!definition || definition->getStorageType() != StorageTypeEnum::STU_ELEMENTID)
            continue;
        ParamStorage value, otherValue;
        const bool has = !m_instParams.getParam(doc, id, &value);
        const bool otherHas = !ref->m_instParams.getParam(doc, id, &otherValue);
        // The object without the value comes first: if only the other one has it, the result is
        // true.
        if (has != otherHas)
            return otherHas;
        if (has && value.getElemId() != otherValue.getElemId())
            return value.getElemId() < otherValue.getElemId();
    }
    return FamSymDepObj::isLessThan(doc, other);
}

AString RefToFamSymFSDO::dumpAsString(const ADocument* doc) const {
    const FamilySymbol* type = findFamSym(doc, FamilyParams());
    // Remains in the text if the type isn't found, so the dump can still be written.
    AString name("<NULL>");
    if (type)
        type->getName(&name);
    AString text =
        FamSymDepObj::dumpAsString(doc) + AString::format(";  FamSym = %d [%s]", m_famSymId.getInt(), name.c_str());
    if (const ElementId* driving = findDrivingParam()) {
        const ParamDef* definition = getParamDef(doc, *driving);
        text += AString::format(";  Driving FamParam = %d [%s]", driving->getInt(),
                                definition ? definition->getName().c_str() : "<NULL>");
    }
    return text;
}
