/*
 * Condenses findings and classification into one conclusion about type, stack, profile, ABI, run
 * mode and targets. `concludeProject` comes first; `withFurtherTargets` then either appends the
 * programs found besides or lets one of them speak for the whole project. Both build new objects.
 */
import type { UiText } from '../../../shared/language/authoredText';
import type { ProjectTargetSpec } from '../../../shared/projects/records';
import { type TargetRecord, textOf, withWritableCommands } from '../manifest/targetRecord';
import { _normalize_exec_mode } from '../rules/execModes';
import { _infer_project_type, _is_desktop_target } from '../rules/projectTypes';
import { BACKEND_STACK_LANGS } from '../rules/stacks';
import type { Classification, Findings } from './classification/classification';

/** What holds for the project as a whole. */
export interface Conclusion {
  lang: string;
  project_type: string;
  desktop: boolean;
  profile: string;
  abi: string;
  mode: string;
  targets: readonly TargetRecord[];
  warnings: readonly UiText[];
}

/** Settles the project's type and run mode, and the run modes of its own programs. */
export function concludeProject(findings: Findings, classification: Classification): Conclusion {
  const { side } = findings;
  const { lang, warnings = [] } = classification;
  const project_type = projectTypeOf(findings, lang);
  const hint = modeHint(findings);
  const mode = _normalize_exec_mode(hint, side.desktop, lang, project_type);
  // A wished mode or a needed display holds for the project's own targets alike. Otherwise each
  // target keeps its own mode, normalized for its own stack.
  const isForAll = side.modeIsWished || hint === 'gui';
  const targets = classification.targets.map((target) => ({
    ...withWritableCommands(target),
    mode: _normalize_exec_mode(
      isForAll ? mode : textOf(target.mode),
      side.desktop,
      textOf(target.lang),
      project_type,
    ),
  }));
  return {
    lang,
    project_type,
    desktop: side.desktop,
    profile: side.profile,
    abi: side.abi,
    mode,
    targets,
    warnings,
  };
}

/**
 * Adds the programs that were found besides. They take the place of targets that only stood for them, and the first
 * then says what the project is.
 */
export function withFurtherTargets(
  conclusion: Conclusion,
  further: readonly ProjectTargetSpec[],
  { isPlaceholder, looseSources = [] }: Classification,
): Conclusion {
  // The slash keeps a subproject `api` from claiming `api2/x.c`.
  const isOfSubproject = (source: string) => further.some(({ cwd }) => source.startsWith(`${cwd}/`));
  // The length check is needed because `every` is true for an empty list, which would drop real
  // targets.
  const standsForOthers = isPlaceholder || (looseSources.length > 0 && looseSources.every(isOfSubproject));
  // A placeholder prefers a further program of its own stack; without one the first further
  // program becomes the main one.
  const ofSameStack = isPlaceholder && further.find(({ lang }) => lang === conclusion.lang);
  const main = ofSameStack || further[0];
  if (!standsForOthers || !main) return { ...conclusion, targets: [...conclusion.targets, ...further] };
  const { lang, project_type, target_profile: profile, abi, mode } = main;
  const desktop = _is_desktop_target(profile, '', abi, lang, project_type);
  const targets = [main, ...further.filter((target) => target !== main)];
  // The old warnings came with the conclusion that is replaced here, so none are carried over.
  return { lang, project_type, desktop, profile, abi, mode, targets, warnings: [] };
}

function projectTypeOf({ side, wishes }: Findings, lang: string): string {
  const type = _infer_project_type(wishes.project_type, side.profile, '', side.abi, lang);
  // Off the desktop an inferred `desktop-app` cannot stand, so the stack decides between a service
  // and an embedded application.
  if (side.desktop || type !== 'desktop-app') return type;
  return BACKEND_STACK_LANGS.has(lang) ? 'backend-service' : 'arm-embedded-app';
}

function modeHint({ side, audit }: Findings): string {
  if (side.modeIsWished) return side.mode;
  // An endless loop hints at a service only off the desktop; an empty hint leaves the choice to
  // `_normalize_exec_mode`.
  if (!side.desktop) return audit.endlessLoop ? 'service' : '';
  return audit.requiresDisplay ? 'gui' : '';
}
