// Base of objects that code hands to the host to be called back.
#pragma once

class InterfaceBase {
public:
    virtual ~InterfaceBase() = default;
    // False once whatever stands behind the object is gone.
    virtual bool isInterfaceValid() const { return true; }
};
