// An answer that may be left open.
#pragma once

enum class TrueFalseMaybe : int { False = 0, True = 1, Maybe = -1 };
