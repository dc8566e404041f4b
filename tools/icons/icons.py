#!/usr/bin/env python3
"""Draws the icons and writes them to src/ui/icons_table.cpp. Run it after a change here.

Rules for a uniform style: the pen is 2.6 wide, so lines are 4 to 5 apart; round shapes are 18.5 wide, square ones 17;
outer corners have a radius of 2.5, inner ones of 1.5. `ninja icon_sheet` builds a program that shows the icons.
"""
import sys
from pathlib import Path

from shapes import *

ROUND = 9.25   # radius of a symbol that is a circle
CORNER = 2.5
SMALL = 1.5

ICONS = {}


def icon(name, *paths):
    ICONS[name] = "".join(p if isinstance(p, str) else text(p) for p in paths)


def crossed(shape, below=1.0):
    """A crossed-out symbol, with a gap above the stroke, and one of the width `below` under it."""
    return cut(shape, lambda x, y: -below < (x - y) / sqrt(2) < 3.6) + line((3, 3), (21, 21))


def person(cx, top, head, width, bottom):
    """Head and shoulders."""
    neck = top + 2 * head + 3.4
    shoulders = curve((cx - width / 2, bottom),
                      ((cx - width / 2, neck + 2), (cx - width / 3.6, neck), (cx, neck)),
                      ((cx + width / 3.6, neck), (cx + width / 2, neck + 2), (cx + width / 2, bottom)))
    return circle(cx, top + head, head) + shoulders


icon("none")
icon("hash", "M4,9L20,9M4,15L20,15M10,3L8,21M16,3L14,21")
icon("plus", line((5, 12), (19, 12)), line((12, 5), (12, 19)))
icon("x", line((18, 6), (6, 18)), line((6, 6), (18, 18)))
icon("check", line((20, 6), (9, 17), (4, 12)))


def gear():
    points = []
    for i in range(6):
        for angle, r, corner in ((-14, 9.9, 1.2), (14, 9.9, 1.2), (22, 7.2, 1.0), (38, 7.2, 1.0)):
            a = radians(i * 60 + 30 + angle)
            points.append((12 + r * cos(a), 12 + r * sin(a), corner))
    return poly(*points)


icon("settings", gear(), circle(12, 12, 2.7))
icon("users", person(8.75, 3.5, 3.75, 13.5, 20.5),
     arc(14.75, 7.25, 3.75, -62, 62), curve((18.5, 14.3), ((20.6, 15.2), (22, 17.2), (22, 20.5))))
icon("user", person(12, 3, 4.25, 15, 20.75))
icon("user-plus", person(8.75, 3.5, 3.75, 13.5, 20.5), line((19, 7.5), (19, 13.5)), line((16, 10.5), (22, 10.5)))
icon("send-horizontal", poly((3.5, 3.5, 1), (21.5, 12, 1), (3.5, 20.5, 1), (6.5, 12)), line((6.5, 12), (12.5, 12)))
icon("message-square", poly((3, 3.5, CORNER), (21, 3.5, CORNER), (21, 17, CORNER), (8, 17, .8), (3, 21.5, .6)))
icon("log-out", poly((10, 3.5), (4, 3.5, CORNER), (4, 20.5, CORNER), (10, 20.5), closed=False),
     line((10, 12), (21, 12)), line((16.5, 7.5), (21, 12), (16.5, 16.5)))

SHIELD = mirrored(curve((12, 2.5), ((14.3, 4.5), (17, 5.4), (20, 5.5)), (20, 11.5), ((20, 16.5), (17, 19.8),
     (12, 21.5))))
icon("shield", SHIELD)
icon("copy", box(8.5, 8.5, 21, 21, CORNER),
     poly((4.5, 15.5), (3, 15.5, SMALL), (3, 3, CORNER), (15.5, 3, SMALL), (15.5, 4.5), closed=False))
icon("pencil", poly((3, 21, .5), (4.4, 15.6, .6), (16.2, 3.8, 1.6), (20.2, 7.8, 1.6), (8.4, 19.6, .6)),
     line((13.2, 6.8), (17.2, 10.8)))
