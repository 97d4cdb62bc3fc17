// How an element is drawn when its detail component stands for it. Null for all others.
#pragma once

class DetailrepHelper {
public:
    virtual ~DetailrepHelper() = default;
};
