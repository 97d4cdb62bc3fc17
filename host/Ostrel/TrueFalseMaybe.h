// A yes/no answer that may be undecided.
#pragma once

enum class TrueFalseMaybe : int { False = 0, True = 1, Maybe = -1 };
