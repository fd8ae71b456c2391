#include "engine/dsp/numeric.h"
