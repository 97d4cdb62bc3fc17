// A drawing that was imported from another program, perhaps into one view only. Its lines can be seen; nothing here
// reads such drawings.
#pragma once
#include "Kernova/Instances/Instance.h"
#include "Ostrel/Owner.h"

class GCurve;

class ImportInstance : public Instance {
    A_CLASS(ImportInstance)
public:
    ImportInstance(ADocument* doc, OwnerArr<GCurve> lines);
    ~ImportInstance() override;

protected:
    GRep* generateInstanceModelGRep() override;

private:
    ImportInstance();

    OwnerArr<GCurve> m_lines;
};
