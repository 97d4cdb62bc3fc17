// A cabinet with a family type parameter for its knob. The parameter accepts furniture, which includes the cabinet
// itself.
#pragma once

#include "TovelDB/Parameters/ParamDef.h"
#include "tests/Loading/Shop.h"

// Builds a desk with a nested knob whose type is chosen through the parameter "Part". The knob
// needs its sizes before it is loaded, and must be loaded before it can be nested and bound.
struct Cabinet : Desk {
    Cabinet(const Shop& shop, bool isChosenForEach, bool isKnobShared = true) {
        Desk knob(0.5);
        // Sharing is set in the knob's own document, before loading takes it over.
        knob.change([&] { knob.family->setShared(isKnobShared); });
        knob.addSize("K", 0.5);
        knob.addSize("L", 0.7);
        EXPECT_EQ(shop.load(&doc, knob.doc, "Knob"), Err_Success);
        const FamilySymbol* type = Shop::findType(doc, "Knob:K");
        FamilyInstance* part = nest(type);
        change([&] {
            Owner<ParamDef> choice(new ParamDefFamType(ElementId(), OST_Furniture));
            choice->setName_("Part");
            // Knob:K is the initial choice, so the binding below starts from the type already
            // placed.
            const ElementId id = family->createParam(std::move(choice), type->getId());
            family->getDefaultParamsForWrite()->setInstanceParam(id, isChosenForEach);
            EXPECT_EQ(PEP::bindSymbol(part, id), Err_Success);
        });
        addSize("A", 2);
        addSize("B", 3);
    }
};
