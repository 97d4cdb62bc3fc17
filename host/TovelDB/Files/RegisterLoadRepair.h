// A function that puts right what a damaged file got wrong between elements, as soon as all of them are there. What it
// touches is regenerated before the document opens.
#pragma once

class ADocument;

class RegisterLoadRepair {
public:
    using Repair = bool (*)(ADocument* doc);  // true: something was wrong; it warns once for all of it
    explicit RegisterLoadRepair(Repair repair);
    ~RegisterLoadRepair();
    RegisterLoadRepair(const RegisterLoadRepair&) = delete;
    RegisterLoadRepair& operator=(const RegisterLoadRepair&) = delete;

    static bool callAll(ADocument* doc);

private:
    Repair m_repair;
};
