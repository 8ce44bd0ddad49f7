#!/usr/bin/env python3
"""Fails when a folder includes a header of a layer that CMakeLists.txt doesn't give it. The linker finds such calls; this
finds what only a header gives, such as a constant."""
import pathlib, re, sys

root = pathlib.Path(__file__).parent.parent
folders, allowed = {}, {}  # of each library: its own, and those that it may include
for folder, libraries in re.findall(r'^layer\((\S+)\s+(.*)\)', (root / 'CMakeLists.txt').read_text(), re.M):
    name = folder.replace('/', '_').removesuffix('_entry')
    folders[name] = folder
    allowed[name] = {folder}.union(*(allowed.get(library, set()) for library in libraries.split()))

wrong = []
for name, folder in folders.items():
    for file in [*(root / folder).rglob('*.h'), *(root / folder).rglob('*.cpp')]:
        for header in re.findall(r'^#include "([^"]+\.h)"', file.read_text(), re.M):
            if not header.startswith(tuple(one + '/' for one in allowed[name])):
                wrong.append(f'{file.relative_to(root)} may not include {header}: see CMakeLists.txt')
sys.exit('\n'.join(wrong) or None)
