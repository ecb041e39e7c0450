#!/usr/bin/env python3
"""Makes public/fonts/noto-sans-sc-common.woff2: one font with a weight axis that holds the characters of GB 2312.

The package @fontsource-variable/noto-sans-sc ships the family as a hundred slices. One file decodes as fast as the dozen
slices that a film needs, keeps vertical forms and the spacing between marks, and never lets a rare character fall out of
the weight of its neighbours. Needs fontTools and brotli (Debian: python3-fonttools, python3-brotli).
"""
import re
from pathlib import Path

from fontTools.otlLib.builder import buildSinglePos
from fontTools.ttLib import TTFont

ROOT = Path(__file__).resolve().parent.parent
PACKAGE = ROOT / "node_modules/@fontsource-variable/noto-sans-sc"
TARGET = ROOT / "public/fonts/noto-sans-sc-common.woff2"
PUNCTUATION = "119"  # the slice whose layout tables the others are merged into
SPACING = ("halt", "palt", "vhal", "vpal")


def gb2312():
    for row in [*range(0xA1, 0xAA), *range(0xB0, 0xF8)]:
        for cell in range(0xA1, 0xFF):
            try:
                yield ord(bytes([row, cell]).decode("gb2312"))
            except UnicodeDecodeError:
                pass


def lookups(font, table, feature):
    layout = font[table].table if table in font else None
    if not layout or not layout.FeatureList:
        return []
    records = [record for record in layout.FeatureList.FeatureRecord if record.FeatureTag == feature]
    return [layout.LookupList.Lookup[i] for i in sorted({i for r in records for i in r.Feature.LookupListIndex})]


def subtables(lookup):
    return [getattr(table, "ExtSubTable", table) for table in lookup.SubTable]


def spacing(font, feature):
    values = {}
    for table in [table for lookup in lookups(font, "GPOS", feature) for table in subtables(lookup)]:
        for i, glyph in enumerate(table.Coverage.glyphs):
            values.setdefault(glyph, table.Value if table.Format == 1 else table.Value[i])
    return values


def vertical_forms(font):
    tables = [table for lookup in lookups(font, "GSUB", "vert") for table in subtables(lookup)]
    return {glyph: form for table in tables for glyph, form in table.mapping.items()}


def main():
    slices = re.findall(r"noto-sans-sc-(\d+)-wght-normal\.woff2", (PACKAGE / "wght.css").read_text())
    load = lambda number: TTFont(PACKAGE / f"files/noto-sans-sc-{number}-wght-normal.woff2")
    merged = load(PUNCTUATION)
    del merged["HVAR"]  # every advance also stands in gvar
    order, characters = list(merged.getGlyphOrder()), dict(merged.getBestCmap())
    names, wanted = set(order), set(gb2312())
    positions, forms = {feature: spacing(merged, feature) for feature in SPACING}, vertical_forms(merged)

    def take(font, glyph, name):
        names.add(name)
        order.append(name)
        outline = font["glyf"][glyph]
        outline.expand(font["glyf"])
        merged["glyf"].glyphs[name] = outline
        merged["gvar"].variations[name] = font["gvar"].variations.get(glyph, [])
        for table in ("hmtx", "vmtx"):
            merged[table].metrics[name] = font[table].metrics[glyph]
        return name

    for number in slices:
        if number == PUNCTUATION:
            continue
        font, taken = load(number), {}
        for code, glyph in font.getBestCmap().items():
            if code not in wanted or code in characters:
                continue
            if glyph not in taken:
                taken[glyph] = take(font, glyph, f"u{code:04X}.{number}" if glyph in names else glyph)
            characters[code] = taken[glyph]
        for glyph, form in vertical_forms(font).items():
            if glyph in taken:
                if form not in taken:
                    taken[form] = take(font, form, f"{taken[glyph]}.vert")
                forms[taken[glyph]] = taken[form]
        for feature in SPACING:
            for glyph, value in spacing(font, feature).items():
                if glyph in taken:
                    positions[feature].setdefault(taken[glyph], value)

    merged.setGlyphOrder(order)
    merged["glyf"].glyphOrder = order
    rank = {glyph: i for i, glyph in enumerate(order)}
    for feature in SPACING:
        lookup = lookups(merged, "GPOS", feature)[0]
        lookup.LookupType, lookup.SubTable = 1, buildSinglePos(positions[feature], rank)
    for feature in ("vert", "vrt2"):
        lookup = lookups(merged, "GSUB", feature)[0]
        table = subtables(lookup)[0]
        table.mapping = dict(forms)
        lookup.LookupType, lookup.SubTable = 1, [table]
    for table in merged["cmap"].tables:
        if table.isUnicode():
            table.cmap = {code: glyph for code, glyph in characters.items() if table.format != 4 or code <= 0xFFFF}
    merged.flavor = "woff2"
    merged.save(TARGET)


if __name__ == "__main__":
    main()