icon("trash-2", line((3.5, 6), (20.5, 6)), poly((8.5, 6), (8.5, 2.5, SMALL), (15.5, 2.5, SMALL), (15.5, 6),
     closed=False),
     poly((5.5, 6), (6.3, 21.5, CORNER), (17.7, 21.5, CORNER), (18.5, 6), closed=False),
     line((12, 11), (12, 16.5)))
LINK = join(line((9.5, 16), (7, 16)), arc(7, 12, 4, 90, 270), line((7, 8), (9.5, 8)))
icon("link", turn(LINK + flip(LINK) + line((8, 12), (16, 12)), -45))
icon("lock", box(4, 10.5, 20, 21.5, CORNER), join(line((7.5, 10.5), (7.5, 7)), arc(12, 7, 4.5, 180, 360),
     line((16.5, 10.5))),
     dot(12, 16, .3))
icon("mail", box(2.5, 4.5, 21.5, 19.5, CORNER), poly((3.3, 7), (12, 13.3, 1), (20.7, 7), closed=False))

HANDSET = curve((-10, -.2), ((-6, -5.4), (6, -5.4), (10, -.2)), ((10.6, .7), (10.6, 2), (10, 3)),
     ((9.6, 3.7), (9, 3.9), (8.3, 3.7)),
                (5.6, 2.9), ((4.8, 2.6), (4.5, 2.1), (4.5, 1.4)), (4.5, 0), ((2, -1), (-2, -1), (-4.5, 0)),
                (-4.5, 1.4),
                ((-4.5, 2.1), (-4.8, 2.6), (-5.6, 2.9)), (-8.3, 3.7), ((-9, 3.9), (-9.6, 3.7), (-10, 3)),
                ((-10.6, 2), (-10.6, .7), (-10, -.2)),
                closed=True)
PHONE = move(turn(HANDSET, 225, 0, 0), 11.7, 12.3)
icon("phone", PHONE)
icon("gamepad-2", curve((7.5, 6), (16.5, 6), ((19.5, 6), (21, 8), (21.5, 11.5)), ((22, 15), (22.2, 18.5),
     (19.5, 18.5)),
                        ((17.2, 18.5), (16.5, 15.5), (14.5, 15.5)), (9.5, 15.5), ((7.5, 15.5), (6.8, 18.5),
                        (4.5, 18.5)),
                        ((1.8, 18.5), (2, 15), (2.5, 11.5)), ((3, 8), (4.5, 6), (7.5, 6)), closed=True),
     line((8.5, 9), (8.5, 12.4)), line((6.8, 10.7), (10.2, 10.7)), dot(15.7, 10.7, .2))
icon("crown", poly((3, 6.5, .6), (8, 11, .4), (12, 4, .6), (16, 11, .4), (21, 6.5, .6), (19.2, 19.5, SMALL),
     (4.8, 19.5, SMALL)))
icon("chevron-down", line((6, 9), (12, 15), (18, 9)))
icon("chevron-right", line((9, 6), (15, 12), (9, 18)))
TRAY = poly((3.5, 15), (3.5, 20.5, CORNER), (20.5, 20.5, CORNER), (20.5, 15), closed=False)
icon("download", TRAY, line((12, 3), (12, 15)), line((7, 10), (12, 15), (17, 10)))
icon("search", circle(10.5, 10.5, 7.25), line((15.8, 15.8), (21, 21)))
icon("info", circle(12, 12, ROUND), line((12, 12), (12, 16.5)), dot(12, 7.7, .15))
icon("palette", curve((12, 2.75), ((17.3, 2.75), (21.25, 6.4), (21.25, 11)), ((21.25, 14), (19, 15.6), (16.5, 15.6)),
     (15, 15.6),
                      ((13.4, 15.6), (12.7, 17), (13.3, 18.2)), ((14.1, 19.8), (13.6, 21.25), (12, 21.25)),
                      ((6.9, 21.25), (2.75, 17.1), (2.75, 12)), ((2.75, 6.9), (6.9, 2.75), (12, 2.75)), closed=True),
     dot(7.5, 12.7), dot(9.3, 8.2), dot(14.6, 8.2))
