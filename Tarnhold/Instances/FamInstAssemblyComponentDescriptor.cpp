// Takes a snapshot of a family instance and compares such snapshots to tell whether members of
// assemblies match. The constructor copies ids, transform, parameters, references and, where
// needed, solids, and sets flags that choose how members are compared later.
// `compareAndShrinkTrfRange_` decides on a match and narrows the caller's range of transforms that
// carry one member onto the other, while `isLessForCompatibilityOrdering_` puts members in order.
// The deletion methods keep the copied ids valid, and the helper at the end creates the
// descriptors and lists the atoms they depend on.
#define A_SOURCE "Elem\\FamInstAssemblyComponentDescriptor"
#include "Instances/FamInstAssemblyComponentDescriptor.h"

#include "Family/Family.h"
#include "Formex/Geometry.h"
#include "Formex/TrfRange.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kitwise/DLLAccess_Kitwise.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/EntryPoint.h"
#include "Pictal/GFilterTestData.h"
#include "TovelDB/Assemblies/AssemblyMemberDifference.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Helpers/AssemblyHelper.h"
#include "TovelDB/Regeneration/GRepAccessSetter.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Search/DebugTexts.h"
#include "Types/FamilySymbol.h"
#include "Wallix/WallCutoutGStep.h"

#include <algorithm>

A_CLASS_DEF(FamInstAssemblyComponentDescriptor, AssemblyComponentDescriptor, A_CREATE)
A_FIELDS(FamInstAssemblyComponentDescriptor, 1, A_F(m_cda), A_F(m_famRefs), A_F(m_geometryDatas), A_F(m_params),
         A_F(m_instTrf), A_F(m_categoryId), A_F(m_famId), A_F(m_masterTypeId), A_F(m_symId), A_F(m_matchInstTrfs),
         A_F(m_mirrored), A_F(m_needsGeomComparison), A_F(m_useSymbolGeometry))

namespace {

// While this is on, the constructor leaves out parameters, references and the mirrored flag and
// requests solids for each instance, so the match rests on category, type, solids and position.
DebugModes::DebugMode s_useGeometry("AssemblyMatchingFamInstUseGeometry", 5,
                                    "Always use geometry when matching family instances in assemblies.");

// The constant false lets a comparison record its reason and fail in one `return` expression. A
// null `difference` means the caller doesn't want the reason, and no object is built.
template <class Difference, class... Arguments>
bool differ(Owner<AssemblyMemberDifference>* difference, const Arguments&... arguments) {
    if (difference)
        difference->reset(new Difference(arguments...));
    return false;
}

// The transforms that map a type onto itself, or onto its mirror image.
using Ranges = std::unique_ptr<TrfRange>;
// Takes ownership of the returned ranges. The result can be null, which `findMoves` handles apart
// from an empty range.
Ranges getSymmetries(ADocument* doc, ElementId type) {
    return Ranges(DLLAccess_Kitwise::getInstance().getSymmetryTrfs(doc, type));
}
Ranges getMirrors(ADocument* doc, ElementId type) {
    return Ranges(DLLAccess_Kitwise::getInstance().getMirrorTrfs(doc, type));
}

// Pairs each reference of one list with an equivalent one in the other. The order doesn't matter, and a reference can
// have several candidates.
class RefPairing {
public:
    // Keeps references to both lists, so they must outlive the pairing. `m_partnerOf` is indexed
    // by the second list and holds an index into the first, or -1 while that reference is free.
    RefPairing(const OwnerArr<FamilyRef>& first, const OwnerArr<FamilyRef>& second, const Family* family)
        : m_first(first), m_second(second), m_family(family), m_partnerOf(second.size(), -1) {}

