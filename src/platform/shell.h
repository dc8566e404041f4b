// What comes of ShellExecuteW later. The main window comes in here.
#pragma once
#include "platform/types.h"

// To the owner: no program opened it after all.
enum : UINT { QV_NOT_OPENED = 0xBF20 };