PAN = join(line((5.75, 7), (2.5, 14)), arc(5.75, 14, 3.25, 180, 0, 2.75), closed=True)
icon("scale", line((12, 3), (12, 21)), line((8, 21), (16, 21)), line((4.5, 7), (19.5, 7)), PAN, flip(PAN))
icon("compass", circle(12, 12, ROUND), poly((16.3, 7.7), (13.6, 13.6), (7.7, 16.3), (10.4, 10.4)))
LIDS = curve((1.8, 12), ((4, 7.6), (7.6, 5.2), (12, 5.2)), ((16.4, 5.2), (20, 7.6), (22.2, 12)),
     ((20, 16.4), (16.4, 18.8), (12, 18.8)),
            ((7.6, 18.8), (4, 16.4), (1.8, 12)), closed=True)
icon("eye", LIDS, circle(12, 12, 2.7))
icon("eye-off", crossed(LIDS + circle(12, 12, 2.2)))
icon("house", poly((3.5, 10.2, SMALL), (12, 3, SMALL), (20.5, 10.2, SMALL), (20.5, 21, CORNER), (3.5, 21, CORNER)),
     poly((9.6, 21), (9.6, 14.5, .8), (14.4, 14.5, .8), (14.4, 21), closed=False))
MIC = (join(arc(12, 6, 3.5, 180, 360), arc(12, 11, 3.5, 0, 180), closed=True)
       + arc(12, 11, 7.5, 180, 0) + line((12, 18.5), (12, 21.75)))
icon("mic", MIC)
icon("mic-off", crossed(MIC, 3.6))
CUP = box(3, 14, 7.6, 20.5, SMALL)
BAND = join(line((3, 16), (3, 12.5)), arc(12, 12.5, 9, 180, 360), line((21, 16)))
icon("headphones", BAND, CUP, flip(CUP))
icon("headphone-off", crossed(BAND + CUP))
SPEAKER = poly((2.5, 9, 1), (6.5, 9), (11.5, 4.5, .8), (11.5, 19.5, .8), (6.5, 15), (2.5, 15, 1))
icon("volume-1", SPEAKER, arc(11.5, 12, 5, -45, 45))
SCREEN = box(2.5, 3.5, 21.5, 16.5, CORNER)
icon("monitor", SCREEN, line((12, 16.5), (12, 21)), line((8, 21), (16, 21)))
icon("phone-off", each(HANDSET, lambda p: (12 + p[0], 13 + 1.25 * p[1])))
icon("paperclip", turn(join(line((17, 8), (17, 15.5)), arc(12, 15.5, 5, 0, 180), line((7, 6.5)),
     arc(9.5, 6, 2.5, 180, 360), line((12, 15))), 45))
icon("file", poly((4.75, 2.5, CORNER), (12, 2.5, .8), (19.25, 9.75, .8), (19.25, 21.5, CORNER), (4.75, 21.5, CORNER)),
     poly((12, 3), (12, 9.75, .5), (18.75, 9.75), closed=False))
icon("image", box(3, 3, 21, 21, CORNER), dot(8.5, 8.5, .4), line((20.7, 15.2), (16, 10.8), (6, 20.7)))
icon("reply", line((9, 4.5), (3.5, 10), (9, 15.5)), curve((3.5, 10), (13, 10), ((17.5, 10), (20.5, 13),
     (20.5, 17.5)), (20.5, 19.5)))
BELL = (mirrored(curve((12, 2.5), ((15.8, 2.5), (18, 5.3), (18, 9)), ((18, 13), (19.2, 14.6), (20.5, 16.2)),
     (12, 16.2)))
        + curve((9.5, 20.6), ((10.8, 21.9), (13.2, 21.9), (14.5, 20.6))))
icon("bell", BELL)
icon("bell-off", crossed(BELL))
icon("ban", circle(12, 12, ROUND), line((5.6, 5.6), (18.4, 18.4)))
icon("calendar", box(3.5, 4.5, 20.5, 21, CORNER), line((3.5, 10), (20.5, 10)), line((8, 2.3), (8, 5.5)),
     line((16, 2.3), (16, 5.5)))
icon("folder", poly((2.5, 4.5, CORNER), (9.2, 4.5, 1), (11.7, 7.5, 1), (21.5, 7.5, CORNER), (21.5, 19.5, CORNER),
     (2.5, 19.5, CORNER)))
