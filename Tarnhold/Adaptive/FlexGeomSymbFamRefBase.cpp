// The point positions that a type stores for its instances, and how they are passed to its family.
#define A_SOURCE "Elem\\Adaptive\\FlexGeomFamRefBase"
#include "Adaptive/FlexGeomFamRefBase.h"
#include "Adaptive/OldPointArrays.h"
#include "Family/Family.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Exceptions.h"
#include "TovelDB/Search/DebugTexts.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

namespace {

// Gives the retired field a type to be read into. Its handler passes the array on to
// OldPointArrays and leaves m_locationMap alone.
struct OldFields {
    Arr<Trf> m_locations;
};

}  // namespace

A_CLASS_DEF(FlexGeomSymbFamRefBase, FamilyRef, A_CREATE)
A_FIELDS(FlexGeomSymbFamRefBase, 7, A_F(m_locationMap), A_F(m_geomDataMap_adaptiveCurveProto),
         A_RETIRED(OldFields, m_locations, [](auto&, const auto& array, const auto& context) {
             // The array has positions but no ids, so its entries can't be used as m_locationMap
             // entries yet.
             OldPointArrays::keep(&OldPointArrays::locations, array, context);
         }))

bool isShapedByPoints(const OwnerArr<FamilyRef>& refs) {
    // The size is tested first, so refs[0] is never read from an empty array. A point reference
    // among several others doesn't count.
    return refs.size() == 1 && asKindOf<FlexGeomSymbFamRefBase>(refs[0]);
}

FlexGeomSymbFamRefBase::FlexGeomSymbFamRefBase(const AdaptiveGeomDataMap& data) { upgrade_geomMapData(data); }

// The locations are copied as values, but the geometry data has owners and needs a copy of each
// object. An empty owner is copied as an empty one, so both maps have the same keys.
FlexGeomSymbFamRefBase::FlexGeomSymbFamRefBase(const FlexGeomSymbFamRefBase& other)
    : FamilyRef(other), m_locationMap(other.m_locationMap) {
    for (const auto& [id, data] : other.m_geomDataMap_adaptiveCurveProto)
        m_geomDataMap_adaptiveCurveProto.emplace(id, data ? data->copy() : Owner<AdaptiveGeomData>());
}

// Takes over only the location of each entry. An id that is already stored gets the new location,
// ids not in the data stay, and entries of another kind are left out with a warning.
void FlexGeomSymbFamRefBase::upgrade_geomMapData(const AdaptiveGeomDataMap& data) {
    for (const auto& [id, entry] : data)
        if (asKindOf<AdaptivePointGeomData>(entry.get()))
            m_locationMap[id] = entry->getLocation();
        else
            A_WARN("Where is the AdaptivePointGeomData?");
}

// ---- Matching types ------------------------------------------------------------------------------------------------

bool FlexGeomSymbFamRefBase::isAppropriate(const FamilyRef* other, const Family*, bool) const {
    // Both maps must have the same ids with equal locations. As std::equal gets both ends, maps of
    // different sizes are unequal and neither is read past its end. The geometry data isn't
    // compared.
    const auto* ref = asKindOf<const FlexGeomSymbFamRefBase>(other);
    return ref &&
           std::equal(m_locationMap.begin(), m_locationMap.end(), ref->m_locationMap.begin(), ref->m_locationMap.end(),
                      [](const auto& a, const auto& b) { return a.first == b.first && a.second.isEqual(b.second); });
}

// Sorts by the ids of the points; their positions are not compared.
bool FlexGeomSymbFamRefBase::isLessForSorting(const FamilyRef* other, const Family*) const {
    const auto* ref = asKindOf<const FlexGeomSymbFamRefBase>(other);
    // Fewer points sort first: two come before three whatever their ids. With equal counts the ids
    // decide, so {a, b} comes before {a, c}. A reference of another kind is never greater. Two
    // references with the same ids but other positions are equal here, though isAppropriate()
    // tells them apart.
    if (!ref || m_locationMap.size() != ref->m_locationMap.size())
        return ref && m_locationMap.size() < ref->m_locationMap.size();
    return std::lexicographical_compare(m_locationMap.begin(), m_locationMap.end(), ref->m_locationMap.begin(),
                                        ref->m_locationMap.end(),
                                        [](const auto& a, const auto& b) { return a.first < b.first; });
}

// ---- Updating the family -------------------------------------------------------------------------------------------

