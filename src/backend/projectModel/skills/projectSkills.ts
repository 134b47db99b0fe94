import { join } from 'node:path';
import { backendState } from '../../context';
import { resolveContainedPath } from '../../paths/containment';
import { isFile } from '../../paths/fileTests';
import type { HarnessProject } from '../injection/harnessProject';
import type { InjectionReport } from '../injection/report';
import { textOf } from '../manifest/targetRecord';
import { PROJECT_TYPES } from '../rules/projectTypes';
import { copyOver } from './copyOver';
import { skillFile } from './skillNames';

/** Copies the library's skills for the project's kinds of programs and its feature modules. Answers their paths. */
export async function installProjectSkills(
  { folder, project_type, targets, modules }: HarnessProject,
  report: InjectionReport,
): Promise<string[]> {
  const targetTypes = targets.map((target) => textOf(target.project_type));
  const types = new Set([
    project_type,
    ...targetTypes.filter((type) => PROJECT_TYPES.some((known) => known === type)),
  ]);
  const skills = [
    ...[...types].map((key) => ['project-type', key]),
    ...modules.map((key) => ['module', key]),
  ];
  const installed: string[] = [];
  for (const [family = '', key = ''] of skills) {
    const source = join(backendState.ROOT, 'docs/library', family, key, 'SKILL.md');
    const path = skillFile(`kest-${key}`);
    const destination = resolveContainedPath(folder, path);
    if (!destination || !isFile(source)) continue;
    await copyOver(source, destination);
    installed.push(path);
    report.add(path, 'synced');
  }
  return installed;
}
