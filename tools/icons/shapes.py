"""Functions to draw the icons: lines, rounded corners, arcs and cuts on a grid of 24 x 24.

A path is a list of figures; a figure is [start, segments, closed]; a segment is a list of one point (a line)
or three points (a cubic curve). Angles are in degrees, clockwise, with 0 to the right (y points down).
"""
from math import atan2, ceil, cos, degrees, hypot, pi, radians, sin, sqrt, tan


def line(*points):
    return [[points[0], [[p] for p in points[1:]], False]]


def dot(x, y, more=0.0):
    """A dot as wide as the pen, or wider by `more` on each side. (A tiny circle would be hollow.)"""
    if not more:
        return line((x, y), (x + 0.01, y))
    return line((x - more, y), (x + more, y)) + line((x, y - more), (x, y + more))


def arc(cx, cy, r, start, end, ry=None):
    ry = r if ry is None else ry
    steps = max(1, ceil(abs(end - start) / 90.001))
    step = radians(end - start) / steps
    k = 4 / 3 * tan(step / 4)
    at = lambda a: (cx + r * cos(a), cy + ry * sin(a))
    segments, a = [], radians(start)
    for _ in range(steps):
        (x0, y0), (x1, y1), b = at(a), at(a + step), a + step
        segments.append([(x0 - k * r * sin(a), y0 + k * ry * cos(a)),
                         (x1 + k * r * sin(b), y1 - k * ry * cos(b)), (x1, y1)])
        a = b
    return [[at(radians(start)), segments, False]]


def circle(cx, cy, r, ry=None):
    figure = arc(cx, cy, r, -90, 270, ry)[0]
    return [[figure[0], figure[1], True]]


def poly(*points, closed=True):
    """A polygon. A point may have a third number, the radius of its rounded corner."""
    n, entries = len(points), []
    for i, point in enumerate(points):
        x, y, r = (*point, 0)[:3]
        if not r or (not closed and i in (0, n - 1)):
            entries.append(((x, y), None))
            continue
        (ax, ay), (bx, by) = points[i - 1][:2], points[(i + 1) % n][:2]
        la, lb = hypot(ax - x, ay - y), hypot(bx - x, by - y)
        ux, uy, vx, vy = (ax - x) / la, (ay - y) / la, (bx - x) / lb, (by - y) / lb
        turn = pi - abs(atan2(ux * vy - uy * vx, ux * vx + uy * vy))
        back = r * tan(turn / 2)
        assert back <= min(la, lb) + 0.01, f"corner {x},{y} is too round"
        pull = back - 4 / 3 * tan(turn / 4) * r
        entries.append(((x + ux * back, y + uy * back),
                        [(x + ux * pull, y + uy * pull), (x + vx * pull, y + vy * pull), (x + vx * back, y + vy * back)]))
    segments = []
    for i, (start, corner) in enumerate(entries):
        if i:
            segments.append([start])
        if corner:
            segments.append(corner)
    return [[entries[0][0], segments, closed]]


def box(x0, y0, x1, y1, r):
    return poly((x0, y0, r), (x1, y0, r), (x1, y1, r), (x0, y1, r))


def curve(start, *segments, closed=False):
    """A figure of the given segments: (x, y) is a line, ((x1, y1), (x2, y2), (x, y)) a curve."""
    return [[start, [[s] if isinstance(s[0], (int, float)) else list(s) for s in segments], closed]]


def join(*paths, closed=False):
    """Joins several figures, in this order, with straight lines where their ends do not meet."""
    start, segments, end = paths[0][0][0], [], paths[0][0][0]
    for (first, more, _), in paths:
        if hypot(first[0] - end[0], first[1] - end[1]) > 0.005:
            segments.append([first])
        segments += more
        end = segments[-1][-1] if segments else first
    return [[start, segments, closed]]


def back(path):
    """The same figure, drawn from its end to its start."""
    (start, segments, closed), = path
    points = [start] + [s[-1] for s in segments]
    return [[points[-1], [s[-2::-1] + [points[i]] for i, s in reversed(list(enumerate(segments)))], closed]]


def each(path, f):
    return [[f(start), [[f(p) for p in s] for s in segments], closed] for start, segments, closed in path]


def move(path, dx, dy):
    return each(path, lambda p: (p[0] + dx, p[1] + dy))


def flip(path):
    return each(path, lambda p: (24 - p[0], p[1]))


def turn(path, angle, cx=12, cy=12):
    c, s = cos(radians(angle)), sin(radians(angle))
    return each(path, lambda p: (cx + (p[0] - cx) * c - (p[1] - cy) * s, cy + (p[0] - cx) * s + (p[1] - cy) * c))


def mirrored(half):
    """Adds the left half to a right half, which is drawn from the top of the middle axis to its bottom."""
    return join(half, back(flip(half)), closed=True)


def part(p0, segment, a, b):
    """The part of a segment between the parameters `a` and `b`: its start, and the rest of its points."""
    points = [p0] + segment

    def at(*ts):
        row = points
        for t in ts:
            row = [(p[0] + (q[0] - p[0]) * t, p[1] + (q[1] - p[1]) * t) for p, q in zip(row, row[1:])]
        return row[0]

    if len(segment) == 1:
        return at(a), [at(b)]
    return at(a, a, a), [at(a, a, b), at(a, b, b), at(b, b, b)]


def cut(path, inside):
    """Removes the parts of the path for which `inside(x, y)` is true."""
    result = []
    for start, segments, closed in path:
        if closed:
            segments = segments + [[start]]
        pieces, p0, going = [], start, False
        for segment in segments:
            covered = lambda t: inside(*part(p0, segment, 0, t)[1][-1])
            bounds = [0.0]
            for i in range(64):
                low, high = i / 64, (i + 1) / 64
                if covered(low) != covered(high):
                    for _ in range(20):
                        middle = (low + high) / 2
                        low, high = (middle, high) if covered(middle) == covered(low) else (low, middle)
                    bounds.append(high)
            for a, b in zip(bounds, bounds[1:] + [1.0]):
                if covered((a + b) / 2):
                    going = False
                    continue
                first, rest = part(p0, segment, a, b)
                if not going:
                    pieces.append([first, [], False])
                pieces[-1][1].append(rest)
                going = True
            p0 = segment[-1]
        if closed and going and not inside(*start):
            if len(pieces) == 1:
                pieces[0][2] = True
            else:
                last = pieces.pop()
                pieces[0] = [last[0], last[1] + pieces[0][1], False]
        result += pieces
    return result


def text(path):
    """The path as text for the icon table: M, L, C and Z, with at most two decimals."""
    number = lambda v: f"{round(v, 2) + 0:.2f}".rstrip("0").rstrip(".")
    pair = lambda p: ",".join(number(v) for v in p)
    out = []
    for start, segments, closed in path:
        out.append("M" + pair(start))
        at = pair(start)
        for i, s in enumerate(segments):
            if len(s) == 1 and (pair(s[0]) == at or (closed and i == len(segments) - 1 and pair(s[0]) == pair(start))):
                continue
            out.append(("L" if len(s) == 1 else "C") + ",".join(pair(p) for p in s))
            at = pair(s[-1])
        if closed:
            out.append("Z")
    return "".join(out)