icon("hammer", move(turn(poly((5.5, 2.5, 1), (15, 2.5, .8), (19, 6), (15, 8.5, .8), (5.5, 8.5, 1)) +
                    poly((9.75, 8.5), (9.75, 23, SMALL), (14.25, 23, SMALL), (14.25, 8.5), closed=False), 45), -.7,
                    1))
icon("smile", circle(12, 12, ROUND), dot(8.8, 9.6, .15), dot(15.2, 9.6, .15),
     curve((7.8, 14.2), ((9.6, 17.2), (14.4, 17.2), (16.2, 14.2))))
icon("volume-2", SPEAKER, arc(11.5, 12, 5, -42, 42), arc(11.5, 12, 9.5, -45, 45))
icon("signal", line((3.5, 20), (3.5, 17)), line((9.2, 20), (9.2, 12.7)), line((14.8, 20), (14.8, 8.4)),
     line((20.5, 20), (20.5, 4)))
OUT = line((14, 3.5), (20.5, 3.5), (20.5, 10)) + line((20.5, 3.5), (13.8, 10.2))
icon("maximize-2", OUT, turn(OUT, 180))
IN = line((14, 3.8), (14, 10), (20.2, 10)) + line((14, 10), (21, 3))
icon("minimize-2", IN, turn(IN, 180))
icon("tag", poly((3, 3, CORNER), (12, 3, 1), (21.4, 12.4, 1.8), (12.4, 21.4, 1.8), (3, 12, 1)), dot(7.8, 7.8, .2))
icon("door-open", poly((3.5, 19), (3.5, 3, 1), (20.5, 3, CORNER), (20.5, 19.5, CORNER), (14, 19.5), closed=False),
     poly((3.5, 3.4), (14, 6.2, 1), (14, 22, 1), (3.5, 19, .6), closed=False), dot(9.8, 13))
icon("upload", TRAY, line((12, 15), (12, 3)), line((7, 8), (12, 3), (17, 8)))
icon("ellipsis", dot(4.8, 12, .5), dot(12, 12, .5), dot(19.2, 12, .5))
icon("pin", poly((7.5, 3), (16.5, 3), closed=False), poly((9, 3), (9, 9.5, .8), (5.5, 15, .8), (18.5, 15, .8),
     (15, 9.5, .8), (15, 3), closed=False),
     line((12, 15), (12, 21.75)))
icon("arrow-up", line((12, 20), (12, 4)), line((5.5, 10.5), (12, 4), (18.5, 10.5)))
icon("arrow-down", line((12, 4), (12, 20)), line((5.5, 13.5), (12, 20), (18.5, 13.5)))
icon("star", poly(*[(12 + r * sin(radians(36 * i)), 12.9 - r * cos(radians(36 * i)), c)
                    for i in range(10) for r, c in [((10.4, .7), (5.1, .5))[i % 2]]]))


def wrench():
    side, jaw, r = 2.3, 2.3, 5.6
    a, b = degrees(atan2(side, sqrt(r * r - side * side))), degrees(atan2(jaw, sqrt(r * r - jaw * jaw)))
    head = lambda s, e: arc(5, 0, r, s, e)
    return turn(join(arc(-9, 0, side, 90, 270), head(180 + a, 360 - b), line((4.6, -jaw)), line((4.6, jaw)),
    head(b, 180 - a), closed=True), -45, 0, 0)


icon("wrench", move(wrench(), 12.6, 11.4))
icon("gem", "M6,3L18,3L22,9L12,22L2,9ZM11,3L8,9L12,22L16,9L13,3M2,9L22,9")
icon("heart", mirrored(curve((12, 7), ((13.2, 4.9), (15, 3.75), (16.9, 3.75)), ((19.7, 3.75), (21.75, 6), (21.75, 9)),
                             ((21.75, 13.6), (16.8, 17.4), (12, 20.75)))))
icon("zap", poly((13.5, 2.5, .7), (4, 13.8, .7), (11.3, 13.8, .4), (10.5, 21.5, .7), (20, 10.2, .7),
     (12.7, 10.2, .4)))
