// Validates numbers that come from outside.
#pragma once

class Trf;
struct XYZ;

struct DoubleValidation {
    static bool isLength_(double value);     // finite, with an absolute value of at most 30000 feet
    static bool isSize_(double value);       // a valid length above 0
    static bool isPoint_(const XYZ& point);  // three valid lengths
};

struct TrfValidation {
    static bool isRigidBodyTransformation_(const Trf& trf);  // only rotation and translation, no scaling or mirroring
};
