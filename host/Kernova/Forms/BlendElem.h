// A form between two outlines. Blends are not built here; references to ends of forms only know the class.
#pragma once
#include "Kernova/Forms/GenSweep.h"

class BlendElem : public GenSweep {
    A_CLASS(BlendElem)
protected:
    using GenSweep::GenSweep;
};
