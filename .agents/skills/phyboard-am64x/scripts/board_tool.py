#!/usr/bin/env python3
"""Runs the board tool beside this file, with the same arguments and the same exit status."""
import json
import shutil
import subprocess
import sys
from pathlib import Path

node = shutil.which("node")
if node is None:
    print(json.dumps({"ok": False, "error": "Command not found: node"}, indent=2))
    sys.exit(1)
sys.exit(subprocess.call([node, str(Path(__file__).resolve().with_name("board_tool.mjs")), *sys.argv[1:]]))
