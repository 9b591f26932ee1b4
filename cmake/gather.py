"""Gathers what people put into faceplates, cards and programs: gather.py PROJECT BUILD

The program looks for all that in the folders beside it. Whatever somebody puts there, and whatever
it is called, the rest stays usable. What is wrong with a calculator or with a collection of cards
the program says itself.
"""
import hashlib
import os
import re
import sys
from pathlib import Path
from xml.sax.saxutils import escape, quoteattr

PROJECT, BUILD = (Path(folder).resolve() for folder in sys.argv[1:])
# What the program library holds at most: bytes of a listing, programs, bytes of its manifest.
LISTING, PROGRAMS, MANIFEST = 256 << 10, 8192, 7 << 20


def inside(folder):
    """Nothing when it cannot be read. Editors and other systems hide files of their own there."""
    try:
        return sorted(folder.glob("[!.]*"))
    except OSError:
        return []


def folders_in(folder):
    """Also links to those on a disk that is not there now: nobody gathers when it is back."""
    return [place for place in inside(folder) if os.path.isdir(place) or not os.path.exists(place)]


def link(target, place):
    """Leads there also when the whole project has been moved."""
    way = os.path.relpath(target, place.parent)
    if place.is_symlink() and os.readlink(place) != way:
        place.unlink()
    if not os.path.lexists(place):  # what somebody put in its place himself stays
        place.symlink_to(way)


def begin(folder):
    """Without the links to what is gone."""
    folder.mkdir(parents=True, exist_ok=True)
    for place in inside(folder):
        if place.is_symlink() and not os.path.exists(place):
            place.unlink()


def gather_cards():
    gathered = BUILD / "cards"
    begin(gathered)
    for folder in folders_in(PROJECT / "cards"):
        link(folder, gathered / folder.name)


def gather_calculators():
    """The one of our own, and copies of it such as rpn-mine, have links to their files next to the
    definition that the firmware makes."""
    gathered = BUILD / "faceplates"
    begin(gathered)
    for place in gathered.glob("rpn*"):  # a copy may be gone
        for file in inside(place):
            if file.is_symlink() and not place.is_symlink():
                file.unlink()
    for folder in folders_in(PROJECT / "faceplates"):
        place = gathered / folder.name
        if not folder.name.startswith("rpn"):
            link(folder, place)
            continue
        place.mkdir(exist_ok=True)
        for file in inside(folder):
            link(file, place / file.name)
        if not os.path.lexists(place / "rpn.qcf") and folder.name != "rpn":
            link(gathered / "rpn/rpn.qcf", place / "rpn.qcf")


def plain(text, longest):
    """What XML can hold of it, in so many bytes."""
    text = re.sub("[^ -\ud7ff\ue000-\ufffd\U00010000-\U0010ffff]", " ", text)
    return text.encode()[:longest].decode(errors="ignore").strip()


def entry_of(listing, model, gathered):
    """A program in the library's manifest. The lines between its title and its first step are what
    people read about it."""
    if listing.stat().st_size > LISTING:
        raise ValueError("It is too large")
    content = listing.read_bytes()
    lines = content.decode("utf-8-sig", "replace").splitlines()
    steps = [number for number, line in enumerate(lines) if re.match("[0-9]", line)]
    about = [line[2:] for line in lines[:steps[0] if steps else None]
             if re.match("# (?!(model|title|name):)", line)]
    digest = hashlib.sha256(content).hexdigest()
    attributes = {"model": model, "title": plain(listing.stem, 159) or "?", "sha256": digest,
                  "file": f"{model}/{digest}.txt"}  # the library refuses some names
    if model.startswith("41"):
        attributes["format"] = "hp41"
    else:
        attributes["steps"] = str(len(steps))
    if model == "75c":
        name = re.search("^# name: *([A-Za-z.][!-~]{0,7})", "\n".join(lines), re.MULTILINE)
        if not name:
            raise ValueError('It has no "# name:"')
        attributes.update(format="hp75", name=name[1].upper())
    link(listing, gathered / attributes["file"])
    note = escape(plain(" ".join(about), 4000).replace(" Example:", "\nExample:"))
    return ("  <program " + " ".join(f"{key}={quoteattr(text)}" for key, text in attributes.items())
            + ">" + (f"<note>{note}</note>" if note else "") + "</program>\n")


def leave_out(place, reason):
    print(f"The program library does not show {place.relative_to(PROJECT)}: {reason}.",
          file=sys.stderr)


def gather_programs():
    """The program library: a listing a file, in a folder for each model. The file beside it presses
    the keys of its example."""
    gathered = BUILD / "programs"
    begin(gathered)
    books, programs, size = [], 0, 0
    for folder in folders_in(PROJECT / "programs"):
        model = folder.name.lower()
        if not re.fullmatch("[0-9]{2}[a-z]{0,2}", model):
            leave_out(folder, "It is called after no calculator, such as 15c")
            continue
        begin(gathered / model)
        # A book for each model: in the list of all programs nothing else tells them apart.
        books.append(f' <book id="{model}" title="HP-{model.upper()}: programs to begin with">\n')
        for listing in inside(folder):
            if listing.suffix.lower() != ".txt":
                continue
            try:
                entry = entry_of(listing, model, gathered)
                programs, size = programs + 1, size + len(entry.encode())
                if programs > PROGRAMS or size > MANIFEST:
                    raise ValueError("The library is full")
                books.append(entry)
            except (OSError, ValueError) as error:
                leave_out(listing, error.strerror if isinstance(error, OSError) else error)
        books.append(" </book>\n")
    (gathered / "library.xml").write_text(
        '<?xml version="1.0" encoding="UTF-8"?>\n<program-library version="1">\n' +
        "".join(books) + "</program-library>\n", encoding="utf-8")


gather_cards()
gather_calculators()
gather_programs()
