/*
 * Builds the text that coding agents read about a project. The template comes first, then numbered
 * items that continue its list, then the installed resources if there are some, and last the fixed
 * notes on the document library. The facts are only read, and values of a single target go before
 * those of the whole run where both exist. Each added line passes through `asOneLine` at the end,
 * so the helpers may insert names and commands as they are. The markers themselves are not added
 * here.
 */
import { join } from 'node:path';
import type { UiText } from '../../../shared/language/authoredText';
import type { StackConfig } from '../../../shared/projects/records';
import { isFile } from '../../paths/fileTests';
import { type TargetRecord, textOf } from '../manifest/targetRecord';
import type { DocManifest } from '../skills/docManifest';
import { HARNESS_MARKER_BEGIN, HARNESS_MARKER_END } from './markerBlock';

/** The files that coding agents read first. Some of them have a name of their own for it, which only users choose. */
export function instructionFiles(folder: string): string[] {
  // `AGENTS.md` is listed whether it exists or not, so a caller may create it; `CLAUDE.md` only
  // when the folder has it.
  return ['AGENTS.md', ...(isFile(join(folder, 'CLAUDE.md')) ? ['CLAUDE.md'] : [])];
}

/** What a coding agent is told about one project, beside the general rules. */
export interface HarnessFacts {
  /**
   * Chooses the wording of the first item; for a desktop project the snapshot and the peripherals
   * are left out.
   */
  desktop: boolean;
  project_type: string;
  target_profile: string;
  peripherals: readonly string[];
  /** This run wrote what is known about the board into the project. */
  hasProfileSnapshot: boolean;
  /**
   * With several targets, language, ABI, mode and profile serve as defaults for those that name
   * none.
   */
  lang: string;
  abi: string;
  mode: string;
  /**
   * More than one target gives a line for each; one or none gives the three summary lines.
   */
  targets: readonly TargetRecord[];
  warnings: readonly UiText[];
  /**
   * Null counts as a manifest without documents and skills.
   */
  manifest: DocManifest | null;
  stack_config: StackConfig;
}

/** The instructions for coding agents: the template's rules, whose list goes on with the project's own facts. */
export function harnessBlock(template: string, facts: HarnessFacts): string {
  // A template whose last item is 5 gives 6 for the project, 7 for the build and 8 for the notes.
  const first = lastItemNumber(template) + 1;
  const items = [
    `${first}. ${placeOf(facts)}`,
    `${first + 1}. **Build & Run Manifest (\`ipc-deploy.json\`)**:`,
    ...(facts.targets.length > 1 ? facts.targets.map((target) => targetLine(target, facts)) : summary(facts)),
  ];
  // The notes come last in the list, so leaving them out makes no gap in the numbers.
  if (facts.warnings.length > 0) {
    items.push(`${first + 2}. **Imported Project Portability Notes (Auto-Detected)**:`);
    items.push(...facts.warnings.map((warning) => `  - ${warning}`));
  }
  const resources = resourceLines(facts);
  const lines = [
    ...items,
    ...(resources.length > 0 ? ['', '## Installed project resources', '', ...resources] : []),
    ...DOCUMENT_LIBRARY,
  ];
  // Only the added lines are flattened, as the template has many lines that must stay apart. The
  // empty last element makes the text end in a line break.
  return [template.trim(), ...lines.map(asOneLine), ''].join('\n');
}

const DOCUMENT_LIBRARY = [
  '',
  '## Shared Local Document Library (Progressive Disclosure)',
  '',
  'Query the shared, always-up-to-date Kest Local Document Library (auto-scoped to this project) with `kestcli doc` instead of loading full manuals:',
  '- `kestcli doc index-map` — list applicable guides, task routes, and concepts (L0)',
  '- `kestcli doc outline <doc_id>` — inspect section headings and token sizes before reading (L2)',
  '- `kestcli doc read <doc_id> --section <section_id>` — read only the needed section (L3)',
];

/** Templates end in a numbered list, of three rules unless it shows otherwise. */
function lastItemNumber(template: string): number {
  // Only numbers at the very start of a line count, so indented sublists are passed over. The last
  // match decides, not the greatest; without a match the facts start at 4.
  const numbers = [...template.matchAll(/^(\d+)\. /gm)].map(([, number]) => Number(number));
  return numbers.at(-1) ?? 3;
}

