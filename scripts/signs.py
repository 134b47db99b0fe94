"""Draws src/ui/signs.woff2: the signs that Claude Code 2.1.358 shows and few fonts have, as wide as Lilex.

With Debian's packages python3-fonttools and python3-brotli: python3 scripts/signs.py
"""
from pathlib import Path

from fontTools.fontBuilder import FontBuilder
from fontTools.pens.ttGlyphPen import TTGlyphPen

FAMILY = "Pelm Signs"
HEIGHTS = {"ascent": 999, "descent": -301}
WIDTH = 600


def bar(left, right):
    return [(left, 70), (left, 630), (right, 630), (right, 70)]


# Each sign's outlines, clockwise.
SIGNS = {
    "⎿": [[(240, 0), (240, 860), (310, 860), (310, 70), (570, 70), (570, 0)]],
    "⏵": [[(90, 60), (90, 640), (530, 350)]],
    "⏸": [bar(120, 245), bar(355, 480)],
}


def draw(outlines):
    pen = TTGlyphPen(None)
    for first, *others in outlines:
        pen.moveTo(first)
        for point in others:
            pen.lineTo(point)
        pen.closePath()
    return pen.glyph()


names = {sign: f"uni{ord(sign):04X}" for sign in SIGNS}
glyphs = {".notdef": draw([]), **{names[sign]: draw(outlines) for sign, outlines in SIGNS.items()}}
font = FontBuilder(unitsPerEm=1000)
font.setupGlyphOrder(list(glyphs))
font.setupCharacterMap({ord(sign): name for sign, name in names.items()})
font.setupGlyf(glyphs)
font.setupHorizontalMetrics({name: (WIDTH, getattr(glyph, "xMin", 0)) for name, glyph in glyphs.items()})
font.setupHorizontalHeader(**HEIGHTS)
font.setupNameTable({"familyName": FAMILY, "styleName": "Regular"})
font.setupOS2(sTypoAscender=HEIGHTS["ascent"], sTypoDescender=HEIGHTS["descent"])
font.setupPost(keepGlyphNames=False)
font.font.flavor = "woff2"
font.save(Path(__file__).parent.parent / "src/ui/signs.woff2")
