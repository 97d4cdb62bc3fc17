// A drawing imported from another program, possibly into a single view. Existing imports are displayed, but nothing can
// be imported here.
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
