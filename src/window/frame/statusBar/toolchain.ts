/*
 * Turns persona, project, target and settings into the label and tooltip of the toolchain item.
 * Host builds are settled first; what remains is told apart by language, with Rust as the last
 * resort. Build targets come from the settings, or from the defaults where a setting is missing,
 * empty or not a string. It is a plain function of its arguments, apart from the translated texts.
 */
import { say, t } from '../../../shared/language';
import type { WorkbenchPersona } from '../../../shared/persona';
import { type ExecutionFacts, isHostExecutionTarget } from '../../../shared/projects/projectTarget';
import { DEFAULT_SETTINGS_JSON } from '../../../shared/settings/defaults';
import type { JsonObject } from '../../../shared/settings/records';

const DEFAULTS = DEFAULT_SETTINGS_JSON.toolchains;

export interface ToolchainInfo {
  isHost: boolean;
  shortLabel: string;
  fullDetail: string;
}

interface ToolchainFacts {
  persona: WorkbenchPersona;
  project: ExecutionFacts | undefined;
  target: ExecutionFacts | undefined;
  /** The platform and architecture of this computer. */
  platformArch: string;
  /** The section of the settings that names the build targets. */
  toolchains: JsonObject;
}

/** What the active project is built with. */
export function activeToolchainInfo({
  persona,
  project,
  target,
  platformArch,
  toolchains,
}: ToolchainFacts): ToolchainInfo {
  const isHostProject = persona === 'kest-desktop';
  // The target's language outranks the project's, and lower case lets 'Go' match the branches
  // below.
  const lang = text(target?.lang || project?.lang, isHostProject ? 'host' : 'rust').toLowerCase();
  // In a desktop window everything counts as built on the host; elsewhere only the active target
  // can make it so.
  if (isHostProject || isHostExecutionTarget(target)) {
    const platform = platformArch || 'host-native';
    return {
      isHost: true,
      shortLabel: `Host · ${platform} · ${lang}`,
      fullDetail: t('desktop.statusbar.hostTooltip', { platform }),
    };
  }
  if (lang === 'go') {
    const arch = text(toolchains.go_arch, DEFAULTS.go_arch);
    return {
      isHost: false,
      shortLabel: `Go · linux/${arch}`,
      fullDetail: say(
        'Active project toolchain: Go (GOOS=linux GOARCH={p0}) — click to configure Cross-Toolchains',
        { p0: arch },
      ),
    };
  }
  if (lang === 'c' || lang === 'cpp') {
    const name = lang === 'c' ? 'C' : 'C++';
    const triple = text(toolchains.c_zig_target, DEFAULTS.c_zig_target);
    // The usual prefix is cut to save room: 'aarch64-linux-musl' becomes 'zig-musl'. Another
    // architecture is kept whole, and the tooltip has the full triple in any case.
    return {
      isHost: false,
      shortLabel: `${name} · zig-${triple.replace('aarch64-linux-', '')}`,
      fullDetail: say('Active project toolchain: {p0} via zig ({p1}) — click to configure Cross-Toolchains', {
        p0: name,
        p1: triple,
      }),
    };
  }
  // Reached by any other language too. 'aarch64-unknown-linux-musl' is shortened to
  // 'aarch64-musl', while an x86_64 triple stays as it is.
  const triple = text(toolchains.rust_target, DEFAULTS.rust_target);
  return {
    isHost: false,
    shortLabel: `Rust · ${triple.replace('aarch64-unknown-linux-', 'aarch64-')}`,
    fullDetail: say('Active project toolchain: Rust ({p0}) — click to configure Cross-Toolchains', {
      p0: triple,
    }),
  };
}

/**
 * Settings are untyped JSON, so a number or null yields the fallback just as an empty string does.
 */
const text = (value: unknown, fallback: string) => (typeof value === 'string' && value ? value : fallback);
