// Default types and values of new elements.
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParamValues.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/SymbolIdMgr.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/MaterialElem.h"
#include "TovelDB/Views/StyleSettings.h"

#include <gtest/gtest.h>

namespace {

// Gives each test a new document with metric style settings. Elements can only be added inside
// change(), which provides the transaction.
class Defaults : public testing::Test {
protected:
    Defaults() { initStyleSettings(&m_doc, UnitSystem::Metric); }
    template <class Work>
    void change(Work work) {
        Transaction transaction({"Test", __LINE__}, &m_doc, AString("Change"));
        work();
        EXPECT_EQ(Err_Success, transaction.commit());
    }
    MaterialElem* add(const char* name) {
        auto* element = new MaterialElem(&m_doc, name);
        m_doc.addElement(element);
        return element;
    }
    ADocument m_doc;
};

TEST_F(Defaults, DeletedTypeIsNotADefaultUntilUndone) {
    ElementId type;
    // Reads both kinds of default anew on each call, one by category and one by number.
    auto get = [&] {
        return std::make_pair(getSymbolIdMgr(&m_doc)->getDefFamilySymId(OST_Doors),
                              getSymbolIdMgr(&m_doc)->getDefaultElementTypeId(15));
    };
    change([&] {
        type = add("a")->getId();
        getSymbolIdMgrForWrite(&m_doc)->setDefFamilySymId(OST_Doors, type);
        getSymbolIdMgrForWrite(&m_doc)->setDefaultElementTypeId(15, type);
    });
    EXPECT_EQ(std::make_pair(type, type), get());
    // Nothing resets the defaults explicitly. Deleting the type has to be enough to make both of
    // them invalid, and undo must bring them back with the type.
    change([&] { m_doc.deleteElementAndChildren(type); });
    EXPECT_EQ(std::make_pair(ElementId(), ElementId()), get());
    m_doc.getTransactions().undo();
    EXPECT_EQ(std::make_pair(type, type), get());
}

TEST_F(Defaults, OnlyParametersTheTargetHasAreCopied) {
    change([&] {
        const MaterialElem* from = add("from");
        MaterialElem* to = add("to");
        // The source gets all three values as 2, the target only width and height as 1. The
        // results below thus show where each value came from.
        for (ElementId id : {FURNITURE_WIDTH, FURNITURE_HEIGHT, FURNITURE_THICKNESS}) {
            addParamValue(const_cast<MaterialElem*>(from), id, ParamStorage(2.0));
            if (!(id == FURNITURE_THICKNESS))
                addParamValue(to, id, ParamStorage(1.0));
        }
        const Arr<ElementId> excluded{FURNITURE_HEIGHT};
        // Returns -1 for a missing parameter, which can't be confused with the stored values 1 and
        // 2.
        auto value = [&](ElementId id) {
            ParamStorage stored;
            return getParamValue(to, id, &stored) == Err_Success ? stored.getDbl() : -1.0;
        };
        // Width is copied and becomes 2, while height is excluded and stays 1.
        EXPECT_EQ(Err_Success, copyParams(from, to, &excluded));
        EXPECT_EQ(2.0, value(FURNITURE_WIDTH));
        EXPECT_EQ(1.0, value(FURNITURE_HEIGHT));
        EXPECT_EQ(-1.0, value(FURNITURE_THICKNESS)) << "the target has no such parameter";

        ParamSet kept;
        // The cast selects the overload for elements. Without an element, the copying succeeds and
        // leaves the set empty.
        EXPECT_EQ(Err_Success, copyParams(&m_doc, static_cast<const Element*>(nullptr), &kept));
        EXPECT_TRUE(kept.isEmpty());
        EXPECT_EQ(Err_Success, copyParams(&m_doc, from, &kept));
        // Nothing is excluded on the way through the set, so height now becomes 2 as well.
        EXPECT_EQ(Err_Success, copyParams(&m_doc, &kept, to));
        EXPECT_EQ(2.0, value(FURNITURE_HEIGHT));
    });
}

}  // namespace
