// Accepts elements with ids in a set, which must outlive the test.
#pragma once

#include "Ostrel/ElementId.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Search/ElemRecIterTest.h"

class ElemRecIterTestIdSet : public ElemRecIterTest {
public:
    explicit ElemRecIterTestIdSet(const kvo::Set<ElementId>& ids) : m_ids(ids) {}
    bool operator()(const ElemRecAccess* record) const override { return m_ids.count(record->id()) != 0; }

private:
    const kvo::Set<ElementId>& m_ids;
};
