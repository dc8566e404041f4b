// Everything that a screen is made of, in one include.
// Called by screens, from their painters and callbacks, on the UI thread.
// Each header below tells about one thing; read the one you need.
#pragma once
#include "ui/anim.h"
#include "ui/colour_editor.h"
#include "ui/crop.h"
#include "ui/draw.h"
#include "ui/dropdown.h"
#include "ui/fields.h"
#include "ui/format.h"
#include "ui/frame.h"
#include "ui/icons.h"
#include "ui/menu.h"
#include "ui/overlay.h"
#include "ui/people.h"
#include "ui/press.h"
#include "ui/scroll.h"
#include "ui/settings_kit.h"
#include "ui/text.h"
#include "ui/theme.h"
#include "ui/toasts.h"
#include "ui/widgets.h"
#include "ui/window.h"
