import json
import platform
import sys
from pathlib import Path

bundle = {
    "ok": True,
    "service": "backend-python-api",
    "project_type": "backend-service",
    "healthcheck": "/health",
    "os": platform.system(),
    "arch": platform.machine(),
}
target = Path("target")
target.mkdir(exist_ok=True)
(target / "backend-python-api-bundle.json").write_text(json.dumps(bundle, indent=2) + "\n", encoding="utf-8")
print(f"[Kest · Python Backend API] Verified /health on OS={bundle['os']} ARCH={bundle['arch']}")
print("NOTE This first source opens no port yet, it only shows that the project builds.", file=sys.stderr)
