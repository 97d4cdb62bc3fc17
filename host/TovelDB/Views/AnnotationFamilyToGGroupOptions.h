// How a type of an annotation family is drawn into the graphics of another element, such as a grid or tag.
#pragma once

#include "Ostrel/HostOrLinkElementId.h"
#include "Ostrel/XYZ.h"

class DBView;
class Trf;

struct AnnotationFamilyToGGroupOptions {
    XYZ m_anchor;          // in model coordinates
    double m_angle = 0.0;  // relative to the view
    bool m_mirrorAboutX = false;
    bool m_mirrorAboutY = false;
    const DBView* m_view = nullptr;  // never null while drawing
    const Trf* m_trf = nullptr;      // from the model to the view's paper, if it differs from the view's own
    double m_scale = 1.0;
    bool m_suppressNotes = false;
    HostOrLinkElementId m_taggedElement;  // provides the values for the labels

    // The command started by a click; 0 for none.
    int m_controlCommand = 0;
    bool m_controlFlag = false;
};
