// The base of callback objects passed to the host.
#pragma once

class InterfaceBase {
public:
    virtual ~InterfaceBase() = default;
};
