// What comes of ShellExecuteW later. Called by the main window.
#pragma once
#include "platform/types.h"

// To the owner: no program opened it after all.
enum : UINT { QV_NOT_OPENED = 0xBF20 };