icon("flame", curve((12.3, 2.3), ((13, 6.6), (19, 8.8), (19, 14.6)), ((19, 18.7), (15.9, 21.6), (12, 21.6)),
     ((8.1, 21.6), (5, 18.7), (5, 14.8)),
                    ((5, 12.4), (6, 10.6), (7.4, 9.2)), ((7.7, 11.2), (8.6, 12.3), (9.8, 12.4)),
                    ((10.6, 9), (9.8, 5.4), (12.3, 2.3)), closed=True))
icon("trophy", join(poly((17, 3), (17, 9), closed=False), arc(12, 9, 5, 0, 180), line((7, 3)), closed=True),
     curve((17, 5), (21.5, 5), ((21.5, 8.6), (20, 10.8), (16.8, 11))), curve((7, 5), (2.5, 5),
     ((2.5, 8.6), (4, 10.8), (7.2, 11))),
     line((12, 14), (12, 21)), line((7.5, 21), (16.5, 21)))
icon("music", circle(6, 18, 3), circle(17.5, 16, 3), poly((9, 18), (9, 5.5, .8), (20.5, 3.2, .8), (20.5, 16),
     closed=False))
icon("code-xml", line((7, 7), (2, 12), (7, 17)), line((17, 7), (22, 12), (17, 17)), line((13.8, 4.5), (10.2, 19.5)))
icon("paintbrush", line((21, 3), (12, 12)),
     curve((9.2, 11.5), ((12, 11.5), (14, 13.2), (13.6, 16)), ((13, 20), (8, 21.6), (2.8, 20.6)),
     ((5, 19), (4.6, 17.4), (5, 15.2)),
           ((5.4, 12.9), (7, 11.5), (9.2, 11.5)), closed=True))
icon("camera", poly((2.5, 7, CORNER), (7, 7, .8), (8.8, 3.5, 1), (15.2, 3.5, 1), (17, 7, .8), (21.5, 7, CORNER),
     (21.5, 20, CORNER), (2.5, 20, CORNER)),
     circle(12, 13, 3.4))
PAGE = curve((12, 6.5), ((14.5, 4.5), (18, 4), (22, 4)), (22, 17.5), ((18, 17.5), (14.5, 18), (12, 20.5)))
icon("book-open", PAGE, flip(PAGE), line((12, 6.5), (12, 20.5)))
icon("rocket", turn(mirrored(curve((12, 0), ((15, 3), (15.6, 6), (15.6, 9)), (15.6, 17), (12, 17)))
                    + curve((15.6, 10), ((18.5, 11.5), (20.3, 14), (20.3, 18.5)), (15.6, 16.5)) + curve((8.4, 10),
                    ((5.5, 11.5), (3.7, 14), (3.7, 18.5)), (8.4, 16.5))
                    + line((12, 21.3), (12, 23)), 45))
SWORD = line((3.5, 3.5), (20.5, 20.5)) + line((14.5, 19.5), (19.5, 14.5))
icon("swords", SWORD, flip(SWORD))
icon("flag", line((4.5, 21.5), (4.5, 3)), curve((4.5, 4), ((9, 1.5), (13, 6.5), (19.5, 4)), (19.5, 14),
     ((13, 16.5), (9, 11.5), (4.5, 14))))


def rosette(lobes=8, r=8.1):
    """A seal: a polygon with a half circle on each side."""
    side, flat = 2 * r * sin(pi / lobes), r * cos(pi / lobes)
    return join(*[turn(arc(12 + flat, 12, side / 2, -90, 90), 360 / lobes * i) for i in range(lobes)], closed=True)


icon("badge-check", rosette(), line((15.7, 9.7), (11, 14.5), (8.5, 12)))
icon("bot", box(3.5, 8, 20.5, 20.5, CORNER), line((12, 8), (12, 3)), dot(12, 3, .3), line((8.7, 13), (8.7, 15.2)),
     line((15.3, 13), (15.3, 15.2)))
icon("moon", curve((11.2, 2.8), ((6.3, 3.2), (2.7, 7.2), (2.7, 12)), ((2.7, 17.2), (6.8, 21.3), (12, 21.3)),
     ((16.8, 21.3), (20.8, 17.7), (21.2, 12.8)),
                   ((19.8, 14.2), (18, 15), (16, 15)), ((12.1, 15), (9, 11.9), (9, 8)), ((9, 6), (9.8, 4.2),
                   (11.2, 2.8)), closed=True))
