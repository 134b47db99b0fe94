import platform
import sys
from pathlib import Path

PLATFORM = f"OS={platform.system()} ARCH={platform.machine()}"
PAGE = f"""<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8">
    <title>Python Desktop</title>
    <style>
      body {{ margin: 32px; background: #FAF8F5; color: #282C33; font-family: system-ui; }}
    </style>
  </head>
  <body>
    <h1>Kest · Python Desktop Web Server + UI</h1>
    <p>{PLATFORM}</p>
  </body>
</html>
"""

target = Path("target")
target.mkdir(exist_ok=True)
(target / "python-desktop-bundle.html").write_text(PAGE, encoding="utf-8")
print(f"[Kest · Python Desktop App] Running on {PLATFORM}")
print("NOTE This first source opens no window yet, it only writes the page.", file=sys.stderr)
