// A question that long work asks from time to time; a timeout callback returns true when the work must stop.
#pragma once

class BoolCallback {
public:
    virtual ~BoolCallback() = default;
    virtual bool operator()() = 0;
};
