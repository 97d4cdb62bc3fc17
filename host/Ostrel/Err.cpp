#include "Ostrel/Err.h"
