// A function that puts right what copies cannot take over from their originals, such as joins with elements that were not
// copied. It is called when all copies are in the document, and before some are made anew like their originals.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;

class RegisterCopyRepair {
public:
    // The copies keep what is between them, and leave everything else.
    using Repair = void (*)(ADocument* doc, const kvo::Set<ElementId>& copies);
    explicit RegisterCopyRepair(Repair repair);
    ~RegisterCopyRepair();
    RegisterCopyRepair(const RegisterCopyRepair&) = delete;
    RegisterCopyRepair& operator=(const RegisterCopyRepair&) = delete;

    static void callAll(ADocument* doc, const kvo::Set<ElementId>& copies);

private:
    Repair m_repair;
};