function placeOf({ desktop, project_type, target_profile, peripherals, hasProfileSnapshot }: HarnessFacts) {
  const documents = 'Doc Manifest: `.agents/doc-manifest.json`';
  if (desktop) {
    const host = '`Desktop Host OS (macOS / Windows 11 / Desktop Linux)`';
    return `**Project Type & Target Environment**: \`${project_type}\` · ${host} (\`${target_profile}\`) · ${documents}.`;
  }
  // The phrase brings its own separator, so nothing is left over when no snapshot was written.
  const snapshot = hasProfileSnapshot ? 'Profile Snapshot: `.agents/hardware-profile.json` · ' : '';
  return (
    `**Project Type & Target Profile**: \`${project_type}\` · \`${target_profile}\` · ` +
    `${snapshot}${documents} · Capabilities: \`${peripherals.join(', ')}\`.`
  );
}

/**
 * An empty target list falls back to an empty record, which still gives all three lines, with the
 * run's mode. Language and ABI come from the run, but a mode of the target's own goes first.
 */
function summary({ targets: [target = {}], lang, abi, mode }: HarnessFacts): string[] {
  const { build_cmd, host_artifact, target_bin_path } = target;
  return [
    `   - Tech Stack / Language: \`${lang}\` (\`${abi}\`) · Execution Mode: \`${textOf(target.mode) || mode}\``,
    `   - Build Command: \`${textOf(build_cmd)}\``,
    `   - Output Artifact: \`${textOf(host_artifact)}\` → Target: \`${textOf(target_bin_path)}\``,
  ];
}

function targetLine(target: TargetRecord, run: HarnessFacts): string {
  // An empty value counts as not given, so the run's value takes its place.
  const own = (name: 'lang' | 'abi' | 'mode' | 'target_profile') => textOf(target[name]) || run[name];
  // Without a run command the whole phrase goes, while an absent build command leaves empty
  // quotes.
  const start = textOf(target.run_cmd) ? ` · run \`${textOf(target.run_cmd)}\`` : '';
  return (
    `   - Target \`${textOf(target.id)}\` (\`cwd: ${textOf(target.cwd) || '.'}\`, \`${own('lang')}\` / \`${own('abi')}\`, ` +
    `mode \`${own('mode')}\`, profile \`${own('target_profile')}\`): ` +
    `build \`${textOf(target.build_cmd)}\`${start} → \`${textOf(target.host_artifact)}\``
  );
}

/** When an agent should read the documents of each layer. */
const DOCUMENT_PURPOSES: Readonly<Record<string, string>> = {
  common: 'Before changing the project workflow or shared UI conventions',
  'project-type': 'When planning implementation or verifying this project type',
  stack: 'When changing build dependencies or code for this component',
  target: 'Before running on the host',
  board: 'Before selecting board interfaces or deploying',
  module: 'When implementing or testing this feature',
};

/**
 * Documents come first, then the hint at the configuration, then the skills. An empty result makes
 * the caller drop the heading too.
 */
function resourceLines({ manifest, stack_config }: HarnessFacts): string[] {
  const documents = (manifest?.documents ?? []).map(
    ({ layer, title, rel_path }) => `- ${DOCUMENT_PURPOSES[layer]}: [${title}](${rel_path})`,
  );
  // A skill is named after the folder that holds its file: `skills/uart/SKILL.md` gives `uart`. A
  // path without a folder stands for itself.
  const skills = (manifest?.skills ?? []).map(
    (path) => `- [${path.split('/').at(-2) ?? path} skill](${path})`,
  );
  const configuration =
    '- Before implementing the selected stack or a custom request, read the original project configuration in ' +
    '[.agents/doc-manifest.json](.agents/doc-manifest.json), field `stack_config`.';
  return [...documents, ...(Object.keys(stack_config).length > 0 ? [configuration] : []), ...skills];
}

/** Names and commands come from the project's files: a line break or a marker in them would end the block early. */
function asOneLine(text: string): string {
  // Blanks around a break shrink to one, so `make\n  all` becomes `make all`. The indentation at
  // the start of the text stays, as it nests the sublists.
  const line = text
    .split(/[\r\n]\s*/)
    .map((part) => part.trimEnd())
    .join(' ');
  // This has to follow the joining: a marker spread over two lines becomes whole only when they
  // are joined with a blank.
  return [HARNESS_MARKER_BEGIN, HARNESS_MARKER_END].reduce(
    (safe, marker) => safe.replaceAll(marker, marker.replace('<!--', '<! --')),
    line,
  );
}
