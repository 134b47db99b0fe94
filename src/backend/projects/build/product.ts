/*
 * Measures a built file once and shapes the findings for two readers: the answer to the caller and
 * the debug context. The Product is passed along by the endings, which take path, hash and format
 * from it instead of reading the disk again. A failure record needs just job and target, so it can
 * also be made when no file came out.
 */
import { stat } from 'node:fs/promises';
import { basename, extname } from 'node:path';
import { sha256_file } from '../../../node/digest';
import type { FailureRecord } from '../../host/debugRuntime';
import { describeFileFormat } from '../../process/fileFormat';
import type { BuildJob, ManifestTarget } from './buildJob';
import type { BuildResult } from './buildSteps';

/** A file that a build has made, with all that its use depends on. */
export interface Product {
  job: BuildJob;
  /**
   * Missing when no manifest target was found and the stack's own build ran.
   */
  target?: ManifestTarget;
  mode: string;
  build: BuildResult;
  buildMs: number;
  path: string;
  name: string;
  /** In lower case, with its dot. */
  extension: string;
  size: number;
  sha256: string;
  format: string;
}

export async function describeProduct(
  made: Pick<Product, 'job' | 'target' | 'mode' | 'build' | 'buildMs'>,
): Promise<Product> {
  // stat rejects if nothing is there, so the caller tests for the file first. A path ending in
  // target/App.EXE gives the name App.EXE and the extension .exe.
  const path = made.build.artifact;
  return {
    ...made,
    path,
    name: basename(path),
    extension: extname(path).toLowerCase(),
    size: (await stat(path)).size,
    sha256: await sha256_file(path),
    format: await describeFileFormat(path),
  };
}

/** What every answer about a finished build tells. */
export function productFacts({ job, mode, build, ...product }: Product) {
  // Callers spread this first and may then replace keys: finishDesktopBuild puts the run's stdout
  // and stderr over those of the build.
  return {
    built: true,
    project_id: job.project.id,
    project_name: job.project.name,
    lang: job.lang,
    abi: job.project.abi,
    target_profile: job.project.target_profile,
    exec_mode: mode,
    build_command: build.command,
    build_ms: product.buildMs,
    binary_name: product.name,
    size_bytes: product.size,
    host_sha256: product.sha256,
    elf_file_info: product.format,
    stdout: build.stdout,
    stderr: build.stderr,
  };
}

/**
 * The keys that failureOf fills in itself are left out, because facts is spread last there and
 * would override them.
 */
type FailureFacts = Omit<
  FailureRecord,
  'source' | 'project_id' | 'project_name' | 'project_type' | 'lang' | 'target_id' | 'target_cwd'
>;

/** A failure as the debug context of the project keeps it. */
export function failureOf(
  { job: { project, lang, desktop }, target }: Pick<Product, 'job' | 'target'>,
  facts: FailureFacts,
): FailureRecord {
  return {
    source: 'build_deploy',
    project_id: project.id,
    project_name: project.name,
    project_type: project.project_type || (desktop ? 'desktop-app' : 'arm-embedded-app'),
    lang,
    target_id: target?.id,
    target_cwd: target?.cwd,
    ...facts,
  };
}
