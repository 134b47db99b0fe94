/*
 * Combines classification, conclusion and final targets into the description that an inspection
 * returns. What the project's record says wins over what was detected, and detected values win
 * over general fallbacks. Planned file actions and opt-outs are left out of the type, because the
 * caller works them out from this result.
 */
import { basename } from 'node:path';
import type { ProjectInspection } from '../../../shared/projects/inspection';
import type { ProjectTargetSpec } from '../../../shared/projects/records';
import { _allowed_exec_modes } from '../rules/execModes';
import type { Classification, Findings } from './classification/classification';
import type { Conclusion } from './conclusion';
import { portabilityWarnings } from './warnings';

/** All that is known about a project folder. */
export interface Understanding {
  findings: Findings;
  classification: Classification;
  conclusion: Conclusion;
  /**
   * These are already merged with the manifest, so they can differ from `conclusion.targets`.
   */
  targets: ProjectTargetSpec[];
  modules: string[];
  /** The record of a project that has this folder already. */
  registered: Record<string, unknown> | undefined;
  headless: boolean;
  isOwnSourceTree: boolean;
}

export type ProjectDescription = Omit<ProjectInspection, 'planned_file_actions' | 'skip_docs' | 'skip_skill'>;

export function describeProject(understanding: Understanding): ProjectDescription {
  const { findings, classification, conclusion, targets, modules, registered } = understanding;
  const { folder, audit } = findings;
  const { project_type, lang, desktop, profile } = conclusion;
  const kind = classification.project_kind;
  // The set drops peripherals that both sources name.
  const peripherals = new Set([...audit.peripherals, ...(classification.peripherals ?? [])]);
  // The project kind is settled again here because subprojects and the manifest can add targets
  // after the classification: an `executable` with two targets is reported as `multi-binary`.
  // Found peripherals are sorted, while the fallback for an empty set keeps its written order.
  return {
    ok: true,
    branch: classification.branch,
    path: folder,
    already_registered: registered !== undefined,
    modules,
    existing_project_id: textOrNothing(registered?.id) ?? null,
    suggested_name: textOrNothing(registered?.name) ?? classification.name ?? basename(folder),
    project_type,
    lang,
    is_desktop: desktop,
    recommended_profile: profile,
    build_system: classification.build_system,
    project_kind: kind === 'executable' && targets.length > 1 ? 'multi-binary' : kind,
    recommended_abi: conclusion.abi,
    recommended_exec_mode: conclusion.mode,
    allowed_exec_modes: _allowed_exec_modes(desktop, lang),
    uses_cgo: audit.usesCgo,
    makefile_hardcodes_compiler: classification.hardcodesCompiler ?? false,
    requires_display: audit.requiresDisplay,
    detected_peripherals: peripherals.size > 0 ? [...peripherals].sort() : usualPeripherals(desktop),
    source_files_count: findings.fileCount,
    discovered_targets: targets,
    discovered_binaries: targets,
    portability_warnings: portabilityWarnings(conclusion.warnings, {
      ...understanding,
      audit,
      desktop,
      profile,
      peripherals,
    }),
  };
}

/**
 * Turns an empty string into `undefined` as well, since `??` alone would keep it and never reach
 * the next source of a name.
 */
const textOrNothing = (value: unknown) => (typeof value === 'string' && value !== '' ? value : undefined);

const usualPeripherals = (desktop: boolean) => (desktop ? ['display', 'network', 'filesystem'] : ['leds']);
