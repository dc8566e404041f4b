// What ShellExecuteW reports after it has returned. Handled by the main window.
#pragma once
#include "platform/types.h"

// Sent to the owner if no program has opened the address or file after all.
enum : UINT { QV_NOT_OPENED = 0xBF20 };