void FlexGeomSymbFamRefBase::updateRef(Family* family, int index) const {
    // All points are handled in one call for index 0; other indices have nothing to do.
    if (index != 0)
        return;
    if (!family) {
        A_WARN("Invalid input to FlexGeomSymbFamRefBase::updateRef()");
        return;
    }
    AdaptiveGeomDataMap places;
    getAdaptiveGeomDataMap(&places);
    for (const auto& [id, data] : places) {
        if (!data)
            A_WARN("Where is the GeomData?");
        // Stops at the first point that fails. Those before it in the map have already been passed
        // to the family and are not restored.
        if (id.updateRef(family, data.get()) != Err_Success) {
            A_WARN("Could not AUID::updateRef()");
            return;
        }
    }
}

// Makes new data objects that belong to the caller's map, so changing them doesn't affect this
// type. The former contents of the map are replaced, and no entry is null.
Err FlexGeomSymbFamRefBase::getAdaptiveGeomDataMap(AdaptiveGeomDataMap* map) const {
    if (!map)
        return A_WARNED(Err_Failure, "NULL pointer input to function");
    AdaptiveGeomDataMap result;
    for (const auto& [id, location] : m_locationMap)
        result.emplace(id, new AdaptivePointGeomData(location));
    *map = std::move(result);
    return Err_Success;
}

// ---- Other operations ----------------------------------------------------------------------------------------------

void FlexGeomSymbFamRefBase::dump(ADumpContext& out) const {
    const auto indent = out.addIndent(3);
    out.printf("Has %d AUID Location pairs\n", static_cast<int>(m_locationMap.size()));
    const auto pairIndent = out.addIndent(3);
    int index = 0;
    for (const auto& [id, location] : m_locationMap) {
        out.printf("AUID Location pair (%d):\n", index++);
        const auto valueIndent = out.addIndent(3);
        id.dump(out);
        out.printf("Location...\n");
        const auto trfIndent = out.addIndent(3);
        out.printf("Trf=");
        dumpTrf(out, location, true, false);
    }
}

namespace {

// The line is passed in so that the exception names the check that failed and not this function.
[[noreturn]] void fail(int line, const char* text) {
    throw InternalException(FunctionId(A_SOURCE, line,
                                       "class Arr<class FamilyPointLocation> __cdecl "
                                       "FlexGeomSymbFamRefBase::getFamilyPointLocations(const class Family *)"),
                            text);
}

}  // namespace

// Names and ids come in separate arrays that are joined by index, so their counts must agree
// before the loop. A family without adaptive data gives an empty result, while one with
// inconsistent data throws.
Arr<FamilyPointLocation> FlexGeomSymbFamRefBase::getFamilyPointLocations(const Family* family) const {
    if (!family)
        throw ArgumentNullException(FunctionId(A_SOURCE, __LINE__, "getFamilyPointLocations"),
                                    "NULL pointer input to function.");
    Arr<FamilyPointLocation> result;
    if (!hasAdaptiveLoadedFamBaseCell(family))
        return result;
    int count = 0;
    if (getNumberOfAdaptivePoints(family, &count) != Err_Success || count < 1)
        fail(__LINE__, "No point refs in Family.");
    Arr<AString> names;
    if (getNamesFromAdaptiveLoadedFamBaseCell(family, &names) != Err_Success || names.size() != count)
        fail(__LINE__, "Could not find names for all point refs in Family.");
    // With three points in the family there must also be three names, three locations and three
    // ids; a type with only two locations throws here.
    if (static_cast<int>(m_locationMap.size()) != count)
        fail(__LINE__, "Could not find transformations for all point refs in Family.");
    const Arr<AUID> ids = AUID::getFamAUIDs(family);
    if (ids.size() != count)
        fail(__LINE__, "Could not find auids for all point refs in Family.");
    for (int i = 0; i < names.size(); ++i) {
        // Equal counts don't prove equal ids. A point whose id has no location is left out with a
        // warning, so the result can be shorter than the count.
        if (const Trf* location = kvo::find(m_locationMap, ids[i]))
            result.push_back(FamilyPointLocation(names[i], *location));
        else
            A_WARN("Could not find AUID");
    }
    return result;
}

// Throws if the type or its family is missing, but returns an empty array if the type's first
// reference isn't one to points.
Arr<FamilyPointLocation> getFamilyPointLocations(const FamilySymbol* type) {
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family)
        throw InternalException(FunctionId(A_SOURCE, __LINE__, "getFamilyPointLocations"),
                                "Could not find Family pointer.");
    const auto* ref = asKindOf<FlexGeomSymbFamRefBase>(type->getFamilyRef(0));
    return ref ? ref->getFamilyPointLocations(family) : Arr<FamilyPointLocation>();
}
