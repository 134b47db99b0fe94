import { join } from 'node:path';
import { backendState } from '../../context';
import type { HarnessProject } from '../injection/harnessProject';
import type { InjectionReport } from '../injection/report';
import { type TargetRecord, textOf } from '../manifest/targetRecord';
import { PROJECT_TYPES } from '../rules/projectTypes';
import type { SkillFiles } from './skillFiles';
import { skillFile } from './skillNames';

/** Copies the library's skills for the project's kinds of programs and its feature modules. Answers their paths. */
export async function installProjectSkills(
  { project_type, targets, modules }: HarnessProject,
  files: SkillFiles,
  report: InjectionReport,
): Promise<string[]> {
  const skills = [
    ...kindsOfPrograms(project_type, targets).map((key) => ['project-type', key]),
    ...modules.map((key) => ['module', key]),
  ];
  const installed: string[] = [];
  for (const [family = '', key = ''] of skills) {
    const source = join(backendState.ROOT, 'docs/library', family, key, 'SKILL.md');
    const path = skillFile(`kest-${key}`);
    if (!(await files.safeCopyIntoSkill(source, path))) continue;
    installed.push(path);
    report.add(path, 'synced');
  }
  return installed;
}

/** The project types of a project and its targets, the project's own first. */
export function kindsOfPrograms(project_type: string, targets: readonly TargetRecord[]): string[] {
  const ofTargets = targets.map((target) => textOf(target.project_type));
  const known = ofTargets.filter((type) => PROJECT_TYPES.some((name) => name === type));
  return [...new Set([project_type, ...known])];
}