    // Adds the references of the first list one by one and rearranges earlier pairs where needed.
    // If one can't be placed even so, no complete pairing exists. Only the first list is checked
    // for leftovers, so the caller must make sure that both have the same size.
    bool isComplete() {
        for (int i = 0; i < m_first.size(); ++i) {
            // Starts empty for each new reference, because a candidate that led nowhere in the
            // last search may be usable after the pairs have changed.
            std::vector<bool> tried(m_second.size(), false);
            if (!findPartner(i, &tried))
                return false;
        }
        return true;
    }

private:
    // May take a partner that is already assigned, if its current owner can be paired with another one.
    bool findPartner(int index, std::vector<bool>* tried) {
        // Suppose reference 0 fits candidates 0 and 1, but reference 1 fits only candidate 0.
        // Reference 0 takes candidate 0 first. Reference 1 then asks for it, the recursion moves
        // reference 0 on to candidate 1, and `m_partnerOf` ends as {1, 0}.
        for (int other = 0; other < m_second.size(); ++other) {
            // A candidate is marked as tried before its owner is asked to move. Without that, two
            // references could keep asking each other for the same candidate and the recursion
            // wouldn't end.
            if ((*tried)[other] || !m_first[index]->isAppropriate(m_second[other], m_family, true))
                continue;
            (*tried)[other] = true;
            if (m_partnerOf[other] < 0 || findPartner(m_partnerOf[other], tried)) {
                m_partnerOf[other] = index;
                return true;
            }
        }
        return false;
    }

    const OwnerArr<FamilyRef>& m_first;
    const OwnerArr<FamilyRef>& m_second;
    const Family* m_family;
    std::vector<int> m_partnerOf;
};

}  // namespace

// ---- Describing an instance --------------------------------------------------------------------------------------

FamInstAssemblyComponentDescriptor::~FamInstAssemblyComponentDescriptor() = default;

// If the symbol or its family can't be found, the descriptor keeps only the values from the
// initialiser list. Its family and symbol ids stay unset and it holds no parameters, references or
// solids.
FamInstAssemblyComponentDescriptor::FamInstAssemblyComponentDescriptor(const FamilyInstance& instance)
    : m_cda(instance.getDocument()),
      m_categoryId(instance.getCategoryId()),
      m_masterTypeId(instance.getTypeId()),
      m_mirrored(!s_useGeometry && instance.isMirrored()),
      m_needsGeomComparison(s_useGeometry || useInstanceGeometryInMatching(&instance)),
      m_useSymbolGeometry(!useInstanceGeometryInMatching(&instance)) {
    // The computed symbol supplies the family, parameters and solids, and its id goes to
    // `m_symId`. `m_masterTypeId` holds the instance's `getTypeId()`, which is what `compareData`
    // checks. The two ids needn't be equal.
    const FamilySymbol* type = instance.getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family) {
        A_WARN(type ? "No family" : "No symbol");
        return;
    }
    m_symId = type->getId();
    m_famId = family->getId();
    m_instTrf = instance.getTrf();
    // An in-place family has its own type, so comparing type ids would separate members with the
    // same shape. With both ids cleared, the solids decide instead, and they already show any
    // mirroring.
    if (family->isInPlace()) {
        m_famId = m_masterTypeId = ElementId();
        m_mirrored = false;
        m_needsGeomComparison = true;
    } else if (!s_useGeometry) {
        // Parameters and references stand in for the shape here. An instance with level references
        // stores no references and compares solids instead.
        takeParams(instance);
        if (hasLevelRefs(&instance, false))
            m_needsGeomComparison = true;
        else
            for (int i = 0; i < instance.getNumRefs(); ++i)
                if (FamilyRef* cooked = instance.getFamilyRef(i)->getCookedRef(family, instance.getId()))
                    m_famRefs.append(Owner<FamilyRef>(cooked));
    }
    // Must come last, because it reads `m_needsGeomComparison`, which the branches above can still
    // set.
    takeGeometry(instance);
}

// Copies only the instance's input values. Reported values follow from the shape.
void FamInstAssemblyComponentDescriptor::takeParams(const FamilyInstance& instance) {
    const FamilyParams& ofType = instance.getComputedSymbol()->getParams();
    // Starts from the type's full set, so an instance parameter without a value of its own keeps
    // the type's default. Formulas are dropped to leave plain values.
    m_params = ofType;
    m_params.clearAllFormulas();
    // The predicate returns true for what is removed. Type parameters can go because the type is
    // compared by its id.
    m_params.deleteParamsIfPredicated([&ofType](ElementId id) {
        return !ofType.isInstanceParam(id) || ofType.isReportingParam(id) || ofType.isReportingParamRelated(id);
    });
    const FamilyParams& own = instance.getInstanceParams();
    // Runs after the defaults are in place, so that the instance's own values replace them.
    for (int i = 0; i < own.getNumNamedParams(); ++i)
        m_params.setParam(own[i].m_id, own[i].m_value);
}

