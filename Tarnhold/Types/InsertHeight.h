// The height that an insert keeps when it gets larger, in the coordinates of its type: that of its lower edge or, so
// that ducts stay in place at a fire damper, the centre of its connectors.
#pragma once

class Family;
class Outline;
struct Reach;

double getInsertHeight(const Family& family, const Outline& opening, const Reach& connectors);
