// Line icons on a 24 x 24 grid, the product mark, the typing dots and the caret of popups.
// Called by every painter; the paths are in icons_table.cpp. UI thread only.
// Roles and plugins store the number of an icon: never move or remove one.
#pragma once
#include <string>

#include "platform/platform.h"

// clang-format off
enum class Ic : int {
    // ten to a line, so that an icon's number can be read off
    None, Hash, Plus, X, Check, Settings, Users, User, UserPlus, SendHorizontal,
    MessageSquare, LogOut, Shield, Copy, Pencil, Trash2, Link, Lock, Mail, Phone,
    Gamepad2, Crown, ChevronDown, ChevronRight, Download, Search, Info, Palette, Scale, Compass,
    Eye, EyeOff, House, Mic, MicOff, Headphones, HeadphoneOff, Volume1, Monitor, PhoneOff,
    Paperclip, File, Image, Reply, Bell, BellOff, Ban, Calendar, Folder, Hammer,
    Smile, Volume2, Signal, Maximize2, Minimize2, Tag, DoorOpen, Upload, Ellipsis, Pin,
    ArrowUp, ArrowDown, Star, Wrench, Gem, Heart, Zap, Flame, Trophy, Music,
    CodeXml, Paintbrush, Camera, BookOpen, Rocket, Swords, Flag, BadgeCheck, Bot, Moon,
    Sun, Megaphone, KeyRound, Bug, Coffee, Ghost, Sparkles, Leaf, RotateCw, GripVertical,
    Gift, Globe, Gavel, ShieldCheck, Handshake, SlidersHorizontal, Activity, Keyboard, Play, Pause,
    Square, AudioLines, Clock, Undo, Redo, List, Move, Minus,
    Count
};
// clang-format on

// A path holds absolute commands without blanks: Mx,y Lx,y Cx1,y1,x2,y2,x,y Z. M starts a new figure.
struct IconRow {
    const char* name;
    const char* path;
};
extern const IconRow ICON_DATA[(int)Ic::Count];

void icon(Ic id, float x, float y, float size, COLORREF colour);

Gdiplus::Bitmap* appLogo(); // the product mark, or null if its file is missing; the caller doesn't own it

void typingDots(int x, int y, COLORREF colour);
void searchCaret(RECT box, int x); // the blinking caret of a popup's text box, `x` pixels from its left side