icon("sun", circle(12, 12, 4), *[line((12 + 8.1 * cos(radians(a)), 12 + 8.1 * sin(radians(a))),
     (12 + 9.9 * cos(radians(a)), 12 + 9.9 * sin(radians(a))))
                                 for a in range(0, 360, 45)])
icon("megaphone", poly((2.5, 8.5, SMALL), (9, 8.5), (20.5, 3.5, .8), (20.5, 19, .8), (9, 14.5), (2.5, 14.5, SMALL)),
     poly((6.3, 14.5), (7.6, 20.8, 1), (11.6, 20.8, 1), (11, 15.3), closed=False))
icon("key-round", circle(8, 16, 5), line((11.6, 12.4), (20.8, 3.2)), line((16.2, 7.8), (19.6, 11.2)))
LEG = line((17, 13.5), (21.5, 13.5)) + curve((16.7, 10), ((19.5, 9.8), (20.7, 8.6), (20.8, 6.2))) + curve((16.4, 17),
     ((19.2, 17.2), (20.6, 18.6), (20.8, 21)))
icon("bug", join(arc(12, 12, 5, 180, 360), arc(12, 16, 5, 0, 180), closed=True), LEG, flip(LEG),
     line((7.4, 11), (16.6, 11)),
     line((9.3, 7.2), (7.5, 3)), line((14.7, 7.2), (16.5, 3)))
icon("coffee", poly((3.5, 9), (17, 9), (17, 20.5, 4.5), (3.5, 20.5, 4.5)), join(line((17, 11)), arc(17.8, 13.8, 3.2,
     -90, 90), line((17, 17))),
     line((7.8, 2.5), (7.8, 4.7)), line((12.7, 2.5), (12.7, 4.7)))
icon("ghost", curve((12, 2.5), ((16.5, 2.5), (19.5, 5.9), (19.5, 10.3)), (19.5, 21), (15.8, 18.2), (12, 21),
     (8.2, 18.2), (4.5, 21), (4.5, 10.3),
                    ((4.5, 5.9), (7.5, 2.5), (12, 2.5)), closed=True), dot(9.2, 10.3, .2), dot(14.8, 10.3, .2))


def spark(x, y, r, waist):
    corners = [(x, y - r), (x + r, y), (x, y + r), (x - r, y)]
    w = waist
    inner = [(x + w, y - w), (x + w, y + w), (x - w, y + w), (x - w, y - w)]
    segments = []
    for i in range(4):
        segments.append((inner[i], inner[i], corners[(i + 1) % 4]))
    return curve(corners[0], *segments, closed=True)


icon("sparkles", spark(10, 13.5, 8, 1.6), line((19, 2.5), (19, 7.5)), line((16.5, 5), (21.5, 5)))
icon("leaf", curve((20.5, 3.5), ((21.7, 12.5), (18, 19.5), (11.3, 19.5)), ((7, 19.5), (4.5, 16.8), (4.5, 13.2)),
     ((4.5, 6.3), (12, 5.8), (20.5, 3.5)), closed=True),
     curve((3, 21.5), ((4.5, 17.3), (8.5, 13.3), (13.7, 11))))
icon("rotate-cw", arc(12, 12, 9, 10, 336), line((20.5, 3), (20.5, 8.6), (14.9, 8.6)))
icon("grip-vertical", *[dot(x, y, .3) for x in (8.8, 15.2) for y in (5, 12, 19)])
BOW = curve((12, 7.5), ((10.8, 4.4), (9.6, 2.5), (7.6, 2.5)), ((4.4, 2.5), (4.4, 7.5), (7.6, 7.5)))
icon("gift", poly((2.8, 7.5, 1), (21.2, 7.5, 1), (21.2, 12, 1), (2.8, 12, 1)), poly((4.8, 12), (4.8, 21.3, CORNER),
     (19.2, 21.3, CORNER), (19.2, 12), closed=False),
     line((12, 7.5), (12, 21.3)), BOW, flip(BOW))
icon("globe", circle(12, 12, ROUND), circle(12, 12, 4.2, ROUND), line((2.75, 12), (21.25, 12)))
icon("gavel", move(turn(box(6, 3, 18, 8.6, SMALL) + line((12, 8.6), (12, 22)), 45), -1, 0),
     line((14.5, 21), (21, 21)))