// Does two jobs: it finds out whether there is any valid solid at all, and it stores records of
// the solids if they have to be compared.
void FamInstAssemblyComponentDescriptor::takeGeometry(const FamilyInstance& instance) {
    // Stays true on the early return below and whenever no valid solid turns up. Such members can
    // then be told apart only by their position.
    m_matchInstTrfs = true;
    // Solids of the type are in the type's coordinates, so the comparison has to add the instance
    // transforms later. Solids of the instance itself are compared as they are.
    const Element* source = m_useSymbolGeometry ? static_cast<const Element*>(instance.getComputedSymbol()) : &instance;
    if (!source->getGRep())
        return;
    std::vector<Owner<GeometryData>> datas;
    Arr<const GBRep*> solids;
    Arr<Trf> trfs;
    GRepAccessSetter::parseForGeometries(source, &solids, nullptr, &trfs);
    for (int i = 0; i < solids.size(); ++i) {
        const auto* solid = asKindOf<const Geometry>(solids[i]);
        if (!solid || solid->getNumFaces() == 0)
            continue;
        Owner<Geometry> placed;
        // The solid belongs to the element's graphics, so a copy is transformed, and `placed`
        // keeps that copy alive until the record is built. If solids won't be compared, the record
        // only tests validity and the placement doesn't matter.
        if (m_needsGeomComparison && !trfs[i].isIdentity()) {
            placed = solid->copy();
            placed->transform(trfs[i]);
            solid = placed.get();
        }
        Owner<GeometryData> data(new GeometryData(*solid));
        if (!data->isValid())
            continue;
        m_matchInstTrfs = false;
        // One valid solid is enough to clear `m_matchInstTrfs`. Without a geometry comparison the
        // others aren't needed, and `m_geometryDatas` stays empty.
        if (!m_needsGeomComparison)
            return;
        datas.push_back(std::move(data));
    }
    // `compareGeometry` compares the records index by index, so both members need the same order,
    // whatever order the solids were found in.
    std::stable_sort(datas.begin(), datas.end(), [](const Owner<GeometryData>& a, const Owner<GeometryData>& b) {
        return a->isLessForCompatibilityOrdering(*b);
    });
    for (Owner<GeometryData>& data : datas)
        m_geometryDatas.append(std::move(data));
}

bool FamInstAssemblyComponentDescriptor::useInstanceGeometryInMatching(const FamilyInstance* instance) {
    static constexpr EntryPoint ep{"gensrc\\FamInstAssemblyComponentDescriptor.gen",
                                   "bool __cdecl FamInstAssemblyComponentDescriptor::useInstanceGeometryInMatching("
                                   "const class FamilyInstance *)"};
    ep.notNull(__LINE__, instance, "inst");
    // The steps may be read only after `hasGeomSteps()` has confirmed them.
    if (!instanceHasOwnGeometry(instance) || !instance->hasGeomSteps())
        return false;
    const GeomStepList& steps = instance->getGeomSteps();
    // Own geometry alone isn't enough. An instance whose cut and finish lists are both empty is
    // still compared by the solids of its type.
    return !steps.getGList(GStepType::Cut).empty() || !steps.getGList(GStepType::Finish).empty();
}

// The member pointer lets all id setters share one rule: an unchanged value doesn't touch the
// owner, and a changed one calls `preTouch()` before the write.
void FamInstAssemblyComponentDescriptor::store(ElementId FamInstAssemblyComponentDescriptor::*field, ElementId id) {
    if (this->*field == id)
        return;
    preTouch();
    this->*field = id;
}

// An empty list returns early and leaves the owner untouched. `clearParams` has no such test and
// touches it on every call.
void FamInstAssemblyComponentDescriptor::clearFamRefs() {
    if (m_famRefs.empty())
        return;
    preTouch();
    m_famRefs.clear();
}

void FamInstAssemblyComponentDescriptor::clearParams() {
    preTouch();
    m_params = FamilyParams();
}

// ---- Comparing ---------------------------------------------------------------------------------------------------

