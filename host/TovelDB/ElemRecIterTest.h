// Chooses elements by their records: for iterations, and to restrict a regeneration.
#pragma once

#include "Ostrel/Kvo.h"

class ElemRecAccess;

class ElemRecIterTest : public kvo::Closure1<const ElemRecAccess*, bool> {};
