// Called repeatedly during long operations. A timeout callback returns true if the operation must stop.
#pragma once

class BoolCallback {
public:
    virtual ~BoolCallback() = default;
    virtual bool operator()() = 0;
};
