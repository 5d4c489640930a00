#pragma once

#include "game/framework/io/json.h"
