// All element ids in an object's fields are remapped simultaneously.
#include "Ostrel/ADDTable.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Copying/ElementIdRemap.h"

#include <gtest/gtest.h>

namespace {

struct Neighbour {
    A_RECORD(Neighbour)
public:
    ElementId m_id;
};

class Neighbours : public AObject {
    A_CLASS(Neighbours)
public:
    Arr<ElementId> m_list;
    kvo::Set<ElementId> m_set;
    kvo::Map<ElementId, Neighbour> m_map;
};

A_RECORD_DEF(Neighbour)
A_FIELDS(Neighbour, 0, A_F(m_id))
A_CLASS_DEF(Neighbours, AObject, A_CREATE)
A_FIELDS(Neighbours, 0, A_F(m_list), A_F(m_set), A_F(m_map))

Arr<ElementId> ids(std::initializer_list<int> values) {
    Arr<ElementId> result;
    for (int value : values)
        result.append(ElementId(value));
    return result;
}

}  // namespace

TEST(ElementIdRemap, StrictRemappingLeavesNoUnmappedIds) {
    Neighbours object;
    // 5 and 6 are mapped and 9 is ignored by the callback. -1 must survive although it is in
    // neither, which leaves 12 as the id to be replaced by the signature id.
    object.m_list = ids({-1, 5, 6, 9, 12});
    object.m_set = {ElementId(5), ElementId(6)};
    object.m_map[ElementId(5)].m_id = ElementId(6);
    ElementIdRemapperStrictOptions options;
    options.setDbgString("Copying neighbours");
    options.setSignatureId(ElementId(-1150490));
    options.setIgnoredIds([](ElementId id) { return id == ElementId(9); });

    // The pairs form a chain, so applying them one after the other would carry 5 through 6 to 7.
    EXPECT_TRUE(
        remapElementIdsStrict(&object, nullptr, {{ElementId(5), ElementId(6)}, {ElementId(6), ElementId(7)}}, options));

    EXPECT_EQ(ids({-1, 6, 7, 9, -1150490}), object.m_list);
    EXPECT_EQ((kvo::Set<ElementId>{ElementId(6), ElementId(7)}), object.m_set);
    // Checked before indexing, because operator[] creates missing entries, as the setup relies on.
    ASSERT_EQ(1u, object.m_map.count(ElementId(6)));
    EXPECT_EQ(ElementId(7), object.m_map[ElementId(6)].m_id);
    const Arr<Report> reports = ReportSinks::getReports();
    ASSERT_EQ(1, reports.size());
    EXPECT_EQ(5, reports[0].severity);
    EXPECT_EQ("Copying neighbours: no counterpart for 12", reports[0].text);
}

TEST(ElementIdRemap, KeysThatBecomeEqualAreMerged) {
    Neighbours object;
    object.m_set = {ElementId(5), ElementId(6), ElementId(8)};
    object.m_map[ElementId(5)].m_id = ElementId(1);
    object.m_map[ElementId(6)].m_id = ElementId(2);
    EXPECT_TRUE(remapElementIds(&object, nullptr, {{ElementId(5), ElementId(6)}}));
    EXPECT_EQ((kvo::Set<ElementId>{ElementId(6), ElementId(8)}), object.m_set);
    ASSERT_EQ(1u, object.m_map.size());
    // The value 1 came from key 5, and it wins over the 2 already stored under 6.
    EXPECT_EQ(ElementId(1), object.m_map[ElementId(6)].m_id);
    EXPECT_TRUE(claimReport("Two keys of a map became equal"));
    // No 5 is left after the first call, so nothing changes and the result is false.
    EXPECT_FALSE(remapElementIds(&object, nullptr, {{ElementId(5), ElementId(6)}}));

    kvo::Set<ElementId> found;
    collectElementIds(object, &found);
    EXPECT_EQ((kvo::Set<ElementId>{ElementId(1), ElementId(6), ElementId(8)}), found);
}