bool FamInstAssemblyComponentDescriptor::hasSameRefs(const FamInstAssemblyComponentDescriptor& other) const {
    // Equal sizes are what allows `RefPairing` to check only the first list for leftovers.
    if (m_famRefs.size() != other.m_famRefs.size())
        return false;
    // The family is looked up only if there are references, so in-place members, which have
    // neither, match here without one.
    const auto* family = m_famRefs.empty() ? nullptr : m_cda->getElementAs<Family>(m_famId);
    return m_famRefs.empty() || (A_ASSERT(family) && RefPairing(m_famRefs, other.m_famRefs, family).isComplete());
}

// The order of the tests decides which difference is reported: a member that differs in both type
// and parameters is reported by type. References that can't be paired are reported as different
// geometry.
bool FamInstAssemblyComponentDescriptor::compareData(const FamInstAssemblyComponentDescriptor& other,
                                                     Owner<AssemblyMemberDifference>* difference) const {
    if (m_categoryId != other.m_categoryId)
        return differ<AssemblyMemberDifferentCategory>(difference, m_categoryId, other.m_categoryId);
    if (m_masterTypeId != other.m_masterTypeId)
        return differ<AssemblyMemberDifferentType>(difference, m_masterTypeId, other.m_masterTypeId);
    if (!m_params.areParamsEqual(m_cda, other.m_params, false, false))
        return differ<AssemblyMemberDifferentParameters>(difference);
    return hasSameRefs(other) || differ<AssemblyMemberDifferentGeometry>(difference);
}

// Finds the transforms that map the type onto itself, or onto its mirror image if only one instance is mirrored.
// Returns false if there are none.
bool FamInstAssemblyComponentDescriptor::findMoves(const FamInstAssemblyComponentDescriptor& other,
                                                   TrfRange* moves) const {
    // Members with the same mirroring differ at most by a symmetry of the type. `compareData` has
    // matched the chosen types by now, but the computed symbols may differ, so the other one is
    // asked if the first has no ranges.
    if (m_mirrored == other.m_mirrored) {
        Ranges symmetries = getSymmetries(m_cda, m_symId);
        if (!symmetries)
            symmetries = getSymmetries(other.m_cda, other.m_symId);
        if (symmetries) {
            moves->intersect(*symmetries);
        } else {
            A_WARN("No symmetry");
            // Without symmetry data only the default transform is left, so the members can still
            // match in that one way.
            moves->setToTrf_(Trf());
        }
        return true;
    }
    // The transforms are fetched for the type of whichever member is mirrored.
    const Ranges mirrors = getMirrors(m_cda, m_mirrored ? m_symId : other.m_symId);
    if (!mirrors)
        A_WARN("No mirror trfs");
    if (!mirrors || mirrors->isEmpty())
        return false;
    moves->intersect(*mirrors);
    // If the other member is the mirrored one, the transforms run in the opposite direction and
    // have to be inverted. A nonzero result means that this failed, and the members then don't
    // match.
    if (!m_mirrored && moves->invert_())
        return A_WARNED(false, "Bad mirror trfs");
    return true;
}

