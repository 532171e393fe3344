#include "tests/support/NullAppServices.h"

static NullAppServices noApplication;
