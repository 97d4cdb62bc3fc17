// Registers a function that repairs inconsistencies between elements in damaged files. It runs when all elements have
// been read; anything it touches is regenerated before the document opens.
#pragma once

#include "Ostrel/Registered.h"

class ADocument;

class RegisterLoadRepair : public Registered<RegisterLoadRepair> {
public:
    using Repair = bool (*)(ADocument* doc);  // returns true, with a single warning, if anything was wrong
    explicit RegisterLoadRepair(Repair repair) : m_repair(repair) {}

    static bool callAll(ADocument* doc);

private:
    Repair m_repair;
};
