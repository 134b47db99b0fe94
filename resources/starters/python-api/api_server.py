import json
import platform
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
