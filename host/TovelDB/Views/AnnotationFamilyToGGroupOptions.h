// Where and how the type of an annotation family is drawn into the graphics of something else, such as a grid or a tag.
#pragma once

#include "Ostrel/HostOrLinkElementId.h"
#include "Ostrel/XYZ.h"

class DBView;
class Trf;

struct AnnotationFamilyToGGroupOptions {
    XYZ m_anchor;          // in the model
    double m_angle = 0.0;  // in the view
    bool m_mirrorAboutX = false;
    bool m_mirrorAboutY = false;
    const DBView* m_view = nullptr;  // never null when the type is drawn
    const Trf* m_trf = nullptr;      // from the model to the view's paper, when it is not that of the view
    double m_scale = 1.0;
    bool m_suppressNotes = false;
    HostOrLinkElementId m_taggedElement;  // whose values the labels show

    // The command that a click starts; 0 for none.
    int m_controlCommand = 0;
    bool m_controlFlag = false;
};
