// Base of objects that code hands to the host to be called back.
#pragma once

class InterfaceBase {
public:
    virtual ~InterfaceBase() = default;
};