// Narrows `range` to the transforms that carry this member onto the other. With `byData` the
// values are compared first, and then the position, the symmetries of the type or the solids give
// the possible moves. Without it only stored solids are compared, and members that have none pass.
// The range may already be changed when false is returned.
bool FamInstAssemblyComponentDescriptor::compareAndShrinkTrfRange_(const AssemblyComponentDescriptor& otherDescriptor,
                                                                   TrfRange& range, bool byData, bool byGeometry,
                                                                   bool* onlyPlaceDiffers,
                                                                   Owner<AssemblyMemberDifference>* difference) const {
    if (onlyPlaceDiffers)
        *onlyPlaceDiffers = false;
    const auto* other = asKindOf<const FamInstAssemblyComponentDescriptor>(&otherDescriptor);
    if (!other)
        return false;
    const Trf inverse = m_instTrf.invert();
    // The range collects limits over successive calls. Once nothing is left in it, no single
    // transform suits all the members compared so far, and the match fails.
    const auto shrink = [&](const TrfRange& moves) {
        range.intersect(moves);
        return !range.isEmpty() || differ<AssemblyMemberDifferentGeometry>(difference);
    };
    // Turns moves in the coordinates of the type into moves between the two placed instances. It
    // changes `moves` in place.
    const auto shrinkPlaced = [&](TrfRange& moves) {
        moves.concatSymmetryAndInstTrfs_(m_instTrf, inverse, other->m_instTrf);
        return shrink(moves);
    };
    // Records exist only if solids were requested and at least one valid solid was found.
    const bool byRecords = m_needsGeomComparison && !m_matchInstTrfs;
    if (byData) {
        if (!compareData(*other, difference))
            return false;
        if (m_matchInstTrfs) {
            TrfRange moves(range.getTolerance());
            // Undoes this placement and applies the other. For members at x = 2 and x = 7 the move
            // is +5. A second pair at 3 and 8 also gives +5 and keeps the range, while a pair at 3
            // and 9 gives +6 and empties it.
            moves.setToTrf_(other->m_instTrf * inverse);
            return shrink(moves);
        }
        // Equal values imply equal shapes here, so the symmetries of the type replace a comparison
        // of solids.
        if (!m_needsGeomComparison) {
            TrfRange moves(range.getTolerance());
            return findMoves(*other, &moves) ? shrinkPlaced(moves)
                                             : differ<AssemblyMemberDifferentGeometry>(difference);
        }
    }
    if (!byRecords)
        return true;
    // Solids of the type give moves in the type's coordinates, which mustn't be mixed with the
    // caller's range. They are collected here and converted by `shrinkPlaced` at the end. Solids
    // of the instance narrow `range` directly.
    TrfRange ofType(range.getTolerance());
    if (!GeometryData::compareAndShrinkTrfRange(m_geometryDatas, other->m_geometryDatas,
                                                m_useSymbolGeometry ? ofType : range, byData, byGeometry,
                                                onlyPlaceDiffers))
        return differ<AssemblyMemberDifferentGeometry>(difference);
    return !m_useSymbolGeometry || shrinkPlaced(ofType);
}

namespace {

// Returns a value below, equal to or above 0, as `strcmp` does.
int compareIds(ElementId a, ElementId b) { return (a > b) - (a < b); }

// The shorter list comes first. Lists of the same length are sorted and compared pair by pair, so
// the order in which the references were stored has no effect.
int compareRefs(const OwnerArr<FamilyRef>& first, const OwnerArr<FamilyRef>& second, const Family* family) {
    if (first.size() != second.size())
        return first.size() < second.size() ? -1 : 1;
    const auto isLess = [family](const FamilyRef* a, const FamilyRef* b) { return a->isLessForSorting(b, family); };
    // Only these pointers are sorted; the descriptors keep their own order and ownership.
    std::vector<const FamilyRef*> a(first.begin(), first.end()), b(second.begin(), second.end());
    std::stable_sort(a.begin(), a.end(), isLess);
    std::stable_sort(b.begin(), b.end(), isLess);
    // The difference of the two tests gives the sign: 0 - 1 = -1 if the first reference is
    // smaller, 1 - 0 = 1 if it is larger, and 0 if neither is, which moves on to the next pair.
    for (size_t i = 0; i < a.size(); ++i)
        if (const int order = isLess(b[i], a[i]) - isLess(a[i], b[i]))
            return order;
    return 0;
}

// Doesn't sort, but relies on the order that `takeGeometry` gave the records.
int compareGeometry(const OwnerArr<GeometryData>& first, const OwnerArr<GeometryData>& second) {
    if (first.size() != second.size())
        return first.size() < second.size() ? -1 : 1;
    for (int i = 0; i < first.size(); ++i)
        if (const int order = second[i]->isLessForCompatibilityOrdering(*first[i]) -
                              first[i]->isLessForCompatibilityOrdering(*second[i]))
            return order;
    return 0;
}

}  // namespace

