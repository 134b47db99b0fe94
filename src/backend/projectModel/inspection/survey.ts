import { basename, extname, join, relative } from 'node:path';
import { isFile } from '../../paths/fileTests';
import { type HostSystem, hostSystem } from '../hostSystem';
import { targetSlug } from '../manifest/targetIds';
import { type Audit, auditSources } from './audit';

/** What was found in a project folder, before anything is concluded from it. */
export interface Survey {
  folder: string;
  fileCount: number;
  /** From the folder's name, whatever the project is called elsewhere: targets found again keep their ids. */
  slug: string;
  audit: Audit;
  system: HostSystem;
  go: string[];
  c: string[];
  cpp: string[];
  python: string[];
  deviceTrees: string[];
  /** Whether the project's own folder has a file. */
  has(path: string): boolean;
}

/** The sources in `files` are listed by their paths inside the project, in the order in which they were found. */
export async function surveyFolder(folder: string, files: readonly string[]): Promise<Survey> {
  const withEnding = (...endings: string[]) =>
    files
      .filter((file) => endings.includes(extname(file)))
      .map((file) => relative(folder, file).replaceAll('\\', '/'));
  return {
    folder,
    fileCount: files.length,
    slug: targetSlug(basename(folder)),
    audit: await auditSources(folder, files),
    system: hostSystem,
    go: withEnding('.go').filter((file) => !file.endsWith('_test.go')),
    c: withEnding('.c'),
    cpp: withEnding('.cpp', '.cc', '.cxx'),
    python: withEnding('.py'),
    deviceTrees: withEnding('.dts', '.dtsi', '.dtso'),
    has: (path) => isFile(join(folder, path)),
  };
}
