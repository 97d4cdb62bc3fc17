// The doors, windows and columns of random buildings. Their files are drawn once for all trials.
#pragma once

#include "House.h"

struct Site;

void drawHouseFamilies();  // call this before a trial, which runs in a process of its own
void loadHouseFamilies(Site& site);

std::string nameOfInsertType(int type);

constexpr double kDoorHeight = 7, kWindowHeight = 4, kWindowSill = 3;
// The solids of a door or window with its centre at the origin. The wall is parallel to the x axis, and its outside is
// towards +Y.
std::vector<Corners> makeInsertSolids(House::Insert kind, double width, double height, double sill);
