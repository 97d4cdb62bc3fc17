#pragma once

// tools/matrix --together: prints where two changes give another building in one transaction than in two. Returns the
// exit status.
int playAllTogether(int argc, char** argv);