// Compares category, type, mirroring, parameters, references and solids in turn, and a later step
// counts only if the earlier ones are equal. From the category on, `difference` is filled only
// when the result is true, so for equal or greater members it stays as it was.
bool FamInstAssemblyComponentDescriptor::isLessForCompatibilityOrdering_(
    const AssemblyComponentDescriptor& otherDescriptor, Owner<AssemblyMemberDifference>* difference) const {
    if (getType() != otherDescriptor.getType())
        return getType() < otherDescriptor.getType();
    const auto* other = asKindOf<const FamInstAssemblyComponentDescriptor>(&otherDescriptor);
    if (!other)
        return A_WARNED(false, "Invalid FamInstAssemblyComponentDescriptor");
    if (const int order = compareIds(m_categoryId, other->m_categoryId)) {
        if (order < 0)
            differ<AssemblyMemberDifferentCategory>(difference, m_categoryId, other->m_categoryId);
        return order < 0;
    }
    if (const int order = compareIds(m_masterTypeId, other->m_masterTypeId)) {
        if (order < 0)
            differ<AssemblyMemberDifferentType>(difference, m_masterTypeId, other->m_masterTypeId);
        return order < 0;
    }
    int order = 0;
    // Mirroring counts only if neither member compares solids. If the type has mirror transforms,
    // `order` stays 0 and the members can still be equal. If it has none, the unmirrored member
    // comes first.
    if (m_mirrored != other->m_mirrored && !m_needsGeomComparison && !other->m_needsGeomComparison) {
        const Ranges mirrors = getMirrors(m_cda, m_mirrored ? m_symId : other->m_symId);
        if (!mirrors)
            A_WARN("No mirror trfs");
        if (!mirrors || mirrors->isEmpty())
            order = m_mirrored ? 1 : -1;
    }
    if (!order) {
        if (const int params = m_params.compare(m_cda, other->m_params)) {
            if (params < 0)
                differ<AssemblyMemberDifferentParameters>(difference);
            return params < 0;
        }
        order = compareRefs(m_famRefs, other->m_famRefs, m_cda->getElementAs<Family>(m_famId));
    }
    if (!order)
        order = compareGeometry(m_geometryDatas, other->m_geometryDatas);
    // Mirroring, references and solids share this report, since each of them stands for the shape.
    if (order < 0)
        differ<AssemblyMemberDifferentGeometry>(difference);
    return order < 0;
}

// ---- Deletion ----------------------------------------------------------------------------------------------------

void FamInstAssemblyComponentDescriptor::addDeletionParents_(kvo::Set<ElementId>* parents) const {
    // Covers the same data as `updateForDeletion_`. An id added to the descriptor has to be
    // handled in both, or its deletion goes unnoticed.
    for (ElementId id : {m_categoryId, m_masterTypeId, m_famId, m_symId})
        parents->insert(id);
    m_params.addDeletionParentsOrCheck(parents);
    for (const FamilyRef* ref : m_famRefs)
        ref->addDeletionParents(nullptr, m_cda, parents, nullptr, parents);
    for (const GeometryData* data : m_geometryDatas)
        data->addDeletionParents(parents);
}

// `Err_Failure` tells the caller that something was removed or changed, not that the update broke
// off. If nothing was affected the result is `Err_Success`.
Err FamInstAssemblyComponentDescriptor::updateForDeletion_(const kvo::Closure1<ElementId, bool>& isDeleted) {
    using Self = FamInstAssemblyComponentDescriptor;
    bool isChanged = false;
    // Unset ids are skipped, so an in-place member's cleared ids don't count as a change. The
    // setters go through `store`, which touches the owner before it writes.
    const auto forget = [&](ElementId id, void (Self::*set)(ElementId)) {
        if (id.isValid() && isDeleted(id)) {
            (this->*set)(ElementId());
            isChanged = true;
        }
    };
    forget(m_categoryId, &Self::setCategoryId);
    forget(m_masterTypeId, &Self::setMasterTypeId);
    forget(m_famId, &Self::setFamId);
    forget(m_symId, &Self::setSymId);
    // Without a set to fill, the call only checks the ids against `isDeleted`. One deleted id
    // drops the whole parameter set.
    if (m_params.addDeletionParentsOrCheck(nullptr, &isDeleted)) {
        clearParams();
        isChanged = true;
    }
    // The ids are gathered first, so that the owner is touched only if one of them is really being
    // deleted.
    kvo::Set<ElementId> named;
    for (const FamilyRef* ref : m_famRefs)
        ref->addDeletionParents(nullptr, m_cda, &named, nullptr, &named);
    if (std::any_of(named.begin(), named.end(), [&](ElementId id) { return id.isValid() && isDeleted(id); })) {
        preTouch();
        // Runs backwards because `removeAt` shifts the later entries. Removing index 2 leaves 0
        // and 1, which are still to be visited, in place.
        for (int i = m_famRefs.size() - 1; i >= 0; --i)
            if (m_famRefs[i]->updateForDeletion(nullptr, ElementId(), isDeleted, m_cda))
                m_famRefs.removeAt(i);
        isChanged = true;
    }
    // The call has to stay on the left of `||`. With `isChanged` first, the records after the
    // first change would be skipped and keep their deleted ids.
    for (GeometryData* data : m_geometryDatas)
        isChanged = data->updateForDeletion(nullptr, isDeleted) || isChanged;
    return isChanged ? Err_Failure : Err_Success;
}

