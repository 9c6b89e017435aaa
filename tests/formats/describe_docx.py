#!/usr/bin/python3
"""Prints what python-docx finds in a document, so that our writer is not judged by our reader.

A paragraph is one line, with *bold*, /italic/, {RRGGBB} before a colour, <picture WIDTH_IN_MM>, and
#N in front when it belongs to list N. A table is [a|b;c|d], a text box (box: ...), and "¶" divides
the paragraphs inside them. Each section ends with a line of its headers and footers.
"""
import sys

import docx
from docx.oxml.ns import qn
from docx.text.run import Run


def own(element, tag):
    """Yields the descendants of that name that are not inside another run."""
    for child in element:
        if child.tag == qn(tag):
            yield child
        elif child.tag != qn("w:r"):
            yield from own(child, tag)


def run_text(element, part):
    run = Run(element, None)
    text = run.text.replace("\n", "<br>")
    if text and run.font.color.rgb is not None:
        text = "{%s}%s" % (run.font.color.rgb, text)
    for mark, on in (("*", run.bold), ("/", run.italic)):
        text = mark + text + mark if text and on else text
    text += "".join("<%s>" % mark.get(qn("w:fldCharType")) for mark in element.findall(qn("w:fldChar")))
    text += "".join("<%s>" % code.text.strip() for code in element.findall(qn("w:instrText")))
    for box in element.iter(qn("w:txbxContent")):
        text += "(box: %s)" % "¶".join(blocks(box, part))
    for picture in element.xpath("w:drawing/wp:inline[.//a:blip]"):
        assert part.related_parts[picture.xpath(".//a:blip/@r:embed")[0]].blob
        text += "<picture %d>" % round(picture.extent.cx / 36000)
    return text


def margins(section, part):
    found = []
    for reference in section.xpath("w:headerReference|w:footerReference"):
        margin = part.related_parts[reference.get(qn("r:id"))]
        found.append(" " + "¶".join(blocks(margin.element, margin)))
    return "--" + "".join(found) + " landscape" * len(section.xpath("w:pgSz[@w:orient='landscape']"))


def blocks(parent, part):
    for block in parent:
        if block.tag == qn("w:p"):
            number = "".join("#%s " % n for n in block.xpath("w:pPr/w:numPr/w:numId/@w:val"))
            yield number + "".join(run_text(run, part) for run in own(block, "w:r"))
            yield from (margins(section, part) for section in block.xpath("w:pPr/w:sectPr"))
        elif block.tag == qn("w:tbl"):
            assert block.tblGrid is not None
            rows = [["¶".join(blocks(cell, part)) for cell in row.tc_lst] for row in block.tr_lst]
            yield "[%s]" % ";".join("|".join(row) for row in rows)
        elif block.tag == qn("w:sectPr"):
            yield margins(block, part)


document = docx.Document(sys.argv[1])
drawings = document.element.xpath("//wp:docPr/@id")
assert len(drawings) == len(set(drawings)), "two drawings have one id"
sys.stdout.buffer.write("\n".join(blocks(document.element.body, document.part)).encode())
