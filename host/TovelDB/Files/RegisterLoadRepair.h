// A function that puts right what a damaged file got wrong between elements, as soon as all of them are there. What it
// touches is regenerated before the document opens.
#pragma once

#include "Ostrel/Registered.h"

class ADocument;

class RegisterLoadRepair : public Registered<RegisterLoadRepair> {
public:
    using Repair = bool (*)(ADocument* doc);  // true: something was wrong; it warns once for all of it
    explicit RegisterLoadRepair(Repair repair) : m_repair(repair) {}

    static bool callAll(ADocument* doc);

private:
    Repair m_repair;
};
