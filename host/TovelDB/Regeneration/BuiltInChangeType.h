// A kind of change that observers can ask for. The engine reports touched atoms only and never asks for a kind.
#pragma once

class ChangeType {
public:
    virtual ~ChangeType() = default;
};

class BuiltInChangeType : public ChangeType {
public:
    bool isGeometryChange_() const { return false; }
};
