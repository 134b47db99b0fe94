/*
 * Gives a Rust project for the board a Cargo configuration with a linker. A new file is created,
 * one that already names the board's target is left alone, and another gets the section at its
 * end; the report receives which it was.
 */
import { readFile } from 'node:fs/promises';
import { replaceFile } from '../../../node/replaceFile';
import { RUST_TARGET } from '../../../shared/projects/defaults';
import { appendLines } from '../../paths/appendLines';
import { isFile } from '../../paths/fileTests';
import { LINK_LEAVES_PROJECT, projectFile } from '../projectFile';
import type { HarnessProject } from './harnessProject';
import type { InjectionReport } from './report';

export const CARGO_CONFIG = '.cargo/config.toml';

/** Links programs for the board without a linker of the system. */
export const STARTER_CARGO_CONFIG = `[target.${RUST_TARGET}]\nlinker = "rust-lld"\n`;

export function usesCargoForBoard({ desktop, lang }: { desktop: boolean; lang: string }): boolean {
  return !desktop && ['rust', 'rust-api'].includes(lang);
}

/** Tells Cargo how to link for the board, unless the project does so already. */
export async function writeCargoConfig({ folder }: HarnessProject, report: InjectionReport): Promise<void> {
  // When no path inside the project can be given, nothing is written and the report says why.
  const file = projectFile(folder, CARGO_CONFIG);
  report.add(CARGO_CONFIG, file ? await extend(file) : LINK_LEAVES_PROJECT);
}

async function extend(file: string): Promise<string> {
  if (!isFile(file)) {
    await replaceFile(file, STARTER_CARGO_CONFIG);
    return 'created';
  }
  // Any mention of the target counts, whatever linker it sets. This also keeps a second run from
  // adding the section twice.
  if ((await readFile(file, 'utf8')).includes(RUST_TARGET)) return 'preserved';
  // The leading line break sets the new section apart from what stands before it.
  await appendLines(file, `\n${STARTER_CARGO_CONFIG}`);
  return 'merged_append';
}
