import { cargoProgramBuild } from '../buildFiles/cargoBuild';
import { hostSystem } from '../hostSystem';
import type { CrossTarget } from '../rules/crossTargets';

/** With what programs are built for one system. */
interface NativePlatform extends Partial<CrossTarget> {
  cFlags: string;
  /** What the name of a program ends in there. */
  suffix?: string;
}

/** How the first sources of a native stack are built; nothing for other stacks. */
export function nativeBuild(
  lang: string,
  program: string,
  { zigTarget, cFlags, rustTarget = '', goEnvironment = {}, suffix = '' }: NativePlatform,
): { build_cmd: string; host_artifact: string } | undefined {
  const language = Object.hasOwn(LANGUAGES, lang) ? LANGUAGES[lang] : undefined;
  if (!language) return undefined;
  if (language === 'rust') {
    return cargoProgramBuild(program, { isOnlyProgram: true }, { rustTarget, suffix, system: hostSystem });
  }
  const host_artifact = `target/${program}${suffix}`;
  if (language === 'go') {
    const environment = hostSystem.environment(goEnvironment);
    return { build_cmd: `${environment}go build -ldflags="-s -w" -o ${host_artifact} .`, host_artifact };
  }
  const { zigName, ownName, standard, source } = C_COMPILERS[language];
  const compiler = zigTarget ? `zig ${zigName} -target ${zigTarget}` : ownName;
  return {
    build_cmd: `${hostSystem.makeTargetFolder} && ${compiler} -std=${standard} ${cFlags} ${source} -o ${host_artifact}${language === 'c' ? ' -lm' : ''}`,
    host_artifact,
  };
}

const C_COMPILERS = {
  // Under the bare standard, headers hide what else the system's library has, such as "strdup".
  c: { zigName: 'cc', ownName: hostSystem.cCompiler, standard: 'gnu11', source: 'src/main.c' },
  cpp: { zigName: 'c++', ownName: 'c++', standard: 'c++17', source: 'src/main.cpp' },
};

const LANGUAGES: Readonly<Record<string, 'rust' | 'go' | 'c' | 'cpp'>> = {
  rust: 'rust',
  'rust-api': 'rust',
  'rust-egui': 'rust',
  'rust-tauri': 'rust',
  go: 'go',
  'go-api': 'go',
  c: 'c',
  cpp: 'cpp',
};

/** How Zig names the board's system: with a C library in each program, or with the one that the board has. */
export function zigOnBoard(abi: string): { target: string; staticFlag: string } {
  return abi === 'gnu.2.30'
    ? { target: 'aarch64-linux-gnu.2.30', staticFlag: '' }
    : { target: 'aarch64-linux-musl', staticFlag: ' -static' };
}
