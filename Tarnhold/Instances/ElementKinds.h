// What the content of a family may be repeated, copied and pasted as.
#pragma once

class Element;

bool isArrayableElement(const Element* element);  // in a family that is being edited
bool isTypeOrSketchElement(const Element* element);
bool isUncopyableElementType(const Element* element);  // it comes along with what needs it, or not at all