icon("shield-check", SHIELD, line((15.9, 9.3), (11.2, 14), (8.7, 11.5)))
icon("handshake",  # without the cuffs it would be unrecognisable at 16 pixels
     line((5.6, 4.2), (1.8, 11.5)), line((18.4, 4.2), (22.2, 11.5)), line((5, 5.5), (10.5, 5.5)),
     curve((19, 5.5), (13.5, 5.5), (9, 9.8), ((9.4, 12.6), (12, 12.6), (14, 10.6)), (17.7, 14.4)),
     curve((2.6, 10.2), (9.8, 18.4), ((11, 19.8), (13, 19.8), (14.2, 18.4)), (21.4, 10.2)))
icon("sliders-horizontal", line((2.5, 7), (11.5, 7)), circle(14.5, 7, 3), line((17.5, 7), (21.5, 7)),
     line((2.5, 17), (6.5, 17)), circle(9.5, 17, 3), line((12.5, 17), (21.5, 17)))
icon("activity", line((2, 12), (6.3, 12), (9.5, 3.5), (14.5, 20.5), (17.7, 12), (22, 12)))
icon("keyboard", box(2, 5, 22, 19, CORNER), *[dot(x, 9.8) for x in (6.3, 10.1, 13.9, 17.7)],
     line((7, 14.3), (17, 14.3)))
icon("play", "M6,3L20,12L6,21L6,3Z")
icon("pause", box(5, 4, 9.8, 20, 1), box(14.2, 4, 19, 20, 1))
icon("square", box(3.5, 3.5, 20.5, 20.5, CORNER))
icon("audio-lines", line((2.5, 10.5), (2.5, 13.5)), line((7.25, 6), (7.25, 18)), line((12, 2.8), (12, 21.2)),
     line((16.75, 7.5), (16.75, 16.5)), line((21.5, 10.5), (21.5, 13.5)))
icon("clock", circle(12, 12, ROUND), line((12, 6.5), (12, 12), (15.5, 14)))
UNDO = line((8.2, 3.7), (3.5, 8.4), (8.2, 13.1)) + join(line((3.5, 8.4), (14.5, 8.4)), arc(14.5, 14.4, 6, -90, 90),
     line((9, 20.4)))
icon("undo", UNDO)
icon("redo", flip(UNDO))
icon("list", *[dot(3.8, y, .2) + line((9, y), (20.8, y)) for y in (5.5, 12, 18.5)])
TIP = line((9, 5.2), (12, 2.2), (15, 5.2))
icon("move", line((12, 2.2), (12, 21.8)), line((2.2, 12), (21.8, 12)), TIP, turn(TIP, 90), turn(TIP, 180),
     turn(TIP, 270))
icon("minus", line((5, 12), (19, 12)))

ORDER = """
none hash plus x check settings users user user-plus send-horizontal message-square log-out shield
copy pencil trash-2 link lock mail phone gamepad-2 crown chevron-down chevron-right download search
info palette scale compass eye eye-off house mic mic-off headphones headphone-off volume-1 monitor
phone-off paperclip file image reply bell bell-off ban calendar folder hammer smile volume-2 signal
maximize-2 minimize-2 tag door-open upload ellipsis pin arrow-up arrow-down star wrench gem heart
zap flame trophy music code-xml paintbrush camera book-open rocket swords flag badge-check bot moon
sun megaphone key-round bug coffee ghost sparkles leaf rotate-cw grip-vertical gift globe gavel
shield-check handshake sliders-horizontal activity keyboard play pause square audio-lines clock undo
redo list move minus
""".split()

HEAD = """// Written by tools/icons/icons.py: change the drawing there, not here.
#include "ui/icons.h"

// clang-format off
const IconRow ICON_DATA[(int)Ic::Count] = {
"""

if __name__ == "__main__":
    assert sorted(ORDER) == sorted(ICONS) and len(ORDER) == 108
    target = Path(sys.argv[1]) if len(sys.argv) > 1 else Path(__file__).parents[2] / "src/ui/icons_table.cpp"
    target.write_text(HEAD + "".join(f'    {{"{name}", "{ICONS[name]}"}},\n' for name in ORDER) + "};\n// clang-format on\n")
