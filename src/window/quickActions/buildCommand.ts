/**
 * Chooses a default build command from a project's language, its type and whether it is built on
 * the host.
 */
const NOT_CONFIGURED = "printf '%s\\n' 'Unknown tech stack: configure Project Settings before building.'";
/**
 * Each command runs only if the one before it failed.
 */
const ANYTHING = 'make check || npm run build || cargo check';

/** By stack. Where two stand, the second is for a board. */
const COMMANDS: Readonly<Record<string, string | [onHost: string, forBoard: string]>> = {
  unknown: NOT_CONFIGURED,
  'dts-overlay': 'python3 scripts/verify_dts.py',
  'kernel-module': 'python3 scripts/verify_kmod.py',
  'ts-react-web': 'npm run build',
  'ts-react-electron': 'npm run build',
  'ts-node-api': 'npm run build',
  'ts-node-cli': 'npm run build',
  'python-desktop': 'python3 app.py',
  'python-api': 'python3 api_server.py --verify',
  go: ['go test ./... && go build ./...', 'CGO_ENABLED=0 GOOS=linux GOARCH=arm64 go build ./...'],
  'go-api': ['go test ./... && go build ./...', 'CGO_ENABLED=0 GOOS=linux GOARCH=arm64 go build ./...'],
  c: 'make build',
  cpp: 'make build',
  rust: ['cargo check', 'cargo check --target aarch64-unknown-linux-musl'],
};

const BOARD_TYPES = new Set(['arm-embedded-app', 'bsp-driver-dts']);

/** How a project of this stack is built when it does not say so itself. */
export function resolveDefaultBuildCommand(lang: string, projectType: string, isHost: boolean): string {
  // Any name that begins with "rust" shares one entry, such as "Rust-CLI"; other names must match
  // a key apart from case.
  const stack = lang.toLowerCase().startsWith('rust') ? 'rust' : lang.toLowerCase();
  const command = Object.hasOwn(COMMANDS, stack) ? COMMANDS[stack] : undefined;
  if (!Array.isArray(command)) return command ?? ANYTHING;
  // Off the host, "go" with "bsp-driver-dts" gives the arm64 build; on the host, or with another
  // project type, it tests and builds natively.
  return !isHost && BOARD_TYPES.has(projectType.toLowerCase()) ? command[1] : command[0];
}
