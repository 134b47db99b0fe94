import { isPlainObject } from '../../shared/settings/plainObjects';

const NOT_CONFIGURED =
  '技術棧尚未設定 (Unknown tech stack). You can keep working on this project. Before build, run or debug, open Project ' +
  'Settings to select the stack and configure commands, or choose Ask Agent to identify and configure it.';

/** The refusal to build, run or debug a project whose stack nobody has named yet; nothing for every other project. */
export function _unknown_stack_warning(project: { lang?: string }, manifest?: unknown) {
  const lang = project.lang || firstTargetStack(manifest);
  if (lang !== 'unknown') return undefined;
  return { ok: false as const, configuration_required: true, error: NOT_CONFIGURED };
}

function firstTargetStack(manifest: unknown): unknown {
  if (!isPlainObject(manifest)) return undefined;
  const [first] = [manifest.targets, manifest.applications].find(Array.isArray) ?? [];
  return isPlainObject(first) ? first.lang : undefined;
}