void FamInstAssemblyComponentDescriptor::dump(ADumpContext& out) const {
    out.printf("FamInstAssemblyComponentDescriptor: famId = %d, masterTypeId = %d, symId = %d,\n", m_famId.getInt(),
               m_masterTypeId.getInt(), m_symId.getInt());
    out.printf("                                    mirrored = %d, needsGeomComparison = %d, useSymbolGeometry = %d\n",
               m_mirrored, m_needsGeomComparison, m_useSymbolGeometry);
    const auto indent = out.addIndent(2);
    m_params.dump(out, m_cda, true);
    out.printf("==== FamilyRefs:\n");
    for (const FamilyRef* ref : m_famRefs) {
        out.printf("%s: ", ref->getRuntimeClass()->getName());
        ref->dump(out);
    }
    out.printf("==== Trf:\n");
    dumpTrf(out, m_instTrf);
    out.printf("==== %d GeometryDatas\n", m_geometryDatas.size());
    const auto ofData = out.addIndent(2);
    for (const GeometryData* data : m_geometryDatas) {
        data->dump(out);
        out.printf("\n");
    }
}

// ---- The helper of instances -------------------------------------------------------------------------------------

namespace {

// Connects instances to the assembly code: it decides which may be members, creates their
// descriptors and names what these depend on.
class FamilyInstanceAssemblyHelper : public AssemblyHelper {
public:
    using AssemblyHelper::AssemblyHelper;

    bool canBeComponentOfAssembly_(ElementId) const override {
        return !DLLAccess_Mullara::getInstance().isGridMember(getElement());
    }
    // Returns null after a warning if the element isn't a family instance.
    Owner<AssemblyComponentDescriptor> createAssemblyComponentDescriptor_() const override {
        const auto* instance = asKindOf<const FamilyInstance>(getElement());
        if (!instance)
            A_WARN("No FamilyInstance");
        return Owner<AssemblyComponentDescriptor>(instance ? new FamInstAssemblyComponentDescriptor(*instance)
                                                           : nullptr);
    }
    // The atoms have to cover what the constructor of the descriptor reads, or a descriptor could
    // stay in use after its instance has changed.
    void getAssemblyComponentDescriptorParents_(Arr<Atom>* parents) const override {
        const auto* instance = asKindOf<const FamilyInstance>(getElement());
        if (!instance) {
            A_WARN("No FamilyInstance");
            return;
        }
        const ElementId id = instance->getId();
        parents->append(Atom(AtomType::SettledTypeAndTransform, id));
        // Other instances take their solids from the type, so they don't wait for geometry of
        // their own.
        if (instanceHasOwnGeometry(instance))
            parents->append(Atom(AtomType::OwnGeometry, id));
        const FamilySymbol* master = instance->getMasterFamilySymbol();
        const Family* family = master ? master->getSymbolFamily() : nullptr;
        if (!family) {
            A_WARN("No Family");
            return;
        }
        for (ElementId param : family->getDefaultParams()->listFamParams(false, true))
            if (family->isParamIdTrivial(param))
                parents->append(Atom(AtomType::Param, id, param.getInt()));
        // The solids of an in-place family decide its match, so the descriptor also depends on the
        // last geometry step of its type.
        if (family->isInPlace())
            parents->append(master->getLastGStepAtom());
    }
};

// Registers the helper for the run-time class of `FamilyInstance` when this constant is
// initialised.
const HelperImpl::HelperFactory<FamilyInstanceAssemblyHelper, AssemblyHelper::FactorySlot> kFactory(
    FamilyInstance::s_GetARunTimeClass());

}  // namespace
