// Public access to the parameters stored in an element.
#include "Kernova/Datums/Level.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Parameters/ParamTable.h"
#include "TovelDB/Parameters/ParamValues.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/MaterialElem.h"
#include "TovelDB/Views/StyleSettings.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

// Checks how writes to an element's stored parameters are judged against the parameter
// definitions. A table of cases goes through setParamValue, and each case compares the error,
// whether the parameter's atom was touched for regeneration, and the value read back. A second
// test registers the same id in two tables and looks up which definition counts.
TEST(ElementParameters, UnsuitableOrUnchangedParameterValuesAreNotWritten) {
    ADocument doc;
    initStyleSettings(&doc, UnitSystem::Metric);
    Transaction transaction({"Test", __LINE__}, &doc, AString("Make"));
    // The element joins the document before it takes the definition, and its id then serves as the
    // parameter id.
    auto define = [&](ParamDef* definition) {
        auto* element = new ParamElemExternal(&doc, GUIDvalue());
        doc.addElement(element);
        element->acquireParamDef(definition);
        return element->getId();
    };
    const ElementId size = define(new ParamDefValue), level = define(new ParamDefLevel),
                    open = define(new ParamDefYesNo);
    // These are opposite gaps: absent has a definition but no value in the element, while
    // undefined gets a value below but has no definition.
    const ElementId absent = define(new ParamDefString), undefined(99999);
    const ElementId ground =
        Level::create(&doc, ElementId(), ElementId(), XYZ(0, 1, 0), XYZ(0, 0, 0), XYZ(1, 0, 0), "Ground", 1.0, false)
            ->getId();
    auto* element = new MaterialElem(&doc, "a");
    doc.addElement(element);
    addParamValue(element, size, ParamStorage(2.0));
    addParamValue(element, level, ParamStorage(ElementId()));
    addParamValue(element, open, ParamStorage(0));
    addParamValue(element, undefined, ParamStorage(7.0));

    struct Case {
        ElementId m_id;
        ParamStorage m_value;
        Err m_err;
        bool m_isTouched;
    };
    // A difference of 1e-10 counts as no change, so that write succeeds without touching anything.
    // The integer 3 is refused where a double is stored, as are NaN and infinity. A level
    // parameter takes the id of a level but not that of a material.
    const Case cases[] = {
        {size, ParamStorage(3.0), Err_Success, true},
        {size, ParamStorage(2.0 + 1e-10), Err_Success, false},
        {size, ParamStorage(3), Err_InvalidInput, false},
        {size, ParamStorage(std::nan("")), Err_InvalidInput, false},
        {size, ParamStorage(-1.0 / 0.0), Err_InvalidInput, false},
        {level, ParamStorage(ground), Err_Success, true},
        {level, ParamStorage(element->getId()), Err_InvalidInput, false},
        {open, ParamStorage(2), Err_InvalidInput, false},
        {absent, ParamStorage("x"), Err_NotFound, false},
        {undefined, ParamStorage(8.0), Err_InvalidInput, false},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.m_id.getInt());
        SCOPED_TRACE(test.m_value.asString().c_str());
        // Drops the touches left by the previous case and by restoring its value.
        doc.clearRegenSteps();
        ParamStorage before, after;
        // Reading fails for absent, and the same result must come back after the attempted write.
        const Err readable = getParamValue(element, test.m_id, &before);
        EXPECT_EQ(test.m_err, setParamValue(element, test.m_id, test.m_value));
        EXPECT_EQ(test.m_isTouched, doc.getRegenStepRepository()->isAtomTouched(
                                        Atom(AtomType::Param, element->getId(), test.m_id), &doc));
        EXPECT_EQ(readable, getParamValue(element, test.m_id, &after));
        EXPECT_EQ(test.m_isTouched ? test.m_value : before, after);
        // Later cases count on the initial values: if size stayed at 3.0, writing 2.0 + 1e-10
        // would be a real change.
        if (test.m_isTouched)
            addParamValue(element, test.m_id, before);
    }
    EXPECT_TRUE(claimReport("Parameter 99999 has no definition"));
    EXPECT_FALSE(element->isParameterModifiable(undefined));

    Arr<Atom> atoms;
    element->getParameterValueAtoms(size, &atoms);
    element->getParameterValueAtoms(absent, &atoms);
    ASSERT_EQ(1, atoms.size());
    EXPECT_EQ(Atom(AtomType::Param, element->getId(), size), atoms[0]);
}

constexpr ElementId twice{-9400001};

TEST(ParamTables, FirstDefinitionOfAParameterIdIsKept) {
    auto define = [](ParamTable* table) { table->addParam(new ParamDefInt(twice)); };
    auto defineAgain = [](ParamTable* table) { table->addParam(new ParamDefString(twice)); };
    // The declarators are initialised from left to right, so the integer definition is registered
    // before the string one.
    const ParamTableInit first(define), second(defineAgain);
    EXPECT_TRUE(asKindOf<const ParamDefInt>(getParamDef(nullptr, twice)));
    EXPECT_TRUE(claimReport("Parameter -9400001 is defined twice"));

    // Works on a copy, so the shared definition keeps its id. The name must survive the change of
    // id.
    const Owner<ParamDef> copy = copyObject(*getParamDef(nullptr, FURNITURE_WIDTH));
    copy->setId_(ElementId(5));
    EXPECT_EQ(AString("Width"), copy->getName());
}

}  // namespace
