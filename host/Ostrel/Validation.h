// Tests of numbers that come from outside.
#pragma once

class Trf;
struct XYZ;

struct DoubleValidation {
    static bool isLength_(double value);     // finite, at most 30000 feet either way
    static bool isSize_(double value);       // such a length above 0
    static bool isPoint_(const XYZ& point);  // three such numbers
};

struct TrfValidation {
    static bool isRigidBodyTransformation_(const Trf& trf);  // turns and shifts, no scale, no mirror
};
